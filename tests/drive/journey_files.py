"""Files and folders are copied, moved, linked, named and deleted: by dialog, clipboard and drag, in list and trees."""
import subprocess
import sys

from drive import Desktop, make_pictures, wait_for
from tables import read_table


def answer(program, button):
    program.click(button)
    wait_for(lambda: not program.places(button), f"“{button}” to go")


def ready(program, title):
    """The window has the keyboard again, and nothing is on its way."""
    program.wait_title(title)
    program.wait_idle()


def enter(program, text):
    program.type(text)
    program.keys("Return")


with Desktop(sys.argv[1]) as desktop:
    pictures = desktop.home / "Pictures"
    summer, best, trash = pictures / "Summer", pictures / "Best", desktop.home / ".local/share/Trash/files"
    first, second, third, fourth = make_pictures(summer, 4)
    old = make_pictures(best, 1, size="300x400")[0].read_bytes()
    (summer / "IMG_002.jpg.xmp").write_text("<x:xmpmeta xmlns:x='adobe:ns:meta/'/>")
    third.chmod(0o444)
    program = desktop.start("MirellDesk", summer)

    # Of several, some of which are there already, the notice says what didn't go.
    make_pictures(pictures / "Some", 1)
    program.keys("ctrl+a", "alt+c")
    program.wait_title("Copy to folder")
    enter(program, "~/Pictures/Some")
    answer(program, "Skip")
    program.wait_notice("3 items were copied to “Some”. Left out: “IMG_001.jpg”.")
    ready(program, "Summer")

    # Into a folder that is typed; what it replaces goes to the trash.
    program.click_row("IMG_001.jpg")
    program.keys("alt+c")
    program.wait_title("Copy to folder")
    enter(program, "~/Pictures/Best")
    answer(program, "Replace")
    program.wait_notice("was copied to “Best”")
    assert (best / first.name).read_bytes() == first.read_bytes() and (trash / first.name).read_bytes() == old

    # What was pasted is selected, also where it replaced something.
    ready(program, "Summer")
    program.keys("ctrl+c")
    program.click_row("Some")
    ready(program, "Some")
    program.keys("ctrl+v")
    answer(program, "Replace")
    wait_for(lambda: not program.places("Nothing selected"), "the pasted picture to be selected")
    program.click_row("Summer")

    # The next time that folder is proposed.
    ready(program, "Summer")
    program.click_row("IMG_002.jpg")
    program.keys("alt+m")
    program.wait_title("Move to folder")
    program.keys("Return")
    program.wait_notice("was moved to “Best”")
    assert (best / "IMG_002.jpg.xmp").exists() and not second.exists()

    # Enter on Cancel cancels; a read-only file asks once more.
    ready(program, "Summer")
    wait_for(lambda: not program.rows("IMG_002.jpg"), "the next picture to take its place")  # and the selection
    program.keys("Delete")
    wait_for(lambda: program.title() == "MirellDesk", "the question")
    program.keys("Tab", "Return")
    ready(program, "Summer")
    program.keys("Delete")
    program.click("Delete")
    program.find("“IMG_003.jpg” is read-only.")
    assert third.exists()
    answer(program, "Delete")
    wait_for((trash / third.name).exists, "the file in the trash")

    ready(program, "Summer")
    program.drag(program.row("IMG_004.jpg"), program.row("Best"), (best / fourth.name).is_symlink, key="ctrl+shift")

    # A picture without a file.
    copied = subprocess.Popen(["xclip", "-quiet", "-selection", "clipboard", "-t", "image/jpeg", first], env=desktop.env,
                              stderr=subprocess.DEVNULL)
    desktop.started.append(copied)
    wait_for(lambda: "image/jpeg" in desktop.run("xclip", "-o", "-selection", "clipboard", "-t", "TARGETS"), "the clipboard")
    program.keys("ctrl+v")
    program.wait_title("Save picture from clipboard")
    program.keys("Return")
    program.row("Clipboard.png")

    # In the place of another picture it doesn't get that one's stars.
    def stars():
        return [row["RATING"] for row in read_table(catalog, "Asset") if row["NAME"] == "Clipboard.png"]
    ready(program, "Summer")
    program.click_row("Clipboard.png")
    program.keys("ctrl+4")
    catalog = next(desktop.home.rglob("Asset.dbf")).parent
    wait_for(lambda: stars() == [4], "the stars")
    program.keys("ctrl+v")
    program.wait_title("Save picture from clipboard")
    program.keys("ctrl+a")
    enter(program, str(summer / "Clipboard.png"))
    answer(program, "Replace")
    wait_for((trash / "Clipboard.png").exists, "the other picture in the trash")
    wait_for(lambda: stars() == [0], "a record of its own")

    # The folder that is shown vanishes: neither its neighbour in the tree nor the folder above takes its place.
    def delete():
        program.keys("Delete")
        answer(program, "Delete")
    for vanish in (pictures / "Brief").rmdir, delete:
        (pictures / "Brief").mkdir()
        program.click_row("Brief")
        ready(program, "Brief")
        vanish()
        wait_for(lambda: not program.rows("Brief"), "the folder to go")
        program.menu("Edit")
        wait_for(lambda: [place["enabled"] for place in program.places(2031)] == [False], "nothing to delete")
        program.keys("Escape")
        program.click_row("Summer", double=True)  # in the tree or the list
        ready(program, "Summer")

    # A favourite follows its folder, and stays when that has gone.
    program.click_row("Best", button=3)
    program.click("Add to favourites")
    favorites = desktop.home / ".local/share/Orv Systems/Favorites"
    wait_for((favorites / "Best").is_symlink, "the favourite")
    program.click("Folders")
    program.click_row("Best", button=3)
    program.click("Cut")
    program.click_row("Summer", button=3)
    program.click("Paste")
    wait_for(lambda: (favorites / "Best").resolve() == (summer / "Best").resolve(), "the favourite to follow")
    (summer / "Best").rename(desktop.home / "Elsewhere")
    program.click("Favourites")
    wait_for(lambda: len(program.rows("Best")) == 1, "the favourite alone")
    program.click_row("Best", button=3)
    program.click("Remove from the favourites")
    wait_for(lambda: not (favorites / "Best").is_symlink(), "the favourite to go")
    assert (desktop.home / "Elsewhere/IMG_002.jpg").exists()
    assert program.close() < 2

    # The session ends while a card is copied: the next start says that it isn't all there.
    card, copied = desktop.home / "Card", pictures / "Copied"
    card.mkdir()
    copied.mkdir()
    for number in range(3000):
        (card / f"{number}.jpg").write_bytes(old)
    program = desktop.start("MirellDesk", card)
    program.click_row("0.jpg")
    program.keys("ctrl+a", "alt+c")
    program.wait_title("Copy to folder")
    enter(program, copied)
    with program.stopped_when(lambda: any(copied.iterdir()), "the first picture"):
        program.process.terminate()
    program.close()
    assert len(list(copied.iterdir())) < 3000
    program = desktop.start("MirellDesk", "--tray")  # as at login; its first window says so
    assert program.windows() == []
    desktop.start_again("MirellDesk", card)
    program.find("Copying files: this wasn't finished when the last session ended. Do it again.")

    # Or while it waits for an answer.
    program.click_row("0.jpg")
    program.keys("ctrl+a", "alt+c")
    program.wait_title("Copy to folder")
    enter(program, copied)
    program.find("Skip")
    program.close()
    program = desktop.start("MirellDesk", card)
    program.find("Copying files: this wasn't finished when the last session ended. Do it again.")
    program.close()

    # A signal to end waits for stars, but nothing does when the display goes.
    program = desktop.start("MirellDesk", card)
    program.click_row("0.jpg")
    program.wait_idle()
    program.keys("ctrl+a")
    catalog = next(desktop.home.rglob("Asset.dbf"))
    before = catalog.stat().st_mtime_ns
    program.xdo("key", "ctrl+4")
    with program.stopped_when(lambda: catalog.stat().st_mtime_ns != before, "the first star"):
        desktop.server.kill()
    assert program.process.wait(60) == 1
    assert "Changing files" in desktop.run(desktop.build / "bin/regedit", "list", r"User\Software\Orv Systems\Mirell Hemlar\250")
