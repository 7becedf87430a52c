"""A person makes one picture of several in Manage: a focus stack, and an HDR merge with a style."""
import hashlib
import os
import subprocess
import sys

from drive import Desktop, copy_photos, wait_for

SIZE = 900, 600

with Desktop(sys.argv[1]) as desktop:
    folder = desktop.home / "Pictures/Scene"
    photo, = copy_photos(folder, "photo.jpg")
    sharp = desktop.folder / "sharp.png"

    def convert(*arguments):
        subprocess.run(["convert", *map(str, arguments)], check=True)

    convert(photo, "-resize", f"{SIZE[0] + 40}x{SIZE[1] + 40}!", "-strip", sharp)
    photo.unlink()
    # Each is sharp in another third, and held a little differently. One camera was turned.
    for index, (x, y) in enumerate(((20, 20), (26, 17), (15, 24))):
        file = folder / f"focus {index + 1}.jpg"
        convert(sharp, "-blur", "0x4", "(", sharp, "-crop", f"313x640+{index * 313}+0", ")", "-geometry",
                f"+{index * 313}+0", "-composite", "-crop", f"{SIZE[0]}x{SIZE[1]}+{x}+{y}", "+repage", "-quality", 95, file)
    convert(folder / "focus 2.jpg", "-rotate", -90, folder / "focus 2.jpg")
    desktop.run("exiftool", "-q", "-overwrite_original", "-Orientation#=6", "-Artist=Ada", folder / "focus 2.jpg")
    desktop.run("exiftool", "-q", "-overwrite_original", "-Artist=Ada", folder / "focus 1.jpg")
    for index, gain in enumerate((0.35, 1, 2.2)):
        convert(sharp, "-crop", f"{SIZE[0]}x{SIZE[1]}+20+20", "+repage", "-evaluate", "Multiply", gain, folder / f"light {index + 1}.jpg")
    convert(sharp, "-resize", "50%", folder / "small.jpg")

    def files():
        return {file.name: hashlib.sha1(file.read_bytes()).hexdigest() for file in folder.glob("*.*")}
    before = files()

    def likeness(file):
        """To the sharp picture, in decibels."""
        crop = folder.parent / "wanted.png"
        convert(sharp, "-crop", f"{SIZE[0]}x{SIZE[1]}+20+20", "+repage", crop)
        found = subprocess.run(["compare", "-metric", "PSNR", file, crop, "null:"], capture_output=True, text=True)
        return float(found.stderr.split()[0])

    program = desktop.start("MirellDesk", folder)
    program.row("small.jpg")

    def merge(first, last, *command):
        program.click_row(first)
        program.xdo("keydown", "shift")
        program.click_row(last)
        program.xdo("keyup", "shift")
        program.menu("Tools", *command)

    # Pictures of different sizes are refused.
    merge("light 3.jpg", "small.jpg", "Focus stack…")
    program.find("The pictures have different sizes.")
    program.keys("Return")

    merge("focus 1.jpg", "focus 3.jpg", "Focus stack…")
    program.wait_title("Save")
    program.keys("Escape")  # by mistake: Enter doesn't agree to lose the work
    program.find("Discard")
    program.keys("Return")
    program.wait_title("Save")
    program.keys("Return")
    stack = folder / "Focus stack.jpg"
    wait_for(stack.exists, "the focus stack")
    program.row("Focus stack.jpg")
    best = max(likeness(folder / f"focus {index}.jpg") for index in (1, 3))
    assert likeness(stack) > best + 5, (likeness(stack), best)
    assert desktop.run("exiftool", "-s3", "-n", "-Artist", "-Orientation", "-ImageSize", stack).split() == ["Ada", "1", "900", "600"]

    # A full disk doesn't cost the work: the person is asked again.
    merge("light 1.jpg", "light 3.jpg", "HDR merge…")
    program.wait_title("HDR merge")
    program.find("Style")
    program.click("Merge")
    program.wait_title("Save")
    if os.geteuid() == 0:
        full = desktop.home / "full"
        full.mkdir()
        subprocess.run(["mount", "-t", "tmpfs", "-o", "size=16k", "none", full], check=True)
        try:
            program.keys("ctrl+a")
            program.type(f"{full}/merged.jpg")
            program.keys("Return")
            program.find("The disk is full. Make room on it, or choose another one.")
            program.keys("Return")
            program.wait_title("Save")
        finally:
            subprocess.run(["umount", "-l", full], check=True)
    program.keys("Return")
    merged = folder / "Mirell HDR.jpg"
    wait_for(merged.exists, "the HDR merge")
    mean = float(desktop.run("convert", merged, "-format", "%[fx:mean]", "info:"))
    assert 0.15 < mean < 0.85, mean
    assert {name: sum for name, sum in files().items() if name in before} == before

    # The session ends while a merged picture waits for its name.
    merge("focus 1.jpg", "focus 3.jpg", "Focus stack…")
    program.wait_title("Save")
    program.close()

    # And while the work has just begun.
    program = desktop.start("MirellDesk", folder)
    program.row("small.jpg")
    merge("focus 1.jpg", "focus 3.jpg", "Focus stack…")
    program.close()
