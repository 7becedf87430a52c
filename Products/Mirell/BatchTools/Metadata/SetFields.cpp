#include "Products/Mirell/BatchTools/Metadata/SetFields.h"

#include "Common/Utils/ResourceLibrary.h"

#include <algorithm>

using namespace Qt::StringLiterals;

namespace {

using enum SetField::Kind;
using enum SetField::Page;

// clang-format off
constexpr SetField Fields[] = {
    {"BatchSetMetadataCaption", MDSF_DB_CAPTION, Text, Catalog},
    {"BatchSetMetadataDBAuthor", MDSF_DB_AUTHOR, Text, Catalog},
    {"BatchSetMetadataNotes", MDSF_DB_NOTES, Text, Catalog},
    {"BatchSetMetadataKeywords", MDSF_DB_KEYWORDS, List, Catalog},
    {"BatchSetMetadataDBRating", MDSF_DB_RATING, Choice, Catalog},
    {"BatchSetMetadataDBDateTime", MDSF_DB_DATE, Date, Catalog},
    {"BatchSetMetadataCategories", MDSF_DB_CATEGORIES, Categories, Catalog},

    {"BatchSetMetadataImageDescription", MDSF_EXIF_IMAGEDESCRIPTION, Text, Exif},
    {"BatchSetMetadataArtist", MDSF_EXIF_ARTIST, Text, Exif},
    {"BatchSetMetadataCopyright", MDSF_EXIF_COPYRIGHT, Text, Exif},
    {"BatchSetMetadataUserComment", MDSF_EXIF_USERCOMMENT, Text, Exif},
    {"BatchSetMetadataMake", MDSF_EXIF_MAKE, Text, Exif},
    {"BatchSetMetadataModel", MDSF_EXIF_MODEL, Text, Exif},
    {"BatchSetMetadataPixelX", MDSF_EXIF_PIXELXDIMENSION, Number, Exif},
    {"BatchSetMetadataPixelY", MDSF_EXIF_PIXELYDIMENSION, Number, Exif},
    {"BatchSetMetadataDateTime", MDSF_EXIF_DATETIME, Date, Exif},
    {"BatchSetMetadataDateTimeOriginal", MDSF_EXIF_DATETIMEORIGINAL, Date, Exif},
    {"BatchSetMetadataDateTimeDigitized", MDSF_EXIF_DATETIMEDIGITIZED, Date, Exif},

    {"BatchSetMetadataIptcCaption", MDSF_IPTC_CAPTIONABSTRACT, Text, IptcContent, 2000},
    {"BatchSetMetadataIptcWriter", MDSF_IPTC_WRITEREDITOR, Text, IptcContent, 32},
    {"BatchSetMetadataIptcHeadline", MDSF_IPTC_HEADLINE, Text, IptcContent, 256},
    {"BatchSetMetadataIptcInstructions", MDSF_IPTC_SPECIALINSTRUCTIONS, Text, IptcContent, 256},
    {"BatchSetMetadataIptcKeywords", MDSF_IPTC_KEYWORDS, List, IptcKeywords},
    {"BatchSetMetadataIptcSupplementalCategories", MDSF_IPTC_SUPPLEMENTALCATEGORIES, List, IptcKeywords},
    {"BatchSetMetadataIptcCategory", MDSF_IPTC_CATEGORY, Choice, IptcKeywords},
    {"BatchSetMetadataIptcUrgency", MDSF_IPTC_URGENCY, Choice, IptcKeywords},
    {"BatchSetMetadataIptcCopyrightNotice", MDSF_IPTC_COPYRIGHTNOTICE, Text, IptcCredit, 128},
    {"BatchSetMetadataIptcByline", MDSF_IPTC_BYLINE, Text, IptcCredit, 32},
    {"BatchSetMetadataIptcBylineTitle", MDSF_IPTC_BYLINETITLE, Text, IptcCredit, 32},
    {"BatchSetMetadataIptcCredit", MDSF_IPTC_CREDIT, Text, IptcCredit, 32},
    {"BatchSetMetadataIptcSource", MDSF_IPTC_SOURCE, Text, IptcCredit, 32},
    {"BatchSetMetadataIptcObjectName", MDSF_IPTC_OBJECTNAME, Text, IptcOther, 64},
    {"BatchSetMetadataIptcCity", MDSF_IPTC_CITY, Text, IptcOther, 32},
    {"BatchSetMetadataIptcSublocation", MDSF_IPTC_SUBLOCATION, Text, IptcOther, 32},
    {"BatchSetMetadataIptcProvinceState", MDSF_IPTC_PROVICESTATE, Text, IptcOther, 32},
    {"BatchSetMetadataIptcCountryName", MDSF_IPTC_PRIMARYLOCATIONNAME, Text, IptcOther, 64},
    {"BatchSetMetadataIptcCountryCode", MDSF_IPTC_PRIMARYCODELOCATION, Text, IptcOther, 3},
    {"BatchSetMetadataIptcOriginalTransmission", MDSF_IPTC_TRANSMISSIONREFERNCE, Text, IptcOther, 32},
    {"BatchSetMetadataIptcEditStatus", MDSF_IPTC_EDITSTATUS, Text, IptcOther, 64},
    {"BatchSetMetadataIptcFixtureIdentifier", MDSF_IPTC_FIXTUREINDENTIFIER, Text, IptcOther, 32},
    {"BatchSetMetadataIptcOriginatingProgram", MDSF_IPTC_ORIGINATINGPROGRAM, Text, IptcOther, 32},
    {"BatchSetMetadataIptcObjectCycle", MDSF_IPTC_OBJECTCYCLE, Choice, IptcOther},
    {"BatchSetMetadataIptcDateCreated", MDSF_IPTC_DATETIMECREATED, Date, IptcOther},
    {"BatchSetMetadataIptcReleaseDate", MDSF_IPTC_RELEASEDATETIME, Date, IptcOther},
};
// clang-format on

// Numbers and lists whose places mean nothing to another field: what a camera measured, flags, sizes.
constexpr METADATA_TAG NoSourceOfChoices[] = {110, 133, 134, 131, 78, 73, 138, 114, 100, 99, 66, 123, 147, 149, 151,
    155, 156, 158, 160, 162, 165, 167, 169, 171, 51, 48, 46, 49, 47, 50, 63, 80, 101, 119, 122, 124, 127, 128, 129, 132,
    135, 136, 178, 189, 190, 192, 193, 194, 195, 196, 197, 198, 199, 200, 201};

} // namespace

std::span<const SetField> GetSetFields()
{
    return Fields;
}

QString SetField::GetDisplayName() const
{
    const FieldInfo& info = GetFieldInfo(tag);
    // The sub-groups of EXIF and IPTC would say more than anybody wants to read here.
    const int group = page == Catalog ? 2 : page == Exif ? 4 : 24;
    const auto groups = GetMetadataGroups();
    const auto found = std::ranges::find(groups, group, &FieldGroupInfo::group);
    return u"%1: %2"_s.arg(found == groups.end() ? QString() : orv::Str(found->text), orv::Str(info.text));
}

bool SetField::TakesFrom(const FieldInfo& other) const
{
    if (other.tag == tag)
        return false;
    switch (kind) {
    case Number:
        return other.kind == FieldKind::Integer;
    case Date:
        return other.kind == FieldKind::DateTime;
    case Choice:
        return (other.kind == FieldKind::Integer || other.kind == FieldKind::SingleLookupList)
            && std::ranges::count(NoSourceOfChoices, other.tag) == 0;
    default:
        return false;
    }
}
