"""Finds pictures on the map and gives them places: by dropping, by dragging a marker and by the middle of the map. Other
programs read the positions, in each quarter of the world; a camera file stays as it is, and gets a sidecar. The streets
come from a server that is asked by its rules."""
import json
import subprocess
import sys
import time
from pathlib import Path

from drive import Desktop, make_pictures, wait_for
from map_servers import MapServer

PLACES = {"Paris.jpg": (48.8584, 2.2945), "Nuuk.jpg": (64.1766, -51.7358), "Rio.jpg": (-22.9519, -43.2105),
          "Sydney.jpg": (-33.8568, 151.2153)}
BLANK = [f"Blank {i} #%'.jpg" for i in range(len(PLACES))]


def take(folder):
    photos = make_pictures(folder, len(PLACES) + len(BLANK) + 1, size="300x200")
    for photo, (name, (latitude, longitude)) in zip(photos, PLACES.items()):
        subprocess.run(["exiftool", "-q", "-overwrite_original", f"-GPSLatitude={latitude}", f"-GPSLatitudeRef={latitude}",
                        f"-GPSLongitude={longitude}", f"-GPSLongitudeRef={longitude}", f"-XMP-exif:GPSLatitude={latitude}",
                        f"-XMP-exif:GPSLongitude={longitude}", photo], check=True)
        photo.rename(folder / name)
    for photo, name in zip(photos[len(PLACES):], BLANK):
        photo.rename(folder / name)
    photos[-1].rename(folder / "Pair.jpg")
    subprocess.run([Path(__file__).parents[2] / "tools/make-camera-file", "xc:#c03030", folder / "Pair.dng", "--size=900x600"], check=True)


def read(*files):
    """The positions in these files, as another program finds them; None where there is none."""
    text = subprocess.run(["exiftool", "-n", "-j", "-GPSPosition", "-XMP-exif:GPSLatitude", *files], capture_output=True, text=True).stdout
    return [tuple(map(float, str(facts["GPSPosition"]).split())) if "GPSPosition" in facts else None for facts in json.loads(text or "[]")]


def pixels(file):
    return subprocess.run(["convert", file, "rgb:-"], capture_output=True, check=True).stdout


def main(build):
    server = MapServer()
    with Desktop(build) as desktop:
        server.tell(desktop)
        folder = desktop.home / "Pictures" / "World"
        take(folder)
        camera_file = (folder / "Pair.dng").read_bytes()
        before = {name: pixels(folder / name) for name in [*PLACES, *BLANK]}

        def marker(name):
            found = []

            def is_there():
                found[:] = [place for place in program.rows(name) if place["class"] == "CGeoTagMap"]
                return found
            wait_for(is_there, f"the marker of {name}")
            return found[0]

        def world():
            return next(place for place in program.places("Map") if place["class"] == "CGeoTagMap")

        def shows_streets():
            place = next((place for place in program.places("Map") if place["class"] == "CGeoTagMap"), None)
            return place and desktop.colour_at(place["x"] - place["width"] // 2 + 30, place["y"] - place["height"] // 2 + 90) == "#C87828"

        program = desktop.start("MirellDesk", folder)
        program.row("Rio.jpg")
        program.wait_idle()
        assert not server.agents  # the map isn't open yet
        program.menu("View", "Panes", "Map")
        wait_for(shows_streets, "streets")
        assert all("MirellDesk" in agent for agent in server.agents), server.agents
        for name in PLACES:
            marker(name)

        # Pictures without a place are dropped beside those that have one, one in each quarter of the world.
        for name, beside in zip(BLANK, PLACES):
            target = marker(beside) | {}
            target["x"] += 14
            program.drag(program.row(name), target, lambda: [place for place in program.rows(name) if place["class"] == "CGeoTagMap"])
        assert read(*(folder / name for name in BLANK)) == [None] * len(BLANK)  # so far it is only a wish
        program.find("4 pictures have a new place")
        program.click("Save")
        program.wait_idle()
        wait_for(lambda: None not in read(*(folder / name for name in BLANK)), "positions in the files")
        for (latitude, longitude), place in zip(PLACES.values(), read(*(folder / name for name in BLANK))):
            assert abs(place[0] - latitude) < 8 and 0 < place[1] - longitude < 30, (latitude, longitude, place)

        # A camera file and its JPEG, together.
        program.click_row("Pair.jpg")
        program.xdo("keydown", "ctrl")
        program.click_row("Pair.dng")
        program.xdo("keyup", "ctrl")
        program.wait_idle()
        program.menu("Tools", "Metadata", "Places", "Place in the middle of the map")
        program.find("2 pictures have a new place")
        program.click("Save")
        wait_for(lambda: (folder / "Pair.xmp").exists(), "the sidecar of the camera file")
        program.wait_idle()
        one, other = read(folder / "Pair.jpg"), read(folder / "Pair.xmp")
        assert one[0] and max(abs(a - b) for a, b in zip(one[0], other[0])) < 1e-6, (one, other)
        assert (folder / "Pair.dng").read_bytes() == camera_file

        # Another place by dragging the marker: first put back, then saved.
        start = marker("Sydney.jpg")
        target = start | {"x": start["x"] - 60, "y": start["y"] - 40}
        program.drag(start, target, lambda: program.places("One picture has a new place") or program.places("2 pictures have a new place"))
        program.click("Put back")
        wait_for(lambda: abs(marker("Sydney.jpg")["x"] - start["x"]) < 3, "the marker in its old place")

        # What isn't saved outlives a refresh; before another folder is shown, the program asks.
        start = marker("Nuuk.jpg")
        program.drag(start, start | {"x": start["x"] + 60}, lambda: program.places("2 pictures have a new place"))
        program.keys("F5")
        program.wait_idle()
        assert program.places("2 pictures have a new place")
        program.click_row("Pictures")
        program.click("Don't save")
        program.wait_idle()
        program.keys("alt+Left")
        marker("Nuuk.jpg")
        program.wait_idle()
        assert not program.places("2 pictures have a new place")
        assert max(abs(a - b) for a, b in zip(read(folder / "Nuuk.jpg")[0], PLACES["Nuuk.jpg"])) < 1e-4

        # The card of a marker; what is removed is removed wherever the file says it.
        program.click_at(marker("Paris.jpg"))
        program.find("1 of 2")
        program.click("Next picture here")
        program.click("Remove its place")
        program.click("Remove")
        program.wait_idle()
        wait_for(lambda: read(folder / "Paris.jpg") == [None], "a file without a place")
        program.click_row("Pair.dng")
        program.wait_idle()
        program.menu("Tools", "Metadata", "Places", "Remove the place…")
        program.click("Remove")
        wait_for(lambda: not (folder / "Pair.xmp").exists() or read(folder / "Pair.xmp") == [None], "a sidecar without a place")
        program.wait_idle()
        program.menu("Tools", "Metadata", "Places", "Place in the middle of the map")  # at once: it has none any more
        program.find("One picture has a new place")
        program.click("Put back")
        program.wait_idle()
        assert (folder / "Pair.dng").read_bytes() == camera_file
        for name in before:
            assert pixels(folder / name) == before[name], name

        # A double click selects what stands there; the small sign on a thumbnail leads back.
        program.click_at(marker("Rio.jpg"), double=True)
        program.wait_idle()
        program.keys("ctrl+c")
        wait_for(lambda: "Rio.jpg" in desktop.run("xclip", "-o", "-selection", "clipboard"), "the selected file on the clipboard")
        program.close()

        # Nothing is asked twice, and a server that has enough is left alone.
        def look_again():
            """Answers how many tiles it asked for, and stays open when there were none."""
            nonlocal program
            known = len(server.agents)
            program = desktop.start("MirellDesk", folder)
            wait_for(shows_streets, "streets")
            program.wait_idle()
            time.sleep(2)
            if len(server.agents) == known:
                return 0
            program.close()
            return len(server.agents) - known
        assert not look_again() or not look_again() or not look_again(), "it asks for the same tiles again and again"
        server.status = 429
        for _ in range(4):
            program.click("Look closer")
        wait_for(lambda: "(429)" in world()["description"], "a quiet line")
        asked = len(server.agents)
        for _ in range(3):
            program.click("Show more of the world")
            program.click("Look closer")
        assert len(server.agents) <= asked + 2, "it goes on asking"

        # In View the map follows the current picture.
        program.click_row("Sydney.jpg", double=True)
        program.wait_title("Sydney.jpg")
        program.menu("Window", "Map")
        place = marker("Sydney.jpg")
        program.drag(place, place | {"x": place["x"] + 40, "y": place["y"] - 30}, lambda: program.places("2 pictures have a new place"))
        program.click("Save")
        wait_for(lambda: abs(read(folder / "Sydney.jpg")[0][1] - PLACES["Sydney.jpg"][1]) > 1e-3, "another place")
        program.wait_idle()

        # What isn't saved yet is asked about at the end.
        saved = read(folder / "Sydney.jpg")
        place = marker("Sydney.jpg")
        program.drag(place, place | {"x": place["x"] - 50}, lambda: program.places("2 pictures have a new place"))
        program.keys("ctrl+q")
        program.find("Don't save")
        program.keys("Return")
        assert program.process.wait(30) == 0
        assert read(folder / "Sydney.jpg") != saved

        # Who ends the session isn't asked, whether the program or its display goes first.
        for end in (lambda: program.process.terminate(), lambda: desktop.server.terminate()):
            saved = read(folder / "Nuuk.jpg")
            program = desktop.start("MirellDesk", folder)
            place = marker("Nuuk.jpg")
            program.wait_idle()
            program.drag(place, place | {"y": place["y"] + 40}, lambda: program.places("2 pictures have a new place"))
            end()
            program.process.wait(60)
            assert read(folder / "Nuuk.jpg") != saved


main(sys.argv[1])
