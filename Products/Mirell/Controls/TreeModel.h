// TreeModel: base of the models behind our trees. The derived class says what belongs below a node, the tree finds out
// what that changes: items that stay keep their selection and what is open below them.
//
// An Item has IsSame(other): the same thing, perhaps with another name. State is what the model remembers of a node.
#pragma once

#include <QAbstractItemModel>

#include <algorithm>
#include <memory>
#include <vector>

struct NoState { };

template<class Item, class State = NoState>
class TreeModel : public QAbstractItemModel {
public:
    using QAbstractItemModel::QAbstractItemModel;

    QModelIndex index(int row, int column, const QModelIndex& parent = {}) const override
    {
        const auto& children = NodeOf(parent).children;
        return column == 0 && row >= 0 && row < static_cast<int>(children.size())
            ? createIndex(row, 0, children[static_cast<size_t>(row)].get())
            : QModelIndex();
    }
    QModelIndex parent(const QModelIndex& index) const override
    {
        const Node& node = NodeOf(index);
        return node.parent ? IndexOf(*node.parent) : QModelIndex();
    }
    using QObject::parent;
    int rowCount(const QModelIndex& parent = {}) const override
    {
        return static_cast<int>(NodeOf(parent).children.size());
    }
    int columnCount(const QModelIndex& /*parent*/ = {}) const override { return 1; }

protected:
    struct Node {
        Item item{};
        Node* parent = nullptr; // null: the node that holds those at the top
        State state{};
        mutable size_t lastRow = 0; // where it was last seen
        std::vector<std::unique_ptr<Node>> children{};
    };

    [[nodiscard]] Node& Top() const { return *m_top; }
    [[nodiscard]] Node& NodeOf(const QModelIndex& index) const
    {
        return index.isValid() ? *static_cast<Node*>(index.internalPointer()) : *m_top;
    }
    [[nodiscard]] QModelIndex IndexOf(const Node& node) const
    {
        if (!node.parent)
            return {};
        const auto& siblings = node.parent->children;
        if (node.lastRow >= siblings.size() || siblings[node.lastRow].get() != &node)
            for (size_t row = 0; row < siblings.size(); ++row)
                siblings[row]->lastRow = row;
        return createIndex(static_cast<int>(node.lastRow), 0, &node);
    }

    // Brings what stands below the node to the new list. An item may stand in it twice: a drive that is a known folder.
    void SetChildren(Node& node, const std::vector<Item>& items)
    {
        RemoveOthers(node, items);
        const QModelIndex parent = IndexOf(node);
        auto& children = node.children;
        for (size_t row = 0; row < items.size(); ++row) {
            const auto place = children.begin() + static_cast<ptrdiff_t>(row);
            const auto known
                = std::find_if(place, children.end(), [&](const auto& each) { return each->item.IsSame(items[row]); });
            if (known == children.end()) {
                row = InsertRun(node, items, row);
                continue;
            }
            (*known)->item = items[row];
            if (known == place + 1 && known + 1 != children.end()) {
                // The one in its way moves down, to be fetched from the end; else thousands would pass it one by one.
                beginMoveRows(
                    parent, static_cast<int>(row), static_cast<int>(row), parent, static_cast<int>(children.size()));
                std::rotate(place, known, children.end());
                endMoveRows();
            } else if (known != place) { // stands elsewhere now
                const int from = static_cast<int>(known - children.begin());
                beginMoveRows(parent, from, from, parent, static_cast<int>(row));
                std::rotate(place, known, known + 1);
                endMoveRows();
            }
        }
        if (children.size() > items.size()) { // one that stood there twice
            beginRemoveRows(parent, static_cast<int>(items.size()), static_cast<int>(children.size()) - 1);
            children.resize(items.size());
            endRemoveRows();
        }
        if (!items.empty())
            Q_EMIT dataChanged(index(0, 0, parent), index(static_cast<int>(items.size()) - 1, 0, parent));
    }

private:
    void RemoveOthers(Node& node, const std::vector<Item>& items)
    {
        // Both lists are mostly in one order: the search goes on where the last one ended.
        auto next = items.rbegin();
        for (int row = static_cast<int>(node.children.size()) - 1; row >= 0; --row) {
            const auto child = node.children.begin() + row;
            const auto isSame = [&](const Item& item) { return (*child)->item.IsSame(item); };
            if (const auto found = std::find_if(next, items.rend(), isSame); found != items.rend()) {
                next = found + 1;
                continue;
            }
            if (std::any_of(items.rbegin(), next, isSame))
                continue;
            beginRemoveRows(IndexOf(node), row, row);
            node.children.erase(child);
            endRemoveRows();
        }
    }

    // All new ones that follow each other come in one step: there may be thousands. Answers the last row of them.
    size_t InsertRun(Node& node, const std::vector<Item>& items, size_t first)
    {
        const auto isKnown = [&](const Item& item) {
            return std::ranges::any_of(node.children, [&](const auto& child) { return child->item.IsSame(item); });
        };
        std::vector<std::unique_ptr<Node>> added;
        for (size_t i = first; i < items.size() && (i == first || !isKnown(items[i])); ++i)
            added.push_back(std::make_unique<Node>(Node{.item = items[i], .parent = &node}));

        const size_t last = first + added.size() - 1;
        beginInsertRows(IndexOf(node), static_cast<int>(first), static_cast<int>(last));
        node.children.insert(node.children.begin() + static_cast<ptrdiff_t>(first), std::move_iterator(added.begin()),
            std::move_iterator(added.end()));
        endInsertRows();
        return last;
    }

    const std::unique_ptr<Node> m_top = std::make_unique<Node>();
};
