// What a gradient is made of: its form, its colours and the stops between them. Blends and stored
// properties hold definitions too.
#pragma once

#include "colour/colour_value.h"

#include <vector>

class CChunkStream;
class CDocStream;

enum GRADIENTTYPE : uint32_t {
    GRADIENT_LINEAR = 0,
    GRADIENT_RADIAL = 1,
    GRADIENT_RECTANGULAR = 2,
    GRADIENT_CONICAL = 3
};

struct GRADIENTSTOP {
    COLORVALUE color;
    int32_t position = 0; // percent of the way from the start colour to the end colour
};

struct GRADIENTDEF {
    uint32_t type = GRADIENT_LINEAR; // a GRADIENTTYPE; other values come from files
    uint32_t options = 0;            // carried along
    uint16_t angle = 0;              // tenths of a degree
    uint8_t resolution = 0;          // wanted width of a band in pixels; 0: the painter chooses
    // Where the start colour lies, in percent of the bounds. Linear gradients know centreY only.
    uint8_t centreX = 0, centreY = 0;
    COLORVALUE start{}, end{};
    std::vector<GRADIENTSTOP> stops{}; // up to 255, in any order
};

bool GradientDefIsEqual(const GRADIENTDEF& a, const GRADIENTDEF& b);

POINT GradientDefGetCentre(const GRADIENTDEF& definition, const RECT& bounds);
// From the start colour to the end colour.
std::vector<COLORVALUE> GradientDefColorRamp(const GRADIENTDEF& definition, uint32_t count);
// What shows where there is room for one colour only: any other may be that of the paper.
COLORVALUE GradientDefGetAverage(const GRADIENTDEF& definition);
// How much its colours change from one end to the other, all ups and downs together. 255 is from
// black to white.
int32_t GradientDefGetContrast(const GRADIENTDEF& definition);

bool GradientDefReadRecord(GRADIENTDEF& definition, CDocStream& stream);
bool GradientDefWriteRecord(const GRADIENTDEF& definition, CDocStream& stream);
uint32_t GradientDefGetChunkSize(const GRADIENTDEF& definition);
bool GradientDefReadChunk(GRADIENTDEF& definition, CChunkStream& stream);
bool GradientDefWriteChunk(const GRADIENTDEF& definition, CChunkStream& stream);

uint32_t GradientStopGetChunkSize(const GRADIENTSTOP& stop);
bool GradientStopReadChunk(GRADIENTSTOP& stop, CChunkStream& stream);
bool GradientStopWriteChunk(const GRADIENTSTOP& stop, CChunkStream& stream);
