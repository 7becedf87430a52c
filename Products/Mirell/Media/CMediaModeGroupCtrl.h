// CMediaModeGroupCtrl: the timeline: a row for each group of a Media window's list, with its share as a bar.
//
// Without groups it says how to get some.
#pragma once

#include "Common/ThemeLib/List/GroupingListView.h"

#include <QStackedWidget>

class CGroupTable;

class CMediaModeGroupCtrl final : public GroupingListView {
    Q_OBJECT

public:
    explicit CMediaModeGroupCtrl(QWidget* parent = nullptr);

    void SetListing(const CGroupTable& groups);
    void SelectGroup(int group); // the one that the list shows
    [[nodiscard]] QString GetRowText(int row) const override;

    // The length of a bar, from 0 to 1: the largest group has the longest one, and none is empty.
    [[nodiscard]] static double GetShare(int count, int largest);

Q_SIGNALS:
    void GroupChosen(int group); // by a person

protected:
    void DrawItem(QPainter& painter, const QRect& rect, int row, ListRowState state) override;

private:
    struct Group {
        QString name;
        int count;
    };
    std::vector<Group> m_groups;
    int m_largest = 0;
    int m_shown = -1; // what the list shows already
};

// The pane's content.
class CMediaModeGroupView final : public QStackedWidget {
    Q_OBJECT

public:
    CMediaModeGroupView();

    [[nodiscard]] CMediaModeGroupCtrl& GetTimeline() const { return *m_timeline; }
    void SetListing(const CGroupTable& groups);

Q_SIGNALS:
    void MonthsWanted();

private:
    CMediaModeGroupCtrl* m_timeline;
};
