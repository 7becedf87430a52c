// CScanPage3: how far the catalog has come with the folders of the wizard. It needn't be waited for.
#pragma once

#include "Common/ThemeLib/CMirellWizard.h"
#include "Common/Threads/CancellableTaskRunner.h"
#include "Products/Mirell/Indexing/Wizard/CCatalogScan.h"

#include <QElapsedTimer>

class QLabel;
class QProgressBar;

class CScanPage3 final : public CMirellPropertyPage {
    Q_OBJECT

public:
    explicit CScanPage3(std::function<CCatalogScan*()> begin);
    ~CScanPage3() override;

    [[nodiscard]] bool CanGoBack() const override { return false; }
    [[nodiscard]] bool CanCancel() const override { return !m_isComplete; }
    void OnSetActive() override;
    bool OnWizardNext() override; // the rest is done in the background
    bool OnQueryCancel() override;

private:
    void Show();
    void ShowPicture(const DirEntryRefCountPtr& entry);

    const std::function<CCatalogScan*()> m_begin;
    QPointer<CCatalogScan> m_scan;
    QLabel *m_folder, *m_file, *m_count, *m_picture;
    QProgressBar* m_bar;
    QElapsedTimer m_sincePicture;
    bool m_isComplete = false;
    orv::UiPort m_port{this};
    orv::CancellableTaskRunner m_runner;
};
