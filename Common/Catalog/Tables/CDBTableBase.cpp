#include "Common/Catalog/Tables/CDBTableBase.h"

#include "Common/Catalog/Records/CDBProgress.h"
#include "Common/Catalog/Tables/CDBConnectionCore.h"
#include "Common/Catalog/Tables/CDBTableManager.h"
#include "Common/Platform/Files.h"
#include "Common/Utils/PathUtils.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Common/XBase/Code4.h"

#include <fmt/format.h>

#include <algorithm>
#include <utility>

using enum CatalogResult;

namespace {

constexpr const char* s_idTag = "ID_TAG"; // deleted rows, too
constexpr const char* s_liveIDTag = "ID_ND_TAG";

// Sets a value of the engine for as long as it lives.
template<class T>
class Setting {
public:
    Setting(T& variable, T value)
        : m_variable(variable)
        , m_before(std::exchange(variable, value))
    {
    }
    ~Setting() { m_variable = m_before; }
    Setting(const Setting&) = delete;
    Setting& operator=(const Setting&) = delete;

private:
    T& m_variable;
    T m_before;
};

} // namespace

std::string TwoIDs(const char* first, const char* second, int digits)
{
    // Catalogs made by other programs have exactly these texts.
    return digits == 10 ? fmt::format("STRZERO({}, 10) + STRZERO({}, 10)", first, second)
                        : fmt::format("STRZERO({0},{2})+STRZERO({1},{2})", first, second, digits);
}

CDBTableBase::CDBTableBase(CDBConnectionCore& core, TableSchema schema)
    : m_core(core)
    , m_schema(std::move(schema))
{
}

CDBTableBase::~CDBTableBase() = default;

CDBTableManager& CDBTableBase::Tables() const
{
    return m_core.Tables();
}

CatalogResult CDBTableBase::Map(int status) const
{
    switch (status) {
    case xbase::NotLocked:
        return Locked;
    case xbase::DuplicateKey:
        return DuplicateKey;
    case xbase::NoTag:
        return NoTag;
    default:
        return status < 0 ? m_core.CheckKitError() : Success;
    }
}

xbase::Field4& CDBTableBase::Field(std::string_view name)
{
    xbase::Field4* field = m_data->field(name);
    if (!field)
        qFatal("The table %s has no column %.*s", m_schema.name.c_str(), static_cast<int>(name.size()), name.data());
    return *field;
}

// --- Files

void CDBTableBase::AddIDTags(xbase::Tag4info& tags, const TableSchema& schema) const
{
    const int unique = schema.ownIDs ? 0 : xbase::DuplicateKey;
    tags.add(s_idTag, schema.idField, {}, unique);
    tags.add(s_liveIDTag, schema.idField, NotDeleted, unique);
}

CatalogResult CDBTableBase::CreateTable()
{
    return CreateFiles(m_schema);
}

CatalogResult CDBTableBase::CreateFiles(const TableSchema& schema)
{
    CATALOG_TRY(CloseTable());
    xbase::Field4info fields;
    fields.items = schema.fields;
    xbase::Tag4info tags;
    tags.items = schema.tags;
    xbase::Code4& engine = m_core.Engine();
    fields.add(schema.idField, 'B', 8, 0, schema.ownIDs ? xbase::PlainField : xbase::AutoIncrement);
    fields.add("TS", '7', 8, 0, xbase::AutoTimestamp);
    AddIDTags(tags, schema);

    const Setting replace(engine.safety, false);
    const Setting blocks(engine.memSizeMemo, schema.smallMemos ? 64 : 512);
    const auto table = engine.create(m_core.TablePath(schema.name).c_str(), fields, tags);
    if (!table)
        return engine.errorCode == xbase::NotOpened ? TableBusy : m_core.CheckKitError();
    return Map(table->close());
}

CatalogResult CDBTableBase::OpenTable()
{
    if (IsOpen())
        return Success;
    xbase::Code4& engine = m_core.Engine();
    const std::string path = m_core.TablePath(m_schema.name);
    bool headerMended = false;
    bool indexMended = false;
    while (!(m_data = engine.open(path))) {
        const int error = engine.errorCode;
        if (error == xbase::FileMissing || error == xbase::NotOpened) {
            engine.errorCode = 0;
            return error == xbase::FileMissing ? TableMissing : TableBusy;
        }
        if (error == xbase::MemoDamaged) {
            engine.errorCode = 0;
            return TableDamaged;
        }
        const bool headerDamaged = error == xbase::NotADataFile;
        if (engine.readOnly || !(headerDamaged || error == xbase::IndexDamaged))
            return m_core.CheckKitError();
        if (std::exchange(headerDamaged ? headerMended : indexMended, true))
            return TableDamaged;
        engine.errorCode = 0;
        if (headerDamaged) {
            const int status = xbase::Code4::repairHeader(path + ".dbf");
            if (status != xbase::Done)
                return status == xbase::NotOpened ? TableBusy : TableDamaged;
        } else {
            CATALOG_TRY(RebuildIndex());
        }
    }
    if (!HasItsColumns()) {
        m_data.reset();
        return TableDamaged;
    }
    if (!engine.readOnly && !HasItsTagsAndFields()) {
        m_data.reset();
        CATALOG_TRY(RebuildIndex());
        if (!(m_data = engine.open(path)))
            return std::exchange(engine.errorCode, 0) == xbase::NotOpened ? TableBusy : TableDamaged;
    }
    Rebind();
    return Success;
}

// A program that was ended while it added a field may have left one without its column.
bool CDBTableBase::HasItsTagsAndFields()
{
    xbase::Tag4info tags;
    static_cast<void>(GetIndexInfo(tags)); // when it fails, so does a rebuild
    AddIDTags(tags, m_schema);
    return std::ranges::all_of(tags.items, [&](const auto& tag) { return m_data->tag(tag.name); })
        && std::ranges::all_of(GetFieldColumns().items, [&](const auto& column) { return m_data->field(column.name); });
}

bool CDBTableBase::HasItsColumns()
{
    const auto has = [&](const std::string& name) { return m_data->field(name) != nullptr; };
    return has(m_schema.idField) && has("TS")
        && std::ranges::all_of(m_schema.fields, has, &xbase::Field4info::Item::name);
}

void CDBTableBase::Rebind()
{
    m_idField = &Field(m_schema.idField);
    m_stampField = &Field("TS");
    BindFields();
}

// Only the table class knows the tags of an index that is gone. Nobody else may have the table open meanwhile.
CatalogResult CDBTableBase::RebuildIndex()
{
    xbase::Code4& engine = m_core.Engine();
    const Setting withoutIndex(engine.autoOpen, false);
    const Setting alone(engine.accessMode, 1);
    const auto table = engine.open(m_core.TablePath(m_schema.name));
    if (!table) {
        const int error = std::exchange(engine.errorCode, 0);
        return error == xbase::NotOpened ? TableBusy : TableDamaged;
    }
    xbase::Field4info missing = GetFieldColumns();
    std::erase_if(missing.items, [&](const auto& column) { return table->field(column.name); });
    if (!missing.items.empty())
        CATALOG_TRY(Map(table->fieldsAdd(missing)));
    xbase::Tag4info tags;
    CATALOG_TRY(GetIndexInfo(tags));
    AddIDTags(tags, m_schema);
    int status = table->indexCreate(tags);
    if (status == xbase::DuplicateKey && table->pack() == xbase::Done) // the second row may be a deleted one
        status = table->indexCreate(tags);
    engine.errorCode = 0;
    return status == xbase::Done ? Success : TableDamaged;
}

CatalogResult CDBTableBase::GetIndexInfo(xbase::Tag4info& tags)
{
    tags.items = m_schema.tags;
    return Success;
}

CatalogResult CDBTableBase::CloseTable()
{
    if (!IsOpen())
        return Success;
    const int status = m_data->close();
    m_data.reset();
    return Map(status);
}

CatalogResult CDBTableBase::SetDamagedFilesAside()
{
    CATALOG_TRY(CloseTable());
    const QString path = orv::PathCombine(m_core.Folder(), QString::fromStdString(m_schema.name));
    for (const QString extension : {".dbf", ".cdx", ".fpt"}) {
        if (orv::FileExists(path + extension)
            && !orv::RenameFile(path + extension, path + ".damaged" + extension, orv::IfThere::Replace))
            return SystemError;
    }
    return Success;
}

// --- Locks

CatalogResult CDBTableBase::LockRow()
{
    return Map(m_data->lock(m_data->recNo()));
}

CatalogResult CDBTableBase::LockAppend()
{
    return Map(m_data->lockAppend());
}

void CDBTableBase::Unlock()
{
    if (!(m_optimizing && m_core.HoldsTableLocks()))
        m_data->unlock();
}

CatalogResult CDBTableBase::StartOptimization(bool lock)
{
    CATALOG_TRY(Map(m_data->optimize(1)));
    CATALOG_TRY(Map(m_data->optimizeWrite(1)));
    if (lock)
        CATALOG_TRY(Map(m_core.Engine().lockAdd(*m_data)));
    m_optimizing = true;
    return Success;
}

void CDBTableBase::EndOptimization()
{
    m_data->optimizeWrite(-1);
    m_data->optimize(-1);
    m_optimizing = false;
}

// --- Rows

bool CDBTableBase::HasKey(const char* tag, int64_t key)
{
    return Tag(tag) && Tag(tag)->findDouble(static_cast<double>(key)) == xbase::Done;
}

bool CDBTableBase::HasKey(const char* tag, const std::string& key)
{
    return Tag(tag) && Tag(tag)->find(key, false) == xbase::Done;
}

bool CDBTableBase::HasLiveRow(const char* tag, int64_t key)
{
    return VisitRows(tag, key, [] { return InUse; }) == InUse;
}

CatalogResult CDBTableBase::CheckIDExists(int64_t id)
{
    if (!Tag(s_liveIDTag)) // of a table that may only be read
        return NoTag;
    const int status = Tag(s_liveIDTag)->findDouble(static_cast<double>(id));
    return status == xbase::AfterKey || status == xbase::EndOfFile ? NoSuchRecord : Map(status);
}

CatalogResult CDBTableBase::SeekID(int64_t id)
{
    return SeekIn(s_liveIDTag, id);
}

CatalogResult CDBTableBase::SeekIn(const char* tag, int64_t key)
{
    m_data->tagSelect(Tag(tag));
    const int status = m_data->seekDouble(static_cast<double>(key));
    return status == xbase::AfterKey || status == xbase::EndOfFile ? NotFound : Map(status);
}

CatalogResult CDBTableBase::SeekIn(const char* tag, const std::string& key)
{
    m_data->tagSelect(Tag(tag));
    const int status = m_data->seek(key);
    return status == xbase::AfterKey || status == xbase::EndOfFile ? NotFound : Map(status);
}

CatalogResult CDBTableBase::FindRows(const char* tag, int64_t key, std::vector<uint32_t>& recNos)
{
    return VisitRows(tag, key, [&] { recNos.push_back(m_data->recNo()); });
}

CatalogResult CDBTableBase::FindNamed(
    const std::string& nameKey, const char* parentTag, int64_t parentID, std::vector<int64_t>& recNos)
{
    if (!Tag("NAME_TAG") || !Tag(parentTag))
        return NoTag;
    CATALOG_TRY(Map(Tag("NAME_TAG")->rowsWith(nameKey, recNos)));
    if (recNos.size() < 2)
        return Success;
    std::vector<int64_t> ofParent, both;
    CATALOG_TRY(Map(Tag(parentTag)->rowsWith(std::to_string(parentID), ofParent)));
    std::ranges::set_intersection(recNos, ofParent, std::back_inserter(both));
    recNos = std::move(both);
    return Success;
}

CatalogResult CDBTableBase::DeleteRow(uint32_t recNo)
{
    CATALOG_TRY(Map(m_data->go(recNo)));
    CATALOG_TRY(LockRow());
    return m_data->deleted() ? Success : Map(m_data->deleteRec());
}

CatalogResult CDBTableBase::DeleteRows(const char* tag, int64_t key)
{
    std::vector<uint32_t> rows;
    CATALOG_TRY(FindRows(tag, key, rows));
    const Unlocker unlocker(*this);
    for (const uint32_t row : rows)
        CATALOG_TRY(DeleteRow(row));
    return rows.empty() ? NotFound : Success;
}

CatalogResult CDBTableBase::DeleteRecordByID(int64_t id)
{
    CATALOG_TRY(SeekID(id));
    const Unlocker unlocker(*this);
    CATALOG_TRY(LockRow());
    return Map(m_data->deleteRec());
}

CatalogResult CDBTableBase::RecallRecordByID(int64_t id)
{
    CATALOG_TRY(SeekIn(s_idTag, id));
    const Unlocker unlocker(*this);
    CATALOG_TRY(LockRow());
    return m_data->deleted() ? Map(m_data->recall()) : Success;
}

CatalogResult CDBTableBase::DeleteAllRecords()
{
    const Unlocker unlocker(*this);
    CATALOG_TRY(Map(m_data->lockAll()));
    return Map(m_data->zap(1, UINT32_MAX));
}

CatalogResult CDBTableBase::GetIDs(CDBIDVector& ids)
{
    return VisitAll(s_liveIDTag, [&] { ids.Add(CurrentID()); });
}

CatalogResult CDBTableBase::FindIDs(const std::string& filter, CDBIDVector& ids)
{
    xbase::Relate4 relation(*m_data);
    return VisitRelation(relation, filter, [&] { ids.Add(CurrentID()); });
}

CatalogResult CDBTableBase::FindIDsByName(const std::function<bool(const QString& name)>& test, CDBIDVector& ids)
{
    xbase::Field4& name = Field("NAME");
    return VisitAll(s_liveIDTag, [&] {
        if (test(ReadText(name)))
            ids.Add(CurrentID());
    });
}

CatalogResult CDBTableBase::GetRecordCount(bool withDeleted, uint32_t& count)
{
    count = 0;
    if (!withDeleted)
        return VisitAll(s_liveIDTag, [&] { ++count; });
    count = m_data->recCount();
    return Success;
}

// --- Upkeep

CatalogResult CDBTableBase::Announce(int textNumber, CDBProgress* progress, std::optional<int> pass) const
{
    if (!progress)
        return Success;
    const QString text = orv::Str(textNumber).arg(QString::fromStdString(Name()));
    return progress->SetTextAndStep(pass ? QString::number(*pass) + u',' + text : text) ? Success : Cancelled;
}

CatalogResult CDBTableBase::PackTable(int pass, CDBProgress* progress)
{
    CATALOG_TRY(Announce(orv::TextId(40004, "Removing deleted records from %1…"), progress, pass));
    return Map(m_data->pack());
}

CatalogResult CDBTableBase::CompressMemo(int pass, CDBProgress* progress)
{
    CATALOG_TRY(Announce(orv::TextId(40005, "Compacting %1…"), progress, pass));
    return Map(m_data->memoCompress());
}

CatalogResult CDBTableBase::ReindexTable(int pass, CDBProgress* progress)
{
    CATALOG_TRY(Announce(orv::TextId(40006, "Rebuilding the index of %1…"), progress, pass));
    return Map(m_data->reindex());
}

CatalogResult CDBTableBase::PoundTable(const char* tag)
{
    constexpr long stride = 1000; // the system reads what lies between
    m_data->tagSelect(tag ? Tag(tag) : nullptr);
    int status = m_data->top();
    while (status == xbase::Done)
        status = m_data->skip(stride);
    return Map(status);
}

CatalogResult CDBTableBase::CheckEmpty()
{
    return m_data->recCount() == 0 ? Success : InUse;
}

CatalogResult CDBTableBase::FlushTable()
{
    return Map(m_data->flush());
}

CatalogResult CDBTableBase::DisableAutoIncrement()
{
    m_data->detachAutoIncrement();
    return Success;
}
