// CFileOperation: what people do with files: runs it on a worker, asks where it must, and shows how far it is.
//
//     CFileOperation::Transfer(m_browser, entries, folder, FileTransfer::Move);
//
// The status bar shows the progress and cancels. Entries, catalog and all windows follow by themselves.
#pragma once

#include "Common/Catalog/Model/CFileOpRequest.h"
#include "Common/Threads/CThreadStore.h"
#include "Common/Threads/UiPort.h"
#include "Products/Mirell/Controls/FileMimeData.h"

#include <QObject>

#include <atomic>
#include <map>

class IBrowser;

class CFileOperation : public QObject {
    Q_OBJECT

public:
    static void Transfer(
        IBrowser& browser, const CDirRefTable& entries, const DirEntryRefCountPtr& folder, FileTransfer transfer);
    static void Link(IBrowser& browser, const QStringList& paths, const DirEntryRefCountPtr& folder); // symbolic ones
    // Into the trash; with `forEver` after a question, as always where there is no trash.
    static void Delete(IBrowser& browser, const CDirRefTable& entries, bool forEver = false);
    // `askAgain` is called when the name is the fault, after the person was told.
    static void Rename(
        IBrowser& browser, const DirEntryRefCountPtr& entry, const QString& name, std::function<void()> askAgain = {});

    // From the clipboard or a drop: paths, and a picture without a file.
    static void Paste(
        IBrowser& browser, const QMimeData& data, const DirEntryRefCountPtr& folder, FileTransfer transfer);

    ~CFileOperation() override;

private:
    CFileOperation(IBrowser& browser, std::unique_ptr<CFileOpRequest> request, int text);

    [[nodiscard]] FileOpAnswer Decide(FileOpContext& context); // on the worker
    [[nodiscard]] FileOpAnswer AskPerson(const FileOpContext& context);
    void Finish(FileOpResult result);

    IBrowser& m_browser;
    const std::unique_ptr<CFileOpRequest> m_request;
    const QString m_what; // "Copying files"
    std::function<void()> m_askAgain;
    std::atomic<bool> m_cancelled = false;
    std::map<FileOpContext::State, FileOpAnswer> m_remembered; // "do this for all"
    orv::UiPort m_port{this};
    orv::CThreadStore m_threads;
};
