// The commands that group a listing, and the field that each of them means.
#pragma once

#include "Common/Catalog/Model/CMetadataGrouper.h"
#include "Common/Metadata/Fields.h"
#include "Products/Mirell/FileList/Commands.h"

struct Grouping {
    int command;
    int field;
    DateGrouping level = DateGrouping::None;

    [[nodiscard]] int GetLevelNumber() const { return level == DateGrouping::None ? 0 : static_cast<int>(level); }
};

inline constexpr Grouping Groupings[] = {
    {Cmd::GroupByKeyword, MDSF_DB_KEYWORDS},
    {Cmd::GroupByName, MDSF_FILE_NAME},
    {Cmd::GroupByRating, MDSF_DB_RATING},
    {Cmd::GroupByAuthor, MDSF_DB_AUTHOR},
    {Cmd::GroupByCamera, MDSF_EXIF_MODEL},
    {Cmd::GroupByDay, MDSF_EXIF_DATETIMEORIGINAL, DateGrouping::Day},
    {Cmd::GroupByMonth, MDSF_EXIF_DATETIMEORIGINAL, DateGrouping::Month},
    {Cmd::GroupByYear, MDSF_EXIF_DATETIMEORIGINAL, DateGrouping::Year},
    {Cmd::GroupByType, MDSF_FILE_TYPE},
    {Cmd::GroupBySize, MDSF_FILE_SIZE},
    {Cmd::GroupByFolder, MDSF_FILE_LOCATION},
    {Cmd::GroupByDimensions, MDSF_IMAGE_PROPERTIES},
    {Cmd::GroupByTag, MDSF_DB_ISTAGGED},
    {Cmd::GroupByEdited, MDSF_DB_ISDEVELOPED}, // edited or developed
    {Cmd::GroupByCountry, MDSF_IPTC_PRIMARYLOCATIONNAME},
    {Cmd::GroupByState, MDSF_IPTC_PROVICESTATE}, // and state
    {Cmd::GroupByCity, MDSF_IPTC_CITY},          // and city
    {Cmd::NoGroups, -1},
    {Cmd::GroupByLabel, MDSF_DB_LABEL},
};
