// Puts another value somewhere until the end of the scope: a flag, a raster operation, a callback.
#pragma once

#include <utility>

template <class Value> class ValueGuard
{
public:
    ValueGuard(Value& place, Value temporary)
        : place(place), saved(std::exchange(place, std::move(temporary)))
    {
    }
    explicit ValueGuard(Value& place) : place(place), saved(place) {}
    ValueGuard(const ValueGuard&) = delete;
    ValueGuard& operator=(const ValueGuard&) = delete;
    ~ValueGuard() { place = std::move(saved); }

private:
    Value& place;
    Value saved;
};
