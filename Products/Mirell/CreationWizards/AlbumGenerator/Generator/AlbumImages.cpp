#include "Products/Mirell/CreationWizards/AlbumGenerator/Generator/AlbumImages.h"

#include "Common/Catalog/Folders/IDirEntry.h"
#include "Common/PImage/CDIBFactory.h"
#include "Common/PImage/Fill.h"
#include "Common/PImage/Scaling.h"
#include "Common/Platform/CFileReplacement.h"
#include "Common/Platform/FileName.h"
#include "Common/Platform/Machine.h"
#include "Common/RImage/Image.h"
#include "Common/RImage/ImageSaver.h"
#include "Common/RImage/OutputPage.h"
#include "Common/Threads/CMemoryGate.h"
#include "Common/Threads/OnSeveralThreads.h"
#include "Common/Utils/PathUtils.h"

#include <QLoggingCategory>

#include <sys/stat.h>

#include <atomic>
#include <mutex>

using namespace orv;
using namespace Qt::StringLiterals;

namespace album {

namespace {

Q_LOGGING_CATEGORY(lcAlbums, "orv.albums")

constexpr int CantBeRead = -2; // Error::code: of the picture, not of the album's folder

// A side of 0 is free; nothing is enlarged.
QSize FitInto(QSize size, QSize box)
{
    const double width = box.width() > 0 ? double(box.width()) / size.width() : 1,
                 height = box.height() > 0 ? double(box.height()) / size.height() : 1;
    return (QSizeF(size) * std::min({width, height, 1.0})).toSize().expandedTo({1, 1});
}

// Square ones are filled: the shorter side fits, and the longer one is cut.
QSize GetThumbnailSize(QSize size, const CSettings& settings)
{
    const int side = std::max(settings.thumbnailWidth, settings.thumbnailHeight);
    if (!settings.squareThumbnails)
        return FitInto(size, {settings.thumbnailWidth, settings.thumbnailHeight});
    return FitInto(size, size.width() > size.height() ? QSize(0, side) : QSize(side, 0));
}

CDIBPtr CutSquare(const CDIBPtr& pixels, int side)
{
    const QSize size = pixels->GetSize().boundedTo({side, side});
    if (size == pixels->GetSize())
        return pixels;
    const QPoint corner((pixels->GetWidth() - size.width()) / 2, (pixels->GetHeight() - size.height()) / 2);
    CDIBPtr cut = CDIBFactory::GetInstance()->GetSimilarDIB(*pixels, size.width(), size.height());
    return cut && IP_CopyRect(pixels, {corner, size}, cut, {}) ? cut : CDIBPtr();
}

// A camera file or a TIFF would be a hole in the page.
bool CanBrowsersShow(uint32_t format)
{
    static constexpr std::array s_formats{
        FormatId("JPG"), FormatId("PNG"), FormatId("GIF"), FormatId("BMP"), FormatId("WEBP")};
    return std::ranges::find(s_formats, format) != s_formats.end();
}

QString GetExtensionWithDot(const IDirEntry& file)
{
    const QString extension = GetExtension(file.GetName());
    return extension.isEmpty() ? extension : u'.' + extension;
}

class CAlbumImageMaker {
public:
    CAlbumImageMaker(const AlbumImagesOrder& order, const Progress& progress)
        : m_order(order)
        , m_settings(order.settings)
        , m_progress(progress)
    {
        m_made.images.resize(size_t(order.pictures.GetCount()));
    }

    Result<AlbumImages> Run()
    {
        const int count = m_order.pictures.GetCount();
        std::vector<int> unreadable;
        OnSeveralThreads(std::min(GetProcessorCount(), count), [&] {
            for (int i = m_next++; i < count && GoesOn(); i = m_next++) {
                const Result<> made = Make(i);
                const std::lock_guard lock(m_lock);
                if (!made && made.error().code == CantBeRead) {
                    qCWarning(lcAlbums) << m_order.pictures[i]->GetPath() << made.error().message.c_str();
                    unreadable.push_back(i);
                }
                if (!made && made.error().code != CantBeRead && !m_failure)
                    m_failure = made.error();
                m_hasEnded = m_hasEnded || m_failure;
                ++m_done;
            }
        });
        if (m_failure)
            return tl::unexpected(*m_failure);
        std::ranges::sort(unreadable);
        for (const int i : unreadable)
            m_made.unreadable << m_order.pictures[i]->GetPath();
        return std::move(m_made);
    }

private:
    [[nodiscard]] bool GoesOn()
    {
        if (!m_hasEnded && m_progress && !m_progress(m_done, m_order.pictures.GetCount())) {
            const std::lock_guard lock(m_lock);
            if (!m_failure)
                m_failure = {.message = "cancelled", .code = ECANCELED};
            m_hasEnded = true;
        }
        return !m_hasEnded;
    }

    // A picture at work.
    struct Picture {
        const IDirEntry& entry;
        Image& image;
        const QString& name; // of its new files
        CImageData& data;
        QSize size;       // in its file, upright
        CDIBPtr pixels{}; // the smallest that were made
    };

    Result<> Make(int index)
    {
        const DirEntryRefCountPtr target = m_order.pictures[index]->GetLinkTarget();
        const DirEntryRefCountPtr entry = target ? target : m_order.pictures[index];
        const std::shared_ptr<Image> image = entry->GetImage();
        if (!image || !image->CanOpen() || image->SetCurrentPage(0) != PlugInOk)
            return Failure("it can't be opened", CantBeRead);
        Picture picture{*entry, *image, m_order.names[index], m_made.images[size_t(index)],
            {image->GetNativeWidth(), image->GetNativeHeight()}};
        if (picture.size.isEmpty())
            return Failure("it has no size", CantBeRead);

        // An upright JPEG file is as good as any that would be made of it.
        int degrees = 0;
        bool isMirrored = false;
        const bool isJpeg = image->GetFormatID() == FormatId("JPG"),
                   isTurned = image->GetRotation(degrees, isMirrored) && (degrees != 0 || isMirrored),
                   reduces = m_settings.convertToJpeg && m_settings.reduce,
                   hasFullSize = reduces && m_settings.includeFullSizeImages,
                   isCopied
            = isJpeg ? !isTurned && !reduces : !m_settings.convertToJpeg && CanBrowsersShow(image->GetFormatID());
        const QSize box = reduces ? QSize(m_settings.imageWidth, m_settings.imageHeight) : QSize();
        const bool needsAll = !reduces || (hasFullSize && (!isJpeg || isTurned));
        const CMemoryGate::CPlace room(m_memory, EstimateBytes(picture, needsAll ? QSize() : box));

        Result<> made;
        if (hasFullSize)
            made = MakeFullSize(picture, isJpeg && !isTurned);
        if (made)
            made = isCopied ? Copy(picture, u"images/image/"_s, picture.name + GetExtensionWithDot(picture.entry),
                       picture.data.imagePath)
                            : MakeImage(picture, box);
        if (isCopied)
            picture.data.imageSize = picture.size;
        return made ? MakeThumbnail(picture) : made;
    }

    Result<> MakeFullSize(Picture& picture, bool isCopied)
    {
        const QString folder = u"images/fullsize/"_s;
        picture.data.fullSize = picture.size;
        if (isCopied)
            return Copy(picture, folder, picture.name + GetExtensionWithDot(picture.entry) + u".jpg"_s,
                picture.data.fullSizeImagePath);
        if (const Result<> decoded = ShrinkTo(picture, {}); !decoded)
            return decoded;
        picture.data.fullSize = picture.pixels->GetSize();
        return Save(picture.pixels, FormatId("JPG"), m_settings.imageEncodeParams, folder, picture.name,
            picture.data.fullSizeImagePath);
    }

    Result<> MakeImage(Picture& picture, QSize box)
    {
        if (const Result<> decoded = ShrinkTo(picture, box); !decoded)
            return decoded;
        picture.data.imageSize = picture.pixels->GetSize();
        return Save(picture.pixels, FormatId("JPG"), m_settings.imageEncodeParams, u"images/image/"_s, picture.name,
            picture.data.imagePath);
    }

    Result<> MakeThumbnail(Picture& picture)
    {
        if (const Result<> decoded = ShrinkTo(picture, GetThumbnailSize(picture.size, m_settings)); !decoded)
            return decoded;
        if (m_settings.squareThumbnails)
            picture.pixels
                = CutSquare(picture.pixels, std::max({m_settings.thumbnailWidth, m_settings.thumbnailHeight, 1}));
        if (!picture.pixels)
            return Failure("no memory", CantBeRead);
        picture.data.thumbnailSize = picture.pixels->GetSize();
        return Save(picture.pixels, m_settings.thumbnailFormatId, m_settings.thumbnailEncodeParams,
            u"images/thumbnail/"_s, picture.name, picture.data.thumbnailPath);
    }

    // To what fits into the box, from the pixels that are there when they are enough. Nothing is enlarged.
    Result<> ShrinkTo(Picture& picture, QSize box)
    {
        const QSize wanted = FitInto(picture.size, box);
        const QSize there = picture.pixels ? picture.pixels->GetSize() : QSize();
        if (there == wanted)
            return {};
        if (there.width() >= wanted.width() && there.height() >= wanted.height()) {
            picture.pixels = IP_Resize(picture.pixels, wanted, ResizeKind::Filtered);
            return picture.pixels ? Result<>() : Failure("no memory", CantBeRead);
        }
        Result<CDIBPtr> pixels
            = MakeOutputPage(picture.image, {.box = wanted, .progress = [this](int, int) { return GoesOn(); }});
        if (!pixels)
            return Failure(pixels.error().message, m_hasEnded ? ECANCELED : CantBeRead);
        picture.pixels = std::move(*pixels);
        return {};
    }

    Result<> Save(const CDIBPtr& pixels, uint32_t format, const QByteArray& options, const QString& folder,
        const QString& title, QString& link)
    {
        const QString name = title + u'.' + PlugInManager::GetInstance().GetExtensionForFormat(format);
        QByteArray bytes;
        if (const int encoded = EncodeDIBToBuffer(pixels, format, bytes, FitEncodeParams(format, options)))
            return Failure("it can't be encoded", encoded);
        link = folder + ToLink(name);
        CFileReplacement file(PathCombine(m_order.folder, folder + name));
        file.SyncLater(); // the album isn't in its place yet
        Result<> written = file.Open();
        if (written)
            written = file.Write(bytes);
        return written ? file.Commit() : written;
    }

    Result<> Copy(const Picture& picture, const QString& folder, const QString& name, QString& link)
    {
        link = folder + ToLink(name);
        return CopyForEverybody(
            picture.entry.GetPath(), PathCombine(m_order.folder, folder + name), [this](uint64_t) { return GoesOn(); });
    }

    // Decoded, converted and written: about three copies of its pixels. JPEG files are decoded near the size of the
    // box.
    static uint64_t EstimateBytes(const Picture& picture, QSize box)
    {
        const uint64_t perPixel = picture.image.IsRAW() || picture.image.IsHighBitDepth() ? 24 : 10;
        const bool isJpeg = picture.image.GetFormatID() == FormatId("JPG");
        const QSize decoded = isJpeg ? FitInto(picture.size, 2 * box) : picture.size;
        return uint64_t(decoded.width()) * uint64_t(decoded.height()) * perPixel;
    }

    static constexpr uint64_t s_mostMemory = uint64_t(1) << 30;

    const AlbumImagesOrder& m_order;
    const CSettings& m_settings;
    const Progress& m_progress;
    CMemoryGate m_memory{std::min(GetMachineFacts().memoryFree / 2, s_mostMemory)};
    std::atomic<int> m_next = 0, m_done = 0;
    std::atomic<bool> m_hasEnded = false;
    AlbumImages m_made; // each picture by one thread
    std::mutex m_lock;  // guards the failure
    std::optional<Error> m_failure;
};

} // namespace

Result<AlbumImages> MakeAlbumImages(const AlbumImagesOrder& order, const Progress& progress)
{
    return CAlbumImageMaker(order, progress).Run();
}

Result<> CopyForEverybody(const QString& from, const QString& to, const std::function<bool(uint64_t)>& progress)
{
    constexpr mode_t EverybodyReads = 0644;
    const Result<> copied = CopyFile(from, to, IfThere::Fail, progress);
    if (copied)
        (void)chmod(ToFileBytes(to).c_str(), EverybodyReads); // not every drive has such rights
    return copied;
}

} // namespace album
