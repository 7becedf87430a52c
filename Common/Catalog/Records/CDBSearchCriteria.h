// CDBSearchCriteria: what a search of the catalog looks for. Everything that is set must be true of an asset.
//
//     CDBSearchCriteria criteria;
//     criteria.keywordIDs = {beach};
//     criteria.dateRanges = {{january, february}};
//     criteria.flags = SearchFlag::SkipFolders;
#pragma once

#include "Common/Catalog/Records/CDBAssetRec.h"
#include "Common/Catalog/Records/CDBIDVector.h"
#include "Common/Catalog/Records/CDBQueryPhraseRec.h"

#include <QStringList>

namespace SearchFlag {
enum : uint32_t {
    None = 0,
    WithSubfolders = 0x1,
    WithSubcategories = 0x2,
    EveryCategory = 0x4, // else any of them
    Uncategorized = 0x8,
    Words = 0x10, // look for `words`
    WordsInCategories = 0x20,
    EveryWord = 0x40, // else any of them
    WholeWords = 0x80,
    WordsAlone = 0x200, // also when nothing else is asked
    SkipFolders = 0x400,
    WordsInFolders = 0x800,
    Tagged = 0x1000,
    Untagged = 0x2000,
    EveryKeyword = 0x4000, // else any of them
    WithoutKeywords = 0x8000,
    EveryCollection = 0x10000, // else any of them
    InNoCollection = 0x20000,
    WithSubcollections = 0x40000,
    WithThumbnail = 0x80000,
    EveryPerson = 0x100000, // else any of them
    WordsInPersons = 0x200000,
    UnnamedFaces = 0x400000,
    AutomaticFaces = 0x800000,
    SuggestedFaces = 0x1000000,
    ConfirmedLinks = 0x2000000, // these three: which links between faces and persons count; none of them: all
    SuggestedLinks = 0x4000000,
    OtherLinks = 0x8000000,
    WaitingForEmbedding = 0x10000000,
    WithMediaInfo = 0x20000000,
};
}

struct CDBSearchCriteria {
    // Masks for names, separated by blanks or semicolons; one with blanks stands in double quotes. A null text
    // asks for nothing, an empty one for every asset.
    QString masks{};
    CDBIDVector folderIDs{};
    CDBIDVector categoryIDs{};
    CDBIDVector collectionIDs{};
    CDBIDVector keywordIDs{};
    CDBIDVector personIDs{};
    std::vector<CDBDateRangeRec> dateRanges{};
    int64_t dateFieldID = 0; // the metadata field that the ranges test
    std::vector<CDBQueryPhraseRec> phrases{};
    std::vector<CDBActivityQueryRec> activities{};
    uint32_t flags = 0; // SearchFlag

    QStringList words{};
    CDBIDVector wordFieldIDs{}; // text fields in which the words may stand
    bool wordsInKeywords = false;

    // What each record of the result carries.
    CDBIDVector resultFieldIDs{};
    AssetField::Mask resultFields = AssetField::ForList;
};
