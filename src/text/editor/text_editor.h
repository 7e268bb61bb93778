// Edits a text in place, as the keys and the mouse of a host's window say. All points and areas are
// in the coordinates of the text, inside the transform of its symbol.
#pragma once

#include "text/object/drawing_text.h"

#include <functional>
#include <optional>

enum EDITMESSAGE : uint32_t { EDIT_KEY_DOWN = 0x100, EDIT_CHAR = 0x102 };
enum EDITKEY : uint32_t {
    EDITKEY_END = 0x23,
    EDITKEY_HOME = 0x24,
    EDITKEY_LEFT = 0x25,
    EDITKEY_UP = 0x26,
    EDITKEY_RIGHT = 0x27,
    EDITKEY_DOWN = 0x28,
    EDITKEY_INSERT = 0x2D,
    EDITKEY_DELETE = 0x2E
};
enum EDITMODIFIER : uint32_t { EDIT_SHIFT = 1, EDIT_CTRL = 2 };

struct TEXTSELECTION { // paragraphs and the positions between their letters, from 0
    int32_t anchorParagraph = 0, anchorPosition = 0;
    int32_t caretParagraph = 0, caretPosition = 0; // the moving end

    bool operator==(const TEXTSELECTION&) const = default;
};

struct SELECTEDFORMAT {
    TEXTFORMAT format;       // of the letters typed next, or of the first ones selected
    uint32_t paraFields = 0; // in which others that are selected differ (whole_text_format.h)
    uint32_t fontFields = 0;
};

enum EDITNOTICEKIND : uint32_t {
    NOTICE_FORMAT = 0,       // the letters typed next look otherwise than those told last
    NOTICE_OUT_OF_SIGHT = 1, // the caret stands where the context shows nothing
    NOTICE_OVERFLOW = 3,     // the frames can't show the whole text
    NOTICE_LAST_RUN = 4,     // of those that the mouse has selected
    NOTICE_RUN = 5,
    NOTICE_FRAME = 6, // the caret has gone to another of linked frames
    NOTICE_FONT_REFUSED = 7
};
struct EDITNOTICE {
    EDITNOTICEKIND kind;
    TEXTFORMAT& format;               // a copy of that at the caret or of the run
    CDrawingText* member = nullptr;   // in which the caret stands now
    CDrawingText* previous = nullptr; // in which it stood
};
enum EDITANSWER : uint32_t { // to a run: what the host has changed in its format
    ANSWER_KEEP = 1,         // nothing, whatever else is answered
    ANSWER_PARAGRAPH = 2,
    ANSWER_LETTERS = 4
};

class CTextEditor
{
public:
    // The caret stands where the click was, else at the start of the text. It is drawn on the
    // context, which maps the drawing to the window; without one nothing is.
    explicit CTextEditor(CDrawingText& edited, CRenderContext* context = nullptr,
                         const POINT* click = nullptr);
    ~CTextEditor(); // what is a plain line becomes a label again
    CTextEditor(const CTextEditor&) = delete;
    CTextEditor& operator=(const CTextEditor&) = delete;

    // Gets what looks different now, and paints it or has it painted. The highlight isn't there
    // meanwhile; a host that paints later does so between HideSelection and ShowSelection.
    std::function<void(CDrawingText& member, const RECT& area)> repaint;

    // Gets what else a host may show, after keys, typed text and selections with the mouse. Only
    // what it answers to a run counts.
    std::function<uint32_t(const EDITNOTICE&)> notify;

    // ---- keys: false when nothing was done ----
    bool TypeText(std::string_view characters); // in place of what is selected
    bool OnKeyMessage(uint32_t message, uint32_t wParam, uint32_t lParam, uint32_t modifiers)
    {
        return OnKey(message, wParam, lParam & 0xFFFF, lParam >> 16, modifiers);
    }
    bool OnKey(uint32_t message, uint32_t key, uint32_t repeat, uint32_t keyData,
               uint32_t modifiers); // Ctrl counts only with key data

    // ---- the mouse ----
    bool OnMouseDown(POINT point);
    bool OnMouseMove(POINT point); // selects from where the button went down
    bool OnMouseUp(POINT point);
    // Something that is dragged over the text shows where it would land; the selection stays.
    bool OnDragEnter(POINT point);
    bool OnDragOver(POINT point);
    bool OnDragLeave();

    // ---- what is selected ----
    TEXTSELECTION GetSelectionPosition();
    bool SetSelectionPosition(const TEXTSELECTION& place); // false: the text ends before it
    bool SelectParagraph(int32_t number, bool thenToItsEnd);
    int32_t GetParagraphCount();
    int32_t GetCaretParagraph() { return GetSelectionPosition().caretParagraph; }
    int32_t GetCaretPosition() { return GetSelectionPosition().caretPosition; }
    void HideSelection(bool isPaintedOver = false); // and keep it
    void ShowSelection();                           // as far as the text still goes
    RECT GetSelectionBox();         // where it is shown, in the frame or frames that show it
    CDrawingText& GetCaretMember(); // that of linked frames in which the caret stands

    // ---- formats: single fields, of all that is selected or of the letters typed next ----
    // Paragraphs and letters' own fonts change as a whole. The text keeps the format for what
    // others will add. False: a letter's own font is higher than the frame, and was refused.
    bool ApplyParaFormat(const PARAFORMATREC& record, uint32_t fields);
    bool ApplyCharFormat(const CHARFORMATREC& record, uint32_t fields);
    bool ApplyFont(const FONTREC& font, uint32_t fields);
    SELECTEDFORMAT GetFormat();
    // Tells the format of a paragraph, counted from 1; 0 and -1 mean that of the caret. False:
    // there is none.
    bool GetParaFormatAt(PARAFORMATREC& record, int32_t number);

private:
    class HighlightPause // for a change of what is selected, or of its lines
    {
    public:
        explicit HighlightPause(CTextEditor& editor)
            : editor(editor), wasShown(std::exchange(editor.isHighlighted, false))
        {
            if (wasShown) editor.InvertSelection();
        }
        ~HighlightPause()
        {
            if (wasShown) editor.InvertSelection();
            editor.isHighlighted = wasShown;
        }
        HighlightPause(const HighlightPause&) = delete;
        HighlightPause& operator=(const HighlightPause&) = delete;

    private:
        CTextEditor& editor;
        const bool wasShown;
    };

    TEINSTANCE& Engine() { return host->GetEngine(); }
    TENODE* GetContent() { return host->members.front()->frame->block->content; }
    bool HasCaret(); // after it was found again if need be
    bool IsCaret() const;
    TEPOSITION GetCaret();     // the moving end
    TESTYLE* GetTypingStyle(); // of the first letter selected, or of the one before the caret
    const TEXTFORMAT& GetTypingFormat();
    TEXTFORMAT& ChangeTypingFormat(); // until the caret moves

    std::vector<TESTYLECHANGE> GetSelectedRuns(bool wholeParagraphs);
    bool Restyle(bool wholeParagraphs, FunctionRef<void(TEXTFORMAT&)> change);
    void ChangeDefaults(FunctionRef<void(TEXTFORMAT&)> change);

    CDrawingText* FindMember(const TEBLOCK& block);
    void InvertPiece(const TERECT& piece, const TEBLOCK& block);
    void InvertSelection();
    void InvertDropCaret();

    struct SHOWNAREA {
        CDrawingText* member; // of linked frames
        RECT area;
    };
    std::vector<SHOWNAREA> GetBoxes() const; // of all that is drawn
    std::vector<SHOWNAREA> GetDamagedLines(TEDAMAGES damages);
    // Does what changes the text, and has what looks different painted.
    bool Change(FunctionRef<TESTATUS(TEDAMAGES& damage)> change);
    bool Apply(std::span<TEEDITCMD> commands);
    bool Type(uint16_t code, uint32_t count);

    void Step(uint16_t code, uint32_t count);
    void Go(std::initializer_list<int> commands); // TECARETCOMMAND
    void Move(bool extends, FunctionRef<void()> move);
    void GoToPreviousWord();
    void GoToNextWord();
    void GoBehindNextWord();
    void GoByParagraph(uint32_t key);
    bool OnKeyDown(uint32_t key, uint32_t repeat, bool hasShift, bool hasCtrl);
    bool OnChar(uint16_t code, uint32_t repeat, bool hasCtrl);

    void Notify(EDITNOTICEKIND kind, CDrawingText* member = nullptr,
                CDrawingText* previous = nullptr);
    void NotifyOfCaret();
    bool IsCaretInSight();
    void OfferSelectedRuns();

    struct PLACEINBLOCK {
        TEBLOCK* block;
        POINT place;
    };
    PLACEINBLOCK FindBlock(POINT point);
    bool FindPosition(POINT point, TEPOSITION& found); // the selection stays
    bool FindPosition(int32_t paragraph, int32_t position, TEPOSITION& found);

    std::vector<PATHLETTER> PlacePathLetters();
    TEPOSITION FindOnPath(POINT point);
    std::vector<POINT> GetPathHighlight(); // an outline, or the line of a caret

    const CRefHandle<CDrawingText> text;
    CRefHandle<CDrawingText> label; // the text as it was, where it was one
    CRenderContext* const context;
    CRefHandle<CTextEngineHost> host;         // to which the selection belongs
    TESELECTION* selection = nullptr;         // the engine's, which keeps it over all changes
    std::unique_ptr<CTextStyle> pendingStyle; // of the letters typed next
    std::optional<TEXTSELECTION> hidden;      // by HideSelection
    bool isHighlighted = false;               // on the context
    std::optional<TEXTFORMAT> toldFormat;     // by the last notice
    CDrawingText* toldMember = text.Get();    // it may be gone
    bool overwrites = false;
    bool isMouseDown = false;
    std::optional<POINT> dropPoint;
    std::optional<TEXTSELECTION> dropCaret; // that is shown
};
