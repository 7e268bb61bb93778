// The polygons that several benchmarks fill, scan and clip.
#pragma once

#include "geometry/geometry_types.h"

#include <cmath>
#include <numbers>
#include <random>

constexpr int kWidth = 1024, kHeight = 768; // of a screen, in pixels

// Of 20 points each, which lie uniformly in discs of the radius, whose middles are anywhere on the
// screen. The unit is one pixel or a part of it.
inline std::vector<POINTLIST> RandomPolygons(int64_t count, int64_t radius,
                                             double unitsPerPixel = 1)
{
    constexpr int kPoints = 20;
    std::mt19937 random(1);
    std::uniform_real_distribution<double> unit(0, 1);
    std::vector<POINTLIST> polygons(static_cast<size_t>(count));
    for (auto& [points] : polygons) {
        const double x = unit(random) * kWidth, y = unit(random) * kHeight;
        for (int i = 0; i < kPoints; ++i) {
            const double angle = unit(random) * 2 * std::numbers::pi;
            const double distance = double(radius) * std::sqrt(unit(random));
            points.push_back({int(std::lround((x + distance * std::cos(angle)) * unitsPerPixel)),
                              int(std::lround((y + distance * std::sin(angle)) * unitsPerPixel))});
        }
    }
    return polygons;
}

// A star across the screen, to clip by.
inline POINTLIST Star(int64_t pointCount, double unitsPerPixel = 1)
{
    POINTLIST star;
    for (int64_t i = 0; i < pointCount; ++i) {
        const double angle = double(i) * 2 * std::numbers::pi / double(pointCount);
        const double distance = i % 2 ? 350 : 250;
        star.points.push_back({int((kWidth / 2 + distance * std::cos(angle)) * unitsPerPixel),
                               int((kHeight / 2 + distance * std::sin(angle)) * unitsPerPixel)});
    }
    return star;
}
