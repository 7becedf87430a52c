"""A metadata preset is made once and given to several pictures; what is written with a picture's own values differs."""
import json
import subprocess
import sys

from drive import Desktop, make_pictures, wait_for

with Desktop(sys.argv[1]) as desktop:
    folder = desktop.home / "Pictures/Trip"
    pictures = make_pictures(folder, 2)

    def said(tag):
        answer = subprocess.run(["exiftool", "-j", f"-IPTC:{tag}", *pictures], capture_output=True, text=True).stdout
        return [picture.get(tag) for picture in json.loads(answer)]

    program = desktop.start("MirellDesk", folder)
    program.click_row("IMG_001.jpg")
    program.wait_idle()
    program.keys("ctrl+a")
    program.menu("Tools", "Metadata", "Metadata presets…")
    program.wait_title("Metadata presets")
    program.click("Headline")
    program.keys("ctrl+a")
    program.type("Day <1>")
    program.click("Done")
    program.click("Save")
    program.type("Trip")
    program.keys("Return")
    wait_for(lambda: len(program.windows()) == 1, "the window to close")
    program.click_row("IMG_001.jpg")
    program.keys("ctrl+a")
    program.menu("Tools", "Metadata", "Give a preset", "Trip")
    wait_for(lambda: said("Headline") == ["Day 1", "Day 2"], "the headlines")

    # Later from the menu, for one.
    subprocess.run(["exiftool", "-q", "-overwrite_original", "-IPTC:Headline=", *pictures], check=True)
    program.wait_idle()
    program.click_row("IMG_002.jpg")
    program.menu("Tools", "Metadata", "Give a preset", "Trip")
    wait_for(lambda: said("Headline") == [None, "Day 1"], "the headline of one")
