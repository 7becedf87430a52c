"""What a photographer typed goes into the files and their sidecars, and a new catalog gets all of it back from there."""
import json
import shutil
import subprocess
import sys
from pathlib import Path

from drive import Desktop, make_pictures, wait_for

TOOLS = Path(__file__).parents[2] / "tools"


def tags(path):
    answer = subprocess.run(["exiftool", "-j", "-G1", "-struct", path], capture_output=True, text=True, check=True).stdout
    changing = ("System:", "File:", "ExifTool:", "Composite:", "SourceFile", "XMP-x:")
    return {name: value for name, value in json.loads(answer)[0].items() if not name.startswith(changing)}


def own(path):
    """The program's own values, by name."""
    return {name.split(":")[1].lower(): str(value) for name, value in tags(path).items() if name.startswith("XMP-")}


def describe(program, name):
    program.click_row(name)
    program.menu("Edit", "Rating", "4 stars")
    program.menu("Edit", "Label", "Red")
    program.menu("Edit", "Category", "Places")
    program.menu("Edit", "Keyword", "Lake")
    program.wait_idle()


with Desktop(sys.argv[1]) as desktop:
    trip = desktop.home / "Pictures/Trip"
    photo, locked, other = make_pictures(trip, 3)
    camera = trip / "camera.dng"
    subprocess.run([TOOLS / "make-camera-file", photo, camera, "--size=600x400"], check=True)
    subprocess.run(["exiftool", "-q", "-overwrite_original", "-Artist=Ann", "-IPTC:Headline=Trip", "-XMP-dc:Title=Day one",
                    "-XMP-photoshop:City=Bergen", "-GPSLatitude=60.4", "-GPSLatitudeRef=N", photo], check=True)
    before, untouched = tags(photo), camera.read_bytes()

    program = desktop.start("MirellDesk", trip)
    program.wait_idle()
    program.click("Catalog")
    program.click_row("Keywords", button=3)
    program.click("New keyword…")
    program.wait_title("New keyword")
    program.type("Lake")
    program.keys("Return")
    program.row("Lake")
    for name in (photo.name, camera.name, locked.name):
        describe(program, name)
    locked.chmod(0o444)

    # All that waits. The write-protected one is named, and goes on waiting.
    program.menu("Tools", "Metadata", "In the files", "Write all into files…")
    program.wait_title("Write into the files")
    program.click("Write")
    program.click("Close")
    program.wait_title("Trip")
    program.wait_idle()

    for path in (photo, camera.with_suffix(".xmp")):
        said = own(path)
        assert {"rating": "4", "label": "Red", "categories": "Places", "keywords": "['Lake']"}.items() <= said.items(), said
    after = tags(photo)
    assert before.items() <= after.items(), {name: (value, after.get(name)) for name, value in before.items() if after.get(name) != value}
    assert camera.read_bytes() == untouched
    assert "rating" not in own(locked)
    program.close()

    # The catalog is lost.
    catalogs = {table.parent for table in desktop.home.rglob("*.dbf")}
    assert catalogs
    for folder in catalogs:
        shutil.rmtree(folder)
    program = desktop.start("MirellDesk", trip)
    program.wait_idle()
    program.menu("View", "Show only", "Rating", "4 stars")
    wait_for(lambda: not program.rows(other.name) and not program.rows(locked.name), "only what has four stars")
    program.row(photo.name)
    program.row(camera.name)
    program.menu("View", "Show only", "Category", "Places")
    program.wait_idle()
    program.row(photo.name)
    program.row(camera.name)
    program.click("Catalog")
    program.click_row("Lake")
    program.row(photo.name)
    program.row(camera.name)

    # What a camera file's sidecar said goes from the catalog, too, though the file itself stays as it is.
    program.click_row(camera.name)
    program.menu("Tools", "Metadata", "In the files", "Remove metadata…")
    program.wait_title("Remove metadata")
    program.click("Remove")
    program.wait_title("MirellDesk")
    program.click("Remove")
    program.click("Close")
    wait_for(lambda: not program.rows(camera.name), "the camera file without its keyword")
    assert not own(camera) and not camera.with_suffix(".xmp").exists()
