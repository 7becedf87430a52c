// control-gallery: shows the program's controls, or writes a picture of them.
//
//   control-gallery [SCENE] [THEME]          a window to try things in; F5 switches the theme
//   control-gallery SCENE THEME FILE.png     a picture; QT_SCALE_FACTOR=1.5 for other scales
//   control-gallery check                    fails on controls that Tab doesn't reach, or that have no name or value
//   control-gallery time                     how long each kind of control takes to follow the pointer
#include "Common/ThemeLib/CMirellThemeManager.h"
#include "Common/ThemeLib/Theme.h"
#include "Common/Utils/ResourceLibrary.h"
#include "tools/control-gallery/Scenes.h"

#include <QShortcut>
#include <QTimer>
#include <QWidget>

#include <cstdio>
#include <cstdlib>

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

// A question that the scene asks runs an event loop of its own, so the picture is taken by a timer.
void TakePicture(QWidget* window, const QString& file)
{
    QWidget* shown = QApplication::activeModalWidget() ? QApplication::activeModalWidget() : window;
    std::_Exit(shown->grab().save(file) ? 0 : 1);
}

} // namespace

int main(int argc, char** argv)
{
    const bool takesPicture = argc > 3;
    const std::string_view task = argc == 2 ? argv[1] : "";
    const bool checks = task == "check" || task == "time";
    if ((takesPicture || checks) && qEnvironmentVariableIsEmpty("QT_QPA_PLATFORM"))
        qputenv("QT_QPA_PLATFORM", "offscreen");
    QApplication application(argc, argv);

    const QString scene = QString::fromLocal8Bit(argc > 1 ? argv[1] : "controls");
    if (!checks && !AllScenes().contains(scene)) {
        for (const QString& name : AllScenes().keys())
            std::puts(qPrintable(name));
        return 1;
    }
    orv::ResourceLibrary::Load();
    StartTheme(QString::fromLocal8Bit(argc > 2 ? argv[2] : "Dark"));
    if (checks)
        return task == "time" ? TimeScenes() : CheckScenes() ? 0 : 1;

    const std::unique_ptr<QWidget> window(AllScenes()[scene]());
    window->show();
    window->activateWindow();
    if (takesPicture) // once the workers have delivered
        QTimer::singleShot(600, window.get(), [&] { TakePicture(window.get(), QString::fromLocal8Bit(argv[3])); });
    QObject::connect(new QShortcut(Qt::Key_F5, window.get()), &QShortcut::activated, NextTheme);
    return QApplication::exec();
}
