"""Pictures go to other programs, by menu and by keys, whatever their names are; a program that is gone is named."""
import sys
from pathlib import Path

from drive import Desktop, make_pictures, wait_for

with Desktop(sys.argv[1]) as desktop:
    folder = desktop.home / "Pictures/For others"
    first, second = make_pictures(folder, 2)
    odd = folder / "a $(touch x) 'b\".jpg"
    second.rename(odd)

    said = desktop.home / "said"
    editor = desktop.home / "my editor"
    editor.write_text(f"#!/bin/sh\nfor one in \"$@\"; do echo \"$one\"; done > '{said}.new'\nmv '{said}.new' '{said}'\n")
    editor.chmod(0o755)
    entries = desktop.home / ".local/share/applications"
    entries.mkdir(parents=True)
    (entries / "test-editor.desktop").write_text(
        f'[Desktop Entry]\nType=Application\nName=Test editor\nExec="{editor}" --open %F\nMimeType=image/jpeg;\n')

    former, away = entries / "former.desktop", desktop.home / "former.desktop"
    former.write_text((entries / "test-editor.desktop").read_text().replace("Test", "Former"))

    for name, answer in {"xdg-mime": "echo writer.desktop", "xdg-open": f"exec '{editor}' \"$1\""}.items():
        tool = desktop.folder / "bin" / name
        tool.parent.mkdir(exist_ok=True)
        tool.write_text(f"#!/bin/sh\n{answer}\n")
        tool.chmod(0o755)
    desktop.env["PATH"] = f"{desktop.folder}/bin:{desktop.env['PATH']}"

    def wait_said(*lines):
        wait_for(said.exists, "the other program")
        assert said.read_text().splitlines() == list(map(str, lines)), said.read_text()
        said.unlink()

    program = desktop.start("MirellDesk", folder)
    program.click_row(first.name)
    program.wait_idle()
    program.keys("ctrl+a")
    program.menu("File", "Open with", "Test editor")
    wait_said("--open", *sorted([first, odd], key=lambda path: path.name.lower()))

    # What the list shows, as a text.
    program.menu("File", "List of the files")
    wait_for(said.exists, "the text")
    text = Path(said.read_text().strip()).read_text()
    said.unlink()
    assert "2 files,   0 folders," in text and odd.name in text, text

    def look_for_programs():
        program.menu("File", "Open with")
        program.keys("Escape", "Escape", "Escape")
        program.wait_idle()

    # Keys of one's own. A program that has gone since doesn't keep them, also when it comes back.
    def give_keys(name):
        program.menu("Window", "Customise…")
        program.click("Keyboard")
        program.click("Find a command")
        program.type(name)
        program.click_row(name)
        program.click("New keys")
        program.keys("ctrl+alt+j")
        program.click("Assign")
        program.click("Apply")
        program.wait_title("For others")
    give_keys("Former editor")
    former.rename(away)
    look_for_programs()
    give_keys("Test editor")
    away.rename(former)
    look_for_programs()
    program.click_row(first.name)
    program.keys("ctrl+alt+j")
    wait_said("--open", first)

    # The folder for one's own plug-in filters is there as soon as somebody wants to put one into it.
    plug_ins = desktop.home / ".local/share/Orv Systems/3rd Party Plugins"
    program.keys("alt+o")
    program.wait_title("Options")
    program.keys("End")
    program.click_row("Edit mode")
    program.click_row(str(plug_ins))
    program.click("Open")
    wait_said(plug_ins)
    assert plug_ins.is_dir()
    program.click("Cancel")
    program.wait_title("For others")

    # The one that is used most has a key. It is chosen at its first use.
    program.click_row(first.name)
    program.keys("ctrl+alt+p")
    program.wait_title("Other programs")
    program.type("Test")  # the list goes to the first name that begins so
    program.click("Save")
    wait_said("--open", first)
    program.keys("Return")
    program.wait_title(first.name)
    program.keys("ctrl+alt+p")
    wait_said("--open", first)
    program.keys("Escape")
    program.wait_title("For others")

    # Programs that the desktop doesn't know have their names, their places in the menu, and keep their keys.
    def offered():
        program.menu("File", "Open with")
        wait_for(lambda: "Test editor" in [item["text"] for item in program.menu_items()], "the programs")
        names = [item["text"] for item in program.menu_items()]
        program.keys("Escape", "Escape", "Escape")
        return names
    program.menu("Tools", "Other programs…")
    program.click("Name")
    program.type("Mine")
    program.click("Command")
    program.type(f'"{editor}" --mine')
    program.click("Save")  # without "Add"
    program.wait_title("For others")
    assert offered()[0] == "Mine"
    program.menu("Tools", "Other programs…")
    program.click_row("Mine")
    program.click("Move down")
    program.click("Name")
    program.keys("ctrl+a")
    program.type("Yours")
    program.click("Save")
    program.wait_title("For others")
    assert offered()[1] == "Yours"
    program.menu("Tools", "Other programs…")
    program.click_row("Yours")
    program.click("Name")
    program.type(" again")
    program.click("Remove")
    program.keys("Return")  # and what was typed about it is gone, too
    program.wait_title("For others")
    assert not [name for name in offered() if "Yours" in name]

    # Some take one file alone, and say so.
    entry = entries / "test-editor.desktop"
    entry.write_text(entry.read_text().replace("%F", "%f"))
    offered()
    program.wait_idle()
    program.keys("ctrl+a", "ctrl+alt+p")
    program.find("“Test editor” opens only one file at a time.")
    program.keys("Return")
    program.click_row(first.name)
    editor.unlink()
    program.keys("ctrl+alt+p")
    program.find("“Test editor” can't be started.")
