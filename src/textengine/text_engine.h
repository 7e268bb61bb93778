// What users of the text engine call. Each call first checks that the blocks it gets belong to the
// instance (TE_ERR_KIND) and leaves everything as it was when an argument is wrong. What changes a
// block's look answers with the blocks to paint again.
#pragma once

#include "textengine/content/character_codes.h"
#include "textengine/engine_types.h"
#include "textengine/linked_objects.h"
#include "textengine/selection/selection_record.h"
#include "textengine/text_host.h"

#include <memory>
#include <string>
#include <vector>

struct TEINSTANCE;
struct TeDestroy { // frees the instance with all its blocks and texts
    void operator()(TEINSTANCE* te) const;
};
using TEINSTANCEPTR = std::unique_ptr<TEINSTANCE, TeDestroy>;

// ---- life and reflow ----
TEINSTANCEPTR TeCreate(CTextHost& host);  // which outlives the instance
TESTATUS TeCompactMemory(TEINSTANCE& te); // gives spare room back
void TeSetHostFlags(TEINSTANCE& te, uint16_t flags);
uint16_t TeGetHostFlags(const TEINSTANCE& te);
void TeSetInsertStyle(TEINSTANCE& te, TESTYLE* style); // the default style of later blocks
void TeForgetStyles(TEINSTANCE& te);                   // before the host frees any
TESTATUS TeLayoutBlock(TEINSTANCE& te, TEBLOCK* block,
                       TEDAMAGES& damage); // even while reflow is off
TESTATUS TeReflowBlock(TEINSTANCE& te, TEBLOCK* block, TEDAMAGES& damage);
void TeDisableReflow(TEINSTANCE& te); // later changes only mark their blocks
TESTATUS TeEnableReflow(TEINSTANCE& te, TEDAMAGES& damage);
enum : uint32_t { TE_STYLE_WIDTHS = 1, TE_STYLE_LAYOUT = 2, TE_STYLE_COLOURS = 4 };
TESTATUS TeStyleChanged(TEINSTANCE& te, TESTYLE* style, uint32_t how, TEDAMAGES& damage);

// ---- blocks and their chains ----
TESTATUS TeCreateBlock(TEINSTANCE& te, TEFRAME* hostValue, TEBLOCK*& block, int32_t width,
                       int32_t height);
TESTATUS TeCloneBlockFrame(TEINSTANCE& te, TEBLOCK* source, TEFRAME* hostValue, TEBLOCK*& block);
TESTATUS TeCopyBlock(TEINSTANCE& te, TEBLOCK* source, TEFRAME* hostValue, TEBLOCK*& block);
// With the whole text, which several blocks may show.
TESTATUS TeCopyBlockWithContent(TEINSTANCE& te, TEBLOCK* source, TEFRAME* hostValue,
                                TEBLOCK*& block, TEDAMAGES& damage);
TESTATUS TeRebuildBlock(TEINSTANCE& te, TEBLOCK*& block, TEDAMAGES& damage);
TESTATUS TeDestroyBlock(TEINSTANCE& te, TEBLOCK* block, TEDAMAGES& damage); // and the text it shows
TESTATUS TeRemoveBlock(TEINSTANCE& te, TEBLOCK* block, TEDAMAGES& damage);  // the text stays
TESTATUS TeDestroyObject(TEINSTANCE& te, TEOBJECT* object); // a lone block, or a chain of nodes
TESTATUS TeLinkBlocks(TEINSTANCE& te, TEBLOCK* first, TEBLOCK* second, TEDAMAGES& damage);
TESTATUS TeLinkBlocksJoin(TEINSTANCE& te, TEBLOCK* first, TEBLOCK* second, TEDAMAGES& damage);
TESTATUS TeUnlinkBlock(TEINSTANCE& te, TEBLOCK* block, TEDAMAGES& damage); // its text stays behind
TESTATUS TeSplitBlockChain(TEINSTANCE& te, TEBLOCK* first, TEBLOCK* second, TEDAMAGES& damage);
TESTATUS TeGetBlockContent(TEINSTANCE& te, TEBLOCK* block, TENODE*& content);
TESTATUS TeCopyShownText(TEINSTANCE& te, TEBLOCK* block, TENODE*& copy); // the last one's: the rest
TESTATUS TeAppendContentChain(TEINSTANCE& te, TEBLOCK* block, TENODE* chain, TEDAMAGES& damage);
TESTATUS TeDetachContent(TEINSTANCE& te, TENODE* node, TEDAMAGES& damage);
TESTATUS TeDeleteContent(TEINSTANCE& te, TENODE* node, TEDAMAGES& damage);
TESTATUS TeGetBlockMode(TEINSTANCE& te, TEBLOCK* block, TEMODE& mode);
TESTATUS TeSetBlockMode(TEINSTANCE& te, TEBLOCK* block, TEMODE mode);

// ---- frames and fitting ----
TESTATUS TeSetBlockSize(TEINSTANCE& te, TEBLOCK* block, TEDAMAGES& damage, int32_t width,
                        int32_t height);
TESTATUS TeSetBlockHeight(TEINSTANCE& te, TEBLOCK* block, int32_t height, TEDAMAGES& damage);
TESTATUS TeSetHeightFollowsText(TEINSTANCE& te, TEBLOCK* block, TEDAMAGES& damage);
TESTATUS TeClearHeightFollowsText(TEINSTANCE& te, TEBLOCK* block, TEDAMAGES& damage);
TESTATUS TeSetWidthFollowsText(TEINSTANCE& te, TEBLOCK* block, TEDAMAGES& damage);
TESTATUS TeClearWidthFollowsText(TEINSTANCE& te, TEBLOCK* block, TEDAMAGES& damage);
TESTATUS TeGetHeightFollowsText(TEINSTANCE& te, TEBLOCK* block, uint32_t& value); // the bit or 0
TESTATUS TeGetWidthFollowsText(TEINSTANCE& te, TEBLOCK* block, uint32_t& value);
TESTATUS TeSetBlockFitMode(TEINSTANCE& te, TEBLOCK* block, int32_t mode);
TESTATUS TeSetBlockRegion(TEINSTANCE& te, TEBLOCK* block, std::shared_ptr<const TEREGION> region,
                          TEDAMAGES& damage); // which nobody changes any more
TESTATUS TeClearBlockRegion(TEINSTANCE& te, TEBLOCK* block, TEDAMAGES& damage);
TESTATUS TeTakeBlockRegion(TEINSTANCE& te, TEBLOCK* block, std::shared_ptr<const TEREGION>& region,
                           TEDAMAGES& damage);
TESTATUS TeCopyBlockRegion(TEINSTANCE& te, TEBLOCK* block, std::shared_ptr<const TEREGION>& region);
TESTATUS TeGetContentExtent(TEINSTANCE& te, TEBLOCK* block, TERECT& extent);
TESTATUS TeGetLayoutDepth(TEINSTANCE& te, TEBLOCK* block, int32_t& depth);
TESTATUS TeGetLineLength(TEINSTANCE& te, TEBLOCK* block, int32_t& length);

// ---- lines and drawing, in the block's coordinates ----
TESTATUS TeGetTextBounds(TEINSTANCE& te, TEBLOCK* block, TERECT& bounds);
TESTATUS TeGetLineArray(TEINSTANCE& te, TEBLOCK* block, std::vector<TELINEINFO>& lines,
                        bool& overflow);
TESTATUS TeDrawBlock(TEINSTANCE& te, TEBLOCK* block);
TESTATUS TeDrawBlockRect(TEINSTANCE& te, TEBLOCK* block, const TERECT& rect);
// From one line to another, or to the last one when it is null.
TESTATUS TeDrawLines(TEINSTANCE& te, TEBLOCK* block, const TELINE* first, const TELINE* last);
TESTATUS TeHitTestDistance(TEINSTANCE& te, TEBLOCK* block, POINT point, double& distance);

// ---- content ----
TESTATUS TeCopyContent(TEINSTANCE& te, const TENODE* chain, TENODE*& copy); // into this instance
TESTATUS TeSplitContent(TEINSTANCE& te, TENODE* first, TENODE* node);
TESTATUS TeGetChainTextLength(TEINSTANCE& te, const TENODE* chain, int64_t& length);
TESTATUS TeGetFirstRunValue(TEINSTANCE& te, const TENODE* node, TESTYLE*& value);
TESTATUS TeGetStyleSet(TEINSTANCE& te, TEOBJECT* object, std::vector<TESTYLE*>& styles);
TESTATUS TeGetChainStyleSet(TEINSTANCE& te, const TENODE* chain, std::vector<TESTYLE*>& styles);
TESTATUS TeGetBlockStyleSet(TEINSTANCE& te, TEBLOCK* block, std::vector<TESTYLE*>& styles);
TESTATUS TeGetChainStyleChanges(TEINSTANCE& te, TENODE* chain, std::vector<TESTYLECHANGE>& changes);
TESTATUS TeSetSelectionStyle(TEINSTANCE& te, std::span<const TESTYLECHANGE> changes,
                             TEDAMAGES& damage);
TESTATUS TeReplaceWordsInChain(TEINSTANCE& te, TENODE* chain, const TEWORDCALLBACK& callback,
                               TEDAMAGES& damage);

// ---- plain text; every paragraph of a record ends with the byte 18, the last one too ----
TESTATUS TeGetContentText(TEINSTANCE& te, const TENODE* chain, TETEXTREC& text);
TESTATUS TeAppendContent(TEINSTANCE& te, TEBLOCK* block, const TETEXTREC& text, TEDAMAGES& damage);
TESTATUS TeReplaceContentText(TEINSTANCE& te, TENODE* node, const TETEXTREC& text,
                              TEDAMAGES& damage);
// Bytes from the host's stream, or into it.
TESTATUS TeImportText(TEINSTANCE& te, TEBLOCK* block, TESTYLE* style, TEDAMAGES& damage);
TESTATUS TeImportChain(TEINSTANCE& te, TENODE*& chain);
TESTATUS TeExportText(TEINSTANCE& te, const TENODE* chain);
TESTATUS TeExportTextToMemory(TEINSTANCE& te, const TEOBJECT* object, std::string& text);
TESTATUS TeImportTextFromMemory(TEINSTANCE& te, const std::string& text, TENODE*& chain);

// ---- the engine's own form, through the host's stream ----
// Writing: begin, prepare every block, write every block. Reading: begin, read every block, resolve
// every block, end; after any failure abort, which frees all that was read. A text with damage in
// it (TE_DAMAGED) ends before that, and no block follows.
TESTATUS TeBeginWrite(TEINSTANCE& te);
TESTATUS TePrepareWrite(TEINSTANCE& te, TEOBJECT* object);
TESTATUS TeWriteBlock(TEINSTANCE& te, TEBLOCK* block);
TESTATUS TeWriteObject(TEINSTANCE& te, TEOBJECT* object);
TESTATUS TeWriteChain(TEINSTANCE& te, TENODE* firstNode);
TESTATUS TeGetBlockStreamSize(TEINSTANCE& te, TEBLOCK* block, uint64_t& size);
TESTATUS TeBeginRead(TEINSTANCE& te);
TESTATUS TeReadBlock(TEINSTANCE& te, TEFRAME* hostValue, TEBLOCK*& block);
TESTATUS TeReadBlockAlone(TEINSTANCE& te, TEBLOCK*& block);
TESTATUS TeReadChain(TEINSTANCE& te, TENODE*& firstNode);
TESTATUS TeResolveReferences(TEINSTANCE& te, TEOBJECT* object);
TESTATUS TeEndRead(TEINSTANCE& te, TEDAMAGES& damage);
void TeAbortRead(TEINSTANCE& te);

// ---- selections: the instance owns one, and its address is what these answer ----
TESTATUS TeSelectBegin(TEINSTANCE& te, TEBLOCK* block, POINT point, const TEHIGHLIGHT& highlight,
                       TESELECTION*& selection);
TESTATUS TeSelectExtend(TEINSTANCE& te, TEBLOCK* block, const TEPOSITION& anchor, POINT point,
                        const TEHIGHLIGHT& highlight, TESELECTION*& selection);
TESTATUS TeSelectMove(TEINSTANCE& te, TEBLOCK* block, POINT point, const TEHIGHLIGHT& highlight,
                      TESELECTION*& selection);
TESTATUS TeSelectEnd(TEINSTANCE& te, TEBLOCK* block, TESELECTION*& selection);
TESTATUS TePlaceCaretAtStart(TEINSTANCE& te, TEBLOCK* block, TESTYLE* style,
                             TESELECTION*& selection);
TESTATUS TePlaceCaret(TEINSTANCE& te, TEBLOCK* block, TESTYLE* style, TESELECTION*& selection,
                      POINT point);
enum TESELECTUNIT { // what a selection at a point takes in
    TE_SELECT_CARET = 0,
    TE_SELECT_WORD = 1,
    TE_SELECT_NODE = 3,
    TE_SELECT_LINE = 4,
    TE_SELECT_ALL = 6, // without looking at the point
};
TESTATUS TeSelectAtPoint(TEINSTANCE& te, TEBLOCK* block, POINT point, TESELECTUNIT unit,
                         TESELECTION*& selection);
TESTATUS TeGetSelectionPoints(TEINSTANCE& te, const TESELECTION* selection, TEPOSITION& anchor,
                              TEPOSITION& caret);
TESTATUS TeMakeSelection(TEINSTANCE& te, const TEPOSITION* anchor, const TEPOSITION* caret,
                         TESELECTION*& selection);
TESTATUS TeMoveCaret(TEINSTANCE& te, TESELECTION*& selection, int command);
TESTATUS TeShowSelection(TEINSTANCE& te, const TESELECTION* selection,
                         const TEHIGHLIGHT& highlight);
TESTATUS TeHideSelection(TEINSTANCE& te, const TESELECTION* selection,
                         const TEHIGHLIGHT& highlight);
TESTATUS TeToggleCaret(TEINSTANCE& te, const TESELECTION* selection, const TEHIGHLIGHT& highlight);
TESTATUS TeSelectNode(TEINSTANCE& te, TENODE* chain, int32_t nodeNumber, TESELECTION*& selection);

// ---- editing; the selection is updated in place ----
TESTATUS TeApplyEdit(TEINSTANCE& te, TESELECTION* selection, std::span<TEEDITCMD> commands,
                     TEDAMAGES& damage);
TESTATUS TeSetSelectionValue(TEINSTANCE& te, TESELECTION* selection, TESTYLE* value,
                             TEDAMAGES& damage);
TESTATUS TeChangeSelectionCase(TEINSTANCE& te, TESELECTION* selection, int mode, TEDAMAGES& damage);
TESTATUS TeCutSelection(TEINSTANCE& te, TESELECTION* selection, TENODE*& chain, TEDAMAGES& damage);
TESTATUS TeRemoveSelection(TEINSTANCE& te, TESELECTION* selection, TEDAMAGES& damage);
TESTATUS TeCopySelection(TEINSTANCE& te, const TESELECTION* selection, TENODE*& chain);
TESTATUS TePasteContent(TEINSTANCE& te, TESELECTION* selection, TENODE* chain, TEDAMAGES& damage);
TESTATUS TeReplaceSelection(TEINSTANCE& te, TESELECTION* selection, const TENODE* chain,
                            TESTYLE* value, TEDAMAGES& damage);
TESTATUS TeGetSelectionStyles(TEINSTANCE& te, const TESELECTION* selection,
                              std::vector<TESTYLE*>& styles);
TESTATUS TeGetSelectionRuns(TEINSTANCE& te, const TESELECTION* selection,
                            std::vector<TESTYLECHANGE>& runs);
TESTATUS TeGetSelectionContent(TEINSTANCE& te, const TESELECTION* selection, TENODE*& content);
TESTATUS TeReplaceWords(TEINSTANCE& te, TESELECTION* selection, const TEWORDCALLBACK& callback,
                        TEDAMAGES& damage);

// Users may read the nodes of a text and the ends of a selection, which the headers above help
// with. Regions are theirs to make: region/band_region.h.
