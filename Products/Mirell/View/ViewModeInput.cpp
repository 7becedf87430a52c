// What reaches View past its picture and its menus: plain keys, held keys, the context menu, dragged files.
#include "Products/Mirell/Chrome/CModeFrameWnd.h"
#include "Products/Mirell/Controls/FileMimeData.h"
#include "Products/Mirell/PictureView/CImageViewWnd.h"
#include "Products/Mirell/Shell/CAssociatedModes.h"
#include "Products/Mirell/Shell/Commands.h"
#include "Products/Mirell/View/Commands.h"
#include "Products/Mirell/View/CViewMode.h"

#include <QApplication>
#include <QDrag>
#include <QKeyEvent>
#include <QMenu>
#include <QMimeData>

using namespace orv;
using namespace Qt::StringLiterals;

namespace {

constexpr int PanStepMs = 8;

struct Arrow {
    Qt::Key key;
    int command;
    QPoint direction;
};
constexpr Arrow s_arrows[] = {{Qt::Key_Up, 29590, {0, -1}}, {Qt::Key_Down, 29591, {0, 1}},
    {Qt::Key_Left, 29592, {-1, 0}}, {Qt::Key_Right, 29593, {1, 0}}};

} // namespace

// ---- Keys

void CViewMode::TakeHeldCommands()
{
    const auto held = [this](int id, const std::function<void(bool)>& set) {
        On(id, [this, id, set] { m_heldKeys.Hold(id, Frame().Actions().Get(id)->shortcuts(), set); });
    };
    held(Cmd::WholePathWhileHeld, [this](bool isHeld) {
        m_holdsFullPath = isHeld;
        ShowStatus();
    });
    held(Cmd::ExposureWarningWhileHeld,
        [this](bool isHeld) { m_view->SetExposureWarning(isHeld != m_options->showExposureWarning); });
    m_panTimer.setTimerType(Qt::PreciseTimer);
    m_panTimer.callOnTimeout(this, &CViewMode::KeyboardPanStep);
}

// Arrows pan while there is something to pan, and go to the next picture otherwise.
bool CViewMode::TakeArrow(const QKeyEvent& event)
{
    const auto* arrow = std::ranges::find(s_arrows, event.key(), &Arrow::key);
    if (arrow == std::end(s_arrows))
        return false;
    if (!m_view->IsScrollable()) {
        m_host.Step(arrow->direction.x() + arrow->direction.y());
        return true;
    }
    m_heldKeys.Hold(arrow->command, {QKeySequence(arrow->key)}, [this, direction = arrow->direction](bool isHeld) {
        m_heldNavigation += isHeld ? direction : -direction;
        m_sincePanStep.start();
        m_heldNavigation.isNull() ? m_panTimer.stop() : m_panTimer.start(PanStepMs);
        if (isHeld)
            KeyboardPanStep(); // also the shortest tap moves it
    });
    return true;
}

// Twice the view in a second, however often this is called; with Shift slowly, with Ctrl fast.
void CViewMode::KeyboardPanStep()
{
    const Qt::KeyboardModifiers modifiers = QApplication::keyboardModifiers();
    const double speed = (modifiers & Qt::ShiftModifier ? 1.0 / 16 : 1) * (modifiers & Qt::ControlModifier ? 4 : 1);
    const QSizeF way
        = QSizeF(m_view->size()) * m_view->devicePixelRatioF() * speed * double(m_sincePanStep.restart()) / 500;
    const auto pixels = [](double length) { return std::clamp(int(length), 1, 1000); };
    m_view->ScrollBy({m_heldNavigation.x() * pixels(way.width()), m_heldNavigation.y() * pixels(way.height())});
}

// From which the picture came. Who has opened it alone gets its folder.
void CViewMode::GoToList()
{
    const auto group = Frame().GetGroup();
    group && group->GetFrames().size() > 1 ? m_host.CloseViewer() : m_host.SwitchTo(AppMode::Manage);
}

bool CViewMode::TakeKey(const QKeyEvent& event)
{
    // What a field or a list has left over isn't meant for the picture.
    if (const QWidget* focused = Frame().focusWidget(); focused && focused != m_view) {
        if (event.key() == Qt::Key_Escape)
            m_view->setFocus();
        return true;
    }
    if (TakeArrow(event))
        return true;
    // At the ends of the listing the commands are off, and their keys come here.
    CommandActions& actions = Frame().Actions();
    const QAction* command = actions.FindUser(event.keyCombination());
    if (command == actions.Get(Cmd::NextPicture) || command == actions.Get(Cmd::PreviousPicture))
        m_host.Step(command == actions.Get(Cmd::NextPicture) ? 1 : -1);
    else if (event.key() == Qt::Key_Return || event.key() == Qt::Key_Enter) {
        if (!event.isAutoRepeat()) // one that is still held has opened the picture
            GoToList();
    } else if (event.key() != Qt::Key_Escape || event.isAutoRepeat())
        return false;
    else if (m_view->IsZoomingToNextFrame() || !m_view->GetSelection().isEmpty())
        m_view->ClearSelection();
    else
        Frame().isFullScreen() ? m_host.SetFullScreen(false) : m_host.CloseViewer();
    return true;
}

// ---- The mouse

// Over the panes that show the picture once more, the wheel does what it does on the picture.
bool CViewMode::eventFilter(QObject* /*pane*/, QEvent* event)
{
    if (event->type() != QEvent::Wheel)
        return false;
    const auto* wheel = static_cast<QWheelEvent*>(event);
    const QPointF middle = QRectF(m_view->rect()).center();
    QWheelEvent turn(middle, m_view->mapToGlobal(middle), wheel->pixelDelta(), wheel->angleDelta(), wheel->buttons(),
        wheel->modifiers(), wheel->phase(), wheel->inverted());
    QApplication::sendEvent(m_view, &turn);
    event->accept();
    return true;
}

void CViewMode::ShowContextMenu(QPoint globalPosition)
{
    const QPoint at = m_view->mapFromGlobal(globalPosition);
    const bool isInSelection = m_view->rect().contains(at) && m_view->IsInSelection(at);
    ShowViewerMenu(Frame(), isInSelection ? u"View.Selection"_s : u"View.Picture"_s, globalPosition);
}

void ShowViewerMenu(CModeFrameWnd& frame, const QString& list, QPoint globalPosition)
{
    QMenu* menu = frame.Actions().MakeMenu(list, &frame);
    QObject::connect(menu, &QMenu::aboutToShow, menu, [menu] {
        for (QAction* action : menu->actions())
            if (!action->isEnabled())
                menu->removeAction(action);
    });
    menu->setDefaultAction(frame.Actions().Get(Cmd::ZoomToSelection));
    menu->setAttribute(Qt::WA_DeleteOnClose);
    menu->popup(globalPosition);
}

void CViewMode::BeginDragImage()
{
    const DirEntryRefCountPtr entry = Listing().GetCurrent();
    auto* drag = new QDrag(m_view);
    drag->setMimeData(MakeFileMimeData(CDirRefTable({entry})).release());
    if (drag->exec(Qt::CopyAction | Qt::MoveAction, Qt::CopyAction) == Qt::MoveAction
        && entry == Listing().GetCurrent())
        Listing().RemoveCurrent();
}
