"""What somebody has said about pictures in Lightroom comes along, also when the folders had another place there."""
import sqlite3
import sys

from drive import Desktop, make_pictures, wait_for
from tables import read_table

TABLES = """
create table AgLibraryRootFolder (id_local, name, absolutePath, relativePathFromCatalog);
create table AgLibraryFolder (id_local, rootFolder, pathFromRoot);
create table AgLibraryFile (id_local, folder, baseName, extension, originalFilename);
create table Adobe_images (id_local, rootFile, rating, colorLabels, masterImage);
create table AgLibraryCollection (id_local, parent, creationId, name, systemOnly);
create table AgLibraryCollectionImage (collection, image);
create table AgLibraryKeyword (id_local, parent, name);
create table AgLibraryKeywordImage (tag, image);
insert into AgLibraryRootFolder values (1, 'Photos', 'D:/Photos/', null);
insert into AgLibraryFolder values (2, 1, 'Summer/'), (3, 1, 'Lost/');
insert into AgLibraryFile values (4, 2, 'IMG_001', 'JPG', ''), (5, 2, 'IMG_002', 'jpg', ''), (6, 3, 'gone', 'jpg', '');
insert into Adobe_images values (7, 4, 4.0, 'Red', null), (8, 5, null, '', null);
insert into AgLibraryCollection values (9, null, 'com.adobe.ag.library.collection', 'Best', 0.0);
insert into AgLibraryCollectionImage values (9, 7);
insert into AgLibraryKeyword values (10, null, null), (11, 10, 'Beach');
insert into AgLibraryKeywordImage values (11, 8);
"""

with Desktop(sys.argv[1]) as desktop:
    photos = desktop.home / "Photos"
    make_pictures(photos / "Summer", 3)
    source = desktop.home / "Pictures/Lightroom/Lightroom Catalog.lrcat"
    source.parent.mkdir(parents=True)
    with sqlite3.connect(source) as catalog:
        catalog.executescript(TABLES)
    before = source.read_bytes()

    program = desktop.start("MirellDesk", photos / "Summer")
    program.row("IMG_003.jpg")
    program.wait_idle()
    program.menu("Tools", "Catalog", "Import from Lightroom…")
    program.wait_title("Import from Lightroom")
    program.click("Next")
    wait_for(lambda: program.places(str(source)), "the usual catalog")  # found by itself
    program.click("Next")
    program.click("Import")
    program.wait_title("Where are these disks now?")
    program.click("Browse…")
    program.wait_title("Folder")
    program.type(photos)
    program.keys("Return")
    program.wait_title("Where are these disks now?")
    program.click("Continue")
    wait_for(lambda: program.places("The import is finished"), "the end", 60)
    assert program.places("Pictures found: 2\nPictures that aren't here: 1\nNone of their pictures was found in these folders:")
    program.click("Finish")
    program.wait_idle()
    assert source.read_bytes() == before

    program.menu("View", "Show only", "Rating", "4 stars")
    wait_for(lambda: program.rows("IMG_001.jpg") and not program.rows("IMG_003.jpg"), "the rated picture")
    known = desktop.home / ".local/share/Orv Systems/Catalogs/250Hemlar/Default"
    assert "Beach" in {row["NAME"] for row in read_table(known, "Keyword")}
    assert "Best" in {row["NAME"] for row in read_table(known, "Collection")}
