#include "Common/Catalog/Browse/CDataManager.h"
#include "Common/Settings/COptions.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/Chrome/CMirellDockingControlBar.h"
#include "Products/Mirell/Chrome/CMirellToolBar.h"
#include "Products/Mirell/Chrome/CModeFrameWnd.h"
#include "Products/Mirell/Chrome/CNamedKeys.h"
#include "Products/Mirell/Chrome/Commands.h"
#include "Products/Mirell/Chrome/CORVKeyboardCustomize.h"
#include "Products/Mirell/Chrome/CTabbedMiniFrames.h"
#include "Products/Mirell/Chrome/ModePlacement.h"
#include "Products/Mirell/FileList/Commands.h"
#include "Products/Mirell/Shell/Commands.h"
#include "Products/Mirell/Shell/ModeRegistry.h"
#include "Products/Mirell/Trees/Commands.h"

#include <QAction>
#include <QApplication>
#include <QKeySequenceEdit>
#include <QLineEdit>
#include <QPointer>
#include <QPushButton>
#include <QResizeEvent>
#include <QTest>
#include <QTreeWidget>

#include <gmock/gmock.h>

namespace {

class SamplePane : public CMirellDockingControlBar {
public:
    using CMirellDockingControlBar::CMirellDockingControlBar;

protected:
    void OnFirstShow() override { setWidget(new QLineEdit); }
};

constexpr int Left = Cmd::FoldersPane, OtherLeft = Cmd::CatalogPane, Right = Cmd::PropertiesPane;

// Two panes on the left, as tabs, and one on the right.
class SampleFrame : public CModeFrameWnd {
public:
    explicit SampleFrame(const std::shared_ptr<CAssociatedModes>& group = nullptr, orv::COptions* options = nullptr)
        : CModeFrameWnd(group, options)
    {
        On(
            Cmd::SelectAll, [] {}, [this](CmdUI& ui) { ui.text = text; });
        Activate();
        show();
    }

    using CModeFrameWnd::AddPane;
    using CModeFrameWnd::On;

    QString text;
    CMirellToolBar* bar = nullptr;

protected:
    void CreateFrame() override
    {
        bar = AddToolBar(1044, {Cmd::SelectAll, 0, Left});
        setCentralWidget(new QLineEdit);
        for (const int id : {Left, OtherLeft, Right})
            AddPane(new SamplePane(984, id, this), id == Right ? Qt::RightDockWidgetArea : Qt::LeftDockWidgetArea);
        tabifyDockWidget(Pane(Left), Pane(OtherLeft));
        ShowSideButtons();
    }
};

QList<int> Shown(const SampleFrame& frame)
{
    QList<int> shown;
    for (const CMirellDockingControlBar* pane : frame.Panes())
        if (!pane->isHidden())
            shown.append(pane->ControlId());
    return shown;
}

TEST(Frame, HidesThePanesOfASideAndBringsThoseBackAfterARestart)
{
    constexpr int hideLeft = Cmd::LeftPanes;
    QByteArray layout;
    {
        SampleFrame frame;
        frame.Pane(OtherLeft)->hide();
        frame.OnCmdMsg(hideLeft, nullptr);
        EXPECT_EQ(Shown(frame), QList<int>({Right}));
        frame.Pane(Right)->SetAutoHide(true);
        layout = frame.SaveLayout();
    }
    SampleFrame frame;
    ASSERT_TRUE(frame.LoadLayout(layout));
    EXPECT_TRUE(frame.Pane(Right)->IsAutoHide());
    EXPECT_EQ(Shown(frame), QList<int>());
    frame.OnCmdMsg(hideLeft, nullptr);
    EXPECT_EQ(Shown(frame), QList<int>({Left}));

    EXPECT_FALSE(frame.LoadLayout(layout.left(20)));
    EXPECT_EQ(Shown(frame), QList<int>({Left})); // a damaged one changes nothing
}

TEST(Frame, PanesHaveRoomForLargerTexts)
{
    const QFont usual = QApplication::font();
    QFont font = usual;
    font.setPixelSize(13);
    QApplication::setFont(font);
    {
        SampleFrame frame;
        QTest::qWait(50);
        frame.resizeDocks({frame.Pane(Left)}, {260}, Qt::Horizontal);
        const auto width = [&] { return std::max(frame.Pane(Left)->width(), frame.Pane(OtherLeft)->width()); };
        ASSERT_TRUE(QTest::qWaitFor([&] { return width() == 260; }));
        const QByteArray first = frame.SaveLayout();
        font.setPixelSize(15);
        QApplication::setFont(font);
        EXPECT_TRUE(QTest::qWaitFor([&] { return width() == 300; }));
        for (const int size : {13, 15}) { // smaller texts have room, too, and the same ones again need no more
            font.setPixelSize(size);
            QApplication::setFont(font);
            QTest::qWait(50);
            EXPECT_EQ(width(), 300);
        }
        frame.LoadLayout(first);
        EXPECT_TRUE(QTest::qWaitFor([&] { return width() == 300; }));
        frame.LoadLayout(frame.SaveLayout());
        QTest::qWait(50);
        EXPECT_EQ(width(), 300);
    }
    QApplication::setFont(usual);
}

// The program had a new pane, and could no longer be started.
TEST(Frame, ANewPaneJoinsTheStoredLayoutOfAMaximisedWindow)
{
    constexpr QSize Large(1400, 900);
    SampleFrame before;
    before.resize(Large);
    const QByteArray layout = before.SaveLayout();
    SampleFrame frame;
    frame.hide();
    frame.resize(400, 300);
    frame.setWindowState(Qt::WindowMaximized);
    frame.AddPane(new SamplePane(984, Cmd::FavoritesPane, &frame), {Qt::LeftDockWidgetArea, Left});
    ASSERT_TRUE(frame.LoadLayout(layout));
    frame.show();
    frame.resize(Large);
    QTest::qWait(50);
    EXPECT_THAT(Shown(frame), testing::Contains(Cmd::FavoritesPane));
    EXPECT_TRUE(frame.tabifiedDockWidgets(frame.Pane(Left)).contains(frame.Pane(Cmd::FavoritesPane)));
}

// They covered each other on a laptop's screen.
TEST(Frame, PanesThatDoNotFitAboveEachOtherAreTabsUntilThereIsRoom)
{
    constexpr int third = Cmd::FavoritesPane;
    SampleFrame frame;
    frame.resize(1100, 600);
    frame.AddPane(
        new SamplePane(984, third, &frame), PanePlace{.side = Qt::RightDockWidgetArea, .state = PanePlace::Closed});
    frame.OnCmdMsg(third, nullptr);
    EXPECT_TRUE(frame.tabifiedDockWidgets(frame.Pane(Right)).isEmpty()); // there is room

    frame.Pane(third)->hide();
    for (const int pane : {Right, third})
        frame.Pane(pane)->widget()->setMinimumHeight(300);
    frame.OnCmdMsg(third, nullptr);
    EXPECT_TRUE(frame.tabifiedDockWidgets(frame.Pane(Right)).contains(frame.Pane(third)));
    EXPECT_TRUE(QTest::qWaitFor([&] { return !frame.Pane(third)->visibleRegion().isEmpty(); }));
    const QByteArray layout = frame.SaveLayout();

    const auto areTabs = [](const SampleFrame& of) { return !of.tabifiedDockWidgets(of.Pane(Right)).isEmpty(); };
    frame.resize(1100, 900);
    EXPECT_TRUE(QTest::qWaitFor([&] { return !areTabs(frame) && frame.Pane(third)->y() > frame.Pane(Right)->y(); }));

    // The stored layout doesn't know the next screen.
    for (const QByteArray& stored : {layout, frame.SaveLayout()}) {
        SampleFrame next;
        next.hide();
        next.AddPane(new SamplePane(984, third, &next), PanePlace{.side = Qt::RightDockWidgetArea});
        for (const int pane : {Right, third}) {
            next.Pane(pane)->EnsureContent();
            next.Pane(pane)->widget()->setMinimumHeight(300);
        }
        ASSERT_TRUE(next.LoadLayout(stored));
        next.resize(1100, 600);
        next.show();
        EXPECT_TRUE(QTest::qWaitFor([&] { return areTabs(next); }));
        next.resize(1100, 900);
        EXPECT_TRUE(QTest::qWaitFor([&] { return !areTabs(next) && next.Pane(third)->y() > next.Pane(Right)->y(); }));
    }
}

// The panes that one sees floating.
QList<int> Floating(const SampleFrame& frame)
{
    QList<int> floating;
    for (const CMirellDockingControlBar* pane : frame.Panes())
        if (pane->isFloating() && pane->isVisible())
            floating.append(pane->ControlId());
    return floating;
}

bool Floats(const SampleFrame& frame, const QList<int>& panes)
{
    return QTest::qWaitFor([&] { return Floating(frame) == panes; });
}

TEST(Frame, FloatingPanesShareAWindowWhichIsStoredAndDocksAsAWhole)
{
    QByteArray layout;
    {
        SampleFrame frame;
        for (const int id : {Left, Right})
            frame.Pane(id)->setFloating(true);
        frame.Pane(Left)->setGeometry(300, 200, 250, 300);
        CTabbedMiniFrames::Of(frame).Join(*frame.Pane(Right), *frame.Pane(Left));
        EXPECT_TRUE(Floats(frame, {Right}));
        EXPECT_EQ(frame.Pane(Right)->pos(), QPoint(300, 200));
        frame.Pane(Right)->move(400, 100);
        frame.OnCmdMsg(Left, nullptr);
        EXPECT_TRUE(Floats(frame, {Left}));
        EXPECT_EQ(frame.Pane(Left)->pos(), QPoint(400, 100));
        layout = frame.SaveLayout();
    }
    for (const bool isClosed : {true, false}) {
        SampleFrame frame;
        frame.hide();
        ASSERT_TRUE(frame.LoadLayout(layout));
        EXPECT_TRUE(Floats(frame, {}));
        frame.show();
        EXPECT_TRUE(Floats(frame, {Left}));
        if (isClosed) {
            frame.Pane(Left)->close();
            EXPECT_TRUE(Floats(frame, {Right}));
        } else {
            frame.Pane(Left)->setFloating(false);
            EXPECT_TRUE(QTest::qWaitFor(
                [&] { return frame.tabifiedDockWidgets(frame.Pane(Left)).contains(frame.Pane(Right)); }));
            EXPECT_EQ(Shown(frame).size(), 3);
        }
    }
}

// Qt itself did this once.
// It was stored there, and covered the menus at the next start.
TEST(Frame, AFloatingPaneThatSeemsToBeInTheCornerGetsItsPlaceBack)
{
    SampleFrame frame;
    frame.Pane(Left)->setFloating(true);
    frame.Pane(Left)->move(300, 200);
    frame.Pane(Left)->hide();
    frame.Pane(Left)->show();
    frame.Pane(Left)->move(0, 0); // as Qt believes on a busy machine
    EXPECT_TRUE(QTest::qWaitFor([&] { return frame.Pane(Left)->pos() == QPoint(300, 200); }));
}

TEST(Frame, AFloatingPaneThatIsOpenedAgainLeavesTheCaptionOfAnotherInSight)
{
    SampleFrame frame;
    for (const int id : {Left, Right}) {
        frame.Pane(Left)->hide();
        frame.Pane(id)->setFloating(true);
        frame.Pane(id)->setGeometry(300, 200, 250, 300);
    }
    frame.Pane(Left)->ShowAndActivate();
    EXPECT_TRUE(Floats(frame, {Left, Right}));
    EXPECT_EQ(frame.Pane(Right)->pos(), QPoint(300, 200));
    EXPECT_GE(frame.Pane(Left)->y(), 220);
}

TEST(Frame, ALayoutWithPanesThatQtPutTogetherLosesNone)
{
    QByteArray layout;
    {
        SampleFrame frame;
        frame.setDockOptions(frame.dockOptions() | QMainWindow::GroupedDragging);
        frame.Pane(Left)->setFloating(true);
        frame.Pane(Left)->setGeometry(300, 200, 250, 300);
        frame.Pane(Right)->setFloating(true);
        frame.Pane(Right)->move(350, 210);
        EXPECT_TRUE(Floats(frame, {Left, Right}));
        QCoreApplication::processEvents();
        const auto send = [&](QEvent::Type type, QPoint at) {
            QMouseEvent event(type, at, frame.Pane(Right)->pos() + at, Qt::LeftButton, Qt::LeftButton, Qt::NoModifier);
            QCoreApplication::sendEvent(frame.Pane(Right), &event);
        };
        send(QEvent::MouseButtonPress, {60, 14});
        send(QEvent::MouseMove, {90, 14});
        send(QEvent::MouseButtonRelease, {60, 14});
        ASSERT_EQ(frame.Pane(Left)->parentWidget(), frame.Pane(Right)->parentWidget());
        ASSERT_NE(frame.Pane(Left)->parentWidget(), &frame);
        layout = frame.SaveLayout();
    }
    SampleFrame frame;
    frame.hide();
    frame.resize(400, 300);
    frame.setWindowState(Qt::WindowMaximized);
    ASSERT_TRUE(frame.LoadLayout(layout));
    frame.show();
    frame.resize(1400, 900);
    QTest::qWait(50);
    EXPECT_EQ(Shown(frame).size(), 3);
    EXPECT_TRUE(QTest::qWaitFor([&] { return Floating(frame).size() == 1; }));
    for (const int id : {Left, Right, Left}) {
        frame.Pane(id)->ShowAndActivate();
        EXPECT_TRUE(Floats(frame, {id}));
    }
}

TEST(Frame, KeepsTheKeysThatPeopleChose)
{
    constexpr int manageMenu = 2;
    SampleFrame frame;
    frame.Actions().LoadShortcuts(manageMenu);
    EXPECT_TRUE(frame.Actions().GetChangedShortcuts(manageMenu).isEmpty());
    frame.Actions().SetShortcuts(Cmd::SelectAll, {QKeySequence(QStringLiteral("Ctrl+J"))});
    frame.Actions().SetShortcuts(Cmd::Copy, {});
    const QStringList changed = frame.Actions().GetChangedShortcuts(manageMenu);
    EXPECT_EQ(changed.size(), 2);

    SampleFrame next;
    next.Actions().LoadShortcuts(manageMenu, changed);
    EXPECT_EQ(next.Actions().Get(Cmd::SelectAll)->shortcut(), QKeySequence(QStringLiteral("Ctrl+J")));
    EXPECT_TRUE(next.Actions().Get(Cmd::Copy)->shortcuts().isEmpty());
    EXPECT_EQ(next.Actions().GetChangedShortcuts(manageMenu).size(), 2);
}

TEST(Frame, KeysGoFromCommandsToOtherProgramsAndBack)
{
    class ProgramKeys final : public CNamedKeys {
    public:
        explicit ProgramKeys(CModeFrameWnd& frame)
            : CNamedKeys(frame, 984)
        {
        }
        int started = 0;

    private:
        [[nodiscard]] QStringList GetNames() const override { return {"Editor"}; }
        [[nodiscard]] Keys Load() const override { return {{"Editor", QKeySequence("Ctrl+4")}}; }
        bool Save(const QString& /*name*/, const QKeySequence& /*keys*/) override { return true; }
        void Run(const QString& /*name*/) override { ++started; }
    };
    SampleFrame frame;
    ASSERT_TRUE(QTest::qWaitForWindowActive(&frame));
    int copied = 0;
    frame.On(Cmd::Copy, [&copied] { ++copied; });
    ProgramKeys keys(frame);
    const auto press = [&frame](bool areTheCommands) {
        frame.Actions().SetShortcuts(Cmd::Copy, areTheCommands ? QList{QKeySequence("Ctrl+4")} : QList<QKeySequence>());
        QEvent activated(QEvent::WindowActivate); // the dialog with the keys has closed
        QApplication::sendEvent(&frame, &activated);
        QTest::keyClick(&frame, Qt::Key_4, Qt::ControlModifier);
    };
    press(true);
    EXPECT_EQ(std::pair(copied, keys.started), std::pair(1, 0));
    press(false);
    EXPECT_EQ(std::pair(copied, keys.started), std::pair(1, 1));
    press(true);
    EXPECT_EQ(std::pair(copied, keys.started), std::pair(2, 1));
}

TEST(Frame, ACommandThatGetsItsUsualKeysBackTakesThemFromOthers)
{
    SampleFrame frame;
    CORVKeyboardCustomize page(frame.Actions(), 2);
    QKeySequence kept("Ctrl+A");
    const auto keep = [&kept](const QKeySequence& keys) {
        kept = keys;
        return true;
    };
    page.AddOthers("Other programs", {{"Editor", kept, keep}}, nullptr);
    const auto buttons = page.findChildren<QPushButton*>();
    (*std::ranges::find(buttons, orv::Str(119007, "Reset all keys"), &QPushButton::text))->click();
    page.Apply();
    EXPECT_EQ(kept, QKeySequence());
}

TEST(Frame, KeysOfACommandThatIsAwayJustNowAreTakenFromIt)
{
    SampleFrame frame;
    constexpr int away = Cmd::Copy; // nobody takes it
    frame.Actions().SetShortcuts(away, {QKeySequence("Ctrl+4"), QKeySequence("Ctrl+5")});
    CORVKeyboardCustomize page(frame.Actions(), 2);
    auto* const list = page.findChild<QTreeWidget*>();
    list->setCurrentItem(list->findItems(CommandName(Cmd::SelectAll), Qt::MatchRecursive).value(0));
    QTest::keyClick(page.findChild<QKeySequenceEdit*>(), Qt::Key_4, Qt::ControlModifier);
    const auto buttons = page.findChildren<QPushButton*>();
    (*std::ranges::find(buttons, orv::Str(119001, "Assign"), &QPushButton::text))->click();
    page.Apply();
    EXPECT_EQ(frame.Actions().Get(away)->shortcuts(), QList{QKeySequence("Ctrl+5")});
    EXPECT_EQ(frame.Actions().FindUser(QKeySequence("Ctrl+4")), frame.Actions().Get(Cmd::SelectAll));
}

TEST(Frame, KeysCanBeRemovedWhileThoseOfTheCatalogStillArrive)
{
    SampleFrame frame;
    frame.Actions().SetShortcuts(Cmd::SelectAll, {QKeySequence("Ctrl+4"), QKeySequence("Ctrl+5")});
    CORVKeyboardCustomize page(frame.Actions(), 2);
    auto* const list = page.findChild<QTreeWidget*>();
    list->setCurrentItem(list->findItems(CommandName(Cmd::SelectAll), Qt::MatchRecursive).value(0));
    QTimer::singleShot(0, [&page] { // in the menu that asks which of the two
        std::vector<CORVKeyboardCustomize::Other> categories;
        for (int i = 0; i < 1000; ++i)
            categories.push_back({QString::number(i), QKeySequence(Qt::CTRL | Qt::Key(0x4E00 + i)), {}});
        page.AddOthers("Categories", categories, nullptr);
        QTest::keyClick(QApplication::activePopupWidget(), Qt::Key_Down);
        QTest::keyClick(QApplication::activePopupWidget(), Qt::Key_Return);
    });
    const auto buttons = page.findChildren<QPushButton*>();
    (*std::ranges::find(buttons, orv::Str(119002, "Remove"), &QPushButton::text))->click();
    page.Apply();
    EXPECT_EQ(frame.Actions().Get(Cmd::SelectAll)->shortcuts(), QList{QKeySequence("Ctrl+5")});
}

TEST(Frame, OnlyWhatIsLookedForIsShownAlsoOfCategoriesThatArriveLater)
{
    SampleFrame frame;
    CORVKeyboardCustomize page(frame.Actions(), 2);
    page.findChild<QLineEdit*>()->setText("holi");
    page.AddOthers("Categories", {{"Family", {}, {}}, {"Holidays", {}, {}}}, nullptr);
    const auto isHidden = [&](const char* name) {
        return page.findChild<QTreeWidget*>()->findItems(name, Qt::MatchRecursive).value(0)->isHidden();
    };
    EXPECT_TRUE(isHidden("Family"));
    EXPECT_FALSE(isHidden("Holidays"));
}

TEST(Frame, ManyPanesAllBecomeTabsAlsoBelow)
{
    constexpr int below = 13, last = 14;
    constexpr QSize large(1366, 3000), small(1366, 768);
    SampleFrame frame;
    frame.resize(large);
    for (int id = 1; id <= last; ++id) {
        frame.AddPane(new SamplePane(984, id, &frame), id < below ? Qt::LeftDockWidgetArea : Qt::BottomDockWidgetArea);
        frame.Pane(id)->EnsureContent();
        frame.Pane(id)->widget()->setMinimumHeight(id < below ? 100 : 220);
    }
    frame.splitDockWidget(frame.Pane(below), frame.Pane(last), Qt::Vertical);
    const auto fits = [&] { return frame.layout()->minimumSize().height() <= small.height(); };
    EXPECT_TRUE(QTest::qWaitFor([&] { return !fits(); }));
    frame.resize(small);
    EXPECT_TRUE(QTest::qWaitFor(fits));
    frame.resize(large);
    EXPECT_TRUE(QTest::qWaitFor([&] {
        return std::ranges::all_of(frame.Panes(),
            [&](auto* pane) { return pane->ControlId() > last || frame.tabifiedDockWidgets(pane).isEmpty(); });
    }));
}

TEST(Frame, ACommandIsNamedForWhatItMeansNow)
{
    SampleFrame frame;
    const QAction* command = frame.Actions().Get(Cmd::SelectAll);
    const QString usual = command->text();
    frame.text = QStringLiteral("Select the rest");
    frame.Actions().UpdateUI();
    EXPECT_EQ(command->text(), frame.text);
    frame.text.clear();
    frame.Actions().UpdateUI();
    EXPECT_EQ(command->text(), usual);
}

// Both come at once to a busy program: what the click selected isn't told yet.
TEST(Frame, AKeyRightAfterAClickReachesTheCommandThatTheClickAllows)
{
    SampleFrame frame;
    bool isSelected = false;
    int done = 0;
    frame.On(
        Cmd::Copy, [&] { ++done; }, [&](CmdUI& ui) { ui.enabled = isSelected; });
    frame.Actions().SetShortcuts(Cmd::Copy, {QKeySequence(QStringLiteral("Ctrl+4"))});
    ASSERT_TRUE(QTest::qWaitForWindowActive(&frame));
    QTest::qWait(100); // for the updates that a new window causes
    isSelected = true;
    QTest::keyClick(&frame, Qt::Key_4, Qt::ControlModifier);
    EXPECT_EQ(done, 1);
}

class PlainFrame : public CModeFrameWnd {
public:
    using CModeFrameWnd::CModeFrameWnd;

protected:
    void CreateFrame() override { }
};

TEST(Frame, AFixedButtonThatPeopleChooseElsewhereComesBackToItsPlace)
{
    SampleFrame frame;
    const auto action = [&frame](int command) { return frame.Actions().Get(command); };
    const QList<QAction*> fixed{action(OtherLeft), action(Right), action(Cmd::Help)};
    frame.bar->addActions(fixed);
    const auto order = [&frame] {
        QList<QAction*> shown = frame.bar->actions();
        shown.removeIf([](QAction* one) { return one->isSeparator() || !one->isVisible(); });
        return shown;
    };
    const QList<QAction*> before = order();
    frame.bar->SetCommands({Right, Left, OtherLeft});
    EXPECT_EQ(frame.bar->actions().indexOf(fixed[1]), 0);
    frame.bar->SetCommands(frame.bar->GetUsualCommands());
    EXPECT_EQ(order(), before);
}

TEST(ModeRegistry, OptionsStayUntilTheLastWindowHasGone)
{
    CDataManager data{{}};
    ModeRegistry modes;
    auto options = std::make_shared<orv::COptions>();
    const std::weak_ptr<orv::COptions> watched = options;
    const QPointer<PlainFrame> frame = modes.CreateGroup<PlainFrame>(data, std::move(options), AppMode::Manage);
    modes.CloseGroup(frame);
    EXPECT_FALSE(watched.expired());
    QCoreApplication::sendPostedEvents(nullptr, QEvent::DeferredDelete);
    EXPECT_FALSE(frame);
    EXPECT_TRUE(watched.expired());
}

// The desktop gives a hidden window another size, which may come before the window is stored.
TEST(ModeRegistry, AWindowThatIsClosedRightAfterAChangeOfTheModeIsStoredAsItWasSeenLast)
{
    CDataManager data{{}};
    ModeRegistry modes;
    auto* const frame = modes.CreateGroup<SampleFrame>(data, std::make_shared<orv::COptions>(), AppMode::Manage);
    frame->setWindowState(Qt::WindowMaximized);
    ASSERT_TRUE(QTest::qWaitFor([&] { return frame->isMaximized(); }));
    HideFrame(*frame);
    frame->show();
    frame->Pane(Left)->raise();
    modes.CloseGroup(frame);
    QResizeEvent fromDesktop({600, 400}, frame->size());
    QCoreApplication::sendEvent(frame, &fromDesktop);

    SampleFrame next;
    ASSERT_TRUE(next.LoadLayout(frame->SaveLayout()));
    EXPECT_TRUE(QTest::qWaitFor([&] { return !next.Pane(Left)->visibleRegion().isEmpty(); }));
}

} // namespace
