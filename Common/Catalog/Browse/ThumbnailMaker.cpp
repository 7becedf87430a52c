#include "Common/Catalog/Browse/ThumbnailMaker.h"

#include "Common/Catalog/Browse/HostCallbacks.h"
#include "Common/PImage/ToQImage.h"
#include "Common/RImage/Image.h"

namespace {

class CStopDecoding : public RImage::CDecodeImageCancel {
public:
    explicit CStopDecoding(const std::stop_token& quit)
        : m_quit(quit)
    {
    }
    [[nodiscard]] bool IsCancelled() const override { return m_quit.stop_requested(); }

private:
    const std::stop_token& m_quit;
};

} // namespace

QImage MakeThumbnail(const IDirEntry& entry, QSize box, const std::stop_token& quit)
{
    if (!entry.IsImage() || quit.stop_requested())
        return {};

    const auto& usesPreview = BrowseHost().GetUseRawEmbeddedPreview;
    orv::DecodeParams params;
    params.width = box.width();
    params.height = box.height();
    params.mode
        = entry.IsRaw() && (!usesPreview || usesPreview()) ? orv::DecodeMode::RawPreview : orv::DecodeMode::Thumbnail;

    const auto image = orv::OpenImageShared(entry.GetPath());
    const CStopDecoding cancel(quit);
    return image->DecodeInSteps(params, nullptr, &cancel) ? orv::ToQImage(image->GetPagePreviewDIB()) : QImage();
}
