"""A person says something about a picture: records it, cuts it, hears it again, and takes it away. A sound server of the
journey's own stands in for the microphone, where it hums, and for the speakers."""
import shutil
import subprocess
import sys
import wave

from drive import Desktop, copy_photos, make_pictures, wait_for
from sounds import is_heard, start_sounds


def read_sound(path):
    """Its length in seconds, and the pitch of what is heard."""
    with wave.open(str(path)) as file:
        frames, rate = file.getnframes(), file.getframerate()
        samples = memoryview(file.readframes(frames)).cast("h")
    heard = samples[len(samples) // 4: len(samples) // 4 * 3]
    crossings = sum(a < 0 <= b for a, b in zip(heard, heard[1:]))
    return frames / rate, crossings * rate / max(len(heard), 1)


def main(build):
    with Desktop(build) as desktop:
        folder = desktop.home / "Pictures/Spoken"
        photo, = copy_photos(folder, "boat.jpg")
        drawing, = make_pictures(folder, 1, name="plan.png")
        server = start_sounds(desktop)
        program = desktop.start("MirellDesk", folder)
        program.wait_idle()

        def pixels():
            return desktop.run("convert", photo, "-auto-orient", "-format", "%#", "info:")

        def embedded():
            sound = desktop.folder / "embedded.wav"
            sound.write_bytes(subprocess.run(["exiftool", "-b", "-AudioStream", photo], capture_output=True, check=True).stdout)
            return sound

        def edit(name):
            program.click_row(name)
            program.menu("Tools", "Sound", "Audio note…")
            program.wait_title(f"Audio note for {name}")

        def begin_recording():
            program.click("Record")
            wait_for(lambda: any(program.places(f"0:0{seconds}.{tenth}") for seconds in (1, 2, 3) for tenth in range(10)),
                     "a second of sound")

        def record():
            begin_recording()
            program.click("Stop")
            program.find("Play")

        # Recorded into the picture. Nobody else's bytes change.
        before = pixels()
        edit("boat.jpg")
        record()
        program.click("Save")
        program.wait_title("Spoken")
        length, pitch = read_sound(embedded())
        assert length > 1 and abs(pitch - 500) < 5, (length, pitch)
        assert pixels() == before

        # Writing into the file and turning it keep the note.
        program.click_row("boat.jpg")
        program.keys("4")
        program.wait_idle()
        subprocess.run(["exiftool", "-q", "-overwrite_original", "-Artist=Ann", photo], check=True)
        assert read_sound(embedded())[0] == length

        # Shorter: only the part that is selected. Then something is added.
        edit("boat.jpg")
        program.click("Play")
        program.find("Pause")
        program.click("Stop")
        curve = program.find("Course of the note")
        program.xdo("mousemove", curve["x"] - 100, curve["y"], "mousedown", 1)
        program.xdo("mousemove", curve["x"], curve["y"])
        program.xdo("mousemove", curve["x"] + 100, curve["y"], "mouseup", 1)
        program.click("Keep only the selection")
        program.click("Save")
        program.wait_title("Spoken")
        shorter = read_sound(embedded())[0]
        assert shorter < length / 2, (shorter, length)

        # A format that has no place for it gets a file beside it.
        edit("plan.png")
        record()
        program.click("Save")
        program.wait_title("Spoken")
        beside = drawing.with_suffix(".wav")
        assert abs(read_sound(beside)[1] - 500) < 5

        # A long one is heard in View, and stops with the picture.
        subprocess.run(["ffmpeg", "-v", "error", "-y", "-f", "lavfi", "-i", "sine=duration=60", beside], check=True)
        program.click_row("plan.png", double=True)
        program.wait_title("plan.png")
        program.menu("Tools", "Sound", "Play")
        wait_for(lambda: is_heard(desktop), "a sound in the speakers")
        program.keys("Prior")
        wait_for(lambda: not is_heard(desktop), "silence")
        program.keys("Escape")
        program.wait_title("Spoken")

        # Taken away, it lies in the trash.
        program.click_row("boat.jpg")
        program.menu("Tools", "Sound", "Remove the audio note")
        program.click("Remove")
        wait_for(lambda: not embedded().stat().st_size, "the picture without a note")
        wait_for(lambda: (desktop.home / ".local/share/Trash/files/boat.wav").exists(), "the note in the trash")
        assert pixels() == before

        # The session ends while somebody speaks.
        edit("boat.jpg")
        begin_recording()
        program.close()
        length, pitch = read_sound(embedded())
        assert length > 1 and abs(pitch - 500) < 5, (length, pitch)
        program = desktop.start("MirellDesk", folder)

        # Without a sound system the note can still be changed.
        server.kill()
        server.wait()
        shutil.rmtree(desktop.runtime / "pulse", ignore_errors=True)
        edit("plan.png")
        wait_for(lambda: program.places("Nothing can be recorded or played: the sound system isn't available."), "the reason")
        program.find("Save as…")
        program.keys("Escape")
        program.wait_title("Spoken")
        program.close()


main(sys.argv[1])
