// A 3D scene in a drawing. What would turn or mirror the flat picture turns the scene itself where
// it can, so that its light stays where it is (scene_transforms.cpp).
#pragma once

#include "engine/engine_start.h"
#include "model/symbols/symbol.h"
#include "scene3d/symbol/scene_content.h"

struct HOOKCONTEXT;

enum : uint32_t { // kinds of symbols in the chunk form
    CHUNKKIND_SCENE = 0x88000090,
    CHUNKKIND_SCENE_EX = 0x88000092
};

enum SCENEMODE : uint32_t {
    SCENE_BOXES = 1,
    SCENE_WIREFRAME = 2,
    SCENE_OWN_FILL = 3, // all faces in the symbol's fill
    SCENE_FLAT = 4,
    SCENE_GOURAUD = 0x10,
    SCENE_PIXELS = 0x20,
    SCENE_PIXELS_2 = 0x100,
    SCENE_DEFAULT = 0x200
};
S3DRENDERMODE S3dSceneRenderLevel(uint32_t sceneMode);

class CSceneSymbol : public CSymbol
{
public:
    explicit CSceneSymbol(CSceneContent* content = nullptr);

    CSymbolRef CloneSymbol() const override { return CSymbolRef(new CSceneSymbol(*this)); }
    void CalcBounds(CRenderContext& context, RECT& out, int mode, uint32_t drawMask) override;
    bool DrawGeometry(CRenderContext& context, uint32_t drawMask) override;
    uint32_t GetContentFlags() const override { return CONTENTFLAGS_SCENE; }
    uint32_t GetDrawWeight() const override;

    CLineStyle* GetLineStyle() const override { return line ? line.get() : GreNoLine; }
    CFillStyle* GetFillStyle() const override { return fill.get(); }
    void SetLineStyle(const CLineStyle* style, uint32_t mask) override; // without dashes
    void SetFillStyle(const CFillStyle* style, uint32_t mask) override;

    bool ReadChunk(CChunkStream& stream) override;
    bool WriteChunk(CChunkStream& stream) override;
    bool ReadRecord(CDocStream&, uint32_t) override { return false; } // there is no such form
    bool WriteRecord(CDocStream&) override { return false; }

    void Rotate(DPOINT centre, ANGLE10 angle) override;
    void Scale(DPOINT centre, double sx, double sy) override;
    void SetTransform(const XFORMENTRY& other) override;

    CSceneContent* GetContent() const { return content.Get(); }
    uint32_t GetRenderMode() const { return renderMode; }
    bool SetContent(CSceneContent* other); // false: null, or extended ones only
    virtual void SetRenderMode(uint32_t mode, bool force);
    // Gives curved surfaces the detail that suits the size they are drawn in.
    virtual void FitDetail(CRenderContext&) {}
    // Path symbols that look like the flat picture, in a clipped group where it shows in its frame
    // only; null when there is none.
    std::unique_ptr<CSymbolList> ConvertToSymbols(CRenderContext& context);

protected:
    CSceneSymbol(const CSceneSymbol& other); // shares the content

    virtual uint32_t GetChunkKind() const { return CHUNKKIND_SCENE; }
    virtual bool TakesContent(const CSceneContent&) const { return true; }
    virtual bool ReadChunkBody(CChunkStream& stream); // after the tag of the kind
    virtual bool WriteChunkBody(CChunkStream& stream, bool isFull);
    virtual void InvalidateScene();

    CRefHandle<CSceneContent> content; // null until it is read

private:
    S3DRENDERMODE FindLevel(const CRenderContext& context, uint32_t drawMask) const;
    bool DrawContent(CRenderContext& context, uint32_t drawMask);
    RECT MeasurePicture(CRenderContext& context, uint32_t drawMask, CLineStyle* edges);
    bool ReadContent(CChunkStream& stream, uint32_t tag);

    uint32_t renderMode = SCENE_FLAT; // SCENEMODE, or whatever a file says
    uint32_t litMode = SCENE_FLAT;    // before a gradient or the like painted the faces
    std::unique_ptr<CLineStyle> line; // null: none
    std::unique_ptr<CFillStyle> fill;
};

// One that knows how fine and how deep it is to look.
class CSceneSymbolEx final : public CSceneSymbol
{
public:
    explicit CSceneSymbolEx(CSceneContentEx* content = nullptr);

    CSymbolRef CloneSymbol() const override { return CSymbolRef(new CSceneSymbolEx(*this)); }
    bool HasIdentityTransform() const override;
    void ClearTransform() override;

    void SetRenderMode(uint32_t mode, bool force) override;
    void SetQuality(int32_t level, bool force); // 0 to 3
    int32_t GetQuality() const { return quality; }
    void SetPerspective(int32_t percentage, bool force); // 0: parallel
    void FitDetail(CRenderContext& context) override;    // as the quality asks

private:
    CSceneSymbolEx(const CSceneSymbolEx&) = default;

    uint32_t GetChunkKind() const override { return CHUNKKIND_SCENE_EX; }
    bool TakesContent(const CSceneContent& other) const override { return other.IsExtended(); }
    bool ReadChunkBody(CChunkStream& stream) override;
    bool WriteChunkBody(CChunkStream& stream, bool isFull) override;
    void InvalidateScene() override;
    bool ReadTransformNode(CChunkStream& stream);
    CSceneContentEx* GetContentEx() const { return static_cast<CSceneContentEx*>(content.Get()); }
    int32_t ComputeDetailSize(const CRenderContext& context) const;

    int32_t carried = 0; // kept for files
    int32_t perspective = 0;
    int32_t quality = 1;
    CRefHandle<CSceneTransformNode> transformNode; // null: none
};

// Lets drawings find the creator of scenes.
void S3dRegisterCreators(HOOKCONTEXT& context);
