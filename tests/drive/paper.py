"""A print service of the test's own, and the printer behind it, which keeps what it is sent.

    with Printer(folder) as printer:
        app = App(env=printer.env, ...)
        ...
        pages = printer.take()          # the next job, as a PDF file
"""
import contextlib
import os
import select
import socket
import subprocess
import threading
import time
from pathlib import Path

PPD = Path("/usr/share/ppd/cupsfilters/Generic-PDF_Printer-PDF.ppd")


class Printer:
    def __init__(self, folder, name="Photo", accepting=True):
        self.folder, self.name = Path(folder) / "cups", name
        self.jobs, self.changed = [], threading.Condition()
        self.listener = socket.create_server(("127.0.0.1", 0))
        threading.Thread(target=self._listen, daemon=True).start()
        for part in ("root/ppd", "spool", "spool/tmp", "cache", "state", "log"):
            (self.folder / part).mkdir(parents=True)
        self.socket = self.folder / "cups.sock"
        self.env = {"CUPS_SERVER": str(self.socket)}
        (self.folder / "cups-files.conf").write_text(
            f"ServerRoot {self.folder}/root\nRequestRoot {self.folder}/spool\nTempDir {self.folder}/spool/tmp\n"
            f"CacheDir {self.folder}/cache\nStateDir {self.folder}/state\nErrorLog {self.folder}/log/error\n"
            f"AccessLog {self.folder}/log/access\nPageLog {self.folder}/log/page\nSystemGroup root lpadmin\n"
            f"User lp\nGroup lp\nFileDevice Yes\nSandboxing relaxed\n")
        (self.folder / "cupsd.conf").write_text(
            f"Listen {self.socket}\nBrowsing Off\nDefaultAuthType None\nLogLevel debug\nWebInterface No\n"
            "<Location />\nOrder allow,deny\nAllow all\n</Location>\n"
            "<Policy default>\n<Limit All>\nOrder deny,allow\n</Limit>\n</Policy>\n")
        port = self.listener.getsockname()[1]
        (self.folder / "root/printers.conf").write_text(
            f"<DefaultPrinter {name}>\nInfo {name} printer\nDeviceURI socket://127.0.0.1:{port}\nState Idle\n"
            f"Accepting {'Yes' if accepting else 'No'}\nOpPolicy default\nErrorPolicy abort-job\n</DefaultPrinter>\n")
        (self.folder / f"root/ppd/{name}.ppd").write_bytes(PPD.read_bytes())
        if os.getuid() == 0:
            os.chmod(folder, 0o755)
            subprocess.run(["chown", "-R", "root:lp", str(self.folder)], check=True)
            subprocess.run(["chmod", "-R", "g+rwX", str(self.folder)], check=True)
        self.service = None

    def __enter__(self):
        self.start()
        return self

    def __exit__(self, *_):
        self.stop()
        self.listener.close()

    def start(self):
        self.service = subprocess.Popen(
            ["/usr/sbin/cupsd", "-f", "-c", str(self.folder / "cupsd.conf"), "-s", str(self.folder / "cups-files.conf")])
        end = time.monotonic() + 60
        while subprocess.run(["lpstat", "-r"], env=os.environ | self.env, capture_output=True).stdout.find(
                b"is running") < 0:
            assert self.service.poll() is None and time.monotonic() < end, self.log()
            time.sleep(0.05)

    def stop(self):
        if self.service:
            self.service.terminate()
            self.service.wait(20)
            self.service = None

    @contextlib.contextmanager
    def breaking_off(self, before, returns=True):
        """A document loses its connection before its "end" or before its "answer"; the service may stay away then."""
        behind = self.socket.with_name("behind.sock")
        self.socket.rename(behind)
        front = socket.socket(socket.AF_UNIX)
        front.bind(str(self.socket))
        front.listen()
        self.socket.chmod(0o777)

        def carry(client):
            with client, socket.socket(socket.AF_UNIX) as service:
                service.connect(str(behind))
                is_document = is_whole = False
                while True:
                    source = select.select([client, service], [], [])[0][0]
                    data = source.recv(1 << 16)
                    if source is client:
                        is_document = b"chunked" in data if data.startswith(b"POST") else is_document
                        is_whole = is_document and data.endswith(b"0\r\n\r\n")
                    if not data or is_whole and source is (client if before == "end" else service):
                        if is_whole and not returns:
                            self.socket.unlink()
                        return
                    (service if source is client else client).sendall(data)

        def listen():
            with contextlib.suppress(OSError):
                while True:
                    threading.Thread(target=carry, args=(front.accept()[0],), daemon=True).start()

        threading.Thread(target=listen, daemon=True).start()
        yield
        front.shutdown(socket.SHUT_RDWR)
        front.close()
        behind.rename(self.socket)

    def log(self):
        path = self.folder / "log/error"
        return path.read_text(errors="replace")[-4000:] if path.exists() else "no log"

    def _listen(self):
        while True:
            try:
                connection, _ = self.listener.accept()
            except OSError:
                return
            with connection:
                job = b"".join(iter(lambda: connection.recv(1 << 20), b""))
            with self.changed:
                self.jobs.append(job)
                self.changed.notify_all()

    def take(self, seconds=60):
        """The next job that arrives, as a file with its pages."""
        with self.changed:
            assert self.changed.wait_for(lambda: self.jobs, seconds), f"nothing was printed\n{self.log()}"
            job = self.jobs.pop(0)
        begin, end = job.find(b"%PDF-"), job.rfind(b"%%EOF")
        assert begin >= 0 and end > begin, job[:200]
        path = self.folder / f"job{time.monotonic_ns()}.pdf"
        path.write_bytes(job[begin:end + 6])
        return path
