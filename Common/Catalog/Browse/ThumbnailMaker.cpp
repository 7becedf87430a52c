#include "Common/Catalog/Browse/ThumbnailMaker.h"

#include "Common/Catalog/Browse/CDataManager.h"
#include "Common/Catalog/Browse/FileFacts.h"
#include "Common/Catalog/Browse/HostCallbacks.h"
#include "Common/Catalog/Folders/COfflineFolder.h"
#include "Common/Catalog/Model/CDatabaseAccess.h"
#include "Common/Catalog/Model/CDevelopOutputController.h"
#include "Common/PImage/Colour/CColorTransform.h"
#include "Common/PImage/ToQImage.h"
#include "Common/Platform/ContainedFiles.h"
#include "Common/Platform/SilentDisks.h"
#include "Common/Utils/FileFormats.h"
#include "Common/Utils/PathUtils.h"

#include <QBuffer>
#include <QPainter>

namespace {

// Longer side of those in the catalog: as scans make them, and at most. Where people look at large ones, on a fine
// screen for example, these would be made from the files again after every start.
constexpr int StoredSize = 240, LargestStored = 640;
constexpr int ThumbnailQuality = 90;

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

QImage Fit(const QImage& image, QSize box)
{
    if (image.isNull() || (image.width() <= box.width() && image.height() <= box.height()))
        return image;
    const QSize size = image.size().scaled(box, Qt::KeepAspectRatio).expandedTo({1, 1});
    return image.scaled(size, Qt::IgnoreAspectRatio, Qt::SmoothTransformation);
}

// Some editors leave the camera's thumbnail in a picture that they have changed.
bool UsesEmbeddedThumbnails()
{
    const auto& isOn = BrowseHost().GetUseEmbeddedThumbnails;
    return !isOn || isOn();
}

QImage Decode(const IDirEntry& entry, orv::Image& image, orv::DecodeMode mode, QSize box, const std::stop_token& quit)
{
    // An image finds its variant by itself, unless the decoder that it was developed with is gone.
    if (const QString variant
        = CDevelopOutputController::FindDevelopedVariant(DirEntryRefCountPtr(const_cast<IDirEntry*>(&entry)));
        !variant.isEmpty() && !image.CanOpen())
        return Decode(*entry.GetDataManager()->GetEntryForPath(variant), *orv::OpenImageShared(variant),
            orv::DecodeMode::Thumbnail, box, quit);

    if (!UsesEmbeddedThumbnails())
        mode = orv::DecodeMode::Normal;
    const auto& usesPreview = BrowseHost().GetUseRawEmbeddedPreview;
    orv::DecodeParams params;
    params.width = box.width();
    params.height = box.height();
    params.mode = entry.IsRaw() && (!usesPreview || usesPreview()) ? orv::DecodeMode::RawPreview : mode;
    const CStopDecoding cancel(quit);
    // Often only a few rows are damaged: people still have to see which picture it is.
    if (!image.DecodeInSteps(params, nullptr, &cancel)
        && (image.GetLastError() != orv::PlugInDamaged || !image.GetPagePreviewDIB()))
        return {};
    return orv::ToQImage(orv::ConvertToUsualColours(image.GetPagePreviewDIB(), image.GetColorProfile()));
}

EncodedThumbnail Encode(const QImage& image, bool isEmbedded)
{
    EncodedThumbnail thumbnail;
    thumbnail.size = image.size();
    thumbnail.isEmbedded = isEmbedded;
    QBuffer buffer(&thumbnail.bytes);
    const bool seesThrough = image.hasAlphaChannel();
    if (!image.isNull() && !image.save(&buffer, seesThrough ? "PNG" : "JPG", seesThrough ? -1 : ThumbnailQuality))
        thumbnail.bytes.clear();
    return thumbnail;
}

bool IsCurrent(const IDirEntry& entry)
{
    if (entry.IsOnUnmountedVolume() || !entry.Exists())
        return true; // it is all there is
    const orv::FileTime modified = GetScanStamp(entry);
    const int64_t size = entry.GetFileSize(LoadMode::Loaded).value_or(0);
    const CDBAssetRec* const record = entry.LockRecord();
    const bool current = record && SameTimeInMilliseconds(record->LMTSCNCMPL, modified)
        && (record->SIZE <= 0 || record->SIZE == size) && record->ISTHMBROT != GetMarkOfOthers();
    entry.UnlockRecord();
    return current;
}

// Null when the catalog has none that will do for this box.
QImage LoadStoredThumbnail(const IDirEntry& entry, int64_t assetID, QSize box)
{
    CDBThumbnailRec thumbnail;
    if (!IsCurrent(entry)
        || !entry.GetDataManager()->GetDatabase()->Do(CDatabaseRequestManager::GetThumbnailInfo, 1, assetID, thumbnail))
        return {};
    if (thumbnail.IS_EMBED && !UsesEmbeddedThumbnails() && entry.Exists(true))
        return {};
    const bool isSmall = thumbnail.WIDTH < box.width() && thumbnail.HEIGHT < box.height();
    const bool couldBeLarger = thumbnail.IS_EMBED || std::max(thumbnail.WIDTH, thumbnail.HEIGHT) >= StoredSize;
    if (isSmall && couldBeLarger && entry.Exists(true))
        return {};
    return Fit(QImage::fromData(thumbnail.THUMBNAIL), box);
}

// Of a file that would come through a slow cable. Nothing: the file itself is wanted.
std::optional<QImage> MakeFromPreview(const IDirEntry& entry, QSize box, const std::stop_token& quit)
{
    const QString path = entry.GetPath();
    orv::IContainedFiles* const container = orv::FindContainer(path);
    const auto preview = container ? container->OpenPreview(path) : nullptr;
    if (preview && !*preview)
        return {};
    QImage picture;
    constexpr qint64 mostBytes = 256 << 20; // an upload's preview is the file itself, which may be a film
    if (preview && (*preview)->size() <= mostBytes) {
        orv::Image image(std::make_shared<orv::MemoryImageSource>(entry.GetName(), (*preview)->readAll()));
        orv::DecodeParams params;
        params.width = box.width();
        params.height = box.height();
        params.mode = orv::DecodeMode::Embedded;
        const CStopDecoding cancel(quit);
        if (image.DecodeInSteps(params, nullptr, &cancel))
            picture = orv::ToQImage(orv::ConvertToUsualColours(image.GetPagePreviewDIB(), image.GetColorProfile()));
    }
    const bool isLargeEnough = 2 * std::max(picture.width(), picture.height()) >= std::max(box.width(), box.height());
    if (container->IsFar()
        || (picture.isNull() ? entry.IsMedia() : isLargeEnough)) // nobody waits for a whole film to see its first frame
        return Fit(picture, box);
    return {};
}

// The paths of the first pictures of a folder, by their names. A folder of a hundred thousand isn't read to its end.
std::vector<QString> FindFirstPictures(const IDirEntry& folder, size_t count, const std::stop_token& quit)
{
    constexpr int mostNames = 2000;
    std::vector<QString> names;
    const auto add = [&](const QString& name) {
        if (!orv::IsHiddenName(name) && GetFormatFlags(name) & FormatImage)
            names.push_back(name);
    };
    if (IsAway(folder)) { // the catalog remembers them
        const CDatabaseAccess* const database = folder.GetDataManager()->GetDatabase();
        const int64_t id = folder.GetCatalogFolderID(false); // 0 would mean the whole catalog
        const CDBSearchCriteria files{.masks = QStringLiteral(""),
            .folderIDs = {id},
            .flags = SearchFlag::SkipFolders,
            .resultFields = AssetField::NAME};
        if (database && id != 0)
            database->Do(CDatabaseRequestManager::StreamAssetList, files, [&](const auto& records) {
                for (const CDBAssetRec& record : records)
                    add(record.NAME);
                return std::ssize(names) < mostNames && !quit.stop_requested();
            });
    } else {
        orv::CFolderReader reader(folder.GetPath());
        for (int i = 0; i < mostNames && !quit.stop_requested() && reader.Next(); ++i)
            add(reader.Name());
    }
    count = std::min(count, names.size());
    const auto end = names.begin() + static_cast<std::ptrdiff_t>(count);
    std::partial_sort(names.begin(), end, names.end());
    names.erase(end, names.end());
    for (QString& name : names)
        name = orv::PathCombine(folder.GetPath(), name);
    return names;
}

// Four pictures that fill the box, or one.
QImage MakeFolderThumbnail(const IDirEntry& folder, QSize box, const std::stop_token& quit)
{
    constexpr int gap = 2;
    if (orv::StaysSilent(folder.GetPath(), quit)) // the scan waits for all thumbnails in view
        return {};
    const std::vector<QString> paths = FindFirstPictures(folder, 4, quit);
    if (paths.empty())
        return {};
    const bool isGrid = paths.size() == 4;
    const QSize cell = isGrid ? QSize((box.width() - gap) / 2, (box.height() - gap) / 2) : box;
    QImage thumbnail(box, QImage::Format_ARGB32_Premultiplied);
    thumbnail.fill(Qt::transparent);
    QPainter painter(&thumbnail);
    painter.setRenderHint(QPainter::SmoothPixmapTransform);
    for (size_t i = 0; i < (isGrid ? 4 : 1) && !quit.stop_requested(); ++i) {
        const DirEntryRefCountPtr entry = folder.GetDataManager()->GetEntryForPath(paths[i]);
        const QImage picture
            = entry ? MakeThumbnail(*entry, cell * 2, quit) : QImage(); // as large as the cell at least
        if (picture.isNull())
            continue;
        const QRect place(static_cast<int>(i % 2) * (cell.width() + gap),
            static_cast<int>(i / 2) * (cell.height() + gap), cell.width(), cell.height());
        QRect part(QPoint(), cell.scaled(picture.size(), Qt::KeepAspectRatio));
        part.moveCenter(picture.rect().center());
        painter.drawImage(place, picture, part);
    }
    return thumbnail;
}

} // namespace

bool TurnsPictures()
{
    const auto& isOn = BrowseHost().IsExifAutoRotateEnabled;
    return !isOn || isOn();
}

TriState GetMarkOfOthers()
{
    return TurnsPictures() ? TriState::Unset : TriState::Yes;
}

EncodedThumbnail MakeStoredThumbnail(
    const IDirEntry& entry, orv::Image& image, ThumbnailKind kind, const std::stop_token& quit)
{
    const auto mode = kind == ThumbnailKind::Quick ? orv::DecodeMode::Embedded : orv::DecodeMode::Thumbnail;
    const QImage picture = Decode(entry, image, mode, {StoredSize, StoredSize}, quit);
    const bool isSmall = std::max(picture.width(), picture.height()) < StoredSize;
    return Encode(picture, kind == ThumbnailKind::Quick && isSmall && image.GetPageValue());
}

QImage MakeThumbnail(const IDirEntry& entry, QSize box, const std::stop_token& quit)
{
    if (entry.IsFolder())
        return MakeFolderThumbnail(entry, box, quit);
    if ((!entry.IsImage() && !entry.IsMedia()) || quit.stop_requested())
        return {};
    CDataManager& dataManager = *entry.GetDataManager();
    const int64_t assetID = dataManager.IsConnected() ? entry.GetAssetID(LoadMode::Catalog) : 0;
    if (assetID != 0)
        if (QImage stored = LoadStoredThumbnail(entry, assetID, box); !stored.isNull())
            return stored;

    if (!orv::WaitForDisk(entry.GetPath(), quit))
        return {};
    if (const auto preview = MakeFromPreview(entry, box, quit))
        return *preview;

    // At least as large as the catalog keeps them, so that it is made once.
    const QSize size = assetID != 0 ? box.expandedTo({StoredSize, StoredSize}) : box;
    const orv::FileTime scanned = GetScanned(entry);
    const QImage picture
        = Decode(entry, *orv::OpenImageShared(entry.GetPath()), orv::DecodeMode::Thumbnail, size, quit);
    if (assetID != 0 && !picture.isNull() && IsCurrent(entry)) {
        const auto& storesLarge = BrowseHost().GetStoreMaxThumbSize;
        const int stored = storesLarge && storesLarge() ? std::min(std::max(size.width(), size.height()), LargestStored)
                                                        : StoredSize;
        dataManager.GetCatalogWriter()->StoreThumbnail(DirEntryRefCountPtr(const_cast<IDirEntry*>(&entry)),
            Encode(Fit(picture, {stored, stored}), false), scanned);
    }
    return Fit(picture, box);
}
