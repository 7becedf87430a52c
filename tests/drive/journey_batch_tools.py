"""Many pictures are described, dated, turned, exposed and converted; other programs read the results back."""
import struct
import subprocess
import sys
from datetime import datetime, timezone
from pathlib import Path

from drive import Desktop, copy_photos, wait_for


def run(*command):
    return subprocess.run([str(part) for part in command], check=True, capture_output=True, text=True).stdout.strip()


def tell(path, *tags):
    return run("exiftool", "-s3", "-d", "%Y-%m-%d %H:%M:%S", *(f"-{tag}" for tag in tags), path).splitlines()


def signature(path):
    return run("convert", path, "-auto-orient", "-format", "%wx%h %#", "info:")


def old_canon_file(path, taken):
    """What it says about itself, and an empty sensor. Its date is the camera's clock, without a zone."""
    def heap(*records):
        data, table = b"", struct.pack("<H", len(records))
        for kind, value in records:
            table += struct.pack("<HII", kind, len(value), len(data))
            data += value
        return data + table + struct.pack("<I", len(data))
    clock = int(taken.replace(tzinfo=timezone.utc).timestamp())
    path.write_bytes(b"II\x1a\0\0\0HEAPCCDR".ljust(26, b"\0") + heap(
        (0x180e, struct.pack("<III", clock, 0, 0)), (0x1031, struct.pack("<9H", 18, 2376, 1728, 1, 1, 52, 6, 2323, 1709)),
        (0x2807, heap((0x080a, b"Canon\0Canon PowerShot G2\0"))), (0x2005, bytes(40000))))


def start(program, button):
    """Presses the tool's button, and closes the log that follows."""
    program.click(button)
    program.wait_focus("CBatchProcessFinishLog")
    program.click("Close")
    program.wait_title("Trip")


with Desktop(sys.argv[1], zone="Europe/Berlin") as desktop:
    trip = desktop.home / "Pictures/Trip"
    first, second, third = copy_photos(trip, "IMG_001.jpg", "IMG_002.jpg", "IMG_003.jpg")
    for hour, picture in enumerate((first, second, third), 10):
        run("exiftool", "-q", "-overwrite_original", f"-DateTimeOriginal=2024:07:01 {hour}:00:00", "-IPTC:Headline=Lake", picture)
    run("exiftool", "-q", "-overwrite_original", "-Orientation#=6", second)
    raw = trip / "camera.dng"
    run("convert", "-size", "64x48", "plasma:", trip / "camera.tif")
    run("exiftool", "-q", "-overwrite_original", "-DNGVersion=1.4.0.0", trip / "camera.tif")
    (trip / "camera.tif").rename(raw)
    old = trip / "old.CRW"
    old_canon_file(old, datetime(2024, 7, 1, 13))
    damaged = trip / "worn.dng"
    run(Path(__file__).parents[2] / "tools/make-camera-file", first, damaged, "--size=300x200")
    run("exiftool", "-q", "-overwrite_original", "-Make=Canon", "-DateTimeOriginal=2024:07:01 13:00:00", damaged)
    damaged.write_bytes(b"II+" + damaged.read_bytes()[3:])  # only who reads the sensor still takes it
    raw_bytes, pixels = raw.read_bytes(), signature(first)
    program = desktop.start("MirellDesk", trip)

    # Texts with stars and numbers, a keyword, and a template that is there again after a restart.
    program.click_row("IMG_001.jpg")
    program.keys("ctrl+a")
    program.menu("Tools", "Metadata", "Metadata…")
    program.wait_title("Metadata")
    program.click("IPTC")
    program.click("Headline")
    program.keys("End")
    program.type(" in summer ##")
    program.click("Keywords")
    program.find("Supplemental categories")
    program.click("Catalog")
    program.click("Caption")
    program.keys("ctrl+a")
    program.type("Trip #")
    program.click("Save preset")
    program.type("Summer")
    program.keys("Return")
    start(program, "Apply")
    assert tell(second, "IPTC:Headline") == ["Lake in summer 03"]
    assert raw.read_bytes() == raw_bytes and signature(first) == pixels
    assert "in summer" in tell(raw.with_suffix(".xmp"), "Headline")[0]

    # The camera's clock was an hour slow.
    program.menu("Tools", "Adjust dates…")
    program.wait_title("Adjust dates")
    program.click("Dates in the EXIF data")
    program.click("Next")
    program.click("Choose how the new date is found.")
    program.keys("End", "Return")
    start(program, "Adjust dates")
    assert tell(first, "DateTimeOriginal", "CreateDate") == ["2024-07-01 11:00:00"] * 2, tell(first, "DateTimeOriginal", "CreateDate")
    for canon in (old, damaged):
        assert tell(canon.with_suffix(".xmp"), "DateTimeOriginal") == ["2024-07-01 14:00:00"], canon

    # All are turned, also the one that stands on its side.
    for picture in (first, second):
        (trip.parent / picture.name).write_bytes(picture.read_bytes())
    raw.unlink()
    old.unlink()
    damaged.unlink()
    program.click_row("IMG_001.jpg")
    program.keys("ctrl+a")
    program.menu("Tools", "Rotate and flip…")
    program.wait_title("Rotate and flip")
    program.click("Turn right")
    start(program, "Apply")
    for picture in (first, second):
        before = trip.parent / picture.name
        run("mogrify", "-auto-orient", "-rotate", "90", before)
        assert float(run("convert", before, picture, "-auto-orient", "-metric", "RMSE", "-format", "%[distortion]", "-compare", "info:")) < 0.02

    # Brighter copies beside the pictures, and one in other colours.
    program.menu("Tools", "Exposure…")
    program.wait_title("Exposure")
    program.find("Brightness")
    program.click_at(next(place for place in program.places("Brightness") if "Slider" in place["class"]))  # and not its number
    program.wait_focus("CMirellFancySlider")
    program.keys("End")
    start(program, "Apply")
    brightness = [float(run("convert", picture, "-format", "%[fx:mean]", "info:")) for picture in (first, trip / "IMG_001_exposure.jpg")]
    assert brightness[1] > brightness[0] + 0.1, brightness

    program.click_row("IMG_003.jpg")
    program.menu("Tools", "Colour profile…")
    program.wait_title("Colour profile")
    program.click("Convert to")
    program.type("ColorMatch RGB")
    program.keys("Return")
    start(program, "Convert")
    converted = trip / "IMG_003_converted.jpg"
    assert "ColorMatch RGB" in tell(converted, "ProfileDescription")[0], tell(converted, "ProfileDescription")
    assert tell(converted, "IPTC:Headline") == tell(third, "IPTC:Headline")

    # The template is there again after a restart.
    program.close()
    program = desktop.start("MirellDesk", trip)
    program.click_row("IMG_001.jpg")
    program.menu("Tools", "Metadata", "Metadata…")
    program.wait_title("Metadata")
    program.click("Preset")
    program.keys("Home", "Return")
    wait_for(lambda: any(place["text"] == "Trip #" for place in program.places("Caption")), "the template's caption")
    program.keys("Escape")
    program.wait_title("Trip")
    program.close()
