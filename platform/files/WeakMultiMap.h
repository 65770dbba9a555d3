#pragma once

#include "WeakMap.h"

// The same as a WeakMap where several objects may have one key. Of a crowd with one key, only the first few
// are found: each newcomer would have to be held against all others.
template <typename Key, typename Value> class WeakMultiMap {
public:
    std::vector<std::shared_ptr<Value>> find(const Key &key) const
    {
        std::vector<std::shared_ptr<Value>> living;
        const auto [first, last] = m_values.equal_range(key);
        for (auto item = first; item != last; ++item) {
            if (auto value = item->second.lock())
                living.push_back(std::move(value));
        }
        return living;
    }

    void insert(const Key &key, const std::shared_ptr<Value> &value)
    {
        ::removeExpired(m_values, m_limit);
        auto [item, last] = m_values.equal_range(key);
        auto place = last;
        size_t crowd = 0;
        for (; item != last; ++item, ++crowd) {
            const auto known = item->second.lock();
            if (known == value)
                return;
            if (!known)
                place = item;
        }
        if (place != last)
            place->second = value;
        else if (crowd < mostWithOneKey)
            m_values.emplace(key, value);
    }

    void removeExpired() { ::removeExpired(m_values, m_limit = 0); }

private:
    static constexpr size_t mostWithOneKey = 32;
    std::unordered_multimap<Key, std::weak_ptr<Value>> m_values;
    size_t m_limit = 0;
};
