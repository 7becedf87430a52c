// CDBFieldSetInterface: the metadata fields of a catalog.
#pragma once

#include "Common/Catalog/Interfaces/CDBInterfaceBase.h"
#include "Common/Catalog/Records/FieldRecords.h"

class CDBFieldSetInterface : public CDBInterfaceBase {
public:
    using CDBInterfaceBase::CDBInterfaceBase;

    CatalogResult GetFieldSetFieldList(CollectionClass<CDBFieldSetFieldRec>& fields);
    CatalogResult GetFieldSetFieldInfo(int64_t fieldID, CDBFieldSetFieldRec& field);
    CatalogResult GetFieldSetFieldInfoByName(const QString& displayName, CDBFieldSetFieldRec& field);
    CatalogResult GetFieldSetFieldIDsOrderByClientID(ClientID2DBFSFMap& fields, vClientID2LookupListID& lists);
    CatalogResult UpdateClientID(CDBFieldSetFieldRec& field, int32_t clientID);

    // These change the asset table: only over an exclusive connection.
    CatalogResult AddFieldSetFields(std::vector<CDBFieldSetFieldRec>& fields, std::vector<CDBFieldPair>& pairs);
    CatalogResult DeleteFieldSetFields(const CDBIDVector& fieldIDs);

private:
    CatalogResult AddDefinitions(std::vector<CDBFieldSetFieldRec>& fields, std::vector<CDBFieldPair>& pairs,
        std::vector<CDBFieldSetFieldRec>& added);
};
