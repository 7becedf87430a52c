"""What each operation reads and answers. Parameters have to come as the protocol lists them."""
import base64

from wire import BLOCK, check, element, escape, unescape

NAMES = ["GetAssetsAndSubFolders", "GetAssetsOnly", "GetSubFoldersOnly", "GetMultiAssetsMiniOriginals", "GetAssetLargePreview",
         "CopyMultiOnlineAssets", "MoveMultiOnlineAssets", "DeleteMultiOnlineAssets", "RenameOnlineAsset", "CopyOnlineFolder",
         "MoveOnlineFolder", "DeleteOnlineFolder", "RenameOnlineFolder", "CreateOnlineFolder", "SetFolderPublic", "Ping",
         "MoveMultiOnlineFolders", "DeleteMultiOnlineFolders"]


def encode(data):
    return base64.b64encode(data).decode()


def take(parameters, *names):
    """Their values, when they are exactly these."""
    check([name for name, _ in parameters] == list(names), f"parameters {[name for name, _ in parameters]} in place of {list(names)}")
    return [value for _, value in parameters]


def number(text):
    check(text == str(int(text)) and int(text) >= 0, f"no number: {text!r}")
    return int(text)


def flag(text):
    check(text in ("0", "1"), f"no switch: {text!r}")
    return text == "1"


def list_assets(folder):
    return "<asset-list>" + "".join(
        "<asset>" + element("name", escape(name)) + element("filesize-bytes", asset["size"]) + element("time-creation", asset["created"]) +
        element("time-modified", asset["modified"]) + element("width", asset["width"]) + element("height", asset["height"]) +
        element("developed", asset["developed"]) + element("edited", asset["edited"]) + "</asset>"
        for name, asset in folder["assets"].items()) + "</asset-list>"


def list_folders(folder):
    return "<folder-list>" + "".join(
        "<folder>" + element("folder-id", inner["id"]) + element("name", escape(name)) + element("time-creation", inner["created"]) +
        element("time-modified", inner["modified"]) + element("folder-access", inner["access"]) + "</folder>"
        for name, inner in folder["folders"].items()) + "</folder-list>"


def item(kind, done, *paths, more=""):
    return f"<{kind}>" + "".join(element(name, path) for name, path in paths) + element("action-result", int(done)) + more + f"</{kind}>"


def run(service, uid, operation, parameters, data, refused):
    """The results, and the bytes of a block."""
    storage = service.storage
    if operation in ("CreateUpload", "UploadBlock", "CreateDownload", "DownloadBlock", "RemoveDownload"):
        return transfer(service, uid, operation, parameters, data, refused)
    check(not data, "bytes that belong to nothing")
    if operation == "Ping":  # also while a large upload is put together
        return browse(service, uid, operation, parameters), b""
    with storage.lock:
        results = browse(service, uid, operation, parameters) or change(storage, uid, operation, parameters, refused)
    return results, b""


def browse(service, uid, operation, parameters):
    storage = service.storage
    if operation in ("SignOut", "Ping"):
        take(parameters)
        return element("action-result", int(not service.is_on("refuse", operation)))
    if operation == "GetProfile":
        take(parameters)
        return element("action-result", 1) + element("profile", service.encode(storage.profile(uid)))
    if operation in ("GetAssetsAndSubFolders", "GetAssetsOnly", "GetSubFoldersOnly"):
        path, = take(parameters, "folderpath")
        folder = storage.find(uid, storage.split(path, is_folder=True))
        if folder is None:
            return " "  # no lists: there is no such folder
        return (list_folders(folder) if operation != "GetAssetsOnly" else "") + (list_assets(folder) if operation != "GetSubFoldersOnly" else "")
    if operation == "GetMultiAssetsMiniOriginals":
        paths = take(parameters, *["assetpath"] * len(parameters))
        pictures = [(path, asset and storage.picture(asset, "mini.jpg")) for path in paths for asset in [storage.find_asset(uid, path)]]
        return "<asset-list>" + "".join("<asset>" + element("assetpath", path) + element("asset-mini-original", encode(picture or b"")) + "</asset>"
                                        for path, picture in pictures) + "</asset-list>"
    if operation == "GetAssetLargePreview":
        path, = take(parameters, "assetpath")
        if not (asset := storage.find_asset(uid, path)):
            return " "
        return "<asset>" + element("assetpath", path) + element("asset-large-preview", encode(storage.picture(asset, "2kxla.jpg", "orig.bin"))) + \
            element("metadata-xml", encode(storage.metadata(asset))) + "</asset>"
    return None


def change(storage, uid, operation, parameters, refused):
    results = change_tree(storage, uid, operation, parameters, refused)
    storage.save()
    return results


def change_tree(storage, uid, operation, parameters, refused):
    def asset(path):
        return storage.split(path)

    def folder(path):
        return storage.split(path, is_folder=True)

    if operation in ("CopyMultiOnlineAssets", "MoveMultiOnlineAssets"):
        *paths, target, overwrite = take(parameters, *["assetpath"] * (len(parameters) - 2), "folderpath", "overwrite")
        return "<asset-list>" + "".join(
            item("asset", not refused and storage.take_asset(uid, asset(path), folder(target) + asset(path)[-1:], keep=operation[0] == "C",
                                                             overwrite=flag(overwrite)), ("assetpath", path)) for path in paths) + "</asset-list>"
    if operation == "DeleteMultiOnlineAssets":
        paths = take(parameters, *["assetpath"] * len(parameters))
        return "<asset-list>" + "".join(item("asset", not refused and storage.delete(uid, asset(path), "assets"), ("assetpath", path))
                                        for path in paths) + "</asset-list>"
    if operation == "RenameOnlineAsset":
        source, target = take(parameters, "src-assetpath", "target-assetpath")
        done = not refused and storage.take_asset(uid, asset(source), asset(target), keep=False, overwrite=False)
        return item("asset", done, ("src-assetpath", source), ("target-assetpath", target))
    if operation == "CopyOnlineFolder":
        source, target, overwrite = take(parameters, "src-folderpath", "dest-folderpath", "overwrite")
        done = not refused and storage.take_folder(uid, folder(source), folder(target) + folder(source)[-1:], keep=True, overwrite=flag(overwrite))
        return item("folder", done, ("src-folderpath", source), ("dest-folderpath", target))
    if operation == "MoveOnlineFolder":
        source, target, name, overwrite = take(parameters, "src-folderpath", "dest-folderpath", "folder-newname", "overwrite")
        done = not refused and storage.take_folder(uid, folder(source), folder(target) + [unescape(name)], keep=False, overwrite=flag(overwrite))
        return item("folder", done, ("src-folderpath", source), ("dest-folderpath", target))
    if operation == "RenameOnlineFolder":
        source, target = take(parameters, "src-folderpath", "target-folderpath")
        done = not refused and storage.take_folder(uid, folder(source), folder(target), keep=False, overwrite=False)
        return item("folder", done, ("src-folderpath", source), ("target-folderpath", target))
    if operation == "MoveMultiOnlineFolders":
        count = (len(parameters) - 2) // 2
        *moves, target, overwrite = take(parameters, *["src-folderpath", "folder-newname"] * count, "dest-folderpath", "overwrite")
        return "<folder-list>" + "".join(
            item("folder", not refused and storage.take_folder(uid, folder(path), folder(target) + [unescape(name)], keep=False,
                                                               overwrite=flag(overwrite)), ("folderpath", path))
            for path, name in zip(moves[::2], moves[1::2])) + "</folder-list>"
    if operation == "DeleteMultiOnlineFolders":
        paths = take(parameters, *["folderpath"] * len(parameters))
        return "<folder-list>" + "".join(item("folder", not refused and storage.delete(uid, folder(path), "folders"), ("folderpath", path))
                                         for path in paths) + "</folder-list>"
    if operation == "DeleteOnlineFolder":
        path, = take(parameters, "folderpath")
        return item("folder", not refused and storage.delete(uid, folder(path), "folders"), ("folderpath", path))
    if operation == "CreateOnlineFolder":
        path, = take(parameters, "folderpath")
        names = folder(path)
        parent = storage.find(uid, names[:-1])
        if refused or not names or not parent or names[-1] in parent["folders"]:
            return item("folder", False, ("folderpath", path))
        made = parent["folders"][names[-1]] = storage.new_folder()
        return item("folder", True, ("folderpath", path), more=element("folder-id", made["id"]))
    path, access = take(parameters, "folderpath", "folder-access-flag")  # SetFolderPublic
    found = storage.find(uid, folder(path))
    if found and not refused:
        found["access"] = int(flag(access))
    return item("folder", found and not refused, ("folderpath", path))


def transfer(service, uid, operation, parameters, data, refused):
    storage = service.storage
    if operation == "CreateUpload":
        path, done, blocks, size, block_size, metadata, modified = take(
            parameters, "assetpath", "completedblocks", "totalblocks", "assetsize", "blocksize", "metadata-xml", "time-modified")
        check(number(block_size) == BLOCK and number(blocks) == -(-number(size) // BLOCK), "blocks that don't fit the size")
        check(modified == "" or len(modified) == 14 and modified.isdigit(), f"no time: {modified!r}")
        text = base64.b64decode(metadata, validate=True).decode("utf-16-le")
        upload, restart = storage.begin_upload(uid, path, number(size), number(blocks), number(done), modified, text)
        return element("clientupload-id", upload) + element("clientuploadrestart", int(restart)), b""
    if operation == "UploadBlock":
        package, path, index, blocks, size, block_size, last = take(
            parameters, "multithumbs-package", "assetpath", "blockindex", "totalblocks", "assetsize", "blocksize", "lastblock")
        check(flag(package) and number(block_size) == BLOCK and data, "a block of another form")
        result, folder = (-1, None) if refused else storage.add_block(uid, path, number(index), number(blocks), number(size), flag(last), data)
        if result != 2:
            return element("blockresult", result), b""
        return element("blockresult", 2) + element("profile", service.encode(storage.profile(uid))) + element("parentfolder-id", folder), b""

    check(not data, "bytes in a download")
    if operation == "CreateDownload":
        path, = take(parameters, "assetpath")
        asset = storage.find_asset(uid, path)
        if not asset or refused:
            return element("temp-download-package-apath", "") + element("temp-download-package-filesize", 0), b""
        package = storage.make_package(storage.split(path)[-1], asset)
        return element("temp-download-package-apath", "/temp/" + package.name) + element("temp-download-package-filesize", package.stat().st_size), b""
    if operation == "RemoveDownload":
        path, package = take(parameters, "assetpath", "temp-download-package-apath")
        return element("action-result", 1), b""
    path, package, index, blocks, block_size = take(parameters, "assetpath", "temp-download-package-apath", "blockindex", "totalblocks", "blocksize")
    file = storage.folder / "packages" / package.removeprefix("/temp/")
    check(file.parent == storage.folder / "packages" and file.exists(), "a block of no package")
    check(number(blocks) == -(-file.stat().st_size // BLOCK) and number(index) < number(blocks) and number(block_size) == BLOCK, "no such block")
    if refused:
        return element("blockresult", 0), b""
    with open(file, "rb") as source:
        source.seek(number(index) * BLOCK)
        block = source.read(BLOCK)
    if service.is_on("base64", operation):
        return element("blockresult", 1) + element("blockpayload", encode(block)), b""
    return element("blockresult", 1) + element("blockpayload", "binary"), block
