"""Files change while the catalog shows them; what was said about them outlives new names, folders and the trash."""
import os
import sys

from drive import Desktop, make_pictures, wait_for, wait_settled


def enter(program, text):
    program.type(text)
    program.keys("Return")


with Desktop(sys.argv[1]) as desktop:
    pictures, trash = desktop.home / "Pictures", desktop.home / ".local/share/Trash/files"
    first, second, third, _ = make_pictures(pictures / "Alps", 4)
    (pictures / "Best").mkdir()
    desktop.run(desktop.build / "bin/regedit", "set", r"User\Software\Orv Systems\Mirell Hemlar\250",
                "EnableFaceDetection", "number", "0")  # whose progress has a Cancel, too
    program = desktop.start("MirellDesk", first.parent)
    program.click_row(first.name)
    program.keys("shift+Right", "shift+Right", "ctrl+4")
    program.wait_idle()

    # The folder that is shown moves.
    program.drag(program.row("Alps"), program.row("Best"), until=(pictures / "Best/Alps").exists)
    alps = pictures / "Best/Alps"
    program.wait_notice("was moved")
    wait_for(lambda: [row for row in program.rows("Alps") if row["y"] > program.row("Best")["y"]], "its new place in the tree")
    program.wait_idle()
    assert "Alps" in program.title()
    program.keys("Up")  # it is still chosen there
    program.wait_title("Best")

    # Among the pictures with four stars: one moves and stays, one is deleted and comes back.
    program.menu("View", "Panes", "Catalog")
    program.click_row("4 stars")
    wait_for(lambda: not program.rows("IMG_004.jpg"), "the rated pictures")
    program.click_row(second.name)
    program.keys("alt+m")
    program.wait_title("Move to folder")
    enter(program, "~/Pictures")
    program.wait_notice("was moved to “Pictures”")
    program.wait_title("4 stars")
    program.click_row(third.name)
    program.keys("Delete")
    program.click("Delete")
    wait_for(lambda: not program.rows(third.name), "the deleted picture to go")
    program.row(second.name)
    (trash / third.name).rename(alps / third.name)
    desktop.start_again("MirellDesk", alps)
    program.row("IMG_004.jpg")
    program.wait_idle()
    program.menu("View", "Show only", "Rating", "4 stars")
    wait_for(lambda: program.rows(third.name) and not program.rows("IMG_004.jpg"), "its stars")

    program.click_row(first.name)
    program.keys("ctrl+shift+n")
    program.wait_notice("leave folders out")
    program.menu("View", "Show only", "All")

    # Long work is seen and can be cancelled.
    many = pictures / "Many"
    original, = make_pictures(many, 1, "Original.jpg", "3000x2000")
    for number in range(1000):
        os.link(original, many / f"{number}.jpg")
    desktop.start_again("MirellDesk", many)
    program.click_row("0.jpg")
    program.keys("ctrl+a", "ctrl+bracketright")
    wait_for(lambda: original.stat().st_nlink < 1000, "the first turns")

    def turning():  # the scan may be shown beside it, with a button of its own
        return next(({"x": place["x"], "y": place["y"]} for place in program.places("Cancel") if place["description"].startswith("Rotating")), None)
    program.click_at(wait_settled(turning, "the turning's Cancel"))
    wait_for(lambda: not turning(), "the work to end")
    assert original.stat().st_nlink > 100
    program.close()
