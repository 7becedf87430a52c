// CDBFolderMaintenance: the folders of the catalog: what is missing, what takes room, and where a moved one is now.
#pragma once

#include "Common/ThemeLib/CMirellDialog.h"
#include "Common/Threads/CancellableTaskRunner.h"
#include "Common/Threads/UiPort.h"
#include "Products/Mirell/Maintenance/Folders/CatalogFolders.h"

class CDatabaseAccess;
class CDataManager;
class CMirellChartPieContainerCtrl;
class QLabel;
class QTreeWidget;
class QTreeWidgetItem;

class CDBFolderMaintenance : public CMirellDialog {
    Q_OBJECT

public:
    CDBFolderMaintenance(QWidget* owner, CDataManager& dataManager);
    ~CDBFolderMaintenance() override;

    [[nodiscard]] bool HasChanged() const { return m_hasChanged; } // the program has to start again

    void reject() override; // work isn't left half done; a search ends

protected:
    void keyPressEvent(QKeyEvent* event) override;

private:
    void AddActions();
    void Reload();
    void ShowFolders(std::optional<CatalogFolders> read);
    void FillChildren(QTreeWidgetItem* item);
    void UpdateActions();
    [[nodiscard]] const CatalogFolder* GetChosen() const;
    // With the folder itself, first; only those of which this is true.
    [[nodiscard]] std::vector<CatalogFolder> GetTree(
        const CatalogFolder& top, const std::function<bool(const CatalogFolder&)>& test) const;
    [[nodiscard]] bool HasBelow(const CatalogFolder& top, const std::function<bool(const CatalogFolder&)>& test) const;

    // Does it on a worker and shows the folders anew. False: some of it failed.
    void Run(const QString& text, std::function<bool(const std::stop_token&)> work, const QString& failure = {});
    void Remove();
    void RemoveMissing();
    void DeleteThumbnails();
    void ChooseNewPlace();
    void Check();

    CDataManager& m_dataManager;
    CDatabaseAccess& m_database;
    CatalogFolders m_all;
    bool m_isBusy = false, m_isCancellable = false, m_hasChanged = false;
    bool m_wasCancelled = false; // the last search

    QTreeWidget* m_tree;
    QLabel* m_facts;
    CMirellChartPieContainerCtrl* m_sizes; // what of the catalog the thumbnails are
    QPushButton *m_cancel, *m_close;       // not in one place: a second click would start the program again
    struct Action {
        QAction* action;
        std::function<bool(const CatalogFolder&)> isPossible;
    };
    std::vector<Action> m_actions;

    orv::UiPort m_port{this};
    orv::CancellableTaskRunner m_worker; // last
};
