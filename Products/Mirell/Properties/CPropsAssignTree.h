// CPropsAssignTree: a tree of names with boxes: ticked for all selected pictures, half for some of them.
#pragma once

#include "Products/Mirell/CatalogItems/CatalogTreeItem.h"
#include "Products/Mirell/Properties/MergedValues.h"

#include <QTreeWidget>

[[nodiscard]] CatalogKind GetAssignedKind(METADATA_TAG tag); // of the fields that are assigned with ticks

struct AssignableNode {
    int64_t id = 0, parentID = 0; // parents come before their children, siblings in the order of their names
    QString name;
    QString path = {};         // of a keyword: tells it from others of its name
    bool takesPictures = true; // a set of collections only holds others
};
[[nodiscard]] std::vector<AssignableNode> LoadAssignableNodes(METADATA_TAG tag, CDataManager& dataManager);

class CPropsAssignTree : public QTreeWidget {
    Q_OBJECT
public:
    explicit CPropsAssignTree(QWidget* parent = nullptr);

    void SetNodes(const std::vector<AssignableNode>& nodes);
    void ShowAssigned(const std::vector<MergedValue::Item>& items);

    [[nodiscard]] QSize sizeHint() const override; // all open rows: the page scrolls
    [[nodiscard]] QSize minimumSizeHint() const override { return {0, 0}; }

Q_SIGNALS:
    void Assigned(int64_t id, bool assigned);              // by a person
    void MenuRequested(int64_t id, QPoint globalPosition); // 0: beside all items

private:
    void contextMenuEvent(QContextMenuEvent* event) override;
    void ShowStates();

    std::map<int64_t, QTreeWidgetItem*> m_items;
    std::map<int64_t, Qt::CheckState> m_states;
};
