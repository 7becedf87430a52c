// The answers of everything that works on a catalog. Tables and interfaces answer Success (1013) or why not;
// the request layer above them answers Done (513). Callers store and compare the numbers.
#pragma once

enum class [[nodiscard]] CatalogResult : int{
    // Requests
    NotSupported = 512, // this kind of catalog doesn't know the request
    Done = 513,
    QueryFailed = 613, // a query couldn't be started or read, or the connection isn't in the state it needs
    EmptyPath = 614,
    NoResultArray = 615,
    WrongConnection = 617,
    Busy = 618,
    Stopping = 619,
    BadOpenMode = 620,
    NoIDMap = 621,
    CatalogAlreadyThere = 622,

    // Tables and interfaces
    Success = 1013,
    SystemError = 1014, // a file couldn't be made, copied or deleted
    EngineError = 1015, // the table engine failed; the connection is of no more use
    AlreadyExists = 1016,
    NotFound = 1017,
    InUse = 1018, // other records still need this one
    CatalogNotFound = 1019,
    NotAFolder = 1021,
    CatalogTooOld = 1022,
    CatalogTooNew = 1023,
    NoTable = 1024, // a table that the operation needs isn't open
    DuplicateKey = 1025,
    MissingReference = 1026, // the folder or file type of an asset doesn't exist
    Locked = 1027,
    BadArgument = 1030,
    RecordChanged = 1031, // somebody wrote the record after the caller had read it
    NeedsExclusive = 1033,
    NeedsClosedTables = 1034,
    NoEngine = 1036,
    CatalogExists = 1037,
    NoInterface = 1038,
    NoTag = 1039,
    BadPhrase = 1040,
    TableRefuses = 1042, // this table doesn't have the operation
    DateNotIndexed = 1043,
    AlreadyOptimizing = 1044,
    FieldTooLong = 1045,
    BackupNotStarted = 1046,
    NothingToBackup = 1047,
    BadLocation = 1048,
    BadExchangeFile = 1052,
    BadDate = 1053,
    TableDamaged = 1054,
    TableMissing = 1055,
    TableBusy = 1056,
    NoSuchRecord = 1057, // a record that is referred to doesn't exist
    NoSuchOwner = 1058,  // the face or person of a picture doesn't exist
    Cancelled = 1059,
    ReadOnly = 1060,
    CatalogBusy = 1061, // a table was held by somebody else while the catalog was opened
    MergeRefused = 1062,
    IsPhotoDisc = 1063,
};

constexpr bool Succeeded(CatalogResult result)
{
    return result == CatalogResult::Success;
}

// Somebody else holds what is needed: the same request may well be done in a moment.
constexpr bool IsBusy(CatalogResult result)
{
    return result == CatalogResult::Locked || result == CatalogResult::Busy || result == CatalogResult::TableBusy
        || result == CatalogResult::CatalogBusy;
}

// For steps that may have nothing to do: CATALOG_TRY(IgnoreNotFound(links.DeleteOwnerLinks(id)));
constexpr CatalogResult IgnoreNotFound(CatalogResult result)
{
    return result == CatalogResult::NotFound ? CatalogResult::Success : result;
}

// Leaves the function with the first answer that isn't Success.
#define CATALOG_TRY(call)                                                                                              \
    do {                                                                                                               \
        if (const CatalogResult triedResult = (call); triedResult != CatalogResult::Success)                           \
            return triedResult;                                                                                        \
    } while (false)
