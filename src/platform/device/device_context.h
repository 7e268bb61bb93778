// A device context: its device, what is selected into it, and the state that SaveDC keeps.
#pragma once

#include "platform/device/coordinate_mapping.h"
#include "platform/device/device_driver.h"
#include "platform/drawing/drawing_objects.h"
#include "platform/system/handle_table.h"

#include <memory>
#include <optional>
#include <utility>
#include <vector>

// Figures collected between BeginPath and EndPath, in device coordinates.
struct RecordedPath {
    struct Figure {
        std::vector<POINT> points;
        bool closed;
    };
    std::vector<Figure> figures;
    bool open = false; // between BeginPath and EndPath
};

struct ContextState {
    Pen* pen = nullptr; // selected objects live at least as long: DeleteObject refuses them
    Brush* brush = nullptr;
    Font* font = nullptr;
    Bitmap* bitmap = nullptr; // memory contexts only
    Palette* palette = nullptr;
    COLORREF textColor = RGB(0, 0, 0), backgroundColor = RGB(255, 255, 255);
    int backgroundMode = OPAQUE, fillMode = ALTERNATE, rop2 = R2_COPYPEN, stretchMode = 1;
    int textAlign = 0, characterExtra = 0;
    CoordinateMapping mapping;
    POINT position{0, 0};            // logical
    POINT brushOrigin{0, 0};         // device pixels
    std::optional<PixelRegion> clip; // an empty region lets nothing through
    std::optional<RecordedPath> path;
};

class DeviceContext : public HandleObject
{
public:
    static constexpr HandleKind kKind = HandleKind::Context;
    explicit DeviceContext(std::shared_ptr<DeviceDriver> driver);
    ~DeviceContext() override; // lets go of what is selected, also in saved states

    MetafileRecorder* Recorder() { return driver->Recorder(); }
    // What drawing paints on; null for contexts that only measure, and metafiles.
    Surface* Pixels() { return driver->Pixels(); }
    // The clip within the surface. Valid until the clip or the bitmap changes.
    const PixelRegion& VisibleRegion();
    void ClipChanged() { visible.reset(); }
    void CutClip(const RECT& box, bool isExcluded); // to the box, or to what lies outside of it
    void Reset();                                   // the state of a new context; saved states stay

    // Puts an object into its place in the state and answers the one that was there.
    template <class T> HGDIOBJ Select(T*& place, DrawingObject& object)
    {
        object.CountSelection(1);
        place->CountSelection(-1);
        return std::exchange(place, static_cast<T*>(&object))->handle;
    }

    std::shared_ptr<DeviceDriver> driver;
    ContextState state;
    std::vector<ContextState> saved;
    HWND window = nullptr; // contexts of GetDC and GetWindowDC

private:
    std::optional<PixelRegion> visible;
};

inline DeviceContext* FindContext(HDC dc)
{
    return HandleFindAs<DeviceContext>(dc);
}

// Every open metafile that knows the object records that it goes.
void TellMetafilesOfDeletion(DrawingObject& object);

// The colour that a context shows for a COLORREF: palette indices and nearest palette colours
// become plain RGB.
COLORREF ResolveColor(const DeviceContext& context, COLORREF color);
