// The envelopes of one transform, applied one after the other. Copying and clearing are those of
// the vector.
#pragma once

#include "geometry/transforms/mesh_warp.h"

bool MeshListIsEmpty(const MESHLIST& list); // also when no mesh has a grid
// Whether one of them has curved cells. Others only move points.
bool MeshListBendsLines(const MESHLIST& list);
void MeshListAppend(MESHLIST& list, const MESHWARP& mesh);
MESHWARP& MeshListGetAt(MESHLIST& list, uint32_t index); // past the end: a new mesh
void MeshListReplaceLast(MESHLIST& list, const MESHWARP& mesh);
bool MeshListRemoveLast(MESHLIST& list);
void MeshListTrimEmpty(MESHLIST& list);
// Until the box lies inside all of them. Answers what they make of it.
RECT MeshListGrow(MESHLIST& list, const RECT& box);

// The matrix acts after every mesh: it is the identity when there are several.
void MeshListApplyToShape(const MESHLIST& list, SHAPEREC& shape, const AFFINEMATRIX& matrix,
                          bool refit);
void MeshListWarpPoints(const MESHLIST& list, std::span<POINT> points, const AFFINEMATRIX& matrix);

uint32_t MeshListStreamSize(const MESHLIST& list);
bool MeshListRead(MESHLIST& list, CDocStream& stream);
bool MeshListWrite(const MESHLIST& list, CDocStream& stream);
