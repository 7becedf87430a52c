"""A Flash movie plays in a player for browsers: every transition leads to its next picture, and the buttons work."""
import http.server
import io
import subprocess
import sys
import threading
from functools import partial
from pathlib import Path

from browser import Browser
from drive import Desktop, wait_for

SLIDES = {"red": "Fade", "lime": "Slide", "blue": "Iris", "yellow": "Stretch", "cyan": "Doors", "magenta": "None"}
PAGE = """<body style="margin:0"><script>
window.RufflePlayer = {config: {autoplay: "on", unmuteOverlay: "hidden", splashScreen: false, preferredRenderer: "canvas"}};
</script><script src="ruffle.js"></script><script>
addEventListener("load", () => {
  const player = window.RufflePlayer.newest().createPlayer();
  player.style.cssText = "width:400px;height:300px";
  document.body.append(player);
  player.load("movie.swf");
});</script>"""


class Quiet(http.server.SimpleHTTPRequestHandler):
    def log_message(self, *_):
        pass


def colour():
    """Of the picture's middle, by name."""
    page.shot(desktop.folder / "movie.png")
    text = subprocess.run(["convert", desktop.folder / "movie.png", "-format", "%[fx:int(255*p{200,60}.r)] %[fx:int(255*p{200,60}.g)]"
                           " %[fx:int(255*p{200,60}.b)]", "info:"], capture_output=True, text=True, check=True).stdout
    return "".join(str(int(int(part) > 127)) for part in text.split())


NAMES = {"100": "red", "010": "lime", "001": "blue", "110": "yellow", "011": "cyan", "101": "magenta"}


def press(x, name):
    """A button of the movie, in its lower right corner, which leads to this picture."""
    for kind in ("mouseMoved", "mousePressed", "mouseReleased"):
        page.ask("Input.dispatchMouseEvent", type=kind, x=x, y=285, button="left" if kind != "mouseMoved" else "none",
                 clickCount=int(kind != "mouseMoved"))
        page.run("new Promise(done => requestAnimationFrame(() => requestAnimationFrame(() => setTimeout(done, 200))))")
    wait_for(lambda: NAMES.get(colour()) == name, f"the picture in {name}")


with Desktop(sys.argv[1]) as desktop:
    folder = desktop.home / "Pictures/Summer"
    folder.mkdir(parents=True)
    project = io.StringIO()
    for name, transition in SLIDES.items():
        subprocess.run(["convert", "-size", "400x300", f"xc:{name}", folder / f"{name}.png"], check=True)
        project.write(f"<File><Filename>{folder}/{name}.png</Filename><SlideDuration>1000</SlideDuration><Transition>0</Transition>"
                      f"<TransitionName>{transition}</TransitionName><TransitionDuration>1000</TransitionDuration></File>")
    (desktop.home / "trip.asw").write_text(
        '<?xml version="1.0" encoding="utf-8"?><MiniGaldeno><Type>Flash</Type><Version>1.0.0</Version><Options><FPS>10</FPS>'
        "<FlashWidth>400</FlashWidth><FlashHeight>300</FlashHeight><FlashRepeat>1</FlashRepeat><ShowButtons>1</ShowButtons>"
        f"<ManualAdvance>0</ManualAdvance></Options><Files>{project.getvalue()}</Files></MiniGaldeno>")

    program = desktop.start("MirellDesk", folder)
    program.wait_idle()
    program.menu("File", "Create", "Slide show…")
    program.wait_title("Create a slide show")
    program.click("Go on with a project")
    program.click("Project")
    program.keys("ctrl+a")
    program.type(str(desktop.home / "trip.asw"))
    for text in ("Chosen pictures (6)", "Frames per second", "Keep a project, to go on with later"):
        program.click("Next")
        program.find(text)
    program.wait_focus("CPlaceField")
    program.keys("ctrl+a")
    program.type(str(desktop.home / "movie"))
    program.click("Create")
    program.find("The slide show has been created.")

    player = Path(sys.argv[1]).resolve() / "test-data/flash"
    site = desktop.folder / "site"
    site.mkdir()
    for file in [*player.iterdir(), desktop.home / "movie.swf"]:
        (site / file.name).symlink_to(file)
    (site / "index.html").write_text(PAGE)
    server = http.server.ThreadingHTTPServer(("127.0.0.1", 0), partial(Quiet, directory=site))
    threading.Thread(target=server.serve_forever, daemon=True).start()
    with Browser() as browser:
        page = browser.open(f"http://127.0.0.1:{server.server_port}/index.html", 400, 300)
        for name in SLIDES:
            wait_for(lambda: NAMES.get(colour()) == name, f"the picture in {name}", 60)
        # Stop, then by hand: the next one, and back.
        for x, name in ((325, "red"), (385, "lime"), (385, "blue"), (355, "lime")):
            press(x, name)
    server.shutdown()
