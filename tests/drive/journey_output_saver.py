"""Pictures become the desktop's screen saver: those that the program keeps for it, and a saver of their own."""
import os
import shutil
import subprocess
import sys

from drive import Desktop, wait_for

COLOURS = {"a.png": "#FF0000", "b.png": "#00FF00", "c.png": "#0000FF"}
NOBODY = 65534


class Saver:
    """XScreenSaver, which refuses to show anything to root: somebody else gets the same home."""
    def __init__(self, number):
        home = desktop.folder / f"home{number}"
        shutil.copytree(desktop.home, home, symlinks=True)
        runtime = desktop.folder / f"run{number}"
        runtime.mkdir(mode=0o700)
        self.command = []
        if os.getuid() == 0:
            subprocess.run(["chown", "-R", str(NOBODY), home, runtime], check=True)
            subprocess.run(["chmod", "a+rx", desktop.folder], check=True)
            subprocess.run(["chmod", "-R", "a+rX", desktop.home], check=True)
            self.command = ["setpriv", f"--reuid={NOBODY}", f"--regid={NOBODY}", "--clear-groups"]
        self.env = {"DISPLAY": desktop.env["DISPLAY"], "HOME": str(home), "PATH": "/usr/bin:/bin", "XDG_RUNTIME_DIR": str(runtime)}

    def __enter__(self):
        self.daemon = subprocess.Popen([*self.command, "xscreensaver", "--no-splash"], env=self.env,
                                       stdout=subprocess.DEVNULL, stderr=subprocess.DEVNULL)
        wait_for(lambda: self.tell("--activate") == 0, "the screen saver")
        return self

    def __exit__(self, *_):
        self.tell("--deactivate")
        self.tell("--exit")
        self.daemon.wait(20)

    def tell(self, what):
        return subprocess.run([*self.command, "xscreensaver-command", what], env=self.env, capture_output=True).returncode


def wait_slides():
    """All three, in any order."""
    def name():
        colour = desktop.colour_at(800, 700)
        parts = [int(colour[i:i + 2], 16) for i in (1, 3, 5)]
        return next((i for i in range(3) if parts[i] > 245 and sum(parts) < 265), None)
    seen = set()
    wait_for(lambda: seen.add(name()) or seen >= {0, 1, 2}, "all pictures", 60)


def settings():
    return (desktop.home / ".xscreensaver").read_text()


with Desktop(sys.argv[1]) as desktop:
    folder = desktop.home / "Pictures/Summer"
    folder.mkdir(parents=True)
    for name, colour in COLOURS.items():
        subprocess.run(["convert", "-size", "900x600", f"xc:{colour}", folder / name], check=True)
    (desktop.home / ".xscreensaver").write_text(
        "# XScreenSaver Preferences File\ntimeout:\t0:10:00\nlock:\t\tFalse\nfade:\t\tFalse\nmode:\t\trandom\n"
        "selected:\t1\nprograms:\t\t\\\n  first --root\t\\n\\\n- second --root\t\\n\\\n\npointerHysteresis:\t10\n")
    program = desktop.start("MirellDesk", folder)
    program.row("a.png")
    program.wait_idle()

    # The program's own: two selected pictures, then a third one, and short times.
    program.click_row("a.png")
    program.keys("shift+Right")
    program.menu("File", "Create", "Screen saver…")
    program.wait_title("Screen saver")
    program.click("Settings…")
    program.wait_title("Screen saver settings")
    program.click("Each picture")
    program.keys("ctrl+a")
    program.type("1")
    program.click("Enlarge small pictures")
    program.click("Save")
    program.wait_title("Screen saver")
    program.click("Save")
    program.wait_title("Summer")
    program.click_row("c.png")
    program.menu("File", "Create", "Screen saver…")
    program.wait_title("Screen saver")
    program.find("Chosen pictures (3)")
    program.click("Save")
    program.wait_title("Summer")
    said = settings()
    assert "Mirell.scr' --root" in said and "mode:\tone" in said and "selected:\t0" in said, said
    assert "first --root" in said and "- second --root" in said and "pointerHysteresis:\t10" in said, said
    assert said.count("Mirell.scr") == 1, said
    with Saver(1):
        wait_slides()

    program.menu("File", "Create", "Screen saver…")
    program.wait_title("Screen saver")
    program.find("Chosen pictures (3)")
    program.click("Use them as the screen saver of the desktop")
    program.click("Save")
    program.wait_title("Summer")
    assert "mode:\tblank" in settings(), settings()

    # One to give away, which is installed here. Most people have no settings of savers yet.
    (desktop.home / ".xscreensaver").unlink()
    program.keys("ctrl+a")
    program.menu("File", "Create", "Slide show…")
    program.wait_title("Create a slide show")
    program.click("A screen saver")
    for field in ("Picture stays", "Sound files", "Captions of the pictures", "Size of the file"):
        program.click("Next")
        program.find(field)
        if field == "Picture stays":
            program.click(field)
            program.keys("ctrl+a")
            program.type("1")
    program.wait_focus("CPlaceField")
    program.keys("ctrl+a")
    program.type(str(folder / "It's ours"))
    program.click("Keep a project, to go on with later")
    program.click("Create")
    wait_for(lambda: program.places("The slide show has been created."), "the end of the work", 120)
    program.click("Install the screen saver")
    program.click("OK")
    program.click("Finish")
    program.wait_title("Summer")
    said = settings()
    assert "s ours.scr' --root" in said and "selected:\t0" in said, said
    with Saver(2):
        wait_slides()

    # By hand it fills the screen until somebody touches a key.
    shown = subprocess.Popen([folder / "It's ours.scr", "-s"], env=desktop.env)
    wait_slides()
    program.xdo("key", "a")
    assert shown.wait(20) == 0
    assert program.close() < 3
