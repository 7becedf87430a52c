// CDirEntryFactory: makes every directory entry, and the same one for the same item while anybody holds it.
//
// Entries hang below "/", each on its folder. Any thread may call everything; nothing here asks a disk.
#pragma once

#include "Common/Catalog/Folders/CDirRefTable.h"
#include "Common/Platform/Files.h"

#include <map>
#include <span>

class CDirEntry;

class CDirEntryFactory {
public:
    explicit CDirEntryFactory(CDataManager* dataManager);
    ~CDirEntryFactory();

    // An absolute path. The entry exists even if the file doesn't: ask it.
    DirEntryRefCountPtr GetEntryForPath(const QString& path);
    DirEntryRefCountPtr GetChildEntry(const DirEntryRefCountPtr& folder, const QString& name);
    DirEntryRefCountPtr GetSpecialEntry(EntryKind kind); // empty when the program has none of this kind
    // Only when somebody holds it.
    [[nodiscard]] DirEntryRefCountPtr FindChildEntry(const DirEntryRefCountPtr& folder, const QString& name) const;
    [[nodiscard]] CDirRefTable FindEntriesBelow(const DirEntryRefCountPtr& folder) const; // the same, at any depth

    struct FoundFile {
        QString name;
        orv::FileKind kind;
        bool isLink;
    };
    void AddFound(const DirEntryRefCountPtr& folder, std::span<const FoundFile> files, CDirRefTable& entries);

    // Of the private folder while it is open: entries below the path hang on its root, whoever asks for them.
    void SetPrivatePath(const QString& path);

    // The file has moved on disk already. False when the new path's folder can't be an entry.
    bool RenameEntry(const DirEntryRefCountPtr& entry, const QString& newPath);
    // The same for files of one folder that have passed on their names to each other.
    void ExchangeNames(const std::vector<std::pair<DirEntryRefCountPtr, QString>>& newNames);
    // The file is gone: the next one of this name is another entry.
    void RemoveEntry(const DirEntryRefCountPtr& entry);

private:
    // Under the entry lock.
    DirEntryRefCountPtr FindOrMake(
        const DirEntryRefCountPtr& folder, const QString& name, EntryKind kind = EntryKind::Item);

    CDataManager* const m_pDataManager;
    std::map<EntryKind, DirEntryRefCountPtr> m_specialEntries; // filled by the constructor only
};
