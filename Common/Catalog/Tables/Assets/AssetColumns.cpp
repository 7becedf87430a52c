#include "Common/Catalog/Tables/Assets/AssetColumns.h"

#include "Common/Catalog/Tables/FieldAccess.h"

namespace {

template<auto Member>
constexpr AssetColumn Fixed(const char* name, AssetField::Mask bit)
{
    return {name, bit, [](xbase::Field4& field, CDBAssetRec& asset) { ReadField(field, asset.*Member); },
        [](xbase::Field4& field, const CDBAssetRec& asset) { WriteField(field, asset.*Member); }};
}

constexpr AssetColumn s_columns[] = {
    Fixed<&CDBAssetRec::FILE_TP_ID>("FILE_TP_ID", AssetField::FILE_TP_ID),
    Fixed<&CDBAssetRec::FOLDER_ID>("FOLDER_ID", AssetField::FOLDER_ID),
    Fixed<&CDBAssetRec::NAME>("NAME", AssetField::NAME),
    Fixed<&CDBAssetRec::CRC>("CRC", AssetField::CRC),
    Fixed<&CDBAssetRec::SORT_ORDER>("SORT_ORDER", AssetField::SORT_ORDER),
    Fixed<&CDBAssetRec::ISREADONLY>("ISREADONLY", AssetField::ISREADONLY),
    Fixed<&CDBAssetRec::ISHIDDEN>("ISHIDDEN", AssetField::ISHIDDEN),
    Fixed<&CDBAssetRec::HASASAUDIO>("HASASAUDIO", AssetField::HASASAUDIO),
    Fixed<&CDBAssetRec::HASEMCPROF>("HASEMCPROF", AssetField::HASEMCPROF),
    Fixed<&CDBAssetRec::ATTRS>("ATTRS", AssetField::ATTRS),
    Fixed<&CDBAssetRec::FTMODIFIED>("FTMODIFIED", AssetField::FTMODIFIED),
    Fixed<&CDBAssetRec::FTCREATED>("FTCREATED", AssetField::FTCREATED),
    Fixed<&CDBAssetRec::FTACCESSED>("FTACCESSED", AssetField::FTACCESSED),
    Fixed<&CDBAssetRec::ORVDATE>("ORVDATE", AssetField::ORVDATE),
    Fixed<&CDBAssetRec::EXIFDATE>("EXIFDATE", AssetField::EXIFDATE),
    Fixed<&CDBAssetRec::LMTSCNCMPL>("LMTSCNCMPL", AssetField::LMTSCNCMPL),
    Fixed<&CDBAssetRec::SIZE>("SIZE", AssetField::SIZE),
    Fixed<&CDBAssetRec::WIDTH>("WIDTH", AssetField::WIDTH),
    Fixed<&CDBAssetRec::HEIGHT>("HEIGHT", AssetField::HEIGHT),
    Fixed<&CDBAssetRec::BPP>("BPP", AssetField::BPP),
    Fixed<&CDBAssetRec::NUM_PAGES>("NUM_PAGES", AssetField::NUM_PAGES),
    Fixed<&CDBAssetRec::IMAGE_TYPE>("IMAGE_TYPE", AssetField::IMAGE_TYPE),
    Fixed<&CDBAssetRec::CAPTION>("CAPTION", AssetField::CAPTION),
    Fixed<&CDBAssetRec::AUTHOR>("AUTHOR", AssetField::AUTHOR),
    Fixed<&CDBAssetRec::NOTES>("NOTES", AssetField::NOTES),
    Fixed<&CDBAssetRec::RATING>("RATING", AssetField::RATING),
    Fixed<&CDBAssetRec::HASEXIFSCN>("HASEXIFSCN", AssetField::HASEXIFSCN),
    Fixed<&CDBAssetRec::RECCREDATE>("RECCREDATE", AssetField::RECCREDATE),
    Fixed<&CDBAssetRec::RAWDATE>("RAWDATE", AssetField::RAWDATE),
    Fixed<&CDBAssetRec::RPP>("RPP", AssetField::RPP),
    Fixed<&CDBAssetRec::RPPUSED>("RPPUSED", AssetField::RPPUSED),
    Fixed<&CDBAssetRec::ISTHMBROT>("ISTHMBROT", AssetField::ISTHMBROT),
    Fixed<&CDBAssetRec::ORVDBUPOFF>("ORVDBUPOFF", AssetField::ORVDBUPOFF),
    Fixed<&CDBAssetRec::HASORVDBSC>("HASORVDBSC", AssetField::HASORVDBSC),
    Fixed<&CDBAssetRec::IMGEDITED>("IMGEDITED", AssetField::IMGEDITED),
    Fixed<&CDBAssetRec::DEVELOPED>("DEVELOPED", AssetField::DEVELOPED),
    Fixed<&CDBAssetRec::ORVONLINE>("ORVONLINE", AssetField::ORVONLINE),
    Fixed<&CDBAssetRec::ORVDBLMT>("ORVDBLMT", AssetField::ORVDBLMT),
    Fixed<&CDBAssetRec::MDDIRTY>("MDDIRTY", AssetField::MDDIRTY),
    Fixed<&CDBAssetRec::LABEL>("LABEL", AssetField::LABEL),
    Fixed<&CDBAssetRec::GEOLUNDONE>("GEOLUNDONE", AssetField::GEOLUNDONE),
    Fixed<&CDBAssetRec::SNAPSHOTS>("SNAPSHOTS", AssetField::SNAPSHOTS),
    Fixed<&CDBAssetRec::ISORPHAN>("ISORPHAN", AssetField::ISORPHAN),
    Fixed<&CDBAssetRec::ISREMOTE>("ISREMOTE", AssetField::ISREMOTE),
    Fixed<&CDBAssetRec::LMTFACESCN>("LMTFACESCN", AssetField::LMTFACESCN),
    Fixed<&CDBAssetRec::FACEEBDPD>("FACEEBDPD", AssetField::FACEEBDPD),
    Fixed<&CDBAssetRec::RSVDBOOL1>("RSVDBOOL1", AssetField::RSVDBOOL1),
    Fixed<&CDBAssetRec::RSVDBOOL2>("RSVDBOOL2", AssetField::RSVDBOOL2),
    Fixed<&CDBAssetRec::RSVDBOOL3>("RSVDBOOL3", AssetField::RSVDBOOL3),
    Fixed<&CDBAssetRec::RSVDMEMO1>("RSVDMEMO1", AssetField::RSVDMEMO1),
    Fixed<&CDBAssetRec::RSVDINT1>("RSVDINT1", AssetField::RSVDINT1),
    Fixed<&CDBAssetRec::RSVDINT2>("RSVDINT2", AssetField::RSVDINT2),
    Fixed<&CDBAssetRec::RSVDINT3>("RSVDINT3", AssetField::RSVDINT3),
    // Stored as 1 or 0, unlike the other flags
    {"TAGGED", AssetField::TAGGED,
        [](xbase::Field4& field, CDBAssetRec& asset) { asset.TAGGED = ToTriState(field.asInt() == 1); },
        [](xbase::Field4& field, const CDBAssetRec& asset) { field.assignLong(asset.TAGGED == TriState::Yes); }},
};

} // namespace

std::span<const AssetColumn> AssetColumns()
{
    return s_columns;
}
