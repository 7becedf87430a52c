#include "Common/PImage/Colour/ScreenProfile.h"

#include "Common/Platform/Files.h"

#include <QDBusInterface>
#include <QDBusReply>
#include <QGuiApplication>

#include <xcb/randr.h>

#include <cstdlib>
#include <memory>

using namespace Qt::StringLiterals;

namespace orv {

namespace {

constexpr int WaitMs = 500;
const QString Service = u"org.freedesktop.ColorManager"_s;

// The desktop's colour service knows screens by the names of their sockets.
QByteArray AskColourService(const QString& screenName)
{
    const QDBusConnection bus = QDBusConnection::systemBus();
    if (!bus.isConnected())
        return {};
    QDBusInterface manager(Service, u"/org/freedesktop/ColorManager"_s, Service, bus);
    manager.setTimeout(WaitMs);
    const QDBusReply<QDBusObjectPath> device = manager.call(u"FindDeviceByProperty"_s, u"XRANDR_name"_s, screenName);
    if (!device.isValid())
        return {};
    QDBusInterface screen(Service, device.value().path(), Service + u".Device"_s, bus);
    screen.setTimeout(WaitMs);
    const auto profiles = screen.property("Profiles").value<QList<QDBusObjectPath>>();
    if (profiles.isEmpty())
        return {};
    QDBusInterface profile(Service, profiles.first().path(), Service + u".Profile"_s, bus);
    profile.setTimeout(WaitMs);
    return ReadWholeFile(profile.property("Filename").toString()).value_or(QByteArray());
}

struct FreeReply {
    void operator()(void* reply) const { std::free(reply); }
};
template<typename T>
using Reply = std::unique_ptr<T, FreeReply>;

constexpr uint32_t MostFours = (16 << 20) / 4; // profiles are asked for in pieces of four bytes

xcb_atom_t FindAtom(xcb_connection_t* display, std::string_view name)
{
    const auto asked = xcb_intern_atom(display, 1, uint16_t(name.size()), name.data());
    const Reply<xcb_intern_atom_reply_t> atom(xcb_intern_atom_reply(display, asked, nullptr));
    return atom ? atom->atom : xcb_atom_t(XCB_ATOM_NONE);
}

QByteArray ReadFromRootWindow(xcb_connection_t* display, xcb_window_t root, int number)
{
    const xcb_atom_t name = FindAtom(display, number ? "_ICC_PROFILE_" + std::to_string(number) : "_ICC_PROFILE");
    if (name == XCB_ATOM_NONE)
        return {};
    const auto asked = xcb_get_property(display, 0, root, name, XCB_GET_PROPERTY_TYPE_ANY, 0, MostFours);
    const Reply<xcb_get_property_reply_t> value(xcb_get_property_reply(display, asked, nullptr));
    return value ? QByteArray(static_cast<const char*>(xcb_get_property_value(value.get())),
               xcb_get_property_value_length(value.get()))
                 : QByteArray();
}

QByteArray ReadFromOutput(xcb_connection_t* display, xcb_randr_output_t output)
{
    const xcb_atom_t name = FindAtom(display, "_ICC_PROFILE");
    if (name == XCB_ATOM_NONE)
        return {};
    const auto asked
        = xcb_randr_get_output_property(display, output, name, XCB_GET_PROPERTY_TYPE_ANY, 0, MostFours, 0, 0);
    const Reply<xcb_randr_get_output_property_reply_t> value(
        xcb_randr_get_output_property_reply(display, asked, nullptr));
    return value ? QByteArray(reinterpret_cast<const char*>(xcb_randr_get_output_property_data(value.get())),
               xcb_randr_get_output_property_data_length(value.get()))
                 : QByteArray();
}

// Other tools leave a screen's profile at the socket that it is connected to, or at the root window under the screen's
// number; the first one's name has none.
QByteArray ReadFromDisplay(xcb_connection_t* display, const QByteArray& screenName)
{
    const xcb_screen_t* const all = xcb_setup_roots_iterator(xcb_get_setup(display)).data;
    if (!all)
        return {};
    const xcb_query_extension_reply_t* const randr = xcb_get_extension_data(display, &xcb_randr_id);
    const Reply<xcb_randr_get_monitors_reply_t> screens(randr && randr->present
            ? xcb_randr_get_monitors_reply(display, xcb_randr_get_monitors(display, all->root, 1), nullptr)
            : nullptr);
    const xcb_atom_t name = FindAtom(display, {screenName.constData(), size_t(screenName.size())});
    if (screens) {
        int number = 0;
        for (auto screen = xcb_randr_get_monitors_monitors_iterator(screens.get()); screen.rem;
             xcb_randr_monitor_info_next(&screen), ++number) {
            if (screen.data->name != name)
                continue;
            const QByteArray own = screen.data->nOutput
                ? ReadFromOutput(display, *xcb_randr_monitor_info_outputs(screen.data))
                : QByteArray();
            return own.isEmpty() ? ReadFromRootWindow(display, all->root, number) : own;
        }
    }
    return ReadFromRootWindow(display, all->root, 0);
}

} // namespace

QByteArray GetDeviceColorProfile(const QString& screenName)
{
    // Elsewhere the desktop itself turns our colours into those of the screen.
    if (QGuiApplication::platformName() != u"xcb")
        return {};
    if (const QByteArray profile = AskColourService(screenName); !profile.isEmpty())
        return profile;
    // A connection of its own, since Qt's belongs to the window thread.
    const std::unique_ptr<xcb_connection_t, decltype(&xcb_disconnect)> display(
        xcb_connect(nullptr, nullptr), &xcb_disconnect);
    return xcb_connection_has_error(display.get()) ? QByteArray() : ReadFromDisplay(display.get(), screenName.toUtf8());
}

} // namespace orv
