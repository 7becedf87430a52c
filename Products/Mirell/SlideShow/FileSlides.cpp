#include "Products/Mirell/SlideShow/FileSlides.h"

#include "Common/Catalog/Folders/FieldPlaceholders.h"
#include "Common/PImage/Colour/CColorManager.h"
#include "Common/PImage/Filters/Colour/CChannelMixer.h"
#include "Common/PImage/Filters/Colour/CColorize.h"
#include "Common/PImage/Filters/Colour/CSaturation.h"
#include "Common/PImage/Filters/Looks/CDiffuseGlow.h"
#include "Common/PImage/ToQImage.h"
#include "Common/Platform/FileName.h"
#include "Common/Platform/Files.h"
#include "Common/Platform/KnownFolders.h"
#include "Common/Platform/SilentDisks.h"
#include "Common/RImage/DecoderSession.h"
#include "Common/RImage/Image.h"
#include "Common/Utils/FileFormats.h"
#include "Common/Utils/PathUtils.h"

using namespace orv;
using namespace Qt::StringLiterals;

namespace {

CDIBPtr Coloured(const CDIBPtr& picture, SlideColours look)
{
    switch (look) {
    case SlideColours::BlackAndWhite:
        return CChannelMixer().Apply(picture, CChannelMixerParams());
    case SlideColours::Sepia:
        return CColorize().Apply(picture, CColorizeParams());
    case SlideColours::Vivid: {
        CSaturationParams params;
        params.m_saturation = 20;
        return CSaturation().Apply(picture, params);
    }
    case SlideColours::SoftGlow:
        return CDiffuseGlow().Apply(picture, CDiffuseGlowParams());
    case SlideColours::AsTaken:
        break;
    }
    return picture;
}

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
    if (!image.Decode(params) && image.GetLastError() != PlugInDamaged)
        return {};
    const CDIBPtr pixels = image.GetDisplayDIB(); // of a damaged file what could be read, as in View
    if (!pixels)
        return {};

    QImage picture = ToQImage(Coloured(pixels, request.look)).convertToFormat(QImage::Format_RGB32);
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

class CFileSlide final : public ISlideSource {
public:
    CFileSlide(QString path, DirEntryRefCountPtr entry)
        : m_path(std::move(path))
        , m_entry(std::move(entry))
    {
    }

    [[nodiscard]] Slide Load(int page, const SlideRequest& request, const std::stop_token& quit) const override
    {
        Slide slide;
        if (!WaitForDisk(m_path, quit)) // the show's end waits for no share
            return slide;
        const bool isMedia = IsSlideShowMediaFile(m_path);
        if (isMedia)
            slide.mediaName = ToDisplayName(GetFileNamePart(m_path));
        if (const auto image = OpenImageShared(m_path);
            image->CanOpen() && image->SetCurrentPage(std::max(page, 0)) == PlugInOk) {
            slide.picture = GetPicture(*image, request, quit);
            if (!isMedia && HasPages(*image))
                slide.pageCount = image->GetPageCount();
            if (!isMedia && request.wantsSound && page <= 0)
                slide.audioFile = GetAudioFile(*image, m_path);
        }
        if (m_entry) {
            slide.header = ExpandFieldPlaceholders(request.header, *m_entry);
            slide.footer = ExpandFieldPlaceholders(request.footer, *m_entry);
        }
        return slide;
    }

private:
    const QString m_path;
    const DirEntryRefCountPtr m_entry;
};

class CSampleSlide final : public ISlideSource {
public:
    explicit CSampleSlide(QImage picture)
        : m_picture(std::move(picture))
    {
    }
    [[nodiscard]] Slide Load(int /*page*/, const SlideRequest& request, const std::stop_token& /*quit*/) const override
    {
        return {.picture = request.look == SlideColours::AsTaken
                ? m_picture
                : ToQImage(Coloured(FromQImage(m_picture), request.look)),
            .header = request.header,
            .footer = request.footer};
    }

private:
    const QImage m_picture;
};

} // namespace

bool IsSlideShowMediaFile(const QString& path)
{
    return (GetFormatFlags(path) & (FormatVideo | FormatAudio)) && !PathHasExtension(path, u"wav"_s);
}

CD3DSlideShowItem MakeFileSlide(const QString& path, const DirEntryRefCountPtr& entry)
{
    return {.path = path,
        .source = std::make_shared<CFileSlide>(path, entry),
        .kind = !IsSlideShowMediaFile(path)      ? SlideKind::Picture
            : GetFormatFlags(path) & FormatVideo ? SlideKind::Film
                                                 : SlideKind::Sound};
}

CD3DSlideShowItem MakeSampleSlide(const QImage& picture)
{
    return {.path = {}, .source = std::make_shared<CSampleSlide>(picture)};
}

std::shared_ptr<const QString> GetAudioFile(Image& image, const QString& path)
{
    if (image.HasAudio()) {
        const std::shared_ptr<const QString> file(new QString(CreateTempFileName(u"Audio"_s)), [](const QString* made) {
            (void)DeleteFile(*made);
            delete made;
        });
        return !file->isEmpty() && image.SaveAudio(*file) ? file : nullptr;
    }
    for (const QString& extension : {u"wav"_s, u"WAV"_s})
        if (const QString beside = ReplaceFileExtension(path, extension); FileExists(beside))
            return std::make_shared<const QString>(beside);
    return nullptr;
}
