// CDBFieldValueTable: a table with columns that are no fixed part of it but fields of the catalog.
//
// The asset table and the sub-tables beside it (CDBSubTableBase) read and write the values of such fields here.
#pragma once

#include "Common/Catalog/Records/FieldRecords.h"
#include "Common/Catalog/Tables/CDBTableBase.h"

class CDBFieldValueTable : public CDBTableBase {
public:
    // The columns that a field needs in its table, and its tag.
    static void AddColumns(const CDBFieldSetFieldRec& field, xbase::Field4info& fields, xbase::Tag4info& tags);

protected:
    using CDBTableBase::CDBTableBase;

    [[nodiscard]] xbase::Field4info GetColumnsOfFieldsIn(int64_t tableID) const;

    // Of the current row. Fields with several values have no column.
    void ReadValue(const CDBFieldSetFieldRec& field, CDBFieldValueBase& value);
    void WriteValue(const CDBFieldSetFieldRec& field, const CDBFieldValueBase& value);
};

// One row for each asset that has a value in it. Its id is the asset's.
class CDBSubTableBase : public CDBFieldValueTable {
public:
    CDBSubTableBase(CDBConnectionCore& core, std::string name, int64_t tableID);

    CatalogResult CreateTable() override; // for the fields that the catalog has
    CatalogResult CreateWithColumns(const xbase::Field4info& fields, const xbase::Tag4info& tags);
    [[nodiscard]] int64_t TableID() const { return m_tableID; }

    // The values of these fields; the others stay as they are. An asset without a row has no values.
    CatalogResult ReadValues(
        int64_t assetID, const std::vector<const CDBFieldSetFieldRec*>& fields, CDBFieldValueRecMap& values);
    CatalogResult WriteValues(
        int64_t assetID, const std::vector<const CDBFieldSetFieldRec*>& fields, const CDBFieldValueRecMap& values);
    struct ValuesOfAsset {
        int64_t assetID;
        const CDBFieldValueRecMap* values;
        std::vector<const CDBFieldSetFieldRec*> fields;
    };
    CatalogResult WriteFirstValues(const std::vector<ValuesOfAsset>& assets);         // of new assets
    [[nodiscard]] QString GetText(const CDBFieldSetFieldRec& field, int64_t assetID); // empty without a row
    CatalogResult DeleteAsset(int64_t assetID);                                       // Success also when it has no row

private:
    CatalogResult GetIndexInfo(xbase::Tag4info& tags) override;
    xbase::Field4info GetFieldColumns() override { return GetColumnsOfFieldsIn(m_tableID); }

    const int64_t m_tableID; // in FieldSetTable
};
