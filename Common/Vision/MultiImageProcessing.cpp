#include "Common/Vision/MultiImageProcessing.h"

#include "Common/PImage/CDIBFactory.h"
#include "Common/PImage/Convert.h"
#include "Common/PImage/Fill.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Common/Vision/VisionModule.h"

#include <QLoggingCategory>

namespace orv::MultiImageProcessing {

namespace {

Q_LOGGING_CATEGORY(s_log, "orv.vision")

using Images = std::vector<CDIBPtr>;

tl::unexpected<Error> OutOfMemory()
{
    return Failure(
        Str(146057, "There isn't enough memory for these pictures. Close other programs, or take fewer.").toStdString(),
        NoMemory);
}

// Given sound pictures, the library fails only for want of memory.
tl::unexpected<Error> Told(const Error& ofModule)
{
    if (ofModule.code == Stopped)
        return Failure({}, Stopped);
    qCWarning(s_log) << ofModule.message.c_str();
    return OutOfMemory();
}

Result<const IVision*> Prepare(const Images& images)
{
    const auto refuse = [](const QString& why) { return Failure(why.toStdString(), Refused); };
    if (images.size() < 2 || images.size() > MostImages)
        return refuse(Str(146058, "This takes from 2 to %1 pictures.").arg(MostImages));
    if (std::ranges::any_of(images, &CDIBPtr::IsEmpty))
        return OutOfMemory();
    if (std::ranges::any_of(images, [&](const CDIBPtr& image) { return image->GetSize() != images[0]->GetSize(); }))
        return refuse(Str(146059, "The pictures must all have the same size."));
    const Result<const IVision*> vision = GetVision();
    if (!vision)
        return refuse(Str(146060, "A part of the program is missing: %1. Install it again.")
                          .arg(QString::fromStdString(vision.error().message)));
    return vision;
}

bool IsAnyDeep(const Images& images)
{
    return std::ranges::any_of(images, [](const CDIBPtr& image) { return image->Is16BitPerChannel(); });
}

CDIBPtr MakeSimilar(const CDIBPtr& image)
{
    return image ? CDIBFactory::GetInstance()->GetSimilarDIB(*image, image->GetWidth(), image->GetHeight()) : CDIBPtr();
}

} // namespace

Result<AlignResult> AlignImages(Images images, AlignMethod method, AlignEdges edges, const Progress& progress)
{
    const auto vision = Prepare(images);
    if (!vision)
        return tl::unexpected(vision.error());
    const int count = int(images.size()), fixed = method == AlignMethod::Exposure ? count / 2 : 0;
    const PixelFormat format = IsAnyDeep(images) ? FormatRGBA64 : FormatBGRA32;
    const CDIBPtr reference = IP_ConvertPixelFormat(images[fixed], FormatBGRA32);
    if (!reference)
        return OutOfMemory();

    AlignResult result;
    QRect covered = reference->GetRect();
    for (int index = 0; index < count; ++index) {
        const CDIBPtr source = IP_ConvertPixelFormat(std::exchange(images[size_t(index)], {}), format);
        result.images.push_back(index == fixed ? source : MakeSimilar(source));
        if (!result.images.back())
            return OutOfMemory();
        if (index == fixed)
            continue;
        const CDIBPtr measured = IP_ConvertPixelFormat(source, FormatBGRA32);
        if (!measured)
            return OutOfMemory();
        const auto found
            = (*vision)->Register(method, ToVisionImage(reference), ToVisionImage(measured), [&](int done, int total) {
                  return !progress || progress((index - (index > fixed)) * total + done, (count - 1) * total);
              });
        if (!found)
            return Told(found.error());
        if (const Result<> warped = (*vision)->Warp(ToVisionImage(source), *found, ToVisionImage(result.images.back()));
            !warped)
            return Told(warped.error());
        if (!found->isSure)
            result.doubtful.push_back(index);
        covered &= reference->GetRect().translated(
            -int(found->toImage[2]), int(found->toImage[5])); // its rows count upwards
    }
    if (method == AlignMethod::Exposure && edges == AlignEdges::Cropped && !covered.isEmpty())
        for (CDIBPtr& image : result.images) {
            const CDIBPtr whole = std::exchange(
                image, CDIBFactory::GetInstance()->GetSimilarDIB(*image, covered.width(), covered.height()));
            if (!image || !IP_CopyRect(whole, covered, image, {}))
                return OutOfMemory();
        }
    return result;
}

Result<CDIBPtr> BlendImages(const Images& images, BlendMethod method, const Progress& progress)
{
    const auto vision = Prepare(images);
    if (!vision)
        return tl::unexpected(vision.error());
    const bool hasAlpha = std::ranges::any_of(images, [](const CDIBPtr& image) { return image->HasAlpha(); });
    Images converted;
    std::vector<VisionImage> views;
    for (const CDIBPtr& image : images) {
        converted.push_back(IP_ConvertPixelFormat(image, hasAlpha ? FormatBGRA32 : FormatBGR24));
        if (!converted.back())
            return OutOfMemory();
        views.push_back(ToVisionImage(converted.back()));
    }
    CDIBPtr blended = MakeSimilar(converted.front());
    if (!blended)
        return OutOfMemory();
    const auto goesOn = [&](int done, int total) { return !progress || progress(done, total); };
    if (const Result<> done = (*vision)->Blend(method, views, ToVisionImage(blended), goesOn); !done)
        return Told(done.error());
    if (IsAnyDeep(images) && !(blended = IP_ConvertPixelFormat(blended, FormatRGBA64)))
        return OutOfMemory();
    return blended;
}

} // namespace orv::MultiImageProcessing
