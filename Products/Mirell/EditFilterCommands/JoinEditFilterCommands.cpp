#include "Common/LayerEngine/CEMMultiLayerManager.h"
#include "Common/Threads/CancellableTaskRunner.h"
#include "Common/Threads/UiPort.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Common/ZozuDez/Filters/FilterTable.h"
#include "Common/ZozuDez/Filters/Host/CPSPluginLoader.h"
#include "Common/ZozuDez/Session/Filtering/CFilterSession.h"
#include "Common/ZozuDez/View/Panel/FilterMenuItem.h"
#include "Products/Mirell/Chrome/CModeFrameWnd.h"
#include "Products/Mirell/Edit/CEditHost.h"
#include "Products/Mirell/Edit/CEditMode.h"
#include "Products/Mirell/EditFilterCommands/Commands.h"

#include <QMenu>
#include <QPointer>

using namespace Qt::StringLiterals;
using orv::Str;

namespace {

// The other commands stand in the list of filters, from which Edit takes them.
class CRefineSelectionCommand final : public CViewerFeature {
public:
    static constexpr AppMode SubModes[] = {AppMode::Edit};

    explicit CRefineSelectionCommand(IViewerHost& host)
        : CViewerFeature(host)
    {
        CEditHost& edit = host.Get<CEditHost>();
        On(
            Cmd::RefineSelection, [&edit] { edit.Session().Filters().BeginFilter(u"REFINE_SELECTION"); },
            [&edit](CmdUI& ui) { ui.enabled = edit.IsIdle() && edit.Session().FilterSelection()->HasSelection(); });
    }
};

class CFiltersFromView final : public CViewerFeature {
public:
    static constexpr AppMode SubModes[] = {AppMode::View};

    explicit CFiltersFromView(IViewerHost& host)
        : CViewerFeature(host)
    {
        const auto add = [this](int command, int filter) {
            On(
                command, [this, filter] { EditWith(filter); },
                [this](CmdUI& ui) { ui.enabled = CEditMode::CanEdit(Listing().GetCurrentFile()); });
        };
        add(Cmd::ExposureInEdit, Cmd::FilterExposure);
        add(Cmd::EffectsInEdit, Cmd::FilterEffects);
    }

private:
    void EditWith(int command)
    {
        m_host.SwitchTo(AppMode::Edit);
        if (m_host.GetSubMode() != AppMode::Edit)
            return;
        // Once: the picture is open then, or somebody has called it off.
        connect(
            &m_host.Get<CEditHost>(), &CEditHost::DocumentReplaced, this,
            [this, command] {
                const auto filter = std::ranges::find(orv::GetFilterMenu(), command, &orv::FilterMenuItem::command);
                if (CEditHost& edit = m_host.Get<CEditHost>(); edit.IsIdle())
                    edit.Session().Filters().BeginFilter(filter->kind, filter->variant);
            },
            Qt::ConnectionType(Qt::QueuedConnection | Qt::SingleShotConnection));
    }
};

// Filters of other makers. They are looked for when the menu that holds theirs opens for the first time.
class CPlugInFilterMenu final : public CViewerFeature {
public:
    static constexpr AppMode SubModes[] = {AppMode::Edit};

    explicit CPlugInFilterMenu(IViewerHost& host)
        : CViewerFeature(host)
        , m_edit(host.Get<CEditHost>())
    {
        Frame().Actions().Provide(u"PlugInFilters"_s, [this](QMenu& menu) {
            if (m_loader.IsScanned())
                return Fill(menu);
            menu.clear();
            menu.addAction(Str(143242, "Looking for plug-ins…"))->setEnabled(false);
            m_scan.Run([this, menu = QPointer(&menu), port = m_port](const std::stop_token& stop) {
                m_loader.ScanPlugIns([&stop](int, int) { return !stop.stop_requested(); });
                port.Post([this, menu] {
                    if (menu)
                        Fill(*menu);
                });
            });
        });
    }

private:
    void Fill(QMenu& menu)
    {
        menu.clear();
        const bool canFilter = m_edit.IsIdle() && m_edit.Session().Document()->GetSelectedLayerCount() == 1;
        for (const auto& [category, filters] : m_loader.BuildFilterMenu()) {
            if (category == s_hidden)
                continue;
            QMenu* const items = menu.addMenu(QString(category).replace(u'&', u"&&"_s));
            for (const auto& [name, page] : filters)
                items
                    ->addAction(QString(name).replace(u'&', u"&&"_s),
                        [this, page] {
                            m_edit.Session().Filters().BeginFilter(
                                QString::fromLatin1(orv::CPSPluginLoader::Sheet), page->info.number);
                        })
                    ->setEnabled(canFilter);
        }
        if (menu.isEmpty())
            menu.addAction(Str(143243, "There are no plug-ins yet"))->setEnabled(false);
    }

    static inline const QString s_hidden = u"**Hidden**"_s;
    CEditHost& m_edit;
    orv::CPSPluginLoader& m_loader = orv::CPSPluginLoader::GetInstance();
    orv::UiPort m_port{this};
    orv::CancellableTaskRunner m_scan; // last: its tasks use the others
};

} // namespace

void JoinEditFilterCommands()
{
    AddViewerFeature<CPlugInFilterMenu>();
    AddViewerFeature<CRefineSelectionCommand>();
    AddViewerFeature<CFiltersFromView>();
}
