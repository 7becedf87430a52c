"""A camera is plugged in, browsed, copied from, imported from with names, a second copy, metadata and deletion, and pulled."""
import os
import signal
import subprocess
import sys

from drive import Desktop, command_line, contents, copy_photos, make_pictures, wait_for
from importing import type_folder, wait_for_end


def shot(name):
    if folder := os.environ.get("SHOTS"):
        desktop.shot(f"{folder}/{name}.png")


def import_and_wait(program):
    program.keys("Return")
    wait_for_end(program)


with Desktop(sys.argv[1], locale="en_GB.UTF-8") as desktop:
    pictures = desktop.home / "Pictures"
    pictures.mkdir()
    bag, camera = desktop.folder / "bag", desktop.folder / "EOS"  # a folder plays the camera, with its driver
    inside = bag / "DCIM/100CANON"
    make_pictures(inside, 4, "IMG_{:04}.JPG")
    copy_photos(inside, "IMG_0005.JPG", "IMG_0006.JPG", "IMG_0007.JPG")
    (inside / "a\\..\\..\\up.JPG").write_bytes((inside / "IMG_0001.JPG").read_bytes())
    (inside / "MVI_0008.MP4").write_bytes(b"film" * 1000)
    other = bag / "DCIM/101CANON"
    other.mkdir()
    (other / "MVI_0008.MP4").write_bytes(b"flim" * 1000)  # another one of its name and size
    phone = desktop.folder / "Phone"  # lies there all the time
    make_pictures(phone / "DCIM", 1, "PHONE_{:04}.JPG")
    desktop.run(desktop.build / "bin/regedit", "set", r"User\Software\Orv Systems\Mirell Hemlar\250", "CameraPorts", "text",
                f"Directory Browse=disk:{camera}\nDirectory Browse=disk:{phone}")

    program = desktop.start("MirellDesk", pictures)
    program.wait_idle()
    wait_for(lambda: list(desktop.home.glob(".local/state/*/Cameras")), "the first look: what is there by then is no news")
    assert not program.rows("EOS")

    # It comes into the tree, and is browsed like a folder.
    bag.rename(camera)
    inside = camera / "DCIM/100CANON"
    on_camera = contents(camera)
    program.find("Import…")
    program.click_row("EOS")
    program.click_row("DCIM", double=True)
    program.click_row("100CANON", double=True)
    program.row("IMG_0005.JPG")
    program.wait_idle()
    shot("camera-folder")
    program.click_row("IMG_0005.JPG", double=True)
    program.wait_title("IMG_0005.JPG")
    program.wait_idle()
    shot("camera-view")
    program.keys("Escape")
    program.row("IMG_0002.JPG")

    # A driver that dies costs nothing that a person would notice.
    for process in desktop.processes():
        if "orv-device" in command_line(process):
            os.kill(process, signal.SIGKILL)

    # Copying, and deleting on the camera.
    program.click_row("IMG_0002.JPG")
    program.keys("ctrl+c")
    program.click_row("Pictures")
    wait_for(lambda: not program.rows("IMG_0005.JPG"), "the folder of pictures")
    program.keys("ctrl+v")
    copy = pictures / "IMG_0002.JPG"
    wait_for(copy.exists, "the copy")
    assert copy.read_bytes() == on_camera["DCIM/100CANON/IMG_0002.JPG"]
    program.wait_idle()
    program.click_row("EOS")
    program.click_row("DCIM", double=True)
    program.click_row("100CANON", double=True)
    program.click_row("IMG_0002.JPG")
    program.keys("Delete")
    program.click("Delete")
    program.click("Delete for ever")
    wait_for(lambda: not (inside / "IMG_0002.JPG").exists(), "the picture to go from the camera")
    wait_for(lambda: not program.rows("IMG_0002.JPG"), "it to leave the list")
    copy.unlink()

    # An import that deletes nothing, and then finds nothing new.
    program.click("Import…")
    program.wait_title("Import")
    program.wait_idle()
    shot("camera-import")
    import_and_wait(program)
    program.keys("Escape")
    on_camera = contents(camera)
    arrived = contents(pictures)
    assert sorted(data for name, data in arrived.items()) == sorted(on_camera.values()), arrived.keys()
    desktop.start_again("MirellDesk", "--detect=wia:EOS")
    program.find("Keep a second copy")
    program.wait_idle()
    program.keys("Return")  # nothing is chosen
    program.wait_title("Import")

    # With names, a second copy, metadata and deletion.
    program.keys("Escape")
    make_pictures(inside, 9, "NEW_{:04}.JPG")
    for path in list(inside.glob("NEW_000[1-6].JPG")):
        path.unlink()
    new = {name: data for name, data in contents(camera).items() if "NEW" in name}
    backup = desktop.home / "Backup"
    backup.mkdir()
    desktop.start_again("MirellDesk", "--detect=wia:EOS")
    program.click("Rename the pictures")
    program.click("Template")
    program.click_row("Original name and number")
    program.click("Keep a second copy")
    type_folder(program, backup)
    program.click("Metadata for the imported pictures")
    program.wait_title("Metadata for the imported pictures")
    program.click("Headline")
    program.keys("ctrl+a")
    program.type("Lake trip")
    program.click("Done")
    program.wait_title("Import")
    program.click("Delete from the camera")
    program.wait_idle()
    import_and_wait(program)
    program.keys("Escape")
    assert not [name for name in contents(camera) if "NEW" in name]
    assert len(contents(camera)) == len(on_camera)
    assert sorted(contents(backup).values()) == sorted(new.values())
    named = sorted(path.name for path in pictures.glob("NEW*.JPG"))
    assert named == ["NEW_0007 001.JPG", "NEW_0008 002.JPG", "NEW_0009 003.JPG"], named
    headline = subprocess.run(["exiftool", "-s3", "-Headline", pictures / named[0]], capture_output=True, text=True).stdout
    assert headline == "Lake trip\n"

    # It is pulled while it is shown.
    program.click_row("EOS")
    program.row("DCIM")
    camera.rename(bag)
    wait_for(lambda: not program.rows("EOS"), "the camera to leave the tree")
    program.wait_idle()
    shot("camera-pulled")

    # The desktop tells of it before it answers, and calls it by the folder in which it shows its files.
    shown = desktop.folder / "gvfs/gphoto2:host=EOS"
    shown.mkdir(parents=True)
    desktop.start_again("MirellDesk", "--detect", shown)
    bag.rename(camera)
    program.find("Import from EOS")
    program.keys("Escape")
    program.close()
