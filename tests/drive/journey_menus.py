"""The menus, panes and bars of the Manage window: what is offered when, by keyboard too, and what stays."""
import subprocess
import sys

from drive import Desktop, make_pictures, wait_for


def items(*path, state="enabled"):
    program.menu(*path)
    wait_for(lambda: path[-1] not in [item["text"] for item in program.menu_items()], "the last menu")
    found = {item["text"] for item in program.menu_items() if item[state]}
    program.keys(*["Escape"] * (len(path) + 1))
    return found


def wait_first(name):
    def first():
        places = {picture.name: program.rows(picture.name) for picture in pictures}
        return min((found[0]["y"], found[0]["x"], name) for name, found in places.items() if found)[2]
    program.wait_idle()
    wait_for(lambda: first() == name, f"“{name}” in front")


with Desktop(sys.argv[1]) as desktop:
    summer = desktop.home / "Pictures/Summer"
    pictures = make_pictures(summer, 4)
    (summer / "Beach").mkdir()
    (summer / "notes.txt").write_text("Bring the tripod")
    subprocess.run(["exiv2", "-Mset Iptc.Application2.CountryName Italy", pictures[1]], check=True)
    program = desktop.start("MirellDesk", summer)
    program.wait_idle()

    asked = {"Delete", "Rename", "Copy picture", "Tag"}
    assert not items("Edit") & asked
    for row, offered in [("Beach", {"Delete", "Rename"}), ("notes.txt", asked - {"Copy picture"}), ("IMG_001.jpg", asked)]:
        program.click_row(row)
        assert items("Edit") & asked == offered, row

    for pane in ["CViewFilterCtrl", "CPropertyBar2", "CFolderTreeBar", "CAdvancedFileListCtrl"]:
        program.keys("F6")
        program.wait_focus(pane)

    # Tab goes round, past the pane that is behind another one.
    for _ in range(16):
        program.keys("shift+Tab")
        program.wait_idle()
        assert "CCategoryTreeBar" not in program.ask({"state": True})["focus"]
    program.click_row("IMG_001.jpg")

    # An order of one's own, in a category; from there back to the picture in its folder.
    program.menu("Edit", "Select", "All pictures")
    program.menu("Edit", "Category", "Places")
    program.menu("View", "Panes", "Catalog")
    program.click_row("Places")
    wait_for(lambda: not program.rows("notes.txt") and program.rows("IMG_004.jpg"), "the category")
    program.menu("View", "Sort by", "Own order")
    front = program.row("IMG_001.jpg")
    program.drag(program.row("IMG_003.jpg"), front | {"x": front["x"] - 60}, until=lambda: program.row("IMG_003.jpg")["x"] == front["x"])
    assert items("View", "Sort by", state="checked") == {"Own order", "Ascending"}
    program.menu("View", "Sort by", "Forget own order")
    wait_first("IMG_001.jpg")
    program.click_row("IMG_004.jpg")
    program.menu("File", "Go to its folder")
    program.row("notes.txt")
    wait_for(lambda: "Copy picture" in items("Edit"), "the picture to be selected")

    program.menu("View", "Group by", "Place", "Country")
    wait_first("IMG_002.jpg")

    program.click("Details")
    program.click("FileListHeader", button=3)
    assert "Choose columns…" in [item["text"] for item in program.menu_items()]
    program.keys("Escape")

    # A button of one's own below the list, and the tasks beside it, are there at the next start.
    program.menu("Window", "Toolbar below the list")
    program.menu("View", "Panes", "Tasks")
    program.menu("Window", "Customise…")
    program.click("Bar")
    program.click_row("Toolbar below the list")
    program.click_row("New link…", double=True)
    program.click("Apply")
    program.find(2026)
    program.close()
    program = desktop.start("MirellDesk", summer)
    program.find(2026)
    program.click_row("IMG_001.jpg")
    program.find("Type keywords")

    program.menu("Window", "Reset the layout")
    wait_for(lambda: not program.places(2026) and not program.places("Type keywords"), "the first layout")
    program.close()
