// GroupNavigation: the three small buttons below a grouped list's scroll bar: previous group, table of contents, next
// group.
#pragma once

#include <QWidget>

class GroupingListView;
class QToolButton;

class GroupNavigation : public QWidget {
    Q_OBJECT

public:
    explicit GroupNavigation(GroupingListView* list);

    void SetLastVisibleGroup(int last);
    void ShowTableOfContents();

protected:
    void paintEvent(QPaintEvent* event) override;

private:
    QToolButton* AddButton(const QString& icon, int text);

    GroupingListView* m_list;
    QToolButton* m_previous;
    QToolButton* m_contents;
    QToolButton* m_next;
};
