"""A picture becomes the desktop's wallpaper: by the desktop's own setting and by its portal, from Manage, View and the small
viewer. The wallpaper from before comes back."""
import subprocess
import sys
from urllib.parse import unquote, urlparse

from drive import Desktop, make_pictures, wait_for
from portal import start_portal

BEFORE = ("org.gnome.desktop.background picture-options 'scaled'\n"
          "org.gnome.desktop.background picture-uri 'file:///usr/share/old%20one.jpg'\n")


def look(picture):
    """Its size, and its colours in the middle and in the upper left corner."""
    return subprocess.run(["convert", picture, "-format", "%wx%h %[hex:p{800,500}] %[hex:p{2,2}]", "info:"],
                          capture_output=True, text=True, check=True).stdout


with Desktop(sys.argv[1]) as desktop:
    pictures = make_pictures(desktop.home / "Pictures", 2)
    red = pictures[0].parent / "red.png"
    subprocess.run(["convert", "-size", "200x100", "xc:red", red], check=True)

    # A desktop that has a setting but no portal.
    settings = desktop.home / "bin/gsettings"
    settings.parent.mkdir()
    settings.write_text('#!/bin/sh\nif [ $1 = set ]; then grep -v "^$2 $3 " "$0.db" > "$0.new"; echo "$2 $3 $4" >> "$0.new"\n'
                        'mv "$0.new" "$0.db"; else cat "$0.db"; fi\n')
    settings.chmod(0o755)
    said = settings.with_name("gsettings.db")
    said.write_text(BEFORE)
    desktop.env |= {"PATH": f"{settings.parent}:{desktop.env['PATH']}", "XDG_CURRENT_DESKTOP": "GNOME"}

    program = desktop.start("MirellDesk", red.parent)
    program.click_row("red.png")
    program.wait_idle()
    program.menu("Tools", "Wallpaper", "Set as wallpaper")

    def wait_wallpaper(before):
        def find():
            values = said.read_text().split("'")
            return len(values) == 5 and values[1] == "zoom" and values[3] != before and values[3]
        return wait_for(find, "another wallpaper")
    shown = wait_wallpaper("file:///usr/share/old%20one.jpg")
    picture = unquote(urlparse(shown).path)
    assert look(picture) == "1600x1000 FF0000 000000", look(picture)  # enlarged to the whole width
    program.wait_title("Pictures")

    # Shown in another way by the desktop's own settings, it is still no wallpaper from before.
    said.write_text(said.read_text().replace("zoom", "centered"))
    program.menu("Tools", "Wallpaper", "Tiled")
    wait_wallpaper(shown)
    program.wait_title("Pictures")
    program.menu("Tools", "Wallpaper", "Bring back the old one")
    wait_for(lambda: said.read_text() == BEFORE, "the old wallpaper")

    # With a portal.
    desktop.started.append(start_portal(desktop))
    wallpaper = desktop.folder / "wallpaper"
    program.keys("Return")
    program.wait_title("red.png")
    program.wait_idle()
    program.menu("Tools", "Wallpaper", "Tiled")
    wait_for(wallpaper.exists, "the portal's wallpaper")
    assert look(wallpaper) == "1600x1000 FF0000 FF0000", look(wallpaper)
    assert said.read_text() == BEFORE
    program.close()

    wallpaper.unlink()
    small = desktop.start("MirellGlance", red)
    small.find("3/3")
    small.keys("ctrl+alt+w")
    wait_for(wallpaper.exists, "the small viewer's wallpaper")
    assert look(wallpaper) == "1600x1000 FF0000 000000", look(wallpaper)
