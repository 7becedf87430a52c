#include "Common/Catalog/Browse/CDataManager.h"
#include "Common/Catalog/Browse/CScanPause.h"
#include "Common/Catalog/Browse/HostSettings.h"
#include "Common/Catalog/Model/CCollectionHelper.h"
#include "Common/Catalog/Model/CDatabaseAccess.h"
#include "Common/Platform/ContainedFiles.h"
#include "Common/RImage/View/CPageLoader.h"
#include "Common/Settings/CFileListOptions.h"
#include "Common/Settings/COptions.h"
#include "Common/ThemeLib/LongWork.h"
#include "Common/ThemeLib/MirellMessageBox.h"
#include "Products/Mirell/App/Features.h"
#include "Products/Mirell/CatalogItems/CatalogTreeItem.h"
#include "Products/Mirell/CatalogPanes/Commands.h"
#include "Products/Mirell/Chrome/CMirellDockingControlBar.h"
#include "Products/Mirell/Chrome/CMirellStatusBar.h"
#include "Products/Mirell/Chrome/CMirellStatusBarAnimation.h"
#include "Products/Mirell/Chrome/Commands.h"
#include "Products/Mirell/Compare/CImageComparator.h"
#include "Products/Mirell/Controls/CCutWatch.h"
#include "Products/Mirell/FileList/CAdvancedFileListCtrl.h"
#include "Products/Mirell/FileList/CFileListController.h"
#include "Products/Mirell/FileList/Commands.h"
#include "Products/Mirell/FileOperations/CFileOperation.h"
#include "Products/Mirell/FileOperations/CMyDropTargetHandler.h"
#include "Products/Mirell/FolderPanes/Commands.h"
#include "Products/Mirell/Indexing/Wizard/CCatalogScan.h"
#include "Products/Mirell/Manage/CBrowser.h"
#include "Products/Mirell/Manage/Commands.h"
#include "Products/Mirell/PictureView/CPreviewCtrl.h"
#include "Products/Mirell/Preview/Commands.h"
#include "Products/Mirell/Search/Commands.h"
#include "Products/Mirell/SearchRules/SavedSearch.h"
#include "Products/Mirell/Shell/Broadcasts.h"
#include "Products/Mirell/Shell/Commands.h"
#include "Products/Mirell/Shell/ModeRegistry.h"
#include "Products/Mirell/Tests/TestPictures.h"
#include "Products/Mirell/Trees/Commands.h"
#include "Products/Mirell/View/Viewer.h"
#include "Products/Mirell/ViewFilter/CViewFilter.h"

#include <QCheckBox>
#include <QClipboard>
#include <QDialog>
#include <QLineEdit>
#include <QMenu>
#include <QMimeData>
#include <QPushButton>
#include <QTest>
#include <QTimer>
#include <QToolButton>
#include <QTreeWidget>

#include <semaphore>

using namespace Qt::StringLiterals;

namespace {

// The whole Manage window, on a catalog of its own.
class Browser : public testing::Test {
protected:
    void SetUp() override
    {
        JoinFeatures();
        Open();
    }
    void TearDown() override { Close(); }

    void Open()
    {
        m_window = m_modes.CreateGroup<CBrowser>(m_data, std::make_shared<orv::COptions>(), AppMode::Manage);
        m_window->Activate();
        m_window->show();
        m_window->OpenStartFolder(Entry({}));
        ASSERT_TRUE(Shows({"Holidays", "blue.jpg", "green.jpg", "red.jpg"}));
    }
    void Close()
    {
        m_modes.CloseGroup(m_window);
        QCoreApplication::sendPostedEvents(nullptr, QEvent::DeferredDelete);
    }

    DirEntryRefCountPtr Entry(const QString& name) { return m_data.GetEntryForPath(m_pictures.Path(name)); }
    void Select(const QStringList& names)
    {
        CDirRefTable entries;
        for (const QString& name : names)
            entries.Add(Entry(name));
        Run(Cmd::SelectNothing);
        m_window->SelectEntries(entries);
    }
    QStringList Names(IBrowser::Which which)
    {
        QStringList names;
        for (const auto& entry : m_window->GetEntries(EntrySource::FileList, which))
            names.append(entry->GetName());
        return names;
    }
    bool Shows(const QStringList& names)
    {
        return QTest::qWaitFor(
            [&] { return !m_window->GetViewFilter()->IsBrowsing() && Names(IBrowser::Which::All) == names; }, 20'000);
    }
    void ShowCollection()
    {
        CDBCollectionRec best;
        best.NAME = u"Best"_s;
        ASSERT_TRUE(m_data.GetCollectionHelper()->CreateCollection(0, best));
        ASSERT_TRUE(m_data.GetCollectionHelper()->AssignEntries(
            best.COL_ID, CDirRefTable({Entry("red.jpg"), Entry("blue.jpg")})));
        m_window->OnCollectionsSelected({{best.COL_ID, best.NAME}});
        ASSERT_TRUE(Shows({"blue.jpg", "red.jpg"}));
    }
    void Run(int command) { EXPECT_TRUE(m_window->OnCmdMsg(command, nullptr)) << command; }
    bool IsEnabled(int command)
    {
        CmdUI ui{command};
        return m_window->OnCmdMsg(command, &ui) && ui.enabled;
    }

    // As soon as a question is open.
    void WhenAsked(const std::function<void(QDialog&)>& answer)
    {
        QTimer::singleShot(10, m_window, [=, this] {
            auto* const question = qobject_cast<QDialog*>(QApplication::activeModalWidget());
            question ? answer(*question) : WhenAsked(answer);
        });
    }

    TestPictures m_pictures;
    QTemporaryDir m_catalog;
    CDataManager m_data{{m_catalog.filePath(u"Catalog"_s)}};
    ModeRegistry m_modes;
    CBrowser* m_window = nullptr;
};

TEST_F(Browser, CommandsFollowTheSelectionAndTheClipboard)
{
    constexpr int remove = Cmd::Delete, copyPicture = Cmd::CopyPicture, paste = Cmd::Paste,
                  pasteInto = Cmd::PasteIntoFolder, open = Cmd::OpenFolder, turn = Cmd::TurnRight,
                  caption = Cmd::Caption;
    const struct {
        QStringList selected;
        bool isCopied;
        QList<int> enabled;
    } cases[] = {
        {{}, false, {}},
        {{"red.jpg"}, false, {remove, copyPicture, turn, caption}},
        {{"red.jpg", "blue.jpg"}, true, {remove, paste, turn, caption}},
        {{"Holidays"}, false, {remove, open}},
        {{"Holidays"}, true, {remove, paste, pasteInto, open}},
    };
    for (const auto& [selected, isCopied, enabled] : cases) {
        QApplication::clipboard()->setMimeData(
            isCopied ? MakeFileMimeData(CDirRefTable({Entry(u"green.jpg"_s)})).release() : new QMimeData);
        LookAtClipboard();
        Select(selected);
        for (const int command : {remove, copyPicture, paste, pasteInto, open, turn, caption})
            EXPECT_EQ(IsEnabled(command), enabled.contains(command)) << command << qPrintable(selected.join(u' '));
    }
}

TEST_F(Browser, WhatIsWriteProtectedOrKeptOutOfTheCatalogIsNotOffered)
{
    constexpr int rate = Cmd::Rate3, label = Cmd::LabelYellow, tag = Cmd::Tag, caption = Cmd::Caption,
                  turn = Cmd::TurnRight, upright = Cmd::StoreUpright;
    const auto enabled = [&](const QStringList& selected) {
        Select(selected);
        QList<int> commands{rate, label, tag, caption, turn, upright};
        commands.removeIf([&](int command) { return !IsEnabled(command); });
        return commands;
    };
    ASSERT_TRUE(Entry(u"red.jpg"_s)->SetReadOnly(true));
    ASSERT_TRUE(Entry(u"red.jpg"_s)->Exists(true)); // commands go by what has been looked at
    EXPECT_EQ(enabled({"red.jpg"}), QList({rate, label, tag, caption}));
    EXPECT_EQ(enabled({"red.jpg", "blue.jpg"}), QList({rate, label, tag, caption, turn, upright}));
    EXPECT_EQ(enabled({"Holidays"}), QList({rate, label}));

    ASSERT_TRUE(Entry({})->SetExclusionState(true));
    Select({"blue.jpg"});
    m_window->Refresh();
    EXPECT_TRUE(QTest::qWaitFor([&] { return !IsEnabled(rate); }, 20'000));
    EXPECT_EQ(enabled({"blue.jpg"}), QList({turn, upright}));
}

TEST_F(Browser, EveryCommandOfItsMenusHasANameAndALetterOfItsOwn)
{
    for (const auto& [command, menu] : m_window->Actions().GetMenuCommands(2))
        EXPECT_FALSE(m_window->Actions().Get(command)->text().isEmpty()) << command;
    for (const QString& list : GetMenuLists())
        if (!list.startsWith(u"Task") && list != u"Keys") // those open as no menu
            m_window->Actions().MakeMenu(list, m_window);
    m_window->OpenSelectionInViewer(CDirRefTable({Entry(u"green.jpg"_s)}), 0);
    for (QMenu* menu : m_window->findChildren<QMenu*>() + m_window->GetGroup()->Get<Viewer>()->findChildren<QMenu*>()) {
        Q_EMIT menu->aboutToShow(); // gives the others what is left
        QSet<QKeySequence> letters;
        for (const QAction* action : menu->actions()) {
            const QKeySequence letter = QKeySequence::mnemonic(action->text());
            if (!action->isVisible() || letter.isEmpty())
                continue;
            EXPECT_FALSE(letters.contains(letter)) << qPrintable(menu->title() + u' ' + action->text());
            letters.insert(letter);
        }
    }
}

TEST_F(Browser, NoCommandIsTakenTwice)
{
    for (CMirellDockingControlBar* pane : m_window->Panes())
        pane->EnsureContent();
    Run(Cmd::ViewMode);
    EXPECT_THAT(CommandTarget::GetTakenTwice(), testing::IsEmpty());
}

TEST_F(Browser, FileCommandsNeverFallThroughToTheList)
{
    Select({"red.jpg"});
    ASSERT_TRUE(QTest::qWaitForWindowActive(m_window));
    Run(Cmd::GoToSearch);
    const auto boxes = m_window->Pane(Cmd::SearchPane)->findChildren<QCheckBox*>();
    const auto box = std::ranges::find_if(boxes, &QWidget::isVisible);
    ASSERT_NE(box, boxes.end());
    (*box)->setFocus();
    ASSERT_EQ(m_window->GetActivePane(), FocusPaneId::Search);

    bool wasAsked = false;
    WhenAsked([&](QDialog& question) {
        wasAsked = true;
        question.reject();
    });
    QTest::keyClick(*box, Qt::Key_Delete);
    Run(Cmd::Delete);
    EXPECT_FALSE(wasAsked);
    for (const int command : {Cmd::Cut, Cmd::Rename, Cmd::MoveToFolder})
        EXPECT_FALSE(IsEnabled(command)) << command;

    Run(Cmd::SearchPane); // closes it
    m_window->GetFileList().FocusList();
    QTest::keyClick(QApplication::focusWidget(), Qt::Key_Delete);
    EXPECT_TRUE(wasAsked);
}

// With a pane, as a later version of the program may bring it.
struct SampleFeature : IManageFeature {
    static constexpr int PaneId = 99001;
    static inline bool s_isPaused = false, s_mayClose = true;

    explicit SampleFeature(IManageHost& host)
    {
        host.AddPane({.id = PaneId,
            .place = {Qt::RightDockWidgetArea, Cmd::PropertiesPane, PanePlace::Closed},
            .content = [] { return new QLineEdit; },
            .source = EntrySource::ImageBasket,
            .entries = [&host](auto) { return CDirRefTable({host.GetEntries(EntrySource::Listing).GetAt(2)}); }});
    }
    void SetPaused(bool paused) override { s_isPaused = paused; }
    bool MayClose() override { return s_mayClose; }
};

class BrowserWithFeature : public Browser {
protected:
    void Upgrade()
    {
        Close();
        AddManageFeature<SampleFeature>();
        Open();
    }
    void TearDown() override
    {
        Browser::TearDown();
        ManageFeatures().pop_back();
    }
};

TEST_F(BrowserWithFeature, ANewPaneGetsItsUsualPlaceInAStoredLayout)
{
    m_window->addDockWidget(Qt::BottomDockWidgetArea, m_window->Pane(Cmd::PreviewPane));
    Upgrade();
    EXPECT_EQ(m_window->dockWidgetArea(m_window->Pane(Cmd::PreviewPane)), Qt::BottomDockWidgetArea);
    CMirellDockingControlBar* const pane = m_window->Pane(SampleFeature::PaneId);
    EXPECT_FALSE(pane->IsOpen());
    EXPECT_FALSE(pane->HasContent());

    ASSERT_TRUE(QTest::qWaitForWindowActive(m_window));
    Run(SampleFeature::PaneId);
    EXPECT_TRUE(m_window->tabifiedDockWidgets(m_window->Pane(Cmd::PropertiesPane)).contains(pane));
    EXPECT_EQ(m_window->GetSelectionProperties().count, 1); // its own, while nothing is selected in the list
    EXPECT_EQ(m_window->GetFocusedEntry(EntrySource::Selection), Entry(u"green.jpg"_s));

    m_window->addDockWidget(Qt::LeftDockWidgetArea, pane);
    Close();
    Open();
    EXPECT_EQ(m_window->dockWidgetArea(m_window->Pane(SampleFeature::PaneId)), Qt::LeftDockWidgetArea);
    Run(Cmd::ResetLayout);
}

TEST_F(BrowserWithFeature, ExclusiveWorkPausesTheWindowAndRefusesBesideAnother)
{
    Upgrade();
    EXPECT_TRUE(m_window->RunExclusive([&] {
        EXPECT_TRUE(SampleFeature::s_isPaused);
        EXPECT_FALSE(m_window->close());
        ASSERT_TRUE(QFile::copy(m_pictures.Path(u"red.jpg"_s), m_pictures.Path(u"rose.jpg"_s)));
        m_window->Refresh();
        QTest::qWait(300);
        EXPECT_EQ(Names(IBrowser::Which::All).size(), 4);
    }));
    EXPECT_FALSE(SampleFeature::s_isPaused);
    EXPECT_TRUE(Shows({"Holidays", "blue.jpg", "green.jpg", "red.jpg", "rose.jpg"}));

    SampleFeature::s_mayClose = false;
    EXPECT_FALSE(m_window->close());
    Run(Cmd::ViewMode);
    EXPECT_FALSE(m_window->GetGroup()->Get<Viewer>()->close());
    m_window->GetGroup()->Get<Viewer>()->OnCmdMsg(Cmd::ManageMode, nullptr);
    SampleFeature::s_mayClose = true;

    auto* other = m_modes.CreateGroup<CBrowser>(m_data, std::make_shared<orv::COptions>(), AppMode::Manage);
    other->Activate();
    other->show();
    WhenAsked([](QDialog& message) { message.reject(); });
    EXPECT_FALSE(m_window->RunExclusive([] { ADD_FAILURE(); }));
    m_modes.CloseGroup(other);

    CMirellStatusBarAnimation work(m_window->StatusBar(), {});
    work.AskBeforeClosing(u"Copying"_s);
    work.SetProgress(u"Copying"_s);
    WhenAsked([](QDialog& message) { message.reject(); });
    EXPECT_FALSE(m_window->RunExclusive([] { ADD_FAILURE(); }));
    work.Stop();
    EXPECT_TRUE(m_window->RunExclusive([] {}));
}

TEST_F(Browser, WhatPausesItDoesNotEndTheReadingThatThePersonAskedFor)
{
    const DirEntryRefCountPtr red = Entry(u"red.jpg"_s);
    ASSERT_TRUE(QTest::qWaitFor([&] { return red->IsScanned(); }, 20'000));
    ASSERT_TRUE(m_data.GetDatabase()->ChangeAssets( // only the file knows better
        {red->GetAssetID(LoadMode::Catalog)}, {.WIDTH = 1, .ChangedFields = AssetField::WIDTH}));
    {
        const CScanPause hasJustBegun;
        m_window->ScanEntries(CDirRefTable({red}));
        m_window->RunPaused([] {});
    }
    EXPECT_TRUE(QTest::qWaitFor([&] { return red->GetWidth(LoadMode::CatalogAgain) == 300; }, 20'000));
}

TEST_F(BrowserWithFeature, ClosingWaitsForWorkThatHasJustBegun)
{
    Upgrade();
    SampleFeature::s_mayClose = false; // it is asked last
    auto* work = new CMirellStatusBarAnimation(m_window->StatusBar(), {});
    work->AskBeforeClosing(u"Moving"_s);
    work->SetProgress(u"Moving"_s);
    bool hasEnded = false;
    QTimer::singleShot(50, work, [&] {
        hasEnded = true;
        work->Stop();
    });
    EXPECT_FALSE(m_window->close());
    EXPECT_TRUE(hasEnded);

    work->SetProgress(u"Moving"_s); // now it takes longer
    bool wasAsked = false;
    WhenAsked([&](QDialog& message) {
        wasAsked = true;
        message.reject();
    });
    EXPECT_FALSE(m_window->close());
    EXPECT_TRUE(wasAsked);

    auto* other = new CMirellStatusBarAnimation(m_window->StatusBar(), {});
    other->AskBeforeClosing(u"Reading"_s);
    QObject later;
    std::optional<std::array<QObject, 3>> earlier(std::in_place);
    for (QObject& filter : *earlier)
        qApp->installEventFilter(&filter);
    int questions = 0;
    QTimer answers;
    answers.callOnTimeout([&] {
        if (auto* const question = qobject_cast<QDialog*>(QApplication::activeModalWidget())) {
            ++questions;
            other->SetProgress(u"Reading"_s); // begins amid the question
            earlier.reset();                  // dialogs and clicks change the list of filters
            qApp->installEventFilter(&later);
            for (auto* const button : question->findChildren<QPushButton*>())
                if (button->text() == u"Stop and close")
                    button->click();
        }
    });
    answers.start(20);
    EXPECT_FALSE(m_window->close());
    EXPECT_EQ(questions, 2);
    for (CMirellStatusBarAnimation* const each : {work, other})
        each->End();
    SampleFeature::s_mayClose = true;
}

TEST_F(Browser, FoldersThatAreAddedToTheCatalogAreNotLeftHalfReadWithoutAQuestion)
{
    CBrowseParam folder;
    folder.entries = CDirRefTable({Entry({})});
    auto* const scan = new CCatalogScan(*m_window, m_data, {folder}, MakeScanParam(*m_window->GetOptions()));
    scan->ShowInStatusBar();
    EXPECT_EQ(FindWorkInHand().size(), 1); // the next start tells when it was cut off
    bool wasAsked = false;
    WhenAsked([&](QDialog& message) {
        wasAsked = true;
        message.reject();
    });
    EXPECT_FALSE(m_window->RunExclusive([] { ADD_FAILURE(); })); // another catalog would get the rest
    EXPECT_TRUE(wasAsked);
}

TEST_F(BrowserWithFeature, AComparisonIsClosedWithoutQuestionsAboutTheWindowBehindIt)
{
    Upgrade();
    auto* work = new CMirellStatusBarAnimation(m_window->StatusBar(), {});
    work->AskBeforeClosing(u"Copying"_s);
    work->SetProgress(u"Copying"_s);
    ASSERT_TRUE(QTest::qWaitFor([&] { return work->isVisible(); }));
    SampleFeature::s_mayClose = false;
    CImageComparator::Open(*m_window, CDirRefTable({Entry(u"red.jpg"_s), Entry(u"blue.jpg"_s)}));
    auto* const comparison = m_window->GetGroup()->Get<CImageComparator>();
    ASSERT_NE(comparison, nullptr);
    WhenAsked([](QDialog& question) { question.reject(); });
    EXPECT_TRUE(comparison->close());
    EXPECT_TRUE(m_window->isVisible());
    SampleFeature::s_mayClose = true;
    work->End();
}

TEST_F(Browser, LongWorkThatComesOrEndsMovesNoOthersCancel)
{
    m_window->resize(1400, 800); // room for all three
    int cancelled = 0;
    const auto start = [&](const QString& what) {
        auto* work = new CMirellStatusBarAnimation(m_window->StatusBar(), [&cancelled] { ++cancelled; });
        work->SetProgress(what);
        EXPECT_TRUE(QTest::qWaitFor([work] { return work->isVisible(); }));
        return work;
    };
    auto *first = start(u"First"_s), *second = start(u"Second"_s);
    const auto end = [](const QWidget* work) { return work->geometry().right(); };
    const int endOfFirst = end(first), endOfSecond = end(second);
    auto* third = start(u"Third"_s);
    EXPECT_EQ(end(first), endOfFirst);
    EXPECT_EQ(end(second), endOfSecond);
    first->End();
    QTest::qWait(50);
    EXPECT_EQ(end(second), endOfSecond);
    for (CMirellStatusBarAnimation* work : {second, third})
        work->AskBeforeClosing(work == second ? u"Second"_s : u"Third"_s);
    second->findChild<QToolButton*>()->click();
    EXPECT_EQ(cancelled, 1);
    EXPECT_EQ(FindWorkInHand(), QStringList(u"Third"_s)); // the next start needn't tell what the person knows
    for (CMirellStatusBarAnimation* work : {second, third})
        work->Stop();
    EXPECT_EQ(end(start(u"Fourth"_s)), endOfFirst);
}

TEST_F(Browser, WhatAJobDidReachesWindowsThatDoNotWatch)
{
    m_window->GetOptions()->Get<orv::CFileListOptions>()->autoRefresh = false;
    for (const auto& name : {u"rose.jpg"_s, u"teal.jpg"_s})
        ASSERT_TRUE(QFile::copy(m_pictures.Path(u"red.jpg"_s), m_pictures.Path(name)));
    const FileChanges changes{.added = CDirRefTable({Entry(u"rose.jpg"_s)}),
        .deleted = CDirRefTable({Entry(u"blue.jpg"_s), Entry(u"red.jpg"_s)}), // the job is wrong about the second
        .swapped = {{Entry(u"green.jpg"_s), Entry(u"teal.jpg"_s)}}};
    ASSERT_TRUE(QFile::remove(m_pictures.Path(u"blue.jpg"_s)) && QFile::remove(m_pictures.Path(u"green.jpg"_s)));
    m_window->BroadcastFileChanges(changes, 0);
    EXPECT_TRUE(Shows({"Holidays", "red.jpg", "rose.jpg", "teal.jpg"}));
    EXPECT_EQ(Names(IBrowser::Which::Selected), QStringList("rose.jpg"));
    m_window->GetOptions()->Get<orv::CFileListOptions>()->autoRefresh = true;
}

TEST_F(Browser, ResultsAreSelectedUnlessThePersonHasGoneOn)
{
    m_window->GetOptions()->Get<orv::CFileListOptions>()->autoRefresh = false;
    const auto selectedAfter = [&](const QString& result, const std::function<void()>& meanwhile) {
        Select({"green.jpg"});
        const uint64_t choice = IFileList::GetChoiceIn(m_window);
        meanwhile();
        EXPECT_TRUE(QFile::copy(m_pictures.Path(u"red.jpg"_s), m_pictures.Path(result)));
        m_window->BroadcastFileChanges({.added = CDirRefTable({Entry(result)})}, choice);
        EXPECT_TRUE(QTest::qWaitFor([&] { return Names(IBrowser::Which::All).contains(result); }, 20'000));
        return Names(IBrowser::Which::Selected);
    };
    EXPECT_EQ(selectedAfter(u"1.jpg"_s, [] {}), QStringList("1.jpg"));
    EXPECT_EQ(selectedAfter(u"2.jpg"_s, [&] { Select({"blue.jpg"}); }), QStringList("blue.jpg"));
    EXPECT_EQ(selectedAfter(u"3.jpg"_s, [&] { Run(Cmd::Copy); }), QStringList("green.jpg"));
    const auto takeItsPlace = [&] { // and the list goes on to the neighbour
        EXPECT_TRUE(QFile::remove(m_pictures.Path(u"green.jpg"_s)));
        m_window->OnDirEntriesDeleted(CDirRefTable({Entry(u"green.jpg"_s)}));
        EXPECT_TRUE(QTest::qWaitFor([&] { return Names(IBrowser::Which::Selected) == QStringList("red.jpg"); }));
    };
    EXPECT_EQ(selectedAfter(u"4.jpg"_s, takeItsPlace), QStringList("4.jpg"));
    m_window->GetOptions()->Get<orv::CFileListOptions>()->autoRefresh = true;
}

TEST_F(Browser, NothingIsSelectedForWhoDeletesInAnotherWindow)
{
    Select({"green.jpg"});
    auto* other = m_modes.CreateGroup<CBrowser>(m_data, std::make_shared<orv::COptions>(), AppMode::Manage);
    other->Activate();
    other->show();
    other->activateWindow();
    ASSERT_TRUE(QTest::qWaitForWindowActive(other));
    ASSERT_TRUE(QFile::remove(m_pictures.Path(u"green.jpg"_s)));
    m_window->OnDirEntriesDeleted(CDirRefTable({Entry(u"green.jpg"_s)}));
    EXPECT_TRUE(Shows({"Holidays", "blue.jpg", "red.jpg"}));
    EXPECT_EQ(Names(IBrowser::Which::Selected), QStringList());
    m_modes.CloseGroup(other);
}

TEST_F(Browser, AnAudioNoteThatCameAfterItsPictureIsFound)
{
    const DirEntryRefCountPtr red = Entry(u"red.jpg"_s);
    ASSERT_TRUE(QTest::qWaitFor([&] { return red->IsScanned(); }, 20'000));
    ASSERT_TRUE(QFile(m_pictures.Path(u"red.wav"_s)).open(QIODevice::WriteOnly));
    ASSERT_TRUE(Shows({"Holidays", "blue.jpg", "green.jpg", "red.jpg", "red.wav"}));
    Select({"red.jpg"});
    EXPECT_TRUE(QTest::qWaitFor([&] { return IsEnabled(2493) && red->HasAudio(); }, 20'000));
}

TEST_F(Browser, TheTasksFollowTheSelection)
{
    Run(Cmd::TasksPane);
    const auto tasks = [&](const QStringList& selected) {
        Select(selected);
        m_window->Actions().UpdateUI();
        QStringList names;
        for (const QToolButton* task : m_window->Pane(Cmd::TasksPane)->Content()->findChildren<QToolButton*>())
            if (task->isVisible() && task->isEnabled())
                names.append(task->text());
        return names;
    };
    using testing::AllOf, testing::Contains, testing::Not;
    EXPECT_THAT(tasks({}), AllOf(Contains(u"New folder"_s), Not(Contains(u"Delete"_s))));
    EXPECT_THAT(tasks({"red.jpg"}), AllOf(Contains(u"Turn left"_s), Not(Contains(u"Open"_s))));
    EXPECT_THAT(tasks({"Holidays"}), AllOf(Contains(u"Open"_s), Not(Contains(u"Tag"_s))));
}

TEST_F(Browser, APaneAtTheEdgeSlidesOutWithItsContentAndTakesTheCommands)
{
    CMirellDockingControlBar* const folders = m_window->Pane(Cmd::FoldersPane);
    folders->SetAutoHide(true);
    const QWidget* const tree = folders->Content();
    m_window->activateWindow();
    ASSERT_TRUE(QTest::qWaitForWindowActive(m_window));
    for (int again = 0; again < 2; ++again) {
        Run(Cmd::GoToFolders);
        EXPECT_EQ(folders->Content(), tree);
        EXPECT_TRUE(tree->isVisible() && folders->isHidden());
        EXPECT_EQ(m_window->GetActivePane(), FocusPaneId::FolderTree);
    }
}

TEST_F(Browser, StartsWithItsFoldersUnlessAllPanesWereHidden)
{
    for (const auto& [command, comesBack] : {std::pair{Cmd::FoldersPane, true}, {Cmd::HidePanes, false}}) {
        m_window->Pane(Cmd::FoldersPane)->ShowAndActivate();
        Run(command);
        Close();
        Open();
        EXPECT_EQ(m_window->Pane(Cmd::FoldersPane)->isVisible(), comesBack) << command;
    }
}

TEST_F(Browser, AWindowClosedInFullScreenComesBackWithItsPanes)
{
    Run(Cmd::FullScreen);
    EXPECT_TRUE(m_window->Pane(Cmd::PropertiesPane)->isHidden());
    Close();
    Open();
    EXPECT_FALSE(m_window->isFullScreen());
    EXPECT_TRUE(m_window->Pane(Cmd::PropertiesPane)->isVisible());
    EXPECT_TRUE(m_window->StatusBar()->isVisible());
}

TEST_F(Browser, ThePreviewLetsGoWhileTheViewModeIsSeen)
{
    const auto* preview = m_window->findChild<CPreviewCtrl*>();
    Select({"green.jpg"});
    ASSERT_TRUE(QTest::qWaitFor([&] { return preview->GetPage().HasPixels(); }, 20'000));

    m_window->OpenSelectionInViewer(CDirRefTable({Entry(u"green.jpg"_s)}), 0);
    Viewer* viewer = m_window->GetGroup()->Get<Viewer>();
    EXPECT_EQ(viewer->Listing().GetCount(), 3); // one picture brings the others of the list along
    EXPECT_EQ(viewer->Listing().GetCurrentIndex(), 1);
    EXPECT_FALSE(preview->GetPage().HasPixels());

    viewer->SwitchTo(AppMode::Manage);
    EXPECT_TRUE(QTest::qWaitFor([&] { return preview->GetPage().HasPixels(); }, 20'000));
}

TEST_F(Browser, QuickTurnsAddUpAndWhatCannotBeTurnedIsNamed)
{
    Select({"green.jpg"});
    QFile green(m_pictures.Path(u"green.jpg"_s));
    ASSERT_TRUE(green.resize(3));
    Run(Cmd::TurnRight);
    Select({"red.jpg"});
    for (int press = 0; press < 3; ++press)
        Run(Cmd::TurnRight);

    ASSERT_TRUE(QTest::qWaitFor([] { return QApplication::activeModalWidget(); }, 20'000));
    const auto* problems = QApplication::activeModalWidget()->findChild<QTreeWidget*>();
    ASSERT_EQ(problems->topLevelItemCount(), 1);
    EXPECT_EQ(problems->topLevelItem(0)->text(0), u"green.jpg");
    EXPECT_EQ(green.size(), 3);
    // It may just be read anew.
    EXPECT_TRUE(QTest::qWaitFor([&] { return Entry(u"red.jpg"_s)->GetImageDimensions() == QSize(200, 300); }, 20'000));
}

TEST_F(Browser, AQuestionIsAboutWhatWasSelectedWhenItOpened)
{
    const CDirRefTable red({Entry(u"red.jpg"_s)}), blue({Entry(u"blue.jpg"_s)});
    CatalogTreeItem trips{CatalogKind::Category, 0, u"Trips"_s};
    ASSERT_TRUE(CreateCatalogItem(m_data, trips, 0));
    ASSERT_TRUE(GiveCatalogItem(m_data, trips, red) && GiveCatalogItem(m_data, trips, blue));
    Select({"red.jpg"});
    WhenAsked([&](QDialog& question) {
        Select({"blue.jpg"}); // as when another program takes the first one away
        EXPECT_EQ(Names(IBrowser::Which::Selected), QStringList{"blue.jpg"});
        question.done(static_cast<int>(MessageAnswer::Ok));
    });
    Run(Cmd::RemoveAllCategories);
    EXPECT_TRUE(QTest::qWaitFor([&] { return !HasCatalogItem(m_data, trips, red); }, 20'000));
    EXPECT_TRUE(HasCatalogItem(m_data, trips, blue));
}

TEST_F(Browser, ClosingAsksWhileMarksAreBeingWritten)
{
    const CDirRefTable many(CDirRefTable::Entries(100'000, Entry(u"red.jpg"_s)));
    const auto isSlow = std::make_shared<std::atomic<bool>>(true);
    m_window->GetFileListController()->ChangeEntries(many, [isSlow](IDirEntry&) {
        if (*isSlow)
            QThread::msleep(10);
        return true;
    });
    WhenAsked([](QDialog& question) { question.reject(); });
    EXPECT_FALSE(m_window->close()); // right behind the key
    *isSlow = false;
}

TEST_F(Browser, ListsAgainWhatAFileOperationHasInterrupted)
{
    ASSERT_TRUE(QFile::copy(m_pictures.Path(u"red.jpg"_s), m_pictures.Path(u"Holidays/sea.jpg"_s)));
    m_window->OnFoldersSelected(CDirRefTable({Entry(u"Holidays"_s)}), false);
    m_window->CancelBrowseForNow();
    EXPECT_FALSE(m_window->GetViewFilter()->IsBrowsing());
    m_window->RunPendingRescan();
    EXPECT_TRUE(Shows({"sea.jpg"}));
}

TEST_F(Browser, ASavedSearchFollowsTheFoldersThatItIsLimitedTo)
{
    const QString old = m_pictures.Path(u"Holidays"_s), now = m_pictures.Path(u"Iceland"_s), other = old + u" 2"_s;
    ASSERT_TRUE(SaveSavedSearch(
        u"Sea"_s, {.words = {u"sea"_s}, .isLimited = true, .folders = {other, old, old + u"/Day 1"_s}}, nullptr));
    CFileOperation::Rename(*m_window, Entry(u"Holidays"_s), u"Iceland"_s);
    const auto follows = [&] {
        return LoadSavedSearch(u"Sea"_s, nullptr)->folders == QStringList({other, now, now + u"/Day 1"_s});
    };
    EXPECT_TRUE(QTest::qWaitFor(follows, 20'000));
    EXPECT_EQ(LoadSavedSearch(u"Sea"_s, nullptr)->words, QStringList(u"sea"_s));
    EXPECT_TRUE(DeleteSavedSearch(u"Sea"_s));
}

TEST_F(Browser, DoesNotBringBackWhatWentWhileItWasListing)
{
    for (const QString& name : {u"sea.jpg"_s, u"sun.jpg"_s})
        ASSERT_TRUE(QFile::copy(m_pictures.Path(u"red.jpg"_s), m_pictures.Path(u"Holidays/"_s + name)));
    m_window->OnFoldersSelected(CDirRefTable({Entry(u"Holidays"_s)}), false);
    m_window->OnDirEntriesDeleted(CDirRefTable({Entry(u"Holidays/sun.jpg"_s)}));
    EXPECT_TRUE(Shows({"sea.jpg"}));
}

TEST_F(Browser, ComesBackFromAnotherModeToThePictureThatWasSeen)
{
    Select({"blue.jpg", "red.jpg"});
    m_window->TakeOver({.current = Entry(u"red.jpg"_s)});
    EXPECT_EQ(Names(IBrowser::Which::Selected), QStringList({"blue.jpg", "red.jpg"}));

    ASSERT_TRUE(QFile::copy(m_pictures.Path(u"red.jpg"_s), m_pictures.Path(u"Holidays/sea.jpg"_s)));
    m_window->TakeOver({.current = Entry(u"Holidays/sea.jpg"_s)});
    ASSERT_TRUE(Shows({"sea.jpg"}));
    EXPECT_EQ(Names(IBrowser::Which::Selected), QStringList({"sea.jpg"}));
}

TEST_F(Browser, NewFilesAreSelectedUnlessTheFolderIsNotWatched)
{
    ASSERT_TRUE(QFile::copy(m_pictures.Path(u"red.jpg"_s), m_pictures.Path(u"shot.jpg"_s)));
    EXPECT_TRUE(QTest::qWaitFor([&] { return Names(IBrowser::Which::Selected) == QStringList({"shot.jpg"}); }, 20'000));

    m_window->TakeOver({.current = Entry(u"red.jpg"_s)}); // the next key is meant for this one
    ASSERT_TRUE(QFile::copy(m_pictures.Path(u"red.jpg"_s), m_pictures.Path(u"later.jpg"_s)));
    EXPECT_TRUE(Shows({"Holidays", "blue.jpg", "green.jpg", "later.jpg", "red.jpg", "shot.jpg"}));
    EXPECT_EQ(Names(IBrowser::Which::Selected), QStringList({"red.jpg"}));
    ASSERT_TRUE(QFile::remove(m_pictures.Path(u"later.jpg"_s)));

    Run(Cmd::WatchFolder);
    ASSERT_TRUE(QFile::remove(m_pictures.Path(u"shot.jpg"_s)));
    Run(Cmd::LookForNewFiles);
    EXPECT_TRUE(Shows({"Holidays", "blue.jpg", "green.jpg", "red.jpg"}));

    // What long work made comes into the list when the person has selected something else.
    ASSERT_TRUE(QFile::copy(m_pictures.Path(u"red.jpg"_s), m_pictures.Path(u"made.jpg"_s)));
    m_window->SelectEntries(CDirRefTable({Entry(u"made.jpg"_s)}));
    m_window->findChild<CAdvancedFileListCtrl*>()->SelectOnly(1);
    Run(Cmd::LookForNewFiles);
    EXPECT_TRUE(Shows({"Holidays", "blue.jpg", "green.jpg", "made.jpg", "red.jpg"}));
    EXPECT_EQ(Names(IBrowser::Which::Selected), QStringList({"blue.jpg"}));

    // Nor do copies take the selection, when somebody has gone on before they are ready.
    ASSERT_TRUE(QFile::copy(m_pictures.Path(u"red.jpg"_s), m_pictures.Path(u"Holidays/sea.jpg"_s)));
    CFileOperation::Transfer(
        *m_window, {m_pictures.Path(u"Holidays/sea.jpg"_s)}, m_window->GetSingleFolder(), FileTransfer::Copy);
    m_window->findChild<CAdvancedFileListCtrl*>()->SelectOnly(2);
    ASSERT_TRUE(QTest::qWaitFor([&] { return !m_window->findChild<CFileOperation*>(); }, 20'000));
    Run(Cmd::LookForNewFiles);
    EXPECT_TRUE(Shows({"Holidays", "blue.jpg", "green.jpg", "made.jpg", "red.jpg", "sea.jpg"}));
    EXPECT_EQ(Names(IBrowser::Which::Selected), QStringList({"green.jpg"}));
}

TEST_F(Browser, DeletingInACollectionLeavesTheFile)
{
    ShowCollection();
    Select({"red.jpg"});
    QTimer agree;
    agree.callOnTimeout([] {
        if (const QWidget* question = QApplication::activeModalWidget())
            for (QPushButton* button : question->findChildren<QPushButton*>())
                if (button->isDefault())
                    button->click();
    });
    agree.start(10);
    Run(Cmd::Delete);
    EXPECT_TRUE(Shows({"blue.jpg"}));
    EXPECT_TRUE(QFile::exists(m_pictures.Path(u"red.jpg"_s)));
}

// A listing of the catalog isn't read again for it.
TEST_F(Browser, ANewNameOfWhatIsSelectedIsToldToTheProperties)
{
    struct Properties final : orv::Observer {
        void Update(orv::Observable* /*subject*/, const orv::UpdateType* news) override
        {
            changes += news->code == orv::Notification::DirEntriesChanged;
        }
        int changes = 0;
    } properties;
    ShowCollection();
    Select({"red.jpg"});
    m_window->Attach(&properties);
    m_window->OnDirEntryRenamed(Entry("blue.jpg"));
    EXPECT_EQ(properties.changes, 0);
    m_window->OnDirEntryRenamed(Entry("red.jpg"));
    EXPECT_EQ(properties.changes, 1);
    m_window->Detach(&properties);
}

TEST(Dropping, KeysAndPlacesChooseTheEffect)
{
    const struct {
        const char *dragged, *folder;
        Qt::KeyboardModifiers keys;
        Qt::DropAction effect;
    } cases[] = {
        {"/tmp/a/x.jpg", "/tmp/b", {}, Qt::MoveAction},
        {"/proc/x.jpg", "/tmp/b", Qt::ShiftModifier, Qt::MoveAction},
        {"/tmp/a/x.jpg", "/tmp/b", Qt::ControlModifier, Qt::CopyAction},
        {"/tmp/a/x.jpg", "/tmp/b", Qt::ControlModifier | Qt::ShiftModifier, Qt::LinkAction},
        {"/tmp/a/x.jpg", "/tmp/a", Qt::ControlModifier, Qt::IgnoreAction}, // it lies there
        {"/tmp/a", "/tmp/a", {}, Qt::IgnoreAction},
        {"/tmp/a", "/tmp/a/b", {}, Qt::LinkAction}, // nothing goes into itself
        {"/tmp/a", "/tmp/ab/c", {}, Qt::MoveAction},
    };
    for (const auto& [dragged, folder, keys, effect] : cases) {
        QMimeData data;
        data.setUrls({ToUrl(QString::fromLatin1(dragged))});
        EXPECT_EQ(CMyDropTargetHandler::ChooseEffect(
                      data, QString::fromLatin1(folder), Qt::CopyAction | Qt::MoveAction | Qt::LinkAction, keys),
            effect)
            << dragged << " on " << folder;
    }
}

TEST(Clipboard, OtherProgramsGetFilesTextAndAPage)
{
    CDataManager data{{}};
    const CDirRefTable files({data.GetEntryForPath(u"/tmp/a b.jpg"_s), data.GetEntryForPath(u"/tmp/\"><x>.jpg"_s)});
    const auto cut = MakeFileMimeData(files, FileTransfer::Move);
    EXPECT_EQ(cut->urls(), QList({ToUrl(files[0]->GetPath()), ToUrl(files[1]->GetPath())}));
    EXPECT_EQ(cut->text(), u"/tmp/a b.jpg\n/tmp/\"><x>.jpg");
    EXPECT_EQ(cut->html(), u"<IMG src=\"file:///tmp/a%20b.jpg\"><IMG src=\"file:///tmp/%22%3E%3Cx%3E.jpg\">");
    EXPECT_EQ(GetFileTransfer(*cut), FileTransfer::Move);
}

TEST(Clipboard, CutFilesAreMarkedUntilItHasSomethingElse)
{
    CDataManager data{{}};
    const CDirRefTable files({data.GetEntryForPath(u"/tmp/a.jpg"_s)});
    QClipboard* const clipboard = QApplication::clipboard();
    CCutWatch::Get().PutSelectionOnClipboard(files, FileTransfer::Move);
    Q_EMIT clipboard->dataChanged(); // as when a window gets the keyboard under Wayland
    EXPECT_TRUE(CCutWatch::Get().IsCut(files[0]));
    clipboard->setText(u"a"_s);
    EXPECT_FALSE(CCutWatch::Get().IsCut(files[0]));
}

TEST(Clipboard, DesktopsThatRememberCopiesDontHoldTheWindow)
{
    static std::counting_semaphore<> s_isFound{0};
    class SlowCable final : public orv::IContainedFiles {
        bool Has(const QString& path) override { return path.startsWith(u"/dev/null/"); }
        orv::Result<orv::FileInfo> GetInfo(const QString&) override
        {
            s_isFound.acquire();
            return orv::FileInfo();
        }
        orv::Result<std::vector<Child>> List(const QString&) override { return {}; }
        orv::Result<std::unique_ptr<QFile>> Open(const QString&) override { return std::make_unique<QFile>(); }
        orv::Result<> Read(const QString&, const Take& take) override { return take("picture"); }
    };
    static SlowCable s_cable;
    orv::AddContainedFiles(s_cable);

    CDataManager data{{}};
    const CDirRefTable files({data.GetEntryForPath(u"/dev/null/a.jpg"_s)});
    QClipboard* const clipboard = QApplication::clipboard();
    clipboard->setMimeData(MakeFileMimeData(files).release());
    EXPECT_EQ(clipboard->text(), files[0]->GetPath());

    QTest::qWait(600);
    EXPECT_EQ(GetFileTransfer(*clipboard->mimeData()), FileTransfer::Copy) << "pasting here needs no copies";
    s_isFound.release(9);
    QFile copy(clipboard->text());
    EXPECT_TRUE(copy.open(QFile::ReadOnly)) << qPrintable(copy.fileName());
    EXPECT_EQ(copy.readAll(), "picture");
}

} // namespace
