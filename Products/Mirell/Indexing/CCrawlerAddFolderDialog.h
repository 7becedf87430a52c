// CCrawlerAddFolderDialog: people tick the folders that are to be catalogued while they are away.
#pragma once

#include "Common/Settings/CScannerOptions.h"
#include "Common/ThemeLib/CMirellDialog.h"

class CDataManager;
class CTickedFolderTree;
namespace orv {
class COptions;
}

class CCrawlerAddFolderDialog : public CMirellDialog {
public:
    CCrawlerAddFolderDialog(
        QWidget* owner, CDataManager& data, orv::COptions& options); // begins at the Pictures folder

    [[nodiscard]] std::vector<orv::ScannerFolder> GetFolders() const;

private:
    CTickedFolderTree* m_tree;
};

// Empty: the person has chosen none.
[[nodiscard]] std::vector<orv::ScannerFolder> AskForFolders(QWidget* owner, CDataManager& data, orv::COptions& options);

// With those that were there before: each folder stands there once, and nothing twice by another one above it.
[[nodiscard]] std::vector<orv::ScannerFolder> AddFolders(
    std::vector<orv::ScannerFolder> folders, const std::vector<orv::ScannerFolder>& added);
