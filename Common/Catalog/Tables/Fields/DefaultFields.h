// The metadata fields with which a new catalog begins, and the meanings of their numbers.
//
// A field's id is its place in this list, counted from 1. Catalogs of all programs agree on that, so nothing may be
// inserted: new fields go to the end.
#pragma once

#include "Common/Catalog/Records/CDBFieldValue.h"

#include <utility>
#include <vector>

// Where the column lies; the numbers are the ids in the table FieldSetTable.
enum class FieldTable : int64_t { Nowhere = -1, Asset = 0, AssetExif, ExifImage, ExifGPS, AssetMedia, AssetIPTC };
inline constexpr const char* SubTableNames[] = {"AssetExif", "ExifImage", "ExifGPS", "AssetMedia", "AssetIPTC"};

// The list of the values; Own ones are named like the field.
enum class ListOf { None, ImageTypes, Ratings, Keywords, MediaTypes, Own, OwnAutomatic };

struct DefaultField {
    int count = 1;                // so many fields in a row, whose texts and client ids count up
    const char* column = nullptr; // null: made from the id
    int text = 0;                 // of the display name
    int clientID = 0;
    FieldKind kind = FieldKind::Memo;
    int size = 0;
    bool indexed = false;
    bool words = false; // can be searched by word
    ListOf list = ListOf::None;
};
struct DefaultFieldGroup {
    FieldTable table;
    std::vector<DefaultField> fields;
};
const std::vector<DefaultFieldGroup>& GetDefaultFields();

struct DefaultItems {
    int listText;                                   // the list's name
    std::vector<std::pair<const char*, int>> items; // key, text of the value
};
const std::vector<DefaultItems>& GetDefaultItems();
