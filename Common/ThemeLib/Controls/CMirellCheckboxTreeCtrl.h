// CMirellCheckboxTreeCtrl: a tree in which things are ticked: presets to export, actions to run.
//
// A tick passes down to everything below; a parent shows what its children have, unless it stands for itself, too. A
// click on the name ticks too, and Enter opens and closes.
#pragma once

#include <QTreeWidget>

// What an item stands for. It belongs to the caller, and lives as long as its item.
class ICheckboxTreeNode {
public:
    virtual ~ICheckboxTreeNode() = default;

    [[nodiscard]] virtual QString GetNodeName() const = 0;
    [[nodiscard]] virtual bool GetCheck() const = 0;
    virtual void SetCheck(bool isChecked) = 0;                           // a partly ticked one counts as ticked
    [[nodiscard]] virtual bool HasFixedState() const { return false; }   // it has no box
    [[nodiscard]] virtual bool StandsForItself() const { return false; } // not only for what is below it
};

class CMirellCheckboxTreeCtrl : public QTreeWidget {
    Q_OBJECT

public:
    explicit CMirellCheckboxTreeCtrl(const QString& name, QWidget* parent = nullptr);

    enum class Order { AsAdded, ByName };
    // Without a parent, or with one that was never added, it stands at the top. A node is there once.
    QTreeWidgetItem* AddNode(const ICheckboxTreeNode* parent, ICheckboxTreeNode* node, Order order = Order::AsAdded);
    void RemoveNode(const ICheckboxTreeNode* node); // with all below it
    void RemoveAll();
    void SetCheck(const ICheckboxTreeNode* node, bool isChecked); // as a click does; without a node: all

    [[nodiscard]] QTreeWidgetItem* ItemOf(const ICheckboxTreeNode* node) const { return m_items.value(node); }
    [[nodiscard]] static ICheckboxTreeNode* NodeOf(const QTreeWidgetItem* item);
    [[nodiscard]] bool HasCheckedItem(const QTreeWidgetItem* below = nullptr) const;

Q_SIGNALS:
    void ChecksChanged();

protected:
    void mouseReleaseEvent(QMouseEvent* event) override;
    void keyPressEvent(QKeyEvent* event) override;

private:
    void OnItemChanged(QTreeWidgetItem* item);
    void Set(QTreeWidgetItem* item, Qt::CheckState state);
    void PassDown(QTreeWidgetItem* item, Qt::CheckState state);
    void PassUp(QTreeWidgetItem* parent);
    void Forget(const QTreeWidgetItem* item);

    QHash<const ICheckboxTreeNode*, QTreeWidgetItem*> m_items;
    bool m_isPassing = false;
};
