"""A part of the desktop as a picture under Wayland, where the desktop's portal takes it and only hidden windows come back."""
import contextlib
import subprocess
import sys

from drive import Desktop, make_pictures, wait_for
from portal import start_portal

with Desktop(sys.argv[1], size="1400x900") as desktop:
    desktop.started.append(start_portal(desktop))
    desktop.run("convert", "-size", "1398x874", "xc:#00ff00", desktop.folder / "screenshot.png")
    desktop.started.append(subprocess.Popen(
        ["weston", "--backend=x11-backend.so", "--use-pixman", "--no-config", "--socket=wayland-test", "--width=1400", "--height=900",
         "--idle-time=0"], env=desktop.env, stdout=subprocess.DEVNULL, stderr=subprocess.DEVNULL))
    wait_for((desktop.runtime / "wayland-test").exists, "the compositor", 60)
    desktop.env |= {"WAYLAND_DISPLAY": "wayland-test", "QT_QPA_PLATFORM": "wayland"}
    picture, = make_pictures(desktop.home / "Pictures", 1)
    program = desktop.start("MirellDesk", picture)
    program.wait_title(picture.name)
    program.wait_idle()

    def menu():
        return program.ask({"state": True})["menu"]

    def open_tools():
        # A slow program's menu only opens while the key is still down.
        program.xdo("keydown", "alt", "sleep", "0.2", "keydown", "t", "sleep", "0.35", "keyup", "t", "keyup", "alt")
        with contextlib.suppress(AssertionError):  # once it is there, the same keys would open one of its own menus
            if any(item["text"] == "Screenshot…" for item in wait_for(menu, "the menu", 5)):
                return True
            program.keys("Escape", "Escape")  # a slow program takes the long key for two, and is in one of its menus

    def chosen():
        return next((item["text"] for item in menu() if item["chosen"]), None)

    wait_for(open_tools, "the menu Tools")
    while (before := chosen()) != "Screenshot…":
        program.keys("Up")
        wait_for(lambda: chosen() != before, "the next command")
    program.keys("Return")
    program.wait_title("Screenshot")
    program.keys("Down", "Down", "Down", "Down", "Tab", "Tab", "ctrl+a", "1", "Return")  # a part that is drawn, after 1 s
    wait_for(lambda: any(window["class"] == "CRegionPicker" for window in program.windows()), "the desktop to draw on")
    program.wait_idle()
    program.xdo("mousemove", "300", "300", "mousedown", "1", "sleep", "0.3", "mousemove", "400", "350", "sleep", "0.3",
                "mousemove", "700", "500", "sleep", "0.3", "mouseup", "1")
    program.wait_title("Save screenshot")
    program.keys("Return")
    saved = picture.parent / "Screenshot.png"
    wait_for(saved.exists, "the screenshot")
    wait_for(lambda: desktop.run("identify", "-format", "%w", saved).strip(), "the whole file")
    width, height = map(int, desktop.run("identify", "-format", "%w %h", saved).split())
    assert abs(width - 400) < 5 and abs(height - 200) < 5, (width, height)
    program.wait_title(picture.name)
    program.close()
