// CRestoreWizard: lets people choose a day to which their catalog and files go back.
#pragma once

#include "Common/ThemeLib/CMirellWizard.h"
#include "Common/Threads/CThreadStore.h"
#include "Common/Threads/UiPort.h"
#include "Products/Mirell/Backup/Engine/CRestore.h"

class CDatabaseAccess;
class QLabel;
class QPlainTextEdit;
class QTreeWidget;

class CRestoreWizard : public CMirellWizard {
    Q_OBJECT

public:
    // Without a database the catalog is lost or can't be opened.
    CRestoreWizard(QWidget* owner, CDatabaseAccess* database, const QString& catalogPath);
    ~CRestoreWizard() override;

    [[nodiscard]] bool IsRestored() const { return m_report.isDone; } // the program has to start again

private:
    void AddChoicePage();
    void AddWorkPage();
    void AddFinishPage();

    void ShowBackups(std::vector<CBackupInfo> backups);
    void Browse();
    [[nodiscard]] const CBackupInfo* GetChosen() const;
    [[nodiscard]] bool CheckChosen();
    void ShowResult();

    CDatabaseAccess* const m_database;
    const QString m_catalogPath;
    std::vector<CBackupInfo> m_backups; // the newest first, like the rows
    RestoreReport m_report;

    QTreeWidget* m_list = nullptr;
    QLabel *m_details = nullptr, *m_result = nullptr, *m_resultDetails = nullptr;
    QPlainTextEdit* m_files = nullptr;

    orv::UiPort m_port{this};
    orv::CThreadStore m_looking; // small work, which outlives the window
};
