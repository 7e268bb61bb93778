// Settings from a file that a person wrote: values, odd lines, and changes while the program runs.
#include "platform/platform.h"

#include <gtest/gtest.h>

#include <cstdlib>
#include <cstring>
#include <filesystem>
#include <fstream>
#include <string>
#include <vector>

namespace
{

// Gives each test a settings file of its own and reads it back through the registry and profile
// calls. The constructor names the file in QVX_SETTINGS but does not create it, so a test starts
// without settings until it calls Write. Open then looks up a key, and ValuesOf turns its values
// into texts that can be compared in order. The process number in the path keeps test programs
// that run at the same time apart. The destructor removes both the variable and the file, so
// nothing reaches the next test.
class SettingsStore : public ::testing::Test
{
protected:
    SettingsStore() : path(::testing::TempDir() + "qvx_settings_" + std::to_string(getpid()))
    {
        setenv("QVX_SETTINGS", path.c_str(), 1);
    }
    ~SettingsStore() override
    {
        unsetenv("QVX_SETTINGS");
        std::filesystem::remove(path);
    }

    // Replaces the whole file. The stream is a temporary and closes at the end of the statement,
    // so the text is on disk before the next Open.
    void Write(const std::string& text) const { std::ofstream(path, std::ios::binary) << text; }

    static HKEY Open(const char* name, HKEY root = HKEY_CURRENT_USER)
    {
        // Starts as null, so the check below ties the two answers together: a key comes with 0, no
        // key with ERROR_FILE_NOT_FOUND. The caller closes the key.
        HKEY key = nullptr;
        const int32_t result = RegOpenKeyExA(root, name, 0, 1, &key);
        EXPECT_EQ(result, key ? 0 : int32_t(ERROR_FILE_NOT_FOUND));
        return key;
    }
    // "Name=value" for all values of the key, texts in quotes.
    static std::vector<std::string> ValuesOf(HKEY key)
    {
        std::vector<std::string> values;
        char name[100];
        // Large enough for the text of 70,000 characters in the first test, so if that value were
        // kept it would be listed and fail the comparison.
        uint8_t data[100000];
        uint32_t nameSize = sizeof name, type, size = sizeof data;
        // The number of values collected so far is also the index of the next one.
        while (RegEnumValueA(key, uint32_t(values.size()), name, &nameSize, nullptr, &type, data,
                             &size) == 0) {
            EXPECT_EQ(nameSize, strlen(name));
            uint32_t number;
            std::memcpy(&number, data, sizeof number);
            // The size of a text counts its terminator, so "four" comes with 5 and gives 4
            // characters.
            const std::string text(reinterpret_cast<char*>(data), type == REG_SZ ? size - 1 : 0);
            values.push_back(name + std::string("=") +
                             (type == REG_SZ ? '"' + text + '"' : std::to_string(number)));
            // Both sizes go in as room and come back as length. Without the reset, a short name
            // would leave too little room for a longer one after it.
            nameSize = sizeof name;
            size = sizeof data;
        }
        return values;
    }

    const std::string path;
};

} // namespace

TEST_F(SettingsStore, OddLinesAreSkipped)
{
    Write("Before = 1\n"
          "[HKEY_CURRENT_USER\\Software\\One] # the first\r\n"
          "# Hidden = 1\n"
          "Decimal = 300\r\n"
          "  Hex=0xFFFFFFFF # all bits\n"
          "Two words = \"C:\\\\fonts, \\\"quoted\\\" # no comment\"  # one\n"
          "Path = \"C:\\fonts\"\n"
          "Empty = \"\"\n"
          "Open = \"text\nToo large = 4294967296\nNegative = -1\nTail = 12 34\nNone =\n"
          "= 5\nno value\nHex without digits = 0x\nAfter text = \"a\" b\n" +
          ("Long = \"" + std::string(70'000, 'x') + "\"\n") +
          "decimal = 301\n"
          "[HKEY_CURRENT_USER\\Software\\Damaged\n"
          "Lost = 1\n"
          "[HKEY_LOCAL_MACHINE\\Software\\One]\nOther = 2\n"
          "[hkey_current_user\\software\\ONE]\nLast = 3");
    const HKEY key = Open("Software\\one");
    // "decimal" comes first because the later line replaces the value and spelling of "Decimal"
    // but keeps its place. "Last" joins the same key because section names ignore case too. A
    // number must fit 32 bits, so 4294967295 stays and 4294967296 is dropped.
    const std::vector<std::string> expected = {
        "decimal=301",        "Hex=4294967295", "Two words=\"C:\\fonts, \"quoted\" # no comment\"",
        "Path=\"C:\\fonts\"", "Empty=\"\"",     "Last=3"};
    EXPECT_EQ(ValuesOf(key), expected);
    const HKEY machine = Open("Software\\One", HKEY_LOCAL_MACHINE);
    EXPECT_EQ(ValuesOf(machine), std::vector<std::string>{"Other=2"});
    // A header without its closing bracket opens no key, and its "Lost" appears under no other key
    // either.
    EXPECT_EQ(Open("Software\\Damaged"), nullptr);
    // A key that is only part of a longer path does not exist by itself.
    EXPECT_EQ(Open("Software"), nullptr);
    EXPECT_EQ(RegCloseKey(machine), 0);
    EXPECT_NE(RegCloseKey(machine), 0);
    RegCloseKey(key);
}

TEST_F(SettingsStore, ValuesFitTheBufferOrAreRefused)
{
    Write("[HKEY_CURRENT_USER\\A]\nText = \"four\"\nNumber = 7\n");
    const HKEY key = Open("A");
    uint32_t type = 0, size = 0;
    EXPECT_EQ(RegQueryValueExA(key, "TEXT", nullptr, &type, nullptr, &size), 0);
    EXPECT_EQ(type, REG_SZ);
    EXPECT_EQ(size, 5u);
    uint8_t data[5] = {9, 9, 9, 9, 9};
    size = 4;
    // Four bytes have no room for the terminator. The refusal leaves the data alone but sets size
    // to 5, which the next query uses as its room.
    EXPECT_EQ(RegQueryValueExA(key, "Text", nullptr, nullptr, data, &size), ERROR_MORE_DATA);
    EXPECT_EQ(size, 5u);
    EXPECT_EQ(data[0], 9);
    EXPECT_EQ(RegQueryValueExA(key, "Text", nullptr, nullptr, data, &size), 0);
    EXPECT_STREQ(reinterpret_cast<char*>(data), "four");
    EXPECT_EQ(RegQueryValueExA(key, "None", nullptr, &type, data, &size),
              int32_t(ERROR_FILE_NOT_FOUND));

    char name[7];
    // "Number" has 6 characters and needs 7 with its terminator.
    uint32_t nameSize = 6;
    EXPECT_EQ(RegEnumValueA(key, 1, name, &nameSize, nullptr, nullptr, nullptr, nullptr),
              ERROR_MORE_DATA);
    nameSize = 7;
    EXPECT_EQ(RegEnumValueA(key, 1, name, &nameSize, nullptr, nullptr, nullptr, nullptr), 0);
    EXPECT_STREQ(name, "Number");
    EXPECT_EQ(RegEnumValueA(key, 2, name, &nameSize, nullptr, nullptr, nullptr, nullptr),
              ERROR_NO_MORE_ITEMS);
    RegCloseKey(key);
}

TEST_F(SettingsStore, ChangesAreSeenAtTheNextOpen)
{
    EXPECT_EQ(Open("A"), nullptr); // no file yet
    Write("[HKEY_CURRENT_USER\\A]\nX = 1\n");
    const HKEY before = Open("A");
    Write("[HKEY_CURRENT_USER\\A]\nX = 10\n");
    const HKEY after = Open("A");
    // Read after the second Write, so an open key keeps the values it was opened with.
    EXPECT_EQ(ValuesOf(before), std::vector<std::string>{"X=1"});
    EXPECT_EQ(ValuesOf(after), std::vector<std::string>{"X=10"});
    RegCloseKey(before);
    RegCloseKey(after);
}

TEST_F(SettingsStore, ProfilesAnswerTextsCutToTheBuffer)
{
    Write("[win.ini\\Intl]\nsDecimal = \",\"\niDigits = 2\nsLong = \"abcdef\"\n");
    // The size includes the terminator: 4 leaves "abc" of "abcdef", and a default is cut the same
    // way. Numbers come as text, and a null default gives an empty one.
    const struct {
        const char *section, *key, *otherwise;
        uint32_t size;
        const char* text;
    } cases[] = {
        {"intl", "sDecimal", ".", 10, ","}, {"intl", "iDigits", "", 10, "2"},
        {"intl", "sLong", "", 4, "abc"},    {"intl", "none", "default", 5, "defa"},
        {"none", "sDecimal", ".", 10, "."}, {"intl", "none", nullptr, 10, ""},
    };
    for (const auto& test : cases) {
        char text[10];
        EXPECT_EQ(GetProfileStringA(test.section, test.key, test.otherwise, text, test.size),
                  strlen(test.text));
        EXPECT_STREQ(text, test.text);
    }
    EXPECT_EQ(GetProfileStringA("intl", "sDecimal", "", nullptr, 0), 0u);
}
