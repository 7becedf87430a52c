"""The first minute under Wayland. The compositor shows its screen on the display of the tests, which brings it keys."""
import subprocess
import sys

from drive import Desktop, make_pictures, wait_for

with Desktop(sys.argv[1]) as desktop:
    desktop.started.append(subprocess.Popen(
        ["weston", "--backend=x11-backend.so", "--use-pixman", "--no-config", "--socket=wayland-test", "--width=1400", "--height=900",
         "--idle-time=0"], env=desktop.env, stdout=subprocess.DEVNULL, stderr=subprocess.DEVNULL))
    wait_for((desktop.runtime / "wayland-test").exists, "the compositor", 60)
    desktop.env |= {"WAYLAND_DISPLAY": "wayland-test", "QT_QPA_PLATFORM": "wayland"}
    pictures = make_pictures(desktop.home / "Pictures/Trip", 3)
    program = desktop.start("MirellDesk", pictures[0].parent)
    program.row(pictures[0].name)
    program.wait_title("Trip")
    program.wait_idle()
    program.keys("Home", "Return")
    program.wait_title(pictures[0].name)

    # To the full screen and back, from a maximized window.
    for picture in pictures[1:]:
        program.wait_idle()
        program.keys("F11")
        program.wait_idle()
        program.keys("Next")
        program.wait_title(picture.name)
    program.keys("Delete")
    program.find("Cancel")
    program.keys("Escape")
    program.wait_title(pictures[2].name)
    program.keys("Escape")
    program.wait_title("Trip")
    program.close()
