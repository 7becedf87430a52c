"""Adjustments in files: other programs get the same colours, large tables come back, and a damaged layer is named."""
import itertools
import struct
import subprocess
import sys
import zlib

from drive import Desktop

with Desktop(sys.argv[1], locale="de_DE.UTF-8") as desktop:
    folder, imgtool = desktop.home / "Pictures", desktop.build / "bin/imgtool"
    folder.mkdir()
    photo, document, ours, theirs = (folder / name for name in ("photo.png", "Stack.orvc", "ours.png", "theirs.png"))
    subprocess.run(["convert", "-seed", "3", "-size", "120x80", "plasma:", "-depth", "8", photo], check=True)

    def samples(file):
        return subprocess.run(["convert", file, "-depth", "8", "rgb:-"], check=True, capture_output=True).stdout

    def adjusted(*layers):
        """Saved, opened again and drawn anew."""
        document.unlink(missing_ok=True)
        ours.unlink(missing_ok=True)
        for command in ("stack", document, photo, *layers), ("flatten", document, ours):
            subprocess.run([imgtool, *command], env=desktop.env, check=True)
        return samples(ours)

    def distance(one, other):
        return max(abs(a - b) for a, b in zip(one, other, strict=True))

    def table(steps, formula):
        file, levels = folder / f"table{steps}.cube", [step / (steps - 1) for step in range(steps)]
        lines = ("%.6f %.6f %.6f\n" % formula(r, g, b) for b, g, r in itertools.product(levels, repeat=3))
        file.write_text(f"LUT_3D_SIZE {steps}\n" + "".join(lines))
        return file

    subprocess.run(["convert", photo, "-channel", "B", "-level", "0,80%,0.7", "+channel", "-level", "20%,100%,1.6", theirs], check=True)
    levels = adjusted("AdjustmentLayerLevels:WhitePointBlue=204:GammaBlue=0.7:BlackPointRGB=51:GammaRGB=1.6")
    assert distance(levels, samples(theirs)) <= 1

    # So coarse and bent that the way of interpolating shows. A bare table would be read trilinearly.
    bent = table(4, lambda r, g, b: (r * g, (g + b * b) / 2, max(r, b) ** 2))
    wrapped = folder / "bent.ctf"
    entries = bent.read_text().splitlines()[1:]
    blue_fastest = " ".join(entries[r + 4 * g + 16 * b] for r, g, b in itertools.product(range(4), repeat=3))
    wrapped.write_text('<?xml version="1.0"?>\n<ProcessList version="2" id="bent">\n<LUT3D inBitDepth="32f" outBitDepth="32f" '
                       f'interpolation="tetrahedral">\n<Array dim="4 4 4 3">{blue_fastest}</Array>\n</LUT3D>\n</ProcessList>\n')
    before, after = samples(photo), adjusted(bent)
    for at in range(0, len(before), 3 * 1201):
        answer = subprocess.run(["ociochecklut", wrapped, *(str(value / 255) for value in before[at:at + 3])],
                                check=True, capture_output=True, text=True).stdout
        assert distance(after[at:at + 3], [float(value) * 255 for value in answer.split()[-3:]]) <= 1, answer

    # Two negatives, each of tens of megabytes in the file.
    negatives = [table(steps, lambda r, g, b: (1 - r, 1 - g, 1 - b)) for steps in (65, 84)]
    assert distance(adjusted(*negatives), before) <= 1

    # A table that doesn't match its extents, behind checksums that are right.
    adjusted("AdjustmentLayerExposure", bent)
    data, place = document.read_bytes(), 16
    while place < len(data) - 8:
        head = data[place:place + 20]
        end = place + 20 + struct.unpack_from("<Q", head, 8)[0]
        body = data[place + 20:end].replace(b"<Extents00>4", b"<Extents00>9")
        data = (data[:place + 20] + body + data[end:]).replace(head, head[:16] + struct.pack("<I", zlib.crc32(body)))
        place = end
    document.write_bytes(data)
    program = desktop.start("MirellDesk", "--edit", document)
    program.find("The settings of its layer “Colour LUT 1” are damaged. View still shows the picture as it was saved.")
    program.click("OK")
    program.close()
    assert document.read_bytes() == data
