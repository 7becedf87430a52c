// CScanDialog: scans once, straight into the folder for scans.
#pragma once

#include "Common/ThemeLib/CMirellDialog.h"
#include "Common/Threads/UiPort.h"
#include "Products/Mirell/Devices/Scanners/CTwainConnection.h"

#include <QStringList>

class CDataManager;
class CScanPanel;

class CScanDialog : public CMirellDialog {
    Q_OBJECT

public:
    CScanDialog(QWidget* owner, CDataManager& dataManager, const ScannerSource& source, const QString& folder);
    ~CScanDialog() override { m_port.Close(); }

    [[nodiscard]] const QStringList& GetScanned() const { return m_scanned; }

    void reject() override;

private:
    void Scan();

    CDataManager& m_dataManager;
    const QString m_folder, m_scanner;
    CScanPanel* m_panel;
    QStringList m_scanned;
    bool m_closesWhenStopped = false;
    orv::UiPort m_port{this};
};
