// CBackupWizard: asks what to back up and where to, and does it.
#pragma once

#include "Common/ThemeLib/CMirellWizard.h"
#include "Common/Threads/CThreadStore.h"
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
    void OfferFolder(const QString& folder);
    void BrowseForTarget();
    [[nodiscard]] bool IsNameTaken(const QString& name) const; // by another series
    void ProposeName();
    void ShowSummary();
    void ShowResult();

    [[nodiscard]] const CBackupInfo* GetUpdated() const; // null: a new series begins
    [[nodiscard]] CBackupInfo MakeInfo() const;

    CDataManager& m_dataManager;
    CDatabaseAccess& m_database;
    // The catalog, where files are that others have moved.
    const std::shared_ptr<std::atomic<bool>> m_knowsMoved = std::make_shared<std::atomic<bool>>(false);
    std::vector<CBackupInfo> m_series; // the newest backup of each
    BackupReport m_report;

    QRadioButton *m_isNew = nullptr, *m_isUpdate = nullptr;
    CMirellPropertyPage *m_choice = nullptr, *m_folderPage = nullptr;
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
    orv::CThreadStore m_looking; // small work, which outlives the window
};

// What it holds, and from where: "Pictures and documents", "All folders on this computer".
[[nodiscard]] QString DescribeContents(int32_t flags);
[[nodiscard]] QString DescribeSource(const CBackupInfo& info);
