/*
 * Keeps one text that runs through the frames of its members, together with the styles its runs
 * name, and stands between those frames and the text engine. Text from a file waits as bytes in
 * stored, with its styles under their ids, until Complete() has it read, hands the blocks to the
 * frames and links these in the order of members. ReadBytes(), FindStyle(), WriteBytes() and
 * WriteStyle() serve the engine during a read or a write. Stored styles must be added before
 * Complete(), which clears the ids.
 */
#include "text/host/engine_host.h"

#include "geometry/points/rounding.h"
#include "text/object/drawing_text.h"

#include <algorithm>
#include <cstring>

// ---- frames ----

void CTextEngineHost::Join(CDrawingText& member)
{
    // The list doesn't own its members, so each must leave before it is destroyed. Its order is
    // that of the text.
    members.push_back(&member);
}

// The other frames keep the text. They are laid out when somebody asks for it: where a whole
// drawing ends, its frames leave one after the other.
void CTextEngineHost::Leave(CDrawingText& member)
{
    std::erase(members, &member);
    TEBLOCK*& block = member.frame->block;
    if (!members.empty() && block) {
        TEDAMAGES damage;
        TeDisableReflow(*engine);
        isLayoutDue = true;
        TeRemoveBlock(*engine, block, damage);
    }
    block = nullptr;
}

// The new block has the model's settings but isn't linked, and frame.block isn't set: both are
// left to the caller.
TEBLOCK* CTextEngineHost::MakeBlockLike(const TEBLOCK& model, TEXTFRAMEREC& frame)
{
    TEBLOCK* block = nullptr;
    // A damaged file may have given the model any size.
    TxtCheckMemory(
        TeCreateBlock(*engine, &frame, block, std::max(model.width, 0), std::max(model.height, 0)));
    block->mode = model.mode;
    block->frameKind = model.frameKind;
    block->region = model.region;
    block->fitMode = model.fitMode;
    return block;
}

TENODE* CTextEngineHost::CopyText(const TENODE* content)
{
    TENODE* copy = nullptr;
    TxtCheckMemory(TeCopyContent(*engine, content, copy));
    // The copied runs still name the styles of the source. Each style is cloned once and the map
    // finds it again, so five runs that share two styles get two new ones.
    std::unordered_map<const TESTYLE*, CTextStyle*> copies;
    for (TENODE* node = copy; node; node = node->next) {
        for (TERUN& run : node->runs) {
            if (!run.value) continue;
            CTextStyle*& style = copies[run.value];
            if (!style) {
                style = AddStyle(
                    std::make_unique<CTextStyle>(static_cast<const CTextStyle&>(*run.value)));
            }
            run.value = style;
        }
    }
    return copy;
}

bool CTextEngineHost::HasRoomFor(int64_t paragraphs) const
{
    if (paragraphs == 0) return true; // each letter that is typed asks
    const TENODE* const last = TeListLast(members.front()->frame->block->content);
    return !last || last->nodeNumber + paragraphs < kMostParagraphs;
}

// ---- styles ----

uint32_t CTextEngineHost::GetTextWeight() const
{
    TENODE* content = nullptr;
    TEBLOCK* const first = members.empty() ? nullptr : members.front()->frame->block;
    int64_t letters = 0;
    if (first && TeGetBlockContent(*engine, first, content) == TE_OK) {
        TeGetChainTextLength(*engine, content, letters);
    }
    // Stored bytes count like letters, so a text that isn't read yet has a weight, too. 100
    // letters and two styles that weigh 30 each give 100 + 2 + 60 = 162.
    int64_t count = letters + int64_t(stored.size() + styles.size());
    for (const auto& style : styles)
        count += style->format.GetDrawWeight();
    return uint32_t(GeoSaturate(count));
}

// The list owns the style. The pointer stays valid as the list grows, since the objects lie on the
// heap, and ends when DropUnusedStyles() takes the style out.
CTextStyle* CTextEngineHost::AddStyle(std::unique_ptr<CTextStyle> style)
{
    styles.push_back(std::move(style));
    return styles.back().get();
}

CTextStyle* CTextEngineHost::GetFirstStyle()
{
    TENODE* content = nullptr;
    TESTYLE* value = nullptr;
    TEBLOCK* const block = members.front()->frame->block;
    TeGetBlockContent(*engine, block, content);
    TeGetFirstRunValue(*engine, content, value);
    if (!value) value = block->defaultStyle;
    return static_cast<CTextStyle*>(value);
}

// The largest reach of a single style: font height, the object's longer side and its gap without
// sign. A height of 240, an object of 300 by 500 and a gap of -20 give 760.
int32_t CTextEngineHost::GetReach() const
{
    int64_t reach = 0;
    for (const auto& style : styles) {
        const TEXTFORMAT& format = style->format;
        int64_t own = format.GetFont().height;
        if (format.character.font) own = std::max<int64_t>(own, format.character.font->height);
        if (style->HasObject()) {
            const SIZE object = GeoRectExtent(format.paragraph.object->GetBounds());
            own += std::max(object.cx, object.cy) + std::abs(int64_t{format.paragraph.objectGap});
        }
        reach = std::max(reach, own);
    }
    return GeoSaturate(reach);
}

bool CTextEngineHost::HasTurnedFont() const
{
    return std::ranges::any_of(
        styles, [](const auto& style) { return style->format.GetFont().escapement != 0; });
}

bool CTextEngineHost::PaintsBehindLetters() const
{
    return std::ranges::any_of(styles, [](const auto& style) {
        const auto& ground = style->format.background.fill;
        const auto& effect = style->format.styles.effect;
        return (ground && ground->kind == FILL_SOLID) || (effect && !effect->IsNone());
    });
}

void CTextEngineHost::ChangeStyles(FunctionRef<void(TEXTFORMAT&)> change)
{
    TEDAMAGES damage;
    const LayoutPause pause(*engine);
    for (const auto& style : styles) {
        // Edits the style in place, so the runs that name it need no change, but the engine must
        // be told.
        change(style->format);
        TeStyleChanged(*engine, style.get(), TE_STYLE_WIDTHS | TE_STYLE_LAYOUT | TE_STYLE_COLOURS,
                       damage);
    }
}

void CTextEngineHost::DropUnusedStyles()
{
    std::vector<TESTYLE*> used;
    for (const CDrawingText* member : members) {
        const TEBLOCK& block = *member->frame->block;
        std::vector<TESTYLE*> ofText;
        // Linked blocks share one text, so only the first of a chain is asked; default styles are
        // each block's own.
        if (!block.prev) TxtCheckMemory(TeGetChainStyleSet(*engine, block.content, ofText));
        used.insert(used.end(), ofText.begin(), ofText.end());
        used.push_back(block.defaultStyle);
    }
    std::ranges::sort(used);
    // Must come before the erase, while the styles that the engine may still point to exist.
    TeForgetStyles(*engine);
    std::erase_if(styles, [&](const std::unique_ptr<CTextStyle>& style) {
        return !std::ranges::binary_search(used, static_cast<TESTYLE*>(style.get()));
    });
}

TESTYLE* CTextEngineHost::WithParagraphOf(TESTYLE* style, TESTYLE* other)
{
    const auto& from = static_cast<const CTextStyle&>(*other);
    const auto& old = static_cast<const CTextStyle&>(*style);
    // IsEqual() leaves objects and tabs out, so the same style is kept only where neither has any;
    // equal tab lists still give a copy.
    if (style == other ||
        (!from.HasObject() && !old.HasObject() &&
         old.format.paragraph.IsEqual(from.format.paragraph) &&
         from.format.paragraph.tabs.empty() && old.format.paragraph.tabs.empty())) {
        return style;
    }
    auto copy = std::make_unique<CTextStyle>(old);
    PARAFORMATREC& paragraph = copy->format.paragraph;
    paragraph = from.format.paragraph;
    // An object in the text goes with its letter: the old style keeps its own, and that of the
    // other style isn't taken over.
    if (old.HasObjectInText()) { // which is no part of the paragraph's look
        paragraph.object = old.format.paragraph.object;
        paragraph.objectFlags = TXT_CH_OBJECT;
        paragraph.objectGap = old.format.paragraph.objectGap;
    } else if (from.HasObjectInText()) {
        paragraph.object = {};
    }
    return AddStyle(std::move(copy));
}

// ---- the engine's own form ----

// A style that several runs name comes several times. One without a font has that of the text.
void CTextEngineHost::AddStoredStyle(std::unique_ptr<CTextStyle> style, uint32_t id)
{
    const auto [entry, isNew] = stylesById.emplace(id, nullptr);
    if (!isNew) return;
    std::unique_ptr<FONTREC>& font = style->format.styles.font;
    if (!font) font = StyleCopy(members.front()->format.styles.font.get());
    entry->second = AddStyle(std::move(style));
}

// Counts from 1, since 0 stands for a place that isn't known; PlaceBlocks() takes the 1 off again.
void CTextEngineHost::NumberFrames()
{
    uint32_t place = 0;
    for (const CDrawingText* member : members)
        member->frame->storedPlace = ++place;
}

size_t CTextEngineHost::ReadBytes(void* bytes, size_t size)
{
    // Gives less near the end: with 100 bytes stored and 90 read, a request for 20 gets 10, and
    // the next one 0.
    size = std::min(size, stored.size() - readPosition);
    if (size > 0) std::memcpy(bytes, stored.data() + readPosition, size);
    readPosition += size;
    return size;
}

size_t CTextEngineHost::WriteBytes(const void* bytes, size_t size)
{
    const auto* const first = static_cast<const uint8_t*>(bytes);
    output->insert(output->end(), first, first + size);
    return size;
}

// An entry for every run, as readers expect it; those of one style have one id.
uint32_t CTextEngineHost::WriteStyle(TESTYLE* style)
{
    // The size is taken before the insertion, so the first style gets 1 and the next new one 2; a
    // known style keeps its id.
    const uint32_t id = writtenIds.emplace(style, uint32_t(writtenIds.size()) + 1).first->second;
    isWritten = isWritten && (*writer)(static_cast<const CTextStyle&>(*style), id);
    return id;
}

// Where a file names none of its styles, the last one.
TESTYLE* CTextEngineHost::FindStyle(uint32_t reference)
{
    const auto found = stylesById.find(reference);
    return found != stylesById.end() ? found->second
           : styles.empty()          ? nullptr
                                     : styles.back().get();
}

bool CTextEngineHost::Write(FunctionRef<bool(const CTextStyle&, uint32_t id)> writeEntry,
                            std::vector<uint8_t>& bytes)
{
    output = &bytes;
    writtenIds.clear();
    writer = &writeEntry;
    isWritten = true;
    TESTATUS status = TeBeginWrite(*engine);
    // Each member needs a block here. All are prepared before the first is written, and the first
    // bad status stops the rest.
    for (const CDrawingText* member : members) {
        if (status == TE_OK) status = TePrepareWrite(*engine, member->frame->block);
    }
    for (const CDrawingText* member : members) {
        if (status == TE_OK) status = TeWriteBlock(*engine, member->frame->block);
    }
    // Cleared before a throw can leave it pointing at a parameter that is gone.
    writer = nullptr;
    TxtCheckMemory(status);
    return isWritten && status == TE_OK;
}

bool CTextEngineHost::Complete()
{
    TEDAMAGES damage;
    // The flag is reset first, so a further call doesn't switch reflow on twice.
    if (std::exchange(isLayoutDue, false)) TeEnableReflow(*engine, damage);
    // With nothing stored and a block in each frame there is nothing left to do, so repeated calls
    // cost little.
    if (stored.empty() && std::ranges::all_of(members, [](const CDrawingText* member) {
            return member->frame->block;
        })) {
        return true;
    }
    const bool isWhole = FillFrames();
    for (CDrawingText* member : members)
        member->PlaceFrameless();
    return isWhole;
}

// What was stored becomes the text of the frames that are there. Those that are missing give their
// part to the others. Where damage hides what a frame was like, the text flows on into its shape.
bool CTextEngineHost::FillFrames()
{
    if (styles.empty()) AddStyle(members.front()->format);
    LayoutPause pause(*engine);
    const bool isWhole = stored.empty() || ReadStored();
    TEBLOCK* previous = nullptr;
    TEDAMAGES damage;
    for (CDrawingText* member : members) {
        TEXTFRAMEREC& frame = *member->frame;
        if (!frame.block) {
            RECT box;
            const SIZE size = GeoRectExtent(frame.rect);
            TxtCheckMemory(TeCreateBlock(*engine, &frame, frame.block, std::max(size.cx, 0),
                                         std::max(size.cy, 0)));
            TeSetBlockRegion(*engine, frame.block,
                             TxtRegionOfOutline(member->GetFrameOutline(), box), damage);
        }
        // Blocks that were read can be linked already; only a gap in the chain is closed.
        if (previous && frame.block->prev != previous) {
            TxtCheckMemory(TeLinkBlocks(*engine, previous, frame.block, damage));
        }
        previous = frame.block;
        if (!frame.block->defaultStyle) frame.block->defaultStyle = styles.back().get();
    }
    // The swap gives the memory back, which clear() wouldn't. This is reached even after damage,
    // so damaged bytes aren't read a second time.
    std::vector<uint8_t>().swap(stored);
    stylesById.clear();
    for (CDrawingText* member : members) {
        if (member->frame->IsFromOthers()) member->TakeFrameSize();
        member->FitFrame();
    }
    pause.End();
    return isWhole;
}

// False where the text is damaged: then only what stands before the damage is there.
bool CTextEngineHost::ReadStored()
{
    TEDAMAGES damage;
    std::vector<TEBLOCK*> blocks;
    readPosition = 0;
    // More blocks may have been announced than there are frames; they are read too, so that their
    // text can go to the others.
    const size_t count = std::max<size_t>(announcedMembers, members.size());
    TESTATUS status = TE_OK;
    try {
        TxtCheckMemory(TeBeginRead(*engine));
        while (status == TE_OK && blocks.size() < count && readPosition < stored.size()) {
            TEBLOCK* block = nullptr;
            status = TeReadBlock(*engine, nullptr, block);
            // Lets some failures through: these end the loop, and status still tells of them in
            // the result.
            TxtCheckMemory(status);
            if (block) blocks.push_back(block);
        }
        for (TEBLOCK* block : blocks)
            TxtCheckMemory(TeResolveReferences(*engine, block));
        TxtCheckMemory(TeEndRead(*engine, damage));
    } catch (...) {
        TeAbortRead(*engine); // the next call reads it again
        throw;
    }
    PlaceBlocks(blocks);
    return status == TE_OK;
}

// Files of ours tell the place of each frame along the text; in others the blocks stand in the
// order in which the frames are read.
void CTextEngineHost::PlaceBlocks(std::span<TEBLOCK* const> blocks)
{
    std::vector<TEBLOCK*> inOrder(blocks.begin(), blocks.end());
    std::vector<size_t> places;
    for (const CDrawingText* member : members)
        places.push_back(member->frame->storedPlace);
    std::ranges::sort(places);
    // Places count only if they start at 1 or above, stay within the count and don't repeat. 1 and
    // 3 of 3 pass, and block 2 is left over; 1 and 1 don't, and the frames keep their order.
    const bool hasPlaces = places.front() > 0 &&
                           places.back() <= std::max<size_t>(announcedMembers, members.size()) &&
                           std::ranges::adjacent_find(places) == places.end();
    if (hasPlaces) {
        std::ranges::sort(members, {},
                          [](const CDrawingText* member) { return member->frame->storedPlace; });
    }
    for (size_t i = 0; i < members.size(); ++i) {
        TEXTFRAMEREC& frame = *members[i]->frame;
        const size_t place = hasPlaces ? frame.storedPlace - 1 : i;
        // Places rise with i, so no later frame can have a block either.
        if (place >= blocks.size()) break;
        frame.block = std::exchange(inOrder[place], nullptr);
        frame.block->hostValue = &frame;
    }
    for (TEBLOCK* left : inOrder) {
        TEDAMAGES damage;
        // A block that no frame took is removed from the chain; only if that fails is it
        // destroyed.
        if (left && TeRemoveBlock(*engine, left, damage) != TE_OK) {
            TeDestroyBlock(*engine, left, damage);
        }
    }
}
