// Tables and parts of them for another folder: exports and backups.
#include "Common/Catalog/Tables/CDBConnectionCore.h"
#include "Common/Catalog/Tables/CDBTableBase.h"
#include "Common/Platform/FileName.h"
#include "Common/XBase/Code4.h"
#include "Common/XBase/Data4.h"

using enum CatalogResult;

namespace {

constexpr int s_copyingText = 40008;

// A temporary table with the columns and tags of `table`, also in a catalog that may only be read.
std::unique_ptr<xbase::Data4> CreateLike(xbase::Code4& engine, xbase::Data4& table)
{
    return engine.create(nullptr, xbase::Field4info(table), xbase::Tag4info(table));
}

// While one lives, new rows keep the ids and stamps that they are given.
class CKeptValues {
public:
    explicit CKeptValues(xbase::Data4& table)
        : m_table(table)
    {
        m_table.detachAutoIncrement();
        m_table.detachAutoTimestamp();
    }
    ~CKeptValues() { m_table.attachAutoValues(); }
    CKeptValues(const CKeptValues&) = delete;
    CKeptValues& operator=(const CKeptValues&) = delete;

private:
    xbase::Data4& m_table;
};

int AppendCopy(xbase::Data4& from, xbase::Data4& to, const CDBTableBase::RowCopied& copied = {})
{
    if (const int status = to.appendStart(); status != xbase::Done)
        return status;
    to.blank();
    CopyColumns(from, to);
    if (copied)
        copied(to);
    return to.append();
}

} // namespace

CatalogResult CDBTableBase::WriteCopy(xbase::Data4& table, const CopyTarget& target)
{
    CATALOG_TRY(Announce(s_copyingText, target.progress));
    const int status
        = table.copyTo(orv::ToFileBytes(target.folder) + '/' + (target.name.empty() ? Name() : target.name));
    return status == xbase::NotOpened ? TableBusy : Map(status);
}

CatalogResult CDBTableBase::CopyToFolder(const CopyTarget& target, bool structureOnly)
{
    if (!structureOnly && m_data->recCount() > 0)
        return WriteCopy(*m_data, target);
    const auto empty = CreateLike(m_core.Engine(), *m_data);
    return empty ? WriteCopy(*empty, target) : m_core.CheckKitError();
}

CatalogResult CDBTableBase::CopyRows(
    const CopyTarget& target, const std::function<bool()>& wanted, const RowCopied& copied)
{
    const auto copy = CreateLike(m_core.Engine(), *m_data);
    if (!copy)
        return m_core.CheckKitError();
    int64_t lastID = 0;
    {
        const CKeptValues kept(*copy);
        CATALOG_TRY(VisitAll("ID_ND_TAG", [&] {
            if (!wanted())
                return Success;
            lastID = CurrentID();
            return Map(AppendCopy(*m_data, *copy, copied));
        }));
    }
    CATALOG_TRY(Map(copy->autoIncrementNext(static_cast<double>(lastID + 1))));
    return WriteCopy(*copy, target);
}

CatalogResult CDBTableBase::CopySubsetTo(
    const CopyTarget& target, const char* column, xbase::IdSet& ids, const RowCopied& copied)
{
    const xbase::Field4* field = m_data->field(column);
    if (!field)
        return BadArgument;
    return CopyRows(
        target, [&] { return ids.has(field->asLong()); }, copied);
}
