#include "Products/Mirell/Chrome/CTabbedMiniFrames.h"

#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/Chrome/CMirellDockingControlBar.h"
#include "Products/Mirell/Chrome/CMirellTabHeaderLayout.h"
#include "Products/Mirell/Chrome/CModeFrameWnd.h"

#include <QAbstractEventDispatcher>
#include <QLayout>
#include <QMenu>
#include <QMouseEvent>
#include <QRubberBand>
#include <QStyleHints>
#include <QTimer>

namespace {

CMirellTabHeaderLayout& CaptionOf(const CMirellDockingControlBar& pane)
{
    return static_cast<CMirellTabHeaderLayout&>(*pane.titleBarWidget());
}

bool Floats(const CMirellDockingControlBar* pane)
{
    return pane && pane->isFloating() && !pane->isHidden();
}

// Like a docked pane behind another tab it still counts as shown, also in the stored layout.
void PutAside(QWidget& part)
{
    part.setVisible(false);
    part.setAttribute(Qt::WA_WState_Hidden, false);
    part.setAttribute(Qt::WA_WState_ExplicitShowHide, false);
}

// One that floats exactly where it stood before would look as if nothing had happened.
void StepAside(QWidget& pane)
{
    constexpr int step = 32;
    const bool isLeft = pane.geometry().center().x() < pane.parentWidget()->geometry().center().x();
    const int aside = isLeft ? step : -step;
    pane.setGeometry(pane.geometry().adjusted(aside, step, aside, -step));
}

} // namespace

CTabbedMiniFrames::CTabbedMiniFrames(CModeFrameWnd* frame)
    : QObject(frame)
    , m_frame(*frame)
{
}

CTabbedMiniFrames::~CTabbedMiniFrames() = default;

CTabbedMiniFrames& CTabbedMiniFrames::Of(const CModeFrameWnd& frame)
{
    return *frame.findChild<CTabbedMiniFrames*>({}, Qt::FindDirectChildrenOnly);
}

bool CTabbedMiniFrames::IsQtAtWork(const QMainWindow& frame)
{
    return QGuiApplication::mouseButtons() != Qt::NoButton
        || !QAbstractEventDispatcher::instance()->registeredTimers(frame.layout()).isEmpty();
}

void CTabbedMiniFrames::Add(CMirellDockingControlBar* pane)
{
    pane->installEventFilter(this);
    connect(pane, &QDockWidget::visibilityChanged, this, [this, pane](bool isVisible) {
        if (const auto window = Find(*pane);
            isVisible && window != m_windows.end() && window->first != pane->ControlId())
            BringForward(*window, *pane);
    });
    connect(&CaptionOf(*pane), &CMirellTabHeaderLayout::MenuAboutToShow, this,
        [this, pane](QMenu& menu) { FillMenu(*pane, menu); });
    connect(&CaptionOf(*pane), &CMirellTabHeaderLayout::TabDragged, this,
        [this](CMirellDockingControlBar* dragged, QPoint mouse) { DragOut(*dragged, mouse); });
}

CTabbedMiniFrames::Memory::iterator CTabbedMiniFrames::Find(const CMirellDockingControlBar& pane)
{
    return std::ranges::find_if(
        m_windows, [&](const Window& window) { return window.second.contains(pane.ControlId()); });
}

// The floating panes that one sees.
QList<CMirellDockingControlBar*> CTabbedMiniFrames::GetOthers(const CMirellDockingControlBar& pane) const
{
    QList<CMirellDockingControlBar*> others = m_frame.Panes();
    others.removeIf([&](const CMirellDockingControlBar* other) {
        return other == &pane || !other->isFloating() || !other->isVisible();
    });
    return others;
}

// Exactly over another floating pane, it would look as if that one had gone.
void CTabbedMiniFrames::ComeBeside(CMirellDockingControlBar& pane)
{
    constexpr int Visible = 16; // of the caption beneath
    if (!pane.isFloating() || Find(pane) != m_windows.end())
        return;
    const auto others = GetOthers(pane);
    const auto isCovered = [&](const CMirellDockingControlBar* other) {
        return (other->pos() - pane.pos()).manhattanLength() < Visible;
    };
    for (qsizetype i = 0; i < others.size() && std::ranges::any_of(others, isCovered); ++i)
        StepAside(pane);
}

void CTabbedMiniFrames::Join(CMirellDockingControlBar& pane, CMirellDockingControlBar& other)
{
    Window joined{pane.ControlId(), {}};
    for (const CMirellDockingControlBar* const each : {&other, &pane})
        if (const auto window = Find(*each); window != m_windows.end()) {
            joined.second += window->second;
            m_windows.erase(window);
        } else {
            joined.second += each->ControlId();
        }
    pane.setGeometry(other.geometry());
    m_windows.append(joined);
    ShowTabs(joined.second);
    pane.ShowAndActivate();
    m_frame.MakeRoomSoon();
}

void CTabbedMiniFrames::Leave(CMirellDockingControlBar& pane)
{
    const auto window = Find(pane);
    if (window == m_windows.end())
        return;
    window->second.removeOne(pane.ControlId());
    ShowTabs({pane.ControlId()});
    ShowTabs(window->second);
    if (window->first == pane.ControlId())
        BringForward(*window, *m_frame.Pane(window->second.front()));
    else
        pane.resize(m_frame.Pane(window->first)->size());
    m_frame.MakeRoomSoon();
}

void CTabbedMiniFrames::BringForward(Window& window, CMirellDockingControlBar& pane)
{
    pane.setGeometry(m_frame.Pane(std::exchange(window.first, pane.ControlId()))->geometry());
    pane.show();
    m_frame.MakeRoomSoon(); // the one before goes when this one is there: else one would see through for a moment
}

void CTabbedMiniFrames::Settle()
{
    if (m_windows.isEmpty() || !m_frame.isVisible())
        return;
    if (IsQtAtWork(m_frame)) {
        QTimer::singleShot(50, this, &CTabbedMiniFrames::Settle);
        return;
    }
    for (Window& window : m_windows) {
        auto& [front, panes] = window;
        if (CMirellDockingControlBar* const docked = m_frame.Pane(front);
            !docked->isFloating() && !docked->isHidden()) {
            for (const int id : std::as_const(panes))
                if (CMirellDockingControlBar* const pane = m_frame.Pane(id); Floats(pane)) {
                    m_frame.tabifyDockWidget(docked, pane);
                    pane->setFloating(false);
                }
            docked->raise();
        }
        for (const int id : QList(panes))
            if (!Floats(m_frame.Pane(id))) {
                panes.removeOne(id);
                ShowTabs({id});
                ShowTabs(panes);
            }
        if (!panes.isEmpty() && !panes.contains(front))
            BringForward(window, *m_frame.Pane(panes.front()));
        for (const int id : std::as_const(panes))
            if (id != front && m_frame.Pane(id)->isVisible())
                PutAside(*m_frame.Pane(id));
    }
    m_windows.removeIf([](const Window& window) { return window.second.size() < 2; });
}

void CTabbedMiniFrames::ShowTabs(const QList<int>& panes)
{
    QList<CMirellDockingControlBar*> tabs;
    for (const int id : panes)
        tabs << m_frame.Pane(id);
    for (const CMirellDockingControlBar* const pane : std::as_const(tabs))
        CaptionOf(*pane).SetTabs(tabs);
}

void CTabbedMiniFrames::SetMemory(const Memory& windows)
{
    for (const Window& window : std::exchange(m_windows, {}))
        for (const int id : window.second)
            ShowTabs({id});
    for (auto [front, panes] : windows) {
        panes.removeIf([this](int id) { return !Floats(m_frame.Pane(id)); });
        if (panes.size() < 2)
            continue;
        m_windows.append({panes.contains(front) ? front : panes.front(), panes});
        ShowTabs(panes);
        for (const int id : std::as_const(panes))
            if (id != m_windows.back().first)
                PutAside(*m_frame.Pane(id));
    }
}

void CTabbedMiniFrames::ShowFloatingParts(bool show)
{
    for (QWidget* const part : m_frame.findChildren<QWidget*>(Qt::FindDirectChildrenOnly)) {
        if (!part->isWindow() || part->isHidden() || !(part->inherits("QDockWidget") || part->inherits("QToolBar")))
            continue;
        const auto* const pane = qobject_cast<const CMirellDockingControlBar*>(part);
        if (!show)
            PutAside(*part);
        else if (const auto window = pane ? Find(*pane) : m_windows.end();
                 window == m_windows.end() || window->first == pane->ControlId())
            part->show();
    }
}

void CTabbedMiniFrames::FillMenu(CMirellDockingControlBar& pane, QMenu& menu)
{
    if (!pane.features().testFlag(QDockWidget::DockWidgetFloatable))
        return;
    menu.addAction(pane.isFloating() ? orv::Str(288049, "Dock") : orv::Str(288048, "Float"), &pane, [this, &pane] {
        const QPoint before = pane.mapToGlobal(QPoint());
        pane.setFloating(!pane.isFloating());
        if (pane.isFloating() && pane.pos() == before)
            StepAside(pane);
        ComeBeside(pane);
        pane.ShowAndActivate();
    });
    if (!pane.isFloating())
        return;
    if (Find(pane) != m_windows.end())
        menu.addAction(orv::Str(288050, "Float alone"), this, [this, &pane] {
            Leave(pane);
            StepAside(pane);
            pane.ShowAndActivate();
        });
    if (const auto others = GetOthers(pane); !others.isEmpty()) {
        QMenu* const join = menu.addMenu(orv::Str(288051, "Put together with"));
        for (CMirellDockingControlBar* const other : others)
            join->addAction(other->windowTitle(), this, [this, &pane, other] { Join(pane, *other); });
    }
}

// On a busy machine Qt asks where a window is before the desktop has put it there, and takes it for one in the corner
// of the screen. Stored like that, it would cover the menus at the next start.
void CTabbedMiniFrames::KeepPlace(CMirellDockingControlBar& pane, QEvent::Type event)
{
    constexpr int WhenItStandsMs = 500;
    if (!pane.isFloating())
        return;
    if (!pane.pos().isNull())
        m_places[pane.ControlId()] = pane.pos();
    if (event != QEvent::Show)
        return;
    ComeBeside(pane);
    QTimer::singleShot(WhenItStandsMs, &pane, [this, &pane] {
        if (pane.isFloating() && pane.isVisible() && pane.pos().isNull())
            pane.move(m_places.value(pane.ControlId()));
    });
}

bool CTabbedMiniFrames::eventFilter(QObject* object, QEvent* event)
{
    const QEvent::Type type = event->type();
    const bool isPlaced = type == QEvent::Move || type == QEvent::Show;
    if (!isPlaced && type != QEvent::MouseMove && type != QEvent::MouseButtonRelease)
        return false; // others also come while it is destroyed, and is no pane any more
    auto& pane = static_cast<CMirellDockingControlBar&>(*object);
    if (isPlaced) {
        KeepPlace(pane, type);
    } else if (type == QEvent::MouseMove && QWidget::mouseGrabber() == &pane) {
        const QPoint mouse = static_cast<QMouseEvent*>(event)->globalPosition().toPoint();
        const auto others = GetOthers(pane);
        const auto under = std::ranges::find_if(others, [mouse](const CMirellDockingControlBar* other) {
            return CaptionOf(*other).rect().contains(CaptionOf(*other).mapFromGlobal(mouse));
        });
        SetDropTarget(pane, under == others.end() ? nullptr : *under);
    } else if (m_dropTarget) {
        QMetaObject::invokeMethod( // when Qt has ended the drag
            this,
            [this, &pane, other = m_dropTarget] {
                if (other)
                    Join(pane, *other);
            },
            Qt::QueuedConnection);
        SetDropTarget(pane, nullptr);
    }
    return false;
}

void CTabbedMiniFrames::SetDropTarget(CMirellDockingControlBar& pane, CMirellDockingControlBar* target)
{
    if (m_dropTarget == target)
        return;
    m_dropTarget = target;
    pane.setAllowedAreas(target ? Qt::NoDockWidgetArea : Qt::AllDockWidgetAreas); // not into what lies beneath
    m_dropHint.reset();
    if (!target)
        return;
    m_dropHint = std::make_unique<QRubberBand>(QRubberBand::Rectangle);
    m_dropHint->setGeometry({CaptionOf(*target).mapToGlobal(QPoint()), CaptionOf(*target).size()});
    m_dropHint->show();
}

// It goes with the mouse until the button is released. Qt begins a drag only where a caption is pressed, so it is told
// that this has happened.
void CTabbedMiniFrames::DragOut(CMirellDockingControlBar& pane, QPoint mouse)
{
    Leave(pane);
    const QPoint grip(CaptionOf(pane).width() / 4, CaptionOf(pane).height() / 2);
    pane.move(mouse - grip);
    pane.show();
    const QPoint farther(2 * QGuiApplication::styleHints()->startDragDistance(), 0);
    QMouseEvent press(QEvent::MouseButtonPress, grip, mouse, Qt::LeftButton, Qt::LeftButton, Qt::NoModifier);
    QMouseEvent drag(QEvent::MouseMove, grip + farther, mouse, Qt::NoButton, Qt::LeftButton, Qt::NoModifier);
    QCoreApplication::sendEvent(&pane, &press);
    QCoreApplication::sendEvent(&pane, &drag);
}
