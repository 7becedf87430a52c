#include "Common/LayerEngine/Text/CTextLayerSettings.h"
#include "Common/PImage/Fill.h"
#include "Common/Platform/Files.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Common/ZozuDez/Session/CLayerMove.h"
#include "Common/ZozuDez/Session/Commands/CEditLayers.h"
#include "Common/ZozuDez/Session/Commands/CEditMasks.h"
#include "Common/ZozuDez/Session/Commands/CEditSelection.h"
#include "Common/ZozuDez/Session/CRecordedStroke.h"
#include "Common/ZozuDez/Session/CSessionFolder.h"
#include "Common/ZozuDez/Session/CToolHost.h"
#include "Common/ZozuDez/Session/Tests/TestFilter.h"
#include "Common/ZozuDez/Undo/CUndoRedoCacheManager.h"

using namespace orv;
using namespace Qt::StringLiterals;

namespace {

struct HistoryTest
    : testing::Test
    , TestSession {
    explicit HistoryTest(const EditSessionSetup& setup = {.filters = TestFilters, .undoBudgetInBytes = 1})
        : TestSession(setup)
    {
        Open();
    }
    CEditHistory& history = session.History();
    CEditLayers& layers = session.Layers();
};

// Moves the selected layer, and records that only when it is told to.
struct TestMoveTool : IEditTool {
    explicit TestMoveTool(CEditMgr& owner)
        : session(owner)
    {
    }
    void Drag()
    {
        move.emplace(session.History());
        session.Document()->SetLayerTransform(0, QTransform::fromTranslate(5, 0));
    }
    [[nodiscard]] bool HasPendingChange() const override { return move && move->IsOpen(); }
    void Commit() override { move->ApplyMoveToolTransforms(); }
    void Cancel() override { move.reset(); }

    CEditMgr& session;
    std::optional<CLayerMove> move;
};
constexpr std::array TestTools{ToolEntry{ToolFamily::View, MoveTool, MakeTool<TestMoveTool>}};

} // namespace

TEST_F(HistoryTest, ADragIsOneStepWithOneAction)
{
    // Only the addresses count here.
    std::array<char, 101> actions{};
    history.ActionTable().Register<CUndoRedoParamLayerOpacity>([&](const CUndoRedoParamLayerOpacity& step) {
        return std::shared_ptr<CEditAction>(
            std::make_shared<int>(), reinterpret_cast<CEditAction*>(&actions[size_t(step.value)]));
    });
    int heard = 0;
    QObject::connect(&history, &CEditHistory::StepRecorded, [&] { ++heard; });
    layers.AddEmptyLayer();
    for (const int percent : {50, 60, 60, 70})
        layers.SetLayerOpacity(1, percent);
    EXPECT_EQ(heard, 4);
    EXPECT_EQ(Steps(), 2);
    ASSERT_EQ(history.GetAllActions().size(), 1U);
    EXPECT_EQ(static_cast<void*>(history.GetAllActions()[0].get()), &actions[70]);

    layers.SetLayerOpacity(0, 10); // another layer
    layers.SetLayerVisibility(0, false);
    layers.SetLayerVisibility(0, true);
    EXPECT_EQ(history.GetMainHistory().GetUndoNames(), (QStringList{Str(28210), Str(26906), Str(26906), Str(28200)}));
    history.GoToHistoryState(1);
    EXPECT_EQ(Document().GetLayerOpacity(1), 100);
    EXPECT_TRUE(history.GetAllActions().empty());
    history.Redo();
    EXPECT_EQ(Document().GetLayerOpacity(1), 70);
}

TEST_F(HistoryTest, KnowsWhenTheFileHoldsWhatIsSeen)
{
    EXPECT_FALSE(history.IsModified());
    ASSERT_TRUE(session.Selection().SelectAll());
    EXPECT_FALSE(history.IsModified()); // no file holds a selection
    layers.SetLayerOpacity(0, 50);
    const uint64_t written = history.GetPictureId();
    layers.SetLayerOpacity(0, 40); // while the file is being written
    history.MarkSaved(written);
    EXPECT_TRUE(history.IsModified());

    history.MarkSaved(history.GetPictureId());
    layers.SetLayerOpacity(0, 30);
    EXPECT_TRUE(history.IsModified());
    history.Undo();
    EXPECT_FALSE(history.IsModified());
    history.Undo();
    layers.SetLayerOpacity(0, 20); // as many steps, but others
    EXPECT_TRUE(history.IsModified());
}

TEST_F(HistoryTest, ADamagedUndoFileIsToldAndChangesNothing)
{
    const QString folder = session.Folder().Below(u"UndoRedoManager"_s);
    history.BeginGroup();
    OpenTestFilter(session);
    session.Filters().ApplyFilter();
    Wait();
    layers.AddEmptyLayer(); // undone before the damage is met
    history.EndGroup(CUndoRedoParamContainer(u"Both"_s));
    session.UndoCache().WaitUntilSettled();
    for (CFolderReader files(folder); files.Next();) {
        const auto file = OpenFile(folder + u'/' + files.Name(), QIODevice::ReadWrite);
        (*file)->seek(1000);
        (*file)->write("damage");
    }
    const CDIBPtr before = Flattened();

    EXPECT_FALSE(history.Undo());
    EXPECT_EQ(host.errors, QStringList{Str(138001).arg(u"Both"_s)});
    EXPECT_EQ(Steps(), 1);
    EXPECT_EQ(Document().GetLayerCount(), 2);
    EXPECT_TRUE(IP_PixelsEqual(Flattened(), before));
}

TEST_F(HistoryTest, ALongWayIsReadBesideTheWindowAndCanBeCancelled)
{
    for (int step = 0; step < 5; ++step) {
        OpenTestFilter(session);
        session.Filters().ApplyFilter();
        Wait();
    }
    session.UndoCache().WaitUntilSettled();
    history.SetReadingLimit(0);
    QObject::connect(&history, &CEditHistory::Moved, [&] {
        if (Steps() == 3)
            host.cancel();
    });
    EXPECT_TRUE(history.Revert());
    EXPECT_EQ(Steps(), 5);
    EXPECT_TRUE(history.Undo()); // afterwards, so it is cancelled, too
    Wait();
    EXPECT_EQ(Steps(), 3);
    EXPECT_TRUE(IP_PixelsEqual(Flattened(), Negative(MakePicture())));
    history.Revert();
    Wait();
    EXPECT_TRUE(IP_PixelsEqual(Flattened(), MakePicture()));

    // A key that is pressed quickly
    history.Step(2);
    EXPECT_TRUE(history.CanRedo() && history.Redo() && history.Redo() && history.Undo());
    Wait();
    EXPECT_EQ(Steps(), 3);
    EXPECT_TRUE(host.errors.isEmpty());
}

TEST_F(HistoryTest, WithoutRoomOnTheDiskUndoStaysInMemory)
{
    ASSERT_TRUE(OpenFile(session.Folder().Below(u"UndoRedoManager"_s), QIODevice::WriteOnly)); // in the folder's way
    OpenTestFilter(session);
    session.Filters().ApplyFilter();
    Wait();
    session.UndoCache().WaitUntilSettled();
    EXPECT_TRUE(history.Undo());
    EXPECT_TRUE(IP_PixelsEqual(Flattened(), MakePicture()));
}

TEST_F(HistoryTest, AFailedChangeIsTakenBackWhole)
{
    EXPECT_FALSE(history.Record(IUndoRedoParams(u"Half"_s), [&] {
        Document().AddEmptyLayer();
        Document().SetLayerOpacity(0, 5);
        return false;
    }));
    EXPECT_EQ(Document().GetLayerCount(), 1);
    EXPECT_EQ(Document().GetLayerOpacity(0), 100);
    EXPECT_EQ(Steps(), 0);
    EXPECT_EQ(host.errors.size(), 1);
}

TEST_F(HistoryTest, AStepThatOutlivesItsPictureLeavesTheNextAlone)
{
    std::optional<CUndoStep> step(history);
    Open(MakePicture({9, 9}));
    EXPECT_TRUE(layers.AddEmptyLayer());
    step.reset();
    EXPECT_EQ(Document().GetCanvasSize(), QSize(9, 9));
    EXPECT_EQ(Document().GetLayerCount(), 2);
}

TEST_F(HistoryTest, StrokesCopyNoLayerAndNothingComesBetween)
{
    layers.SetLayerOpacity(0, 90);
    const uint8_t* pixels = Document().GetLayerImage(0)->GetBits();
    CRecordedStroke stroke(history);
    const CDIBPtr dab = stroke.Live()->GetOriginal({0, 0, 4, 4});
    IP_Fill(dab, {});
    stroke.Live()->Put(dab, {});
    EXPECT_FALSE(history.Undo());
    EXPECT_FALSE(layers.AddEmptyLayer());
    EXPECT_TRUE(stroke.Commit(CUndoRedoParamChangeDIB(u"Dab"_s)));
    EXPECT_TRUE(history.Undo());
    EXPECT_EQ(Document().GetLayerImage(0)->GetBits(), pixels);
    EXPECT_TRUE(IP_PixelsEqual(Document().GetLayerImage(0), MakePicture()));
}

TEST_F(HistoryTest, UndoLeavesAloneWhatIsNoStep)
{
    layers.AddEmptyLayer();
    session.Masks().AddMask(1);
    layers.SetLayerOpacity(1, 50);
    layers.SelectLayers({0});
    session.Masks().ShowMask(1, true);
    Document().SetGuidelines({{true, 7}});
    history.Undo();
    EXPECT_EQ(Document().GetSelectedLayerIndices(), std::vector{0});
    EXPECT_TRUE(Document().GetLayerProperties(1).maskShown);
    EXPECT_EQ(Document().GetGuidelines().size(), 1U);

    history.GoToHistoryState(0);
    history.Redo();
    EXPECT_EQ(Document().GetSelectedLayerIndices(), std::vector{1}); // a layer that comes back is selected
}

TEST_F(HistoryTest, ATextThatWasEmptiedAndDeletedComesBackWithItsWords)
{
    layers.AddTextLayer(std::make_shared<CTextLayerSettings>(u"a"_s));
    layers.SetTextSettings(1, CTextLayerSettings(u"abc"_s));
    layers.SetTextSettings(1, CTextLayerSettings(u""_s));
    layers.DeleteSelectedLayers();
    history.Undo();
    EXPECT_EQ(Document().GetTextLayerSettings(1)->GetText(), u"abc"_s);
    history.Undo();
    EXPECT_EQ(Document().GetTextLayerSettings(1)->GetText(), u"a"_s);
    history.Redo();

    history.StopMerging(); // after a pause
    layers.SetTextSettings(1, CTextLayerSettings(u"ab"_s));
    layers.SetTextSettings(1, CTextLayerSettings(u""_s));
    layers.DeleteSelectedLayers();
    EXPECT_EQ(history.GetMainHistory().GetUndoNames().first(2), (QStringList{Str(28201), Str(45381)}));
    history.Undo();
    EXPECT_EQ(Document().GetTextLayerSettings(1)->GetText(), u"abc"_s);
    history.Undo();
    EXPECT_EQ(Document().GetTextLayerSettings(1)->GetText(), u"a"_s);
}

TEST(ToolHost, APendingMoveIsRecordedBeforeAnyOtherStepAndDroppedWithThePicture)
{
    TestSession test({.tools = TestTools});
    test.Open();
    auto* tool = static_cast<TestMoveTool*>(test.session.Tools().CreateTool(ToolFamily::View, MoveTool));
    tool->Drag();
    EXPECT_TRUE(test.session.Layers().AddEmptyLayer());
    EXPECT_EQ(test.session.History().GetMainHistory().GetUndoNames(), (QStringList{Str(28200), Str(27836)}));
    test.session.History().Revert();
    EXPECT_TRUE(IP_PixelsEqual(test.Flattened(), TestSession::MakePicture()));

    tool->Drag();
    test.Open(TestSession::MakePicture({9, 9}));
    QCoreApplication::sendPostedEvents();
    EXPECT_EQ(test.session.Tools().GetTool(ToolFamily::View), nullptr);
    EXPECT_EQ(test.Document().GetCanvasSize(), QSize(9, 9));
    EXPECT_FALSE(test.session.History().HasAnyUndo());
}

TEST(SessionFolder, GoesWithItsSessionOrAfterItsProcess)
{
    const CSessionFolder living;
    const QString abandoned = living.GetPath() + u"dead"_s;
    // It gets its name when it is whole: another test's session may remove abandoned folders at any moment.
    ASSERT_TRUE(CreateFolders(living.GetPath() + u"/dead/UndoRedoManager"_s));
    ASSERT_TRUE(QDir().rename(living.GetPath() + u"/dead"_s, abandoned));
    const QString other = CSessionFolder().GetPath();
    EXPECT_FALSE(FileExists(other));
    CSessionFolder::RemoveAbandoned();
    EXPECT_TRUE(QTest::qWaitFor([&] { return !FileExists(abandoned); }, 60'000)); // the first one may be at it
    EXPECT_TRUE(IsFolder(living.GetPath()));
}
