// CWelcomeWizard: greets people at their first start: two settings, what the modes are for, and a way to begin.
//
// Escape closes it at any time, and nothing has changed then.
#pragma once

#include "Common/ThemeLib/CMirellWizard.h"
#include "Common/Threads/CancellableTaskRunner.h"
#include "Common/Threads/UiPort.h"

class COptionsDlgTemplate;
class IBrowser;

class CWelcomeWizard : public CMirellWizard {
public:
    explicit CWelcomeWizard(IBrowser& browser);
    ~CWelcomeWizard() override { m_port.Close(); }

    void done(int result) override; // also with Cancel, the next start shows it only when people ticked that

private:
    [[nodiscard]] CMirellPropertyPage* MakeSettingsPage();
    [[nodiscard]] CMirellPropertyPage* MakeModesPage();
    [[nodiscard]] CMirellPropertyPage* MakeBeginPage();
    void SaveSettings();

    IBrowser& m_browser;
    COptionsDlgTemplate* m_settings = nullptr;
    QCheckBox* m_isDefaultViewer = nullptr;
    QCheckBox* m_showsAgain = nullptr;
    QString m_command; // runs when it has closed

    orv::UiPort m_port{this};
    orv::CancellableTaskRunner m_search; // for catalogs of earlier versions
};

void ShowStartupWizard(IBrowser& browser); // over its window, which goes on working
