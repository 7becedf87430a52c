"""The accounts of the service and what they keep: a tree in one JSON file, the parts of each upload in a folder of its own."""
import hashlib
import json
import os
import re
import shutil
import threading
import time
import zipfile
from pathlib import Path

from wire import check, escape, unescape

MEMBERS = ["manifest.xml", "orig.bin", "2kxla.jpg", "4kxla.jpg", "mini.jpg", "thum.jpg", "squa.jpg", "meta.xml", "side.xmp", "prox.bin"]
SPACE = 5 << 30


def now():
    return time.strftime("%Y%m%d%H%M%S", time.gmtime())


class Storage:
    def __init__(self, folder):
        self.folder = Path(folder)
        self.lock = threading.RLock()
        self.plans = {}  # of the uploads that run
        for part in ("blobs", "uploads", "packages"):
            (self.folder / part).mkdir(parents=True, exist_ok=True)
        self.file = self.folder / "storage.json"
        self.data = json.loads(self.file.read_text()) if self.file.exists() else {"accounts": {}, "next": 100}

    def save(self):
        new = self.file.with_suffix(".new")
        new.write_text(json.dumps(self.data, indent=1, ensure_ascii=False))
        os.replace(new, self.file)

    def new_id(self):
        self.data["next"] += 1
        return self.data["next"]

    # accounts

    def add_account(self, user, password, **more):
        with self.lock:
            if user not in self.data["accounts"]:
                account = {"password": password, "uid": f"u{self.new_id()}", "space": SPACE, "uploads": 1, "downloads": 1, "video": -1,
                           "folders": 1000, "root": self.new_folder()}
                self.data["accounts"][user] = account | more
                self.save()

    def account(self, uid):
        return next(a for a in self.data["accounts"].values() if a["uid"] == uid)

    def profile(self, uid):
        user, account = next((u, a) for u, a in self.data["accounts"].items() if a["uid"] == uid)
        folders, assets = self.count(account["root"])
        used = self.used(account["root"])
        values = [("account-id", uid), ("profile-id", "p" + uid), ("firstname", user.title()), ("lastname", "Example"), ("screenname", user),
                  ("totalspace", account["space"]), ("usedspace", used), ("number-of-files", assets), ("number-of-folders", folders),
                  ("max-number-of-folders", account["folders"]), ("aac-upload", account["uploads"]),
                  ("aac-download", account["downloads"]), ("max-video-upload-file-size", account["video"])]
        return "<profile>" + "".join(f"<{name}>{escape(str(value))}</{name}>" for name, value in values) + "</profile>"

    def count(self, folder):
        inner = [self.count(f) for f in list(folder["folders"].values())]
        return len(inner) + sum(f for f, _ in inner), len(folder["assets"]) + sum(a for _, a in inner)

    def used(self, folder):
        return sum(a["size"] for a in list(folder["assets"].values())) + sum(self.used(f) for f in list(folder["folders"].values()))

    # the tree: folders and assets by their name

    def new_folder(self):
        return {"id": self.new_id(), "created": now(), "modified": now(), "access": 0, "folders": {}, "assets": {}}

    @staticmethod
    def split(path, is_folder=False):
        """The names of a protocol path. A file ends in a slash unless it has an extension of three letters."""
        text = unescape(path)
        check(text.startswith("/") and "\\" not in text, f"no path: {text!r}")
        inner = text.rstrip("/")
        slash = text == "/" or is_folder or len(inner) < 4 or inner[-4] != "."
        check(text.endswith("/") == slash, f"a path with a wrong end: {text!r}")
        names = [name for name in text.strip("/").split("/") if text != "/"]
        check(all(name not in ("", ".", "..") for name in names), f"a path that leads elsewhere: {text!r}")
        return names

    def find(self, uid, names, make=False):
        """The folder, or nothing."""
        folder = self.account(uid)["root"]
        for name in names:
            if make and name not in folder["folders"]:
                folder["folders"][name] = self.new_folder()
            folder = folder["folders"].get(name)
            if folder is None:
                return None
        return folder

    def find_asset(self, uid, path):
        names = self.split(path)
        folder = self.find(uid, names[:-1]) if names else None
        return folder["assets"].get(names[-1]) if folder else None

    def blob(self, asset):
        return self.folder / "blobs" / str(asset["blob"])

    # what becomes of an item: True when it was done

    def take_asset(self, uid, source, target, *, keep, overwrite):
        """Copies or moves a file to a path. Copies share what they keep on the disk: it never changes."""
        from_names, to_names = source, target
        origin, home = self.find(uid, from_names[:-1]), self.find(uid, to_names[:-1])
        if not from_names or not to_names or not origin or not home or from_names[-1] not in origin["assets"]:
            return False
        if from_names == to_names:
            return True
        if to_names[-1] in home["assets"] and not overwrite:
            return False
        asset = origin["assets"][from_names[-1]]
        if not keep:
            del origin["assets"][from_names[-1]]
        home["assets"][to_names[-1]] = dict(asset)
        return True

    def take_folder(self, uid, source, target, *, keep, overwrite):
        origin, home = self.find(uid, source[:-1]), self.find(uid, target[:-1])
        if not source or not target or not origin or not home or source[-1] not in origin["folders"] or target[:len(source)] == source:
            return False
        if target[-1] in home["folders"] and not overwrite:
            return False
        folder = origin["folders"][source[-1]]
        if keep:
            folder = json.loads(json.dumps(folder))
            self.renumber(folder)
        else:
            del origin["folders"][source[-1]]
        home["folders"][target[-1]] = folder
        return True

    def renumber(self, folder):
        folder["id"] = self.new_id()
        for inner in folder["folders"].values():
            self.renumber(inner)

    def delete(self, uid, names, kind):
        parent = self.find(uid, names[:-1])
        return bool(names and parent and parent[kind].pop(names[-1], None))

    # transfers

    def upload_place(self, uid, names):
        return self.folder / "uploads" / hashlib.sha256(json.dumps([uid, names]).encode()).hexdigest()[:24]

    def begin_upload(self, uid, path, size, blocks, done, modified, metadata):
        """Its number, and whether the program has to begin again. "blocks" has a byte for each that is there."""
        names = self.split(path)
        place = self.upload_place(uid, names)
        plan = {"names": names, "size": size, "blocks": blocks, "modified": modified, "metadata": metadata}
        with self.lock:
            known = json.loads((place / "plan.json").read_text()) if (place / "plan.json").exists() else {}
            there = (place / "blocks").read_bytes().count(1) if known else 0
            goes_on = done > 0 and there >= done and known == plan | {"id": known["id"]}
            if not goes_on:
                shutil.rmtree(place, ignore_errors=True)
                place.mkdir()
                (place / "data").touch()
                (place / "blocks").write_bytes(bytes(blocks))
                known = plan | {"id": self.new_id()}
                (place / "plan.json").write_text(json.dumps(known))
            self.plans[place] = known
            return known["id"], done > 0 and not goes_on

    def add_block(self, uid, path, index, blocks, size, last, data):
        """1: taken; 2: that was the last one, and the folder that it went to; -1: refused."""
        names = self.split(path)
        place = self.upload_place(uid, names)
        plan = self.plans.get(place)
        check(plan, "a block of no upload")
        check((plan["blocks"], plan["size"]) == (blocks, size) and index < blocks, "a block of another file")
        check(len(data) == min(65536, size - index * 65536), f"block {index} has {len(data)} bytes")
        check(last == (index == blocks - 1), "a wrong mark of the last block")
        account = self.account(uid)
        if last and (self.used(account["root"]) + size > account["space"] or
                     not self.find(uid, names[:-1]) and self.count(account["root"])[0] >= account["folders"]):
            return -1, None
        for name, where, what in (("data", index * 65536, data), ("blocks", index, b"\1")):
            with open(place / name, "r+b") as file:
                file.seek(where)
                file.write(what)
        if not last or 0 in (place / "blocks").read_bytes():
            return 1, None  # when something is missing, the upload isn't complete
        with self.lock:
            asset = self.keep(plan, place / "data")
            folder = self.find(uid, names[:-1], make=True)
            folder["assets"][names[-1]] = asset
            shutil.rmtree(place)
            del self.plans[place]
            self.save()
            return 2, folder["id"]

    def keep(self, plan, file):
        blob = self.new_id()
        place = self.folder / "blobs" / str(blob)
        place.mkdir()
        asset = {"blob": blob, "size": plan["size"], "created": now(), "modified": plan["modified"] or now(), "width": 0, "height": 0,
                 "developed": 0, "edited": 0}
        names = zipfile.ZipFile(file).namelist() if zipfile.is_zipfile(file) else []
        if "manifest.xml" not in names:  # a file of a kind that has no package
            os.replace(file, place / "orig.bin")
            return asset
        check(len(set(names)) == len(names) and set(names) <= set(MEMBERS), f"a package with {names}")
        with zipfile.ZipFile(file) as package:
            package.extractall(place)
        self.read_manifest(place, names, asset)
        return asset

    @staticmethod
    def read_manifest(place, names, asset):
        """Refuses packages that aren't as they are described."""
        text = (place / "manifest.xml").read_bytes().decode()
        check(text.startswith("<?xml version='1.0'?>\n\r<upload-manifest version='1.0'>\n\r<original-filename>"), "another manifest")
        listed = re.findall("<file>(.*?)</file>", text)
        check(sorted(listed) == sorted(names), f"the manifest names {listed}, the package has {names}")
        check({"orig.bin", "meta.xml", "mini.jpg", "thum.jpg", "squa.jpg"} <= set(names), f"a package without {names}")
        check((place / "meta.xml").read_bytes().endswith(b"\0"), "metadata without its end")
        for key, name in (("use-orig-for-2kxla", "2kxla.jpg"), ("use-orig-for-4kxla", "4kxla.jpg")):
            check(f"<{key}>{int(name not in names)}</{key}>" in text, f"{key} doesn't fit")
        asset["size"] = (place / "orig.bin").stat().st_size
        for key, name in (("developed", "developed"), ("edited", "edited"), ("width", "imagewidth"), ("height", "imageheight")):
            if match := re.search(f"<{name}>(\\d+)</{name}>", text):
                asset[key] = int(match[1])

    def picture(self, asset, *names):
        """The first of these renditions that there is."""
        return next((p.read_bytes() for name in names if (p := self.blob(asset) / name).exists()), b"")

    def metadata(self, asset):
        return self.picture(asset, "meta.xml").rstrip(b"\0")

    def make_package(self, name, asset):
        """The same file gives the same package, so that a download can go on where it stopped."""
        place = self.blob(asset)
        files = [n for n in ("orig.bin", "prox.bin", "side.xmp", "meta.xml") if (place / n).exists()]
        manifest = ("<?xml version='1.0'?>\n<download-manifest version='1.0'>\n"
                    f"<original-filename>{escape(name)}</original-filename>\n"
                    f"<client-last-modified-time>{asset['modified']}</client-last-modified-time>\n"
                    f"<optional>\n<developed>{asset['developed']}</developed>\n<edited>{asset['edited']}</edited>\n</optional>\n"
                    "<filelist>\n<file>manifest.xml</file>\n" + "".join(f"<file>{n}</file>\n" for n in files) + "</filelist>\n</download-manifest>\n")
        path = self.folder / "packages" / (hashlib.sha256(f"{asset['blob']} {manifest}".encode()).hexdigest()[:24] + ".zip")
        if not path.exists():
            new = path.with_suffix(f".{threading.get_ident()}")
            with zipfile.ZipFile(new, "w", zipfile.ZIP_STORED, allowZip64=True) as package:
                package.writestr(zipfile.ZipInfo("manifest.xml"), manifest)
                for member in files:
                    with package.open(zipfile.ZipInfo(member), "w", force_zip64=True) as target, open(place / member, "rb") as source:
                        shutil.copyfileobj(source, target, 1 << 20)
            os.replace(new, path)
        return path
