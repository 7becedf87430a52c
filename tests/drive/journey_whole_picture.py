"""One picture looks the same everywhere: a developed camera file, a layered file, a turned 16-bit TIFF with a wide profile and a
member of an archive, in thumbnails, preview, View, slide show, compare, small viewer, frame on the desktop, print, album and export.

Each has four fields of its own colours, which are looked for on the screen."""
import os
import subprocess
import sys
import zipfile
from pathlib import Path

from drive import Desktop, wait_for
from paper import Printer

TOOLS = Path(__file__).parents[2] / "tools"
NEAR = 6      # of 255, in each channel: thumbnails are JPEGs
SAMPLE = 4    # every fourth pixel of the screen, in both directions

COLOURS = {
    "camera.dng": ((150, 70, 60), (70, 110, 80), (60, 80, 130), (150, 130, 80)),
    "layers.orvc": ((60, 140, 180), (170, 110, 190), (190, 150, 70), (80, 60, 130)),
    "wide.tif": ((200, 90, 130), (90, 170, 110), (80, 120, 200), (210, 180, 60)),
    "member.jpg": ((170, 110, 60), (60, 130, 120), (110, 80, 170), (190, 200, 120)),
    "second.jpg": ((120, 60, 110), (160, 190, 170), (130, 150, 40), (40, 60, 90)),
}
FILES, MEMBERS = list(COLOURS)[:3], list(COLOURS)[3:]


def paint(path, colours, size="900x600"):
    fields = [f"xc:rgb{colour}".replace(" ", "") for colour in colours]
    subprocess.run(["convert", "-size", "450x300", "(", *fields[:2], "+append", ")", "(", *fields[2:], "+append", ")", "-append",
                    "-resize", size + "!", "-quality", "98", "-sampling-factor", "1x1", path], check=True)


def count(pixels, colours):
    """How many of these RGB bytes are near the one of the four colours that there is least of."""
    counts = [0] * 4
    for at in range(0, len(pixels), 3):
        red, green, blue = pixels[at:at + 3]
        for number, colour in enumerate(colours):
            if abs(red - colour[0]) <= NEAR and abs(green - colour[1]) <= NEAR and abs(blue - colour[2]) <= NEAR:
                counts[number] += 1
    return min(counts)


def shot(name):
    if folder := os.environ.get("SHOTS"):
        desktop.shot(f"{folder}/{name}.png")


def wait_colours(where, *names, side=30):
    """Each field of these pictures has at least so many pixels on a side, where the person looks now."""
    def are_there():
        screen = subprocess.Popen(["import", "-window", "root", "ppm:-"], env=desktop.env, stdout=subprocess.PIPE)
        pixels = subprocess.run(["convert", "-", "-sample", f"{100 // SAMPLE}%", "-depth", "8", "rgb:-"], stdin=screen.stdout,
                                capture_output=True, check=True).stdout
        return all(count(pixels, COLOURS[name]) >= (side / SAMPLE) ** 2 for name in names)
    try:
        wait_for(are_there, f"the colours of {', '.join(names)} in {where}")
    finally:
        shot(where)


def check_file(where, path, *names, density=60):
    """A file that another program opens: a picture, or the pages of a document."""
    with_pages = ["pdftoppm", "-r", str(density), path] if Path(path).suffix == ".pdf" else [
        "convert", path, "-profile", desktop.build / "bin/color/sRGB Color Space Profile.icm", "-auto-orient", "-resize", "400x400", "ppm:-"]
    data = subprocess.run(with_pages, capture_output=True, check=True).stdout
    for name in names:
        assert count(data[len(data) % 3:], COLOURS[name]) > 200, f"{name} has other colours in {where}: {path}"


def measure(path):
    """The four colours of a picture that our own export has made."""
    data = subprocess.run(["convert", path, "-sample", "2x2!", "-depth", "8", "rgb:-"], capture_output=True, check=True).stdout
    return tuple(tuple(data[at:at + 3]) for at in range(0, 12, 3))


def make_pictures():
    folder = desktop.home / "Pictures/One"
    folder.mkdir(parents=True)
    plain = desktop.folder / "plain.png"
    paint(plain, COLOURS["camera.dng"])
    subprocess.run([TOOLS / "make-camera-file", plain, folder / "camera.dng", "--size=900x600"], check=True)
    paint(folder / "layers.png", [tuple(255 - part for part in colour) for colour in COLOURS["layers.orvc"]])
    # Lies on its side, and its numbers mean other colours than the screen's.
    profiles = desktop.build / "bin/color"
    paint(plain, COLOURS["wide.tif"])
    subprocess.run(["convert", plain, "-depth", "16", "-profile", profiles / "sRGB Color Space Profile.icm",
                    "-profile", profiles / "AdobeRGB1998.icc", "-rotate", "270", folder / "wide.tif"], check=True)
    subprocess.run(["exiftool", "-q", "-overwrite_original", "-n", "-Orientation=6", folder / "wide.tif"], check=True)
    with zipfile.ZipFile(folder / "trip.zip", "w") as archive:
        for name in MEMBERS:
            paint(desktop.folder / name, COLOURS[name])
            archive.write(desktop.folder / name, name)
    return folder


def change_pictures(folder):
    """The camera file gets a lighter exposure, the layered one a layer that turns its colours round."""
    program.click_row("camera.dng")
    program.keys("ctrl+alt+d")
    program.find("Exposure")
    knob = sorted(program.places("Exposure"), key=lambda place: place["x"])[-2]  # between its caption and its number
    program.drag(knob, {"x": knob["x"] + 10, "y": knob["y"]}, lambda: program.places("Not saved"))
    program.wait_idle()
    program.click("Save")
    wait_for(lambda: not program.places("Develop settings"), "Manage")
    program.wait_idle()

    program.click_row("layers.png")
    program.keys("ctrl+alt+e")
    program.wait_title("layers.png")
    program.wait_idle()
    program.menu("Layer", "New adjustment", "Negative")
    program.wait_idle()
    program.keys("ctrl+s")
    program.wait_title("Save")
    program.type("layers")
    program.keys("Return")
    program.wait_title("layers.orvc - ")  # not "Saving layers.orvc"
    program.keys("ctrl+w")
    program.wait_title(folder.name)
    program.row("layers.orvc")
    (folder / "layers.png").unlink()
    wait_for(lambda: not program.rows("layers.png"), "the list without the file that was there first")
    program.wait_idle()


def export(folder, names):
    program.keys("ctrl+a")
    program.menu("File", "Export…")
    program.wait_title("Export")
    program.click("In this folder:")
    assert program.find("In this folder:")["checked"]
    program.click("Export")
    files = [folder / f"{Path(name).stem}.jpg" for name in names]
    wait_for(lambda: all(file.exists() for file in files), "the exported pictures")
    program.wait_idle()


def look_around(place, names):
    """What the main program shows of the listed pictures."""
    wait_colours("thumbnails", *names)
    for name in names:
        program.click_row(name)
        wait_colours("preview", name, side=60)
    program.click_row(names[0])
    program.keys("Return")
    for name in names:
        program.wait_title(name)
        wait_colours("view", name, side=200)
        program.keys("Right")
    program.keys("Escape")
    program.wait_title(place)
    program.click_row(names[0])
    program.keys("ctrl+s")
    program.wait_title("Slide show")
    program.keys("p")
    for name in names:
        wait_colours("show", name, side=300)
        program.keys("Right")
    program.keys("Escape")
    program.wait_title(place)

    program.keys("ctrl+a", "ctrl+p")
    program.wait_title("Print")
    program.click("Contact sheet")
    program.click("Print")
    check_file("print", printer.take(), *names)
    program.wait_title(place)


def compare(names):
    program.click_row(names[0])
    program.xdo("keydown", "ctrl")
    for name in names[1:]:
        program.click_row(name)
    program.xdo("keyup", "ctrl")
    program.keys("ctrl+shift+m")
    program.wait_title("Compare pictures")
    wait_colours("compare", *names, side=100)
    program.keys("Escape")
    program.wait_title("One")


def make_album(names):
    album = desktop.home / "Album"
    album.mkdir()
    program.keys("ctrl+a")
    program.menu("File", "Create", "Web album…")
    program.wait_title("Create a web album")
    program.click("Next")
    program.click("Album's folder")
    program.keys("ctrl+a")
    program.type(album)
    program.click("Next")
    program.click("Create album")
    program.find("The album has been created.")
    program.click("Finish")
    program.wait_title("One")
    pictures = sorted(album.rglob("*.jpg"))
    for name in names:
        shown = [picture for picture in pictures if Path(name).stem in picture.name]
        assert shown, pictures
        for picture in shown:
            check_file("album", picture, name)


def show_elsewhere(folder, names):
    """Frames on the desktop, and the small viewer."""
    program.menu("View", "Show on the desktop")
    frames = desktop.started_by(program, "MirellReel")
    frames.find("Frame1")
    desktop.run("xdotool", "getactivewindow", "windowminimize")
    for name in names:
        wait_colours("frame", name, side=60)
        frames.xdo("mousemove", frames.find("Frame1")["x"], frames.find("Frame1")["y"])
        frames.click("Next picture")
    for name in names:
        small = desktop.start("MirellGlance", folder / name)
        wait_colours("glance", name, side=200)
        small.close()


with Desktop(sys.argv[1]) as desktop, Printer(desktop.folder) as printer:
    desktop.env |= printer.env
    pictures = make_pictures()
    program = desktop.start("MirellDesk", pictures)
    program.wait_idle()
    change_pictures(pictures)

    exported = desktop.home / "Pictures"
    export(exported, FILES)
    developed = measure(exported / "camera.jpg")
    assert all(sum(after) > sum(before) + 15 for after, before in zip(developed, COLOURS["camera.dng"])), developed
    COLOURS["camera.dng"] = developed
    for name in FILES:
        check_file("export", exported / f"{Path(name).stem}.jpg", name)

    look_around("One", FILES)
    compare(FILES)
    make_album(FILES)
    program.click_row("trip.zip", double=True)
    program.row(MEMBERS[0])
    look_around("trip", MEMBERS)  # who wants to export them copies them out first
    program.keys("BackSpace")
    program.row("trip.zip")
    show_elsewhere(pictures, FILES)
