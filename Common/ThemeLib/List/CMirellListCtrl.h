// CMirellListCtrl: rows with a box to tick, a file name that can be changed in place, and further columns.
//
// The owner decides about each new name. F2, or a second click on a selected name, begins to change it. A click that
// only brings the keyboard here doesn't: the list may have selected its first row by itself.
#pragma once

#include <QTreeWidget>

#include <functional>

class CMirellListCtrl : public QTreeWidget {
    Q_OBJECT

public:
    explicit CMirellListCtrl(const QStringList& columns, QWidget* parent = nullptr);

    // False: the name won't do, and the person has been told.
    using TakeName = std::function<bool(int row, const QString& name)>;
    void SetTakeName(TakeName take) { m_takeName = std::move(take); }
    void BeginRename(int row);

    void MarkRow(int row, bool isMarked); // a tint: something is going to happen to it
    void SetFadesTicked(bool fades) { m_fadesTicked = fades; }

    [[nodiscard]] QList<int> GetSelectedRows() const; // the one with the keyboard first

protected:
    void focusInEvent(QFocusEvent* event) override;
    void mousePressEvent(QMouseEvent* event) override;
    bool edit(const QModelIndex& index, EditTrigger trigger, QEvent* event) override;

private:
    class Delegate;

    TakeName m_takeName;
    bool m_fadesTicked = false;
    bool m_wasEntered = false; // by a click whose press comes next
    bool m_isEntering = false; // the click of now
};
