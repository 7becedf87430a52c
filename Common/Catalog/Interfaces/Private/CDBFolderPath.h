// CDBFolderPath: completes the records of a list with the path of their folder and whether that can be taken out.
//
// It remembers every folder that it has read, so it lives for one list only.
#pragma once

#include "Common/Catalog/Records/CDBAssetRec.h"

#include <unordered_map>

class CDBTableManager;

class CDBFolderPath {
public:
    explicit CDBFolderPath(CDBTableManager& tables)
        : m_tables(tables)
    {
    }

    // What `fields` ask for: AssetField::FolderPath and Removable. The record's folder must be known.
    CatalogResult Complete(CDBAssetRec& record, AssetField::Mask fields);

private:
    struct Folder {
        int64_t rootID = 0;
        QString path{};
        bool isRemovable = false;
    };
    CatalogResult Read(int64_t folderID, Folder& folder);

    CDBTableManager& m_tables;
    std::unordered_map<int64_t, Folder> m_folders;
};
