// The symbols that changed lately while an index of some list knew them, in all drawings. So one
// change costs an index one look, and symbols need no links to their lists. An index that missed
// more than the log holds starts anew.
#pragma once

#include <array>
#include <cstddef>
#include <cstdint>

class CSymbol;

class CChangeLog
{
public:
    static void Add(const CSymbol* symbol) { kept[count++ % kKept] = symbol; }
    static uint64_t GetCount() { return count; }

    // Visits what was added since, and what is added on the way. The symbols may be gone by now.
    // False: the log has lost some, or `visit` answered false.
    template <class Visit> static bool Follow(uint64_t& seen, Visit visit)
    {
        while (seen != count) {
            if (count - seen > kKept) return false;
            if (!visit(kept[seen % kKept])) return false;
            ++seen;
        }
        return true;
    }

private:
    static constexpr size_t kKept = 4096;
    inline static std::array<const CSymbol*, kKept> kept{};
    inline static uint64_t count = 0;
};
