"""The cards that an older catalog remembers are offered, and what it says of them can be changed."""
import os
import shutil
import struct
import sys

import old_catalogs
from drive import Desktop, make_pictures, wait_for
from tables import read_table


def shot(name):
    if folder := os.environ.get("SHOTS"):
        desktop.shot(f"{folder}/{name}.png")


def settings(catalog):
    return next(row["SYNC_RULES"] for row in read_table(catalog, "SyncDevice"))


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
                             [{"SYNCDEV_ID": 1, "NAME": "EOS card", "DEV_IDENT": "12345", "IS_PUSH": -1, "IS_PULL": -1,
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
    program.click("Delete…")
    program.click("Delete")
    wait_for(lambda: not read_table(catalog, "SyncDevice"), "the card to be forgotten")
    program.keys("Escape")
    program.close()
