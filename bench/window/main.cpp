// bench-window FOLDER: how long a whole Manage window and its file list take to paint, and a switch of the theme.
//
// It wants a folder with pictures and a display of 1920x1080 (xvfb-run -s "-screen 0 1920x1080x24"). Medians of 50
// runs.
#include "Common/Catalog/Browse/CDataManager.h"
#include "Common/Settings/COptions.h"
#include "Common/ThemeLib/CMirellThemeManager.h"
#include "Common/ThemeLib/Theme.h"
#include "Products/Mirell/App/Features.h"
#include "Products/Mirell/FileList/CAdvancedFileListCtrl.h"
#include "Products/Mirell/FileList/CFileListController.h"
#include "Products/Mirell/Manage/CBrowser.h"
#include "Products/Mirell/Shell/ModeRegistry.h"

#include <QApplication>
#include <QElapsedTimer>
#include <QTemporaryDir>

#include <fmt/format.h>

#include <algorithm>

namespace {

double MedianMs(const std::function<void()>& work)
{
    constexpr int runs = 50;
    std::vector<double> times;
    for (int run = 0; run < runs; ++run) {
        QElapsedTimer time;
        time.start();
        work();
        times.push_back(static_cast<double>(time.nsecsElapsed()) / 1e6);
    }
    std::ranges::nth_element(times, times.begin() + runs / 2);
    return times[runs / 2];
}

void WaitUntil(const std::function<bool()>& condition)
{
    QElapsedTimer time;
    for (time.start(); !condition() && time.elapsed() < 30'000;)
        QApplication::processEvents(QEventLoop::WaitForMoreEvents, 50);
}

} // namespace

int main(int argc, char** argv)
{
    if (argc < 2) {
        fmt::print("bench-window FOLDER\n");
        return 1;
    }
    const QTemporaryDir home; // neither reads nor changes anybody's settings
    for (const char* variable : {"HOME", "XDG_CONFIG_HOME", "XDG_DATA_HOME", "XDG_STATE_HOME", "XDG_CACHE_HOME"})
        qputenv(variable, home.path().toUtf8());
    QApplication application(argc, argv);
    StartTheme(QStringLiteral("Dark"));

    CDataManager data{{}};
    ModeRegistry modes;
    JoinFeatures();
    auto* window = modes.CreateGroup<CBrowser>(data, std::make_shared<orv::COptions>(), AppMode::Manage);
    window->Activate();
    window->setWindowState(Qt::WindowNoState);
    window->setGeometry(0, 0, 1920, 1080);
    window->show();
    window->OpenStartFolder(data.GetEntryForPath(QString::fromLocal8Bit(argv[1])));
    const auto& list = static_cast<CFileListController&>(*window->GetFileListController());
    WaitUntil([&] { return list.GetItemCount() > 0 && !list.IsLoading(); });

    fmt::print("{} items\n", list.GetItemCount());
    fmt::print("whole window   {:6.2f} ms  (goal 16)\n", MedianMs([&] { window->repaint(); }));
    fmt::print("file list      {:6.2f} ms  (goal 4)\n", MedianMs([&] { list.GetListCtrl()->viewport()->repaint(); }));
    bool dark = true;
    fmt::print("theme switch   {:6.2f} ms  (goal 100)\n", MedianMs([&] {
        dark = !dark;
        CMirellThemeManager::Get().SetCurrentTheme(dark ? "Dark" : "Light");
        ApplyThemeChangeToAllWindows();
        QApplication::processEvents();
    }));
    modes.CloseGroup(window);
    QCoreApplication::sendPostedEvents(nullptr, QEvent::DeferredDelete);
    return 0;
}
