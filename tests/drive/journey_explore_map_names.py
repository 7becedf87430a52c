"""Fills in what places are called: by the data that comes with the program, and by a service that people have named."""
import json
import shutil
import subprocess
import sys
from pathlib import Path

from drive import SAMPLES, Desktop, make_pictures, wait_for
from map_servers import MapServer

FIELDS = ["Country-PrimaryLocationName", "Country-PrimaryLocationCode", "Province-State", "City", "Sub-location"]

GEOTAGGED = ["pic1/IMG_20200827_231612.jpg", "pic2/IMG_20191224_234846.jpg", "pic2/IMG_20200124_231153.jpg", "pic2/IMG_20200608_111614.jpg"]


def names(photo):
    facts = json.loads(subprocess.run(["exiftool", "-j", *(f"-IPTC:{field}" for field in FIELDS), photo], capture_output=True, text=True).stdout)[0]
    return [facts.get(field) for field in FIELDS]


def take(photo, latitude, longitude):
    subprocess.run(["exiftool", "-q", "-overwrite_original", f"-GPSLatitude={latitude}", f"-GPSLatitudeRef={latitude}",
                    f"-GPSLongitude={longitude}", f"-GPSLongitudeRef={longitude}", photo], check=True)


def main(build):
    server = MapServer()
    with Desktop(build) as desktop:
        server.tell(desktop)
        folder = desktop.home / "Pictures" / "Trip"
        paris, sea, plain, protected, moved = make_pictures(folder, 5, size="300x200")
        take(paris, 48.85837, 2.29448)
        take(sea, 30, -40)
        take(protected, 48.2, 16.37)
        take(moved, 23.5, 2)  # from Paris into the Sahara, where nothing has a name
        subprocess.run(["exiftool", "-q", "-overwrite_original", "-IPTC:Country-PrimaryLocationName=France", "-IPTC:City=Paris", moved], check=True)
        subprocess.run(["exiftool", "-q", "-overwrite_original", "-IPTC:Province-State=Around Paris", paris], check=True)
        protected.chmod(0o444)
        program = desktop.start("MirellDesk", folder)
        program.click_row(paris.name)
        program.wait_idle()

        program.keys("ctrl+a")
        program.menu("Tools", "Metadata", "Places", "Fill in the names of the places")
        program.click("Keep them")
        program.wait_title("Writing place names")
        in_dialog = {photo.name for photo in (paris, sea, plain, protected) if any(place["enabled"] for place in program.rows(photo.name))}
        assert in_dialog == {sea.name, protected.name}, in_dialog
        program.keys("Escape")
        program.wait_idle()
        assert names(paris)[:4] == ["France", "FRA", "Around Paris", "Paris"], names(paris)
        assert names(moved) == ["Algeria", "DZA", None, None, None], names(moved)
        assert names(sea) == names(plain) == names(protected) == [None] * 5
        program.click_row(paris.name)
        program.wait_idle()
        program.menu("Tools", "Metadata", "Places", "Fill in the names of the places")
        program.click("Replace")
        wait_for(lambda: names(paris)[2] == "Île-de-France", "the name that was found")
        program.close()
        assert not server.questions

        # Photographs as a telephone takes them.
        trip = desktop.home / "Pictures" / "Real"
        trip.mkdir()
        photos = [Path(shutil.copy(SAMPLES / name, trip)) for name in GEOTAGGED]
        program = desktop.start("MirellDesk", trip)
        program.click_row(photos[0].name)
        program.wait_idle()
        program.keys("ctrl+a")
        program.menu("Tools", "Metadata", "Places", "Fill in the names of the places")
        wait_for(lambda: all(names(photo)[:4] == ["Brazil", "BRA", "Federal District", "Brasília"] for photo in photos), "Brasília")

        # Of a picture whose place waits to be saved, the new place is meant.
        shutil.copy(plain, trip)
        program.menu("View", "Panes", "Map")
        program.click_row(plain.name)
        program.wait_idle()
        program.menu("Tools", "Metadata", "Places", "Place in the middle of the map")
        program.menu("Tools", "Metadata", "Places", "Fill in the names of the places")
        program.click("Save")
        wait_for(lambda: names(trip / plain.name)[0] == "Brazil", "the names of the new place")
        program.close()

        # A service answers for one, for a picture that nobody asked about, and with a number where a text should be.
        server.names = lambda question: [
            {"assetID": 987654321, "country": "Nowhere"},
            {"assetID": question["params"][1][0]["assetID"], "country": "C&ocirc;te", "cc": 7, "admin2code": "<b>City</b>"}]
        server.tell(desktop, places=True)
        program = desktop.start("MirellDesk", folder)
        program.click_row(paris.name)
        program.wait_idle()
        program.menu("Tools", "Metadata", "Places", "Fill in the names of the places")
        program.click("Replace")
        wait_for(lambda: names(paris)[0] == "Côte", "the names of the service")
        assert names(paris)[1] == "FRA" and names(paris)[3] == "<b>City</b>", names(paris)
        (path, agent, kind, question), = server.questions
        assert (path, agent, kind) == ("/geolookup/", "OrvGeoLookup", "application/jsonrequest")
        assert question["method"] == "LookupGeoLocations" and question["id"] == 1 and question["params"][0] == ""
        position, = question["params"][1]
        assert abs(position["lat"] - 48.85837) < 1e-5 and abs(position["long"] - 2.29448) < 1e-5
        program.close()


main(sys.argv[1])
