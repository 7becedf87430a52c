// CFileOperation: what people do with files: runs it on a worker, asks where it must, and shows how far it is.
//
//     CFileOperation::Transfer(m_browser, paths, folder, FileTransfer::Move);
//
// The status bar shows the progress and cancels. Entries, catalog, favourites and all windows follow by themselves.
#pragma once

#include "Common/Catalog/Model/CFileOpRequest.h"
#include "Common/Threads/CThreadStore.h"
#include "Common/Threads/UiPort.h"
#include "Products/Mirell/Controls/FileMimeData.h"

#include <QElapsedTimer>
#include <QObject>
#include <QPointer>

#include <map>
#include <unordered_set>

class CMirellStatusBar;
class CMirellStatusBarAnimation;
class IBrowser;

namespace orv {
class COptions;
}

// For whom an operation works: mostly a window that browses.
struct FileOperationOwner {
    FileOperationOwner(IBrowser& browser);
    FileOperationOwner(QWidget* widget, CMirellStatusBar* statusBar, CDataManager& data, orv::COptions& options);

    QWidget* widget; // the parent of the operation and of its questions
    CMirellStatusBar* statusBar;
    CDataManager& data;
    orv::COptions& options;
    IBrowser* browser = nullptr;
};

class CFileOperation : public QObject {
    Q_OBJECT

public:
    // Copying and moving to and from the online storage goes through its queues. Filled at the start; false: the
    // storage has nothing to do with these. `began` is called when some of them were moved, or are on their way.
    using TransferOnline = std::function<bool(QWidget* owner, const CDirRefTable& entries,
        const DirEntryRefCountPtr& folder, FileTransfer transfer, const std::function<void()>& began)>;
    static inline TransferOnline s_transferOnline;

    // What has become private is remembered nowhere else: whoever keeps pictures or their paths forgets them here.
    // Filled at the start, called on workers.
    using IsHidden = std::function<bool(const QString& path)>;
    static inline std::vector<std::function<void(const IsHidden& isHidden)>> s_forgetters;

    static void Transfer(
        IBrowser& browser, const QStringList& paths, const DirEntryRefCountPtr& folder, FileTransfer transfer);
    // Asks where to, and proposes the folder, if any.
    static void TransferTo(
        IBrowser& browser, const CDirRefTable& entries, FileTransfer transfer, const QString& proposed = {});
    // Into a new archive, which is there and empty.
    static void Pack(IBrowser& browser, const CDirRefTable& entries, const DirEntryRefCountPtr& archive,
        bool withSubfolders, std::function<void(bool isPacked)> then);
    static void Link(IBrowser& browser, const QStringList& paths, const DirEntryRefCountPtr& folder); // symbolic ones
    static void PasteClipboardFiles(IBrowser& browser, const DirEntryRefCountPtr& folder);            // or its picture
    // Into the trash; with `forEver` after a question, as always where there is no trash. `ended` comes last,
    // whatever came of it.
    static void Delete(
        const FileOperationOwner& owner, const CDirRefTable& entries, bool forEver = false,
        std::function<void()> ended = [] {});
    // False when the name won't do, after the person was told. `askAgain` is called when only the disk finds that out.
    static bool Rename(const FileOperationOwner& owner, const DirEntryRefCountPtr& entry, const QString& name,
        std::function<void()> askAgain = {}, std::function<void()> done = {});

    ~CFileOperation() override;

    // The person is deleting or moving some of these, or a folder that holds them. Until all windows know it.
    [[nodiscard]] static bool TakesAnyOf(const CDirRefTable& entries);

private:
    static inline std::vector<const CFileOperation*> s_atWork;
    static void RemoveDiscs(const FileOperationOwner& owner, const CDirRefTable& discs, std::function<void()> ended);
    CFileOperation(const FileOperationOwner& owner, FileOpKind kind, const DirEntryRefCountPtr& folder = {});
    void Start(const CDirRefTable& entries, const QStringList& paths = {});
    void NoteTaken(const CDirRefTable& entries);

    // On the worker.
    [[nodiscard]] FileOpResult Run(CDirRefTable entries, const QStringList& paths);
    [[nodiscard]] FileOpAnswer Decide(FileOpContext& context, const std::stop_token& quit);
    void ForgetHidden() const;
    void ShowProgress(const FileOpContext& context);

    void Finish(FileOpResult result);
    [[nodiscard]] QString DescribeWork() const; // "Copying files"
    [[nodiscard]] QString DescribeOutcome() const;

    const FileOperationOwner m_owner; // not for the worker: a closing window goes before its children
    CDataManager& m_dataManager;
    const FileOpKind m_kind;
    CFileOpRequest m_request;
    const uint64_t m_choice;              // of the list, when the work began
    std::unordered_set<uint32_t> m_taken; // what leaves its folder, by the entries' numbers
    bool m_extracts = false;              // what the entries hold is meant
    QString m_wantedName;
    bool m_showsPictures = true;                               // in the question about such a name
    std::map<FileOpContext::State, FileOpAnswer> m_remembered; // "do this for all"
    const IDirEntry* m_edited = nullptr; // the last that wasn't hidden, as somebody has unsaved work on it
    QString m_nameOfEdited;
    QString m_replacedForEver;                // the person has just agreed to that
    std::function<void(FileOpResult)> m_then; // after the person was told
    QPointer<CMirellStatusBarAnimation> m_progress;
    QElapsedTimer m_lastProgress;
    orv::UiPort m_port{this};
    orv::CThreadStore m_threads;
    orv::ThreadId m_worker = 0;
};
