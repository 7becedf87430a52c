#include "Products/Mirell/SlideShow/Engine/ShowProgram.h"

#include "Common/Utils/ResourceLibrary.h"

#include <QPointer>
#include <QScreen>
#include <QTimer>
#include <QWindow>

#include <dlfcn.h>
#include <xcb/xcb.h>

#include <cstdlib>
#include <string_view>

using orv::Str;

namespace {

// 0: none. Both ways of writing the switch are in use.
WId FindSaverWindow(int argc, char** argv)
{
    const char* named = getenv("XSCREENSAVER_WINDOW");
    for (int i = 1; i + 1 < argc; ++i)
        if (const std::string_view argument = argv[i]; argument == "-window-id" || argument == "--window-id")
            named = argv[i + 1];
    return named ? WId(strtoull(named, nullptr, 0)) : 0;
}

// In pixels of the screen; empty: it has gone. Qt doesn't ask for the sizes of windows that aren't its own. The library
// is there wherever such windows are, but not everywhere.
QSize GetWindowSize(WId id)
{
    static void* const s_library = dlopen("libxcb.so.1", RTLD_NOW);
    static const auto s_ask = reinterpret_cast<decltype(&xcb_get_geometry)>(dlsym(s_library, "xcb_get_geometry"));
    static const auto s_answer
        = reinterpret_cast<decltype(&xcb_get_geometry_reply)>(dlsym(s_library, "xcb_get_geometry_reply"));
    auto* const x11 = qGuiApp->nativeInterface<QNativeInterface::QX11Application>();
    if (!s_ask || !s_answer || !x11)
        return {};
    xcb_generic_error_t* error = nullptr;
    const std::unique_ptr<xcb_get_geometry_reply_t, decltype(&free)> place(
        s_answer(x11->connection(), s_ask(x11->connection(), xcb_drawable_t(id)), &error), &free);
    free(error);
    return place ? QSize(place->width, place->height) : QSize();
}

// The show lies in it and has its size. The desktop's own window gets the keys and the mouse.
void PutInto(CD3DSlideShow& show, WId id)
{
    constexpr int LookEveryMs = 500;
    show.setAttribute(Qt::WA_NativeWindow);
    show.winId();
    show.windowHandle()->setParent(QWindow::fromWinId(id));
    const auto fit = [&show, id] {
        const QSize size = GetWindowSize(id);
        if (size.isEmpty())
            return show.End();
        show.setGeometry(QRect({}, (QSizeF(size) / show.devicePixelRatioF()).toSize()));
    };
    fit();
    show.show();
    auto* const timer = new QTimer(&show);
    QObject::connect(timer, &QTimer::timeout, &show, fit);
    timer->start(LookEveryMs);
}

} // namespace

void PrepareShowProgram(int argc, char** argv)
{
    if (FindSaverWindow(argc, argv))
        setenv("QT_QPA_PLATFORM", "xcb", 1);
}

int RunShowProgram(QApplication& app, const SlideShowSettings& settings, const CD3DSlideShow::Items& items,
    const CD3DSlideShow::ScreenColours& colours)
{
    std::vector<QPointer<CD3DSlideShow>> shows; // those that end delete themselves
    bool hasTooFew = false;
    const auto add = [&](const SlideShowSettings& own) -> CD3DSlideShow& {
        CD3DSlideShow& show = *shows.emplace_back(new CD3DSlideShow(own));
        show.SetScreenColours(colours);
        QObject::connect(&show, &CD3DSlideShow::TooFew, &app, [&] { hasTooFew = true; });
        QObject::connect(&show, &CD3DSlideShow::Ended, &app, &QApplication::quit, Qt::QueuedConnection);
        return show;
    };

    std::vector<char*> arguments;
    std::vector<QByteArray> texts;
    for (const QString& argument : QApplication::arguments())
        texts.push_back(argument.toLocal8Bit());
    for (QByteArray& text : texts)
        arguments.push_back(text.data());
    if (const WId window = settings.endsAtInput ? FindSaverWindow(int(arguments.size()), arguments.data()) : 0) {
        SlideShowSettings own = settings;
        own.endsAtInput = false;
        PutInto(add(own), window);
    } else if (settings.endsAtInput) {
        for (QScreen* screen : QGuiApplication::screens()) {
            SlideShowSettings own = settings;
            if (!shows.empty()) { // one of them is heard
                own.music = {};
                own.musicFolder.clear();
                own.playsItemSounds = false;
            }
            add(own).ShowFullScreen(screen);
        }
    } else
        add(settings).ShowFullScreen(QGuiApplication::primaryScreen());

    for (const auto& show : shows)
        show->Start(items);
    const int code = QApplication::exec();
    for (const auto& show : shows)
        delete show;
    return hasTooFew ? 1 : code;
}
