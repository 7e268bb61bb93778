// From the coordinates in which a symbol describes itself to the pixels of a device. A point goes
// through four spaces: model (the innermost symbol), page (document units, through the transform
// stack), logical (through the world matrix: zoom and scroll) and device (through the device
// matrix). The products of these matrices are kept and renewed only when they are asked for.
#pragma once

#include "geometry/geometry_types.h"

class COORDMAP
{
public:
    // ---- transforms of nested drawing ----
    void PushTransform(const XFORMENTRY& entry);
    bool PopTransform(); // false: the stack was empty
    void ReplaceTransform(const XFORMENTRY& entry);
    XFORMSTACK ExchangeStack(XFORMSTACK other); // answers the old one, to be put back later
    const XFORMSTACK& GetStack() const { return stack; }
    const XFORMENTRY& GetTopTransform() const; // an identity when the stack is empty
    bool HasMeshes() const { return stack.meshEntries != 0; }

    void SetWorld(const AFFINEMATRIX& matrix);
    void SetDeviceMapping(const AFFINEMATRIX& matrix);
    const AFFINEMATRIX& GetWorld() const { return world; }
    const AFFINEMATRIX& GetDeviceMapping() const { return deviceMapping; }

    // ---- products, up to date; they leave out the meshes ----
    const AFFINEMATRIX& GetStackComposite() const; // model to page
    const AFFINEMATRIX& GetModelToLogical() const;
    const AFFINEMATRIX& GetModelToDevice() const;
    const AFFINEMATRIX& GetPageToDevice() const { return pageToDevice; }

private:
    enum STALE : uint32_t { STALE_TO_DEVICE = 1, STALE_TO_LOGICAL = 2, STALE_STACK = 4 };

    XFORMSTACK stack;
    AFFINEMATRIX world;
    AFFINEMATRIX deviceMapping;
    AFFINEMATRIX pageToDevice;
    mutable AFFINEMATRIX stackComposite;
    mutable AFFINEMATRIX modelToLogical;
    mutable AFFINEMATRIX modelToDevice;
    mutable uint32_t stale = 0;
};

// A level of nested drawing: its transform is on the stack as long as the guard lives.
class TransformLevel
{
public:
    TransformLevel(COORDMAP& map, const XFORMENTRY& entry) : map(map) { map.PushTransform(entry); }
    ~TransformLevel() { map.PopTransform(); }
    TransformLevel(const TransformLevel&) = delete;
    TransformLevel& operator=(const TransformLevel&) = delete;

private:
    COORDMAP& map;
};

// Other levels of transforms, or none, in place of all that are on the stack, until the end of the
// scope.
class ExchangedStack
{
public:
    explicit ExchangedStack(COORDMAP& map, XFORMSTACK temporary = {})
        : map(map), saved(map.ExchangeStack(std::move(temporary)))
    {
    }
    ~ExchangedStack() { map.ExchangeStack(std::move(saved)); }
    ExchangedStack(const ExchangedStack&) = delete;
    ExchangedStack& operator=(const ExchangedStack&) = delete;

private:
    COORDMAP& map;
    XFORMSTACK saved;
};

// Points and rectangles are mapped in place. Only the forward mappings of points and shapes follow
// meshes; all others use the matrices alone. Vectors are sizes and offsets: nothing moves them.
void CoordMapModelToPage(const COORDMAP& map, std::span<POINT> points);
void CoordMapModelToLogical(const COORDMAP& map, std::span<POINT> points);
void CoordMapModelToDevice(const COORDMAP& map, std::span<POINT> points);
void CoordMapModelToPagePoint(const COORDMAP& map, POINT& point);
void CoordMapModelToLogicalPoint(const COORDMAP& map, POINT& point);
void CoordMapModelToDevicePoint(const COORDMAP& map, POINT& point);
void CoordMapModelToPageRect(const COORDMAP& map, RECT& box);
void CoordMapModelToLogicalRect(const COORDMAP& map, RECT& box);
void CoordMapModelToDeviceRect(const COORDMAP& map, RECT& box);
void CoordMapModelToPageVectors(const COORDMAP& map, std::span<POINT> vectors);
void CoordMapModelToLogicalVectors(const COORDMAP& map, std::span<POINT> vectors);
void CoordMapModelToDeviceVectors(const COORDMAP& map, std::span<POINT> vectors);
void CoordMapModelToPageVector(const COORDMAP& map, POINT& vector);
void CoordMapModelToLogicalVector(const COORDMAP& map, POINT& vector);
void CoordMapModelToDeviceVector(const COORDMAP& map, POINT& vector);
void CoordMapModelToPageVectorRect(const COORDMAP& map, RECT& sizes);
void CoordMapModelToLogicalVectorRect(const COORDMAP& map, RECT& sizes);
void CoordMapModelToDeviceVectorRect(const COORDMAP& map, RECT& sizes);

void CoordMapPageToModel(const COORDMAP& map, std::span<POINT> points);
void CoordMapLogicalToModel(const COORDMAP& map, std::span<POINT> points);
void CoordMapDeviceToModel(const COORDMAP& map, std::span<POINT> points);
void CoordMapPageToModelRect(const COORDMAP& map, RECT& box);
void CoordMapLogicalToModelRect(const COORDMAP& map, RECT& box);
void CoordMapDeviceToModelRect(const COORDMAP& map, RECT& box);
void CoordMapPageToModelVectors(const COORDMAP& map, std::span<POINT> vectors);
void CoordMapLogicalToModelVectors(const COORDMAP& map, std::span<POINT> vectors);
void CoordMapDeviceToModelVectors(const COORDMAP& map, std::span<POINT> vectors);
void CoordMapPageToModelVectorRect(const COORDMAP& map, RECT& sizes);
void CoordMapLogicalToModelVectorRect(const COORDMAP& map, RECT& sizes);
void CoordMapDeviceToModelVectorRect(const COORDMAP& map, RECT& sizes);

// Whether straight lines of shapes bend on their way: where an envelope has curved cells.
bool CoordMapBendsLines(const COORDMAP& map);
// With `rest`, the shape may stay on the way: mapping it by `rest` afterwards takes it to the
// device. It then stays in model space, or in page space when there are meshes or with `force`.
void CoordMapShapeToDevice(const COORDMAP& map, SHAPEREC& shape, AFFINEMATRIX* rest = nullptr,
                           bool force = false);
void CoordMapShapeListToDevice(const COORDMAP& map, SHAPELIST& shapes, AFFINEMATRIX* rest = nullptr,
                               bool force = false);
