// One text in the text engine: its run styles, and the frames that it flows through. It answers
// what the engine asks while it lays out, draws, reads and writes the text.
#pragma once

#include "engine/text/text_output.h"
#include "geometry/points/function_ref.h"
#include "storage/stream/ref_object.h"
#include "text/format/run_style.h"
#include "textengine/text_engine.h"

#include <new>
#include <unordered_map>

class CDrawingText;
class CRenderContext;
struct TEXTFRAMEREC;
struct TEXTOUTLINES;

struct TEXTDRAWING { // in progress
    CRenderContext& context;
    uint32_t drawMask = 0;
    TEXTOUTLINES* outlines = nullptr; // in place of the context
    bool joinsRun = false;            // the next letters belong to the outlines' last run
    bool measuresInk = false;    // only what is seen: neither blanks nor the room around letters
    int32_t* tipReach = nullptr; // grows to how far letters leave their cells: nothing is drawn
    RECT bounds = kEmptyRect;    // of all that was drawn
    bool goesOn = true;
    AFFINEMATRIX turn = {}; // of all lines together
    uint32_t parts = TEXT_WHOLE;
};

// The engine answers where memory ends; here that flies on.
inline void TxtCheckMemory(TESTATUS status)
{
    if (status == TE_ERR_NOMEM) throw std::bad_alloc();
}

// Changes that are laid out together, when the last of them is made or one has failed.
class LayoutPause
{
public:
    explicit LayoutPause(TEINSTANCE& engine) : engine(engine) { TeDisableReflow(engine); }
    ~LayoutPause()
    {
        TEDAMAGES damage;
        if (!hasEnded) TeEnableReflow(engine, damage);
    }
    void End() // for who must know whether all lines are there
    {
        TEDAMAGES damage;
        hasEnded = true;
        TxtCheckMemory(TeEnableReflow(engine, damage));
    }
    LayoutPause(const LayoutPause&) = delete;
    LayoutPause& operator=(const LayoutPause&) = delete;

private:
    TEINSTANCE& engine;
    bool hasEnded = false;
};

class CTextEngineHost final : public CRefObject, public CTextHost
{
public:
    CTextEngineHost() : engine(TeCreate(*this)) {}

    CObjectRef Clone() override { return CObjectRef(this); }
    bool IsOnlyOne() const override { return true; } // linked frames share it
    uint32_t GetTextWeight() const; // of letters and styles, not for each frame that names them
    TEINSTANCE& GetEngine() { return *engine; }

    // ---- frames, in the order of the text; the first one tells the format of all ----
    void Join(CDrawingText& member);
    void Leave(CDrawingText& member); // which must be there

    TEBLOCK* MakeBlockLike(const TEBLOCK& model, TEXTFRAMEREC& frame); // without its text
    TENODE* CopyText(const TENODE* content); // of any host, with its styles

    // Files count paragraphs and frames with 16 bits.
    static constexpr int32_t kMostParagraphs = 65520;
    bool HasRoomFor(int64_t paragraphs) const; // more

    // ---- styles ----
    CTextStyle* AddStyle(std::unique_ptr<CTextStyle> style);
    CTextStyle* AddStyle(const TEXTFORMAT& format)
    {
        return AddStyle(std::make_unique<CTextStyle>(format));
    }
    CTextStyle* GetFirstStyle(); // of the text; null without one
    int32_t GetReach() const; // how far objects of paragraphs and letters leave their lines at most
    bool HasTurnedFont() const;       // in any style
    bool PaintsBehindLetters() const; // likewise: grounds or effects
    void ChangeStyles(FunctionRef<void(TEXTFORMAT&)> change);
    void DropUnusedStyles();

    // ---- files ----
    void AddStoredStyle(std::unique_ptr<CTextStyle> style, uint32_t id);
    void NumberFrames(); // by their place along the text
    bool Complete();     // false: what the file holds is damaged
    // The engine's own form; before it ends, the styles that it names are written.
    bool Write(FunctionRef<bool(const CTextStyle&, uint32_t id)> writeEntry,
               std::vector<uint8_t>& bytes);

    // ---- what the engine asks ----
    TESTYLEFORMAT GetStyleFormat(TESTYLE* style) override;
    int32_t GetCharWidth(TESTYLE* style, uint16_t code) override;
    bool IsDoubleByte(TESTYLE* style) override;
    bool IsLetter(TESTYLE* style, uint8_t code) override;
    bool GetInitialLetter(TESTYLE* style, uint16_t code, TEINITIALLETTER& letter) override;
    TETAB GetNextTab(TESTYLE* style, int32_t x) override;
    TETAB GetFirstTab(TESTYLE* style) override;
    void SetOrientation(TEMODE asked) override { mode = asked; }
    bool GoesOn() override { return !drawing || drawing->goesOn; }
    void DrawGlyphs(const TEGLYPHRUN& run, bool& startsParagraph) override;
    TESTYLE* WithParagraphOf(TESTYLE* style, TESTYLE* other) override;
    size_t ReadBytes(void* bytes, size_t size) override;
    size_t WriteBytes(const void* bytes, size_t size) override;
    uint32_t WriteStyle(TESTYLE* style) override;
    TESTYLE* FindStyle(uint32_t reference) override;

    std::vector<CDrawingText*> members;
    TEXTDRAWING* drawing = nullptr;

    std::vector<uint8_t> stored;   // the text in the engine's own form, until all frames are read
    uint32_t announcedMembers = 1; // by the file

private:
    bool FillFrames();
    bool ReadStored();
    void PlaceBlocks(std::span<TEBLOCK* const> blocks);

    std::vector<std::unique_ptr<CTextStyle>> styles;
    TEMODE mode;
    bool isLayoutDue = false; // since a frame has left
    size_t readPosition = 0;
    std::unordered_map<uint32_t, CTextStyle*> stylesById; // while a text is read
    FunctionRef<bool(const CTextStyle&, uint32_t id)>* writer = nullptr;
    bool isWritten = false; // every entry so far
    std::vector<uint8_t>* output = nullptr;
    std::unordered_map<const TESTYLE*, uint32_t> writtenIds;

    TEINSTANCEPTR engine; // last: its end still asks the host
};
