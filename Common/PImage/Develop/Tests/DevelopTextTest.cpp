#include "Common/PImage/Develop/Settings/DevelopText.h"

#include "Common/PImage/Develop/Geometry/CDevelopGeometryMapper.h"
#include "Common/PImage/Develop/Settings/DevelopSettingsText.h"
#include "Common/PImage/Develop/Settings/RawDefaults.h"

#include <QImage>
#include <QRegularExpression>

using namespace orv;
using namespace Qt::StringLiterals;

namespace {

QString TextOf(const QString& parameters)
{
    return u"<?xml version=\"1.0\"?><command><name>Develop</name><parameters>%1</parameters></command>"_s.arg(
        parameters);
}

CDevelopParams Read(const QString& text)
{
    CDevelopParams params;
    EXPECT_TRUE(DeserializeDevelopParams(text, params));
    return params;
}

CDevelopParams Busy()
{
    CDevelopParams params(CDevelopParams::Defaults::Raw);
    params.ColorProfile = {{{true}}, u"AdobeRGB1998.icc"_s};
    params.ToneCurves.Curves[2].Nodes = {{0, 0}, {0.25, 0.5}, {1, 1}};
    params.Lighting.Tarvix = {.NumEQPoints = 2, .BrighteningEQPoints = {0.5, 0.25}};
    params.LUT.Table = std::make_shared<ColorLUT>(ColorLUT::Identity(3));
    params.RedEye.Eyes = {{{0.25, 0.5}, 0.01, 0.5}};
    params.CloneHeal.Strokes = {u"one"_s, u"two"_s};
    for (CSelectiveAdjustmentGroup* group : params.GetSelectiveGroups()) {
        SelectiveAdjustmentEntry& entry = group->Entries[3];
        group->Active = entry.Enabled = entry.Active = true;
        (group->Family == AdjustmentFamily::Tuning ? entry.Tint : entry.Sharpness) = 7;
        entry.Strokes = {u"Invert"_s};
        entry.Targeting.ColorWheels.resize(2);
    }
    return params;
}

} // namespace

TEST(DevelopText, ComesBackTheSame)
{
    const CDevelopParams written = Busy();
    const QString text = SerializeDevelopParams(written);
    CDevelopParams read = written; // what is there already is replaced, not added to
    DevelopGroupSelection found;
    ASSERT_TRUE(DeserializeDevelopParams(text, read, &found));
    EXPECT_TRUE(read.IsEqual(&written));
    EXPECT_EQ(found, ~DevelopGroupSelection{DevelopGroup::AllSelectiveGroups});
    EXPECT_EQ(SerializeDevelopParams(Read(text)), text);
    for (const char16_t* part : {uR"(<float id="ToneWheel highlights hue">1.000000</float>)",
             uR"(<float-array id="ToneCurves.GNodesY">3 0 0.5 1 </float-array>)",
             uR"(<int id="DetailBrushes.[3].NumStrokes">1</int><string id="DetailBrushes.[3][0]">Invert</string>)",
             uR"(<string id="CloneHealBrushes.[1]">two</string>)",
             uR"("TuningGradients.[3].PixelTargeting-ColorWheel.HueRangeX.[1]">0.920382<)"})
        EXPECT_TRUE(text.contains(QStringView(part))) << QString::fromUtf16(part).toStdString();
}

TEST(DevelopText, EveryNumberHasAPlaceOfItsOwn)
{
    const QString text = SerializeDevelopParams(Busy());
    static const QRegularExpression s_number(uR"re(<(?:int|float) id="([^"]*)">([^<]*))re"_s);
    static const QRegularExpression s_derived(
        u"Version|Count|Num[A-Z]|Enabled$|ColorProfile|\\[3\\].(Tint|Sharpness)|Crop.(Left|Top)"_s);
    for (const QRegularExpressionMatch& number : s_number.globalMatch(text)) {
        if (number.captured(1).contains(s_derived))
            continue;
        const double old = number.captured(2).toDouble();
        const bool isWhole = !number.captured(2).contains(u'.');
        const QString value
            = isWhole ? QString::number(old > 0 ? old - 1 : old + 1, 'f', 0) : QString::number(old / 2 + 0.125, 'f', 6);
        const QString changed = QString(text).replace(number.capturedStart(2), number.capturedLength(2), value);
        EXPECT_TRUE(SerializeDevelopParams(Read(changed)) == changed) << number.captured(1).toStdString();
    }
}

TEST(DevelopText, HoldsAndCopiesOnlyWhatIsSelected)
{
    CDevelopParams source, target;
    source.Exposure.Active = true;
    source.Exposure.Dehaze = source.Exposure.Contrast = 20;
    target.Exposure.Contrast = 5;
    CDevelopParams off = target;
    target.Exposure.Active = true;
    DevelopGroupSelection found;
    CDevelopParams read;
    ASSERT_TRUE(DeserializeDevelopParams(SerializeDevelopParams(source, {DevelopGroup::Dehaze}), read, &found));
    EXPECT_EQ(found, DevelopGroupSelection{DevelopGroup::Dehaze});
    target.CopySelectedGroups(read, found);
    EXPECT_TRUE(target.Exposure.Active && target.Exposure.Dehaze == 20 && target.Exposure.Contrast == 5);
    off.CopySelectedGroups(read, found);
    EXPECT_TRUE(off.Exposure.Active && off.Exposure.Dehaze == 20 && off.Exposure.Contrast == 0);

    // An effect alone leaves the others, and one that is switched off doesn't switch those off.
    target.Style.Active = target.Style.AddColor.Enable = true;
    source.Style.GrainAmount = 40;
    for (const bool isOn : {true, false}) {
        source.Style.Active = isOn;
        read = CDevelopParams();
        ASSERT_TRUE(DeserializeDevelopParams(SerializeDevelopParams(source, {DevelopGroup::Grain}), read, &found));
        EXPECT_EQ(found, DevelopGroupSelection{DevelopGroup::Grain});
        target.CopySelectedGroups(read, found);
        EXPECT_TRUE(target.Style.Active && target.Style.AddColor.Enable);
        EXPECT_EQ(target.Style.GrainAmount, isOn ? 40 : 0);
    }
}

TEST(DevelopText, LimitsWhatIsHostileAndRefusesWhatIsCut)
{
    const CDevelopParams params = Read(TextOf(
        uR"(<float id="Exposure.Exposure">1e30</float><float id="Exposure.FillLight">nan</float>)"
        uR"(<int id="LUT.Active">1</int><int-array id="LUT.Extents">3 256 256 256</int-array>)"
        uR"(<floatingPoint-array id="LUT.Data">3 1 1 1</floatingPoint-array><int id="RedEye.EyeCount">2000000000</int>)"
        uR"(<int id="CloneHeal.Active">1</int><int id="CloneHealBrushes.NumStrokes">2000000000</int>)"_s));
    EXPECT_EQ(params.Exposure.Exposure, 8);
    EXPECT_EQ(params.Exposure.FillLight, 0);
    EXPECT_FALSE(params.LUT.HasTable() || params.HasCloneHealStrokes() || !params.RedEye.Eyes.empty());

    CDevelopParams untouched;
    EXPECT_FALSE(DeserializeDevelopParams(SerializeDevelopParams(Busy()).left(9000), untouched));
    EXPECT_TRUE(untouched == CDevelopParams());
}

TEST(DevelopText, ReadsOlderForms)
{
    const CDevelopParams noise
        = Read(TextOf(uR"(<int id="NoiseReduction.Version">5</int><float id="NoiseReduction.Luma">0.4</float>)"_s));
    EXPECT_DOUBLE_EQ(noise.NoiseReduction.Luma, 0.2);

    QString flat = uR"(<int id="ExposureCompensationAmount">150</int><int id="Rotation">270</int>)"
                   uR"(<int id="IsCropAreaDefined">1</int><int id="UseColorSpace">1</int>)"
                   uR"(<string id="ColorSpace">C:\Color\AdobeRGB1998.icc</string>)"_s;
    const QTransform slant = QTransform().translate(0.5, 0.5).scale(1 / 1.5, 1).rotate(10);
    for (int i = 0; const QPointF corner : slant.map(QPolygonF({{-0.3, 0.2}, {0.3, 0.2}, {0.3, -0.2}, {-0.3, -0.2}})))
        flat += uR"(<float id="Point%1_X">%2</float><float id="Point%1_Y">%3</float>)"_s.arg(2 * i++)
                    .arg(corner.x())
                    .arg(corner.y());
    const CDevelopParams old = Read(TextOf(flat));
    EXPECT_TRUE(old.Exposure.Active && old.Exposure.Exposure == 1.5 && old.Rotation.Rotate90 == -1);
    EXPECT_NEAR(old.Rotation.StraightenAngle, 10, 0.01);
    EXPECT_NEAR(old.Crop.Right - old.Crop.Left, 0.6 / 1.6509, 0.001);
    EXPECT_EQ(old.ColorProfile.ProfileName, u"AdobeRGB1998.icc");
}

TEST(DevelopText, TurnsWithItsCrop)
{
    CDevelopParams params, turn;
    params.Rotation = {{{true}}, 2};
    params.Crop.Active = true;
    params.Crop.Right = 0.25;
    for (const auto& [quarters, sum] : {std::pair{2, 0}, {-1, 1}, {1, -1}}) {
        turn.Rotation.Rotate90 = quarters;
        const CDevelopParams turned = Read(*RotateDevelopSettings(SerializeDevelopParams(params), turn));
        EXPECT_EQ(turned.Rotation.Rotate90, sum);
        EXPECT_EQ(turned.Crop.Bottom, quarters == 1 ? 0.25 : 1);
    }
    EXPECT_FALSE(RotateDevelopSettings(u"damaged", turn));
}

TEST(DevelopText, ATurnedPictureShowsTheSameOnItsSide)
{
    CDevelopParams params, turn;
    params.Rotation = {{{true}}, 1, 4.5};
    params.Perspective = {{{true}}, 30, -20, 10, 15};
    params.Crop.Active = true;
    std::tie(params.Crop.Left, params.Crop.Top, params.Crop.Right, params.Crop.Bottom) = std::tuple(0.2, 0.3, 0.7, 0.9);
    params.Crop.ProportionOrientation = 0;
    const QSize source(6000, 4000);
    const CDevelopGeometryMapper before(DevelopGeometry(params), source);
    for (const int quarters : {1, 2, -1}) {
        turn.Rotation.Rotate90 = quarters;
        const CDevelopParams turned = Read(*RotateDevelopSettings(SerializeDevelopParams(params), turn));
        const CDevelopGeometryMapper after(DevelopGeometry(turned), source);
        const QTransform way = QImage::trueMatrix(
            QTransform().rotate(90 * quarters), before.GetOutputSize().width(), before.GetOutputSize().height());
        for (const QPointF place : {QPointF(100, 200), {3000, 2000}, {5900, 3000}})
            EXPECT_LT(QLineF(after.MapToOutput(place), way.map(before.MapToOutput(place))).length(), 2) << quarters;
        EXPECT_EQ(turned.Crop.ProportionOrientation, quarters == 2 ? 0 : 1);
    }
}

TEST(DevelopText, TakesTheCroppedSizeWithoutHarm)
{
    const QString text = SerializeDevelopParams(Busy());
    DevelopSettingsText edited(text);
    EXPECT_TRUE(edited.GetCroppedSize().isEmpty());
    edited.SetCroppedSize({1, 2});
    edited.SetCroppedSize({300, 200});
    EXPECT_EQ(edited.GetCroppedSize(), QSize(300, 200));
    EXPECT_EQ(SerializeDevelopParams(Read(edited.GetText())), text);
}

TEST(DevelopText, OwnDefaultsReachOnlyRawFiles)
{
    CDevelopParams wanted;
    wanted.Sharpening.Amount = 150;
    ASSERT_TRUE(SaveGenericRawSettings({DevelopGroup::Sharpening}, wanted));
    EXPECT_EQ(CDevelopParams(CDevelopParams::Defaults::Raw).Sharpening.Amount, 150);
    EXPECT_EQ(CDevelopParams().Sharpening.Amount, 0);
    ASSERT_TRUE(RemoveGenericRawSettings(DevelopGroupSelection::All()));
    EXPECT_EQ(CDevelopParams(CDevelopParams::Defaults::Raw).Sharpening.Amount, 90);
}
