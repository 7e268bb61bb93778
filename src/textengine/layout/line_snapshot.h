// The lines of a block before a layout or a fit, to tell afterwards which of them look different.
#pragma once

struct TEBLOCK;
struct TEINSTANCE;

void TeSnapshotLines(TEINSTANCE& te, const TEBLOCK& block);
void TeCompareLines(TEINSTANCE& te, TEBLOCK& block); // marks and damages, and drops the snapshot
