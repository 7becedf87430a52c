#include "CDrivePlugin.h"

#include <QAbstractButton>
#include <QAbstractItemView>
#include <QAbstractNativeEventFilter>
#include <QApplication>
#include <QDateTime>
#include <QFileInfo>
#include <QJsonArray>
#include <QJsonDocument>
#include <QLabel>
#include <QLocalSocket>
#include <QMenu>
#include <QMenuBar>
#include <QStatusBar>
#include <QTabBar>
#include <QToolButton>

namespace {

QString Plain(QString text) // without the mark of the access key, the shortcut and the dots
{
    return text.remove(u'&').section(u'\t', 0, 0);
}

// The window manager gives a new one its place, and the keyboard last. A click before that meets something else, and a
// key goes to the window before. One that never gets the keyboard, since another program has it, arrives by waiting.
bool HasArrived(QWidget& dialog)
{
    constexpr qint64 MostMs = 3000;
    constexpr char Since[] = "driveWaitsSince";
    const qint64 now = QDateTime::currentMSecsSinceEpoch();
    if (dialog.isActiveWindow())
        dialog.setProperty(Since, 0);
    else if (!dialog.property(Since).isValid())
        dialog.setProperty(Since, now);
    return now - dialog.property(Since).toLongLong() > MostMs;
}

// A button behind a dialog takes no click, and often has the same name as one of the dialog.
bool IsBehindDialog(const QWidget* widget)
{
    QWidget* const dialog = QApplication::activeModalWidget();
    if (dialog && !HasArrived(*dialog))
        return true;
    while (widget && widget != dialog)
        widget = widget->parentWidget();
    return widget != dialog;
}

QJsonObject Place(const QWidget* widget, const QRect& inside)
{
    const QPoint middle = widget->mapToGlobal(inside.center()) * widget->devicePixelRatioF();
    return {{"x", middle.x()}, {"y", middle.y()}, {"width", inside.width()}, {"height", inside.height()},
        {"class", widget->metaObject()->className()}, {"name", widget->objectName()},
        {"enabled", widget->isEnabled() && !IsBehindDialog(widget)}};
}

// 0 for a menu bar, 1 for its menus and for context menus, 2 for theirs.
int MenuDepth(const QWidget* widget)
{
    return qobject_cast<const QMenu*>(widget) ? 1 + MenuDepth(widget->parentWidget()) : 0;
}

void FindInActions(QWidget* widget, const QString& wanted, QJsonArray& found)
{
    const auto geometry = [widget](QAction* action) {
        if (const auto* menu = qobject_cast<QMenu*>(widget))
            return menu->actionGeometry(action);
        if (const auto* bar = qobject_cast<QMenuBar*>(widget))
            return bar->actionGeometry(action);
        return QRect();
    };
    for (QAction* action : widget->actions()) {
        const QRect rect = geometry(action);
        if (rect.isEmpty() || !action->isVisible())
            continue;
        if (action->objectName() == wanted || Plain(action->text()) == wanted) {
            QJsonObject place = Place(widget, rect);
            place["text"] = action->text();
            const bool isReachable = !qobject_cast<QMenuBar*>(widget) || !IsBehindDialog(widget);
            place["enabled"] = action->isEnabled() && isReachable;
            place["checked"] = action->isChecked();
            place["depth"] = MenuDepth(widget);
            found.append(place);
        }
    }
}

QJsonArray Find(const QString& wanted)
{
    QJsonArray found;
    for (QWidget* widget : QApplication::allWidgets()) {
        if (!widget->isVisible() || widget->visibleRegion().isEmpty())
            continue;
        FindInActions(widget, wanted, found);
        if (const auto* tabs = qobject_cast<QTabBar*>(widget))
            for (int tab = 0; tab < tabs->count(); ++tab)
                if (Plain(tabs->tabText(tab)) == wanted)
                    found.append(Place(tabs, tabs->tabRect(tab)));
        QString text = widget->property("text").toString();
        if (const auto* button = qobject_cast<QToolButton*>(widget); button && button->defaultAction()) {
            if (button->defaultAction()->objectName() == wanted)
                text = wanted;
        }
        if (widget->objectName() == wanted || Plain(text) == wanted || widget->accessibleName() == wanted
            || widget->toolTip() == wanted) {
            if (const auto* label = qobject_cast<QLabel*>(widget); label && label->buddy())
                widget = label->buddy(); // whoever names a field means the field
            QJsonObject place = Place(widget, widget->rect());
            place["text"] = widget->property("text").toString();
            place["checked"] = widget->property("checked").toBool();
            place["description"] = widget->accessibleDescription();
            place["focus"] = widget->hasFocus();
            const auto* button = qobject_cast<const QToolButton*>(widget);
            place["icon"] = button && !button->icon().isNull() && button->toolButtonStyle() == Qt::ToolButtonIconOnly;
            found.append(place);
        }
    }
    return found;
}

void FindRows(QAbstractItemView* view, const QModelIndex& parent, const QString& wanted, QJsonArray& found)
{
    const QAbstractItemModel* model = view->model();
    for (int row = 0; row < model->rowCount(parent); ++row) {
        const QModelIndex index = model->index(row, 0, parent);
        const QRect rect = view->visualRect(index);
        if (index.data().toString() == wanted && rect.intersects(view->viewport()->rect()))
            found.append(Place(view->viewport(), rect.intersected(view->viewport()->rect())));
        if (model->hasChildren(index) && model->rowCount(index) > 0)
            FindRows(view, index, wanted, found);
    }
}

QJsonArray Rows(const QString& wanted)
{
    QJsonArray found;
    for (QWidget* widget : QApplication::allWidgets()) {
        if (!widget->isVisible()
            || !widget->window()->rect().intersects(
                widget->rect().translated(widget->mapTo(widget->window(), QPoint()))))
            continue; // a pane behind another one's tab lies outside its window
        if (auto* view = qobject_cast<QAbstractItemView*>(widget); view && view->model()) {
            FindRows(view, view->rootIndex(), wanted, found);
            continue;
        }
        // The program's own list has no model of Qt's; it tells the place of a caption itself.
        QRect rect;
        if (widget->metaObject()->indexOfMethod("RectOfCaption(QString)") >= 0
            && QMetaObject::invokeMethod(
                widget, "RectOfCaption", Qt::DirectConnection, Q_RETURN_ARG(QRect, rect), Q_ARG(QString, wanted))
            && !rect.isEmpty())
            found.append(Place(widget, rect));
    }
    return found;
}

// Of the menu that was opened last.
QJsonArray MenuItems()
{
    QJsonArray items;
    if (const auto* menu = qobject_cast<QMenu*>(QApplication::activePopupWidget()))
        for (const QAction* action : menu->actions())
            if (action->isVisible() && !action->isSeparator())
                items.append(QJsonObject{{"text", Plain(action->text())}, {"enabled", action->isEnabled()},
                    {"checked", action->isChecked()}, {"opens", action->menu() != nullptr},
                    {"chosen", action == menu->activeAction()}});
    return items;
}

// The classes of the widget that has the keyboard and of those around it.
QJsonArray FocusChain()
{
    QJsonArray classes;
    for (const QWidget* widget = QApplication::focusWidget(); widget; widget = widget->parentWidget())
        classes.append(widget->metaObject()->className());
    return classes;
}

QJsonObject State()
{
    QJsonArray windows;
    for (const QWidget* window : QApplication::topLevelWidgets()) {
        const auto* statusBar = window->findChild<QStatusBar*>();
        if (window->isVisible())
            windows.append(QJsonObject{{"class", window->metaObject()->className()}, {"title", window->windowTitle()},
                {"active", window->isActiveWindow()}, {"name", window->objectName()},
                {"notice", statusBar ? statusBar->currentMessage() : QString()}});
    }
    bool busy = false;
    if (qApp->metaObject()->indexOfMethod("IsBusy()") >= 0) // the small programs have no such thing
        QMetaObject::invokeMethod(qApp, "IsBusy", Qt::DirectConnection, Q_RETURN_ARG(bool, busy));
    return {{"busy", busy}, {"windows", windows}, {"menu", MenuItems()}, {"focus", FocusChain()}};
}

class CLostKey : public QAbstractNativeEventFilter {
    bool nativeEventFilter(const QByteArray& /*type*/, void* message, qintptr* /*result*/) override
    {
        constexpr uchar Press = 0x82, Release = 0x83; // sent by a program, not by the keyboard
        const uchar type = *static_cast<const uchar*>(message);
        if (type != Press && type != Release)
            return false;
        delete this;
        return true;
    }
};

} // namespace

QObject* CDrivePlugin::create(const QString& /*key*/, const QString& specification)
{
    // A program that a driven one starts inherits its settings, and gets a socket of its own beside that one.
    const QString socket = qEnvironmentVariableIsSet("ORV_DRIVEN")
        ? specification + u'-' + QFileInfo(QCoreApplication::applicationFilePath()).fileName()
        : specification;
    qputenv("ORV_DRIVEN", "1");
    QLocalServer::removeServer(socket);
    if (!m_server.listen(socket))
        qFatal("drive: %s", qPrintable(m_server.errorString()));
    connect(&m_server, &QLocalServer::newConnection, this, &CDrivePlugin::Serve);
    QCoreApplication::instance()->installEventFilter(this);
    return this;
}

bool CDrivePlugin::eventFilter(QObject* object, QEvent* event)
{
    m_clicks += event->type() == QEvent::MouseButtonPress && object->isWindowType();
    return false;
}

void CDrivePlugin::Serve()
{
    while (QLocalSocket* socket = m_server.nextPendingConnection()) {
        connect(socket, &QLocalSocket::disconnected, socket, &QObject::deleteLater);
        connect(socket, &QLocalSocket::readyRead, this, [this, socket] {
            while (socket->canReadLine()) {
                const QJsonObject answer = Answer(QJsonDocument::fromJson(socket->readLine()).object());
                socket->write(QJsonDocument(answer).toJson(QJsonDocument::Compact) + '\n');
            }
        });
    }
}

QJsonObject CDrivePlugin::Answer(const QJsonObject& question)
{
    if (question.contains("find"))
        return {{"places", Find(question["find"].toString())}};
    if (question.contains("row"))
        return {{"places", Rows(question["row"].toString())}};
    if (question.contains("hold"))
        return m_holds.TakeLongest();
    if (question.contains("pause"))
        QApplication::setDoubleClickInterval(question["pause"].toInt());
    if (question.contains("lose"))
        qApp->installNativeEventFilter(new CLostKey);
    QJsonObject state = State();
    state["clicks"] = m_clicks;
    return state;
}
