"""Finds pictures by a keyword, by their names and by a rule, keeps a search, asks for it again in the catalog tree,
and walks back through all of it."""
import subprocess
import sys

from drive import Desktop, wait_for

COUNT = 12


def make_pictures(folder):
    folder.mkdir(parents=True)
    for i in range(COUNT):
        path = folder / f"{'boat' if i % 3 == 0 else 'street'}{i:02}.jpg"
        subprocess.run(["convert", "-size", "320x240", "-seed", str(i), "plasma:", str(path)], check=True)
    subprocess.run(["exiftool", "-q", "-overwrite_original", "-IPTC:Keywords=harbour", str(folder / "street01.jpg"),
                    str(folder / "street02.jpg")], check=True)


def wait_for_list(program, shown, hidden):
    wait_for(lambda: all(program.rows(name) for name in shown) and not any(program.rows(name) for name in hidden),
             f"a list with {', '.join(shown)}")


def fill(program, field, text):
    program.click(field)
    program.wait_idle()
    program.type(text)


def main(build):
    with Desktop(build) as desktop:
        pictures = desktop.home / "Pictures" / "Town"
        make_pictures(pictures)
        program = desktop.start("MirellDesk", pictures)
        program.row("boat00.jpg")
        program.wait_idle()

        # The catalog takes pictures in behind the scenes; a search finds them as soon as it has them.
        program.keys("ctrl+f")
        fill(program, "Words", "harbour")

        def search_again():
            program.keys("Return")
            program.wait_idle()
            return program.rows("street01.jpg") and program.rows("street02.jpg") and not program.rows("street04.jpg")
        wait_for(search_again, "the pictures of the harbour")

        program.keys("ctrl+a", "BackSpace")
        fill(program, "File names", "boat*")
        program.click("Save this search")
        program.click("Save as…")
        program.wait_idle()
        program.type("Boats")
        program.keys("Return")
        program.click("Catalog")
        tree = program.row("Ratings")
        program.xdo("mousemove", tree["x"], tree["y"], "click", "--repeat", 30, 5)  # the wheel, down to the saved searches
        program.click_row("Boats")
        wait_for_list(program, ["boat00.jpg", "boat09.jpg"], ["street01.jpg"])

        program.keys("ctrl+e")
        program.type("t0 -boat")
        program.keys("Return")
        wait_for_list(program, ["street01.jpg", "street08.jpg"], ["boat00.jpg", "street10.jpg"])

        program.keys("ctrl+f", "alt+Left", "alt+Left")  # the fields come back with the results
        wait_for_list(program, ["street01.jpg", "street02.jpg"], ["street04.jpg", "boat00.jpg"])
        program.click("Categories and folders")  # makes room
        program.click("Add a rule…")
        program.wait_title("Add search rules")
        program.type("Tagged")
        program.keys("Return")
        program.find("Remove this rule")
        program.keys("Return")
        program.wait_title("Tagged: Yes")
        wait_for_list(program, [], ["street01.jpg"])
        program.keys("alt+Left")
        wait_for_list(program, ["street01.jpg"], [])
        assert not program.places("Remove this rule")
        program.close()


main(sys.argv[1])
