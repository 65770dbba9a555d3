#include "TIFFStructure.h"

#include <algorithm>
#include <array>
#include <set>
#include <vector>

namespace KXImageIO {

class TIFFStructure {
public:
    explicit TIFFStructure(Metadata::Bytes data)
        : m_data(data)
        , m_isBigEndian(data.size() > 0 && data[0] == 'M')
    {
    }

    uint64_t claimedBytes()
    {
        // Only the first directory has successors; behind others some cameras leave no room for that field.
        for (uint64_t page = read<4>(4); isNew(page); page = read<4>(endOfEntries(page)))
            addDirectory(page);
        while (!m_subdirectories.empty()) {
            uint64_t directory = m_subdirectories.back();
            m_subdirectories.pop_back();
            if (isNew(directory))
                addDirectory(directory);
        }
        return m_claimed;
    }

private:
    // Zero beyond the end.
    template <int count> uint32_t read(uint64_t position) const
    {
        uint32_t value = 0;
        for (int i = 0; i < count && position + count <= m_data.size(); ++i)
            value = value << 8 | m_data[position + (m_isBigEndian ? i : count - 1 - i)];
        return value;
    }

    // Nobody reads the directories beyond the first few.
    bool isNew(uint64_t directory)
    {
        constexpr size_t most = 64;
        return directory > 0 && m_seen.size() < most && m_seen.insert(directory).second;
    }

    uint64_t endOfEntries(uint64_t directory) const
    {
        return directory + 2 + 12 * uint64_t(read<2>(directory));
    }

    void addDirectory(uint64_t directory)
    {
        uint64_t end = std::min<uint64_t>(endOfEntries(directory), m_data.size());
        for (uint64_t entry = directory + 2; entry < end; entry += 12)
            addEntry(entry);
    }

    void addEntry(uint64_t entry)
    {
        constexpr std::array<uint8_t, 14> sizes{1, 1, 1, 2, 4, 8, 1, 1, 2, 4, 8, 4, 8, 4};
        constexpr std::array<uint32_t, 4> subdirectories{330, 34665, 34853, 40965};
        uint32_t type = read<2>(entry + 2);
        uint32_t count = read<4>(entry + 4);
        uint64_t size = uint64_t(count) * sizes[type < sizes.size() ? type : 0];
        uint64_t position = size > 4 ? read<4>(entry + 8) : entry + 8;
        if (position + size > m_data.size())
            return;
        m_claimed += size;
        constexpr uint32_t mostSubdirectories = 16;
        if (std::ranges::binary_search(subdirectories, read<2>(entry))) {
            for (uint32_t i = 0; i < std::min(count, mostSubdirectories); ++i)
                m_subdirectories.push_back(read<4>(position + 4 * i));
        }
    }

    Metadata::Bytes m_data;
    bool m_isBigEndian;
    std::vector<uint64_t> m_subdirectories; // still to be read
    std::set<uint64_t> m_seen;
    uint64_t m_claimed = 0;
};

uint64_t claimedBytes(Metadata::Bytes tiff)
{
    return TIFFStructure(tiff).claimedBytes();
}

} // namespace KXImageIO
