"""Plug-ins of a person's own: a pane that follows what is chosen, a filter whose page makes a picture red, and a broken one
that is passed over."""
import shutil
import sys

from drive import Desktop, make_pictures, wait_for

with Desktop(sys.argv[1]) as desktop:
    folder = desktop.home / "Pictures/Summer"
    make_pictures(folder, 2)
    own = desktop.home / ".local/share/Orv Systems/PlugIns"
    own.mkdir(parents=True)
    for name in ("IF_Example.apl", "PX_Example.apl"):
        shutil.copy(desktop.build / "bin/TestPlugIns" / name, own)
    (own / "Broken.apl").write_bytes(b"\x7fELF" + bytes(2000))

    program = desktop.start("MirellDesk", folder)
    program.wait_title("Summer")
    program.wait_idle()
    program.menu("View", "Panes", "From plug-ins", "Example pane")
    pane = program.find("Example pane")
    ground = desktop.run("import", "-window", "root", "-crop", f"200x60+{pane['x'] - 60}+{pane['y']}", "-format", "%#", "info:")
    program.click_row("IMG_001.jpg")
    wait_for(lambda: desktop.run("import", "-window", "root", "-crop", f"200x60+{pane['x'] - 60}+{pane['y']}", "-format", "%#",
                                 "info:") != ground, "the pane to follow the selection")

    program.keys("ctrl+5")
    program.wait_idle()
