// The commands of plug-in modules join the menus of Manage and View.
#include "Common/PlugIns/ModuleTables.h"
#include "Common/Settings/CBrowserOptions.h"
#include "Common/Settings/COptions.h"
#include "Common/ThemeLib/MirellMessageBox.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/Chrome/CModeFrameWnd.h"
#include "Products/Mirell/CommandModules/CCmdExtList.h"
#include "Products/Mirell/CommandModules/CMirellPaneExtBar.h"
#include "Products/Mirell/CommandModules/CModuleServices.h"
#include "Products/Mirell/Shell/Commands.h"
#include "Products/Mirell/Shell/IApplication.h"
#include "Products/Mirell/Shell/IManageFeature.h"
#include "Products/Mirell/Shell/ManagePane.h"
#include "Products/Mirell/Shell/Switches.h"
#include "Products/Mirell/SubModes/CViewerFeature.h"

#include <QMenu>

using namespace Qt::StringLiterals;
using orv::Str;

namespace {

class CModuleCommands {
public:
    using GetFiles = std::function<CDirRefTable()>;
    using Then = std::function<void(uint32_t)>;

    CModuleCommands(IBrowser& browser, GetFiles getFiles, Then then = {})
        : m_browser(browser)
        , m_getFiles(std::move(getFiles))
        , m_then(std::move(then))
    {
        const auto provide = [&](const QString& name, std::initializer_list<CommandMenu> menus) {
            browser.GetFrameWnd()->Actions().Provide(
                name, [this, menus = std::vector(menus)](QMenu& menu) { Fill(menu, menus); });
        };
        provide(u"PlugIns.Acquire"_s, {CommandMenu::Acquire});
        provide(u"PlugIns.Send"_s, {CommandMenu::Send, CommandMenu::Print});
        provide(u"PlugIns.Tools"_s, {CommandMenu::Tools, CommandMenu::Edit});
    }

private:
    void Fill(QMenu& menu, const std::vector<CommandMenu>& menus)
    {
        menu.clear();
        if (!std::exchange(m_isBuilt, true))
            m_list.Build();
        const CDirRefTable files = m_list.GetAll().empty() ? CDirRefTable() : m_getFiles();
        for (const CCmdExtInfo& command : m_list.GetAll()) {
            if (std::ranges::find(menus, command.menu) == menus.end())
                continue;
            QAction* const action = menu.addAction(QString::fromUtf8(command.Command().name),
                [this, command, files] { command.Invoke(m_browser, files, m_then); });
            action->setStatusTip(QString::fromUtf8(command.Command().hint));
            action->setEnabled(command.IsOfferedFor(files));
        }
    }

    IBrowser& m_browser;
    const GetFiles m_getFiles;
    const Then m_then;
    CCmdExtList m_list;
    bool m_isBuilt = false;
};

class CModulesInManage final : public IManageFeature {
public:
    explicit CModulesInManage(IManageHost& host)
        : m_commands(
            host, [&host] { return host.GetEntries(EntrySource::Selection); },
            [&host](uint32_t result) {
                if (result != 0)
                    host.Refresh();
            })
    {
        for (const auto& [module, table] : orv::LoadModuleTables<orv_pane>(ORV_PANE))
            for (uint32_t index = 0; index < table->count; ++index)
                AddPane(host, *table, index);
        host.GetFrameWnd()->Actions().Provide(u"PlugIns.Panes"_s, [this](QMenu& menu) {
            menu.clear();
            for (CMirellPaneExtBar* pane : m_panes) {
                QAction* const action = menu.addAction(
                    pane->windowTitle(), pane, [pane] { pane->IsOpen() ? pane->hide() : pane->ShowAndActivate(); });
                action->setCheckable(true);
                action->setChecked(pane->IsOpen());
            }
        });
    }

private:
    void AddPane(IManageHost& host, const orv_pane& table, uint32_t index)
    {
        const int id = CMirellPaneExtBar::FirstId + int(m_panes.size());
        if (id > CMirellPaneExtBar::LastId)
            return;
        auto* const pane = new CMirellPaneExtBar(id, host, table, index);
        m_panes.push_back(pane);
        const bool isOpen = host.GetOptions()->Get<orv::CBrowserOptions>()->autoOpenPX;
        host.AddPane({.id = id,
            .place = {Qt::RightDockWidgetArea, Cmd::PropertiesPane, isOpen ? PanePlace::Open : PanePlace::Closed},
            .bar = pane,
            .focus = FocusPaneId::None});
    }

    std::vector<CMirellPaneExtBar*> m_panes; // the window owns them
    CModuleCommands m_commands;
};

class CModulesInView final : public CViewerFeature {
public:
    static constexpr AppMode SubModes[] = {AppMode::View};

    explicit CModulesInView(IViewerHost& host)
        : CViewerFeature(host)
        , m_commands(host, [this] {
            const DirEntryRefCountPtr file = Listing().GetCurrentFile();
            return file ? CDirRefTable({file}) : CDirRefTable();
        })
    {
    }

private:
    CModuleCommands m_commands;
};

} // namespace

void JoinCommandModules()
{
    AddSwitch("page-returned", [](const CDirRefTable&, const QString& text) {
        if (CModuleServices::TakeReturnedText(text))
            MirellMessageBox(QApplication::activeWindow(),
                Str(29847,
                    "MirellDesk is now allowed to use your photo-sharing account. Go back to the upload window to "
                    "continue."),
                MessageButtons::Ok, MessageIcon::Information);
        const bool isNew = Application()->GetModeRegistry().GetGroups().empty(); // nobody has waited for it
        return isNew ? Application()->OpenManageWindow()->GetFrameWnd() : nullptr;
    });
    AddManageFeature<CModulesInManage>();
    AddViewerFeature<CModulesInView>();
}
