#include "Common/Catalog/Model/GetShotInfo.h"
#include "Common/Catalog/Tests/CatalogFixture.h"
#include "Common/PImage/Colour/ProfileFiles.h"
#include "Common/PImage/Develop/Lenses/CXMLLensMappingSettings.h"
#include "Common/PImage/Develop/Settings/DevelopText.h"
#include "Common/PImage/ToQImage.h"
#include "Common/RImage/EncoderOptions.h"
#include "Common/RImage/Image.h"
#include "Common/RImage/OutputPage.h"
#include "Common/Settings/COptions.h"
#include "Common/UIControls/SaveAs/SaveDialogs.h"
#include "Common/Utils/PathUtils.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/Batch/Pipeline/RunBatch.h"
#include "Products/Mirell/DevelopMode/MergeSettings.h"
#include "Products/Mirell/Export/CExport.h"
#include "Products/Mirell/Export/CExportDlg.h"

#include <QApplication>
#include <QCheckBox>
#include <QDoubleSpinBox>
#include <QListWidget>
#include <QProcess>
#include <QPushButton>
#include <QRadioButton>
#include <QTimer>

using namespace orv;

namespace {

TEST(ExportSettings, SizesFollowTheirMode)
{
    struct Case {
        int mode;
        QSize picture;
        QSizeF wanted;
        QSize result;
        int enlargeReduce = CExportSettings::Both;
    };
    for (const Case& each : {Case{CExportSettings::LongSide, {4000, 3000}, {1, 1000}, {1000, 750}},
             Case{CExportSettings::LongSide, {3000, 4000}, {1, 1000}, {750, 1000}},
             Case{CExportSettings::ShortSide, {4000, 3000}, {1, 1000}, {1333, 1000}},
             Case{CExportSettings::Box, {1600, 900}, {800, 600}, {800, 450}},
             Case{CExportSettings::Box, {900, 1600}, {800, 600}, {338, 600}},
             Case{CExportSettings::Box, {400, 300}, {800, 600}, {400, 300}, CExportSettings::OnlyReduce},
             Case{CExportSettings::Box, {1600, 900}, {800, 600}, {1600, 900}, CExportSettings::OnlyEnlarge}}) {
        CExportSettings settings;
        settings.mode = each.mode;
        settings.enlargeReduce = each.enlargeReduce;
        settings.width = each.wanted.width();
        settings.height = each.wanted.height();
        EXPECT_EQ(settings.ComputeSize(each.picture), each.result);
    }
    CExportSettings half;
    half.mode = CExportSettings::Percent;
    half.widthPercent = half.heightPercent = 50;
    EXPECT_EQ(half.ComputeSize({3, 3}), QSize(2, 2));
}

TEST(ExportSettings, APresetReadsBackAsItWas)
{
    CExportSettings settings;
    settings.nameTemplate = u"<a> & \"b\" ü"_s;
    settings.options = QByteArray("\x0c\0\0\0\1\0\0\0\xff\0\0\0", 12);
    settings.isDeveloped = settings.renames = true;
    settings.developText = u"<x/>"_s;
    settings.width = 12.5;
    CExportSettings read;
    read.ReadText(settings.ToText());
    EXPECT_EQ(read, settings);
    read.ReadText(u"<damaged"_s);
    EXPECT_EQ(read, settings);

    ASSERT_TRUE(ExportPresets::Save(u"Mine"_s, settings));
    ExportPresets::RememberTicked({{u"Mine"_s, true}, {u"gone"_s, true}});
    const auto ticked = ExportPresets::LoadTicked();
    ASSERT_EQ(ticked.size(), 1U);
    EXPECT_EQ(ticked[0].settings, settings);
}

TEST(ExportDialog, ExportsWhatWasChangedAlsoAfterAnotherPresetWasTicked)
{
    const QStringList names{u"Print"_s, u"Web"_s};
    for (const QString& name : names)
        ASSERT_TRUE(ExportPresets::Save(name, {}));
    ExportPresets::RememberTicked({{names[0], false}, {names[1], true}});
    CExportDlg dialog(nullptr, {});
    auto& list = *dialog.findChild<QListWidget*>();
    const auto choose = [&](const QString& name) {
        list.setCurrentItem(list.findItems(name, Qt::MatchExactly).value(0));
        return list.currentItem();
    };
    const auto boxes = dialog.findChildren<QCheckBox*>();
    const auto resizes = std::ranges::find(boxes, Str(133098, "Resize the copies"), &QCheckBox::text);
    ASSERT_NE(resizes, boxes.end());

    choose(u"Web"_s);
    (*resizes)->click();
    choose(u"Print"_s)->setCheckState(Qt::Checked);
    EXPECT_FALSE((*resizes)->isChecked());
    dialog.accept();
    ASSERT_EQ(dialog.GetExportSettings().size(), 2U);
    EXPECT_FALSE(dialog.GetExportSettings()[0].resizes);
    EXPECT_TRUE(dialog.GetExportSettings()[1].resizes);
    choose(u"Web"_s);
    EXPECT_TRUE((*resizes)->isChecked());
    EXPECT_FALSE(ExportPresets::Load(u"Web"_s)->resizes) << "only the button saves";
}

// Else the window would promise a subfolder that nobody makes.
TEST(ExportDialog, OffersSubfoldersOnlyBesideThePictures)
{
    CExportDlg dialog(nullptr, {});
    const auto find = []<typename T>(const QList<T*>& all, const QString& text) {
        const auto found = std::ranges::find(all, text, &T::text);
        return found == all.end() ? nullptr : *found;
    };
    auto* const subfolder = find(dialog.findChildren<QCheckBox*>(), Str(133012, "In a subfolder:"));
    auto* const inFolder = find(dialog.findChildren<QRadioButton*>(), Str(133011, "In this folder:"));
    ASSERT_TRUE(subfolder && inFolder);
    EXPECT_TRUE(subfolder->isEnabled());
    inFolder->click();
    EXPECT_FALSE(subfolder->isEnabled());
}

TEST(ExportDialog, TheQualityOfAPresetDoesNotBecomeThatOfSave)
{
    const auto usual
        = [] { return LoadEncoderOptions(QString::fromUtf16(ApplicationKeyPath), u"SaveOptions"_s, FormatId("JPG")); };
    const QByteArray before = usual();
    InstallSaveDialogs();
    CExportDlg dialog(nullptr, {});
    const auto buttons = dialog.findChildren<QPushButton*>();
    const auto options = std::ranges::find(buttons, Str(133029, "Options…"), &QPushButton::text);
    ASSERT_NE(options, buttons.end());
    QTimer::singleShot(0, [] {
        auto* const asked = qobject_cast<QDialog*>(QApplication::activeModalWidget());
        ASSERT_TRUE(asked);
        asked->findChild<QDoubleSpinBox*>()->setValue(31);
        asked->accept();
    });
    (*options)->click();
    dialog.accept();
    ASSERT_FALSE(dialog.GetExportSettings().empty());
    EXPECT_TRUE(dialog.GetExportSettings()[0].options.contains(char(31)));
    EXPECT_EQ(usual(), before);
}

struct ExportTest
    : CatalogTest
    , IBatchHost { };

TEST_F(ExportTest, EachPresetMakesItsCopyAndNothingIsReplaced)
{
    WritePicture("a.jpg", 200);
    WritePicture("b.JPG", 200);
    Open();
    const CDirRefTable pictures({Entry("a.jpg"), Entry("b.JPG")});
    CExportSettings same, small;
    small.hasSubfolder = small.renames = small.resizes = small.convertsColours = true;
    small.subfolder = u"web"_s;
    small.nameTemplate = u"v1.5 ##"_s;
    small.startNumber = 7;
    small.mode = CExportSettings::LongSide;
    small.height = 50;
    small.profile = u"AdobeRGB1998.icc"_s;
    small.format = FormatId("PNG");
    for (const QString& number : {u"1"_s, u"2"_s}) {
        const BatchReport report = RunBatch(*data, CExport(pictures, {same, small}).MakeJob(), *this);
        QStringList names;
        for (const QString& path : report.written)
            names.append(path.mid(GetParentPath(pictures[0]->GetPath()).size() + 1));
        const QString more = number == u"1" ? QString() : u"_1"_s;
        EXPECT_EQ(names,
            QStringList({u"a_%1.jpg"_s.arg(number), u"web/v1.5 07%1.png"_s.arg(more), u"b_%1.JPG"_s.arg(number),
                u"web/v1.5 08%1.png"_s.arg(more)}));
        Image image(report.written.value(1));
        EXPECT_EQ(QSize(image.GetWidth(), image.GetHeight()), QSize(50, 10));
        EXPECT_TRUE(DescribeColorProfile(image.GetColorProfile()).contains(u"Adobe"));
        EXPECT_EQ(report.changes.added.GetCount(), number == u"1" ? 5 : 4); // the folder too
    }
}

// Red means another red to a picture that names no colours when the person has chosen others for it.
TEST_F(ExportTest, ColoursOfPicturesThatNameNoneAreThoseOfTheOptions)
{
    QImage red(40, 30, QImage::Format_RGB32);
    red.fill(QColor(180, 90, 90));
    ASSERT_TRUE(red.save(QString::fromStdString(Pictures("a.png"))));
    Open();
    CExportSettings settings;
    settings.convertsColours = true;
    settings.format = FormatId("PNG");
    CExport job(CDirRefTable({Entry("a.png")}), {settings});
    for (const auto& [profile, isOther] :
        {std::pair{QString(), false}, {GetColorProfilePath(u"AdobeRGB1998.icc"_s), true}}) {
        job.SetInputProfile(profile);
        const BatchReport report = RunBatch(*data, job.MakeJob(), *this);
        ASSERT_EQ(report.written.size(), 1);
        EXPECT_EQ(QImage(report.written[0]).pixelColor(5, 5).red() > 190, isOther);
    }
}

TEST_F(ExportTest, GreyCopiesAreAsBrightAsThePictureWasWhateverItsColoursMean)
{
    WritePicture("a.jpg");
    Open();
    CExportSettings settings;
    settings.format = FormatId("PNG");
    const auto exportOf = [&](const QImage& picture, const QByteArray& profile) {
        CExport job(CDirRefTable({Entry("a.jpg")}), {settings});
        job.SetPixels(FromQImage(picture), 0, profile);
        return QImage(RunBatch(*data, job.MakeJob(), *this).written.value(0)).convertToFormat(QImage::Format_RGB32);
    };
    QImage green(40, 30, QImage::Format_RGB32);
    green.fill(QColor(60, 140, 60));
    const QByteArray wide = ReadWholeFile(GetColorProfilePath(u"AdobeRGB1998.icc"_s)).value_or(QByteArray());
    settings.convertsColours = true;
    const QImage usual = exportOf(green, wide);
    settings.convertsColours = false;
    settings.pixelFormat = FormatGray8;
    const int expected = exportOf(usual, {}).pixelColor(5, 5).green();
    EXPECT_NEAR(exportOf(green, wide).pixelColor(5, 5).green(), expected, 1);
    EXPECT_GT(std::abs(exportOf(green, {}).pixelColor(5, 5).green() - expected), 5);
}

TEST_F(ExportTest, APictureWithADamagedProfileKeepsTheColoursThatPeopleSee)
{
    WritePicture("a.jpg");
    Open();
    CExportSettings settings;
    settings.convertsColours = true;
    settings.profile = u"AdobeRGB1998.icc"_s;
    settings.format = FormatId("PNG");
    QImage red(40, 30, QImage::Format_RGB32);
    red.fill(QColor(180, 90, 90));
    const auto exportWith = [&](const QByteArray& profile) {
        CExport job(CDirRefTable({Entry("a.jpg")}), {settings});
        job.SetPixels(FromQImage(red), 0, profile);
        return QImage(RunBatch(*data, job.MakeJob(), *this).written.value(0)).pixelColor(5, 5);
    };
    const QColor usual = exportWith({});
    EXPECT_NE(usual, red.pixelColor(5, 5));
    EXPECT_EQ(exportWith("damaged"), usual);
}

TEST_F(ExportTest, WhatIsOpenIsExportedAlsoWhenItsFileHasGone)
{
    WritePicture("a.jpg", 60);
    Open();
    const DirEntryRefCountPtr picture = Entry("a.jpg");
    ASSERT_TRUE(QFile::remove(picture->GetPath()));
    CExport job(CDirRefTable({picture}), {CExportSettings()});
    ExifMetadata exif;
    exif.Add(ExifMetadataItem::Text(272, u"Camera"_s));
    SetColourSpace(exif, false); // a camera file's, which was developed to the usual colours
    const int page = 1;
    job.SetPixels(
        FromQImage(QImage(80, 20, QImage::Format_RGB32)), page, {}, BuildMetadataList(nullptr, {.exif = &exif}));
    const BatchReport report = RunBatch(*data, job.MakeJob(), *this);
    ASSERT_EQ(report.written.size(), 1) << qPrintable(report.log.at(0).message);
    EXPECT_EQ(QImage(report.written[0]).size(), QSize(80, 20));
    const ExifMetadata written = Image(report.written[0]).GetExifMetadata();
    EXPECT_EQ(written.GetText(272), u"Camera");
    EXPECT_EQ(written.GetInteger(40961), 1);
    EXPECT_EQ(report.log.size(), 1U) << qPrintable(report.log[0].message);
}

TEST_F(ExportTest, OfSeveralPagesTheOneThatIsSeenIsExported)
{
    const QString path = QString::fromStdString(Pictures("a.tif"));
    ASSERT_EQ(QProcess::execute(u"convert"_s, {u"-size"_s, u"60x40"_s, u"xc:red"_s, u"xc:lime"_s, path}), 0);
    Open();
    CExportSettings settings;
    settings.format = FormatId("PNG");
    CExport job(CDirRefTable({Entry("a.tif")}), {settings});
    job.SetPage(1);
    const BatchReport report = RunBatch(*data, job.MakeJob(), *this);
    ASSERT_EQ(report.written.size(), 1);
    EXPECT_EQ(QImage(report.written[0]).pixelColor(5, 5), QColor(Qt::green));
}

TEST_F(ExportTest, ADevelopPresetChangesOnlyTheCopies)
{
    WritePicture("a.jpg", 60);
    QImage transparent(60, 40, QImage::Format_ARGB32);
    transparent.fill(QColor(200, 40, 40, 128));
    ASSERT_TRUE(transparent.save(QString::fromStdString(Pictures("b.png"))));
    Open();
    CDevelopParams grey;
    grey.Exposure.Active = true;
    grey.Exposure.Treatment = 1;
    CExportSettings settings;
    settings.isDeveloped = true;
    settings.developText = SerializeDevelopParams(grey);
    settings.format = FormatId("PNG");
    const BatchReport report
        = RunBatch(*data, CExport(CDirRefTable({Entry("a.jpg"), Entry("b.png")}), {settings}).MakeJob(), *this);
    ASSERT_EQ(report.written.size(), 2) << qPrintable(report.log.at(0).message);
    for (const QString& path : report.written)
        EXPECT_LT(QImage(path).pixelColor(5, 5).saturation(), 10) << qPrintable(path);
    EXPECT_EQ(QImage(report.written[1]).pixelColor(5, 5).alpha(), 128);
    EXPECT_GT(QImage(Entry("b.png")->GetPath()).pixelColor(5, 5).saturation(), 100);
}

TEST_F(ExportTest, WhatADevelopPresetCropsKeepsItsProportions)
{
    WritePicture("a.jpg", 200);
    Open();
    CDevelopParams half;
    half.Crop.Active = true;
    half.Crop.Right = 0.5;
    CExportSettings settings;
    settings.isDeveloped = settings.resizes = true;
    settings.developText = SerializeDevelopParams(half);
    settings.mode = CExportSettings::LongSide;
    settings.height = 50;
    const BatchReport report = RunBatch(*data, CExport(CDirRefTable({Entry("a.jpg")}), {settings}).MakeJob(), *this);
    ASSERT_EQ(report.written.size(), 1);
    EXPECT_EQ(QImage(report.written[0]).size(), QSize(50, 20));
}

TEST_F(ExportTest, ADevelopPresetIsAddedToWhatACameraFileHas)
{
    ASSERT_EQ(QProcess::execute(u"../../../../tools/make-camera-file"_s,
                  {u"xc:#c03030"_s, FromFileBytes(Pictures("a.dng")), u"--size=600x400"_s}),
        0);
    Open();
    CDevelopParams half, grey;
    half.Crop.Active = grey.Exposure.Active = true;
    half.Crop.Right = 0.5;
    half.Crop.Automatic = half.Crop.ProportionConstrained = false;
    grey.Exposure.Treatment = 1;
    ASSERT_TRUE(Entry("a.dng")->SaveDevelopSettings(SerializeDevelopParams(half)));
    CExportSettings settings;
    settings.isDeveloped = true;
    settings.developText = SerializeDevelopParams(grey, {DevelopGroup::ExposureTreatment});
    const BatchReport report = RunBatch(*data, CExport(CDirRefTable({Entry("a.dng")}), {settings}).MakeJob(), *this);
    ASSERT_EQ(report.written.size(), 1) << qPrintable(report.log.at(0).message);
    const QImage written(report.written[0]);
    EXPECT_EQ(written.size(), QSize(300, 400));
    EXPECT_LT(written.pixelColor(5, 5).saturation(), 10);
}

TEST_F(ExportTest, ALensThatIsAlwaysCorrectedStaysSoWithSettingsThatCorrectNone)
{
    WritePicture("a.jpg");
    ASSERT_EQ(QProcess::execute(u"exiv2"_s,
                  {u"-Mset Exif.Image.Make Canon"_s, u"-Mset Exif.Image.Model Canon EOS 5D Mark II"_s,
                      FromFileBytes(Pictures("a.jpg"))}),
        0);
    Open();
    const auto key = LensProfileMapping::Key::Of(GetShotInfo(*Entry("a.jpg")));
    auto& mappings = CXMLLensMappingSettings::GetInstance();
    ASSERT_TRUE(mappings.AddMapping({.key = key, .useAutoTCA = true, .autoApply = true}));
    const auto merged = MergeSettings(Entry("a.jpg"), {.text = SerializeDevelopParams(CDevelopParams())});
    ASSERT_TRUE(mappings.RemoveMapping(key));
    CDevelopParams params;
    ASSERT_TRUE(merged && DeserializeDevelopParams(merged->text, params));
    EXPECT_TRUE(params.LensDistortion.IsAutoCorrectionEnabled && params.LensDistortion.Auto.m_doTCA);
}

TEST_F(ExportTest, SettingsThatTurnAPictureTurnItsOwnCrop)
{
    ASSERT_EQ(QProcess::execute(u"../../../../tools/make-camera-file"_s,
                  {u"xc:#c03030"_s, FromFileBytes(Pictures("a.dng")), u"--size=600x400"_s}),
        0);
    Open();
    CDevelopParams top, turned;
    top.Crop.Active = true;
    top.Crop.Bottom = 0.5;
    top.Crop.Automatic = top.Crop.ProportionConstrained = false;
    turned.Rotation = {{{true}}, 1};
    ASSERT_TRUE(Entry("a.dng")->SaveDevelopSettings(SerializeDevelopParams(top)));
    const auto merged
        = MergeSettings(Entry("a.dng"), {.text = SerializeDevelopParams(turned, {DevelopGroup::Rotation})});
    CDevelopParams params;
    ASSERT_TRUE(merged && DeserializeDevelopParams(merged->text, params));
    EXPECT_NEAR(params.Crop.Left, 0.5, 0.01);
    EXPECT_NEAR(params.Crop.Bottom, 1, 0.01);
}

TEST_F(ExportTest, ACameraFileKeepsItsDevelopSettingsInOtherColours)
{
    ASSERT_EQ(QProcess::execute(u"../../../../tools/make-camera-file"_s,
                  {u"xc:#c03030"_s, FromFileBytes(Pictures("a.dng")), u"--size=600x400"_s}),
        0);
    Open();
    CDevelopParams half;
    half.Crop.Active = true;
    half.Crop.Right = 0.5;
    const DirEntryRefCountPtr picture = Entry("a.dng");
    ASSERT_TRUE(picture->SaveDevelopSettings(SerializeDevelopParams(half)));
    CExportSettings settings;
    const QString usual = QString::fromUtf16(StandardProfileName);
    for (const auto& [profile, converts, colourSpace] :
        {std::tuple(u"AdobeRGB1998.icc"_s, true, 0xFFFF), {usual, true, 1}, {usual, false, 1}}) {
        settings.profile = profile;
        settings.convertsColours = converts;
        const BatchReport report = RunBatch(*data, CExport(CDirRefTable({picture}), {settings}).MakeJob(), *this);
        ASSERT_EQ(report.written.size(), 1);
        EXPECT_EQ(QImage(report.written[0]).size(), QSize(300, 400));
        Image image(report.written[0]);
        EXPECT_EQ(image.GetExifMetadata().GetInteger(40961), colourSpace);
        EXPECT_EQ(DescribeColorProfile(image.GetColorProfile()),
            GetColorProfileDescription(GetColorProfilePath(profile))); // some programs guess where none is
    }
}

} // namespace
