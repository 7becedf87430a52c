#include "Common/LayerEngine/BlankPixels.h"
#include "Common/LayerEngine/Text/CTextLayerSettings.h"
#include "Common/PImage/Adjustments/CAdjustmentLayerFactory.h"
#include "Common/PImage/Fill.h"
#include "Common/PImage/Filters/Geometry/CExpandImage.h"
#include "Common/PImage/Geometry.h"
#include "Common/PImage/Scaling.h"
#include "Common/ZozuDez/Session/CLayerMove.h"
#include "Common/ZozuDez/Session/Commands/CEditClipboard.h"
#include "Common/ZozuDez/Session/Commands/CEditGeometry.h"
#include "Common/ZozuDez/Session/Commands/CEditLayers.h"
#include "Common/ZozuDez/Session/Commands/CEditMasks.h"
#include "Common/ZozuDez/Session/Commands/CEditSelection.h"
#include "Common/ZozuDez/Session/Commands/LayerCommandRules.h"
#include "Common/ZozuDez/Session/Tests/TestSession.h"

#include <QClipboard>
#include <QColorSpace>
#include <QFontDatabase>
#include <QGuiApplication>
#include <QMimeData>

using namespace orv;
using namespace Qt::StringLiterals;

namespace {

struct CommandsTest
    : testing::Test
    , TestSession {
    CommandsTest() { Open(); }
    [[nodiscard]] bool Offers(LayerCommand command) const
    {
        return IsLayerCommandEnabled(command, session.GetCommandFacts());
    }
    [[nodiscard]] ColorQuad PixelOf(int layer, int x, int y, EditTarget target = EditTarget::Image) const
    {
        return Document().GetLayerImage(layer, target)->GetPixelBGRA(x, y);
    }

    CEditLayers& layers = session.Layers();
    CEditSelection& selection = session.Selection();
};

} // namespace

TEST_F(CommandsTest, AnAdjustmentTakesTheSelectionAndCantBeTheLastLayer)
{
    selection.SetSelection(MakeBox({10, 10, 20, 20}));
    layers.AddAdjustmentLayer(CAdjustmentLayerFactory::CreateByType(AdjustmentType::Invert));
    EXPECT_FALSE(selection.HasSelection());
    EXPECT_EQ(Flattened()->GetPixel(15, 15).red, 255 - PixelOf(0, 15, 15).red);
    EXPECT_EQ(Flattened()->GetPixel(5, 5).red, PixelOf(0, 5, 5).red);
    EXPECT_TRUE(Offers(LayerCommand::Delete) && Offers(LayerCommand::MergeDown) && Offers(LayerCommand::InvertMask));
    EXPECT_FALSE(Offers(LayerCommand::DeleteMask) || Offers(LayerCommand::SplitFrequencies));

    layers.SelectLayers({0});
    EXPECT_FALSE(Offers(LayerCommand::Delete) || Offers(LayerCommand::MergeDown));
    EXPECT_FALSE(layers.DeleteSelectedLayers());
    EXPECT_FALSE(layers.MergeDown(0));
    EXPECT_FALSE(layers.SetLayerOpacity(7, 50) || layers.MoveLayer(0, 7) || layers.DuplicateLayer(-1));
    EXPECT_EQ(Steps(), 2);
}

TEST_F(CommandsTest, OnlyPicturesAreAlignedOrBlended)
{
    layers.AddTextLayer(std::make_shared<CTextLayerSettings>(u"Hi"_s, 12));
    layers.InsertImageLayer({.image = MakePicture()});
    layers.SelectLayers({1, 2});
    EXPECT_FALSE(Offers(LayerCommand::AlignOrBlend));
    layers.SelectLayers({0, 1, 2});
    EXPECT_TRUE(Offers(LayerCommand::AlignOrBlend));
}

TEST_F(CommandsTest, ANewTextHasAFontThatIsThere)
{
    ASSERT_TRUE(layers.AddTextLayerAt({5, 5}, u"Hi"_s));
    EXPECT_TRUE(QFontDatabase::hasFamily(Document().GetTextLayerSettings(1)->GetFormatAt(0).fontFamily));
}

TEST_F(CommandsTest, CombinesAMaskWithTheSelection)
{
    session.Masks().MaskFromImage(0, MakeBox({0, 0, 30, 48})->GetMask());
    const std::map<MaskCombine, std::array<int, 3>> cases{// in the mask, in both, in the selection
        {MaskCombine::Add, {255, 255, 255}}, {MaskCombine::Subtract, {0, 0, 255}},
        {MaskCombine::Intersect, {0, 255, 0}}};
    for (const auto& [how, expected] : cases) {
        selection.SetSelection(MakeBox({20, 0, 30, 48}));
        selection.CombineMaskWithSelection(0, how);
        const CDIBPtr mask = selection.GetSelection()->GetMask();
        EXPECT_EQ((std::array<int, 3>{mask->GetPixel(5, 9).red, mask->GetPixel(25, 9).red, mask->GetPixel(40, 9).red}),
            expected);
    }
}

TEST_F(CommandsTest, TheCanvasTakesEverythingAlong)
{
    layers.InsertImageLayer({.image = MakePicture()});
    session.Masks().MaskFromImage(1, MakeBox({0, 0, 30, 48})->GetMask());
    layers.AddTextLayer(std::make_shared<CTextLayerSettings>(u"Hi"_s, 12));
    const QRectF text = Document().GetTextLayerSettings(2)->GetBounds();
    layers.SelectLayers({0});
    selection.SetSelection(MakeBox({2, 2, 5, 5}));
    Document().SetGuidelines({{false, 20}, {true, 30}});

    CResizeCanvasParams params;
    params.m_filteredImageSize = {64, 48};
    EXPECT_FALSE(session.Geometry().ResizeCanvasAllLayers(params));
    params.m_filteredImageSize = {100, 70};
    params.m_leftMargin = 10;
    params.m_bottomMargin = 4;
    params.m_background = {.red = 200};
    params.m_alpha = 0xFFFF;
    ASSERT_TRUE(session.Geometry().ResizeCanvasAllLayers(params));
    EXPECT_FALSE(layers.AddEmptyLayer()); // while it runs
    Wait();

    EXPECT_EQ(PixelOf(0, 0, 0), (ColorQuad{0, 0, 200, 255}));
    EXPECT_EQ(PixelOf(0, 10, 18), MakePicture()->GetPixelBGRA(0, 0));
    EXPECT_EQ(PixelOf(1, 0, 0).reserved, 0);
    EXPECT_EQ(PixelOf(1, 0, 0, EditTarget::Mask).red, 255);
    EXPECT_EQ(Document().GetTextLayerSettings(2)->GetBounds(), text.translated(10, 18));
    EXPECT_EQ(Document().GetLayerImageSize(2), QSize(100, 70));
    EXPECT_EQ(selection.GetSelection()->GetBounds().topLeft(), QPoint(12, 20));
    EXPECT_EQ(Document().GetGuidelines(), (std::vector<Guideline>{{false, 30}, {true, 48}}));
    EXPECT_EQ(view.moved, QTransform::fromTranslate(10, 18));
    session.History().Undo();
    EXPECT_TRUE(view.moved.isIdentity());

    params.m_filteredImageSize = {2'000'000, 2'000'000};
    session.Geometry().ResizeCanvasAllLayers(params);
    Wait();
    EXPECT_EQ(host.errors.size(), 1);
    EXPECT_EQ(Document().GetCanvasSize(), QSize(64, 48));
}

TEST_F(CommandsTest, ABorderAndTurnedCornersAreColouredOnThePhotoWhenATextIsSelected)
{
    using Subject = FilterRenderInfo::Subject;
    layers.AddTextLayer(std::make_shared<CTextLayerSettings>(u"Hi"_s, 12));
    EditState state{.document = Document().GetState()};
    std::vector<Subject> subjects;
    const FilterRun run{.render = [&](const CDIBPtr& source, const FilterRenderInfo& info) {
        subjects.push_back(info.subject);
        return source;
    }};
    ASSERT_TRUE(ApplyFilterToAllLayers(state, run, {.fullSize = Document().GetCanvasSize()}));
    EXPECT_EQ(subjects, std::vector{Subject::Layer});
}

TEST_F(CommandsTest, EffectsLookTheSameInASmallerPicture)
{
    const QSize full(256, 192), half = full / 2;
    Open(MakePicture(full));
    CLayerEffectStack effects;
    effects.bevel = {.active = true};
    effects.outline = {.active = true};
    effects.dropShadow = {.active = true};
    const CDIBPtr box = MakeClearPixels(full, FormatBGRA32);
    IP_CopyRect(MakePicture(full), {60, 50, 100, 80}, box, {60, 50});
    layers.InsertImageLayer({.image = box});
    layers.SetLayerEffects(1, effects);
    const QImage expected = ToQImage(IP_Resize(Flattened(), half, ResizeKind::Filtered));

    EditState resized{.document = Document().GetState()};
    const FilterRun run{.render = [&](const CDIBPtr& source, const FilterRenderInfo&) {
        return IP_Resize(source, half, ResizeKind::Filtered);
    }};
    ASSERT_TRUE(ApplyFilterToAllLayers(resized, run, {.fullSize = full}));
    EXPECT_LT(MeanDifference(ToQImage(FlattenDocument(resized.document)), expected), 4);
    EXPECT_LT(MeanDifference(ToQImage(FlattenDocument(Document().CreateScaledCopy(half)->GetState())), expected), 4);
}

TEST_F(CommandsTest, CutAndPasteKeepThePlace)
{
    selection.SetSelection(MakeBox({10, 10, 20, 20}));
    ASSERT_TRUE(session.Clipboard().Cut());
    EXPECT_EQ(PixelOf(0, 15, 15).reserved, 0);
    ASSERT_TRUE(session.Clipboard().Paste());
    EXPECT_EQ(PixelOf(1, 5, 5).reserved, 0);
    EXPECT_TRUE(IP_PixelsEqual(Flattened(), MakePicture()));
}

TEST_F(CommandsTest, OtherProgramsGetOnlyWhatIsSelected)
{
    const auto circle = std::make_shared<CSelection>(MakePicture()->GetSize());
    circle->ApplyShape({10, 5, 20, 20}, SelectionMode::New, SelectionShape::Ellipse);
    selection.SetSelection(circle);
    ASSERT_TRUE(session.Clipboard().CopyToClipboard());
    const QImage given = QImage::fromData(QGuiApplication::clipboard()->mimeData()->data(u"image/png"_s));
    const QRect selected = circle->GetBounds();
    ASSERT_EQ(given.size(), selected.size());
    EXPECT_EQ(given.pixel(QPoint(20, 15) - selected.topLeft()), ToQImage(MakePicture()).pixel(20, 15));
    EXPECT_EQ(given.pixel(0, 0), 0); // and no hidden colours
}

TEST_F(CommandsTest, MergingLeavesWhatLiesAroundTheCanvas)
{
    const auto move = [&](int layer, const QTransform& by) {
        CLayerMove step(session.History());
        Document().RestoreLayerFromArchive(layer);
        Document().SetLayerTransform(layer, Document().GetLayerTransform(layer) * by);
        return step.ApplyMoveToolTransforms() == CLayerMove::Outcome::Recorded;
    };
    const CDIBPtr photo = IP_Flip(MakePicture(), true, false);
    ASSERT_TRUE(layers.InsertImageLayer({.image = photo}));
    ASSERT_TRUE(move(1, QTransform::fromTranslate(-30, 20)));
    const CDIBPtr seen = Flattened();
    ASSERT_TRUE(layers.MergeDown(1));
    Wait();
    EXPECT_TRUE(IP_PixelsEqual(Flattened(), seen));
    ASSERT_TRUE(move(0, QTransform::fromTranslate(30, -20)));
    EXPECT_TRUE(IP_PixelsEqual(Flattened(), photo));
}

TEST_F(CommandsTest, ASmallPictureComesIntoTheSelectionReadyToPaint)
{
    selection.SetSelection(MakeBox({20, 10, 20, 20}));
    ASSERT_TRUE(layers.InsertImageLayer({.image = MakePicture({10, 10}), .intoSelection = true}));
    EXPECT_TRUE(Document().GetLayerTransform(1).isIdentity()); // strokes go into the layer's own pixels
    EXPECT_EQ(PixelOf(1, 25, 15), MakePicture({10, 10})->GetPixelBGRA(0, 0));
    EXPECT_EQ(PixelOf(1, 24, 15).reserved, 0);
}

TEST_F(CommandsTest, TellsWhyNothingHappens)
{
    const SelectionPtr before = MakeBox({10, 10, 20, 20});
    selection.SetSelection(before);
    EXPECT_FALSE(selection.SetSelection(std::make_shared<CSelection>(CDIBPtr()))); // as without memory
    EXPECT_FALSE(selection.CombineMaskWithSelection(CDIBPtr(), MaskCombine::Add));
    EXPECT_FALSE(session.Masks().MaskFromImage(0, {}));
    EXPECT_EQ(host.errors.size(), 3);
    EXPECT_EQ(selection.GetSelection(), before);

    selection.Deselect();
    layers.AddAdjustmentLayer(CAdjustmentLayerFactory::CreateByType(AdjustmentType::Invert));
    Document().RemoveLayerMask(1);
    EXPECT_FALSE(session.Clipboard().CopyToClipboard());
    EXPECT_EQ(host.errors.size(), 4);
}

TEST_F(CommandsTest, CopiedColoursLookTheSameElsewhere)
{
    host.profile = QColorSpace(QColorSpace::AdobeRgb).iccProfile();
    ASSERT_TRUE(session.Clipboard().CopyToClipboard());
    ASSERT_TRUE(session.Clipboard().Paste());
    EXPECT_TRUE(IP_PixelsEqual(Document().GetLayerImage(1), Document().GetLayerImage(0)));

    host.profile.clear();
    ASSERT_TRUE(session.Clipboard().Paste());
    const QRgb given = QGuiApplication::clipboard()->image().pixel(40, 20);
    EXPECT_EQ(PixelOf(2, 40, 20).red, qRed(given));
    EXPECT_NE(PixelOf(2, 40, 20).red, PixelOf(0, 40, 20).red);
}

TEST_F(CommandsTest, PastesTextsAndFiles)
{
    CTextLayerSettings text(u"<사진>"_s, 21);
    text.SetTransform(QTransform().rotate(30));
    layers.AddTextLayer(text.Clone());
    ASSERT_TRUE(session.Clipboard().CopyToClipboard());
    EXPECT_EQ(QGuiApplication::clipboard()->text(), u"<사진>"_s);
    ASSERT_TRUE(session.Clipboard().Paste());
    EXPECT_EQ(Document().GetTextLayerSettings(2)->GetFormatAt(0), text.GetFormatAt(0));
    EXPECT_FALSE(Document().GetTextLayerSettings(2)->GetTransform().isRotating());

    QMimeData dropped;
    dropped.setUrls({QUrl::fromLocalFile(u"/pictures/100% ä#.jpg"_s)});
    ASSERT_TRUE(session.Clipboard().Paste(&dropped));
    EXPECT_EQ(host.addedFiles, QStringList{u"/pictures/100% ä#.jpg"_s});
}

TEST(Session, OddPicturesSurviveEditingAndUndo)
{
    for (const PixelFormat format : {FormatGray1, FormatPalette8, FormatGray16, FormatRGB555})
        for (const QSize size : {QSize(1, 1), QSize(161, 1)}) {
            TestSession test({.undoBudgetInBytes = 1, .worksInline = true});
            test.Open(TestSession::MakePicture(size, format));
            const CDIBPtr before = test.Flattened();
            CEditMgr& session = test.session;
            EXPECT_TRUE(session.Layers().DuplicateLayer(0) && session.Selection().SelectAll()
                && session.Selection().DeleteSelected() && session.Masks().AddMask(1) && session.Layers().MergeDown(1)
                && session.Layers().SplitFrequencies(0, 5) && session.Layers().FlattenImage());
            EXPECT_EQ(test.Steps(), 7) << format;
            EXPECT_TRUE(session.History().Revert());
            EXPECT_TRUE(IP_PixelsEqual(test.Flattened(), before)) << format;
        }
}
