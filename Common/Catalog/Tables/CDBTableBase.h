// CDBTableBase: one table of a catalog.
//
// A table class says what the table is (TableSchema) and adds the operations on its rows. The base creates, opens and
// repairs the files, finds rows, and takes the locks. CDBKeywordTable is the example to follow.
//
// Writers go one way: an Unlocker, the lock, the columns, WriteRow. Who adds a row that must be there only once holds
// the append lock while he looks and appends: other programs use the same catalog.
//
// What leaves for another catalog or comes from one lies in the folder Exchange, for the base and all table classes.
#pragma once

#include "Common/Catalog/Records/CatalogResult.h"
#include "Common/Catalog/Records/CDBIDVector.h"
#include "Common/Catalog/Tables/FieldAccess.h"
#include "Common/XBase/Relate4.h"

#include <functional>
#include <memory>
#include <optional>
#include <string>
#include <unordered_map>
#include <vector>

class CDBConnectionCore;
class CDBProgress;
class CDBTableManager;

// Filters and keys that many tables have.
inline constexpr const char* NotDeleted = ".NOT. DELETED()";
std::string TwoIDs(const char* first, const char* second, int digits = 10); // the key whose values PairKey makes

struct TableSchema {
    std::string name{}; // of its files
    std::string idField{};
    std::vector<xbase::Field4info::Item> fields{}; // without the id and the time stamp, which every table has
    std::vector<xbase::Tag4info::Item> tags{};     // without those on the id
    bool ownIDs = false;                           // the writer gives the ids, and they may occur twice
    bool smallMemos = false;
};

// How another catalog is merged in.
namespace MergeFlag {
enum : uint32_t {
    KeepMatches = 0x1,        // rows that both have stay as they are here
    UnusedCategories = 0x2,   // also those without an asset
    ReScan = 0x4,             // merged pictures are noted, to be read again
    WithoutDevelopment = 0x8, // added camera files count as not developed yet
    UnusedKeywords = 0x10,
    UnusedCollections = 0x20, // and the rules of smart ones
};
}

// Where a copy of a table goes.
struct CopyTarget {
    QString folder{};
    std::string name{}; // empty: the table's own
    CDBProgress* progress = nullptr;
};

class CDBTableBase {
public:
    CDBTableBase(CDBConnectionCore& core, TableSchema schema);
    virtual ~CDBTableBase();
    CDBTableBase(const CDBTableBase&) = delete;
    CDBTableBase& operator=(const CDBTableBase&) = delete;

    // Files. CreateTable replaces old ones and leaves the table closed.
    virtual CatalogResult CreateTable();
    // Mends a damaged header or index. TableMissing, TableBusy when somebody holds it alone, else TableDamaged.
    virtual CatalogResult OpenTable();
    virtual CatalogResult CloseTable();
    virtual CatalogResult AddDefaultRecords() { return CatalogResult::Success; }
    [[nodiscard]] bool IsOpen() const { return m_data && m_data->isOpen(); }
    [[nodiscard]] const std::string& Name() const { return m_schema.name; }
    [[nodiscard]] const std::string& IDColumn() const { return m_schema.idField; }

    // What becomes of a table that can't be opened.
    enum class Loss { Fails, MissingIsMadeAnew, IsMadeAnew };
    [[nodiscard]] virtual Loss WhenLost() const { return Loss::Fails; }
    CatalogResult SetDamagedFilesAside(); // as NAME.damaged.*: perhaps somebody can read them one day

    // Rows by id
    CatalogResult CheckIDExists(int64_t id); // NoSuchRecord; leaves the current row alone
    virtual CatalogResult DeleteRecordByID(int64_t id);
    CatalogResult RecallRecordByID(int64_t id);
    CatalogResult DeleteAllRecords();
    CatalogResult GetIDs(CDBIDVector& ids);                             // of all live rows, ascending
    CatalogResult FindIDs(const std::string& filter, CDBIDVector& ids); // of the live rows that pass
    CatalogResult FindIDsByName(const std::function<bool(const QString& name)>& test, CDBIDVector& ids);
    CatalogResult GetRecordCount(bool withDeleted, uint32_t& count);

    // Batches: buffered, and locked as a whole when asked
    virtual CatalogResult StartOptimization(bool lock);
    virtual void EndOptimization();

    // Upkeep. The progress is told "pass,text".
    virtual CatalogResult PackTable(int pass = 0, CDBProgress* progress = nullptr);
    virtual CatalogResult CompressMemo(int pass = 0, CDBProgress* progress = nullptr);
    virtual CatalogResult ReindexTable(int pass = 0, CDBProgress* progress = nullptr);
    CatalogResult FlushTable();
    CatalogResult PoundTable(const char* tag = nullptr); // reads ahead, so that the first questions don't wait
    CatalogResult CheckEmpty();                          // InUse when it has a row, even a deleted one
    CatalogResult DisableAutoIncrement();                // new rows keep the ids that they are given

    // Copies. Rows keep their ids and stamps, and the copy goes on giving new ones.
    CatalogResult CopyToFolder(const CopyTarget& target, bool structureOnly = false);
    // The live rows whose `column` is among the ids. `copied` may look at each copy and change it.
    using RowCopied = std::function<void(xbase::Data4& copy)>;
    CatalogResult CopySubsetTo(
        const CopyTarget& target, const char* column, xbase::IdSet& ids, const RowCopied& copied = {});

    // Adds what the same table of another catalog has. The tables that it refers to have to be merged before it.
    virtual CatalogResult MergeFromTable(CDBTableBase& source, uint32_t flags, CDBProgress* progress = nullptr);
    // The id here of a row of that catalog, after the merge; LeftOut when it was refused, 0 when it wasn't wanted.
    static constexpr int64_t LeftOut = -1;
    [[nodiscard]] int64_t GetMergedID(int64_t sourceID) const;
    void SetMergedID(int64_t sourceID, int64_t id);

    [[nodiscard]] xbase::Data4& Data() { return *m_data; } // only while the table is open

protected:
    // Lets go of the table's locks at the end of a change, unless a batch holds them.
    class Unlocker {
    public:
        explicit Unlocker(CDBTableBase& table)
            : m_table(table)
        {
        }
        ~Unlocker() { m_table.Unlock(); }
        Unlocker(const Unlocker&) = delete;
        Unlocker& operator=(const Unlocker&) = delete;

    private:
        CDBTableBase& m_table;
    };

    [[nodiscard]] CatalogResult Map(int status) const; // an answer of the engine
    CatalogResult LockRow();                           // the current one; reads it again when others changed it
    CatalogResult LockAppend();
    CatalogResult WriteRow() { return Map(m_data->write()); }
    void Unlock();

    // A new row: `fill` writes its columns. It stays locked and current.
    template<class Fill>
    CatalogResult AppendRow(Fill&& fill)
    {
        CATALOG_TRY(Map(m_data->appendStart()));
        m_data->blank();
        fill();
        return Map(m_data->append());
    }

    // Many new rows at once, which costs little more than one: `fill(i)` writes the columns of the i-th and nothing
    // else.
    template<class Fill>
    CatalogResult AppendRows(size_t count, Fill&& fill)
    {
        return count == 0 ? CatalogResult::Success : Map(m_data->appendRows(count, fill));
    }

    // The live row of this id becomes the current one, else NotFound.
    CatalogResult SeekID(int64_t id);
    CatalogResult SeekIn(const char* tag, int64_t key);
    CatalogResult SeekIn(const char* tag, const std::string& key);

    // Calls `visit` for each row with this key that isn't deleted; it may answer a CatalogResult to end the walk, and
    // must not move this table.
    template<class Visit>
    CatalogResult VisitRows(const char* tag, int64_t key, Visit&& visit)
    {
        m_data->tagSelect(Tag(tag));
        const auto number = static_cast<double>(key);
        return Walk(
            m_data->seekDouble(number), [&] { return m_data->seekNextDouble(number); }, visit);
    }
    template<class Visit>
    CatalogResult VisitRows(const char* tag, const std::string& key, Visit&& visit)
    {
        m_data->tagSelect(Tag(tag));
        return Walk(
            m_data->seek(key), [&] { return m_data->seekNext(key); }, visit);
    }
    template<class Visit>
    CatalogResult VisitAll(const char* tag, Visit&& visit) // in the order of the tag
    {
        m_data->tagSelect(Tag(tag));
        return Walk(
            m_data->top(), [&] { return m_data->skip(); }, visit);
    }

    // Rows with this name under this parent. Cameras use a name again and again: only rows that have both are read.
    template<class Visit>
    CatalogResult VisitNamed(const std::string& nameKey, const char* parentTag, int64_t parentID, Visit&& visit)
    {
        std::vector<int64_t> rows;
        CATALOG_TRY(FindNamed(nameKey, parentTag, parentID, rows));
        for (const int64_t row : rows) {
            CATALOG_TRY(Map(m_data->go(static_cast<uint32_t>(row))));
            if (!m_data->deleted())
                visit();
        }
        return CatalogResult::Success;
    }

    // Calls `visit` for each live row that passes, like above. Further tables may belong to the relation.
    template<class Visit>
    CatalogResult VisitRelation(xbase::Relate4& relation, const std::string& filter, Visit&& visit)
    {
        m_data->tagSelect(nullptr);
        CATALOG_TRY(Map(relation.querySet(filter)));
        return Walk(
            relation.top(), [&] { return relation.skip(1); }, visit);
    }

    // Calls `change` for each live row with this key, to write columns of the current row.
    template<class Change>
    CatalogResult ChangeRows(const char* tag, int64_t key, Change&& change)
    {
        std::vector<uint32_t> rows; // collected first: the walk would lose its place when keys change
        CATALOG_TRY(FindRows(tag, key, rows));
        const Unlocker unlocker(*this);
        for (const uint32_t row : rows) {
            CATALOG_TRY(Map(m_data->go(row)));
            CATALOG_TRY(LockRow());
            change();
            CATALOG_TRY(WriteRow());
        }
        return CatalogResult::Success;
    }

    // Marks them as deleted. NotFound when there is none.
    CatalogResult DeleteRows(const char* tag, int64_t key);
    CatalogResult FindRows(const char* tag, int64_t key, std::vector<uint32_t>& recNos);
    CatalogResult DeleteRow(uint32_t recNo);
    [[nodiscard]] bool HasKey(const char* tag, int64_t key); // leaves the current row alone
    [[nodiscard]] bool HasKey(const char* tag, const std::string& key);
    [[nodiscard]] bool HasLiveRow(const char* tag, int64_t key); // for tags that hold deleted rows, too

    [[nodiscard]] xbase::Tag4* Tag(const char* name) { return m_data->tag(name); }
    [[nodiscard]] xbase::Field4& Field(std::string_view name); // it must exist
    template<class T>
    [[nodiscard]] T Get(std::string_view name)
    {
        T value{};
        ReadField(Field(name), value);
        return value;
    }
    template<class T>
    void Set(std::string_view name, const T& value)
    {
        WriteField(Field(name), value);
    }
    [[nodiscard]] int64_t CurrentID() const { return m_idField->asLong(); }
    [[nodiscard]] FileTime Stamp() { return ReadTime(*m_stampField); }

    // The live rows for which `wanted` is true while they are the current one.
    CatalogResult CopyRows(const CopyTarget& target, const std::function<bool()>& wanted, const RowCopied& copied = {});

    // The steps of a merge, each for the current row of `source`. NoSuchRecord passes the row over, MergeRefused marks
    // it as LeftOut; TableRefuses says that the table takes no part in merges, as it does without FindMergeMatch.
    struct Reference {
        const char* column;
        CDBTableBase* table;   // whose ids it holds
        bool optional = false; // else a row is only merged when the row that it names was
    };
    [[nodiscard]] virtual std::vector<Reference> GetReferences() const { return {}; }
    virtual CatalogResult GetMergeOrder(CDBIDVector& ids) { return GetIDs(ids); }  // asked of the source
    virtual CatalogResult AcceptMergeRecord(CDBTableBase& source, uint32_t flags); // NoSuchRecord: not wanted
    virtual CatalogResult FindMergeMatch(CDBTableBase& source, int64_t& id);       // stays 0: none
    virtual CatalogResult MergeUpdateRecord(CDBTableBase& source, int64_t id);
    virtual CatalogResult MergeAddRecord(CDBTableBase& source, int64_t& id);
    // For these steps
    template<class T>
    [[nodiscard]] static T Of(CDBTableBase& source, std::string_view name)
    {
        return source.Get<T>(name);
    }
    [[nodiscard]] static CDBTableManager& TablesOf(CDBTableBase& source) { return source.Tables(); }
    [[nodiscard]] int64_t Translated(CDBTableBase& source, std::string_view column) const; // of a reference
    CatalogResult MatchKey(const char* tag, int64_t key, int64_t& id);
    CatalogResult MatchKey(const char* tag, const std::string& key, int64_t& id);
    CatalogResult MatchText(CDBTableBase& source, const char* column, int64_t& id); // in any letter case
    // `change` has the last word on the columns. A deleted row comes back when it is overwritten.
    CatalogResult AppendMerged(CDBTableBase& source, int64_t& id, const std::function<void()>& change = {});
    CatalogResult OverwriteMerged(CDBTableBase& source, int64_t id, const std::function<void()>& change = {});
    CatalogResult TakeColumns(CDBTableBase& source, int64_t id, std::initializer_list<const char*> columns);

    // The tags beside those on the id, for a new index.
    virtual CatalogResult GetIndexInfo(xbase::Tag4info& tags);
    [[nodiscard]] virtual bool HasItsColumns();
    // Columns that come and go with the catalog's fields. Missing ones are added when the table is opened.
    [[nodiscard]] virtual xbase::Field4info GetFieldColumns() { return {}; }
    // Called when the columns of the open table are known, also after these changed.
    virtual void BindFields() { }
    void Rebind();

    [[nodiscard]] CDBTableManager& Tables() const;
    CatalogResult CreateFiles(const TableSchema& schema);

    CDBConnectionCore& m_core;
    TableSchema m_schema;

private:
    template<class Next, class Visit>
    CatalogResult Walk(int status, Next&& next, Visit& visit)
    {
        for (; status == xbase::Done; status = next()) {
            if (m_data->deleted())
                continue;
            if constexpr (std::is_void_v<decltype(visit())>)
                visit();
            else
                CATALOG_TRY(visit());
        }
        return Map(status);
    }
    CatalogResult FindNamed(
        const std::string& nameKey, const char* parentTag, int64_t parentID, std::vector<int64_t>& recNos);
    CatalogResult RebuildIndex();
    [[nodiscard]] bool HasItsTagsAndFields();
    CatalogResult Announce(int textNumber, CDBProgress* progress, std::optional<int> pass = {}) const;
    CatalogResult WriteCopy(xbase::Data4& table, const CopyTarget& target);
    CatalogResult MergeRow(CDBTableBase& source, int64_t sourceID, uint32_t flags);
    void WriteTranslated(CDBTableBase& source);
    void AddIDTags(xbase::Tag4info& tags, const TableSchema& schema) const;

    std::unique_ptr<xbase::Data4> m_data;
    xbase::Field4* m_idField = nullptr;
    xbase::Field4* m_stampField = nullptr;
    bool m_optimizing = false;
    std::unordered_map<int64_t, int64_t> m_mergedIDs; // by the id in the other catalog
};
