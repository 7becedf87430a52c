#include "Common/PImage/Convert.h"
#include "Common/PImage/Fill.h"
#include "Common/PImage/Measure.h"
#include "Common/PImage/Tests/TestPicture.h"
#include "Common/PImage/ToQImage.h"
#include "Common/ZozuDez/Undo/CUndoRedoCacheManager.h"
#include "Common/ZozuDez/Undo/CUndoRedoManager.h"

#include <QDir>

using namespace orv;

namespace {

CDIBPtr MakePixels(PixelFormat format = FormatBGRA32)
{
    return IP_ConvertPixelFormat(FromQImage(MakeTestPicture(37, 20)), format);
}

struct StepWithPixels : IUndoRedoOperation {
    Result<> Execute(UndoDirection) override { return pixels->Get() ? Result<>() : Failure("lost"); }
    [[nodiscard]] CacheDIBs GetCacheDIBs() const override { return {pixels}; }

    CacheDIBPtr pixels = KeepPixels(MakePixels());
};

} // namespace

TEST(UndoCache, PixelsComeBackAndTheirFileGoesWithThem)
{
    const QTemporaryDir folder;
    const auto files = [&] { return QDir(folder.path()).entryList(QDir::Files).size(); };
    for (const PixelFormat format :
        {FormatGray8, FormatGray16, FormatBGR24, FormatBGRA32, FormatRGBA64, FormatPalette8}) {
        CUndoRedoCacheDIB kept(MakePixels(format));
        kept.WriteToDisk(folder.path());
        EXPECT_EQ(kept.IsInMemory(), format == FormatPalette8); // the file would lose its colours
        EXPECT_TRUE(IP_PixelsEqual(*kept.Get(), MakePixels(format)));
        EXPECT_EQ((*kept.Get())->GetPixelFormat(), format);
    }
    EXPECT_TRUE(QTest::qWaitFor([&] { return files() == 0; }, 60'000));

    const CDIBPtr plain = MakePixels(FormatGray8);
    IP_Fill(plain, {7, 7, 7});
    CUndoRedoCacheDIB mask(plain);
    mask.WriteToDisk(folder.path());
    EXPECT_EQ(files(), 0);
    EXPECT_TRUE(!mask.IsInMemory() && IP_PixelsEqual(*mask.Get(), plain));
}

TEST(UndoCache, TheStepsAroundThePresentStayInMemory)
{
    const QTemporaryDir folder;
    CUndoRedoCacheManager cache(folder.path(), MakePixels()->GetImageBytes() * 5 / 2);
    CUndoRedoManager history(cache);
    const auto inMemory = [&] {
        cache.WaitUntilSettled();
        std::string steps;
        for (int i = 0; i < history.GetCount(); ++i)
            steps += history.GetOperation(i).GetCacheDIBs()[0]->IsInMemory() ? 'M' : '.';
        return steps;
    };
    for (int i = 0; i < 6; ++i)
        history.AddOperation(std::make_unique<StepWithPixels>());
    EXPECT_EQ(inMemory(), "....MM");
    ASSERT_TRUE(history.GoToPosition(2));
    EXPECT_EQ(inMemory(), ".MM...");

    // A way ends before the step that is lost.
    QDir(folder.path()).removeRecursively();
    EXPECT_FALSE(history.GoToPosition(-1));
    EXPECT_EQ(history.GetUndoCount(), 3);
}
