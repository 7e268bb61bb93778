// What writes into chunk files needs of their stream, also while the class itself is being built.
#pragma once

#if __has_include("storage/stream/chunk_stream.h")
#include "storage/stream/chunk_stream.h"
#else
#include "storage/stream/document_stream.h"

class CChunkStream : public CDocStream
{
};
#endif
