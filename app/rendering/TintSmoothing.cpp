#include "TintSmoothing.h"

#include "wideVectors.h"

#include <algorithm>
#include <cmath>

namespace {

constexpr int reach = 12; // image pixels
constexpr int largestReach = 48;
constexpr int stepsToReach = 4; // noise is as well averaged from a part of the neighbours
constexpr float unlike = 0.12f;
constexpr float nearness = 1 / (unlike * unlike);

float within(float part)
{
    return std::min(1.0f, std::max(0.0f, part)); // in this order "not a number" becomes 0
}

// One row's tints, and the sums of how far their neighbours are from them.
struct Row {
    const float *red;
    const float *blue;
    std::vector<float> redSums;
    std::vector<float> blueSums;
    std::vector<float> weights;
};

WIDE_VECTORS void addNeighbours(Row &row, int first, int end, ptrdiff_t distance)
{
    const float *const red = row.red;
    const float *const blue = row.blue;
    float *const redSums = row.redSums.data();
    float *const blueSums = row.blueSums.data();
    float *const weights = row.weights.data();
#pragma GCC ivdep // the sums aren't part of the tints
    for (int x = first; x < end; ++x) {
        const float redStep = red[x + distance] - red[x];
        const float blueStep = blue[x + distance] - blue[x];
        const float alike = std::max(0.0f, 1 - (redStep * redStep + blueStep * blueStep) * nearness);
        const float weight = alike * alike;
        redSums[x] += weight * redStep;
        blueSums[x] += weight * blueStep;
        weights[x] += weight;
    }
}

// With the neighbours in one direction and its opposite.
Tints averaged(const Tints &tints, QSize size, int reach, bool isDown)
{
    const int width = size.width();
    const int step = (reach + stepsToReach - 1) / stepsToReach;
    Tints result = tints;
    Row row;
    for (int y = 0; y < size.height(); ++y) {
        const size_t start = size_t(y) * width;
        row.red = &tints.red[start];
        row.blue = &tints.blue[start];
        row.redSums.assign(width, 0);
        row.blueSums.assign(width, 0);
        row.weights.assign(width, 1); // its own
        for (int away = step; away <= reach; away += step) {
            for (const int distance : {-away, away}) {
                if (!isDown)
                    addNeighbours(row, std::max(0, -distance), std::min(width, width - distance), distance);
                else if (y + distance >= 0 && y + distance < size.height())
                    addNeighbours(row, 0, width, ptrdiff_t(distance) * width);
            }
        }
        for (int x = 0; x < width; ++x) {
            result.red[start + x] += row.redSums[x] / row.weights[x];
            result.blue[start + x] += row.blueSums[x] / row.weights[x];
        }
    }
    return result;
}

} // namespace

TintSmoothing::TintSmoothing(double scale)
    : m_reach(int(std::lround(std::min(reach * scale, double(largestReach)))))
{
}

Tints TintSmoothing::tints(const Pixel *pixels, QSize size) const
{
    const size_t count = size_t(size.width()) * size.height();
    Tints tints{std::vector<float>(count), std::vector<float>(count)};
    for (size_t i = 0; i < count; ++i) {
        const float green = within(pixels[i][1]);
        tints.red[i] = within(pixels[i][0]) - green;
        tints.blue[i] = within(pixels[i][2]) - green;
    }
    if (m_reach == 0)
        return tints;
    return averaged(averaged(tints, size, m_reach, false), size, m_reach, true);
}
