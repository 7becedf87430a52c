// CCalendarGrid: years, months or days as a grid, with what is inside them: as many as there is room for.
//
// A cell is a year, a month or a day; its parts are months, days or hours. All four views are this one control with
// another line of the table in its source.
#pragma once

#include "Common/Catalog/Folders/DirEntryRefCountPtr.h"
#include "Common/ThemeLib/CThemedControl.h"
#include "Common/Threads/UiPort.h"
#include "Products/Mirell/Calendar/CCalendarChoice.h"

class CCalendarCache;
class CCalendarDateInfoCache;
class CCalendarPictures;
class CThumbnailInfoTips;
class IBrowser;
class QMimeData;

enum class CalendarMode { Events = 0, Year = 1, Month = 2, Day = 3, PhotoMonth = 4 }; // the numbers are stored

// What all views of one calendar share. It outlives them.
struct CalendarParts {
    IBrowser& browser;
    CCalendarCache& counts;
    CCalendarChoice& choice;
    CCalendarPictures& pictures;
    CCalendarDateInfoCache* days; // null in tests
};

class CCalendarGrid : public CThemedControl {
    Q_OBJECT

public:
    CCalendarGrid(CalendarMode mode, const CalendarParts& parts, QWidget* parent);
    ~CCalendarGrid() override;

    void ApplyOptions();
    [[nodiscard]] CalendarHour GetFirst() const { return m_first; } // the first that is shown
    void ShowFrom(CalendarHour first);
    void Reveal(const CalendarRange& range); // scrolls no further than needed
    void Scroll(int cells);

    [[nodiscard]] bool IsSingle() const { return m_columns * m_rows == 1; } // its title then stands above the control
    [[nodiscard]] QString GetTitle(CalendarHour cell) const;
    [[nodiscard]] int CountFiles(CalendarHour cell) const;
    void ChooseCell(CalendarHour cell);
    void ShowJumpList(CalendarHour cell, QPoint globalPosition);
    void StepToPictures(int direction); // the next or previous part with pictures

    [[nodiscard]] QString GetValueText() const override;
    // Test programs find a date by its name.
    Q_INVOKABLE QRect RectOfCaption(const QString& text) const;

Q_SIGNALS:
    void Scrolled();
    void Opened(const CalendarRange& part); // to be seen more closely
    void ModeWheeled(int direction);

protected:
    void PaintControl(QPainter& painter) override;
    [[nodiscard]] QRectF FocusRect() const override { return QRectF(rect()).adjusted(1, 1, -1, -1); }
    bool event(QEvent* event) override;
    void resizeEvent(QResizeEvent* event) override;
    void showEvent(QShowEvent* event) override;
    void mousePressEvent(QMouseEvent* event) override;
    void mouseMoveEvent(QMouseEvent* event) override;
    void mouseReleaseEvent(QMouseEvent* event) override;
    void mouseDoubleClickEvent(QMouseEvent* event) override;
    void wheelEvent(QWheelEvent* event) override;
    void keyPressEvent(QKeyEvent* event) override;
    void contextMenuEvent(QContextMenuEvent* event) override;
    void dragEnterEvent(QDragEnterEvent* event) override;
    void dragMoveEvent(QDragMoveEvent* event) override;
    void dropEvent(QDropEvent* event) override;

private:
    struct Kind;
    struct Hit {
        enum What { Nothing, Title, Column, Part } what = Nothing;
        CalendarHour hour = 0; // where that begins
        int column = 0;
        QRect rect = {};
        bool operator==(const Hit&) const = default;
    };
    static const Kind& KindOf(CalendarMode mode);

    void Arrange();
    [[nodiscard]] CalendarHour Clamp(CalendarHour first) const;
    void FollowCounts();
    void WantPictures();
    [[nodiscard]] int GetFirstColumn(CalendarHour cell) const; // in which its first part stands
    [[nodiscard]] bool HasHalves() const;                      // of a day: before and after noon
    [[nodiscard]] int GetHeadHeight() const;
    [[nodiscard]] QRect GetCellRect(int index) const;
    [[nodiscard]] QRect GetPartsRect(int index) const;
    [[nodiscard]] QRect GetPartRect(int index, int column, int row) const;
    [[nodiscard]] std::optional<CalendarHour> GetPartAt(CalendarHour cell, int column, int row) const;
    [[nodiscard]] Hit HitTest(QPoint point) const;

    [[nodiscard]] CalendarRanges GetDragged(const Hit& to) const; // what the gesture so far would choose
    void MoveTo(CalendarHour part, bool extends);

    void DrawCell(QPainter& painter, int index, const CalendarRanges& chosen) const;
    void DrawHead(QPainter& painter, int index) const;
    void DrawPart(QPainter& painter, const QRect& rect, CalendarHour part, bool isInside, bool isChosen) const;
    void DrawPhotoDay(QPainter& painter, const QRect& rect, CalendarHour day, bool isChosen) const;

    void ShowInfo(const QHelpEvent& event);

    const Kind& m_kind;
    CalendarParts m_parts;
    CalendarHour m_first = 0;
    bool m_isPlaced = false; // people or a setting chose the first cell; else the latest pictures are shown
    int m_columns = 1, m_rows = 1;
    int m_firstDayOfWeek = 0; // 0: Sunday
    bool m_uses24Hours = true;

    // Between press and release.
    Hit m_press, m_now;
    CalendarRanges m_before;
    bool m_removes = false;

    int m_wheelAngle = 0, m_infoRound = 0;
    std::unique_ptr<CThumbnailInfoTips> m_info;
    orv::UiPort m_port{this};
};

// The picture that stands for a day can be dropped on it. Empty: not one picture.
[[nodiscard]] DirEntryRefCountPtr GetDroppedPicture(IBrowser& browser, const QMimeData& data);
void AcceptCover(QDropEvent& event, bool takes);                                          // never moves the file
[[nodiscard]] QString DescribeRange(const CalendarRange& range, bool uses24Hours = true); // of hours, if so
[[nodiscard]] QString DescribeCount(int files);
