// What to browse, and what the view will ask of the entries. Values: copy them freely.
#pragma once

#include "Common/Catalog/Folders/CDirRefTable.h"
#include "Common/Catalog/Model/CMetadataGrouper.h"
#include "Common/Metadata/Fields.h"

#include <functional>
#include <set>

struct CDBQueryPhraseRec;

// What the window shows of each entry, so that the catalog is asked for nothing else.
struct ViewDataRequest {
    std::set<int> properties;  // metadata fields of columns, captions, tips and filter conditions
    bool showOverlays = false; // rating, label, tag and the other small signs on thumbnails

    ListingSort sort;
    int groupProperty = -1; // metadata field, -1 for none
    DateGrouping groupLevel = DateGrouping::None;
    bool groupReverse = false;
};

struct CalendarDateRange { // both ends belong to it
    orv::FileTime first = orv::FileTime::None, last = orv::FileTime::None;
};

// Where a text is looked for beside captions, keywords and the like. The numbers are stored.
enum TextScope : uint32_t {
    TextInFileNames = 1,
    TextInCategories = 4,
    TextInFolderNames = 8,
    TextInPeople = 16,
};

// One of these values in a field, as GetAutoCategoryItems answers them.
struct PropertyCondition {
    int field;
    QStringList values;
};

// What the catalog is asked. Entries must meet every kind of condition that isn't empty.
struct CatalogQuery {
    CDirRefTable folders{}; // and what lies below them
    std::vector<int64_t> categories{}, collections{}, keywords{}, persons{};
    // Else one of them is enough.
    bool allCategories = false, allCollections = false, allKeywords = false, allPersons = false;
    uint32_t personLinks = 0;   // SearchFlag bits: which links count; 0 for those that name a face
    std::vector<int> ratings{}; // 0 is "none"
    QStringList labels{};
    std::vector<PropertyCondition> properties{};
    std::vector<CalendarDateRange> dates{};
    int dateField = MDSF_EXIF_DATETIMEORIGINAL;                      // the date that these mean
    std::vector<std::shared_ptr<const CDBQueryPhraseRec>> phrases{}; // rules of advanced searches
    QString text{}; // words in names, captions, keywords and the other texts
    uint32_t textScopes = TextInFileNames | TextInCategories | TextInFolderNames | TextInPeople;
    bool onDiskToo = false; // the text also finds names of files in the folders that the catalog doesn't know

    // The same with a choice: words in these fields, and in what the SearchFlag bits name. Names by masks: "*.nef".
    QStringList words{};
    std::vector<int> wordFields{};
    bool wordsInKeywords = false;
    uint32_t wordFlags = 0;
    QString masks{};

    bool withSubfolders = true, withSubcategories = true;
    uint32_t special = 0; // CatalogSpecial bits

    // Whole searches of their own: one of them must find the entry, too, or all.
    std::vector<CatalogQuery> singleSearches{};
    bool allSingleSearches = false;
    bool findsNothing = false; // it was limited to things that are gone
};

enum CatalogSpecial : uint32_t {
    SpecialTagged = 1,
    SpecialUncategorized = 2,
    SpecialNoKeywords = 4,
    SpecialVideos = 8,
    SpecialEmbedPending = 16,
    SpecialImageWell = 32, // all pictures and films that are in the catalog
    SpecialPictures = 64,
    SpecialUnnamedFaces = 128, // with faces that are so:
    SpecialAutomaticFaces = 256,
    SpecialSuggestedFaces = 512,
    SpecialMedia = 1024, // all pictures, films and sounds
};

class CBrowseParam {
public:
    enum class Kind {
        Folders, // the children of the entries
        Query,   // what the catalog answers
        Search,  // the same, and the first results are posted before the last are found
    };

    Kind kind = Kind::Folders;
    CDirRefTable entries;
    CatalogQuery query;

    bool reloadFolders = false; // forget what the last browse knows of these folders
    bool withSubfolders = false;
    bool hiddenToo = false;
    ViewDataRequest viewData;

    // For BrowseAndScan.
    bool archivesToo = false; // as folders
    bool onlyMedia = false;   // pictures, films and sounds
};

// How the scan after a listing treats the files.
class CScanParam {
public:
    // Called between items: the entries that the window shows now; they come first.
    std::function<CDirRefTable()> visibleEntries;
    // Files of photo discs, too. Else the catalog alone tells of them: another disc may be in the drive.
    bool readsPhotoDiscs = false;

    bool makeThumbnails = true;
    bool importExifMetadata = true;
    bool importCatalogData = true; // ratings, keywords and the like that stand in the files
    bool importLeftOut = false;    // also from files where an earlier scan was told to leave them out
    bool addToCatalog = true;      // false: only look, write nothing
    bool refresh = false;          // reads files that haven't changed, too, and makes good thumbnails at once
    int dbDateMode = 0;            // 1: pictures without a date in the catalog get the one of their file
    ViewDataRequest viewData;
};
