#include "Common/ThemeLib/List/CLabelEdit.h"
#include "Common/ThemeLib/List/CMirellHintSinkController.h"
#include "Common/ThemeLib/List/GroupingListView.h"

#include <QScrollBar>
#include <QSignalSpy>
#include <QTest>

#include <gmock/gmock.h>

#include <semaphore>

namespace {

using testing::ElementsAre;

class TestList : public GroupingListView {
public:
    using GroupingListView::ScrollPosition;

    TestList()
    {
        SetItemSize({90, 90});
        resize(500, 400); // five columns
        show();
        setFocus();
    }

    QString GetRowText(int row) const override { return row < names.size() ? names[row] : QString::number(row); }

    QStringList names;
    std::map<int, QString> renamed;
    int drags = 0;
    bool refuse = false;

protected:
    void DrawItem(QPainter&, const QRect&, int, ListRowState) override { }
    QRect GetLabelRect(int row) const override { return GetRowRect(row).adjusted(5, 70, -5, -5); }
    bool EditsOnClick() const override { return true; }
    bool CommitLabelEdit(int row, const QString& text, EditEnd) override
    {
        if (!refuse)
            renamed[row] = text;
        return !refuse;
    }
    void BeginDrag() override { ++drags; }
};

void Click(TestList& list, int row, Qt::KeyboardModifiers modifiers = {})
{
    QTest::mouseClick(list.viewport(), Qt::LeftButton, modifiers, list.GetRowRect(row).center() - QPoint(0, 20));
}

TEST(GroupingList, SelectsByMouse)
{
    TestList list;
    list.SetItemCount(20);
    QSignalSpy changes(&list, &GroupingListView::SelectionChanged);

    Click(list, 3);
    Click(list, 6, Qt::ShiftModifier);
    EXPECT_THAT(list.GetSelectedRows(), ElementsAre(3, 4, 5, 6));
    Click(list, 5, Qt::ControlModifier);
    Click(list, 10, Qt::ControlModifier);
    EXPECT_THAT(list.GetSelectedRows(), ElementsAre(3, 4, 6, 10));

    const QPoint sixth = list.GetRowRect(6).center();
    QTest::mousePress(list.viewport(), Qt::LeftButton, Qt::ControlModifier, sixth);
    QTest::mouseRelease(list.viewport(), Qt::LeftButton, {}, sixth); // the key was let go first
    EXPECT_THAT(list.GetSelectedRows(), ElementsAre(3, 4, 10));
    Click(list, 6, Qt::ControlModifier);

    // All selected items stay selected while the button is down: they may be dragged.
    QTest::mousePress(list.viewport(), Qt::LeftButton, {}, list.GetRowRect(4).center());
    EXPECT_EQ(list.GetSelectedCount(), 4);
    QTest::mouseRelease(list.viewport(), Qt::LeftButton, {}, list.GetRowRect(4).center());
    EXPECT_THAT(list.GetSelectedRows(), ElementsAre(4));
    QCoreApplication::processEvents();
    EXPECT_EQ(changes.count(), 1) << "one announcement for everything since the last turn";
}

TEST(GroupingList, TheSecondOfTwoQuickClicksSelectsAsAnyOther)
{
    TestList list;
    list.SetItemCount(8);
    const auto pressAgain = [&](QPoint place, Qt::KeyboardModifiers modifiers) {
        QMouseEvent press(QEvent::MouseButtonDblClick, place, list.viewport()->mapToGlobal(place), Qt::LeftButton,
            Qt::LeftButton, modifiers);
        QCoreApplication::sendEvent(list.viewport(), &press);
    };
    Click(list, 1);
    Click(list, 2, Qt::ControlModifier); // by mistake
    const QPoint second = list.GetRowRect(2).center();
    pressAgain(second, Qt::ControlModifier);
    QTest::mouseRelease(list.viewport(), Qt::LeftButton, Qt::ControlModifier, second);
    EXPECT_THAT(list.GetSelectedRows(), ElementsAre(1));

    const QPoint free(490, 300), sixth = list.GetRowRect(6).center();
    QTest::mouseClick(list.viewport(), Qt::LeftButton, {}, free);
    pressAgain(free, {});
    QMouseEvent move(QEvent::MouseMove, sixth, list.viewport()->mapToGlobal(sixth), Qt::NoButton, Qt::LeftButton, {});
    QCoreApplication::sendEvent(list.viewport(), &move);
    QTest::mouseRelease(list.viewport(), Qt::LeftButton, {}, sixth);
    EXPECT_THAT(list.GetSelectedRows(), ElementsAre(6, 7));
}

TEST(GroupingList, ASmallerWindowStillShowsTheFocus)
{
    TestList list;
    list.SetItemCount(100);
    list.SelectOnly(17); // in the last row that is seen
    list.resize(500, 200);
    EXPECT_TRUE(QTest::qWaitFor([&] { return list.viewport()->rect().contains(list.GetRowRect(17)); }));
}

TEST(GroupingList, AClickOutlivesNewItems)
{
    TestList list;
    list.SetItemCount(20);
    list.SelectAll();
    const QPoint place = list.GetRowRect(4).center();
    QTest::mousePress(list.viewport(), Qt::LeftButton, {}, place);
    list.InsertEntry({0, 0}, 2);
    list.KeepPress([&] { return list.SetItemCount(30), list.SelectAll(), 7; });
    QTest::mouseRelease(list.viewport(), Qt::LeftButton, {}, place);
    EXPECT_THAT(list.GetSelectedRows(), ElementsAre(7)) << "else the next text would go to all of them";
}

TEST(GroupingList, DragsWhatIsSelected)
{
    TestList list;
    list.SetItemCount(20);
    Click(list, 1);
    Click(list, 2, Qt::ShiftModifier);
    const QPoint start = list.GetRowRect(1).center();
    QTest::mousePress(list.viewport(), Qt::LeftButton, {}, start);
    const auto moveTo = [&list](const QPoint& place) {
        QMouseEvent move(
            QEvent::MouseMove, place, list.viewport()->mapToGlobal(place), Qt::NoButton, Qt::LeftButton, {});
        QCoreApplication::sendEvent(list.viewport(), &move);
    };
    moveTo(start + QPoint(40, 0));
    moveTo(start + QPoint(41, 0));
    EXPECT_EQ(list.drags, 1);
    EXPECT_EQ(list.GetSelectedCount(), 2);

    QTest::mousePress(list.viewport(), Qt::LeftButton, {}, start);
    moveTo(start + QPoint(900, 0));
    QTest::mouseRelease(list.viewport(), Qt::LeftButton, {}, start + QPoint(900, 0));
    EXPECT_EQ(list.drags, 1) << "a click that came late";
    EXPECT_THAT(list.GetSelectedRows(), ElementsAre(1));
}

TEST(GroupingList, SelectsWhatTheMarqueeTouches)
{
    TestList list;
    list.SetItemCount(8); // two lines; free space below and beside the last
    const auto drag = [&](Qt::KeyboardModifiers modifiers) {
        const QPoint from(490, 300), to = list.GetRowRect(6).center();
        QTest::mousePress(list.viewport(), Qt::LeftButton, modifiers, from);
        QMouseEvent move(
            QEvent::MouseMove, to, list.viewport()->mapToGlobal(to), Qt::NoButton, Qt::LeftButton, modifiers);
        QCoreApplication::sendEvent(list.viewport(), &move);
        QTest::mouseRelease(list.viewport(), Qt::LeftButton, modifiers, to);
    };
    Click(list, 7);
    drag(Qt::ControlModifier); // toggles 6 and 7
    EXPECT_THAT(list.GetSelectedRows(), ElementsAre(6));
    drag(Qt::ShiftModifier);
    EXPECT_THAT(list.GetSelectedRows(), ElementsAre(6, 7));
    Click(list, 0);
    drag({});
    EXPECT_THAT(list.GetSelectedRows(), ElementsAre(6, 7));
    QTest::mouseClick(list.viewport(), Qt::LeftButton, {}, {490, 300});
    EXPECT_EQ(list.GetSelectedCount(), 0);

    list.SetItemCount(5000);
    const QPoint corner(490, 5), below(10, 390);
    QTest::mousePress(list.viewport(), Qt::LeftButton, {}, corner);
    QMouseEvent move(QEvent::MouseMove, below, list.viewport()->mapToGlobal(below), Qt::NoButton, Qt::LeftButton, {});
    QCoreApplication::sendEvent(list.viewport(), &move);
    const int seen = list.GetSelectedCount();
    list.verticalScrollBar()->setValue(900); // by the wheel, while the pointer rests
    QTest::mouseRelease(list.viewport(), Qt::LeftButton, {}, below);
    EXPECT_EQ(list.GetSelectedCount(), seen + 50);
}

TEST(GroupingList, MovesByKeyboard)
{
    // Two groups in five columns: rows 1 to 7 in two lines, then the header 8 and the items 9 and 10.
    struct {
        int from;
        Qt::Key key;
        int to;
    } const cases[] = {
        {1, Qt::Key_Right, 2},
        {7, Qt::Key_Right, 9}, // over the header
        {9, Qt::Key_Left, 7},
        {3, Qt::Key_Down, 7}, // the last line is shorter
        {7, Qt::Key_Down, 8},
        {2, Qt::Key_Up, 0},
        {5, Qt::Key_End, 10},
        {10, Qt::Key_Home, 1},
        {1, Qt::Key_Left, 1},
    };
    TestList list;
    list.SetGroups({7, 2});
    for (const auto& [from, key, to] : cases) {
        SCOPED_TRACE(testing::Message() << from << " " << key);
        list.SelectOnly(from);
        QTest::keyClick(&list, key);
        EXPECT_EQ(list.GetFocusRow(), to);
    }

    list.SelectOnly(2);
    QTest::keyClick(&list, Qt::Key_Right, Qt::ShiftModifier);
    QTest::keyClick(&list, Qt::Key_Right, Qt::ControlModifier);
    EXPECT_THAT(list.GetSelectedRows(), ElementsAre(2, 3));
    QTest::keyClick(&list, Qt::Key_Space, Qt::ControlModifier);
    EXPECT_THAT(list.GetSelectedRows(), ElementsAre(2, 3, 4));
}

TEST(GroupingList, FoldsGroupsByKeyboard)
{
    TestList list;
    list.SetGroups({7, 2});
    list.SetFocusRow(0);
    QTest::keyClick(&list, Qt::Key_Left);
    EXPECT_TRUE(list.GetRowRect(1).isEmpty());
    QTest::keyClick(&list, Qt::Key_Down);
    EXPECT_EQ(list.GetFocusRow(), 8);
    QTest::keyClick(&list, Qt::Key_Left);
    QTest::keyClick(&list, Qt::Key_Home);
    EXPECT_EQ(list.GetFocusRow(), 0) << "there is nothing but headers";
    QTest::keyClick(&list, Qt::Key_End);
    EXPECT_EQ(list.GetFocusRow(), 8);
    QTest::keyClick(&list, Qt::Key_Right);
    QTest::keyClick(&list, Qt::Key_Up);
    QTest::keyClick(&list, Qt::Key_Right);
    EXPECT_FALSE(list.GetRowRect(1).isEmpty());
    QTest::keyClick(&list, Qt::Key_Space);
    EXPECT_EQ(list.GetSelectedCount(), 7) << "the header selects its group";
}

TEST(GroupingList, WalksOverFoldedGroupsAsOverItems)
{
    TestList list;
    list.SetGroups(std::vector(50, 2), [] {
        std::vector<int> all(50);
        std::iota(all.begin(), all.end(), 0);
        return all;
    }());
    QTest::keyClick(&list, Qt::Key_PageDown);
    const int onNextPage = list.GetFocusRow();
    EXPECT_GT(onNextPage, 9);
    QTest::keyClick(&list, Qt::Key_PageDown);
    EXPECT_GT(list.GetFocusRow(), onNextPage);
    QTest::keyClick(&list, Qt::Key_PageUp);
    EXPECT_EQ(list.GetFocusRow(), onNextPage);

    QTest::keyClick(&list, Qt::Key_Home);
    QTest::keyClick(&list, Qt::Key_Down);
    QTest::keyClick(&list, Qt::Key_Down, Qt::ShiftModifier);
    EXPECT_THAT(list.GetSelectedRows(), ElementsAre(4, 5, 7, 8)) << "where one began, and all that is in the last";
    QTest::keyClick(&list, Qt::Key_Home, Qt::ShiftModifier);
    EXPECT_THAT(list.GetSelectedRows(), ElementsAre(1, 2, 4, 5));

    list.SetExpanded(1, true);
    list.SetSelection({5}, 5);
    list.SetExpanded(1, false);
    QTest::keyClick(&list, Qt::Key_Down, Qt::ShiftModifier);
    EXPECT_THAT(list.GetSelectedRows(), ElementsAre(4, 5, 7, 8)) << "no part of a folded group";
}

TEST(GroupingList, FindsTypedNames)
{
    TestList list;
    list.names = {"alps", "beach", "bear", "boat", "house 1", "house 2"};
    list.SetItemCount(6);
    QTest::keyClicks(&list, "b");
    EXPECT_EQ(list.GetFocusRow(), 1);
    QTest::keyClicks(&list, "ear"); // "bear" all together
    EXPECT_EQ(list.GetFocusRow(), 2);
    QTest::qWait(1050);
    QTest::keyClicks(&list, "bb"); // the same letter again: the next one
    EXPECT_EQ(list.GetFocusRow(), 1);
    QTest::qWait(1050);
    QTest::keyClicks(&list, "House 2"); // with its blank
    EXPECT_EQ(list.GetFocusRow(), 5);
}

TEST(GroupingList, SearchesALongListBitByBitButEndsThatBeforeAnotherKey)
{
    TestList list;
    list.SetItemCount(1'000'000);
    QTest::keyClicks(&list, "987654");
    EXPECT_TRUE(QTest::qWaitFor([&] { return list.GetFocusRow() == 987'654; }, 60'000));

    list.SetItemCount(1'000'000);
    QTest::keyClicks(&list, "876543");
    QTest::keyClick(&list, Qt::Key_Right);
    EXPECT_EQ(list.GetFocusRow(), 876'544);
}

TEST(GroupingList, FindsNamesWithDoubleLettersInFoldedGroups)
{
    TestList list;
    list.names = {"A", "012", "B", "006", "007"};
    list.SetGroups({1, 2}, {1});
    QTest::keyClicks(&list, "007");
    EXPECT_EQ(list.GetSelectedRows(), std::vector{4});
    EXPECT_EQ(list.GetFocusRow(), 4);
}

TEST(GroupingList, EditsNamesInPlace)
{
    TestList list;
    list.names = {"sunrise.jpg", "sunset.jpg"};
    list.SetItemCount(2);
    list.SelectOnly(0);
    const auto edit = [&] { return list.findChild<CLabelEdit*>(); };

    QTest::keyClick(&list, Qt::Key_F2);
    ASSERT_TRUE(list.IsEditingLabel());
    EXPECT_EQ(edit()->selectedText(), "sunrise") << "without the extension";
    QTest::keyClicks(edit(), "dawn");
    QTest::keyClick(edit(), Qt::Key_Tab); // accepts, and edits the next one
    EXPECT_EQ(list.renamed[0], "dawn.jpg");
    QCoreApplication::sendPostedEvents(nullptr, QEvent::DeferredDelete);
    ASSERT_TRUE(list.IsEditingLabel());
    EXPECT_EQ(list.GetFocusRow(), 1);

    list.refuse = true;
    QTest::keyClicks(edit(), "a/b");
    QTest::keyClick(edit(), Qt::Key_Return);
    EXPECT_TRUE(list.IsEditingLabel()) << "nothing typed is lost when a name is refused";
    EXPECT_EQ(edit()->text(), "a/b.jpg");
    QTest::keyClick(edit(), Qt::Key_Escape);
    EXPECT_FALSE(list.IsEditingLabel());
    EXPECT_EQ(list.renamed.count(1), 0U);
}

TEST(GroupingList, ALongNameIsNotCutWhenItIsEdited)
{
    TestList list;
    list.names = {QString(300, 'a')};
    list.SetItemCount(1);
    list.BeginLabelEdit(0);
    EXPECT_EQ(list.findChild<CLabelEdit*>()->text(), list.names[0]);
}

TEST(GroupingList, LinesOfALabelStayWhenItIsEdited)
{
    QWidget list;
    CLabelEdit edit(0, {}, &list);
    edit.TakeLines();
    edit.SetText("Rain\nSun", CLabelEdit::Select::All);
    EXPECT_TRUE(edit.IsUnchanged());
    edit.end(false);
    QTest::keyClick(&edit, Qt::Key_Return, Qt::ShiftModifier);
    QTest::keyClicks(&edit, "Snow");
    EXPECT_EQ(edit.GetText(), "Rain\nSun\nSnow");
}

TEST(GroupingList, TypingGoesOnWhenTheItemMoves)
{
    TestList list;
    list.SetItemCount(3);
    list.BeginLabelEdit(0);
    auto* const edit = list.findChild<CLabelEdit*>();
    QTest::keyClicks(edit, "da");
    list.KeepLabelEdit([&] { return list.SetItemCount(9), 7; });
    EXPECT_TRUE(list.GetRowRect(7).contains(edit->geometry().center()));
    QTest::keyClicks(edit, "wn");
    QTest::keyClick(edit, Qt::Key_Return);
    EXPECT_EQ(list.renamed, (std::map<int, QString>{{7, "dawn"}}));

    list.BeginLabelEdit(1);
    list.KeepLabelEdit([&] { return list.SetItemCount(9), -1; });
    EXPECT_FALSE(list.IsEditingLabel()) << "it has gone";
}

TEST(GroupingList, ScrollingKeepsWhatIsTypedForAnItem)
{
    TestList list;
    list.SetItemCount(100);
    list.BeginLabelEdit(7);
    auto* const edit = list.findChild<CLabelEdit*>();
    QTest::keyClicks(edit, "da");
    list.verticalScrollBar()->setValue(60);
    QTest::keyClicks(edit, "wn");
    EXPECT_TRUE(list.GetRowRect(7).contains(edit->geometry().center()));

    const auto turn = [&list] {
        QWheelEvent wheel({}, {}, {}, {0, -120}, Qt::NoButton, Qt::NoModifier, Qt::NoScrollPhase, false);
        QApplication::sendEvent(list.viewport(), &wheel);
    };
    list.refuse = true;
    turn();
    EXPECT_TRUE(list.IsEditingLabel());
    list.refuse = false;
    turn();
    EXPECT_FALSE(list.IsEditingLabel());
    EXPECT_EQ(list.renamed, (std::map<int, QString>{{7, "dawn"}}));
}

TEST(GroupingList, SelectsOneThingInAllItsGroups)
{
    TestList list;
    list.SetGroups({2, 1, 1}); // rows 1, 4 and 6 show the same
    list.SetTwinRows({0, 4, 2, 3, 6, 5, 1});
    Click(list, 4);
    EXPECT_THAT(list.GetSelectedRows(), ElementsAre(1, 4, 6));
    Click(list, 2, Qt::ControlModifier);
    Click(list, 1, Qt::ControlModifier);
    EXPECT_THAT(list.GetSelectedRows(), ElementsAre(2));
    list.InvertSelection();
    EXPECT_THAT(list.GetSelectedRows(), ElementsAre(1, 4, 6));
}

TEST(GroupingList, ScrollsUnderWhatIsDraggedToItsEdge)
{
    TestList list;
    list.SetItemCount(500);
    list.SetDragPointer(QPoint(100, list.viewport()->height() - 5));
    EXPECT_TRUE(QTest::qWaitFor([&] { return list.verticalScrollBar()->value() > 100; }));
}

TEST(GroupingList, KeepsItsPlaceWhenItemsGrow)
{
    TestList list;
    list.SetItemCount(1'000'000);
    list.SelectOnly(500'000);
    int top = INT_MAX;
    while (top > list.height() || top != list.GetRowRect(500'000).top()) { // it glides
        top = list.GetRowRect(500'000).top();
        QTest::qWait(200);
    }
    list.SetItemSize({200, 200});
    EXPECT_NEAR(list.GetRowRect(500'000).top(), top, 1);
    list.SelectAll();
    EXPECT_EQ(list.GetSelectedCount(), 1'000'000);
}

TEST(GroupingList, MakesRoomForItsBarBeforeItIsPainted)
{
    TestList list;
    list.SetItemCount(3);
    const int width = list.viewport()->width();
    list.SetItemCount(300);
    const int narrow = list.viewport()->width();
    EXPECT_LT(narrow, width);
    QCoreApplication::processEvents();
    EXPECT_EQ(list.viewport()->width(), narrow);
}

TEST(GroupingList, GoesFromGroupToGroup)
{
    TestList list;
    list.SetGroups({50, 50, 50}); // headers on the rows 0, 51 and 102
    for (const auto& [direction, header] : {std::pair{+1, 51}, {+1, 102}, {-1, 51}}) {
        list.ScrollToNextGroup(direction);
        EXPECT_EQ(list.ScrollPosition(), list.Layout().RectOf(header).top());
    }
}

TEST(GroupingList, InsertingAndDeletingKeepSelectionEditingAndPlace)
{
    TestList list;
    list.SetGroups({1, 100, 100}); // headers on the rows 0, 2 and 103
    list.SetSelection({1, 60, 61}, 61);
    list.PlaceRowAt(61, {0, 120});
    list.BeginLabelEdit(61);

    list.InsertEntry({1, 0}, 7);
    list.InsertGroup(0, 2);
    EXPECT_THAT(list.GetSelectedRows(), ElementsAre(4, 70, 71));
    EXPECT_EQ(list.GetEditedRow(), 71);
    EXPECT_EQ(list.GetRowRect(list.GetFocusRow()).top(), 120);

    list.DeleteEntries({71, 4, 71, 5000}); // the focused item, and the only one of its group
    EXPECT_EQ(list.Layout().GroupCount(), 3);
    EXPECT_THAT(list.GetSelectedRows(), ElementsAre(68));
    EXPECT_EQ(list.GetFocusRow(), 69);
    EXPECT_FALSE(list.IsEditingLabel());
    EXPECT_TRUE(list.viewport()->rect().contains(list.GetRowRect(69)));

    list.DeleteEntries({0, 3, list.Layout().RowOf({2, -1})});
    EXPECT_EQ(list.RowCount(), 0);
    EXPECT_EQ(list.GetFocusRow(), -1);
}

TEST(GroupingList, FingersPanPinchAndTap)
{
    TestList list;
    list.SetItemCount(500);
    ASSERT_TRUE(QTest::qWaitForWindowExposed(&list));
    QSignalSpy zoom(&list, &GroupingListView::ZoomRequested);
    QPointingDevice* screen = QTest::createTouchDevice();
    const auto touch = [&] { return QTest::touchEvent(list.viewport(), screen); };

    touch().press(0, list.GetRowRect(6).center());
    touch().release(0, list.GetRowRect(6).center());
    EXPECT_TRUE(QTest::qWaitFor([&] { return list.IsSelected(6); }));

    touch().press(0, {100, 200}).press(1, {200, 200});
    touch().move(0, {100, 200}).move(1, {230, 200});
    touch().release(0, {100, 200}).release(1, {230, 200});
    EXPECT_EQ(zoom, (QList<QVariantList>{{1}}));

    touch().press(0, {50, 350});
    touch().move(0, {50, 50});
    EXPECT_EQ(list.verticalScrollBar()->value(), 300);
    touch().release(0, {50, 50});
    EXPECT_THAT(list.GetSelectedRows(), ElementsAre(6));
    EXPECT_EQ(list.drags, 0);
}

TEST(HintSinkController, FetchesTheNewestViewFirstAndNothingThatIsFolded)
{
    std::counting_semaphore<> fetched(0), goOn(0);
    int item = -1;
    CMirellHintSinkController worker([&](int wanted) {
        item = wanted;
        fetched.release();
        goOn.acquire();
    });
    const auto next = [&](int count) { // leaves the worker inside the last one
        std::vector<int> items;
        while (std::ssize(items) < count) {
            if (item >= 0)
                goOn.release();
            fetched.acquire();
            items.push_back(item);
        }
        return items;
    };

    worker.Mailbox().PostHint({.first = 2, .last = 3, .count = 1000});
    EXPECT_THAT(next(5), ElementsAre(2, 3, 1, 0, 4));
    worker.Mailbox().PostHint({.first = 500, .last = 501, .count = 1000});
    worker.Mailbox().PostHint({.first = 90, .last = 91, .count = 1000});
    EXPECT_THAT(next(3), ElementsAre(90, 91, 92));

    TestList list;
    list.SetGroups({2, 1000, 1}, {1});
    worker.Follow(&list);
    EXPECT_THAT(next(3), ElementsAre(1, 2, 1005));
    goOn.release();
}

} // namespace
