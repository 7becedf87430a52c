// CAcquireWizard: scans one page or many into single pictures or one document.
//
// Its pages: the scanner, when there are several; what comes of the pages; scanning and arranging; the end. Pages for
// one document wait as files of their own in a folder beside it until it is whole.
#pragma once

#include "Common/Catalog/Folders/CDirRefTable.h"
#include "Common/ThemeLib/CMirellWizard.h"
#include "Common/Threads/UiPort.h"
#include "Products/Mirell/Devices/Scanners/CTwainConnection.h"
#include "Products/Mirell/Scan/Run/CScanStore.h"
#include "Products/Mirell/Scan/Run/TwainWizardSettings.h"

class CAskingPage;
class CFolderField;
class CFormatChoice;
class CNameTemplateField;
class CScanPanel;
class CTwainFileList;
class IManageHost;
class QCheckBox;
class QComboBox;
class QLabel;
class QListWidget;
class QRadioButton;
class CMirellIntegerEdit;

class CAcquireWizard : public CMirellWizard {
    Q_OBJECT

public:
    CAcquireWizard(IManageHost& host, std::vector<ScannerSource> sources);
    ~CAcquireWizard() override;

    [[nodiscard]] const QString& GetDestinationFolder() const { return m_folder; } // empty until it was asked for
    [[nodiscard]] const CDirRefTable& GetAcquired() const { return m_acquired; }   // the new files, when all is done
    [[nodiscard]] bool ShowsAcquired() const;
    [[nodiscard]] static std::optional<CScanStore::IfTaken> AskIfTaken(
        QWidget* owner, const QString& path, std::optional<CScanStore::IfTaken>& forAll);

    void reject() override;

private:
    void TakeBackPages();
    void AddSourcePage();
    void AddModePage();
    void AddOrganizePage();
    void AddFinishPage();

    void EnableModes();
    void ShowExample();
    bool TakeMode();
    void OpenScanner();
    void Scan();
    void OnScanEnded(const std::optional<orv::Error>& error);
    void AddScanned(const QString& path);
    void AddToCatalog(const CDirRefTable& pictures);
    void DeletePages();
    void EnablePageButtons();
    bool FinishPages();
    bool StoreTogether();
    [[nodiscard]] CScanStore::Decide MakeDecide();
    [[nodiscard]] ScanTarget GetTarget() const;

    IManageHost& m_host;
    const std::vector<ScannerSource> m_sources;
    TwainWizardSettings m_settings;
    QString m_folder;     // for what comes out
    QString m_madeFolder; // which wasn't there before
    QByteArray m_options;
    CDirRefTable m_acquired;
    std::optional<CScanStore::IfTaken> m_ifTaken; // the person's answer for all that follow
    std::shared_ptr<CScanStore> m_store;

    CAskingPage *m_organize = nullptr, *m_finish = nullptr;
    QListWidget* m_scanners = nullptr;
    QCheckBox *m_isMulti = nullptr, *m_shows = nullptr;
    QRadioButton *m_single = nullptr, *m_together = nullptr;
    CFormatChoice* m_format = nullptr;
    CFolderField* m_folderField = nullptr;
    QComboBox* m_subfolder = nullptr;
    CNameTemplateField* m_name = nullptr;
    CMirellIntegerEdit* m_number = nullptr;
    QLabel *m_example = nullptr, *m_result = nullptr;
    QWidget* m_panelPlace = nullptr;
    CScanPanel* m_panel = nullptr;
    CTwainFileList* m_pages = nullptr; // a child
    QPushButton *m_earlier = nullptr, *m_later = nullptr, *m_delete = nullptr;
    bool m_closesWhenStopped = false;

    orv::UiPort m_port{this};
};
