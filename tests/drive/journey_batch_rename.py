"""Rules and presets rename many files, and a killed program finishes at its next start what it had begun."""
import shutil
import subprocess
import sys
from pathlib import Path

from drive import Desktop, copy_photos, make_pictures, wait_for

COUNT = 1200  # enough to be killed amid them


def names(folder):
    return {path.name for path in folder.iterdir() if path.is_file()}


def rename(program, count, template):
    """Opens the dialog for all, and types the template."""
    program.wait_idle()
    program.keys("ctrl+a", "F2")
    program.wait_title(f"Rename {count:,} files")
    program.keys("ctrl+a")
    program.type(template)


with Desktop(sys.argv[1]) as desktop:
    pictures = desktop.home / "Pictures"
    walk, many = pictures / "Walk", pictures / "Many"
    photos = copy_photos(walk, "IMG_001.jpg", "IMG_002.jpg", "IMG_003.jpg")
    subprocess.run(["mogrify", "-resize", "25%", *photos], check=True)
    shutil.copy(walk / "IMG_002.jpg", walk / "IMG_002.CR2")  # a pair
    (walk / "IMG_002.xmp").write_text("sidecar of 2")
    best = desktop.home / ".local/share/Orv Systems/Favorites/Best pictures"
    best.mkdir(parents=True)
    (best / "IMG_001.jpg").symlink_to(walk / "IMG_001.jpg")

    program = desktop.start("MirellDesk", walk)
    program.click_row("IMG_003.jpg")
    program.keys("ctrl+4")
    rename(program, 4, "Lake ##")
    program.click_row("Change case")
    program.click("Name")
    program.keys("Down", "Down", "Return")
    program.click("Save preset")
    program.wait_title("Save preset")
    program.type("Lakes")
    program.keys("Return")
    program.wait_title("Rename 4 files")
    program.keys("Escape")
    assert "IMG_001.jpg" in names(walk)  # nothing happens before it is agreed to
    program.close()

    # The preset outlives the program, and runs from the menu.
    program = desktop.start("MirellDesk", walk)
    program.wait_idle()
    program.click_row("IMG_001.jpg")
    program.keys("ctrl+a")
    program.menu("Tools", "Batch presets", "Rename", "Lakes")
    program.find("Save log…")
    program.click("Close")
    assert names(walk) == {"LAKE 01.jpg", "LAKE 02.jpg", "LAKE 02.CR2", "LAKE 02.xmp", "LAKE 03.jpg"}
    assert names(best) == {"LAKE 01.jpg"}  # the favourite has followed
    program.wait_idle()
    program.menu("View", "Show only", "Rating", "4 stars")
    wait_for(lambda: not program.rows("LAKE 01.jpg"), "the unrated pictures to go")
    program.row("LAKE 03.jpg")
    program.menu("View", "Show only", "All")
    program.close()

    # Every picture takes the name of the one opposite, and the program is killed.
    many.mkdir()
    (many / "[Originals]").mkdir()
    small = make_pictures(desktop.home / "small", 1, size="60x40")[0].read_bytes()
    for number in range(1, COUNT + 1):
        name = f"{number:04}.jpg"
        picture = small + b" " * number + name.encode()  # of one size and moment, pictures are taken for one another
        (many / name).write_bytes(picture)
        if number % 10 == 0:
            (many / f"{name}.xmp").write_text(name)
            (many / "[Originals]" / name).write_bytes(picture)
    program = desktop.start("MirellDesk", many)
    program.wait_idle(120)
    program.click_row("0001.jpg")
    program.keys("ctrl+3")
    program.wait_idle()
    program.menu("View", "Sort by", "Descending")
    wait_for(lambda: program.keys("Home") or program.rows(f"{COUNT:04}.jpg"), "the list to be turned round")
    rename(program, COUNT, "####")
    program.keys("Return")
    with program.stopped_when(lambda: any("being renamed" in name for name in names(many)), "names to change"):
        program.kill()
    assert names(many) != {path.name for path in (many / "[Originals]").iterdir()}

    program = desktop.start("MirellDesk", many)
    program.wait_notice("have their new names now")
    for number in range(1, COUNT + 1):
        was, now = f"{number:04}.jpg", f"{COUNT + 1 - number:04}.jpg"
        assert (many / now).read_bytes().endswith(was.encode()), now
        if number % 10 == 0:
            assert (many / f"{now}.xmp").read_text() == was, now
            assert (many / "[Originals]" / now).read_bytes().endswith(was.encode()), now
    assert len(names(many)) == COUNT + COUNT // 10
    program.wait_idle(120)
    program.menu("View", "Show only", "Rating", "3 stars")
    wait_for(lambda: not program.rows("0001.jpg"), "the unrated pictures to go")
    program.row(f"{COUNT:04}.jpg")
    program.menu("View", "Show only", "All")
    program.close()

    # A camera file that waits to be developed when the program is killed is developed by the next one.
    desktop.run(desktop.build / "bin/regedit", "set", r"User\Software\Orv Systems\Mirell Hemlar\250", "AlwaysGenerateRIPs", "number", "0")
    camera = pictures / "Camera/1.dng"
    camera.parent.mkdir()
    subprocess.run([Path(__file__).parents[2] / "tools/make-camera-file", walk / "LAKE 01.jpg", camera, "--size", "1200x800"], check=True)
    program = desktop.start("MirellDesk", camera.parent)
    program.click_row("1.dng")
    program.keys("ctrl+alt+d")
    program.find("Temperature")
    program.click("Geometry")
    program.click("Turn right")
    program.keys("ctrl+s")
    program.wait_notice("is saved")
    waiting = desktop.home / ".local/share/Orv Systems/Catalogs/250Hemlar/Default/Pictures to develop.json"
    wait_for(waiting.exists, "the picture to be noted")
    developed = camera.parent / "[Developed]/1.dng.jpg"
    assert not developed.exists()  # not while somebody works in Develop
    program.kill()
    program = desktop.start("MirellDesk", camera.parent)
    wait_for(developed.exists, "the picture to be developed")
    wait_for(lambda: not waiting.exists(), "nothing to wait any more")
    program.close()
