// The text of a drawing. In its simple form it is a label: one string in one set of styles. Text of
// several lines or styles, in a frame or along a path lives in the text engine.
#pragma once

#include "model/shapes/shape.h"
#include "model/symbols/text_object.h"
#include "text/format/run_style.h"
#include "text/host/engine_frame.h"
#include "text/host/engine_host.h"

#include <span>

struct PATHLETTER;

struct TEXTRUN { // letters of one look; a paragraph ends with 13, or at the second of two 10
    std::string_view text;
    const TEXTFORMAT& format;
};

class CDrawingText final : public CTextObject
{
public:
    CDrawingText() = default; // an empty label
    ~CDrawingText() override;

    CTextObjectRef Duplicate() const override { return CTextObjectRef(new CDrawingText(*this)); }
    CTextObjectRef CopyAlone(CSymbol* newOwner) const override;
    void LinkCopies(const TEXTCOPIES& copies) const override;

    uint32_t GetDrawWeight() const override
    {
        return 1 + uint32_t(text.size()) + format.GetDrawWeight() +
               (host ? host->GetTextWeight() : 0);
    }
    CLineStyle* GetLineStyle() const override { return Head().format.styles.line.get(); }
    CFillStyle* GetFillStyle() const override { return Head().format.styles.fill.get(); }
    CFillStyle* GetBackgroundFill() const override { return Head().format.background.fill.get(); }
    CEffectStyle* GetEffectStyle() const override { return Head().format.styles.effect.get(); }
    FONTREC* GetFontRecord() const override { return Head().format.styles.font.get(); }
    void SetLineStyle(const CLineStyle* line) override;
    void SetFillStyle(const CFillStyle* fill) override;
    void SetBackgroundFill(const CFillStyle* fill) override;
    void SetEffectStyle(const CEffectStyle* effect) override;
    void SetFontRecord(const FONTREC* font) override; // runs keep theirs

    std::string GetText() const override;
    bool SetText(std::string_view characters) override;
    uint32_t GetAlignment() const override { return uint32_t(Head().format.paragraph.alignment); }
    void SetAlignment(uint32_t kind) override;
    uint32_t GetFitMode() const override { return fitMode; }
    void SetFitMode(uint32_t mode) override;

    bool IsFrameless() const override { return !frameShape; }
    bool IsOnPath() const override { return frame && frame->path.isOnPath; }
    bool IsLinked() const override { return host && host->members.size() > 1; }
    const void* GetStory() const override
    {
        return host ? static_cast<const void*>(host.Get()) : this;
    }
    CShape* GetFrameShape() const override { return frameShape.Get(); }
    const XFORMENTRY& GetFrameTransform() const override { return frameTransform; }
    bool PutFrameOnPage(const XFORMENTRY& ofSymbol) override;

    bool Layout(CRenderContext& context, uint32_t drawMask) override;
    void GetBounds(CRenderContext& context, RECT& out, int mode, uint32_t drawMask) override;
    int32_t GetTipReach() override;
    bool GetOutlines(CRenderContext& context, TEXTOUTLINES& outlines) override;

    bool ReadChunk(CChunkStream& stream) override;
    bool WriteChunk(CChunkStream& stream) override;
    bool ReadRecord(CDocStream& stream, int32_t id) override;
    bool WriteRecord(CDocStream& stream) override;

    // ---- text in the engine ----
    void ConvertToRich(); // a label; its letters stay where they are
    // False: it needs the engine. So do lines that are aligned or fitted, unless words and font are
    // those of the label that they were before.
    bool ConvertToLabel(const CDrawingText* before);
    void SetRuns(std::span<const TEXTRUN> runs); // in place of the whole text
    // Single fields, in every run of all linked frames (whole_text_format.h). False: a letter's own
    // font is higher than the frame, and was refused.
    void ApplyParaFormat(const PARAFORMATREC& record, uint32_t fields);
    bool ApplyCharFormat(const CHARFORMATREC& record, uint32_t fields);
    void ApplyFont(const FONTREC& font, uint32_t fields);
    // That the text flows in, or whose outline it goes on to run along.
    void SetFrame(CShape& shape, const XFORMENTRY& transform = {});
    // From now on a rectangle grows and shrinks with its words: down, or as the fit mode says.
    void LetFrameFollow();
    void LeaveFrame(); // or path; the text stands free where its outline began
    // Along an outline. False: the shape has none, and the text stands free; or it is linked, and
    // stays in its frame.
    bool SetPath(CShape& shape, const TEXTPATHREC& path, const XFORMENTRY& transform = {});
    void SetVertical(bool isVertical = true); // lines stand side by side, from right to left
    // On to another frame, whose own text follows, as a paragraph of its own or in the last one.
    bool FlowInto(CDrawingText& next, bool endsInParagraph = false);
    bool HasOverflow() const; // more text than the frames can show

    // For the host, when the block has its text or its styles have changed.
    void TakeFrameSize();  // of a text that another program has stored
    void FitFrame();       // gives the block the fit mode
    void PlaceFrameless(); // around the anchor point, as high as its text
    SHAPELIST GetFrameOutline() const;

    TEXTFORMAT format; // of the whole text; its runs have copies, which may differ
    POINT anchor{0, 0};
    int32_t anchorMode = 0; // 0: letters hang below the anchor point; else it is where they start
    std::unique_ptr<TEXTFRAMEREC> frame; // null: a label

private:
    friend class CTextEditor;

    CDrawingText(const CDrawingText& other);

    const CDrawingText& Head() const { return host ? *host->members.front() : *this; }
    TEINSTANCE& Engine() const; // with all that was read in it
    void ChangeFormat(FunctionRef<void(TEXTFORMAT&)> change);
    bool DoesFrameFollow() const;
    void ChangeLines(FunctionRef<void()> change); // with the frame, where it follows them
    bool IsPlacedFree() const { return !frameShape || IsOnPath(); }
    // The fields of a record that this text can take: without a frame there is no width to fill.
    uint32_t GetFittingFields(const PARAFORMATREC& record, uint32_t fields) const;
    // Whether the letters' own font is higher than the frame. Then it is refused.
    bool Refuses(const CHARFORMATREC& record, uint32_t fields) const;
    bool IsFrameUpright() const; // a rectangle
    void LeavePath();
    bool PathRunsForward() const;
    std::vector<POINT> GetPathOutline() const; // in the direction of the text; may be empty
    std::vector<PATHLETTER> CollectPathLetters() const;    // without their places
    bool PlaceOnPath(std::span<PATHLETTER> letters) const; // false: there is no path
    void CopyRichText(const CDrawingText& other);
    void ChangeParagraph(TENODE& paragraph,
                         FunctionRef<void(TEXTFORMAT&, uint16_t firstLetter)> change); // run by run
    void GoOnWith(TENODE& paragraph, int32_t linesBefore);
    void EndLikeLine(const TELINE& line);
    void LeavePage() override; // an editor that is open on a linked frame goes on without its text
    bool Link(CDrawingText& next, const TENODE* following, bool endsInParagraph);
    void LeaveChain();
    void LeaveEngine(); // without its text
    void StartNewText();
    void FillFrame(const TETEXTREC& content);

    struct PLACEDLINE; // a label as it is drawn
    PLACEDLINE PlaceSimple(const FONTREC& font, bool withBox) const;
    POINT GetSimpleStart() const; // of its first letter, on the baseline
    bool LayoutSimple(CRenderContext& context, uint32_t drawMask);
    bool LayoutRich(CRenderContext& context, uint32_t drawMask);
    AFFINEMATRIX GetTurn() const; // of all lines, where the font is turned
    void DrawLetters(TEXTDRAWING& drawing);
    bool DrawOnPath(TEXTDRAWING& drawing);
    void DrawBehind(CRenderContext& context, uint32_t drawMask, RECT& box);
    SHAPELIST GetGroundOfLetters(CRenderContext& context, uint32_t drawMask);

    // ---- files ----
    void StartRich(); // an empty frame and a host of its own
    bool JoinStored(CDocStream& stream, int32_t id);
    void EndRead(CDocStream& stream);
    bool ReadRichItem(CChunkStream& stream, uint32_t tag);
    bool WriteRichChunk(CChunkStream& stream);
    bool ReadLayoutChunk(CChunkStream& stream);
    bool ReadLayoutItem(CChunkStream& stream, uint32_t tag);
    TEXTPATHREC GetOldestPath() const; // side, distance and flag as the oldest files have them
    void TakeOldestPath();
    bool WriteLayoutChunk(CChunkStream& stream);
    bool ReadRichRecord(CDocStream& stream);
    bool WriteRichRecord(CDocStream& stream);
    bool ReadLayoutRecord(CDocStream& stream);
    bool WriteLayoutRecord(CDocStream& stream);

    std::string text; // of a label
    uint32_t fitMode = TEXTFIT_BELOW;
    CRefHandle<CTextEngineHost> host; // shared by linked frames; null: a label
    CShapeRef frameShape;
    XFORMENTRY frameTransform;
};

// Says that this room makes the texts of drawings.
void TxtRegisterTexts();
