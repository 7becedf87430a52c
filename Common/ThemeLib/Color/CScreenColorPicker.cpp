#include "Common/ThemeLib/Color/CScreenColorPicker.h"

#include "Common/Platform/CPortalRequest.h"
#include "Common/ThemeLib/MirellMessageBox.h"
#include "Common/Utils/ResourceLibrary.h"

#include <QDBusArgument>
#include <QMouseEvent>
#include <QScreen>

using namespace Qt::StringLiterals;

CScreenColorPicker::CScreenColorPicker(QWidget* owner)
    : QObject(owner)
    , m_owner(owner)
{
}

void CScreenColorPicker::Start()
{
    if (std::exchange(m_isPicking, true))
        return;
    if (QGuiApplication::platformName().startsWith(u"wayland"))
        return AskDesktop();
    m_tracked = m_owner->hasMouseTracking();
    m_owner->setMouseTracking(true);
    m_owner->installEventFilter(this);
    m_owner->grabMouse(Qt::CrossCursor);
    m_owner->grabKeyboard();
}

void CScreenColorPicker::End(bool keeps)
{
    if (QWidget::mouseGrabber() == m_owner || QWidget::keyboardGrabber() == m_owner) {
        m_owner->releaseMouse();
        m_owner->releaseKeyboard();
        m_owner->setMouseTracking(m_tracked);
    }
    m_owner->removeEventFilter(this);
    m_isPicking = false;
    Q_EMIT Ended(keeps);
}

void CScreenColorPicker::Look(QPoint place)
{
    QScreen* screen = QGuiApplication::screenAt(place);
    if (!screen)
        return;
    place -= screen->geometry().topLeft();
    if (const QImage pixel = screen->grabWindow(0, place.x(), place.y(), 1, 1).toImage(); !pixel.isNull())
        Q_EMIT Hovered(QColor(pixel.pixel(0, 0)));
}

void CScreenColorPicker::TakeKey(const QKeyEvent& event)
{
    const int key = event.key();
    const QPoint step((key == Qt::Key_Right) - (key == Qt::Key_Left), (key == Qt::Key_Down) - (key == Qt::Key_Up));
    if (key == Qt::Key_Escape)
        return End(false);
    if (key == Qt::Key_Return || key == Qt::Key_Enter) {
        Look(QCursor::pos());
        return End(true);
    }
    if (!step.isNull())
        QCursor::setPos(QCursor::pos() + step * (event.modifiers() & Qt::ShiftModifier ? 20 : 1));
}

bool CScreenColorPicker::eventFilter(QObject* /*owner*/, QEvent* event)
{
    switch (event->type()) {
    case QEvent::MouseMove:
        Look(static_cast<QMouseEvent*>(event)->globalPosition().toPoint());
        return true;
    case QEvent::MouseButtonRelease: // not at the press: the window below would get half a click
        Look(static_cast<QMouseEvent*>(event)->globalPosition().toPoint());
        End(true);
        return true;
    case QEvent::KeyPress:
        TakeKey(*static_cast<QKeyEvent*>(event));
        return true;
    case QEvent::ShortcutOverride:
        event->accept();
        return true;
    case QEvent::MouseButtonPress:
    case QEvent::MouseButtonDblClick:
    case QEvent::ContextMenu:
        return true;
    case QEvent::Hide:
        End(false);
        return false;
    default:
        return false;
    }
}

void CScreenColorPicker::AskDesktop()
{
    const auto take = [this](const orv::Result<QVariantMap>& answer) {
        const QVariant color = answer ? answer->value(u"color"_s) : QVariant();
        if (color.canConvert<QDBusArgument>()) {
            const auto parts = color.value<QDBusArgument>();
            double red = 0, green = 0, blue = 0;
            parts.beginStructure();
            parts >> red >> green >> blue;
            parts.endStructure();
            Q_EMIT Hovered(QColor(QColor::fromRgbF(float(red), float(green), float(blue)).rgb()));
            return End(true);
        }
        End(false);
        if (!answer && answer.error().code == ENOTSUP)
            MirellMessageBox(m_owner, orv::Str(115061, "The desktop doesn't let MirellDesk pick"));
    };
    orv::CPortalRequest::Ask(this, u"Screenshot"_s, u"PickColor"_s, {QString()}, {}, take);
}
