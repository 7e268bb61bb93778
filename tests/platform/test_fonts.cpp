// Writes the test fonts into a temporary folder and tells fontconfig of it before the first test.
#include "test_fonts.h"

#include <algorithm>
#include <array>
#include <cstdint>
#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <map>
#include <span>
#include <string>
#include <utility>
#include <vector>

namespace
{

// Font tables store their numbers with the high byte first, whatever the machine. All methods but
// Pad return the object, so that a table can be written as one chain.
class Bytes
{
public:
    Bytes& U8(int value)
    {
        data += char(value);
        return *this;
    }
    Bytes& U16(std::initializer_list<int> values)
    {
        for (const int value : values) {
            U8(value >> 8).U8(value);
        }
        return *this;
    }
    Bytes& U32(uint32_t value) { return U16({int(value >> 16), int(value & 0xFFFF)}); }
    Bytes& Text(const std::string& text)
    {
        data += text;
        return *this;
    }
    void Pad()
    {
        while (data.size() % 4 != 0) {
            U8(0);
        }
    }

    std::string data;
};

struct Letter {
    int code, advance;                      // in quarters
    std::vector<std::array<int, 2>> points; // one contour
    bool isCurved = false;                  // all points are control points
};

constexpr int kQuarter = 250; // of the em

// The corners run clockwise from the lower left one, in thousandths of the em: Box(0, -1, 1, 2)
// begins at (0, -250) and has its upper right corner at (250, 500).
std::vector<std::array<int, 2>> Box(int left, int bottom, int right, int top)
{
    left *= kQuarter, bottom *= kQuarter, right *= kQuarter, top *= kQuarter;
    return {{left, bottom}, {left, top}, {right, top}, {right, bottom}};
}

// Each letter gets a segment of its own, and the delta, added to the code modulo 65536, gives its
// glyph. For an A at index 1 the delta is 2 - 65 = -63, so code 65 leads to glyph 2. Glyph 0 stays
// for missing letters.
std::string CharacterMap(int encoding, std::span<const Letter> letters) // sorted by code
{
    const int count = int(letters.size()) + 1;
    Bytes ends, starts, deltas, offsets;
    for (int i = 0; i < count - 1; ++i) {
        const int code = letters[size_t(i)].code;
        ends.U16({code});
        starts.U16({code});
        deltas.U16({i + 1 - code});
        offsets.U16({0});
    }
    // The format demands a last segment for 0xFFFF; its delta of 1 wraps to glyph 0. The extra 0
    // is the padding between the ends and the starts.
    ends.U16({0xFFFF, 0});
    starts.U16({0xFFFF});
    deltas.U16({1});
    offsets.U16({0});
    Bytes table;
    table.U16({0, 1, 3, encoding}).U32(12).U16({4, 16 + 8 * count, 0, 2 * count, 2, 0, 0});
    return table.Text(ends.data + starts.data + deltas.data + offsets.data).data;
}

constexpr int kLeaningStyle = 256; // the number of its name

std::string NameTable(const std::string& family)
{
    Bytes table, names;
    // The text begins behind a header of 6 bytes and four records of 12, so both 4s must follow
    // the number of names below.
    table.U16({0, 4, 6 + 4 * 12});
    for (const auto& [id, text] : {std::pair{1, family},
                                   {2, std::string("Regular")},
                                   {4, family},
                                   {kLeaningStyle, std::string("Italic")}}) {
        table.U16({3, 1, 0x409, id, int(text.size()) * 2, int(names.data.size())});
        for (const char letter : text) {
            names.U16({letter});
        }
    }
    return table.Text(names.data).data;
}

std::string PostTable(int underlineTop)
{
    Bytes table;
    table.U32(0x00030000).U32(0).U16({underlineTop, kQuarter}).Text(std::string(20, '\0'));
    return table.data;
}

// Tables by their tags. Those handed in take the place of the usual ones; empty ones are left out.
using Tables = std::map<std::string, std::string>;

// Builds the letters first, then the tables that depend on their number, and at last the directory
// in front of the bodies. Glyphs are numbered in the order of the letters, from 1, as CharacterMap
// expects.
void WriteFont(const std::filesystem::path& path, const std::string& family, int encoding,
               std::span<const Letter> letters, Tables tables = {})
{
    Bytes glyphs, places, advances;
    places.U16({0});
    const auto add = [&](const Letter& letter) {
        if (!letter.points.empty()) {
            glyphs.U16({1, 0, 0, 1000, 1000, int(letter.points.size()) - 1, 0});
            for (size_t i = 0; i < letter.points.size(); ++i) {
                glyphs.U8(letter.isCurved ? 0 : 1);
            }
            // The format wants all x before all y, each as the step from the point before: Box(0,
            // 0, 2, 3) gives 0, 0, 500, 0 and then 0, 750, 0, -750.
            for (const size_t axis : {0, 1}) {
                int last = 0;
                for (const auto& point : letter.points) {
                    glyphs.U16({point[axis] - last});
                    last = point[axis];
                }
            }
            glyphs.Pad();
        }
        // Offsets are stored halved, which the padding to four bytes makes exact. A letter without
        // points repeats the last offset and so has no outline.
        places.U16({int(glyphs.data.size() / 2)});
        const auto lowest = std::min_element(letter.points.begin(), letter.points.end());
        advances.U16({letter.advance * kQuarter, lowest == letter.points.end() ? 0 : (*lowest)[0]});
    };
    add({0, 2, Box(0, 0, 1, 1)});
    for (const Letter& letter : letters) {
        add(letter);
    }
    const int count = int(letters.size()) + 1;

    Bytes head, hhea, maxp, os2;
    head.U32(0x00010000).U32(0).U32(0).U32(0x5F0F3CF5).U16({3, 1000});
    head.Text(std::string(16, '\0')).U16({0, -250, 1000, 1000, 0, 8, 2, 0, 0});
    hhea.U32(0x00010000).U16({1000, -250, 0, 1250, 0, 0, 1000, 1, 0, 0, 0, 0, 0, 0, 0, count});
    // Room for an instruction keeps FreeType from hinting the letters in its own way.
    maxp.U32(0x00010000).U16({count, 8, 1, 0, 0, 2, 0, 0, 0, 0, 0, 1, 0, 0});
    os2.U16({1, 500, 400, 5, 0, 0, 0, 0, 0, 0, 0, 0, 0, 250, 500, 0}).Text({2, 11, 6, 4});
    os2.Text(std::string(26, '\0')).U16({0x40, 32, 0xFFFF, 1000, -250, 0, 1000, 250});
    os2.U32(encoding == 0 ? 0x80000000 : 1).U32(0);

    // merge leaves tables alone that are there already, so those handed in win. An empty one keeps
    // its usual table out and is then erased, before the directory counts the tables.
    tables.merge(Tables{{"OS/2", os2.data},
                        {"cmap", CharacterMap(encoding, letters)},
                        {"glyf", glyphs.data},
                        {"head", head.data},
                        {"hhea", hhea.data},
                        {"hmtx", advances.data},
                        {"loca", places.data},
                        {"maxp", maxp.data},
                        {"name", NameTable(family)},
                        {"post", PostTable(0)}});
    std::erase_if(tables, [](const auto& table) { return table.second.empty(); });
    Bytes file, body;
    file.Text(tables.contains("CFF ") ? "OTTO" : std::string("\0\1\0\0", 4))
        .U16({int(tables.size()), 128, 3, 32});
    // The map yields the tags in ascending order, which the directory needs. With ten tables the
    // first body starts at 12 + 160 = 172; padding keeps the later ones on multiples of four,
    // while the directory holds the size without it.
    for (const auto& [tag, data] : tables) {
        file.Text(tag).U32(0).U32(uint32_t(12 + 16 * tables.size() + body.data.size()));
        file.U32(uint32_t(data.size()));
        body.Text(data).Pad();
    }
    std::ofstream(path, std::ios::binary) << file.data << body.data;
}

// A glyph table of compact PostScript outlines: a missing letter without form, and the circle.
std::string CircleGlyphs()
{
    enum { kCurves = 8, kEnd = 14, kMove = 21 };
    Bytes circle;
    const auto numbers = [&](std::initializer_list<int> values) {
        for (const int value : values) {
            circle.U8(28).U16({value});
        }
    };
    numbers({800, 300});
    circle.U8(kMove);
    // Four curves of three steps each lead from (800, 300) over the top, left and bottom back to
    // the start. The first adds up to (-300, 300) and so ends at (500, 600). 166 is about 0.552
    // times the radius, as usual for a quarter of a circle.
    numbers({0, 166, -134, 134, -166, 0, -166, 0, -134, -134, 0, -166});
    numbers({0, -166, 134, -134, 166, 0, 166, 0, 134, 134, 0, 166});
    circle.U8(kCurves).U8(kEnd);

    Bytes table;
    table.U8(1).U8(0).U8(4).U8(1);                          // version, header, offsets
    table.U16({1}).U8(1).U8(1).U8(2).Text("T");             // name
    // The 25 is where the list of glyphs starts: 4 bytes of header, 6 for the name, 11 for this
    // entry, and 2 for each of two empty lists. Changing what stands before it changes this
    // number.
    table.U16({1}).U8(1).U8(1).U8(7).U8(29).U32(25).U8(17); // where the glyphs are
    table.U16({0, 0, 2}).U8(1).U8(1).U8(2).U8(2 + int(circle.data.size())).U8(kEnd);
    return table.Text(circle.data).data;
}

// A style that leans, in a font that can lean by up to ten degrees.
Tables LeaningStyle()
{
    const auto degrees = uint32_t(-10 * 0x10000);
    Bytes axes;
    axes.U16({1, 0, 16, 2, 1, 20, 1, 8});
    axes.Text("slnt").U32(degrees).U32(0).U32(0).U16({0, kLeaningStyle});
    axes.U16({kLeaningStyle, 0}).U32(degrees);

    // At the lower end of the axis all four corners of the letter move right, the cell stays.
    Bytes letter, letters;
    // 10 is the size of this header and 19 that of the data behind it: a byte for all points, a
    // byte and eight steps in x, and a byte for eight zeros in y. The last four points are those
    // of the cell.
    letter.U16({1, 10, 19, 0xA000, -0x4000});
    letter.U8(0).U8(0x47).U16({kQuarter, kQuarter, kQuarter, kQuarter, 0, 0, 0, 0}).U8(0x87).Pad();
    letters.U16({1, 0, 1, 0}).U32(26).U16({2, 0}).U32(26);
    letters.U16({0, 0, int(letter.data.size() / 2)}).Text(letter.data);
    return {{"fvar", axes.data}, {"gvar", letters.data}};
}

class TestFonts
{
public:
    TestFonts()
    {
        std::string pattern = std::filesystem::temp_directory_path() / "fontsXXXXXX";
        if (!mkdtemp(pattern.data())) return;
        folder = pattern;
        // CharacterMap needs the codes in ascending order.
        const std::array boxes{Letter{' ', 1, {}},
                               Letter{'A', 3, Box(0, 0, 2, 3)},
                               Letter{'g', 2, Box(0, -1, 1, 2)},
                               Letter{'o', 4, Box(0, 0, 4, 4), true},
                               Letter{0x3A9, 6, Box(0, 0, 5, 2)},
                               Letter{0x20AC, 4, Box(0, 0, 3, 1)},
                               Letter{0x3042, 5, Box(0, 0, 4, 4)},
                               Letter{0x3044, 5, Box(0, 0, 1, 3)}};
        const std::array symbols{Letter{0xF041, 4, Box(0, 0, 3, 3)}};
        const std::array box{Letter{'A', 3, Box(0, 0, 2, 3)}};
        // Its outline comes from CircleGlyphs; this entry gives just the code and the advance.
        const std::array circle{Letter{'o', 4, {}}};
        WriteFont(folder / "boxes.ttf", kBoxFont, 1, boxes);
        WriteFont(folder / "symbols.ttf", kSymbolFont, 0, symbols);
        WriteFont(folder / "cubics.otf", kCubicFont, 1, circle,
                  {{"CFF ", CircleGlyphs()}, {"glyf", ""}, {"loca", ""}});
        Tables odd = LeaningStyle();
        odd["OS/2"] = "";
        odd["post"] = PostTable(-3 * kQuarter);
        WriteFont(folder / "odd.ttf", kOddFont, 1, box, std::move(odd));
        std::ofstream(folder / "fonts.conf")
            << "<fontconfig><cachedir>" << folder.string() << "/cache</cachedir><dir>"
            << folder.string() << "</dir><include ignore_missing=\"yes\">/etc/fonts/fonts.conf"
            << "</include></fontconfig>"; // the first cache folder takes what is new
        // fontconfig reads this variable when it loads its settings, so the fonts and the settings
        // are written before.
        setenv("FONTCONFIG_FILE", (folder / "fonts.conf").c_str(), 1);
    }
    ~TestFonts()
    {
        std::error_code ignored;
        std::filesystem::remove_all(folder, ignored);
    }

private:
    std::filesystem::path folder;
};

// Other static objects may ask for fonts.
__attribute__((init_priority(101))) const TestFonts testFonts;

} // namespace
