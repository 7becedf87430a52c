#include "Common/PImage/Drawing/DrawInstruction.h"
#include "Common/PImage/Drawing/ShapeInstructions.h"
#include "Common/PImage/Targeting/CPixelTargetingMask.h"
#include "Common/PImage/Tests/AdjustmentSamples.h"
#include "Common/Utils/CXMLParser.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Common/ZozuDez/Actions/ActionKinds.h"
#include "Common/ZozuDez/Actions/CActionRecorder.h"
#include "Common/ZozuDez/Actions/RunOnDocument.h"
#include "Common/ZozuDez/Filters/CFilterDlg.h"
#include "Common/ZozuDez/Filters/CTabFilterSheet.h"
#include "Common/ZozuDez/Filters/FilterDescription.h"
#include "Common/ZozuDez/Filters/FilterTable.h"
#include "Common/ZozuDez/Session/CEditedPicture.h"
#include "Common/ZozuDez/Session/Filtering/CFilterSession.h"
#include "Common/ZozuDez/Session/Filtering/FilterJob.h"
#include "Common/ZozuDez/Session/Selective/CSelectiveAdjustment.h"
#include "Common/ZozuDez/Session/Tests/EveryStep.h"
#include "Common/ZozuDez/Tools/Drawing/CDrawingTool.h"
#include "Common/ZozuDez/Tools/Drawing/CLayerSurface.h"
#include "Common/ZozuDez/Tools/ToolTable.h"
#include "Common/ZozuDez/Undo/CUndoRedoFactory.h"
#include "Common/ZozuDez/View/Tests/TestEditView.h"

#include <QPushButton>
#include <QRegularExpression>

using namespace orv;
using namespace Qt::StringLiterals;
using namespace std::string_view_literals;

namespace {

struct StoredStep {
    QString text;
    CActionFileResources files;

    explicit StoredStep(const CActionScriptStep& step)
    {
        CXMLNode root(u"Steps"_s);
        EXPECT_TRUE(step.WriteXml(root, 3, files));
        text = CXMLParser().ToString(&root);
    }
    [[nodiscard]] ActionStepPtr Read() const
    {
        CXMLParser parser;
        int index = 0;
        return parser.Parse(text) ? CreateStepFromXml(*parser.GetRoot()->GetChildren().front(), index, files) : nullptr;
    }
};

// After it was stored and read.
RunResult Play(const ActionSteps& steps, EditState& state, const ScriptRun& how = {})
{
    ActionSteps read;
    for (const ActionStepPtr& step : steps)
        read.push_back(StoredStep(*step).Read());
    const bool isRead = std::ranges::none_of(read, [](const ActionStepPtr& step) { return !step; });
    return isRead ? RunOnDocument(CActionScript(u"Test"_s, {}, read), state, how)
                  : RunResult{RunResult::Failed, u"It can't be read."_s};
}

int GreatestDifference(const CDIBPtr& a, const CDIBPtr& b)
{
    if (!a || !a->IsSameSize(b))
        return 256;
    const QImage one = ToQImage(a).convertToFormat(QImage::Format_ARGB32),
                 other = ToQImage(b).convertToFormat(QImage::Format_ARGB32);
    int most = 0;
    for (int y = 0; y < one.height(); ++y)
        for (qsizetype x = 0; x < one.bytesPerLine(); ++x)
            most = std::max(most, std::abs(one.constScanLine(y)[x] - other.constScanLine(y)[x]));
    return most;
}

// A picture, an adjustment, a text and another picture with a mask; some of it is selected.
EditState MakeStack(PixelFormat format)
{
    TestSession test;
    test.Open(TestSession::MakePicture({64, 48}, format));
    test.session.Layers().AddAdjustmentLayer(CAdjustmentLayerFactory::CreateByType(AdjustmentType::Invert));
    test.session.Layers().AddTextLayerAt({9, 20}, u"Hi"_s);
    test.session.Layers().DuplicateLayer(0);
    test.session.Masks().ResetMask(test.Document().GetSelectedLayerIndex(), true);
    test.session.Selection().SetSelection(TestSession::MakeBox({10, 10, 30, 20}));
    return test.session.Picture().GetState();
}

ActionStepPtr Record(const FilterDescription& page, const FilterValues& values, QSize picture)
{
    CUndoRedoFactory table;
    TeachActions(table);
    CUndoRedoParamFilter record(u"Filter"_s, 0);
    record.page = QString::fromLatin1(page.info.name);
    record.settingsText = page.Write(values);
    record.imageSize = picture;
    return CreateStepFromAction(table.CreateAction(record));
}

double Moved(const FilterRow& row, double value)
{
    return value + ((value - row.least < row.greatest - value ? row.greatest : row.least) - value) * 0.37;
}

} // namespace

TEST(ActionKinds, EachIsStoredPlayedAndSurvivesWildValues)
{
    EXPECT_EQ(GetActionKinds().size(), 170U);
    const EditState stacks[]{MakeStack(FormatBGRA32), MakeStack(FormatRGBA64)};
    for (const ActionKind& kind : GetActionKinds()) {
        SCOPED_TRACE(kind.element);
        const std::shared_ptr<CEditAction> action = kind.Create();
        CXMLNode root(u"Steps"_s);
        CActionFileResources files;
        if (!action->Save(root, 3, files)) // a watermark needs its picture, a stroke its line
            continue;
        EXPECT_EQ(FindActionKind(kind.family, kind.type), &kind);
        const ActionStepPtr step = CreateStepFromAction(action);
        EXPECT_FALSE(step->GetName().isEmpty());
        StoredStep stored(*step);
        const ActionStepPtr read = stored.Read();
        ASSERT_TRUE(read);
        EXPECT_EQ(StoredStep(*read).text, stored.text);

        const bool needsMore = kind.family == ActionFamily::Layer                               // its layer or its mask
            || kind.element == "Filter_Plug-In"sv || kind.element == "PerspectiveCorrection"sv; // its corners
        for (const EditState& stack : stacks)
            for (const bool isPreview : {false, true}) {
                EditState state = stack;
                const RunResult result = RunOnDocument(CActionScript(u"Test"_s, {}, {read}), state,
                    {.render = {isPreview, isPreview ? QSize(640, 480) : QSize()}});
                EXPECT_TRUE(needsMore || result.outcome == RunResult::Done) << result.reason.toStdString();
            }
        for (const QString& value : {u"1000000000"_s, u"-1000000000"_s, u"0.0000001"_s}) {
            StoredStep wild = stored;
            static const QRegularExpression s_number(u">-?[0-9][0-9.e+-]*<"_s);
            wild.text.replace(s_number, u'>' + value + u'<');
            EditState state = stacks[0];
            if (const ActionStepPtr other = wild.Read())
                (void)RunOnDocument(CActionScript(u"Test"_s, {}, {other}), state);
        }
    }
}

TEST(ActionKinds, PagesPlayAsTheyWereApplied)
{
    TestSession test;
    test.Open(TestSession::MakePicture({96, 72}));
    const EditState before = test.session.Picture().GetState();
    const QSize size = before.document.GetCanvasSize();
    const QTemporaryDir folder;
    const QString mark = folder.filePath(u"mark.png"_s);
    ASSERT_TRUE(ToQImage(TestSession::MakePicture({20, 10})).save(mark));
    using Numbers = QList<double>;
    const QString kernel = FindFilterDescription("UserDefinedConvolution")->presets.front().values.Text("Filter");
    const std::tuple<std::string_view, const char*, FilterValues::Value> others[]{{"Crop", "RectLeft", 20.0},
        {"Crop", "RectBottom", 50.0}, {"Resize", "PixelWidth", 60.0}, {"Resize", "PixelHeight", 50.0},
        {"Resize", "KeepAspect", 0.0}, {"Flip", "Vertical", 1.0}, {"Watermark", "Filename", mark},
        {"BubbleText", "Text", u"Hello"_s}, {"Curves", "GreenNodes", Numbers{0, 0, 0.4, 0.7, 1, 1}},
        {"ColorCast", "CastColor", double(0x80C0F0)}, {"Color wheel", "SaturationWheel 0", 40.0},
        {"ColorLUT", "Size", 2.0}, {"ColorLUT", "Data", Numbers(24, 0.3)}, {"UserDefinedConvolution", "Filter", kernel},
        {"Tone wheels", "ShadowsSat", 0.5}, {"RedEye", "Centres", Numbers{0.5, 0.5}},
        {"RedEye", "Amounts", Numbers{50, 50}},
        {"PerspectiveCorrection", "Corners", Numbers{0.1, 0, 1, 0.1, 0.9, 1, 0, 0.9}}};
    QStringList idle;
    for (const FilterDescription& page : GetFilterDescriptions()) {
        if (page.info.traits.paintsInView || page.info.traits.filtersSelection || page.frequencySplit)
            continue;
        SCOPED_TRACE(page.info.name);
        FilterValues values = page.defaults;
        if (page.fitToPicture)
            page.fitToPicture(values, size);
        for (const FilterRow& row : page.rows)
            if (row.kind == FilterRow::Kind::Slider && values[row.key] == 0)
                values.Set(row.key, Moved(row, 0));
        for (const auto& [name, key, value] : others)
            if (name == page.info.name)
                values.Set(key, value);
        values = *page.Read(page.Write(page.Tame(values)));
        EditState byHand = before, played = before;
        const FilterJob job{.run = page.MakeRun(values), .traits = page.info.traits};
        if (!page.HasEffect(values) || !job.Apply(byHand, {.fullSize = size})) {
            idle << QString::fromLatin1(page.info.name);
            continue;
        }

        const ActionStepPtr step = Record(page, values, size);
        ASSERT_TRUE(step);
        const RunResult result = Play({step}, played);
        EXPECT_EQ(result.outcome, RunResult::Done) << result.reason.toStdString();
        EXPECT_LE(GreatestDifference(FlattenDocument(played.document), FlattenDocument(byHand.document)), 1)
            << step->GetAction()->GetKind().element;
    }
    EXPECT_EQ(idle, QStringList({u"ImageDifference"_s, u"Liquify"_s}));
}

// They were recorded on 96 × 72 pixels. A preview has half the size of the real picture.
TEST(ActionKinds, GeometryFitsOtherPictures)
{
    const FilterValues middle{{"RectLeft", 24}, {"RectTop", 18}, {"RectRight", 72}, {"RectBottom", 54}};
    const FilterValues square{{"RectLeft", 12}, {"RectRight", 84}, {"RectBottom", 72}, {"Proportion", 3}},
        left{{"RectRight", 51}, {"RectBottom", 72}};
    const FilterValues width{{"PixelWidth", 60}, {"PixelHeight", 45}, {"KeepAspect", 1}};
    const struct {
        const char* page;
        FilterValues values;
        QSize picture, result;
    } cases[]{{"Crop", middle, {192, 144}, {96, 72}}, {"Crop", middle, {144, 192}, {72, 96}},
        {"Crop", square, {200, 100}, {100, 100}}, {"Crop", left, {192, 144}, {102, 144}},
        {"Resize", width, {200, 100}, {60, 30}}, {"RotateAngle", {{"Turn", 90}}, {192, 100}, {100, 192}}};
    for (const auto& [name, values, picture, result] : cases) {
        const FilterDescription& page = *FindFilterDescription(name);
        const ActionStepPtr step = Record(page, *page.Read(page.Write(page.Tame(values))), {96, 72});
        for (const int part : {1, 2}) {
            SCOPED_TRACE(std::string(name) + " " + std::to_string(part));
            TestSession test;
            test.Open(TestSession::MakePicture(picture / part));
            EditState played = test.session.Picture().GetState();
            EXPECT_EQ(Play({step}, played, {.render = {part == 2, picture}}).outcome, RunResult::Done);
            EXPECT_EQ(played.document.GetCanvasSize(), result / part);
        }
    }
}

// Frames of faces follow the picture; of several layers, only one has moved.
TEST(ActionKinds, APerspectiveTellsWhereItMovesThePicture)
{
    const FilterDescription& page = *FindFilterDescription("PerspectiveCorrection");
    FilterValues values = page.defaults;
    values.Set("Corners", QList<double>{0.1, 0, 1, 0.1, 0.9, 1, 0, 0.9});
    for (const bool isLayered : {false, true}) {
        TestSession test;
        test.Open(TestSession::MakePicture({200, 100}));
        if (isLayered)
            test.session.Document()->InsertLayer(TestSession::MakePicture({200, 100}));
        EditState byHand = test.session.Picture().GetState(), played = byHand;
        const FilterJob job{.run = page.MakeRun(values), .traits = page.info.traits};
        ASSERT_TRUE(job.Apply(byHand, {.fullSize = {200, 100}}));
        ASSERT_EQ(Play({Record(page, values, {200, 100})}, played).outcome, RunResult::Done);
        for (const EditState& state : {byHand, played})
            EXPECT_EQ(state.geometry.map(QPoint(200, 0)), QPoint(200, isLayered ? 0 : 10));
    }
}

TEST(ActionKinds, AWatermarkKeepsItsPlaceOnPicturesOfAnotherShape)
{
    constexpr double Dragged = -1, Top = 1, Centre = 4, BottomRight = 8;
    TestSession test;
    test.Open(TestSession::MakePicture({200, 300}));
    const EditState before = test.session.Picture().GetState();
    const FilterDescription& page = *FindFilterDescription("Watermark");
    for (const double anchor : {Dragged, Top, Centre, BottomRight}) {
        SCOPED_TRACE(anchor);
        FilterValues values = page.defaults;
        values.Set("Anchor", anchor).Set("CentreX", 0.25).Set("CentreY", 0.75);
        EditState byHand = before, played = before;
        const FilterJob job{.run = page.MakeRun(values), .traits = page.info.traits};
        ASSERT_TRUE(job.Apply(byHand, {.fullSize = {200, 300}}));
        EXPECT_EQ(Play({Record(page, values, {600, 400})}, played).outcome, RunResult::Done);
        EXPECT_LE(GreatestDifference(FlattenDocument(played.document), FlattenDocument(byHand.document)), 1);
    }
}

// On a picture of the size on which they were recorded, and on a larger one.
void ExpectAddedPicture(const ActionSteps& steps, const QRect& place)
{
    for (const int times : {1, 3}) {
        TestSession test;
        test.Open(TestSession::MakePicture(QSize(64, 48) * times));
        EditState played = test.session.Picture().GetState();
        EXPECT_EQ(Play(steps, played).outcome, RunResult::Done);
        EXPECT_EQ(IP_GetContentBounds(played.document.Find(1)->GetImage()),
            QRect(place.topLeft() * times, place.size() * times));
        EXPECT_FALSE(played.selection); // what follows would only change that part
    }
}

TEST(ActionKinds, AnAddedPictureThatWasMovedFitsPicturesOfAnotherSize)
{
    TestSession test;
    test.Open();
    CActionRecorder recorder(test.session);
    recorder.Start();
    ASSERT_TRUE(test.session.Layers().InsertImageLayer({.image = TestSession::MakePicture({20, 10})}));
    ASSERT_TRUE(EverySteps::Move(test.session, [](CEMMultiLayerManager& document, int layer) {
        document.SetLayerTransform(layer, QTransform::fromTranslate(30, 20));
    }));
    ExpectAddedPicture(recorder.GetSteps(), {30, 20, 20, 10});
}

TEST(ActionKinds, WhatWasPastedIntoASelectionComesToThatPlace)
{
    for (const bool selectsBefore : {false, true}) {
        TestSession test;
        test.Open();
        CActionRecorder recorder(test.session);
        const auto select = [&] { test.session.Selection().SetSelection(TestSession::MakeBox({30, 20, 20, 10})); };
        if (selectsBefore)
            select();
        recorder.Start();
        if (!selectsBefore)
            select();
        ASSERT_TRUE(test.session.Layers().InsertImageLayer(
            {.image = TestSession::MakePicture({20, 10}), .intoSelection = true}));
        ExpectAddedPicture(recorder.GetSteps(), {30, 20, 20, 10});
    }
}

// The darkest and the brightest colour become black and white, though each channel goes further elsewhere.
TEST(ActionKinds, LevelsFollowTheDarkAndLightColours)
{
    QImage picture(30, 30, QImage::Format_RGB32);
    for (int x = 0; x < 30; ++x)
        for (int y = 0; y < 30; ++y)
            picture.setPixelColor(x, y,
                x < 10       ? QColor(40, 30, 20)
                    : x < 20 ? QColor(0, 255, 100)
                             : QColor(210, 230, 240));
    StoredStep stored(*CreateStepFromAction(FindActionKind(u"ExposureLevels")->Create()));
    stored.text.replace(u"<AutoMode>0<"_s, u"<AutoMode>3<"_s); // our own pages never store it
    TestSession test;
    test.Open(FromQImage(picture));
    EditState played = test.session.Picture().GetState();
    const CActionScript script(u"Test"_s, {}, {stored.Read()});
    ASSERT_EQ(RunOnDocument(script, played, ScriptRun::For(script, false)).outcome, RunResult::Done);
    const QImage result = ToQImage(FlattenDocument(played.document));
    EXPECT_EQ(result.pixelColor(5, 5), QColor(Qt::black));
    EXPECT_EQ(result.pixelColor(25, 5), QColor(Qt::white));
}

// Else only its lowest layer would change, which the others may cover.
TEST(ActionKinds, AFileWithLayersIsOnePictureToAFilter)
{
    EditState layered = MakeStack(FormatBGRA32);
    layered.selection.reset();
    TestSession flat;
    flat.Open(FlattenDocument(layered.document));
    EditState expected = flat.session.Picture().GetState();
    const FilterDescription& page = *FindFilterDescription("Negative");
    const CActionScript script(u"Test"_s, {}, {Record(page, page.Tame(page.defaults), {64, 48})});
    for (EditState* state : {&layered, &expected})
        EXPECT_EQ(RunOnDocument(script, *state, ScriptRun::For(script, false)).outcome, RunResult::Done);
    EXPECT_LE(GreatestDifference(FlattenDocument(layered.document), FlattenDocument(expected.document)), 1);
    EXPECT_EQ(layered.document.layers.size(), 1U);
}

// It takes the layers that are there, so nobody has to fear for others.
TEST(ActionKinds, SomeLayersAreBlendedAgain)
{
    TestSession test;
    test.Open();
    test.session.Layers().DuplicateLayer(0);
    test.session.Layers().DuplicateLayer(0);
    test.session.Layers().SelectLayers({0, 2});
    EditState played = test.session.Picture().GetState();
    CActionRecorder recorder(test.session);
    recorder.Start();
    ASSERT_TRUE(test.session.Layers().CombineLayers(
        {.blend = [](const std::vector<CDIBPtr>& images, const Progress&) { return images[0]; },
            .blending = LayerBlending::Focus}));
    test.Wait();
    const CActionScript script(u"Test"_s, {}, recorder.GetSteps());
    EXPECT_FALSE(script.GetAnalysis().hasLayerBoundStep);
    const RunResult result = RunOnDocument(script, played, ScriptRun::For(script, true));
    EXPECT_EQ(result.outcome, RunResult::Done) << result.reason.toStdString();
    EXPECT_EQ(played.document.layers.size(), 4U);
}

TEST(ActionKinds, AFilterChangesTheLayerAfterAStepThatGaveItAMask)
{
    TestSession test;
    test.Open();
    EditState played = test.session.Picture().GetState();
    CActionRecorder recorder(test.session);
    recorder.Start();
    ASSERT_TRUE(test.session.Masks().ResetMask(0, true));
    ActionSteps steps = recorder.GetSteps();
    const FilterDescription& page = *FindFilterDescription("Negative");
    steps.push_back(Record(page, page.defaults, {64, 48}));
    const CActionScript script(u"Test"_s, {}, steps);
    ASSERT_EQ(RunOnDocument(script, played, ScriptRun::For(script, true)).outcome, RunResult::Done);
    EXPECT_EQ(played.document.layers[0].GetMask()->GetPixel(1, 1).red, 255);
}

TEST(ActionKinds, AFilterChangesTheLayerAfterAStepThatTookItsMaskAway)
{
    TestSession test;
    test.Open();
    ASSERT_TRUE(test.session.Masks().ResetMask(0, true));
    ASSERT_TRUE(test.Document().SelectLayerByIndex(0, EditTarget::Mask));
    EditState played = test.session.Picture().GetState();
    const auto getRed = [&played] { return played.document.layers[0].GetImage()->GetPixel(1, 1).red; };
    const int before = getRed();
    CActionRecorder recorder(test.session);
    recorder.Start();
    ASSERT_TRUE(test.session.Masks().DeleteMask(0));
    ActionSteps steps = recorder.GetSteps();
    const FilterDescription& page = *FindFilterDescription("Negative");
    steps.push_back(Record(page, page.defaults, {64, 48}));
    const CActionScript script(u"Test"_s, {}, steps);
    ASSERT_EQ(RunOnDocument(script, played, ScriptRun::For(script, true)).outcome, RunResult::Done);
    EXPECT_EQ(getRed(), 255 - before);
}

// Else the whole action would be lost with it, though the plug-in may come back.
TEST(ActionKinds, AStepWhosePlugInIsMissingStaysAndTellsOfIt)
{
    StoredStep stored(*CreateStepFromAction(FindActionKind(u"FilterPage")->Create()));
    stored.text.replace(u"<Page>Negative<"_s, u"<Page>IF_Gone.soften<"_s);
    const ActionStepPtr step = stored.Read();
    ASSERT_TRUE(step);
    EXPECT_EQ(StoredStep(*step).text, stored.text);
    EditState state = MakeStack(FormatBGRA32);
    const RunResult result = RunOnDocument(CActionScript(u"Test"_s, {}, {step}), state);
    EXPECT_EQ(result.outcome, RunResult::Failed);
    EXPECT_TRUE(result.reason.contains(u"soften"_s)) << result.reason.toStdString();
}

TEST(ActionKinds, TextsAreFilledForEachPicture)
{
    TestSession test;
    test.Open();
    EditState states[2]{test.session.Picture().GetState(), test.session.Picture().GetState()};
    const FilterDescription& page = *FindFilterDescription("BubbleText");
    for (size_t i = 0; const QString& text : {u"{date}"_s, u"Sunday"_s}) {
        FilterValues values = page.Tame(page.defaults);
        values.Set("Text", text).Set("AddAsNewLayer", double(i));
        const auto fill = [](const QString& fields) { return QString(fields).replace(u"{date}"_s, u"Sunday"_s); };
        EXPECT_EQ(Play({Record(page, values, {64, 48})}, states[i], {.formatMetadata = fill}).outcome, RunResult::Done);
        EXPECT_EQ(states[i].document.layers.size(), i + 1);
        ++i;
    }
    EXPECT_FALSE(IP_PixelsEqual(FlattenDocument(states[0].document), test.Flattened()));
    EXPECT_LE(GreatestDifference(FlattenDocument(states[0].document), FlattenDocument(states[1].document)), 2);
}

TEST(ActionKinds, ANameInACornerIsntCutOffInNarrowerPictures)
{
    TestSession test;
    test.Open(TestSession::MakePicture({600, 400}));
    CActionRecorder recorder(test.session);
    recorder.Start();
    ASSERT_TRUE(test.session.Layers().AddTextLayerAt({250, 100}, u"I"_s));
    ASSERT_TRUE(test.session.Layers().AddTextLayerAt({100, 100}, u"Jane Doe"_s));
    ASSERT_TRUE(EverySteps::Move(test.session, [](CEMMultiLayerManager& document, int name) {
        const auto text = document.GetTextLayerSettings(name)->Clone();
        const QPointF way = QPointF(590, 390) - text->GetBounds().bottomRight();
        text->SetTransform(text->GetTransform() * QTransform::fromTranslate(way.x(), way.y()));
        document.SetTextLayerSettings(name, text);
    }));
    struct Case {
        QSize picture;
        double title, name; // how much larger their letters are
    };
    for (const Case& each : {Case{{400, 600}, 1.5, 2 / 3.}, {{900, 300}, 0.75, 0.75}, {{1200, 800}, 2, 2}}) {
        TestSession other;
        other.Open(TestSession::MakePicture(each.picture));
        EditState played = other.session.Picture().GetState();
        EXPECT_EQ(Play(recorder.GetSteps(), played).outcome, RunResult::Done);
        for (const auto& [layer, larger] : {std::pair(1, each.title), {2, each.name}}) {
            const CTextLayerSettings& text = *played.document.Find(layer)->GetProperties().text;
            EXPECT_TRUE(QRectF({}, each.picture).contains(text.GetBounds()));
            EXPECT_NEAR(text.GetFormatAt(0).fontSize,
                larger * test.Document().GetTextLayerSettings(layer)->GetFormatAt(0).fontSize, 0.01);
        }
    }
}

TEST(ActionKinds, ShadowsAndOutlinesGrowWithThePicture)
{
    TestSession test;
    test.Open();
    CActionRecorder recorder(test.session);
    recorder.Start();
    ASSERT_TRUE(test.session.Layers().SetLayerEffects(0, {.outline = {.active = true, .thickness = 2}}));
    ASSERT_TRUE(test.session.Layers().SetLayerEffect(0, CLayerEffectDropShadow{.active = true, .distance = 5}));
    ASSERT_TRUE(test.session.Layers().AddTextLayerAt({9, 20}, u"Hi"_s));
    ASSERT_TRUE(test.session.Layers().SetLayerEffects(1, {.outline = {.active = true, .thickness = 2}}));
    TestSession larger;
    larger.Open(TestSession::MakePicture({192, 288}));
    EditState played = larger.session.Picture().GetState();
    EXPECT_EQ(Play(recorder.GetSteps(), played).outcome, RunResult::Done);
    const CLayerEffectStack& effects = played.document.Find(0)->GetProperties().effects;
    EXPECT_EQ(std::pair(effects.outline.thickness, effects.dropShadow.distance), std::pair(6.0F, 15.0F));
    EXPECT_EQ(played.document.Find(1)->GetProperties().effects.outline.thickness, 12) << "as its letters";
}

TEST(ActionKinds, DrawingsPlayAsTheyWereDrawn)
{
    std::vector<std::shared_ptr<DrawingInstruction>> drawings;
    for (const BrushKind kind : {BrushKind::Paint, BrushKind::Dodge, BrushKind::Burn, BrushKind::Saturate,
             BrushKind::Desaturate, BrushKind::Blur, BrushKind::Sharpen, BrushKind::Eraser, BrushKind::Clone,
             BrushKind::Heal, BrushKind::BlendedClone}) {
        const auto stroke = std::make_shared<CRepairToolInstructions>();
        stroke->SourcePoint = {0.7, 0.7};
        stroke->AnchorPoint = {0.3, 0.3};
        const auto plain = IsRepairBrush(kind) ? stroke : std::make_shared<CAirbrushInstructions>();
        plain->ToolNumber = int(kind);
        plain->Points = {{0.3, 0.3}, {0.4, 0.35}, {0.5, 0.4}};
        plain->Size = 0.1F;
        plain->Feather = 0.2F;
        plain->Level = 80;
        plain->TypeParam1 = 1;
        plain->TypeParam2 = 60;
        plain->Colour = MakeColorRef(200, 30, 60);
        drawings.push_back(plain);
    }
    for (const auto kind : {CShapeInstructions::Kind::Rectangle, CShapeInstructions::Kind::Line}) {
        const auto shape = std::make_shared<CShapeInstructions>(kind);
        shape->SetPixelPoints({{5, 6}, {40, 30}}, {64, 48});
        shape->PenWidth = 3;
        shape->BlendMode = 20;
        drawings.push_back(shape);
    }
    const auto gradient = std::make_shared<CGradientInstructions>();
    gradient->Points = {{{0.1, 0.1}, {0.8, 0.9}, {}, {}}};
    gradient->SecondColour = MakeColorRef(20, 230, 60);
    const auto fill = std::make_shared<CFillInstructions>();
    fill->Seed = {0.5, 0.5};
    fill->Tolerance = 60;
    drawings.insert(drawings.end(), {gradient, fill});

    for (const auto& drawing : drawings) {
        SCOPED_TRACE(drawing->GetName().toStdString() + " " + drawing->GetText().toStdString());
        TestSession test;
        test.Open();
        test.session.Selection().SetSelection(TestSession::MakeBox({10, 10, 40, 30}));
        test.session.Selection().SetOptions({.useSelection = true});
        CActionRecorder recorder(test.session);
        recorder.Start();
        EditState played = test.session.Picture().GetState();
        CLayerSurface surface(test.session);
        ASSERT_TRUE(DrawInstruction(surface, *drawing, {.selection = test.session.Selection().GetToolSelectionMask()}));
        ASSERT_TRUE(surface.Commit(u"Draw"_s, drawing));
        const RunResult result = Play(recorder.GetSteps(), played);
        EXPECT_EQ(result.outcome, RunResult::Done) << result.reason.toStdString();
        EXPECT_FALSE(IP_PixelsEqual(test.Flattened(), TestSession::MakePicture()));
        EXPECT_LE(GreatestDifference(FlattenDocument(played.document), test.Flattened()), 1);
    }
}

// What only these tests do has no action, or does something else: strokes and filters of their own, and made-up pixels.
TEST(ActionKinds, EveryCommandIsRecordedAndPlaysAgain)
{
    TestSession test({.filters = TestFilters});
    test.Open(TestSession::MakePicture({64, 48}, FormatBGR24));
    CActionRecorder recorder(test.session);
    for (const auto& [name, make] : EverySteps::EveryStep(test.session, FormatBGR24)) {
        SCOPED_TRACE(name);
        EditState played = test.session.Picture().GetState();
        recorder.Start();
        ASSERT_TRUE(make());
        test.Wait();
        recorder.Stop();
        const QStringList noAction{u"erase"_s, u"filter with archive"_s, u"stroke on a moved layer"_s,
            u"stroke on the mask"_s, u"crop"_s, u"filter to a new layer"_s, u"files as layers"_s};
        const QStringList madeUp{u"other settings"_s, u"lift and move"_s, u"smart fill"_s, u"stack"_s};
        const QString step = QString::fromLatin1(name);
        EXPECT_EQ(recorder.GetMissing().size(), noAction.contains(step))
            << recorder.GetMissing().join(u',').toStdString();
        if (recorder.GetSteps().empty() || madeUp.contains(step))
            continue;
        const RunResult result = Play(recorder.GetSteps(), played);
        EXPECT_EQ(result.outcome, RunResult::Done) << result.reason.toStdString();
        EXPECT_LE(GreatestDifference(FlattenDocument(played.document), test.Flattened()), 1);
        EXPECT_EQ(played.document.layers.size(), test.Document().GetState().layers.size());
        EXPECT_EQ(bool(played.selection), test.session.Selection().HasSelection());
    }
}

// As many soften a picture: a copy of it is changed and shines through.
TEST(ActionKinds, WhatIsDoneToAnAddedLayerPlaysOnAnyPicture)
{
    TestEditView test({.tools = GetToolTable(), .filters = GetFilterTable()});
    CActionRecorder recorder(test.session);
    recorder.Start();
    ASSERT_TRUE(test.session.Layers().DuplicateLayer(0));
    const FilterDescription& page = *FindFilterDescription("Negative");
    ASSERT_TRUE(test.session.Filters().BeginFilter(QString::fromLatin1(page.sheet), page.info.number));
    test.session.Filters().ApplyFilter();
    test.Wait();
    ASSERT_TRUE(test.session.Layers().SetLayerOpacity(1, 30));
    const ActionSteps steps = recorder.GetSteps();
    const CActionScript script(u"Test"_s, {}, steps);
    EXPECT_FALSE(script.GetAnalysis().hasLayerBoundStep);
    for (const size_t count : {1, 3}) {
        TestSession other;
        other.Open(TestSession::MakePicture({400, 300}));
        while (other.Document().GetState().layers.size() < count)
            other.session.Layers().DuplicateLayer(0);
        EditState played = other.session.Picture().GetState();
        EXPECT_EQ(RunOnDocument(script, played, ScriptRun::For(script, true)).outcome, RunResult::Done);
        EXPECT_EQ(played.document.layers.size(), count + 1);
        EXPECT_LE(GreatestDifference(FlattenDocument(played.document), test.Flattened()), 1);
    }
    EXPECT_TRUE(CActionScript(u"Test"_s, {}, {steps[1]}).GetAnalysis().hasLayerBoundStep) << "nobody adds it";
}

// Added where something is selected, and changed afterwards.
TEST(ActionKinds, AdjustmentLayersPlayAsTheyWereSet)
{
    for (const PixelFormat format : {FormatBGR24, FormatRGBA64})
        for (const AdjustmentKindInfo& kind : CAdjustmentLayerFactory::Kinds()) {
            SCOPED_TRACE(kind.element.toString().toStdString());
            TestSession test;
            test.Open(TestSession::MakePicture({96, 72}, format));
            EditState played = test.session.Picture().GetState();
            CActionRecorder recorder(test.session);
            recorder.Start();
            test.session.Selection().SetSelection(TestSession::MakeBox({10, 10, 60, 50}, {96, 72}));
            ASSERT_TRUE(test.session.Layers().AddAdjustmentLayer(CAdjustmentLayerFactory::CreateByType(kind.type)));
            for (const float strength : {0.3F, 0.8F})
                test.session.Layers().SetAdjustmentSettings(1, *MakeSampleAdjustment(kind.type, strength));
            EXPECT_TRUE(recorder.GetMissing().isEmpty());
            const RunResult result = Play(recorder.GetSteps(), played);
            EXPECT_EQ(result.outcome, RunResult::Done) << result.reason.toStdString();
            EXPECT_GT(GreatestDifference(test.Flattened(), TestSession::MakePicture({96, 72}, format)), 2);
            EXPECT_EQ(GreatestDifference(FlattenDocument(played.document), test.Flattened()), 0);
        }
}

// Each of them alone, and all at once.
TEST(ActionKinds, AFilterPlaysWithinItsLimits)
{
    enum { Selection = 1, Blending = 2, Channel = 4, Targeting = 8, Brush = 16, All = 31, Gradient = 32 };
    for (const int limits : {Selection, Blending, Channel, Targeting, Brush, All, Gradient}) {
        SCOPED_TRACE(limits);
        TestEditView test({.tools = GetToolTable(), .filters = GetFilterTable()});
        CEditMgr& session = test.session;
        session.Selection().SetSelection(TestSession::MakeBox({20, 30, 300, 200}, {400, 300}));
        CActionRecorder recorder(session);
        recorder.Start();
        EditState played = session.Picture().GetState();
        const FilterDescription& page = *FindFilterDescription("Negative");
        ASSERT_TRUE(session.Filters().BeginFilter(QString::fromLatin1(page.sheet), page.info.number));

        FilterOptions options{.useSelection = false};
        if (limits & Selection)
            options = {.useSelection = true, .featherPercent = 20};
        if (limits & Blending) {
            options.blendMode = BlendMode(20);
            options.opacity = 70;
        }
        if (limits & Channel)
            options.channel = ChannelMode::Green;
        session.Selection().SetOptions(options);
        if (limits & Targeting) {
            PixelTargetingMaskParams colours;
            colours.Tones = {0, 200, 255, 255, 90};
            const auto makeMask = [=](const CDIBPtr& source) { return CPixelTargetingMask(colours).Compute(source); };
            session.Selection().SetPixelTargeting(
                {makeMask, std::make_shared<const PixelTargetingMaskParams>(colours)});
        }
        if (limits & Brush) {
            session.Brushes().ActivateAdjustmentTarget({SAKind::Brush, SATab::Edit});
            auto* brush = static_cast<CDrawingTool*>(session.Tools().CreateTool(ToolFamily::Drawing, PageBrushTool));
            brush->SetNibWidth(60);
            test.Drag({60, 60}, {250, 180});
        }
        if (limits & Gradient) {
            session.Brushes().ActivateAdjustmentTarget({SAKind::LinearGradient, SATab::Edit});
            session.Tools().CreateTool(ToolFamily::Drawing, LinearMaskTool);
            test.Drag({60, 60}, {250, 180});
            session.Brushes().InvertMask();
        }
        session.Filters().ApplyFilter();
        test.Wait();
        ASSERT_EQ(recorder.GetSteps().size(), 1U);
        const RunResult result = Play(recorder.GetSteps(), played);
        EXPECT_EQ(result.outcome, RunResult::Done) << result.reason.toStdString();
        EXPECT_GT(GreatestDifference(test.Flattened(), TestSession::MakePicture({400, 300})), 20);
        EXPECT_LE(GreatestDifference(FlattenDocument(played.document), test.Flattened()), 1);
    }
}

// The numbers of the picture on which an action was recorded would spoil others.
TEST(ActionKinds, WhatAButtonFindsIsFoundAnewInEachPicture)
{
    const auto dull = [](int darkest, int brightest) {
        QImage picture(96, 72, QImage::Format_RGB32);
        for (int x = 0; x < 96; ++x)
            for (int y = 0; y < 72; ++y) {
                const int level = darkest + (brightest - darkest) * (x + y / 8 * 4) / 127;
                picture.setPixelColor(x, y, QColor(level, level * 9 / 10, level * 3 / 4));
            }
        return FromQImage(picture);
    };
    constexpr int Automatic = 27288, ContrastOnly = 143089, ContrastAndColour = 143088;
    constexpr std::pair<const char*, int> buttons[]{{"ExposureBrightness", Automatic}, {"ExposureLevels", ContrastOnly},
        {"ExposureLevels", ContrastAndColour}, {"ColorTemperature", Automatic}, {"LCEOneStep", Automatic},
        {"LCESimple", Automatic}, {"LCEBands", Automatic}};
    for (const auto& [name, text] : buttons) {
        SCOPED_TRACE(std::string(name) + " " + std::to_string(text));
        const FilterDescription& page = *FindFilterDescription(name);
        ActionSteps steps;
        const auto apply = [&](const CDIBPtr& picture) {
            TestEditView test({.tools = GetToolTable(), .filters = GetFilterTable()}, picture);
            CActionRecorder recorder(test.session);
            recorder.Start();
            EXPECT_TRUE(test.session.Filters().BeginFilter(QString::fromLatin1(page.sheet), page.info.number));
            CTabFilterSheet& sheet = dynamic_cast<CFilterDlg&>(*test.session.Filters().GetFilter()).Sheet();
            for (int tab = 0; sheet.GetCurrentPage().GetPageInfo().name != std::string_view(name); ++tab)
                sheet.ShowPage(tab);
            for (QPushButton* button : sheet.GetCurrentPage().findChildren<QPushButton*>())
                if (button->text() == Str(text))
                    button->click();
            test.session.Filters().ApplyFilter();
            test.Wait();
            steps = recorder.GetSteps();
            return test.Flattened();
        };
        const CDIBPtr other = dull(90, 230), byHand = apply(other);
        EXPECT_GT(GreatestDifference(byHand, other), 2);
        (void)apply(dull(5, 110));
        TestSession test;
        test.Open(other);
        EditState played = test.session.Picture().GetState();
        EXPECT_EQ(Play(steps, played).outcome, RunResult::Done);
        EXPECT_LE(GreatestDifference(FlattenDocument(played.document), byHand), 8); // sliders hold whole numbers
    }
}
