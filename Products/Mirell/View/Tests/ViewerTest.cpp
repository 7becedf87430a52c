#include "Products/Mirell/View/Viewer.h"

#include "Common/Catalog/Browse/CDataManager.h"
#include "Common/Catalog/Model/CKeywordHelper.h"
#include "Common/Catalog/Model/CMetadataUtility.h"
#include "Common/Catalog/Model/CPictureTurn.h"
#include "Common/Platform/Tests/SilentDisk.h"
#include "Common/PlugIns/CDecoderHandle.h"
#include "Common/RImage/Image.h"
#include "Common/RImage/SaveImageAs.h"
#include "Common/Settings/COptions.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/Chrome/Commands.h"
#include "Products/Mirell/PictureView/CImageViewWnd.h"
#include "Products/Mirell/Shell/CAssociatedModes.h"
#include "Products/Mirell/Shell/Commands.h"
#include "Products/Mirell/Sound/CSoundInView.h"
#include "Products/Mirell/Start/StartRequest.h"
#include "Products/Mirell/SubModes/Commands.h"
#include "Products/Mirell/SubModes/SavedPictures.h"
#include "Products/Mirell/View/Commands.h"
#include "Products/Mirell/View/CViewMode.h"

#include <QClipboard>
#include <QDialog>
#include <QJsonArray>
#include <QJsonDocument>
#include <QMimeData>
#include <QTemporaryDir>
#include <QTest>
#include <QTimer>

#include <gmock/gmock.h>

#include <thread>

using namespace Qt::StringLiterals;
using namespace std::chrono_literals;
using orv::ZoomMode;
using testing::ElementsAre;

void JoinFaceTools(); // the tool bar and the menus have their commands
void JoinSound();
void JoinGeoTag();

namespace {

TEST(PlayOrder, StepsAndWraps)
{
    const struct {
        StepKind kind;
        int current;
        bool wrap;
        int next;
    } cases[] = {{StepKind::Next, 0, false, 1}, {StepKind::Next, 3, false, 3}, {StepKind::Next, 3, true, 0},
        {StepKind::Previous, 0, false, 0}, {StepKind::Previous, 0, true, 3}, {StepKind::ShuffledPrevious, 2, false, 2}};
    for (const auto& [kind, current, wrap, next] : cases) {
        CPlayOrder order;
        order.SetCount(4);
        EXPECT_EQ(order.NextIndex(kind, current, wrap), next);
    }
}

TEST(PlayOrder, ShufflesEachOnceARoundAndNeverOneTwiceInARow)
{
    CPlayOrder order;
    order.SetCount(50);
    int current = 7;
    for (int round = 0; round < 20; ++round) {
        std::set<int> seen{current};
        for (int step = 1; step < 50; ++step) {
            const int before = std::exchange(current, order.NextIndex(StepKind::ShuffledNext, current, true));
            EXPECT_EQ(order.Peek(StepKind::ShuffledPrevious, current), before);
            seen.insert(current);
        }
        EXPECT_EQ(seen.size(), 50U);
    }
}

class ViewMode : public testing::Test {
protected:
    ViewMode()
    {
        CDirRefTable listing;
        for (const QString& name : {u"a.png"_s, u"b.png"_s, u"c.png"_s})
            listing.Add(m_data.GetEntryForPath(MakePicture(name)));
        m_group->Add(m_viewer.get());
        JoinFaceTools();
        JoinSound();
        JoinGeoTag();
        JoinView();
        SwitchMode(m_group, AppMode::View, {listing});
        Wait();
    }

    QString MakePicture(const QString& name)
    {
        QImage picture(3000, 2000, QImage::Format_Grayscale8);
        picture.fill(Qt::gray);
        EXPECT_TRUE(picture.save(m_folder.filePath(name)));
        return m_folder.filePath(name);
    }
    CImageViewWnd& View() { return m_viewer->Get<CViewMode>().View(); }
    void Wait()
    {
        ASSERT_TRUE(QTest::qWaitFor([this] { return View().GetPage().isComplete; }, 30'000));
    }
    void Run(int command)
    {
        ASSERT_TRUE(m_viewer->OnCmdMsg(command, nullptr));
        if (View().HasImage())
            Wait();
    }
    QStringList Names() // the current one with a star
    {
        QStringList names;
        for (const auto& entry : m_viewer->Listing().GetEntries())
            names << entry->GetName().chopped(4) + (entry == m_viewer->Listing().GetCurrent() ? u"*"_s : QString());
        return names;
    }

    QTemporaryDir m_folder, m_catalog;
    CDataManager m_data{{m_catalog.filePath(u"Catalog"_s)}};
    std::shared_ptr<CAssociatedModes> m_group
        = std::make_shared<CAssociatedModes>(m_data, std::make_shared<orv::COptions>());
    std::unique_ptr<Viewer> m_viewer = std::make_unique<Viewer>(m_group, &m_group->GetOptions());
};

TEST_F(ViewMode, TakesEveryCommandOfItsMenusAndKeys)
{
    const std::function<void(const MenuItems&)> check = [&](const MenuItems& items) {
        for (const MenuItem& item : items) {
            check(item.items);
            CmdUI ui{item.command}; // help is offered only where some is installed
            EXPECT_TRUE(ui.id == 0 || ui.id == Cmd::Help || m_viewer->OnCmdMsg(ui.id, &ui)) << ui.id;
        }
    };
    for (const MenuItems& menu : {ReadMenu(405), ReadMenu(u"View.Picture"_s), ReadMenu(u"View.Selection"_s)})
        check(menu);
    const auto shortcuts = ReadShortcuts(405);
    for (auto command = shortcuts.begin(); command != shortcuts.end(); ++command)
        for (const QKeySequence& keys : *command)
            EXPECT_EQ(m_viewer->Actions().FindUser(keys), m_viewer->Actions().Get(command.key())) << command.key();
}

TEST_F(ViewMode, KeepsAZoomForTheNextPictureOnlyWhileItIsLocked)
{
    View().SetZoom(2);
    Run(Cmd::NextPicture);
    EXPECT_FALSE(View().IsScrollable());

    View().SetZoom(2);
    View().SetScrollFraction({1, 0});
    Run(Cmd::KeepZoom);
    m_viewer->GetOptions()->Get<orv::CViewerOptions>()->showPlaceHolder = false; // also when its size comes late
    Run(Cmd::NextPicture);
    EXPECT_EQ(View().GetZoom(), 2);
    EXPECT_EQ(View().GetScrollFraction(), QPointF(1, 0));

    Run(Cmd::KeepPosition); // the position, too: wherever one looks meanwhile
    View().SetScrollFraction({0, 1});
    Run(Cmd::PreviousPicture);
    EXPECT_EQ(View().GetScrollFraction(), QPointF(1, 0));
    Run(Cmd::KeepPosition);
}

TEST_F(ViewMode, AClickShowsThePixelsAndTheNextOneWhatWasBefore)
{
    const QPoint at(View().width() / 2 - 30, View().height() / 2 + 20);
    const QPointF point = View().ToPicture(at);
    ASSERT_TRUE(QTest::qWaitFor([&] { // not in the first moment of the window
        QTest::mousePress(&View(), Qt::LeftButton, {}, at);
        const bool zooms = View().GetZoom() == 1;
        QTest::mouseRelease(&View(), Qt::LeftButton, {}, at);
        return zooms && View().GetZoom() == 1;
    }));
    EXPECT_LT((View().ToPicture(at) - point).manhattanLength(), 3);
    QTest::mouseClick(&View(), Qt::LeftButton, {}, at);
    EXPECT_EQ(View().GetZoomMode(), ZoomMode::FitWindow);
}

TEST_F(ViewMode, TakesFilesInAndOutWithoutTouchingThem)
{
    EXPECT_FALSE(m_viewer->Listing().OpenFiles(
        {m_folder.path(), m_folder.filePath(u"notes.txt"_s)}, CViewerListing::Placement::Replace));
    ASSERT_TRUE(m_viewer->Listing().OpenFiles(
        {MakePicture(u"x.png"_s), m_folder.filePath(u"c.png"_s)}, CViewerListing::Placement::AfterCurrent));
    EXPECT_THAT(Names(), ElementsAre(u"a"_s, u"x*"_s, u"b"_s, u"c"_s));
    ASSERT_TRUE(m_viewer->Listing().OpenFiles({MakePicture(u"y.png"_s)}, CViewerListing::Placement::BeforeCurrent));
    EXPECT_THAT(Names(), ElementsAre(u"a"_s, u"y*"_s, u"x"_s, u"b"_s, u"c"_s));
    Run(Cmd::ClosePicture);
    Run(Cmd::LastPicture);
    Run(Cmd::ClosePicture);
    EXPECT_THAT(Names(), ElementsAre(u"a"_s, u"x"_s, u"b*"_s));
    Run(Cmd::CloseAllPictures);
    EXPECT_FALSE(View().HasImage());
    EXPECT_EQ(QDir(m_folder.path()).entryList(QDir::Files).size(), 5);
}

TEST_F(ViewMode, APictureSavedIntoAnotherFolderDoesntBringThatFolderAlong)
{
    CViewerListing& listing = m_viewer->Listing();
    ASSERT_TRUE(QDir(m_folder.path()).mkdir(u"Other"_s));
    const DirEntryRefCountPtr saved = m_data.GetEntryForPath(MakePicture(u"Other/x.png"_s));
    listing.Adopt(saved);
    listing.Complete(CDirRefTable({saved, m_data.GetEntryForPath(MakePicture(u"Other/y.png"_s))}));
    EXPECT_THAT(Names(), ElementsAre(u"a"_s, u"x*"_s, u"b"_s, u"c"_s));
}

TEST_F(ViewMode, APictureThatIsJustRenamedIsSavedUnderItsNewName)
{
    const DirEntryRefCountPtr picture = m_viewer->Listing().GetCurrent();
    orv::SaveAsParams params;
    params.sourcePath = params.targetPath = picture->GetPath();
    params.turnDegrees = 90;
    params.mode = orv::SaveAsMode::Silent;
    auto renaming = std::make_optional<CPictureTurn>(picture);
    const std::jthread other([&] {
        std::this_thread::sleep_for(100ms); // saving waits
        ASSERT_TRUE(QFile::rename(picture->GetPath(), m_folder.filePath(u"new.png"_s)));
        m_data.EntryRenamed(picture, m_folder.filePath(u"new.png"_s));
        renaming.reset();
    });
    EXPECT_EQ(SavePicture(*m_viewer, params, picture), picture);
    EXPECT_EQ(QDir(m_folder.path()).entryList(QDir::Files), QStringList({u"b.png"_s, u"c.png"_s, u"new.png"_s}));
    EXPECT_EQ(QImage(m_folder.filePath(u"new.png"_s)).size(), QSize(2000, 3000));
}

TEST_F(ViewMode, NobodyHasToWaitForAPictureThatOthersHold)
{
    const auto cancels = [this](const DirEntryRefCountPtr& picture) {
        orv::SaveAsParams params;
        params.sourcePath = params.targetPath = picture->GetPath();
        params.mode = orv::SaveAsMode::Silent;
        QTimer person;
        person.callOnTimeout([] {
            if (auto* const progress = qobject_cast<QDialog*>(QApplication::activeModalWidget()))
                progress->reject();
        });
        person.start(10);
        return !SavePicture(*m_viewer, params, picture) && params.error == orv::PlugInCancelled;
    };
    {
        const CPictureTurn moving(m_viewer->Listing().GetCurrent()); // to a disk that is away, say
        EXPECT_TRUE(cancels(m_viewer->Listing().GetCurrent()));
    }
    SilentDisk share;
    if (!share.IsMounted())
        GTEST_SKIP() << "this user may not mount";
    std::jthread rescue([&](const std::stop_token& stop) { // else a failure would hold this test for ever
        for (int i = 0; i < 100 && !stop.stop_requested(); ++i)
            std::this_thread::sleep_for(100ms);
        share.Release();
    });
    EXPECT_TRUE(cancels(m_data.GetEntryForPath(share.Path() + u"/a.png"_s)));
}

TEST_F(ViewMode, TheSoundSignInTheFilmStripPlaysAndStopsWhatWasSpoken)
{
    const QString note = m_catalog.filePath(u"note.wav"_s);
    EXPECT_TRUE(QFile(note).open(QFile::WriteOnly));
    const DirEntryRefCountPtr b = m_viewer->Listing().GetEntries()[1];
    ASSERT_EQ(b->SaveAudioNote(note), AudioNoteSaved::Beside);
    const auto& sound = m_viewer->Get<CSoundInView>();
    Run(Cmd::NextPicture);
    for (const bool plays : {true, false}) {
        m_viewer->OnOverlayIconClicked(b, {}, OverlayKind::Audio, true);
        EXPECT_EQ(sound.IsPlaying(), plays);
    }
}

TEST_F(ViewMode, TheFullScreenOfACommandLineIsForThatTimeOnly)
{
    m_viewer->setWindowState(Qt::WindowMaximized);
    m_viewer->OpenFiles(m_viewer->Listing().GetEntries(), {.fullScreen = true});
    EXPECT_EQ(m_viewer->windowState(), Qt::WindowFullScreen | Qt::WindowMaximized);
    EXPECT_FALSE(m_viewer->GetOptions()->Get<orv::CViewerOptions>()->fullScreenMode);
}

TEST_F(ViewMode, CopiesWhatIsSeenOfAPicture)
{
    QImage dull(60, 40, QImage::Format_RGB32);
    dull.fill(qRgb(100, 100, 100));
    for (int x = 0; x < dull.width(); ++x)
        dull.setPixel(x, 0, qRgb(150, 150, 150));
    const QString path = m_folder.filePath(u"dull.png"_s);
    ASSERT_TRUE(dull.save(path));
    m_viewer->OpenFiles(CDirRefTable({m_data.GetEntryForPath(path)}), {});
    Wait();
    const auto copyBrightness = [this] {
        QApplication::clipboard()->setText({});
        Run(Cmd::CopyPixels);
        EXPECT_TRUE(QTest::qWaitFor([] { return QApplication::clipboard()->mimeData()->hasImage(); }));
        return qRed(QApplication::clipboard()->image().pixel(0, 0));
    };
    EXPECT_EQ(copyBrightness(), 150);
    EXPECT_TRUE(QApplication::clipboard()->mimeData()->hasUrls());
    Run(Cmd::LevelsInView);
    EXPECT_EQ(copyBrightness(), 255);
    EXPECT_FALSE(QApplication::clipboard()->mimeData()->hasUrls());
    Run(Cmd::LevelsInView);

    dull.fill(qRgb(30, 30, 30));
    const QString snapshot = m_folder.filePath(u"snapshot.png"_s);
    ASSERT_TRUE(dull.save(snapshot));
    m_viewer->Get<CViewMode>().ShowForNow(orv::OpenImageShared(snapshot));
    Wait();
    EXPECT_EQ(copyBrightness(), 30);
}

TEST_F(ViewMode, ComesInFullScreenAgainAfterTheLastPictureWasClosedThere)
{
    const CDirRefTable pictures = m_viewer->Listing().GetEntries();
    m_viewer->SetFullScreen(true);
    Run(Cmd::CloseAllPictures);
    EXPECT_FALSE(m_viewer->isFullScreen());
    m_viewer->OpenFiles(pictures, {});
    EXPECT_TRUE(m_viewer->isFullScreen());
}

// The folder may tell before the deletion does.
TEST_F(ViewMode, SkipsNothingAfterAPictureThatWasGoneAlready)
{
    const DirEntryRefCountPtr first = m_viewer->Listing().GetCurrent();
    ASSERT_TRUE(QTest::qWaitFor(
        [&] { // until the folder is watched
            MakePicture(first->GetName());
            QFile::remove(first->GetPath());
            return QTest::qWaitFor([&] { return View().accessibleDescription() == orv::Str(122801); }, 2000);
        },
        30'000));
    EXPECT_THAT(Names(), ElementsAre(u"a*"_s, u"b"_s, u"c"_s));
    m_viewer->OnDirEntriesDeleted(CDirRefTable({first}));
    EXPECT_THAT(Names(), ElementsAre(u"b*"_s, u"c"_s));
}

TEST_F(ViewMode, CarriesWhatTheCatalogKnowsToAnotherPicture)
{
    const DirEntryRefCountPtr source = m_viewer->Listing().GetEntries()[1],
                              target = m_viewer->Listing().GetEntries()[2];
    CDBKeywordRec alps, sea;
    CKeywordHelper& keywords = *m_data.GetKeywordHelper();
    ASSERT_TRUE(keywords.AddKeyword(0, u"Alps"_s, alps) && keywords.AddKeyword(0, u"Sea"_s, sea));
    CMetadataUtility::Snapshot known;
    known.caption = u"The pass"_s;
    known.label = u"Red"_s;
    known.rating = 4;
    known.keywords = {alps.KW_ID};
    ASSERT_TRUE(CMetadataUtility::ApplyCatalogMetadata(source, known));
    ASSERT_TRUE(target->SetAuthor(u"Another"_s) && keywords.AssignKeywords({sea.KW_ID}, CDirRefTable({target})));

    EXPECT_FALSE(CMetadataUtility::CopyCatalogMetadata(source, source));
    ASSERT_TRUE(CMetadataUtility::CopyCatalogMetadata(source, target));
    EXPECT_EQ(CMetadataUtility::ReadCatalogMetadata(target), known);
    ASSERT_TRUE(CMetadataUtility::ClearCatalogMetadata(target));
    CMetadataUtility::Snapshot onlyLabel;
    onlyLabel.label = known.label;
    EXPECT_EQ(CMetadataUtility::ReadCatalogMetadata(target), onlyLabel);
}

} // namespace
