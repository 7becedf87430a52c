#include "Common/LayerEngine/Text/CTextLayerSettings.h"
#include "Common/PImage/Adjustments/CAdjustmentLayerFactory.h"
#include "Common/PImage/CDIBPtr.h"
#include "Common/PImage/Colour/ColorLUT.h"
#include "Common/PImage/Colour/RecentLUTs.h"
#include "Common/PImage/Develop/Lenses/CXMLLensMappingSettings.h"
#include "Common/PImage/Measure.h"
#include "Common/PImage/Scaling.h"
#include "Common/PImage/Tests/TestPicture.h"
#include "Common/PImage/ToQImage.h"
#include "Common/Platform/RegistryStore.h"
#include "Common/ThemeLib/Controls/CMirellNumericEdit.h"
#include "Common/ThemeLib/Controls/CMirellSpinControlAndSlider.h"
#include "Common/Threads/ThreadLib.h"
#include "Common/UIControls/Presets/CPresetControl.h"
#include "Common/UIControls/Wheels/CColorWheel.h"
#include "Common/UIControls/Wheels/CColorWheelControl.h"
#include "Common/UIControls/Wheels/CColorWheelSelection.h"
#include "Common/Utils/RegKey.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Common/ZozuDez/Filters/CBrushControlsDlg.h"
#include "Common/ZozuDez/Filters/CEffectsBrowserDlg.h"
#include "Common/ZozuDez/Filters/CFilterDlg.h"
#include "Common/ZozuDez/Filters/CFilterPresets.h"
#include "Common/ZozuDez/Filters/Controls/CLCELightCurveCtl.h"
#include "Common/ZozuDez/Filters/CSliderTabFilterPage.h"
#include "Common/ZozuDez/Filters/CTabFilterSheet.h"
#include "Common/ZozuDez/Filters/FilterDescription.h"
#include "Common/ZozuDez/Filters/FilterRow.h"
#include "Common/ZozuDez/Filters/FilterTable.h"
#include "Common/ZozuDez/Filters/FilterValues.h"
#include "Common/ZozuDez/Filters/Pages/CropPlacement.h"
#include "Common/ZozuDez/Session/Commands/CEditLayers.h"
#include "Common/ZozuDez/Session/Filtering/CFilterSession.h"
#include "Common/ZozuDez/Tools/ToolTable.h"
#include "Common/ZozuDez/View/Panel/FilterMenuItem.h"
#include "Common/ZozuDez/View/Tests/TestEditView.h"

#include <QApplication>
#include <QCheckBox>
#include <QComboBox>
#include <QImage>
#include <QLabel>
#include <QLineEdit>
#include <QListWidget>
#include <QPainter>
#include <QTemporaryDir>
#include <QTest>
#include <QToolButton>

#include <gtest/gtest.h>

#include <set>

namespace orv {

using namespace Qt::StringLiterals;

namespace {

using Then = CFilterSession::Then;

struct PageTest : TestEditView {
    explicit PageTest(const CDIBPtr& picture = MakePicture({400, 300}))
        : TestEditView({.tools = GetToolTable(), .filters = GetFilterTable()}, picture)
    {
        CRegistryKey(RegRoot::User, uR"(Software\Orv Systems\ZozuDez)"_s).DeleteTree();
    }
    CFilterDlg& Dialog() { return dynamic_cast<CFilterDlg&>(*session.Filters().GetFilter()); }
    CSliderTabFilterPage& Open(std::string_view name)
    {
        const FilterDescription& wanted = *FindFilterDescription(name);
        if (!session.Filters().BeginFilter(QString::fromLatin1(wanted.sheet), wanted.info.number))
            throw std::logic_error("the page doesn't open");
        for (int tab = 0; Dialog().Sheet().GetCurrentPage().GetPageInfo().name != name; ++tab)
            Dialog().Sheet().ShowPage(tab);
        return dynamic_cast<CSliderTabFilterPage&>(Dialog().Sheet().GetCurrentPage());
    }
    void Apply(Then then = Then::Close)
    {
        session.Filters().ApplyFilter(then);
        Wait();
    }
};

// Another value that the row can have.
double Moved(const FilterRow& row, double value)
{
    if (row.kind == FilterRow::Kind::Choice)
        return (row.choices.back().value == value ? row.choices.front() : row.choices.back()).value;
    if (row.kind == FilterRow::Kind::Colour)
        return 0x2080E0;
    const double far = value - row.least < row.greatest - value ? row.greatest : row.least;
    return row.kind == FilterRow::Kind::Switch
        ? far
        : value + (far - value) * (row.kind == FilterRow::Kind::Number ? 0.001 : 0.37);
}

FilterValues AllMoved(const FilterDescription& page, FilterValues values)
{
    for (const FilterRow& row : page.rows)
        if (row.kind == FilterRow::Kind::Slider && values[row.key] == 0)
            values.Set(row.key, Moved(row, 0) * (row.key.starts_with("Red") ? 0.5 : 1));
    return page.Tame(values);
}

} // namespace

TEST(FilterPages, EveryLineOfTheListOpensAndTheEffectsAreComplete)
{
    PageTest test;
    for (const FilterMenuItem& item : GetFilterMenu()) {
        EXPECT_TRUE(test.session.Filters().BeginFilter(item.kind, item.variant)) << item.command;
        test.session.Filters().EndFilter();
        test.Wait();
    }
    EXPECT_EQ(CEffectsBrowserDlg::GetEffects().size(), 54U);
    EXPECT_EQ(test.Steps(), 0);
}

TEST(FilterPages, EveryPageKeepsItsValuesAndAppliesAsOneStep)
{
    for (const FilterDescription& description : GetFilterDescriptions()) {
        if (description.info.traits.filtersSelection || description.info.traits.paintsInView)
            continue;
        SCOPED_TRACE(description.info.name);
        PageTest test(TestSession::MakePicture({96, 72}));
        const CDIBPtr before = test.Flattened();
        CSliderTabFilterPage& page = test.Open(description.info.name);
        page.Change(AllMoved(description, page.Values()));
        EXPECT_EQ(description.Read(page.SaveSettings()), page.Values());
        const bool hasEffect = page.HasEffect();
        test.Apply();
        EXPECT_EQ(test.host.errors, QStringList());
        EXPECT_FALSE(test.session.Filters().IsOpen());
        EXPECT_EQ(test.Steps(), int(hasEffect));
        EXPECT_EQ(IP_PixelsEqual(test.Flattened(), before), !hasEffect);
    }
}

// A key that is misspelt would leave its row without any effect.
TEST(FilterPages, EveryRowReachesAFieldOfItsFilter)
{
    const std::set<std::string> handled{"Type", "Channel", "EdgeDetectFilter", "Edge_Filters", "Blur_Filters"};
    for (const FilterDescription& page : GetFilterDescriptions())
        for (const FilterRow& row : page.rows) {
            if (page.kinds.empty() || row.field.empty() || row.kind == FilterRow::Kind::Stored
                || handled.contains(row.key))
                continue;
            const auto takes
                = [&](const FilterKind& kind) { return kind.makeParams()->GetNumber(row.field).has_value(); };
            EXPECT_TRUE(std::ranges::any_of(page.kinds, takes)) << page.info.name << ": " << row.key;
        }
}

TEST(FilterPages, TinyGreyAndDeepPicturesGiveAResult)
{
    const CDIBPtr pictures[]{TestSession::MakePicture({1, 1}), TestSession::MakePicture({161, 1}, FormatRGBA64),
        TestSession::MakePicture({20, 20}, FormatGray8)};
    for (const FilterDescription& page : GetFilterDescriptions())
        for (const CDIBPtr& picture : pictures)
            if (!page.info.needsColour || !picture->IsGrayscale())
                EXPECT_TRUE(page.Apply(AllMoved(page, page.defaults), picture))
                    << page.info.name << " " << picture->GetWidth();
}

TEST(FilterPages, AMaskIsToldFromAPictureThatIsGrey)
{
    PageTest test;
    test.session.Layers().AddAdjustmentLayer(CAdjustmentLayerFactory::CreateByType(AdjustmentType::Invert));
    EXPECT_FALSE(test.session.Filters().BeginFilter(u"COLOR", 26));
    EXPECT_TRUE(test.host.errors.join(u' ').contains(u"not a mask"_s));
}

TEST(FilterPages, TheStrokesOfABrushPageAreOneStepOrNone)
{
    for (const char* name : {"DodgeAndBurn", "DetailBrush", "RepairTool"})
        for (const bool applies : {true, false}) {
            SCOPED_TRACE(name);
            PageTest test;
            const CDIBPtr before = test.Flattened();
            test.Open(name).Change("Strength", 100.0);
            if (name == std::string_view("RepairTool"))
                test.Click({60, 250}, {}, Qt::RightButton);
            for (const int y : {40, 150}) {
                test.Drag({100, double(y)}, {300, double(y)});
                test.Wait();
            }
            applies ? test.Apply() : test.session.Filters().EndFilter();
            test.Wait();
            EXPECT_EQ(test.Steps(), int(applies));
            EXPECT_EQ(IP_PixelsEqual(test.Flattened(), before), !applies);
        }
}

TEST(FilterPages, BrushAndGradientsLimitAFilterAndTakeTheMouseFromItsPage)
{
    for (int kind = 0; kind < 3; ++kind) {
        SCOPED_TRACE(kind);
        PageTest test;
        const QImage before = ToQImage(test.Flattened());
        CSliderTabFilterPage& page = test.Open("ColorTemperature");
        page.Change("Temperature", 80.0);
        auto* group = test.Dialog().findChild<CBrushControlsDlg*>();
        group->findChild<QComboBox*>()->setCurrentIndex(kind);
        group->findChild<QToolButton*>()->click();
        test.Drag({120, 120}, {280, 180});
        test.Wait();
        EXPECT_EQ(page.Values()["Temperature"], 80);
        test.Apply();
        const QImage after = ToQImage(test.Flattened());
        int changed = 0;
        for (const QPoint at : {QPoint(10, 60), QPoint(200, 150), QPoint(390, 290)})
            changed += after.pixel(at) != before.pixel(at);
        EXPECT_TRUE(changed == 1 || changed == 2) << changed;
        EXPECT_EQ(test.Steps(), 1);
    }
}

TEST(FilterPages, ThePaintedMaskKeepsToTheColourAndTheBrushAsItWasLeft)
{
    QImage halves(400, 300, QImage::Format_RGB32);
    halves.fill(QColor(200, 60, 60));
    QPainter(&halves).fillRect(200, 0, 200, 300, QColor(60, 60, 200));
    PageTest test(FromQImage(halves));
    const QImage before = ToQImage(test.Flattened());
    test.Open("ColorTemperature").Change("Temperature", 80.0);
    auto* group = test.Dialog().findChild<CBrushControlsDlg*>();
    auto* isPainting = group->findChild<QToolButton*>();
    auto* size = group->findChild<CMirellFancySlider*>();
    isPainting->click();
    size->SetValueByUser(90, CValueControl::Settled::Yes);
    isPainting->click();
    isPainting->click();
    EXPECT_NEAR(size->GetValue(), 90, 1);

    auto* keepsTo = group->findChildren<QComboBox*>().at(1);
    keepsTo->setCurrentIndex(3);
    Q_EMIT keepsTo->activated(3);
    test.Drag({190, 140}, {190, 160});
    test.Wait();
    test.Apply();
    const QImage after = ToQImage(test.Flattened());
    EXPECT_NE(after.pixel(190, 150), before.pixel(190, 150));
    EXPECT_EQ(after.pixel(206, 150), before.pixel(206, 150));
}

TEST(FilterPages, TheLensOfThePictureIsCorrectedByItsProfile)
{
    const QString maker = u"Canon"_s, model = u"Canon EOS 5D Mark II"_s, lens = u"Canon EF 24-105mm f/4L IS USM"_s;
    for (const bool isKnown : {true, false}) {
        PageTest test;
        test.Document().SetCameraSettings(CameraSettings{
            .focalLength = 24, .lensModel = isKnown ? lens : u"Pinhole"_s, .cameraMake = maker, .cameraModel = model});
        const CDIBPtr before = test.Flattened();
        CSliderTabFilterPage& page = test.Open("LensCorrection");
        EXPECT_TRUE(page.Values().Text("CameraModel").isEmpty()); // else a page that was only opened looks changed
        page.Change("AutoEnabled", 1.0);
        EXPECT_EQ(page.Values().Text("CameraModel"), model);
        test.Apply();
        EXPECT_EQ(IP_PixelsEqual(test.Flattened(), before), !isKnown);
    }
}

TEST(FilterPages, ALensThatDevelopRemembersHasItsProfileHereToo)
{
    const auto key
        = LensProfileMapping::Key::Of({.fileKind = u"RAW"_s, .maker = u"Nikon"_s, .model = u"NIKON D7000"_s});
    const QString lens = u"Nikon AF-S DX Nikkor 35mm f/1.8G"_s;
    ASSERT_TRUE(
        CXMLLensMappingSettings::GetInstance().AddMapping({key, u"Nikon Corporation"_s, u"NIKON D7000"_s, lens}));
    PageTest test;
    test.Document().SetCameraSettings(
        CameraSettings{.focalLength = 35, .cameraMake = u"NIKON CORPORATION"_s, .cameraModel = u"NIKON D7000"_s});
    CSliderTabFilterPage& page = test.Open("LensCorrection");
    page.Change("AutoEnabled", 1.0);
    EXPECT_TRUE(QTest::qWaitFor([&] { return page.Values().Text("CameraLens") == lens; }));
    ASSERT_TRUE(CXMLLensMappingSettings::GetInstance().RemoveMapping(key));
}

TEST(FilterPages, AColourTableIsChosenFromTheList)
{
    const QTemporaryDir folder;
    ColorLUT negative = ColorLUT::Identity(2);
    std::ranges::transform(negative.values, negative.values.begin(), [](float value) { return 1 - value; });
    ASSERT_TRUE(WriteCubeLUT(folder.filePath(u"negative.cube"_s), negative, {}));
    PageTest test;
    AddRecentLUT({u"negative"_s, folder.filePath(u"negative.cube"_s)});
    const QColor before = ToQImage(test.Flattened()).pixelColor(300, 40);
    CSliderTabFilterPage& page = test.Open("ColorLUT");
    page.findChild<QListWidget*>()->setCurrentRow(0);
    ASSERT_TRUE(QTest::qWaitFor([&] { return page.HasEffect(); }, 60'000));
    test.Apply();
    const QColor after = ToQImage(test.Flattened()).pixelColor(300, 40);
    EXPECT_NEAR(after.red(), 255 - before.red(), 1);
    EXPECT_NEAR(after.blue(), 255 - before.blue(), 1);
}

TEST(FilterPages, ASelectionGrowsAndShrinks)
{
    const CDIBPtr box = TestSession::MakeBox({20, 15, 20, 20})->GetMask();
    for (const auto& [size, edge] : {std::pair(8, 12), {-4, 24}}) {
        const QImage mask = ToQImage(FindFilterDescription("RefineSelection")->Apply({{"Size", size}}, box));
        EXPECT_EQ(qGray(mask.pixel(edge, 25)), 255);
        EXPECT_EQ(qGray(mask.pixel(edge - 1, 25)), 0);
    }
}

TEST(FilterPages, CropAndStraightenFollowTheMouse)
{
    PageTest test;
    CSliderTabFilterPage& crop = test.Open("Crop");
    test.Drag({10, 10}, {60, 40});
    crop.Change(crop.Edited().Set("Units", 1.0).Set("DPI", 254.0));
    test.Apply();
    EXPECT_EQ(test.Flattened()->GetSize(), QSize(50, 30));
    EXPECT_EQ(test.Flattened()->GetHeader().xPelsPerMeter, 10000); // so large on paper
    test.session.History().Undo();
    test.Wait();

    CSliderTabFilterPage& page = test.Open("RotateAngle");
    test.Drag({100, 160}, {300, 140});
    EXPECT_NEAR(page.Values()["Angle"], 5.7, 0.1); // clockwise
    page.Change(page.Edited().Set("Transparent", 1.0));
    test.Apply();
    EXPECT_TRUE(IP_IsOpaque(IP_ConvertToAlphaFormat(test.Flattened()))); // no empty corner is left
}

TEST(FilterPages, ACropShowsAnOwnRatioAsTheOneThatTheListHas)
{
    PageTest test;
    CSliderTabFilterPage& crop = test.Open("Crop");
    crop.Change(crop.Edited().Set("Proportion", 2.0).Set("RatioWidth", 3.0).Set("RatioHeight", 2.0));
    const auto lists = crop.findChildren<QComboBox*>();
    EXPECT_TRUE(std::ranges::any_of(lists, [](QComboBox* list) { return list->currentText() == u"3 × 2"_s; }));
}

TEST(FilterPages, ATextStaysATextWhenThePictureIsCroppedAndGetsABorder)
{
    PageTest test;
    test.session.Layers().AddTextLayer(std::make_shared<CTextLayerSettings>(u"Hi"_s, 12));
    test.host.agrees = false; // nobody asks
    CSliderTabFilterPage& crop = test.Open("Crop");
    crop.Change(
        crop.Edited().Set("RectLeft", 100.0).Set("RectTop", 50.0).Set("RectRight", 300.0).Set("RectBottom", 150.0));
    test.Apply();
    EXPECT_EQ(test.Document().GetCanvasSize(), QSize(200, 100));

    test.Open("Border");
    test.Apply();
    EXPECT_GT(test.Document().GetCanvasSize().width(), 200);
    EXPECT_TRUE(test.Document().IsTextLayerAt(1));
}

TEST(FilterPages, ACropKeepsItsDistanceToTheChosenEdges)
{
    using Edge = AnchorPositioningParams::Edge;
    const FilterDescription& crop = *FindFilterDescription("Crop");
    FilterValues values = crop.Tame({{"image_width", 400}, {"image_height", 300}, {"RectLeft", 280}, {"RectTop", 50},
        {"RectRight", 380}, {"RectBottom", 100}, {"active", 1}, {"horizontal_img", int(Edge::Right)},
        {"horizontal_wm", int(Edge::Right)}, {"horizontal_mode", 0}, {"vertical_wm", int(Edge::Centre)}});
    crop.fitToPicture(values, {800, 600});
    EXPECT_EQ(GetCropFrame(values), QRect(580, 100, 200, 100)); // 20 pixels from the right, a quarter from the top
}

TEST(FilterPages, ACropWithTheRatioOfThePictureHasThatOfEach)
{
    const FilterDescription& crop = *FindFilterDescription("Crop");
    for (const int isAnchored : {0, 1}) {
        FilterValues values = crop.Tame({{"image_width", 300}, {"image_height", 200}, {"RectLeft", 60}, {"RectTop", 40},
            {"RectRight", 210}, {"RectBottom", 140}, {"Proportion", 1}, {"active", isAnchored}});
        crop.fitToPicture(values, {800, 600});
        EXPECT_EQ(GetCropFrame(values).size(), QSize(400, 300)) << isAnchored;
    }
}

TEST(FilterPages, ACropKeepsItsSizeOnPaperWhenTheResolutionChanges)
{
    PageTest test;
    CSliderTabFilterPage& crop = test.Open("Crop");
    crop.Change(crop.Edited().Set("Units", 1.0).Set("RectLeft", 0.0).Set("RectRight", 200.0).Set("RectBottom", 100.0));
    const auto edits = crop.findChildren<CMirellNumericEdit*>();
    const auto resolution = std::ranges::find(edits, 300, &CMirellNumericEdit::GetInt);
    ASSERT_NE(resolution, edits.end());
    for (const auto& [typed, width] : {std::pair(u"150"_s, 100), {u"3000"_s, 400}, {u"300"_s, 200}}) {
        (*resolution)->selectAll();
        QTest::keyClicks(*resolution, typed);
        (*resolution)->interpretText();
        EXPECT_EQ(GetCropFrame(crop.Values()).size().width(), width);
    }
}

TEST(FilterPages, LookingAtOtherSlidersIsNoChangeOfThePicture)
{
    PageTest test;
    CSliderTabFilterPage& page = test.Open("Advanced Color - Standard");
    page.Change("Shown", 1.0);
    EXPECT_FALSE(page.HasEffect());
    page.Change("Brightness7", 1.0);
    EXPECT_TRUE(page.HasEffect());
}

TEST(FilterPages, LookingAtWhatAColourRangeCoversChangesNoRange)
{
    PageTest test;
    CSliderTabFilterPage& page = test.Open("Color wheel");
    auto* wheel = page.findChild<CColorWheelControl*>();
    wheel->Strip()->Add();
    wheel->Wheel()->SetHueCentre(0.12345678);
    wheel->Strip()->findChildren<QCheckBox*>().front()->click(); // the first is switched off
    QToolButton* eye = nullptr;
    for (auto* button : page.findChildren<QToolButton*>())
        eye = button->toolTip() == Str(150125, "Hold to see what the range covers") ? button : eye;
    ASSERT_TRUE(eye);
    QTest::mouseClick(eye, Qt::LeftButton);
    EXPECT_EQ(wheel->Strip()->GetCount(), 2);
    EXPECT_EQ(wheel->Strip()->GetActiveIndex(), 1);
}

TEST(FilterPages, TheStrengthOfAVignetteCountsUpToItsEnd)
{
    const FilterDescription& page = *FindFilterDescription("Vignette");
    for (const int kind : {2, 5, 6, 7, 9, 10, 11, 13}) {
        const auto made = [&](double strength) {
            return page.Apply(FilterValues{{"dwOperation", kind}, {"ClearRadius", 100}}.Set("Strength", strength),
                PageTest::MakePicture({400, 300}));
        };
        EXPECT_FALSE(IP_PixelsEqual(made(50), made(100))) << kind;
    }
}

TEST(FilterPages, ADoubleClickOnTheCurvesSetsTheSliderForThatTone)
{
    for (const char* name : {"LCEBands", "LCECurves"}) {
        SCOPED_TRACE(name);
        PageTest test;
        CSliderTabFilterPage& page = test.Open(name);
        const auto children = page.findChildren<QWidget*>();
        const auto display = std::ranges::find_if(
            children, [](QWidget* child) { return dynamic_cast<CLCELightCurveCtl*>(child) != nullptr; });
        QTest::mouseDClick(*display, Qt::LeftButton, {}, QPoint((*display)->width() / 3, 10));
        EXPECT_GT(page.Values()["Brightening"], 0);
        EXPECT_EQ(page.Values()["Darkening"], 0);
    }
}

TEST(FilterPages, BandsThatTheirSliderMadeSuitEachPictureAndThoseSetByHandStay)
{
    const auto move = [](CSliderTabFilterPage& page, const QString& name, double value) {
        for (auto* line : page.findChildren<CMirellSpinControlAndSlider*>())
            if (line->Slider()->accessibleName() == name)
                return line->Slider()->SetValueByUser(value, CValueControl::Settled::Yes);
        ADD_FAILURE() << name.toStdString();
    };
    QImage dark = MakeTestPicture(400, 300);
    QPainter(&dark).fillRect(dark.rect(), QColor(0, 0, 0, 200));
    QString fitted, byHand;
    {
        PageTest test(FromQImage(dark));
        CSliderTabFilterPage& page = test.Open("LCEBands");
        move(page, u"Brightening"_s, 60);
        fitted = page.SaveSettings();
        move(page, u"Brighten band 2"_s, 35);
        byHand = page.SaveSettings();
    }
    PageTest test;
    CSliderTabFilterPage& page = test.Open("LCEBands");
    move(page, u"Brightening"_s, 60);
    const FilterValues suitable = page.Values();
    EXPECT_NE(page.SaveSettings(), fitted);
    ASSERT_TRUE(page.LoadSettings(byHand));
    EXPECT_EQ(page.SaveSettings(), byHand);
    ASSERT_TRUE(page.LoadSettings(fitted));
    EXPECT_EQ(page.Values(), suitable);
}

TEST(FilterPages, WhileItsRangeIsDraggedABrushShowsTheTonesThatItReaches)
{
    PageTest test;
    CSliderTabFilterPage& page = test.Open("DodgeAndBurn");
    const auto sliders = page.findChildren<CMirellSpinControlAndSlider*>();
    const auto range
        = std::ranges::find_if(sliders, [](auto* slider) { return slider->Slider()->accessibleName() == u"Range"_s; });
    ASSERT_NE(range, sliders.end());
    (*range)->Slider()->SetValueByUser(40, CValueControl::Settled::No);
    test.Wait();
    const QColor reached = ToQImage(test.Previewed()).pixelColor(200, 150);
    EXPECT_EQ(reached.red(), reached.green());
    (*range)->Slider()->SetValueByUser(40, CValueControl::Settled::Yes);
    test.Wait();
    EXPECT_TRUE(IP_PixelsEqual(test.Previewed(), test.Flattened()));
}

TEST(FilterPages, AWatermarkIsTheProgramsIconUntilOneIsChosen)
{
    PageTest test;
    const QImage before = ToQImage(test.Flattened());
    test.Open("Watermark");
    test.Apply();
    const QImage after = ToQImage(test.Flattened());
    EXPECT_NE(after.pixelColor(360, 230), before.pixelColor(360, 230));
    EXPECT_EQ(after.pixelColor(50, 50), before.pixelColor(50, 50));
}

TEST(FilterPages, AWatermarkGoesOnItsOwnLayerOrIsMissed)
{
    const QTemporaryDir folder;
    QImage red(20, 20, QImage::Format_RGB32);
    red.fill(Qt::red);
    red.save(folder.filePath(u"mark.png"_s));
    PageTest test;
    const QImage before = ToQImage(test.Flattened());
    CSliderTabFilterPage& page = test.Open("Watermark");
    page.Change("Filename", folder.filePath(u"gone.png"_s));
    EXPECT_TRUE(QTest::qWaitFor(
        [&] {
            return std::ranges::any_of(
                page.findChildren<QLabel*>(), [](QLabel* note) { return note->text().contains(u"gone.png"); });
        },
        60'000));
    EXPECT_FALSE(page.HasEffect());

    page.Change(page.Edited().Set("Filename", folder.filePath(u"mark.png"_s)).Set("AddAsNewLayer", 1.0));
    test.Apply();
    const QImage after = ToQImage(test.Flattened());
    EXPECT_EQ(test.Document().GetLayerCount(), 2);
    EXPECT_EQ(after.pixelColor(360, 260), QColor(Qt::red));
    EXPECT_EQ(after.pixelColor(50, 50), before.pixelColor(50, 50));
}

TEST(FilterPages, AWatermarkThatWasUsedLatelyIsOfferedAgain)
{
    const QTemporaryDir folder;
    QImage red(40, 20, QImage::Format_RGB32);
    red.fill(Qt::red);
    red.save(folder.filePath(u"mark.png"_s));
    (void)RegKey(RegRoot::User, uR"(Software\Orv Systems\Mirell Hemlar\250)"_s)
        .SetMultiString(u"Watermarks"_s, {folder.filePath(u"gone.png"_s), folder.filePath(u"mark.png"_s)});
    PageTest test;
    CSliderTabFilterPage& page = test.Open("Watermark");
    const auto lists = page.findChildren<QComboBox*>();
    const auto recent = std::ranges::find_if(lists, [](QComboBox* list) { return list->findText(u"mark.png"_s) == 1; });
    ASSERT_NE(recent, lists.end());
    Q_EMIT(*recent)->activated((*recent)->findText(u"mark.png"_s));
    ASSERT_TRUE(QTest::qWaitFor([&] { return page.Values().Text("Filename").endsWith(u"mark.png"_s); }, 60'000));
    page.Change("MarginAcross", 20.0);
    test.Apply();
    const QImage after = ToQImage(test.Flattened());
    EXPECT_EQ(after.pixelColor(335, 270), QColor(Qt::red)); // a fifth of the height from the right
    EXPECT_NE(after.pixelColor(345, 270), QColor(Qt::red));
}

TEST(FilterPages, APageThatNeedsColourSaysSo)
{
    PageTest test(TestSession::MakePicture({40, 30}, FormatGray8));
    ASSERT_TRUE(test.session.Filters().BeginFilter(u"EFFECTS")); // from there, it comes back
    for (const auto& [sheet, page] :
        {std::pair(u"COLOR", 26), std::pair(u"RETRO", 86), std::pair(u"RETRO", 95), std::pair(u"RETRO", 97)}) {
        EXPECT_FALSE(test.session.Filters().BeginFilter(sheet, page)) << page;
        EXPECT_EQ(std::exchange(test.host.errors, {}).size(), 1);
        EXPECT_EQ(test.session.Filters().GetKind(), u"EFFECTS");
    }
}

TEST(FilterPages, DamagedSettingsAreTamedOrRefused)
{
    const FilterDescription& bands = *FindFilterDescription("LCEBands");
    const auto read = bands.Read(bands.Write({{"NumToneBands", 400}, {"Contrast", 9999}}));
    ASSERT_TRUE(read);
    EXPECT_EQ(*read, FilterValues(bands.defaults).Set("Contrast", 50.0));
    EXPECT_FALSE(bands.Read(u"<xml><comm"_s));
    EXPECT_FALSE(bands.Read(FindFilterDescription("Wind")->Write({})));
}

TEST(FilterPages, ThePreviewIsWhatIsAppliedAndTheValuesComeBack)
{
    PageTest test;
    test.Open("ExposureBrightness").Change("Exposure", 1.0);
    test.Wait();
    const CDIBPtr previewed = test.Previewed();
    test.Dialog().findChild<CPresetControl*>()->Store(u"Bright"_s);
    test.Apply(Then::KeepOpen);
    EXPECT_TRUE(IP_PixelsEqual(test.Flattened(), previewed));
    EXPECT_FALSE(test.Dialog().HasChanges()); // else it would be seen twice
    test.session.Filters().EndFilter();
    test.Wait();

    CSliderTabFilterPage& page = test.Open("ExposureBrightness");
    EXPECT_EQ(page.Values()["Exposure"], 1);
    EXPECT_EQ(CFilterPresets(page).GetNames(), QStringList{u"Bright"_s});
}

TEST(FilterPages, AReducedPreviewIsNotSmootherThanTheResult)
{
    const CDIBPtr whole
        = FindFilterDescription("AddNoise")
              ->Apply({{"Intensity", 1000}, {"ColorProximity", 60}}, FromQImage(MakeTestPicture(800, 600)));
    const CDIBPtr small = IP_Resize(whole, whole->GetSize() / 4, ResizeKind::Average);
    const FilterDescription& page = *FindFilterDescription("RemoveNoise");
    for (int type = 0; type < 5; ++type) {
        const FilterRun run = page.MakeRun(page.Tame(FilterValues(page.defaults).Set("Type", double(type))));
        const auto render = [&](const CDIBPtr& picture) {
            const QSize size = picture->GetSize();
            return run.render(picture, {.fullSize = whole->GetSize(), .renderSize = size, .region = QRect({}, size)});
        };
        const CDIBPtr result = IP_Resize(render(whole), small->GetSize(), ResizeKind::Average);
        EXPECT_TRUE(run.needsFullSize || MeanDifference(ToQImage(render(small)), ToQImage(result)) < 1) << type;
    }
}

TEST(FilterPages, LevelsMarkWhatOneChannelClipsUnderThoseOfAll)
{
    QImage picture(20, 20, QImage::Format_RGB32);
    picture.fill(qRgb(200, 100, 100));
    const FilterDescription& page = *FindFilterDescription("ExposureLevels");
    const FilterValues values = page.Tame(FilterValues(page.defaults).Set("White0", 150.).Set("Gamma3", 1.5));
    const CDIBPtr marked = page.MakeRun(values, true)
                               .render(FromQImage(picture),
                                   {.isPreview = true,
                                       .fullSize = picture.size(),
                                       .renderSize = picture.size(),
                                       .region = picture.rect()});
    EXPECT_EQ(ToQImage(marked).pixelColor(5, 5), QColor(Qt::red));
}

TEST(FilterPages, APresetOfLiquifyIsItsBrushAndLeavesTheWorkAlone)
{
    PageTest test;
    CSliderTabFilterPage& page = test.Open("Liquify");
    const double usual = page.Values()["NibWidth"];
    test.Drag({100, 100}, {160, 100});
    test.Wait();
    const QList<double> work = page.Values().Numbers("Dabs");
    EXPECT_FALSE(work.isEmpty());
    page.Change("NibWidth", usual + 9);
    auto& presets = *test.Dialog().findChild<CPresetControl*>();
    presets.Store(u"Fine"_s);
    presets.SelectDefault();
    EXPECT_EQ(page.Values()["NibWidth"], usual);
    presets.SelectPreset(u"Fine"_s);
    EXPECT_EQ(page.Values()["NibWidth"], usual + 9);
    EXPECT_EQ(page.Values().Numbers("Dabs"), work);
    test.Apply(Then::KeepOpen);
    EXPECT_EQ(test.Steps(), 1);
    EXPECT_FALSE(page.HasEffect());
    EXPECT_EQ(page.Values()["NibWidth"], usual + 9); // a brush stays as it was set
}

TEST(FilterPages, EnterEndsANumberAndThenThePage)
{
    PageTest test;
    CSliderTabFilterPage& page = test.Open("ExposureBrightness");
    CFilterDlg& dialog = test.Dialog();
    dialog.show();
    QApplication::setActiveWindow(&dialog);
    auto* const number = page.findChild<CMirellSpinControlAndSlider*>()->findChild<QLineEdit*>();
    number->setFocus();
    ASSERT_EQ(QApplication::focusWidget(), number);
    number->selectAll();
    QTest::keyClicks(number, u"1"_s);
    QTest::keyClick(number, Qt::Key_Return);
    test.Wait();
    ASSERT_EQ(test.session.Filters().GetFilter(), &dialog);
    EXPECT_EQ(test.Steps(), 0);
    QCoreApplication::processEvents();
    QTest::keyClick(QApplication::focusWidget(), Qt::Key_Return);
    test.Wait();
    EXPECT_EQ(test.Steps(), 1);
}

TEST(FilterPages, AClickOnACastMakesItGrey)
{
    QImage cast(400, 300, QImage::Format_RGB32);
    cast.fill(QColor(170, 145, 120));
    PageTest test(FromQImage(cast));
    test.Open("ColorTemperature");
    test.Click({200, 150});
    test.Apply();
    const QColor grey = ToQImage(test.Flattened()).pixelColor(5, 5);
    EXPECT_NEAR(grey.red(), grey.blue(), 4);
    EXPECT_NEAR(grey.green(), grey.blue(), 4);
}

TEST(FilterPages, TheBrowserComesBackAfterAnEffect)
{
    PageTest test;
    ASSERT_TRUE(test.session.Filters().BeginFilter(u"EFFECTS"));
    auto* thumbnails = test.View().findChild<QListWidget*>();
    ASSERT_TRUE(thumbnails);
    Q_EMIT thumbnails->clicked(thumbnails->indexFromItem(thumbnails->findItems(u"Negative"_s, Qt::MatchExactly).at(0)));
    EXPECT_EQ(test.Dialog().GetFilterName(), u"Negative"_s);
    test.Apply();
    EXPECT_EQ(test.session.Filters().GetKind(), u"EFFECTS"_s);
}

} // namespace orv
