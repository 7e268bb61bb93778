// What annotations with texts have in common: both file forms, and how their pieces are drawn.
//
//   record  the part of all annotations; u8 label shown, orientation, place and side, i16 angle,
//           anchor; the label
//   chunk   the part of all annotations; item 178: anchor, u16 orientation, i16 angle, u16 place
//           and side; the label; item 179: u8 label shown
#include "model/annotations/labeled_annotation.h"

#include "engine/engine_start.h"
#include "engine/render_context.h"
#include "geometry/points/rectangles.h"
#include "geometry/transforms/affine_matrix.h"
#include "geometry/transforms/value_records.h"
#include "model/arrowheads/custom_arrowheads.h"
#include "model/records/chunk_items.h"
#include "model/records/known_object.h"
#include "model/shapes/line_shape.h"
#include "model/symbols/shape_symbol.h"

namespace
{

// Draws, measures, explodes, reads and writes annotations that carry a text. A derived class
// supplies lines and fills through GetPieces() and an empty text of its kind through NewLabel().
// Drawing, bounds and exploding all place the text with GetLabelMatrix(), from labelPoint and
// labelAngle, so that they agree. The label may be shared with other annotations, so it is made
// unique before its styles or its text are changed, and the public setters lead to Changed(). Both
// readers fill the fields directly instead and hand the label to ReadLabel().
constexpr uint32_t kPlaceTag = 178, kShownTag = 179;

struct CHUNKPLACE {
    POINT anchor;
    int16_t orientation;
    ANGLE10 angle;
    int16_t horizontalMode, verticalMode;
};
// The struct goes to and from the stream as it lies in memory, 8 bytes of point and four values of
// 2, so its layout is the file's.
static_assert(sizeof(CHUNKPLACE) == 16);

} // namespace

// ---- the label ----

CFillStyle* CLabeledAnnotation::GetFillStyle() const
{
    return label ? label->GetFillStyle() : CAnnotationSymbol::GetFillStyle();
}

FONTREC* CLabeledAnnotation::GetFontRecord() const
{
    return label ? label->GetFontRecord() : CAnnotationSymbol::GetFontRecord();
}

void CLabeledAnnotation::SetFillStyle(const CFillStyle* fill, uint32_t mask)
{
    if (CLabelText* const own = label.MakeUnique()) own->SetFillStyle(fill, mask);
    Changed(); // letters may be of another size then
}

void CLabeledAnnotation::SetFontRecord(const FONTREC* font, uint32_t mask)
{
    if (CLabelText* const own = label.MakeUnique()) own->SetFontRecord(font, mask);
    Changed();
}

// Dimension lines store a length with their labels, callouts don't: each needs a label of its kind.
void CLabeledAnnotation::TakeLabel(const CLabelRef& text)
{
    label = text;
    const bool tellsLength = dynamic_cast<const CDimensionText*>(text.Get());
    // The two are equal just when the kind is wrong: a dimension text for a callout (true, true)
    // or a plain one for a dimension line (false, false). A fresh label of the right kind then
    // takes a duplicate of the text object and nothing else of the old label.
    if (text && tellsLength == (kind == ANNOTATION_CALLOUT)) {
        label = NewLabel();
        if (text->GetTextObject()) label->SetTextObject(text->GetTextObject()->Duplicate().Get());
    }
    Changed();
}

// Where it stands beside a dimension line, its text tells; callouts align theirs themselves.
void CLabeledAnnotation::SetLabel(const CLabelRef& text)
{
    TakeLabel(text);
    if (kind == ANNOTATION_CALLOUT) return;
    // Setting the modes again writes them into the new text, which comes with an alignment and a
    // fit of its own. Modes still at -1 leave it as it is.
    SetHorizontalMode(horizontalMode);
    SetVerticalMode(verticalMode);
}

void CLabeledAnnotation::SetAnchor(POINT point)
{
    anchor = point;
    Changed();
}

// The angle counts for LABEL_FIXED alone. The modes that follow the annotation keep the old
// labelAngle until SetLabelAngle() is called.
void CLabeledAnnotation::SetOrientation(int32_t mode, ANGLE10 angle)
{
    orientation = mode;
    if (mode == LABEL_LEVEL) labelAngle = 0;
    if (mode == LABEL_FIXED) labelAngle = angle;
    Changed();
}

void CLabeledAnnotation::SetLabelAngle(int32_t angle)
{
    // Just past a quarter turn, up to and including three quarters, letters would stand on their
    // heads. LABEL_UPRIGHT turns them by half: 1350 becomes 3150, and 2700 becomes 900, while 900
    // itself stays. The angle has to be within 0 to 3599, as the others aren't brought into that
    // range first.
    const bool isUpsideDown = angle > 900 && angle <= 2700;
    switch (orientation) {
    case LABEL_UPRIGHT:
        labelAngle = ANGLE10(isUpsideDown ? (angle + 1800) % 3600 : angle);
        break;
    case LABEL_ALONG:
        labelAngle = ANGLE10(angle);
        break;
    case LABEL_LEVEL_OR_STEEP:
        labelAngle = ANGLE10(angle == 900 || angle == 2700 ? angle : 0);
        break;
    // LABEL_LEVEL and LABEL_FIXED keep the angle that SetOrientation() stored.
    default:
        break;
    }
}

// In place: the context may be drawing or measuring with the styles of the text.
template <class Change> void CLabeledAnnotation::ChangeText(Change change)
{
    // Sharing is possible on two levels, the label and the text object in it, and each is
    // separated before the change. Without a label or a text object nothing happens.
    CLabelText* const own = label.MakeUnique();
    if (!own || !own->GetTextObject()) return;
    CTextObjectRef text(own->GetTextObject());
    if (text->IsShared()) text = text->Duplicate();
    change(*text);
    own->SetTextObject(text.Get());
}

void CLabeledAnnotation::SetHorizontalMode(int32_t mode)
{
    // Indexed by LABELPLACE, so the order has to be that of the enum. The range check below guards
    // the index; a mode outside it is stored but doesn't touch the text.
    constexpr uint32_t kAlignments[] = {TEXTALIGN_CENTRE, TEXTALIGN_LEFT, TEXTALIGN_CENTRE,
                                        TEXTALIGN_RIGHT};
    horizontalMode = mode;
    if (mode >= LABEL_AT_ANCHOR && mode <= LABEL_AT_END) {
        ChangeText([&](CTextObject& text) { text.SetAlignment(kAlignments[mode]); });
    }
    Changed();
}

void CLabeledAnnotation::SetVerticalMode(int32_t mode)
{
    constexpr uint32_t kFits[] = {TEXTFIT_ABOVE, TEXTFIT_MIDDLE, TEXTFIT_BELOW};
    verticalMode = mode;
    if (mode >= LABEL_ABOVE && mode <= LABEL_BELOW) {
        ChangeText([&](CTextObject& text) { text.SetFitMode(kFits[mode]); });
    }
    Changed();
}

void CLabeledAnnotation::SetLabelAlignment(uint32_t alignment)
{
    const CTextObject* const text = label ? label->GetTextObject() : nullptr;
    // Leaving early when nothing differs spares separating a shared label and text. Unlike the
    // setters above, this doesn't call Changed().
    if (!text || text->GetAlignment() == alignment) return;
    ChangeText([&](CTextObject& changed) { changed.SetAlignment(alignment); });
}

RECT CLabeledAnnotation::GetLabelBounds() const
{
    return label ? label->GetBounds() : kEmptyRect;
}

std::unique_ptr<CFillStyle> CLabeledAnnotation::CopyLabelBackground() const
{
    const CTextObject* const text = label ? label->GetTextObject() : nullptr;
    return text ? StyleCopy(text->GetBackgroundFill()) : nullptr;
}

// Works on a copy, as the annotation's own arrowheads must keep both ends. The pointer to member
// picks the end that is cleared.
std::shared_ptr<CLineEndStyle>
CLabeledAnnotation::WithoutHead(ARROWHEADEND CCustomArrowheads::* dropped) const
{
    if (!GetArrowheads()) return nullptr;
    auto heads = std::make_shared<CCustomArrowheads>(*GetArrowheads());
    ARROWHEADEND& head = heads.get()->*dropped;
    head.symbol = {};
    head.type = 0;
    return heads;
}

AFFINEMATRIX CLabeledAnnotation::GetLabelMatrix() const
{
    AFFINEMATRIX matrix(1, 0, 0, 1, labelPoint.x, labelPoint.y);
    // The centre of rotation is the translation itself, so the label's origin stays on labelPoint
    // whatever the angle.
    XformRotateAbout(matrix, {matrix.tx, matrix.ty}, SymTenthsToRadians(labelAngle));
    return matrix;
}

// ---- drawing ----

// Where the context doesn't draw lines back from their heads, the tips would reach too far.
CShapeRef CLabeledAnnotation::FitToHeads(const PIECE& piece, const CRenderContext& context) const
{
    const CLineShape* const line = piece.shape->AsLine();
    const CCustomArrowheads* const heads = GetArrowheads();
    int32_t atStart = 0, atEnd = 0;
    // One missing condition is enough to return the piece as it is: only straight lines that have
    // line ends are shortened, and only where the heads report an adjustment for the line style.
    // The shortened line is a new shape; that of the piece isn't changed.
    if (context.shortenAtLineEnds || !piece.lineEnd || !line || !heads || !styles.line ||
        !heads->GetJoinAdjust(*styles.line, context, atStart, atEnd)) {
        return piece.shape;
    }
    POINT from = line->GetStart(), to = line->GetEnd();
    SymShortenSegment(from, atStart, to, atEnd);
    return MakeRef<CLineShape>(from, to);
}

bool CLabeledAnnotation::DrawGeometry(CRenderContext& context, uint32_t drawMask)
{
    // Has to live until the label is drawn too, as both the pieces and labelPoint are on the page.
    const ExchangedStack page = EnterPageSpace(context);
    for (const PIECE& piece : GetPieces()) {
        // A piece without line end or fill sets an explicit none, or it would take over whatever
        // the context held before.
        const StyleGuard lineEnd(context.lineEnd,
                                 piece.lineEnd ? piece.lineEnd.get() : GreNoLineEnd);
        const StyleGuard fill(context.fill, piece.fill ? piece.fill.get() : GreNoFill);
        if (!FitToHeads(piece, context)->Render(context, drawMask)) return false;
    }
    if (!isLabelShown || !label) return true;
    // Letters take no line from what is around them, but are outlines where nothing is filled.
    constexpr uint32_t kOutlines = DRAW_NO_LINE | DRAW_NO_FILL;
    // Asked after the loop, when the guards of the pieces are gone and context.fill is again the
    // one from around the annotation.
    const bool isOutlined = (drawMask & kOutlines) == kOutlines && context.fill->kind == FILL_NONE;
    const TransformLevel level(context, GetLabelMatrix());
    return label->Draw(context, isOutlined ? drawMask : drawMask & ~DRAW_NO_LINE);
}

void CLabeledAnnotation::CalcBounds(CRenderContext& context, RECT& out, int mode, uint32_t drawMask)
{
    const ExchangedStack page = EnterPageSpace(context);
    out = kEmptyRect;
    RECT box = kEmptyRect;
    for (const PIECE& piece : GetPieces()) {
        const StyleGuard lineEnd(context.lineEnd,
                                 piece.lineEnd ? piece.lineEnd.get() : GreNoLineEnd);
        const StyleGuard fill(context.fill, piece.fill ? piece.fill.get() : GreNoFill);
        // Measures the same fitted shape that DrawGeometry() renders; unshortened lines would make
        // the box too large.
        FitToHeads(piece, context)->GetBounds(context, box, mode, drawMask);
        GeoUnionRect(out, box, out);
    }
    if (!isLabelShown || !label) return;
    const TransformLevel level(context, GetLabelMatrix());
    label->CalcStyledBounds(context, box, mode, drawMask & ~DRAW_NO_LINE);
    GeoUnionRect(out, box, out);
}

CRefHandle<CGroupSymbol> CLabeledAnnotation::ExplodeFor(const CDocStream& stream)
{
    AFFINEMATRIX around;
    stream.VisitOpenObjects([&](const CRefObject& object) {
        const auto* const group = dynamic_cast<const CSymbol*>(&object);
        // The group's matrix goes in front, as the annotation's own does in Explode(), which suits
        // a visit from the outermost object inwards. Open objects that aren't symbols are passed
        // over.
        if (group) around = XformMultiply(group->GetMatrix(), around);
    });
    return Explode(around);
}

CRefHandle<CGroupSymbol> CLabeledAnnotation::Explode(const AFFINEMATRIX& around)
{
    const CRefHandle<CGroupSymbol> group(new CGroupSymbol);
    group->ChangeProperties() = GetProperties();
    // Forces a new layout for the annotation's matrix and those around it together. It is set
    // again at the end, so that the layout made for this transform isn't kept for later drawing.
    needsUpdate = true;
    UpdateFor(XformMultiply(GetMatrix(), around));
    const uint32_t refused = GetStyleMask() & STYLEMASK_OVERRIDES;
    for (const PIECE& piece : GetPieces()) {
        auto* const symbol = new CShapeSymbol(piece.shape.Get());
        group->children.AddTail(symbol);
        symbol->SetLineStyle(GetLineStyle(), refused);
        // Line end and fill belong to the piece, so they get the whole override mask, where line
        // and effect get only the bits that the annotation has itself.
        symbol->SetLineEndStyle(piece.lineEnd.get(), STYLEMASK_OVERRIDES);
        symbol->SetFillStyle(piece.fill ? piece.fill.get() : GreNoFill, STYLEMASK_OVERRIDES);
        symbol->SetEffectStyle(GetEffectStyle(), refused);
    }
    if (isLabelShown && label) {
        // Copies only the CTextSymbol part: a dimension text becomes a plain text, without its
        // style, prefix and suffix.
        auto* const text = new CTextSymbol(*label);
        group->children.AddTail(text);
        const bool handsOnEffect = GetStyleMask() & STYLEMASK_EFFECT & STYLEMASK_PASSED_ON;
        if (handsOnEffect) text->SetEffectStyle(GetEffectStyle(), 0);
        // The override bits for lines are added because letters take no line from around them in
        // DrawGeometry() either.
        text->SetStyleMask(text->GetStyleMask() | refused | (STYLEMASK_LINE & STYLEMASK_OVERRIDES));
        XFORMENTRY placed;
        static_cast<AFFINEMATRIX&>(placed) = GetLabelMatrix();
        text->SetTransform(placed);
    }
    needsUpdate = true;
    XFORMENTRY back; // the groups around transform the pieces too
    // The pieces are in page coordinates already. If the groups around double everything, a point
    // at 100 is brought to 50 here and back to 100 by them.
    static_cast<AFFINEMATRIX&>(back) = XformInvert(around);
    group->SetTransform(back);
    return group;
}

// ---- file forms ----

// A label that was lost leaves an empty one.
template <class Stream, class Read> bool CLabeledAnnotation::ReadLabel(Stream& stream, Read read)
{
    label = NewLabel();
    if (!read(*label)) {
        // The stream must not go on knowing a label whose reading failed.
        stream.RemoveObject(label.Get());
        return false;
    }
    if (label->referenceId == 0) return true;
    CLabelRef known;
    if (!SymFindKnown(stream, label->referenceId, false, known)) return false;
    // Goes through TakeLabel() because the known label may have been read for an annotation of the
    // other kind.
    TakeLabel(known ? known : NewLabel());
    return true;
}

bool CLabeledAnnotation::ReadLabeledChunk(CChunkStream& stream)
{
    const auto readPlace = [&] {
        CHUNKPLACE place;
        if (!stream.ReadValue(place)) return false;
        anchor = place.anchor;
        orientation = place.orientation;
        labelAngle = place.angle;
        horizontalMode = place.horizontalMode;
        verticalMode = place.verticalMode;
        return true;
    };
    const auto readShown = [&] {
        uint8_t shown = 0;
        if (!stream.ReadValue(shown)) return false;
        isLabelShown = shown & 1;
        return true;
    };
    const bool isRead = ChunkReadGroup(stream, kLabeledTag, [&](uint32_t tag) {
        switch (tag) {
        case kAnnotationTag:
            return ReadAnnotationChunk(stream);
        case kPlaceTag:
            // The label follows its place directly and is read in the same step; the loop over the
            // items has no case for it.
            return ChunkReadFixed(stream, sizeof(CHUNKPLACE), readPlace) &&
                   ReadLabel(stream, [&](CLabelText& text) { return text.ReadChunk(stream); });
        case kShownTag:
            return ChunkReadFixed(stream, sizeof(uint8_t), readShown);
        default:
            return ChunkSkipUnknown(stream, tag);
        }
    });
    // Without a place item no label was read. An empty one stands in, even if the group failed.
    if (!label) label = NewLabel();
    return isRead;
}

bool CLabeledAnnotation::WriteLabeledChunk(CChunkStream& stream)
{
    const CHUNKPLACE place{anchor, int16_t(orientation), labelAngle, int16_t(horizontalMode),
                           int16_t(verticalMode)};
    // An annotation without a label writes an empty one, since the readers expect a label behind
    // the place in both file forms.
    const CLabelRef written = label ? label : NewLabel();
    return ChunkWriteGroup(stream, kLabeledTag, [&] {
        return WriteAnnotationChunk(stream) &&
               ChunkWriteSized(stream, kPlaceTag, sizeof place,
                               [&] { return stream.WriteValue(place); }) &&
               written->WriteChunk(stream) &&
               ChunkWriteSized(stream, kShownTag, sizeof(uint8_t),
                               [&] { return stream.WriteValue(uint8_t(isLabelShown)); });
    });
}

bool CLabeledAnnotation::ReadLabeledRecord(CDocStream& stream)
{
    uint8_t stored[4];
    if (!ReadAnnotationRecord(stream) || !stream.ReadValue(stored) ||
        !stream.ReadValue(labelAngle) || !GeoPointRead(anchor, stream)) {
        return false;
    }
    // Only the lowest bit counts, as in the chunk form: 3 means shown, 2 hidden.
    isLabelShown = stored[0] & 1;
    orientation = stored[1];
    // A mode of -1 was written as a byte and comes back as 255, which the range checks of the
    // setters leave out just the same.
    horizontalMode = stored[2];
    verticalMode = stored[3];
    return ReadLabel(stream, [&](CLabelText& text) { return text.ReadRecord(stream, 0); });
}

bool CLabeledAnnotation::WriteLabeledRecord(CDocStream& stream)
{
    const uint8_t stored[] = {isLabelShown, uint8_t(orientation), uint8_t(horizontalMode),
                              uint8_t(verticalMode)};
    const CLabelRef written = label ? label : NewLabel();
    return WriteAnnotationRecord(stream) && stream.WriteValue(stored) &&
           stream.WriteValue(labelAngle) && GeoPointWrite(anchor, stream) &&
           written->WriteRecord(stream);
}
