"""In View a person names the faces of a picture, answers suggestions, draws a face, and finds all names in the file."""
import json
import sqlite3
import subprocess
import sys

from drive import Desktop, wait_for


def suggest_only(desktop):
    """Faces that look alike get suggestions, however alike they are."""
    with sqlite3.connect(desktop.home / ".config/Orv Systems/Settings.db") as settings:
        key, = settings.execute("SELECT id FROM key WHERE path = ?", (r"Software\Orv Systems\Mirell Hemlar\250",)).fetchone()
        for name, value in ("ThresholdDefault", 1), ("ThresholdDefaultSuggestionRange", 4500):
            settings.execute("INSERT INTO value VALUES(?, ?, ?, 4, ?)", (key, name.lower(), name, value.to_bytes(4, "little")))


def names_in(file):
    found = json.loads(subprocess.run(["exiftool", "-j", "-RegionName", file], check=True, capture_output=True).stdout)[0]
    names = found.get("RegionName", [])
    return sorted(names if isinstance(names, list) else [names])


with Desktop(sys.argv[1]) as desktop:
    folder = desktop.home / "Pictures/Party"
    folder.mkdir(parents=True)
    sample = desktop.build / "test-data/faces/sample1.jpg"
    subprocess.run(["convert", sample, "-resize", "1500x", folder / "First.jpg"], check=True)
    subprocess.run(["convert", sample, "-flop", folder / "Second.jpg"], check=True)
    desktop.start("MirellDesk", desktop.home).wait_idle()
    desktop.programs[0].close()
    suggest_only(desktop)

    program = desktop.start("MirellDesk", folder / "First.jpg")
    program.wait_title("First.jpg")
    program.wait_idle()

    def rows(count):
        wait_for(lambda: len(program.places("FaceRow")) == count, f"{count} faces", 60)

    # From name to name with Tab, from the left to the right. The list that offers "Berta" closes again.
    program.keys("shift+f", "shift+n")
    rows(3)
    program.keys("shift+n")
    for name, end in ("Anna Berg", "Tab"), ("Berta", "Tab"), ("Beata", "Return"):
        program.type(name)
        program.keys(end)

    # The next picture shows the same three the other way round.
    program.keys("Next")
    program.wait_title("Second.jpg")
    for open_questions, answer in (3, "Yes, this is the person"), (2, "No, this is somebody else"), (1, None):
        wait_for(lambda: len(program.places("Yes, this is the person")) == open_questions, f"{open_questions} suggestions", 60)
        if answer:  # to the topmost
            program.click_at(min(program.places(answer), key=lambda place: place["y"]))

    # Who goes on at once after drawing a face finds it again.
    program.keys("shift+d")
    picture = program.find("Picture")
    corner = {"x": picture["x"] + 200, "y": picture["y"] + 150}
    program.drag_once(corner, {"x": corner["x"] + 100, "y": corner["y"] + 120}, None)
    program.keys("Prior")
    program.wait_title("First.jpg")
    rows(3)
    program.keys("Next")
    program.wait_title("Second.jpg")
    rows(4)
    program.click_at({"x": corner["x"] + 50, "y": corner["y"] + 138})
    program.find("FaceName")
    program.type("ber")
    program.keys("Down", "Down", "Return")

    # The names go along when the picture is turned. Neither the open suggestion nor the wrong one is written.
    program.keys("ctrl+bracketright")
    program.find("1280 × 1920, 24 bit, JPG")
    program.wait_idle()
    program.menu("Tools", "Faces", "Write the names into the files")
    wait_for(lambda: names_in(folder / "Second.jpg") == ["Beata", "Berta"], "the names in the file")
    program.close()
