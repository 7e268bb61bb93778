// The base of all that a 3D scene is made of. Nodes are shared, not copied, when their owner is
// copied: whoever keeps one holds it by a CRefHandle.
#pragma once

#include "storage/stream/ref_object.h"

#include <cstdint>
#include <string>

class CS3dArchive;

class CS3dNode : public CRefObject
{
public:
    CObjectRef Clone() override = 0;

    // The body of the stored form; frame and name belong to the archive (node_archive.h).
    virtual bool Read(CS3dArchive& archive) = 0;
    virtual bool Write(CS3dArchive& archive) = 0;
    virtual uint32_t GetTypeId() const = 0; // S3DKIND
    // With all that lies inside, counted again each time it is repeated.
    uint32_t GetDrawWeight() const override { return 1; }

    std::string name; // empty: none

protected:
    CS3dNode() = default;
    CS3dNode(const CS3dNode&) = default;
};
