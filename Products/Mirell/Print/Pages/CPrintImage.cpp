#include "Products/Mirell/Print/Pages/CPrintImage.h"

#include "Common/Catalog/Folders/FieldPlaceholders.h"
#include "Common/Catalog/Model/CCatalogAnswers.h"
#include "Common/Metadata/Fields.h"
#include "Common/Metadata/MetadataValue.h"
#include "Common/MetadataBlocks/MetadataBlocks.h"
#include "Common/PImage/CDIB.h"
#include "Common/Platform/FileName.h"
#include "Common/RImage/Image.h"
#include "Common/Utils/PathUtils.h"

using namespace orv;
using namespace Qt::StringLiterals;

namespace {

// A format whose files hold one picture needs no look into the file. Frames of an animation and layers are no pages.
bool MayHavePages(const IDirEntry& file)
{
    const PlugInManager& plugIns = PlugInManager::GetInstance();
    const uint32_t format = plugIns.GetFormatIdForPath(file.GetPath());
    if (file.IsRaw() || file.IsAnimatedFormat())
        return false;
    const PlugInFormat* written = plugIns.FindSaveFormat(format);
    return !written || (written->flags & ORV_F_MULTIPAGE && !(written->flags & ORV_F_LAYERS));
}

} // namespace

int CountJpegChannels(const QString& path)
{
    QFile file(path);
    PictureSize size;
    const ByteSource source{.readAt =
                                [&file](uint64_t offset, void* to, uint64_t count) {
                                    return file.seek(qint64(offset)) ? file.read(static_cast<char*>(to), qint64(count))
                                                                     : -1;
                                },
        .total = uint64_t(file.size())};
    return file.open(QIODevice::ReadOnly) && ReadPictureSize(source, size) ? int(size.channels) : 0;
}

CPrintImage::CPrintImage(const DirEntryRefCountPtr& file)
    : m_picture{.pixels = {}, .entry = file}
{
}

CPrintImage::CPrintImage(const PictureToPrint& picture)
    : m_picture(picture)
{
}

QString CPrintImage::GetName() const
{
    return m_picture.entry ? m_picture.entry->GetDisplayName() : m_picture.name;
}

std::shared_ptr<Image> CPrintImage::Open(int page) const
{
    const std::shared_ptr<Image> image = m_picture.entry ? m_picture.entry->GetImage() : nullptr;
    return image && image->CanOpen() && image->SetCurrentPage(page) == PlugInOk ? image : nullptr;
}

int CPrintImage::GetPageCount() const
{
    const std::lock_guard guard(m_lock);
    if (m_pageCount == 0) {
        m_pageCount = 1;
        if (!IsInMemory() && m_picture.entry && MayHavePages(*m_picture.entry))
            m_pageCount = std::max(m_picture.entry->GetPageCount(LoadMode::CatalogOrFile).value_or(1), 1);
    }
    return m_pageCount;
}

QSize CPrintImage::GetSize(int page) const
{
    if (IsInMemory())
        return m_picture.pixels->GetSize();
    {
        const std::lock_guard guard(m_lock);
        if (const auto known = m_sizes.find(page); known != m_sizes.end())
            return known->second;
    }
    QSize size = page == 0 && m_picture.entry ? m_picture.entry->GetImageDimensions() : QSize();
    if (size.isEmpty())
        if (const auto image = Open(page))
            size = {image->GetNativeWidth(), image->GetNativeHeight()};
    const std::lock_guard guard(m_lock);
    return m_sizes.try_emplace(page, size).first->second;
}

QSizeF CPrintImage::GetPixelsPerInch(int page) const
{
    constexpr double Usual = 72, CentimetresInInch = 2.54, InchesInMetre = 1 / 0.0254;
    const auto read = [this](METADATA_TAG field) {
        MetadataValue value;
        double number = 0;
        return m_picture.entry && m_picture.entry->GetMetadata(field, value) && value.GetDouble(number) ? number : 0;
    };
    // 1 × 1 only tells that pixels are square.
    if (const double x = read(MDSF_EXIF_XRESOLUTION), y = read(MDSF_EXIF_YRESOLUTION); x > 1 && y > 1) {
        MetadataValue unit;
        MetadataValue::Items units;
        const bool isMetric = m_picture.entry->GetMetadata(MDSF_EXIF_RESOLUTIONUNIT, unit) && unit.GetList(units)
            && !units.empty() && units[0].KEY == u"3";
        return QSizeF(x, y) * (isMetric ? CentimetresInInch : 1);
    }
    const Draft draft = GetDraft(page, {16, 16}, {});
    if (draft.pixels) {
        const BitmapHeader& header = draft.pixels->GetHeader();
        const QSizeF size(header.xPelsPerMeter / InchesInMetre, header.yPelsPerMeter / InchesInMetre);
        if (size.width() > 1 && size.height() > 1)
            return size;
    }
    return {Usual, Usual};
}

QString CPrintImage::ExpandText(const QString& text) const
{
    {
        const std::lock_guard guard(m_lock);
        if (m_text.first == text)
            return m_text.second;
    }
    const CCatalogAnswers answers;
    QString expanded = text;
    if (m_picture.entry)
        expanded = ExpandFieldPlaceholders(text, *m_picture.entry);
    else
        expanded.replace(GetFieldPlaceholder(MDSF_FILE_NAME), m_picture.name);
    const std::lock_guard guard(m_lock);
    if (answers.AreComplete()) // else it is asked for again
        m_text = {text, expanded};
    return expanded;
}

Result<CDIBPtr> CPrintImage::GetPixels(const OutputPageOrder& order) const
{
    if (IsInMemory())
        return MakeOutputPage(m_picture.pixels, m_picture.profile, order);
    const std::shared_ptr<Image> image = m_picture.entry ? m_picture.entry->GetImage() : nullptr;
    if (!image)
        return Failure({}, PlugInFailed);
    return MakeOutputPage(*image, order);
}

CPrintImage::Draft CPrintImage::GetThumbnail() const
{
    Draft draft;
    if (!IsInMemory() && m_picture.entry)
        m_picture.entry->GetCatalogThumbnail(draft.pixels);
    return draft;
}

CPrintImage::Draft CPrintImage::GetDraft(int page, QSize box, const Progress& progress) const
{
    QByteArray profile = m_picture.profile;
    OutputPageOrder order{.page = page, .box = box, .progress = progress};
    const auto keepColours = [&] {
        if (profile.mid(16, 4) != "RGB ")
            profile.clear();
        order.profile = profile;
    };
    if (IsInMemory()) {
        keepColours();
        return {MakeOutputPage(m_picture.pixels, m_picture.profile, order).value_or(CDIBPtr()), profile};
    }
    const std::shared_ptr<Image> image = Open(page);
    if (!image)
        return {};
    {
        // The catalog may have been told another size: of a picture that was cropped since.
        const std::lock_guard guard(m_lock);
        m_sizes[page] = {image->GetNativeWidth(), image->GetNativeHeight()};
    }
    profile = image->GetColorProfile();
    keepColours();
    return {MakeOutputPage(*image, order).value_or(CDIBPtr()), profile};
}

std::optional<CPrintImage::JpegFile> CPrintImage::GetJpegFile() const
{
    const std::shared_ptr<Image> image = IsInMemory() ? nullptr : Open(0);
    int degrees = 0;
    bool isMirrored = false;
    if (!image || image->GetFormatID() != FormatId("JPG") || image->GetPageCount() > 1
        || !image->GetRotation(degrees, isMirrored) || degrees != 0 || isMirrored)
        return {};
    const QSize size(image->GetNativeWidth(), image->GetNativeHeight());
    const QByteArray profile = image->GetColorProfile();
    const QString path = m_picture.entry->GetPath();
    const int channels = CountJpegChannels(path);
    // What inks mean is not for a printer to guess.
    if (size.width() < 3 || size.height() < 3 || (channels != 1 && channels != 3)
        || (!profile.isEmpty() && profile.mid(16, 4) != "RGB "))
        return {};
    return JpegFile{path, size, channels, channels == 3 ? profile : QByteArray()};
}
