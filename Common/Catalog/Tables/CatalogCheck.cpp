#include "Common/Catalog/Tables/CatalogCheck.h"

#include "Common/Catalog/Tables/CDBTableBase.h"
#include "Common/Catalog/Tables/CDBTableManager.h"

#include <fmt/format.h>

#include <algorithm>
#include <unordered_set>

using enum CatalogResult;

namespace {

enum class Missing { Fault, Leftover };

// A column with the ids of another table's rows
struct Reference {
    const char* column;
    const char* target;
    Missing missing;
    const char* table = nullptr; // null: every table with the column but the target itself
};
constexpr Reference s_references[] = {
    {"FOLDER_ID", "Folder", Missing::Fault, "Asset"},
    {"FILE_TP_ID", "FileType", Missing::Fault, "Asset"},
    {"FOLD_RT_ID", "FolderRoot", Missing::Fault, "Folder"},
    {"PRNT_ID", "Folder", Missing::Fault, "Folder"},
    {"PRNT_ID", "Category", Missing::Fault, "Category"},
    {"CAT_ROOTID", "CategoryRoot", Missing::Fault, "Category"},
    {"PRNT_ID", "Collection", Missing::Fault, "Collection"},
    {"CLR_ROOTID", "CollectionRoot", Missing::Fault, "Collection"},
    {"PRNT_ID", "Keyword", Missing::Fault, "Keyword"},
    {"LUL_ID", "LookupList", Missing::Fault},
    {"FTSWORD_ID", "FTSWordTable", Missing::Fault},
    {"ASSET_ID", "Asset", Missing::Leftover},
    {"CAT_ID", "Category", Missing::Leftover},
    {"COL_ID", "Collection", Missing::Leftover},
    {"KW_ID", "Keyword", Missing::Leftover},
    {"LLITEM_ID", "LookupListItem", Missing::Leftover},
    {"FACE_ID", "Face", Missing::Leftover},
    {"PERSON_ID", "Person", Missing::Leftover},
    {"DESC_ID_R", "FaceDescriptor", Missing::Leftover},
    {"ACT_ID", "Activity", Missing::Leftover},
};

// Rows that a catalog has only once: these columns together differ in all live ones.
struct OnlyOnce {
    const char* table;
    std::vector<const char*> columns;
};
const std::vector<OnlyOnce>& GetOnlyOnce()
{
    static const std::vector<OnlyOnce> s_rules{{"Asset", {"FOLDER_ID", "NAME"}},
        {"Folder", {"PRNT_ID", "FOLD_RT_ID", "NAME"}}, {"FTSWordTable", {"FTSWORD"}},
        {"JoinAssetFTSWordTable", {"ASSET_ID", "FTSWORD_ID", "FLD_SET_ID"}},
        {"JoinKeywordAsset", {"KW_ID", "ASSET_ID"}}, {"JoinCategoryAsset", {"CAT_ID", "ASSET_ID"}},
        {"CollectionAsset", {"COL_ID", "ASSET_ID"}}, {"Thumb1", {"ASSET_ID"}}, {"Thumb2", {"ASSET_ID"}},
        {"Thumb3", {"ASSET_ID"}}, {"FaceThumbnail", {"FACE_ID"}}, {"PersonThumbnail", {"PERSON_ID"}}};
    return s_rules;
}

class Checker {
public:
    Checker(const std::vector<CDBTableBase*>& tables, CatalogFindings& found)
        : m_found(found)
        , m_references(ListReferences(tables))
    {
    }

    void Check(CDBTableBase& table)
    {
        if (table.Data().verify() != xbase::Done)
            Add(Missing::Fault, table, "its index doesn't fit its rows");

        std::vector<std::function<void()>> tests = MakeReferenceTests(table);
        std::unordered_set<std::string> seen;
        for (const OnlyOnce& rule : GetOnlyOnce()) {
            if (rule.table == table.Name())
                tests.push_back([&table, &rule, &seen, this] { TestOnlyOnce(table, rule, seen); });
        }
        xbase::Data4& data = table.Data();
        data.tagSelect(nullptr);
        for (int status = data.top(); status == xbase::Done; status = data.skip()) {
            if (data.deleted())
                continue;
            for (const auto& test : tests)
                test();
        }
    }

private:
    std::vector<std::function<void()>> MakeReferenceTests(CDBTableBase& table)
    {
        std::vector<std::function<void()>> tests;
        for (const TableReference& reference : m_references)
            if (reference.table == &table)
                tests.push_back([this, &table, &reference, column = table.Data().field(reference.column)] {
                    if (const int64_t id = column->asLong();
                        id > 0 && reference.target->CheckIDExists(id) == NoSuchRecord)
                        Add(reference.mayBeLeftOver ? Missing::Leftover : Missing::Fault, table, "{} {} is missing",
                            reference.target->Name(), id);
                });
        return tests;
    }

    void TestOnlyOnce(CDBTableBase& table, const OnlyOnce& rule, std::unordered_set<std::string>& seen)
    {
        std::string key;
        for (const char* column : rule.columns) {
            const xbase::Field4& field = *table.Data().field(column);
            const std::string_view bytes(field.ptr(), static_cast<size_t>(field.len()));
            key += bytes.substr(0, bytes.find_last_not_of(' ') + 1);
            key += '\1';
        }
        if (!seen.insert(key).second)
            Add(Missing::Fault, table, "there twice: {}", fmt::join(rule.columns, ", "));
    }

    template<class... Values>
    void Add(Missing kind, CDBTableBase& table, fmt::format_string<Values...> text, Values&&... values)
    {
        (kind == Missing::Fault ? m_found.faults : m_found.leftovers)
            .append(QString::fromStdString(fmt::format("{}, row {}: {}", table.Name(), table.Data().recNo(),
                fmt::format(text, std::forward<Values>(values)...))));
    }

    CatalogFindings& m_found;
    std::vector<TableReference> m_references;
};

} // namespace

std::vector<TableReference> ListReferences(const std::vector<CDBTableBase*>& openTables)
{
    std::vector<TableReference> references;
    for (CDBTableBase* table : openTables)
        for (const Reference& known : s_references)
            if ((known.table ? table->Name() == known.table : table->Name() != known.target)
                && table->Data().field(known.column))
                references.push_back(
                    {table, known.column, *std::ranges::find(openTables, known.target, &CDBTableBase::Name),
                        known.missing == Missing::Leftover});
    return references;
}

CatalogResult CheckCatalog(
    CDBTableManager& tables, CatalogFindings& found, const std::function<void(const std::string&)>& progress)
{
    const std::vector<CDBTableBase*> all = tables.GetAllTables();
    if (!std::ranges::all_of(all, &CDBTableBase::IsOpen))
        return NoTable;
    Checker checker(all, found);
    for (CDBTableBase* table : all) {
        if (progress)
            progress(table->Name());
        checker.Check(*table);
    }
    return Success;
}
