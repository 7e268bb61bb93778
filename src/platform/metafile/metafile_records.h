// Metafiles behind their handles.
#pragma once

#include "platform/metafile/metafile_format.h"
#include "platform/system/handle_table.h"

// What stands behind a metafile's handle. Whoever plays it holds the bytes too, so that they stay
// when the metafile is deleted meanwhile.
class Metafile : public HandleObject
{
public:
    static constexpr HandleKind kKind = HandleKind::Metafile;
    using Bytes = std::vector<uint8_t>;
    explicit Metafile(Bytes&& content)
        : HandleObject(kKind), bytes(std::make_shared<const Bytes>(std::move(content)))
    {
    }

    const std::shared_ptr<const Bytes> bytes;
};
