// What each type of record means.
#include "import/record_importer.h"
#include "storage/document/drawing_document.h"
#include "storage/services/hook_registry.h"

#include <algorithm>

namespace
{

// TakeRecord skips a type that is neither listed here nor the host's as unknown, and so it does a
// RECORD_EMBEDDED_DATA that no RECORD_EMBEDDED leads in. RECORD_END and RECORD_VERSION end
// Import's loop before TakeRecord sees them.
enum : uint8_t {
    RECORD_PAGE_COLOR = 1,
    RECORD_FACE = 2,
    RECORD_LAYER = 5,
    RECORD_LAYER_COLOR = 9,
    RECORD_LAYER_STYLES = 10,
    RECORD_VALUES_207 = 14,
    RECORD_CURRENT_LAYER = 16,
    RECORD_LAYER_VISIBLE = 17,
    RECORD_DOCUMENT_TEXT = 18,
    RECORD_DESCRIPTION = 19,
    RECORD_FONT = 21,
    RECORD_VALUES_202 = 22,
    RECORD_LAYER_NAME = 23,
    RECORD_VALUE_201 = 24,
    RECORD_RESOLUTION = 25,
    RECORD_METRIC = 26,
    RECORD_LAYOUT = 27,
    RECORD_PATTERN = 28,
    RECORD_LAYER_FLAG = 29,
    RECORD_GRADIENT = 30,
    RECORD_OBJECT_VERSION = 33,
    RECORD_HOST_OBJECTS = 44,
    RECORD_EMBEDDED = 61,
    RECORD_EMBEDDED_DATA = 63
};

// A body of another length than its row gives is skipped whole, so Apply may count on its offsets.
// A new type needs a row here as well as a case in Apply.
constexpr struct {
    uint8_t type;
    uint8_t length; // 0: any
} kRecords[] = {{RECORD_PAGE_COLOR, 4},    {RECORD_FACE, 4},          {RECORD_LAYER, 4},
                {RECORD_LAYER_COLOR, 4},   {RECORD_LAYER_STYLES, 2},  {RECORD_VALUES_207, 8},
                {RECORD_CURRENT_LAYER, 2}, {RECORD_LAYER_VISIBLE, 2}, {RECORD_DOCUMENT_TEXT, 0},
                {RECORD_DESCRIPTION, 0},   {RECORD_FONT, 51},         {RECORD_VALUES_202, 4},
                {RECORD_LAYER_NAME, 0},    {RECORD_VALUE_201, 1},     {RECORD_RESOLUTION, 2},
                {RECORD_METRIC, 8},        {RECORD_LAYOUT, 12},       {RECORD_PATTERN, 17},
                {RECORD_LAYER_FLAG, 2},    {RECORD_GRADIENT, 6},      {RECORD_OBJECT_VERSION, 2}};

// Type 44 is left out because TakeRecord reads it as a count of objects. When its body isn't two
// bytes long, it ends as an unknown record.
constexpr bool BelongsToHost(uint8_t type)
{
    return (type >= 40 && type <= 43) || (type >= 45 && type <= 47) || type == 96;
}

} // namespace

// Each record has to be used up here, since NextRecord gives the same type again until its body is
// read, and Import would go round for ever. False comes only from the two methods that read
// objects, and it ends the import without pages.
bool CRecordImporter::TakeRecord(uint8_t type)
{
    if (objects.IsAtObject()) return TakeObjects();
    if (type == RECORD_HOST_OBJECTS && input.GetLength() == 2) return TakeHostObjects();
    if (type == RECORD_EMBEDDED && input.GetLength() == 4) {
        TakeEmbeddedData();
        return true;
    }
    if (BelongsToHost(type)) {
        const auto host = HookLookup<ImportRecordHook>(HOOK_IMPORT_RECORD_QUERY);
        if (host && host(*this, type, 1) == 1) {
            // ReadBody sets the input's type to 0, and SkipRecord returns at once on 0, so the
            // record behind one that the host has read isn't lost.
            input.SkipRecord(); // unless the host has read it
        } else {
            SkipRecord();
        }
        return true;
    }
    const auto* const found =
        std::ranges::find(kRecords, type, [](const auto& record) { return record.type; });
    if (found == std::end(kRecords) || (found->length != 0 && found->length != input.GetLength())) {
        SkipRecord();
        return true;
    }
    RecordBody body;
    // A body that is cut short is filled up with zeros and still applied. The input remembers the
    // damage, and Import passes it on to the document.
    input.ReadBody(body);
    Apply(type, body);
    return true;
}

void CRecordImporter::SkipRecord()
{
    // The host is asked before the bytes are passed over, as it can fetch them through ReadBody
    // only while the record is still waiting.
    if (const auto host = HookLookup<ImportUnknownHook>(HOOK_IMPORT_UNKNOWN_RECORD)) host(*this);
    input.SkipRecord(); // unless the host has read it
}

void CRecordImporter::Apply(uint8_t type, const RecordBody& body)
{
    constexpr uint16_t kTextsEnd = 1000;
    // Numbers that nobody here reads are kept with the pages.
    const auto keepNumbers = [&](uint16_t firstId, size_t at, int count) {
        // The numbers are signed words in a row. The callers' ids don't overlap: counted from
        // PROPID_IMPORT_201, they use 0, then 1 and 2, 3 to 5, and 6 to 9.
        for (int i = 0; i < count; ++i) {
            pages->properties.SetNumber(uint16_t(firstId + i), body.Short(at + 2 * size_t(i)));
        }
    };
    switch (type) {
    case RECORD_PAGE_COLOR:
        placement.pageColor = body.Long(0);
        break;
    case RECORD_FACE:
        // Names fill the table in the order of their records. They are counted apart from its
        // size, because RECORD_FONT may already have made it longer; an entry that stands in the
        // place is replaced.
        if (tables.fonts.size() <= namedFonts) tables.fonts.resize(namedFonts + 1);
        tables.fonts[namedFonts++] = {body.Text()};
        break;
    case RECORD_LAYER:
        placement.SelectLayer(int32_t(body.Long(0)));
        break;
    case RECORD_LAYER_COLOR:
        placement.GetLayerRecord().color = body.Long(0);
        break;
    case RECORD_LAYER_STYLES:
        placement.GetLayerRecord().styleMask =
            body.Word(0) != 0 ? STYLEMASK_LINE | STYLEMASK_FILL : 0u;
        break;
    case RECORD_LAYER_VISIBLE:
        placement.GetLayerRecord().isVisible = body.Word(0) & 1;
        break;
    case RECORD_LAYER_NAME:
        placement.GetLayerRecord().name = body.Text();
        break;
    case RECORD_LAYER_FLAG:
        placement.GetLayerRecord().flag = body.Word(0) & 1;
        break;
    case RECORD_CURRENT_LAYER:
        placement.currentLayer = body.Word(0);
        break;
    case RECORD_DOCUMENT_TEXT:
        // Texts go to the properties 750 to 999. After 250 of them the rest are dropped.
        if (nextText == kTextsEnd) break;
        document.properties.SetText(nextText++, body.Text().c_str());
        break;
    case RECORD_DESCRIPTION:
        document.properties.SetText(PROPID_DOCTEXT, body.Text().c_str());
        break;
    case RECORD_FONT:
        SetFont(body);
        break;
    case RECORD_VALUE_201:
        pages->properties.SetNumber(PROPID_IMPORT_201, body.Byte(0));
        break;
    case RECORD_VALUES_202:
        keepNumbers(PROPID_IMPORT_201 + 1, 0, 2);
        break;
    case RECORD_VALUES_207:
        keepNumbers(PROPID_IMPORT_201 + 6, 0, 4);
        break;
    case RECORD_RESOLUTION:
        // The resolution and the measure come in separate records. Each passes on the other's
        // present value, so they may come in either order.
        SetScale(body.Word(0), tables.isMetric);
        break;
    case RECORD_METRIC:
        keepNumbers(PROPID_IMPORT_201 + 3, 2, 3);
        SetScale(resolution, body.Word(0) != 0);
        break;
    case RECORD_LAYOUT: {
        const RECT margins = body.Rect(4);
        placement.layout = {std::max<int32_t>(body.Short(0), 0),
                            std::max<int32_t>(body.Short(2), 0), margins};
        break;
    }
    case RECORD_PATTERN: {
        // A number below kFirstPattern wraps round to a huge index, so the one comparison below
        // turns away both ends.
        const size_t index = body.Byte(0) - OLDERTABLES::kFirstPattern;
        if (index >= tables.patterns.size()) break;
        // Rows stand two bytes apart and only the first byte of each counts: bytes 1, 3 and so on
        // up to 15.
        for (size_t row = 0; row < 8; ++row) {
            tables.patterns[index][row] = body.Byte(1 + 2 * row);
        }
        break;
    }
    case RECORD_GRADIENT:
        if (body.Byte(0) >= tables.gradients.size()) break;
        tables.gradients[body.Byte(0)] = {body.Byte(1), body.Byte(2), body.Byte(3), body.Word(4)};
        break;
    case RECORD_OBJECT_VERSION:
        // For a version of kNewestVersion or above, the reader keeps the one it has.
        if (body.Word(0) < CObjectReader::kNewestVersion) objects.SetObjectVersion(body.Word(0));
        break;
    }
}

// The scale turns a length of the drawing into the document's units. With a resolution of 480 it
// is kUnitsPerInch / 480 for inches; for centimetres an inch holds 480 * 2.54 = 1219.2 units of
// the drawing, and it is kUnitsPerInch / 1219.2.
void CRecordImporter::SetScale(uint16_t newResolution, bool newIsMetric)
{
    constexpr double kCentimetres = 2.54; // in an inch
    // A resolution of 0 would be divided by. The old scale stays then, and so does the old
    // measure.
    if (newResolution == 0) return;
    resolution = newResolution;
    tables.isMetric = newIsMetric;
    tables.scale = kUnitsPerInch / (newIsMetric ? resolution * kCentimetres : double(resolution));
}

// Its place in the table, five words, eight bytes and the face.
void CRecordImporter::SetFont(const RecordBody& body)
{
    // One byte, five words and eight bytes make 19, where the face begins. The character set is
    // the fourth of the eight bytes: 11 + 3 = 14.
    constexpr size_t kCharSet = 14, kFace = 19;
    const size_t index = body.Byte(0);
    if (tables.fonts.size() <= index) tables.fonts.resize(index + 1);
    // This offset is within the body because kRecords lets only fonts of 51 bytes through, and
    // ReadBody fills a short one up. A face without a NUL takes all the 32 bytes left.
    const auto face = body.bytes.begin() + kFace;
    tables.fonts[index] = {{face, std::find(face, body.bytes.end(), 0)}, body.Byte(kCharSet), true};
}

// ---- objects ----

// Polylines that meet are joined, so each object waits for the next.
bool CRecordImporter::TakeObjects()
{
    CPolylineJoiner joiner;
    std::optional<IMPNODE> earlier;
    const auto addEarlier = [&] {
        joiner.Finish(*earlier);
        AddObject(*earlier);
    };
    while (objects.IsAtObject()) {
        std::optional<IMPNODE> node = objects.ReadObject();
        if (!node) return false;
        // When Join says yes, the earlier node is replaced without being added, so the joiner or
        // the new node must hold its points by then. Where A meets B but not C, B takes the place
        // of A, is finished and added when C comes, and C waits.
        if (earlier && !joiner.Join(*earlier, *node)) addEarlier();
        earlier = std::move(node);
    }
    // The last object has no next one to push it out.
    if (earlier) addEarlier();
    return true;
}

// Objects that only the host understands; it tells how many of them it has taken.
bool CRecordImporter::TakeHostObjects()
{
    RecordBody body;
    input.ReadBody(body);
    int left = body.Word(0);
    if (const auto host = HookLookup<ImportRecordHook>(HOOK_IMPORT_RECORD_QUERY)) {
        left -= host(*this, RECORD_HOST_OBJECTS, uint32_t(left));
    }
    // Objects that the host leaves are lost to the drawing, but they must still be read to get
    // past them. If it takes 3 of 5, two are read and dropped; without a host, all five.
    if (left > 0) document.SetDamaged();
    for (; left > 0; --left) {
        if (!objects.ReadObject()) return false;
    }
    return true;
}

// One object of another program in so many records.
void CRecordImporter::TakeEmbeddedData()
{
    RecordBody body;
    input.ReadBody(body);
    std::vector<uint8_t> data;
    // A record of another type ends the object early. It stays unread, so Import's loop gets it
    // next.
    for (uint32_t left = body.Long(0); left > 0 && input.NextRecord() == RECORD_EMBEDDED_DATA;
         --left) {
        input.ReadBody(body);
        data.insert(data.end(), body.bytes.begin(), body.bytes.end());
    }
    if (data.empty()) return;
    CSymbolRef symbol;
    if (const auto create = HookLookup<ImportObjectCreator>(HOOK_IMPORT_OBJECT_CREATE)) {
        // The memory file reads straight from data, which therefore has to outlive it. The creator
        // must be done with the file when it returns, since it is closed right after.
        MMIOINFO info{FOURCC_MEM, data.data(), int64_t(data.size()), {}};
        const HMMIO file = mmioOpenA(nullptr, &info, MMIO_READ);
        symbol = create(file, document, tables.scale);
        mmioClose(file, 0);
    }
    if (!symbol) {
        document.SetDamaged();
        return;
    }
    const RECT& bounds = symbol->GetBounds();
    // Place wants bounds in the drawing's own units, as AddObject gives them, while the symbol's
    // are in the document's. At a scale of 1.5 an edge at 300 becomes 200.
    const auto toSheet = [this](int32_t length) { return GeoTruncate(length / tables.scale); };
    placement.Place(*symbol, {toSheet(bounds.left), toSheet(bounds.top), toSheet(bounds.right),
                              toSheet(bounds.bottom)});
}
