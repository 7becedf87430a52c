#include "Common/Metadata/ExifMetadata.h"

#include "Common/Metadata/GeoCoordinate.h"
#include "Common/Metadata/MetadataValue.h"
#include "Common/Metadata/Private/Text.h"
#include "Common/MetadataBlocks/ExifTags.h"
#include "Common/MetadataBlocks/MetadataBlocks.h"
#include "Common/Utils/QtValues.h"

#include <QStringDecoder>

#include <array>
#include <cmath>
#include <cstring>

using namespace Qt::StringLiterals;

namespace {

constexpr uint16_t GpsDirectory = 0x8825, InteropDirectory = 0xA005;

bool IsPosition(uint16_t tag) // latitudes and longitudes: degrees, minutes, seconds
{
    return tag == GpsTagBase + 2 || tag == GpsTagBase + 4 || tag == GpsTagBase + 20 || tag == GpsTagBase + 22;
}

// The first 8 bytes name the encoding: "ASCII", "UNICODE", "JIS" or nothing.
QString ReadUserComment(const QByteArray& bytes)
{
    const QByteArray text = bytes.mid(8);
    if (!bytes.startsWith("UNICODE"))
        return orv::CutAtZero(orv::ReadForeignText(text));
    // Nobody agrees on the byte order: zeros stand before western letters in one, behind them in the other.
    size_t evenZeros = 0, oddZeros = 0;
    for (qsizetype i = 0; i + 1 < text.size(); i += 2) {
        evenZeros += text[i] == 0;
        oddZeros += text[i + 1] == 0;
    }
    QStringDecoder decoder(evenZeros > oddZeros ? QStringConverter::Utf16BE : QStringConverter::Utf16LE);
    return orv::CutAtZero(decoder(text));
}

QByteArray WriteUserComment(const QString& text)
{
    const bool isAscii = std::all_of(text.begin(), text.end(), [](QChar letter) { return letter.unicode() < 128; });
    if (isAscii)
        return QByteArray("ASCII\0\0\0", 8) + text.toLatin1();
    return QByteArray("UNICODE\0", 8)
        + QByteArray(reinterpret_cast<const char*>(text.utf16()), text.size() * qsizetype(sizeof(char16_t)));
}

} // namespace

ExifMetadataItem ExifMetadataItem::Short(uint16_t tag, uint16_t value)
{
    ExifMetadataItem item(tag, TiffType::Short);
    item.count = 1;
    item.bytes = QByteArray(reinterpret_cast<const char*>(&value), sizeof value);
    return item;
}

ExifMetadataItem ExifMetadataItem::Long(uint16_t tag, uint32_t value)
{
    ExifMetadataItem item(tag, TiffType::Long);
    item.count = 1;
    item.bytes = QByteArray(reinterpret_cast<const char*>(&value), sizeof value);
    return item;
}

ExifMetadataItem ExifMetadataItem::Fraction(uint16_t tag, uint32_t numerator, uint32_t denominator)
{
    ExifMetadataItem item(tag, TiffType::Rational);
    const std::array value{numerator, denominator};
    item.count = 1;
    item.bytes = QByteArray(reinterpret_cast<const char*>(value.data()), sizeof value);
    return item;
}

ExifMetadataItem ExifMetadataItem::Text(uint16_t tag, const QString& text)
{
    ExifMetadataItem item(tag, TiffType::Ascii);
    item.bytes = text.toUtf8() + '\0';
    item.count = static_cast<uint32_t>(item.bytes.size());
    return item;
}

ExifMetadataItem ExifMetadataItem::Date(uint16_t tag, orv::FileTime time)
{
    const QDateTime date = orv::ToQDateTime(time);
    return date.isValid() ? Text(tag, date.toUTC().toString(u"yyyy:MM:dd HH:mm:ss"_s)) : ExifMetadataItem(tag);
}

template<class T>
T ExifMetadataItem::ValueAt(size_t index) const
{
    T value{};
    if ((index + 1) * sizeof(T) <= static_cast<size_t>(bytes.size()))
        std::memcpy(&value, bytes.constData() + index * sizeof(T), sizeof(T));
    return value;
}

bool ExifMetadataItem::SetFromText(const QString& text)
{
    if (IsPosition(tag)) {
        GeoCoordinate position;
        if (!position.ParseDMS(text))
            return false;
        const double whole = std::floor(position.GetDegrees());
        const double minutes = (position.GetDegrees() - whole) * 60;
        // Six digits of a second: a few hundredths of a millimetre.
        constexpr uint32_t Parts = 1'000'000;
        const auto seconds = static_cast<uint32_t>(std::lround((minutes - std::floor(minutes)) * 60 * Parts));
        const std::array value{static_cast<uint32_t>(whole), 1U, static_cast<uint32_t>(minutes), 1U, seconds, Parts};
        *this = ExifMetadataItem(tag, TiffType::Rational);
        bytes = QByteArray(reinterpret_cast<const char*>(value.data()), sizeof value);
        count = 3;
        return true;
    }

    bool isNumber = true;
    switch (type) {
    case TiffType::Ascii:
        *this = Text(tag, text);
        break;
    case TiffType::Undefined:
        bytes = tag == ExifTag::UserComment ? WriteUserComment(text) : text.toUtf8();
        count = static_cast<uint32_t>(bytes.size());
        break;
    case TiffType::Short:
        *this = Short(tag, text.trimmed().toUShort(&isNumber));
        break;
    case TiffType::Long:
        *this = Long(tag, text.trimmed().toUInt(&isNumber));
        break;
    case TiffType::Rational: {
        const QStringList parts = text.split(u'/');
        bool second = true;
        *this = Fraction(
            tag, parts[0].trimmed().toUInt(&isNumber), parts.size() > 1 ? parts[1].trimmed().toUInt(&second) : 1);
        return isNumber && second && parts.size() <= 2;
    }
    default:
        return false;
    }
    return isNumber;
}

bool ExifMetadataItem::GetInteger(int& value) const
{
    double number = 0;
    if (type == TiffType::Ascii) {
        bool isNumber = false;
        const int read = CutText().trimmed().toInt(&isNumber);
        return isNumber && (value = read, true);
    }
    if (!GetDouble(number) || !(std::abs(number) < 4294967296.0))
        return false;
    value = static_cast<int>(static_cast<int64_t>(number));
    return true;
}

bool ExifMetadataItem::GetDouble(double& value) const
{
    if (!count || bytes.isEmpty())
        return false;
    switch (type) {
    case TiffType::Byte:
    case TiffType::Undefined:
        value = ValueAt<uint8_t>(0);
        break;
    case TiffType::SByte:
        value = ValueAt<int8_t>(0);
        break;
    case TiffType::Short:
        value = ValueAt<uint16_t>(0);
        break;
    case TiffType::SShort:
        value = ValueAt<int16_t>(0);
        break;
    case TiffType::Long:
        value = ValueAt<uint32_t>(0);
        break;
    case TiffType::SLong:
        value = ValueAt<int32_t>(0);
        break;
    case TiffType::Float:
        value = ValueAt<float>(0);
        break;
    case TiffType::Double:
        value = ValueAt<double>(0);
        break;
    case TiffType::Rational:
        if (!ValueAt<uint32_t>(1))
            return false;
        value = static_cast<double>(ValueAt<uint32_t>(0)) / ValueAt<uint32_t>(1);
        break;
    case TiffType::SRational:
        if (!ValueAt<int32_t>(1))
            return false;
        value = static_cast<double>(ValueAt<int32_t>(0)) / ValueAt<int32_t>(1);
        break;
    default:
        return false;
    }
    return true;
}

bool ExifMetadataItem::GetRational(Rational& value) const
{
    if ((type == TiffType::Rational || type == TiffType::SRational) && count) {
        value = {ValueAt<int32_t>(0), ValueAt<int32_t>(1)};
        if (type == TiffType::Rational && (value.numerator < 0 || value.denominator < 0)) { // above 31 bits
            const double exact = static_cast<double>(ValueAt<uint32_t>(0)) / std::max(ValueAt<uint32_t>(1), 1U);
            value = exact < 2e5 ? Rational{static_cast<int32_t>(std::lround(exact * 10000)), 10000}
                                : Rational{static_cast<int32_t>(std::min(exact, 2e9)), 1};
        }
        return true;
    }
    if (type == TiffType::Short && count == 1) {
        value = {ValueAt<uint16_t>(0), 1};
        return true;
    }
    return false;
}

bool ExifMetadataItem::GetDate(orv::FileTime& value) const
{
    QString text;
    if (!GetText(text))
        return false;
    value = ParseMetadataDate(text);
    return value != orv::FileTime::None;
}

QString ExifMetadataItem::CutText() const
{
    return orv::CutAtZero(orv::ReadForeignText(bytes));
}

QString ExifMetadataItem::NumberText(size_t index) const
{
    switch (type) {
    case TiffType::Byte:
    case TiffType::Undefined:
        return QString::number(ValueAt<uint8_t>(index));
    case TiffType::SByte:
        return QString::number(ValueAt<int8_t>(index));
    case TiffType::Short:
        return QString::number(ValueAt<uint16_t>(index));
    case TiffType::SShort:
        return QString::number(ValueAt<int16_t>(index));
    case TiffType::Long:
        return QString::number(ValueAt<uint32_t>(index));
    case TiffType::SLong:
        return QString::number(ValueAt<int32_t>(index));
    case TiffType::Float:
        return QString::number(ValueAt<float>(index));
    case TiffType::Double:
        return QString::number(ValueAt<double>(index));
    case TiffType::Rational:
    case TiffType::SRational: {
        const double numerator
            = type == TiffType::Rational ? ValueAt<uint32_t>(2 * index) : ValueAt<int32_t>(2 * index);
        const double denominator
            = type == TiffType::Rational ? ValueAt<uint32_t>(2 * index + 1) : ValueAt<int32_t>(2 * index + 1);
        return denominator != 0 ? QString::number(numerator / denominator, 'g', 8) : u"0"_s;
    }
    default:
        return {};
    }
}

bool ExifMetadataItem::GetText(QString& value) const
{
    if (type == TiffType::None || !count)
        return false;
    if (type == TiffType::Ascii) {
        value = CutText();
        return true;
    }
    if (tag == ExifTag::UserComment) {
        value = ReadUserComment(bytes);
        return true;
    }
    if (IsPosition(tag) && count == 3) {
        double degrees = 0;
        for (size_t part = 0; part < 3; ++part)
            degrees += NumberText(part).toDouble() / std::array{1.0, 60.0, 3600.0}[part];
        value = GeoCoordinate(degrees).FormatDMS();
        return true;
    }
    if (tag == ExifTag::ComponentsConfiguration && count <= 4) {
        value = FormatInteger(MDSF_EXIF_COMPONENTCONFIG, static_cast<int>(ValueAt<uint32_t>(0)));
        return true;
    }

    // Versions are four digits as text; texts of the GPS directory name their encoding like the user comment.
    const bool isText = type == TiffType::Undefined && count > 1
        && std::all_of(bytes.begin(), bytes.end(), [](char byte) { return byte == 0 || (byte >= 32 && byte < 127); });
    if (isText || tag == GpsTagBase + 27 || tag == GpsTagBase + 28) {
        value = (bytes.startsWith("ASCII\0") || bytes.startsWith("UNICODE")) ? ReadUserComment(bytes) : CutText();
        return true;
    }

    const bool isTime = tag == GpsTagBase + 7;
    QStringList numbers;
    for (size_t i = 0; i < std::min<size_t>(count, 64); ++i)
        numbers += isTime ? NumberText(i).rightJustified(2, u'0') : NumberText(i);
    value = numbers.join(isTime ? u':' : tag == GpsTagBase ? u'.' : u' ');
    return true;
}

QString ExifMetadataItem::GetKeyText() const
{
    return (type == TiffType::Ascii ? CutText().trimmed() : count ? NumberText(0) : QString()).left(40);
}

ExifMetadata ExifMetadata::Parse(const QByteArray& block)
{
    ExifMetadata metadata;
    std::vector<orv::ExifEdit> entries;
    if (!orv::ReadExifEntries({reinterpret_cast<const uint8_t*>(block.constData()), static_cast<size_t>(block.size())},
            entries, metadata.m_makerId))
        return metadata;
    metadata.m_items.reserve(entries.size());
    for (const orv::ExifEdit& entry : entries) {
        const bool isOwnRange = entry.directory == GpsDirectory || entry.directory == InteropDirectory;
        if (entry.type > static_cast<uint16_t>(TiffType::Double) || (isOwnRange && entry.tag >= 4096)
            || entry.count > entry.bytes.size())
            continue;
        const int base = entry.directory == GpsDirectory ? GpsTagBase : isOwnRange ? InteropTagBase : 0;
        ExifMetadataItem item(static_cast<uint16_t>(entry.tag + base), static_cast<TiffType>(entry.type));
        item.count = entry.count;
        item.bytes
            = QByteArray(reinterpret_cast<const char*>(entry.bytes.data()), static_cast<qsizetype>(entry.bytes.size()));
        metadata.m_items.push_back(std::move(item));
    }
    std::stable_sort(metadata.m_items.begin(), metadata.m_items.end(),
        [](const ExifMetadataItem& a, const ExifMetadataItem& b) { return a.tag < b.tag; });
    return metadata;
}

const ExifMetadataItem* ExifMetadata::FindItem(uint16_t tag) const
{
    const auto found = std::lower_bound(m_items.begin(), m_items.end(), tag,
        [](const ExifMetadataItem& item, uint16_t wanted) { return item.tag < wanted; });
    return found != m_items.end() && found->tag == tag ? &*found : nullptr;
}

void ExifMetadata::Add(ExifMetadataItem item)
{
    Remove(item.tag);
    const auto place = std::lower_bound(m_items.begin(), m_items.end(), item.tag,
        [](const ExifMetadataItem& one, uint16_t wanted) { return one.tag < wanted; });
    m_items.insert(place, std::move(item));
}

void ExifMetadata::Remove(uint16_t tag)
{
    std::erase_if(m_items, [tag](const ExifMetadataItem& item) { return item.tag == tag; });
}

QString ExifMetadata::GetText(uint16_t tag) const
{
    QString text;
    const ExifMetadataItem* item = FindItem(tag);
    return item && item->GetText(text) ? text : QString();
}

int ExifMetadata::GetInteger(uint16_t tag, int otherwise) const
{
    const ExifMetadataItem* item = FindItem(tag);
    return item && item->GetInteger(otherwise) ? otherwise : otherwise;
}
