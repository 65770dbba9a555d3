#pragma once

#include <algorithm>
#include <memory>
#include <vector>

// An object with others below it, in order. A node owns what is below.
template <typename T> class KXTree {
public:
    explicit KXTree(T object)
        : object(std::move(object))
    {
    }

    T object;

    KXTree *parent() const { return m_parent; }
    const std::vector<std::unique_ptr<KXTree>> &children() const { return m_children; }
    bool isLeaf() const { return m_children.empty(); }

    KXTree &addChild(T child) { return addChild(std::make_unique<KXTree>(std::move(child))); }
    KXTree &addChild(std::unique_ptr<KXTree> child)
    {
        child->m_parent = this;
        return *m_children.emplace_back(std::move(child));
    }

    // Takes the node, with all below it, out of its parent. Nothing for the top of a tree.
    std::unique_ptr<KXTree> removeFromParent()
    {
        if (!m_parent)
            return nullptr;
        auto &siblings = m_parent->m_children;
        const auto place = std::ranges::find(siblings, this, &std::unique_ptr<KXTree>::get);
        std::unique_ptr<KXTree> self = std::move(*place);
        siblings.erase(place);
        m_parent = nullptr;
        return self;
    }

    // This node or the first below it that holds an equal object. Children come before grandchildren.
    KXTree *find(const T &wanted)
    {
        if (object == wanted)
            return this;
        for (const auto &child : m_children) {
            if (child->object == wanted)
                return child.get();
        }
        for (const auto &child : m_children) {
            if (KXTree *found = child->find(wanted))
                return found;
        }
        return nullptr;
    }

    // The visitor gets every node, and leaves the tree as it is.
    template <typename Visitor> void traversePreorder(Visitor &&visit)
    {
        visit(*this);
        for (const auto &child : m_children)
            child->traversePreorder(visit);
    }

    template <typename Visitor> void traversePostorder(Visitor &&visit)
    {
        for (const auto &child : m_children)
            child->traversePostorder(visit);
        visit(*this);
    }

    // The node comes after its first child.
    template <typename Visitor> void traverseInorder(Visitor &&visit)
    {
        if (!isLeaf())
            m_children.front()->traverseInorder(visit);
        visit(*this);
        for (size_t i = 1; i < m_children.size(); ++i)
            m_children[i]->traverseInorder(visit);
    }

private:
    KXTree *m_parent = nullptr;
    std::vector<std::unique_ptr<KXTree>> m_children;
};
