#include "Products/Mirell/Actions/RunScript.h"

#include "Common/Catalog/Model/COriginalsController.h"
#include "Common/Catalog/Tests/CatalogFixture.h"
#include "Common/Metadata/FileMetadata.h"
#include "Common/MetadataBlocks/ExifTags.h"
#include "Common/PImage/Adjustments/CAdjustmentLayerFactory.h"
#include "Common/PImage/ToQImage.h"
#include "Common/RImage/Image.h"
#include "Common/RImage/LayeredFile.h"
#include "Common/RImage/OutputPage.h"
#include "Common/Utils/CXMLParser.h"
#include "Common/Utils/PathUtils.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Common/Vision/MultiImageProcessing.h"
#include "Common/ZozuDez/Actions/ActionKinds.h"
#include "Common/ZozuDez/Actions/CActionRecorder.h"
#include "Common/ZozuDez/Filters/FilterDescription.h"
#include "Common/ZozuDez/Session/CEditedPicture.h"
#include "Common/ZozuDez/Session/Commands/CEditLayers.h"
#include "Common/ZozuDez/Session/Commands/CEditSelection.h"
#include "Common/ZozuDez/Session/Tests/TestSession.h"
#include "Common/ZozuDez/Undo/CUndoRedoFactory.h"
#include "Common/ZozuDez/Undo/UndoRecords.h"
#include "Products/Mirell/Actions/ActionFile.h"

#include <QDirIterator>

#include <fstream>

using namespace orv;

namespace {

ActionScriptPtr MakeNegative()
{
    CXMLNode element(u"AddAdjustmentLayer"_s);
    element.SetVersionAttribute(1, 0);
    element.AddAttributeInt(u"idx"_s, 0);
    CAdjustmentLayerFactory::CreateByType(AdjustmentType::Invert)->WriteXML(&element);
    element.AddChildInt(u"TargetLayerIndex"_s, 0);
    int index = 0;
    return std::make_shared<const CActionScript>(
        u"Negative"_s, NewActionGuid(), ActionSteps{CreateStepFromXml(element, index, {})});
}

ActionScriptPtr MakeFilterAction(const FilterDescription& page, const FilterValues& values, QSize size)
{
    CUndoRedoFactory table;
    TeachActions(table);
    CUndoRedoParamFilter record(page.info.title, 0);
    record.page = QString::fromLatin1(page.info.name);
    record.settingsText = page.Write(values);
    record.imageSize = size;
    return std::make_shared<const CActionScript>(
        u"Filter"_s, NewActionGuid(), ActionSteps{CreateStepFromAction(table.CreateAction(record))});
}

class RunScriptTest
    : public CatalogTest
    , public IBatchHost {
protected:
    RunScriptTest()
    {
        WritePicture("blue.jpg");
        WritePicture("other%2C.jpg");
        std::ofstream(Pictures("damaged.jpg")) << "no picture";
        Open();
    }

    BatchReport Run(const ActionOptions& options, std::initializer_list<const char*> names)
    {
        CDirRefTable pictures;
        for (const char* name : names)
            pictures.Add(Entry(name));
        return RunScript(*data, MakeNegative(), pictures, options, *this);
    }
    void OnStep(const QString&, const QString& step, double) override
    {
        if (m_meanwhile && step.isEmpty()) // the planning is over
            std::exchange(m_meanwhile, {})();
    }
    std::function<void()> m_meanwhile; // what others do during the run
    [[nodiscard]] bool IsYellow(const std::string& name) const
    {
        const QColor colour = QImage(QString::fromStdString(Pictures(name))).pixelColor(20, 20);
        return colour.red() > 240 && colour.green() > 240 && colour.blue() < 15;
    }
};

} // namespace

TEST_F(RunScriptTest, GoesOnAfterADamagedFileAndNamesIt)
{
    const BatchReport report = Run({}, {"blue.jpg", "damaged.jpg", "other%2C.jpg"});
    EXPECT_TRUE(IsYellow("blue_0.jpg") && IsYellow("other%2C_0.jpg"));
    EXPECT_FALSE(IsYellow("blue.jpg"));
    ASSERT_EQ(report.Count(BatchLogLine::Result::Failed), 1);
    EXPECT_FALSE(FileExists(QString::fromStdString(Pictures("damaged_0.jpg"))));
    Run({}, {"blue.jpg", "other%2C.jpg"}); // as browsers name files
    EXPECT_TRUE(IsYellow("blue_1.jpg") && IsYellow("other%2C_1.jpg"));
}

TEST_F(RunScriptTest, KeepsTheOriginalOfWhatItReplaces)
{
    ActionOptions options;
    options.output = ActionOptions::Output::OverSource;
    const BatchReport report = Run(options, {"blue.jpg"});
    EXPECT_FALSE(report.HasProblems()) << report.log[0].message.toStdString();
    EXPECT_EQ(report.written, QStringList(QString::fromStdString(Pictures("blue.jpg"))));
    EXPECT_TRUE(IsYellow("blue.jpg"));
    EXPECT_TRUE(COriginalsController::HasOriginal(QString::fromStdString(Pictures("blue.jpg"))));
}

TEST_F(RunScriptTest, ALayeredFileIsSavedAsTheOptionsSay)
{
    TestSession test;
    test.Open(TestSession::MakePicture({64, 48}, FormatRGBA64));
    test.session.Layers().AddAdjustmentLayer(CAdjustmentLayerFactory::CreateByType(AdjustmentType::Invert));
    ASSERT_EQ(
        SaveLayeredFile(test.session.Picture().GetState().document, QString::fromStdString(Pictures("layers.orvc"))),
        PlugInOk);
    ActionOptions options;
    options.format = FormatId("PNG");
    options.pixelFormat = FormatGray8;
    const BatchReport report = Run(options, {"layers.orvc"});
    ASSERT_FALSE(report.HasProblems()) << report.log[0].message.toStdString();
    Image saved(QString::fromStdString(Pictures("layers_0.png")));
    ASSERT_TRUE(saved.DecodeForSaving());
    EXPECT_EQ(saved.GetDisplayDIB()->GetPixelFormat(), FormatGray8);
}

TEST_F(RunScriptTest, ALayeredFileThatOthersSaveMeanwhileStaysAsTheyHaveIt)
{
    TestSession test;
    test.Open(TestSession::MakePicture({64, 48}, FormatRGBA64));
    const QString path = QString::fromStdString(Pictures("layers.orvc"));
    const auto save = [&] { return SaveLayeredFile(test.session.Picture().GetState().document, path); };
    ASSERT_EQ(save(), PlugInOk);
    m_meanwhile = [&] {
        ASSERT_TRUE(QFile::remove(path));
        test.session.Layers().AddAdjustmentLayer(CAdjustmentLayerFactory::CreateByType(AdjustmentType::Invert));
        EXPECT_EQ(save(), PlugInOk);
    };
    ActionOptions options;
    options.output = ActionOptions::Output::OverSource;
    EXPECT_EQ(Run(options, {"layers.orvc"}).Count(BatchLogLine::Result::Failed), 1);
    EXPECT_EQ(GetLayerKindsOfFile(path)->size(), 2U);
}

TEST_F(RunScriptTest, RatingsStayBehindWhereTheyAreNotWanted)
{
    OrvMetadata own;
    own.Set(OwnKey::Rating, 4);
    ASSERT_TRUE(WriteFileMetadata(QString::fromStdString(Pictures("blue.jpg")), {.own = &own}));
    ActionOptions options;
    for (const uint32_t format : {FormatId("JPG"), FormatId("ORVC")})
        for (const bool keeps : {true, false}) {
            options.format = format;
            options.keepsCatalogData = keeps;
            const BatchReport report = Run(options, {"blue.jpg"});
            ASSERT_EQ(report.written.size(), 1);
            EXPECT_EQ(ReadPictureSummary(report.written[0])->rating, keeps ? 4 : 0) << report.written[0].toStdString();
        }
}

// Also when its colours were that profile's before.
TEST_F(RunScriptTest, APictureGetsTheChosenProfile)
{
    ActionOptions options;
    options.convertsColours = true;
    ASSERT_FALSE(Image(QString::fromStdString(Pictures("blue.jpg"))).HasColorProfile());
    EXPECT_FALSE(Run(options, {"blue.jpg"}).HasProblems());
    EXPECT_TRUE(Image(QString::fromStdString(Pictures("blue_0.jpg"))).HasColorProfile());
}

// The camera has said 72, and other programs print by that.
TEST_F(RunScriptTest, APictureForPaperTellsItsResolution)
{
    const QString path = QString::fromStdString(Pictures("blue.jpg"));
    ExifMetadata camera;
    SetResolution(camera, {72, 72});
    ASSERT_TRUE(WriteFileMetadata(path, {.exif = &camera}));
    const FilterDescription& page = *FindFilterDescription("Resize");
    FilterValues values = page.defaults;
    values.Set("Mode", 2.0).Set("Units", 1.0).Set("ActualWidth", 0.5).Set("ActualHeight", 0.5).Set("Resolution", 300.0);
    const ActionScriptPtr script = MakeFilterAction(page, values, {60, 40});

    ActionOptions options;
    for (const uint32_t format : {FormatId("JPG"), FormatId("ORVC")}) {
        options.format = format;
        const BatchReport report = RunScript(*data, script, CDirRefTable({Entry("blue.jpg")}), options, *this);
        ASSERT_EQ(report.written.size(), 1) << report.log[0].message.toStdString();
        Image saved(report.written[0]);
        ASSERT_TRUE(saved.CanOpen());
        EXPECT_EQ(saved.GetNativeWidth(), 150);
        EXPECT_EQ(saved.GetExifMetadata().GetInteger(ExifTag::XResolution), 300) << format;
    }
}

TEST_F(RunScriptTest, FacesStayWhereTheyAre)
{
    OrvMetadata face;
    face.Set(OwnKey::Regions, u"60,40\n0,0.5,0.25,0.25,0.5,9999,0,1,0,0,0,Anna"_s);
    ASSERT_TRUE(WriteFileMetadata(QString::fromStdString(Pictures("blue.jpg")), {.own = &face}));
    const FilterDescription& flip = *FindFilterDescription("Flip");
    const ActionScriptPtr script = MakeFilterAction(flip, flip.defaults, {60, 40});
    ActionOptions options;
    for (const uint32_t format : {FormatId("JPG"), FormatId("ORVC")}) {
        options.format = format;
        const BatchReport report = RunScript(*data, script, CDirRefTable({Entry("blue.jpg")}), options, *this);
        ASSERT_EQ(report.written.size(), 1);
        EXPECT_EQ(Image(report.written[0]).GetProgramMetadata().FindItem(OwnKey::Regions)->GetText(),
            u"60,40\n0,0.25,0.25,0.25,0.5,9999,0,1,0,0,0,Anna");
    }

    options.output = ActionOptions::Output::OverSource;
    const CDirRefTable picture({Entry("blue.jpg")});
    ASSERT_EQ(RunScript(*data, script, picture, options, *this).written.size(), 1);
    ASSERT_TRUE(data->GetOriginalsController().RestoreOriginals(picture));
    EXPECT_EQ(Image(picture[0]->GetPath()).GetProgramMetadata().FindItem(OwnKey::Regions)->GetText(),
        u"60,40\n0,0.5,0.25,0.25,0.5,9999,0,1,0,0,0,Anna");
}

TEST_F(RunScriptTest, AGreyPictureStaysGrey)
{
    const auto path = [this](const char* name) { return QString::fromStdString(Pictures(name)); };
    ASSERT_TRUE(QImage(path("blue.jpg")).convertToFormat(QImage::Format_Grayscale8).save(path("grey.jpg")));
    EXPECT_FALSE(Run({}, {"grey.jpg"}).HasProblems());
    EXPECT_EQ(QImage(path("grey_0.jpg")).format(), QImage::Format_Grayscale8);
}

TEST_F(RunScriptTest, NeverWritesOverAnotherPictureOfTheRun)
{
    ASSERT_TRUE(
        QImage(QString::fromStdString(Pictures("blue.jpg"))).save(QString::fromStdString(Pictures("blue.png"))));
    ActionOptions options;
    options.output = ActionOptions::Output::Folder;
    options.folder = QString::fromStdString(Pictures("below"));
    options.ifThere = ActionOptions::IfThere::Replace;
    const BatchReport report = Run(options, {"blue.jpg", "blue.png"});
    EXPECT_EQ(report.written.size(), 2);
    EXPECT_EQ(QSet<QString>(report.written.begin(), report.written.end()).size(), 2);
    EXPECT_TRUE(IsYellow("below/blue.jpg"));
}

// On pictures of one layer; thumbnails and previews play them in small.
TEST(ShippedActions, AllPlayOnAnyPicture)
{
    ASSERT_TRUE(ResourceLibrary::Load());
    int count = 0;
    for (QDirIterator files(u":/actions"_s, QDir::Files, QDirIterator::Subdirectories); files.hasNext(); ++count) {
        QFile file(files.next());
        SCOPED_TRACE(files.fileName().toStdString());
        ASSERT_TRUE(file.open(QIODevice::ReadOnly));
        const auto script = ReadAction(file.readAll(), files.fileName());
        ASSERT_TRUE(script) << script.error().message;
        EXPECT_FALSE((*script)->GetAnalysis().hasLayerBoundStep);
        for (const QSize size : {QSize(90, 60), QSize(1, 300)}) {
            QImage picture(size, QImage::Format_RGB32);
            picture.fill(0xFF204060);
            const auto played = PlayOnPixels(**script, FromQImage(picture), ScriptRun::For(**script, false));
            ASSERT_TRUE(played) << played.error().message;
            EXPECT_TRUE(*played);
        }
    }
    EXPECT_EQ(count, 21);
}

// The merge and its style are one step of the history, and several of the recording.
TEST(ShippedActions, AStyledMergeIsRecordedWithItsStyle)
{
    ASSERT_TRUE(ResourceLibrary::Load());
    QFile file(u":/actions/HDR/HDR_Dramatic.orva"_s);
    ASSERT_TRUE(file.open(QIODevice::ReadOnly));
    const ActionScriptPtr shipped = ReadAction(file.readAll(), u"Dramatic"_s).value();
    const ActionScriptPtr scripts[]{shipped, MakeNegative()}; // the latter adds a layer
    for (const bool isRecordable : {true, false})
        for (const bool keepsSources : {true, false}) {
            const ActionScriptPtr& script = scripts[isRecordable ? 0 : 1];
            TestSession test;
            test.Open();
            test.session.Layers().DuplicateLayer(0);
            test.session.Selection().SetSelection(TestSession::MakeBox({10, 10, 20, 20}));
            EditState played = test.session.Picture().GetState();
            CActionRecorder recorder(test.session);
            recorder.Start();
            LayerCombination how{.blending = LayerBlending::HDR,
                .takesAllLayers = true,
                .keepsSources = keepsSources,
                .addStyle =
                    [&](const CDIBPtr& merged, const Progress&) {
                        return PlayOnPixels(*script, merged, ScriptRun::For(*script, false)).value();
                    },
                .style = {script->GetName(), {}}};
            how.blend = [&](const std::vector<CDIBPtr>& images, const Progress& progress) {
                return MultiImageProcessing::BlendImages(images, BlendMethod::HDR, progress).value();
            };
            for (const ActionStepPtr& step : script->GetSteps())
                how.style.actions.push_back(step->GetAction());
            ASSERT_TRUE(test.session.Layers().CombineLayers(how));
            test.Wait();
            const size_t count = 1 + (isRecordable ? script->GetSteps().size() : 0) + (keepsSources ? 0 : 1);
            EXPECT_EQ(recorder.GetSteps().size(), count);
            EXPECT_EQ(recorder.GetMissing(), isRecordable ? QStringList() : QStringList(script->GetName()));
            test.session.History().Undo();
            EXPECT_TRUE(recorder.GetSteps().empty());
            test.session.History().Redo();
            EXPECT_EQ(recorder.GetSteps().size(), count);

            const CActionScript recorded(u"Merge"_s, {}, recorder.GetSteps());
            const RunResult result = RunOnDocument(recorded, played, ScriptRun::For(recorded, true));
            EXPECT_EQ(result.outcome, RunResult::Done) << result.reason.toStdString();
            EXPECT_EQ(IP_PixelsEqual(FlattenDocument(played.document), test.Flattened()), isRecordable);
        }
}

TEST(ShippedActions, AMergeWhoseStyleFailedIsRecordedWithoutIt)
{
    TestSession test;
    test.Open();
    test.session.Layers().DuplicateLayer(0);
    CActionRecorder recorder(test.session);
    recorder.Start();
    ASSERT_TRUE(test.session.Layers().CombineLayers(
        {.blend = [](const std::vector<CDIBPtr>& images, const Progress&) { return images[0]; },
            .blending = LayerBlending::HDR,
            .takesAllLayers = true,
            .addStyle = [](const CDIBPtr&, const Progress&) { return CDIBPtr(); },
            .style = {u"Negative"_s, {MakeNegative()->GetSteps()[0]->GetAction()}}}));
    test.Wait();
    EXPECT_EQ(test.session.Document()->GetLayerCount(), 3);
    EXPECT_EQ(recorder.GetSteps().size(), 1U);
    EXPECT_TRUE(recorder.GetMissing().isEmpty());
}
