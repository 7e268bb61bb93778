// The scene that a symbol shows. Copies of the symbol share it, and make it unique before they
// change it.
#pragma once

#include "model/lists/symbol_list.h"
#include "scene3d/render/scene_view.h"

#include <array>

struct SCENESTYLES;

class CSceneContent : public CRefObject
{
public:
    CSceneContent() = default;

    CObjectRef Clone() override { return CObjectRef(new CSceneContent(*this)); }
    uint32_t GetDrawWeight() const override;
    virtual bool IsExtended() const { return false; }
    virtual uint32_t GetBeginTag() const { return kBeginTag; }

    // S3DDRAWFLAGS but for the order, which the other flags tell.
    virtual bool Draw(CRenderContext& context, uint32_t drawFlags, S3DRENDERMODE mode,
                      uint32_t sceneFlags);
    virtual void FollowFill(const CFillStyle&) {} // of the symbol
    // The flat picture as path symbols; null when nothing is there.
    virtual std::unique_ptr<CSymbolList> ToSymbolList(CRenderContext& context,
                                                      const SCENESTYLES& styles);

    // The corners of the box around the scene, in the symbol's coordinates. False: nothing is
    // there, or it reaches the eye and shows in its frame only.
    bool GetCorners(std::array<POINT, 8>& box);
    RECT GetFrame();                                 // empty: it shows whole
    VEC3F GetCentre() const;                         // in the world
    void InvalidateCorners() { hasCorners = false; } // after each change of the scene's shape

    bool Read(CChunkStream& stream); // after the begin tag
    bool Write(CChunkStream& stream);

    static constexpr uint32_t kBeginTag = 0xC0000094;

    CS3dView view;

protected:
    CSceneContent(const CSceneContent&) = default;

    virtual bool ReadBody(CChunkStream& stream);
    virtual bool WriteBody(CChunkStream& stream);

private:
    std::array<POINT, 8> corners;
    bool hasCorners = false;
};

// A scene whose material may follow the symbol's fill, and whose lights stand around it.
class CSceneContentEx final : public CSceneContent
{
public:
    CSceneContentEx();

    CObjectRef Clone() override { return CObjectRef(new CSceneContentEx(*this)); }
    bool IsExtended() const override { return true; }
    uint32_t GetBeginTag() const override { return kBeginTag; }

    bool Draw(CRenderContext& context, uint32_t drawFlags, S3DRENDERMODE mode,
              uint32_t sceneFlags) override;
    void FollowFill(const CFillStyle& fill) override;
    std::unique_ptr<CSymbolList> ToSymbolList(CRenderContext& context,
                                              const SCENESTYLES& styles) override;

    // The largest of width, height and depth.
    int32_t GetExtent();
    void InvalidateExtent() { hasExtent = false; }
    void SetUseAppearance(bool use, bool force);

    // How finely curved surfaces are divided: by the size that the scene is drawn in.
    bool NeedsNewDetail(int32_t size) const;
    void SetDetail(int32_t size);
    void ForgetDetail() { detailSize = kNoDetail; }

    static constexpr uint32_t kBeginTag = 0xC0000096;

private:
    static constexpr int32_t kNoDetail = -1;

    CSceneContentEx(const CSceneContentEx& other);
    bool ReadBody(CChunkStream& stream) override;
    bool WriteBody(CChunkStream& stream) override;
    void MakeAppearance();
    void PlaceLights();

    int32_t carried = 0; // kept for files
    int32_t extent = 0;
    bool hasExtent = false;
    int32_t detailSize = kNoDetail;
    bool usesAppearance = false;         // it is the root node's material
    CRefHandle<CS3dMaterial> appearance; // follows the fill when it is a Phong material
    double ambientFactor = 0;
};

// The place that an extended scene symbol can go back to.
class CSceneTransformNode final : public CRefObject
{
public:
    CObjectRef Clone() override { return MakeRef<CSceneTransformNode>(*this); }
    bool Read(CChunkStream& stream); // after the begin tag
    bool Write(CChunkStream& stream);

    static constexpr uint32_t kBeginTag = 0xC0001150;

    MATRIX4X3D matrix;    // of the scene's root node
    POINT position{0, 0}; // of the symbol
};
