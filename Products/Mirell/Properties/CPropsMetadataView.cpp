#include "Products/Mirell/Properties/CPropsMetadataView.h"

#include "Common/Settings/COptions.h"
#include "Common/Utils/RegKey.h"
#include "Common/Utils/ResourceLibrary.h"

#include <algorithm>

using namespace Qt::StringLiterals;
using orv::RegKey;
using orv::Str;
using orv::TextId;

namespace {

enum : int { Standard = 344, ExifView = 345, IptcView = 346, CatalogView = 347 };

// Titles of the page's parts.
enum : int {
    File = TextId(18052, "File"),
    Camera = 306,
    Content = 304,
    Catalog = TextId(18063, "Catalog"),
    DateAndPlace = 305,
    Creator = 303,
    Rights = 309,
    Gps = 310,
    Description = 307,
    Status = 308,
    Technical = 312
};

const std::vector<METADATA_TAG>& StandardView()
{
    static const std::vector<METADATA_TAG> view{
        // Content
        MDSF_IPTC_OBJECTNAME,
        MDSF_IPTC_HEADLINE,
        MDSF_IPTC_CAPTIONABSTRACT,
        MDSF_IPTC_WRITEREDITOR,
        MDSF_IPTC_KEYWORDS,
        MDSF_IPTC_SUBJECTCODE,
        // Creator
        MDSF_IPTC_BYLINE,
        MDSF_IPTC_BYLINETITLE,
        MDSF_IPTC_CREATORCONTACTINFO_ADDRESS,
        MDSF_IPTC_CREATORCONTACTINFO_CITY,
        MDSF_IPTC_CREATORCONTACTINFO_STATEPROVINCE,
        MDSF_IPTC_CREATORCONTACTINFO_POSTALCODE,
        MDSF_IPTC_CREATORCONTACTINFO_COUNTRY,
        MDSF_IPTC_CREATORCONTACTINFO_PHONENUMBERS,
        MDSF_IPTC_CREATORCONTACTINFO_EMAILADDRESS,
        MDSF_IPTC_CREATORCONTACTINFO_WEBURLS,
        // Rights
        MDSF_IPTC_COPYRIGHTNOTICE,
        MDSF_IPTC_USAGETERMS,
        // Place
        MDSF_IPTC_INTELLECTUALGENRE,
        MDSF_IPTC_SCENECODE,
        MDSF_IPTC_SUBLOCATION,
        MDSF_IPTC_CITY,
        MDSF_IPTC_PROVICESTATE,
        MDSF_IPTC_PRIMARYLOCATIONNAME,
        MDSF_IPTC_PRIMARYCODELOCATION,
        // Status
        MDSF_IPTC_TRANSMISSIONREFERNCE,
        MDSF_IPTC_SPECIALINSTRUCTIONS,
        MDSF_IPTC_SOURCE,
        MDSF_IPTC_CREDIT,
        // Camera
        MDSF_EXIF_EXPOSURETIME,
        MDSF_EXIF_FNUMBER,
        MDSF_EXIF_ISOSPEEDRATINGS,
        MDSF_EXIF_EXPOSUREBIASVALUE,
        MDSF_EXIF_FOCALLENGTH,
        MDSF_EXIF_FLASH,
        MDSF_EXIF_EXPOSUREPROGRAM,
        MDSF_EXIF_METERINGMODE,
        MDSF_EXIF_MAKE,
        MDSF_EXIF_MODEL,
        MDSF_EXIF_LENSMODEL,
        MDSF_MAKERNOTE_WHITEBALANCE,
        MDSF_MAKERNOTE_FLASHEXPOSURECOMP,
        // Dates and position
        MDSF_EXIF_SOFTWARE,
        MDSF_EXIF_DATETIMEORIGINAL,
        MDSF_EXIF_DATETIMEDIGITIZED,
        MDSF_EXIF_GPSLATITUDE,
        MDSF_EXIF_GPSLATITUDEREF,
        MDSF_EXIF_GPSLONGITUDE,
        MDSF_EXIF_GPSLONGITUDEREF,
        // Catalog
        MDSF_DB_CAPTION,
        MDSF_DB_DATE,
        MDSF_DB_DATEADDED,
        MDSF_DB_AUTHOR,
        MDSF_DB_NOTES,
        MDSF_DB_KEYWORDS,
        MDSF_DB_LABEL,
    };
    return view;
}

// Fields that a view may show at all.
bool IsViewField(METADATA_TAG tag)
{
    const bool isCatalog = (tag >= MDSF_DB_AUTHOR && tag <= MDSF_DB_NOTES) || tag == MDSF_DB_KEYWORDS
        || tag == MDSF_DB_LABEL || tag == MDSF_DB_DATEADDED;
    return isCatalog || (tag >= MDSF_EXIF_COMMENT && tag <= MDSF_EXIF_FOCALLENGTH)
        || (tag >= MDSF_EXIF_USERCOMMENT && tag <= MDSF_EXIF_RELATEDSOUNDFILE)
        || (tag >= MDSF_EXIF_FLASHENERGY && tag <= MDSF_EXIF_GPSHPOSITIONINGERROR) || tag == MDSF_MAKERNOTE_WHITEBALANCE
        || tag == MDSF_MAKERNOTE_FLASHEXPOSURECOMP
        || (tag >= MDSF_IPTC_OBJECTNAME && tag <= MDSF_IPTC_CREATORCONTACTINFO_WEBURLS);
}

template<class Belongs>
std::vector<METADATA_TAG> GroupView(Belongs belongs)
{
    std::vector<METADATA_TAG> view;
    for (const FieldInfo& field : GetMetadataFields())
        if (IsViewField(field.tag) && belongs(field.tag))
            view.push_back(field.tag);
    return view;
}

RegKey ViewsKey(const QString& name = {})
{
    const QString path = QString::fromUtf16(orv::ApplicationKeyPath) + u"\\PropertiesPane\\Metadata\\Views"_s;
    return {orv::RegRoot::User, name.isEmpty() ? path : path + u'\\' + name};
}

std::vector<METADATA_TAG> LoadOwnView(const QString& name)
{
    const RegKey key = ViewsKey(name);
    std::vector<METADATA_TAG> view;
    const uint32_t count = std::min(key.GetDWORD(u"MetadataPaneInfoCount"_s, 0), uint32_t(2 * MetadataTagCount));
    for (uint32_t i = 0; i < count; ++i) {
        const QString row = u"Property%1"_s.arg(i, 4, 10, QChar(u'0'));
        const auto tag = static_cast<METADATA_TAG>(key.GetDWORD(row + u"Tag"_s, 0));
        if (!key.GetDWORD(row + u"IsTitle"_s, 0) && IsViewField(tag))
            view.push_back(tag);
    }
    return view;
}

} // namespace

QStringList CPropsMetadataView::GetViewNames()
{
    QStringList names{Str(Standard), Str(ExifView), Str(IptcView), Str(CatalogView)};
    for (const QString& name : ViewsKey().EnumSubKeys())
        if (!names.contains(name) && ViewsKey(name).GetDWORD(u"MetadataPaneInfoCount"_s, 0))
            names += name;
    return names;
}

QString CPropsMetadataView::GetCurrentViewName()
{
    const QString name = ViewsKey().GetString({}, Str(Standard));
    return GetViewNames().contains(name) ? name : Str(Standard);
}

void CPropsMetadataView::SetCurrentViewName(const QString& name)
{
    ViewsKey().SetString({}, name);
}

std::vector<METADATA_TAG> CPropsMetadataView::Load(const QString& name)
{
    if (name == Str(ExifView))
        return GroupView(IsExifField);
    if (name == Str(IptcView))
        return GroupView(IsIptcField);
    if (name == Str(CatalogView))
        return GroupView(IsCatalogField);
    std::vector<METADATA_TAG> view = name == Str(Standard) ? std::vector<METADATA_TAG>() : LoadOwnView(name);
    return view.empty() ? StandardView() : view;
}

int GetPropsGroupOf(METADATA_TAG tag)
{
    struct {
        METADATA_TAG first, last;
        int group;
    } constexpr ranges[] = {
        {4, 16, File}, {17, 45, Catalog}, {46, 55, File}, {529, 529, File},
        {89, 89, File}, // when a picture was taken is the first that people look for
        {61, 62, Camera}, {76, 78, Camera}, {80, 80, Camera}, {82, 87, Camera}, {96, 96, Camera}, {98, 99, Camera},
        {101, 102, Camera}, {129, 129, Camera}, {131, 132, Camera}, {134, 136, Camera}, {138, 138, Camera},
        {140, 145, Camera}, {489, 490, Camera}, {59, 60, Description}, {63, 63, Description}, {67, 69, Description},
        {75, 75, Description}, {90, 90, Description}, {105, 105, Description}, {147, 177, Gps}, {491, 491, Content},
        {494, 495, Content}, {497, 497, Content}, {511, 511, Content}, {515, 516, Content}, {518, 518, Content},
        {503, 504, Creator}, {521, 528, Creator}, {500, 500, DateAndPlace}, {505, 509, DateAndPlace},
        {517, 517, DateAndPlace}, {519, 519, DateAndPlace}, {514, 514, Rights}, {520, 520, Rights},
        {491, 528, Status}, // the rest of IPTC
    };
    for (const auto& [first, last, group] : ranges)
        if (tag >= first && tag <= last)
            return group;
    return Technical;
}

std::vector<PropsGroupInfo> GetPropsGroups()
{
    return {{File, true}, {Camera, true}, {Content, true}, {Catalog, true}, {Description, false}, {DateAndPlace, false},
        {Creator, false}, {Rights, false}, {Gps, false}, {Status, false}, {Technical, false}};
}
