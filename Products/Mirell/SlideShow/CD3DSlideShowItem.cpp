#include "Products/Mirell/SlideShow/CD3DSlideShowItem.h"

#include "Common/Catalog/Folders/FieldPlaceholders.h"
#include "Common/PImage/Colour/CColorManager.h"
#include "Common/PImage/ToQImage.h"
#include "Common/Platform/FileName.h"
#include "Common/Platform/Files.h"
#include "Common/RImage/DecoderSession.h"
#include "Common/RImage/Image.h"
#include "Common/Utils/FileFormats.h"
#include "Common/Utils/PathUtils.h"
#include "Products/Mirell/SlideShow/CSlideSound.h"

using namespace orv;
using namespace Qt::StringLiterals;

namespace {

QImage GetPicture(Image& image, const SlideRequest& request, const std::stop_token& quit)
{
    DecodeParams params;
    params.width = request.box.width();
    params.height = request.box.height();
    params.gamma = request.gamma;
    params.mode = image.IsRAW() ? DecodeMode::RawPreview : DecodeMode::Display;
    if (image.GetPageInfoFlags() & PageIsScalable)
        params.targetArea = params.width * params.height;
    params.progress = [&quit](int, int) { return !quit.stop_requested(); };
    if (!image.Decode(params))
        return {};

    QImage picture = ToQImage(image.GetDisplayDIB()).convertToFormat(QImage::Format_RGB32);
    const QByteArray profile = image.GetColorProfile();
    if (const auto colours
        = request.colours ? request.colours->GetTransform(profile) : CColorTransform::Make({profile, {}}))
        for (int y = 0; y < picture.height(); ++y)
            colours->Apply(picture.scanLine(y), picture.width());
    return picture;
}

// The frames of an animation are none.
bool HasPages(Image& image)
{
    int index = 0;
    const ID_PlugIn* decoder = PlugInManager::GetInstance().FindDecoder(image.GetFormatID(), &index);
    return decoder && !(decoder->GetFormats()[size_t(index)].flags & ORV_F_ANIMATED);
}

} // namespace

bool IsSlideShowMediaFile(const QString& path)
{
    return (GetFormatFlags(path) & (FormatVideo | FormatAudio)) && !PathHasExtension(path, u"wav"_s);
}

Slide CD3DSlideShowItem::Load(const SlideRequest& request, const std::stop_token& quit) const
{
    if (!sample.isNull())
        return {sample, request.header, request.footer};

    Slide slide;
    const bool isMedia = IsSlideShowMediaFile(path);
    if (isMedia)
        slide.mediaName = ToDisplayName(GetFileNamePart(path));
    if (const auto image = OpenImageShared(path);
        image->CanOpen() && image->SetCurrentPage(std::max(page, 0)) == PlugInOk) {
        slide.picture = GetPicture(*image, request, quit);
        if (!isMedia && HasPages(*image))
            slide.pageCount = image->GetPageCount();
        if (!isMedia && request.wantsSound && page <= 0)
            slide.audioFile = GetAudioFile(*image, path);
    }
    if (entry) {
        slide.header = ExpandFieldPlaceholders(request.header, *entry);
        slide.footer = ExpandFieldPlaceholders(request.footer, *entry);
    }
    return slide;
}
