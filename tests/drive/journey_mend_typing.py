"""What is typed into the properties pane reaches the picture that it is meant for, and no other."""
import ctypes
import signal
import subprocess
import sys
import time

from drive import Desktop, make_pictures, wait_for


def tag(path, name):
    return subprocess.run(["exiftool", "-s3", f"-{name}", path], capture_output=True, text=True).stdout.strip()


def becomes(path, name, value):
    wait_for(lambda: tag(path, name) == value, f"“{value}” as {name} of {path.name}")


with Desktop(sys.argv[1], locale="en_US.UTF-8", zone="Asia/Tokyo") as desktop:
    pictures = make_pictures(desktop.home / "Pictures/Trip", 3)
    for path, name in zip(pictures, ("Anna", "Bert", "Carl")):
        subprocess.run(["exiftool", "-q", "-overwrite_original", f"-IPTC:By-line={name}", f"-IPTC:Headline=Of {name}",
                        "-DateTimeOriginal=2020:03:04 05:06:00", path], check=True)
    program = desktop.start("MirellDesk", pictures[0].parent)
    program.click_row(pictures[0].name)
    program.wait_idle()

    # On through the pictures, faster than their values come.
    program.click("Headline")
    program.keys("End")
    program.xdo("key", "--delay", 1, "1", "Next", "2", "Next", "3", "Return")
    for path, text in zip(pictures, ("Of Anna1", "Of Bert2", "Of Carl3")):
        becomes(path, "IPTC:Headline", text)

    program.xdo("key", "--delay", 0, "Prior", "Prior", "4", "Next", "Next", "5", "Return")  # past one without typing
    for path, text in zip(pictures, ("Of Anna14", "Of Bert2", "Of Carl35")):
        becomes(path, "IPTC:Headline", text)

    # The window manager looks at each click first, and sleeps: the keys behind them don't come before them.
    row, title, headline = program.row(pictures[1].name), program.find("Title"), program.find("Headline")

    def click(place):
        return ["mousemove", place["x"], place["y"], "click", 1, "sleep", 0.02]
    desktop.manager.send_signal(signal.SIGSTOP)
    program.xdo(*click(row), *click(headline), "key", "ctrl+a", "type", "Rome")
    program.xdo(*click(title), "type", "Summer")
    program.xdo("key", "Next", "type", "Autumn")
    program.xdo("key", "Return")
    time.sleep(0.3)
    desktop.manager.send_signal(signal.SIGCONT)
    for path, texts in zip(pictures, (("", "Of Anna14"), ("Summer", "Rome"), ("Autumn", "Of Carl35"))):
        becomes(path, "IPTC:ObjectName", texts[0])
        becomes(path, "IPTC:Headline", texts[1])

    # Ctrl counts for its click, though it is up again when that comes.
    first, last = program.row(pictures[0].name), program.row(pictures[2].name)
    desktop.manager.send_signal(signal.SIGSTOP)
    program.xdo(*click(first), "keydown", "ctrl", *click(last), "keyup", "ctrl")
    program.xdo(*click(title), "key", "ctrl+a", "type", "Winter")
    program.xdo("key", "Return")
    time.sleep(0.3)
    desktop.manager.send_signal(signal.SIGCONT)
    for path, text in zip(pictures, ("Winter", "Summer", "Winter")):
        becomes(path, "IPTC:ObjectName", text)
    program.click_row(pictures[2].name)
    program.wait_idle()

    # Clicks stay clicks, though the button is down for the last when the first comes: X makes them one.
    for text, between in (("Paris", []), ("Lyon", ["click", 2])):
        desktop.manager.send_signal(signal.SIGSTOP)
        program.xdo(*click(program.row(pictures[1].name)), *between, "mousemove", headline["x"], headline["y"], "mousedown", 1)
        desktop.manager.send_signal(signal.SIGCONT)
        time.sleep(0.3)
        program.xdo("mouseup", 1, "key", "ctrl+a", "type", text)
        program.xdo("key", "Return")
        for path, headlines in zip(pictures, ("Of Anna14", text, "Of Carl35")):
            becomes(path, "IPTC:Headline", headlines)
        program.click_row(pictures[2].name)
        program.wait_idle()

    # A click that only closes another program's menu never comes here: keys don't wait for it.
    x11 = ctypes.CDLL("libX11.so.6")
    x11.XOpenDisplay.restype = ctypes.c_void_p
    other = ctypes.c_void_p(x11.XOpenDisplay(desktop.env["DISPLAY"].encode()))
    assert x11.XGrabPointer(other, x11.XDefaultRootWindow(other), 0, 4, 1, 1, 0, 0, 0) == 0
    program.xdo(*click(program.row(pictures[0].name)))
    x11.XCloseDisplay(other)
    program.xdo("key", "Return")
    wait_for(lambda: pictures[2].name in program.title(), "the picture that was selected", 6)
    program.keys("Escape")
    program.row(pictures[2].name)
    program.wait_idle()

    # Behind a question, no key is lost, also after somebody was in full screen.
    program.click_row(pictures[0].name, double=True)
    program.wait_title(pictures[0].name)
    program.keys("f", "Escape", "Escape")
    program.wait_title("Trip")
    program.keys("Return")
    program.wait_title(pictures[0].name)
    program.keys("Delete")
    program.find("Cancel")
    program.keys("Escape")
    wait_for(lambda: len(program.windows()) == 1, "the question to go")
    time.sleep(1)  # the keys typed at once have always come
    program.keys("Next")
    program.wait_title(pictures[1].name)
    program.keys("Next", "Escape")
    program.wait_title("Trip")
    program.wait_idle()

    # A date of the last century.
    date = program.find("Date taken")
    program.click_at(date | {"x": date["x"] - date["width"] // 2 + 8})
    program.keys("Tab", "Tab")
    program.type("1998")
    program.keys("Return")
    becomes(pictures[2], "DateTimeOriginal", "1998:03:04 05:06:00")

    # Letters that no keyword may have.
    program.keys("ctrl+k")
    program.type("AC/DC|x")
    program.keys("Return")
    program.row("ACDCx")

    # Creators that differ: each keeps his own.
    program.click("Metadata")
    program.click_row(pictures[0].name)
    program.keys("shift+Right")
    program.wait_idle()
    for group in ("Camera", "Content", "Catalog", "Creator"):  # three close, one opens
        program.click_at(max(program.places(group), key=lambda place: place["x"]))
        program.wait_idle()  # the groups below it move
    program.click_at(next(place for place in program.places("Creator") if "Edit" in place["class"]))
    program.keys("End")
    program.type(" Smith")
    program.keys("Return")
    becomes(pictures[0], "IPTC:By-line", "Anna Smith")
    becomes(pictures[1], "IPTC:By-line", "Bert Smith")
    becomes(pictures[1], "EXIF:Artist", "Bert Smith")

    # With the mouse, too: what is typed over different texts replaces them.
    program.click_at(next(place for place in program.places("Creator") if "Edit" in place["class"]))
    program.type("Dora")
    program.keys("Return")
    for path in pictures[:2]:
        becomes(path, "IPTC:By-line", "Dora")

    # The session ends while somebody types a file's name: nobody answers what that brings up.
    program.click_row(pictures[0].name)
    program.wait_idle()
    program.keys("F2")
    program.wait_focus("CLabelEdit")
    program.keys("ctrl+a")
    program.type("Rome")
    program.close()
    assert pictures[0].exists()
