#include "Products/Mirell/Batch/Pipeline/BatchSteps.h"

#include "Common/PImage/Colour/CColorTransform.h"
#include "Common/PImage/Colour/ProfileFiles.h"
#include "Common/PImage/Convert.h"
#include "Common/PImage/Filters/Geometry/CResample.h"
#include "Common/Platform/Files.h"
#include "Common/RImage/DevelopSource.h"
#include "Common/Utils/ResourceLibrary.h"

using namespace orv;

void AddResizeStep(BatchOutput& output, const BatchSizeRule& target, const BatchResampling& resampling)
{
    if (output.steps.empty())
        output.firstResizesTo = [target](QSize full) { return target(full).value_or(full); };
    output.steps.push_back(
        {Str(10629, "Resize"), [target, resampling](BatchPicture& picture, const Progress& progress) -> Result<> {
             constexpr qint64 MostPixels = 1'000'000'000;
             const Result<QSize> size = target(picture.fullSize);
             if (!size)
                 return Failure(size.error().message, size.error().code);
             if (size->isEmpty() || qint64(size->width()) * size->height() > MostPixels)
                 return Failure(Str(133028, "A picture can't have this size: %1 × %2 pixels.")
                                    .arg(size->width())
                                    .arg(size->height())
                                    .toStdString());
             if (*size == picture.pixels->GetSize())
                 return {};
             CResampleParams params;
             params.m_size = *size;
             params.m_method = resampling.method;
             params.m_sharpness = resampling.sharpness;
             params.m_progress = progress;
             picture.pixels = CResample().Apply(picture.pixels, params);
             picture.fullSize = *size;
             return {};
         }});
}

void MoveMarks(BatchPicture& picture, QSize before, const QTransform& points)
{
    if (!picture.pixels)
        return;
    const QSize now = picture.pixels->GetSize();
    picture.metadata = MoveRegions(picture.metadata, before, now, points);
    picture.moved *= QTransform::fromScale(before.width(), before.height()) * points
        * QTransform::fromScale(1.0 / now.width(), 1.0 / now.height());
}

namespace {

Result<QByteArray> ReadProfile(const QString& profile)
{
    Result<QByteArray> content = ReadWholeFile(profile.startsWith(u'/') ? profile : GetColorProfilePath(profile));
    if (!content || content->mid(16, 4) != "RGB ")
        return Failure(Str(22572, "The colour profile couldn't be applied").toStdString());
    return content;
}

} // namespace

BatchStep MakeProfileStep(const QString& profile, int intent, const QString& assumed)
{
    return {Str(901, "Colour space"), [=](BatchPicture& picture, const Progress&) -> Result<> {
                const QString usual = QString::fromUtf16(StandardProfileName);
                const Result<QByteArray> target = !profile.isEmpty() ? ReadProfile(profile)
                    : picture.profile.isEmpty()                      ? ReadProfile(usual)
                                                                     : picture.profile;
                if (!target)
                    return Failure(target.error().message);
                QByteArray source = picture.profile;
                if (source.isEmpty() && !picture.isRaw && !assumed.isEmpty())
                    source = ReadProfile(assumed).value_or(QByteArray());
                if (picture.pixels->IsGrayscale())
                    return {}; // greys are the same everywhere
                if (source != *target) {
                    if (picture.pixels->GetPixelFormat() == FormatRGB555)
                        picture.pixels = IP_ConvertPixelFormat(picture.pixels, FormatBGR24);
                    const auto convert = [&](const QByteArray& from) {
                        return ConvertDIBBetweenProfiles(
                            picture.pixels, {.from = from, .to = *target, .intent = intent});
                    };
                    CDIBPtr converted = convert(source);
                    if (converted.IsEmpty())
                        converted = convert({}); // with a damaged profile it is shown in the usual colours
                    if (converted.IsEmpty())
                        return Failure(Str(22572, "The colour profile couldn't be applied").toStdString());
                    picture.pixels = converted;
                }
                picture.profile = *target;
                return {};
            }};
}
