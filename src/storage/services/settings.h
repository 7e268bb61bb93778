// What the user has set. A setting is found by its section and its name; whoever asks brings the
// default that holds when it is missing or of another type. Nothing is ever written.
#pragma once

#include "platform/platform.h"

#include <string>
#include <vector>

class CSettings
{
public:
    static uint32_t GetDword(const char* section, const char* name, uint32_t otherwise);
    static std::string GetString(const char* section, const char* name, const char* otherwise = "");
    static std::vector<std::string> GetValueNames(const char* section);

    // For many values of one section of the product's own; null when it isn't there. The caller
    // closes it.
    static HKEY OpenSectionKey(const char* section);
};

// From an open key, whatever the value's type; null keys have no values.
uint32_t SettingsQueryDword(HKEY key, const char* name, uint32_t otherwise);
std::string SettingsQueryString(HKEY key, const char* name, const char* otherwise = "");
