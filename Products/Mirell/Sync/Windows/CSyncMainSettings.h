// CSyncMainSettings: the folder synchronisations of the catalog, or the cards and drives that it knows, and what can be
// done with them.
#pragma once

#include "Common/ThemeLib/CMirellDialog.h"
#include "Common/Threads/CancellableTaskRunner.h"
#include "Common/Threads/UiPort.h"
#include "Products/Mirell/Sync/Jobs/SyncJobs.h"

class IManageHost;
class QTreeWidget;

class CSyncMainSettings : public CMirellDialog {
    Q_OBJECT

public:
    CSyncMainSettings(IManageHost& host, SyncKind kind);
    ~CSyncMainSettings() override;

private:
    struct Row {
        CDBSyncDeviceRec record;
        QString schedule{}, lastRun{}, details{};
    };

    void Reload();
    void Show(std::vector<Row> rows, const QString& whyNone);
    void Update();

    void Edit(const CDBSyncDeviceRec& record);
    void Rename(const CDBSyncDeviceRec& record);
    void Delete(const CDBSyncDeviceRec& record);
    void Schedule(const CDBSyncDeviceRec& record);
    void Forget(const CDBSyncDeviceRec& record);

    IManageHost& m_host;
    CDatabaseAccess& m_database;
    const SyncKind m_kind;
    QTreeWidget* m_list;
    QLabel* m_details;
    std::vector<QPushButton*> m_buttons;
    std::vector<Row> m_rows; // in the order of the list
    orv::UiPort m_port{this};
    orv::CancellableTaskRunner m_worker;
};
