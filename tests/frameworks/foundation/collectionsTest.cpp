#include "KXDataCursor.h"
#include "KXSortOrdering.h"
#include "KXTree.h"
#include "support.h"

using testing::ElementsAre;

TEST(KXSortOrdering, OrdersValuesOfAllKinds)
{
    const auto sorted = [](const QVariantList &values, const KXSortOrdering &ordering) {
        QList<QVariantMap> objects;
        for (const QVariant &value : values)
            objects.append({{"key", value}});
        std::sort(objects.begin(), objects.end(), ordering);
        QVariantList result;
        for (const QVariantMap &object : objects)
            result.append(object["key"]);
        return result;
    };
    EXPECT_EQ(
        sorted({3, 1.5, "b", 2, QVariant(), "A"}, {"key"}), QVariantList({QVariant(), 1.5, 2, 3, "A", "b"}));
    EXPECT_EQ(sorted({1, 3, 2}, {"key", Qt::DescendingOrder}), QVariantList({3, 2, 1}));
    EXPECT_EQ(sorted({"b", "A", "c"}, {"key", Qt::AscendingOrder, Qt::CaseInsensitive}),
        QVariantList({"A", "b", "c"}));
}

TEST(KXTree, IsVisitedInThreeOrders)
{
    KXTree<std::string> root("R");
    auto &a = root.addChild("A");
    a.addChild("A1");
    a.addChild("A2");
    root.addChild("B");

    std::vector<std::string> names;
    const auto visit = [&](const KXTree<std::string> &node) { names.push_back(node.object); };
    root.traversePreorder(visit);
    EXPECT_THAT(std::exchange(names, {}), ElementsAre("R", "A", "A1", "A2", "B"));
    root.traverseInorder(visit);
    EXPECT_THAT(std::exchange(names, {}), ElementsAre("A1", "A", "A2", "R", "B"));
    root.traversePostorder(visit);
    EXPECT_THAT(names, ElementsAre("A1", "A2", "A", "B", "R"));

    const auto removed = root.find("A2")->removeFromParent();
    EXPECT_EQ(removed->parent(), nullptr);
    EXPECT_EQ(root.find("A2"), nullptr);
}

TEST(KXDataCursor, ReadsLinesWithAnyEnd)
{
    KXDataCursor cursor("one\ntwo\r\n\rfo\xFCr");
    for (const char *line : {"one", "two", "", "foür"})
        EXPECT_EQ(cursor.readLine(), QString::fromUtf8(line));
    EXPECT_EQ(cursor.readLine(), std::nullopt);

    KXDataCursor short4("abcd");
    EXPECT_THROW(short4.readString(5), std::out_of_range);
    EXPECT_EQ(short4.readString(4), "abcd");
}
