// GroupingListView: the program's list for large collections of items, in groups or without.
//
// The view owns places, selection, focus, scrolling and everything that mouse and keyboard do. It knows nothing of
// the data: a derived list says how many items there are, and draws a row when it is seen. Rows are the headers and
// items in the order in which they are shown (see ListLayout). Everything runs on the user-interface thread.
//
// The work is shared among the List… classes of this folder, which a derived list never sees. For fetching what is
// about to be seen there is CMirellHintSinkController.
//
// CAdvancedFileListCtrl (Products/Mirell/FileList) is the one to imitate.
#pragma once

#include "Common/ThemeLib/List/ListLayout.h"

#include <QAbstractScrollArea>
#include <QStringList>

#include <memory>
#include <optional>

class GroupNavigation;
class ListLabelEditor;
class ListMarquee;
class ListNameSearch;
class ListScroller;
class ListSelection;
class ListTouch;

struct ListMetrics {
    int headerHeight = 34;
    int inset = 10;            // left and right of the content
    int spacing = 0;           // added to the width of every item
    bool sharesWidth = true;   // the columns of a grid share what a line has left
    bool hasNavigation = true; // the buttons below the scroll bar that go from group to group
    bool isOnPane = false;     // rows of text, as light as the panes around them; pictures lie on a ground of their own
};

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
    void SetTwinRows(std::vector<int> next);
    // After the data has changed. Selection, focus, a name that is being edited and what is looked at all stay.
    void InsertEntry(ListLayout::Position before, int count = 1); // without groups, the group is 0
    void InsertGroup(int before, int itemCount);
    void DeleteEntries(std::vector<int> rows); // a group goes with its header, and with its last item
    [[nodiscard]] const ListLayout& Layout() const { return m_layout; }
    [[nodiscard]] int RowCount() const { return m_layout.RowCount(); }

    // Look.
    void SetMode(ListMode mode, QSize cell); // the least size of an item
    [[nodiscard]] ListMode Mode() const { return m_layout.mode; }
    void SetItemSize(QSize cell) { SetMode(Mode(), cell); }
    void SetMetrics(const ListMetrics& metrics);
    void SetColumnsWidth(int width);   // of the column headings in the details modes
    void SetHeadingHeight(int height); // space above an ungrouped list, see DrawHeading

    // Selection. Only items are ever selected. Changes are announced once, after the current event.
    [[nodiscard]] bool IsSelected(int row) const;
    [[nodiscard]] int GetSelectedCount() const;
    [[nodiscard]] uint64_t GetSelectionRevision() const;
    [[nodiscard]] std::vector<int> GetSelectedRows() const; // ascending
    void SetSelection(const std::vector<int>& rows, int focusRow);
    [[nodiscard]] int GetAnchorRow() const; // Shift selects from there; the focus, until this is set
    void SetAnchorRow(int row);
    void SelectOnly(int row); // with the focus, scrolled into view
    void SetRowSelected(int row, bool selected);
    void SelectAll();
    void DeselectAll();
    void InvertSelection();

    [[nodiscard]] int GetFocusRow() const; // -1 without one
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
    void FinishScrolling();                 // a running glide is where it leads to

    // Groups.
    void SetExpanded(int group, bool expanded);
    void ToggleGroup(int group);
    void Unfold(int row); // the group that hides it
    void SetAllExpanded(bool expanded);

    // Edits the name of an item in place; see GetLabelText, GetLabelRect and CommitLabelEdit.
    void BeginLabelEdit(int row);
    [[nodiscard]] bool IsEditingLabel() const { return GetEditedRow() >= 0; }
    [[nodiscard]] int GetEditedRow() const; // -1 while no name is edited
    // New content that doesn't disturb who is typing: `refill` sets it and answers the item's new row, or -1.
    void KeepLabelEdit(const std::function<int()>& refill);
    // The same for who holds a button down: the release still chooses that item, and a drag still takes it along.
    void KeepPress(const std::function<int()>& refill);
    // And for who types a name that is looked for.
    void KeepTyping(const std::function<void()>& refill);
    [[nodiscard]] int GetPressedRow() const { return m_pressRow; } // -1 without one

    // Marks where dragged items would go; -1 takes the mark away.
    void SetDropRow(int row);
    void SetInsertionMark(int row, bool after = false);
    // While something is dragged over the list it scrolls near its edges. Nothing: the drag has left or ended.
    void SetDragPointer(std::optional<QPoint> point);

    [[nodiscard]] QColor BackgroundColor() const;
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
    void ZoomRequested(int steps); // Ctrl and the wheel, or a pinch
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
    // A label that isn't a file's name: what is offered while one types. It is edited as a whole, and Enter and Tab
    // hand it over also when it is as it was.
    [[nodiscard]] virtual std::optional<QStringList> GetLabelCompletions() const { return {}; }
    [[nodiscard]] virtual bool TakesLabelLines() const { return false; } // more than one
    // False keeps the editor open: the name was refused, and the list has said why.
    virtual bool CommitLabelEdit(int, const QString&, EditEnd) { return true; }
    [[nodiscard]] virtual bool EditsOnClick() const { return false; } // a second click on a selected item's name

    [[nodiscard]] QRect ExpandButtonRect(const QRect& header) const;
    // Places all rows again, after the change if there is one, keeping the first visible one in view.
    void Relayout(const std::function<void()>& change = {});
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

private:
    friend class ListLabelEditor;

    void ContentChanged();
    void ChangeRows(const std::function<ListLayout::RowMap()>& change);
    void ForgetRows(); // whatever remembers one while something is going on
    void PlaceRows(int keptRow, QPoint place);
    void AnnounceContent();
    void AnnounceVisibleRows();

    void SetOnPane(bool isOnPane);
    void DrawInsertionMark(QPainter& painter);
    [[nodiscard]] ListRowState StateOf(int row) const;

    void SetHotRow(int row);
    void SetUsesKeyboard(bool uses);
    void ClickItem(int row, Qt::KeyboardModifiers modifiers);
    void MoveFocus(int row, Qt::KeyboardModifiers modifiers, bool newColumn);
    void SpaceKey(Qt::KeyboardModifiers modifiers);

    ListLayout m_layout;
    std::unique_ptr<ListSelection> m_selection;
    std::unique_ptr<ListScroller> m_scroller;
    std::unique_ptr<ListMarquee> m_marquee;
    std::unique_ptr<ListNameSearch> m_search;
    std::unique_ptr<ListLabelEditor> m_editor;
    std::unique_ptr<ListTouch> m_touch;
    GroupNavigation* m_navigation;

    int m_headingHeight = 0;
    bool m_hasNavigation = true, m_isOnPane = false;
    std::pair<int, int> m_announcedRows{-1, -1};

    int m_hotRow = -1;
    int m_dropRow = -1;
    int m_insertionRow = -1;
    bool m_insertAfter = false;

    bool m_usesKeyboard = false; // the ring of the focus is for who needs it
    int m_columnX = 0;           // keeps the column while the focus moves over short lines
    int m_zoomAngle = 0;         // fine wheels and touch pads send parts of a notch

    // Between the press of a button and its release.
    QPoint m_pressPoint;
    bool m_isPressedWithCtrl = false;
    int m_pressRow = -1;     // may become a drag
    int m_clickRow = -1;     // selected already: only the release decides whether the others lose the selection
    int m_editRow = -1;      // its name was clicked while it was selected
    bool m_isPulled = false; // so far that the next move begins a drag
};
