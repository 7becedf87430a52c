"""Drives a program as a person does: real windows, mouse and keys under Xvfb, answers from the drive plug-in.

    with Desktop(build) as desktop:
        program = desktop.start("MirellDesk")
        program.click("Folders")               # by object name, command id, text or tip
        program.click_row("Summer", double=True)
        program.keys("ctrl+a", "Delete")
        program.wait_idle()

Each Desktop has a display and a home of its own, so it sees neither the settings nor the pictures of whoever runs it,
nor the journeys that run beside it. At its end nothing runs any more that was started on it. The steps
wait for states, never for times. When one fails, a picture of the screen and the program's log stay in the build
folder, and the message says where.
"""
import contextlib
import json
import os
import re
import shutil
import signal
import socket
import subprocess
import sys
import tempfile
import time
from pathlib import Path


class Desktop:
    def __init__(self, build, size="1600x1000", locale="C.UTF-8", zone="UTC", welcome=False):
        self.build = Path(build).resolve()
        self.folder = Path(tempfile.mkdtemp(prefix="drive"))
        self.home = self.folder / "home"
        self.runtime = self.folder / "run"
        self.home.mkdir()
        self.runtime.mkdir(mode=0o700)
        self.size = size
        self.region = {"LC_ALL": locale, "TZ": zone}
        self.welcome = welcome  # whether the first start greets people
        self.programs = []
        self.started = []

    def __enter__(self):
        signal.signal(signal.SIGTERM, lambda *_: sys.exit("ended from outside"))  # through __exit__
        self.server, display = self.start_server()
        keep = {k: v for k, v in os.environ.items() if not k.startswith(("XDG_", "WAYLAND", "DBUS", "QT_", "LANG", "LC_"))}
        self.env = keep | {
            "DISPLAY": display, "HOME": str(self.home), "XDG_RUNTIME_DIR": str(self.runtime),
            "XDG_CONFIG_DIRS": str(self.folder / "machine"),
            "QT_QPA_PLATFORM": "xcb", "QT_PLUGIN_PATH": str(self.build / "tests/plugins")} | self.region
        subprocess.run([self.build / "bin/regedit", "--machine", "set", r"Machine\Software\Orv Systems\Mirell Hemlar\250",
                        "ShowStartupWizard", "number", str(int(self.welcome))], env=self.env, check=True)
        # Without the machine's own portal, which would tell each program another text size once it runs.
        service = self.runtime / "dbus-1/services/org.freedesktop.portal.Desktop.service"
        service.parent.mkdir(parents=True)
        service.write_text("[D-BUS Service]\nName=org.freedesktop.portal.Desktop\nExec=/bin/false\n")
        bus = subprocess.run(["dbus-daemon", "--session", "--fork", "--print-address=1"], env=self.env, check=True,
                             capture_output=True, text=True)
        self.env["DBUS_SESSION_BUS_ADDRESS"] = bus.stdout.strip()
        self.run("xset", "r", "off")  # on a busy machine, keys go up late and would repeat themselves
        self.manager = subprocess.Popen(["openbox"], env=self.env, stdout=subprocess.DEVNULL, stderr=subprocess.DEVNULL)
        self.started.append(self.manager)
        try:
            wait_for(lambda: "_NET_SUPPORTING_WM_CHECK" in self.run("xprop", "-root"), "the window manager", 60)
        except AssertionError:
            self.end()
            raise
        return self

    def start_server(self):
        read, write = os.pipe()
        server = subprocess.Popen(["Xvfb", "-displayfd", str(write), "-screen", "0", f"{self.size}x24", "-nolisten", "tcp",
                                   "-noreset"],  # else it starts over when a first client leaves, and drops the others
                                  pass_fds=[write], stdout=subprocess.DEVNULL, stderr=subprocess.DEVNULL)
        os.close(write)
        return server, ":" + os.read(read, 16).decode().strip()

    def __exit__(self, kind, error, trace):
        try:
            if kind:
                self.keep_failure()
            for program in self.programs:
                program.tell_waits()
        finally:
            self.end()

    def keep_failure(self):
        kept = self.build / "drive-failure" / Path(sys.argv[0]).stem
        shutil.rmtree(kept, ignore_errors=True)
        kept.mkdir(parents=True)
        self.shot(kept / "screen.png")
        for program in self.programs:
            shutil.copy(program.log, kept)
            said = re.sub(r".*window thread was busy.*(?:\n    .*)*\n?", "", program.log.read_text(errors="replace"))
            print(said[-1500:], flush=True)  # the watchdog's traces come in short, from tell_waits
        print(f"picture and logs: {kept}", flush=True)

    def end(self):
        for program in self.programs:
            program.kill()
        for process in self.started:
            process.kill()
        while left := self.processes():  # also helpers, companions, restarted copies, and what the bus started
            for process in left:
                with contextlib.suppress(ProcessLookupError):
                    os.kill(process, signal.SIGKILL)
            time.sleep(0.01)
        self.server.terminate()  # so it gives its display's number back
        self.server.wait()
        shutil.rmtree(self.folder, ignore_errors=True)

    def processes(self):
        """All that run on this desktop, whoever started them: they have inherited its runtime folder."""
        mark = f"XDG_RUNTIME_DIR={self.runtime}".encode()
        found = []
        for environment in (Path("/proc", name, "environ") for name in os.listdir("/proc") if name.isdigit()):
            with contextlib.suppress(OSError):
                if mark in environment.read_bytes().split(b"\0"):
                    found.append(int(environment.parent.name))
        return found

    def run(self, *command):
        return subprocess.run(command, env=self.env, capture_output=True, text=True).stdout

    def shot(self, file):
        subprocess.run(["import", "-window", "root", str(file)], env=self.env, check=False)

    def colour_at(self, x, y):
        """Of the screen, as "#RRGGBB"."""
        return "#" + self.run("import", "-window", "root", "-crop", f"1x1+{x}+{y}", "-depth", "8", "-format", "%[hex:p{0,0}]", "info:")[:6]

    def colours_where(self, columns, rows):
        """These cross, as one text and from one look at the screen: on a busy machine each takes seconds."""
        (left, *_, right), (top, *_, bottom) = columns, rows
        spots = " ".join(f"%[hex:p{{{x - left},{y - top}}}]" for x in columns for y in rows)
        part = f"{right - left + 1}x{bottom - top + 1}+{left}+{top}"
        return self.run("import", "-window", "root", "-crop", part, "-depth", "8", "-format", spots, "info:")

    def start_panel(self):
        """One that takes icons; panel_icon answers where the first of them is."""
        self.started.append(subprocess.Popen(["trayer", "--edge", "bottom", "--widthtype", "request", "--height", "32"], env=self.env))

    def panel_icon(self):
        def look():
            for window in self.run("xdotool", "search", "--class", "trayer").split()[-1:]:
                place = dict(re.findall(r"(\w+)=(\d+)", self.run("xdotool", "getwindowgeometry", "--shell", window)))
                if int(place["WIDTH"]) > 20:
                    return {"x": int(place["X"]) + int(place["WIDTH"]) // 2, "y": int(place["Y"]) + 16}
        return wait_for(look, "an icon in the panel")

    def start(self, name, *arguments):
        program = Program(self, name, arguments)
        self.programs.append(program)
        return program

    def started_by(self, program, name):
        """A program that another one has started by itself, such as a companion."""
        return Program(self, name, (), program)

    def start_again(self, name, *arguments):
        """A later start, which hands its command line to the running copy and ends."""
        subprocess.run([self.build / "bin" / name, *map(str, arguments)], env=self.env, check=True, timeout=30 * PATIENCE)

    def end_restarted(self, program, name="MirellDesk"):
        """The program ends and starts again by itself; then its new copy is ended, too. Answers its command line."""
        assert program.process.wait(30) == 0
        return self.end_started(name)

    def end_started(self, name="MirellDesk"):
        """Ends a copy that another program has started. Answers its command line."""
        def runs():
            return next((line for line in map(command_line, self.processes()) if f"/bin/{name}" in line), None)
        started = wait_for(runs, "the new copy")

        def has_ended():
            self.start_again(name, "--kill")  # does nothing while the copy is only starting
            return not runs()
        wait_for(has_ended, "the new copy to end")
        return started


def command_line(process):
    try:
        return Path(f"/proc/{process}/cmdline").read_text()
    except OSError:
        return ""


class Process(subprocess.Popen):
    def wait(self, timeout=None):
        """A minute at least: the machine may be busy, and Program.close tells how long an end takes."""
        return super().wait(timeout and max(timeout, 60) * PATIENCE)


class Program:
    def __init__(self, desktop, name, arguments, starter=None):
        self.desktop = desktop
        self.socket = None
        self.last_click = None, 0
        self.clicks = 0  # that the program gets
        self.pause = 400  # after which the program takes a second click for another one
        if starter:
            self.process, self.socket_path = None, f"{starter.socket_path}-{name}"
            return
        number = len(desktop.programs)
        self.socket_path = str(desktop.runtime / f"drive{number}")
        self.log = desktop.folder / f"{Path(name).name}{number}.log"
        env = desktop.env | {"QT_QPA_GENERIC_PLUGINS": f"drive:{self.socket_path}"}
        self.process = Process([desktop.build / "bin" / name, *map(str, arguments)], env=env, stdout=self.log.open("w"),
                               stderr=subprocess.STDOUT)

    def ask(self, question):
        if self.socket is None:
            def connect():
                if self.process and self.process.poll() is not None:
                    raise AssertionError(f"the program ended with {self.process.returncode}")
                try:
                    self.socket = socket.socket(socket.AF_UNIX)
                    self.socket.connect(self.socket_path)
                    return True
                except OSError:
                    return False
            wait_for(connect, "the program")
            self.stream = self.socket.makefile("rw")
        self.stream.write(json.dumps(question) + "\n")
        self.stream.flush()
        line = self.stream.readline()
        assert line, "the program went away"
        return json.loads(line)

    # ---- where things are
    def places(self, name):
        return self.ask({"find": str(name)})["places"]

    def rows(self, text):
        return self.ask({"row": text})["places"]

    def find(self, name):
        """Icons of windows and status bars have tips with the same words as dialogs have buttons, which come later. While
        a menu is open, its item is meant, not a field behind it with the same name."""
        means_dialog = name in ("Cancel", "Close", "Restore")

        def look():
            found = [p for p in self.places(name) if p["enabled"] and not (means_dialog and p.get("icon"))]
            return max(found, key=lambda place: place.get("depth", 0), default=None)
        return wait_settled(look, f"“{name}”")

    def row(self, text):
        """Not the marker of the same picture on the map."""
        return wait_settled(lambda: next((p for p in self.rows(text) if p["class"] != "CGeoTagMap"), None), f"the row “{text}”")

    def windows(self):
        return self.ask({"state": True})["windows"]

    def menu_items(self):
        """Of the menu that was opened last."""
        return wait_settled(lambda: self.ask({"state": True})["menu"], "a menu")

    def wait_focus(self, kind):
        """For the keyboard to be in a widget of this class."""
        wait_for(lambda: kind in self.ask({"state": True})["focus"], f"the keyboard in {kind}")

    def title(self):
        """Of the window that has the keyboard."""
        return next((window["title"] for window in self.windows() if window["active"]), "")

    def longest_hold(self):
        """Since the last call: for how many milliseconds the window was "held", and how many of them it was "computing"."""
        return self.ask({"hold": True})

    def wait_title(self, part):
        wait_for(lambda: part in self.title(), f"a window “{part}”")

    def wait_notice(self, part):
        wait_for(lambda: any(part in window["notice"] for window in self.windows()), f"“{part}” in a status bar")

    def wait_idle(self, seconds=60):
        quiet = 0

        def still():
            nonlocal quiet
            quiet = 0 if self.ask({"state": True})["busy"] else quiet + 1
            return quiet >= 3
        wait_for(still, "the program to be idle", seconds)

    # ---- mouse and keys
    def part_clicks(self, place, double=False):
        """Two quick clicks on one spot would be a double click. One that is wanted may take long on a busy machine."""
        pause = 10000 if double else 400
        if (place["x"], place["y"]) == self.last_click[0]:
            pause = min(pause, 2000)
            time.sleep(max(0, self.last_click[1] + pause / 1000 + 0.1 - time.monotonic()))
        if pause != self.pause:
            self.ask({"pause": pause})
            self.pause = pause

    def click_at(self, place, button=1, double=False):
        self.part_clicks(place, double)
        # A display that has waited for the processor gives both clicks one time, which isn't a double click: so the
        # second comes when it has answered after the first.
        again = ["getmouselocation", "sleep", 0.06, "click", button] if double else []
        self.xdo("mousemove", place["x"], place["y"], "click", button, *again)
        self.clicks += 2 if double else 1
        self.last_click = None if double else (place["x"], place["y"]), time.monotonic()

    def click(self, name, **how):
        self.click_at(self.find(name), **how)

    def menu(self, *path):
        """Through the menu bar and its sub-menus: menu("View", "Sort by", "Size")."""
        for depth, name in enumerate(path):
            self.click_at(wait_settled(
                lambda: next((p for p in self.places(name) if p["enabled"] and p.get("depth") == depth), None), f"“{name}” in a menu"))

    def click_row(self, text, **how):
        self.click_at(self.row(text), **how)

    def drag(self, start, end, until, key=None):
        """On a busy machine the window system loses a drag now and then, as people know it: they try again."""
        for _ in range(3):
            self.drag_once(start, end, key)
            try:
                return wait_for(until, "what was dragged", 5)
            except AssertionError:
                pass
        raise AssertionError("nothing arrives where it is dropped")

    def drag_once(self, start, end, key):
        steps = [(start["x"] + (end["x"] - start["x"]) * i // 12, start["y"] + (end["y"] - start["y"]) * i // 12) for i in range(1, 13)]
        self.part_clicks(start)
        if key:
            self.xdo("keydown", key)
        self.xdo("mousemove", start["x"], start["y"], "mousedown", 1)
        for x, y in steps:
            self.xdo("mousemove", x, y)
            time.sleep(0.05)
        for wiggle in (1, 0, 1):
            self.xdo("mousemove", end["x"] + wiggle, end["y"])
            time.sleep(0.15)
        self.xdo("mouseup", 1)
        self.last_click = (start["x"], start["y"]), time.monotonic()
        if key:
            self.xdo("keyup", key)

    def wait_keyboard(self):
        """When a window closes, the window manager gives the keyboard to the next one a moment later: until then keys
        are lost. A program may have no window that wants it. The window manager also looks at each click before the
        program gets it, and keys don't wait for that: on a busy machine they would overtake the click."""
        def is_ready():
            state = self.ask({"state": True})
            if state["clicks"] < self.clicks:
                return False
            self.clicks = state["clicks"]
            return any(window["active"] for window in state["windows"])
        try:
            wait_for(is_ready, "the keyboard", 3)
        except (AssertionError, OSError):
            self.clicks = 0  # one may have gone elsewhere

    def keys(self, *keys):
        self.wait_keyboard()
        for key in keys:
            self.xdo("key", key)

    def type(self, text):
        self.wait_keyboard()
        self.xdo("type", "--delay", 15, text)

    def xdo(self, *arguments):
        if arguments[0] == "getactivewindow":  # the window manager may hear of it after the program
            wait_for(lambda: (title := self.title())
                     and title == self.desktop.run("xdotool", "getactivewindow", "getwindowname").strip(), "the window")
        subprocess.run(["xdotool", *map(str, arguments)], env=self.desktop.env, check=True, stdout=subprocess.DEVNULL)

    def close(self):
        """Asks the program to end in order and answers how long a usual program would have taken if nobody else
        worked here."""
        wait_for(self.hears_end, "the program to hear the signal")  # one that only starts would be killed by it
        share = 1 / max(os.getloadavg()[0] / os.cpu_count(), 1)
        begin = time.monotonic()
        self.process.terminate()
        while self.process.poll() is None and time.monotonic() - begin < 10 * PATIENCE / share:  # wait() looks only every 50 ms
            time.sleep(0.002)
        assert self.process.returncode == 0, f"ended with {self.process.returncode}"
        return (time.monotonic() - begin) * share / PATIENCE

    @contextlib.contextmanager
    def stopped_when(self, condition, what):
        """Amid quick work: the program stands still from the moment when this is true to the end of the block."""
        wait_for(condition, what, pause=0.001)
        self.process.send_signal(signal.SIGSTOP)
        try:
            yield
        finally:
            self.process.send_signal(signal.SIGCONT)

    def hears_end(self):
        if self.process.poll() is not None:
            return True
        caught = re.search(r"SigCgt:\s*(\w+)", Path(f"/proc/{self.process.pid}/status").read_text())[1]
        return int(caught, 16) >> (signal.SIGTERM - 1) & 1

    def tell_waits(self):
        """Where the watchdog found the window's thread busy. It depends on the machine, so it fails nothing."""
        for head, trace in re.findall(r"was (busy for .*), in((?:\n    .*)*)", self.log.read_text(errors="replace")):
            symbols = re.findall(r"\((\w+)\+0x", trace)
            own = re.findall(r"/bin/\w+\((\w+)\+0x", trace)
            names = self.desktop.run("c++filt", "-p", *symbols[:1], *own[:4]).splitlines() if symbols else []
            print(f"{head}:", " < ".join(name[:60] for name in names), flush=True)

    def kill(self):
        if self.process.poll() is None:
            self.process.kill()
            self.process.wait()


PATIENCE = int(os.environ.get("DRIVE_PATIENCE", 1))  # how many times longer than usual everything may take
SANITIZED = PATIENCE > 1  # no other programs get more


def wait_for(condition, what, seconds=60, pause=0.05):
    """The condition may look into files, tables and lists that the program is changing: what it doesn't find there, or
    finds by half, isn't there yet."""
    seconds *= PATIENCE
    end = time.monotonic() + seconds
    while True:
        is_late = time.monotonic() > end  # a look may take long itself: the last one begins when the time is up
        try:
            if answer := condition():
                return answer
        except (FileNotFoundError, LookupError, StopIteration, TypeError, ValueError):
            if is_late:
                raise
        assert not is_late, f"waited {seconds} s for {what}"
        time.sleep(pause)


def wait_settled(find, what):
    """A place that is the same twice: the window manager moves new windows."""
    last = None

    def settled():
        nonlocal last
        before, last = last, find()
        return last if last == before else None
    return wait_for(settled, what)


def contents(folder):
    """Of each file below it, by its path there and sorted by that."""
    found = {}
    for path in sorted(Path(folder).rglob("*")):
        with contextlib.suppress(FileNotFoundError):  # one that is being written has its name only at the end
            if path.is_file():
                found[path.relative_to(folder).as_posix()] = path.read_bytes()
    return found


def make_pictures(folder, count, name="IMG_{:03}.jpg", size="900x600"):
    """Different pictures that compress and decode like photographs."""
    Path(folder).mkdir(parents=True, exist_ok=True)
    paths = [Path(folder) / name.format(number) for number in range(1, count + 1)]
    command = ["convert", "-seed", "1", "-size", size]
    for number, path in enumerate(paths):
        hue = number * 47 % 360
        command += ["(", f"gradient:hsl({hue},60%,70%)-hsl({hue + 80},50%,25%)", "-write", str(path), "+delete", ")"]
    subprocess.run([*command, "xc:", "null:"], check=True)
    return paths


SAMPLES = Path(os.environ.get("PHOTOS", "/usr/share/forensics-samples/original-files"))


def copy_photos(folder, *names):
    """Real photographs of 1 and 12 megapixels with a keyword; the third lies on its head and says so."""
    sources = [SAMPLES / name for name in ("pic1/IMG_1054.JPG", "pic2/IMG_20200608_111614.jpg", "pic2/IMG_20200124_231153.jpg")]
    Path(folder).mkdir(parents=True, exist_ok=True)
    photos = [Path(folder) / name for name in names]
    for source, photo in zip(sources, photos):
        shutil.copy(source, photo)
    subprocess.run(["exiftool", "-q", "-overwrite_original", "-IPTC:Keywords=Trip", "-XMP:Subject=Trip", *photos], check=True)
    return photos
