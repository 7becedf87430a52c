// CPeopleFolderTreeDlg: the folders pane of a People window. What is ticked in it limits all lists; nothing ticked: all
// folders. As a plain list or as a tree.
#pragma once

#include "Common/Threads/CancellableTaskRunner.h"
#include "Common/Threads/UiPort.h"
#include "Products/Mirell/Trees/PictureFolders.h"

#include <QTimer>
#include <QWidget>

#include <memory>

class CMirellCheckboxTreeCtrl;
class CPeopleModeDocument;
class ICheckboxTreeNode;
class QLabel;

class CPeopleFolderTreeDlg : public QWidget {
    Q_OBJECT

public:
    explicit CPeopleFolderTreeDlg(CPeopleModeDocument& document);
    ~CPeopleFolderTreeDlg() override;

    void Reload(); // reads the folders again
    void ClearChosenFolders();

protected:
    void showEvent(QShowEvent* event) override;

private:
    class Node;

    void TakeFolders(PictureFolders folders);
    void Fill();
    void ShareChoice();

    CPeopleModeDocument& m_document;
    PictureFolders m_folders;
    std::vector<std::unique_ptr<Node>> m_nodes; // of the folders that are shown
    CMirellCheckboxTreeCtrl* m_tree;
    QLabel* m_note;
    QTimer m_pause; // faces are found one after the other
    bool m_isOutdated = false;
    orv::UiPort m_port{this};
    orv::CancellableTaskRunner m_runner; // last
};
