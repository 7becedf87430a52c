#include "Common/RImage/OutputPage.h"

#include "Common/MetadataBlocks/ExifTags.h"
#include "Common/PImage/Colour/CColorTransform.h"
#include "Common/PImage/Convert.h"
#include "Common/PImage/Scaling.h"
#include "Common/RImage/DecoderSession.h"
#include "Common/RImage/DevelopSource.h"
#include "Common/RImage/Image.h"
#include "Common/Utils/ResourceLibrary.h"

namespace orv {

namespace {

QSize FitIntoBox(QSize size, QSize box)
{
    constexpr int Free = 1 << 24;
    return size
        .scaled(box.width() > 0 ? box.width() : Free, box.height() > 0 ? box.height() : Free, Qt::KeepAspectRatio)
        .expandedTo({1, 1});
}

Result<CDIBPtr> FailWith(int error)
{
    return Failure(Str(TextOfPlugInError(error)).toStdString(), error);
}

bool IsForRgb(const QByteArray& profile)
{
    return profile.mid(16, 4) == "RGB ";
}

// Takes the pixels in whatever format they are.
Result<CDIBPtr> Finish(CDIBPtr pixels, const QByteArray& ownProfile, const OutputPageOrder& order)
{
    if (pixels && pixels->HasAlpha())
        pixels = IP_FlattenAlphaOnWhite(pixels);
    if (pixels && !pixels->Is16BitPerChannel())
        pixels = IP_ConvertPixelFormat(pixels, FormatBGR24);
    else if (pixels && pixels->GetPixelFormat() != FormatRGBA64)
        pixels = IP_ConvertPixelFormat(pixels, FormatRGBA64);
    if (pixels && order.change)
        pixels = order.change(pixels);
    if (!pixels)
        return FailWith(PlugInNoMemory);

    // A profile for greys says nothing about what they have become.
    const QByteArray from = IsForRgb(ownProfile) ? ownProfile
        : ownProfile.isEmpty()                   ? order.assumedProfile
                                                 : QByteArray();
    if (!order.profile.isEmpty() && !IsForRgb(order.profile))
        return Failure(Str(22572, "The colour profile couldn't be applied").toStdString(), PlugInWrongState);
    if (const auto colours
        = CColorTransform::Make({.from = from, .to = order.profile, .intent = order.intent}, pixels->GetPixelFormat()))
        pixels = colours->Convert(pixels);
    if (pixels)
        pixels = IP_ConvertPixelFormat(pixels, FormatBGR24);
    if (!pixels)
        return FailWith(PlugInNoMemory);
    return pixels;
}

} // namespace

Result<CDIBPtr> MakeOutputPage(Image& image, const OutputPageOrder& order)
{
    if (!image.CanOpen() || image.SetCurrentPage(order.page) != PlugInOk)
        return Failure(image.GetErrorText().toStdString(), image.GetLastError());
    const QSize full(image.GetNativeWidth(), image.GetNativeHeight());
    DecodeParams params;
    params.keepAlpha = params.deepOutput = true;
    params.progress = order.progress;
    params.width = order.box.width();
    params.height = order.box.height();
    if ((order.box.width() > 0 || order.box.height() > 0) && image.GetPageInfoFlags() & PageIsScalable) {
        const QSize size = FitIntoBox(full, order.box);
        params.targetArea = int(std::min<qint64>(qint64(size.width()) * size.height(), 1 << 30));
    }
    if (!image.Decode(params))
        return Failure(image.GetErrorText().toStdString(), image.GetLastError());
    const CDIBPtr pixels = image.GetDisplayDIB();
    image.ClearPage();
    return Finish(pixels, image.GetColorProfile(), order);
}

Result<CDIBPtr> MakeOutputPage(const CDIBPtr& pixels, const QByteArray& profile, const OutputPageOrder& order)
{
    CDIBPtr reduced = pixels;
    if (pixels && (order.box.width() > 0 || order.box.height() > 0))
        if (const QSize size = FitIntoBox(pixels->GetSize(), order.box); size.width() < pixels->GetWidth())
            reduced = IP_Resize(pixels, size, ResizeKind::Filtered, order.progress);
    return Finish(reduced, profile, order);
}

std::shared_ptr<const CMetadataList> GetOutputMetadata(Image& image)
{
    auto list = std::make_shared<CMetadataList>(*GetMetadataOfPixels(image));
    list->RemoveKind(MetadataKind::ColorProfile);
    if (!list->HasKind(MetadataKind::Exif))
        return list;
    ExifMetadata exif;
    SetColourSpace(exif, true);
    const auto changed = BuildMetadataList(list.get(), {.exif = &exif});
    return changed ? changed : list;
}

void SetColourSpace(ExifMetadata& exif, bool isUsual)
{
    constexpr uint16_t Usual = 1, Other = 0xFFFF;
    exif.Add(ExifMetadataItem::Short(ExifTag::ColorSpace, isUsual ? Usual : Other));
    exif.Add(ExifMetadataItem(InteropTagBase + 1)); // goes: it may name the other one
}

void SetResolution(ExifMetadata& exif, QSize pixelsPerInch)
{
    constexpr uint16_t Inches = 2;
    exif.Add(ExifMetadataItem::Fraction(ExifTag::XResolution, uint32_t(pixelsPerInch.width()), 1));
    exif.Add(ExifMetadataItem::Fraction(ExifTag::YResolution, uint32_t(pixelsPerInch.height()), 1));
    exif.Add(ExifMetadataItem::Short(ExifTag::ResolutionUnit, Inches));
}

int CountOutputPages(Image& image)
{
    const PlugInFormat* written = PlugInManager::GetInstance().FindSaveFormat(image.GetFormatID());
    const bool hasLayers = written && written->flags & ORV_F_LAYERS;
    return image.IsRAW() || image.IsAnimated() || hasLayers ? 1 : std::max(image.GetPageCount(), 1);
}

} // namespace orv
