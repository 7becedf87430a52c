#include "Common/Catalog/Tables/Fields/CDBFieldSetFieldTable.h"

#include "Common/Utils/ResourceLibrary.h"

#include <fmt/format.h>

using enum CatalogResult;
using Rec = CDBFieldSetFieldRec;
using SetTable = CDBFieldSetTableRec;

CDBFieldSetFieldTable::CDBFieldSetFieldTable(CDBConnectionCore& core)
    : CDBRecordTable(core,
        {.name = "FieldSetField",
            .idField = "FLD_SET_ID",
            .fields = {{"COL_NAME", 'C', 10}, {"DISP_NAME", 'C', 100}, {"DATA_TYPE", 'I'}, {"LUL_ID", 'B'},
                {"REL_ID", 'B'}, {"FS_TABL_ID", 'B'}, {"CLIENT_ID", 'I'}, {"SIZE", 'I'}, {"DECIMALS", 'I'},
                {"ATTRS", 'I'}, {"IS_INDEXED", 'I'}, {"IS_FULLTXT", 'I'}},
            .tags = {{"D_NAME_TAG", "DISP_NAME", NotDeleted, xbase::DuplicateKey}, {"LL_ID_TAG", "LUL_ID"},
                {"REL_ID_TAG", "REL_ID"}, {"FSC_ID_TAG", "CLIENT_ID", NotDeleted}}},
        {Column<Rec, &Rec::COL_NAME>("COL_NAME"), Column<Rec, &Rec::DISP_NAME>("DISP_NAME"),
            Column<Rec, &Rec::DATA_TYPE>("DATA_TYPE"), Column<Rec, &Rec::LUL_ID>("LUL_ID"),
            Column<Rec, &Rec::REL_ID>("REL_ID"), Column<Rec, &Rec::FS_TABL_ID>("FS_TABL_ID"),
            Column<Rec, &Rec::CLIENT_ID>("CLIENT_ID"), Column<Rec, &Rec::SIZE>("SIZE"),
            Column<Rec, &Rec::DECIMALS>("DECIMALS"), Column<Rec, &Rec::ATTRS>("ATTRS"),
            Column<Rec, &Rec::IS_INDEXED>("IS_INDEXED"), Column<Rec, &Rec::IS_FULLTXT>("IS_FULLTXT")})
{
}

CatalogResult CDBFieldSetFieldTable::AddRecord(CDBFieldSetFieldRec& field)
{
    const Unlocker unlocker(*this);
    CATALOG_TRY(AppendRecord(field));
    if (field.COL_NAME.empty()) {
        field.COL_NAME = fmt::format("COL{:05}", field.FLD_SET_ID);
        Set("COL_NAME", field.COL_NAME);
        CATALOG_TRY(WriteRow());
        field.TS = Stamp();
    }
    return Success;
}

template<class T>
CatalogResult CDBFieldSetFieldTable::Change(
    CDBFieldSetFieldRec& field, const char* column, T CDBFieldSetFieldRec::*member, T value)
{
    CATALOG_TRY(SeekID(field.FLD_SET_ID));
    const Unlocker unlocker(*this);
    CATALOG_TRY(LockRow());
    Set(column, value);
    CATALOG_TRY(WriteRow());
    field.*member = value;
    return Success;
}

CatalogResult CDBFieldSetFieldTable::UpdateClientID(CDBFieldSetFieldRec& field, int32_t clientID)
{
    return Change(field, "CLIENT_ID", &Rec::CLIENT_ID, clientID);
}

CatalogResult CDBFieldSetFieldTable::SetRelatedFieldID(CDBFieldSetFieldRec& field, int64_t relatedID)
{
    return Change(field, "REL_ID", &Rec::REL_ID, relatedID);
}

const CDBFieldSetFieldTable::Records& CDBFieldSetFieldTable::GetFields()
{
    const int32_t stamp = Data().changeCount();
    if (stamp != m_cacheStamp) {
        m_cache.RemoveAll();
        m_byName.clear();
        if (Succeeded(GetRecordList(m_cache)))
            m_cacheStamp = stamp; // taken before reading: what changed meanwhile is read again
        for (const Rec& field : m_cache)
            m_byName.insert(field.DISP_NAME, field.FLD_SET_ID);
    }
    return m_cache;
}

const CDBFieldSetFieldRec* CDBFieldSetFieldTable::Find(int64_t fieldID)
{
    return GetFields().Find(fieldID);
}

const CDBFieldSetFieldRec* CDBFieldSetFieldTable::FindByName(const QString& displayName)
{
    const Records& fields = GetFields();
    const auto found = m_byName.constFind(displayName);
    return found == m_byName.constEnd() ? nullptr : fields.Find(*found);
}

const CDBFieldSetFieldRec* CDBFieldSetFieldTable::FindByText(int textNumber)
{
    return FindByName(orv::Str(textNumber));
}

CatalogResult CDBFieldSetFieldTable::GetFieldIDsByClientID(ClientID2DBFSFMap& fields, vClientID2LookupListID& lists)
{
    return VisitAll("FSC_ID_TAG", [&] {
        const auto clientID = Get<int32_t>("CLIENT_ID");
        if (clientID == 0)
            return;
        fields.try_emplace(clientID, CDBFieldByClient{CurrentID(), Get<FieldKind>("DATA_TYPE")});
        if (const auto listID = Get<int64_t>("LUL_ID"))
            lists.emplace_back(clientID, listID);
    });
}

CatalogResult CDBFieldSetFieldTable::GetColumnNameByClientID(int32_t clientID, std::string& column)
{
    return clientID == 0 ? Success : VisitRows("FSC_ID_TAG", clientID, [&] { column = Get<std::string>("COL_NAME"); });
}

void CDBFieldSetFieldTable::BindFields()
{
    CDBRecordTable::BindFields();
    m_cacheStamp = -1; // a table that is opened again counts from 0
}

bool CDBFieldSetFieldTable::IsListUsed(int64_t listID)
{
    return HasLiveRow("LL_ID_TAG", listID);
}

CDBFieldSetTableTable::CDBFieldSetTableTable(CDBConnectionCore& core)
    : CDBRecordTable(core,
        {.name = "FieldSetTable",
            .idField = "FS_TABL_ID",
            .fields = {{"NAME", 'C', 240}},
            .tags = {{"NAME_TAG", "NAME", NotDeleted, xbase::DuplicateKey}}},
        {Column<SetTable, &SetTable::NAME>("NAME")})
{
}
