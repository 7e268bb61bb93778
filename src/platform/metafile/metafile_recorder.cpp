// Writing metafiles, and the calls that begin and end a recording.
#include "platform/metafile/metafile_recorder.h"

#include "platform/device/device_context.h"
#include "platform/pixels/dib_format.h"
#include "platform/system/descriptor.h"
#include "platform/system/temporary_file.h"
#include "platform/text/fonts.h"

#include <algorithm>
#include <cstddef>
#include <cstring>
#include <new>

namespace
{

// Turns drawing calls into metafile records in one growing byte vector. A recording method takes
// the lock, asks Add for a zeroed record of a known size and fills in the parameters. Objects get
// a numbered slot at their first select and give it back when they are deleted. CloseMetaFile
// takes the context away and calls Finish, which adds the end record, fills in the header and
// writes the file if there is a path. Once a record finds no room, nothing more is added and
// Finish answers null.
constexpr size_t kMostCounted = INT16_MAX; // points, letters and bytes of one record
constexpr size_t kMostBytes = 128 << 20;   // of a metafile
constexpr uint16_t kType = 1;              // in files too: other programs know them by it

// Clamps, because cutting off the high bits would flip the sign: 40000 becomes 32767, where a
// plain cast would leave -25536.
uint16_t ToWord(int64_t value)
{
    return uint16_t(std::clamp<int64_t>(value, INT16_MIN, INT16_MAX));
}

// The low word goes first: 0x00123456 becomes 0x3456, 0x0012.
uint16_t* PutLong(uint16_t* out, uint32_t value)
{
    *out++ = uint16_t(value);
    *out++ = uint16_t(value >> 16);
    return out;
}

uint16_t* PutPoints(uint16_t* out, std::span<const POINT> points)
{
    for (const POINT& point : points) {
        *out++ = ToWord(point.x);
        *out++ = ToWord(point.y);
    }
    return out;
}

// Last argument first: a call with x, y is stored as y, x. MetafileRecord::ArgumentsOf turns them
// round again.
uint16_t* PutArguments(uint16_t* out, std::initializer_list<int> arguments)
{
    return std::transform(std::rbegin(arguments), std::rend(arguments), out, ToWord);
}

// Fills an odd last byte up with 0, which the record holds already.
template <class T> uint16_t* PutBytes(uint16_t* out, std::span<const T> data)
{
    // An empty span may hold a null pointer, which memcpy must not get even for 0 bytes.
    if (!data.empty()) std::memcpy(out, data.data(), data.size_bytes());
    return out + WordsFor(data.size_bytes());
}

void PutPen(uint16_t* out, const LOGPEN& pen)
{
    *out++ = uint16_t(pen.lopnStyle);
    // The width is a POINT and fills two words, so the colour starts at word 3, where
    // ReadPenRecord looks for it.
    const POINT width[] = {pen.lopnWidth};
    PutLong(PutPoints(out, width), pen.lopnColor);
}

void PutBrush(uint16_t* out, const LOGBRUSH& brush)
{
    *out++ = uint16_t(brush.lbStyle);
    *PutLong(out, brush.lbColor) = uint16_t(brush.lbHatch);
}

// But for 2 %: pages round the sizes of their letters.
bool HasNaturalWidth(const LOGFONTA& font)
{
    const std::lock_guard guard(FontLock());
    const int natural = NaturalWidth(font);
    // The division drops fractions: a natural width of 120 allows 118 to 122, and one below 50
    // must be met exactly. Width 0 already asks for the natural one and needs no mark.
    return font.lfWidth != 0 && std::abs(int64_t{font.lfWidth} - natural) <= natural / 50;
}

void PutFont(uint16_t* out, const LOGFONTA& font, size_t faceBytes, bool isNatural)
{
    // A natural width is stored as 0, and the real one follows the face with its complement. A
    // width of 7 gives 0 here and 7, 0xFFF8 at the end, the pair by which ReadFontRecord knows it.
    const int32_t width = isNatural ? 0 : font.lfWidth;
    for (const int32_t number :
         {font.lfHeight, width, font.lfEscapement, font.lfOrientation, font.lfWeight}) {
        *out++ = ToWord(number);
    }
    // The single bytes and the face lie as they are in the font's own record.
    const auto* record = reinterpret_cast<const uint8_t*>(&font);
    const size_t first = offsetof(LOGFONTA, lfItalic), face = offsetof(LOGFONTA, lfFaceName);
    // Eight single bytes, then the face with its final 0: "Arial" makes 8 + 6 bytes, 7 words.
    out = PutBytes(out, std::span(record + first, face - first + faceBytes));
    if (!isNatural) return;
    *out++ = ToWord(font.lfWidth);
    *out = uint16_t(~ToWord(font.lfWidth));
}

HANDLE OpenToWrite(const std::string& path, uint32_t disposition)
{
    return CreateFileA(path.c_str(), GENERIC_WRITE, 0, nullptr, disposition, FILE_ATTRIBUTE_NORMAL,
                       nullptr);
}

bool WriteAndClose(HANDLE file, const Metafile::Bytes& bytes, bool toDisk)
{
    // Flushing brings out a late write error while the old file is still in its place.
    const bool isWritten =
        WriteFile(file, bytes.data(), uint32_t(bytes.size()), nullptr, nullptr) &&
        (!toDisk || FlushFileBuffers(file));
    // Closes first, so that the handle is given back after a failed write too.
    return CloseHandle(file) && isWritten;
}

} // namespace

// The bytes begin with a blank METAHEADER, since its sizes are known only in Finish; records are
// appended behind it.
MetafileRecorder::MetafileRecorder(const char* file)
    : path(file ? std::optional<std::string>(file) : std::nullopt), bytes(sizeof(METAHEADER)),
      slots(UINT16_MAX)
{
}

// Appends a record and answers its parameters, all of them 0; null when there is no room.
uint16_t* MetafileRecorder::Add(uint16_t function, size_t words)
try {
    const size_t start = bytes.size();
    // Sizes count the head as well: two arguments make a record of 5 words, 10 bytes.
    words += kRecordHeadWords;
    // Stays set, so that a smaller record that would still fit can't follow a lost one and leave a
    // gap in the drawing.
    isFull = isFull || start + 2 * words > kMostBytes;
    if (isFull) return nullptr;
    // New bytes are 0. The vector may move here, so a pointer from Add holds only until the next
    // Add.
    bytes.resize(start + 2 * words);
    largestRecord = std::max(largestRecord, words);
    auto* out = PutLong(reinterpret_cast<uint16_t*>(bytes.data() + start), uint32_t(words));
    *out++ = function;
    return out;
} catch (const std::bad_alloc&) {
    SetLastError(ERROR_NOT_ENOUGH_MEMORY);
    isFull = true;
    return nullptr;
}

bool MetafileRecorder::HasRoom()
{
    const std::lock_guard guard(lock);
    return !isFull;
}

int MetafileRecorder::Record(uint16_t function, std::initializer_list<int> arguments)
{
    const std::lock_guard guard(lock);
    uint16_t* out = Add(function, arguments.size());
    return out && PutArguments(out, arguments);
}

int MetafileRecorder::RecordColor(uint16_t function, COLORREF color)
{
    const std::lock_guard guard(lock);
    // With the low word first, PlayCall, which reverses the words, hands JoinWords the high one
    // and then the low one.
    uint16_t* out = Add(function, 2);
    return out && PutLong(out, color);
}

int MetafileRecorder::RecordPoints(uint16_t function, std::span<const POINT> points)
{
    // Readers take the count as a signed word, so a larger one would look negative. Only this call
    // fails; isFull is untouched and later records still go in.
    if (points.size() > kMostCounted) return 0;
    const std::lock_guard guard(lock);
    uint16_t* out = Add(function, 1 + 2 * points.size());
    if (!out) return 0;
    *out++ = uint16_t(points.size());
    PutPoints(out, points);
    return 1;
}

int MetafileRecorder::RecordPolyPolygon(std::span<const POINT> points, std::span<const int> counts)
{
    // The cast turns a negative count into a huge one, so one comparison refuses both.
    const auto isCounted = [](int count) { return size_t(count) <= kMostCounted; };
    if (counts.size() > kMostCounted || !std::ranges::all_of(counts, isCounted)) return 0;
    const std::lock_guard guard(lock);
    // The counts must add up to the number of points, as ReadFiguresRecord finds the points by
    // their sum. Counts 3 and 4 with 7 points take 1 + 2 + 14 = 17 words.
    uint16_t* out = Add(META_POLYPOLYGON, 1 + counts.size() + 2 * points.size());
    if (!out) return 0;
    *out++ = uint16_t(counts.size());
    PutPoints(std::ranges::transform(counts, out, ToWord).out, points);
    return 1;
}

int MetafileRecorder::RecordText(int x, int y, uint32_t options, const RECT* box,
                                 std::span<const char> text, const int32_t* advances)
{
    if (text.size() > kMostCounted) return 0;
    // The options kept here alone tell a reader whether a box follows, so a box without them is
    // left out, and with them box must not be null.
    options &= ETO_OPAQUE | ETO_CLIPPED;
    const bool hasBox = options != 0;
    const std::lock_guard guard(lock);
    // Five letters with a box and advances take 4 + 4 + 3 + 5 = 16 words.
    uint16_t* out = Add(META_EXTTEXTOUT, 4 + (hasBox ? 4 : 0) + WordsFor(text.size()) +
                                             (advances ? text.size() : 0));
    if (!out) return 0;
    for (const int64_t value : {int64_t{y}, int64_t{x}, int64_t(text.size())}) {
        *out++ = ToWord(value);
    }
    *out++ = uint16_t(options);
    if (hasBox) {
        const POINT corners[] = {{box->left, box->top}, {box->right, box->bottom}};
        out = PutPoints(out, corners);
    }
    out = PutBytes(out, text);
    if (advances) std::transform(advances, advances + text.size(), out, ToWord);
    return 1;
}

int MetafileRecorder::RecordEscape(int code, std::span<const uint8_t> data)
{
    if (data.size() > kMostCounted) return 0;
    const std::lock_guard guard(lock);
    // The count is in bytes though the data fills whole words: 3 bytes take 2 words, and the count
    // stays 3.
    uint16_t* out = Add(META_ESCAPE, 2 + WordsFor(data.size()));
    if (!out) return 0;
    *out++ = ToWord(code);
    *out++ = uint16_t(data.size());
    PutBytes(out, data);
    return 1;
}

int MetafileRecorder::RecordDib(uint16_t function, uint32_t operation,
                                std::initializer_list<int> arguments, std::span<const uint8_t> dib)
{
    const std::lock_guard guard(lock);
    uint16_t* out = Add(function, 2 + arguments.size() + WordsFor(dib.size()));
    if (!out) return 0;
    PutBytes(PutArguments(PutLong(out, operation), arguments), dib);
    return 1;
}

int MetafileRecorder::Copy(const MetafileRecord& record)
{
    const std::lock_guard guard(lock);
    // Only the parameters are copied; Add writes the head anew and counts the record like any
    // other.
    uint16_t* out = Add(record.Function(), record.Words());
    return out && PutBytes(out, record.From(0));
}

// ---- objects ----

int MetafileRecorder::RecordSelect(DrawingObject& object, const DeviceContext& context)
try {
    const std::lock_guard guard(lock);
    const auto [known, isNew] = objects.try_emplace(&object);
    if (isNew) {
        // The slot is taken only after the object's record is written, so a failure uses up no
        // number.
        if (!slots.HasFree() || !AddObject(object, context)) {
            // Otherwise the next select would find the object known and name a slot it never got.
            objects.erase(known);
            return 0;
        }
        // The lowest free slot, which is also where a player puts the object just created.
        known->second = slots.Take();
        object.inMetafile = true;
    }
    uint16_t* out = Add(META_SELECTOBJECT, 1);
    if (!out) return 0;
    *out = known->second;
    return 1;
} catch (const std::bad_alloc&) {
    SetLastError(ERROR_NOT_ENOUGH_MEMORY);
    // The guard in the try block is gone before a handler runs, so the lock can be taken again.
    const std::lock_guard guard(lock);
    // The object may still be in the map without a slot of its own; with isFull set, that number
    // never reaches a record.
    isFull = true;
    return 0;
}

void MetafileRecorder::ObjectDeleted(const DrawingObject& object)
{
    const std::lock_guard guard(lock);
    const auto known = objects.find(&object);
    if (known == objects.end()) return;
    const uint16_t slot = known->second;
    // Goes even if no record can follow: a new object at the same address would be taken for this
    // one.
    objects.erase(known);
    // Unless the record is there, the slot stays taken for whoever plays the metafile.
    uint16_t* out = Add(META_DELETEOBJECT, 1);
    if (!out) return;
    *out = slot;
    slots.Release(slot);
}

// Runs under the lock that RecordSelect holds, and must not take it again.
bool MetafileRecorder::AddObject(const DrawingObject& object, const DeviceContext& context)
{
    if (object.kind == HandleKind::Pen) {
        uint16_t* out = Add(META_CREATEPENINDIRECT, kPenWords);
        if (out) PutPen(out, static_cast<const Pen&>(object).record);
        return out;
    }
    if (object.kind == HandleKind::Font) {
        const LOGFONTA& font = static_cast<const Font&>(object).record;
        const size_t faceBytes = std::strlen(font.lfFaceName) + 1;
        const bool isNatural = HasNaturalWidth(font);
        uint16_t* out = Add(META_CREATEFONTINDIRECT, kFirstFace + WordsFor(faceBytes) +
                                                         (isNatural ? kNaturalWidthWords : 0));
        if (out) PutFont(out, font, faceBytes, isNatural);
        return out;
    }
    // Whatever is neither pen nor font is cast to a brush, so no other kind may be selected here.
    const auto& brush = static_cast<const Brush&>(object);
    if (!brush.pattern) {
        uint16_t* out = Add(META_CREATEBRUSHINDIRECT, kBrushWords);
        if (out) PutBrush(out, brush.record);
        return out;
    }
    const Surface& pattern = *brush.pattern;
    // Uses the context's colours at the first select; later selects name the same record, whatever
    // the colours are then.
    const std::vector<uint8_t> dib = DibPack(pattern, {0, 0, pattern.width, pattern.height},
                                             ResolveColor(context, context.state.textColor),
                                             ResolveColor(context, context.state.backgroundColor));
    uint16_t* out = Add(META_DIBCREATEPATTERNBRUSH, kPatternHeadWords + WordsFor(dib.size()));
    if (!out) return false;
    *out++ = BS_DIBPATTERN;
    *out++ = DIB_RGB_COLORS;
    PutBytes(out, std::span(dib));
    return true;
}

// ---- the end ----

std::unique_ptr<Metafile> MetafileRecorder::Finish()
{
    const std::lock_guard guard(lock);
    // Comes before the header, whose size includes it, and fails if any earlier record found no
    // room.
    if (!Add(META_EOF, 0)) return nullptr;
    METAHEADER header{};
    header.mtType = kType;
    header.mtHeaderSize = sizeof header / 2;
    header.mtVersion = 0x300;
    // In words, header included: an empty recording has 18 + 6 bytes, so 12.
    header.mtSize = uint32_t(bytes.size() / 2);
    header.mtNoObjects = slots.MostAtOnce();
    header.mtMaxRecord = uint32_t(largestRecord);
    std::memcpy(bytes.data(), &header, sizeof header);
    // Must come before the bytes are moved into the metafile.
    if (path && !WriteFile()) return nullptr;
    return std::make_unique<Metafile>(std::move(bytes));
}

// A whole new file takes the place of an old one, which a full disk then can't cost. Where none
// can, as in a folder that takes no new files, the old one is written over.
bool MetafileRecorder::WriteFile() const
{
    // Neither creates nor empties the file; it only shows whether there is old content to keep.
    const HANDLE old = OpenToWrite(*path, OPEN_EXISTING);
    const bool isNew = old == INVALID_HANDLE_VALUE, hasBytes = GetFileSize(old) > 0;
    CloseHandle(old);
    if (hasBytes) {
        const std::string target = RealPath(path->c_str());
        TemporaryFile beside(target);
        if (!beside.Path().empty()) {
            const HANDLE file = OpenToWrite(beside.Path(), OPEN_EXISTING);
            // Gives up with the old file untouched.
            if (!WriteAndClose(file, bytes, true)) return false;
            if (beside.PutInPlaceOf(target)) return true;
        } else if (GetLastError() == ERROR_DISK_FULL) {
            // Writing over the old file would empty it first, with no room for the new one.
            return false;
        }
    }
    const HANDLE file = OpenToWrite(*path, CREATE_ALWAYS);
    if (file == INVALID_HANDLE_VALUE) return false;
    if (WriteAndClose(file, bytes, false)) return true;
    // Removes a half-written file only where none could be opened before.
    if (isNew) DeleteFileA(path->c_str());
    return false;
}

HDC CreateMetaFileA(const char* path)
try {
    return HandleMakeAs<HDC>(
        std::make_unique<DeviceContext>(std::make_shared<MetafileRecorder>(path)));
} catch (const std::bad_alloc&) {
    SetLastError(ERROR_NOT_ENOUGH_MEMORY);
    return nullptr;
}

HMETAFILE CloseMetaFile(HDC dc)
try {
    const DeviceContext* context = FindContext(dc);
    // This share keeps the recorder alive when the context is destroyed below; the bare pointer
    // relies on it.
    const std::shared_ptr<DeviceDriver> device = context ? context->driver : nullptr;
    MetafileRecorder* recorder = device ? device->Recorder() : nullptr;
    if (!recorder) return nullptr;
    HandleTake(dc).reset(); // from now on no deleted object is written down
    std::unique_ptr<Metafile> metafile = recorder->Finish();
    return metafile ? HandleMakeAs<HMETAFILE>(std::move(metafile)) : nullptr;
} catch (const std::bad_alloc&) {
    SetLastError(ERROR_NOT_ENOUGH_MEMORY);
    return nullptr;
}
