// The lazy products of the mapping, and every way through them.
#include "geometry/transforms/coordinate_map.h"

#include "geometry/shapes/shape_record.h"
#include "geometry/transforms/affine_matrix.h"
#include "geometry/transforms/mesh_list.h"
#include "geometry/transforms/transform_stack.h"

#include <algorithm>
#include <utility>

namespace
{

constinit const XFORMENTRY identity;

} // namespace

void COORDMAP::PushTransform(const XFORMENTRY& entry)
{
    XformStackPush(stack, entry);
    stale = STALE_TO_DEVICE | STALE_TO_LOGICAL | STALE_STACK;
}

bool COORDMAP::PopTransform()
{
    stale = STALE_TO_DEVICE | STALE_TO_LOGICAL | STALE_STACK;
    return XformStackPop(stack);
}

void COORDMAP::ReplaceTransform(const XFORMENTRY& entry)
{
    XformStackReplaceTop(stack, entry);
    stale = STALE_TO_DEVICE | STALE_TO_LOGICAL | STALE_STACK;
}

XFORMSTACK COORDMAP::ExchangeStack(XFORMSTACK other)
{
    std::swap(stack, other);
    stale = STALE_TO_DEVICE | STALE_TO_LOGICAL | STALE_STACK;
    return other;
}

const XFORMENTRY& COORDMAP::GetTopTransform() const
{
    return stack.entries.empty() ? identity : stack.entries.back();
}

void COORDMAP::SetWorld(const AFFINEMATRIX& matrix)
{
    world = matrix;
    pageToDevice = XformMultiply(world, deviceMapping);
    stale |= STALE_TO_DEVICE | STALE_TO_LOGICAL;
}

void COORDMAP::SetDeviceMapping(const AFFINEMATRIX& matrix)
{
    deviceMapping = matrix;
    pageToDevice = XformMultiply(world, deviceMapping);
    stale |= STALE_TO_DEVICE;
}

const AFFINEMATRIX& COORDMAP::GetStackComposite() const
{
    if (stale & STALE_STACK) {
        stackComposite = XformStackComposite(stack);
        stale &= ~STALE_STACK;
    }
    return stackComposite;
}

const AFFINEMATRIX& COORDMAP::GetModelToLogical() const
{
    if (stale & STALE_TO_LOGICAL) {
        modelToLogical = XformMultiply(GetStackComposite(), world);
        stale &= ~STALE_TO_LOGICAL;
    }
    return modelToLogical;
}

const AFFINEMATRIX& COORDMAP::GetModelToDevice() const
{
    if (stale & STALE_TO_DEVICE) {
        modelToDevice = XformMultiply(GetStackComposite(), pageToDevice);
        stale &= ~STALE_TO_DEVICE;
    }
    return modelToDevice;
}

// ---- model to page, logical and device ----

void CoordMapModelToPage(const COORDMAP& map, std::span<POINT> points)
{
    if (map.HasMeshes()) {
        XformStackTransformPoints(map.GetStack(), points);
    } else {
        XformTransformPoints(map.GetStackComposite(), points);
    }
}

void CoordMapModelToLogical(const COORDMAP& map, std::span<POINT> points)
{
    if (map.HasMeshes()) {
        XformStackTransformPoints(map.GetStack(), points);
        XformTransformPoints(map.GetWorld(), points);
    } else {
        XformTransformPoints(map.GetModelToLogical(), points);
    }
}

void CoordMapModelToDevice(const COORDMAP& map, std::span<POINT> points)
{
    if (map.HasMeshes()) {
        XformStackTransformPoints(map.GetStack(), points);
        XformTransformPoints(map.GetPageToDevice(), points);
    } else {
        XformTransformPoints(map.GetModelToDevice(), points);
    }
}

void CoordMapModelToPagePoint(const COORDMAP& map, POINT& point)
{
    CoordMapModelToPage(map, {&point, 1});
}

void CoordMapModelToLogicalPoint(const COORDMAP& map, POINT& point)
{
    CoordMapModelToLogical(map, {&point, 1});
}

void CoordMapModelToDevicePoint(const COORDMAP& map, POINT& point)
{
    CoordMapModelToDevice(map, {&point, 1});
}

void CoordMapModelToPageRect(const COORDMAP& map, RECT& box)
{
    XformTransformRect(map.GetStackComposite(), box);
}

void CoordMapModelToLogicalRect(const COORDMAP& map, RECT& box)
{
    XformTransformRect(map.GetModelToLogical(), box);
}

void CoordMapModelToDeviceRect(const COORDMAP& map, RECT& box)
{
    XformTransformRect(map.GetModelToDevice(), box);
}

void CoordMapModelToPageVectors(const COORDMAP& map, std::span<POINT> vectors)
{
    XformTransformVectors(map.GetStackComposite(), vectors);
}

void CoordMapModelToLogicalVectors(const COORDMAP& map, std::span<POINT> vectors)
{
    XformTransformVectors(map.GetModelToLogical(), vectors);
}

void CoordMapModelToDeviceVectors(const COORDMAP& map, std::span<POINT> vectors)
{
    XformTransformVectors(map.GetModelToDevice(), vectors);
}

void CoordMapModelToPageVector(const COORDMAP& map, POINT& vector)
{
    XformTransformVectors(map.GetStackComposite(), {&vector, 1});
}

void CoordMapModelToLogicalVector(const COORDMAP& map, POINT& vector)
{
    XformTransformVectors(map.GetModelToLogical(), {&vector, 1});
}

void CoordMapModelToDeviceVector(const COORDMAP& map, POINT& vector)
{
    XformTransformVectors(map.GetModelToDevice(), {&vector, 1});
}

void CoordMapModelToPageVectorRect(const COORDMAP& map, RECT& sizes)
{
    XformTransformRectLinear(map.GetStackComposite(), sizes);
}

void CoordMapModelToLogicalVectorRect(const COORDMAP& map, RECT& sizes)
{
    XformTransformRectLinear(map.GetModelToLogical(), sizes);
}

void CoordMapModelToDeviceVectorRect(const COORDMAP& map, RECT& sizes)
{
    XformTransformRectLinear(map.GetModelToDevice(), sizes);
}

// ---- back to the model ----

void CoordMapPageToModel(const COORDMAP& map, std::span<POINT> points)
{
    XformInverseTransformPoints(map.GetStackComposite(), points);
}

void CoordMapLogicalToModel(const COORDMAP& map, std::span<POINT> points)
{
    XformInverseTransformPoints(map.GetModelToLogical(), points);
}

void CoordMapDeviceToModel(const COORDMAP& map, std::span<POINT> points)
{
    XformInverseTransformPoints(map.GetModelToDevice(), points);
}

void CoordMapPageToModelRect(const COORDMAP& map, RECT& box)
{
    XformInverseTransformRect(map.GetStackComposite(), box);
}

void CoordMapLogicalToModelRect(const COORDMAP& map, RECT& box)
{
    XformInverseTransformRect(map.GetModelToLogical(), box);
}

void CoordMapDeviceToModelRect(const COORDMAP& map, RECT& box)
{
    XformInverseTransformRect(map.GetModelToDevice(), box);
}

void CoordMapPageToModelVectors(const COORDMAP& map, std::span<POINT> vectors)
{
    XformInverseTransformVectors(map.GetStackComposite(), vectors);
}

void CoordMapLogicalToModelVectors(const COORDMAP& map, std::span<POINT> vectors)
{
    XformInverseTransformVectors(map.GetModelToLogical(), vectors);
}

void CoordMapDeviceToModelVectors(const COORDMAP& map, std::span<POINT> vectors)
{
    XformInverseTransformVectors(map.GetModelToDevice(), vectors);
}

void CoordMapPageToModelVectorRect(const COORDMAP& map, RECT& sizes)
{
    XformInverseTransformRectLinear(map.GetStackComposite(), sizes);
}

void CoordMapLogicalToModelVectorRect(const COORDMAP& map, RECT& sizes)
{
    XformInverseTransformRectLinear(map.GetModelToLogical(), sizes);
}

void CoordMapDeviceToModelVectorRect(const COORDMAP& map, RECT& sizes)
{
    XformInverseTransformRectLinear(map.GetModelToDevice(), sizes);
}

// ---- shapes ----

bool CoordMapBendsLines(const COORDMAP& map)
{
    return std::ranges::any_of(map.GetStack().entries, [](const XFORMENTRY& entry) {
        return MeshListBendsLines(entry.meshes);
    });
}

void CoordMapShapeToDevice(const COORDMAP& map, SHAPEREC& shape, AFFINEMATRIX* rest, bool force)
{
    const bool throughStack = force || map.HasMeshes();
    if (throughStack) {
        const std::vector<XFORMENTRY>& entries = map.GetStack().entries;
        bool refit = true; // only until lines have bent
        for (auto entry = entries.rbegin(); entry != entries.rend(); ++entry) {
            ShapeTransformByEntry(shape, *entry, refit);
            if (MeshListBendsLines(entry->meshes)) refit = false;
        }
    }
    const AFFINEMATRIX& matrix = throughStack ? map.GetPageToDevice() : map.GetModelToDevice();
    if (rest) {
        *rest = matrix;
    } else {
        ShapeTransform(shape, matrix);
    }
}

void CoordMapShapeListToDevice(const COORDMAP& map, SHAPELIST& shapes, AFFINEMATRIX* rest,
                               bool force)
{
    for (SHAPEREC& shape : shapes.shapes)
        CoordMapShapeToDevice(map, shape, rest, force);
}
