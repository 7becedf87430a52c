#include "Common/PImage/Colour/ProfileInfo.h"

#include "Common/Platform/Files.h"
#include "Common/Utils/ResourceLibrary.h"

#include <lcms2.h>

using namespace Qt::StringLiterals;

namespace orv {

QString FormatProfileInfo(const QString& path)
{
    const auto bytes = ReadWholeFile(path);
    const std::unique_ptr<void, decltype(&cmsCloseProfile)> profile(
        bytes ? cmsOpenProfileFromMem(bytes->data(), cmsUInt32Number(bytes->size())) : nullptr, cmsCloseProfile);
    if (!profile)
        return {};

    const QString unknown = Str(903, "Unknown");
    const auto text = [&](cmsInfoType which) {
        std::array<wchar_t, 256> letters{};
        cmsGetProfileInfo(profile.get(), which, "en", "US", letters.data(), sizeof letters - sizeof(wchar_t));
        return QString::fromWCharArray(letters.data()).simplified();
    };
    const QString maker = text(cmsInfoManufacturer), model = text(cmsInfoModel);
    const QString description = text(cmsInfoDescription).isEmpty() ? unknown : text(cmsInfoDescription);
    const QString device = maker.isEmpty() ? description : model.isEmpty() ? maker : maker + u" - "_s + model;

    const QStringList intents{Str(892, "Perceptual"), Str(893, "Relative colorimetric"), Str(894, "Saturation"),
        Str(895, "Absolute colorimetric")};
    const QMap<cmsProfileClassSignature, QString> kinds{{cmsSigInputClass, Str(896, "Input device")},
        {cmsSigDisplayClass, Str(897, "Screen")}, {cmsSigOutputClass, Str(898, "Output device")},
        {cmsSigLinkClass, Str(899, "Device link")}, {cmsSigAbstractClass, Str(900, "Abstract")},
        {cmsSigColorSpaceClass, Str(901, "Colour space")}, {cmsSigNamedColorClass, Str(902, "Named colours")}};
    const QMap<cmsColorSpaceSignature, QString> spaces{{cmsSigXYZData, u"XYZ"_s}, {cmsSigLabData, u"Lab"_s},
        {cmsSigLuvData, u"Luv"_s}, {cmsSigYCbCrData, u"YCbCr"_s}, {cmsSigYxyData, u"Yxy"_s}, {cmsSigRgbData, u"RGB"_s},
        {cmsSigGrayData, u"Gray"_s}, {cmsSigHsvData, u"Hsv"_s}, {cmsSigHlsData, u"Hls"_s}, {cmsSigCmykData, u"CMYK"_s},
        {cmsSigCmyData, u"CMY"_s}};

    const auto line = [](const QString& label, const QString& value) { return label + u": "_s + value; };
    return QStringList{line(Str(904, "File"), path), line(Str(905, "Device"), device),
        Str(906, "Description:") + u' ' + description,
        line(Str(907, "Rendering intent"), intents.value(cmsGetHeaderRenderingIntent(profile.get()), unknown)),
        line(Str(908, "Type of profile"), kinds.value(cmsGetDeviceClass(profile.get()), unknown)),
        line(Str(901, "Colour space"), spaces.value(cmsGetColorSpace(profile.get()), unknown))}
        .join(u'\n');
}

} // namespace orv
