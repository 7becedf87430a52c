// The words that occur in the texts of assets, for searches by word.
//
// Each word is stored once, in lower case; a row of the other table says that a field of an asset has it.
#pragma once

#include "Common/Catalog/Tables/CDBTableBase.h"

#include <QStringList>

#include <functional>

// The words of a text: without punctuation at their ends, in the order of the text.
QStringList CreateFTSWordList(const QString& text);

class CDBFTSSearchWordTable : public CDBTableBase {
public:
    explicit CDBFTSSearchWordTable(CDBConnectionCore& core);

    CatalogResult GetSearchWordID(const QString& word, int64_t& wordID); // NotFound
    CatalogResult ObtainWordID(const QString& word, int64_t& wordID);    // added when it is new
    CatalogResult DeleteRecordByID(int64_t wordID) override;             // InUse while an asset has the word

    // The word, and it with typographic signs at its ends: earlier, these weren't taken for punctuation.
    CatalogResult GetSpellings(const QString& word, CDBIDVector& wordIDs);
};

struct CDBAssetWordRec { // a word in a text field of an asset
    int64_t assetID = 0;
    int64_t wordID = 0;
    int64_t fieldID = 0;

    auto operator<=>(const CDBAssetWordRec&) const = default;
};

class CDBJoinAssetFTSSearchWordTable : public CDBTableBase {
public:
    explicit CDBJoinAssetFTSSearchWordTable(CDBConnectionCore& core);

    // Every occurrence once, whatever the list repeats.
    CatalogResult AddJoinRecsByAssetID(int64_t assetID, const QStringList& words, int64_t fieldID);
    CatalogResult AddJoinRecs(std::vector<CDBAssetWordRec> words);
    // Those of the fields for which `wanted` is true; without it, all.
    CatalogResult RemoveJoinRecsByAssetID(int64_t assetID, const std::function<bool(int64_t fieldID)>& wanted = {});
    CatalogResult GetAssetsWithWord(const QString& word, CDBIDVector& assetIDs);
    [[nodiscard]] bool IsWordUsed(int64_t wordID) { return HasKey("FTS_ID_TAG", wordID); }
};
