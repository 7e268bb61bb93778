// The characters of a text. In the engine a paragraph ends with the byte 18.
#include "text/object/drawing_text.h"
#include "textengine/content/character_codes.h"

#include <algorithm>

namespace
{

bool IsPlainLine(std::string_view characters)
{
    return std::ranges::none_of(characters, [](char c) { return uint8_t(c) < ' '; });
}

bool HasMarkedChars(const TENODE& paragraph) // with spacing of their own, which labels can't have
{
    return std::ranges::any_of(paragraph.cells, [](const TECELL& cell) {
        return cell.code == TE_CH_EMSPACE || cell.flags & TE_CELL_KERNED;
    });
}

// Line ends of any kind end a paragraph. Other codes that mean nothing show as dots.
std::string ToEngineText(std::string_view characters)
{
    std::string bytes;
    bytes.reserve(characters.size());
    for (size_t i = 0; i < characters.size(); ++i) {
        const uint16_t code = TeNormalizeChar(uint8_t(characters[i]));
        if (code == TE_CMD_PARAGRAPH) {
            bytes += char(TE_CH_PARAGRAPH);
            if (i + 1 < characters.size() && characters[i + 1] == '\n') ++i;
        } else {
            bytes += code == TE_CMD_BACKSPACE ? '.' : char(code);
        }
    }
    return bytes;
}

} // namespace

std::string CDrawingText::GetText() const
{
    if (!host) return text;
    TENODE* content = nullptr;
    TETEXTREC record;
    TEINSTANCE& engine = Engine();
    if (TeGetBlockContent(engine, frame->block, content) != TE_OK || !content) return {};
    TxtCheckMemory(TeGetContentText(engine, content, record));
    if (!record.bytes.empty()) record.bytes.pop_back(); // the end of the last paragraph
    std::erase_if(record.bytes, [](char c) { return c == TE_CH_MARKER || c == TE_CH_EMSPACE; });
    return std::move(record.bytes);
}

// New words stand around the anchor point, whatever blanks a label ended with.
void CDrawingText::StartNewText()
{
    const int32_t x = anchor.x;
    ConvertToRich();
    anchor.x = x;
    Engine();
}

// The new text looks like the first letters of the old one. A label goes on as one while it has
// a single line. A linked frame leaves the others, who keep the text that it didn't show.
bool CDrawingText::SetText(std::string_view characters)
{
    if (!host && IsPlainLine(characters)) {
        text = characters;
        return true;
    }
    std::string bytes = ToEngineText(characters);
    if (std::ranges::count(bytes, char(TE_CH_PARAGRAPH)) >= CTextEngineHost::kMostParagraphs) {
        return false;
    }
    StartNewText();
    CTextStyle* style = host->GetFirstStyle();
    if (IsLinked()) {
        const TEXTFORMAT kept = style ? style->format : Head().format;
        LeaveChain();
        style = host->AddStyle(kept);
    }
    if (!style) style = host->AddStyle(format);
    TETEXTREC record{std::move(bytes), {{0, style}}};
    const size_t end = record.bytes.find(char(TE_CH_PARAGRAPH));
    if (style->HasObjectInText() && end != std::string::npos) { // which the first paragraph keeps
        TEXTFORMAT look(style->format);
        look.paragraph.object = {};
        record.runs.push_back({int32_t(end + 1), host->AddStyle(look)});
    }
    FillFrame(record);
    return true;
}

// A single line in a single style that a label can have.
bool CDrawingText::ConvertToLabel(const CDrawingText* before)
{
    if (!host) return true;
    if (frameShape || IsOnPath() || IsLinked() || frame->block->mode.IsVertical()) return false;
    std::vector<TESTYLE*> styles;
    TxtCheckMemory(TeGetChainStyleSet(Engine(), frame->block->content, styles));
    std::string characters = GetText();
    if (styles.size() != 1 || !styles[0] || !IsPlainLine(characters) ||
        HasMarkedChars(*frame->block->content)) {
        return false;
    }
    const TEXTFORMAT& look = static_cast<const CTextStyle*>(styles[0])->format;
    const bool isSame =
        before && before->text == characters && before->format.GetFont() == look.GetFont();
    const bool isFitted = fitMode != TEXTFIT_BELOW && fitMode != 0;
    PARAFORMATREC plain;
    if (isSame) plain.alignment = look.paragraph.alignment;
    if ((isFitted && !isSame) || look.paragraph.object || !look.paragraph.tabs.empty() ||
        look.character.font || !look.paragraph.IsEqual(plain) || !look.character.IsEqual({})) {
        return false;
    }
    format = TEXTFORMAT(look);
    text = std::move(characters);
    LeaveEngine();
    if (isSame) {
        anchor = before->anchor;
        anchorMode = before->anchorMode;
    }
    return true;
}

void CDrawingText::SetRuns(std::span<const TEXTRUN> runs)
{
    StartNewText();
    TETEXTREC record;
    for (const TEXTRUN& run : runs) {
        record.runs.push_back({int32_t(record.bytes.size()), host->AddStyle(run.format)});
        std::string bytes = ToEngineText(run.text);
        for (size_t i = bytes.size(); i-- > 1;) { // an empty line ends the paragraph
            const bool isSecond = bytes[i] == TE_CH_LINEBREAK && bytes[i - 1] == TE_CH_LINEBREAK;
            if (isSecond) bytes[i] = TE_CH_PARAGRAPH;
        }
        record.bytes += bytes;
    }
    if (runs.empty()) record.runs.push_back({0, host->AddStyle(format)});
    FillFrame(record);
}

void CDrawingText::FillFrame(const TETEXTREC& record)
{
    TEINSTANCE& engine = host->GetEngine();
    TENODE* content = nullptr;
    TEDAMAGES damage;
    frame->block->defaultStyle = record.runs.front().value;
    TeGetBlockContent(engine, frame->block, content);
    ChangeLines([&] {
        TxtCheckMemory(content ? TeReplaceContentText(engine, content, record, damage)
                               : TeAppendContent(engine, frame->block, record, damage));
    });
    host->DropUnusedStyles();
    PlaceFrameless();
}
