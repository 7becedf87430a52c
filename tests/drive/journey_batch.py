"""Many pictures at once: converted, resized and exported, with presets that outlast a restart; whatever goes wrong, none is lost."""
import os
import subprocess
import sys
from pathlib import Path

from drive import Desktop, copy_photos, make_pictures, wait_for

TOOLS = Path(__file__).resolve().parents[2] / "tools"


def convert(*arguments):
    subprocess.run(["convert", *map(str, arguments)], check=True)


def facts(path, what="%wx%h"):
    return subprocess.run(["identify", "-format", what + ",", path], capture_output=True, text=True).stdout.split(",")[:-1]


def choose(program, *names):
    program.click_row(names[0])
    for name in names[1:]:
        program.xdo("keydown", "ctrl")
        program.click_row(name)
        program.xdo("keyup", "ctrl")


def close_log(program, title):
    wait_for(lambda: program.title() == title and program.places("Save log…"), f"the log of “{title}”")
    program.click("Close")
    program.wait_idle()


with Desktop(sys.argv[1], locale="en_GB.UTF-8") as desktop:
    summer = desktop.home / "Pictures/Summer"
    photos = copy_photos(summer, "photo1.jpg", "photo2.jpg")
    convert("-size", "300x200", "xc:none", "-fill", "red", "-draw", "circle 100,100 100,50", summer / "a.png")
    convert("-size", "300x200", "xc:green", summer / "a.tif")
    convert("-size", "200x100", "xc:red", "xc:green", "xc:blue", summer / "pages.tif")
    (summer / "damaged.png").write_bytes((summer / "a.png").read_bytes()[:300])
    subprocess.run([TOOLS / "make-camera-file", photos[0], summer / "raw.dng", "--size=600x400"], check=True)
    (summer / "raw.xmp").write_text("<x:xmpmeta xmlns:x='adobe:ns:meta/'/>")
    (summer / "[Originals]").mkdir()
    (summer / "[Originals]/photo2.jpg").write_bytes(photos[0].read_bytes())
    before = {path: path.read_bytes() for path in summer.rglob("*") if path.is_file()}

    program = desktop.start("MirellDesk", summer)
    program.wait_idle()

    # Two pictures of one name, one with pages, a camera file and a damaged one become JPEG files.
    choose(program, "a.png", "a.tif", "damaged.png", "pages.tif", "raw.dng")
    program.menu("Tools", "Convert format…")
    program.wait_title("Convert 5 pictures")
    desktop.shot(os.environ["SHOTS"] + "/convert.png") if os.environ.get("SHOTS") else None
    program.click("Convert")
    program.find("Save log…")
    desktop.shot(os.environ["SHOTS"] + "/log.png") if os.environ.get("SHOTS") else None
    close_log(program, "Convert file format")
    names = {path.name for path in summer.iterdir()} - {path.name for path in before}
    assert names == {"[Originals]", "a.jpg", "a_2.jpg", "pages_p1.jpg", "pages_p2.jpg", "pages_p3.jpg", "raw.jpg"}, names

    # Resizing changes the files themselves when that is wanted, and keeps what they were.
    choose(program, "photo1.jpg", "photo2.jpg", "raw.dng")
    program.menu("Tools", "Resize…")
    program.wait_title("Resize 2 pictures")
    program.click("Resize to")
    program.click_row("Long edge")
    program.keys("Tab", "ctrl+a")
    program.type("300")
    program.click("Options…")
    program.wait_title("Resize options")
    desktop.shot(os.environ["SHOTS"] + "/resize-options.png") if os.environ.get("SHOTS") else None
    program.click("Change the files themselves")
    program.click("Apply")
    program.wait_title("Resize 2 pictures")
    desktop.shot(os.environ["SHOTS"] + "/resize.png") if os.environ.get("SHOTS") else None
    program.click("Resize")
    program.find("Pictures of this format can't be saved")
    close_log(program, "Resize")
    for photo in photos:
        assert facts(photo) == ["300x225"], facts(photo)
    assert (summer / "[Originals]/photo1.jpg").read_bytes() == before[photos[0]]
    assert (summer / "[Originals]/photo2.jpg").read_bytes() == before[summer / "[Originals]/photo2.jpg"]

    # Every ticked preset of an export makes its copy.
    def export_window():
        program.click_row("photo1.jpg")
        program.menu("File", "Export…")
        program.wait_title("Export 1 picture")

    export_window()
    program.click("Save as new preset")
    program.wait_title("Save as new preset")
    program.type("Small")
    program.keys("Return")
    program.wait_title("Export 1 picture")
    program.click("In a subfolder:")
    program.keys("Tab")
    program.type("web")
    program.click("Save preset")
    desktop.shot(os.environ["SHOTS"] + "/export.png") if os.environ.get("SHOTS") else None
    program.click("Export")
    wait_for((summer / "web/photo1.jpg").exists, "the copy in the subfolder")
    wait_for((summer / "photo1_1.jpg").exists, "the copy beside the picture")
    program.wait_idle()
    told = subprocess.run(["exiftool", "-s3", "-XResolution", "-Keywords", summer / "web/photo1.jpg"], capture_output=True, text=True)
    assert told.stdout.split() == ["240", "Trip"], told.stdout

    # What hasn't been asked for is as it was.
    for path, content in before.items():
        assert path in photos or path.read_bytes() == content, path

    # Presets and last values are there after a restart.
    assert program.close() < 3
    program = desktop.start("MirellDesk", summer)
    program.wait_idle()
    export_window()
    program.click("Export")
    wait_for((summer / "web/photo1_1.jpg").exists, "the same export again")
    program.wait_idle()

    # A preset works from the menu, without its window; in View it takes the picture that is shown.
    program.click_row("a.png")
    program.menu("Tools", "Resize…")
    program.wait_title("Resize 1 picture")
    program.click("Length")  # what was used last is still there
    program.keys("ctrl+a")
    program.type("150")
    program.click("Save preset")
    program.type("Web")
    program.keys("Return")
    program.wait_idle()
    program.click("Cancel")
    program.click_row("photo2.jpg", double=True)
    program.wait_idle()
    program.menu("Tools", "Batch presets", "Resize", "Web")
    close_log(program, "Resize")
    assert facts(photos[1]) == ["150x113"], facts(photos[1])
    program.keys("Escape")
    program.wait_idle()

    # The program dies while it moves originals to the trash: each picture is whole, here or there.
    many = desktop.home / "Pictures/Many"
    make_pictures(many, 60, size="1500x1000")
    program.close()
    program = desktop.start("MirellDesk", many)
    program.row("IMG_001.jpg")
    program.wait_idle()
    program.keys("ctrl+a")
    program.menu("Tools", "Convert format…")
    program.wait_title("Convert 60 pictures")
    program.click("Format")
    program.click_row("PNG - PNG")
    program.click("Move the originals to the trash afterwards")
    program.click("Convert")
    wait_for(lambda: len(list(many.glob("*.png"))) > 5, "the first files")
    program.kill()
    for number in range(1, 61):
        found = [path for path in many.glob(f"IMG_{number:03}.*") if facts(path) == ["1500x1000"]]
        assert found, f"picture {number} is gone"
    program = desktop.start("MirellDesk", many)
    program.wait_idle()
    program.keys("Escape")

    # A full disk ends a run with one message. No half file is left, and no original goes.
    shelf = desktop.home / "Pictures/Shelf"
    shelf.mkdir()
    if os.geteuid() == 0:
        subprocess.run(["mount", "-t", "tmpfs", "-o", "size=400k", "none", shelf], check=True)
        try:
            for number in range(4):
                convert("-size", "200x200", "-seed", number, "plasma:", "-depth", "8", shelf / f"{number}.png")
            program.keys("alt+Up")
            program.click_row("Shelf", double=True)
            program.row("3.png")
            program.keys("ctrl+a")
            program.menu("Tools", "Convert format…")
            program.wait_title("Convert 4 pictures")
            program.click("Format")
            program.click_row("BMP - BMP")
            program.click("Convert")
            program.find("OK")
            program.keys("Return")
            close_log(program, "Convert file format")
            assert all((shelf / f"{number}.png").exists() for number in range(4))
            assert not [path for path in shelf.rglob("*") if path.is_file() and not facts(path)]
        finally:
            program.close()
            subprocess.run(["umount", "-l", shelf], check=True)

        # So does a drive that is taken away. Nothing goes to the disk below it, and every picture is whole, here or there.
        drive = desktop.home / "Drive"
        drive.mkdir()
        subprocess.run(["mount", "-t", "tmpfs", "none", drive], check=True)
        subprocess.run(["mount", "--bind", drive, shelf], check=True)
        try:
            make_pictures(shelf, 200, size="1500x1000")
            program = desktop.start("MirellDesk", shelf)
            program.row("IMG_001.jpg")
            program.wait_idle()
            program.keys("ctrl+a")
            program.menu("Tools", "Convert format…")
            program.wait_title("Convert 200 pictures")
            program.click("Format")
            program.click_row("PNG - PNG")
            if not program.find("Move the originals to the trash afterwards").get("checked"):
                program.click("Move the originals to the trash afterwards")
            program.click("Convert")
            wait_for(lambda: len(list(drive.glob("*.png"))) > 5, "the first files")
            subprocess.run(["umount", "-l", shelf], check=True)
            program.find("OK")
            desktop.shot(os.environ["SHOTS"] + "/lost-drive.png") if os.environ.get("SHOTS") else None
            program.keys("Return")
            close_log(program, "Convert file format")
            assert not list(shelf.iterdir()), "new files lie below the drive's place"
            for number in range(1, 201):
                assert [path for path in drive.glob(f"IMG_{number:03}.*") if facts(path) == ["1500x1000"]], f"picture {number} is gone"
        finally:
            program.close()
            subprocess.run(["umount", "-l", drive], check=True)
    else:
        program.close()
