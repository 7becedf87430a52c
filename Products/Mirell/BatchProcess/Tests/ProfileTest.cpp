#include "Common/PImage/CDIBFactory.h"
#include "Common/PImage/Convert.h"
#include "Common/PImage/Measure.h"
#include "Common/PImage/Tests/TestPicture.h"
#include "Common/PImage/ToQImage.h"
#include "Common/Platform/CFileReplacement.h"
#include "Common/Platform/KnownFolders.h"
#include "Products/Mirell/BatchProcess/Operations/BatchOperation.h"
#include "Products/Mirell/BatchProcess/Operations/Geometry.h"
#include "Products/Mirell/BatchProcess/Operations/Overlays.h"
#include "Products/Mirell/BatchProcess/Profile/BatchProfileStore.h"
#include "Products/Mirell/BatchProcess/Profile/CBatchProfile.h"
#include "Products/Mirell/BatchProcess/Profile/OutputSettings.h"

#include <QPainter>
#include <QTemporaryDir>

#include <gtest/gtest.h>

using namespace orv;
using namespace Qt::StringLiterals;

namespace {

CDIBPtr MakePhoto(QSize size = {240, 160})
{
    QImage image(size, QImage::Format_RGB888);
    for (int y = 0; y < size.height(); ++y)
        for (int x = 0; x < size.width(); ++x)
            image.setPixel(x, y,
                qRgb(40 + x * 150 / size.width() + (x * 7 + y * 13) % 23, 60 + y * 120 / size.height(),
                    90 + (x + y) % 90));
    QPainter painter(&image);
    painter.fillRect(size.width() / 3, size.height() / 4, size.width() / 4, size.height() / 4, QColor(200, 60, 40));
    return FromQImage(image);
}

// Another value that the row allows.
FilterValues::Value Moved(const FilterRow& row, const FilterValues::Value& now)
{
    if (std::holds_alternative<QString>(now))
        return u"Other, \"a=b\" & <é\n😀>"_s + QChar(0xDC80); // the half of a pair: a byte of a name that isn't UTF-8
    if (std::holds_alternative<QList<double>>(now))
        return QList<double>{0, 0, 0.5, 0.8, 1, 1};
    const double number = std::get<double>(now);
    if (!row.choices.empty())
        return double(std::ranges::find_if(row.choices, [&](const FilterChoice& choice) {
            return choice.value != number;
        })->value);
    if (row.kind == FilterRow::Kind::Colour)
        return double(int(number) ^ 0x80C060);
    const double step = row.greatest > 1000 ? 50 : std::max((row.greatest - row.least) / 5, 1.);
    return number + 1 <= row.greatest ? std::min(number + step, row.greatest) : row.least;
}

} // namespace

TEST(BatchProfile, EverySettingSurvivesSaving)
{
    CBatchProfile profile;
    const auto move = [](const FilterDescription& settings, FilterValues& values) {
        for (const FilterRow& row : settings.rows)
            if (row.key.starts_with('.') || row.key.starts_with('@'))
                values.Set(row.key, Moved(row, *values.Find(row.key)));
        values = settings.Tame(values);
    };
    for (size_t i = 0; i < profile.steps.size(); ++i) {
        profile.steps[i].isActive = i % 2;
        move(GetBatchOperations()[i].page, profile.steps[i].values);
    }
    move(GetOutputSettings(), profile.output);
    QStringList problems;
    const auto read = CBatchProfile::FromXml(profile.ToXml(), &problems);
    ASSERT_TRUE(read) << read.error().message;
    EXPECT_TRUE(problems.isEmpty()) << problems.join(u'\n').toStdString();
    for (size_t i = 0; i < profile.steps.size(); ++i) {
        EXPECT_EQ(read->steps[i].isActive, profile.steps[i].isActive);
        for (const FilterRow& row : GetBatchOperations()[i].page.rows)
            if (!row.key.empty())
                EXPECT_TRUE(*read->steps[i].values.Find(row.key) == *profile.steps[i].values.Find(row.key))
                    << GetBatchOperations()[i].element << row.key;
    }
    EXPECT_TRUE(read->output == profile.output);
}

// A profile as older versions wrote them.
TEST(BatchProfile, ReadsWhatOthersWrote)
{
    const QString text = uR"(<?xml version="1.0" encoding="UTF-8" standalone="yes"?>
<OrvSystems><Mirell package="kostrel" version="2.0"><BatchProcess>
  <Rotate Activated="true" Angle="270.000000" AutomaticCropping="true" Option="left 90"/>
  <Resize activated="true" type="pixel dimensions" fit="unheard of"><PixelDimensions width="640" height="x"/></Resize>
  <LCE Activated="false" BrighteningEnable="0" DarkeningEnable="1"/>
  <TextOverlay Activated="TRUE"><Text><Text value="a=3Db =C3=A9 =ED=A0=BD=ED=B8=80"/></Text></TextOverlay>
  <Exposure CurrentTab="Curve"><Level><Channels><Red gamma="0"/></Channels></Level><Curve ControlWidth="200" ControlHeight="100">
    <RedCurve><Point x="0" y="100"/><Point x="100" y="25"/><Point x="200" y="0"/></RedCurve>
    <BlueCurve><Point x="nan" y="100"/><Point x="200"/></BlueCurve></Curve></Exposure>
</BatchProcess></Mirell></OrvSystems>)"_s;
    QStringList problems;
    const auto read = CBatchProfile::FromXml(text, &problems);
    ASSERT_TRUE(read) << read.error().message;
    using enum BatchOperationId;
    EXPECT_EQ(read->GetActive(), (std::vector{Rotate, Resize, Text}));
    EXPECT_EQ((*read)[Rotate].values["@Option"], 3);
    EXPECT_EQ((*read)[Rotate].values["@Angle"], -90);
    EXPECT_EQ((*read)[Resize].values[".PixelDimensions@width"], 640);
    EXPECT_EQ((*read)[Resize].values[".PixelDimensions@height"], 600);
    EXPECT_EQ((*read)[LocalContrast].values["@BrighteningEnable"], 0);
    EXPECT_EQ((*read)[Text].values.Text(".Text.Text@value"), u"a=b é 😀"_s);
    EXPECT_EQ((*read)[Exposure].values[".Level.Channels.Red@gamma"], 1);
    EXPECT_EQ((*read)[Exposure].values.Numbers(".Curve.RedCurve"), (QList<double>{0, 0, 0.5, 0.75, 1, 1}));
    EXPECT_EQ((*read)[Exposure].values.Numbers(".Curve.BlueCurve"), (QList<double>{0, 0, 1, 1}));
    EXPECT_EQ(problems.size(), 3);
}

TEST(BatchProfileStore, KnowsANameInAnyLetterCaseAndEveryWayToSaveText)
{
    BatchProfileStore store;
    ASSERT_TRUE(store.Save(u"Web"_s, u"one"_s) && store.Save(u"wEB"_s, u"two"_s));
    EXPECT_EQ(store.GetNames(), QStringList(u"Web"_s));
    EXPECT_EQ(store.Load(u"WEB"_s), u"two"_s);
    const QString folder = LocalDataPath(u"Orv Systems/BatchProcess/Profile Version 3"_s);
    ASSERT_TRUE(ReplaceFile(folder + u"/Wide.XML"_s, QByteArray("\xFF\xFEg\0", 4))
        && ReplaceFile(folder + u"/Empty.xml"_s, {}));
    EXPECT_EQ(store.GetNames(), (QStringList{u"Empty"_s, u"Web"_s, u"Wide"_s}));
    EXPECT_EQ(store.Load(u"Wide"_s), u"g"_s);
    EXPECT_FALSE(store.Load(u"Empty"_s).isEmpty()); // else it would mean the defaults
    for (const QString& name : store.GetNames())
        EXPECT_TRUE(store.Remove(name));
}

TEST(BatchProfile, RefusesWhatIsNone)
{
    for (const QString& text : {u""_s, u"<OrvSystems><Mirell>"_s, u"<html/>"_s,
             u"<OrvSystems><Mirell version='3.0'><BatchProcess/></Mirell></OrvSystems>"_s})
        EXPECT_FALSE(CBatchProfile::FromXml(text)) << text.toStdString();
}

namespace {

// What else must be set for a setting to matter; "-": it only concerns the page. All that match the beginning count.
constexpr std::pair<std::string_view, std::string_view> s_needs[]{{"Rotate", "@Angle=20 @Option=5"},
    {"Rotate.BackgroundColor", "@AutomaticCropping=0"}, {"Crop", ".ConstrainCroppingProportion@Proportion=2"},
    {"Crop.ConstrainCroppingProportion@Orientation", ".ConstrainCroppingProportion@Orientation=16"},
    {"Crop.ConstrainCroppingProportion.CustomProportion", ".ConstrainCroppingProportion@Proportion=13"},
    {"Resize@", "@type=3"}, {"Resize@type", "@type=1"}, {"Resize.Percent", "@type=2"},
    {"Resize.PixelDimensions", "@type=3"}, {"Resize.PrintDimensions", "@type=4"},
    {"Resize.PixelDimensions@width", "@fit=10"}, {"Resize.PixelDimensions@height", "@fit=11"},
    {"Resize.PrintDimensions@width", "@fit=10"}, {"Resize.PrintDimensions@height", "@fit=11"},
    {"Resize.BarColor", "@type=3 @aspect-handling=16"}, {"Color.ColorCast@WhitePoint", "-"},
    {"Color.ColorCast@Temperature", "-"}, {"Color.Saturation", "@CurrentTab=8"},
    {"Exposure@CurrentTab", ".Brightness@Contrast=50"}, {"Exposure.Brightness@Gamma ", "-"},
    {"Exposure.Brightness@Warning", "-"}, {"Exposure.Level", "@CurrentTab=12 .Level.Channels.Luminance@black=50"},
    {"Exposure.Level@Warning", "-"}, {"Exposure.Level.Channels.Red", ".Level@Channel=4"},
    {"Exposure.Level.Channels.Green", ".Level@Channel=4"}, {"Exposure.Level.Channels.Blue", ".Level@Channel=4"},
    {"Exposure.AutoExposure", "@CurrentTab=13"}, {"Exposure.AutoExposure@Warning", "-"},
    {"Exposure.Curve", "@CurrentTab=14"}, {"Exposure.Curve@", "-"},
    {"LCE", "@BrighteningCompression=60 @DarkeningCompression=60"}, {"LCE@UseExposureWarning", "-"},
    {"NoiseRemoval@Radius", "-"}, {"Vignette@ShowOutline", "-"}, {"Vignette@Setting", "@Operation=9"},
    {"TextOverlay@tab", "-"}, {"TextOverlay", ".Text.Font@size=200"},
    {"TextOverlay.Text.Margins", ".Text.Box.Fill@enabled=1"},
    {"TextOverlay.Text.Box.Location.Top@value", ".Text.Box.Location.Top@offset=6"},
    {"TextOverlay.Text.Box.Fill", ".Text.Box.Fill@enabled=1"},
    {"TextOverlay.Text.Box.Border", ".Text.Box.Border@enabled=1"},
    {"TextOverlay.TextEffects@BlendMode", ".Text.Font.Foreground=5263440"},
    {"TextOverlay.TextEffects.Bevel", ".TextEffects.Bevel@enabled=1 .Text.Font.Foreground=5263440"},
    {"TextOverlay.TextEffects.Effects", ".TextEffects.Effects@enabled=1"},
    {"TextOverlay.BoxEffects", ".Text.Box.Fill@enabled=1"},
    {"TextOverlay.BoxEffects.Shadow", ".BoxEffects.Shadow@enabled=1"},
    {"TextOverlay.BoxEffects.Bevel", ".BoxEffects.Bevel@enabled=1"},
    {"TextOverlay.BoxEffects.Effects", ".BoxEffects.Effects@enabled=1"},
    {"TextOverlay.TextEffects.Effects.Weave@gap", ".TextEffects.Effects.Weave@strip=50"},
    {"TextOverlay.BoxEffects.Effects.Weave@gap", ".BoxEffects.Effects.Weave@strip=50"},
    {"TextOverlay.TextEffects.Effects.Pixelate@square", ".TextEffects.Effects.Pixelate@height=30"},
    {"TextOverlay.BoxEffects.Effects.Pixelate", ".BoxEffects.Effects.Pixelate@height=30"},
    {"TextOverlay.BoxEffects.Effects.Pixelate@width", ".BoxEffects.Effects.Pixelate@width=30"},
    {"ImageOverlay@tab", "-"}, {"ImageOverlay.Image.File", "-"}, {"ImageOverlay.Image.MaintainAspectRatio", "-"},
    {"ImageOverlay.Image.ApplyTransparency", ".Image.ApplyAlphaChannel@status=0"},
    {"ImageOverlay.Image.Color", ".Image.ApplyAlphaChannel@status=0 .Image.ApplyTransparency@status=1"},
    {"ImageOverlay.Misc.Location.Width", ".Misc.Location.Height@value=20"},
    {"ImageOverlay.Misc.Location.Height", ".Misc.Location.Width@value=20"},
    {"ImageOverlay.Misc.Location.Horizontal@value", ".Misc.Location.Horizontal@option=2"},
    {"ImageOverlay.Misc.Location.Vertical@value", ".Misc.Location.Vertical@option=6"}};

// False: the setting only concerns the page.
bool MakeItMatter(const BatchOperation& operation, const std::string& key, FilterValues& values)
{
    for (const auto& [beginning, needs] : s_needs) {
        if (!(operation.element + key + ' ').starts_with(beginning))
            continue;
        if (needs == "-")
            return false;
        for (const QByteArray& need : QByteArray(needs.data(), qsizetype(needs.size())).split(' '))
            values.Set(need.split('=')[0].toStdString(), need.split('=')[1].toDouble());
    }
    // Each effect of a text has its own settings.
    for (const char* group : {".TextEffects", ".BoxEffects"})
        for (const FilterRow& row : operation.page.rows)
            if (row.key == std::string(group) + ".Effects@option")
                for (const FilterChoice& effect : row.choices) {
                    QString element = QString::fromLatin1(effect.word).remove(u' ');
                    if (QString::fromStdString(key).startsWith(
                            QLatin1StringView(group) + u".Effects."_s + element + u'@', Qt::CaseInsensitive))
                        values.Set(row.key, double(effect.value));
                }
    return true;
}

} // namespace

TEST(BatchOperations, EverySettingChangesThePicture)
{
    const CDIBPtr photo = MakePhoto();
    const QTemporaryDir folder;
    const QString mark = folder.filePath(u"mark.png"_s);
    QImage drawn(60, 40, QImage::Format_ARGB32);
    drawn.fill(Qt::black); // the colour that can be made transparent
    for (int x = 0; x < 30; ++x)
        for (int y = 0; y < 20; ++y)
            drawn.setPixel(x, y, qRgba(250, 200 - x, y, 8 * x));
    ASSERT_TRUE(drawn.save(mark));
    for (const BatchOperation& operation : GetBatchOperations())
        for (const FilterRow& row : operation.page.rows) {
            FilterValues values = operation.page.defaults;
            if (values.Find(WatermarkPathKey))
                values.Set(WatermarkPathKey, mark);
            if ((!row.key.starts_with('.') && !row.key.starts_with('@')) || !MakeItMatter(operation, row.key, values))
                continue;
            const auto run = [&] { return operation.Run({values, photo, photo->GetSize(), {}}); };
            const CDIBPtr before = run();
            values.Set(row.key, Moved(row, *values.Find(row.key)));
            const CDIBPtr after = run();
            EXPECT_TRUE(before && after && !IP_PixelsEqual(before, after)) << operation.element << row.key;
        }
}

TEST(BatchOperations, KeepTheShapeOfLongPictures)
{
    using enum BatchOperationId;
    CBatchProfile profile;
    const auto& mark = profile[Watermark].values.Set(WatermarkPathKey, u"/logo.png"_s);
    EXPECT_EQ(GetWatermarkPlace(mark, {1200, 300}, {800, 600}).size(), QSize(800, 300)) << "it isn't to be kept";
    profile[Watermark].values.Set(".Image.MaintainAspectRatio@status", 1.);
    EXPECT_EQ(GetWatermarkPlace(mark, {1200, 300}, {800, 600}).size(), QSize(800, 200));
    const auto& inside = profile[Resize]
                             .values.Set("@type", 3.)
                             .Set(".PixelDimensions@width", 100.)
                             .Set(".PixelDimensions@height", 100.);
    const auto strip = GetBatchResizeTarget(inside, {20000, 60});
    ASSERT_TRUE(strip);
    EXPECT_EQ(strip->picture, QSize(100, 1));
}

TEST(BatchOperations, AGreyPictureGetsCornersInTheChosenColour)
{
    const BatchOperation& rotate = GetBatchOperation(BatchOperationId::Rotate);
    const auto values = FilterValues(rotate.page.defaults)
                            .Set("@Option", 5.)
                            .Set("@Angle", 20.)
                            .Set("@AutomaticCropping", 0.)
                            .SetColour(".BackgroundColor", Qt::red);
    for (const PixelFormat format : {FormatGray1, FormatGray8, FormatGray16}) {
        const CDIBPtr grey = IP_ConvertPixelFormat(MakePhoto(), format);
        EXPECT_EQ(
            ToQImage(rotate.Run({values, grey, grey->GetSize(), {}})).pixelColor(1, 1).rgb(), QColor(Qt::red).rgb())
            << format;
    }
}

TEST(BatchOperations, ATextRipplesAsItsPreviewDoesAndStaysLegible)
{
    const BatchOperation& text = GetBatchOperation(BatchOperationId::Text);
    const FilterValues values = FilterValues(text.page.defaults)
                                    .Set(TextOverlayKey, u"Text"_s)
                                    .Set(".TextEffects.Effects@enabled", 1.)
                                    .Set(".TextEffects.Effects@option", 6.);
    const auto run = [&](QSize size, const FilterValues& how) {
        QImage picture(size, QImage::Format_RGB888);
        picture.fill(Qt::black);
        return ToQImage(text.Run({how, FromQImage(picture), {2400, 1600}, {}}));
    };
    const QImage plain = run({600, 400}, FilterValues(values).Set(".TextEffects.Effects@enabled", 0.)),
                 preview = run({600, 400}, values),
                 result = run({2400, 1600}, values).scaled(600, 400, {}, Qt::SmoothTransformation);
    EXPECT_LT(MeanDifference(result, preview), 0.3);
    EXPECT_LT(MeanDifference(preview, plain), 0.45);
}

TEST(BatchOperations, ATextIsWholeInABoxOfItsOwnSize)
{
    const BatchOperation& text = GetBatchOperation(BatchOperationId::Text);
    const auto brightness = [&](int size, bool isOwnSize) { // else the box is as wide as the picture
        QImage picture(600, 100, QImage::Format_RGB888);
        picture.fill(Qt::black);
        const auto values = FilterValues(text.page.defaults)
                                .Set(TextOverlayKey, u"Anna Berg"_s)
                                .Set(".Text.Font@size-type", 12.) // pixels
                                .Set(".Text.Font@size", double(size))
                                .Set(".Text.Box.Location.Left@offset", isOwnSize ? 1. : 4.)
                                .Set(".Text.Box.Location.Right@offset", isOwnSize ? 1. : 5.);
        return ToQImage(text.Run({values, FromQImage(picture), picture.size(), {}}))
            .scaled(1, 1, {}, Qt::SmoothTransformation)
            .pixelColor(0, 0)
            .value();
    };
    for (int size = 30; size < 50; ++size)
        EXPECT_NEAR(brightness(size, true), brightness(size, false), 1) << size;
}

TEST(BatchOperations, TakeEveryFormatAndKeepDepthAndAlpha)
{
    const QTemporaryDir folder;
    const QString mark = folder.filePath(u"mark.png"_s);
    ASSERT_TRUE(ToQImage(MakePhoto({30, 20})).save(mark));
    QImage drawn = ToQImage(MakePhoto()).convertToFormat(QImage::Format_ARGB32);
    for (int y = 0; y < drawn.height(); ++y)
        for (int x = 0; x < 80; ++x)
            drawn.setPixel(x, y, qRgba(90, 120, 150, 0));
    const CDIBPtr photo = FromQImage(drawn);
    for (const BatchOperation& operation : GetBatchOperations()) {
        FilterValues values = operation.page.defaults;
        if (values.Find(WatermarkPathKey))
            values.Set(WatermarkPathKey, mark);
        for (const PixelFormat format : {FormatGray1, FormatGray4, FormatGray8, FormatGray16, FormatPalette1,
                 FormatPalette4, FormatPalette8, FormatRGB555, FormatBGR24, FormatBGRA32, FormatRGBA64}) {
            SCOPED_TRACE(testing::Message() << operation.element << " " << format);
            const CDIBPtr source = IP_ConvertPixelFormat(photo, format);
            ASSERT_TRUE(source);
            const CDIBPtr result = operation.Run({values, source, source->GetSize(), {}});
            ASSERT_TRUE(result);
            EXPECT_EQ(result->Is16BitPerChannel(), source->Is16BitPerChannel());
            if (format == FormatBGRA32 || format == FormatRGBA64)
                EXPECT_EQ(ToQImage(result).pixelColor(3, result->GetHeight() / 2).alpha(), 0);
        }
        for (const QSize size : {QSize(1, 1), QSize(161, 1), QSize(2, 70)})
            EXPECT_TRUE(operation.Run({values, MakePhoto(size), size, {}})) << operation.element << size.width();
    }
}
