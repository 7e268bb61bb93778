// Records what is drawn as a metafile: in memory for whoever takes it, or as a placeable file.
#pragma once

#include "engine/dc_render_context.h"

#include <string>

class CMetafileRenderContext final : public CDCRenderContext
{
public:
    explicit CMetafileRenderContext(const char* file); // null: in memory
    // The placeable file is written when the context is closed.
    CMetafileRenderContext(const char* placeableFile, uint32_t resolution, const RECT& bounds);
    CMetafileRenderContext(const CMetafileRenderContext&) = delete;
    ~CMetafileRenderContext() override;

    bool Open(const char* file); // a new recording, after a close
    bool Close();                // false: nothing was recorded, or the file could not be written
    HMETAFILE DetachMetafile();  // closes; null: there is none any more

private:
    bool WritePlaceableFile() const;

    HMETAFILE metafile = nullptr; // of the last recording
    RECT bounds{0, 0, 0, 0};
    uint32_t resolution = 0; // units per inch
    std::string placeableFile;
};
