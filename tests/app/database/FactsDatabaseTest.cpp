#include "FactsDatabase.h"
#include "support.h"

namespace {

namespace fs = std::filesystem;

TEST(FactsDatabaseTest, KeepsTheLastVersionOfEachFile)
{
    const TempFolder folder;
    const fs::path file = folder / "cache/facts.db";
    const fs::path picture = "/it's %s \xff.jpg"; // no text, no statement
    std::optional<FactsDatabase> database(file);
    database->save(picture, "old", "1");
    database->save(picture, "new", QByteArray("\0\1", 2));
    for (int i = 0; i < 1000; ++i)
        database->save(std::to_string(i), "version", QByteArray::number(i));
    database.reset();
    database.emplace(file);
    EXPECT_EQ(database->find(picture, "new"), QByteArray("\0\1", 2));
    EXPECT_FALSE(database->find(picture, "old"));
    EXPECT_FALSE(database->find("/other.jpg", "new"));
    EXPECT_EQ(database->find("999", "version"), "999");

    // Users empty their caches, and disks fail.
    CacheDatabase::remove(file);
    database->save(picture, "newest", "2");
    database.reset();
    writeFile(file, std::string(8192, 'x'));
    database.emplace(file);
    EXPECT_FALSE(database->find(picture, "newest"));
    database->save(picture, "newest", "3");
    database.reset();
    database.emplace(file);
    EXPECT_EQ(database->find(picture, "newest"), "3");

    // Where no file can be, it does without.
    FactsDatabase nowhere("/proc/none/facts.db");
    nowhere.save(picture, "newest", "4");
    EXPECT_FALSE(nowhere.find(picture, "newest"));
}

} // namespace
