"""The cards that an older catalog remembers are offered. What it says of them can be changed, and imports follow it."""
import os
import shutil
import struct
import subprocess
import sys
import time

import old_catalogs
from drive import Desktop, contents, make_pictures, wait_for
from drives import have_own_drives, mount
from importing import wait_for_end
from tables import read_table


def shot(name):
    if folder := os.environ.get("SHOTS"):
        desktop.shot(f"{folder}/{name}.png")


def settings(catalog):
    return next(row["SYNC_RULES"] for row in read_table(catalog, "SyncDevice"))


def put_in_card(name, number, folder):
    """With an old picture and a newer one."""
    image, card = desktop.folder / f"{name}.img", desktop.folder / "media" / name
    subprocess.run(["truncate", "-s", "32M", image], check=True)
    subprocess.run(["mkfs.ext4", "-q", image], check=True)
    card.mkdir(parents=True)
    mount(image, card, number)
    for days, path in zip((90, 20), make_pictures(card / folder, 2, name + "{}.JPG")):
        os.utime(path, times=(time.time() - days * 86400,) * 2)
    return card / folder


def choose_preset(name):
    program.click_at(next(place for place in program.places("Preset") if place["class"] == "QComboBox"))
    program.click_row(name)


def save_preset(name):
    program.click("Save preset")
    program.wait_title("Save preset")
    program.type(name)
    program.keys("Return")
    program.wait_title("Import")


have_own_drives()
with Desktop(sys.argv[1], locale="en_GB.UTF-8") as desktop:
    pictures = desktop.home / "Pictures"
    make_pictures(pictures, 1)
    program = desktop.start("MirellDesk", pictures)
    program.row("IMG_001.jpg")
    program.wait_idle()
    program.close()

    old, catalog = desktop.folder / "old", desktop.home / ".local/share/Orv Systems/Catalogs/250Hemlar/Default"
    old_catalogs.write_catalog(old, (1, 16))
    old_catalogs.write_table(old, "SyncDevice", "SYNCDEV_ID:B NAME:C80 DEV_IDENT:C40 IS_PUSH:I IS_PULL:I LSYNC_INFO:C40 SYNC_RULES:X SYNC_RSIZE:I",
                             [{"SYNCDEV_ID": 1, "NAME": "EOS card", "DEV_IDENT": str(0x4711), "IS_PUSH": -1, "IS_PULL": -1,
                               "SYNC_RULES": bytes(1676), "SYNC_RSIZE": 1676}], "utf-8")
    shutil.rmtree(catalog)
    said = desktop.run(desktop.build / "bin/cataloger", catalog, "convert", old)
    assert [row["NAME"] for row in read_table(catalog, "SyncDevice")] == ["EOS card"], said

    program = desktop.start("MirellDesk", pictures)
    program.row("IMG_001.jpg")
    program.wait_idle()
    program.menu("File", "Import", "Known cards and drives", "EOS card")
    program.find("The device for this synchronisation isn't connected.")
    program.keys("Return")
    program.menu("File", "Import", "Known cards and drives", "Cards and drives…")
    program.click("Settings…")
    program.wait_title("EOS card")
    program.click("As I have set it")
    program.click("Delete by my rules")
    shot("card-settings")
    program.click("Rules…")
    program.wait_title("Delete on the device")
    program.click("The oldest pictures that are imported")
    program.click("What is older than")
    program.click("Age")
    program.keys("ctrl+a")
    program.type("30")
    shot("card-rules")
    program.click("Use")
    program.wait_title("EOS card")
    program.click("Folder and names…")
    program.wait_title("Folder and names")
    program.click("By a template")
    shot("card-names")
    program.click("Use")
    program.wait_title("EOS card")
    program.click("Save")
    wait_for(lambda: any(settings(catalog)), "the settings in the catalog")
    numbers = struct.unpack("<13i", settings(catalog)[:52])
    assert numbers == (1, 0, 0, 0, 2, 2, 1, 2, 0, 0, 0, 0, 30), numbers
    assert str(pictures) in settings(catalog).decode("utf-16-le")
    program.keys("Escape")

    # Its import begins with all that, and the next card's with what was used last.
    card = put_in_card("EOS", "47-11", "Photos")
    program.menu("File", "Import", "Known cards and drives", "EOS card")
    program.wait_title("Import")
    program.find("As set for “EOS card”")
    program.wait_idle()
    shot("card-import")
    save_preset("Like EOS")
    program.keys("Return")
    wait_for_end(program)
    program.keys("Escape")
    assert list(contents(card)) == ["EOS2.JPG"], contents(card).keys()
    assert len([name for name in contents(pictures) if name.endswith("_0001.JPG")]) == 1, contents(pictures).keys()
    other = put_in_card("Sony", "08-15", "DCIM")
    desktop.start_again("MirellDesk", f"--detect={other.parent}")
    program.wait_title("Import")
    program.wait_idle()
    shot("other-card-import")
    program.keys("Return")
    wait_for_end(program)
    program.keys("Escape")
    assert len(contents(other)) == 2 and "Sony1.JPG" in contents(pictures), contents(pictures).keys()
    desktop.start_again("MirellDesk", f"--detect={other.parent}")
    program.wait_title("Import")
    choose_preset("Like EOS")
    program.find("_0001.JPG")
    shot("other-card-preset")
    program.keys("Return")
    wait_for_end(program)
    program.keys("Escape")
    assert list(contents(other)) == ["Sony2.JPG"], contents(other).keys()

    # Which of its pictures were imported is remembered where no camera writes, until somebody wants all of them again.
    assert sorted(row["IM_F_NAME"] for row in read_table(catalog, "Import")) == ["EOS1.JPG", "EOS2.JPG"]
    program.menu("File", "Import", "Known cards and drives", "Cards and drives…")
    program.click("Settings…")
    program.wait_title("EOS card")
    program.click("Rules…")
    program.wait_title("Delete on the device")
    program.click("Age")
    program.keys("ctrl+a")
    program.type("10")
    program.click("Use")
    program.wait_title("EOS card")
    program.click("Folder and names…")
    program.wait_title("Folder and names")
    program.click("Template")
    program.keys("ctrl+a")
    program.type("Trip ##")
    program.click("Use")
    program.wait_title("EOS card")
    program.click("Save")
    program.wait_title("Cards and drives")
    program.keys("Escape")

    # What a rule has spared goes once it may. A preset stays as it was saved, whatever the card is set to.
    program.menu("File", "Import", "Known cards and drives", "EOS card")
    program.wait_title("Import")
    program.find("Trip 01.JPG")
    save_preset("Like EOS now")
    choose_preset("Like EOS")
    program.find("_0001.JPG")
    choose_preset("Like EOS now")
    program.find("Trip 01.JPG")
    before = contents(pictures)
    program.keys("Return")
    wait_for_end(program)
    program.keys("Escape")
    assert not contents(card) and contents(pictures) == before, contents(pictures).keys()
    program.menu("File", "Import", "Known cards and drives", "Cards and drives…")
    program.click("Take all files as new…")
    program.click("Take as new")
    wait_for(lambda: not read_table(catalog, "Import"), "the history of the imports to be forgotten")
    program.click("Delete…")
    program.click("Delete")
    wait_for(lambda: not read_table(catalog, "SyncDevice"), "the card to be forgotten")
    program.keys("Escape")
    program.close()
