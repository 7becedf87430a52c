#include "Common/Catalog/Browse/CatalogQueries.h"

#include "Common/Catalog/Browse/CDataManager.h"
#include "Common/Catalog/Browse/ViewLoadRequest.h"
#include "Common/Catalog/Folders/CDirEntry.h"
#include "Common/Catalog/Folders/CDirEntryFactory.h"
#include "Common/Catalog/Model/CCatalogAnswers.h"
#include "Common/Catalog/Model/CCollectionHelper.h"
#include "Common/Catalog/Model/CDatabaseAccess.h"
#include "Common/Catalog/Model/CFolderRoots.h"
#include "Common/Catalog/Model/FileTypes.h"
#include "Common/Catalog/Records/QueryPhraseOper.h"
#include "Common/Platform/Volumes.h"
#include "Common/Utils/FileFormats.h"
#include "Common/Utils/PathUtils.h"

#include <unordered_set>

using namespace Qt::StringLiterals;
using Request = CDatabaseRequestManager;
using enum typQueryPhraseOper;

namespace {

// No picture has 0 of these: that is what the catalog holds when it isn't known.
constexpr METADATA_TAG s_neverZero[] = {MDSF_IMAGE_WIDTH, MDSF_IMAGE_HEIGHT, MDSF_IMAGE_BPP, MDSF_IMAGE_NUM_PAGES,
    MDSF_EXIF_EXPOSURETIME, MDSF_EXIF_FNUMBER, MDSF_EXIF_ISOSPEEDRATINGS, MDSF_EXIF_FOCALLENGTH,
    MDSF_EXIF_FOCALLENGTHIN35MMFILM, MDSF_EXIF_APERTUREVALUE, MDSF_EXIF_MAXAPERTUREVALUE, MDSF_EXIF_SUBJECTDISTANCE,
    MDSF_EXIF_XRESOLUTION, MDSF_EXIF_YRESOLUTION};

// Apart from its text and its single searches.
bool HasConditions(const CatalogQuery& query)
{
    return !query.folders.IsEmpty() || !query.categories.empty() || !query.collections.empty()
        || !query.keywords.empty() || !query.persons.empty() || !query.ratings.empty() || !query.labels.isEmpty()
        || !query.properties.empty() || !query.dates.empty() || !query.phrases.empty() || !query.words.isEmpty()
        || !query.masks.isEmpty() || query.special != 0;
}

class CQueryRunner {
public:
    CQueryRunner(
        CDataManager& dataManager, const CatalogQuery& query, const ViewDataRequest& view, const TakeFound& take)
        : m_dataManager(dataManager)
        , m_database(*dataManager.GetDatabase())
        , m_query(query)
        , m_take(take)
        , m_entries(dataManager)
    {
        const auto request = MakeLoadRequest(*dataManager.GetMetadataHandler(), view);
        m_base.resultFields = request.fields | AssetField::FolderPath;
        m_base.resultFieldIDs = CDBIDVector(request.fieldIDs);
    }

    CatalogResult Run()
    {
        std::vector<CDBSearchCriteria> searches;
        if (const CatalogResult prepared = Prepare(searches); prepared != CatalogResult::Done)
            return prepared == CatalogResult::NotFound ? CatalogResult::Done : prepared;
        if (!m_query.text.isEmpty())
            return SearchWords(std::move(searches));
        if (searches.size() <= 1)
            return Stream(searches.empty() ? m_base : searches[0]);
        return m_query.allCollections ? Intersect(searches) : Unite(searches);
    }

    std::optional<int> Count()
    {
        LeaveOutSidecars(); // as the lists do
        std::vector<CDBSearchCriteria> searches;
        const CatalogResult prepared = Prepare(searches);
        if (prepared == CatalogResult::NotFound)
            return 0;
        int32_t count = 0;
        const bool isKnown = prepared == CatalogResult::Done && searches.size() <= 1
            && m_database.Do(Request::GetAssetCount, searches.empty() ? m_base : searches[0], count);
        return isKnown ? std::optional(count) : std::nullopt;
    }

private:
    // NotFound: the catalog has none of the folders. While others hold it, that can't be told.
    CatalogResult Prepare(std::vector<CDBSearchCriteria>& searches)
    {
        const CCatalogAnswers answers;
        for (const DirEntryRefCountPtr& folder : m_query.folders) {
            AddFolder(*folder);
            if (m_query.withSubfolders && answers.AreComplete())
                AddDisksIn(*folder);
            if (!answers.AreComplete())
                return CatalogResult::CatalogBusy;
        }
        if (!m_query.folders.IsEmpty() && m_base.folderIDs.IsEmpty())
            return CatalogResult::NotFound;
        SetConditions();
        if (answers.AreComplete())
            searches = MakeCollectionSearches();
        return answers.AreComplete() ? CatalogResult::Done : CatalogResult::CatalogBusy;
    }

    void AddFolder(const IDirEntry& folder)
    {
        if (const auto content = folder.GetFolder())
            content->ForgetRecord(); // a scan may have added it a moment ago
        if (const int64_t id = folder.GetCatalogFolderID(false))
            m_base.folderIDs.Add(id);
    }

    // The catalog has a tree for each disk, also for one that is mounted in a folder of another.
    void AddDisksIn(const IDirEntry& folder)
    {
        if (folder.GetKind() == EntryKind::OfflineContainer) {
            CDirRefTable disks;
            folder.EnumerateChildren(disks);
            for (const DirEntryRefCountPtr& disk : disks)
                AddFolder(*disk);
            return;
        }
        const QString top = orv::WithoutLinks(folder.GetPath());
        CDBFolderRootList roots;
        if (m_database.Insist(Request::GetFolderRootList, roots) != CatalogResult::Done)
            return;
        for (const CDBFolderRootRec& root : roots)
            if (const QString disk = m_dataManager.GetFolderRoots()->GetFolderPath(root.FOLD_RT_ID, {});
                disk != top && orv::IsBelowFolder(disk, top))
                AddFolder(*m_dataManager.GetEntryForPath(disk));
    }

    void AddPhrase(METADATA_TAG field, typQueryPhraseOper oper, QStringList values)
    {
        std::ranges::sort(values, std::greater()); // "no label" is an empty value, and a phrase can't begin with one
        CDBQueryPhraseRec phrase;
        phrase.FieldName = std::to_string(m_dataManager.GetMetadataHandler()->GetCatalogFieldID(field));
        phrase.Operator = int(oper);
        for (const QString& value : values)
            phrase.AddValue(value);
        m_base.phrases.push_back(std::move(phrase));
    }

    // A fraction, "28/10", stands in the catalog as a number that may differ in its last digits.
    void AddProperty(const PropertyCondition& condition)
    {
        if (GetFieldInfo(condition.field).kind != FieldKind::Rational)
            return AddPhrase(condition.field, AnyOf, condition.values);
        CDBQueryPhraseRec phrase;
        phrase.FieldName = std::to_string(m_dataManager.GetMetadataHandler()->GetCatalogFieldID(condition.field));
        phrase.Operator = int(Between);
        for (const QString& value : condition.values) {
            const double number = value.section(u'/', 0, 0).toDouble() / value.section(u'/', 1).toDouble();
            for (const double end : {1 - 1e-6, 1 + 1e-6})
                phrase.AddValue(QString::number(number * end, 'f', 12));
        }
        m_base.phrases.push_back(std::move(phrase));
    }

    // "ISO is less than 400", or between 0 and 400, doesn't mean the scans and documents that have none.
    void AddRule(CDBSearchCriteria& criteria, const CDBQueryPhraseRec& rule) const
    {
        const CMetadataHandler& fields = *m_dataManager.GetMetadataHandler();
        ExpandImageTypes(criteria.phrases.emplace_back(rule), fields);
        const METADATA_TAG field = fields.TagFromCatalogFieldID(std::atoll(rule.FieldName.c_str()));
        const bool isRange = rule.Operator >= int(Less) && rule.Operator <= int(Between);
        if (isRange && std::ranges::count(s_neverZero, field) > 0)
            criteria.phrases.push_back({.FieldName = rule.FieldName, .Operator = int(NotEqual), .ValueText = u"0"_s});
    }

    void SetConditions()
    {
        m_base.masks = m_query.masks.isNull() ? u""_s : m_query.masks; // an empty one: every name
        m_base.categoryIDs = CDBIDVector(m_query.categories);
        m_base.keywordIDs = CDBIDVector(m_query.keywords);
        m_base.personIDs = CDBIDVector(m_query.persons);
        const auto set = [&](bool wanted, uint32_t flag) { m_base.flags |= wanted ? flag : 0; };
        m_base.flags = SearchFlag::SkipFolders | SearchFlag::WithSubcollections;
        set(m_query.withSubfolders, SearchFlag::WithSubfolders);
        set(m_query.withSubcategories, SearchFlag::WithSubcategories);
        set(m_query.allCategories, SearchFlag::EveryCategory);
        set(m_query.allKeywords, SearchFlag::EveryKeyword);
        set(m_query.allPersons, SearchFlag::EveryPerson);
        m_base.flags |= m_query.personLinks ? m_query.personLinks : static_cast<uint32_t>(SearchFlag::ConfirmedLinks);
        set(m_query.special & SpecialTagged, SearchFlag::Tagged);
        set(m_query.special & SpecialUncategorized, SearchFlag::Uncategorized);
        set(m_query.special & SpecialNoKeywords, SearchFlag::WithoutKeywords);
        set(m_query.special & SpecialEmbedPending, SearchFlag::WaitingForEmbedding);
        set(m_query.special & SpecialUnnamedFaces, SearchFlag::UnnamedFaces);
        set(m_query.special & SpecialAutomaticFaces, SearchFlag::AutomaticFaces);
        set(m_query.special & SpecialSuggestedFaces, SearchFlag::SuggestedFaces);
        if (m_query.special & SpecialVideos)
            AddFileTypes(FormatVideo);
        if (m_query.special & SpecialPictures)
            AddFileTypes(FormatImage);
        if (m_query.special & SpecialImageWell)
            AddFileTypes(FormatImage | FormatVideo);
        if (m_query.special & SpecialMedia)
            AddFileTypes(FormatImage | FormatVideo | FormatAudio);
        if (!m_query.words.isEmpty())
            SetWords();

        if (!m_query.ratings.empty()) {
            QStringList ratings;
            for (const int rating : m_query.ratings)
                ratings << QString::number(rating);
            AddPhrase(MDSF_DB_RATING, AnyOf, ratings);
        }
        if (!m_query.labels.isEmpty())
            AddPhrase(MDSF_DB_LABEL, AnyOf, m_query.labels);
        for (const PropertyCondition& condition : m_query.properties)
            AddProperty(condition);
        for (const CalendarDateRange& range : m_query.dates)
            m_base.dateRanges.push_back({range.first, range.last});
        if (!m_query.dates.empty())
            m_base.dateFieldID = m_dataManager.GetMetadataHandler()->GetCatalogFieldID(m_query.dateField);
        for (const auto& phrase : m_query.phrases)
            AddRule(m_base, *phrase);
    }

    void SetWords()
    {
        m_base.words = m_query.words;
        m_base.wordsInKeywords = m_query.wordsInKeywords;
        m_base.flags |= m_query.wordFlags | SearchFlag::Words;
        for (const int field : m_query.wordFields)
            if (const int64_t id = m_dataManager.GetMetadataHandler()->GetCatalogFieldID(field))
                m_base.wordFieldIDs.Add(id);
    }

    void AddFileTypes(uint32_t format)
    {
        CDBQueryPhraseRec phrase{.FieldName = "FileTypeID", .Operator = int(AnyOf), .ValueText = {}};
        phrase.AddValue(u"-1"_s); // so that there is one
        CollectionClass<CDBFileTypeRec> types;
        if (m_database.Insist(Request::GetFileTypeList, QString(), types) == CatalogResult::Done)
            for (const CDBFileTypeRec& type : types)
                if (GetFormatFlags(u"x."_s + type.EXT_LIST.section(u',', 0, 0)) & format)
                    phrase.AddValue(QString::number(type.FILE_TP_ID));
        m_base.phrases.push_back(std::move(phrase));
    }

    void LeaveOutSidecars()
    {
        CollectionClass<CDBFileTypeRec> types;
        if (m_database.Do(Request::GetFileTypeList, QString(), types))
            for (const CDBFileTypeRec& type : types)
                if (type.EXT_LIST == u"XMP" || type.EXT_LIST == u"THM")
                    m_base.phrases.push_back({.FieldName = "FileTypeID",
                        .Operator = int(NotEqual),
                        .ValueText = QString::number(type.FILE_TP_ID)});
    }

    // One for the collections that hold pictures, and one for each whose pictures follow from rules.
    std::vector<CDBSearchCriteria> MakeCollectionSearches()
    {
        std::vector<CDBSearchCriteria> searches;
        CDBIDVector plain;
        CCollectionHelper& collections = *m_dataManager.GetCollectionHelper();
        const CCatalogAnswers answers;
        for (const int64_t id : m_query.collections) {
            if (!answers.AreComplete()) // each further question would wait as long
                break;
            CDBCollectionRec collection;
            if (m_database.Insist(Request::GetCollectionInfo, id, collection) == CatalogResult::Done
                && collection.ATTRIBS & CollectionAttribute::Smart) {
                CDBSearchCriteria& search = searches.emplace_back(m_base);
                for (const CDBQueryPhraseRec& rule :
                    collections.GetQueryRules(id).value_or(std::vector<CDBQueryPhraseRec>()))
                    AddRule(search, rule);
                if (search.phrases.size() > m_base.phrases.size())
                    continue;
                searches.pop_back(); // without rules it would be the whole catalog
            }
            plain.Add(id);
        }
        if (!plain.IsEmpty()) {
            CDBSearchCriteria& search = searches.emplace_back(m_base);
            search.collectionIDs = plain;
            if (m_query.allCollections)
                search.flags |= SearchFlag::EveryCollection;
        }
        return searches;
    }

    CDirRefTable ToEntries(const CollectionClass<CDBAssetRec>& records)
    {
        CDirRefTable found;
        for (const CDBAssetRec& record : records)
            if (record.FILE_TP_ID != FolderItemType) // words are found in their names, too
                found.Add(m_entries.GetEntry(record));
        return found;
    }

    CatalogResult Stream(const CDBSearchCriteria& criteria)
    {
        return m_database.Ask(Request::StreamAssetList, criteria,
            [&](const CollectionClass<CDBAssetRec>& records) { return m_take(ToEntries(records)); });
    }

    CatalogResult Unite(const std::vector<CDBSearchCriteria>& searches)
    {
        std::unordered_set<DirEntryRefCountPtr> seen;
        for (const CDBSearchCriteria& criteria : searches) {
            const CatalogResult result
                = m_database.Ask(Request::StreamAssetList, criteria, [&](const CollectionClass<CDBAssetRec>& records) {
                      CDirRefTable fresh;
                      for (const DirEntryRefCountPtr& entry : ToEntries(records))
                          if (seen.insert(entry).second)
                              fresh.Add(entry);
                      return m_take(fresh);
                  });
            if (result != CatalogResult::Done)
                return result;
        }
        return CatalogResult::Done;
    }

    CatalogResult Intersect(const std::vector<CDBSearchCriteria>& searches)
    {
        CDirRefTable common;
        for (const CDBSearchCriteria& criteria : searches) {
            CollectionClass<CDBAssetRec> records;
            const CatalogResult result = m_database.Ask(Request::GetAssetList, criteria, records);
            if (result != CatalogResult::Done)
                return result;
            const CDirRefTable found = ToEntries(records);
            if (&criteria == &searches.front())
                common = found;
            else
                common.IntersectWith(found);
            if (!m_take({}))
                return CatalogResult::Cancelled;
        }
        return m_take(common) ? CatalogResult::Done : CatalogResult::Cancelled;
    }

    CatalogResult CollectIDs(std::vector<CDBSearchCriteria> searches, CDBIDSet& ids)
    {
        if (searches.empty())
            searches.push_back(m_base);
        for (CDBSearchCriteria& where : searches) {
            where.resultFields = 0;
            where.resultFieldIDs = {};
            CollectionClass<CDBAssetRec> records;
            if (const CatalogResult result = m_database.Ask(Request::GetAssetList, where, records);
                result != CatalogResult::Done)
                return result;
            const bool narrows = m_query.allCollections && &where != &searches.front();
            const CDBIDSet before = narrows ? std::exchange(ids, {}) : CDBIDSet();
            for (const CDBAssetRec& record : records)
                if (!narrows || before.contains(record.ASSET_ID))
                    ids.insert(record.ASSET_ID);
        }
        return CatalogResult::Done;
    }

    // Words may stand in names, captions, keywords and every other text; the other conditions say where to look.
    CatalogResult SearchWords(std::vector<CDBSearchCriteria> searches)
    {
        CDBQueryInterface::WordQuery words;
        words.text = m_query.text;
        words.fileNames = m_query.textScopes & TextInFileNames;
        words.categoryNames = m_query.textScopes & TextInCategories;
        words.folderNames = m_query.textScopes & TextInFolderNames;
        words.personNames = m_query.textScopes & TextInPeople;
        words.personLinks = m_query.personLinks;
        words.fields = m_base.resultFields;
        words.fieldIDs = m_base.resultFieldIDs;
        if (HasConditions(m_query)) {
            words.onlyThese = std::make_shared<CDBIDSet>();
            if (const CatalogResult result = CollectIDs(std::move(searches), *words.onlyThese);
                result != CatalogResult::Done)
                return result;
        }
        return m_database.Ask(Request::StreamFullTextSearch, words,
            [&](const CollectionClass<CDBAssetRec>& records) { return m_take(ToEntries(records)); });
    }

    CDataManager& m_dataManager;
    CDatabaseAccess& m_database;
    const CatalogQuery& m_query;
    const TakeFound& m_take;
    CRecordEntries m_entries;
    CDBSearchCriteria m_base;
};

CatalogResult RunSingleSearches(
    CDataManager& dataManager, const CatalogQuery& query, const ViewDataRequest& view, const TakeFound& take)
{
    std::vector<CatalogQuery> narrowing, delivering = query.singleSearches;
    CatalogQuery rest = query;
    rest.singleSearches.clear();
    if (HasConditions(rest) || !rest.text.isEmpty())
        narrowing.push_back(std::move(rest));
    for (; query.allSingleSearches && delivering.size() > 1; delivering.pop_back())
        narrowing.push_back(delivering.back());

    std::unordered_map<DirEntryRefCountPtr, size_t> passed; // how many of the narrowing ones; one more: delivered
    const auto run = [&](const CatalogQuery& search, size_t step) {
        return RunCatalogQuery(dataManager, search, view, [&](const CDirRefTable& found) {
            CDirRefTable fresh;
            for (const DirEntryRefCountPtr& entry : found)
                if (size_t& count = passed[entry]; count == step && ++count > narrowing.size())
                    fresh.Add(entry);
            return take(fresh);
        });
    };
    CatalogResult result = CatalogResult::Done;
    for (size_t step = 0; step < narrowing.size() && result == CatalogResult::Done; ++step)
        result = run(narrowing[step], step);
    for (size_t i = 0; i < delivering.size() && result == CatalogResult::Done; ++i)
        result = run(delivering[i], narrowing.size());
    return result;
}

} // namespace

CatalogResult RunCatalogQuery(
    CDataManager& dataManager, const CatalogQuery& query, const ViewDataRequest& view, const TakeFound& take)
{
    if (query.findsNothing)
        return CatalogResult::Done;
    if (!query.singleSearches.empty())
        return RunSingleSearches(dataManager, query, view, take);
    return dataManager.GetDatabase() ? CQueryRunner(dataManager, query, view, take).Run()
                                     : CatalogResult::CatalogNotFound;
}

std::optional<int> CountCatalogQuery(CDataManager& dataManager, const CatalogQuery& query)
{
    return dataManager.GetDatabase() ? CQueryRunner(dataManager, query, {}, {}).Count() : std::nullopt;
}

CDirRefTable KeepWhatCatalogAllows(
    CDataManager& dataManager, const CatalogQuery& query, CDirRefTable named, const CDirRefTable& found)
{
    named.RemoveEntries(found);
    if (named.IsEmpty() || !named.LoadRecords(dataManager, AssetField::NAME))
        return named;
    CDirRefTable known = named.Filter([](const IDirEntry& entry) { return entry.GetAssetID(LoadMode::Loaded) != 0; });
    if (known.IsEmpty())
        return named;
    // It is asked again: a scan may have stored them after its first answer.
    const CatalogResult result = RunCatalogQuery(dataManager, query, {}, [&](const CDirRefTable& allowed) {
        known.RemoveEntries(allowed);
        return true;
    });
    if (result == CatalogResult::Done)
        named.RemoveEntries(known);
    return named;
}

// ---- records

DirEntryRefCountPtr CRecordEntries::GetEntry(const CDBAssetRec& record)
{
    const DirEntryRefCountPtr folder = GetFolder(record);
    DirEntryRefCountPtr entry = m_dataManager.GetEntryFactory().GetChildEntry(folder, record.NAME);
    if (!entry)
        return {};
    if (auto& item = static_cast<CDirEntry&>(*entry); !item.HasFileInfo()) // else the disk has told
        item.SetFileKind(record.FILE_TP_ID == FolderItemType ? orv::FileKind::Folder : orv::FileKind::File, false);
    entry->MergeRecord(record);
    return entry;
}

DirEntryRefCountPtr CRecordEntries::GetFolder(const CDBAssetRec& record)
{
    DirEntryRefCountPtr& folder = m_folders[record.FOLDER_ID];
    if (!folder)
        folder = m_dataManager.GetEntryForPlace(record.FolderRootID, record.FolderPath);
    return folder;
}

std::optional<std::unordered_map<int64_t, int>> ReadPlaces(
    const CDatabaseAccess& database, ListingSort::Manual of, int64_t id)
{
    CollectionClass<CDBAssetLinkRec> links;
    if ((of == ListingSort::Manual::Category ? database.Insist(Request::GetCategoryAssetJoinList, id, false, links)
                                             : database.Insist(Request::GetCollectionAssetJoinList, id, false, links))
        != CatalogResult::Done)
        return {};
    std::unordered_map<int64_t, int> places;
    for (const CDBAssetLinkRec& link : links)
        places[link.ASSET_ID] = link.SORT_ORDER;
    return places;
}
