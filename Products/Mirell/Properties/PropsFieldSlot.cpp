#include "Products/Mirell/Properties/PropsFieldSlot.h"

#include "Common/Utils/ResourceLibrary.h"

#include <algorithm>

using orv::TextId;

namespace {

constexpr int LongText = 3072;

struct Row {
    METADATA_TAG tag;
    PropsFieldSlot slot;
};
constexpr Row s_rows[] = {
    {MDSF_DB_KEYWORDS, {0, TextId(382, "Keywords of the catalog, separated by commas")}},
    {MDSF_EXIF_IMAGEDESCRIPTION, {LongText, 0}},
    {MDSF_EXIF_ARTIST, {255, 0}},
    {MDSF_EXIF_COPYRIGHT, {LongText, 0}},
    {MDSF_IPTC_OBJECTNAME, {LongText, TextId(380, "Short title of the picture")}},
    {MDSF_IPTC_EDITSTATUS, {64, 0}},
    {MDSF_IPTC_URGENCY, {1, 0}},
    {MDSF_IPTC_CATEGORY, {3, 0}},
    {MDSF_IPTC_FIXTUREINDENTIFIER, {32, 0}},
    {MDSF_IPTC_KEYWORDS, {0, TextId(365, "Keywords that describe the picture")}},
    {MDSF_IPTC_SPECIALINSTRUCTIONS, {LongText, TextId(370, "Special instructions for people who use")}},
    {MDSF_IPTC_ORIGINATINGPROGRAM, {32, 0}},
    {MDSF_IPTC_OBJECTCYCLE, {1, 0}},
    {MDSF_IPTC_BYLINE, {255, TextId(372, "Name of the person who took the picture")}},
    {MDSF_IPTC_BYLINETITLE, {255, TextId(373, "Job title of the person who took the picture")}},
    {MDSF_IPTC_CITY, {LongText, TextId(362, "City shown in the picture")}},
    {MDSF_IPTC_SUBLOCATION, {LongText, TextId(369, "Place within the city, such as a district")}},
    {MDSF_IPTC_PROVICESTATE, {LongText, TextId(366, "State or province shown in the picture")}},
    {MDSF_IPTC_PRIMARYCODELOCATION, {3, TextId(374, "Code of the country shown in the picture")}},
    {MDSF_IPTC_PRIMARYLOCATIONNAME, {LongText, TextId(375, "Country shown in the picture")}},
    {MDSF_IPTC_TRANSMISSIONREFERNCE, {LongText, TextId(376, "Name or number of the job that the picture")}},
    {MDSF_IPTC_HEADLINE, {LongText, TextId(363, "Headline: a short summary of what")}},
    {MDSF_IPTC_CREDIT, {LongText, TextId(371, "Person or organisation to name when")}},
    {MDSF_IPTC_SOURCE, {LongText, TextId(353, "Owner of the copyright, or where the picture")}},
    {MDSF_IPTC_COPYRIGHTNOTICE, {LongText, TextId(381, "Copyright notice, such as the year")}},
    {MDSF_IPTC_CAPTIONABSTRACT, {LongText, TextId(377, "Description of what the picture shows")}},
    {MDSF_IPTC_WRITEREDITOR, {255, TextId(378, "Name of the person who wrote the description")}},
    {MDSF_IPTC_INTELLECTUALGENRE, {LongText, TextId(364, "Kind of picture, such as “portrait” or “feature”")}},
    {MDSF_IPTC_SUBJECTCODE, {255, TextId(368, "Codes from the IPTC list of subjects")}},
    {MDSF_IPTC_SCENECODE, {255, TextId(367, "Codes from the IPTC list of scenes")}},
    {MDSF_IPTC_USAGETERMS, {LongText, TextId(379, "How the picture may be used")}},
    {MDSF_IPTC_CREATORCONTACTINFO_ADDRESS, {LongText, TextId(356, "Address of the creator")}},
    {MDSF_IPTC_CREATORCONTACTINFO_CITY, {LongText, TextId(354, "City of the creator")}},
    {MDSF_IPTC_CREATORCONTACTINFO_COUNTRY, {LongText, TextId(355, "Country of the creator")}},
    {MDSF_IPTC_CREATORCONTACTINFO_EMAILADDRESS, {LongText, TextId(357, "E-mail addresses of the creator, separated")}},
    {MDSF_IPTC_CREATORCONTACTINFO_PHONENUMBERS, {LongText, TextId(358, "Phone numbers of the creator, separated")}},
    {MDSF_IPTC_CREATORCONTACTINFO_POSTALCODE, {LongText, TextId(359, "Postcode of the creator")}},
    {MDSF_IPTC_CREATORCONTACTINFO_STATEPROVINCE, {LongText, TextId(360, "State or province of the creator")}},
    {MDSF_IPTC_CREATORCONTACTINFO_WEBURLS, {LongText, TextId(361, "Web addresses of the creator, separated")}},
};

} // namespace

PropsFieldSlot GetPropsFieldSlot(METADATA_TAG tag)
{
    const auto* row = std::lower_bound(std::begin(s_rows), std::end(s_rows), tag,
        [](const Row& one, METADATA_TAG wanted) { return one.tag < wanted; });
    return row != std::end(s_rows) && row->tag == tag ? row->slot : PropsFieldSlot();
}
