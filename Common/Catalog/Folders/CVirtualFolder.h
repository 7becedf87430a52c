// CVirtualFolder: how a folder entry lists and changes its children; one class for each kind of container.
//
// An entry gets its folder on the first question that needs one. Several threads may use it at once.
#pragma once

#include "Common/Catalog/Folders/CDirRefTable.h"

#include <mutex>

class CVirtualFolder {
public:
    CVirtualFolder(CDataManager* dataManager, FolderKind kind);
    virtual ~CVirtualFolder();
    CVirtualFolder(const CVirtualFolder&) = delete;
    CVirtualFolder& operator=(const CVirtualFolder&) = delete;

    [[nodiscard]] FolderKind GetKind() const { return m_kind; }

    // Appends the children of the folder's entry. False when it was stopped or the folder can't be read.
    virtual bool EnumerateEntries(
        const DirEntryRefCountPtr& folder, CDirRefTable& children, const ListingProgress& progress, QString* error)
        = 0;
    virtual bool HasChildren(const IDirEntry& folder, bool archivesToo, bool hiddenToo);

    virtual bool CanCreateFiles(const IDirEntry& folder, QString* error);
    virtual bool CanCreateFolders(const IDirEntry& folder, QString* error);
    virtual DirEntryRefCountPtr CreateFolder(const DirEntryRefCountPtr& folder, const QString& name, QString* error);
    virtual bool IsDropTarget() const { return false; }
    virtual EntryCapabilities GetCapabilities(const IDirEntry& child) const;

protected:
    CDataManager* const m_pDataManager;

private:
    const FolderKind m_kind;
};

// For entries that are folders but hold nothing.
class CNullFolder : public CVirtualFolder {
public:
    explicit CNullFolder(CDataManager* dataManager)
        : CVirtualFolder(dataManager, FolderKind::Null)
    {
    }
    bool EnumerateEntries(const DirEntryRefCountPtr&, CDirRefTable&, const ListingProgress&, QString*) override
    {
        return true;
    }
};
