"""View beside the picture: a watched folder, header and footer, the camera's card, going on by itself, opening with a preview,
a background picture, categories, and a screenshot."""
import shutil
import subprocess
import sys

from drive import Desktop, copy_photos, make_pictures, wait_for

with Desktop(sys.argv[1]) as desktop:
    folder = desktop.home / "Pictures/Tether"
    photo, = copy_photos(folder, "first.jpg")
    later = make_pictures(desktop.home / "Camera", 3, "shot{}.jpg")
    program = desktop.start("MirellDesk", photo)
    program.wait_title("first.jpg")
    program.wait_idle()

    # Each picture that comes is shown, but only once it is written to its end.
    program.menu("File", "Watch a folder…")
    program.wait_title("Watch a folder")
    program.keys("Return")
    program.wait_title("first.jpg")
    program.wait_idle()
    shutil.copy(later[0], folder)
    program.wait_title("shot1.jpg")
    with (folder / "shot2.jpg").open("wb") as file:
        content = later[1].read_bytes()
        file.write(content[:2000])
        file.flush()
        shutil.copy(later[2], folder / "shot3.jpg")
        program.wait_title("shot3.jpg")
        assert not program.rows("shot2.jpg")
        file.write(content[2000:])
    program.wait_title("shot2.jpg")
    (folder / "shot1.jpg").unlink()  # the next one of a camera may have its name
    wait_for(lambda: not program.rows("shot1.jpg"), "the deleted picture to go")
    program.wait_idle()
    shutil.copy(later[0], folder)
    program.wait_title("shot1.jpg")
    program.menu("File", "Watch a folder…")  # ends it
    shutil.copy(later[0], folder / "shot4.jpg")
    program.wait_idle()
    assert "shot1.jpg" in program.title()

    # A line over the picture, with its name in it.
    program.keys("Home")
    program.wait_title("first.jpg")
    program.keys("shift+t")  # there is no text yet
    program.wait_title("Header and footer")
    program.click("Text at the top")
    program.click("Text")
    program.type("####################")
    program.click("Save")
    program.wait_title("first.jpg")
    picture = program.find("Picture")

    def bright():
        """How much of the upper edge is white: the letters."""
        shot = desktop.folder / "shot.png"
        desktop.shot(shot)
        edge = f"240x24+{picture['x'] - 120}+102"
        return float(desktop.run("convert", shot, "-crop", edge, "-threshold", "97%", "-format", "%[fx:mean]", "info:"))
    wait_for(lambda: bright() > 0.02, "the header")
    program.keys("shift+t")
    wait_for(lambda: bright() < 0.02, "the header to go")

    program.keys("shift+i")
    program.find("Camera")
    program.keys("shift+i")

    # The picture after it comes by itself.
    program.menu("Tools", "Go on by itself", "Settings…")
    program.wait_title("Go on by itself")
    program.click("Seconds")
    program.keys("ctrl+a")
    program.type("0.3")
    program.click("Start")
    program.wait_title("shot")
    program.keys("Pause")

    # Files from elsewhere, chosen by name.
    program.keys("ctrl+o")
    program.wait_title("Open pictures")
    program.type(str(later[0]))
    program.keys("Return")
    program.wait_title("shot1.jpg")

    # A background stays behind all pictures.
    before = desktop.colour_at(picture["x"] - 700, picture["y"])
    program.menu("View", "Use as background")
    wait_for(lambda: desktop.colour_at(picture["x"] - 700, picture["y"]) != before, "the background picture")
    program.menu("View", "No background picture")
    wait_for(lambda: desktop.colour_at(picture["x"] - 700, picture["y"]) == before, "the plain background")

    # The whole desktop, without the program.
    subprocess.run(["xsetroot", "-solid", "#00ff00"], env=desktop.env, check=True)
    program.menu("Tools", "Screenshot…")
    program.wait_title("Screenshot")
    program.click("Seconds")
    program.keys("ctrl+a")
    program.type("0")
    program.click("Continue")
    program.wait_title("Save screenshot")

    def save_in(place):
        program.keys("Tab", "ctrl+a")
        program.type(str(place))
        program.keys("Return")
    save_in("/proc")
    program.wait_title("Save picture")
    program.keys("Return")
    program.wait_title("Save screenshot")  # it can't be taken again
    save_in(later[0].parent)
    saved = later[0].parent / "Screenshot.png"
    wait_for(saved.exists, "the screenshot")
    assert desktop.run("convert", saved, "-format", "%wx%h %[hex:p{800,500}]", "info:").startswith("1600x1000 00FF00")
    program.close()

    # From the command line, before there is any picture.
    inbox = desktop.home / "50% of Ana's #1"
    inbox.mkdir()
    program = desktop.start("MirellDesk", "--sync", inbox)
    program.wait_title("MirellDesk")
    program.wait_idle()
    shutil.copy(later[0], inbox / "it's 100% #2.jpg")
    program.wait_title("it's 100% #2.jpg")
    shutil.copy(later[1], inbox)
    program.wait_title("shot2.jpg")
    program.close()
