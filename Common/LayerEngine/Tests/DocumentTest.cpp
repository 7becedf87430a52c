#include "Common/LayerEngine/CLiveStroke.h"
#include "Common/LayerEngine/CSelection.h"
#include "Common/LayerEngine/File/CORVCFileFactory.h"
#include "Common/LayerEngine/Tests/TestLayers.h"
#include "Common/PImage/Filters/Selection/CMagicWandSelector.h"

#include <QDirIterator>

#include <set>

using namespace orv;
using namespace Qt::StringLiterals;

namespace {

constexpr QSize Size(40, 30);

TEST(Document, NamesCountOn)
{
    const auto document = DocumentOf({Photo(Size), Photo(Size), Photo(Size)});
    EXPECT_EQ(document->GetLayerName(2), u"Layer 3"_s);
    for (int index = 0; const QString& name : {u"Sky"_s, u"Sky 2"_s, u"Sky 7x"_s})
        document->SetLayerName(index++, name);
    EXPECT_EQ(document->MakeUniqueLayerName(u"Sky"_s, false), u"Sky 3"_s);
    EXPECT_EQ(document->GetLayerName(document->DuplicateLayer(document->DuplicateLayer(0))), u"Sky copy 2"_s);
}

TEST(Document, ANewLayerFitsTheOthersAndKeepsItsAlpha)
{
    const auto document = DocumentOf({Photo(Size, FormatRGBA64), Patch({10, 50}, Qt::red, {}, FormatBGR24)});
    const CDIBPtr image = document->GetLayerImage(1);
    EXPECT_EQ(image->GetPixelFormat(), FormatRGBA64);
    EXPECT_EQ(image->GetSize(), QSize(40, 50));
    EXPECT_EQ(IP_GetContentBounds(image), QRect(0, 0, 10, 50));
    EXPECT_TRUE(document->IsLayerOversized(1));
    EXPECT_EQ(document->GetCanvasSize(), Size);
    EXPECT_EQ(document->HitTestLayers({5, 5}), 1);
    EXPECT_EQ(document->HitTestLayers({20, 5}), 0);
}

TEST(Document, TheSelectedLayerFollowsChangesOfTheStack)
{
    const auto document = DocumentOf({Photo(Size), Photo(Size), Photo(Size)});
    EXPECT_EQ(document->DeleteLayer(0), 1);
    document->MoveLayer(1, 0);
    ASSERT_TRUE(document->AddLayerMask(0, true, true));
    EXPECT_EQ(document->AddTemporaryTopLayer(Photo(Size), true), 2);
    document->RemoveTemporaryTopLayer();
    EXPECT_EQ(document->GetSelectedLayerIndices(), std::vector{0});
    EXPECT_EQ(document->GetEditTarget(), EditTarget::Mask);

    document->SetLayerMaskEnabled(0, false);
    EXPECT_FALSE(document->IsLayerMaskEnabled(document->DuplicateSelectedLayer()));
    document->RemoveLayerMask(0);
    EXPECT_EQ(document->GetEditTarget(), EditTarget::Image);
    EXPECT_EQ(document->DeleteLayer(7), -1);
}

TEST(Document, PaintingReachesNeitherASnapshotNorAnotherBlankLayer)
{
    const auto document = DocumentOf({Photo(Size)});
    document->AddEmptyLayer(0);
    document->AddEmptyLayer(1);
    EXPECT_EQ(document->GetLayerImage(1), document->GetLayerImage(2));
    const DocumentState before = document->GetState();
    for (int index : {0, 1})
        ASSERT_TRUE(document->WriteLayerPatch(index, EditTarget::Image, Patch({4, 4}, Qt::red), {38, -2}));
    EXPECT_EQ(IP_GetContentBounds(document->GetLayerImage(1)), QRect(38, 0, 2, 2));
    EXPECT_TRUE(IP_GetContentBounds(document->GetLayerImage(2)).isEmpty());
    EXPECT_TRUE(IP_PixelsEqual(before.layers[0].GetImage(), Photo(Size)));

    const CDIB* own = document->GetLayerImage(0).Get();
    document->WriteLayerPatch(0, EditTarget::Image, Patch({4, 4}, Qt::red), {});
    EXPECT_EQ(document->GetLayerImage(0).Get(), own) << "only the first patch copies the layer";
}

TEST(Document, WhatLeftTheCanvasComesBackFromTheArchive)
{
    const QTemporaryDir work;
    for (const QString& folder : {work.path(), u"/proc/none"_s}) {
        const CDIBPtr original = Patch(Size, QColor(9, 8, 7, 100), {2, 3, 30, 20}, FormatRGBA64);
        const auto document = DocumentOf({original}, folder);
        document->AddLayerMask(0, true, false);
        document->SetLayerTransform(0, QTransform::fromTranslate(25, 1));
        ASSERT_TRUE(document->BakeLayerTransforms());
        EXPECT_EQ(IP_GetContentBounds(document->GetLayerImage(0)), QRect(27, 4, 13, 20));
        EXPECT_EQ(IP_GetContentBounds(document->GetLayerImage(0, EditTarget::Mask)), QRect({}, Size))
            << "what is painted beside it later can be seen";

        ASSERT_TRUE(document->RestoreLayerFromArchive(0));
        EXPECT_TRUE(IP_PixelsEqual(document->GetLayerImage(0), original));
        EXPECT_EQ(document->GetLayerTransform(0), QTransform::fromTranslate(25, 1));
    }
    EXPECT_TRUE(QTest::qWaitFor(
        [&] { return !QDirIterator(work.path(), QDir::Files, QDirIterator::Subdirectories).hasNext(); }, 60'000));
}

TEST(Document, WhatIsPaintedOnAMovedLayerComesAlongAndCutsNothingOff)
{
    const std::pair<const char*, QTransform> places[]{
        {"a gap at the left", QTransform::fromTranslate(10, 5)},
        {"turned", QTransform().translate(25, -20).rotate(30)},
        {"reduced", QTransform::fromTranslate(-9, 12).scale(0.6, 0.6)},
        {"enlarged", QTransform::fromTranslate(-40, 7).scale(1.7, 1.7)},
    };
    for (const auto& [name, place] : places) {
        SCOPED_TRACE(name);
        const auto document = DocumentOf({Photo(Size), Photo({90, 70})});
        document->AddLayerMask(1, true, false);
        const CDIBPtr hole = GetBlankPixels({9, 9}, FormatGray8, Blank::Clear);
        document->WriteLayerPatch(1, EditTarget::Mask, hole, {70, 40}); // beyond the canvas
        document->SetLayerTransform(1, place);
        ASSERT_TRUE(document->BakeLayerTransforms());
        const auto shift = [](CEMLayer layer) {
            EXPECT_TRUE(layer.RestoreFromArchive());
            layer.SetTransform(layer.GetTransform() * QTransform::fromTranslate(-15, -10));
            EXPECT_TRUE(layer.BakeTransform(Size, {}));
            return layer;
        };
        const CEMLayer untouched = shift(*document->GetLayer(1));
        document->WriteLayerPatch(1, EditTarget::Image, Patch({6, 6}, Qt::red), {2, 12}); // over the edge
        document->WriteLayerPatch(1, EditTarget::Image, Patch({4, 4}, Qt::transparent), {22, 12});
        document->WriteLayerPatch(1, EditTarget::Mask, hole, {25, 15});
        const CEMLayer seen = *document->GetLayer(1), moved = shift(seen);

        constexpr QRect Shared(0, 0, 25, 20);
        for (const EditTarget target : {EditTarget::Image, EditTarget::Mask}) {
            const CDIBPtr now = moved.GetPixels(target).GetVersion();
            EXPECT_TRUE(IP_PixelsEqual(
                CopyPart(now, Shared), CopyPart(seen.GetPixels(target).GetVersion(), Shared.translated(15, 10))));
            for (const QRect& rest : {QRect(25, 0, 15, 30), QRect(0, 20, 25, 10)}) // came from beyond the canvas
                EXPECT_LT(MeanDifference(ToQImage(CopyPart(now, rest)),
                              ToQImage(CopyPart(untouched.GetPixels(target).GetVersion(), rest))),
                    1);
        }
    }
}

TEST(Document, APhotoThatLiesBesideTheCanvasOutlivesAnEraserThatMeetsNothing)
{
    const CDIBPtr photo = Photo(Size);
    const auto document = DocumentOf({photo, photo});
    document->SetLayerTransform(1, QTransform::fromTranslate(Size.width() + 5, 0));
    ASSERT_TRUE(document->BakeLayerTransforms());
    document->WriteLayerPatch(1, EditTarget::Image, Patch({6, 6}, Qt::transparent), {7, 8});
    ASSERT_TRUE(document->RestoreLayerFromArchive(1));
    EXPECT_TRUE(IP_PixelsEqual(document->GetLayerImage(1), photo));
}

TEST(Document, StrokesAndANewMaskLeaveWhatLiesBeyondTheCanvas)
{
    const CDIBPtr original = Photo({90, 70}), dot = Patch({4, 3}, Qt::red);
    const auto document = DocumentOf({Photo(Size), original});
    document->SetLayerTransform(1, QTransform::fromTranslate(-10, -20));
    ASSERT_TRUE(document->BakeLayerTransforms());
    document->WriteLayerPatch(1, EditTarget::Image, dot, {20, 8});
    CDIBAndCachedVersions painted(original);
    painted.WritePatch(dot, {30, 28});
    CDIBAndCachedVersions cut(document->GetLayerImage(1)); // as when a selection is deleted
    cut.WritePatch(Patch({4, 3}, Qt::transparent), {1, 2});
    document->SetLayerImage(cut.GetVersion(), 1, EditTarget::Image, false);
    painted.WritePatch(Patch({4, 3}, Qt::transparent), {11, 22});
    ASSERT_TRUE(document->AddLayerMask(1, true, true));
    document->WriteLayerPatch(1, EditTarget::Mask, GetBlankPixels({4, 3}, FormatGray8, Blank::Clear), {5, 6});
    const CDIBPtr drawn = document->GetLayerImage(1, EditTarget::Mask);

    // The same from the file.
    std::vector<PageAndImage> pages;
    for (const PageToWrite& page : CORVCFileFactory::CreatePages(document->GetState(), Photo(Size), true))
        pages.push_back({page.image(), page.description});
    const auto loaded = CORVCFileFactory::LoadDocument(pages, {});
    ASSERT_TRUE(loaded);
    for (CEMLayer layer : {*document->GetLayer(1), loaded->layers[1]}) {
        EXPECT_TRUE(IP_PixelsEqual(layer.GetMask(), drawn));
        ASSERT_TRUE(layer.RestoreFromArchive());
        EXPECT_TRUE(IP_PixelsEqual(layer.GetImage(), painted.GetVersion()));
        EXPECT_TRUE(IP_PixelsEqual(CopyPart(layer.GetMask(), {{10, 20}, Size}), drawn));
        EXPECT_EQ(ColourAt(layer.GetMask(), 89, 69), QColor(Qt::white)) << "as at the edge";
        layer.SetTransform({});
        ASSERT_TRUE(layer.BakeTransform(Size, {}));
        EXPECT_TRUE(IP_PixelsEqual(layer.GetImage(), CopyPart(painted.GetVersion(), {{}, Size})));
        EXPECT_EQ(ColourAt(layer.GetMask(), 16, 27), QColor(Qt::black));
    }
}

TEST(Document, ATurnedCutOutHasSmoothEdgesOfItsOwnColour)
{
    const CDIBPtr cutOut = Patch({60, 60}, Qt::transparent); // black beneath
    CDIBAndCachedVersions pixels(cutOut);
    pixels.WritePatch(Patch({30, 30}, Qt::white), {15, 15});
    const auto document = DocumentOf({pixels.GetVersion()});
    document->SetLayerTransform(0, QTransform().translate(30, 30).rotate(20).translate(-30, -30));
    ASSERT_TRUE(document->BakeLayerTransforms());
    std::set<int> covers;
    for (int x = 0; x < 60; ++x) {
        const QColor colour = ColourAt(document->GetLayerImage(0), x, 18);
        covers.insert(colour.alpha());
        EXPECT_TRUE(colour.alpha() == 0 || colour.red() > 250) << x;
    }
    EXPECT_GT(covers.size(), 2U) << "no steps";
}

TEST(Document, ATurnedPhotoHasSmoothEdgesAndAnEnlargedOneFillsTheCanvas)
{
    const auto document = DocumentOf({Patch({60, 60}, Qt::white), Patch({30, 30}, Qt::white)});
    document->SetLayerTransform(1, QTransform().translate(30, 10).rotate(20));
    document->SetLayerTransform(0, QTransform::fromScale(1.5, 1.5));
    ASSERT_TRUE(document->BakeLayerTransforms());
    std::set<int> covers;
    for (int x = 0; x < 60; ++x)
        covers.insert(ColourAt(document->GetLayerImage(1), x, 15).alpha());
    EXPECT_GT(covers.size(), 2U) << "no steps";
    EXPECT_TRUE(IP_IsOpaque(document->GetLayerImage(0)));
}

TEST(Document, TheTwoFrequenciesGiveThePictureBack)
{
    const auto document = DocumentOf({Photo({120, 90})});
    ASSERT_TRUE(document->SplitFrequencies(0, 6));
    EXPECT_EQ(document->GetLayerName(1), u"Layer 1 (HF)"_s);
    EXPECT_GT(MeanDifference(ToQImage(document->GetLayerImage(0)), MakeTestPicture(120, 90)), 2);
    EXPECT_LT(MeanDifference(ToQImage(FlattenDocument(document->GetState())), MakeTestPicture(120, 90)), 1);
}

TEST(Document, TheDetailOfAScaledLayerStaysWhenItIsMovedAgain)
{
    const QTemporaryDir work;
    const auto document = DocumentOf({Photo({400, 300})}, work.path());
    document->SetLayerTransform(0, QTransform::fromScale(0.25, 0.25));
    ASSERT_TRUE(document->BakeLayerTransforms() && document->SplitFrequencies(0, 6));
    const QImage detail = ToQImage(document->GetLayerImage(1));
    ASSERT_TRUE(document->RestoreLayerFromArchive(1));
    document->SetLayerTransform(1, QTransform::fromScale(0.25, 0.25) * QTransform::fromTranslate(100, 0));
    ASSERT_TRUE(document->BakeLayerTransforms());
    const QImage moved = ToQImage(document->GetLayerImage(1));
    EXPECT_LT(MeanDifference(moved.copy(120, 20, 60, 35), detail.copy(20, 20, 60, 35)), 1);
}

TEST(LiveStroke, KeepsWhatWasThereOrTakesAllBack)
{
    const auto document = DocumentOf({Photo({300, 200})});
    {
        CLiveStroke stroke(document, 0, EditTarget::Image);
        stroke.Put(Patch({50, 50}, Qt::transparent), {100, 100});
        EXPECT_EQ(ColourAt(document->GetLayerImage(0), 130, 130).alpha(), 0);
    }
    EXPECT_TRUE(IP_PixelsEqual(document->GetLayerImage(0), Photo({300, 200})));

    CLiveStroke stroke(document, 0, EditTarget::Image);
    stroke.Put(Patch({50, 50}, Qt::red), {100, 100});
    stroke.Put(Patch({200, 20}, Qt::blue), {120, 140});
    EXPECT_EQ(stroke.GetTouchedArea(), QRect(100, 100, 200, 60));
    const CPixelSquares before = stroke.Finish();
    const CDIBPtr after = document->GetLayerImage(0);
    EXPECT_EQ(ColourAt(after, 130, 145), QColor(Qt::blue));
    const CDIBPtr part = CopyPart(after, {90, 90, 210, 110});
    before.CopyTo(part, {90, 90, 210, 110});
    EXPECT_TRUE(IP_PixelsEqual(part, CopyPart(Photo({300, 200}), {90, 90, 210, 110})));
}

TEST(Selection, ShapesAreAddedSubtractedAndMoved)
{
    CSelection selection(QSize(101, 50));
    selection.ApplyShape({30, 40, -20, -30}, SelectionMode::Subtract, SelectionShape::Rectangle);
    EXPECT_EQ(selection.GetBounds(), QRect(10, 10, 20, 30));

    CSelection copy(selection);
    copy.BeginEdit(SelectionMode::Add);
    for (const QPoint point : {QPoint(60, 5), QPoint(90, 5), QPoint(90, 35)})
        copy.AddPoint(point);
    copy.ApplyPolygon();
    copy.ApplyShape({15, 15, 10, 10}, SelectionMode::Subtract, SelectionShape::Ellipse);
    EXPECT_EQ(copy.GetBounds(), QRect(QPoint(10, 5), QPoint(90, 39)));
    EXPECT_TRUE(copy.IsSelected({85, 10}) && copy.IsSelected({15, 15}));
    EXPECT_FALSE(copy.IsSelected({65, 30}) || copy.IsSelected({20, 20}) || selection.IsSelected({85, 10}));

    ASSERT_TRUE(selection.Combine(MaskOf({101, 50}, {0, 0, 101, 20}), SelectionMode::Subtract));
    selection.Offset({80, -5});
    EXPECT_EQ(selection.GetBounds(), QRect(90, 15, 11, 20));
    selection.SelectAll();
    selection.Invert();
    EXPECT_TRUE(selection.IsEmpty());

    CMagicWandSelectorParams wand;
    wand.m_seedX = wand.m_seedY = 7;
    wand.m_compareMode = WandMode::Rgb;
    ASSERT_TRUE(selection.MagicWand(Patch({101, 50}, Qt::red, {5, 6, 7, 8}, FormatRGBA64), wand, SelectionMode::Add));
    EXPECT_EQ(selection.GetBounds(), QRect(5, 6, 7, 8));
}

} // namespace
