// What comes with the pixels of an Image: metadata, colour profile, develop settings.
#include "Common/Metadata/Sidecar.h"
#include "Common/MetadataBlocks/ExifTags.h"
#include "Common/PImage/Colour/ProfileFiles.h"
#include "Common/Platform/CFileReplacement.h"
#include "Common/Platform/Files.h"
#include "Common/PlugIns/PlugInManager.h"
#include "Common/RImage/DevelopSource.h"
#include "Common/RImage/ImageSource.h"
#include "Common/RImage/Private/ImagePage.h"

using namespace Qt::StringLiterals;

namespace orv {

namespace {

constexpr uint32_t AllBlobs = ~(1U << ORV_BLOB_LAYER_TEXT);

uint32_t BlobOfKind(const Guid& kind)
{
    return 1U << BlockKindOf(kind) & ~1U;
}

std::shared_ptr<CMetadataList> ToList(const std::vector<PlugInBlob>& blobs)
{
    std::vector<MetaBlock> blocks;
    for (const PlugInBlob& blob : blobs)
        blocks.push_back({blob.kind, {blob.bytes.begin(), blob.bytes.end()}, blob.noteOffset});
    return std::make_shared<CMetadataList>(blocks);
}

// For those who write a sidecar.
std::shared_ptr<CMetadataList> ReadFirstPage(const QString& path)
{
    FileImageSource source(path);
    if (!source.Open())
        return nullptr;
    ID_PlugIn* decoder = nullptr;
    std::unique_ptr<CDecoderHandle> handle;
    std::vector<PlugInBlob> blobs;
    const bool isRead = PlugInManager::GetInstance().OpenDecoder(
                            {source.GetName(), source.Descriptor(), source.Data()}, decoder, handle)
            == PlugInOk
        && handle->GetBlobs(0, AllBlobs, blobs) == PlugInOk;
    return isRead ? ToList(blobs) : nullptr;
}

[[maybe_unused]] const bool s_isDecoderKnown = (SetMetadataDecoder(ReadFirstPage), true);

template<typename Value, typename Make>
const Value& Kept(std::optional<Value>* value, const Make& make)
{
    static const Value none;
    if (!value)
        return none;
    if (!value->has_value())
        *value = make();
    return **value;
}

} // namespace

std::shared_ptr<const CMetadataList> Image::GetMetadataList(int page, const std::vector<Guid>& kinds)
{
    ReadInfoOnce();
    Page* record = FindPage(page);
    if (!record)
        return std::make_shared<CMetadataList>();
    if (!record->metadata) {
        std::vector<PlugInBlob> blobs;
        const bool wasOpen = m_handle != nullptr;
        if (m_source && (wasOpen || OpenDecoder() == PlugInOk))
            m_lastError = m_handle->GetBlobs(uint32_t(page < 0 ? m_currentPage : page), AllBlobs, blobs);
        if (!wasOpen)
            CloseDecoder();
        auto metadata = ToList(blobs);
        // What people say about a file that we never change lies beside it.
        if (IsRAW()
            || (GetSourceName().startsWith(u'/') && !PlugInManager::GetInstance().FindMetadataWriter(GetFormatID())))
            AddSidecar(*metadata, GetSourceName());
        record->metadata = std::move(metadata);
    }
    if (kinds.empty())
        return record->metadata;
    auto some = std::make_shared<CMetadataList>();
    for (const Guid& kind : kinds)
        if (auto item = record->metadata->FindItem(kind))
            some->Add(std::move(item));
    return some;
}

const ExifMetadata& Image::GetExifMetadata(int page)
{
    const auto list = GetMetadataList(page);
    Page* record = FindPage(page);
    return Kept(record ? &record->exif : nullptr, [&] { return list->GetExif(); });
}

const IptcMetadata& Image::GetIptcMetadata(int page)
{
    const auto list = GetMetadataList(page);
    Page* record = FindPage(page);
    return Kept(record ? &record->iptc : nullptr, [&] { return list->GetIptc(); });
}

const OrvMetadata& Image::GetProgramMetadata(int page)
{
    const auto list = GetMetadataList(page);
    Page* record = FindPage(page);
    return Kept(record ? &record->own : nullptr, [&] { return list->GetOwn(); });
}

const MediaMetadata* Image::GetMediaMetadata(int page)
{
    return GetMetadataList(page)->GetMedia(); // lives with the list, which the page keeps
}

QString Image::GetMetadataText(int page)
{
    return GetMetadataList(page)->GetComment();
}

bool Image::ImageHasMetadataKind(const Guid& kind) const
{
    return m_info.blobs & BlobOfKind(kind);
}

bool Image::PageHasMetadataKind(const Guid& kind) const
{
    const Page* page = FindPage(-1);
    return page && page->info.blobs & BlobOfKind(kind);
}

bool Image::HasKind(const Guid& kind)
{
    return GetPageCount() == 1 ? ImageHasMetadataKind(kind) : PageHasMetadataKind(kind);
}

bool Image::HasExif()
{
    return HasKind(MetadataKind::Exif);
}

bool Image::HasIptc()
{
    return HasKind(MetadataKind::Iptc);
}

bool Image::HasMetadataText()
{
    return HasKind(MetadataKind::Comment);
}

bool Image::HasMediaMetadata()
{
    return HasKind(MetadataKind::Media);
}

bool Image::HasAudio()
{
    return HasKind(MetadataKind::Audio);
}

bool Image::HasColorProfile()
{
    return HasKind(MetadataKind::ColorProfile);
}

QByteArray Image::GetEmbeddedColorProfile()
{
    const auto item = GetMetadataList()->FindItem(MetadataKind::ColorProfile);
    return item ? item->Bytes() : QByteArray();
}

QByteArray Image::GetColorProfile()
{
    if (HasColorProfile())
        return GetEmbeddedColorProfile();
    if (IsRAW()) // undeveloped, it may come as the camera's preview
        return GetDevelopSettings().isEmpty() ? QByteArray() : GetDevelopColorProfile(GetDevelopSettings());
    if (!HasExif())
        return {};
    // Cameras that are set to Adobe RGB say "not sRGB" and give the rule by which the file was made.
    constexpr uint16_t InteropIndex = InteropTagBase + 1;
    constexpr int Uncalibrated = 0xFFFF;
    const ExifMetadata& exif = GetExifMetadata();
    if (exif.GetInteger(ExifTag::ColorSpace) != Uncalibrated || exif.GetText(InteropIndex) != u"R03")
        return {};
    return ReadWholeFile(GetColorProfilePath(u"AdobeRGB1998.icc"_s)).value_or(QByteArray());
}

bool Image::SaveColorProfile(const QString& path)
{
    const QByteArray profile = GetEmbeddedColorProfile();
    return !profile.isEmpty() && ReplaceFile(path, profile);
}

bool Image::SaveAudio(const QString& path)
{
    const auto item = GetMetadataList()->FindItem(MetadataKind::Audio);
    return item && !item->Bytes().isEmpty() && ReplaceFile(path, item->Bytes());
}

bool Image::GetRotation(int& degrees, bool& mirrored)
{
    ReadInfoOnce();
    const Page* page = FindPage(-1);
    if (!page)
        return false;
    constexpr std::array<int, 9> turns{0, 0, 0, 180, 180, 270, 90, 90, 270};
    const uint32_t orientation = std::min(page->info.orientation, 8U);
    degrees = turns[orientation];
    mirrored = orientation == 2 || orientation == 4 || orientation == 5 || orientation == 7;
    return true;
}

} // namespace orv
