// Metafiles by other programs.
#pragma once

#include "platform/platform.h"
#include "platform/run_command.h"

#include <cstring>
#include <string>
#include <vector>

// Before the metafile itself stands a head with its box and the units of that in an inch.
class CForeignMetafile
{
public:
    static constexpr size_t kHeadSize = 22;

    explicit CForeignMetafile(const std::string& bytes)
    {
        constexpr size_t kBox = 6;
        int16_t head[5] = {};
        if (bytes.size() < kHeadSize) return;
        std::memcpy(head, &bytes[kBox], sizeof head);
        const auto toExtent = [&](int length) { return length * 2540 / head[4]; };
        extents = {toExtent(head[2] - head[0]), toExtent(head[3] - head[1])};
        metafile = SetMetaFileBitsEx(uint32_t(bytes.size() - kHeadSize),
                                     reinterpret_cast<const uint8_t*>(&bytes[kHeadSize]));
    }
    CForeignMetafile(const CForeignMetafile&) = delete;
    CForeignMetafile& operator=(const CForeignMetafile&) = delete;
    ~CForeignMetafile() { DeleteMetaFile(metafile); }

    HMETAFILE metafile = nullptr;
    SIZE extents{0, 0}; // in 0.01 mm
};

// The pictures in the document templates of Debian's package libreoffice-common: drawings of things
// on a desk, with up to 401 shapes each.
inline std::vector<std::string> ReadClipArt()
{
    constexpr const char* kDocuments[] = {
        "internal/idxexample.odt",      "wizard/fax/bus-classic_f.ott",
        "wizard/fax/bus-modern_f.ott",  "wizard/fax/pri-bottle_f.ott",
        "wizard/fax/pri-fax_f.ott",     "wizard/fax/pri-marine_f.ott",
        "wizard/letter/pri-mail_l.ott", "wizard/report/stl-01.ott",
        "wizard/report/stl-02.ott",     "wizard/report/stl-03.ott",
        "wizard/report/stl-05.ott",     "wizard/report/stl-09.ott"};
    std::vector<std::string> pictures;
    for (const std::string document : kDocuments) {
        pictures.push_back(RunCommand("cd /usr/lib/libreoffice/share/template/common && gsf cat " +
                                      document + " $(gsf list " + document +
                                      " | grep -o 'Pictures/.*wmf')"));
    }
    return pictures;
}
