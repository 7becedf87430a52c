#include "Common/LayerEngine/BlankPixels.h"
#include "Common/LayerEngine/Text/CTextLayerSettings.h"
#include "Common/PImage/Fill.h"
#include "Common/PImage/Filters/Blur/CGaussianBlur.h"
#include "Common/PImage/Geometry.h"
#include "Common/ZozuDez/Session/CLayerMove.h"
#include "Common/ZozuDez/Session/Commands/CEditLayers.h"
#include "Common/ZozuDez/Session/Commands/CEditMasks.h"
#include "Common/ZozuDez/Session/Commands/CEditSelection.h"
#include "Common/ZozuDez/Session/CRecordedStroke.h"
#include "Common/ZozuDez/Session/Filtering/CFilterPreview.h"
#include "Common/ZozuDez/Session/Filtering/SingleChannel.h"
#include "Common/ZozuDez/Session/FinishEditing.h"
#include "Common/ZozuDez/Session/Selective/CSelectiveAdjustment.h"
#include "Common/ZozuDez/Session/Tests/TestFilter.h"

#include <latch>

using namespace orv;
using namespace Qt::StringLiterals;

namespace {

constexpr QRect Box(10, 10, 20, 20);
constexpr QPoint Inside(15, 15), Outside(50, 40);

ColorQuad At(const CDIBPtr& picture, QPoint point)
{
    return picture->GetPixelBGRA(point.x(), point.y());
}

ColorQuad Inverse(ColorQuad colour)
{
    return {uint8_t(~colour.blue), uint8_t(~colour.green), uint8_t(~colour.red), colour.reserved};
}

void Brush(CEditMgr& session, const QRect& area)
{
    session.Brushes().ActivateAdjustmentTarget({SAKind::Brush, SATab::Edit});
    ASSERT_TRUE(session.Brushes().BeginStroke());
    session.Brushes().WriteMaskPatch(GetBlankPixels(area.size(), FormatGray8, Blank::White), area.topLeft());
    session.Brushes().CommitAdjustmentStroke({});
}

struct FilterSessionTest
    : testing::Test
    , TestSession {
    FilterSessionTest()
        : TestSession({.filters = TestFilters})
    {
        Open();
    }
    void Apply(CFilterSession::Then then = CFilterSession::Then::Close)
    {
        filters.ApplyFilter(then);
        Wait();
    }
    // By what the selected layer changes when it is made again of what it was, as after opening the saved layers.
    double ChangeWhenMadeAgain()
    {
        CEMLayer layer = *Document().GetLayer(Document().GetSelectedLayerIndex());
        const QImage seen = ToQImage(layer.GetImage());
        if (layer.RestoreFromArchive())
            layer.BakeTransform(original->GetSize(), Document().GetArchiveFolder());
        return MeanDifference(seen, ToQImage(layer.GetImage()));
    }

    CFilterSession& filters = session.Filters();
    const CDIBPtr original = MakePicture();
};

} // namespace

TEST(FilterSession, WhatIsPreviewedIsAppliedAndCancellingLeavesNothing)
{
    struct Case {
        const char* name;
        std::function<void(CEditMgr&)> before, whileOpen;
        std::function<ColorQuad(ColorQuad)> inside, outside;
    };
    const auto nothing = [](CEditMgr&) {};
    const auto same = [](ColorQuad colour) { return colour; };
    const auto select = [](CEditMgr& session) { session.Selection().SetSelection(TestSession::MakeBox(Box)); };
    const auto options
        = [](FilterOptions chosen) { return [=](CEditMgr& session) { session.Selection().SetOptions(chosen); }; };
    const auto red = [](ColorQuad colour) { return ColorQuad{colour.blue, colour.green, uint8_t(~colour.red), 255}; };
    const auto darker = [](ColorQuad c) {
        const ColorQuad n = Inverse(c);
        return ColorQuad{std::min(c.blue, n.blue), std::min(c.green, n.green), std::min(c.red, n.red), 255};
    };
    const Case cases[]{
        {"layer", nothing, nothing, Inverse, Inverse},
        {"selection", select, nothing, Inverse, same},
        {"selection made meanwhile", nothing, select, Inverse, same},
        {"selection switched off", select, options({.useSelection = false}), Inverse, Inverse},
        {"channel", select, options({.channel = ChannelMode::Red}), red, same},
        {"blend mode", nothing, options({.blendMode = BlendMode::Darken}), darker, darker},
        {"brush", nothing, [](CEditMgr& session) { Brush(session, Box); }, Inverse, same},
        {"targeting", nothing,
            [](CEditMgr& session) {
                session.Selection().SetPixelTargeting(
                    {.makeMask = [](const CDIBPtr&) { return TestSession::MakeBox(Box)->GetMask(); }});
            },
            Inverse, same},
        {"mask",
            [&](CEditMgr& session) {
                session.Layers().InsertImageLayer({.image = Negative(session.Document()->GetLayerImage(0))});
                session.Masks().ResetMask(1, false);
                select(session);
            },
            nothing, Inverse, same},
    };
    for (const PixelFormat format : {FormatBGRA32, FormatRGBA64})
        for (const Case& one : cases) {
            SCOPED_TRACE(testing::Message() << one.name << ' ' << format);
            TestSession test({.filters = TestFilters});
            test.Open(TestSession::MakePicture({64, 48}, format));
            one.before(test.session);
            const CDIBPtr before = test.Flattened();
            const int steps = test.Steps();
            for (const bool applies : {false, true}) {
                OpenTestFilter(test.session);
                one.whileOpen(test.session);
                test.Wait();
                const CDIBPtr previewed = test.Previewed();
                EXPECT_EQ(At(previewed, Inside), one.inside(At(before, Inside)));
                EXPECT_EQ(At(previewed, Outside), one.outside(At(before, Outside)));
                EXPECT_TRUE(IP_PixelsEqual(test.Flattened(), before));

                applies ? test.session.Filters().ApplyFilter() : test.session.Filters().EndFilter();
                test.Wait();
                EXPECT_FALSE(test.session.Filters().IsOpen());
                EXPECT_TRUE(IP_PixelsEqual(test.Previewed(), applies ? previewed : before));
                EXPECT_EQ(test.Steps(), steps + applies);
            }
            test.session.History().Undo();
            EXPECT_TRUE(IP_PixelsEqual(test.Previewed(), before));
        }
}

TEST_F(FilterSessionTest, RefinesTheSelectionItself)
{
    session.Selection().SetSelection(MakeBox(Box));
    OpenTestFilter(session, [](TestFilter& filter) { filter.traits.filtersSelection = true; });
    Wait();
    EXPECT_EQ(At(view.image.pixels, Outside), At(original, Outside)); // selected: as it is
    EXPECT_GT(At(view.image.pixels, Inside).red, 150);                // else under a veil
    Apply();
    EXPECT_TRUE(session.Selection().GetSelection()->IsSelected(Outside));
    EXPECT_FALSE(session.Selection().GetSelection()->IsSelected(Inside));
    EXPECT_TRUE(IP_PixelsEqual(Previewed(), original));
    EXPECT_FALSE(view.image.pixels);

    OpenTestFilter(session);
    Brush(session, Box);
    EXPECT_FALSE(session.History().IsModified()) << "no file holds a selection or a filter's mask";
}

TEST_F(FilterSessionTest, FeathersTheSelection)
{
    session.Selection().SetSelection(MakeBox(Box));
    session.Selection().SetOptions({.featherPercent = 25});
    const CDIBPtr mask = session.Selection().GetToolSelectionMask();
    EXPECT_THAT(At(mask, {9, 20}).red, testing::AllOf(testing::Gt(40), testing::Lt(128)));
    EXPECT_EQ(At(mask, Outside).red, 0);
    EXPECT_EQ(FeatherRadius({3000, 4000}, 25), 100);
    EXPECT_EQ(FeatherRadius({3000, 4000}, 100), 1250);
}

TEST_F(FilterSessionTest, PreviewsOnlyWhatIsInSightAndNothingTwice)
{
    Open(MakePicture({400, 300}));
    view.viewport = {{100, 100, 200, 100}, 0.5};
    std::vector<FilterRenderInfo> calls; // the sharp ones
    TestFilter& filter = OpenTestFilter(session, [&](TestFilter& page) {
        page.run = {.reach = FilterReach::Margin, .marginPixels = 8, .settingsText = u"a"_s};
        page.run.render = [&](const CDIBPtr& source, const FilterRenderInfo& info) {
            if (info.GetPixelScale() == 0.5)
                calls.push_back(info);
            return Negative(source);
        };
    });
    Wait();
    ASSERT_EQ(calls.size(), 1U);
    EXPECT_EQ(calls[0].region, QRect(45, 45, 110, 60));
    EXPECT_NEAR(At(Previewed(), {200, 120}).blue, Inverse(At(Flattened(), {200, 120})).blue, 3);
    EXPECT_EQ(At(Previewed(), {20, 20}), At(Flattened(), {20, 20}));

    session.Preview().UpdatePreview();
    session.Selection().SetOptions({.opacity = 50});
    Wait();
    view.viewport.visible.setWidth(150);
    session.Preview().OnViewportChanged();
    Wait();
    EXPECT_EQ(calls.size(), 1U);

    view.viewport.visible.moveLeft(0);
    session.Preview().OnViewportChanged();
    Wait();
    filter.run.settingsText = u"b"_s;
    session.Preview().UpdatePreview();
    Wait();
    EXPECT_EQ(calls.size(), 3U);
}

TEST_F(FilterSessionTest, ACropIsPreviewedAsAPictureOfItsOwnAlsoOnTheFullScreen)
{
    view.viewport.scale = 0.5;
    OpenTestFilter(session, [](TestFilter& filter) { filter.Crop(Box); });
    Wait();
    EXPECT_EQ(view.image.size, Box.size());
    EXPECT_EQ(view.image.pixels->GetSize(), Box.size() / 2);
    session.Preview().ShowFullScreenPreview();
    Wait();
    Apply();
    EXPECT_TRUE(IP_PixelsEqual(view.fullScreen, Flattened()));
    EXPECT_EQ(At(Flattened(), {0, 0}), At(original, Box.topLeft()));
}

TEST_F(FilterSessionTest, AFilterThatFailsOrIsStoppedHalfwayChangesNothing)
{
    session.Layers().DuplicateLayer(0);
    std::latch reached(1), pressed(1);
    TestFilter& filter = OpenTestFilter(session, [&](TestFilter& page) {
        page.Crop(Box);
        page.run.render = [&, crop = page.run.render](const CDIBPtr& source, const FilterRenderInfo& info) {
            if (!info.isPreview && info.subject == FilterRenderInfo::Subject::Layer) { // the second one
                reached.count_down();
                pressed.wait();
                EXPECT_FALSE(info.progress(1, 2));
            }
            return crop(source, info);
        };
    });
    filters.ApplyFilter();
    reached.wait();
    host.cancel();
    pressed.count_down();
    Wait();
    EXPECT_TRUE(host.errors.isEmpty());

    filter.traits = {};
    filter.newLayer.emplace();
    filter.run.render = [](const CDIBPtr&, const FilterRenderInfo&) -> CDIBPtr { throw std::bad_alloc(); };
    Apply();
    EXPECT_EQ(host.errors.size(), 1);
    EXPECT_TRUE(filters.IsOpen());

    filter.run.render = Negative;
    filters.ApplyFilter();
    filters.EndFilter();
    Wait();
    EXPECT_FALSE(filters.IsOpen());
    EXPECT_EQ(Document().GetLayerCount(), 2);
    EXPECT_EQ(Document().GetLayerImageSize(0), original->GetSize());
    EXPECT_EQ(session.History().GetGroupDepth(), 0);
    EXPECT_EQ(Steps(), 1);
}

TEST_F(FilterSessionTest, ABlurOfAReducedLayerStaysAsStrongWhenTheLayerIsMovedAgain)
{
    ASSERT_TRUE(session.Layers().InsertImageLayer({MakePicture({512, 384}), {}, {}}));
    {
        CLayerMove move(session.History());
        Document().RestoreLayerFromArchive(1);
        Document().SetLayerTransform(1, QTransform::fromScale(0.125, 0.125));
        ASSERT_EQ(move.ApplyMoveToolTransforms(), CLayerMove::Outcome::Recorded);
    }
    OpenTestFilter(session, [](TestFilter& filter) {
        filter.traits.filtersArchive = true;
        filter.run.reach = FilterReach::WholePicture;
        filter.run.render = [](const CDIBPtr& source, const FilterRenderInfo& info) {
            CGaussianBlurParams blur;
            blur.m_radius = 8;
            blur.m_pixelScale = float(info.GetPixelScale());
            return CGaussianBlur().Apply(source, blur);
        };
    });
    Apply();
    EXPECT_TRUE(Document().GetLayer(1)->HasArchive());
    EXPECT_LT(ChangeWhenMadeAgain(), 1);
}

TEST_F(FilterSessionTest, WhatAFilterPlacesOnALayerLargerThanThePictureStaysWhereItIsSeen)
{
    ASSERT_TRUE(session.Layers().InsertImageLayer({MakePicture({150, 90}), {}, {}}));
    ASSERT_TRUE(Document().GetLayer(1)->HasArchive());
    OpenTestFilter(session, [](TestFilter& filter) {
        filter.traits.filtersArchive = true;
        filter.run.reach = FilterReach::WholePicture;
        filter.run.render = [](const CDIBPtr& source, const FilterRenderInfo&) { return IP_Flip(source, true, false); };
    });
    Apply();
    EXPECT_LT(ChangeWhenMadeAgain(), 1);
}

TEST_F(FilterSessionTest, BrushStrokesAreUndoneInsideTheFilterAndItsMaskServesTheNext)
{
    session.Layers().RenameLayer(0, u"x"_s);
    TestFilter& filter = OpenTestFilter(session, [](TestFilter& page) { page.hasChanges = false; });
    EXPECT_FALSE(session.History().CanUndo());
    Brush(session, Box);
    Brush(session, {45, 35, 10, 10});
    EXPECT_TRUE(session.History().Undo());
    Wait();
    EXPECT_GT(At(Previewed(), Inside).red, 190); // the veil, since the filter does nothing yet
    EXPECT_EQ(At(Previewed(), Outside), At(original, Outside));

    filter.hasChanges = true;
    session.Preview().UpdatePreview();
    Apply(CFilterSession::Then::KeepOpen);
    EXPECT_EQ(At(Previewed(), Inside), Inverse(At(original, Inside)));
    EXPECT_FALSE(session.History().Undo()); // not what was before
    EXPECT_TRUE(session.Brushes().RestoreSavedMask());
    Apply();
    EXPECT_TRUE(IP_PixelsEqual(Flattened(), original));
    EXPECT_EQ(Steps(), 3);
}

TEST_F(FilterSessionTest, StrokesOfAPaintingFilterAreKeptOrTakenBack)
{
    for (const bool applies : {false, true}) {
        OpenTestFilter(
            session, [](TestFilter& filter) { filter.traits = {.paintsInView = true, .previewsItself = true}; });
        for (const QPoint at : {Inside, Outside}) {
            CRecordedStroke stroke(session.History());
            stroke.Live()->Put(GetBlankPixels({2, 2}, FormatBGRA32, Blank::White), at);
            stroke.Commit(CUndoRedoParamChangeDIB(u"Dab"_s));
        }
        applies ? filters.ApplyFilter() : filters.EndFilter();
        EXPECT_EQ(IP_PixelsEqual(Previewed(), original), !applies);
        EXPECT_EQ(
            session.History().GetMainHistory().GetUndoNames(), applies ? QStringList{u"Test filter"_s} : QStringList());
    }
}

TEST_F(FilterSessionTest, ABrowserComesBackAndSavingAppliesWhatIsOpen)
{
    const auto browse = [](IFilterCB&, int) -> std::unique_ptr<IEditFilter> {
        auto browser = std::make_unique<TestFilter>();
        browser->traits = {.previewsItself = true, .opensOtherFilters = true};
        return browser;
    };
    const std::array table{TestFilters[0], FilterEntry{u"EFFECTS", browse}};
    TestSession test({.filters = table});
    test.Open();
    ASSERT_TRUE(test.session.Filters().BeginFilter(u"EFFECTS"));
    OpenTestFilter(test.session);
    EXPECT_FALSE(test.session.Filters().BeginFilter(u"EFFECTS"));
    test.session.Filters().EndFilter();
    EXPECT_EQ(test.session.Filters().GetKind(), u"EFFECTS");

    test.session.Layers().AddTextLayer(std::make_shared<CTextLayerSettings>(u"Hi"_s, 12));
    test.host.agrees = false;
    EXPECT_FALSE(test.session.Filters().BeginFilter(u"TEST"));
    EXPECT_EQ(test.session.Filters().GetKind(), u"EFFECTS");
    test.session.Layers().SelectLayers({0});

    OpenTestFilter(test.session);
    bool isSettled = false;
    SettleEditing(test.session, [&](bool settled) { isSettled = settled; });
    test.Wait();
    EXPECT_TRUE(isSettled);
    EXPECT_TRUE(IP_PixelsEqual(test.Flattened(), Negative(original)));
    EXPECT_EQ(test.session.History().GetGroupDepth(), 0);
}

TEST_F(FilterSessionTest, AsksBeforeATextBecomesPixels)
{
    session.Layers().AddTextLayer(std::make_shared<CTextLayerSettings>(u"Hi"_s, 12));
    host.agrees = false;
    EXPECT_FALSE(filters.BeginFilter(u"TEST"));
    EXPECT_TRUE(Document().IsTextLayerAt(1));
    host.agrees = true;
    OpenTestFilter(session);
    EXPECT_EQ(Document().GetLayerCount(), 2);
    EXPECT_TRUE(Document().GetLayer(1)->IsImageLayer());
}

TEST_F(FilterSessionTest, TheHistogramIsOfThePixelsNotOfTheirSize)
{
    const ImageHistogram::Counts before = filters.GetHistogram().Get(ImageHistogram::Red);
    OpenTestFilter(session);
    Apply();
    EXPECT_TRUE(std::equal(before.rbegin(), before.rend(), filters.GetHistogram().Get(ImageHistogram::Red).begin()));
}

TEST(SingleChannel, WhatIsPutBackIsWhatIsFoundAndNothingWraps)
{
    for (const PixelFormat format : {FormatBGR24, FormatRGBA64})
        for (int number = int(ChannelMode::Red); number <= int(ChannelMode::LabB); ++number) {
            SCOPED_TRACE(testing::Message() << number << ' ' << format);
            const auto mode = ChannelMode(number);
            const CDIBPtr picture = TestSession::MakePicture({8, 8}, format);
            IP_Fill(picture, {90, 130, 170});
            const CDIBPtr channel = GetChannelImage(picture, mode);
            EXPECT_TRUE(IP_PixelsEqual(RecombineChannel(picture, channel, mode), picture));

            // The ink that a colour lacks altogether can't grow without its black changing too.
            const auto wanted = uint8_t(At(channel, {}).red + (mode == ChannelMode::Cyan ? 0 : 12));
            IP_Fill(channel, {wanted, wanted, wanted});
            EXPECT_NEAR(At(GetChannelImage(RecombineChannel(picture, channel, mode), mode), {}).red, wanted, 1);
        }
    const CDIBPtr orange = TestSession::MakePicture({8, 8}), white = GetBlankPixels({8, 8}, FormatBGRA32, Blank::White);
    IP_Fill(orange, {0, 130, 250});
    EXPECT_EQ(At(RecombineChannel(orange, white, ChannelMode::LabLightness), {}).red, 255);
}

TEST(PreviewWorker, TheNewestRequestWinsAndCommandsWaitForLongWork)
{
    TestHost host;
    CPreviewWorker worker(host, host);
    std::string order;
    std::latch running(1), go(1);
    const auto preview
        = [&](char name) { return [&, name](CPreviewWorker::Job& job) { job.Deliver([&, name] { order += name; }); }; };
    worker.Request([&](CPreviewWorker::Job& job) {
        preview('a')(job);
        running.count_down();
        go.wait();
        EXPECT_TRUE(job.IsStopped());
    });
    running.wait();
    worker.Request(preview('b'));
    worker.Request(preview('c'));
    go.count_down();
    worker.Wait();
    EXPECT_EQ(order, "ac");

    worker.Request(preview('d'));
    EXPECT_TRUE(worker.Run({}, [&](auto&) { return [&] { order += 'e'; }; }));
    EXPECT_FALSE(worker.Run({}, {}));
    worker.WhenIdle([&] { order += 'f'; });
    EXPECT_TRUE(QTest::qWaitFor([&] { return !worker.IsBusy(); }, 60'000));
    EXPECT_EQ(order, "acef");
}
