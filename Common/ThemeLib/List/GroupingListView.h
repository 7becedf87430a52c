// GroupingListView: the program's list for large collections of items, in groups or without.
//
// The view owns places, selection, focus, scrolling and everything that mouse and keyboard do. It knows nothing of
// the data: a derived list says how many items there are, and draws a row when it is seen. Rows are the headers and
// items in the order in which they are shown (see ListLayout). Everything runs on the user-interface thread.
//
// CAdvancedFileListCtrl (Products/Mirell/FileList) is the one to imitate.
#pragma once

#include "Common/ThemeLib/List/ListLayout.h"
#include "Common/ThemeLib/List/RowSelection.h"

#include <QAbstractScrollArea>
#include <QBasicTimer>
#include <QDeadlineTimer>
#include <QElapsedTimer>
#include <QPointer>
#include <QVariantAnimation>

#include <optional>

class CLabelEdit;
class GroupNavigation;
class QScrollBar;

// How a row is to be drawn.
struct ListRowState {
    bool selected = false;
    bool focused = false; // the row that keys move from; told only while one works with the keyboard
    bool hot = false;     // under the pointer
    bool dropTarget = false;
    bool listHasFocus = false;
};

class GroupingListView : public QAbstractScrollArea {
    Q_OBJECT

public:
    enum class EditEnd { Enter, Tab, FocusLost };

    explicit GroupingListView(QWidget* parent = nullptr);
    ~GroupingListView() override;

    // New content: nothing is selected, the first item has the focus, the view stands at the top.
    void SetItemCount(int count);
    void SetGroups(const std::vector<int>& itemCounts, const std::vector<int>& collapsedGroups = {});
    // Where one thing stands in several groups, its rows are selected together. For each row the next of the same
    // thing, in a ring; a row that stands alone names itself. It lasts until the next content.
    void SetTwinRows(std::vector<int> next) { m_nextTwin = std::move(next); }
    [[nodiscard]] const ListLayout& Layout() const { return m_layout; }
    [[nodiscard]] int RowCount() const { return m_layout.RowCount(); }

    // Look.
    void SetMode(ListMode mode, QSize cell); // the least size of an item
    [[nodiscard]] ListMode Mode() const { return m_layout.mode; }
    void SetItemSize(QSize cell) { SetMode(Mode(), cell); }
    void SetColumnsWidth(int width);   // of the column headings in the details modes
    void SetHeadingHeight(int height); // space above an ungrouped list, see DrawHeading

    // Selection. Only items are ever selected. Changes are announced once, after the current event.
    [[nodiscard]] bool IsSelected(int row) const { return m_selection.Contains(row); }
    [[nodiscard]] int GetSelectedCount() const { return m_selection.Count(); }
    [[nodiscard]] uint64_t GetSelectionRevision() const { return m_selection.Revision(); }
    [[nodiscard]] std::vector<int> GetSelectedRows() const { return m_selection.Rows(); } // ascending
    void SetSelection(const std::vector<int>& rows, int focusRow);
    void SelectOnly(int row); // with the focus, scrolled into view
    void SetRowSelected(int row, bool selected);
    void SelectAll();
    void DeselectAll();
    void InvertSelection();

    [[nodiscard]] int GetFocusRow() const { return m_focusRow; } // -1 without one
    void SetFocusRow(int row);

    // Places, in the viewport's coordinates.
    [[nodiscard]] QRect GetRowRect(int row) const;
    [[nodiscard]] int HitTest(QPoint point) const;            // -1 beside all rows
    [[nodiscard]] std::pair<int, int> GetVisibleRows() const; // first and last; both -1 when none is in view
    // The rows that are seen, without what folded groups hide between them; or would be, some views further on or back.
    [[nodiscard]] std::vector<int> GetRowsInView(int viewsAway = 0) const;
    void UpdateRow(int row);

    // Scrolling.
    void ScrollRowIntoView(int row);        // no further than needed
    void EnsureVisible(int row);            // at the top of the view
    void PlaceRowAt(int row, QPoint place); // its corner, in the viewport; at once
    void ScrollToNextGroup(int direction);  // +1 or -1

    // Groups.
    void SetExpanded(int group, bool expanded);
    void ToggleGroup(int group);
    void Unfold(int row); // the group that hides it
    void SetAllExpanded(bool expanded);

    // Edits the name of an item in place; see GetLabelText, GetLabelRect and CommitLabelEdit.
    void BeginLabelEdit(int row);
    [[nodiscard]] bool IsEditingLabel() const;
    [[nodiscard]] int GetEditedRow() const; // -1 while no name is edited
    // New content that doesn't disturb who is typing: `refill` sets it and answers the item's new row, or -1.
    void KeepLabelEdit(const std::function<int()>& refill);

    // Marks where dragged items would go; -1 takes the mark away.
    void SetDropRow(int row);
    void SetInsertionMark(int row, bool after = false);
    // While something is dragged over the list it scrolls near its edges. Nothing: the drag has left or ended.
    void SetDragPointer(std::optional<QPoint> point);

    [[nodiscard]] virtual QString GetRowText(int row) const = 0; // an item's name or a group's title
    [[nodiscard]] QString Describe() const;                      // the focused row, as a screen reader says it
    // Of a row in view, in the list's coordinates; empty without one. Test programs find items by it.
    Q_INVOKABLE QRect RectOfCaption(const QString& text) const;

Q_SIGNALS:
    void ContentReplaced(); // other items or groups
    void SelectionChanged();
    void FocusRowChanged(int row);
    void VisibleRowsChanged();     // after scrolling and after a new layout
    void Activated(int row);       // double click or Enter
    void ZoomRequested(int steps); // Ctrl and the wheel
    void HoverChanged(int row);    // -1: the pointer left
    void GroupToggled(int group);

protected:
    // What a derived list draws and answers. Rectangles to draw in are the viewport's.
    virtual void DrawGround(QPainter& painter, const QRect& area); // behind the rows
    virtual void DrawItem(QPainter& painter, const QRect& rect, int row, ListRowState state) = 0;
    virtual void DrawGroupHeader(QPainter& painter, const QRect& rect, int row, ListRowState state);
    virtual void DrawHeading(QPainter& painter, const QRect& rect); // of an ungrouped list, scrolls with it
    virtual void DrawEmpty(QPainter& painter, const QRect& rect);
    [[nodiscard]] virtual int GetFlowItemWidth(int row) const;
    [[nodiscard]] virtual bool SkipsGroupHeaders() const { return false; } // the keyboard's way
    // The part of an item that a click hits; only there it is selected or dragged.
    [[nodiscard]] virtual bool HitsItem(int row, QPoint point) const;
    // True when the press was for a mark on the item and nothing else is to happen.
    virtual bool PressItemMark(int, QMouseEvent*) { return false; }
    virtual void BeginDrag() { }
    [[nodiscard]] virtual bool DragsWithRightButton() const { return false; } // its menu then waits for the release

    // Editing in place. An invalid rectangle: this row can't be edited.
    [[nodiscard]] virtual QRect GetLabelRect(int) const { return {}; }
    [[nodiscard]] virtual QString GetLabelText(int row) const { return GetRowText(row); }
    [[nodiscard]] virtual int GetLabelMaxLength() const { return 255; }
    // False keeps the editor open: the name was refused, and the list has said why.
    virtual bool CommitLabelEdit(int, const QString&, EditEnd) { return true; }
    [[nodiscard]] virtual bool EditsOnClick() const { return false; } // a second click on a selected item's name

    [[nodiscard]] QColor BackgroundColor() const;
    [[nodiscard]] QRect ExpandButtonRect(const QRect& header) const;
    void Relayout(); // places all rows again, keeping the first visible one in view
    void ScrollTo(int position, bool smooth);
    [[nodiscard]] int ScrollPosition() const; // where the view stands when a running glide has ended
    [[nodiscard]] QPoint Origin() const;      // content coordinates of the viewport's top left corner

    bool event(QEvent* event) override;
    bool viewportEvent(QEvent* event) override;
    void paintEvent(QPaintEvent* event) override;
    void resizeEvent(QResizeEvent* event) override;
    void scrollContentsBy(int dx, int dy) override;
    void mousePressEvent(QMouseEvent* event) override;
    void mouseMoveEvent(QMouseEvent* event) override;
    void mouseReleaseEvent(QMouseEvent* event) override;
    void mouseDoubleClickEvent(QMouseEvent* event) override;
    void wheelEvent(QWheelEvent* event) override;
    void keyPressEvent(QKeyEvent* event) override;
    void focusInEvent(QFocusEvent* event) override;
    void focusOutEvent(QFocusEvent* event) override;
    void timerEvent(QTimerEvent* event) override;

private:
    enum class Marquee { None, Replace, Toggle, Extend };

    void ContentChanged();
    [[nodiscard]] QScrollBar* MainScrollBar() const; // along which the rows run
    void AnnounceSelection();
    void AnnounceVisibleRows();
    void SetHotRow(int row);
    void DrawMarquee(QPainter& painter);
    void DrawInsertionMark(QPainter& painter);
    [[nodiscard]] ListRowState StateOf(int row) const;

    void SelectRange(int from, int to, bool selected = true);
    bool SelectItem(int row, bool selected); // with its twins; false: nothing changed
    void SetUsesKeyboard(bool uses);
    void ScrollUnderDrag();
    void ClickItem(int row, Qt::KeyboardModifiers modifiers);
    void ClickGroupHeader(int row, Qt::KeyboardModifiers modifiers);
    void BeginMarquee(QPoint point, Qt::KeyboardModifiers modifiers);
    void TrackMarquee();
    void EndMarquee();
    void MoveFocus(int row, Qt::KeyboardModifiers modifiers, bool newColumn);
    [[nodiscard]] int SequenceNeighbour(int row, int direction) const;
    [[nodiscard]] int LineNeighbour(int row, int direction) const; // above or below; beside in the horizontal modes
    [[nodiscard]] int PageNeighbour(int row, int direction) const;
    [[nodiscard]] int OuterItem(int direction) const; // the first or the last that is shown
    void SpaceKey(Qt::KeyboardModifiers modifiers);
    void TypeAhead(const QString& text);
    void SearchTyped(QDeadlineTimer until); // goes on later when that wasn't enough
    void EndLabelEdit(EditEnd end);
    void CloseLabelEdit();

    ListLayout m_layout;
    RowSelection m_selection;
    std::vector<int> m_nextTwin; // empty: every item has one row
    int m_focusRow = -1;
    int m_anchorRow = 0; // where a range made with Shift starts
    int m_columnX = 0;   // keeps the column while the focus moves over short lines
    int m_headingHeight = 0;
    bool m_selectionAnnounced = true;
    bool m_usesKeyboard = false; // the ring of the focus is for who needs it
    std::pair<int, int> m_announcedRows{-1, -1};

    int m_hotRow = -1;
    int m_dropRow = -1;
    int m_insertionRow = -1;
    bool m_insertAfter = false;

    // Between the press of a button and its release.
    QPoint m_pressPoint;
    QPoint m_pointer;
    int m_pressRow = -1; // may become a drag
    int m_clickRow = -1; // selected already: only the release decides whether the others lose the selection
    int m_editRow = -1;  // its name was clicked while it was selected
    Marquee m_marquee = Marquee::None;
    QPoint m_marqueeStart; // content coordinates
    QRect m_marqueeRect;
    RowSelection m_beforeMarquee;
    QBasicTimer m_autoScroll;
    QBasicTimer m_dragScroll;
    QBasicTimer m_editDelay; // a double click within it opens the item instead

    int m_zoomAngle = 0; // fine wheels and touch pads send parts of a notch
    struct NameSearch {
        QString beginning;
        int firstRow = 0, done = 0; // it goes round the end
    };
    std::vector<NameSearch> m_nameSearches; // the last one first, until one finds something
    QBasicTimer m_searchingOn;
    QString m_typed;
    QElapsedTimer m_sinceTyped;

    QVariantAnimation m_glide;
    QPointer<CLabelEdit> m_edit;
    GroupNavigation* m_navigation;
};
