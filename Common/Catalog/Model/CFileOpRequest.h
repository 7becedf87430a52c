// CFileOpRequest: one file operation that a person started: copy, move, link, delete or rename, with related files.
//
//     CFileOpRequest request(FileOpKind::Move);
//     request.AddEntries(selection);
//     request.targetFolder = folder;
//     request.decide = [port](FileOpContext& context) { ... port.Ask(...) ...; return FileOpAnswer::Replace; };
//     const FileOpResult result = request.Run();                  // on a worker: it waits for disks and answers
//
// Entries, catalog and open windows follow what happens on the disk.
#pragma once

#include "Common/Base/Result.h"
#include "Common/Catalog/Folders/CDirRefTable.h"

#include <functional>

enum class FileOpKind { Copy, Move, Link, Delete, Rename };

enum class FileOpResult {
    Done, // also when single items were skipped by decision
    Cancelled,
    Failed,     // GetError() says why; what was done before stays done
    IntoItself, // a folder can't go into itself
    NameTaken,
    BadName,
    NotAllowed,
};

// What the operation wants to know or to tell.
struct FileOpContext {
    enum class State {
        Progress, // Continue or Cancel
        ReadOnly, // `entry` is about to be deleted or renamed: Continue, Skip, Cancel
        Exists,   // a file (or link) of that name: Replace, KeepBoth, Skip, Cancel; or Rename, with a name in `name`
        Failed,   // `error` says why: Retry, Skip, Cancel
        NoTrash,  // none for `entry`, which is deleted or replaced: Replace deletes it for ever, Skip, Cancel
        SidecarTaken,  // `targetPath` would be the sidecar of `entry`, and is another picture's: KeepBoth, Skip, Cancel
        LeavesCatalog, // `entry` has a rating or the like, and moves to where nothing is cataloged: Continue, Skip,
                       // Cancel
        LacksWords, // the catalog doesn't take what was said about `entry`, as on a full disk: Retry, Skip, Cancel; of
                    // a copy also Continue
    };
    State state = State::Progress;
    DirEntryRefCountPtr entry; // in work
    QString targetPath;
    QString name;
    uint64_t bytesDone = 0, bytesTotal = 0; // of this file
    int index = 0, count = 0;               // of the chosen items and of what their folders turn out to hold
    QString error;
    bool isDiskFull = false; // that's why
    bool canCancel = true;   // else things would be in both places: the rest is done, and what fails is told
    bool hasArrived = false; // what was moved is at its new place, and now leaves the old one
};
enum class FileOpAnswer { Continue, Replace, Rename, Skip, Retry, Cancel, KeepBoth };

class CFileOpRequest {
public:
    explicit CFileOpRequest(FileOpKind kind)
        : m_kind(kind)
    {
    }

    void AddEntry(const DirEntryRefCountPtr& entry);
    void AddEntries(const CDirRefTable& entries);

    DirEntryRefCountPtr targetFolder;                   // of copy, move and link
    QString newName;                                    // of a single item; afterwards the one that it really got
    std::function<FileOpAnswer(FileOpContext&)> decide; // without it: keep what exists, stop at failures
    bool deleteForEver = false;                         // else what is deleted or replaced goes to the trash
    bool confirmReadOnly = false;                       // `decide` is asked before such a file is deleted or renamed
    QChar numberSeparator;                              // of KeepBoth: "a_2.jpg"; null: "a (2).jpg"
    bool copyCatalogData = true;
    bool keepMetadata = true;   // else copies come without related files, develop settings and snapshots
    bool withSubfolders = true; // of folders that go into an archive
    bool keepExclusion = true;  // folders that are kept out of the catalog are so at their new place too
    // Asked when a picture has arrived in the private folder and is about to leave its old place.
    std::function<orv::Result<>(const IDirEntry&)> mayHide;

    FileOpResult Run();
    [[nodiscard]] const QString& GetError() const { return m_error; } // for the person; may be empty

    // What changed, for the windows that show it.
    [[nodiscard]] const CDirRefTable& GetCreated() const { return m_created; }
    [[nodiscard]] const CDirRefTable& GetReplaced() const { return m_replaced; }
    [[nodiscard]] const CDirRefTable& GetRemoved() const { return m_removed; }     // with what was in folders
    [[nodiscard]] const CDirRefTable& GetProcessed() const { return m_processed; } // of the chosen: not skipped
    [[nodiscard]] const CDirRefTable& GetSkipped() const { return m_skipped; }     // by decision, also in folders

private:
    friend class CFileOpEngine;
    [[nodiscard]] QSet<QString> FindChanged() const;
    void TellWindows();

    const FileOpKind m_kind;
    CDirRefTable m_items;
    CDirRefTable m_created, m_replaced, m_removed, m_processed, m_skipped;
    CDirRefTable m_superseded; // had the path of a new file: a window may list them, even when they never had a file
    QString m_error;
};

// A new folder with the first free name: "New folder", "New folder (2)". Empty when it can't be made.
DirEntryRefCountPtr CreateNewFolder(const DirEntryRefCountPtr& parent, QString* error = nullptr);
