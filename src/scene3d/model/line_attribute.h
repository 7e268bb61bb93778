// The line that a shape and what lies inside it are drawn with.
#pragma once

#include "engine/styles/line_style.h"
#include "scene3d/model/node_kinds.h"
#include "scene3d/model/scene_node.h"

class CS3dLineAttribute final : public CS3dNode
{
public:
    explicit CS3dLineAttribute(std::unique_ptr<CLineStyle> style = nullptr)
        : style(std::move(style))
    {
    }

    CObjectRef Clone() override // without the name
    {
        return MakeRef<CS3dLineAttribute>(style ? style->Clone() : nullptr);
    }
    bool Read(CS3dArchive& archive) override;
    bool Write(CS3dArchive& archive) override;
    uint32_t GetTypeId() const override { return S3DKIND_LINE_ATTRIBUTE; }

    CLineStyle* GetStyle() const { return style.get(); } // null: none

private:
    std::unique_ptr<CLineStyle> style;
};
