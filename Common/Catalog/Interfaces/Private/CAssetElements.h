// CAssetElements: the pictures of an exchange document, with the disks on which they lie.
#pragma once

#include "Common/Catalog/Interfaces/CDBMaintenanceInterface.h"
#include "Common/Catalog/Records/ExchangeElements.h"

#include <optional>

class CAssetElements {
public:
    explicit CAssetElements(CDBConnectionCore& core);

    CatalogResult Export(const CatalogExport& what, CXMLORVDatabase& document, CDBProgress& progress);
    CatalogResult Import(const CatalogImport& what, const CXMLORVDatabase& document, CDBProgress& progress);
    [[nodiscard]] static CDBFolderRootRec ToRoot(const CXMLFolderRoot& element);

private:
    struct Place {
        int64_t rootID = 0;
        QString path; // "A\B\"
    };
    CatalogResult ReadElement(int64_t assetID, CXMLAsset& element);
    CatalogResult ImportRoots(const CatalogImport& what, const CXMLORVDatabase& document);
    [[nodiscard]] std::optional<Place> FindPlace(const QString& folder) const;
    CatalogResult ImportElement(const CXMLAsset& element, const Place& place);
    [[nodiscard]] int64_t FindFileType(const CXMLAsset& element) const;

    CDBConnectionCore& m_core;
    CDBTableManager& m_tables;
    std::map<QString, Place> m_places; // by how a folder's text begins: "<local\0a1b2c3d>", "%mydocuments%"
};
