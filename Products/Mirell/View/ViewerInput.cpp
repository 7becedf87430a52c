// What reaches the Viewer past its picture and its menus: plain keys, held keys, the context menu, dragged files.
#include "Common/ThemeLib/MirellMessageBox.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/Controls/FileMimeData.h"
#include "Products/Mirell/PictureView/CImageViewWnd.h"
#include "Products/Mirell/Properties/CPropertyBar2.h"
#include "Products/Mirell/Shell/Commands.h"
#include "Products/Mirell/View/Commands.h"
#include "Products/Mirell/View/CPageView.h"
#include "Products/Mirell/View/Viewer.h"

#include <QApplication>
#include <QDrag>
#include <QKeyEvent>
#include <QMenu>
#include <QMimeData>

using namespace orv;

namespace {

constexpr int PanStepMs = 8;
constexpr int DropReplaces = 1; // a value of the setting

struct Arrow {
    Qt::Key key;
    int command;
    QPoint direction;
};
constexpr Arrow s_arrows[] = {{Qt::Key_Up, 29590, {0, -1}}, {Qt::Key_Down, 29591, {0, 1}},
    {Qt::Key_Left, 29592, {-1, 0}}, {Qt::Key_Right, 29593, {1, 0}}};

} // namespace

// ---- Keys

void Viewer::TakeHeldCommands()
{
    const auto held = [this](int id, const std::function<void(bool)>& set) {
        On(id, [this, id, set] { m_heldKeys.Hold(id, Actions().Get(id)->shortcuts(), set); });
    };
    held(Cmd::WholePathWhileHeld, [this](bool isHeld) {
        m_holdsFullPath = isHeld;
        UpdateStatusBar();
    });
    held(Cmd::ExposureWarningWhileHeld,
        [this](bool isHeld) { m_view->SetExposureWarning(isHeld != ViewerOptions()->showExposureWarning); });
    m_panTimer.setTimerType(Qt::PreciseTimer);
    m_panTimer.callOnTimeout(this, &Viewer::KeyboardPanStep);
}

// Arrows pan while there is something to pan, and go to the next picture otherwise.
bool Viewer::TakeArrow(const QKeyEvent& event)
{
    const auto* arrow = std::ranges::find(s_arrows, event.key(), &Arrow::key);
    if (arrow == std::end(s_arrows))
        return false;
    if (!m_view->IsScrollable()) {
        Step(arrow->direction.x() + arrow->direction.y());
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
void Viewer::KeyboardPanStep()
{
    const Qt::KeyboardModifiers modifiers = QApplication::keyboardModifiers();
    const double speed = (modifiers & Qt::ShiftModifier ? 1.0 / 16 : 1) * (modifiers & Qt::ControlModifier ? 4 : 1);
    const QSizeF way
        = QSizeF(m_view->size()) * m_view->devicePixelRatioF() * speed * double(m_sincePanStep.restart()) / 500;
    const auto pixels = [](double length) { return std::clamp(int(length), 1, 1000); };
    m_view->ScrollBy({m_heldNavigation.x() * pixels(way.width()), m_heldNavigation.y() * pixels(way.height())});
}

void Viewer::keyPressEvent(QKeyEvent* event)
{
    if (m_editSession->IsEditing())
        return CModeFrameWnd::keyPressEvent(event);
    if (focusWidget() && focusWidget() != m_view) { // what a field or a list has left over isn't meant for the picture
        if (event->key() == Qt::Key_Escape)
            m_view->setFocus();
        return;
    }
    if (TakeArrow(*event))
        return;
    // At the ends of the listing the commands are off, and their keys come here.
    const QAction* command = Actions().FindUser(event->keyCombination());
    if (command == Actions().Get(Cmd::NextPicture) || command == Actions().Get(Cmd::PreviousPicture))
        Step(command == Actions().Get(Cmd::NextPicture) ? 1 : -1);
    else if (event->key() == Qt::Key_Return || event->key() == Qt::Key_Enter)
        LeaveForManage();
    else if (event->key() != Qt::Key_Escape || event->isAutoRepeat())
        CModeFrameWnd::keyPressEvent(event);
    else if (m_view->IsZoomingToNextFrame() || !m_view->GetSelection().isEmpty())
        m_view->ClearSelection();
    else
        isFullScreen() ? SetFullScreen(false) : CloseViewer();
}

// ---- The mouse

// Over the panes that show the picture once more, the wheel does what it does on the picture.
void Viewer::wheelEvent(QWheelEvent* event)
{
    const QWidget* pane = childAt(event->position().toPoint());
    while (pane && !qobject_cast<const QDockWidget*>(pane))
        pane = pane->parentWidget();
    if (!pane || pane == m_properties || pane == m_pages)
        return event->ignore();
    const QPointF middle = QRectF(m_view->rect()).center();
    QWheelEvent turn(middle, m_view->mapToGlobal(middle), event->pixelDelta(), event->angleDelta(), event->buttons(),
        event->modifiers(), event->phase(), event->inverted());
    QApplication::sendEvent(m_view, &turn);
}

void Viewer::contextMenuEvent(QContextMenuEvent* event)
{
    const QPoint at = m_view->mapFromGlobal(event->globalPos());
    if (m_view->rect().contains(at) && !m_editSession->IsEditing())
        ShowMenu(event->globalPos(), m_view->IsInSelection(at) ? Menu::Selection : Menu::Picture);
}

// It has only what can be done now.
void Viewer::ShowMenu(QPoint globalPosition, Menu which)
{
    QMenu* menu = Actions().MakeSubMenu(406, int(which), this);
    connect(menu, &QMenu::aboutToShow, menu, [menu] {
        for (QAction* action : menu->actions())
            if (!action->isEnabled())
                menu->removeAction(action);
    });
    menu->setDefaultAction(Actions().Get(Cmd::ZoomToSelection));
    menu->setAttribute(Qt::WA_DeleteOnClose);
    menu->popup(globalPosition);
}

// ---- Dragged files

void Viewer::BeginDragImage()
{
    const DirEntryRefCountPtr entry = GetCurrentEntry();
    auto* drag = new QDrag(m_view);
    drag->setMimeData(MakeFileMimeData(CDirRefTable({entry})).release());
    if (drag->exec(Qt::CopyAction | Qt::MoveAction, Qt::CopyAction) == Qt::MoveAction && entry == GetCurrentEntry())
        RemoveCurrentEntry();
}

void Viewer::dragEnterEvent(QDragEnterEvent* event)
{
    const auto* source = qobject_cast<QWidget*>(event->source());
    if (m_editSession->IsEditing() || (source && source->window() == this)
        || GetFilePaths(*event->mimeData()).isEmpty())
        return;
    event->setDropAction(Qt::CopyAction); // never a move: its source would delete them
    event->accept();
}

void Viewer::dropEvent(QDropEvent* event)
{
    event->setDropAction(Qt::CopyAction);
    event->accept();
    // The program that they come from waits until this returns.
    Port().Post([this, paths = GetFilePaths(*event->mimeData())] {
        activateWindow();
        if (!OpenFiles(
                paths, ViewerOptions()->dropTargetMode == DropReplaces ? Placement::Replace : Placement::AfterCurrent))
            MirellMessageBox(this, Str(656, "The dropped files can't be opened as pictures."));
    });
}
