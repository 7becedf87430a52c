"""A desktop's portal for journeys: agrees to everything, and keeps what it is given.

    desktop.started.append(start_portal(desktop))

A wallpaper goes to the file "wallpaper" of the desktop's folder. A screenshot is the picture "screenshot.png" there.
The desktop's font is "Sans 10" until SetFont gives it another.
"""
import os
import subprocess
import sys
from pathlib import Path

PLACE = "/org/freedesktop/portal/desktop"
INTERFACES = """<node>
  <interface name="org.freedesktop.portal.Wallpaper"><method name="SetWallpaperFile">
    <arg type="s" direction="in"/><arg type="h" direction="in"/><arg type="a{sv}" direction="in"/><arg type="o" direction="out"/>
  </method></interface>
  <interface name="org.freedesktop.portal.Screenshot"><method name="Screenshot">
    <arg type="s" direction="in"/><arg type="a{sv}" direction="in"/><arg type="o" direction="out"/>
  </method></interface>
  <interface name="org.freedesktop.portal.Settings">
    <method name="Read"><arg type="s" direction="in"/><arg type="s" direction="in"/><arg type="v" direction="out"/></method>
    <signal name="SettingChanged"><arg type="s"/><arg type="s"/><arg type="v"/></signal>
  </interface>
  <interface name="org.mirelldesk.Test"><method name="SetFont"><arg type="s" direction="in"/></method></interface>
</node>"""


def start_portal(desktop):
    ready, write = os.pipe()
    process = subprocess.Popen(["/usr/bin/python3", __file__, desktop.folder, str(write)], env=desktop.env, pass_fds=[write])
    os.close(write)
    assert os.read(ready, 1), "the portal doesn't start"
    return process


def serve(folder, ready):
    from gi.repository import Gio, GLib

    font = GLib.Variant("s", "Sans 10")

    def answer(bus, sender, _path, interface, method, arguments, call):
        nonlocal font
        if method == "SetFont":
            font = GLib.Variant("s", arguments[0])
            bus.emit_signal(None, PLACE, "org.freedesktop.portal.Settings", "SettingChanged",
                            GLib.Variant("(ssv)", ("org.gnome.desktop.interface", "font-name", font)))
            return call.return_value(None)
        if method == "Read":
            if arguments[1] != "font-name":
                return call.return_dbus_error("org.freedesktop.portal.Error.NotFound", "not here")
            return call.return_value(GLib.Variant("(v)", (GLib.Variant("v", font),)))
        options = arguments[-1]
        request = f"{PLACE}/request/{sender[1:].replace('.', '_')}/{options['handle_token']}"
        results = {}
        if method == "SetWallpaperFile":
            given = call.get_message().get_unix_fd_list().get(arguments[1])
            with open(given, "rb") as file:
                (folder / "wallpaper.new").write_bytes(file.read())
            (folder / "wallpaper.new").rename(folder / "wallpaper")
        else:
            results["uri"] = GLib.Variant("s", (folder / "screenshot.png").as_uri())
        call.return_value(GLib.Variant("(o)", (request,)))
        bus.emit_signal(sender, request, "org.freedesktop.portal.Request", "Response", GLib.Variant("(ua{sv})", (0, results)))

    def on_bus(bus, _name):
        for interface in Gio.DBusNodeInfo.new_for_xml(INTERFACES).interfaces:
            bus.register_object(PLACE, interface, answer, None, None)

    Gio.bus_own_name(Gio.BusType.SESSION, "org.freedesktop.portal.Desktop", Gio.BusNameOwnerFlags.NONE, on_bus,
                     lambda *_: os.write(ready, b"1"), None)
    GLib.MainLoop().run()


if __name__ == "__main__":
    serve(Path(sys.argv[1]), int(sys.argv[2]))
