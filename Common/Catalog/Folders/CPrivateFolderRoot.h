// CPrivateFolderRoot: what people keep away from others: folders and files in encrypted archives, shown with a
// password.
//
// Several people may have one each, below "Orv Systems/data": a folder 1, 2, 3 ... for each password. It holds an
// archive 0.zip, 1.zip ... for each folder that was moved in, or for the files that came together, and Restore.zip,
// which proves the password and tells where the things came from and what the catalog knew of them. The catalog learns
// nothing of them, no disk gets them in the clear, and nobody can open them without the password, which is kept in
// memory only while the folder is open.
#pragma once

#include "Common/Catalog/Folders/CVirtualFolder.h"

#include <QMap>

// The folder above, as people see it: the archives behind the private folder are none for them, and a camera lies
// nowhere.
[[nodiscard]] DirEntryRefCountPtr GetShownParent(const IDirEntry& entry);

class CPrivateFolderRoot : public CVirtualFolder {
public:
    explicit CPrivateFolderRoot(CDataManager* dataManager)
        : CVirtualFolder(dataManager, FolderKind::PrivateRoot)
    {
    }
    [[nodiscard]] static std::shared_ptr<CPrivateFolderRoot> Get(CDataManager& dataManager);
    [[nodiscard]] static bool IsAllowed(); // an administrator may have switched it off
    [[nodiscard]] static QString GetDataFolder();
    [[nodiscard]] static bool IsPrivate(const IDirEntry& entry); // the root, or something in it

    // These wait for the disk. Any thread, but one at a time.
    bool FindStorageFolder(const QString& password);            // opens it; false: nobody has this password
    orv::Result<> CreateStorageFolder(const QString& password); // a new one, open from then on; EEXIST: it is taken
    orv::Result<> DeletePrivateFolders();                       // of the open one, with all that is in it
    [[nodiscard]] QString GetRestorePath(const IDirEntry& entry) const; // where it came from; empty: it was made here

    // What people had said about the pictures in it, which the catalog must forget: by their contents. They wait for
    // the disk, too.
    using Notes = QMap<QByteArray, QByteArray>;
    [[nodiscard]] orv::Result<Notes> GetNotes() const { return ReadNotes(GetOpen().folder); }
    orv::Result<> ChangeNotes(const std::function<void(Notes&)>& change);

    // The catalog's files still tell of what was moved here, until they are made anew. Remembered in the settings: when
    // the program is killed, that is done the next time.
    [[nodiscard]] static bool HasTraces();
    static void SetHasTraces(bool hasTraces);

    // Held by whatever brings things here or changes them, from the click on. Who closes it or wipes the traces waits.
    using Use = std::shared_ptr<const void>;
    [[nodiscard]] Use BeginUse() const { return m_uses; }
    [[nodiscard]] bool IsInUse() const { return m_uses.use_count() > 1; }

    void ClearPassword(); // closes it
    [[nodiscard]] bool IsUnlocked() const;

    [[nodiscard]] bool IsFileSystem() const override { return false; }
    bool EnumerateEntries(const DirEntryRefCountPtr& folder, CDirRefTable& children, const ListingProgress& progress,
        QString* error) override;
    bool HasChildren(const IDirEntry& folder, bool archivesToo, bool hiddenToo) override;
    bool CanCreateFiles(const IDirEntry& folder, QString* error) override;
    bool CanCreateFolders(const IDirEntry& folder, QString* error) override { return CanCreateFiles(folder, error); }
    DirEntryRefCountPtr CreateFolder(const DirEntryRefCountPtr& folder, const QString& name, QString* error) override;
    QString GetChildPath(const IDirEntry& folder, const QString& name) override;
    orv::Result<> ChangeChildren(const IDirEntry& folder, std::span<const orv::ContainedChange> changes,
        const ChangeProgress& progress) override;
    bool IsDropTarget() const override { return true; }
    bool IsExcluded(const IDirEntry&) override { return true; }

private:
    struct Open {
        QString folder, password; // both empty while it is closed
    };
    [[nodiscard]] Open GetOpen() const;
    void SetOpen(Open open);
    [[nodiscard]] QStringList GetArchives() const; // without Restore.zip
    [[nodiscard]] static orv::Result<Notes> ReadNotes(const QString& folder);
    [[nodiscard]] static QString FindWithPassword(const QString& password);

    mutable std::mutex m_openLock; // guards the next
    Open m_open;
    std::mutex m_notesLock; // held while they are changed
    const Use m_uses = std::make_shared<int>();
};
