// CEventsListCtrl: the days that have pictures, the newest first, each with its picture and what people wrote about it.
#pragma once

#include "Common/ThemeLib/List/GroupingListView.h"
#include "Products/Mirell/Calendar/CCalendarGrid.h"

class CEventsListCtrl : public GroupingListView {
    Q_OBJECT

public:
    CEventsListCtrl(const CalendarParts& parts, QWidget* parent);

    void RevealChosen();
    [[nodiscard]] std::vector<CalendarHour> GetFoldedMonths() const;
    void FoldMonths(const std::vector<CalendarHour>& months); // and open the others
    [[nodiscard]] QString GetRowText(int row) const override; // "5 June 2026"; a group is a month

protected:
    void DrawItem(QPainter& painter, const QRect& rect, int row, ListRowState state) override;
    void DrawEmpty(QPainter& painter, const QRect& rect) override;
    [[nodiscard]] QRect GetLabelRect(int row) const override;
    [[nodiscard]] QString GetLabelText(int row) const override;
    [[nodiscard]] std::optional<QStringList> GetLabelCompletions() const override { return QStringList(); }
    [[nodiscard]] bool TakesLabelLines() const override { return true; }
    [[nodiscard]] bool EditsOnClick() const override { return true; }
    bool CommitLabelEdit(int row, const QString& text, EditEnd end) override;

    bool viewportEvent(QEvent* event) override;
    void showEvent(QShowEvent* event) override;
    void contextMenuEvent(QContextMenuEvent* event) override;
    void dragEnterEvent(QDragEnterEvent* event) override;
    void dragMoveEvent(QDragMoveEvent* event) override;
    void dragLeaveEvent(QDragLeaveEvent* event) override;
    void dropEvent(QDropEvent* event) override;

private:
    void Fill();
    void SelectChosen();
    void ChooseSelected();
    void WantPictures();
    [[nodiscard]] std::optional<CalendarHour> GetDay(int row) const; // nothing for a month
    [[nodiscard]] int FindRow(CalendarHour day) const;

    CalendarParts m_parts;
    std::vector<std::vector<CalendarHour>> m_months; // with the days of each, as they are shown
    uint64_t m_shownSelection = 0;                   // by us, not by the person
};
