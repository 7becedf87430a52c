"""A person gives develop settings to several pictures at once: from Manage, from View, and in Develop's film strip."""
import subprocess
import sys
from pathlib import Path

from drive import Desktop, make_pictures, wait_for

with Desktop(sys.argv[1]) as desktop:
    folder = desktop.home / "Pictures/Series"
    make_pictures(folder, 3)
    for number in (4, 5):
        subprocess.run([Path(__file__).parents[2] / "tools/make-camera-file", "xc:#c03030", folder / f"RAW_{number:03}.dng",
                        "--size=900x600"], check=True)
    untouched = {file: file.read_bytes() for file in sorted(folder.iterdir())}
    first, second, third, camera, other = untouched

    def is_grey(x, y):
        colour = bytes.fromhex(desktop.colour_at(x, y)[1:])
        return max(colour) - min(colour) < 30

    def wait_thumbnail(file, grey):
        def looks():
            tile = program.row(file.name)
            return is_grey(tile["x"], tile["y"] - 30) == grey
        wait_for(looks, f"the thumbnail of {file.name} in {'grey' if grey else 'colour'}")

    def select(*files):
        program.click_row(files[0].name)
        program.xdo("keydown", "ctrl")
        for file in files[1:]:
            program.click_row(file.name)
        program.xdo("keyup", "ctrl")

    program = desktop.start("MirellDesk", folder)
    program.wait_idle()

    # A preset for a JPEG and a RAW file at once; the thumbnails follow.
    select(first, camera)
    program.menu("Tools", "Develop settings", "Presets", "Silver")
    wait_thumbnail(first, True)
    wait_thumbnail(camera, True)
    assert (folder / "[Originals]" / first.name).read_bytes() == untouched[first]
    assert first.read_bytes() != untouched[first]
    wait_for((folder / "[Developed]" / f"{camera.name}.jpg").exists, "the developed variant")

    # Only what was chosen is copied: the treatment, not the other values of the preset.
    program.wait_idle()
    program.click_row(camera.name)
    program.keys("ctrl+shift+d")
    program.wait_title("Copy settings")
    program.click("None")
    program.click("Treatment")
    program.click("Copy")
    select(second, other)
    program.keys("ctrl+shift+v")
    wait_thumbnail(second, True)
    wait_thumbnail(other, True)
    text = other.with_suffix(".xmp").read_text()
    assert "Exposure.Treatment" in text
    assert "SplitTone.Active&quot;&gt;1" not in text and 'SplitTone.Active">1' not in text

    # In View it is the picture that is shown.
    program.wait_idle()
    program.click_row(third.name, double=True)
    program.find("900 × 600, 24 bit, JPG")
    program.keys("ctrl+shift+v")
    wait_for(lambda: is_grey(800, 450), "the picture in View without its colours")
    program.keys("Escape")

    # Back to what they were, byte for byte.
    program.wait_idle()
    select(first, second, third, camera, other)
    program.menu("Tools", "Develop settings", "Reset settings…")
    program.click("Reset")
    for file in untouched:
        wait_thumbnail(file, False)
    assert all(file.read_bytes() == content for file, content in untouched.items())

    # In Develop the open picture gets them as a step, the others in their files.
    program.wait_idle()
    program.click_row(first.name)
    program.keys("ctrl+alt+d")
    program.find("900 × 600")
    program.wait_idle()
    program.xdo("keydown", "ctrl")
    program.click_row(camera.name)
    program.xdo("keyup", "ctrl")
    program.click_row(camera.name, button=3)
    program.click("Paste settings")
    wait_for(lambda: is_grey(800, 450), "the open picture without its colours")
    wait_for(lambda: camera.with_suffix(".xmp").exists(), "the settings of the other one")
    assert first.read_bytes() == untouched[first]

    # Who calls it off changes none of them, not even the open one.
    program.wait_idle()
    program.click_row(camera.name, button=3)
    program.click("Reset settings…")
    program.click("Cancel")
    wait_for(lambda: len(program.windows()) == 1, "the question to go")
    program.wait_idle()
    assert is_grey(800, 450)
    program.keys("ctrl+z")
    wait_for(lambda: not is_grey(800, 450), "the step to be undone")
    program.close()
