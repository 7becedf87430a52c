"""A person changes a colour of the theme, looks at it, takes it back, saves it in the end and finds it after a restart. Texts
are as large as the desktop's; and a broken file of colours is told and does no harm."""
import json
import subprocess
import sys

from drive import Desktop, make_pictures, wait_for
from portal import start_portal


def caption_bar():
    return desktop.colour_at(bar["x"] + 60, bar["y"])


def choose_frame(red):
    program.menu("View", "Theme", "Edit the colours…")
    program.wait_title("Theme editor")
    program.click_row("Dark")
    program.keys("Right", "Down", "Down", "Right", "Down")  # Template, Look, Frame
    program.keys("Return")
    program.wait_title("Colour")
    program.click("Values")
    program.click_at(max(program.places("Red"), key=lambda place: place["x"]), double=True)  # not its caption
    program.type(red)
    program.click("Choose")
    program.wait_title("Theme editor")
    program.click("Update theme")


with Desktop(sys.argv[1]) as desktop:
    pictures = desktop.home / "Pictures"
    make_pictures(pictures, 2)
    program = desktop.start("MirellDesk", pictures)
    program.wait_idle()
    bar = program.find("Help")
    usual = caption_bar()

    choose_frame("120")
    wait_for(lambda: caption_bar() != usual, "another caption bar")
    program.click("Cancel")
    wait_for(lambda: caption_bar() == usual, "the usual caption bar")
    choose_frame("120")
    program.click("Save")
    program.wait_title("Pictures")
    program.close()
    saved = desktop.home / ".config/MirellDesk/Themes/Saved.json"
    colours = json.loads(saved.read_text())
    assert colours["Dark"]["Colors"] == {"Look": {"Frame": "#781616"}} and len(colours) == 1, colours

    desktop.started.append(start_portal(desktop))
    program = desktop.start("MirellDesk", pictures)
    wait_for(lambda: caption_bar() == "#781616", "the saved colour")
    small = program.find("Help")["width"]
    subprocess.run(["gdbus", "call", "--session", "--dest", "org.freedesktop.portal.Desktop", "--object-path",
                    "/org/freedesktop/portal/desktop", "--method", "org.mirelldesk.Test.SetFont", "Sans 13"], env=desktop.env, check=True)
    wait_for(lambda: program.find("Help")["width"] > small * 1.1, "larger texts at once")
    program.close()

    saved.write_text('{"Dark": ')
    program = desktop.start("MirellDesk", pictures)
    program.wait_notice("Saved.json")
    bar = program.find("Help")
    wait_for(lambda: caption_bar() == usual, "the usual caption bar")
    assert program.find("Help")["width"] > small * 1.1
