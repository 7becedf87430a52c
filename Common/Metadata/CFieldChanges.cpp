#include "Common/Metadata/CFieldChanges.h"

#include "Common/Metadata/FileMetadata.h"
#include "Common/Metadata/Sidecar.h"
#include "Common/MetadataBlocks/ExifTags.h"

#include <algorithm>

using namespace Qt::StringLiterals;

namespace {

// The tags that are written, and how; the others describe what only the camera can know.
struct WritableTag {
    uint16_t tag;
    TiffType type;
};
constexpr WritableTag s_writable[] = {
    {ExifTag::ImageDescription, TiffType::Ascii},
    {ExifTag::Make, TiffType::Ascii},
    {ExifTag::Model, TiffType::Ascii},
    {ExifTag::DateTime, TiffType::Ascii},
    {ExifTag::Artist, TiffType::Ascii},
    {ExifTag::Copyright, TiffType::Ascii},
    {ExifTag::DateTimeOriginal, TiffType::Ascii},
    {ExifTag::DateTimeDigitized, TiffType::Ascii},
    {ExifTag::UserComment, TiffType::Undefined},
    {ExifTag::PixelXDimension, TiffType::Long},
    {ExifTag::PixelYDimension, TiffType::Long},
    {GpsTagBase + 1, TiffType::Ascii},
    {GpsTagBase + 2, TiffType::Rational},
    {GpsTagBase + 3, TiffType::Ascii},
    {GpsTagBase + 4, TiffType::Rational},
};

const WritableTag* FindWritable(uint32_t tag)
{
    const auto* found = std::find_if(
        std::begin(s_writable), std::end(s_writable), [tag](const WritableTag& one) { return one.tag == tag; });
    return found == std::end(s_writable) ? nullptr : found;
}

// As files hold it: for items of a list their keys.
QString StoredText(const MetadataValue& value)
{
    int integer = 0;
    orv::FileTime time{};
    MetadataValue::Items items;
    QString text;
    if (value.GetInteger(integer))
        return QString::number(integer);
    if (value.GetFileTime(time))
        return FormatIsoDate(time);
    if (value.GetType() == FieldKind::SingleLookupList && value.GetList(items))
        return items.empty() ? QString() : items.front().KEY.isEmpty() ? items.front().VALUE : items.front().KEY;
    return value.GetText(text) ? text : QString();
}

QStringList StoredTexts(const MetadataValue& value)
{
    QStringList texts;
    if (!IsMultiValue(value.GetType()) || !value.GetStrings(texts))
        texts = {StoredText(value)};
    texts.removeAll(QString());
    return texts;
}

} // namespace

bool CFieldChanges::CanWrite(METADATA_TAG tag)
{
    const FieldInfo& field = GetFieldInfo(tag);
    switch (field.source) {
    case FieldSource::Exif:
        return tag == MDSF_EXIF_COMMENT || FindWritable(field.key);
    case FieldSource::Iptc:
        return true;
    case FieldSource::Own:
        return static_cast<OwnKey>(field.key) != OwnKey::ForeignRegions;
    default:
        return false;
    }
}

bool CFieldChanges::Add(const MetadataValue& value)
{
    if (value.GetTag() < 0 || !value.IsSet() || !CanWrite(value.GetTag()))
        return false;
    const FieldInfo& field = GetFieldInfo(value.GetTag());
    if (field.tag == MDSF_EXIF_COMMENT)
        m_comment = StoredText(value);
    else if (field.source == FieldSource::Exif)
        return AddExif(value, static_cast<uint16_t>(field.key));
    else if (field.source == FieldSource::Iptc)
        AddIptc(value, field.key);
    else
        AddOwn(value, static_cast<OwnKey>(field.key));
    return true;
}

bool CFieldChanges::AddExif(const MetadataValue& value, uint16_t tag)
{
    if (orv::FileTime time{}; value.GetFileTime(time)) {
        m_exif.Add(ExifMetadataItem::Date(tag, time));
        return true;
    }
    const QString text = StoredText(value);
    ExifMetadataItem item(tag, text.isEmpty() ? TiffType::None : FindWritable(tag)->type);
    if (!text.isEmpty() && !item.SetFromText(text))
        return false;
    m_exif.Add(std::move(item));
    return true;
}

void CFieldChanges::AddIptc(const MetadataValue& value, uint32_t key)
{
    orv::FileTime time{};
    value.GetFileTime(time);
    if (value.GetTag() == MDSF_IPTC_RELEASEDATETIME)
        m_iptc.SetDate(Iptc::ReleaseDate, Iptc::ReleaseTime, time);
    else if (value.GetTag() == MDSF_IPTC_DATETIMECREATED)
        m_iptc.SetDate(Iptc::DateCreated, Iptc::TimeCreated, time);
    else
        m_iptc.Add({key, StoredTexts(value)});
}

void CFieldChanges::AddOwn(const MetadataValue& value, OwnKey key)
{
    QStringList paths;
    const bool hasPaths = key == OwnKey::Categories || key == OwnKey::Collections;
    if (hasPaths && value.GetStrings(paths))
        m_own.Set(key, paths.isEmpty() ? QStringList() : QStringList{paths.join(u',')});
    else if (key == OwnKey::Keywords && value.GetKeywordPaths(paths))
        m_own.Set(key, paths);
    else
        m_own.Set(key, StoredTexts(value));
}

bool CFieldChanges::IsEmpty() const
{
    return m_exif.IsEmpty() && m_iptc.IsEmpty() && m_own.IsEmpty() && !m_comment;
}

MetadataChanges CFieldChanges::Get() const
{
    return {m_exif.IsEmpty() ? nullptr : &m_exif, m_iptc.IsEmpty() ? nullptr : &m_iptc,
        m_own.IsEmpty() ? nullptr : &m_own, m_comment ? &*m_comment : nullptr};
}

orv::Result<> WriteFieldChanges(const QString& path, const CFieldChanges& changes, IfNoRoom ifNoRoom)
{
    auto written = WriteFileMetadata(path, changes.Get());
    if (written || ifNoRoom == IfNoRoom::Fail || written.error().code != static_cast<int>(orv::MetaResult::Format))
        return written;
    return WriteSidecar(path, changes.Get());
}
