#include "Common/Catalog/Tables/Upkeep/CDBConfigTable.h"

#include <tuple>

using Rec = CDBConfigRec;

CDBConfigTable::CDBConfigTable(CDBConnectionCore& core)
    : CDBRecordTable(core,
        {.name = "Config",
            .idField = "CONF_ID",
            .fields = {{"MAJOR_VER", 'I'}, {"MINOR_VER", 'I'}, {"PATCH_VER", 'I'}, {"ATTRS", 'I'}, {"BKUP_N_DT", '7'},
                {"BKUP_N_DYS", 'I'}, {"BKUP_I_CNT", 'I'}, {"FD_MAJ_VER", 'I'}, {"FD_MIN_VER", 'I'}, {"FR_MAJ_VER", 'I'},
                {"FR_MIN_VER", 'I'}}},
        {Column<Rec, &Rec::MAJOR_VER>("MAJOR_VER"), Column<Rec, &Rec::MINOR_VER>("MINOR_VER"),
            Column<Rec, &Rec::PATCH_VER>("PATCH_VER"), Column<Rec, &Rec::ATTRS>("ATTRS"),
            Column<Rec, &Rec::BKUP_N_DT>("BKUP_N_DT"), Column<Rec, &Rec::BKUP_N_DYS>("BKUP_N_DYS"),
            Column<Rec, &Rec::BKUP_I_CNT>("BKUP_I_CNT"), Column<Rec, &Rec::FD_MAJ_VER>("FD_MAJ_VER"),
            Column<Rec, &Rec::FD_MIN_VER>("FD_MIN_VER"), Column<Rec, &Rec::FR_MAJ_VER>("FR_MAJ_VER"),
            Column<Rec, &Rec::FR_MIN_VER>("FR_MIN_VER")})
{
}

CatalogResult CDBConfigTable::AddDefaultRecords()
{
    CDBConfigRec record;
    record.MAJOR_VER = Major;
    record.MINOR_VER = Minor;
    record.PATCH_VER = Patch;
    record.FD_MAJ_VER = 1;
    record.FR_MAJ_VER = 1;
    return AddRecord(record);
}

CatalogResult CDBConfigTable::GetConfigRec(CDBConfigRec& record)
{
    Data().tagSelect(nullptr);
    const int status = Data().bottom();
    CATALOG_TRY(Map(status));
    if (status != xbase::Done)
        return CatalogResult::NotFound;
    ReadRecord(record);
    return CatalogResult::Success;
}

CDBConfigTable::Version CDBConfigTable::CheckVersion()
{
    CDBConfigRec record;
    if (const CatalogResult read = GetConfigRec(record); !Succeeded(read))
        return read == CatalogResult::NotFound ? Version::None : Version::Unreadable;
    return CompareVersion(record.MAJOR_VER, record.MINOR_VER);
}

CDBConfigTable::Version CDBConfigTable::CompareVersion(int32_t major, int32_t minor)
{
    const auto order = std::tie(major, minor) <=> std::tuple(Major, Minor);
    return order < 0 ? Version::Older : order > 0 ? Version::Newer : Version::Current;
}

CatalogResult CDBConfigTable::GetVersionString(QString& version)
{
    CDBConfigRec record;
    CATALOG_TRY(GetConfigRec(record));
    version = QStringLiteral("%1.%2.%3").arg(record.MAJOR_VER).arg(record.MINOR_VER).arg(record.PATCH_VER);
    return CatalogResult::Success;
}
