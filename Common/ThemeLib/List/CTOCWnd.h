// CTOCWnd: the table of contents of a grouped list: its groups with their sizes. Those in view are marked; a click or
// Enter goes there. It follows the list by itself.
#pragma once

#include <QListView>

class GroupingListView;

class CTOCWnd : public QListView {
    Q_OBJECT

public:
    static constexpr int RowHeight = 26;
    CTOCWnd(GroupingListView* list, QWidget* parent);

Q_SIGNALS:
    void GroupChosen();

protected:
    void showEvent(QShowEvent* event) override;
    void paintEvent(QPaintEvent* event) override;

private:
    void FollowList();
    void GoTo(const QModelIndex& group);

    GroupingListView* m_list;
};
