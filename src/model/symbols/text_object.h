// A text as the drawing model sees it: characters, styles, and a frame or a path to run along. The
// room of the texts lies above this one; it derives its class from this and registers who makes
// one.
#pragma once

#include "geometry/geometry_types.h"
#include "model/symbols/style_set.h"
#include "storage/stream/ref_object.h"

#include <set>
#include <string>
#include <unordered_map>
#include <vector>

class CChunkStream;
class CDocStream;
class CRenderContext;
class CShape;
class CSymbol;
class CTextObject;

using CTextObjectRef = CRefHandle<CTextObject>;

constexpr uint32_t kTextTag = 0xC0000080; // a text in files of chunks

enum TEXTALIGNMENT : uint32_t { // where a text without a frame lies beside its anchor point
    TEXTALIGN_CENTRE = 0,
    TEXTALIGN_RIGHT = 4, // ends there
    TEXTALIGN_LEFT = 5
};
enum TEXTFIT : uint32_t { // and above or below it
    TEXTFIT_MIDDLE = 1,
    TEXTFIT_BELOW = 2,
    TEXTFIT_ABOVE = 3
};

// The letters of a text as Bezier contours, in text order. `groupStart` marks the first contour of
// each letter.
struct TEXTOUTLINES {
    struct RUN {    // letters of one style
        size_t end; // the first contour behind it
        std::unique_ptr<CFillStyle> fill;
        std::unique_ptr<CLineStyle> line;
    };
    SHAPELIST contours;
    std::vector<RUN> runs;
};

using TEXTCOPIES = std::unordered_map<const CTextObject*, CTextObject*>;

class CTextObject : public CRefObject
{
public:
    CTextObject() = default;
    CTextObject(const CTextObject& other) : CRefObject(other) {} // in no symbol yet
    CObjectRef Clone() final { return CObjectRef(this); } // whoever holds a text sees its changes
    bool IsOnlyOne() const final { return true; }
    virtual CTextObjectRef Duplicate() const = 0;
    // A copy outside the chain of linked frames, with the characters that this frame shows. The
    // last frame's has the rest of the text.
    virtual CTextObjectRef CopyAlone(CSymbol* newOwner) const = 0;
    // Frames that follow each other, and were copied one by one, are linked again.
    virtual void LinkCopies(const TEXTCOPIES& copies) const = 0;

    uint32_t GetDrawWeight() const override { return 1; } // with its letters
    // Linked frames share their styles: the first one answers, and all take what is set. The text
    // keeps copies; null clears.
    virtual CLineStyle* GetLineStyle() const = 0;
    virtual CFillStyle* GetFillStyle() const = 0;
    virtual CFillStyle* GetBackgroundFill() const = 0;
    virtual CEffectStyle* GetEffectStyle() const = 0;
    virtual FONTREC* GetFontRecord() const = 0;
    virtual void SetLineStyle(const CLineStyle* line) = 0;
    virtual void SetFillStyle(const CFillStyle* fill) = 0;
    virtual void SetBackgroundFill(const CFillStyle* fill) = 0;
    virtual void SetEffectStyle(const CEffectStyle* effect) = 0;
    virtual void SetFontRecord(const FONTREC* font) = 0;

    // The bytes are in the code page. Paragraphs end with 18; what is set may have line ends, too.
    virtual std::string GetText() const = 0;
    virtual bool SetText(std::string_view text) = 0;
    virtual uint32_t GetAlignment() const = 0; // TEXTALIGNMENT
    virtual void SetAlignment(uint32_t kind) = 0;
    virtual uint32_t GetFitMode() const = 0; // TEXTFIT
    virtual void SetFitMode(uint32_t mode) = 0;

    virtual bool IsFrameless() const = 0;
    virtual bool IsOnPath() const = 0;
    virtual bool IsLinked() const = 0; // to other frames
    // Whose words it shows: the same address for all frames that are linked.
    virtual const void* GetStory() const = 0;
    virtual CShape* GetFrameShape() const = 0;               // null: frameless
    virtual const XFORMENTRY& GetFrameTransform() const = 0; // places the frame
    // The frame as a path on the page, for a symbol that then needs no transform of its own. False:
    // more than a move by whole units would be lost, and it stays as it is.
    virtual bool PutFrameOnPage(const XFORMENTRY& ofSymbol) = 0;

    // With the owner's transform on the context.
    virtual bool Layout(CRenderContext& context, uint32_t drawMask) = 0; // and draws
    virtual void GetBounds(CRenderContext& context, RECT& out, int mode, uint32_t drawMask) = 0;
    virtual int32_t GetTipReach() = 0; // of letters that lean or hang out of their cells
    virtual bool GetOutlines(CRenderContext& context, TEXTOUTLINES& outlines) = 0;

    // The chunk form is read after its tag 0xC0000080. The record form is read inside its record,
    // whose id the caller has read, and written with it.
    virtual bool ReadChunk(CChunkStream& stream) = 0;
    virtual bool WriteChunk(CChunkStream& stream) = 0;
    virtual bool ReadRecord(CDocStream& stream, int32_t id) = 0;
    virtual bool WriteRecord(CDocStream& stream) = 0;

    // Text symbols come and go: one, unless a file gives several the same text.
    void JoinSymbol(CSymbol& symbol)
    {
        symbols.insert(&symbol);
        owner = &symbol;
    }
    void LeaveSymbol(CSymbol& symbol)
    {
        if (owner == &symbol) owner = nullptr;
        symbols.erase(&symbol);
        if (symbols.empty()) LeavePage();
    }
    std::vector<CSymbol*> GetSymbols() const { return {symbols.begin(), symbols.end()}; }
    bool IsShared() const { return symbols.size() > 1; }

    CSymbol* owner = nullptr; // borrowed: the one that joined or drew last, while it lives

private:
    virtual void LeavePage() = 0; // linked frames that are left take the text over

    std::set<CSymbol*> symbols; // thousands may leave one by one
};

bool SymHasTexts();          // whether there is a room that makes them
CTextObjectRef SymNewText(); // empty; null without one
