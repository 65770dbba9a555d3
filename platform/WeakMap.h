#pragma once

#include <map>
#include <memory>
#include <vector>

// Finds objects by key for as long as somebody else holds them. The owner locks.
template <typename Key, typename Value> class WeakMap {
public:
    std::shared_ptr<Value> find(const Key &key) const
    {
        const auto found = m_values.find(key);
        return found != m_values.end() ? found->second.lock() : nullptr;
    }

    void insert(const Key &key, const std::shared_ptr<Value> &value)
    {
        if (m_values.size() >= m_limit) {
            std::erase_if(m_values, [](const auto &item) { return item.second.expired(); });
            m_limit = 2 * m_values.size() + 1000;
        }
        m_values[key] = value;
    }

    // Removes the values of a key and those that follow it in order, as long as they belong to it.
    std::vector<std::shared_ptr<Value>> take(const Key &first, auto belongs)
    {
        std::vector<std::shared_ptr<Value>> taken;
        auto next = m_values.lower_bound(first);
        while (next != m_values.end() && belongs(next->first)) {
            if (auto value = next->second.lock())
                taken.push_back(std::move(value));
            next = m_values.erase(next);
        }
        return taken;
    }

private:
    std::map<Key, std::weak_ptr<Value>> m_values;
    size_t m_limit = 1000;
};
