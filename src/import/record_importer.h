// Older drawings, whose records become pages, layers and symbols while they are read.
#pragma once

#include "import/node_converter.h"
#include "import/nodes/object_reader.h"
#include "import/page_placement.h"

class CDrawingDoc;

class CRecordImporter
{
public:
    CRecordImporter(CDrawingDoc& document, CRecordInput& input)
        : document(document), input(input), objects(input)
    {
    }

    std::unique_ptr<CPageContainer> Import(); // null: the drawing is damaged, or the host stops it
    // For hosts, once for each record of theirs. The second time it is empty.
    bool ReadBody(RecordBody& body) { return input.ReadBody(body); }

private:
    bool TakeRecord(uint8_t type); // false: the drawing can't be read
    void Apply(uint8_t type, const RecordBody& body);
    void SkipRecord();
    void SetScale(uint16_t newResolution, bool newIsMetric);
    void SetFont(const RecordBody& body);
    bool TakeObjects();
    bool TakeHostObjects();
    void TakeEmbeddedData();
    void AddObject(const IMPNODE& node);

    CDrawingDoc& document;
    CRecordInput& input;
    CObjectReader objects;
    OLDERTABLES tables;
    CNodeConverter converter{tables};
    std::unique_ptr<CPageContainer> pages = std::make_unique<CPageContainer>();
    CPagePlacement placement{*pages, tables};
    uint16_t resolution = 480; // units of the drawing in an inch or a centimetre
    size_t namedFonts = 0;
    uint16_t nextText = 750; // the property that takes the next text
};

// What HOOK_IMPORT_FILTER names.
bool ImpImportDrawing(CDrawingDoc& document, const char* path, uint32_t block, uint32_t mostBytes,
                      uint32_t hasHead);
void ImpRegister(); // says that this room reads older drawings and converts metafiles
