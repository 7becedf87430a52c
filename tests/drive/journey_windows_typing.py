"""Who types faster than windows come loses no key: stars and texts reach the pictures that they are meant for."""
import signal
import sys
import time

from drive import Desktop, make_pictures, wait_for


def type_ahead(*keys, sleep=0.2, sleeper=None, click=None):
    """The window manager sleeps meanwhile, so no new window is seen or has the keyboard. Or the program does."""
    sleeper = sleeper or desktop.manager
    sleeper.send_signal(signal.SIGSTOP)
    if click:
        program.xdo("mousemove", click["x"], click["y"], "click", 1, "sleep", 0.02)
    program.xdo("key", "--delay", 5, *keys)
    time.sleep(sleep)
    sleeper.send_signal(signal.SIGCONT)


def hold(*keys):
    """So long that the last one repeats itself."""
    desktop.run("xset", "r", "on")
    program.xdo(*(part for key in keys for part in ("keydown", key)), "sleep", 1.5, *(part for key in keys for part in ("keyup", key)))
    desktop.run("xset", "r", "off")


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

    # Nor do they wait for one that the X server has lost.
    program.click_row(names[0])
    program.ask({"lose": True})
    type_ahead("Return", "Next")
    program.wait_title(names[0])
    wait_for(lambda: program.xdo("key", "Next") or names[0] not in program.title(), "keys that act again")
    program.keys("Escape")
    program.wait_title("Trip")
    program.click_row(names[0])

    # Enter that is held down opens a picture, and doesn't leave it again.
    desktop.run("xset", "r", "on")
    program.wait_idle()
    program.xdo("keydown", "Return")
    program.wait_title(names[0])
    for _ in range(30):
        time.sleep(0.05)
        assert "Trip" not in program.title()
    program.xdo("keyup", "Return")
    desktop.run("xset", "r", "off")
    program.keys("Escape")
    program.wait_title("Trip")

    # Nor does a held key mark more than one picture.
    program.click_row(names[0])
    program.menu("Edit", "Next picture after marking")
    program.wait_keyboard()
    hold("ctrl", "2")
    program.menu("Edit", "Next picture after marking")
    program.menu("View", "Show only", "Rating", "2 stars")
    wait_for(lambda: [name for name in names if program.rows(name)] == names[:1], "the only picture with stars")
    program.menu("View", "Show only", "All")
    program.click_row(names[0])

    # What is typed and clicked behind the key that closes a menu: to the next picture, and on to the fourth.
    program.click_row(names[0], button=3)
    fourth = program.row(names[3])
    with program.stopped_when(program.menu_items, "the menu"):
        program.xdo("key", "--delay", 5, "Escape", "Right", "ctrl+3")
        program.xdo("mousemove", fourth["x"], fourth["y"], "click", 1, "sleep", 0.02, "key", "ctrl+3")
    program.wait_idle()
    program.menu("View", "Show only", "Rating", "3 stars")
    wait_for(lambda: [name for name in names if program.rows(name)] == [names[1], names[3]], "the pictures with stars")
    program.menu("View", "Show only", "All")
    program.click_row(names[0])

    # Enter that chooses from a list doesn't answer the dialog, too.
    program.keys("alt+o")
    program.wait_title("Options")
    program.click("The folder tree shows")
    program.keys("Escape")
    type_ahead("alt+Down", "Return", sleeper=program.process)
    program.wait_idle()
    assert program.title() == "Options", program.title()
    program.keys("Escape")
    program.wait_title("Trip")

    # The name of a folder that is still being made.
    type_ahead("ctrl+shift+n", *"Rome", "Return", sleeper=program.process)
    wait_for((desktop.home / "Pictures/Trip/Rome").is_dir, "the folder's name")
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

    # A text for a dialog that opens once a worker has read the present one; the next picture is opened behind it.
    for text, sleeper, is_clicked in (("Bride", desktop.manager, False), ("Groom", program.process, False), ("Cake", desktop.manager, True)):
        program.click_row(names[3 if is_clicked else 2])
        program.wait_idle()
        type_ahead("ctrl+d", *text, "Return", "Right", "Return", sleeper=sleeper, click=is_clicked and program.row(names[2]))
        program.wait_title(names[3])
        program.keys("Escape")
        program.wait_title("Trip")
        program.click_row(names[2])
        program.wait_idle()
        program.keys("ctrl+d")
        program.wait_title("Caption")
        assert program.find("Caption")["text"] == text
        program.keys("Escape")
        program.wait_title("Trip")

    # What is typed behind the key that closes a dialog: the caption of the next picture. That key does nothing else.
    program.keys("ctrl+d")
    program.wait_title("Caption")
    type_ahead(*"Tent", "Return", "Right", "ctrl+d", *"Fire", "Return", "Return")
    program.wait_title(names[3])
    program.keys("Escape")
    program.wait_title("Trip")
    for name, text in (names[3], "Fire"), (names[2], "Tent"):
        program.click_row(name)
        program.wait_idle()
        program.keys("ctrl+d")
        program.wait_title("Caption")
        assert program.find("Caption")["text"] == text
        hold("Return")
        program.wait_title("Trip")
        program.wait_idle()
        assert "Trip" in program.title(), "the key opens the picture, too"
    program.keys("Return")
    program.wait_title(names[2])

    # The folder that an answer makes closes the dialog below the question, too: the list has the keyboard again.
    program.keys("Escape")
    program.wait_title("Trip")
    program.keys("alt+c")
    program.wait_title("Copy to folder")
    program.type("~/Out")
    program.keys("Return")
    program.find("Create")
    desktop.manager.send_signal(signal.SIGSTOP)
    program.xdo("key", "Return")
    wait_for(lambda: len(program.windows()) == 1, "both windows to close")
    desktop.manager.send_signal(signal.SIGCONT)
    program.wait_title("Trip")
    program.keys("Return")
    program.wait_title(names[2])

    # Whoever rests on the key deletes one picture.
    hold("ctrl", "Delete")
    program.wait_title(names[3])
    program.wait_idle()
    assert [name for name in names if not (desktop.home / "Pictures/Trip" / name).exists()] == names[2:3]
    program.close()
