#include "Common/Catalog/Browse/ThumbnailMaker.h"

#include "Common/Catalog/Browse/CDataManager.h"
#include "Common/Catalog/Browse/HostCallbacks.h"
#include "Common/Catalog/Model/CDatabaseAccess.h"
#include "Common/PImage/ToQImage.h"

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

// Null when the catalog has none, an old one, or one that is too small for the box.
QImage LoadStoredThumbnail(const IDirEntry& entry, QSize box)
{
    CDataManager* const dataManager = entry.GetDataManager();
    if (!dataManager->IsConnected() || (box.width() > StoredThumbnailSize && box.height() > StoredThumbnailSize))
        return {};
    const int64_t assetID = entry.GetAssetID(LoadMode::Catalog);
    if (assetID == 0)
        return {};
    bool isCurrent = entry.IsOnUnmountedVolume(); // then it is all there is
    if (!isCurrent) {
        const orv::FileTime modified = entry.GetModifiedTime(LoadMode::Catalog);
        if (CDBAssetRec* const record = entry.LockRecord()) {
            isCurrent = SameTimeInMilliseconds(record->LMTSCNCMPL, modified);
            entry.UnlockRecord();
        }
    }
    CDBThumbnailRec thumbnail;
    if (!isCurrent || !dataManager->GetDatabase()->Do(CDatabaseRequestManager::GetThumbnailInfo, 1, assetID, thumbnail))
        return {};
    const QImage image = QImage::fromData(thumbnail.THUMBNAIL);
    const QSize wanted = image.size().scaled(box, Qt::KeepAspectRatio);
    const bool fits = image.width() <= box.width() && image.height() <= box.height();
    return image.isNull() || fits
        ? image
        : image.scaled(wanted.expandedTo({1, 1}), Qt::IgnoreAspectRatio, Qt::SmoothTransformation);
}

} // namespace

QImage DecodeThumbnail(orv::Image& image, bool isRaw, QSize box, const std::stop_token& quit)
{
    const auto& usesPreview = BrowseHost().GetUseRawEmbeddedPreview;
    orv::DecodeParams params;
    params.width = box.width();
    params.height = box.height();
    params.mode = isRaw && (!usesPreview || usesPreview()) ? orv::DecodeMode::RawPreview : orv::DecodeMode::Thumbnail;
    const CStopDecoding cancel(quit);
    return image.DecodeInSteps(params, nullptr, &cancel) ? orv::ToQImage(image.GetPagePreviewDIB()) : QImage();
}

QImage MakeThumbnail(const IDirEntry& entry, QSize box, const std::stop_token& quit)
{
    if (!entry.IsImage() || quit.stop_requested())
        return {};
    if (QImage stored = LoadStoredThumbnail(entry, box); !stored.isNull())
        return stored;
    return DecodeThumbnail(*orv::OpenImageShared(entry.GetPath()), entry.IsRaw(), box, quit);
}
