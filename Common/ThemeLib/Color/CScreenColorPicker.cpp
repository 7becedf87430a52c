#include "Common/ThemeLib/Color/CScreenColorPicker.h"

#include "Common/ThemeLib/MirellMessageBox.h"
#include "Common/Utils/ResourceLibrary.h"

#include <QDBusArgument>
#include <QDBusConnection>
#include <QDBusMessage>
#include <QDBusPendingCallWatcher>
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

// The answer comes to a path that we choose, so that we listen before it can come.
void CScreenColorPicker::AskDesktop()
{
    static int s_requests = 0;
    const QString token = u"color%1"_s.arg(++s_requests), desktop = u"/org/freedesktop/portal/desktop"_s;
    const QString service = u"org.freedesktop.portal.Desktop"_s;
    QDBusConnection bus = QDBusConnection::sessionBus();
    bus.connect(service, u"%1/request/%2/%3"_s.arg(desktop, bus.baseService().mid(1).replace(u'.', u'_'), token),
        u"org.freedesktop.portal.Request"_s, u"Response"_s, this, SLOT(OnDesktopAnswer(uint, QVariantMap)));
    auto call
        = QDBusMessage::createMethodCall(service, desktop, u"org.freedesktop.portal.Screenshot"_s, u"PickColor"_s);
    call << QString() << QVariantMap{{u"handle_token"_s, token}};
    auto* watcher = new QDBusPendingCallWatcher(bus.asyncCall(call), this);
    connect(watcher, &QDBusPendingCallWatcher::finished, this, [this, watcher] {
        watcher->deleteLater();
        if (!watcher->isError())
            return;
        End(false);
        MirellMessageBox(m_owner, orv::Str(115061, "The desktop doesn't let MirellDesk pick"));
    });
}

void CScreenColorPicker::OnDesktopAnswer(uint response, const QVariantMap& results)
{
    const QVariant color = results.value(u"color"_s);
    if (response != 0 || !color.canConvert<QDBusArgument>())
        return End(false);
    const auto parts = color.value<QDBusArgument>();
    double red = 0, green = 0, blue = 0;
    parts.beginStructure();
    parts >> red >> green >> blue;
    parts.endStructure();
    Q_EMIT Hovered(QColor(QColor::fromRgbF(float(red), float(green), float(blue)).rgb()));
    End(true);
}
