// CMediaModeFolderTreeCtrl: the folders of the catalog that have pictures, films or sounds, by the kind of their disk.
//
// One of them limits the list of a Media window to what lies in it. What is chosen and open stays so when the folders
// are read again.
#pragma once

#include "Common/Threads/CancellableTaskRunner.h"
#include "Common/Threads/UiPort.h"
#include "Products/Mirell/Controls/CBaseTreeCtrl.h"
#include "Products/Mirell/Trees/PictureFolders.h"

class CDataManager;
class CMediaModeFolders;

namespace orv {
class COptions;
}

class CMediaModeFolderTreeCtrl final : public CBaseTreeCtrl {
    Q_OBJECT

public:
    CMediaModeFolderTreeCtrl(CDataManager& data, orv::COptions& options, QWidget* parent = nullptr);
    ~CMediaModeFolderTreeCtrl() override;

    void Reload();
    void ChooseAll();

Q_SIGNALS:
    void FolderChosen(const PictureFolder& folder); // the first row: without an id, listed

private:
    void TakeFolders(const PictureFolders& folders);

    CDataManager& m_data;
    orv::COptions& m_options;
    CMediaModeFolders* m_folders;
    orv::UiPort m_port{this};
    orv::CancellableTaskRunner m_runner; // last
};
