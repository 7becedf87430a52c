#include "Common/ZozuDez/Session/Tests/EveryStep.h"

#include "Common/PImage/Convert.h"
#include "Common/Platform/Files.h"
#include "Common/RImage/LayeredFile.h"
#include "Common/ZozuDez/Session/CSessionFolder.h"
#include "Common/ZozuDez/Undo/CUndoRedoCacheManager.h"

#include <QTemporaryDir>

using namespace orv;
using namespace orv::EverySteps;

namespace {

int CountFiles(const QString& folder)
{
    int count = 0;
    for (CFolderReader reader(folder); reader.Next();)
        ++count;
    return count;
}

class EveryStepTest : public testing::TestWithParam<PixelFormat> { };

} // namespace

TEST_P(EveryStepTest, ComesBackExactlyFromTheDisk)
{
    TestSession test({.filters = TestFilters, .undoBudgetInBytes = 1});
    test.Open(TestSession::MakePicture({64, 48}, GetParam()));
    test.Document().SetGuidelines({{false, 20}, {true, 30}});
    CEditHistory& history = test.session.History();
    const Steps steps = EveryStep(test.session, GetParam());

    std::vector<std::string> states{Describe(test)};
    for (const auto& [name, make] : steps) {
        SCOPED_TRACE(name);
        ASSERT_TRUE(make());
        test.Wait();
        ASSERT_EQ(test.host.errors, QStringList());
        ASSERT_EQ(test.Steps(), int(states.size()));
        states.push_back(Describe(test));
        EXPECT_NE(states.back(), states[states.size() - 2]);
    }
    EXPECT_EQ(test.Flattened()->Is16BitPerChannel(), GetParam() == FormatRGBA64);
    test.session.UndoCache().WaitUntilSettled();
    EXPECT_GT(CountFiles(test.session.Folder().Below(u"UndoRedoManager"_s)), 20);

    for (const int direction : {-1, 1})
        for (size_t turn = 0; turn < steps.size(); ++turn) {
            test.session.UndoCache().WaitUntilSettled();
            ASSERT_TRUE(history.Step(direction));
            const auto done = size_t(test.Steps());
            ASSERT_EQ(Describe(test), states[done]) << direction << " over " << steps[done - (direction > 0)].first;
        }
    for (const int position : {7, 40, 0, 23, int(steps.size())}) {
        ASSERT_TRUE(history.GoToHistoryState(position));
        ASSERT_EQ(Describe(test), states[size_t(position)]) << position;
    }
}

TEST_P(EveryStepTest, IsSavedAndOpenedAsItWas)
{
    const QTemporaryDir folder;
    TestSession test({.filters = TestFilters, .undoBudgetInBytes = 1}), next;
    test.Open(TestSession::MakePicture({64, 48}, GetParam()));
    test.Document().SetGuidelines({{false, 20}, {true, 30}});
    for (const auto& [name, make] : EveryStep(test.session, GetParam())) {
        SCOPED_TRACE(name);
        ASSERT_TRUE(make());
        test.Wait();
        const QString path = folder.filePath(u"%1.orvc"_s.arg(test.Steps()));
        ASSERT_EQ(SaveLayeredFile(test.Document().GetState(), path), 0);
        const Result<LayeredFile> file = LoadLayeredFile(path, next.Document().GetArchiveFolder());
        ASSERT_TRUE(file) << file.error().message;
        next.session.Open(file->document);
        ASSERT_EQ(Describe(next.Document().GetState()), Describe(test.Document().GetState()));
        ASSERT_TRUE(IP_PixelsEqual(IP_ConvertToAlphaFormat(file->flattened), test.Flattened()));
    }
}

INSTANTIATE_TEST_SUITE_P(Depths, EveryStepTest, testing::Values(FormatBGR24, FormatRGBA64, FormatGray8));
