"""Pictures of a drive that isn't there: the program asks for it by its name, and goes on when it comes."""
import os
import subprocess
import sys

from drive import Desktop, make_pictures, wait_for

if "ORV_OWN_MOUNTS" not in os.environ:  # a drive is an image that is mounted for this journey alone
    os.execvpe("unshare", ["unshare", "--mount", sys.executable, *sys.argv], os.environ | {"ORV_OWN_MOUNTS": "1"})


def mount():
    subprocess.run(["mount", "-o", "loop", image, drive], check=True)


with Desktop(sys.argv[1]) as desktop:
    drive, image = desktop.home / "Archive", desktop.folder / "drive.img"
    drive.mkdir(parents=True)
    subprocess.run(["truncate", "-s", "32M", image], check=True)
    subprocess.run(["mkfs.ext4", "-q", "-L", "Archive", image], check=True)
    mount()
    pictures = make_pictures(drive / "Trip", 2)
    cloud = desktop.home / "Sky box"
    cloud.mkdir()
    (desktop.home / ".dropbox").mkdir()
    (desktop.home / ".dropbox/info.json").write_text('{"personal": {"path": "%s"}}' % cloud)

    program = desktop.start("MirellDesk", drive / "Trip")
    program.click_row("IMG_001.jpg")
    program.wait_idle()
    program.row("Dropbox")  # folders that another program keeps in step stand in the tree
    program.keys("ctrl+shift+a")
    program.wait_idle()
    program.click("Catalog")
    program.click_row("No label")
    program.wait_idle()
    subprocess.run(["umount", "--lazy", drive], check=True)
    program.wait_idle()
    program.keys("F5")
    program.wait_idle()
    program.click_row("IMG_001.jpg", double=True)
    program.wait_title("Connect drive")
    program.find("Connect the drive “Archive”.")
    mount()
    program.wait_title("IMG_001.jpg")
    program.keys("Escape")
    program.wait_idle()

    subprocess.run(["umount", "--lazy", drive], check=True)
