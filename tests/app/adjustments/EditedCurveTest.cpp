#include "EditedCurve.h"

#include "support.h"

#include <random>

using Curve = EditedCurve::Curve;

TEST(EditedCurve, FollowsThePointerByItsRules)
{
    const Curve start{{0, 0}, {100, 100}, {200, 200}, {255, 255}};
    const Curve without{{0, 0}, {200, 200}, {255, 255}};
    const struct {
        const char *what;
        QPointF grab;
        std::vector<QPointF> drags;
        Curve after;
    } cases[] = {
        {"a click beside a point only selects", {106, 108}, {}, start},
        {"a new point keeps its distance", {103, 30}, {},
            {{0, 0}, {100, 100}, {110, 30}, {200, 200}, {255, 255}}},
        {"none at the edge", {255, 20}, {{240, 20}}, start},
        {"out below", {100, 100}, {{100, -3}}, without},
        {"out past a neighbour", {100, 100}, {{200, 100}}, without},
        {"and back", {100, 100}, {{100, 257}, {195, -2}}, {{0, 0}, {190, 0}, {200, 200}, {255, 255}}},
        {"the first stays", {0, 0}, {{150, -40}}, {{90, 0}, {100, 100}, {200, 200}, {255, 255}}},
        {"the last stays", {255, 255}, {{-9, 300}}, {{0, 0}, {100, 100}, {200, 200}, {210, 255}}},
    };
    for (const auto &[what, grab, drags, after] : cases) {
        EditedCurve curve(start);
        curve.grab(grab);
        for (const QPointF place : drags)
            curve.drag(place);
        EXPECT_EQ(curve.points(), after) << what;
        curve.release();
        EXPECT_EQ(curve.points(), after) << what;
    }
}

TEST(EditedCurve, TakesKeysAndPickedLevels)
{
    EditedCurve curve({{0, 255}, {255, 0}});
    curve.nudge({1, -1});
    curve.insertPointAt(127);
    curve.insertPointAt(130); // moves that one
    curve.nudge({0, 1});
    EXPECT_EQ(curve.points(), (Curve{{0, 255}, {130, 126}, {255, 0}}));
    curve.removePoint();
    curve.selectNext();
    curve.removePoint();
    EXPECT_EQ(curve.points(), (Curve{{0, 255}, {255, 0}}));
}

// Files may hold points that stand closer than the editor would put them.
TEST(EditedCurve, NeverLosesItsOrder)
{
    std::mt19937 random(1);
    const auto level = [&] { return int(random() % 276) - 10; };
    for (int round = 0; round < 50; ++round) {
        EditedCurve curve({{0, 0}, {3, 90}, {5, 20}, {252, 9}, {255, 255}});
        for (int step = 0; step < 200; ++step) {
            curve.grab(QPointF(level(), level()));
            if (step % 3 == 0)
                curve.drag(QPointF(level(), level()));
            curve.nudge({step % 2 ? 1.0 : -1.0, 0});
            curve.insertPointAt(int(random() % 256));
            const Curve points = curve.points();
            IVImageStandardFilters filters; // drops what is out of order, and limits the rest
            filters.setCurve({}, points);
            ASSERT_EQ(filters.curve({}), points);
            ASSERT_LE(points.size(), EditedCurve::maxNumberOfControlPoints);
        }
    }
}
