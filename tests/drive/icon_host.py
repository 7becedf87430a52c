"""A panel that shows icons as newer desktops do: not by taking in their windows, but by asking for them on the bus.

    desktop.started.append(start_icon_host(desktop))

Each icon that is registered adds its address to the file "icons" of the desktop's folder.
"""
import os
import subprocess
import sys
from pathlib import Path

NAME = "org.kde.StatusNotifierWatcher"
INTERFACE = f"""<node><interface name="{NAME}">
  <method name="RegisterStatusNotifierItem"><arg type="s" direction="in"/></method>
  <method name="RegisterStatusNotifierHost"><arg type="s" direction="in"/></method>
  <property name="IsStatusNotifierHostRegistered" type="b" access="read"/>
  <property name="ProtocolVersion" type="i" access="read"/>
  <property name="RegisteredStatusNotifierItems" type="as" access="read"/>
  <signal name="StatusNotifierHostRegistered"/>
</interface></node>"""


def start_icon_host(desktop):
    ready, write = os.pipe()
    process = subprocess.Popen(["/usr/bin/python3", __file__, desktop.folder, str(write)], env=desktop.env, pass_fds=[write])
    os.close(write)
    assert os.read(ready, 1), "the panel doesn't start"
    return process


def serve(folder, ready):
    from gi.repository import Gio, GLib

    properties = {"IsStatusNotifierHostRegistered": GLib.Variant("b", True), "ProtocolVersion": GLib.Variant("i", 0),
                  "RegisteredStatusNotifierItems": GLib.Variant("as", [])}

    def answer(_bus, sender, _path, _interface, method, _arguments, call):
        if method == "RegisterStatusNotifierItem":
            with (folder / "icons").open("a") as icons:
                icons.write(f"{sender}\n")
        call.return_value(None)

    def on_bus(bus, _name):
        interface = Gio.DBusNodeInfo.new_for_xml(INTERFACE).interfaces[0]
        bus.register_object("/StatusNotifierWatcher", interface, answer, lambda *question: properties[question[4]], None)

    def on_name(bus, _name):
        bus.emit_signal(None, "/StatusNotifierWatcher", NAME, "StatusNotifierHostRegistered", None)
        os.write(ready, b"1")

    Gio.bus_own_name(Gio.BusType.SESSION, NAME, Gio.BusNameOwnerFlags.NONE, on_bus, on_name, None)
    GLib.MainLoop().run()


if __name__ == "__main__":
    serve(Path(sys.argv[1]), int(sys.argv[2]))
