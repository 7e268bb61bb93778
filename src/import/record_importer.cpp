/*
 * Reads an older drawing from a file or a block of memory and puts its pages into the document.
 * ImpImportDrawing opens the input and lets a CRecordImporter build the pages, which enter the
 * document only when the import succeeds. Import runs the loop over the records, and AddObject
 * turns each node that was read into placed symbols. The placement is finished only after the last
 * record.
 */
#include "import/record_importer.h"

#include "import/dimension_label.h"
#include "import/metafile/metafile_converter.h"
#include "model/symbol_makers.h"
#include "storage/document/drawing_document.h"
#include "storage/services/hook_registry.h"

bool ImpImportDrawing(CDrawingDoc& document, const char* path, uint32_t block, uint32_t mostBytes,
                      uint32_t hasHead)
{
    CRecordInput input;
    const bool isOpen = path && *path
                            ? input.OpenFile(path)
                            : input.OpenMemory(static_cast<HGLOBAL>(HandleFromValue(block)),
                                               mostBytes, hasHead != 0);
    if (!isOpen) return false;
    std::unique_ptr<CPageContainer> pages = CRecordImporter(document, input).Import();
    if (!pages) return false;
    document.contents.Insert(std::move(pages));
    return true;
}

void ImpRegister()
{
    HookRegister<ImportFilterHook>(HOOK_IMPORT_FILTER, ImpImportDrawing);
    SymMakers.convertMetafile = ImpConvertMetafile;
}

std::unique_ptr<CPageContainer> CRecordImporter::Import()
{
    uint8_t type = input.NextRecord();
    for (; type != RECORD_END && type != RECORD_VERSION; type = input.NextRecord()) {
        if (!TakeRecord(type)) return nullptr;
    }
    // A stop by the host comes out of NextRecord as RECORD_END, so it has to be told apart from a
    // true end here.
    if (input.IsStopped()) return nullptr;
    if (input.IsDamaged() || type == RECORD_VERSION) document.SetDamaged(); // more lies behind
    placement.Finish();
    pages->properties.SetNumber(PROPID_ROLE, PAGEROLE_PAGES);
    return std::move(pages);
}

void CRecordImporter::AddObject(const IMPNODE& node)
{
    const RECT& margins = placement.layout.margins;
    for (const CSymbolRef& symbol : converter.Convert(node)) {
        if (!symbol) continue;
        // The move comes before the label is made, so that the label is made from the symbol where
        // it finally stands.
        symbol->MoveBy(tables.ToUnits(POINT{margins.left, margins.top}));
        const CRefHandle<CGroupSymbol> label = ImpMakeDimensionLabel(*symbol, node, tables);
        // A symbol that isn't placed gets neither label nor name.
        if (!placement.Place(*symbol, node.bounds)) continue;
        if (label) {
            ImpAttachLabel(*symbol, *label);
            placement.Place(*label, node.bounds);
        }
        CNodeConverter::Name(*symbol, node); // copies on other pages have none
    }
}
