// The objects of older drawings out of their records: each begins with one record and goes on with
// others for its name, points, text or pixels, and then for what lies inside it.
#pragma once

#include "import/nodes/import_node.h"
#include "import/record_input.h"

#include <deque>
#include <optional>

class CObjectReader
{
public:
    static constexpr uint32_t kNewestVersion = 5;

    explicit CObjectReader(CRecordInput& input) : input(input) { SetObjectVersion(0); }

    bool IsAtObject() const; // whether the next record begins one
    // 1 to 4; 0: as the version of the drawing has it. Others change nothing.
    void SetObjectVersion(uint32_t version);
    // The next object, whatever stands before it. Nothing at the drawing's end or when the object
    // can't be read.
    std::optional<IMPNODE> ReadObject() { return ReadObject(0); }

private:
    struct PARTS; // what the first record says of those that follow

    std::optional<IMPNODE> ReadObject(uint32_t depth);
    void ReadGroup(const RecordBody& body, IMPNODE& node, PARTS& parts) const;
    void ReadFields(const RecordBody& body, IMPNODE& node, PARTS& parts) const;
    bool ReadAttributes(IMPNODE& node, PARTS& parts, uint32_t depth);
    bool ReadChildren(IMPNODE& node, const PARTS& parts, uint32_t depth);
    bool ReadTextBlock(IMPNODE& node, uint32_t depth); // text_block.cpp
    bool ReadBlockFields(NODETEXTBLOCK& block);
    bool ReadBlockObjects(NODETEXTBLOCK& block, uint32_t depth);

    CRecordInput& input;
    uint32_t objectVersion = kNewestVersion;
};

// Makes one polyline of those that meet and look the same: older programs drew some piece by piece.
class CPolylineJoiner
{
public:
    bool Join(const IMPNODE& earlier, IMPNODE& later); // false: they stay two
    void Finish(IMPNODE& last); // which takes the points of all that were joined to it

private:
    std::deque<POINT> path; // on the sheet
};

// Brings an object up to the newest version.
void ImpUpgradeObject(IMPNODE& node, uint32_t version);
