#include "Common/Catalog/Browse/CDataManager.h"
#include "Common/Settings/COptions.h"
#include "Common/Settings/CViewerOptions.h"
#include "Products/Mirell/Chrome/CMirellDockingControlBar.h"
#include "Products/Mirell/Chrome/Commands.h"
#include "Products/Mirell/FileList/CAdvancedFileListCtrl.h"
#include "Products/Mirell/PictureView/Commands.h"
#include "Products/Mirell/Shell/Commands.h"
#include "Products/Mirell/Start/StartRequest.h"
#include "Products/Mirell/SubModes/Commands.h"
#include "Products/Mirell/SubModes/CViewerFeature.h"
#include "Products/Mirell/SubModes/CViewerLayouts.h"
#include "Products/Mirell/View/CFilmStrip.h"
#include "Products/Mirell/View/Commands.h"
#include "Products/Mirell/View/CViewMode.h"
#include "Products/Mirell/View/Viewer.h"

#include <QTemporaryDir>
#include <QTest>

#include <gmock/gmock.h>

using namespace Qt::StringLiterals;
using testing::ElementsAre;

namespace {

constexpr int LayersPane = 990001, FilterPane = 990002;

class FakePane : public CMirellDockingControlBar {
public:
    using CMirellDockingControlBar::CMirellDockingControlBar;
    void OnFirstShow() override { setWidget(new QWidget); }
};

class FakeEdit
    : public CViewerFeature
    , public IViewerSubMode {
public:
    static constexpr AppMode SubModes[] = {AppMode::Edit};

    explicit FakeEdit(IViewerHost& host)
        : CViewerFeature(host)
    {
        host.AddPane(new FakePane(LayersPane, &Frame()), {{.layouts = ViewerLayout::Edit, .isShown = true}});
        host.AddPane(new FakePane(FilterPane, &Frame()), {{.layouts = ViewerLayout::Filter, .isShown = true}});
    }

    bool CanOpen(const DirEntryRefCountPtr& entry) const override { return entry && entry->GetName() != u"no.png"; }
    void Enter(AppMode, const orv::CDIBPtr&) override { }
    void Load(const DirEntryRefCountPtr& entry) override { log << entry->GetName(); }
    void Leave() override { log << u"left"_s; }
    void ConfirmLeave(LeaveReason reason, std::function<void(bool)> then) override
    {
        asked.push_back(reason);
        answer = std::move(then);
    }
    void WhenIdle(std::function<void()> then) override { isBusy ? waiting.push_back(std::move(then)) : then(); }
    orv::CDIBPtr GetPixels() const override { return {}; }
    QWidget* Canvas() override { return canvas; }

    QWidget* canvas = new QWidget(&Frame());
    QStringList log;
    std::vector<LeaveReason> asked;
    std::function<void(bool)> answer;
    bool isBusy = false;
    std::vector<std::function<void()>> waiting;
};

class FakeMedia
    : public CModeFrameWnd
    , public IModeFrame {
public:
    using CModeFrameWnd::CModeFrameWnd;
    void CreateFrame() override { }
    AppMode GetFrameMode() const override { return AppMode::Media; }
    void TakeOver(const ModeHandOver& handOver) override { got = handOver; }
    ModeHandOver got;
};

// A View window that edits b.png, the second of four.
struct Editing {
    Editing()
    {
        JoinView();
        AddViewerFeature<FakeEdit>();
        AddMode<FakeMedia>(AppMode::Media);
        group->Add(viewer.get());
        SwitchMode(group, AppMode::Edit, {CDirRefTable({Make("a"), Make("b"), Make("c"), Make("no")}), Make("b")});
        Edit().log.clear();
    }
    ~Editing() { delete group->Get<FakeMedia>(); }

    DirEntryRefCountPtr Make(const char* name)
    {
        const QString path = folder.filePath(QString::fromLatin1(name) + u".png"_s);
        QImage picture(8, 8, QImage::Format_Grayscale8);
        picture.fill(Qt::gray);
        EXPECT_TRUE(QFile::exists(path) || picture.save(path));
        return data.GetEntryForPath(path);
    }
    FakeEdit& Edit() { return viewer->Get<FakeEdit>(); }
    void Answer(bool agrees) { std::exchange(Edit().answer, {})(agrees); }
    void Run(int command) { EXPECT_TRUE(viewer->OnCmdMsg(command, nullptr)); }
    std::string State() // "edit a b* c no"
    {
        QStringList words{!viewer->isVisible()          ? u"hidden"_s
                : viewer->GetSubMode() == AppMode::Edit ? u"edit"_s
                                                        : u"view"_s};
        for (const auto& entry : viewer->Listing().GetEntries())
            words << entry->GetName().chopped(4) + (entry == viewer->Listing().GetCurrent() ? u"*"_s : QString());
        return words.join(u' ').toStdString();
    }

    QTemporaryDir folder, catalog;
    CDataManager data{{catalog.filePath(u"Catalog"_s)}};
    std::shared_ptr<CAssociatedModes> group
        = std::make_shared<CAssociatedModes>(data, std::make_shared<orv::COptions>());
    std::unique_ptr<Viewer> viewer = std::make_unique<Viewer>(group, &group->GetOptions());
};

TEST(SubModes, ThePreviousModeIsOneKeyAwayAndSoIsThisOneThen)
{
    Editing it;
    it.Run(Cmd::ViewMode);
    it.Answer(true);
    EXPECT_EQ(it.State(), "view a b* c no");
    it.Run(Cmd::PreviousMode);
    EXPECT_EQ(it.State(), "edit a b* c no");
    it.Run(Cmd::PreviousMode);
    it.Answer(true);
    EXPECT_EQ(it.State(), "view a b* c no");
}

TEST(SubModes, EveryWayOutOfAPictureAsksFirst)
{
    using enum LeaveReason;
    using Way = std::function<void(Editing&)>;
    const auto command = [](int id) -> Way { return [id](Editing& it) { it.Run(id); }; };
    const auto files = [](CViewerListing::Placement where) -> Way {
        return [where](Editing& it) { it.viewer->Listing().OpenFiles({it.Make("x")->GetPath()}, where); };
    };
    const struct {
        Way way;
        LeaveReason reason;
        const char* after;
    } ways[] = {
        {command(Cmd::NextPicture), OtherPicture, "edit a b c* no"},
        {command(Cmd::FirstPicture), OtherPicture, "edit a* b c no"},
        {command(Cmd::LastPicture), OtherPicture, "edit a b c* no"},
        {[](Editing& it) { it.viewer->Listing().GoTo(3); }, OtherPicture, "view a b c no*"},
        {[](Editing& it) { Q_EMIT it.viewer->findChild<CFilmStrip*>()->Chosen(0); }, OtherPicture, "edit a* b c no"},
        {[](Editing& it) { it.viewer->SelectEntries(CDirRefTable({it.Make("c")})); }, OtherPicture, "edit a b c* no"},
        {[](Editing& it) { it.viewer->OnOverlayIconClicked(it.Make("a"), {}, OverlayKind::Offline, false); },
            OtherPicture, "edit a* b c no"},
        {files(CViewerListing::Placement::Replace), OtherListing, "edit x*"},
        {files(CViewerListing::Placement::AfterCurrent), OtherListing, "edit a b x* c no"},
        {[](Editing& it) {
             it.viewer->OpenFiles(CDirRefTable({it.Make("x"), it.Make("a")}), {});
         },
            OtherListing, "view x* a"},
        {[](Editing& it) { SwitchMode(it.group, AppMode::Edit, {.current = it.Make("x")}); }, OtherListing, "edit x*"},
        {command(Cmd::ClosePicture), Removed, "edit a c* no"},
        {command(Cmd::CloseAllPictures), Removed, "view"},
        {[](Editing& it) { it.viewer->OnDirEntriesDeleted(CDirRefTable({it.Make("b")})); }, FileGone, "edit a c* no"},
        {command(Cmd::ViewMode), SubMode, "view a b* c no"},
        {[](Editing& it) { it.viewer->EndSubMode(); }, SubMode, "view a b* c no"},
        {command(Cmd::MediaMode), OtherMode, "hidden"},
        {command(Cmd::LeaveView), Close, "hidden a b* c no"},
        {[](Editing& it) { EXPECT_FALSE(it.viewer->close()); }, Close, "hidden a b* c no"},
    };
    for (const auto& [way, reason, after] : ways) {
        SCOPED_TRACE(after);
        Editing it;
        for (const bool agrees : {false, true}) {
            it.Edit().asked.clear();
            way(it);
            ASSERT_THAT(it.Edit().asked, ElementsAre(reason));
            EXPECT_EQ(it.State(), "edit a b* c no");
            EXPECT_TRUE(it.Edit().log.isEmpty());
            EXPECT_EQ(bool(it.viewer->Listing().GetWanted()), reason == OtherPicture);
            it.Answer(agrees);
            EXPECT_FALSE(it.viewer->Listing().GetWanted());
        }
        EXPECT_EQ(it.State(), after);
        EXPECT_EQ(it.Edit().asked.size(), 1U) << "one question is enough";
    }
}

TEST(SubModes, WhatItCannotOpenIsPassedOverAndLeftOutOfTheStrip)
{
    Editing it;
    it.viewer->Listing().Complete(CDirRefTable({it.Make("a"), it.Make("b"), it.Make("no"), it.Make("x")}));
    CAdvancedFileListCtrl& strip = *it.viewer->findChild<CAdvancedFileListCtrl*>();
    EXPECT_EQ(strip.RowCount(), 3);
    EXPECT_EQ(it.viewer->GetEntries(EntrySource::FileList, IBrowserEntries::Which::All).GetCount(), 3);
    it.Run(Cmd::NextPicture);
    it.Answer(true);
    EXPECT_EQ(it.State(), "edit a b no x*");
    EXPECT_TRUE(strip.IsSelected(2));

    it.Run(Cmd::ViewMode);
    it.Answer(true);
    EXPECT_TRUE(strip.RowCount() == 4 && strip.IsSelected(3));
}

TEST(SubModes, ADeletionAsksOnceAndLeavesThePictureOpenUntilItIsDone)
{
    Editing it;
    it.Run(Cmd::DeletePicture);
    it.Answer(false);
    EXPECT_THAT(it.Edit().asked, ElementsAre(LeaveReason::Delete));

    const CDirRefTable b({it.Make("b")});
    it.viewer->Listing().DeleteCurrent([](auto&, auto ended) { ended(); }); // it fails
    it.Answer(true);
    it.viewer->OnDirEntriesDeleted(b); // so the answer doesn't count for what others do later
    it.Answer(false);
    EXPECT_TRUE(it.Edit().log.isEmpty() && it.viewer->Listing().IsCurrentGone());

    it.viewer->Listing().DeleteCurrent([](auto&, auto) {});
    it.Answer(true);
    it.viewer->OnDirEntriesDeleted(b);
    EXPECT_EQ(it.State(), "edit a c* no");

    it.viewer->Listing().DeleteCurrent([](auto&, auto) {});
    it.Answer(true);
    it.viewer->OnDirEntriesDeleted(CDirRefTable({it.Make("c")}));
    EXPECT_EQ(it.State(), "edit a* no") << "what Edit can't open doesn't end it";
}

TEST(SubModes, TheNewestWishWaitsForABusyOneAndTheEndCannotBeRefused)
{
    Editing it;
    it.Edit().isBusy = true;
    it.Run(Cmd::ViewMode);
    it.Run(Cmd::NextPicture);
    it.viewer->OnDirEntriesDeleted(CDirRefTable({it.Make("a")}));
    it.Edit().isBusy = false;
    for (const auto& then : it.Edit().waiting)
        then();
    it.Run(Cmd::ViewMode); // while the question is open
    it.Answer(true);
    EXPECT_EQ(it.State(), "edit b c* no");
    EXPECT_THAT(it.Edit().asked, ElementsAre(LeaveReason::OtherPicture));

    it.Edit().isBusy = true;
    it.viewer->SelectEntries(CDirRefTable({it.Make("b")}));
    it.viewer->SelectEntries(CDirRefTable({it.Make("c")})); // which is there still
    EXPECT_FALSE(it.viewer->Listing().GetWanted());
    it.Edit().isBusy = false;
    it.Edit().waiting.back()();
    EXPECT_EQ(it.State(), "edit b c* no");

    bool hasEnded = false;
    it.viewer->PrepareToEnd([&] { hasEnded = true; });
    EXPECT_FALSE(hasEnded);
    it.Answer(false);
    EXPECT_TRUE(hasEnded);
}

TEST(SubModes, EachHasItsOwnCommandsKeysAndLayout)
{
    {
        Editing it;
        Viewer& viewer = *it.viewer;
        const auto takes = [&](int id) {
            CmdUI ui{id};
            return viewer.OnCmdMsg(id, &ui);
        };
        for (const int id : {Cmd::CutPicture, Cmd::TurnPictureLeft, Cmd::MoveToFolder, Cmd::NavigatorPane, FilterPane})
            EXPECT_FALSE(takes(id)) << id;
        EXPECT_NE(viewer.Actions().FindUser(u"Ctrl+X"_s), viewer.Actions().Get(Cmd::CutPicture));
        EXPECT_TRUE(it.Edit().canvas->isVisible() && viewer.Pane(LayersPane)->isVisible());
        viewer.addDockWidget(Qt::LeftDockWidgetArea, viewer.Pane(LayersPane));

        viewer.UseLayout(ViewerLayout::Filter);
        EXPECT_TRUE(viewer.Pane(FilterPane)->isVisible() && !viewer.Pane(LayersPane)->isVisible());
        EXPECT_FALSE(viewer.findChild<CAdvancedFileListCtrl*>()->isVisible());

        viewer.SetFullScreen(true);
        it.Run(Cmd::ViewMode);
        it.Answer(true);
        viewer.SetFullScreen(false);
        EXPECT_FALSE(it.Edit().canvas->isVisible() || viewer.Pane(FilterPane)->isVisible() || takes(LayersPane));
        EXPECT_EQ(viewer.Actions().FindUser(u"Ctrl+X"_s), viewer.Actions().Get(Cmd::CutPicture));
    }
    Editing next;
    EXPECT_TRUE(next.viewer->Pane(LayersPane)->isVisible());
    EXPECT_EQ(next.viewer->dockWidgetArea(next.viewer->Pane(LayersPane)), Qt::LeftDockWidgetArea);
}

TEST(SubModes, AResetTakesAlsoThosePanesAwayThatTheOptionsRemember)
{
    Editing it;
    const auto toView = [&] {
        it.Run(Cmd::ViewMode);
        it.Answer(true);
    };
    toView();
    const QWidget& navigator = *it.viewer->Pane(Cmd::NavigatorPane);
    it.Run(Cmd::NavigatorPane);
    it.Run(Cmd::EditMode);
    toView();
    EXPECT_TRUE(navigator.isVisible());
    it.Run(Cmd::ResetViewerLayout);
    EXPECT_FALSE(navigator.isVisible());
}

TEST(SubModes, OnlyViewFillsTheWholeScreenAndItDoesSoAgain)
{
    Editing it;
    const auto& isWanted = it.viewer->GetOptions()->Get<orv::CViewerOptions>()->fullScreenMode;
    const auto isFull = [&] {
        QCoreApplication::processEvents();
        return it.viewer->isFullScreen();
    };
    it.Run(Cmd::ViewMode);
    it.Answer(true);
    EXPECT_FALSE(isFull());
    it.viewer->SetFullScreen(true);
    it.Run(Cmd::EditMode);
    EXPECT_TRUE(!isFull() && isWanted);
    it.Run(Cmd::ViewMode);
    it.Answer(true);
    EXPECT_TRUE(isFull() && isWanted);

    it.Run(Cmd::MediaMode);
    SwitchMode(it.group, AppMode::Edit, {.current = it.Make("c")});
    EXPECT_FALSE(isFull());
    it.Run(Cmd::ViewMode);
    it.Answer(true);
    EXPECT_TRUE(isFull());
}

TEST(SubModes, AnotherModeGetsThePictureAndEditGoesBackToWhereItCameFrom)
{
    Editing it;
    it.Run(Cmd::MediaMode);
    it.Answer(true);
    const FakeMedia& media = *it.group->Get<FakeMedia>();
    EXPECT_TRUE(media.isVisible() && media.got.isNew && media.got.current == it.Make("b"));

    SwitchMode(it.group, AppMode::Edit, {.current = it.Make("c")});
    EXPECT_EQ(it.State(), "edit c*");
    EXPECT_FALSE(media.isVisible());
    it.viewer->EndSubMode();
    it.Answer(true);
    EXPECT_TRUE(media.isVisible() && !media.got.isNew && media.got.current == it.Make("c"));

    SwitchMode(it.group, AppMode::View, {.current = it.Make("b")});
    EXPECT_FALSE(media.isVisible());
    it.viewer->Get<CViewMode>().TakeKey({QEvent::KeyPress, Qt::Key_Return, Qt::NoModifier});
    EXPECT_TRUE(media.isVisible() && media.got.current == it.Make("b"));
}

} // namespace
