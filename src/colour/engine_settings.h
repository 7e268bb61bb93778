// The engine's settings, section "Rezuro", read once at start-up.
#pragma once

#include <cstdint>
#include <string>
#include <vector>

struct GRESETTINGS {
    bool enableSweepingPalette = true;
    bool enableCmykBlackOpt = false;
    int32_t cmykBlackGeneration = 25;    // percent, -100 to 100
    int32_t cmykUndercolorRemoval = -15; // percent, -100 to 100
    bool enablePolyBezier = false;
    uint32_t metafileResolution = 300; // dots per inch
    uint32_t wmfGradientSteps = 100;
    bool wmfAutomaticGradient = true;
    bool forceSoftwareClipping = false;
    bool wmfImageFill = true;
    bool useGdiForBltPrinting = true;
    bool allowVerticalScans = false;
    bool pclBorderTextAsCurves = true;
    bool dontFilterDeviceFonts = false;
    bool printColorTextAsCurves = false;
    bool disableDirectXRendering = false;
    std::vector<std::string> psExcludeDrivers;
    char defaultFont[80] = ""; // a face; empty: the engine chooses
};

extern GRESETTINGS GreSettings;

void GreReadSettings();
