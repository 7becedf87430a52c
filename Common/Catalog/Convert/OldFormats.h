// The forms that catalogs had in earlier versions of the programs. All that differs from one to the next stands in the
// tables here; ConvertCatalog knows what the words mean.
#pragma once

#include "Common/XBase/Code4.h"

#include <QString>

#include <memory>
#include <span>

struct OldFormat {
    const char* converter;                     // its name in the logs
    int major, minor;                          // as Config.dbf has them
    enum class Texts { CodePage, Utf8 } texts; // at first in the one of the person's language
    // What the numbers of metadata fields stand for: at first for others than today, then for the same up to 233.
    enum class FieldIDs { Others, TwoLessFrom234, Same } fieldIDs;
    int iconOffset;                                             // of categories, for ids below FirstIcon
    enum class ReadAgain { AllPictures, SomeMakers } readAgain; // what today's program finds more in
    bool hasNestedSets = false;                                 // in place of parents

    static constexpr int FirstIcon = 18000;
};

// Null: the folder has no catalog, or one of a version that is unknown or the present one.
[[nodiscard]] const OldFormat* FindOldFormat(const QString& folder);

// Null: missing or damaged. It is only read, and needs no index.
[[nodiscard]] std::unique_ptr<xbase::Data4> OpenOldTable(xbase::Code4& engine, const QString& folder, const char* name);

// The tables that are taken over, each after those that it refers to.
struct OldTable {
    static constexpr int Always = -1;

    const char* name;
    int since = Always; // the minor version that brought it
    enum class Loss { Fails, IsNoted, IsHarmless } whenLost = Loss::IsNoted;
    const char* oldName = nullptr; // in the format with nested sets, when it had another one
};
[[nodiscard]] std::span<const OldTable> GetOldTables();

// Where today's columns of assets were in the format with nested sets. Null: they have the same name.
[[nodiscard]] const char* GetNestedAssetColumn(std::string_view column);
