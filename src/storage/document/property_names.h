// The names of properties and their ids. A name has the same id in all drawings of the process, so
// that symbols keep their properties when they move; each drawing knows which names it uses.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>
#include <unordered_set>

class CPropNameDict
{
public:
    CPropNameDict() = default;
    CPropNameDict(const CPropNameDict&) = delete;
    CPropNameDict& operator=(const CPropNameDict&) = delete;
    ~CPropNameDict(); // no longer the current one

    uint32_t FindId(std::string_view name, bool add); // 0: not used here, and not to be added
    // `verify` refuses names that only other drawings use.
    bool GetName(uint32_t id, std::string& name, bool verify) const;

private:
    std::unordered_set<uint32_t> used;
};

// The dictionary of the drawing that is worked on. Whoever touches properties by name, or reads or
// writes them, makes their drawing's dictionary current first.
CPropNameDict* PropDictGetCurrent(); // null: none
void PropDictSetCurrent(CPropNameDict* dictionary);

// Through the current dictionary; without one they find nothing.
bool PropDictGetName(uint32_t id, std::string& name, bool verify);
uint32_t PropDictFindId(std::string_view name, bool add);

// Null for an id that was never issued.
const std::string* PropNameOfId(uint32_t id);
