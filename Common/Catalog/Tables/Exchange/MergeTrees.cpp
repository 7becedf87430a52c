// Categories, collections and keywords between catalogs, with their links and rules.
//
// Nodes of the same name under the same parent become one. Collections only when they are of the same kind; else the
// new one gets a number behind its name.
#include "Common/Base/UpperCase.h"
#include "Common/Catalog/Records/QueryPhraseOper.h"
#include "Common/Catalog/Tables/Assets/CDBAssetTable.h"
#include "Common/Catalog/Tables/CDBTableManager.h"
#include "Common/Catalog/Tables/Fields/CDBFieldSetFieldTable.h"
#include "Common/Catalog/Tables/Fields/LookupTables.h"
#include "Common/Catalog/Tables/Trees/CategoryTables.h"
#include "Common/Catalog/Tables/Trees/CollectionTables.h"
#include "Common/Catalog/Tables/Trees/KeywordTables.h"

#include <algorithm>

using enum CatalogResult;

namespace {

bool IsSameRule(const CDBCollectionQueryRec& one, const CDBCollectionQueryRec& other)
{
    const auto lengthOf = [](const CDBCollectionQueryRec& rule) {
        return static_cast<uint64_t>(rule.SecondDate) - static_cast<uint64_t>(rule.FirstDate);
    };
    return one.Operator == other.Operator && orv::ToUpper(one.FieldName) == orv::ToUpper(other.FieldName)
        && UpperUtf8(one.ValueText) == UpperUtf8(other.ValueText) && lengthOf(one) == lengthOf(other)
        && (one.Operator == int(typQueryPhraseOper::InLast) || one.FirstDate == other.FirstDate);
}

// The name itself when no sibling has it, else the first of "name_1", "name_2", ... that none has.
template<class Records>
QString FreeName(const QString& name, const Records& siblings)
{
    const auto isTaken = [&](const QString& candidate) {
        return std::any_of(siblings.begin(), siblings.end(),
            [&](const auto& sibling) { return UpperUtf8(sibling.NAME) == UpperUtf8(candidate); });
    };
    QString free = name;
    for (int number = 1; isTaken(free); ++number)
        free = name + u'_' + QString::number(number);
    return free;
}

} // namespace

// --- Keywords and categories

auto CDBKeywordTable::GetReferences() const -> std::vector<Reference>
{
    return {{"PRNT_ID", &Tables().Get<CDBKeywordTable>()}};
}

CatalogResult CDBCategoryRootTable::AcceptMergeRecord(CDBTableBase& source, uint32_t flags)
{
    auto& categories = TablesOf(source).Get<CDBCategoryTable>();
    CDBCategoryRec top;
    if (const CatalogResult found = categories.GetTopCategory(Of<int64_t>(source, "CAT_ROOTID"), top);
        !Succeeded(found))
        return found == NotFound ? NoSuchRecord : found;
    return flags & MergeFlag::UnusedCategories ? Success : categories.IsTreeUsed(top.CAT_ID);
}

auto CDBCategoryTable::GetReferences() const -> std::vector<Reference>
{
    return {{"CAT_ROOTID", &Tables().Get<CDBCategoryRootTable>()}, {"PRNT_ID", &Tables().Get<CDBCategoryTable>()}};
}

// --- Collections

CatalogResult CDBCollectionRootTable::AcceptMergeRecord(CDBTableBase& source, uint32_t flags)
{
    auto& collections = TablesOf(source).Get<CDBCollectionTable>();
    CDBCollectionRec top;
    const CatalogResult found = collections.GetTopCollection(Of<int64_t>(source, "CLR_ROOTID"), top);
    if (!Succeeded(found))
        return found == NotFound ? NoSuchRecord : found;
    return flags & MergeFlag::UnusedCollections ? Success : collections.IsTreeUsed(top.COL_ID);
}

CatalogResult CDBCollectionRootTable::FindMergeMatch(CDBTableBase& source, int64_t& id)
{
    CATALOG_TRY(MatchText(source, "NAME", id));
    auto& ours = Tables().Get<CDBCollectionTable>();
    auto& theirs = TablesOf(source).Get<CDBCollectionTable>();
    CDBCollectionRec ourTop, theirTop;
    if (const CatalogResult found = ours.GetTopCollection(id, ourTop); !Succeeded(found))
        return IgnoreNotFound(found);
    CATALOG_TRY(theirs.GetTopCollection(Of<int64_t>(source, "CLR_ROOTID"), theirTop));
    bool equivalent = false;
    CATALOG_TRY(ours.AreCollectionsEquivalent(theirs, theirTop.COL_ID, ourTop.COL_ID, equivalent));
    if (!equivalent)
        id = 0;
    return Success;
}

CatalogResult CDBCollectionRootTable::MergeAddRecord(CDBTableBase& source, int64_t& id)
{
    Records roots;
    CATALOG_TRY(GetRecordList(roots));
    return AppendMerged(source, id, [&] { Set("NAME", FreeName(Of<QString>(source, "NAME"), roots)); });
}

auto CDBCollectionTable::GetReferences() const -> std::vector<Reference>
{
    return {{"CLR_ROOTID", &Tables().Get<CDBCollectionRootTable>()}, {"PRNT_ID", &Tables().Get<CDBCollectionTable>()}};
}

CatalogResult CDBCollectionTable::AreCollectionsEquivalent(
    CDBCollectionTable& source, int64_t sourceID, int64_t id, bool& equivalent)
{
    CDBCollectionRec theirs, ours;
    CATALOG_TRY(source.GetRecord(sourceID, theirs));
    CATALOG_TRY(GetRecord(id, ours));
    using namespace CollectionAttribute;
    if (!(theirs.ATTRIBS & Smart)) {
        constexpr int32_t set = CollectionAttribute::Set;
        equivalent = theirs.ATTRIBS & set ? (ours.ATTRIBS & set) != 0 : !(ours.ATTRIBS & (Smart | set));
        return Success;
    }
    CollectionClass<CDBCollectionQueryRec> theirRules, ourRules;
    CATALOG_TRY(source.Tables().Get<CDBCollectionQueryTable>().GetRecordsOfCollection(sourceID, theirRules));
    CATALOG_TRY(Tables().Get<CDBCollectionQueryTable>().GetRecordsOfCollection(id, ourRules));
    const auto isOurs = [&](CDBCollectionQueryRec rule) {
        Tables().Get<CDBCollectionQueryTable>().TranslateItems(rule);
        return std::any_of(ourRules.begin(), ourRules.end(), [&](const auto& our) { return IsSameRule(rule, our); });
    };
    equivalent = (ours.ATTRIBS & Smart) && theirRules.GetCount() == ourRules.GetCount()
        && std::all_of(theirRules.begin(), theirRules.end(), isOurs);
    return Success;
}

CatalogResult CDBCollectionTable::FindMergeMatch(CDBTableBase& source, int64_t& id)
{
    if (Of<int64_t>(source, "PRNT_ID") == 0) // its root has decided
        return MatchKey("COL_PR_TAG", PairKey(Translated(source, "CLR_ROOTID"), 0), id);
    CATALOG_TRY(CDBTreeTable::FindMergeMatch(source, id));
    if (id == 0)
        return Success;
    bool equivalent = false;
    CATALOG_TRY(AreCollectionsEquivalent(
        static_cast<CDBCollectionTable&>(source), Of<int64_t>(source, "COL_ID"), id, equivalent));
    if (!equivalent)
        id = 0;
    return Success;
}

CatalogResult CDBCollectionTable::MergeAddRecord(CDBTableBase& source, int64_t& id)
{
    QString name;
    if (const int64_t parentID = Translated(source, "PRNT_ID")) {
        Records siblings;
        CATALOG_TRY(GetChildren(parentID, siblings));
        name = FreeName(Of<QString>(source, "NAME"), siblings);
    } else {
        CDBCollectionRootRec root;
        CATALOG_TRY(Tables().Get<CDBCollectionRootTable>().GetRecord(Translated(source, "CLR_ROOTID"), root));
        name = root.NAME;
    }
    auto attributes = Of<int32_t>(source, "ATTRIBS");
    if (attributes & CollectionAttribute::Target) // there is one at most
        CATALOG_TRY(
            VisitAll("ID_ND_TAG", [&] { attributes &= ~(Get<int32_t>("ATTRIBS") & CollectionAttribute::Target); }));
    return AppendMerged(source, id, [&] {
        Set("NAME", name);
        Set("ATTRIBS", attributes);
    });
}

// --- Rules

auto CDBCollectionQueryTable::GetReferences() const -> std::vector<Reference>
{
    return {{"COL_ID", &Tables().Get<CDBCollectionTable>()}};
}

CatalogResult CDBCollectionQueryTable::AcceptMergeRecord(CDBTableBase&, uint32_t flags)
{
    return flags & MergeFlag::UnusedCollections ? Success : TableRefuses;
}

// Items of lists have other ids here. One that was deleted there still finds nothing. Longer ids may leave no room for
// the last ones: these are left out, as half an id would be another item.
void CDBCollectionQueryTable::TranslateItems(CDBCollectionQueryRec& rule)
{
    const CDBFieldSetFieldRec* const field
        = Tables().Get<CDBFieldSetFieldTable>().Find(QByteArray::fromStdString(rule.FieldName).toLongLong());
    if (!field || !IsLookupKind(field->DATA_TYPE) || field->COL_NAME == "KEYWORDS") // these are named by their texts
        return;
    const QStringList theirs = rule.GetValues();
    rule.ValueText.clear();
    for (const QString& item : theirs) {
        const int64_t here = Tables().Get<CDBLookupListItemTable>().GetMergedID(item.toLongLong());
        CDBQueryPhraseRec longer{.ValueText = rule.ValueText};
        longer.AddValue(QString::number(here > 0 ? here : -1));
        if (longer.ValueText.size() <= Field("CQY_VALUE").len())
            rule.ValueText = longer.ValueText;
    }
}

CatalogResult CDBCollectionQueryTable::FindMergeMatch(CDBTableBase& source, int64_t& id)
{
    CDBCollectionQueryRec theirs, ours;
    static_cast<CDBCollectionQueryTable&>(source).ReadRecord(theirs);
    TranslateItems(theirs);
    return VisitRows("CL_ID_TAG", Translated(source, "COL_ID"), [&] {
        ReadRecord(ours);
        if (IsSameRule(theirs, ours))
            id = ours.ID;
    });
}

CatalogResult CDBCollectionQueryTable::MergeAddRecord(CDBTableBase& source, int64_t& id)
{
    CDBCollectionQueryRec rule;
    static_cast<CDBCollectionQueryTable&>(source).ReadRecord(rule);
    TranslateItems(rule);
    return AppendMerged(source, id, [&] { Set("CQY_VALUE", rule.ValueText); });
}

// --- Links

auto CDBAssetLinkTable::GetReferences() const -> std::vector<Reference>
{
    return {{"ASSET_ID", &Tables().Get<CDBAssetTable>()}, {m_ownerField, &Owners()}};
}

CatalogResult CDBAssetLinkTable::FindMergeMatch(CDBTableBase& source, int64_t& id)
{
    const std::string pair = PairKey(Translated(source, m_ownerField), Translated(source, "ASSET_ID"));
    CATALOG_TRY(MatchKey(m_pairTag, pair, id));
    return id != 0 ? Success : MatchKey(m_deletedPairTag, pair, id);
}

// A link that was taken away comes back; one that is there keeps its place in the order.
CatalogResult CDBAssetLinkTable::MergeUpdateRecord(CDBTableBase& source, int64_t id)
{
    return HasKey("ID_ND_TAG", id) ? Success : OverwriteMerged(source, id);
}
