// control-gallery: shows the program's controls, or writes a picture of them.
//
//   control-gallery [SCENE] [THEME]          a window to try things in; F5 switches the theme
//   control-gallery SCENE THEME FILE.png     a picture; QT_SCALE_FACTOR=1.5 for other scales
#include "Common/ThemeLib/CMirellThemeManager.h"
#include "Common/ThemeLib/Theme.h"
#include "Common/Utils/ResourceLibrary.h"
#include "tools/control-gallery/Scenes.h"

#include <QElapsedTimer>
#include <QShortcut>
#include <QThread>
#include <QWidget>

#include <cstdio>

namespace {

void NextTheme()
{
    auto& themes = CMirellThemeManager::Get();
    std::vector<std::string> names;
    themes.ForEachTheme([&](const std::string& name, auto&&) { names.push_back(name); });
    const auto current = std::find(names.begin(), names.end(), GetCurrentTheme()->GetName());
    themes.SetCurrentTheme(current + 1 == names.end() ? names.front() : *(current + 1));
    ApplyThemeChangeToAllWindows();
}

void Settle(int milliseconds)
{
    QElapsedTimer time;
    for (time.start(); time.elapsed() < milliseconds; QThread::msleep(1))
        QApplication::processEvents(QEventLoop::AllEvents, 5);
}

} // namespace

int main(int argc, char** argv)
{
    const bool takesPicture = argc > 3;
    if (takesPicture && qEnvironmentVariableIsEmpty("QT_QPA_PLATFORM"))
        qputenv("QT_QPA_PLATFORM", "offscreen");
    QApplication application(argc, argv);

    const QString scene = QString::fromLocal8Bit(argc > 1 ? argv[1] : "controls");
    if (!AllScenes().contains(scene)) {
        for (const QString& name : AllScenes().keys())
            std::puts(qPrintable(name));
        return 1;
    }
    orv::ResourceLibrary::Load();
    StartTheme(QString::fromLocal8Bit(argc > 2 ? argv[2] : "Dark"));

    const std::unique_ptr<QWidget> window(AllScenes()[scene]());
    window->show();
    window->activateWindow();
    if (takesPicture) {
        Settle(600); // what workers deliver
        return window->grab().save(QString::fromLocal8Bit(argv[3])) ? 0 : 1;
    }
    QObject::connect(new QShortcut(Qt::Key_F5, window.get()), &QShortcut::activated, NextTheme);
    return QApplication::exec();
}
