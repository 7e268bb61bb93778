// Transforms of nested drawing: an entry is a matrix and the envelopes that follow it, and the
// stack holds one for each level. The last entry is the innermost and acts first.
#pragma once

#include "geometry/geometry_types.h"

class CDocStream;

XFORMENTRY XformEntryCompose(const XFORMENTRY& first, const XFORMENTRY& second);
void XformEntryConcat(XFORMENTRY& entry, const XFORMENTRY& next);
// Another matrix for the whole entry: what it draws is moved and turned as if it had no envelopes,
// and these keep their shape.
XFORMENTRY XformEntryReplaceMatrix(const XFORMENTRY& entry, const AFFINEMATRIX& matrix);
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
