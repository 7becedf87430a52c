"""Starts the service for a test, and works its switches.

    with OnlineService(folder) as service:
        service.tell(desktop)
        service.set(refuse=["RenameOnlineAsset"])
        ...
        assert not service.get()["problems"]
"""
import json
import shutil
import signal
import ssl
import subprocess
import urllib.request
from pathlib import Path


class OnlineService:
    def __init__(self, folder, *options):
        self.command = ["/usr/bin/python3", str(Path(__file__).with_name("service.py")), str(folder), *options]
        self.start()

    def start(self):
        """Again, too: with the same files, and at the same address."""
        self.process = subprocess.Popen(self.command, stdout=subprocess.PIPE, text=True)
        ready = json.loads(self.process.stdout.readline())
        self.address, self.certificate, self.plain = ready["address"], ready["certificate"], ready.get("plain")
        if "--port" not in self.command:
            self.command += ["--port", self.address.rpartition(":")[2]]

    def stop(self):
        self.resume()
        self.process.terminate()
        self.process.wait()

    def pause(self):
        """It takes connections and says nothing, as behind a broken network."""
        self.process.send_signal(signal.SIGSTOP)

    def resume(self):
        self.process.send_signal(signal.SIGCONT)

    def __enter__(self):
        return self

    def __exit__(self, *_):
        self.stop()

    def set(self, **switches):
        context = ssl.create_default_context(cafile=self.certificate)
        opener = urllib.request.build_opener(urllib.request.ProxyHandler({}), urllib.request.HTTPSHandler(context=context))
        with opener.open(f"https://{self.address}/control", json.dumps(switches).encode()) as answer:
            return json.load(answer)

    def tell(self, desktop, address=None):
        """The program's settings name this service, as if a person had typed its address, and a file with its certificate."""
        self.trusted = desktop.folder / "trusted.pem"
        shutil.copy(self.certificate, self.trusted)
        settings = dict.fromkeys(("OnlineAPIServerHostName", "OnlineUploadServerHostName", "OnlineWebServerHostName"), address or self.address)
        for name, value in (settings | {"OnlineTrustedCertificate": self.trusted}).items():
            subprocess.run([desktop.build / "bin/regedit", "set", r"User\Software\Orv Systems\Mirell Hemlar\250", name, "text", value],
                           env=desktop.env, check=True)

    def get(self):
        """What came: "requests", and "problems" with those that were refused."""
        return self.set()
