// The map joins the program, in Manage and in View.
#include "Products/Mirell/Chrome/CLazyPane.h"
#include "Products/Mirell/Chrome/CModeFrameWnd.h"
#include "Products/Mirell/GeoTag/CGeoTagMapBar.h"
#include "Products/Mirell/GeoTag/CMapCommands.h"
#include "Products/Mirell/GeoTag/Commands.h"
#include "Products/Mirell/Shell/IFileList.h"
#include "Products/Mirell/Shell/IManageFeature.h"
#include "Products/Mirell/Shell/ManagePane.h"
#include "Products/Mirell/SubModes/CViewerFeature.h"
#include "Products/Mirell/ViewFilter/CViewFilter.h"

#include <QApplication>

namespace {

using Fit = CGeoTagMapBar::Fit;

class CMapInManage final : public IManageFeature {
public:
    explicit CMapInManage(IManageHost& host)
        : m_host(host)
        , m_commands(host, Cmd::MapPane)
    {
        Include(m_commands);
        host.AddPane({.id = Cmd::MapPane,
            .goTo = Cmd::GoToMap,
            .place = {Qt::BottomDockWidgetArea, 0, PanePlace::Closed}, // as wide as the list
            .rank = 60,
            .size = {800, 420}, // also beside the baskets
            .content = [this] { return m_commands.MakeContent(); },
            .taskContext = [] { return "Map"; },
            .helpTopic = Topic::Map});
        connect(
            host.GetFileListController(), &IFileList::SelectionChanged, &m_commands, &CMapCommands::OnSelectionChanged);
        const CViewFilter* const filter = host.GetViewFilter();
        connect(filter, &CViewFilter::StateChanged, this, [this] { m_fit = Fit::Yes; });
        connect(filter, &CViewFilter::ListingChanged, this, [this] {
            if (CGeoTagMapBar* const bar = m_commands.Bar())
                bar->OnListingChanged(std::exchange(m_fit, Fit::No));
        });
    }

    bool OnOverlayIconClicked(const DirEntryRefCountPtr& entry, OverlayKind kind, bool isSelected) override
    {
        if (kind != OverlayKind::Geotagged)
            return false;
        if (!isSelected)
            m_host.SelectEntries(CDirRefTable({entry}));
        m_commands.ShowOnMap(isSelected ? m_host.GetEntries(EntrySource::FileList) : CDirRefTable({entry}));
        return true;
    }

    bool MayClose() override { return !m_commands.Bar() || m_commands.Bar()->MayClose(); }

private:
    IManageHost& m_host;
    CMapCommands m_commands;
    Fit m_fit = Fit::Yes; // the next listing is another one
};

class CMapInView final : public CViewerFeature {
public:
    static constexpr AppMode SubModes[] = {AppMode::View};
    explicit CMapInView(IViewerHost& host)
        : CViewerFeature(host)
        , m_commands(host, Cmd::ViewMapPane)
    {
        Include(m_commands);
        m_pane = new CLazyPane(Cmd::ViewMapPane, &Frame(), [this] {
            qApp->installEventFilter(this);
            return m_commands.MakeContent();
        });
        host.AddPane(m_pane, {{.layouts = ViewerLayout::View, .size = 380}});
        const auto tell = [this](Fit fit) {
            if (CGeoTagMapBar* const bar = m_commands.Bar())
                bar->OnListingChanged(fit);
        };
        connect(&Listing(), &CViewerListing::Replaced, this, [tell] { tell(Fit::Yes); });
        connect(&Listing(), &CViewerListing::EntriesChanged, this, [tell] { tell(Fit::No); });
        connect(&Listing(), &CViewerListing::CurrentChanged, &m_commands, &CMapCommands::OnSelectionChanged);
    }
    ~CMapInView() override
    {
        if (m_pane)
            delete m_pane->Content(); // it shows the window's pictures
    }

protected:
    // Any window that is closed takes its whole group along.
    bool eventFilter(QObject* object, QEvent* event) override
    {
        const auto* const closing = event->type() == QEvent::Close ? qobject_cast<CModeFrameWnd*>(object) : nullptr;
        CGeoTagMapBar* const bar = closing ? m_commands.Bar() : nullptr; // half of it may be gone already
        if (!bar || closing->GetGroup() != Frame().GetGroup() || bar->MayClose())
            return false;
        event->ignore();
        return true;
    }

private:
    CMapCommands m_commands;
    QPointer<CMirellDockingControlBar> m_pane;
};

} // namespace

void JoinGeoTag()
{
    AddManageFeature<CMapInManage>();
    AddViewerFeature<CMapInView>();
}
