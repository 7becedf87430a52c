// CBurnBasket: the files that people collect for a disc, in folders of their own.
//
// It holds references: what is renamed or removed here keeps its name and place on the computer. All windows show the
// same basket. User-interface thread only.
#pragma once

#include "Common/Catalog/Folders/CDirRefTable.h"
#include "Common/Threads/CThreadStore.h"
#include "Common/Threads/UiPort.h"
#include "Products/Mirell/Shell/Broadcasts.h"

#include <QObject>

#include <memory>
#include <set>

class IApplication;

// Names are unique in a folder, whatever the case of their letters: discs are read everywhere.
struct BurnFile {
    QString name; // on the disc
    DirEntryRefCountPtr entry;
};
struct BurnFolder {
    int id = 0; // never used again; 0 is the disc itself
    QString name{};
    std::vector<BurnFile> files{};
    std::vector<BurnFolder> folders{};
    std::set<QString> unread{}; // the folders here that were added to it, and of which not all could be listed

    [[nodiscard]] BurnFolder* Find(int folderID);
    [[nodiscard]] BurnFolder* FindParent(int folderID);
    [[nodiscard]] bool IsEmpty() const { return files.empty() && folders.empty(); }
    [[nodiscard]] QString MakeFreeName(const QString& wanted) const;
    void ForEachFile(const std::function<void(const BurnFile& file, const QString& path)>& call,
        const QString& above = {}) const; // "Rome/Forum/a.jpg"
};

enum class DiscSize { CD650, CD700, DVD5, DVD9, BluRay25, BluRay50 };
[[nodiscard]] uint64_t GetDiscBytes(DiscSize size);
[[nodiscard]] QString GetDiscSizeName(DiscSize size);

class CBurnBasket
    : public QObject
    , private CNewsListener {
    Q_OBJECT

public:
    explicit CBurnBasket(IApplication& application);
    explicit CBurnBasket(CDataManager& data);
    ~CBurnBasket() override;

    [[nodiscard]] const BurnFolder& GetRoot() const { return m_root; }
    [[nodiscard]] const BurnFolder& GetFolder(int id) const; // the root when it is gone
    [[nodiscard]] bool IsEmpty() const { return m_root.IsEmpty(); }
    [[nodiscard]] bool CanBeBurned() const { return !IsEmpty() && m_listings == 0; } // else folders are on their way
    [[nodiscard]] bool Contains(const DirEntryRefCountPtr& entry) const;
    [[nodiscard]] static bool Takes(const IDirEntry& entry);

    // Into this folder. Folders come with all that is in them, a moment later.
    void Add(int folderID, const CDirRefTable& entries);
    void SetFiles(int folderID, const CDirRefTable& entries); // in this order; those that stay keep their names
    int MakeFolder(int parentID, const QString& name);
    bool Rename(int folderID, const QString& name); // false: the name is taken
    bool RenameFile(int folderID, const DirEntryRefCountPtr& entry, const QString& name);
    void MoveFolder(int folderID, int parentID);
    void RemoveFolder(int folderID);
    void Remove(const CDirRefTable& entries);                                 // wherever they are
    void Forget(const std::function<bool(const DirEntryRefCountPtr&)>& goes); // with folders that get empty
    void Empty();

    // Of all files, in whole blocks of a disc; known a moment after each change.
    [[nodiscard]] uint64_t GetBytes() const { return m_bytes; }
    [[nodiscard]] int GetFileCount() const { return m_fileCount; }
    [[nodiscard]] DiscSize GetDiscSize() const { return m_discSize; }
    void SetDiscSize(DiscSize size);

    // As XML. Never on a slow path: a basket is small.
    [[nodiscard]] QByteArray ToXml() const;
    [[nodiscard]] bool FromXml(const QByteArray& text); // false: it is no basket; this one stays as it was
    [[nodiscard]] bool IsSaved() const { return m_isSaved; }
    void SetSaved() { m_isSaved = true; }

Q_SIGNALS:
    void Changed();     // folders or files
    void SizeChanged(); // or the size of the disc

private:
    void OnDirEntriesDeleted(const CDirRefTable& entries) override;
    void OnDirEntryRenamed(const DirEntryRefCountPtr& entry) override;
    void OnDirEntrySwapped(const DirEntryRefCountPtr& old, const DirEntryRefCountPtr& by) override;

    void OnChanged();
    void Merge(BurnFolder& into, const BurnFolder& from);
    void AddFile(BurnFolder& folder, const DirEntryRefCountPtr& entry, const QString& name);

    CDataManager& m_data;
    BurnFolder m_root;
    int m_lastID = 0;
    int m_listings = 0; // that haven't come yet
    bool m_isSaved = true;
    DiscSize m_discSize = DiscSize::DVD5;
    uint64_t m_bytes = 0;
    int m_fileCount = 0;
    orv::UiPort m_port{this};
    orv::CThreadStore m_counters, m_listers;
};
