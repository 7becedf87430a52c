// CPropsAssignTree: a tree of names with boxes: ticked for all selected pictures, half for some of them. What stands
// below a closed name and is ticked makes that bold.
#pragma once

#include "Products/Mirell/CatalogItems/CatalogTreeItem.h"
#include "Products/Mirell/Properties/MergedValues.h"

#include <QTreeWidget>

[[nodiscard]] CatalogKind GetAssignedKind(METADATA_TAG tag); // of the fields that are assigned with ticks

struct AssignableNode {
    CatalogTreeItem item; // a set of collections only holds others
    int64_t parentID = 0; // parents come before their children, siblings in the order of their names
    QString path = {};    // of a keyword: tells it from others of its name
};
[[nodiscard]] std::vector<AssignableNode> LoadAssignableNodes(METADATA_TAG tag, CDataManager& dataManager);

class CPropsAssignTree : public QTreeWidget {
    Q_OBJECT
public:
    explicit CPropsAssignTree(QWidget* parent = nullptr);

    void SetNodes(const std::vector<AssignableNode>& nodes);
    void ShowAssigned(const std::vector<MergedValue::Item>& items);
    void Reveal(int64_t id); // opens what it stands in, as soon as it is there

    // Its items can be made, named, moved and deleted here, and given to files that are dropped onto them.
    void MakeChangeable();
    [[nodiscard]] int64_t GetCurrentID() const;
    [[nodiscard]] const CatalogTreeItem* FindItem(int64_t id) const; // null: none has this id

    [[nodiscard]] QSize sizeHint() const override; // all open rows: the page scrolls
    [[nodiscard]] QSize minimumSizeHint() const override { return {0, 0}; }

Q_SIGNALS:
    void Assigned(int64_t id, bool assigned); // by a person

    // The id of the item that is meant; 0: none, or the room beside all.
    void MenuRequested(int64_t id, QPoint globalPosition);
    void NewRequested(int64_t id);
    void RenameRequested(int64_t id);
    void DeleteRequested(int64_t id);
    void FilesDropped(int64_t id, QStringList paths);
    void ItemDropped(int64_t id, CatalogTreeItem item);

private:
    void contextMenuEvent(QContextMenuEvent* event) override;
    bool event(QEvent* event) override;
    void keyPressEvent(QKeyEvent* event) override;
    [[nodiscard]] QStringList mimeTypes() const override;
    [[nodiscard]] QMimeData* mimeData(const QList<QTreeWidgetItem*>& items) const override;
    void dragEnterEvent(QDragEnterEvent* event) override { dragMoveEvent(event); }
    void dragMoveEvent(QDragMoveEvent* event) override;
    void dropEvent(QDropEvent* event) override;

    void ShowStates();
    void MarkClosed(QTreeWidgetItem& item);
    [[nodiscard]] bool HasAssignedBelow(const QTreeWidgetItem& item) const;
    [[nodiscard]] bool Takes(const QDropEvent& event) const;

    struct Row {
        QTreeWidgetItem* row;
        CatalogTreeItem item;
    };
    std::map<int64_t, Row> m_rows;
    std::map<int64_t, Qt::CheckState> m_states;
    int64_t m_toReveal = 0;
    bool m_isChangeable = false;
};
