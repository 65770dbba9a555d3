#include "FileStream.h"
#include "MemoryFile.h"
#include "WholeFile.h"
#include "support.h"

#include <random>

using namespace KXImageIO;

namespace {

class IOStreamTest : public testing::TestWithParam<bool> {
protected:
    void SetUp() override
    {
        std::mt19937 random(1);
        m_bytes.resize(300'000);
        for (char &byte : m_bytes)
            byte = char(random());
        writeFile(m_folder / "file", m_bytes);
        if (GetParam())
            m_stream = std::make_unique<FileStream>(m_folder / "file");
        else
            m_stream = std::make_unique<MemoryFile>(
                std::span(reinterpret_cast<const uint8_t *>(m_bytes.data()), m_bytes.size()));
    }

    TempFolder m_folder;
    std::string m_bytes;
    std::unique_ptr<IOStream> m_stream;
};

TEST_P(IOStreamTest, readsAnyPartInAnyOrder)
{
    std::mt19937 random(2);
    for (int i = 0; i < 2000; ++i) {
        const size_t position = random() % (m_bytes.size() + 10);
        const size_t count = random() % (i % 10 == 0 ? 200'000 : 500);
        std::string part(count, 0);
        m_stream->seek(int64_t(position));
        part.resize(m_stream->read(part.data(), count));
        ASSERT_EQ(part, position < m_bytes.size() ? m_bytes.substr(position, count) : "");
        ASSERT_EQ(m_stream->tell(), int64_t(position + part.size()));
    }
}

TEST_P(IOStreamTest, tellsAMissingByteFromAShortRead)
{
    m_stream->seek(m_stream->size() - 3);
    EXPECT_THROW(m_stream->readInt32(), EndOfData);
    m_stream->seek(m_stream->size() - 3);
    EXPECT_EQ(WholeFile(*m_stream).size(), 3u);
    EXPECT_EQ(m_stream->tell(), m_stream->size());
    m_stream->seek(-3);
    EXPECT_THROW(m_stream->readByte(), EndOfData);
}

TEST(FileStream, stopsWhileItReads)
{
    const TempFolder folder;
    writeFile(folder / "a.jpg", std::string(100'000, 'a'));
    std::stop_source stop;
    FileStream stream(folder / "a.jpg", stop.get_token());
    EXPECT_EQ(stream.readByte(), 'a');
    stop.request_stop();
    EXPECT_THROW(WholeFile{stream}, std::runtime_error);
}

TEST(FileStream, waitsForNoFileThatAnotherUserHoldsBack)
{
    const TempFolder folder;
    writeFile(folder / "a.jpg", "");
    const HeldFile held(folder / "a.jpg");
    EXPECT_THROW(FileStream(folder / "a.jpg"), std::system_error);
}

INSTANTIATE_TEST_SUITE_P(
    , IOStreamTest, testing::Bool(), [](const auto &info) { return info.param ? "File" : "Memory"; });

} // namespace
