#include "Common/PImage/Colour/ScreenProfile.h"

#include "Common/Platform/Files.h"

#include <QDBusInterface>
#include <QDBusReply>
#include <QGuiApplication>

#include <xcb/xcb.h>

#include <cstdlib>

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

// Other tools leave the profile at the root window. A connection of its own, since Qt's belongs to the window thread.
QByteArray ReadFromRootWindow()
{
    int number = 0;
    xcb_connection_t* display = xcb_connect(nullptr, &number);
    QByteArray profile;
    if (!xcb_connection_has_error(display)) {
        constexpr std::string_view name = "_ICC_PROFILE";
        xcb_screen_t* screen = xcb_setup_roots_iterator(xcb_get_setup(display)).data;
        xcb_intern_atom_reply_t* atom
            = xcb_intern_atom_reply(display, xcb_intern_atom(display, 1, name.size(), name.data()), nullptr);
        if (atom && atom->atom != XCB_ATOM_NONE && screen) {
            constexpr uint32_t most = 16 << 20; // bytes, asked for in fours
            xcb_get_property_reply_t* value = xcb_get_property_reply(display,
                xcb_get_property(display, 0, screen->root, atom->atom, XCB_GET_PROPERTY_TYPE_ANY, 0, most / 4),
                nullptr);
            if (value)
                profile = QByteArray(
                    static_cast<const char*>(xcb_get_property_value(value)), xcb_get_property_value_length(value));
            std::free(value);
        }
        std::free(atom);
    }
    xcb_disconnect(display);
    return profile;
}

} // namespace

QByteArray GetDeviceColorProfile(const QString& screenName)
{
    // Elsewhere the desktop itself turns our colours into those of the screen.
    if (QGuiApplication::platformName() != u"xcb")
        return {};
    const QByteArray profile = AskColourService(screenName);
    return profile.isEmpty() ? ReadFromRootWindow() : profile;
}

} // namespace orv
