// The page container in records. Those of a page are not framed in files of version 0x510.
//
//   container  u8 10; record: properties, var-uint pages, var-uint current page, pages
//   page       record: styled part, setup, data, var-uint layers, layers
//   layer      record: styled part, symbols
//   styled     record: properties, u32 style mask, styles
//   setup      record: u8 bits (0 custom, 1 mode), width and height, margins
//   data       record: u8 flag, i16 current layer, i16 second index, u32 and u32, two points,
//              u8 has a matrix, matrix
#include "geometry/transforms/value_records.h"
#include "model/pages/page.h"
#include "model/records/style_list_record.h"
#include "storage/stream/record_stream.h"

bool CStyledContainer::ReadPartRecord(CDocStream& stream)
{
    // Records have no tags: what a value means follows from its place alone. Each reader here has
    // to take the same fields in the same order and width as its writer.
    return stream.ReadFramed(RECORDFRAME_PART, [&] {
        return ReadPropertiesRecord(stream) && stream.ReadValue(styleMask) &&
               SymReadStylesRecord(stream, STYLE_ALL, styles);
    });
}

bool CStyledContainer::WritePartRecord(CDocStream& stream)
{
    return stream.WriteFramed(RECORDFRAME_PART, [&] {
        return WritePropertiesRecord(stream) && stream.WriteValue(styleMask) &&
               SymWriteStylesRecord(stream, styles);
    });
}

bool CLayer::ReadRecord(CDocStream& stream)
{
    // The styled part has a frame of its own inside that of the layer, and the symbols follow it
    // directly.
    return stream.ReadFramed(RECORDFRAME_PART,
                             [&] { return ReadPartRecord(stream) && symbols.ReadRecord(stream); });
}

bool CLayer::WriteRecord(CDocStream& stream)
{
    return stream.WriteFramed(
        RECORDFRAME_PART, [&] { return WritePartRecord(stream) && symbols.WriteRecord(stream); });
}

bool CPageSetup::ReadRecord(CDocStream& stream)
{
    return stream.ReadFramed(RECORDFRAME_PART, [&] {
        uint8_t bits = 0;
        if (!stream.ReadValue(bits)) return false;
        // Bit 0 is custom and bit 1 is mode, so a byte of 2 gives custom 0 and mode 1. Higher bits
        // are ignored.
        custom = bits & 1;
        mode = bits >> 1 & 1;
        return stream.ReadValue(size) && GeoRectRead(margins, stream);
    });
}

bool CPageSetup::WriteRecord(CDocStream& stream) const
{
    return stream.WriteFramed(RECORDFRAME_PART, [&] {
        // The shift binds tighter than the or: custom 1 with mode 5 gives 1 | 2 = 3. Reading that
        // yields mode 1, since only the difference from 0 is kept.
        return stream.WriteValue(uint8_t((custom != 0) | (mode != 0) << 1)) &&
               stream.WriteValue(size) && GeoRectWrite(margins, stream);
    });
}

bool CPage::ReadRecord(CDocStream& stream)
{
    const auto readData = [&] {
        // The flags and indices are narrower in the file than in the page, so they pass through
        // locals and reach the members only after everything has been read. Values, points and
        // matrix are read straight into the members and may be partly changed after a failure.
        uint8_t storedFlag = 0, storedHasMatrix = 0;
        int16_t indices[2] = {};
        if (!stream.ReadValue(storedFlag) || !stream.ReadValue(indices) ||
            !stream.ReadValue(values) || !GeoPointRead(points[0], stream) ||
            !GeoPointRead(points[1], stream) || !stream.ReadValue(storedHasMatrix) ||
            !XformReadRecord(matrix, stream)) {
            return false;
        }
        // Only the lowest bit counts, here and for the matrix. The matrix itself is in the record
        // in either case, so it is read whatever its flag says.
        flag = storedFlag & 1;
        currentLayer = indices[0];
        secondIndex = indices[1];
        hasMatrix = storedHasMatrix & 1;
        return true;
    };
    return stream.ReadFramed(RECORDFRAME_PART, [&] {
        uint32_t count = 0;
        if (!ReadPartRecord(stream) || !setup.ReadRecord(stream) ||
            !stream.ReadFramed(RECORDFRAME_PART, readData) || !stream.ReadVarUInt(count)) {
            return false;
        }
        // The count comes from the file, so nothing is reserved for it in advance. Layers are
        // added one at a time, and the first that cannot be read ends the loop.
        for (; count > 0; --count) {
            if (!AddLayer().ReadRecord(stream)) return false;
        }
        return true;
    });
}

bool CPage::WriteRecord(CDocStream& stream)
{
    const auto writeData = [&] {
        // Both indices go out as one pair of signed 16-bit numbers, current layer first, so that
        // -1 for none survives.
        const int16_t indices[2] = {int16_t(currentLayer), int16_t(secondIndex)};
        return stream.WriteValue(uint8_t(flag != 0)) && stream.WriteValue(indices) &&
               stream.WriteValue(values) && GeoPointWrite(points[0], stream) &&
               GeoPointWrite(points[1], stream) && stream.WriteValue(uint8_t(hasMatrix)) &&
               XformWriteRecord(matrix, stream);
    };
    return stream.WriteFramed(RECORDFRAME_PART, [&] {
        if (!WritePartRecord(stream) || !setup.WriteRecord(stream) ||
            !stream.WriteFramed(RECORDFRAME_PART, writeData) ||
            !stream.WriteVarUInt(uint32_t(layers.size()))) {
            return false;
        }
        for (const auto& layer : layers) {
            if (!layer->WriteRecord(stream)) return false;
        }
        return true;
    });
}

bool CPageContainer::ReadRecord(CRecordStream& stream, FOURCC)
{
    return stream.ReadFramed(RECORDFRAME_CONTENT, [&] {
        uint32_t count = 0, current = 0;
        if (!ReadPropertiesRecord(stream) || !stream.ReadVarUInt(count) ||
            !stream.ReadVarUInt(current)) {
            return false;
        }
        for (; count > 0; --count) {
            // Unlike in chunks, a page that fails makes the whole container fail, though the pages
            // added so far remain in it.
            if (!AddPage().ReadRecord(stream)) return false;
        }
        // The current page is set only after all pages are read. The cut to 16 bits undoes the
        // sign extension of the writer: 0xFFFFFFFF becomes 0xFFFF, which is kNoPage.
        currentPage = uint16_t(current);
        return true;
    });
}

bool CPageContainer::WriteRecord(CRecordStream& stream)
{
    // With a single page nothing is cut, and its current index is written as it stands. Otherwise
    // only page 0 is left, and the index has to become 0 to match.
    const bool isCut = stream.WritesFirstPageOnly() && pages.size() > 1;
    const size_t count = isCut ? 1 : pages.size();
    // For kNoPage, 0xFFFF is taken as -1 and widened to 0xFFFFFFFF; page 2 stays 2.
    const auto current = uint32_t(int32_t{int16_t(isCut ? 0 : currentPage)}); // with its sign
    // The kind goes out ahead of the frame, while ReadRecord starts with the frame, so the byte
    // has to be consumed before that is called.
    return stream.WriteValue(uint8_t(CONTENT_PAGES)) &&
           stream.WriteFramed(RECORDFRAME_CONTENT, [&] {
               // The count written is the one after the cut, the same that limits the loop below;
               // the reader expects exactly so many pages.
               if (!WritePropertiesRecord(stream) || !stream.WriteVarUInt(uint32_t(count)) ||
                   !stream.WriteVarUInt(current)) {
                   return false;
               }
               for (size_t i = 0; i < count; ++i) {
                   if (!pages[i]->WriteRecord(stream)) return false;
               }
               return true;
           });
}
