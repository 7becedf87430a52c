"""The properties pane as a person arranges it: values from a list, a preset to look over, a view of one's own."""
import json
import subprocess
import sys

from drive import Desktop, make_pictures, wait_for

with Desktop(sys.argv[1]) as desktop:
    folder = desktop.home / "Pictures/Trip"
    pictures = make_pictures(folder, 2)
    subprocess.run(["exiftool", "-q", "-overwrite_original", "-IPTC:Keywords=Rome, Italy", pictures[0]], check=True)

    def said(picture, tag):
        answer = subprocess.run(["exiftool", "-j", f"-IPTC:{tag}", picture], capture_output=True, text=True).stdout
        return json.loads(answer)[0].get(tag)

    program = desktop.start("MirellDesk", folder)
    program.click_row("IMG_001.jpg")
    program.wait_idle()

    # A keyword with a comma would fall apart when it is edited.
    def asks():
        program.click("Choose from the list")
        program.wait_title("Keywords")
        return program.places("Continue") or program.keys("Escape")  # the list of a pane that still reads the picture
    wait_for(asks, "the question")
    program.click("Continue")
    wait_for(lambda: said(pictures[0], "Keywords") == "Rome_ Italy", "the comma to go")
    program.wait_idle()
    program.click("Choose from the list")
    program.wait_title("Keywords")
    for typed in ("pier", "Pier"):  # the second time it is found
        program.type(typed)
        program.keys("Return")
    program.click("Add a value")
    program.type("harbour")
    program.keys("Return")
    program.wait_title("Keywords")
    program.click("Find or add a value")
    program.type("quay")
    program.click("Choose")
    program.click("Apply")
    wait_for(lambda: said(pictures[0], "Keywords") == ["Rome_ Italy", "harbour", "pier", "quay"], "the new keywords")
    program.click_row("IMG_001.jpg")
    program.keys("shift+Right")  # the other picture, too, which has none of them
    program.wait_idle()
    program.click("Choose from the list")
    program.wait_title("Keywords")
    program.type("pier")
    program.click("Choose")
    program.click("Apply")
    wait_for(lambda: said(pictures[1], "Keywords") == "pier", "the keyword for all")
    program.click_row("IMG_001.jpg")
    program.wait_idle()

    # A preset fills the rows in; nothing is written before it is applied.
    program.click("Choose a preset")
    program.click("Manage metadata presets…")
    program.wait_title("Metadata presets")
    program.click("Headline")
    program.keys("ctrl+a")
    program.type("Day <1>")
    program.keys("Tab", "Tab", "Tab", "Tab")  # scrolls
    program.click("Description writer")
    program.keys("ctrl+a")
    program.type("Smith, Anna")
    program.click("Fill in")
    program.click("Save")
    program.type("Trip")
    program.keys("Return")
    wait_for(lambda: program.places("Discard"), "the rows to be filled in")
    assert said(pictures[0], "Headline") is None
    program.click("Apply")
    wait_for(lambda: said(pictures[0], "Headline") == "Day 1", "the headline")
    assert said(pictures[0], "Writer-Editor") == "Smith, Anna"

    # A view that shows little.
    program.click("Choose which properties are shown")
    program.click("Manage views…")
    program.wait_title("Views of the metadata")
    for _ in range(2):  # the first click may leave some of them ticked
        program.click_row("IPTC")
        program.keys("space")
    program.click("Find a property")
    program.type("Headline")
    program.keys("Return")
    program.click("Save as new…")
    program.type("Press")
    program.keys("Return")
    wait_for(lambda: len(program.windows()) == 1, "the window to close")

    # Categories are made where they are ticked.
    program.click("Organise")
    program.click_row("Places")
    program.keys("Insert")
    program.wait_title("New category")
    program.type("Harbours")
    program.keys("Return")
    program.row("Harbours")  # "Places" opens for it
