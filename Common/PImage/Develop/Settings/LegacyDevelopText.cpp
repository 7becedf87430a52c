// Settings as older releases wrote them: flat keys, whole numbers, curves in pixels of their control.
#include "Common/PImage/Develop/Private/DevelopFields.h"
#include "Common/PImage/Develop/Settings/DevelopText.h"
#include "Common/Utils/Rational.h"

#include <QPolygonF>
#include <QTransform>

#include <cmath>
#include <numbers>

using namespace Qt::StringLiterals;

namespace orv {

namespace {

constexpr std::array s_channels{"RGB"_L1, "Red"_L1, "Green"_L1, "Blue"_L1};

struct OldText {
    const CEITCCXMLParser& document;

    [[nodiscard]] int Int(const QString& key, int missing = 0) const
    {
        document.GetIntParameter(key, missing);
        return missing;
    }
    [[nodiscard]] double Number(const QString& key, double missing = 0) const
    {
        document.GetFloatParameter(key, missing);
        return missing;
    }

    // False unless each of the four is a curve.
    bool Curves(const QString& suffix, DevelopCurveSet& curves) const
    {
        const double width = Int(u"CurveControlWidth"_s + suffix), height = Int(u"CurveControlHeight"_s + suffix);
        bool whole = width > 0 && height > 0;
        for (int c = 0; c < 4 && width > 0 && height > 0; ++c) {
            const QString nodes = s_channels[c] + u"Nodes"_s + suffix;
            const int count = Int(u"Num"_s + nodes);
            if (count < 2 || count > 256) {
                whole = false;
                continue;
            }
            curves[c].Nodes.clear();
            for (int i = 0; i < count; ++i)
                curves[c].Nodes.emplace_back(std::clamp(Int(nodes + u"X%1"_s.arg(i)) / width, 0.0, 1.0),
                    std::clamp(1 - Int(nodes + u"Y%1"_s.arg(i)) / height, 0.0, 1.0));
        }
        return whole;
    }
};

void ReadCurves(const OldText& text, CDevelopParams& params)
{
    CDevelopToneCurveParams &tone = params.ToneCurves, &camera = params.BrightnessContrastCurves;
    text.Curves({}, tone.Curves);
    for (int c = 0; c < 4; ++c) {
        const QString name = c == 0 ? "Luminance"_L1 : s_channels[c];
        DevelopCurve& curve = tone.Curves[c];
        curve.Gamma = text.Number(name + u"Gamma"_s, curve.Gamma);
        curve.BlackPoint = text.Int(name + u"Black"_s, curve.BlackPoint);
        curve.WhitePoint = text.Int(name + u"White"_s, curve.WhitePoint);
    }
    if (DevelopCurveSet curves; text.Curves(u"Ex"_s, curves)) {
        camera.Curves = curves;
        camera.Active = camera.UseLegacyCameraCurve = true;
    }
    if (text.Int(u"CurveMode"_s)) {
        tone.Active = !tone.IsIdentity();
    } else {
        camera.Curves = tone.Curves;
        camera.Active = camera.UseLegacyCameraCurve = true;
        tone.Reset();
    }
}

// The corners of a slanted rectangle, in parts of the picture with y upwards, become an angle and an upright one.
QRectF ConvertLegacyCropQuad(QPolygonF corners, double& angleDegrees)
{
    const QPointF side = corners[1] - corners[0], otherSide = corners[3] - corners[0];
    const double aspect = std::sqrt(-(otherSide.y() * side.y()) / (otherSide.x() * side.x()));
    angleDegrees = 0;
    if (corners[2].x() != corners[0].x() && std::isfinite(aspect) && aspect > 0) {
        corners = QTransform::fromScale(aspect, 1).map(corners);
        int lowest = 1;
        for (const int i : {2, 3, 0})
            if (corners[i].y() < corners[lowest].y())
                lowest = i;
        const QPointF next = corners[(lowest + 1) % 4] - corners[lowest],
                      previous = corners[(lowest + 3) % 4] - corners[lowest];
        const auto slope = [](QPointF edge) { return std::atan2(edge.y(), std::abs(edge.x())); };
        const QPointF edge = std::abs(slope(next)) < std::abs(slope(previous)) ? next : previous;
        const double angle = edge.x() < 0 ? -slope(edge) : slope(edge);
        angleDegrees = angle * 180 / std::numbers::pi;

        const double cosine = std::abs(std::cos(angle)), sine = std::abs(std::sin(angle));
        corners = (QTransform::fromTranslate(-aspect / 2, -0.5) * QTransform().rotateRadians(-angle)
            * QTransform::fromScale(1 / (cosine * aspect + sine), 1 / (sine * aspect + cosine))
            * QTransform::fromTranslate(0.5, 0.5))
                      .map(corners);
    }
    return QTransform(1, 0, 0, -1, 0, 1).mapRect(corners.boundingRect());
}

void ReadGeometry(const OldText& text, CDevelopParams& params)
{
    CDevelopCropParams& crop = params.Crop;
    const int degrees = text.Int(u"Rotation"_s);
    params.Rotation.Rotate90 = degrees == 90 ? 1 : degrees == 180 ? 2 : degrees == 270 ? -1 : 0;
    text.document.GetBoolParameter(u"ConstrainCroppingProportion", crop.ProportionConstrained);
    text.document.GetBoolParameter(u"UseOriginalCroppingProportion", crop.ProportionConstrainedOriginal);
    if (text.Int(u"IsCropAreaDefined"_s)) {
        QPolygonF corners;
        for (const int i : {0, 2, 4, 6})
            corners << QPointF(text.Number(u"Point%1_X"_s.arg(i)), text.Number(u"Point%1_Y"_s.arg(i)));
        ConvertLegacyCropQuad(corners, params.Rotation.StraightenAngle)
            .getCoords(&crop.Left, &crop.Top, &crop.Right, &crop.Bottom);
        crop.Automatic = false;
        crop.Active = true;
        const double proportion = std::min(text.Number(u"CroppingProportion"_s), 1000.0);
        const Rational ratio = proportion > 0 ? ApproximateRational(proportion, 200) : Rational{0, 0};
        crop.ProportionNum = ratio.numerator;
        crop.ProportionDen = ratio.denominator;
        crop.ProportionConstrained &= proportion > 0;
    }
    params.Rotation.Active = params.Rotation.Rotate90 || params.Rotation.StraightenAngle != 0;
}

void ReadDetail(const OldText& text, CDevelopParams& params)
{
    CDevelopSharpeningParams& sharpening = params.Sharpening;
    text.document.GetIntParameter(u"USMAmount", sharpening.Amount);
    text.document.GetIntParameter(u"USMRadius", sharpening.Radius);
    text.document.GetIntParameter(u"USMThreshold", sharpening.Threshold);
    sharpening.MaskAmount = 0;
    sharpening.Active = sharpening.Amount != 0;

    CDevelopNoiseReductionParams& noise = params.NoiseReduction;
    noise.Luma = text.Int(u"NRAmount"_s) / 200.0;
    noise.Color = text.Int(u"NRColor"_s) / 175.0;
    noise.LumaStrength = 0.5;
    noise.PreserveDetail = text.Int(u"NRPreserveDetail"_s);
    noise.PreserveDetailThreshold = text.Int(u"NRPreserveDetailThreshold"_s);
    noise.Quality = text.Int(u"NRQuality"_s);
    noise.TonalRange = text.Int(u"NRTonalRange"_s, qRound(noise.TonalRange * 100)) / 100.0;
    noise.FrequencyRange = text.Int(u"NRFrequencyRange"_s, qRound(noise.FrequencyRange * 100)) / 100.0;
    noise.Active = noise.Luma != 0;

    CDevelopSkinTuneParams& skin = params.SkinTune;
    text.document.GetIntParameter(u"STSmoothing", skin.Smoothing);
    text.document.GetIntParameter(u"STGlow", skin.Glow);
    text.document.GetIntParameter(u"STRadius", skin.Radius);
    skin.Active = skin.Smoothing || skin.Glow;
}

void ReadLighting(const OldText& text, CDevelopLightingParams& lighting)
{
    if (!text.Int(u"LCE-UseResponseCurves"_s))
        return;
    lighting.Active = lighting.UseResponseCurves = true;
    const auto read = [&](QStringView key, CDevelopLightingParams::Curve& curve, bool& isAutomatic) {
        curve = CDevelopLightingParams::s_flat;
        text.document.GetFloatArrayParameter(key, curve);
        if (curve != CDevelopLightingParams::s_flat) {
            lighting.UseCurves = true;
            lighting.Mode = CDevelopLightingParams::Kind::Advanced;
            isAutomatic = false;
        }
    };
    read(u"LCE-BrighteningResponseCurve", lighting.BrighteningCurve, lighting.Advanced.IsAutoBrightenCurve);
    read(u"LCE-DarkeningResponseCurve", lighting.DarkeningCurve, lighting.Advanced.IsAutoDarkenCurve);
}

} // namespace

void ReadLegacyDevelopParams(const CEITCCXMLParser& document, CDevelopParams& params)
{
    const OldText text{document};
    params.SetDefaults(CDevelopParams::Defaults::Raw); // only RAW files had settings then

    CDevelopExposureParams& exposure = params.Exposure;
    exposure.Exposure = text.Int(u"ExposureCompensationAmount"_s) / 100.0;
    exposure.HighlightRecovery = text.Int(u"HighlightRecovery"_s) / 100.0;
    exposure.FillLight = text.Int(u"FillLight"_s) / 100.0;
    exposure.Contrast = text.Int(u"ContrastCompensationAmount"_s);
    exposure.Saturation = text.Int(u"Saturation"_s);
    exposure.Dehaze = text.Int(u"Dehaze"_s, exposure.Dehaze);
    exposure.Vibrance = 0;
    exposure.Active = exposure.Exposure != 0 || exposure.HighlightRecovery != 0 || exposure.FillLight != 0
        || exposure.Contrast || exposure.Saturation || exposure.Dehaze;

    CDevelopWhiteBalanceParams& balance = params.WhiteBalance;
    balance.AsShot = text.Int(u"UseMultipliersForAsShotWhiteBalance"_s);
    balance.Active = !balance.AsShot;
    balance.Strength = 100;
    if (balance.Active) {
        balance.Temperature = text.Int(u"WBTemperature"_s, 5000);
        balance.Tint = text.Int(u"WBTint"_s);
    }

    ReadCurves(text, params);
    ReadDetail(text, params);
    ReadGeometry(text, params);
    ReadLighting(text, params.Lighting);

    QString profile;
    document.GetStringParameter(u"ColorSpace", profile);
    document.GetBoolParameter(u"UseColorSpace", params.ColorProfile.Active);
    params.ColorProfile.ProfileName = profile.replace(u'\\', u'/').section(u'/', -1);

    DeserializeDevelopParams(SerializeDevelopParams(params), params); // limits every value
}

std::optional<DevelopCurveSet> ReadLegacyCameraCurves(QStringView text)
{
    DevelopCurveSet curves;
    CEITCCXMLParser document;
    if (!text.contains(u"CurveControlWidthEx") || !document.Parse(text) || !OldText{document}.Curves(u"Ex"_s, curves))
        return {};
    for (DevelopCurve& curve : curves) {
        curve.BlackPoint = int(curve.Nodes.front().x() * 255);
        curve.WhitePoint = int(curve.Nodes.back().x() * 255);
    }
    return curves;
}

QString CorrectLensName(const QString& name)
{
    static constexpr std::pair<const char16_t*, const char16_t*> s_renamed[] = {
        {u"Nikon AF-P DX Nikkor 10-20mm f/4.5-5.6 VR 168", u"Nikon AF-P DX Nikkor 10-20mm f/4.5-5.6G VR 168"},
        {u"Nikon AF-S DX Nikkor 16-80mm f/2.8-4.0E ED VR", u"Nikon AF-S DX Nikkor 16-80mm f/2.8-4E ED VR"},
        {u"Nikon AI-S Nikkor 24mm f/2.0", u"Nikon AI-S Nikkor 24mm f/2"},
        {u"Nikon AI-S Nikkor 28mm f/2.0", u"Nikon AI-S Nikkor 28mm f/2"},
        {u"Nikon AI-S Nikkor 35mm f/2.0", u"Nikon AI-S Nikkor 35mm f/2"},
        {u"Nikon Nikkor 50mm f/2.0", u"Nikon Nikkor 50mm f/2"},
        {u"Nikon AI-S Nikkor 135mm f/2.0", u"Nikon AI-S Nikkor 135mm f/2"},
        {u"Nikon AI-S Nikkor 500mm f/8.0 Reflex", u"Nikon AI-S Nikkor 500mm f/8 Reflex"},
        {u"Nikkor Z 24-70mm f/4 S", u"NIKKOR Z 24-70mm f/4 S"},
        {u"Nikkor Z 24-70mm f/2.8 S", u"NIKKOR Z 24-70mm f/2.8 S"},
        {u"Nikkor Z 50mm f/1.8 S", u"NIKKOR Z 50mm f/1.8 S"},
        {u"Nikkor Z 85mm f/1.8 S", u"NIKKOR Z 85mm f/1.8 S"},
        {u"Olympus M.Zuiko Digital 45mm f/1.2", u"Olympus M.Zuiko Digital ED 45mm f/1.2 Zez"},
        {u"Olympus M.Zuiko Digital 17mm f/1.2", u"Olympus M.Zuiko Digital ED 17mm f/1.2 Zez"},
        {u"Olympus M.Zuiko Digital 25mm f/1.2", u"Olympus M.Zuiko Digital ED 25mm f/1.2 Zez"},
        {u"Olympus M.Zuiko Digital ED 12-40mm f/2.8", u"Olympus M.Zuiko Digital ED 12-40mm f/2.8 Zez"},
        {u"Olympus M.Zuiko Digital 14-42mm f/3.5-5.6 EZ", u"Olympus M.Zuiko Digital ED 14-42mm f/3.5-5.6 EZ"},
        {u"Olympus M.Zuiko Digital 60mm f/2.8 Macro", u"Olympus M.Zuiko Digital ED 60mm f/2.8 Macro"},
        {u"Lumix G Vario 7-14mm f/4.0", u"Lumix G Vario 7-14mm f/4.0 Asph."},
        {u"Lumix G Vario PZ 45-175mm f/4.0-5.6 Asph. OIS", u"Lumix G X Vario PZ 45-175mm f/4.0-5.6 Asph. Power OIS"},
        {u"Leica DG Summilux 15mm f/1.7", u"Leica DG Summilux 15mm f/1.7 Asph."},
        {u"Lumix G Vario 12-32 f/3.5-5.6", u"Lumix G Vario 12-32mm f/3.5-5.6 Asph. Mega OIS"},
        {u"Lumix G 25mm f/1.7", u"Lumix G 25mm f/1.7 Asph."},
        {u"Canon PowerShot A80 & compatibles, with Tiffen .56x converter",
            u"Canon PowerShot A80 & compatibles, with Tiffen 0.56x converter"},
        {u"Canon EF 28-70mm f/2.8L", u"Canon EF 28-70mm f/2.8L USM"},
        {u"Canon EF 50mm f/1.4", u"Canon EF 50mm f/1.4 USM"},
        {u"Canon EF-S 60mm f/2.8 Macro", u"Canon EF-S 60mm f/2.8 Macro USM"},
        {u"Canon EF 100mm f/2.8 USM Macro", u"Canon EF 100mm f/2.8L Macro IS USM"},
        {u"Canon EF 135mm f/2.0L USM", u"Canon EF 135mm f/2L"},
        {u"Sony DT 16-50mm f/2.8 SSM", u"Sony DT 16-50mm f/2.8 SSM (SAL1650)"},
        {u"FE 50mm F1.8", u"FE 50mm f/1.8"},
        {u"Sigma 12-24mm f/4.5-5.6 EX DG", u"Sigma 12-24mm f/4.5-5.6 EX DG HSM"},
        {u"Sigma 50-500mm f/4.5-6.3 DG OS HSM", u"Sigma 50-500mm f/4.5-6.3 APO DG OS HSM"},
        {u"FE 24-105mm F4 G OSS", u"FE 24-105mm f/4 G OSS"},
        {u"Sigma DT 18-300mm f/3.5-6.3 DC Macro", u"Sigma 18-300mm f/3.5-6.3 DC Macro OS HSM"},
        {u"Tamron SP AF 28-75mm f/2.8 XR Di LD Aspherical (IF) Macro",
            u"Tamron SP AF 28-75mm f/2.8 XR Di LD Aspherical (IF)"},
        {u"Tamron SP 70-300mm f/4-5.6 Di VC USD", u"Tamron SP 70-300mm f/4.0-5.6 Di VC USD (A005)"},
        {u"Tamron SP 150-600mm f/5-6.3 Di VC USD", u"Tamron SP AF 150-600mm f/5-6.3 Di VC USD (A011)"},
        {u"Tamron SP 24-70mm f/2.8 Di VC USD G2 A032", u"Tamron SP 24-70mm F/2.8 Di VC USD G2 (A032)"},
        {u"Voigtlander Super Wide Heliar III", u"Voigtländer Super Wide-Heliar 15mm f/4.5 III"},
        {u"30mm f/1.4 DC DN | Contemporary 016", u"SIGMA 30mm f/1.4 DC DN | Contemporary C 016"},
        {u"SIGMA 30mm f/1.4 DC DN | C 016", u"SIGMA 30mm f/1.4 DC DN | Contemporary C 016"},
    };
    for (const auto& [old, now] : s_renamed)
        if (name == QStringView(old))
            return QString::fromUtf16(now);
    return name;
}

} // namespace orv
