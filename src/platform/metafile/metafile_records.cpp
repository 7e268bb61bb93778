// Reading the bytes of metafiles: nothing here trusts a size.
#include "platform/metafile/metafile_records.h"

#include <algorithm>
#include <cstring>
#include <functional>

// Splits metafile bytes into a header and records, and hands out slot numbers for objects. Each
// Take cuts one record off the front of the caller's span, so calling it again reads the next.
// Records point into those bytes, which must outlive them. Sizes count 16-bit words, hence the
// factors of 2.
std::optional<METAHEADER> ReadMetafileHeader(std::span<const uint8_t> metafile)
{
    METAHEADER header;
    if (metafile.size() < sizeof header) return std::nullopt;
    std::memcpy(&header, metafile.data(), sizeof header);
    const bool isKnown = (header.mtType == 1 || header.mtType == 2) &&
                         header.mtHeaderSize == sizeof header / 2 &&
                         (header.mtVersion == 0x100 || header.mtVersion == 0x300);
    return isKnown ? std::optional(header) : std::nullopt;
}

MetafileRecord::MetafileRecord(std::span<const uint8_t> record)
    : parameters(record.subspan(2 * kRecordHeadWords))
{
    std::memcpy(&function, record.data() + 4, sizeof function);
}

std::optional<MetafileRecord> MetafileRecord::Take(std::span<const uint8_t>& bytes)
{
    if (bytes.size() < 2 * kRecordHeadWords) return std::nullopt;
    uint32_t words;
    std::memcpy(&words, bytes.data(), sizeof words);
    // A size below the head, such as 0, would never move a reader forward. Halving the byte count
    // avoids doubling a 32-bit size, which could overflow.
    if (words < kRecordHeadWords || words > bytes.size() / 2) return std::nullopt;
    const MetafileRecord record(bytes.first(2 * size_t{words}));
    bytes = bytes.subspan(2 * size_t{words});
    return record;
}

METARECORD* MetafileRecord::Raw() const
{
    const uint8_t* start = parameters.data() - 2 * kRecordHeadWords;
    return reinterpret_cast<METARECORD*>(const_cast<uint8_t*>(start));
}

std::span<const uint8_t> MetafileRecord::From(size_t index) const
{
    return index < Words() ? parameters.subspan(2 * index) : std::span<const uint8_t>();
}

MetafileRecord::Arguments MetafileRecord::ArgumentsOf(size_t count) const
{
    Arguments arguments{};
    for (size_t i = 0; i < std::min(count, arguments.size()); ++i) {
        // The last word is the first argument: with a count of 4, argument 0 is word 3.
        arguments[i] = Word(count - 1 - i);
    }
    return arguments;
}

uint16_t ObjectSlots::Take()
{
    if (released.empty()) return used++;
    // The heap keeps the smallest number on top: after 5 and 2 are released, 2 is taken first.
    std::ranges::pop_heap(released, std::greater<>());
    const uint16_t slot = released.back();
    released.pop_back();
    return slot;
}

void ObjectSlots::Release(uint16_t slot)
{
    released.push_back(slot);
    std::ranges::push_heap(released, std::greater<>());
}
