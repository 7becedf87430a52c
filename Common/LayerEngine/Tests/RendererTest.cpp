#include "Common/LayerEngine/Tests/TestLayers.h"

using namespace orv;
using namespace Qt::StringLiterals;

namespace {

constexpr QSize Size(40, 30);

CDIBPtr Flat(const std::shared_ptr<CEMMultiLayerManager>& document)
{
    return FlattenDocument(document->GetState());
}

TEST(Renderer, OneLayerComesOutAsItIs)
{
    for (PixelFormat format : {FormatBGRA32, FormatRGBA64}) {
        const CDIBPtr faint = Patch(Size, QColor(201, 77, 13, 1), {3, 4, 20, 9}, format);
        EXPECT_TRUE(IP_PixelsEqual(Flat(DocumentOf({faint})), faint));
    }
    for (PixelFormat format : {FormatGray1, FormatPalette8, FormatGray8, FormatGray16, FormatBGR24})
        for (const QSize size : {Size, QSize(1, 1)})
            EXPECT_EQ(
                MeanDifference(ToQImage(Flat(DocumentOf({Photo(size, format)}))), ToQImage(Photo(size, format))), 0)
                << format;
}

TEST(Renderer, MasksClippingAndOpacityEachCountOnce)
{
    const auto document
        = DocumentOf({Patch(Size, Qt::black), Patch(Size, Qt::red, {0, 0, 20, 30}), Patch(Size, Qt::white)});
    document->SetLayerMask(1, MaskOf(Size, {0, 0, 40, 10}), false);
    document->SetLayerOpacity(1, 40);
    document->SetLayerClipped(2, true);
    EXPECT_EQ(ColourAt(Flat(document), 5, 5), QColor(102, 102, 102));
    EXPECT_EQ(ColourAt(Flat(document), 25, 5), QColor(Qt::black));
    EXPECT_EQ(ColourAt(Flat(document), 5, 15), QColor(Qt::black));
    document->SetLayerMaskEnabled(1, false);
    EXPECT_EQ(ColourAt(Flat(document), 5, 15), QColor(102, 102, 102));
    document->SetLayerVisibility(1, false);
    EXPECT_EQ(ColourAt(Flat(document), 5, 5), QColor(Qt::black));
}

TEST(Renderer, AnAdjustmentChangesColoursAndNotTheAlpha)
{
    const auto document = DocumentOf({Patch(Size, QColor(255, 0, 100, 100), {0, 0, 20, 30})});
    document->InsertAdjustmentLayer(std::make_shared<CAdjustmentLayerInvertSettings>());
    document->SetLayerImage(MaskOf(Size, {0, 0, 40, 10}), 1, EditTarget::Mask);
    EXPECT_EQ(ColourAt(Flat(document), 5, 5), QColor(0, 255, 155, 100));
    EXPECT_EQ(ColourAt(Flat(document), 5, 15), QColor(255, 0, 100, 100));
    EXPECT_EQ(ColourAt(Flat(document), 25, 5).alpha(), 0);
    document->SetLayerTransform(1, QTransform::fromTranslate(0, 10));
    EXPECT_EQ(ColourAt(Flat(document), 5, 15), QColor(0, 255, 155, 100));
}

TEST(Renderer, AShadowFallsRightAndDown)
{
    const auto document = DocumentOf({Patch({100, 100}, Qt::red, {10, 10, 20, 20})});
    document->SetLayerEffect(0, CLayerEffectDropShadow{.active = true, .radius = 0});
    EXPECT_EQ(IP_GetContentBounds(Flat(document)), QRect(10, 10, 45, 45));
    EXPECT_EQ(ColourAt(Flat(document), 40, 40), QColor(Qt::black));
}

TEST(Renderer, EffectsGrowWithThePicture)
{
    const CLayerEffect effects[] = {CLayerEffectInnerGlow{.active = true, .blur = 3}, CLayerEffectBevel{.active = true},
        CLayerEffectBlur{.active = true, .strength = 40}};
    for (const CLayerEffect& effect : effects) {
        const auto enlarged = [&](int factor) {
            const QSize size = QSize(100, 80) * factor;
            const auto document = DocumentOf({GetBlankPixels(size, FormatBGRA32, Blank::White),
                Patch(size, Qt::red, {30 * factor, 20 * factor, 40 * factor, 40 * factor})});
            LayerProperties properties;
            properties.effects.SetEffect(effect);
            properties.ScaleLengths(factor);
            document->SetLayerEffects(1, properties.effects);
            return ToQImage(Flat(document)).scaled(100, 80, Qt::IgnoreAspectRatio, Qt::SmoothTransformation);
        };
        EXPECT_LT(MeanDifference(enlarged(1), enlarged(12)), 1) << effect.index();
    }
}

// Whatever the view keeps from frame to frame, it must show what a new rendering shows.
TEST(Renderer, TheViewNeverShowsWhatIsStale)
{
    const auto document = RichDocument();
    const auto dab = [&](int index, EditTarget target, QPoint at) {
        const CDIBPtr patch
            = Patch({30, 30}, Qt::darkBlue, {}, target == EditTarget::Mask ? FormatGray8 : FormatBGRA32);
        EXPECT_TRUE(document->WriteLayerPatch(index, target, patch, at));
    };
    const std::function<void()> changes[] = {
        [&] {
            dab(0, EditTarget::Image, {240, 260});
        },
        [&] {
            dab(1, EditTarget::Mask, {230, 130});
        },
        [&] {
            dab(2, EditTarget::Image, {490, 130});
        },
        [&] {
            dab(3, EditTarget::Mask, {320, 160});
        },
        [&] {
            dab(4, EditTarget::Mask, {100, 200});
        },
        [&] { document->SetLayerVisibility(3, false); },
        [&] { document->SetLayerOpacity(1, 30); },
        [&] {
            document->SetTextLayerSettings(5, TextOf(u"Other"_s, 50, {400, 300}));
        },
        [&] { document->SelectLayerByIndex(5); },
        [&] { document->SetLayerTransform(2, QTransform(0.9, 0.3, -0.3, 0.9, 10, -90)); },
        [&] {
            dab(2, EditTarget::Image, {250, 250});
        },
        [&] {
            document->SetLayerProcessedImage(Patch({20, 10}, Qt::cyan), 0, EditTarget::Image, {200, 100, 200, 100});
        },
        [&] { document->DiscardProcessedImages(); },
        [&] { document->AddEmptyLayer(0); },
        [&] {
            dab(1, EditTarget::Image, {10, 10});
        },
        [&] { document->InsertAdjustmentLayer(std::make_shared<CAdjustmentLayerDehazeSettings>(), 2); },
        [&] {
            dab(0, EditTarget::Image, {300, 20});
        },
        [&] { document->SetLayerClipped(2, true); },
        [&] { document->SetLayerTransform(1, QTransform::fromScale(3, 4)); },
        [&] { document->MoveLayer(0, 3); },
        [&] { document->DeleteLayer(document->GetLayerCount() - 1); },
    };
    const struct {
        QSize output;
        QRect region;
    } views[] = {{{600, 400}, {0, 0, 560, 370}}, {{377, 251}, {0, 0, 377, 251}}};
    CEMLayerRenderer renderers[] = {CEMLayerRenderer(document), CEMLayerRenderer(document)};
    for (int step = -1; step < int(std::size(changes)); ++step) {
        if (step >= 0)
            changes[step]();
        for (int i : {0, 1}) {
            const QRect region = views[i].region.translated(i == 0 ? QPoint(step / 3 * 6, step / 3 * 5) : QPoint());
            const ViewFrame frame = renderers[i].RenderViewRegion(views[i].output, region);
            ASSERT_TRUE(IP_PixelsEqual(frame.pixels, renderers[i].RenderToDIB(views[i].output, region)))
                << step << " " << i;
            EXPECT_TRUE(renderers[i].RenderViewRegion(views[i].output, region).changed.isEmpty()) << step;
            if (step == 0) {
                EXPECT_LT(frame.changed.width(), 100);
            }
        }
    }
}

TEST(Renderer, ASmallerViewIsTheAverageOfTheLargeOne)
{
    for (PixelFormat format : {FormatBGRA32, FormatRGBA64}) {
        CEMLayerRenderer renderer(RichDocument(format));
        const QImage expected
            = ToQImage(renderer.RenderToDIB()).scaled(222, 148, Qt::IgnoreAspectRatio, Qt::SmoothTransformation);
        for (ViewQuality quality : {ViewQuality::Sharp, ViewQuality::Draft})
            EXPECT_LT(MeanDifference(
                          ToQImage(renderer.RenderViewRegion({222, 148}, {0, 0, 222, 148}, quality).pixels), expected),
                2);
    }
}

TEST(Renderer, MergingBakingAndRasterizingKeepTheLook)
{
    const auto document = RichDocument();
    CEMLayerRenderer renderer(document);
    document->SelectLayerByIndex(0);
    document->AddSubLayerToSelectedLayer(Patch({600, 400}, Qt::green, {10, 300, 50, 50}), {});
    document->SetSubLayerTransform(0, QTransform::fromTranslate(30, 20));
    document->SetLayerTransform(1, QTransform(0.5, 0.1, -0.1, 0.5, 60, 90));
    const QImage before = ToQImage(renderer.RenderToDIB());
    EXPECT_EQ(before.pixelColor(85, 365), QColor(Qt::green));

    document->SetLayerImage(renderer.MergeSubLayer(0, true, true), 0, EditTarget::Image);
    document->RemoveSubLayer(0);
    document->SetLayerMaskFeathering(1, 4); // it counts in the layer's own pixels
    ASSERT_TRUE(document->BakeLayerTransforms());
    document->RasterizeTextLayer(5, renderer.RasterizeTextLayer(5, true), true);
    EXPECT_EQ(document->GetLayerName(5), u"Zoë <3"_s);
    EXPECT_EQ(document->MergeLayerDown(1, renderer.MergeLayerDown(1, 0)), 0);
    EXPECT_LT(MeanDifference(ToQImage(renderer.RenderToDIB()), before), 0.3);

    EXPECT_FALSE(renderer.MergeLayerDown(2, 1, [](int, int) { return false; }));
    EXPECT_EQ(document->GetLayerOpacity(1), 80);
}

} // namespace
