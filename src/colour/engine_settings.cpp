// Every setting that is missing keeps its default.
#include "colour/engine_settings.h"

#include "storage/services/settings.h"

#include <algorithm>

// Holds the engine's settings and fills them from their section. GreReadSettings starts from a new
// GRESETTINGS with its defaults, lays the stored values over it and replaces the shared object in
// one assignment at the end. Being constinit, that object has its defaults before any static
// constructor runs, and no later initialisation can undo what was read.
constinit GRESETTINGS GreSettings; // read when the first static object starts the engine

namespace
{

// One character less than the field, which leaves room for the closing zero.
constexpr size_t kLongestText = sizeof GRESETTINGS::defaultFont - 1;

// Ties a stored name to its field, so that one loop reads all flags; the field's initialiser
// serves as the default.
struct FLAGSETTING {
    const char* name;
    bool GRESETTINGS::* value;
};
constexpr FLAGSETTING kFlags[] = {
    {"EnableSweepingPalette", &GRESETTINGS::enableSweepingPalette},
    {"EnableCMYKBlackOpt", &GRESETTINGS::enableCmykBlackOpt},
    {"EnablePolyBezier", &GRESETTINGS::enablePolyBezier},
    {"ForceRUZClipping", &GRESETTINGS::forceSoftwareClipping},
    {"WMFImageFill", &GRESETTINGS::wmfImageFill},
    {"UseGDIForBLTPrinting", &GRESETTINGS::useGdiForBltPrinting},
    {"AllowVerticalScans", &GRESETTINGS::allowVerticalScans},
    {"PCLBorderTextAsCurves", &GRESETTINGS::pclBorderTextAsCurves},
    {"DontFilterDeviceFonts", &GRESETTINGS::dontFilterDeviceFonts},
    {"PrintColorTextAsCurves", &GRESETTINGS::printColorTextAsCurves},
    {"DisableDirectXRendering", &GRESETTINGS::disableDirectXRendering},
};

int32_t ReadPercentage(HKEY key, const char* name, int32_t otherwise)
{
    // A negative default passes through the unsigned query and comes back unchanged. A stored 150
    // becomes 100.
    return std::clamp(int32_t(SettingsQueryDword(key, name, uint32_t(otherwise))), -100, 100);
}

// Names up to the first empty one; blanks belong to them.
std::vector<std::string> SplitNames(const std::string& text)
{
    std::vector<std::string> names;
    // "A, B,,C" gives "A" and " B". After the last name `start` lies beyond the end, so the size
    // has to be tested before the character.
    for (size_t start = 0; start < text.size() && text[start] != ',';) {
        const size_t end = std::min(text.find(',', start), text.size());
        names.push_back(text.substr(start, end - start));
        start = end + 1;
    }
    return names;
}

} // namespace

void GreReadSettings()
{
    GRESETTINGS settings;
    const HKEY key = CSettings::OpenSectionKey("Rezuro");
    for (const FLAGSETTING& flag : kFlags)
        settings.*flag.value = SettingsQueryDword(key, flag.name, settings.*flag.value) != 0;

    settings.cmykBlackGeneration =
        ReadPercentage(key, "CMYKBlackGeneration", settings.cmykBlackGeneration);
    settings.cmykUndercolorRemoval =
        ReadPercentage(key, "CMYKUndercolorRemoval", settings.cmykUndercolorRemoval);
    // 0 stands for a missing value here, so a stored 0 keeps the default too.
    const uint32_t resolution = SettingsQueryDword(key, "MetafileResolution", 0);
    if (resolution) settings.metafileResolution = resolution;
    const uint32_t steps = SettingsQueryDword(key, "WMFGradientRes", 0);
    // 0 or no value means automatic and leaves the default number of steps in place; 40 turns
    // automatic off and sets 40 steps.
    settings.wmfAutomaticGradient = steps == 0;
    if (steps) settings.wmfGradientSteps = steps;
    settings.psExcludeDrivers =
        SplitNames(SettingsQueryString(key, "PSExcludeDrivers").substr(0, kLongestText));
    // copy() writes no closing zero; the field was filled with zeros by its initialiser, and its
    // last byte is never overwritten.
    SettingsQueryString(key, "DefaultFont").copy(settings.defaultFont, kLongestText);
    if (key) RegCloseKey(key);
    GreSettings = settings;
}
