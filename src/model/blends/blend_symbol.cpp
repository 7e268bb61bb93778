// Blends are rebuilt when they are next drawn, measured or stored as a group. Their record:
//
//   base part, styles     as those of a group
//   ends                  var-uint count, symbols
//   pairs                 var-uint count, 40 bytes each: for the start and the end index, start
//                         point, 0, whether it shows; then steps, whether reversed
#include "model/blends/blend_symbol.h"

#include "engine/render_context.h"
#include "engine/value_guard.h"
#include "geometry/transforms/mesh_list.h"
#include "geometry/transforms/transform_stack.h"
#include "model/blends/blend_engine.h"
#include "model/paths/compound_shape.h"
#include "model/records/object_record.h"
#include "model/records/style_list_record.h"
#include "model/records/symbol_record.h"
#include "storage/stream/format_versions.h"

#include <algorithm>
#include <unordered_map>
#include <unordered_set>

namespace
{

constexpr int32_t kMostSteps = 32767;

struct STOREDSIDE {
    uint32_t index, startPoint, unused, isShown;
};
struct STOREDPAIR {
    STOREDSIDE start, end;
    int32_t steps;
    uint32_t isReversed;
};
static_assert(sizeof(STOREDPAIR) == 40);

BLENDPAIR::SIDE FromStored(const STOREDSIDE& stored)
{
    return {stored.index, stored.startPoint, stored.isShown != 0};
}

STOREDSIDE ToStored(const BLENDPAIR::SIDE& side)
{
    return {side.index, side.startPoint, 0, side.isShown};
}

bool HasSteps(const BLENDPAIR& pair)
{
    return pair.steps > 0 && pair.steps <= kMostSteps;
}

// What one step from or to this symbol costs. The letters of a member are outlines, too.
uint64_t WeighOutline(const CSymbol& symbol)
{
    constexpr uint64_t kEmptyOutline = 6, kLetterOutline = 12;
    CShape* const shape = symbol.GetShape();
    if (!shape) return 0;
    const CCompoundShape* const compound = shape->AsCompound();
    if (!compound) return kEmptyOutline + symbol.GetDrawWeight();
    uint64_t weight = kEmptyOutline;
    for (const CSymbol& member : compound->members) {
        weight +=
            member.GetTextObject() ? kLetterOutline * member.GetDrawWeight() : WeighOutline(member);
    }
    return weight;
}

} // namespace

CBlendSymbol::CBlendSymbol(std::vector<CSymbolRef> ends, std::vector<BLENDPAIR> pairs)
    : CGroupSymbol(SYMTYPE_BLEND), ends(std::move(ends)), pairs(std::move(pairs)),
      endCount(this->ends.size()), needsRebuild(true)
{
}

// Copies share their ends until one of them changes. An end that something is attached to can't be
// copied then.
CSymbolRef CBlendSymbol::CloneSymbol() const
{
    auto copy = MakeRef<CBlendSymbol>(*this);
    copy->FollowEnds();
    for (CSymbolRef& end : copy->ends) {
        if (!end || !end->IsOnlyOne()) continue;
        end = end->CloneSymbol();
        copy->needsRebuild = true;
    }
    copy->RememberEnds();
    return copy;
}

// ---- ends ----

// Indices come from files: what is below 0 names the first end, what is past the last one none.
CSymbol* CBlendSymbol::GetEnd(uint32_t index) const
{
    const auto place = size_t(std::max(int32_t(index), 0));
    return place < ends.size() ? ends[place].Get() : nullptr;
}

CSymbol* CBlendSymbol::GetLastEnd() const
{
    const auto last = std::find_if(ends.rbegin(), ends.rend(), [](auto& end) { return bool(end); });
    return last != ends.rend() ? last->Get() : nullptr;
}

template <class Change> void CBlendSymbol::ChangeEnds(Change change)
{
    FollowEnds();
    for (CSymbolRef& end : ends) {
        if (CSymbol* const own = end.MakeUnique()) change(*own);
    }
    RememberEnds();
    Changed();
}

CLineStyle* CBlendSymbol::GetLineStyle() const
{
    const CSymbol* const end = GetLastEnd();
    return end ? end->GetLineStyle() : nullptr;
}

CLineEndStyle* CBlendSymbol::GetLineEndStyle() const
{
    const CSymbol* const end = GetLastEnd();
    return end ? end->GetLineEndStyle() : nullptr;
}

CFillStyle* CBlendSymbol::GetFillStyle() const
{
    const CSymbol* const end = GetLastEnd();
    return end ? end->GetFillStyle() : nullptr;
}

CEffectStyle* CBlendSymbol::GetEffectStyle() const
{
    const CSymbol* const end = GetLastEnd();
    return end ? end->GetEffectStyle() : nullptr;
}

FONTREC* CBlendSymbol::GetFontRecord() const
{
    const CSymbol* const end = GetLastEnd();
    return end ? end->GetFontRecord() : nullptr;
}

void CBlendSymbol::SetLineStyle(const CLineStyle* line, uint32_t mask)
{
    ChangeEnds([&](CSymbol& end) { end.SetLineStyle(line, mask); });
}

void CBlendSymbol::SetLineEndStyle(const CLineEndStyle* lineEnd, uint32_t mask)
{
    ChangeEnds([&](CSymbol& end) { end.SetLineEndStyle(lineEnd, mask); });
}

void CBlendSymbol::SetFillStyle(const CFillStyle* fill, uint32_t mask)
{
    ChangeEnds([&](CSymbol& end) {
        const std::unique_ptr<CFillStyle> own = StyleCopy(fill);
        if (own && end.GetFillStyle()) own->rule = end.GetFillStyle()->rule; // as its outline needs
        end.SetFillStyle(own.get(), mask);
    });
}

void CBlendSymbol::SetEffectStyle(const CEffectStyle* effect, uint32_t mask)
{
    ChangeEnds([&](CSymbol& end) { end.SetEffectStyle(effect, mask); });
}

void CBlendSymbol::SetFontRecord(const FONTREC* font, uint32_t mask)
{
    ChangeEnds([&](CSymbol& end) { end.SetFontRecord(font, mask); });
}

bool CBlendSymbol::SetLineColor(const COLORVALUE& color, uint32_t mask)
{
    bool isSet = false;
    ChangeEnds([&](CSymbol& end) { isSet |= end.SetLineColor(color, mask); });
    return isSet;
}

void CBlendSymbol::MoveEnds()
{
    const XFORMENTRY moved = transform;
    ClearTransform();
    ChangeEnds(
        [&](CSymbol& end) { end.SetTransform(XformEntryCompose(end.GetTransform(), moved)); });
}

void CBlendSymbol::SetTransform(const XFORMENTRY& other)
{
    CGroupSymbol::SetTransform(other);
    if (!MeshListIsEmpty(other.meshes)) MoveEnds();
}

// ---- steps ----

void CBlendSymbol::Changed()
{
    CGroupSymbol::Changed();
    needsRebuild = true;
}

void CBlendSymbol::Rebuild()
{
    if (!needsRebuild) return;
    if (ends.size() == endCount) {
        FollowEnds();
        children.RemoveAll();
        RememberEnds();
        for (const BLENDPAIR& pair : pairs) {
            CSymbol *const start = pair.start.symbol.Get(), *const end = pair.end.symbol.Get();
            if (start && pair.start.isShown) children.AddTail(start);
            if (start && end && HasSteps(pair)) {
                const BLENDROUTE route{pair.start.startPoint, pair.end.startPoint, pair.isReversed};
                BlendRun(*start, *end, route, uint32_t(pair.steps), children);
            }
            if (end && pair.end.isShown) children.AddTail(end);
        }
        endWeight = 0;
        for (const CSymbolRef& end : ends)
            endWeight += end ? end->GetDrawWeight() : 0;
        Changed();
    }
    needsRebuild = false;
}

void CBlendSymbol::RememberEnds()
{
    for (BLENDPAIR& pair : pairs) {
        pair.start.symbol.Assign(GetEnd(pair.start.index));
        pair.end.symbol.Assign(GetEnd(pair.end.index));
    }
}

// Pairs find their ends again where those have changed places.
void CBlendSymbol::FollowEnds()
{
    std::unordered_map<const CSymbol*, uint32_t> places;
    for (size_t i = 0; i < ends.size(); ++i) {
        if (ends[i]) places.try_emplace(ends[i].Get(), uint32_t(i));
    }
    bool haveMoved = false;
    for (BLENDPAIR& pair : pairs) {
        const auto start = places.find(pair.start.symbol.Get());
        const auto end = places.find(pair.end.symbol.Get());
        if (start == places.end() || end == places.end()) continue;
        haveMoved |= start->second != pair.start.index || end->second != pair.end.index;
        pair.start.index = start->second;
        pair.end.index = end->second;
    }
    if (haveMoved) OrderPairs();
}

// Every pair leads from an earlier end to a later one. Of the pairs that start at one end the first
// shows it, and of those that end there the last.
void CBlendSymbol::OrderPairs()
{
    std::unordered_set<uint32_t> starts, finishes;
    for (BLENDPAIR& pair : pairs) {
        if (pair.end.index < pair.start.index) std::swap(pair.start, pair.end);
        pair.start.isShown = starts.insert(pair.start.index).second;
    }
    for (auto pair = pairs.rbegin(); pair != pairs.rend(); ++pair)
        pair->end.isShown = finishes.insert(pair->end.index).second;
}

// ---- drawing and measuring ----

// Where nothing is filled, one would see the steps through each other: then only the ends show, as
// they do in paths. The list is a copy, because the host may change the blend meanwhile.
CSymbolList CBlendSymbol::GetShown(const CRenderContext& context, uint32_t drawMask) const
{
    const bool isFilled = (drawMask & DRAW_NO_FILL) != DRAW_NO_FILL ||
                          (!context.fill->IsNone() && !context.IsRecordingPath());
    if (isFilled) return children;
    CSymbolList shown;
    for (const CSymbolRef& end : ends)
        shown.AddTail(end.Get());
    return shown;
}

void CBlendSymbol::CalcStyledBounds(CRenderContext& context, RECT& out, int mode,
                                    uint32_t drawFlags)
{
    Rebuild();
    CGroupSymbol::CalcStyledBounds(context, out, mode, drawFlags);
}

void CBlendSymbol::CalcBounds(CRenderContext& context, RECT& out, int mode, uint32_t drawMask)
{
    GetShown(context, drawMask).CalcBounds(context, out, mode, drawMask);
}

bool CBlendSymbol::Draw(CRenderContext& context, uint32_t drawFlags)
{
    Rebuild();
    return CGroupSymbol::Draw(context, drawFlags);
}

bool CBlendSymbol::DrawGeometry(CRenderContext& context, uint32_t drawMask)
{
    return GetShown(context, drawMask).Draw(context, drawMask);
}

// ---- file forms ----

// What the children inherit while they are drawn.
STYLESET CBlendSymbol::CopyEndStyles() const
{
    STYLESET copy;
    copy.line = StyleCopy(GetLineStyle());
    copy.lineEnd = StyleCopy(GetLineEndStyle());
    copy.fill = StyleCopy(GetFillStyle());
    copy.effect = StyleCopy(GetEffectStyle());
    copy.font = StyleCopy(GetFontRecord());
    return copy;
}

bool CBlendSymbol::WriteChunk(CChunkStream& stream)
{
    Rebuild();
    const ValueGuard asGroup(styles, CopyEndStyles());
    return CGroupSymbol::WriteChunk(stream);
}

bool CBlendSymbol::ReadRecord(CDocStream& stream, uint32_t remaining)
{
    if (!CSymbol::ReadRecord(stream, remaining) ||
        !SymReadStylesRecord(stream, STYLE_ALL, styles) || !ReadEnds(stream) ||
        !ReadPairs(stream) || !stream.CountRepeated(CountGrowth())) {
        return false;
    }
    needsRebuild = true;
    if (!HasIdentityTransform()) MoveEnds(); // as when the file was drawn by whoever wrote it
    Rebuild();
    return true;
}

bool CBlendSymbol::WriteRecord(CDocStream& stream)
{
    if (stream.GetFormatVersion() < FORMAT_RECORDS_5 || !stream.CanRepeat(CountGrowth())) {
        Rebuild();
        const ValueGuard asGroup(styles, CopyEndStyles());
        return CGroupSymbol::WriteRecord(stream);
    }
    return SymWriteObjectRecord(stream, *this, RECORDFRAME_SYMBOL, RECORDCLASS_BLEND, [&] {
        return stream.CountRepeated(CountGrowth()) && CSymbol::WriteRecord(stream) &&
               SymWriteStylesRecord(stream, styles) && WriteEnds(stream) && WritePairs(stream);
    });
}

bool CBlendSymbol::ReadEnds(CDocStream& stream)
{
    uint32_t count = 0;
    if (!stream.ReadVarUInt(count)) return false;
    for (uint32_t i = 0; i < count; ++i) {
        if (!SymCreateFromRecord(stream, ends.emplace_back())) return false;
    }
    endCount = ends.size();
    return true;
}

// An end that was lost keeps its place, which an empty group holds.
bool CBlendSymbol::WriteEnds(CDocStream& stream) const
{
    return stream.WriteVarUInt(uint32_t(ends.size())) &&
           std::ranges::all_of(ends, [&](const CSymbolRef& end) {
               return end ? end->WriteRecord(stream) : CGroupSymbol().WriteRecord(stream);
           });
}

bool CBlendSymbol::ReadPairs(CDocStream& stream)
{
    uint32_t count = 0;
    if (!stream.ReadVarUInt(count)) return false;
    for (uint32_t i = 0; i < count; ++i) {
        STOREDPAIR stored;
        if (!stream.ReadValue(stored)) return false;
        pairs.push_back({FromStored(stored.start), FromStored(stored.end), stored.steps,
                         stored.isReversed != 0});
    }
    RememberEnds();
    return true;
}

bool CBlendSymbol::WritePairs(CDocStream& stream) const
{
    return stream.WriteVarUInt(uint32_t(pairs.size())) &&
           std::ranges::all_of(pairs, [&](const BLENDPAIR& pair) {
               return stream.WriteValue(STOREDPAIR{ToStored(pair.start), ToStored(pair.end),
                                                   pair.steps, pair.isReversed});
           });
}

// A pair of 40 bytes may show large ends again, or make many steps between long outlines.
uint64_t CBlendSymbol::CountGrowth() const
{
    uint64_t weight = 0;
    for (const BLENDPAIR& pair : pairs) {
        const CSymbol *const start = GetEnd(pair.start.index), *const end = GetEnd(pair.end.index);
        if (start && pair.start.isShown) weight += start->GetDrawWeight();
        if (end && pair.end.isShown) weight += end->GetDrawWeight();
        if (start && end && HasSteps(pair)) {
            weight += uint64_t(pair.steps) * std::max(WeighOutline(*start), WeighOutline(*end));
        }
    }
    return weight;
}
