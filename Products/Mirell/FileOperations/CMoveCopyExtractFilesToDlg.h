// CMoveCopyExtractFilesToDlg: where files shall go: chosen in the tree, typed, or one of the folders of earlier times.
//
// It begins with the last one, so that the command's key and Enter sort pictures quickly.
#pragma once

#include "Common/Catalog/Model/CFileOpRequest.h"
#include "Common/ThemeLib/CMirellDialog.h"
#include "Common/Threads/CThreadStore.h"
#include "Common/Threads/UiPort.h"
#include "Products/Mirell/Controls/FileMimeData.h"

class CBaseTreeCtrl;
class CFolderTree;
class IBrowser;
class QComboBox;

namespace orv {
class COptions;
}

// What the settings say about a name that is taken. Nothing: the person is asked.
[[nodiscard]] std::optional<FileOpAnswer> GetCollideAnswer(orv::COptions& options);

class CMoveCopyExtractFilesToDlg : public CMirellDialog {
    Q_OBJECT

public:
    CMoveCopyExtractFilesToDlg(IBrowser& browser, const CDirRefTable& entries, FileTransfer transfer);
    ~CMoveCopyExtractFilesToDlg() override;

    void ProposeFolder(const QString& path);
    [[nodiscard]] DirEntryRefCountPtr GetFolder() const;                // that the field names
    [[nodiscard]] std::optional<FileOpAnswer> GetCollideAnswer() const; // for this time only

    void accept() override; // once the folder is known to be there

private:
    void LoadFolderHistory();
    void SaveFolderHistory() const;
    void ShowFolder(const DirEntryRefCountPtr& folder);
    void RevealFolder();
    void AskForNewFolder();
    void MakeFolder(const DirEntryRefCountPtr& folder, std::function<void()> then);

    IBrowser& m_browser;
    QComboBox* m_path;
    QComboBox* m_collide;
    CFolderTree* m_tree;
    CBaseTreeCtrl* m_view;
    DirEntryRefCountPtr m_private; // the folder that was shown last, when it is private: its text doesn't lead there
    orv::UiPort m_port{this};
    orv::CThreadStore m_threads; // look for folders and make them
};
