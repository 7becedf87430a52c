// ListLabelEditor: changes the name of a list's item in place. It opens a CLabelEdit, keeps it on its item and hands
// the new name to the list; Tab goes on to the next item.
#pragma once

#include "Common/ThemeLib/List/GroupingListView.h"

#include <QPointer>
#include <QTimer>

class CLabelEdit;

class ListLabelEditor {
public:
    explicit ListLabelEditor(GroupingListView& list);
    ~ListLabelEditor();

    [[nodiscard]] int Row() const; // -1 while no name is edited

    void Begin(int row);
    void BeginAfterClick(int row); // unless the click turns out to be half of a double click
    void ForgetClick() { m_delay.stop(); }
    void End(GroupingListView::EditEnd end); // stays open when the list refuses the name
    void Close();                            // without taking the name

    void MoveTo(int row); // its item has another row or place; -1: it is gone
    void KeepOver(const std::function<int()>& refill);

private:
    GroupingListView& m_list;
    QPointer<CLabelEdit> m_edit;
    bool m_confirmsUnchanged = false;
    bool m_isEnding = false; // a message box takes the focus
    QTimer m_delay;
    int m_clickedRow = -1;
};
