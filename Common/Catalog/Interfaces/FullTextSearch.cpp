// The search field's way to look: words joined by signs, in texts, names and whatever the assets belong to.
#include "Common/Catalog/Interfaces/CDBQueryInterface.h"
#include "Common/Catalog/Interfaces/Search/CDBSearch.h"
#include "Common/Catalog/Interfaces/Search/CSearchResults.h"
#include "Common/Catalog/Tables/Assets/CDBAssetTable.h"
#include "Common/Catalog/Tables/Assets/WordTables.h"
#include "Common/Catalog/Tables/FieldAccess.h"
#include "Common/Catalog/Tables/Folders/CDBFolderTable.h"

#include <QLocale>

#include <optional>

using enum CatalogResult;

namespace {

enum class Joined { First, And, Or, AndNot };

struct QueryWord {
    Joined joined = Joined::First;
    QString word{};
};

// A blank or + joins words with "and", | with "or", - with "and not". Signs that contradict each other end the query.
std::vector<QueryWord> SplitQuery(QString text)
{
    std::ranges::replace_if(
        text, [](QChar letter) { return letter.isSpace() || letter == u',' || letter == u';'; }, u' ');
    std::vector<QueryWord> words;
    for (qsizetype i = 0; i < text.size();) {
        Joined joined = Joined::First;
        for (; i < text.size() && QStringView(u" +-|").contains(text[i]); ++i) {
            const Joined sign = text[i] == u'+' ? Joined::And
                : text[i] == u'-'               ? Joined::AndNot
                : text[i] == u'|'               ? Joined::Or
                                                : joined;
            if (joined != sign && joined != Joined::First && !(joined == Joined::And && sign == Joined::AndNot))
                return words;
            joined = sign;
        }
        if (joined == Joined::First || joined == Joined::And)
            joined = words.empty() ? Joined::First : Joined::And;
        const qsizetype start = i;
        while (i < text.size() && !QStringView(u" +|").contains(text[i]))
            ++i;
        if (i > start)
            words.push_back({joined, text.mid(start, i - start)});
    }
    return words;
}

// Letter case doesn't count, but by the catalog's rules i isn't the small İ, nor I the large ı. In Turkish they are:
// who types "izmir" also means "İzmir" and "İZMİR". Some systems write letters and their accents apart.
QStringList GetSpellings(const QString& word)
{
    const QLocale locale;
    QStringList spellings{word};
    if (locale.language() == QLocale::Turkish || locale.language() == QLocale::Azerbaijani) {
        const QString lower = locale.toLower(word), upper = locale.toUpper(word);
        if (lower.contains(u'i') || lower.contains(u'ı'))
            spellings << lower << upper.left(1) + lower.mid(1) << upper;
    }
    for (const QString& spelling : QStringList(spellings))
        spellings << spelling.normalized(QString::NormalizationForm_C)
                  << spelling.normalized(QString::NormalizationForm_D);
    spellings.removeDuplicates();
    return spellings;
}

void Combine(CDBIDVector& found, Joined joined, const CDBIDVector& matches)
{
    switch (joined) {
    case Joined::First:
        found = matches;
        break;
    case Joined::And:
        found.IntersectWith(CDBIDSet(matches.begin(), matches.end()));
        break;
    case Joined::Or:
        found.Merge(matches);
        break;
    case Joined::AndNot: {
        const CDBIDSet without(matches.begin(), matches.end());
        std::vector<int64_t> rest;
        std::ranges::copy_if(found, std::back_inserter(rest), [&](int64_t id) { return !without.contains(id); });
        found = CDBIDVector(std::move(rest));
        break;
    }
    }
}

} // namespace

bool CDBQueryInterface::FitsWords(const QString& name, const QString& words)
{
    bool fits = false;
    for (const auto& [joined, word] : SplitQuery(words)) {
        const bool has = std::ranges::any_of(
            GetSpellings(word), [&](const QString& spelling) { return name.contains(spelling, Qt::CaseInsensitive); });
        fits = joined == Joined::First ? has
            : joined == Joined::Or     ? fits || has
                                       : fits && has == (joined == Joined::And);
    }
    return fits;
}

// The assets that have the word anywhere the query allows, each once.
CatalogResult CDBQueryInterface::FindWord(const QString& word, const WordQuery& query, CDBIDVector& matches)
{
    auto& assets = Tables().Get<CDBAssetTable>();
    CDBIDVector found;
    if (const QStringList bare = CreateFTSWordList(word); !bare.isEmpty())
        CATALOG_TRY(Tables().Get<CDBJoinAssetFTSSearchWordTable>().GetAssetsWithWord(bare.front(), found));

    CDBSearchCriteria criteria;
    criteria.masks = QStringLiteral(""); // not null: every asset may match
    criteria.words = {word};
    criteria.wordsInKeywords = true;
    criteria.flags = SearchFlag::Words | SearchFlag::WholeWords
        | (query.categoryNames ? SearchFlag::WordsInCategories : SearchFlag::None)
        | (query.personNames ? SearchFlag::WordsInPersons : SearchFlag::None) | query.personLinks;
    CATALOG_TRY(CDBSearch(Tables(), criteria).DoSearch([&](int64_t assetID, int) {
        found.Add(assetID);
        return Success;
    }));

    const auto add = [&] {
        if (!assets.IsOnline())
            found.Add(assets.CurrentAssetID());
        return Success;
    };
    if (query.fileNames) { // anywhere in the name, as FitsWords has it: a file is found alike before and after its scan
        xbase::IdSet everyAsset, everyFolder;
        everyAsset.all = everyFolder.all = true;
        const std::string piece = QuoteForExpression(QString::fromStdString(UpperUtf8(word)));
        CATALOG_TRY(assets.VisitFilter(piece + " $ UPPER(NAME)", {}, everyAsset, everyFolder, add));
    }
    if (query.folderNames) {
        CDBIDVector folderIDs;
        CATALOG_TRY(Tables().Get<CDBFolderTable>().FindFoldersByName(word, folderIDs));
        for (const int64_t folderID : folderIDs)
            CATALOG_TRY(assets.VisitFolder(folderID, add));
    }
    matches.Merge(found);
    return Success;
}

CatalogResult CDBQueryInterface::FindWords(const WordQuery& query, CDBIDVector& found)
{
    if (query.onlyThese && query.onlyThese->empty())
        return Success;
    for (const auto& [joined, word] : SplitQuery(query.text)) {
        if (found.IsEmpty() && (joined == Joined::And || joined == Joined::AndNot))
            continue;
        CDBIDVector matches;
        for (const QString& spelling : GetSpellings(word))
            CATALOG_TRY(FindWord(spelling, query, matches));
        Combine(found, joined, matches);
    }
    if (query.onlyThese)
        found.IntersectWith(*query.onlyThese);
    return Success;
}

CatalogResult CDBQueryInterface::DeliverAssets(const CDBIDVector& assetIDs, CSearchResults& results)
{
    auto& assets = Tables().Get<CDBAssetTable>();
    for (size_t i = 0; i < assetIDs.GetCount(); ++i) {
        const CatalogResult found = assets.Select(assetIDs.GetAt(i));
        CATALOG_TRY(IgnoreNotFound(found)); // the word index may still name a deleted asset
        if (Succeeded(found) && !assets.IsOnline())
            CATALOG_TRY(results.AddCurrent(static_cast<int>(100 * (i + 1) / assetIDs.GetCount())));
    }
    return Success;
}

CatalogResult CDBQueryInterface::FullTextSearch(const WordQuery& query, CollectionClass<CDBAssetRec>& assets)
{
    assets.RemoveAll();
    CDBIDVector found;
    CATALOG_TRY(FindWords(query, found));
    CSearchResults results(Tables(), query.fields, query.fieldIDs, assets);
    return DeliverAssets(found, results);
}

CatalogResult CDBQueryInterface::QueueFullTextSearch(const WordQuery& query, CQueryResultQueue& queue)
{
    CSearchResults results(Tables(), query.fields, query.fieldIDs, queue);
    CDBIDVector found;
    CatalogResult result = FindWords(query, found);
    if (Succeeded(result))
        result = DeliverAssets(found, results);
    return results.Finish(result);
}
