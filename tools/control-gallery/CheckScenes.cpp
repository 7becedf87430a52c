#include "Common/ThemeLib/CThemedControl.h"
#include "tools/control-gallery/Scenes.h"

#include <QAccessible>
#include <QRadioButton>
#include <QTabBar>
#include <QTabWidget>

#include <cstdio>

namespace {

QSet<QWidget*> ReachedByTab(QWidget& window)
{
    QSet<QWidget*> reached;
    for (qsizetype presses = window.findChildren<QWidget*>().size(); presses > 0; --presses) {
        QKeyEvent tab(QEvent::KeyPress, Qt::Key_Tab, {});
        QCoreApplication::sendEvent(window.focusWidget() ? window.focusWidget() : &window, &tab);
        reached.insert(window.focusWidget());
    }
    return reached;
}

const char* FaultOf(QWidget* control, const QSet<QWidget*>& reached)
{
    const bool takesKeys = control->focusPolicy() != Qt::NoFocus && !control->focusProxy();
    const bool isThemed = qobject_cast<CThemedControl*>(control);
    if (!control->isVisible() || !control->isEnabled() || (!takesKeys && !isThemed))
        return nullptr;
    if (takesKeys && !reached.contains(control) && !qobject_cast<QRadioButton*>(control)) // those have the arrows
        return "Tab doesn't reach it";
    const QAccessibleInterface* spoken = QAccessible::queryAccessibleInterface(control);
    if (spoken->text(QAccessible::Name).isEmpty() && !qobject_cast<QTabBar*>(control))
        return "it has no name";
    return isThemed && spoken->text(QAccessible::Value).isEmpty() ? "it has no value" : nullptr;
}

bool Check(const char* scene, QWidget& window)
{
    QCoreApplication::processEvents();
    const QSet<QWidget*> reached = ReachedByTab(window);
    bool isSound = true;
    for (QWidget* control : window.findChildren<QWidget*>())
        if (const char* fault = FaultOf(control, reached)) {
            std::printf("%s: %s “%s”: %s\n", scene, control->metaObject()->className(),
                qPrintable(control->accessibleName()), fault);
            isSound = false;
        }
    return isSound;
}

} // namespace

// Not the scenes that wait for an answer.
bool CheckScenes()
{
    bool isSound = true;
    for (const char* scene : {"adjust", "charts", "color", "controls", "list", "wheels", "wizard"}) {
        const std::unique_ptr<QWidget> window(AllScenes()[QLatin1String(scene)]());
        window->show();
        window->activateWindow();
        isSound &= Check(scene, *window);
        for (QTabWidget* tabs : window->findChildren<QTabWidget*>())
            for (int page = 1; page < tabs->count(); ++page) {
                tabs->setCurrentIndex(page);
                isSound &= Check(scene, *window);
            }
    }
    return isSound;
}
