#include "Products/Mirell/Chrome/CModeFrameWnd.h"

#include "Common/RImage/ISaveDialogs.h"
#include "Common/Settings/CGenericOptions.h"
#include "Common/Settings/COptions.h"
#include "Common/ThemeLib/CMirellDialog.h"
#include "Common/ThemeLib/CMirellThemeManager.h"
#include "Common/ThemeLib/Controls/CHyperLink.h"
#include "Common/ThemeLib/Look.h"
#include "Common/ThemeLib/MirellMessageBox.h"
#include "Common/ThemeLib/Theme.h"
#include "Common/ThemeLib/ThemeEditor/CMirellThemeEditor.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/Chrome/AboutBox.h"
#include "Products/Mirell/Chrome/CAutoHideBar.h"
#include "Products/Mirell/Chrome/CMirellDockingControlBar.h"
#include "Products/Mirell/Chrome/CMirellMenuCaptionBar.h"
#include "Products/Mirell/Chrome/CMirellModeToolBar.h"
#include "Products/Mirell/Chrome/CMirellStatusBar.h"
#include "Products/Mirell/Chrome/CMirellToolBar.h"
#include "Products/Mirell/Chrome/CMirellToolbarCustomize.h"
#include "Products/Mirell/Chrome/Commands.h"
#include "Products/Mirell/Chrome/CORVKeyboardCustomize.h"
#include "Products/Mirell/Chrome/CTabbedMiniFrames.h"
#include "Products/Mirell/Chrome/Help.h"
#include "Products/Mirell/Chrome/ModePlacement.h"
#include "Products/Mirell/Chrome/SmallWork.h"
#include "Products/Mirell/Controls/FileMimeData.h"

#include <QApplication>
#include <QDataStream>
#include <QMenu>
#include <QScreen>
#include <QTabBar>
#include <QTimer>
#include <QVBoxLayout>
#include <QWindow>

using namespace Qt::StringLiterals;

namespace {

constexpr int LayoutVersion = 2;  // grows when saved layouts no longer fit
constexpr int DesignScale = 1300; // of widths, for the design's texts

struct SideButton {
    int command;
    Qt::DockWidgetArea side;
    int hide, show; // its tips
};
constexpr SideButton SideButtons[]
    = {{Cmd::LeftPanes, Qt::LeftDockWidgetArea, orv::TextId(29283, "Hide the panes on the left"),
           orv::TextId(29286, "Show the panes on the left")},
        {Cmd::BottomPanes, Qt::BottomDockWidgetArea, orv::TextId(29284, "Hide the panes at the bottom"),
            orv::TextId(29287, "Show the panes at the bottom")},
        {Cmd::RightPanes, Qt::RightDockWidgetArea, orv::TextId(29285, "Hide the panes on the right"),
            orv::TextId(29288, "Show the panes on the right")}};

// The panes of a window, as SaveLayout stores them.
struct StoredLayout {
    QByteArray state; // Qt's own
    QList<int> autoHidden;
    CHiddenPaneLayout::Memory hidden;
    QHash<int, int> slideSizes;
    CPaneRoom::Memory joined;
    CTabbedMiniFrames::Memory miniFrames;
    int textScale = Look::ForText(DesignScale);
};

std::optional<StoredLayout> ReadLayout(const QByteArray& stored)
{
    StoredLayout layout;
    QDataStream stream(stored);
    stream.setVersion(QDataStream::Qt_6_4);
    stream >> layout.state >> layout.autoHidden >> layout.hidden;
    if (!stream.atEnd()) // since they can be dragged
        stream >> layout.slideSizes;
    if (!stream.atEnd()) // since they get their places again
        stream >> layout.joined;
    if (!stream.atEnd()) // since they can float together
        stream >> layout.miniFrames;
    if (!stream.atEnd()) // since they have room for larger texts
        stream >> layout.textScale;
    return stream.status() == QDataStream::Ok ? std::optional(std::move(layout)) : std::nullopt;
}

Qt::Edges EdgesAt(QPoint point, QSize size)
{
    constexpr int border = 5;
    Qt::Edges edges;
    edges.setFlag(Qt::LeftEdge, point.x() < border);
    edges.setFlag(Qt::RightEdge, point.x() >= size.width() - border);
    edges.setFlag(Qt::TopEdge, point.y() < border);
    edges.setFlag(Qt::BottomEdge, point.y() >= size.height() - border);
    return edges;
}

Qt::CursorShape CursorFor(Qt::Edges edges)
{
    const bool horizontal = edges & (Qt::LeftEdge | Qt::RightEdge), vertical = edges & (Qt::TopEdge | Qt::BottomEdge);
    if (!vertical)
        return Qt::SizeHorCursor;
    if (!horizontal)
        return Qt::SizeVerCursor;
    const bool falling = edges == (Qt::LeftEdge | Qt::TopEdge) || edges == (Qt::RightEdge | Qt::BottomEdge);
    return falling ? Qt::SizeFDiagCursor : Qt::SizeBDiagCursor;
}

// Qt has no way to ask which panes a saved state knows. It writes their names as any stream does.
bool IsNamedIn(const QByteArray& state, const QObject& pane)
{
    QByteArray name;
    QDataStream stream(&name, QIODevice::WriteOnly);
    stream << pane.objectName();
    return state.contains(name);
}

} // namespace

CModeFrameWnd::CModeFrameWnd(const std::shared_ptr<CAssociatedModes>& group, orv::COptions* options)
    : m_group(group)
    , m_options(options)
    , m_textScale(Look::ForText(DesignScale))
{
    setWindowFlag(Qt::FramelessWindowHint);
    setMinimumSize(QSize(1000, 500).boundedTo(screen()->availableSize() - QSize(0, 40))); // the desktop adds a title
    resize(1480, 900);
    // Without GroupedDragging and AnimatedDocks: with them Qt loses track of panes that are dragged, and crashes.
    // CTabbedMiniFrames puts floating panes together.
    setDockOptions(AllowNestedDocks | AllowTabbedDocks);
    setTabPosition(Qt::AllDockWidgetAreas, QTabWidget::South);
    new CTabbedMiniFrames(this);

    connect(this, &QMainWindow::tabifiedDockWidgetActivated, this, [](const QDockWidget* pane) {
        if (QGuiApplication::mouseButtons() && pane->widget()) // a pane that a command brings forward has its reasons
            pane->widget()->setFocus();
    });

    m_modeBar = new CMirellModeToolBar(m_actions, this);
    m_captionBar = new CMirellMenuCaptionBar(this, m_modeBar);
    auto* top = new QWidget(this); // notices come below the caption bar
    auto* rows = new QVBoxLayout(top);
    rows->setContentsMargins(0, 0, 0, 0);
    rows->setSpacing(0);
    rows->addWidget(m_captionBar);
    setMenuWidget(top);
    m_statusBar = new CMirellStatusBar(this);
    setStatusBar(m_statusBar);
    On(Cmd::About, [this] { ShowAboutBox(this); });
    On(
        Cmd::PlugInSettings,
        [this] {
            if (orv::GetSaveDialogs()->ShowSettings(this) == orv::PlugInSettingsResult::RestartNeeded
                && MirellMessageBox(this, orv::Str(22937, "MirellDesk has to restart to apply the changes."),
                       MessageButtons::OkCancel, MessageIcon::Information, {.action = orv::Str(121112, "Restart now")})
                    == MessageAnswer::Ok)
                s_restartProgram();
        },
        [](CmdUI& ui) { ui.enabled = orv::GetSaveDialogs() != nullptr; });
    TakeThemeCommands();
    TakeWebPageCommands();
    connect(&m_actions, &CommandActions::MenuAboutToShow, this, [](const QMenu* menu) {
        if (std::ranges::any_of(menu->actions(), [](const QAction* action) {
                const CommandInfo* command = FindCommand(action->data().toInt());
                return command && command->pastes;
            }))
            LookAtClipboard();
    });
}

void CModeFrameWnd::TakeThemeCommands()
{
    constexpr std::pair<int, const char*> themes[]
        = {{Cmd::LightTheme, "Light"}, {Cmd::MediumTheme, "Medium"}, {Cmd::DarkTheme, "Dark"}};
    for (const auto& [command, theme] : themes)
        On(
            command,
            [theme = theme] {
                orv::COptions choice;
                choice.Get<orv::CGenericOptions>()->theme = QString::fromLatin1(theme);
                choice.HandChangesToAll(); // stored at once, for the companions
                CMirellThemeManager::Get().SetCurrentTheme(theme);
                ApplyThemeChangeToAllWindows();
            },
            [theme = theme](CmdUI& ui) {
                ui.checkable = true;
                ui.checked = GetCurrentTheme()->GetName() == theme;
            });
    On(Cmd::EditThemes, [this] { CMirellThemeEditor(this).exec(); });
}

void CModeFrameWnd::TakeWebPageCommands()
{
    const std::pair<int, QString> pages[] = {{Cmd::ProgramPage, orv::Str(22587, "https://mirelldesk.example/program")},
        {Cmd::SupportPage, orv::Str(22584, "https://mirelldesk.example/support")},
        {Cmd::LearningPage, orv::Str(22590, "https://mirelldesk.example/learning")},
        {Cmd::CommunityPage, orv::Str(22588, "https://mirelldesk.example/community")}};
    for (const auto& [command, text] : pages)
        On(
            command, [this, page = text] { OpenOrTell(this, page); },
            [isThere = !GetWebPage(text).isEmpty()](CmdUI& ui) { ui.isShown = isThere; });
}

void CModeFrameWnd::FillMenuBar(int menu, const orv::RegKey& section)
{
    On(Cmd::ChooseKeys, [this, menu, section] {
        CMirellDialog dialog(this, orv::Str(119005, "Keys"), 640);
        auto* const page = new CORVKeyboardCustomize(m_actions, menu);
        dialog.Body()->addWidget(page);
        dialog.SetAction(orv::Str(119010, "Apply"));
        if (dialog.exec() != QDialog::Accepted)
            return;
        page->Apply();
        CMirellToolbarCustomize::KeepKeys(section, m_actions, menu);
    });
    m_actions.FillMenuBar(m_captionBar->Menu(), menu);
    CMirellToolbarCustomize::RestoreKeys(section, m_actions, menu);
}

CModeFrameWnd::~CModeFrameWnd()
{
    m_port.Close();
    LeaveSmallWork(m_smallWork);
    for (const auto* const pane : findChildren<CMirellDockingControlBar*>()) // they hide when only a QWidget is left
        pane->disconnect(this);
}

void CModeFrameWnd::Activate()
{
    if (std::exchange(m_activated, true))
        return;
    CreateFrame();
    for (const auto& add : s_additions)
        add(*this);
    m_actions.UpdateUI();
    qApp->installEventFilter(this);
}

void CModeFrameWnd::Place(CMirellDockingControlBar* pane, PanePlace place)
{
    addDockWidget(place.side, pane);
    if (CMirellDockingControlBar* front = Pane(place.behind); front && !front->isFloating()) {
        tabifyDockWidget(front, pane);
        front->raise();
    }
    if (place.state == PanePlace::Closed)
        pane->hide();
}

void CModeFrameWnd::AddPane(CMirellDockingControlBar* pane, PanePlace place)
{
    Place(pane, place);
    m_usualPlaces.emplace_back(pane, place);
    m_panes[pane->ControlId()] = pane;
    connect(pane, &CMirellDockingControlBar::AutoHideChanged, this, [this, pane](bool autoHide) {
        autoHide ? AutoHideBar(pane)->Add(pane) : AutoHideBar(pane)->Remove(pane);
        if (!autoHide)
            MakeRoomSoon();
    });
    connect(pane, &QDockWidget::visibilityChanged, &m_actions, &CommandActions::ScheduleUpdate);
    connect(pane, &QDockWidget::visibilityChanged, this, [this, pane](bool isVisible) {
        if (isVisible)
            m_hiddenPanes.Forget(pane->ControlId());
        else
            MakeRoomSoon(); // for those that waited for it
    });
    CTabbedMiniFrames::Of(*this).Add(pane);
    connect(pane, &CMirellDockingControlBar::Opened, this, [this, pane] {
        if (!pane->isFloating())
            m_paneRoom.Arrange(pane);
    });

    On(
        pane->ControlId(),
        [pane] {
            if (pane->IsAutoHide())
                pane->SetAutoHide(false);
            else if (pane->isVisible() && !pane->visibleRegion().isEmpty()) // a tab behind another comes forward
                pane->hide();
            else
                pane->ShowAndActivate();
        },
        [pane](CmdUI& ui) {
            ui.text = pane->windowTitle();
            ui.checkable = true;
            ui.checked = pane->IsOpen();
        });
}

void CModeFrameWnd::ShowSideButtons()
{
    std::vector<int> commands;
    for (const auto& [command, side, hide, show] : SideButtons) {
        commands.push_back(command);
        On(
            command, [this, side = side] { m_hiddenPanes.SetHidden(side, !m_hiddenPanes.IsHidden(side)); },
            [this, side = side](CmdUI& ui) {
                ui.enabled = m_hiddenPanes.HasPanes(side);
                ui.checkable = true;
                ui.checked = ui.enabled && !m_hiddenPanes.IsHidden(side);
            });
    }
    m_captionBar->AddCommands(commands);

    // A button's tip says what it would do now.
    connect(&m_actions, &CommandActions::Updated, this, [this] {
        for (const auto& [command, side, hide, show] : SideButtons) {
            QAction* const action = m_actions.Get(command);
            const QString keys = action->shortcut().toString(QKeySequence::NativeText);
            action->setToolTip(orv::Str(action->isEnabled() && !action->isChecked() ? show : hide)
                + (keys.isEmpty() ? keys : QStringLiteral(" (%1)").arg(keys)));
        }
    });
}

void CModeFrameWnd::SetAllPanesHidden(bool hidden)
{
    for (const auto& button : SideButtons)
        m_hiddenPanes.SetHidden(button.side, hidden);
}

bool CModeFrameWnd::AreAllPanesHidden() const
{
    return std::ranges::all_of(SideButtons, [this](const auto& button) {
        return m_hiddenPanes.IsHidden(button.side) || !m_hiddenPanes.HasPanes(button.side);
    }) && !m_hiddenPanes.GetMemory().isEmpty();
}

bool CModeFrameWnd::IsHiddenWithItsSide(const CMirellDockingControlBar& pane) const
{
    return std::ranges::any_of(
        m_hiddenPanes.GetMemory(), [&](const QList<int>& side) { return side.contains(pane.ControlId()); });
}

CAutoHideBar* CModeFrameWnd::AutoHideBar(const CMirellDockingControlBar* pane)
{
    const auto side = dockWidgetArea(const_cast<CMirellDockingControlBar*>(pane));
    CAutoHideBar*& bar = m_autoHideBars[side];
    if (!bar)
        bar = new CAutoHideBar(this, side);
    return bar;
}

CMirellToolBar* CModeFrameWnd::AddToolBar(int captionId, const std::vector<int>& commands)
{
    auto* bar = new CMirellToolBar(orv::Str(captionId), m_actions, commands, this);
    bar->setObjectName(u"ToolBar-%1"_s.arg(captionId));
    addToolBar(bar);
    return bar;
}

QByteArray CModeFrameWnd::SaveLayout() const
{
    QList<int> autoHidden;
    for (const CMirellDockingControlBar* pane : m_panes)
        if (pane->IsAutoHide())
            autoHidden << pane->ControlId();

    QHash<int, int> slideSizes;
    for (const CMirellDockingControlBar* pane : m_panes)
        if (pane->GetSlideSize())
            slideSizes[pane->ControlId()] = pane->GetSlideSize();

    QByteArray layout;
    QDataStream stream(&layout, QIODevice::WriteOnly);
    stream.setVersion(QDataStream::Qt_6_4);
    stream << saveState(LayoutVersion) << autoHidden << m_hiddenPanes.GetMemory() << slideSizes
           << m_paneRoom.GetMemory() << CTabbedMiniFrames::Of(*this).GetMemory() << m_textScale;
    return layout;
}

bool CModeFrameWnd::LoadLayout(const QByteArray& stored)
{
    std::optional<StoredLayout> layout = ReadLayout(stored);
    if (!layout)
        return false;
    for (CMirellDockingControlBar* pane : std::as_const(m_panes))
        pane->SetSlideSize(layout->slideSizes.value(pane->ControlId()));

    CTabbedMiniFrames::Of(*this).SetMemory({});
    // All panes go back into the docks first: only there the state can place them.
    for (CMirellDockingControlBar* pane : std::as_const(m_panes))
        pane->SetAutoHide(false);
    // Qt lays a maximised window out by this state once more when it appears, and loses bars that came after it.
    for (const auto side :
        {Qt::LeftDockWidgetArea, Qt::RightDockWidgetArea, Qt::TopDockWidgetArea, Qt::BottomDockWidgetArea})
        if (!layout->autoHidden.isEmpty() && !m_autoHideBars.contains(side))
            m_autoHideBars[side] = new CAutoHideBar(this, side);
    // While this window isn't seen, Qt would show all that floats, over another mode. And of a maximised one it would
    // keep the state, and put it in place once more when it appears: in the middle of its work on the panes, and crash.
    const Qt::WindowStates window = windowState();
    const auto beUnseen = [this](bool unseen) {
        for (CMirellDockingControlBar* pane : std::as_const(m_panes))
            pane->setAttribute(Qt::WA_DontShowOnScreen, unseen);
    };
    const auto beSeenAgain = qScopeGuard([&] {
        beUnseen(false);
        overrideWindowState(window);
    });
    if (!isVisible()) {
        beUnseen(true);
        overrideWindowState(Qt::WindowNoState);
    }
    if (!restoreState(layout->state, LayoutVersion))
        return false;
    bool hasNewPanes = false;
    QHash<QWidget*, QList<int>> groups; // of floating panes, from the days when Qt put them together
    for (const auto& [pane, place] : m_usualPlaces) {
        QWidget* const group = pane->parentWidget();
        if (group == this && IsNamedIn(layout->state, *pane))
            continue;
        const bool floats = group != this && !pane->isHidden();
        Place(pane, place);
        hasNewPanes = true;
        if (floats) {
            pane->setFloating(true);
            pane->setGeometry(group->geometry());
            pane->show();
            groups[group] << pane->ControlId();
        }
    }
    for (const auto& [group, panes] : groups.asKeyValueRange()) {
        layout->miniFrames.append({panes.front(), panes});
        for (QTabBar* const tabs : group->findChildren<QTabBar*>(Qt::FindDirectChildrenOnly))
            tabs->setParent(this); // Qt uses it again
        delete group;
    }
    // That later time Qt would crash over panes that its state doesn't have.
    if (hasNewPanes)
        restoreState(saveState(LayoutVersion), LayoutVersion);
    CTabbedMiniFrames::Of(*this).SetMemory(layout->miniFrames);
    if (!isVisible())
        CTabbedMiniFrames::Of(*this).ShowFloatingParts(false);
    m_hiddenPanes.SetMemory(layout->hidden);
    for (const int id : layout->autoHidden)
        if (CMirellDockingControlBar* pane = Pane(id))
            pane->SetAutoHide(true);
    m_paneRoom.SetMemory(layout->joined);
    m_textScale = std::max(layout->textScale, DesignScale);
    MakeRoomSoon(); // the layout may have been made on another screen
    if (!isVisible() && window & Qt::WindowMaximized)
        KeepPaneSizes(*this);
    return true;
}

void CModeFrameWnd::MakeRoomSoon()
{
    if (isVisible() && !std::exchange(m_makesRoomSoon, true)) // else it hasn't its size yet
        QTimer::singleShot(0, this, [this] {
            m_makesRoomSoon = false;
            CTabbedMiniFrames::Of(*this).Settle();
            FitPanesToText();
            m_paneRoom.Arrange();
        });
}

bool CModeFrameWnd::event(QEvent* event)
{
    if (event->type() == QEvent::WindowActivate)
        m_actions.ScheduleUpdate();
    if (event->type() == QEvent::Show || event->type() == QEvent::Resize)
        MakeRoomSoon();
    if (event->type() == QEvent::Hide && !event->spontaneous())
        CTabbedMiniFrames::Of(*this).ShowFloatingParts(false);
    // Window managers put them above the frame only when that is on the screen already.
    if (event->type() == QEvent::Show && !event->spontaneous())
        QTimer::singleShot(0, this, [this] {
            if (isVisible())
                CTabbedMiniFrames::Of(*this).ShowFloatingParts(true);
        });
    return QMainWindow::event(event);
}

void CModeFrameWnd::changeEvent(QEvent* event)
{
    QMainWindow::changeEvent(event);
    if (event->type() == QEvent::WindowStateChange)
        m_captionBar->OnWindowStateChanged();
    if (event->type() == QEvent::FontChange)
        FitPanesToText();
}

// The desktop may tell its text size only after the first start: then the panes still have the widths for smaller
// texts.
void CModeFrameWnd::FitPanesToText()
{
    const int now = Look::ForText(DesignScale);
    if (now <= m_textScale) // smaller texts have room, too
        return;
    const int before = std::exchange(m_textScale, now);
    QList<QDockWidget*> panes;
    QList<int> widths;
    for (CMirellDockingControlBar* pane : std::as_const(m_panes)) {
        const bool isSeen = !pane->isHidden() && pane->geometry().intersects(rect()); // not behind another one's tab
        const Qt::DockWidgetArea side = dockWidgetArea(pane);
        if (!isSeen || pane->isFloating() || (side != Qt::LeftDockWidgetArea && side != Qt::RightDockWidgetArea))
            continue;
        panes << pane;
        widths << std::min(pane->width() * now / before, std::max(pane->width(), width() / 4));
    }
    resizeDocks(panes, widths, Qt::Horizontal);
}

// Without a border of the desktop the outermost pixels resize the frame. They belong to its children, so the
// events are looked at on their way to those.
bool CModeFrameWnd::eventFilter(QObject* object, QEvent* event)
{
    if (event->type() != QEvent::MouseMove && event->type() != QEvent::MouseButtonPress)
        return false;
    const auto* widget = qobject_cast<QWidget*>(object);
    if (!widget || widget->window() != this || isMaximized() || isFullScreen())
        return false;

    const auto* mouse = static_cast<QMouseEvent*>(event);
    const Qt::Edges edges = EdgesAt(mapFromGlobal(mouse->globalPosition().toPoint()), size());
    if (event->type() == QEvent::MouseButtonPress)
        return edges && mouse->button() == Qt::LeftButton && windowHandle()->startSystemResize(edges);

    if (mouse->buttons() == Qt::NoButton && (edges || m_edgeCursor)) {
        edges ? setCursor(CursorFor(edges)) : unsetCursor();
        m_edgeCursor = edges;
    }
    return false;
}
