#include "Common/ThemeLib/CThemedControl.h"
#include "tools/control-gallery/Scenes.h"

#include <QElapsedTimer>
#include <QMouseEvent>

#include <cstdio>

namespace {

// The median, from a move of the pointer with its button down until the control is painted anew.
double FollowMs(QWidget& control)
{
    const auto send = [&](QEvent::Type type, int step) {
        const QPointF place(control.width() * (.3 + step / 100.), control.height() * (.3 + step / 100.));
        QMouseEvent event(type, place, control.mapToGlobal(place), Qt::LeftButton, Qt::LeftButton, {});
        QCoreApplication::sendEvent(&control, &event);
    };
    std::vector<double> times;
    send(QEvent::MouseButtonPress, 0);
    for (int step = 1; step <= 41; ++step) {
        QElapsedTimer timer;
        timer.start();
        send(QEvent::MouseMove, step);
        control.repaint();
        times.push_back(double(timer.nsecsElapsed()) / 1e6);
    }
    send(QEvent::MouseButtonRelease, 41);
    std::ranges::sort(times);
    return times[times.size() / 2];
}

} // namespace

int TimeScenes()
{
    std::map<std::string, double> slowest;
    for (const char* scene : {"adjust", "charts", "color", "wheels"}) {
        const std::unique_ptr<QWidget> window(AllScenes()[QLatin1String(scene)]());
        window->show();
        QCoreApplication::processEvents();
        for (CThemedControl* control : window->findChildren<CThemedControl*>())
            if (control->isVisible()) {
                double& ms = slowest[control->metaObject()->className()];
                ms = std::max(ms, FollowMs(*control));
            }
    }
    for (const auto& [name, ms] : slowest)
        std::printf("%-32s %5.1f ms\n", name.c_str(), ms);
    return 0;
}
