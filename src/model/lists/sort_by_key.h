// Sorts by whole numbers, digit by digit, the lowest first: nothing is compared, and equal ones
// keep their order.
#pragma once

#include <array>
#include <cstddef>
#include <cstdint>
#include <numeric>
#include <vector>

template <class Item, class KeyOf> void SortByKey(std::vector<Item>& items, int bits, KeyOf keyOf)
{
    constexpr int kDigit = 11;
    std::vector<Item> sorted(items.size());
    for (int low = 0; low < bits; low += kDigit) {
        const auto digitOf = [&](const Item& item) {
            return uint32_t(keyOf(item)) >> low & ((1u << kDigit) - 1);
        };
        std::array<uint32_t, (1u << kDigit) + 1> starts{};
        for (const Item& item : items)
            ++starts[digitOf(item) + 1];
        std::partial_sum(starts.begin(), starts.end(), starts.begin());
        for (const Item& item : items)
            sorted[starts[digitOf(item)]++] = item;
        items.swap(sorted);
    }
}
