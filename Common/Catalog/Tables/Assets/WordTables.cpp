#include "Common/Catalog/Tables/Assets/WordTables.h"

#include "Common/Catalog/Tables/CDBTableManager.h"

#include <fmt/format.h>

#include <algorithm>

using enum CatalogResult;

namespace {

constexpr size_t s_wordLength = 40; // bytes; the rest of a longer word doesn't count

constexpr QStringView s_punctuation = u"~`!@#^&*()+={}[]|-_\\:;'\",<.>/?";
constexpr QStringView s_typographicSigns = u"„“”‟‚‘’‛«»‹›…–—¡¿";

bool IsPunctuation(QChar letter)
{
    return s_punctuation.contains(letter) || s_typographicSigns.contains(letter);
}

std::string WordKey(const QString& word)
{
    std::string key = word.toLower().toStdString();
    if (key.size() > s_wordLength) {
        size_t end = s_wordLength;
        while (end > 0 && (static_cast<unsigned char>(key[end]) & 0xC0) == 0x80) // never half a letter
            --end;
        key.resize(end);
    }
    key.resize(s_wordLength, ' ');
    return key;
}

std::string JoinKey(int64_t assetID, int64_t wordID, int64_t fieldID)
{
    return fmt::format("{:017}{:017}{:017}", assetID, wordID, fieldID);
}

} // namespace

QStringList CreateFTSWordList(const QString& text)
{
    static constexpr QStringView s_separators = u"+|,;";
    QStringList words;
    for (qsizetype start = 0; start < text.size();) {
        qsizetype end = start;
        while (end < text.size() && !s_separators.contains(text[end]) && !text[end].isSpace())
            ++end;
        QStringView word = QStringView(text).mid(start, end - start);
        while (!word.isEmpty() && IsPunctuation(word.front()))
            word = word.mid(1);
        while (!word.isEmpty() && IsPunctuation(word.back()))
            word.chop(1);
        if (!word.isEmpty())
            words.append(word.toString());
        start = end + 1;
    }
    return words;
}

CDBFTSSearchWordTable::CDBFTSSearchWordTable(CDBConnectionCore& core)
    : CDBTableBase(core,
        {.name = "FTSWordTable",
            .idField = "FTSWORD_ID",
            .fields = {{"FTSWORD", 'C', s_wordLength}},
            .tags = {{"FTSWORDTAG", "LEFT(FTSWORD, 40)", NotDeleted}}})
{
}

CatalogResult CDBFTSSearchWordTable::GetSearchWordID(const QString& word, int64_t& wordID)
{
    wordID = 0;
    CATALOG_TRY(SeekIn("FTSWORDTAG", WordKey(word)));
    wordID = CurrentID();
    return Success;
}

CatalogResult CDBFTSSearchWordTable::GetSpellings(const QString& word, CDBIDVector& wordIDs)
{
    const std::string key = WordKey(word);
    const std::string beginning(TrimBlanks(key));
    const auto add = [&] {
        const QString known = Get<QString>("FTSWORD");
        if (WordKey(known) == key || WordKey(CreateFTSWordList(known).value(0)) == key)
            wordIDs.Add(CurrentID());
    };
    CATALOG_TRY(VisitRows("FTSWORDTAG", beginning, add));
    for (const QChar sign : s_typographicSigns)
        CATALOG_TRY(VisitRows("FTSWORDTAG", QString(sign).toStdString() + beginning, add));
    return Success;
}

CatalogResult CDBFTSSearchWordTable::ObtainWordID(const QString& word, int64_t& wordID)
{
    if (const CatalogResult found = GetSearchWordID(word, wordID); found != NotFound)
        return found;
    const Unlocker unlocker(*this);
    CATALOG_TRY(LockAppend());
    if (const CatalogResult found = GetSearchWordID(word, wordID); found != NotFound)
        return found;
    CATALOG_TRY(AppendRow([&] { Field("FTSWORD").assign(WordKey(word)); }));
    wordID = CurrentID();
    return Success;
}

CatalogResult CDBFTSSearchWordTable::DeleteRecordByID(int64_t wordID)
{
    if (Tables().Get<CDBJoinAssetFTSSearchWordTable>().IsWordUsed(wordID))
        return InUse;
    return CDBTableBase::DeleteRecordByID(wordID);
}

CDBJoinAssetFTSSearchWordTable::CDBJoinAssetFTSSearchWordTable(CDBConnectionCore& core)
    : CDBTableBase(core,
        {.name = "JoinAssetFTSWordTable",
            .idField = "JAFTS_ID",
            .fields = {{"FTSWORD_ID", 'B'}, {"ASSET_ID", 'B'}, {"FLD_SET_ID", 'B'}},
            .tags = {{"FTS_ID_TAG", "FTSWORD_ID", NotDeleted}, {"ASS_ID_TAG", "ASSET_ID", NotDeleted},
                {"JASWFSFTAG", "STRZERO(ASSET_ID,17)+STRZERO(FTSWORD_ID,17)+STRZERO(FLD_SET_ID,17)", NotDeleted}}})
{
}

CatalogResult CDBJoinAssetFTSSearchWordTable::AddJoinRecsByAssetID(
    int64_t assetID, const QStringList& words, int64_t fieldID)
{
    auto& wordTable = Tables().Get<CDBFTSSearchWordTable>();
    std::vector<CDBAssetWordRec> found; // before this table is locked: words come first in the order of locks
    for (const QString& word : words)
        CATALOG_TRY(wordTable.ObtainWordID(word, found.emplace_back(assetID, 0, fieldID).wordID));
    return AddJoinRecs(std::move(found));
}

CatalogResult CDBJoinAssetFTSSearchWordTable::AddJoinRecs(std::vector<CDBAssetWordRec> words)
{
    if (words.empty())
        return Success;
    std::ranges::sort(words);
    words.erase(std::ranges::unique(words).begin(), words.end());
    const Unlocker unlocker(*this);
    CATALOG_TRY(LockAppend());
    std::erase_if(words, [&](const CDBAssetWordRec& word) {
        return HasKey("JASWFSFTAG", JoinKey(word.assetID, word.wordID, word.fieldID));
    });
    return AppendRows(words.size(), [&](size_t i) {
        Set("ASSET_ID", words[i].assetID);
        Set("FTSWORD_ID", words[i].wordID);
        Set("FLD_SET_ID", words[i].fieldID);
    });
}

CatalogResult CDBJoinAssetFTSSearchWordTable::RemoveJoinRecsByAssetID(
    int64_t assetID, const std::function<bool(int64_t)>& wanted)
{
    std::vector<uint32_t> rows;
    CATALOG_TRY(VisitRows("ASS_ID_TAG", assetID, [&] {
        if (!wanted || wanted(Get<int64_t>("FLD_SET_ID")))
            rows.push_back(Data().recNo());
    }));
    const Unlocker unlocker(*this);
    for (const uint32_t row : rows)
        CATALOG_TRY(DeleteRow(row));
    return Success;
}

CatalogResult CDBJoinAssetFTSSearchWordTable::GetAssetsWithWord(const QString& word, CDBIDVector& assetIDs)
{
    assetIDs.Clear();
    CDBIDVector wordIDs;
    CATALOG_TRY(Tables().Get<CDBFTSSearchWordTable>().GetSpellings(word, wordIDs));
    CDBIDSet seen;
    for (const int64_t wordID : wordIDs)
        CATALOG_TRY(VisitRows("FTS_ID_TAG", wordID, [&] {
            if (const auto assetID = Get<int64_t>("ASSET_ID"); seen.insert(assetID).second)
                assetIDs.Add(assetID);
        }));
    return Success;
}
