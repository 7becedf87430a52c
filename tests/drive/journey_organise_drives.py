"""Pictures of a drive that isn't there: the program asks for it by its name, and goes on when it comes."""
import os
import shutil
import subprocess
import sys

from drive import Desktop, make_pictures, wait_for
from drives import have_own_drives, let_go, mount, silent_share

have_own_drives()
with Desktop(sys.argv[1]) as desktop:
    drive, image = desktop.home / "Archive", desktop.folder / "drive.img"
    drive.mkdir(parents=True)
    subprocess.run(["truncate", "-s", "32M", image], check=True)
    subprocess.run(["mkfs.ext4", "-q", "-L", "Archive", image], check=True)
    mount(image, drive)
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
    mount(image, drive)
    program.wait_title("IMG_001.jpg")
    program.keys("Escape")
    program.wait_idle()
    program.click("Folders")
    program.row("Trip")  # the tree had found the drive's folder empty meanwhile

    # A copy of the drive is another drive while both are there: its stars aren't those of the first.
    copy = desktop.home / "Copy"
    copy.mkdir()
    subprocess.run(["sync", "-f", drive], check=True)
    mount(shutil.copy(image, desktop.folder / "copy.img"), copy)
    make_pictures(copy / "Trip", 1, "Only here.jpg")
    desktop.start_again("MirellDesk", copy / "Trip")
    program.row("Only here.jpg")
    program.click_row("IMG_001.jpg")
    program.keys("ctrl+4")
    program.wait_idle()
    program.menu("View", "Show only", "Rating", "4 stars")
    wait_for(lambda: not program.rows("IMG_002.jpg"), "the filter")
    program.row("IMG_001.jpg")
    desktop.start_again("MirellDesk", drive / "Trip")
    wait_for(lambda: not program.rows("IMG_001.jpg"), "the pictures of the drive to have no stars")

    program.menu("View", "Show only", "All")

    # What the catalog leaves out of a drive can come back.
    make_pictures(drive / "Trip/Rejects", 1)
    program.click_row("Rejects", button=3)
    program.click("Leave out of the catalog…")
    program.click("Leave out")
    program.wait_idle()
    program.menu("Tools", "Catalog", "Excluded folders…")
    program.click_row(str(drive / "Trip/Rejects"))
    program.click("Include again")
    wait_for(lambda: not program.rows(str(drive / "Trip/Rejects")), "the folder to be included again")
    program.keys("Escape")

    # A folder that is mounted once more has a trash of its own: nothing can be moved out of there.
    shared = desktop.home / "Shared"
    make_pictures(shared, 2)
    subprocess.run(["mount", "--bind", shared, shared], check=True)
    desktop.start_again("MirellDesk", shared)
    program.wait_title("Shared")
    program.click_row("IMG_002.jpg")
    program.keys("Delete")
    program.wait_title("MirellDesk")
    program.click("Delete")
    wait_for((shared / f".Trash-{os.getuid()}/files/IMG_002.jpg").exists, "the picture in the trash")
    program.wait_title("Shared")

    # What a drive's trash gives back is as it was, wherever the drive is mounted now.
    desktop.start_again("MirellDesk", drive / "Trip")
    program.click_row("IMG_002.jpg")
    program.keys("ctrl+5")
    program.wait_idle()
    program.keys("Delete")
    program.wait_title("MirellDesk")
    program.click("Delete")
    trash = f".Trash-{os.getuid()}"
    wait_for((drive / trash / "files/IMG_002.jpg").exists, "the picture in the trash of its drive")
    program.wait_idle()
    subprocess.run(["umount", "--lazy", drive, copy, shared], check=True)
    elsewhere = desktop.home / "Archive1"
    elsewhere.mkdir()
    mount(image, elsewhere)
    (elsewhere / trash / "files/IMG_002.jpg").rename(elsewhere / "Trip/IMG_002.jpg")
    desktop.start_again("MirellDesk", elsewhere / "Trip")
    program.row("IMG_002.jpg")
    program.wait_idle()
    program.menu("View", "Show only", "Rating", "5 stars")
    wait_for(lambda: not program.rows("IMG_001.jpg"), "the filter")
    program.row("IMG_002.jpg")
    subprocess.run(["umount", "--lazy", elsewhere], check=True)

    # New places on the map wait for their drive. Another one at its place doesn't get them.
    def place_of(name):
        return subprocess.run(["exiftool", "-s3", "-GPSPosition", elsewhere / "Trip" / name], capture_output=True, text=True).stdout

    other = desktop.folder / "other.img"
    subprocess.run(["truncate", "-s", "32M", other], check=True)
    subprocess.run(["mkfs.ext4", "-q", other], check=True)
    mount(other, elsewhere, "08-15")
    make_pictures(elsewhere / "Trip", 1, size="90x60")
    let_go(elsewhere)
    mount(image, elsewhere)
    desktop.start_again("MirellDesk", elsewhere / "Trip")
    program.menu("View", "Show only", "All")
    program.click_row("IMG_001.jpg")
    program.wait_idle()
    program.menu("Tools", "Metadata", "Places", "Place in the middle of the map")
    program.find("One picture has a new place")
    for there in (other, image):
        subprocess.run(["umount", "--lazy", elsewhere], check=True)
        wait_for(lambda: not program.rows("IMG_001.jpg"), "the drive to be gone")
        program.wait_idle()
        mount(there, elsewhere, "08-15" if there == other else "47-11")
        program.keys("F5")
        program.wait_idle()
        program.click("Save")
        if there == other:
            program.wait_title("Saving the places")
            program.keys("Escape")
            program.find("One picture has a new place")
        else:
            wait_for(lambda: not program.places("One picture has a new place"), "the place to be saved")
        assert bool(place_of("IMG_001.jpg")) == (there == image)

    # Also when the session ends before. They are written as soon as it comes: later, they would replace newer ones.
    program.click_row("IMG_002.jpg")
    program.wait_idle()
    program.menu("Tools", "Metadata", "Places", "Place in the middle of the map")
    program.find("One picture has a new place")
    subprocess.run(["umount", "--lazy", elsewhere], check=True)
    program.close()
    program = desktop.start("MirellDesk", desktop.home)
    program.wait_idle()
    mount(image, elsewhere)
    wait_for(lambda: place_of("IMG_002.jpg"), "the new place in the picture")
    program.close()
    subprocess.run(["umount", "--lazy", elsewhere], check=True)

    # The contact sheet of a disc that can't be written goes to the person's pictures.
    disc = make_pictures(desktop.home / "Disc", 1)[0].parent
    (desktop.home / "Pictures").mkdir(exist_ok=True)
    subprocess.run(["mount", "--bind", "-o", "ro", disc, disc], check=True)
    program = desktop.start("MirellDesk", disc)
    program.click_row("IMG_001.jpg")
    program.wait_idle()
    program.menu("File", "Contact sheet…")
    program.wait_title("Create a contact sheet")
    program.click("Create")
    wait_for((desktop.home / "Pictures/Contact sheet.jpg").exists, "the sheet")
    program.wait_title("Disc")

    # Nothing goes into the folder of a usual disk that is away: it would be out of sight once that is back.
    table = desktop.folder / "fstab"
    table.write_text(f"LABEL=Archive {elsewhere} ext4 defaults 0 2\n")
    subprocess.run(["mount", "--bind", table, "/etc/fstab"], check=True)
    program.keys("alt+c")
    program.wait_title("Copy")
    program.keys("ctrl+a")
    program.type(str(elsewhere))
    program.keys("Return")
    program.find(f"The run has ended, because the drive with “{elsewhere}” isn't there any more.")
    program.keys("Return")
    program.wait_title("Disc")
    program.menu("File", "Contact sheet…")
    program.wait_title("Create a contact sheet")
    program.click("File")
    program.wait_focus("QComboBox")
    program.keys("ctrl+a")
    program.type(str(elsewhere / "Sheets/small.jpg"))
    program.click("Create")
    program.find(f"“{elsewhere}/Sheets” lies on a drive that isn't connected.")
    program.keys("Return", "Escape")
    program.wait_title("Disc")
    program.click_row("IMG_001.jpg", double=True)
    program.wait_title("IMG_001.jpg")
    program.keys("ctrl+shift+s")
    program.wait_title("Save picture as")
    program.keys("ctrl+a")
    program.type(str(elsewhere / "new.jpg"))
    program.keys("Return")
    program.find(f"“{elsewhere}” lies on a drive that isn't connected.")
    program.keys("Return", "Escape", "Escape")
    program.wait_title("Disc")
    assert not list(elsewhere.iterdir())
    (elsewhere / "Left").mkdir()  # by somebody else: that may go
    desktop.start_again("MirellDesk", elsewhere)
    program.click_row("Left")
    program.keys("Delete")
    program.find("Delete the folder “Left” with all that is in it?")
    program.keys("Return")
    wait_for(lambda: not list(elsewhere.iterdir()), "the folder to go")
    program.close()
    subprocess.run(["umount", "--lazy", disc, "/etc/fstab"], check=True)

    # A share that comes and doesn't answer holds neither the next card nor who leaves. An import waits a while for what
    # is slow, and then finds the card that was put in meanwhile.
    program = desktop.start("MirellDesk", desktop.home)
    program.wait_idle()
    share, card = desktop.home / "Share", desktop.folder / "media/EOS"
    share.mkdir()
    card.mkdir(parents=True)
    make_pictures(desktop.folder / "reader/DCIM", 1)
    with silent_share(share):
        program.wait_idle()
        program.keys("ctrl+alt+i")
        program.find("Looking for connected devices…")
        subprocess.run(["mount", "--bind", desktop.folder / "reader", card], check=True)
        wait_for(lambda: program.places("“EOS” was put in. It holds pictures."), "the card to be offered", 15)
        program.find("Rename the pictures")
        program.keys("Escape")
        program.wait_idle()
        program.close()
    subprocess.run(["umount", "--lazy", card], check=True)
