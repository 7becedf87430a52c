"""While nobody is at the desk, the chosen folders are catalogued. The indexer goes when somebody comes back or MirellDesk
starts, and goes on another time. The icon comes with a late panel, and its menu works."""
import contextlib
import subprocess
import sys
import time
from pathlib import Path

from drive import Desktop, command_line, make_pictures, wait_for
from drives import have_own_mounts
from icon_host import start_icon_host

MANY = 3000  # a quiet machine takes some seconds for them


def indexers():
    """Not the shell that starts it."""
    return [process for process in desktop.processes() if "/bin/MirellIndexer" in command_line(process).split("\0")[0]]


def known(word):
    """Pictures in the catalog whose names have the word."""
    found = desktop.run(desktop.build / "bin/cataloger", desktop.home / ".local/share/Orv Systems/Catalogs/250Hemlar/Default",
                        "find", word)
    return sum("(gone)" not in line for line in found.splitlines())


def leave():
    desktop.run("xset", "s", "activate")


def wait_indexer():
    """It yields to everything else, and a machine that runs tests never rests."""
    process = wait_for(indexers, "the indexer", 120)[0]
    with contextlib.suppress(OSError):  # it had little to do
        group = Path(f"/proc/{process}/autogroup")
        wait_for(lambda: "nice 19" in group.read_text(), "the indexer to yield")
        group.write_text("0")


def goes_soon(why):
    begin = time.monotonic()
    wait_for(lambda: not indexers(), f"the indexer to go because {why}", 10)
    print(f"{why}: the indexer was gone after {time.monotonic() - begin:.2f} s", flush=True)


have_own_mounts()
with Desktop(sys.argv[1]) as desktop:
    autostart = desktop.home / ".config/autostart/MirellTray.desktop"
    summer = desktop.home / "Pictures/Summer"
    make_pictures(summer, 2, "SUM_{:03}.jpg")

    # MirellDesk has its catalog, and the companion runs beside it. Which folders, and when, the options say.
    tray = desktop.start("MirellTray")
    program = desktop.start("MirellDesk", summer)
    program.row("SUM_001.jpg")
    program.wait_idle()
    program.keys("alt+o")
    program.click_row("General")
    program.keys("End")
    program.click_row("Indexing")
    program.row("Pictures")
    if len(sys.argv) > 2:
        desktop.shot(f"{sys.argv[2]}/indexing.png")
    program.click("Save")
    program.close()
    assert not autostart.exists()

    # Away from the desk
    make_pictures(desktop.home / "Pictures/Winter", 3, "WIN_{:03}.jpg")
    (desktop.home / "Pictures/Winter/WIN_broken.jpg").write_text("no picture")
    leave()
    wait_indexer()
    wait_for(lambda: known("WIN") == 4, "the new pictures in the catalog", 120)

    # Somebody comes back amid the work.
    first = make_pictures(desktop.home / "Pictures/Many", 1, "MANY.jpg")[0].read_bytes()
    for number in range(1, MANY):
        (desktop.home / f"Pictures/Many/MANY_{number}.jpg").write_bytes(first)
    wait_for(lambda: 0 < known("MANY") < MANY, "the first of many", 180)
    tray.xdo("mousemove", 300, 300)
    goes_soon("somebody came back")
    assert known("MANY") < MANY

    # MirellDesk starts.
    leave()
    wait_indexer()
    program = desktop.start("MirellDesk", summer)
    goes_soon("MirellDesk started")
    program.row("SUM_001.jpg")
    program.close()
    leave()
    if known("MANY") < MANY:  # MirellDesk may have taken its time to start
        wait_indexer()
    wait_for(lambda: known("MANY") == MANY, "all of them", 300)
    tray.xdo("mousemove", 500, 300)

    # A panel that comes late takes the icon in. A click opens the menu.
    desktop.started.append(subprocess.Popen(["trayer", "--edge", "bottom", "--align", "right", "--widthtype", "request", "--height", "32"],
                                            env=desktop.env))

    def icon():
        window = desktop.run("xdotool", "search", "--class", "trayer").split()
        place = dict(line.split("=") for line in desktop.run("xdotool", "getwindowgeometry", "--shell", window[-1]).splitlines()) \
            if window else {"WIDTH": 0}
        return int(place["WIDTH"]) > 20 and {"x": int(place["X"]) + int(place["WIDTH"]) // 2, "y": int(place["Y"]) + 16}
    place = wait_for(icon, "the icon")
    time.sleep(0.5)
    for _ in range(2):
        tray.click_at(place)
        tray.click("Start at login")
        wait_for(autostart.exists, "the entry of what starts at login")
        subprocess.run(["desktop-file-validate", autostart], check=True)
        tray.click_at(place, button=3)
        tray.click("Start at login")
        wait_for(lambda: not autostart.exists(), "that entry to go")
    tray.click_at(place)
    tray.click("Open MirellDesk")
    desktop.end_started()
    tray.click_at(place)
    tray.click("Quit")
    assert tray.process.wait(10) == 0

    # An indexer that can't start holds up nobody who logs out.
    broken, tried = desktop.folder / "broken", desktop.folder / "tried"
    broken.write_text(f"#!/bin/sh\ntouch {tried}\n")
    broken.chmod(0o755)
    subprocess.run(["mount", "--bind", broken, desktop.build / "bin/MirellIndexer"], check=True)
    make_pictures(desktop.home / "Pictures/Spring", 1)
    tray = desktop.start("MirellTray")
    leave()
    wait_for(tried.exists, "the indexer to be tried", 120)
    tray.process.terminate()
    assert tray.process.wait(5) == 0

# The other kind of panel, also late
with Desktop(sys.argv[1]) as desktop:
    tray = desktop.start("MirellTray")
    time.sleep(1)
    desktop.started.append(start_icon_host(desktop))
    wait_for((desktop.folder / "icons").exists, "the icon on the bus")
    tray.close()
