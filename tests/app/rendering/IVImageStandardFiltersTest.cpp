#include "IVImageStandardFilters.h"

#include "support.h"

#include <cmath>

using Filters = IVImageStandardFilters;
using Value = Filters::Value;
using Group = Filters::Group;
using Channel = Filters::Channel;

TEST(IVImageStandardFilters, StartNeutral)
{
    const Filters filters;
    EXPECT_FALSE(filters.isEnabled());
    EXPECT_FALSE(filters.isActive());
    const QVariantMap saved = filters.savedValues();
    EXPECT_EQ(saved.size(), Filters::ValueCount);
    EXPECT_EQ(saved["wbTemp"], 6500.0);
    EXPECT_EQ(saved["bwGreen"], 59.0);
    EXPECT_EQ(Filters::loadInfo({}), filters);
}

TEST(IVImageStandardFilters, ComeBackAsTheyWereStored)
{
    Filters filters;
    filters.setValue(Value::Exposure, 1.23456789);
    filters.setValue(Value::Tint, -12.5);
    filters.setShift(Filters::ColorFamily::Cyan, {10, -20.5, 30});
    filters.setCurve(Channel::Luminance, {{0, 0}, {100.5, 120.25}, {255, 255}});
    filters.setLevels(Channel::Green, {{10, 100, 200}, {0, 128, 240}});
    filters.setEnabled(Group::Basic, true);
    filters.setEnabled(Group::Levels, false);
    EXPECT_EQ(Filters::loadInfo(filters.savedValues()), filters);
    EXPECT_EQ(Filters::fromFile(filters.toFile()), filters);

    // The test program runs with a locale that writes decimal commas.
    const QVariantMap saved = filters.savedValues();
    EXPECT_EQ(saved["selectiveColor"].toMap()["scCyan"], "[10 -20.5 30 1]");
    EXPECT_EQ(saved["tcCv"].toMap()["1"].toList()[1], "[100.5 120.25]");
    EXPECT_EQ(saved["levInfo"].toMap()["gIn"], "[10 100 200]");
    EXPECT_EQ(saved["basicE"], "Y");
    EXPECT_FALSE(saved.contains("levE"));
}

TEST(IVImageStandardFilters, KeepWhatTheyDontKnow)
{
    const QVariantMap info{{"future", QVariantList{1, "two"}}, {"exp", 1.5}, {"redEyeIntensity", 20}};
    const Filters filters = Filters::loadInfo(info);
    EXPECT_EQ(filters.value(Value::Exposure), 1.5);
    EXPECT_FALSE(filters.isEnabled(Group::Exposure));
    EXPECT_EQ(filters.savedValues()["future"], info["future"]);
    EXPECT_EQ(filters.savedValues()["redEyeIntensity"], 20);
}

TEST(IVImageStandardFilters, ReadTheFirstVersion)
{
    const QVariantMap info{{"contrast", 0.7}, {"hsH", 0.25}, {"hsE", "Y"}, {"exp", 1}};
    const Filters filters = Filters::fromFile({{"v", "1"}, {"stdFilters", info}});
    EXPECT_EQ(filters.value(Value::Contrast), 0);
    EXPECT_EQ(filters.value(Value::Highlight), 0.75);
    EXPECT_EQ(filters.value(Value::Exposure), 1);
    EXPECT_EQ(Filters::fromFile({{"v", "3"}, {"stdFilters", info}}), Filters());
}

TEST(IVImageStandardFilters, TakeNoNonsenseFromFiles)
{
    const QVariantMap curves{{"0", QVariantList{"[0 0]", "[1e12 5]", "[nan 3]", "[7", 5, "[300 9]"}}};
    const QVariantMap levels{{"rIn", "[inf 1 -5]"}, {"gIn", "[1 2]"}};
    const Filters filters = Filters::loadInfo({{"exp", "much"}, {"wbTemp", 0}, {"shp", std::nan("")},
        {"tcCv", curves}, {"levInfo", levels}, {"selectiveColor", "none"}});
    EXPECT_EQ(filters.value(Value::Exposure), 0);
    EXPECT_EQ(filters.value(Value::Temperature), 2000);
    EXPECT_EQ(filters.value(Value::Sharpen), 0);
    EXPECT_EQ(filters.curve(Channel::RGB), (Filters::Curve{{0, 0}, {255, 5}}));
    EXPECT_EQ(filters.levels(Channel::Red).in, (Filters::Range{0, 1, 0}));
    EXPECT_EQ(filters.levels(Channel::Green), Filters::Levels());
}

TEST(IVImageStandardFilters, CountAsChangedOnceTheyShow)
{
    const auto active = [](auto change) {
        Filters filters;
        change(filters);
        return filters.isActive();
    };
    EXPECT_FALSE(active([](Filters &filters) { filters.setValue(Value::Exposure, 1); }));
    EXPECT_TRUE(active([](Filters &filters) {
        filters.setValue(Value::Exposure, 1);
        filters.setEnabled(Group::Basic, true);
    }));
    EXPECT_FALSE(active([](Filters &filters) { filters.setEnabled(Group::Basic, true); }));
    EXPECT_TRUE(active([](Filters &filters) { filters.setEnabled(Group::BW, true); }));
    EXPECT_TRUE(active([](Filters &filters) { filters.setValue(Value::Black, 20); }));
    EXPECT_FALSE(active([](Filters &filters) { filters.setShift(Filters::ColorFamily::Red, {}); }));

    Filters sepia;
    sepia.setValue(Value::SepiaIntensity, 3);
    sepia.setEnabled(Group::Sepia, false);
    EXPECT_EQ(sepia.value(Value::SepiaIntensity), 1);
    EXPECT_FALSE(sepia.isActive());
    EXPECT_FALSE(sepia.isEnabled());

    Filters sharpened;
    sharpened.setValue(Value::Sharpen, 0.5);
    EXPECT_TRUE(sharpened.isEnabled(Group::Sharpen));
    sharpened.setValue(Value::Sharpen, 0);
    EXPECT_FALSE(sharpened.isEnabled(Group::Sharpen));
}
