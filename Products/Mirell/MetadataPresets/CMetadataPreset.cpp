#include "Products/Mirell/MetadataPresets/CMetadataPreset.h"

#include "Common/Metadata/CMetadataFieldDefn.h"
#include "Common/Metadata/XmpPacket.h"
#include "Common/Settings/COptions.h"
#include "Common/Utils/RegKey.h"

#include <bit>

using namespace Qt::StringLiterals;
using orv::FileTime;

namespace {

using enum CMetadataPreset::Field::Kind;

constexpr CMetadataPreset::Field Fields[] = {
    {Choice, "IptcCategory", MDSF_IPTC_CATEGORY},
    {Choice, "IptcUrgency", MDSF_IPTC_URGENCY},
    {Text, "IptcByline", MDSF_IPTC_BYLINE, 255},
    {Text, "IptcBylineTitle", MDSF_IPTC_BYLINETITLE, 255},
    {Text, "IptcCreatorAddress", MDSF_IPTC_CREATORCONTACTINFO_ADDRESS, 3072},
    {Text, "IptcCreatorCity", MDSF_IPTC_CREATORCONTACTINFO_CITY, 3072},
    {Text, "IptcCreatorStateProvince", MDSF_IPTC_CREATORCONTACTINFO_STATEPROVINCE, 3072},
    {Text, "IptcCreatorPostalCode", MDSF_IPTC_CREATORCONTACTINFO_POSTALCODE, 3072},
    {Text, "IptcCreatorCountry", MDSF_IPTC_CREATORCONTACTINFO_COUNTRY, 3072},
    {Text, "IptcCreatorPhones", MDSF_IPTC_CREATORCONTACTINFO_PHONENUMBERS, 3072},
    {Text, "IptcCreatorEmails", MDSF_IPTC_CREATORCONTACTINFO_EMAILADDRESS, 3072},
    {Text, "IptcCreatorWebURLs", MDSF_IPTC_CREATORCONTACTINFO_WEBURLS, 3072},
    {Text, "IptcObjectName", MDSF_IPTC_OBJECTNAME, 3072},
    {Text, "IptcHeadline", MDSF_IPTC_HEADLINE, 3072},
    {Text, "IptcCaption", MDSF_IPTC_CAPTIONABSTRACT, 3072},
    {Text, "IptcWriter", MDSF_IPTC_WRITEREDITOR, 255},
    {Text, "IptcSubjectCode", MDSF_IPTC_SUBJECTCODE, 255},
    {Date, "IptcDateCreated", MDSF_IPTC_DATETIMECREATED},
    {Text, "IptcIntellectualGenre", MDSF_IPTC_INTELLECTUALGENRE, 3072},
    {Text, "IptcSceneCode", MDSF_IPTC_SCENECODE, 255},
    {Text, "IptcSublocation", MDSF_IPTC_SUBLOCATION, 3072},
    {Text, "IptcCity", MDSF_IPTC_CITY, 3072},
    {Text, "IptcProvinceState", MDSF_IPTC_PROVICESTATE, 3072},
    {Text, "IptcCountryName", MDSF_IPTC_PRIMARYLOCATIONNAME, 3072},
    {Text, "IptcCountryCode", MDSF_IPTC_PRIMARYCODELOCATION, 3},
    {Text, "IptcKeywords", MDSF_IPTC_KEYWORDS},
    {Text, "IptcOriginalTransmission", MDSF_IPTC_TRANSMISSIONREFERNCE, 3072},
    {Text, "IptcInstructions", MDSF_IPTC_SPECIALINSTRUCTIONS, 3072},
    {Text, "IptcSource", MDSF_IPTC_SOURCE, 3072},
    {Text, "IptcCredit", MDSF_IPTC_CREDIT, 3072},
    {Text, "IptcCopyrightNotice", MDSF_IPTC_COPYRIGHTNOTICE, 3072},
    {Text, "IptcRightsUsageTerms", MDSF_IPTC_USAGETERMS, 3072},
    {Text, "IptcSupplementalCategories", MDSF_IPTC_SUPPLEMENTALCATEGORIES},
    {Text, "IptcEditStatus", MDSF_IPTC_EDITSTATUS, 64},
    {Text, "IptcFixtureIdentifier", MDSF_IPTC_FIXTUREINDENTIFIER, 32},
    {Text, "IptcOriginatingProgram", MDSF_IPTC_ORIGINATINGPROGRAM, 32},
    {Choice, "IptcObjectCycle", MDSF_IPTC_OBJECTCYCLE},
    {Date, "IptcReleaseDate", MDSF_IPTC_RELEASEDATETIME},
    {Text, "Caption", MDSF_DB_CAPTION},
    {Date, "DBDateTime", MDSF_DB_DATE},
    {Text, "DBAuthor", MDSF_DB_AUTHOR},
    {Text, "Notes", MDSF_DB_NOTES},
    {Text, "Keywords", MDSF_DB_KEYWORDS},
    {Text, "Label", MDSF_DB_LABEL},
};

QString GetPresetsKey()
{
    return QString::fromUtf16(orv::ApplicationKeyPath) + uR"(\BatchSetMetadata\Templates)"_s;
}

orv::RegKey KeyOf(const QString& name)
{
    return {orv::RegRoot::User, name.isEmpty() ? GetPresetsKey() : GetPresetsKey() + u'\\' + name};
}

QString ValueName(const CMetadataPreset::Field& field)
{
    return u"BatchSetMetadata"_s + QLatin1StringView(field.name);
}

QByteArray PartOf(const char* name, const char* part)
{
    return QByteArray(name) + "/mirellmp:" + part;
}

// Two halves of 32 bits: "30870304 - 3245166592".
FileTime ParseHalves(const QString& text)
{
    const qsizetype hyphen = text.indexOf(u'-');
    return hyphen < 0
        ? FileTime::None
        : FileTime(uint64_t(text.left(hyphen).trimmed().toUInt()) << 32 | text.sliced(hyphen + 1).trimmed().toUInt());
}

} // namespace

std::span<const CMetadataPreset::Field> CMetadataPreset::GetFields()
{
    return Fields;
}

CMetadataPreset::CMetadataPreset()
    : values(std::size(Fields))
{
}

std::optional<CMetadataPreset> CMetadataPreset::FromDocument(const QByteArray& document)
{
    return FromDocument(document, {});
}

std::optional<CMetadataPreset> CMetadataPreset::FromDocument(const QByteArray& document, const CMetadataPreset& base)
{
    const auto packet = XmpPacket::Parse(document);
    if (!packet || !packet->HasNameSpace(XmpPacket::OwnPreset))
        return {};
    CMetadataPreset preset = base;
    for (size_t i = 0; i < std::size(Fields); ++i) {
        const char* const name = Fields[i].name;
        Value& value = preset.values[i];
        if (Fields[i].kind == Choice)
            value = {};
        if (Fields[i].kind == Date) {
            const QString enabled = packet->GetText(XmpPacket::OwnPreset, PartOf(name, "Enabled"));
            value.isDated = !enabled.isEmpty() && !enabled.startsWith(u'0');
            value.date = ParseHalves(packet->GetText(XmpPacket::OwnPreset, PartOf(name, "Value")));
        } else if (packet->Has(XmpPacket::OwnPreset, name)) {
            value.text = packet->GetText(XmpPacket::OwnPreset, name);
        }
    }
    return preset;
}

QByteArray CMetadataPreset::ToDocument() const
{
    XmpPacket packet;
    for (size_t i = 0; i < std::size(Fields); ++i) {
        const char* const name = Fields[i].name;
        const Value& value = values[i];
        if (Fields[i].kind != Date) {
            packet.SetText(XmpPacket::OwnPreset, name, value.text);
            continue;
        }
        packet.SetText(XmpPacket::OwnPreset, PartOf(name, "Enabled"), QString::number(value.isDated));
        if (value.isDated)
            packet.SetText(XmpPacket::OwnPreset, PartOf(name, "Value"),
                u"%1 - %2"_s.arg(uint64_t(value.date) >> 32).arg(uint32_t(value.date)));
    }
    return packet.Serialize();
}

QStringList CMetadataPresets::GetNames()
{
    return KeyOf({}).EnumSubKeys();
}

CMetadataPreset CMetadataPresets::Load(const QString& name)
{
    const orv::RegKey key = KeyOf(name);
    CMetadataPreset preset;
    for (size_t i = 0; i < std::size(Fields); ++i) {
        CMetadataPreset::Value& value = preset.values[i];
        if (Fields[i].kind == Date) {
            orv::RegKey own;
            own.OpenSubKey(key, ValueName(Fields[i]));
            value.isDated = own.GetDWORD(u"Enabled"_s, 0) != 0;
            value.date = FileTime(own.GetQWORD(u"Value"_s));
            continue;
        }
        constexpr uint32_t none = ~0U;
        const uint32_t place = Fields[i].kind == Choice ? key.GetDWORD(ValueName(Fields[i]), none) : none;
        if (place == none) {
            value.text = key.GetString(ValueName(Fields[i]), value.text);
        } else { // a template has a place in the list, where "leave it" and "clear it" follow
            const auto items = CMetadataFieldDefn::GetBuiltIn(Fields[i].tag).GetLookupItems();
            if (place < items.size())
                value.text = items[place].VALUE;
            else if (place == items.size() + 1)
                value.text.clear();
        }
    }
    return preset;
}

bool CMetadataPresets::Save(const QString& name, const CMetadataPreset& preset)
{
    if (name.trimmed().isEmpty() || name.contains(u'\\'))
        return false;
    orv::CRegistryTransaction together;
    const orv::RegKey key = KeyOf(name);
    for (size_t i = 0; i < std::size(Fields); ++i) {
        const CMetadataPreset::Value& value = preset.values[i];
        if (Fields[i].kind != Date) {
            key.SetString(ValueName(Fields[i]), value.text);
            continue;
        }
        orv::RegKey own;
        own.OpenSubKey(key, ValueName(Fields[i]));
        const auto bytes = std::bit_cast<std::array<char, sizeof(FileTime)>>(value.date);
        own.SetDWORD(u"Enabled"_s, value.isDated);
        own.SetBinary(u"Value"_s, QByteArrayView(bytes));
    }
    return together.Commit() == orv::RegResult::Done;
}

bool CMetadataPresets::Remove(const QString& name)
{
    return !name.isEmpty()
        && orv::DeleteRegistryTree({orv::RegRoot::User, GetPresetsKey()}, name) == orv::RegResult::Done;
}

QString CMetadataPresets::GetDefault()
{
    return KeyOf({}).GetString({}, {});
}

void CMetadataPresets::SetDefault(const QString& name)
{
    KeyOf({}).SetString({}, name);
}
