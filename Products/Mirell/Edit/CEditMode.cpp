#include "Products/Mirell/Edit/CEditMode.h"

#include "Common/Catalog/Folders/CPrivateFolderRoot.h"
#include "Common/LayerEngine/CEMMultiLayerManager.h"
#include "Common/PImage/ToQImage.h"
#include "Common/PlugIns/CDecoderHandle.h"
#include "Common/Settings/COptions.h"
#include "Common/ThemeLib/Controls/CTypingAhead.h"
#include "Common/ThemeLib/MirellMessageBox.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Common/ZozuDez/Filters/FilterTable.h"
#include "Common/ZozuDez/Session/CEditHistory.h"
#include "Common/ZozuDez/Session/Commands/CEditClipboard.h"
#include "Common/ZozuDez/Session/CToolHost.h"
#include "Common/ZozuDez/Session/Filtering/CFilterPreview.h"
#include "Common/ZozuDez/Session/Filtering/CFilterSession.h"
#include "Common/ZozuDez/Tools/ToolTable.h"
#include "Common/ZozuDez/View/CEditDIBView.h"
#include "Common/ZozuDez/View/CEditModePage.h"
#include "Common/ZozuDez/View/CViewTabManager.h"
#include "Common/ZozuDez/View/Panel/CEditPanel.h"
#include "Common/ZozuDez/View/Panel/FilterMenuItem.h"
#include "Products/Mirell/Chrome/CMirellDockingControlBar.h"
#include "Products/Mirell/Chrome/CMirellStatusBar.h"
#include "Products/Mirell/Chrome/CMirellStatusBarAnimation.h"
#include "Products/Mirell/Chrome/CMirellToolBar.h"
#include "Products/Mirell/Chrome/CModeFrameWnd.h"
#include "Products/Mirell/Edit/CEditHost.h"
#include "Products/Mirell/Edit/CEditSaving.h"
#include "Products/Mirell/Edit/Commands.h"
#include "Products/Mirell/Originals/Commands.h"
#include "Products/Mirell/Originals/Originals.h"
#include "Products/Mirell/Shell/Commands.h"
#include "Products/Mirell/SubModes/Commands.h"

#include <QApplication>
#include <QDropEvent>
#include <QMenu>
#include <QToolBar>

using namespace orv;
using namespace Qt::StringLiterals;

namespace {

constexpr int PanelWidth = 300;

class CEditPanelPane final : public CMirellDockingControlBar {
public:
    CEditPanelPane(CEditPanel& panel, QWidget* frame)
        : CMirellDockingControlBar(Cmd::FiltersPane, frame)
    {
        setWidget(&panel);
        connect(&panel, &CEditPanel::TitleChanged, this, &QWidget::setWindowTitle);
    }

private:
    void OnFirstShow() override { }
};

// The key is pressed for many reasons, and strokes that go with their filter can't be redone.
void EscapeFromFilter(IViewerHost& host, CEditMgr& session)
{
    if (session.Filters().GetFilter()->GetTraits().paintsInView
        && session.History().GetUndoRedoManager().GetUndoCount() > 0) {
        const auto staying = host.Listing().Stay();
        if (MirellMessageBox(host.GetFrameWnd(), Str(217000, "Discard what you have painted with this filter?"),
                MessageButtons::OkCancel, MessageIcon::Question,
                {.action = Str(129062, "Discard"), .defaultAnswer = MessageAnswer::Cancel})
            != MessageAnswer::Ok)
            return;
    }
    session.Filters().EndFilter();
}

} // namespace

CEditMode::CEditMode(IViewerHost& host)
    : CViewerFeature(host)
    , m_edit(host.Get<CEditHost>())
    , m_pPage(std::make_unique<CEditModePage>(m_edit.Session(), GetToolTable(), GetFilterMenu()))
    , m_loading(new CMirellStatusBarAnimation(Frame().StatusBar(), [this] { m_host.EndSubMode(); }))
{
    PlaceThePage();
    TakeFileCommands();
    TakeToolsAndFilters();
}

CEditMode::~CEditMode()
{
    m_port.Close();
    delete m_pPage->Panel();
    delete m_pPage->OptionBar();
    delete m_pPage->ToolStrip();
    delete m_pPage->Canvas();
}

void CEditMode::PlaceThePage()
{
    Canvas()->setAcceptDrops(true);
    Canvas()->installEventFilter(this);
    connect(&m_pPage->Canvas()->View(), &CEditDIBView::ContextMenuRequested, this, &CEditMode::ShowContextMenu);

    const auto bar = [this](int id, QToolBar* bar, ViewerLayouts layouts, Qt::ToolBarArea side) {
        bar->setObjectName(u"ToolBar-%1"_s.arg(id));
        m_host.AddBar(bar, layouts, side);
        OnToggle(
            id, [bar] { return !bar->isHidden(); }, [bar](bool show) { bar->setVisible(show); });
    };
    bar(Cmd::OptionBar, m_pPage->OptionBar(), ViewerLayout::Edit | ViewerLayout::Filter, Qt::TopToolBarArea);
    bar(Cmd::ToolStrip, m_pPage->ToolStrip(), ViewerLayout::Edit, Qt::LeftToolBarArea);
    auto* const pane = new CEditPanelPane(*m_pPage->Panel(), &Frame());
    m_pPage->Canvas()->View().LeadTabTo(pane);
    m_host.AddPane(pane,
        {{.layouts = ViewerLayout::Edit | ViewerLayout::Filter,
            .side = Qt::LeftDockWidgetArea,
            .isShown = true,
            .size = PanelWidth}});

    auto* const buttons = new CMirellToolBar(
        Str(29486, "Edit"), Frame().Actions(), {Cmd::PreviousPicture, Cmd::NextPicture, 0, Cmd::RunAction}, Canvas());
    buttons->setObjectName(u"ToolBar-29470"_s);
    buttons->RestoreButtons(m_host.GetSectionKey(), buttons->objectName());
    buttons->setSizePolicy(QSizePolicy::Minimum, QSizePolicy::Preferred); // the tool's name beside it yields
    m_pPage->Canvas()->AddToBottomBar(buttons, CViewTabManager::BarPlace::Middle);
    On(
        Cmd::CustomizeView, [this, buttons] { m_host.Customize(*buttons); },
        [this](CmdUI& ui) { ui.enabled = m_edit.IsIdle(); });

    const CFilterSession& filters = m_edit.Session().Filters();
    connect(&filters, &CFilterSession::FilterOpened, this, [this, pane] {
        m_host.UseLayout(ViewerLayout::Filter);
        pane->show(); // it has the filter's only buttons
    });
    connect(&filters, &CFilterSession::FilterClosed, this, [this] {
        if (m_host.GetSubMode() != AppMode::Edit)
            return;
        m_host.UseLayout(ViewerLayout::Edit);
        Canvas()->setFocus();
    });
}

void CEditMode::TakeFileCommands()
{
    On(Cmd::LeaveEdit, [this] { m_host.EndSubMode(); });
    On(
        Cmd::ReloadPicture,
        [this] { Listing().Leave(LeaveReason::OtherPicture, [this] { Load(Listing().GetCurrent()); }); },
        [this](CmdUI& ui) { ui.enabled = m_edit.IsIdle() && !Listing().IsCurrentGone(); });
    On(
        Cmd::RestoreOriginal,
        [this] {
            // Unsaved work gets its question first: only what is in the file will be in the trash.
            Listing().Leave(LeaveReason::OtherPicture, [this] {
                m_port.Post([this] {
                    const auto staying = Listing().Stay();
                    if (m_edit.IsIdle() && !RestoreOriginals(m_host, CDirRefTable({m_edit.GetFile()})).IsEmpty())
                        Load(Listing().GetCurrent());
                });
            });
        },
        [this](
            CmdUI& ui) { ui.enabled = m_edit.IsIdle() && !Listing().IsCurrentGone() && !m_edit.GetFile()->IsRaw(); });
    On(
        Cmd::ViewFullScreen, [this] { m_edit.Session().Preview().ShowFullScreenPreview(); },
        [this](CmdUI& ui) { ui.enabled = m_edit.HasDocument() && !m_edit.Session().Worker().IsBusy(); });
}

// Whoever builds one only declares its command, and gives it a place in a menu.
void CEditMode::TakeToolsAndFilters()
{
    for (const EditToolInfo& tool : GetEditTools())
        if (tool.command && FindCommand(tool.command))
            OnToggle(
                tool.command, [this, id = tool.id] { return m_toolWhenOpen.value_or(m_pPage->GetCurrentTool()) == id; },
                [this, id = tool.id](bool) { ChooseTool(id); },
                [this, id = tool.id](CmdUI& ui) { ui.enabled = m_toolWhenOpen || m_pPage->IsToolEnabled(id); });
    for (const FilterMenuItem& filter : GetFilterMenu())
        if (filter.command)
            On(
                filter.command,
                [this, &filter] { m_edit.Session().Filters().BeginFilter(filter.kind, filter.variant); },
                [this](CmdUI& ui) {
                    ui.enabled = m_edit.IsIdle() && m_edit.Session().Document()->GetSelectedLayerCount() == 1;
                });
}

void CEditMode::ChooseTool(EditToolId id)
{
    if (!m_toolWhenOpen) {
        m_pPage->SelectTool(id);
        return;
    }
    m_toolWhenOpen = id;
    Canvas()->setFocus();
}

// ---- Coming and going

QWidget* CEditMode::Canvas()
{
    return m_pPage->Canvas();
}

bool CEditMode::CanEdit(const DirEntryRefCountPtr& entry)
{
    return entry && IsEditable(*entry) && !CPrivateFolderRoot::IsPrivate(*entry); // undo steps lie on the disk
}

void CEditMode::Enter(AppMode /*from*/, const CDIBPtr& shown)
{
    m_shownBefore = shown;
}

void CEditMode::Leave()
{
    StopLoading();
    m_edit.Close();
}

void CEditMode::StopLoading()
{
    m_threads.QuitAll(false);
    disconnect(m_refusal);
    m_loading->Stop();
    m_wantsLayers = false;
    m_toolWhenOpen.reset();
    m_pPage->Canvas()->SetTabImage(ViewTab::Current, {});
}

void CEditMode::Load(const DirEntryRefCountPtr& entry)
{
    StopLoading();
    m_edit.Close();
    ShowStandIn(*entry);
    m_loading->SetProgress(Str(21210, "Opening…"));
    m_toolWhenOpen = EditToolId::None;
    const auto load = [this, port = m_port, entry, page = Listing().GetPage(),
                          folder = m_edit.Session().Document()->GetArchiveFolder()](CThreadStore::CQuitThread& quit) {
        const std::stop_token stop = quit.GetStopToken();
        auto loaded = LoadDocument(*FollowLink(entry), page, folder, [&](int, int) { return !stop.stop_requested(); });
        port.Post([this, entry, stop, loaded = std::make_shared<Result<LoadedPicture>>(std::move(loaded))] {
            if (stop.stop_requested())
                return;
            const EditToolId tool = std::exchange(m_toolWhenOpen, {}).value_or(EditToolId::None);
            if (!*loaded)
                return Refuse(DescribeLoadFailure(entry->GetDisplayName(), loaded->error()));
            QStringList others;
            for (const DirEntryRefCountPtr& other : m_wantsLayers ? Listing().GetEntries() : CDirRefTable())
                if (other != entry)
                    others << other->GetPath();
            m_edit.Open(std::move(**loaded));
            StopLoading();
            if (tool != EditToolId::None && m_pPage->IsToolEnabled(tool)) // the keyboard may be elsewhere by now
                m_edit.Session().Tools().CreateTool(GetEditTool(tool).family, GetEditTool(tool).kind);
            m_edit.OpenFilesAsLayers(others);
        });
    };
    m_threads.Start(u"Open for editing"_s, load);
}

// What View or the film strip has of the picture is there at once.
void CEditMode::ShowStandIn(const IDirEntry& entry)
{
    CDIBPtr pixels = std::exchange(m_shownBefore, {});
    if (const QImage thumbnail = pixels ? QImage() : m_host.GetCurrentThumbnail(); !thumbnail.isNull())
        pixels = FromQImage(thumbnail);
    if (!pixels)
        return;
    const int longerSide = std::max<int>(entry.GetWidth().value_or(0), entry.GetHeight().value_or(0));
    m_pPage->Canvas()->SetTabImage(ViewTab::Current,
        {pixels, pixels->GetSize().scaled(longerSide, longerSide, Qt::KeepAspectRatio).expandedTo(pixels->GetSize())});
}

void CEditMode::Refuse(const QString& why)
{
    // The picture's title, say. A message would take the keyboard, and the next letters would answer it or be commands.
    if (CTypingAhead::IsText(QApplication::focusWidget())) {
        m_loading->Stop();
        Frame().StatusBar()->ShowNotice(why);
        m_refusal = connect(qApp, &QApplication::focusChanged, this, [this, why](QWidget*, const QWidget* now) {
            if (!now || CTypingAhead::IsText(now))
                return;
            disconnect(m_refusal);
            m_port.Post([this, why, file = Listing().GetCurrent()] {
                if (m_host.GetSubMode() == AppMode::Edit && Listing().GetCurrent() == file)
                    Refuse(why);
            });
        });
        return;
    }
    StopLoading();
    m_host.SwitchTo(AppMode::View);
    MirellMessageBox(&Frame(), why, MessageButtons::Ok, MessageIcon::Error);
}

void CEditMode::ConfirmLeave(LeaveReason reason, std::function<void(bool)> answer)
{
    if (m_edit.mayLeave && !m_edit.mayLeave(reason))
        return answer(false);
    m_host.Get<CEditSaving>().ConfirmLeave(reason, std::move(answer));
}

void CEditMode::WhenIdle(std::function<void()> then)
{
    m_pPage->Canvas()->View().EndGesture();
    m_edit.Session().Worker().WhenIdle(std::move(then));
}

void CEditMode::FileChanged(FileChange change)
{
    m_host.Get<CEditSaving>().OnFileChanged(change);
    ShowStatus();
}

// ---- What no widget has taken

bool CEditMode::TakeKey(const QKeyEvent& event)
{
    CEditMgr& session = m_edit.Session();
    const bool isOnCanvas = Canvas()->isAncestorOf(Frame().focusWidget()) || Frame().focusWidget() == Canvas();
    if (event.key() == Qt::Key_Escape && !event.isAutoRepeat()) {
        if (session.Worker().IsBusy())
            session.Worker().Cancel();
        else if (session.Filters().IsOpen())
            EscapeFromFilter(m_host, session);
        else if (!isOnCanvas)
            Canvas()->setFocus();
        else if (session.Tools().HasPendingChange())
            session.Tools().CancelPending();
        else
            m_host.EndSubMode();
        return true;
    }
    if (isOnCanvas && session.Filters().IsOpen() && (event.key() == Qt::Key_Return || event.key() == Qt::Key_Enter)) {
        session.Filters().ApplyFilter();
        return true;
    }
    // Arrows pan while there is something to pan, and go to the next picture otherwise.
    const bool isForward = event.key() == Qt::Key_Right || event.key() == Qt::Key_Down;
    if (!isOnCanvas || !(isForward || event.key() == Qt::Key_Left || event.key() == Qt::Key_Up))
        return false;
    if (!m_pPage->Canvas()->View().ScrollByKey(event) && !session.Filters().IsOpen())
        m_host.Step(isForward ? 1 : -1);
    return true;
}

void CEditMode::ShowContextMenu(QPoint globalPosition)
{
    QMenu* const menu = Frame().Actions().MakeMenu(u"Editor.Picture"_s, &Frame());
    menu->setAttribute(Qt::WA_DeleteOnClose);
    menu->popup(globalPosition);
}

bool CEditMode::eventFilter(QObject* /*canvas*/, QEvent* event)
{
    if (event->type() != QEvent::DragEnter && event->type() != QEvent::DragMove && event->type() != QEvent::Drop)
        return false;
    auto* const drop = static_cast<QDropEvent*>(event);
    const bool takes = m_edit.IsIdle() && CEditClipboard::CanPaste(drop->mimeData());
    drop->setDropAction(Qt::CopyAction); // never a move: its source would delete the files
    drop->setAccepted(takes);
    if (takes && event->type() == QEvent::Drop)
        m_edit.Session().Clipboard().Paste(drop->mimeData());
    return true;
}
