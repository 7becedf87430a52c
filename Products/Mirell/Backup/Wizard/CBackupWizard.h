// CBackupWizard: asks what to back up and where to, and does it.
#pragma once

#include "Common/ThemeLib/CMirellWizard.h"
#include "Common/Threads/CancellableTaskRunner.h"
#include "Common/Threads/UiPort.h"
#include "Products/Mirell/Backup/Engine/CBackup.h"

class CDatabaseAccess;
class CDataManager;
class QCheckBox;
class QComboBox;
class QLabel;
class QLineEdit;
class QPlainTextEdit;
class QRadioButton;

class CBackupWizard : public CMirellWizard {
    Q_OBJECT

public:
    CBackupWizard(QWidget* owner, CDataManager& dataManager);
    ~CBackupWizard() override;

private:
    void AddChoicePage();
    void AddContentsPage();
    void AddFolderPage();
    void AddSummaryPage();
    void AddWorkPage();
    void AddFinishPage();

    void ShowSeries(std::vector<CBackupInfo> newest);
    void ShowUpdated();
    [[nodiscard]] bool CheckUpdated();
    [[nodiscard]] bool CheckContents();
    [[nodiscard]] bool CheckFolder();
    void BrowseForTarget();
    [[nodiscard]] bool IsNameTaken(const QString& name) const; // by another series
    void ProposeName();
    void ShowSummary();
    void ShowResult();

    [[nodiscard]] const CBackupInfo* GetUpdated() const; // null: a new series begins
    [[nodiscard]] CBackupInfo MakeInfo() const;
    void FollowMoved(const CBackupInfo& info, const std::function<bool(double part)>& progress); // on a worker

    CDataManager& m_dataManager;
    CDatabaseAccess& m_database;
    std::atomic<bool> m_knowsMoved = false; // the catalog, where files are that others have moved
    std::vector<CBackupInfo> m_series;      // the newest backup of each
    BackupReport m_report;

    QRadioButton *m_isNew = nullptr, *m_isUpdate = nullptr;
    CMirellPropertyPage* m_choice = nullptr;
    QComboBox* m_updated = nullptr;
    QLabel* m_updatedDetails = nullptr;

    QComboBox *m_thumbnails = nullptr, *m_source = nullptr;
    QCheckBox* m_withFiles = nullptr;
    std::vector<std::pair<QCheckBox*, int32_t>> m_kinds;
    QLineEdit* m_sourceFolder = nullptr;

    QComboBox* m_folder = nullptr;
    QLineEdit* m_name = nullptr;

    QLabel *m_what = nullptr, *m_from = nullptr, *m_where = nullptr, *m_size = nullptr;
    QLabel *m_result = nullptr, *m_resultDetails = nullptr;
    QPlainTextEdit* m_notSaved = nullptr;
    QWidget* m_open = nullptr;

    orv::UiPort m_port{this};
    orv::CancellableTaskRunner m_looking; // last
};

// What it holds, and from where: "Pictures and documents", "All folders on this computer".
[[nodiscard]] QString DescribeContents(int32_t flags);
[[nodiscard]] QString DescribeSource(const CBackupInfo& info);
