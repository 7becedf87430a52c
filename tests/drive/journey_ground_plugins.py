"""Plug-ins of a person's own: a pane that follows what is chosen, a filter with its page, a camera whose pictures are there like
a folder's, a component that hears of the selection, and a broken one that is passed over."""
import shutil
import sys

from drive import Desktop, make_pictures, wait_for

with Desktop(sys.argv[1]) as desktop:
    folder = desktop.home / "Pictures/Summer"
    make_pictures(folder, 2)
    make_pictures(desktop.folder / "camera/DCIM", 1, "CAM_{:03}.jpg")
    desktop.env["EXAMPLE_CAMERA"] = str(desktop.folder / "camera")
    own = desktop.home / ".local/share/Orv Systems"
    (own / "PlugIns").mkdir(parents=True)
    (own / "Components").mkdir()
    for name in ("IF_Example.apl", "PX_Example.apl", "DC_Example.apl"):
        shutil.copy(desktop.build / "bin/TestPlugIns" / name, own / "PlugIns")
    (own / "PlugIns/Broken.apl").write_bytes(b"\x7fELF" + bytes(2000))
    shutil.copy(desktop.build / "bin/TestPlugIns/ExampleComponent.so", own / "Components")

    program = desktop.start("MirellDesk", folder)
    program.wait_title("Summer")
    program.wait_idle()
    program.menu("View", "Panes", "From plug-ins", "Example pane")
    program.wait_idle()

    def look():
        return desktop.run("import", "-window", "root", "-crop", "250x60+1330+100", "-format", "%#", "info:")

    before = look()
    program.click_row("IMG_001.jpg")
    wait_for(lambda: look() != before, "the pane to follow the selection")
    program.wait_title("1 chosen")

    program.click_row("Example camera", double=True)
    program.click_row("DCIM", double=True)
    program.row("CAM_001.jpg")
    program.close()

    program = desktop.start("MirellDesk", "--edit", folder / "IMG_001.jpg")
    program.find("900 × 600, 24 bit")
    program.menu("Filter", "Special effects")
    program.click_row("Example tint")
    program.find("Strength")
    program.click("Done")
    program.row("Old photo")  # the list of effects comes back
    program.click("Cancel")
    program.find("Not saved")
    program.wait_idle()
    middle = program.find("Picture")
    wait_for(lambda: int(desktop.colour_at(middle["x"], middle["y"])[1:3], 16) > 170, "a reddish picture")
