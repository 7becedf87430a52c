// SavedSearch: everything that a search looks for, and the files in which people keep searches.
//
// The search pane fills one and shows one again; MakeCatalogQuery turns it into a question to the catalog.
#pragma once

#include "Common/Base/Result.h"
#include "Common/Catalog/Browse/CBrowseParam.h"
#include "Products/Mirell/SearchRules/CSearchProperty.h"

#include <QStringList>

#include <functional>

class CDataManager;
class CMetadataHandler;

// Where the words are looked for, and how. The numbers are stored.
namespace SearchText {
enum : uint32_t {
    EveryWord = 0x1, // else any of them
    WholeWords = 0x2,
    Captions = 0x4,
    Keywords = 0x8,
    Notes = 0x10,
    Categories = 0x20,
    PicturesOnly = 0x40,
    FolderNames = 0x80,
    Labels = 0x100,
    People = 0x200,
    Standard = 0x27D,
};
}

struct SavedSearch {
    QStringList words = {};
    QString fileMask = {}; // "*.nef; img*"
    uint32_t textOptions = SearchText::Standard;

    bool isLimited = false;      // to these:
    QStringList categories = {}; // paths from the top down, joined by "\"
    QStringList folders = {};
    bool hasLostFolders = false; // all became private: its categories alone would find far too much
    bool withSubcategories = true, withSubfolders = true;
    bool catalogOnly = true; // else the folders are read first

    std::vector<CSearchProperty> rules = {};

    bool operator==(const SavedSearch&) const = default;
};

// May wait for the catalog: call it from a worker.
[[nodiscard]] CatalogQuery MakeCatalogQuery(const SavedSearch& search, CDataManager& dataManager);

// The searches that people keep, by their names. They lie in CGlobalOptions::GetSavedSearchesFolder(), for all
// catalogs. Each gives the items of its lists numbers of its own, so the files also have their texts; `fields` are
// those of the open catalog, if there is one.
[[nodiscard]] QStringList EnumSavedSearches();
[[nodiscard]] bool SavedSearchExists(const QString& name);
[[nodiscard]] orv::Result<SavedSearch> LoadSavedSearch(const QString& name, CMetadataHandler* fields);
orv::Result<> SaveSavedSearch(
    const QString& name, const SavedSearch& search, const CMetadataHandler* fields); // replaces one of the same name
orv::Result<> RenameSavedSearch(const QString& name, const QString& newName);        // likewise
orv::Result<> DeleteSavedSearch(const QString& name);
orv::Result<> FollowMoveInSavedSearches(const QString& from, const QString& to); // of a folder, with those inside it
orv::Result<> ForgetInSavedSearches(const std::function<bool(const QString& path)>& goes); // folders
