#pragma once

#include <memory>
#include <unordered_map>
#include <vector>

// Strikes out what nobody holds any more, whenever so much has come that it may be half of all.
template <typename Map> void removeExpired(Map &values, size_t &limit)
{
    if (values.size() < limit)
        return;
    std::erase_if(values, [](const auto &item) { return item.second.expired(); });
    limit = 2 * values.size() + 1000;
}

// Finds objects by key for as long as somebody else holds them. The owner locks.
template <typename Key, typename Value> class WeakMap {
public:
    std::shared_ptr<Value> find(const Key &key) const
    {
        const auto found = m_values.find(key);
        return found != m_values.end() ? found->second.lock() : nullptr;
    }

    std::vector<std::shared_ptr<Value>> values() const
    {
        std::vector<std::shared_ptr<Value>> values;
        for (const auto &[key, weak] : m_values) {
            if (auto value = weak.lock())
                values.push_back(std::move(value));
        }
        return values;
    }

    void insert(const Key &key, const std::shared_ptr<Value> &value)
    {
        ::removeExpired(m_values, m_limit);
        m_values[key] = value;
    }

    void removeExpired() { ::removeExpired(m_values, m_limit = 0); }

private:
    std::unordered_map<Key, std::weak_ptr<Value>> m_values;
    size_t m_limit = 0;
};
