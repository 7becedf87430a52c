"""Pictures go to other programs, by menu and by key, whatever their names are; a program that is gone is named."""
import sys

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
    editor.unlink()
    program.keys("ctrl+alt+p")
    program.find("“Test editor” can't be started.")
