"""Who types faster than windows come loses no key: stars and texts reach the pictures that they are meant for."""
import signal
import sys
import time

from drive import Desktop, make_pictures, wait_for


def type_ahead(*keys, sleep=0.2):
    """The window manager sleeps meanwhile, so no new window is seen or has the keyboard."""
    desktop.manager.send_signal(signal.SIGSTOP)
    program.xdo("key", "--delay", 5, *keys)
    time.sleep(sleep)
    desktop.manager.send_signal(signal.SIGCONT)


with Desktop(sys.argv[1]) as desktop:
    names = [path.name for path in make_pictures(desktop.home / "Pictures/Trip", 6)]
    program = desktop.start("MirellDesk", desktop.home / "Pictures/Trip")
    program.click_row(names[0])
    program.wait_idle()

    # Keys that no window wants for seconds may be dropped, but not those that come later.
    type_ahead("Return", "Next", sleep=3)
    program.wait_title("IMG_")
    program.keys("Escape")
    program.wait_title("Trip")
    program.click_row(names[0])
    program.wait_idle()

    # To the third picture in View, back, and on to the fourth.
    type_ahead("Return", "Next", "Next", "ctrl+4")
    program.wait_title(names[2])
    type_ahead("Escape", "Right", "ctrl+4")
    program.wait_title("Trip")
    program.wait_idle()
    program.menu("View", "Show only", "Rating", "4 stars")
    wait_for(lambda: [name for name in names if program.rows(name)] == names[2:4], "the pictures with stars")

    # A text for a dialog that is only about to open.
    type_ahead("ctrl+d", *"Bride", "Return")
    program.wait_title("Trip")
    program.wait_idle()
    program.keys("ctrl+d")
    program.wait_title("Caption")
    assert program.find("Caption")["text"] == "Bride"
    program.keys("Escape")
    program.close()
