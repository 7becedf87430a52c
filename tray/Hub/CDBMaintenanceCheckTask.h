// CDBMaintenanceCheckTask: has the catalog's records counted whose files are gone, now and then.
#pragma once

#include "tray/Hub/CTovrinTask.h"
#include "tray/Hub/IIndexerControl.h"

class CDBMaintenanceCheckTask : public CTovrinTask {
public:
    explicit CDBMaintenanceCheckTask(IIndexerControl& indexer);

    bool QueryTaskToRun() override;
    bool LaunchTask() override;
    void UpdateOptionsFromMirell() override;

    void OnChecked(const orv::CatalogCheckState& result);
    [[nodiscard]] const orv::CatalogCheckState& GetState() const { return m_state; }

private:
    void Save() const;

    IIndexerControl& m_indexer;
    QString m_catalog;
    orv::CatalogCheckState m_state;
};
