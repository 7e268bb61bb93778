// Transforms of nested drawing: an entry is a matrix, the envelopes that follow it, and what moves
// and turns these. The stack holds one for each level; the last is the innermost and acts first.
#pragma once

#include "geometry/geometry_types.h"

class CDocStream;

XFORMENTRY XformEntryCompose(const XFORMENTRY& first, const XFORMENTRY& second);
void XformEntryConcat(XFORMENTRY& entry, const XFORMENTRY& next);
const AFFINEMATRIX& XformEntryGetAfter(const XFORMENTRY& entry); // the envelopes
// All that moves and turns, in one matrix. Envelopes keep their shape when it is another one.
AFFINEMATRIX XformEntryGetMatrix(const XFORMENTRY& entry);
// The same with what the envelopes do on the whole.
LINEARMATRIX XformEntryGetTrend(const XFORMENTRY& entry);
void XformEntrySetMatrix(XFORMENTRY& entry, const AFFINEMATRIX& matrix);
// Files have no place for a matrix after the envelopes: these hold it there.
XFORMENTRY XformEntryToStored(const XFORMENTRY& entry);
void XformEntryFromStored(XFORMENTRY& entry);
uint32_t XformEntryStreamSize(const XFORMENTRY& entry);
bool XformEntryRead(XFORMENTRY& entry, CDocStream& stream);
bool XformEntryWrite(const XFORMENTRY& entry, CDocStream& stream);

// The stack of a render context is changed through its COORDMAP, which then renews its matrices.
void XformStackPush(XFORMSTACK& stack, const XFORMENTRY& entry);
bool XformStackPop(XFORMSTACK& stack);                                 // false: it was empty
void XformStackReplaceTop(XFORMSTACK& stack, const XFORMENTRY& entry); // pushes on an empty stack
AFFINEMATRIX XformStackComposite(const XFORMSTACK& stack);             // without the meshes
bool XformStackIsIdentity(const XFORMSTACK& stack);
void XformStackTransformPoints(const XFORMSTACK& stack, std::span<POINT> points);
