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

enum : int { Standard = 344, ExifView = 345, IptcView = 346, CatalogView = 347, NewView = 348 };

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

// The order in which views show their fields, whatever the order in which somebody chose them.
const std::vector<METADATA_TAG>& DisplayOrder()
{
    static const std::vector<METADATA_TAG> order = [] {
        // A second number closes a range.
        constexpr std::pair<METADATA_TAG, METADATA_TAG> parts[] = {{491, 0}, {511, 0}, {515, 516}, {497, 0}, {518, 0},
            {494, 495}, {503, 504}, {521, 522}, {527, 0}, {526, 0}, {523, 0}, {525, 0}, {524, 0}, {528, 0}, {514, 0},
            {520, 0}, {500, 0}, {517, 0}, {519, 0}, {506, 0}, {505, 0}, {507, 0}, {509, 0}, {508, 0}, {510, 0},
            {499, 0}, {513, 0}, {512, 0}, {493, 0}, {498, 0}, {492, 0}, {502, 0}, {496, 0}, {501, 0}, {76, 77}, {80, 0},
            {82, 87}, {96, 0}, {102, 0}, {101, 0}, {78, 0}, {98, 0}, {138, 0}, {129, 0}, {99, 0}, {131, 132},
            {134, 136}, {61, 62}, {140, 145}, {489, 490}, {67, 68}, {89, 90}, {63, 0}, {60, 0}, {69, 0}, {75, 0},
            {105, 0}, {59, 0}, {148, 0}, {147, 0}, {150, 0}, {149, 0}, {151, 177}, {94, 95}, {125, 0}, {110, 0},
            {91, 92}, {127, 0}, {137, 0}, {130, 0}, {88, 0}, {121, 0}, {128, 0}, {123, 0}, {115, 0}, {109, 0}, {119, 0},
            {117, 118}, {133, 0}, {146, 0}, {139, 0}, {100, 0}, {97, 0}, {81, 0}, {111, 112}, {71, 0}, {74, 0},
            {113, 0}, {66, 0}, {124, 0}, {122, 0}, {93, 0}, {116, 0}, {79, 0}, {126, 0}, {120, 0}, {106, 0}, {108, 0},
            {107, 0}, {70, 0}, {64, 65}, {72, 73}, {19, 0}, {18, 0}, {36, 0}, {17, 0}, {20, 0}, {22, 0}, {31, 0}};
        std::vector<METADATA_TAG> fields;
        for (const auto& [first, last] : parts)
            for (METADATA_TAG tag = first; tag <= std::max(first, last); ++tag)
                fields.push_back(tag);
        return fields;
    }();
    return order;
}

template<class Belongs>
std::vector<METADATA_TAG> Filter(const std::vector<METADATA_TAG>& fields, Belongs belongs)
{
    std::vector<METADATA_TAG> view;
    std::ranges::copy_if(fields, std::back_inserter(view), belongs);
    return view;
}

QString ViewsPath()
{
    return QString::fromUtf16(orv::ApplicationKeyPath) + u"\\PropertiesPane\\Metadata\\Views"_s;
}

RegKey ViewsKey(const QString& name = {})
{
    return {orv::RegRoot::User, name.isEmpty() ? ViewsPath() : ViewsPath() + u'\\' + name};
}

const QString CountValue = u"MetadataPaneInfoCount"_s, NotesValue = u"ShowMakerNotes"_s;

QString RowValue(size_t index, const QString& what)
{
    return u"Property%1%2"_s.arg(index, 4, 10, QChar(u'0')).arg(what);
}

// Also one that shows nothing. The key may be there for other reasons.
bool IsStored(const QString& name)
{
    return ViewsKey(name).QueryValue(CountValue).has_value();
}

CPropsMetadataView LoadOwnView(const QString& name)
{
    const RegKey key = ViewsKey(name);
    CPropsMetadataView view{.fields = {}, .showsMakerNotes = key.GetDWORD(NotesValue, 1) != 0};
    const uint32_t count = std::min(key.GetDWORD(CountValue, 0), uint32_t(2 * MetadataTagCount));
    for (uint32_t i = 0; i < count; ++i) {
        const auto tag = static_cast<METADATA_TAG>(key.GetDWORD(RowValue(i, u"Tag"_s), 0));
        if (!key.GetDWORD(RowValue(i, u"IsTitle"_s), 0) && CPropsMetadataView::CanShow(tag))
            view.fields.push_back(tag);
    }
    return view;
}

} // namespace

bool CPropsMetadataView::CanShow(METADATA_TAG tag)
{
    return std::ranges::find(DisplayOrder(), tag) != DisplayOrder().end();
}

QStringList CPropsMetadataView::GetOwnViewNames()
{
    QStringList names;
    for (const QString& name : ViewsKey().EnumSubKeys())
        if (!IsReservedName(name) && IsStored(name))
            names += name;
    return names;
}

QStringList CPropsMetadataView::GetViewNames()
{
    return QStringList{Str(Standard), Str(ExifView), Str(IptcView), Str(CatalogView)} + GetOwnViewNames();
}

bool CPropsMetadataView::IsReservedName(const QString& name)
{
    return std::ranges::any_of(std::initializer_list<int>{Standard, ExifView, IptcView, CatalogView, NewView},
        [&](int text) { return name.compare(Str(text), Qt::CaseInsensitive) == 0; });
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

CPropsMetadataView CPropsMetadataView::Load(const QString& name)
{
    if (name == Str(ExifView))
        return {Filter(DisplayOrder(), IsExifField), true};
    if (name == Str(IptcView))
        return {Filter(DisplayOrder(), IsIptcField), false};
    if (name == Str(CatalogView))
        return {Filter(DisplayOrder(), IsCatalogField), false};
    return name != Str(Standard) && IsStored(name) ? LoadOwnView(name) : CPropsMetadataView{StandardView(), true};
}

bool CPropsMetadataView::Save(const QString& name) const
{
    if (name.isEmpty() || name.contains(u'\\') || IsReservedName(name))
        return false;
    orv::CRegistryTransaction together;
    const RegKey key = ViewsKey(name);
    const auto shown
        = Filter(DisplayOrder(), [this](METADATA_TAG tag) { return std::ranges::find(fields, tag) != fields.end(); });
    key.SetDWORD(NotesValue, showsMakerNotes);
    key.SetDWORD(CountValue, uint32_t(shown.size()));
    for (size_t i = 0; i < shown.size(); ++i) {
        key.SetDWORD(RowValue(i, u"IsTitle"_s), 0);
        key.SetDWORD(RowValue(i, u"Tag"_s), uint32_t(shown[i]));
        key.SetDWORD(RowValue(i, u"Group"_s), uint32_t(GetFieldInfo(shown[i]).group));
    }
    return together.Commit() == orv::RegResult::Done;
}

bool CPropsMetadataView::Remove(const QString& name)
{
    return !name.isEmpty() && orv::DeleteRegistryTree({orv::RegRoot::User, ViewsPath()}, name) == orv::RegResult::Done;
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
