// CDBFieldSetFieldTable: the metadata fields of a catalog, what each is called and where its values lie.
//
// Every fixed column of an asset has a row here, too. All rows are kept in memory until somebody changes the table.
#pragma once

#include "Common/Catalog/Records/FieldRecords.h"
#include "Common/Catalog/Tables/CDBRecordTable.h"

#include <QHash>

class CDBFieldSetFieldTable : public CDBRecordTable<CDBFieldSetFieldRec, &CDBFieldSetFieldRec::FLD_SET_ID> {
public:
    explicit CDBFieldSetFieldTable(CDBConnectionCore& core);

    // Without a column name the field gets one from its id: COL00041. DuplicateKey for a display name that is taken.
    CatalogResult AddRecord(CDBFieldSetFieldRec& field);
    CatalogResult UpdateClientID(CDBFieldSetFieldRec& field, int32_t clientID);
    CatalogResult SetRelatedFieldID(CDBFieldSetFieldRec& field, int64_t relatedID);

    // From memory; valid until the next call. Null: there is no such field.
    [[nodiscard]] const CDBFieldSetFieldRec* Find(int64_t fieldID);
    [[nodiscard]] const CDBFieldSetFieldRec* FindByName(const QString& displayName); // letter case counts
    [[nodiscard]] const CDBFieldSetFieldRec* FindByText(int textNumber);             // a default field
    [[nodiscard]] const Records& GetFields();                                        // in the order of their ids

    CatalogResult GetColumnNameByClientID(int32_t clientID, std::string& column); // stays when no field has the id
    CatalogResult GetFieldIDsByClientID(ClientID2DBFSFMap& fields, vClientID2LookupListID& lists);
    [[nodiscard]] bool IsListUsed(int64_t listID);

private:
    template<class T>
    CatalogResult Change(CDBFieldSetFieldRec& field, const char* column, T CDBFieldSetFieldRec::*member, T value);
    void BindFields() override;

    Records m_cache;
    QHash<QString, int64_t> m_byName;
    int32_t m_cacheStamp = -1; // the table's change count when the rows were read
};

// The tables beside the asset table in which columns of assets lie.
class CDBFieldSetTableTable : public CDBRecordTable<CDBFieldSetTableRec, &CDBFieldSetTableRec::FS_TABL_ID> {
public:
    explicit CDBFieldSetTableTable(CDBConnectionCore& core);
};
