// A few wrong bytes in a file, as many tests of damaged drawings want them.
#pragma once

#include <cstdint>
#include <iterator>
#include <random>
#include <string>

inline void Damage(std::string& file, std::minstd_rand& random)
{
    static constexpr uint8_t kValues[] = {0, 1, 0x7F, 0x80, 0xFF};
    for (uint32_t times = 1 + random() % 3; times > 0; --times) {
        const size_t at = random() % file.size();
        switch (random() % 4) {
        case 0:
            file[at] = char(random());
            break;
        case 1:
            file[at] = char(kValues[random() % std::size(kValues)]);
            break;
        case 2:
            file[at] = char(file[at] ^ 1 << random() % 8);
            break;
        default: // bytes of one place in another
            file.replace(at, 4, file, random() % file.size(), 4);
        }
    }
}
