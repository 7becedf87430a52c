#include "Products/Mirell/Properties/PropsFacts.h"

#include "Common/Metadata/Fields.h"
#include "Common/Metadata/MetadataValue.h"
#include "Common/PImage/Colour/ProfileFiles.h"
#include "Common/Platform/ContainedFiles.h"
#include "Common/Platform/Files.h"
#include "Common/RImage/Image.h"
#include "Common/Utils/Format.h"
#include "Common/Utils/PathUtils.h"
#include "Common/Utils/QtValues.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/Properties/PictureDensity.h"

#include <algorithm>
#include <chrono>
#include <cmath>

using namespace Qt::StringLiterals;
using orv::Str;
using orv::TextId;

namespace {

QString NameOf(METADATA_TAG tag)
{
    return Str(GetFieldInfo(tag).text);
}

void Add(PropsFacts& facts, const QString& name, const QString& text, bool isFolder = false)
{
    if (!text.isEmpty())
        facts.push_back({name, text, isFolder});
}

void AddFields(PropsFacts& facts, const IDirEntry& entry, std::initializer_list<METADATA_TAG> tags)
{
    for (const METADATA_TAG tag : tags) {
        MetadataValue value;
        QString text;
        if (entry.GetMetadata(tag, value) && value.FormatForDisplay(text))
            Add(facts, NameOf(tag), text);
    }
}

QString TimeText(orv::FileTime time)
{
    return time == orv::FileTime::None ? QString() : orv::FormatDateTime(orv::ToQDateTime(time));
}

// Empty unless all entries have the same.
template<class Get>
QString Common(const CDirRefTable& entries, Get get)
{
    const QString first = get(*entries[0]);
    const bool isCommon
        = std::all_of(entries.begin(), entries.end(), [&](const auto& entry) { return get(*entry) == first; });
    return isCommon ? first : QString();
}

QString FolderOf(const IDirEntry& entry)
{
    const DirEntryRefCountPtr folder = entry.GetParent();
    return folder ? folder->GetDisplayPath() : QString();
}

uint64_t SumOwnSizes(const CDirRefTable& entries)
{
    uint64_t sum = 0;
    for (const DirEntryRefCountPtr& entry : entries)
        if (!entry->IsFolder() || entry->IsArchive())
            sum += static_cast<uint64_t>(entry->GetFileSize(LoadMode::CatalogOrFile).value_or(0));
    return sum;
}

PropsFacts DescribeSeveral(const CDirRefTable& entries)
{
    const QString type = Common(entries, [](const IDirEntry& entry) { return entry.GetTypeName(); });
    const QString folder = Common(entries, FolderOf);
    return {
        {NameOf(MDSF_FILE_NAME), DescribeCounts(entries.GetCount(), entries.Filter(&IDirEntry::IsFolder).GetCount())},
        {NameOf(MDSF_FILE_TYPE), type.isEmpty() ? Str(744, "Several types") : Str(743, "All of type") + type},
        {NameOf(MDSF_FILE_LOCATION), folder.isEmpty() ? Str(742, "In several folders") : Str(741, "All in") + folder,
            !folder.isEmpty() && !orv::IsFarFile(entries[0]->GetPath())},
        {GetSizeName(), orv::FormatByteSize(SumOwnSizes(entries))},
    };
}

QString DescribeColours(orv::Image& image)
{
    const int bits = image.GetBitsPerPixel();
    if (!image.IsPageGreyscale())
        return Str(746, "%1 bits, colour").arg(bits);
    return bits == 1 ? Str(1059, "Black and white") : Str(1058, "%1 bits, greyscale").arg(bits);
}

QString DescribeProfile(orv::Image& image)
{
    const QString description = orv::DescribeColorProfile(image.GetColorProfile());
    return !description.isEmpty()
        ? description
        : Str(image.HasColorProfile() ? TextId(18082, "Embedded colour profile") : TextId(860, "Not available"));
}

// Dots for an inch, or a centimetre, as a print would have them.
void AddPrintSize(PropsFacts& facts, const IDirEntry& picture, QSize size)
{
    const auto read = [&picture](METADATA_TAG tag) {
        MetadataValue value;
        double number = 0;
        return picture.GetMetadata(tag, value) && value.GetDouble(number) && number > 0 ? number : 0;
    };
    double x = std::ceil(read(MDSF_EXIF_XRESOLUTION)), y = std::ceil(read(MDSF_EXIF_YRESOLUTION));
    MetadataValue unit;
    MetadataValue::Items units;
    bool isMetric = picture.GetMetadata(MDSF_EXIF_RESOLUTIONUNIT, unit) && unit.GetList(units) && !units.empty()
        && units[0].KEY == u"3";
    if (x <= 1 && y <= 1) { // 1 × 1 only tells that pixels are square
        const PictureDensity density = ReadPictureDensity(picture.GetPath());
        if (density.x <= 0 || density.y <= 0)
            return;
        x = std::round(density.x);
        y = std::round(density.y);
        isMetric = false;
    }
    x = x > 0 ? x : y;
    y = y > 0 ? y : x;
    const QString dots = x == y ? QString::number(x) : u"%1 × %2"_s.arg(x).arg(y);
    const QLocale locale;
    Add(facts, Str(59121, "Resolution"),
        dots + u' ' + Str(isMetric ? TextId(22579, "pixels/cm") : TextId(22580, "pixels/in")));
    Add(facts, Str(41259, "Print size"),
        Str(55, "%1 × %2").arg(locale.toString(size.width() / x, 'f', 1), locale.toString(size.height() / y, 'f', 1))
            + u' ' + Str(isMetric ? TextId(22576, "cm") : TextId(22578, "in")));
}

} // namespace

QString DescribeCounts(int entries, int foldersAmongThem)
{
    return Str(740, "Files: %1, folders: %2")
        .arg(orv::FormatNumberForLocale(entries - foldersAmongThem), orv::FormatNumberForLocale(foldersAmongThem));
}

PropsFacts DescribeFiles(const CDirRefTable& entries)
{
    if (entries.GetCount() != 1)
        return DescribeSeveral(entries);
    const IDirEntry& entry = *entries[0];
    PropsFacts facts;
    Add(facts, NameOf(MDSF_FILE_NAME), entry.GetDisplayName());
    Add(facts, NameOf(MDSF_FILE_TYPE), entry.GetTypeName());
    Add(facts, NameOf(MDSF_FILE_LOCATION), FolderOf(entry), !orv::IsFarFile(entry.GetPath()));
    Add(facts, GetSizeName(), orv::FormatByteSize(SumOwnSizes(entries)));
    Add(facts, NameOf(MDSF_FILE_MODIFIED), TimeText(entry.GetModifiedTime(LoadMode::CatalogOrFile)));
    Add(facts, NameOf(MDSF_FILE_CREATED), TimeText(entry.GetCreatedTime(LoadMode::CatalogOrFile)));
    Add(facts, NameOf(MDSF_FILE_ACCESSED), TimeText(entry.GetAccessedTime(LoadMode::CatalogOrFile)));
    return facts;
}

PropsFacts DescribePicture(const IDirEntry& picture)
{
    const QSize size = picture.GetImageDimensions();
    if (size.isEmpty() && !picture.IsAudio())
        return {};
    PropsFacts facts;
    const double megapixels = double(size.width()) * size.height() / 1e6;
    if (!picture.IsAudio())
        Add(facts, NameOf(MDSF_IMAGE_DIMENSIONS),
            Str(745, "%1 × %2 (%3 megapixels)")
                .arg(size.width())
                .arg(size.height())
                .arg(QLocale().toString(megapixels, 'f', 1)));
    if (picture.IsMedia()) {
        AddFields(facts, picture,
            {MDSF_MEDIA_LENGTH, MDSF_MEDIA_FRAMERATE, MDSF_MEDIA_CHANNEL, MDSF_MEDIA_SAMPLEPERSEC,
                MDSF_MEDIA_BITSPERSAMPLE, MDSF_MEDIA_MP3ID3_ARTIST, MDSF_MEDIA_MP3ID3_TITLE, MDSF_MEDIA_MP3ID3_ALBUM,
                MDSF_MEDIA_MP3ID3_COMMENT});
        return facts;
    }
    const auto image = orv::OpenImageShared(picture.GetPath());
    if (!image->CanOpen())
        return facts;
    Add(facts, NameOf(MDSF_IMAGE_BPP), DescribeColours(*image));
    if (const int pages = image->GetPageCount(); pages > 1)
        Add(facts, NameOf(MDSF_IMAGE_NUM_PAGES), QString::number(pages));
    Add(facts, NameOf(MDSF_IMAGE_UNCOMPRESSED_SIZE), picture.GetUncompressedSizeText(LoadMode::CatalogOrFile));
    Add(facts, Str(4279, "Colour profile"), DescribeProfile(*image));
    AddPrintSize(facts, picture, size);
    return facts;
}

PropsFacts DescribeShot(const IDirEntry& picture)
{
    PropsFacts facts;
    AddFields(facts, picture,
        {MDSF_EXIF_MODEL, MDSF_EXIF_EXPOSURETIME, MDSF_EXIF_FNUMBER, MDSF_EXIF_ISOSPEEDRATINGS,
            MDSF_EXIF_EXPOSUREBIASVALUE, MDSF_EXIF_METERINGMODE, MDSF_EXIF_FLASH, MDSF_EXIF_FOCALLENGTH,
            MDSF_EXIF_LENSMODEL, MDSF_MAKERNOTE_WHITEBALANCE, MDSF_EXIF_DATETIMEORIGINAL});
    return facts;
}

MakerNoteFacts DescribeMakerNote(const IDirEntry& picture)
{
    MakerNoteFacts note;
    MetadataValue stored;
    QByteArray bytes;
    if (!picture.GetMetadata(MDSF_EXIF_STOREDMAKERNOTE, stored) || !stored.GetBinary(bytes))
        return note;
    for (const FieldInfo& field : GetMetadataFields()) {
        MetadataValue value;
        QString text;
        if (field.source != FieldSource::MakerNote || !picture.GetMetadata(field.tag, value)
            || !value.FormatForDisplay(text) || text.isEmpty())
            continue;
        if (note.facts.empty())
            for (const FieldGroupInfo& group : GetMetadataGroups())
                if (group.group == field.group)
                    note.maker = Str(group.text);
        Add(note.facts, NameOf(field.tag), text);
    }
    return note;
}

void SumFileSizes(
    const CDirRefTable& entries, const std::function<void(const QString& size)>& tell, const std::stop_token& quit)
{
    using Clock = std::chrono::steady_clock;
    constexpr auto Pause = std::chrono::milliseconds(300);
    uint64_t sum = SumOwnSizes(entries);
    QStringList folders; // still to be looked into
    for (const DirEntryRefCountPtr& entry : entries)
        if (entry->IsFolder() && !entry->IsArchive())
            folders += entry->GetPath();
    auto told = Clock::now();
    while (!folders.isEmpty()) {
        const QString folder = folders.takeLast();
        for (orv::CFolderReader reader(folder); reader.Next();) {
            if (quit.stop_requested())
                return;
            if (reader.IsLink()) // what it leads to lies somewhere else
                continue;
            if (reader.Kind() == orv::FileKind::Folder)
                folders += orv::PathCombine(folder, reader.Name());
            else if (const auto info = reader.Info())
                sum += info->size;
            if (Clock::now() - told > Pause) {
                tell(orv::FormatByteSize(sum));
                told = Clock::now();
            }
        }
    }
    tell(orv::FormatByteSize(sum));
}

QString GetSizeName()
{
    return NameOf(MDSF_FILE_SIZETEXT);
}
