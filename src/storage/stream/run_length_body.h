// The run-length encoder of a record file's body. Encoded bytes are added to the output that the
// caller gives; some decoded ones always wait here until it is known what they become.
#pragma once

#include <cstddef>
#include <cstdint>
#include <vector>

class CRunLengthEncoder
{
public:
    using Output = std::vector<uint8_t>;

    void Encode(const uint8_t* bytes, size_t size, Output& out);
    void Flush(Output& out);

    // Takes a few bytes that may still be overwritten, here or in the output, because they stay
    // together and as they are. Answers how far behind the end of the output the first will lie.
    size_t Place(const uint8_t* bytes, size_t size, Output& out);
    void Overwrite(size_t distance, const uint8_t* bytes, size_t size);

private:
    enum class Step : uint8_t {
        Empty,
        OneByte,
        Pair,
        Run,        // equal bytes, at least three
        Literal,    // mixed bytes
        Placed,     // mixed bytes; what comes next can't form a pair with the last one
        LiteralPair // mixed bytes, the last two equal
    };
    void Add(uint8_t byte, Output& out);
    void WriteRun(Output& out, uint32_t length);
    void WriteLiterals(Output& out, uint32_t length);
    void Drop(uint32_t length);

    Step step = Step::Empty;
    uint8_t last = 0;
    uint32_t count = 0; // of the bytes that wait
    uint8_t waiting[256];
};
