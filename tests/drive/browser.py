"""Drives Chromium without a screen, to look at pages as their visitors do.

    with Browser() as browser:
        page = browser.open("/tmp/album/index.html", 1280, 900)
        page.run("document.title")
        page.key("ArrowRight")

Nothing but the browser is needed: it speaks its protocol through two pipes. A page keeps what went wrong on it and what
it asked of other computers.
"""
import base64
import json
import os
import select
import shutil
import subprocess
import tempfile
import time
from pathlib import Path


class Browser:
    def __enter__(self):
        self.folder = tempfile.mkdtemp(prefix="browser")
        to_read, self.to = os.pipe()
        self.source, from_write = os.pipe()

        def take_pipes():  # it expects them as 3 and 4
            pipes = [os.dup2(to_read, 103), os.dup2(from_write, 104)]
            os.dup2(pipes[0], 3)
            os.dup2(pipes[1], 4)
        self.process = subprocess.Popen(
            ["chromium", "--headless=new", "--no-sandbox", "--disable-gpu", "--remote-debugging-pipe", "--no-first-run",
             "--disable-background-networking", f"--user-data-dir={self.folder}", "about:blank"],
            preexec_fn=take_pipes, close_fds=False, stdout=subprocess.DEVNULL, stderr=subprocess.DEVNULL)
        os.close(to_read)
        os.close(from_write)
        self.rest, self.number, self.events = b"", 0, []
        return self

    def __exit__(self, *_):
        self.process.terminate()
        self.process.wait()
        os.close(self.to)
        os.close(self.source)
        shutil.rmtree(self.folder, ignore_errors=True)

    def read(self, seconds):
        """The next message; none when there is none in time."""
        end = time.monotonic() + seconds
        while b"\0" not in self.rest:
            if not select.select([self.source], [], [], max(end - time.monotonic(), 0))[0]:
                return None
            piece = os.read(self.source, 1 << 20)
            assert piece, "the browser went away"
            self.rest += piece
        message, _, self.rest = self.rest.partition(b"\0")
        return json.loads(message)

    def ask(self, method, session=None, **parameters):
        self.number += 1
        question = {"id": self.number, "method": method, "params": parameters} | ({"sessionId": session} if session else {})
        text = json.dumps(question).encode() + b"\0"
        while text:
            text = text[os.write(self.to, text):]
        while message := self.read(60):
            if message.get("id") == self.number:
                assert "error" not in message, f"{method}: {message['error']}"
                return message["result"]
            self.events.append(message)
        raise AssertionError(f"no answer to {method}")

    def open(self, path, width, height, **how):
        return Page(self, path, width, height, **how)


class Page:
    def __init__(self, browser, path, width, height, scripts=True, touch=False):
        self.browser = browser
        target = browser.ask("Target.createTarget", url="about:blank")["targetId"]
        self.session = browser.ask("Target.attachToTarget", targetId=target, flatten=True)["sessionId"]
        self.target = target
        self.faults, self.outside = [], []
        for domain in ("Page", "Runtime", "Network", "Log"):
            self.ask(f"{domain}.enable")
        self.ask("Emulation.setDeviceMetricsOverride", width=width, height=height, deviceScaleFactor=1, mobile=touch)
        self.ask("Emulation.setTouchEmulationEnabled", enabled=touch)
        self.ask("Emulation.setScriptExecutionDisabled", value=not scripts)
        self.go(path)

    def ask(self, method, **parameters):
        return self.browser.ask(method, self.session, **parameters)

    def wait(self, event, seconds=60):
        end = time.monotonic() + seconds
        while time.monotonic() < end:
            found = self.listen(event)
            if found:
                return
            if message := self.browser.read(0.1):
                self.browser.events.append(message)
        raise AssertionError(f"{event} didn't come")

    def listen(self, event=None):
        """Takes what the browser has told of this page. True when the event was among it."""
        found = False
        others = []
        for message in self.browser.events:
            if message.get("sessionId") != self.session:
                others.append(message)
                continue
            name, facts = message["method"], message["params"]
            found |= name == event
            if name == "Runtime.exceptionThrown":
                self.faults.append(facts["exceptionDetails"].get("exception", {}).get("description", "exception"))
            elif name == "Log.entryAdded" and facts["entry"]["level"] == "error":
                self.faults.append(f"{facts['entry']['text']} {facts['entry'].get('url', '')}")
            elif name == "Runtime.consoleAPICalled" and facts["type"] == "error":
                self.faults.append(str(facts["args"]))
            elif name == "Network.loadingFailed" and not facts.get("canceled"):
                self.faults.append(facts["errorText"])
            elif name == "Network.requestWillBeSent" and not facts["request"]["url"].startswith(("file:", "data:", "about:")):
                self.outside.append(facts["request"]["url"])
        self.browser.events = others
        return found

    def go(self, path):
        """To a file, or to an address."""
        self.listen()
        address = path if "://" in str(path) else Path(path).as_uri()
        self.ask("Page.navigate", url=address)
        self.wait("Page.loadEventFired")

    def run(self, script):
        answer = self.ask("Runtime.evaluate", expression=script, awaitPromise=True, returnByValue=True, userGesture=True)
        assert "exceptionDetails" not in answer, answer["exceptionDetails"]
        return answer["result"].get("value")

    def load_pictures(self):
        """Also those that nobody has scrolled to."""
        self.run("""for (const image of document.images) Object.assign(image, { loading: 'eager', decoding: 'sync' });
                    Promise.all([...document.images].map(image => image.decode().catch(() => {})))
                      .then(() => new Promise(painted => requestAnimationFrame(() => requestAnimationFrame(painted))))""")

    def wait_for(self, script, seconds=60):
        end = time.monotonic() + seconds
        while time.monotonic() < end:
            try:
                if answer := self.run(script):
                    return answer
            except AssertionError:  # between two pages
                pass
            time.sleep(0.05)
        raise AssertionError(f"“{script}” never came true")

    def wait_page(self, ending):
        """For another page, with its scripts."""
        self.wait_for(f"document.readyState == 'complete' && location.href.endsWith('{ending}')")

    def key(self, name):
        codes = {"ArrowRight": 39, "ArrowLeft": 37, "Escape": 27, " ": 32, "Tab": 9, "Enter": 13}
        for kind in ("keyDown", "keyUp"):
            self.ask("Input.dispatchKeyEvent", type=kind, key=name, code=name if name != " " else "Space",
                     windowsVirtualKeyCode=codes[name])

    def swipe(self, x, y, by):
        self.ask("Input.dispatchTouchEvent", type="touchStart", touchPoints=[{"x": x, "y": y}])
        for step in range(1, 5):
            self.ask("Input.dispatchTouchEvent", type="touchMove", touchPoints=[{"x": x + by * step / 4, "y": y}])
        self.ask("Input.dispatchTouchEvent", type="touchEnd", touchPoints=[])

    def shot(self, file, whole=False):
        picture = self.ask("Page.captureScreenshot", format="png", captureBeyondViewport=whole)
        Path(file).write_bytes(base64.b64decode(picture["data"]))

    def close(self):
        self.browser.ask("Target.closeTarget", targetId=self.target)
