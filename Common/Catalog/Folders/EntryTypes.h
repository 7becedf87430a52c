// The small types that every user of directory entries meets.
#pragma once

#include <cstdint>

// How far a question may go for its answer.
enum class LoadMode : int {
    CatalogOrFile = 0, // what is loaded, else the catalog, else the file itself
    Catalog = 1,       // what is loaded, else the catalog; never opens the file
    CatalogAgain = 2,  // the catalog, even when a value is loaded
    Loaded = 3,        // only what is loaded: never waits, the one mode for painting
    FileAndStore = 4,  // the file, then the catalog is brought up to date
    File = 5,          // the file, and the catalog isn't touched
};

// Where a new value goes. It is always kept in the entry's record.
enum class StoreMode : int {
    FileAndCatalog = 0,
    Catalog = 1,
    Record = 2, // the next write carries it to the catalog
};

// What becomes of the JPEG that was developed from a camera file when the settings change.
enum class DevelopedVariant : uint8_t { Stays, IsDiscarded };

// What an entry stands for in the folder tree. Ordinary files and folders are Item.
enum class EntryKind : uint8_t {
    Item = 0,
    Computer = 2,         // "/": everything that is mounted
    CatalogRoot = 4,      // parent of all roots
    OfflineContainer = 5, // catalog items whose volume isn't mounted
    Documents = 7,
    PrivateFolderRoot = 8,
    Home = 9,
    Pictures = 10,
    OnlineRoot = 15,
    MobileSyncRoot = 23,
};

// What kind of container lists an entry's children.
enum class FolderKind : uint8_t {
    None = 0,
    Archive = 1,
    FileSystem = 2,
    Offline = 3,
    PhotoDisc = 4,
    Root = 5,
    Null = 6,
    PrivateRoot = 7,
    PrivateArchive = 8,
    Online = 9,
    DeviceStorage = 10,
};

// What a person may do with an entry where it lies.
struct EntryCapabilities {
    bool canDelete = false;
    bool canRename = false;
    bool canMove = false;
    bool canCopy = false;
    bool isFileSystem = false;
};

// How a folder's listing was sorted when it was last left; column -1 when the person never chose.
struct FolderSortOrder {
    int column = -1;
    bool reversed = false;
};
