#include "PropertyList.h"
#include "support.h"

#include <QDateTime>

namespace {

QVariantMap everyType()
{
    return {
        {"true", true},
        {"one", 1LL},
        {"negative", -7LL},
        {"large", 0xffff'ffff'ffffLL},
        {"real", 0.1},
        {"tiny", 1e-9},
        {"text", "a <b> & \"ü\"\r\n 😀 "},
        {"empty", ""},
        {"data", QByteArray("\0\xff\n", 3)},
        {"date", QDateTime({2024, 2, 29}, {12, 30, 1}, Qt::UTC)},
        {"list", QVariantList{1.5, false, QVariantList(), QVariantMap{{"text", "text"}}}},
        {"long", QVariantList(300, QVariant("ä"))},
    };
}

// Another program's words for the values, to see that it reads what we write.
constexpr const char *print =
    "import plistlib, sys; p = plistlib.load(open(sys.argv[1], 'rb')); "
    "print(p['true'], p['one'], p['negative'], p['large'], p['real'], p['tiny'], "
    "repr(p['text']), repr(p['empty']), p['data'], p['date'], p['list'], len(p['long']))";
constexpr const char *printed =
    "True 1 -7 281474976710655 0.1 1e-09 'a <b> & \"ü\"\\r\\n 😀 ' '' b'\\x00\\xff\\n' "
    "2024-02-29 12:30:01 [1.5, False, [], {'text': 'text'}] 300\n";

// Lists that each name the next one ten times, so that a few bytes stand for 10^levels values.
QByteArray nestedLists(int levels)
{
    QByteArray bytes = "bplist00";
    QByteArray offsets;
    for (int i = 0; i <= levels; ++i) {
        offsets += QByteArray(1, char(bytes.size() >> 8)) + char(bytes.size());
        bytes += i < levels ? '\xaa' + QByteArray(10, char(i + 1)) : QByteArray("\x08");
    }
    const QByteArray table = QByteArray(1, char(bytes.size() >> 8)) + char(bytes.size());
    return bytes + offsets + QByteArray(6, 0) + "\x02\x01" + QByteArray(7, 0) + char(levels + 1)
        + QByteArray(14, 0) + table;
}

class PropertyListForms : public testing::TestWithParam<QByteArray (*)(const QVariant &)> { };

} // namespace

TEST_P(PropertyListForms, KeepTypesForUsAndForOthers)
{
    const QByteArray bytes = GetParam()(everyType());
    const QVariantMap values = PropertyList::read(bytes).toMap();
    for (const auto &[key, value] : everyType().toStdMap()) {
        EXPECT_EQ(values[key], value) << key.toStdString();
        EXPECT_EQ(values[key].typeId(), value.typeId()) << key.toStdString();
    }
    TempFolder folder;
    writeFile(folder / "a.plist", bytes.toStdString());
    EXPECT_EQ(output("python3 -c " + quoted(print) + " " + (folder / "a.plist").string()), printed);
}

INSTANTIATE_TEST_SUITE_P(
    Forms, PropertyListForms, testing::Values(PropertyList::toXml, PropertyList::toBinary));

TEST(PropertyList, KeepsXmlReadableWhateverATextHolds)
{
    EXPECT_EQ(PropertyList::read(PropertyList::toXml("a\x01\x0b"
                                                     "b")),
        "ab");
}

TEST(PropertyList, RefusesWhatIsNone)
{
    const QByteArray whole = PropertyList::toBinary(everyType());
    for (qsizetype size = 0; size < whole.size(); ++size)
        PropertyList::read(whole.first(size) + whole.last(32)); // for the sanitizers
    for (const char *text : {"", "hello", "bplist00", "<plist><dict><string>a</string></dict></plist>",
             "<plist><real>x</real></plist>", "<plist><array>", "<html/>",
             "<!DOCTYPE plist [<!ENTITY a \"much text\">]><plist><string>&a;&a;</string></plist>"})
        EXPECT_FALSE(PropertyList::read(text).isValid()) << text;

    EXPECT_TRUE(PropertyList::read(nestedLists(5)).isValid());
    EXPECT_FALSE(PropertyList::read(nestedLists(30)).isValid());
    const QByteArray itself = "bplist00" + QByteArray("\xa1\x00\x08", 3) + QByteArray(6, 0) + "\x01\x01"
        + QByteArray(7, 0) + char(1) + QByteArray(15, 0) + char(10);
    EXPECT_FALSE(PropertyList::read(itself).isValid());
    // One long text, named again and again.
    const QVariantList texts(1000, QString(1 << 20, 'a'));
    EXPECT_FALSE(PropertyList::read(PropertyList::toBinary(texts)).isValid());
}

TEST(PropertyList, SetsAnUnreadableFileAside)
{
    TempFolder folder;
    EXPECT_FALSE(PropertyList::load(folder / "a").isValid());
    writeFile(folder / "a", "half a fi");
    std::filesystem::path told;
    PropertyList::wasUnreadable = [&](const std::filesystem::path &file) { told = file; };
    EXPECT_FALSE(PropertyList::load(folder / "a").isValid());
    EXPECT_EQ(told, folder / "a.unreadable");
    PropertyList::wasUnreadable = nullptr;
    PropertyList::save(folder / "a", "new");
    EXPECT_EQ(PropertyList::load(folder / "a"), "new");
    EXPECT_EQ(readFile(folder / "a.unreadable"), "half a fi");

    EXPECT_FALSE(PropertyList::load(folder / "a", QMetaType::QVariantMap).isValid());
    EXPECT_EQ(PropertyList::load(folder / "a.unreadable"), "new");
}
