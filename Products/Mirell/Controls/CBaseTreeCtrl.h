// CBaseTreeCtrl: base of the trees in the panes. It tells when a person has chosen something, takes drops on its items,
// and finds again what was open at the last start.
//
// The model's TreeKeyRole answers a text by which an item is found again: a path, an id of the catalog.
#pragma once

#include <QBasicTimer>
#include <QPersistentModelIndex>
#include <QSet>
#include <QTreeView>

#include <optional>

class QMimeData;

namespace orv {
class RegKey;
}

constexpr int TreeKeyRole = Qt::UserRole + 1;

// What is open, and which item stands at the top of the view.
struct TreeState {
    QStringList openItems;
    QString topItem;

    [[nodiscard]] static TreeState Load(const orv::RegKey& section, const QString& tree);
    void Save(const orv::RegKey& section, const QString& tree) const;
};

class CBaseTreeCtrl : public QTreeView {
    Q_OBJECT

public:
    explicit CBaseTreeCtrl(QWidget* parent);

    void setModel(QAbstractItemModel* model) override;

    void MakeChooser(const QString& name); // in a dialog: one item is chosen, and nothing changed
    void ChooseCurrent();                  // as a click on it would
    void ShowCurrent(bool show);           // also without the keyboard: a field that has it means this item
    void CollapseRecursively(const QModelIndex& item);
    // Boxes in front of the items choose several at once; the tree needs a CTickingDelegate.
    enum class BoxTip { None, Explains };
    void SetTicking(bool on, BoxTip tip);

    // What commands work on: the item whose context menu is open, else the focused one.
    [[nodiscard]] QModelIndex GetTargetIndex() const;

    [[nodiscard]] TreeState GetState() const;
    // Items open as soon as the model has them; those that are gone are forgotten.
    void RestoreState(const TreeState& state);

Q_SIGNALS:
    // A person selected something else: with the mouse at once, with the keyboard when it comes to rest.
    void SelectionChosen();
    void TargetChanged(); // commands may have become available, or not

protected:
    [[nodiscard]] bool IsChoosing() const { return m_chosen || m_rest.isActive(); } // and nobody knows yet

    // Where items are dragged onto what the window shows, a press must leave it as it is.
    [[nodiscard]] virtual bool ChoosesOnRelease() const { return false; }
    virtual void ShowContextMenu(QPoint /*globalPosition*/) { } // for the target
    [[nodiscard]] virtual QMimeData* MakeMimeData(const QModelIndexList&) const { return nullptr; }
    [[nodiscard]] virtual Qt::DropAction ChooseDropAction(
        const QMimeData&, const QModelIndex& /*target*/, Qt::DropActions, Qt::KeyboardModifiers) const
    {
        return Qt::IgnoreAction;
    }
    // An invalid target is the room below the last item.
    virtual void Drop(const QMimeData&, const QModelIndex& /*target*/, Qt::DropAction) { }

    void selectionChanged(const QItemSelection& selected, const QItemSelection& deselected) override;
    void currentChanged(const QModelIndex& current, const QModelIndex& previous) override;
    bool viewportEvent(QEvent* event) override;
    void mousePressEvent(QMouseEvent* event) override;
    void mouseReleaseEvent(QMouseEvent* event) override;
    void keyPressEvent(QKeyEvent* event) override;
    void contextMenuEvent(QContextMenuEvent* event) override;
    void timerEvent(QTimerEvent* event) override;
    void startDrag(Qt::DropActions actions) override;
    void dragEnterEvent(QDragEnterEvent* event) override;
    void dragMoveEvent(QDragMoveEvent* event) override;
    void dragLeaveEvent(QDragLeaveEvent* event) override;
    void dropEvent(QDropEvent* event) override;
    void drawRow(QPainter* painter, const QStyleOptionViewItem& option, const QModelIndex& index) const override;

private:
    [[nodiscard]] bool IsOnBox(QPoint point) const;
    void OpenRemembered(const QModelIndex& parent, int first, int last);
    void SetDropTarget(const QModelIndex& index);
    void TellChosen();

    enum class Input { None, Mouse, Keyboard } m_input = Input::None; // what is being handled
    bool m_chosen = false;                                            // with the mouse, and nobody knows yet
    QBasicTimer m_rest;                                               // of the keyboard
    QBasicTimer m_openNode;                                           // under a dragged file
    bool m_isMenuOpen = false, m_takesDrop = false, m_showsCurrent = false, m_explainsBoxes = false;
    QPersistentModelIndex m_menuTarget, m_dropTarget;
    std::optional<QPoint> m_dragPoint; // where dragged items are over the tree
    QSet<QString> m_openWhenThere;
    QString m_topWhenThere;
    bool m_isRestoring = false; // until a person moves here
};
