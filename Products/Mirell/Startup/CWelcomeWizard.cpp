#include "Products/Mirell/Startup/CWelcomeWizard.h"

#include "Common/Catalog/Browse/CDataManager.h"
#include "Common/Catalog/Convert/FindOldCatalogs.h"
#include "Common/Settings/CBrowserOptions.h"
#include "Common/Settings/CGlobalOptions.h"
#include "Common/ThemeLib/Look.h"
#include "Common/ThemeLib/Widgets.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/Chrome/CMirellModeToolBar.h"
#include "Products/Mirell/Chrome/CModeFrameWnd.h"
#include "Products/Mirell/Chrome/CommandActions.h"
#include "Products/Mirell/Options/DefaultViewer.h"
#include "Products/Mirell/Options/Pages.h"
#include "Products/Mirell/OptionsDialog/COptionsDlg.h"
#include "Products/Mirell/Shell/IApplication.h"
#include "Products/Mirell/Shell/IManageHost.h"

#include <QCheckBox>
#include <QGridLayout>
#include <QLabel>
#include <QPushButton>

using namespace orv;
using namespace Qt::StringLiterals;

namespace {

constexpr QSize s_size(572, 420); // the buttons of the last page fit

} // namespace

CWelcomeWizard::CWelcomeWizard(IBrowser& browser)
    : CMirellWizard(browser.GetFrameWnd(), Str(223000, "Welcome to MirellDesk"), s_size)
    , m_browser(browser)
{
    AddPage(MakeSettingsPage());
    AddPage(MakeModesPage());
    if (dynamic_cast<IManageHost*>(&browser)) // the others have begun
        AddPage(MakeBeginPage());
    m_showsAgain = new QCheckBox(Str(223001, "Show this at the next start"));
    AddSideButton(m_showsAgain);
}

CMirellPropertyPage* CWelcomeWizard::MakeSettingsPage()
{
    auto* const page = new CMirellPropertyPage(Str(223002, "Your pictures"));
    page->Body()->addWidget(Note(Str(223003,
        "MirellDesk shows your pictures where they are. It doesn't move or change "
        "them unless you say so.")));
    m_settings = new COptionsDlgTemplate(*m_browser.GetOptions(), &m_browser, OptionsChanged::ManageMode);
    AddStartFolder(*m_settings);
    AddTheme(*m_settings);
    AddBackupReminder(*m_settings);
    page->Body()->addWidget(m_settings);
    if (!IsDefaultViewer())
        m_isDefaultViewer
            = m_settings->CFormPage::AddCheck(Str(223004, "Open pictures from the file manager with MirellDesk"));
    page->Body()->addStretch();
    return page;
}

// One line for each: the manual has the rest.
CMirellPropertyPage* CWelcomeWizard::MakeModesPage()
{
    constexpr int iconSize = 20;
    auto* const page = new CMirellPropertyPage(Str(223005, "Modes"));
    page->Body()->addWidget(Note(Str(223006, "The buttons at the top right switch between these.")));
    auto* const rows = new QGridLayout;
    rows->setHorizontalSpacing(Look::PaneMargin);
    rows->setVerticalSpacing(Look::RowGap);
    rows->setColumnStretch(2, 1);
    CommandActions& actions = m_browser.GetFrameWnd()->Actions();
    for (const AppMode mode : GetModes()) {
        const int command = ModeCommand(mode);
        if (!actions.Get(command)->isVisible())
            continue; // the program doesn't have it
        const int row = rows->rowCount();
        auto* const hint = new QLabel(CommandHint(command));
        hint->setWordWrap(true);
        rows->addWidget(IconPicture(QString::fromLatin1(FindCommand(command)->icon), iconSize), row, 0);
        rows->addWidget(Heading(CommandName(command)), row, 1);
        rows->addWidget(hint, row, 2);
    }
    page->Body()->addLayout(rows);
    page->Body()->addStretch();
    return page;
}

CMirellPropertyPage* CWelcomeWizard::MakeBeginPage()
{
    auto* const page = new CMirellPropertyPage(Str(223007, "Begin"));
    page->SetAction(Str(223008, "Look at my pictures"));
    page->Body()->addWidget(Heading(Str(223009, "Other ways to begin")));
    for (const auto& [text, command] : {std::pair{TextId(223010, "Open a picture…"), u"Open"_s},
             {TextId(223011, "Make a new picture…"), u"NewPicture"_s},
             {TextId(297012, "Choose what is catalogued while you are away…"), u"ChooseIndexedFolders"_s},
             {TextId(223015, "Bring in the catalog of an earlier version…"), u"ImportCatalog"_s}}) {
        if (!FindCommand(command))
            continue;
        QPushButton* const button = PushButton(Str(text));
        page->Body()->addWidget(button, 0, Qt::AlignLeft);
        connect(button, &QPushButton::clicked, this, [this, command = command] {
            m_command = command;
            accept();
        });
        if (command != u"ImportCatalog")
            continue;
        button->hide();
        m_search.Run([port = m_port, button](const std::stop_token&) {
            port.Post([button, hasOne = !FindOldCatalogs().isEmpty()] { button->setVisible(hasOne); });
        });
    }
    page->Body()->addWidget(Note(Str(223012, "Help › Welcome shows these pages again.")));
    page->Body()->addStretch();
    return page;
}

void CWelcomeWizard::SaveSettings()
{
    const OptionsChange change = SaveOptionsPages(*m_browser.GetOptions(), {m_settings});
    if (change.isAnything)
        BroadcastOptionsChange(change);
    if (m_isDefaultViewer && m_isDefaultViewer->isChecked())
        BecomeDefaultViewer(this);
    if (change.Has(&CBrowserOptions::defaultFolder)) {
        const QString folder = m_browser.GetOptions()->Get<CBrowserOptions>()->defaultFolder->Path();
        m_browser.OnFoldersSelected(CDirRefTable({m_browser.GetDataManager()->GetEntryForPath(folder)}));
    }
}

void CWelcomeWizard::done(int result)
{
    if (const auto* application = Application()) {
        const auto& global = application->GetGlobalOptions();
        global->showStartupWizard = m_showsAgain->isChecked();
        global->Save();
    }
    if (result == Accepted)
        SaveSettings();
    CMirellWizard::done(result);
    if (!m_command.isEmpty())
        m_browser.GetFrameWnd()->Port().Post([frame = m_browser.GetFrameWnd(), command = FindCommand(m_command)->id] {
            frame->OnCmdMsg(command, nullptr);
        });
}

void ShowStartupWizard(IBrowser& browser)
{
    auto* const wizard = new CWelcomeWizard(browser);
    wizard->setAttribute(Qt::WA_DeleteOnClose);
    wizard->open();
}
