// CFileFolder: a folder of the file system. CRootFolder: the places from which the folder tree starts.
#pragma once

#include "Common/Catalog/Folders/CVirtualFolder.h"

class CFileFolder : public CVirtualFolder {
public:
    explicit CFileFolder(CDataManager* dataManager, FolderKind kind = FolderKind::FileSystem)
        : CVirtualFolder(dataManager, kind)
    {
    }

    bool EnumerateEntries(const DirEntryRefCountPtr& folder, CDirRefTable& children, const ListingProgress& progress,
        QString* error) override;
    // The same without links into drives that don't answer: whoever looked at one would wait. `silent` gets their
    // places.
    bool EnumerateAnswering(const DirEntryRefCountPtr& folder, CDirRefTable& children, const ListingProgress& progress,
        QString* error, QStringList* silent);
    bool HasChildren(const IDirEntry& folder, bool archivesToo, bool hiddenToo) override;
    bool CanCreateFiles(const IDirEntry& folder, QString* error) override;
    bool CanCreateFolders(const IDirEntry& folder, QString* error) override;
    DirEntryRefCountPtr CreateFolder(const DirEntryRefCountPtr& folder, const QString& name, QString* error) override;
    bool IsDropTarget() const override { return true; }
    EntryCapabilities GetCapabilities(const IDirEntry& child) const override;
    bool IsExcluded(const IDirEntry& folder) override; // also by the kind of its drive
};

class CRootFolder : public CVirtualFolder {
public:
    explicit CRootFolder(CDataManager* dataManager)
        : CVirtualFolder(dataManager, FolderKind::Root)
    {
    }

    bool EnumerateEntries(const DirEntryRefCountPtr& folder, CDirRefTable& children, const ListingProgress& progress,
        QString* error) override;
    bool HasChildren(const IDirEntry&, bool, bool) override { return true; }
};
