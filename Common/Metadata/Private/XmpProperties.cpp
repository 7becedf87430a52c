#include "Common/Metadata/Private/XmpProperties.h"

#include "Common/Metadata/CRegions.h"
#include "Common/Metadata/GeoCoordinate.h"
#include "Common/Metadata/MetadataValue.h"
#include "Common/Metadata/PixelSum.h"
#include "Common/MetadataBlocks/ExifTags.h"

#include <cmath>

using namespace Qt::StringLiterals;

namespace orv {

namespace {

enum class Form { Text, Languages, Bag, Sequence, Date, Position };

struct OwnProperty {
    OwnKey key;
    const char* name;
    Form form = Form::Text;
};
constexpr OwnProperty s_own[] = {
    {OwnKey::DevelopSettings, "dpp"},
    {OwnKey::Caption, "caption"},
    {OwnKey::Date, "date"},
    {OwnKey::Author, "author"},
    {OwnKey::Rating, "rating"},
    {OwnKey::Tagged, "tagged"},
    {OwnKey::Notes, "notes"},
    {OwnKey::Keywords, "keywords", Form::Bag},
    {OwnKey::Categories, "categories"},
    {OwnKey::Edited, "edited"},
    {OwnKey::DevelopSettingsUsed, "dppUsed"},
    {PixelSumKey, "pixelSum"},
    {ShownPixelSumKey, "shownPixelSum"},
    {EditedMoveKey, "editedMove"},
    {OwnKey::Label, "label"},
    {OwnKey::Collections, "collections"},
    {OwnKey::Snapshots, "snapshots", Form::Sequence},
    {OwnKey::Regions, "regions"},
};
constexpr char OldDevelopSettings[] = "rpp"; // read when there are no newer ones

struct Property {
    uint32_t key; // of the IPTC field or the EXIF tag
    const char* nameSpace;
    const char* path;
    Form form = Form::Text;
};

constexpr uint32_t Dataset(uint32_t record, uint32_t dataset)
{
    return dataset * 65536 + record;
}

constexpr uint32_t ContactAddress = Dataset(99, 3);

#define CONTACT_INFO "CreatorContactInfo"
#define CONTACT CONTACT_INFO "/Iptc4xmpCore:"
constexpr Property s_iptc[] = {
    {Dataset(2, 5), XmpPacket::DublinCore, "title", Form::Languages},
    {Dataset(2, 10), XmpPacket::Photoshop, "Urgency"},
    {Dataset(2, 15), XmpPacket::Photoshop, "Category"},
    {Dataset(2, 20), XmpPacket::Photoshop, "SupplementalCategories", Form::Bag},
    {Dataset(2, 25), XmpPacket::DublinCore, "subject", Form::Bag},
    {Dataset(2, 40), XmpPacket::Photoshop, "Instructions"},
    {Dataset(2, 55), XmpPacket::Photoshop, "DateCreated", Form::Date},
    {Dataset(2, 80), XmpPacket::DublinCore, "creator", Form::Sequence},
    {Dataset(2, 85), XmpPacket::Photoshop, "AuthorsPosition"},
    {Dataset(2, 90), XmpPacket::Photoshop, "City"},
    {Dataset(2, 92), XmpPacket::IptcCore, "Location"},
    {Dataset(2, 95), XmpPacket::Photoshop, "State"},
    {Dataset(2, 100), XmpPacket::IptcCore, "CountryCode"},
    {Dataset(2, 101), XmpPacket::Photoshop, "Country"},
    {Dataset(2, 103), XmpPacket::Photoshop, "TransmissionReference"},
    {Dataset(2, 105), XmpPacket::Photoshop, "Headline"},
    {Dataset(2, 110), XmpPacket::Photoshop, "Credit"},
    {Dataset(2, 115), XmpPacket::Photoshop, "Source"},
    {Dataset(2, 116), XmpPacket::DublinCore, "rights", Form::Languages},
    {Dataset(2, 120), XmpPacket::DublinCore, "description", Form::Languages},
    {Dataset(2, 122), XmpPacket::Photoshop, "CaptionWriter"},
    {Dataset(2, 4), XmpPacket::IptcCore, "IntellectualGenre"},
    {Dataset(2, 12), XmpPacket::IptcCore, "SubjectCode", Form::Bag},
    {Dataset(99, 1), XmpPacket::IptcCore, "Scene", Form::Bag},
    {Dataset(99, 2), XmpPacket::Rights, "UsageTerms", Form::Languages},
    {ContactAddress, XmpPacket::IptcCore, CONTACT "CiAdrExtadr"},
    {Dataset(99, 4), XmpPacket::IptcCore, CONTACT "CiAdrCity"},
    {Dataset(99, 5), XmpPacket::IptcCore, CONTACT "CiAdrCtry"},
    {Dataset(99, 6), XmpPacket::IptcCore, CONTACT "CiEmailWork"},
    {Dataset(99, 7), XmpPacket::IptcCore, CONTACT "CiTelWork"},
    {Dataset(99, 8), XmpPacket::IptcCore, CONTACT "CiAdrPcode"},
    {Dataset(99, 9), XmpPacket::IptcCore, CONTACT "CiAdrRegion"},
    {Dataset(99, 10), XmpPacket::IptcCore, CONTACT "CiUrlWork"},
};

// Some programs write the whole contact as one text, which has no room for fields. It counts as the address.
QString ReadContactInOneText(const XmpPacket& packet)
{
    return packet.GetTexts(XmpPacket::IptcCore, CONTACT_INFO).join(u' ').trimmed();
}

void MakeRoomForContact(XmpPacket& packet)
{
    if (packet.IsStructure(XmpPacket::IptcCore, CONTACT_INFO))
        return;
    const QString contact = ReadContactInOneText(packet);
    packet.Remove(XmpPacket::IptcCore, CONTACT_INFO); // also an empty one
    if (!contact.isEmpty())
        packet.SetText(XmpPacket::IptcCore, CONTACT "CiAdrExtadr", contact);
}
#undef CONTACT

constexpr Property s_exif[] = {
    {ExifTag::ImageDescription, XmpPacket::DublinCore, "description", Form::Languages},
    {ExifTag::Make, XmpPacket::Tiff, "Make"},
    {ExifTag::Model, XmpPacket::Tiff, "Model"},
    {ExifTag::Orientation, XmpPacket::Tiff, "Orientation"},
    {ExifTag::DateTime, XmpPacket::Basic, "ModifyDate", Form::Date},
    {ExifTag::Artist, XmpPacket::DublinCore, "creator", Form::Sequence},
    {ExifTag::Copyright, XmpPacket::DublinCore, "rights", Form::Languages},
    {ExifTag::DateTimeOriginal, XmpPacket::Exif, "DateTimeOriginal", Form::Date},
    {ExifTag::DateTimeDigitized, XmpPacket::Basic, "CreateDate", Form::Date},
    {ExifTag::UserComment, XmpPacket::Exif, "UserComment", Form::Languages},
    {ExifTag::PixelXDimension, XmpPacket::Exif, "PixelXDimension"},
    {ExifTag::PixelYDimension, XmpPacket::Exif, "PixelYDimension"},
    {GpsTagBase + 2, XmpPacket::Exif, "GPSLatitude", Form::Position},
    {GpsTagBase + 4, XmpPacket::Exif, "GPSLongitude", Form::Position},
};

void SetTexts(XmpPacket& packet, const char* nameSpace, const char* path, Form form, QStringList texts)
{
    texts.removeAll(QString());
    if (texts.isEmpty()) {
        packet.Remove(nameSpace, path);
        return;
    }
    switch (form) {
    case Form::Languages:
        packet.SetStandardLanguage(nameSpace, path, texts.first());
        break;
    case Form::Bag:
        packet.SetTexts(nameSpace, path, texts, XmpPacket::ListKind::Unordered);
        break;
    case Form::Sequence:
        packet.SetTexts(nameSpace, path, texts, XmpPacket::ListKind::Ordered);
        break;
    default:
        packet.SetText(nameSpace, path, texts.first());
        break;
    }
}

constexpr auto AppliedWidth = "Regions/mwg-rs:AppliedToDimensions/stDim:w",
               AppliedHeight = "Regions/mwg-rs:AppliedToDimensions/stDim:h",
               AppliedUnit = "Regions/mwg-rs:AppliedToDimensions/stDim:unit", RegionList = "Regions/mwg-rs:RegionList";

QByteArray PathOfRegion(int number)
{
    return QByteArray(RegionList) + '[' + QByteArray::number(number) + ']';
}

QByteArray PathOfRegion(int number, const char* field)
{
    return PathOfRegion(number) + "/mwg-rs:" + field;
}

// Other programs mark things by their middle.
FaceRegion ReadForeignArea(const XmpPacket& packet, int number)
{
    const auto value = [&](const char* field) {
        return packet.GetText(XmpPacket::FaceRegions, PathOfRegion(number, field).constData()).toDouble();
    };
    FaceRegion region;
    region.width = value("Area/stArea:w");
    region.height = value("Area/stArea:h");
    region.x = value("Area/stArea:x") - region.width / 2;
    region.y = value("Area/stArea:y") - region.height / 2;
    return region;
}

void WriteForeignArea(XmpPacket& packet, int number, const FaceRegion& region)
{
    const auto set = [&](const char* field, double value) {
        packet.SetText(XmpPacket::FaceRegions, PathOfRegion(number, field).constData(), QString::number(value, 'f', 6));
    };
    set("Area/stArea:x", region.x + region.width / 2);
    set("Area/stArea:y", region.y + region.height / 2);
    if (region.width <= 0 || region.height <= 0) // a point
        return;
    set("Area/stArea:w", region.width);
    set("Area/stArea:h", region.height);
}

// Nothing for what isn't a face.
std::optional<FaceRegion> ReadForeignFace(const XmpPacket& packet, int number)
{
    const auto text = [&](const char* field) {
        return packet.GetText(XmpPacket::FaceRegions, PathOfRegion(number, field).constData());
    };
    const QString type = text("Type");
    if (!type.isEmpty() && type != u"Face")
        return {};
    FaceRegion region = ReadForeignArea(packet, number);
    region.name = text("Name");
    return region;
}

int CountForeignRegions(const XmpPacket& packet)
{
    int count = 0;
    while (packet.Has(XmpPacket::FaceRegions, PathOfRegion(count + 1).constData()))
        ++count;
    return count;
}

CRegions ReadOwnRegions(const XmpPacket& packet)
{
    return CRegions::Parse(packet.GetText(XmpPacket::Own, "regions"), CRegions::Kind::Own);
}

// Without the regions.
CRegions ReadAppliedSize(const XmpPacket& packet)
{
    CRegions regions;
    regions.appliedWidth = packet.GetText(XmpPacket::FaceRegions, AppliedWidth).toInt();
    regions.appliedHeight = packet.GetText(XmpPacket::FaceRegions, AppliedHeight).toInt();
    return regions;
}

void WriteAppliedSize(XmpPacket& packet, const CRegions& regions)
{
    packet.SetText(XmpPacket::FaceRegions, AppliedUnit, u"pixel"_s);
    packet.SetText(XmpPacket::FaceRegions, AppliedWidth, QString::number(regions.appliedWidth));
    packet.SetText(XmpPacket::FaceRegions, AppliedHeight, QString::number(regions.appliedHeight));
}

QString ReadForeignRegions(const XmpPacket& packet)
{
    CRegions regions = ReadAppliedSize(packet);
    for (int i = 1; i <= CountForeignRegions(packet); ++i)
        if (const auto region = ReadForeignFace(packet, i))
            regions.regions.push_back(*region);
    return regions.regions.empty() ? QString() : regions.ToText();
}

// Where the middle of one lies in the other, or in that part of it.
bool AreSameFace(const FaceRegion& one, const FaceRegion& other, double part = 1)
{
    return std::abs(2 * (one.x - other.x) + one.width - other.width) < part * std::max(one.width, other.width)
        && std::abs(2 * (one.y - other.y) + one.height - other.height) < part * std::max(one.height, other.height);
}

// Pets, bar codes and faces that only others know or name stay: they may have got their names since we looked.
void WriteForeignRegions(XmpPacket& packet, const CRegions& faces)
{
    constexpr int Denied = 3; // says who it isn't
    QStringList formerNames;
    for (const FaceRegion& face : ReadOwnRegions(packet).regions)
        if (!face.name.isEmpty() && face.state != Denied) // the others were never written for other programs
            formerNames << face.name;
    int count = CountForeignRegions(packet);
    for (int i = count; i > 0; --i) {
        const std::optional<FaceRegion> face = ReadForeignFace(packet, i);
        const bool isOurs = face
            && (formerNames.contains(face->name) || std::ranges::any_of(faces.regions, [&](const FaceRegion& one) {
                   return !one.name.isEmpty() && AreSameFace(one, *face);
               }));
        if (isOurs) {
            packet.Remove(XmpPacket::FaceRegions, PathOfRegion(i).constData());
            --count;
        }
    }
    const bool hasNames
        = std::ranges::any_of(faces.regions, [](const FaceRegion& face) { return !face.name.isEmpty(); });
    if (!hasNames) {
        if (count == 0)
            packet.Remove(XmpPacket::FaceRegions, "Regions");
        return;
    }
    const auto set = [&](const char* field, const QString& text) {
        packet.SetText(XmpPacket::FaceRegions, PathOfRegion(count, field).constData(), text);
    };
    WriteAppliedSize(packet, faces);
    for (const FaceRegion& face : faces.regions) {
        if (face.name.isEmpty())
            continue;
        packet.AddStructure(XmpPacket::FaceRegions, RegionList);
        ++count;
        set("Name", face.name);
        set("Type", u"Face"_s);
        WriteForeignArea(packet, count, face);
        set("Area/stArea:unit", u"normalized"_s);
    }
}

QStringList ReadTexts(const XmpPacket& packet, const Property& property)
{
    QStringList texts = packet.GetTexts(property.nameSpace, property.path);
    texts.removeAll(QString());
    return texts;
}

// "59,54.0000N" and "59,54,30N"
std::optional<GeoCoordinate> ReadPosition(const QString& text)
{
    GeoCoordinate position;
    const bool isNegative = text.endsWith(u'S') || text.endsWith(u'W');
    return position.ParseDMS(text, isNegative ? -1 : 1) ? std::optional(position) : std::nullopt;
}

QString WritePosition(const QString& dms, const QString& reference)
{
    GeoCoordinate position;
    if (!position.ParseDMS(dms))
        return {};
    // Counted in the last digit, so that 60 minutes never appear.
    const auto parts = std::llround(position.GetDegrees() * 60e6);
    return u"%1,%2%3"_s.arg(parts / 60'000'000)
        .arg(static_cast<double>(parts % 60'000'000) / 1e6, 0, 'f', 6)
        .arg(reference);
}

void SetProperty(XmpPacket& packet, const Property& property, const ExifMetadata& changes)
{
    const ExifMetadataItem* item = changes.FindItem(static_cast<uint16_t>(property.key));
    if (!item)
        return;
    QString text;
    if (!item->GetText(text))
        text.clear();
    else if (property.form == Form::Position)
        text = WritePosition(text, changes.GetText(static_cast<uint16_t>(item->tag - 1)));
    else if (property.form == Form::Date)
        text = FormatIsoDate(ParseMetadataDate(text));
    QStringList texts{text};
    if (property.form == Form::Sequence) { // EXIF has all creators in one text
        texts = text.split(u';');
        for (QString& each : texts)
            each = each.trimmed();
    }
    SetTexts(packet, property.nameSpace, property.path, property.form, texts);
}

} // namespace

OrvMetadata OwnFromXmp(const XmpPacket& packet)
{
    OrvMetadata own;
    for (const OwnProperty& property : s_own)
        if (packet.Has(XmpPacket::Own, property.name))
            own.Set(property.key, packet.GetTexts(XmpPacket::Own, property.name));
    if (!own.FindItem(OwnKey::DevelopSettings) && packet.Has(XmpPacket::Own, OldDevelopSettings))
        own.Set(OwnKey::DevelopSettings, packet.GetText(XmpPacket::Own, OldDevelopSettings));
    if (packet.Has(XmpPacket::FaceRegions, "Regions"))
        if (const QString regions = ReadForeignRegions(packet); !regions.isEmpty())
            own.Set(OwnKey::ForeignRegions, regions);
    return own;
}

void SetInXmp(XmpPacket& packet, const OrvMetadata& changes)
{
    if (const OrvMetadataItem* const item = changes.FindItem(OwnKey::ForeignRegions)) // looks at our old ones
        WriteForeignRegions(packet, CRegions::Parse(item->GetText(), CRegions::Kind::Foreign));
    for (const OrvMetadataItem& item : changes)
        for (const OwnProperty& property : s_own)
            if (property.key == item.key) {
                SetTexts(packet, XmpPacket::Own, property.name, property.form, item.texts);
                if (item.key == OwnKey::DevelopSettings)
                    packet.Remove(XmpPacket::Own, OldDevelopSettings);
            }
}

IptcMetadata IptcFromXmp(const XmpPacket& packet)
{
    IptcMetadata iptc;
    for (const Property& property : s_iptc)
        if (const QStringList texts = ReadTexts(packet, property); !texts.isEmpty()) {
            if (property.form == Form::Date)
                iptc.SetDate(Iptc::DateCreated, Iptc::TimeCreated, ParseMetadataDate(texts.first()));
            else
                iptc.Add({property.key, texts});
        }
    if (const QString contact = ReadContactInOneText(packet); !contact.isEmpty())
        iptc.Add({ContactAddress, {contact}});
    return iptc;
}

void SetInXmp(XmpPacket& packet, const IptcMetadata& changes)
{
    for (const IptcItem& item : changes)
        for (const Property& property : s_iptc)
            if (property.key == item.key) {
                if (QLatin1StringView(property.path).startsWith(QLatin1StringView(CONTACT_INFO)))
                    MakeRoomForContact(packet);
                const QString date = property.form == Form::Date
                    ? FormatIsoDate(changes.GetDate(Iptc::DateCreated, Iptc::TimeCreated))
                    : QString();
                SetTexts(packet, property.nameSpace, property.path, property.form,
                    property.form == Form::Date ? QStringList{date} : item.texts);
            }
}

ExifMetadata ExifFromXmp(const XmpPacket& packet)
{
    ExifMetadata exif;
    for (const Property& property : s_exif) {
        const QString text = property.form == Form::Sequence ? ReadTexts(packet, property).join(u"; "_s)
                                                             : packet.GetText(property.nameSpace, property.path);
        if (text.isEmpty())
            continue;
        const auto tag = static_cast<uint16_t>(property.key);
        if (property.form == Form::Position) {
            const auto position = ReadPosition(text);
            ExifMetadataItem item(tag, TiffType::Rational);
            if (!position || !item.SetFromText(position->FormatDMS()))
                continue;
            const bool isLatitude = tag == GpsTagBase + 2;
            const bool isNegative = position->GetSign() < 0;
            exif.Add(std::move(item));
            exif.Add(ExifMetadataItem::Text(static_cast<uint16_t>(tag - 1),
                isLatitude ? (isNegative ? u"S"_s : u"N"_s) : (isNegative ? u"W"_s : u"E"_s)));
        } else if (property.form == Form::Date) {
            exif.Add(ExifMetadataItem::Date(tag, ParseMetadataDate(text)));
        } else if (tag == ExifTag::Orientation) {
            exif.Add(ExifMetadataItem::Short(tag, text.toUShort()));
        } else if (tag == ExifTag::PixelXDimension || tag == ExifTag::PixelYDimension) {
            exif.Add(ExifMetadataItem::Long(tag, text.toUInt()));
        } else {
            exif.Add(ExifMetadataItem::Text(tag, text));
        }
    }
    return exif;
}

void SetInXmp(XmpPacket& packet, const ExifMetadata& changes)
{
    for (const Property& property : s_exif)
        SetProperty(packet, property, changes);
}

bool UpdateInXmp(XmpPacket& packet, const ExifMetadata& changes)
{
    bool changed = false;
    for (const Property& property : s_exif)
        if (property.nameSpace != XmpPacket::DublinCore && changes.FindItem(static_cast<uint16_t>(property.key))
            && packet.Has(property.nameSpace, property.path)) {
            SetProperty(packet, property, changes);
            changed = true;
        }
    return changed;
}

void RemoveRepeatedExif(XmpPacket& packet)
{
    for (const Property& property : s_exif)
        if (property.nameSpace != XmpPacket::DublinCore)
            packet.Remove(property.nameSpace, property.path);
}

// Who removes metadata doesn't want to be found by what other programs have added to the standard fields either: serial
// numbers, places, and copies of keywords and names.
void RemoveFromXmp(XmpPacket& packet, unsigned removal)
{
    static constexpr char ExifOfLenses[] = "http://ns.adobe.com/exif/1.0/aux/",
                          NewerExif[] = "http://cipa.jp/exif/1.0/",
                          ExifOfDrones[] = "http://www.dji.com/drone-dji/1.0/",
                          IptcExtension[] = "http://iptc.org/std/Iptc4xmpExt/2008-02-29/";
    static constexpr std::pair<const char*, const char*> copiesOfKeywords[]
        = {{"http://ns.adobe.com/lightroom/1.0/", "hierarchicalSubject"},
            {"http://www.digikam.org/ns/1.0/", "TagsList"}, {"http://ns.microsoft.com/photo/1.0/", "LastKeywordXMP"},
            {"http://ns.microsoft.com/photo/1.0", "LastKeywordXMP"}};
    const auto remove = [&packet](const auto& properties) {
        for (const Property& property : properties)
            packet.Remove(property.nameSpace, property.path);
    };
    if (removal & RemoveExif) {
        remove(s_exif);
        for (const char* const nameSpace : {XmpPacket::Tiff, XmpPacket::Exif, ExifOfLenses, NewerExif, ExifOfDrones})
            packet.RemoveNameSpace(nameSpace);
    }
    if (removal & RemoveIptc) {
        remove(s_iptc);
        for (const char* const nameSpace : {XmpPacket::IptcCore, IptcExtension})
            packet.RemoveNameSpace(nameSpace);
        for (const auto& [nameSpace, name] : copiesOfKeywords)
            packet.Remove(nameSpace, name);
    }
    for (const OwnProperty& property : s_own)
        if (removal & (property.key == OwnKey::Regions ? RemoveFaces : RemoveOwn))
            packet.Remove(XmpPacket::Own, property.name);
    if (removal & RemoveOwn)
        packet.Remove(XmpPacket::Own, OldDevelopSettings);
    if (removal & RemoveFaces) {
        packet.Remove(XmpPacket::FaceRegions, "Regions");
        packet.Remove(IptcExtension, "PersonInImage");
        packet.RemoveNameSpace("http://ns.microsoft.com/photo/1.2/"); // regions, too
    }
}

} // namespace orv

void TurnForeignRegions(CMetadataList& list, int exifOrientation, bool isWideNow)
{
    const auto item = std::dynamic_pointer_cast<const CXmpMetadataItem>(list.FindItem(MetadataKind::Xmp));
    std::optional<XmpPacket> packet = item && exifOrientation > 1 ? XmpPacket::Parse(item->Bytes()) : std::nullopt;
    const int count = packet ? orv::CountForeignRegions(*packet) : 0;
    if (count == 0)
        return;
    CRegions all = orv::ReadAppliedSize(*packet);
    const int width = all.appliedWidth, height = all.appliedHeight;
    if (exifOrientation > 4 && width != height && (width > height) == isWideNow)
        return; // some programs mark the upright picture
    for (int i = 1; i <= count; ++i)
        all.regions.push_back(orv::ReadForeignArea(*packet, i));
    all.Turn(exifOrientation);
    for (int i = 1; i <= count; ++i)
        orv::WriteForeignArea(*packet, i, all.regions[size_t(i) - 1]);
    if (all.IsValid())
        orv::WriteAppliedSize(*packet, all);
    list.Add(std::make_shared<CXmpMetadataItem>(packet->Serialize(), item->GetRank()));
}

void MoveRegions(CMetadataList& list, QSize before, QSize now, const RegionMove& move)
{
    const auto item = std::dynamic_pointer_cast<const CXmpMetadataItem>(list.FindItem(MetadataKind::Xmp));
    std::optional<XmpPacket> packet = item ? XmpPacket::Parse(item->Bytes()) : std::nullopt;
    if (!packet)
        return;
    const CRegions own = orv::ReadOwnRegions(*packet);
    int left = orv::CountForeignRegions(*packet);
    if (!own.IsValid() && left == 0)
        return;
    CRegions moved{.appliedWidth = now.width(), .appliedHeight = now.height()};
    if (own.IsValid() && own.HasShapeOf(before)) {
        for (FaceRegion region : own.regions)
            if (move(region))
                moved.regions.push_back(region);
        packet->SetText(XmpPacket::Own, "regions", moved.ToText());
    }
    constexpr double CameraMargin = 0.01; // of a camera file, others leave out a few rows that we show
    const CRegions applied = orv::ReadAppliedSize(*packet);
    if (left > 0 && (!applied.IsValid() || applied.HasShapeOf(before, CameraMargin))) {
        for (int i = left; i > 0; --i) {
            FaceRegion region = orv::ReadForeignArea(*packet, i);
            if (move(region)) {
                orv::WriteForeignArea(*packet, i, region);
                continue;
            }
            packet->Remove(XmpPacket::FaceRegions, orv::PathOfRegion(i).constData());
            --left;
        }
        if (left > 0)
            orv::WriteAppliedSize(*packet, moved);
        else
            packet->Remove(XmpPacket::FaceRegions, "Regions");
    }
    list.Add(std::make_shared<CXmpMetadataItem>(packet->Serialize(), item->GetRank()));
}

bool AddRegions(CMetadataList& list, const CMetadataList& others, QSize size, bool areNewer)
{
    const auto item = std::dynamic_pointer_cast<const CXmpMetadataItem>(list.FindItem(MetadataKind::Xmp)),
               other = std::dynamic_pointer_cast<const CXmpMetadataItem>(others.FindItem(MetadataKind::Xmp));
    std::optional<XmpPacket> packet = item ? XmpPacket::Parse(item->Bytes()) : XmpPacket();
    const std::optional<XmpPacket> from = other ? XmpPacket::Parse(other->Bytes()) : std::nullopt;
    if (!packet || !from || (orv::ReadOwnRegions(*from).regions.empty() && orv::CountForeignRegions(*from) == 0))
        return false;
    bool areNews = false;
    const auto isOfSize
        = [size](const CRegions& regions) { return QSize(regions.appliedWidth, regions.appliedHeight) == size; };
    const auto isIn = [](const std::vector<FaceRegion>& regions, const FaceRegion& region) {
        return std::ranges::any_of(
            regions, [&](const FaceRegion& one) { return one.name == region.name && orv::AreSameFace(one, region); });
    };
    const auto readForeign = [](const XmpPacket& of, int number) {
        FaceRegion region = orv::ReadForeignArea(of, number);
        region.name = of.GetText(XmpPacket::FaceRegions, orv::PathOfRegion(number, "Name").constData());
        return region;
    };
    const auto isRenamed = [&](const FaceRegion& old, const std::vector<FaceRegion>& now) {
        constexpr double SamePlace = 0.2; // heads may be close together
        return areNewer && !isIn(now, old) && std::ranges::any_of(now, [&](const FaceRegion& one) {
            return !one.name.isEmpty() && orv::AreSameFace(one, old, SamePlace);
        });
    };
    const CRegions added = orv::ReadOwnRegions(*from);
    CRegions own = orv::ReadOwnRegions(*packet);
    if (isOfSize(added) && (isOfSize(own) || !own.IsValid())) {
        std::erase_if(own.regions, [&](const FaceRegion& one) { return isRenamed(one, added.regions); });
        own.appliedWidth = size.width();
        own.appliedHeight = size.height();
        for (const FaceRegion& region : added.regions)
            if (!isIn(own.regions, region)) {
                own.regions.push_back(region);
                areNews = true;
            }
        if (!own.regions.empty())
            packet->SetText(XmpPacket::Own, "regions", own.ToText());
    }
    const CRegions applied = orv::ReadAppliedSize(*from);
    const auto readAll = [&](const XmpPacket& of) {
        std::vector<FaceRegion> all;
        for (int i = 1; i <= orv::CountForeignRegions(of); ++i)
            all.push_back(readForeign(of, i));
        return all;
    };
    const std::vector<FaceRegion> there = readAll(*packet), theirs = readAll(*from);
    if (isOfSize(applied) && (there.empty() || isOfSize(orv::ReadAppliedSize(*packet)))) {
        for (size_t i = there.size(); i > 0; --i)
            if (isRenamed(there[i - 1], theirs))
                packet->Remove(XmpPacket::FaceRegions, orv::PathOfRegion(int(i)).constData());
        for (size_t i = 0; i < theirs.size(); ++i)
            if (!isIn(there, theirs[i])) {
                orv::WriteAppliedSize(*packet, applied);
                packet->AddItem(XmpPacket::FaceRegions, orv::RegionList, *from, int(i) + 1);
                areNews = true;
            }
    }
    if (areNews)
        list.Add(std::make_shared<CXmpMetadataItem>(packet->Serialize(), (item ? item : other)->GetRank()));
    return areNews;
}
