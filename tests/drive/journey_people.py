"""Names a face, a group and a drawn frame, answers suggestions, merges two people, limits them to a folder, finds them in
Manage, after a restart, and in an empty catalog."""
import shutil
import subprocess
import sys
import time

from drive import Desktop, wait_for


def fact(program, pattern, numbers):
    """The status bar's number, as soon as it is one of these."""
    def find():
        return next((n for n in numbers if program.places(pattern.format(n, "" if n == 1 else "s"))), None)
    return wait_for(find, f"the fact “{pattern}”")


def search_is_over(program):
    quiet = 0
    while quiet < 20:  # the next pictures may be on their way
        quiet = 0 if program.places("FaceSearch") else quiet + 1
        time.sleep(0.1)


def search_folders(program):
    for folder in ("Family", "Journey"):
        program.click_row(folder, double=True)
        program.wait_title(folder)
        program.wait_idle(120)  # until all pictures are known, and wait to be searched
        search_is_over(program)
        program.keys("alt+Up")
        program.wait_title("Pictures")


def name_first(program, name, chosen=None):
    program.click_row("Who is this?")
    if chosen:
        wait_for(lambda: program.places(chosen), f"“{chosen}”")
    program.wait_idle()
    program.keys("F2")
    program.wait_focus("CLabelEdit")
    program.type(name)
    program.keys("Return")
    program.wait_idle()


with Desktop(sys.argv[1]) as desktop:
    pictures = desktop.home / "Pictures"
    copies = {"half": ("-resize", "50%"), "mirrored": ("-flop",), "darker": ("-modulate", "80"), "lighter": ("-modulate", "115"),
              "turned": ("-rotate", "6")}
    for folder in ("Family", "Journey"):
        (pictures / folder).mkdir(parents=True)
    for sample in sorted((desktop.build / "test-data/faces").glob("*.jpg")):
        shutil.copy(sample, pictures / "Family")
        for name, change in copies.items():
            subprocess.run(["convert", sample, *change, pictures / "Journey" / f"{name} {sample.name}"], check=True)

    program = desktop.start("MirellDesk")
    program.wait_title("Pictures")
    search_folders(program)

    # One face gets a name, which is suggested for those that look like it. One more is hers, one isn't.
    pane_height = program.find("Preview")["height"]
    program.click("29227")
    program.find("PeopleViews")
    program.keys("ctrl+2")
    name_first(program, "Anna")
    program.keys("ctrl+1")
    program.click_row("Anna", double=True)
    fact(program, "{} face{}", [1])
    program.click_row("Anna?")
    program.wait_idle()
    program.keys("ctrl+Return")
    fact(program, "{} face{}", [2])
    program.wait_idle()  # those who look like her are still being suggested
    left = fact(program, "{} suggestion{}", range(1, 20))
    program.click_row("Anna?")
    program.wait_idle()
    program.keys("Delete")
    fact(program, "{} suggestion{}", [left - 1])
    fact(program, "{} face{}", [2])

    # A whole group gets a name, and both become one person.
    program.keys("ctrl+2", "ctrl+g")
    name_first(program, "Bea", "Selected groups: 1")
    program.keys("ctrl+1")
    program.row("Bea")
    program.wait_idle()
    program.keys("ctrl+a")
    program.wait_idle()
    program.keys("ctrl+m")
    program.find("MergedName")
    program.type("Clara")
    program.keys("Return")
    program.row("Clara")
    wait_for(lambda: not program.rows("Bea") and not program.rows("Anna"), "one person")
    faces = fact(program, "{} face{}", range(5, 20))

    # A face leads to its picture, and back to where one was.
    program.click_row("Clara", double=True)
    fact(program, "{} face{}", [faces])
    program.wait_idle()
    program.keys("Home", "Return")
    program.wait_title(".jpg")
    program.wait_idle()
    program.keys("shift+d")
    picture = program.find("Picture")
    corner = {"x": picture["x"] + 100, "y": picture["y"] + 100}
    program.drag_once(corner, {"x": corner["x"] + 100, "y": corner["y"] + 120}, None)
    program.click_at({"x": corner["x"] + 50, "y": corner["y"] + 138})
    program.find("FaceName")
    program.type("Dora")
    program.keys("Return")
    program.menu("Tools", "Faces in People mode")
    program.find("PersonName")
    program.keys("alt+Left")
    program.row("Clara")

    # Folders limit what is shown.
    program.click_row("Family")
    fact(program, "{} face{}", range(1, faces))
    program.click("41732")  # all folders
    program.xdo("mousemove", 800, 500)  # its tip hides the facts
    fact(program, "{} face{}", [faces + 1])  # with Dora's

    # Manage finds her pictures.
    program.click("29219")
    program.wait_title("Pictures")
    assert program.find("Preview")["height"] == pane_height  # panes don't grow with each change of the mode
    program.find("Catalog")  # the tab: the properties at the right may have a group of this name
    program.click_at(min(program.places("Catalog"), key=lambda place: place["x"]))
    program.click_row("Clara")
    program.wait_title("Clara")
    program.wait_idle()
    program.close()

    program = desktop.start("MirellDesk")
    program.wait_title("Clara")
    program.wait_idle()
    program.click("29227")
    program.row("Dora")
    program.click_row("Clara", double=True)
    fact(program, "{} face{}", [faces])

    # The files keep the names, also without the catalog.
    program.click("29219")
    program.click_row("Clara")
    program.wait_title("Clara")
    program.wait_idle()
    program.keys("ctrl+a")
    program.menu("Tools", "Faces", "Write the names into the files")
    program.click("Write the names into the files")
    program.wait_idle()
    program.close()
    shutil.rmtree(desktop.home / ".local/share/Orv Systems/Catalogs")

    program = desktop.start("MirellDesk", pictures)
    program.wait_title("Pictures")
    search_folders(program)
    program.click("29227")
    program.row("Dora")
    program.click_row("Clara", double=True)
    fact(program, "{} face{}", range(faces, 40))  # and whoever looks just like her
    program.close()
