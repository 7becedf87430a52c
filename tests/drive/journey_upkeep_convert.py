"""The catalog of any earlier version comes back: each format by itself, and one as a person brings it in."""
import shutil
import sys

import old_catalogs
from drive import Desktop, make_pictures, wait_for
from tables import read_table


def rows(catalog, table, id_column):
    return {int(row[id_column]): row for row in read_table(catalog, table)}


def path(nodes, node):
    return path(nodes, int(nodes[node]["PRNT_ID"])) + [nodes[node]["NAME"]] if node else []


def check(catalog, version):
    assets, folders = rows(catalog, "Asset", "ASSET_ID"), rows(catalog, "Folder", "FOLDER_ID")
    keywords, categories = rows(catalog, "Keyword", "KW_ID"), rows(catalog, "Category", "CAT_ID")
    assert {asset["NAME"]: asset["RATING"] for asset in assets.values()} == {"Été.jpg": 4, "Winter.jpg": 0}, (version, assets)
    assert assets[1]["CAPTION"] == old_catalogs.CAPTION, (version, assets[1])
    assert path(folders, int(assets[1]["FOLDER_ID"])) == ["\\", *old_catalogs.FOLDERS], (version, folders)
    links = {(int(link["ASSET_ID"]), *path(keywords, int(link["KW_ID"]))) for link in rows(catalog, "JoinKeywordAsset", "ID").values()}
    assert links == {(1, *old_catalogs.KEYWORD), (2, *old_catalogs.KEYWORD)}, (version, links)
    assert len(keywords) == 3, (version, keywords)
    links = {(int(link["ASSET_ID"]), *path(categories, int(link["CAT_ID"]))) for link in rows(catalog, "JoinCategoryAsset", "ID").values()}
    assert links == {(1, "Places", "Österreich")}, (version, links)
    assert [root["ICON_ID"] for root in rows(catalog, "CategoryRoot", "CAT_ROOTID").values()][-1] > 17000, version
    if version >= (1, 4):
        assert [day["DESC"] for day in rows(catalog, "DateInfo", "DATEINFOID").values()] == ["Snow at last"], version
    if version == (1, 3):  # the light of the first developer, wherever its catalog lies
        assert ">4800<" in assets[1]["RPP"], assets[1]
    if version < (1, 6):  # the files don't know all of it: also a keyword alone waits to be written
        assert {asset["ORVDBUPOFF"] for asset in assets.values()} == {1}, (version, assets)


with Desktop(sys.argv[1], welcome=True) as desktop:
    for version in old_catalogs.VERSIONS:
        old, new = desktop.folder / "old", desktop.folder / "new"
        old_catalogs.write_catalog(old, version)
        before = {file.name: file.read_bytes() for file in old.iterdir()}
        said = desktop.run(desktop.build / "bin/cataloger", new, "convert", old)
        assert f"{1 + (version >= (1, 4))} entries" in said, (version, said)  # a lost picture, and a second text of a day
        assert before == {file.name: file.read_bytes() for file in old.iterdir()}, version
        check(new, version)
        shutil.rmtree(old)
        shutil.rmtree(new)

    # Its texts were written in the code page of the person's language.
    old_catalogs.write_catalog(old, (1, 4), "cp1250", "Żółw – 10 €")
    desktop.run("env", "LC_ALL=pl_PL.UTF-8", desktop.build / "bin/cataloger", new, "convert", old)
    assert rows(new, "Asset", "ASSET_ID")[1]["CAPTION"] == "Żółw – 10 €"
    shutil.rmtree(old)
    shutil.rmtree(new)

    # Before that, a catalog was one file.
    old, new = desktop.folder / "old", desktop.folder / "new"
    old_catalogs.write_image_database(old)
    said = desktop.run(desktop.build / "bin/cataloger", new, "convert", old / "ImageDB.ddf")
    assert "0 entries left out, 0 tables" in said, said
    assets, folders = rows(new, "Asset", "ASSET_ID"), rows(new, "Folder", "FOLDER_ID")
    keywords, categories = rows(new, "Keyword", "KW_ID"), rows(new, "Category", "CAT_ID")
    ids = {asset["NAME"]: number for number, asset in assets.items()}
    assert set(ids) == {*old_catalogs.FOLDERS, "Été.jpg", "Winter.jpg"}, assets
    picture = assets[ids["Été.jpg"]]
    assert (picture["SORT_ORDER"], assets[ids["Winter.jpg"]]["SORT_ORDER"]) == (2, 1), assets
    assert picture["CAPTION"] == old_catalogs.CAPTION and assets[ids["Pictures"]]["CAPTION"] == "Mine", assets
    assert path(folders, int(picture["FOLDER_ID"])) == ["\\", *old_catalogs.FOLDERS], folders
    links = {(int(link["ASSET_ID"]), *path(keywords, int(link["KW_ID"]))) for link in rows(new, "JoinKeywordAsset", "ID").values()}
    assert links == {(ids["Été.jpg"], "Hütte"), (ids["Winter.jpg"], "Hütte"), (ids["Été.jpg"], "Schnee")}, links
    links = {(int(link["ASSET_ID"]), *path(categories, int(link["CAT_ID"]))) for link in rows(new, "JoinCategoryAsset", "ID").values()}
    assert links == {(ids["Été.jpg"], "Mirell 5.x", "Places", "Österreich")}, links

    # The disk of the old computer lies in a folder of this one.
    disk = desktop.home / "Old disk"
    pictures = disk.joinpath(*old_catalogs.FOLDERS)
    make_pictures(pictures, 2)
    (pictures / "IMG_001.jpg").rename(pictures / "Été.jpg")
    (pictures / "IMG_002.jpg").rename(pictures / "Winter.jpg")
    old_catalogs.write_catalog(desktop.home / ".local/share/Orv Systems/Catalogs/160/Default", (1, 11))
    program = desktop.start("MirellDesk")
    program.wait_title("Welcome")
    program.click("Next")
    program.click("Next")
    program.click("Bring in the catalog of an earlier version…")
    program.wait_title("Import catalog")
    program.click("Found on this computer")
    program.keys("Down", "Return")
    program.click("Read its pictures again afterwards")
    program.click("Import")
    program.wait_title("Where are these disks now?")
    program.click("Browse…")
    program.wait_title("Folder")
    program.type(disk)
    program.keys("Return")
    program.wait_title("Where are these disks now?")
    program.click("Continue")
    wait_for(lambda: program.places("The catalog has been imported"), "the end", 60)
    program.click("Restart")
    desktop.end_restarted(program)
    catalogs = desktop.home / ".local/share/Orv Systems/Catalogs/250Hemlar"
    program = desktop.start("MirellDesk", desktop.home)
    widths = lambda: {row["WIDTH"] for row in read_table(catalogs / "Default", "Asset") if row["NAME"].endswith(".jpg")}
    wait_for(lambda: widths() == {900}, "the pictures to be read again", 60)
    program.close()
    program = desktop.start("MirellDesk", pictures)
    program.row("Winter.jpg")
    program.menu("View", "Show only", "Rating", "4 stars")
    wait_for(lambda: not program.rows("Winter.jpg"), "the others to go")
    program.row("Été.jpg")
    assert [place.name for place in catalogs.rglob("*") if place.is_dir()] == ["Default"], "only the catalog is left"
