#include "Common/Catalog/Convert/OldFormats.h"

#include "Common/Platform/FileName.h"
#include "Common/Utils/PathUtils.h"

#include <algorithm>

namespace {

using enum OldFormat::Texts;
using enum OldFormat::FieldIDs;
using enum OldFormat::ReadAgain;
using enum OldTable::Loss;
constexpr int Always = OldTable::Always;

// clang-format off
constexpr OldFormat s_formats[] = {
    {"CDB6XConverter",         0,  0, CodePage,    Others,         0,     AllPictures, true},
    {"CDB70Converter",         1,  0, CodePage,    Others,         16871, AllPictures},
    {"CDB80Converter",         1,  2, CodePage,    TwoLessFrom234, 1000,  AllPictures},
    {"CDBVelto1XConverter",    1,  3, CodePage,    TwoLessFrom234, 1000,  AllPictures},
    {"CDB90Converter",         1,  4, CodePage,    TwoLessFrom234, 1000,  AllPictures},
    {"CDB10Converter",         1,  5, CodePage,    Same,           1000,  AllPictures},
    {"CDBVelto25Converter",    1,  6, Utf8,        Same,           1000,  AllPictures},
    {"CDBVelto30Converter",    1,  7, Utf8,        Same,           1000,  AllPictures},
    {"CDBVelto40Converter",    1,  8, Utf8,        Same,           1000,  AllPictures},
    {"CDBVelto50Converter",    1,  9, Utf8,        Same,           1000,  AllPictures},
    {"CDBVelto60Converter",    1, 10, Utf8,        Same,           1000,  AllPictures},
    {"CDB160Converter",        1, 11, Utf8,        Same,           1000,  AllPictures},
    {"CDBVelto80Converter",    1, 12, Utf8,        Same,           1000,  SomeMakers},
    {"CDBVelto90Converter",    1, 13, Utf8,        Same,           1000,  SomeMakers},
    {"CDBVelto100Converter",   1, 15, Utf8,        Same,           0,     SomeMakers},
    {"CDBVelto2018Converter",  1, 16, Utf8,        Same,           0,     SomeMakers},
    {"CDBVelto2019Converter",  1, 17, Utf8,        Same,           0,     SomeMakers},
    {"CDBVelto2020Converter",  1, 18, Utf8,        Same,           0,     SomeMakers},
    {"CDBVelto2021Converter",  1, 19, Utf8,        Same,           0,     SomeMakers},
};

constexpr OldTable s_tables[] = {
    {"AssetType"}, {"FileType", Always, Fails}, {"JoinAssetTypeFileType"}, {"LookupListItem"},
    {"CategoryRoot"}, {"Category"}, {"Keyword", 10},
    {"CollectionRoot", 13}, {"Collection", 13}, {"CollectionQuery", 13},
    {"FolderRoot", Always, Fails}, {"Folder", Always, Fails}, {"ImportRoot", 16}, {"Import", 16},
    {"Asset", Always, Fails}, {"AssetExif", 2, IsHarmless}, {"ExifImage", 2, IsHarmless}, {"ExifGPS", 2, IsHarmless},
    {"AssetMedia", 2, IsHarmless}, {"AssetIPTC", 2},
    {"Thumb1", Always, IsHarmless, "Thumb"}, {"Thumb2", 2, IsHarmless}, {"Thumb3", 13, IsHarmless},
    {"DateInfo", 4}, {"LookupValueItem"}, {"JoinCategoryAsset"}, {"JoinKeywordAsset", 10}, {"CollectionAsset", 13},
    {"SyncDevice", 0, IsHarmless}, {"JoinSyncDeviceAsset", 0, IsHarmless},
    {"FaceDescriptor", 17}, {"Person", 17}, {"PersonThumbnail", 17}, {"RecognizedPerson", 17}, {"Face", 17},
    {"ManualFacePerson", 17},
};

constexpr std::pair<std::string_view, const char*> s_nestedAssetColumns[] = {
    {"NAME", "DISPNAME"}, {"SIZE", "COL0000001"}, {"FTMODIFIED", "COL0000002"}, {"LMTSCNCMPL", "COL0000002"},
    {"FTCREATED", "COL0000003"}, {"FTACCESSED", "COL0000004"}, {"ISREADONLY", "COL0000005"},
    {"ISHIDDEN", "COL0000006"}, {"WIDTH", "COL0000008"}, {"HEIGHT", "COL0000009"}, {"BPP", "COL0000010"},
    {"NUM_PAGES", "COL0000011"}, {"ORVDATE", "COL0000015"}, {"CAPTION", "COL0000016"}, {"NOTES", "COL0000017"},
    {"AUTHOR", "COL0000018"}, {"RATING", "COL0000019"}, {"EXIFDATE", "COL0000047"},
};
// clang-format on

} // namespace

const OldFormat* FindOldFormat(const QString& folder)
{
    xbase::Code4 engine;
    const auto config = OpenOldTable(engine, folder, "Config");
    if (!config || config->bottom() != xbase::Done || !config->field("MAJOR_VER"))
        return nullptr;
    const int major = config->field("MAJOR_VER")->asInt();
    const xbase::Field4* const minor = config->field("MINOR_VER");
    const auto found = std::ranges::find_if(s_formats, [&](const OldFormat& format) {
        return format.major == major && (major == 0 || (minor && format.minor == minor->asInt()));
    });
    return found == std::end(s_formats) ? nullptr : found;
}

std::unique_ptr<xbase::Data4> OpenOldTable(xbase::Code4& engine, const QString& folder, const char* name)
{
    engine.readOnly = true;
    engine.autoOpen = false;
    return engine.open(orv::ToFileBytes(orv::PathCombine(folder, QString::fromUtf8(name))));
}

std::span<const OldTable> GetOldTables()
{
    return s_tables;
}

const char* GetNestedAssetColumn(std::string_view column)
{
    const auto* const found
        = std::ranges::find(s_nestedAssetColumns, column, [](const auto& pair) { return pair.first; });
    return found == std::end(s_nestedAssetColumns) ? nullptr : found->second;
}
