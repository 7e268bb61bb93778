// What is drawn with five styles: symbols, layers and pages. And the way their styles get onto a
// render context and off again, where the caller's wishes meet the object's own.
#pragma once

#include "engine/styles/style_slot.h"
#include "model/symbols/style_set.h"
#include "storage/document/property_set.h"

class CChunkStream;
class CDocStream;
class CRenderContext;

enum DRAWFLAGS : uint32_t {
    DRAW_LINE_CONTEXT_COLOR = 0x01, // the object's line in the colours of the context's line
    DRAW_LINE_SIMPLE = 0x02,        // a wide line as a hairline
    DRAW_NO_LINE = 0x03,
    DRAW_NO_LINE_END = 0x04,
    DRAW_NO_EFFECT = 0x08,
    DRAW_FILL_CONTEXT_COLOR = 0x10,
    DRAW_FILL_SIMPLE = 0x20, // any fill as a solid one of its first colour
    DRAW_NO_FILL = 0x30,
    DRAW_NO_FONT = 0x40,
    DRAW_TEXT_OUTLINE = 0x80, // texts show their frame only
    DRAW_HOST_1 = 0x100,      // for objects of hosts: the library doesn't ask for these
    DRAW_HOST_2 = 0x200,
    DRAW_HOST_3 = 0x400,
    DRAW_SKIP_MARKED = 0x800, // layers whose property 13 is 65535 are left out
    DRAW_PICTURE_PLACEHOLDER = 0x1000,
    DRAW_OUTLINE_ONLY = 0x2000, // embedded objects
    DRAW_HIDDEN = 0x4000,       // invisible objects too
    DRAW_REVERSE = 0x8000,      // last to first
    DRAW_SOLID_PATTERN = 0x10000,
    DRAW_SOLID_GRADIENT = 0x20000,
    DRAW_SOLID_HATCH = 0x40000,
    DRAW_SOLID_TILED = 0x80000,

    DRAW_NO_STYLES = DRAW_NO_LINE | DRAW_NO_LINE_END | DRAW_NO_EFFECT | DRAW_NO_FILL, // but fonts
    // Outlines in the context's line, embedded objects as outlines.
    DRAW_WIREFRAME = DRAW_NO_STYLES | DRAW_HOST_2 | DRAW_HOST_3 | DRAW_SKIP_MARKED |
                     DRAW_PICTURE_PLACEHOLDER | DRAW_OUTLINE_ONLY,
    // Members of a path bring their outlines alone, hidden ones too.
    DRAW_PATH_MEMBER = DRAW_NO_STYLES | DRAW_HOST_1 | DRAW_HOST_2 | DRAW_PICTURE_PLACEHOLDER |
                       DRAW_OUTLINE_ONLY | DRAW_HIDDEN
};
static_assert(DRAW_WIREFRAME == 0x3E3F && DRAW_PATH_MEMBER == 0x733F);

// The bits of each style in a style mask word: overrides shifted by 16, what is passed on to the
// things inside shifted by 24.
enum STYLEMASK : uint32_t {
    STYLEMASK_LINE = 0x03030000,
    STYLEMASK_LINE_END = 0x04040000,
    STYLEMASK_FILL = 0x30300000,
    STYLEMASK_EFFECT = 0x08080000,
    STYLEMASK_FONT = 0x40400000,

    STYLEMASK_OVERRIDES = 0x00FF0000,
    STYLEMASK_PASSED_ON = 0xFF000000,
    STYLEMASK_PASSES_LINE_COLOR = DRAW_LINE_CONTEXT_COLOR << 24, // and not how wide the line is
    STYLEMASK_PASSES_LINE_WIDTH = DRAW_LINE_SIMPLE << 24,
    STYLEMASK_PASSES_FILL_COLOR = DRAW_FILL_CONTEXT_COLOR << 24
};
constexpr uint32_t SymMergeStyleMask(uint32_t word, uint32_t mask, uint32_t group)
{
    return (word & ~group) | (mask & group);
}

// What a render context had before an object's styles were applied.
struct STYLESTATE {
    StyleSlot<CLineStyle> line;
    StyleSlot<CLineEndStyle> lineEnd;
    StyleSlot<CFillStyle> fill;
    StyleSlot<CEffectStyle> effect;
    FONTREC font;
    bool hasFont = false;
    std::unique_ptr<CLineStyle> temporaryLine; // made for this application
    std::unique_ptr<CFillStyle> temporaryFill;
};

class CStyledObject
{
public:
    virtual ~CStyledObject() = default;

    bool IsVisible() const
    {
        uint16_t visible = 0;
        return properties.GetWord(PROPID_VISIBLE, visible) && visible != 0;
    }
    void SetVisible(bool visible) { ChangeProperties().SetNumber(PROPID_VISIBLE, visible); }
    const CPropertySet& GetProperties() const { return properties; }
    CPropertySet& ChangeProperties()
    {
        PropertiesChange();
        return properties;
    }
    virtual bool Draw(CRenderContext& /*context*/, uint32_t /*drawFlags*/) { return true; }

    // The object goes on owning what the getters answer; the setters store copies, and null clears.
    // `mask` brings the style's bits of the style mask word.
    virtual CLineStyle* GetLineStyle() const { return nullptr; }
    virtual CLineEndStyle* GetLineEndStyle() const { return nullptr; }
    virtual CFillStyle* GetFillStyle() const { return nullptr; }
    virtual CEffectStyle* GetEffectStyle() const { return nullptr; }
    virtual FONTREC* GetFontRecord() const { return nullptr; }
    virtual void SetLineStyle(const CLineStyle* /*line*/, uint32_t /*mask*/) {}
    virtual void SetLineEndStyle(const CLineEndStyle* /*lineEnd*/, uint32_t /*mask*/) {}
    virtual void SetFillStyle(const CFillStyle* /*fill*/, uint32_t /*mask*/) {}
    virtual void SetEffectStyle(const CEffectStyle* /*effect*/, uint32_t /*mask*/) {}
    virtual void SetFontRecord(const FONTREC* /*font*/, uint32_t /*mask*/) {}
    uint32_t GetStyleMask() const { return styleMask; }
    void SetStyleMask(uint32_t mask) { styleMask = mask; } // and leaves the styles as they are

    // Answers the draw mask for what lies inside; every call is followed by SymRestoreStyles.
    uint32_t ApplyStyles(CRenderContext& context, uint32_t drawFlags, uint32_t maskWord,
                         uint32_t& restoreSet, STYLESTATE& state) const;

    // The properties in both file forms. The chunk form is read after its tag 0x80000044.
    bool ReadPropertiesRecord(CDocStream& stream);
    bool WritePropertiesRecord(CDocStream& stream);
    bool ReadPropertiesChunk(CChunkStream& stream);
    bool WritePropertiesChunk(CChunkStream& stream);

protected:
    // What a setter does. The copy comes first: an object may be given its own style.
    template <class Style> void StoreStyle(std::unique_ptr<Style>& slot, const Style* style,
                                           uint32_t mask, STYLEMASK group)
    {
        slot = StyleCopy(style);
        styleMask = SymMergeStyleMask(styleMask, mask, group);
        StyleStored(group);
    }
    virtual void StyleStored(STYLEMASK) {}
    virtual void PropertiesChange() {}

private:
    CPropertySet properties;

protected:
    uint32_t styleMask = 0; // last: symbols go on in the same word
};

// An object that owns its five styles. Base is CStyledObject or derives from it.
template <class Base> class OwnsStyles : public Base
{
public:
    using Base::Base;

    CLineStyle* GetLineStyle() const override { return styles.line.get(); }
    CLineEndStyle* GetLineEndStyle() const override { return styles.lineEnd.get(); }
    CFillStyle* GetFillStyle() const override { return styles.fill.get(); }
    CEffectStyle* GetEffectStyle() const override { return styles.effect.get(); }
    FONTREC* GetFontRecord() const override { return styles.font.get(); }
    void SetLineStyle(const CLineStyle* line, uint32_t mask) override
    {
        this->StoreStyle(styles.line, line, mask, STYLEMASK_LINE);
    }
    void SetLineEndStyle(const CLineEndStyle* lineEnd, uint32_t mask) override
    {
        this->StoreStyle(styles.lineEnd, lineEnd, mask, STYLEMASK_LINE_END);
    }
    void SetFillStyle(const CFillStyle* fill, uint32_t mask) override
    {
        this->StoreStyle(styles.fill, fill, mask, STYLEMASK_FILL);
    }
    void SetEffectStyle(const CEffectStyle* effect, uint32_t mask) override
    {
        this->StoreStyle(styles.effect, effect, mask, STYLEMASK_EFFECT);
    }
    void SetFontRecord(const FONTREC* font, uint32_t mask) override
    {
        this->StoreStyle(styles.font, font, mask, STYLEMASK_FONT);
    }

protected:
    STYLESET styles;
};

uint32_t SymApplyStyles(CRenderContext& context, uint32_t drawFlags, uint32_t maskWord,
                        uint32_t& restoreSet, STYLESTATE& state, CLineStyle* line,
                        CLineEndStyle* lineEnd, CFillStyle* fill, CEffectStyle* effect,
                        const FONTREC* font);
void SymRestoreStyles(CRenderContext& context, uint32_t restoreSet, STYLESTATE& state);

// Styles are on a context as long as the guard lives.
class AppliedStyles
{
public:
    AppliedStyles(const CStyledObject& object, CRenderContext& context, uint32_t drawFlags)
        : context(context),
          drawMask(object.ApplyStyles(context, drawFlags, object.GetStyleMask(), restoreSet, state))
    {
    }
    // The styles of a text, which has no line ends.
    AppliedStyles(const STYLESET& styles, const FONTREC* font, CRenderContext& context,
                  uint32_t drawFlags)
        : context(context),
          drawMask(SymApplyStyles(context, drawFlags, 0, restoreSet, state, styles.line.get(),
                                  nullptr, styles.fill.get(), styles.effect.get(), font))
    {
    }
    ~AppliedStyles() { SymRestoreStyles(context, restoreSet, state); }
    AppliedStyles(const AppliedStyles&) = delete;
    AppliedStyles& operator=(const AppliedStyles&) = delete;

    uint32_t GetDrawMask() const { return drawMask; } // for what lies inside

private:
    CRenderContext& context;
    uint32_t restoreSet = 0;
    STYLESTATE state;
    const uint32_t drawMask;
};
