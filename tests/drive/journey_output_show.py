"""Pictures become a slide show that runs by itself, on a computer that has nothing but Qt; its project is gone on with."""
import os
import subprocess
import sys

from drive import Desktop, wait_for
from sounds import is_heard, start_sounds

COLOURS = {"a.png": "#FF0000", "b.png": "#00FF00", "c.png": "#0000FF"}


def next_page(text):
    """The pages have fields of the same name; this one is the next page's."""
    program.click("Next")
    program.find(text)


def create():
    program.menu("File", "Create", "Slide show…")
    program.wait_title("Create a slide show")


def finish():
    wait_for(lambda: program.places("The slide show has been created."), "the end of the work", 120)


class RunningShow:
    """The finished file in an empty folder, for somebody without a home or anything else."""
    def __init__(self, file, *arguments, **more):
        self.home = desktop.folder / "nobody"
        self.home.mkdir(exist_ok=True)
        env = {"DISPLAY": desktop.env["DISPLAY"], "HOME": str(self.home), "PATH": "/usr/bin:/bin",
               "XDG_RUNTIME_DIR": str(desktop.runtime), "ASAN_OPTIONS": os.environ.get("ASAN_OPTIONS", "")} | more
        self.process = subprocess.Popen([file, *arguments], cwd=self.home, env=env, stderr=subprocess.PIPE, text=True)

    def wait_end(self):
        assert self.process.wait(20) == 0, self.process.stderr.read()


def wait_slide(colour):
    """JPEG files are nearly as red as the picture was."""
    def parts(text):
        return [int(text[i:i + 2], 16) for i in (1, 3, 5)]
    wait_for(lambda: all(abs(a - b) < 6 for a, b in zip(parts(desktop.colour_at(800, 900)), parts(colour))),
             f"a slide in {colour}", 30)


with Desktop(sys.argv[1]) as desktop:
    folder = desktop.home / "Pictures/Summer"
    folder.mkdir(parents=True)
    for name, colour in COLOURS.items():
        subprocess.run(["convert", "-size", "900x600", f"xc:{colour}", folder / name], check=True)
    song = desktop.home / "song.wav"
    subprocess.run(["ffmpeg", "-v", "quiet", "-f", "lavfi", "-i", "sine=duration=8", song], check=True)
    program = desktop.start("MirellDesk", folder)
    program.row("a.png")
    program.wait_idle()
    program.keys("ctrl+a")

    # A caption and a transition for all, another time for one.
    create()
    next_page("Caption")
    program.click("Caption")
    program.type("Holidays")
    program.click("Transition to the next picture")
    program.keys("End", "Up", "Return")
    next_page("Sound files")
    program.click("Enlarge small pictures")
    program.click("Add…")
    program.wait_title("Choose sounds")
    program.click_row("song.wav", double=True)
    program.wait_title("Create a slide show")
    program.row("song.wav")
    next_page("Text at the bottom")
    program.click("Next")
    program.find("Keep a project, to go on with later")
    program.wait_focus("CPlaceField")
    program.keys("ctrl+a")
    show = folder / "Our trip & more.run"
    program.type(str(show))
    program.click("Project")
    program.keys("ctrl+a")
    program.type(str(folder / "trip.asw"))
    program.click("Create")
    finish()
    assert os.access(show, os.X_OK)
    needs = subprocess.run(["readelf", "-d", show], capture_output=True, text=True, check=True).stdout.count("NEEDED")
    libraries = [line for line in subprocess.run(["readelf", "-d", show], capture_output=True, text=True).stdout.splitlines()
                 if "NEEDED" in line]
    usual = ("Qt6", "libstdc++", "libm.", "libgcc", "libc.", "libresolv.", "ld-linux")
    assert needs and all(any(name in line for name in usual) for line in libraries), libraries
    program.click("Finish")
    program.wait_title("Summer")

    # Its pictures change by themselves, over the whole screen, with the caption; Escape ends it.
    for path in folder.glob("*.png"):
        path.rename(path.with_suffix(".gone"))
    start_sounds(desktop)
    running = RunningShow(show)
    wait_for(lambda: is_heard(desktop), "the music")
    for colour in [*COLOURS.values(), "#FF0000"]:
        wait_slide(colour)
    caption = desktop.run("import", "-window", "root", "-crop", "400x60+600+10", "-format", "%k", "info:")
    assert int(caption) > 2, "no caption"
    program.xdo("key", "Escape")
    running.wait_end()
    assert not list(running.home.rglob("Orv*"))
    for path in folder.glob("*.gone"):
        path.rename(path.with_suffix(".png"))

    # The project brings everything back. A damaged one and a missing one say so.
    (folder / "damaged.asw").write_text("<MiniGaldeno><Type>Slideshow")
    create()
    program.click("Go on with a project")
    for name, message in (("none.asw", "doesn't exist"), ("damaged.asw", "can't be read")):
        program.click("Project")
        program.keys("ctrl+a")
        program.type(str(folder / name))
        program.click("Next")
        wait_for(lambda: message in str(program.windows()) or program.places("OK"), message)
        program.click("OK")
    program.click("Project")
    program.keys("ctrl+a")
    program.type(str(folder / "trip.asw"))
    next_page("Caption")
    wait_for(lambda: program.find("Caption")["text"] == "Holidays", "the caption of the project")
    next_page("Sound files")
    program.row("song.wav")
    assert program.find("Enlarge small pictures")["checked"]
    program.keys("Escape")
    program.wait_title("Summer")

    # The same as a movie.
    program.keys("ctrl+a")
    create()
    program.click("A Flash movie")
    next_page("Picture stays")
    next_page("Frames per second")
    program.click("Next")
    program.wait_focus("CPlaceField")
    program.keys("ctrl+a")
    program.type(str(folder / "trip"))
    program.click("Keep a project, to go on with later")
    program.click("Create")
    finish()
    assert (folder / "trip.swf").read_bytes().startswith(b"FWS\x04")
    program.click("Finish")
    program.wait_title("Summer")
    assert program.close() < 3
