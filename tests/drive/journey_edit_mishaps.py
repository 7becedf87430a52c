"""Files that are locked, damaged, changed or deleted while a person edits: the work stays, and so does the file."""
import subprocess
import sys

from drive import Desktop, make_pictures, wait_for

with Desktop(sys.argv[1]) as desktop:
    folder = desktop.home / "Pictures/Mishaps"
    make_pictures(folder, 4)
    first, second, third, fourth = sorted(folder.iterdir())
    imgtool = desktop.build / "bin/imgtool"
    desktop.run(imgtool, "stack", folder / "cut.orvc", first, second)
    cut = (folder / "cut.orvc").read_bytes()[:-20000]
    (folder / "cut.orvc").write_bytes(cut)
    (folder / "notes.jpg").write_text("no picture")
    (folder / "old.mp4").write_text("no film")

    def in_edit(name, size="900 × 600"):
        program.wait_title(name)
        program.find(f"{size}, 24 bit")

    def widen():
        program.menu("Edit", "Canvas size…")
        program.wait_title("Canvas size")
        program.type("1000")
        program.keys("Return")
        program.find("1000 × 600, 24 bit")

    def width(file):
        return int(desktop.run("identify", "-format", "%w", file))

    # A damaged file is refused, and View shows what it can.
    program = desktop.start("MirellDesk", folder)
    program.click_row("old.mp4")  # Manage itself says no
    program.click("29223")
    program.click("OK")
    program.click_row("cut.orvc")
    program.click("29223")
    program.click("OK")
    program.wait_focus("CImageViewWnd")
    assert (folder / "cut.orvc").read_bytes() == cut

    # Another program writes the file meanwhile: Save asks.
    program.keys("Next")
    program.wait_title(first.name)
    program.keys("ctrl+e")
    in_edit(first.name)
    widen()
    subprocess.run(["convert", "-size", "40x30", "xc:green", first], check=True)
    program.wait_notice("changed elsewhere")
    program.keys("ctrl+s")
    program.click("Cancel")
    assert width(first) == 40
    program.keys("ctrl+s")
    program.click("Replace")
    program.wait_notice("is saved")
    assert width(first) == 1000

    # It deletes the file: the picture stays, and Save writes it again.
    program.keys("Next")
    in_edit(second.name)
    widen()
    second.unlink()
    program.wait_notice("is gone")
    program.keys("Next")
    program.click("Save")
    in_edit(third.name)
    assert width(second) == 1000

    # Who leaves can also keep the file as it was, and the changes beside it.
    widen()
    program.keys("Next")
    program.click("Save as")
    program.wait_title("Save")
    program.type("Wide")
    program.keys("Return")
    in_edit(fourth.name)
    assert (width(third), width(folder / "Wide.jpg")) == (900, 1000)
    program.click_row(third.name)
    in_edit(third.name)

    # Deleting it here asks about the changes first.
    widen()
    program.menu("File", "Delete")
    program.click("Cancel")
    in_edit(third.name, "1000 × 600")

    # It is read-only: the changes stay, and may get another name.
    third.chmod(0o444)
    program.keys("ctrl+s")
    program.click("Save as")
    program.wait_title("Save")
    program.keys("Escape")
    in_edit(third.name, "1000 × 600")
    program.find("Not saved")
    third.chmod(0o644)

    # Of two files from a file manager one is no picture: the other is added.
    subprocess.run(["xclip", "-selection", "clipboard", "-t", "text/uri-list"], env=desktop.env, check=True, text=True,
                   input=f"{(folder / 'notes.jpg').as_uri()}\r\n{fourth.as_uri()}\r\n", stdout=subprocess.DEVNULL, stderr=subprocess.DEVNULL)
    program.wait_idle()
    program.keys("ctrl+v")
    program.click("OK")
    program.menu("Layer", "Flatten")
    program.wait_idle()

    # A copy leaves the picture unsaved, and its file as it was.
    before = third.read_bytes()
    program.menu("File", "Save a copy…")
    program.wait_title("Save a copy")
    program.type("copy")
    program.keys("Return")
    wait_for((folder / "copy.jpg").exists, "the copy")
    in_edit(third.name, "1000 × 600")
    program.keys("ctrl+w")
    program.click("Don't save")
    assert third.read_bytes() == before

    # View: another colour depth. Manage: automatic levels, and the way back.
    program.wait_focus("CImageViewWnd")
    program.wait_idle()
    program.menu("Edit", "Colour depth", "256 greys")
    program.wait_title("Save")
    program.type("grey.png")
    program.keys("Return")
    program.wait_title("grey.png")
    assert desktop.run("identify", "-format", "%[type] %z", folder / "grey.png") == "Grayscale 8"
    program.keys("Return")
    program.row("grey.png")  # comes before the third one, and moves it
    program.click_row(third.name)
    program.menu("Tools", "Auto levels…")
    program.click("Replace")
    wait_for(lambda: third.read_bytes() != before, "the new levels")
    program.wait_idle()
    levelled, trashed = third.read_bytes(), desktop.home / ".local/share/Trash/files" / third.name
    program.menu("Tools", "Auto levels…")
    program.click("Replace")
    wait_for(trashed.exists, "the version that was replaced")
    assert trashed.read_bytes() == levelled
    program.wait_idle()
    program.menu("Tools", "Originals", "Restore the original…")
    program.click("Restore")
    wait_for(lambda: third.exists() and third.read_bytes() == before, "the original")

    # A new picture takes no other one's name without a question.
    program.wait_idle()
    program.menu("File", "New picture…")
    program.wait_title("New picture")
    program.type("cut")
    program.keys("Return")
    program.wait_title("Replace file")
    program.keys("Return")
    program.wait_title("New picture")
    program.keys("ctrl+a")
    program.type("Card")
    program.keys("Return")
    in_edit("Card.orvc", "800 × 600")
    assert (folder / "cut.orvc").read_bytes() == cut
    program.keys("ctrl+w")

    # Several pictures as the layers of one.
    program.wait_idle()
    program.click_row(third.name)
    program.xdo("keydown", "ctrl")
    program.click_row(fourth.name)
    program.xdo("keyup", "ctrl")
    program.menu("File", "Open as layers")
    program.find("Not saved")
    program.menu("Layer", "Flatten")
    program.wait_idle()
    program.keys("ctrl+q")
    program.click("Don't save")
    wait_for(lambda: program.process.poll() == 0, "the end")
    assert not list(folder.glob("*unsaved*"))

    # What is typed arrives also where the picture can't be edited: the status bar says so, and a message waits.
    _, damaged, sound = make_pictures(desktop.home / "Pictures/Trip", 3)
    data = damaged.read_bytes()
    damaged.write_bytes(data[:data.rfind(b"\xff\xda") + 40])
    program = desktop.start("MirellDesk", sound)
    program.wait_idle()
    program.click_at(next(place for place in program.places("Edit") if place["class"] == "QToolButton"))
    in_edit(sound.name)
    program.menu("Window", "Layers")  # makes room
    program.menu("Window", "Properties")
    program.click("Headline")
    program.xdo("key", "Prior")
    program.wait_notice("can't be opened for editing")
    program.type("A t 5")
    program.xdo("key", "Next", "type", "Lake")
    program.xdo("key", "Prior")
    for path, text in ((damaged, "A t 5"), (sound, "Lake")):
        wait_for(lambda: text in desktop.run("exiftool", "-IPTC:Headline", path), f"“{text}” in {path.name}")
    program.wait_notice("can't be opened for editing")
    program.keys("Escape")
    program.click("OK")
    program.close()

    # Who never wants to be asked has a way out all the same when the picture can't be saved.
    desktop.run(imgtool.with_name("regedit"), "set", r"User\Software\Orv Systems\Mirell Hemlar\250", "AutoSaveChanges", "number", "1")
    fourth.chmod(0o444)
    program = desktop.start("MirellDesk", "--edit", fourth)
    in_edit(fourth.name)
    widen()
    program.keys("ctrl+w")
    program.click("Cancel")
    program.click("Don't save")
    program.wait_focus("CImageViewWnd")
    program.close()
