"""Command lines, of the first start and of later ones, while the program is idle, asks something, hangs or crashes."""
import signal
import sqlite3
import sys

from drive import SANITIZED, Desktop, make_pictures, wait_for

with Desktop(sys.argv[1]) as desktop:
    program = desktop.start("MirellDesk")  # an account without a folder for pictures
    program.wait_title("home")
    assert program.close() < 2

    pictures = make_pictures(desktop.home / "Pictures/Harbour", 4)
    others = make_pictures(desktop.home / "Pictures/Hills", 3, "Hill_{}.jpg")

    desktop.start_again("MirellDesk", "--kill")  # nothing runs, and nothing starts

    # What is opened while the last window asks whether to save comes when that one has closed.
    program = desktop.start("MirellDesk", "--edit", pictures[0])
    program.find("900 × 600, 24 bit")
    program.menu("Edit", "Canvas size…")
    program.wait_title("Canvas size")
    program.type("1000")
    program.keys("Return")
    program.find("1000 × 600, 24 bit")
    program.keys("alt+F4")
    program.find("Don't save")
    desktop.start_again("MirellDesk", pictures[2])
    program.click("Don't save")
    program.wait_title("IMG_003.jpg")
    program.close()

    program = desktop.start("MirellDesk", "--tray")
    assert program.windows() == []

    # Another program keeps the settings' file locked, as a later start sends its command line and as that is taken.
    settings = sqlite3.connect(next(desktop.home.rglob("Settings.db")), timeout=60, isolation_level=None)
    settings.execute("BEGIN IMMEDIATE")
    later = desktop.start("MirellDesk", "--tray")
    wait_for(lambda: "can't be written" in later.log.read_text(), "the first attempt")
    settings.execute("ROLLBACK")
    assert later.process.wait(20) == 0
    program.process.send_signal(signal.SIGSTOP)
    later = desktop.start("MirellDesk", "--tray")
    wait_for(lambda: settings.execute("SELECT * FROM value WHERE name LIKE ?", [f"%-{later.process.pid}"]).fetchall(), "what it sends")
    settings.execute("BEGIN IMMEDIATE")
    program.process.send_signal(signal.SIGCONT)
    wait_for(lambda: "can't be written" in program.log.read_text(), "the first attempt")
    settings.execute("ROLLBACK")
    assert later.process.wait(20) == 0

    desktop.start_again("MirellDesk", "--select-images", pictures[2])
    program.wait_title("Harbour")
    program.find("IMG_003.jpg")  # the status bar names it
    desktop.start_again("MirellDesk", "--sharpen", others[0].parent)
    program.wait_notice("doesn't understand")
    program.wait_title("Hills")

    # Pictures get a View window of their own; Manage comes to the front again when it is meant.
    desktop.start_again("MirellDesk", "--slideshow", "--seq:reverse", *pictures)
    program.wait_title("IMG_004.jpg")
    desktop.start_again("MirellDesk", "/si", others[1])
    program.wait_title("Hills")

    # An open question is answered first.
    program.keys("Delete")
    program.find("Cancel")
    desktop.start_again("MirellDesk", pictures[0].parent)
    assert not any("Harbour" in window["title"] for window in program.windows())
    program.click("Cancel")
    program.wait_title("Harbour")
    assert others[1].exists()

    # While the program hangs, a later start says so and keeps the picture for it.
    program.process.send_signal(signal.SIGSTOP)
    later = desktop.start("MirellDesk", "--fullscreen", others[2])
    later.find("OK")
    program.process.send_signal(signal.SIGCONT)
    assert later.process.wait(20) == 0
    program.wait_title("Hill_3.jpg")
    wait_for(lambda: len(program.places("Manage")) == 1, "the View window to lose its bars")

    program.process.send_signal(signal.SIGSEGV)
    assert program.process.wait(30) == -signal.SIGSEGV
    assert list(desktop.home.glob(".local/state/**/*.dmp"))
    if not SANITIZED:  # their own vfork keeps a crashed program from starting another
        wait_for(lambda: desktop.run("xdotool", "search", "--onlyvisible", "--name", "^MirellDesk$"), "the message")

    program = desktop.start("MirellDesk", "--view")
    program.wait_notice("wasn't closed properly")
    assert [window["class"] for window in program.windows()] == ["Viewer"]
    desktop.start_again("MirellDesk", "--database", desktop.home / "Other.dbin")
    program.find("No")  # the session ends while it asks whether the open catalog will do
    assert program.close() < 2

    program = desktop.start("MirellGlance", pictures[0])
    program.wait_title("IMG_001.jpg")
    settings.execute("BEGIN IMMEDIATE")  # what can't be handed over soon is shown all the same
    later = desktop.start("MirellGlance", pictures[1])
    wait_for(lambda: "IMG_002.jpg" in later.title(), "its own window", 20)
    settings.execute("ROLLBACK")
    assert later.close() < 2
    assert program.close() < 2
