#include "CropMarker.h"

#include <algorithm>
#include <cmath>

#include <QList>

#include <gtest/gtest.h>

namespace {

constexpr QSize pictureSize(601, 400);
constexpr Qt::Edges allHandles[] = {Qt::LeftEdge, Qt::RightEdge, Qt::TopEdge, Qt::BottomEdge,
    Qt::LeftEdge | Qt::TopEdge, Qt::RightEdge | Qt::TopEdge, Qt::LeftEdge | Qt::BottomEdge,
    Qt::RightEdge | Qt::BottomEdge};

} // namespace

TEST(CropMarker, StaysInsideAndTrueWithEveryRatioAndHandle)
{
    for (const int code : {0, 1, 10, 11, 12, 13, 14, 15, 16, 17, 18, 19}) {
        const CropMarker marker{pictureSize, CropMarker::ratioOf(code, pictureSize)};
        const QRect start = marker.fitted({130, 90, 151, 100});
        ASSERT_EQ(QRect(start.topLeft(), QSize(start.width(), 1)), QRect(130, 90, 151, 1));
        for (const QPointF way : {QPointF(900, 700), {-900, 700}, {900, -700}, {-900, -700}, {33.3, -20.6}}) {
            QList<QRect> results{
                marker.moved(start, way), marker.drawn({250.4, 170.7}, QPointF(250, 170) + way)};
            for (const Qt::Edges handle : allHandles)
                results.append(marker.resized(start, handle, way));
            for (const QRect &rect : results) {
                SCOPED_TRACE(testing::Message() << code << ' ' << way.x() << ' ' << results.indexOf(rect));
                EXPECT_TRUE(QRect({}, pictureSize).contains(rect));
                if (marker.ratio > 0) {
                    const double error = std::abs(rect.height() * marker.ratio - rect.width());
                    EXPECT_LE(error / std::max(1.0, marker.ratio), 1);
                }
            }
        }
    }
}

TEST(CropMarker, KeepsWhatLiesOppositeTheHandle)
{
    const CropMarker free{pictureSize};
    const CropMarker square{pictureSize, 1};
    const QRect rect(100, 50, 100, 100);
    EXPECT_EQ(free.resized(rect, Qt::LeftEdge, {-30, 99}), QRect(70, 50, 130, 100));
    EXPECT_EQ(free.resized(rect, Qt::TopEdge, {5, 130}), QRect(100, 150, 100, 30)); // past the other edge
    EXPECT_EQ(square.resized(rect, Qt::RightEdge, {900, 0}), QRect(100, 0, 200, 200));
    EXPECT_EQ(square.resized(rect, Qt::BottomEdge, {0, 20}), QRect(90, 50, 120, 120));
    EXPECT_EQ(square.resized(rect, Qt::LeftEdge | Qt::TopEdge, {-900, -1}), QRect(50, 0, 150, 150));
    EXPECT_EQ(free.moved(rect, {900, -900}), QRect(501, 0, 100, 100));
    EXPECT_EQ(free.drawn({-20, -20}, {30, 40}), QRect(0, 0, 30, 40));
    EXPECT_TRUE(free.drawn({700, 10}, {800, 90}).isNull());
    EXPECT_TRUE(square.drawn({10, -90}, {200, -10}).isNull());
    EXPECT_TRUE(square.fitted({}).isNull());
}

TEST(CropMarker, CatchesCornersBeforeEdges)
{
    const QRectF rect(100, 100, 200, 100);
    EXPECT_EQ(CropMarker::handleAt(rect, {111, 90}), Qt::LeftEdge | Qt::TopEdge);
    EXPECT_EQ(CropMarker::handleAt(rect, {200, 206}), Qt::BottomEdge);
    EXPECT_FALSE(CropMarker::handleAt(rect, {200, 150}));
    EXPECT_FALSE(CropMarker::handleAt(rect, {400, 200}));
    EXPECT_FALSE(CropMarker::handleAt({100, 100, 12, 12}, {106, 106}));
    EXPECT_FALSE(CropMarker::handleAt({}, {0, 0}));
}
