"""A module that uploads is installed from a list on the internet, after a question that names where it comes from, and is used on
the chosen picture. A file that the list doesn't mean isn't installed, and the list's password isn't kept."""
import base64
import functools
import hashlib
import http.server
import ssl
import sys
import threading

from drive import Desktop, make_pictures, wait_for
from online import OnlineService


class Members(http.server.SimpleHTTPRequestHandler):
    def do_GET(self):
        if self.headers.get("Authorization") == "Basic " + base64.b64encode(b"ann:hidden-w0rd").decode():
            return super().do_GET()
        self.send_error(401)


def serve(folder, certificate):
    server = http.server.ThreadingHTTPServer(("localhost", 0), functools.partial(Members, directory=folder))
    context = ssl.SSLContext(ssl.PROTOCOL_TLS_SERVER)
    context.load_cert_chain(certificate, certificate.parent / "key.pem")
    server.socket = context.wrap_socket(server.socket, server_side=True)
    threading.Thread(target=server.serve_forever, daemon=True).start()
    return f"https://localhost:{server.server_port}"


with Desktop(sys.argv[1]) as desktop, OnlineService(desktop.folder / "service") as service:
    service.tell(desktop)  # its certificate is trusted, and serves here, too
    picture, = make_pictures(desktop.home / "Pictures", 1)
    module = (desktop.build / "bin/TestPlugIns/CX_Test.apl").read_bytes()
    site = desktop.folder / "site"
    site.mkdir()
    (site / "CX_Test.apl").write_bytes(module)
    address = serve(site, desktop.folder / "service/certificate.pem")

    def write_list(data):
        (site / "list.xml").write_text(
            f"<PlugIns><PlugIn><Name>CX_Test.apl</Name><DisplayName>The club</DisplayName><Version>100</Version>"
            f"<DownloadLocation>{address}/CX_Test.apl</DownloadLocation><Sha256>{hashlib.sha256(data).hexdigest()}</Sha256></PlugIn></PlugIns>")

    listed_at = f"{address}/list.xml".replace("//", "//ann:hidden-w0rd@")
    program = desktop.start("MirellDesk", picture.parent)
    program.click_row(picture.name)
    program.menu("File", "Plug-ins that upload…")
    program.click("UploaderCatalog")
    program.type(f"{address}/list.xml")
    program.keys("Return")
    program.find("“localhost” wants a password.")
    program.click("OK")
    for listed in (b"another file", module):
        write_list(listed)
        program.click("UploaderCatalog")
        program.keys("ctrl+a")
        program.type(listed_at)
        program.keys("Return")
        program.click_row("The club")
        program.click("Install")
        program.find("It will run inside MirellDesk and can read your files.")
        program.click("Install")
        if listed != module:
            program.find("The file isn't the one that the list names, so it wasn't installed.")
            program.click("OK")
            assert not list(desktop.home.rglob("CX_Test.apl"))
    wait_for(lambda: list(desktop.home.rglob("CX_Test.apl")), "the module")
    program.click("Use")
    program.wait_title("Which")  # it asks for pictures
    program.keys("Return")
    wait_for(picture.with_name(picture.name + ".answers").exists, "what the module has done")
    program.close()
    kept = desktop.run(desktop.build / "bin/regedit", "list", r"User\Software\Orv Systems\Mirell Hemlar\250")
    assert "ann@localhost" in kept and "hidden-w0rd" not in kept, kept
