"""The same few pictures in a catalog of each earlier version, down to the bytes of its tables.

    write_catalog(folder, (1, 4))

Two pictures on a disk "C:", one of them with stars, a caption, a category and a keyword of three levels; the other has
the keyword, too. There are also a deleted picture and one whose folder is gone.

    write_image_database(folder)

The same two in the form that was before all tables: "ImageDB.ddf", with its extension.

    write_disc_database(folder, "ROME", ("Forum\\\\1.jpg", "A caption"))

What lay on photo discs of that time.
"""
import struct

VERSIONS = [(0, 0), *((1, minor) for minor in (0, *range(2, 14), *range(15, 20)))]
DISK, FOLDERS = "C:", ["Users", "Éva", "Pictures"]
KEYWORD = ["Travel", "Alps", "Hütte"]
CAPTION = "Première neige – 10 €"
DAY = "20160101"
NOON = (2457389, 43_200_000)  # 1 January 2016, as the tables count days and milliseconds
SIZES = {"B": 8, "T": 8, "I": 4, "M": 4, "X": 4}


def write_table(folder, name, columns, rows, encoding):
    """`columns` "ID:B NAME:C40"; a row is a dictionary, with "deleted" in it when it is."""
    columns = [column.split(":") for column in columns.split()]
    sizes = [SIZES.get(kind) or int(kind[1:]) for _, kind in columns]
    memos = bytearray(512)

    def stored(kind, size, value):
        if kind in "MX":
            if not value:
                return bytes(4)
            text = value if isinstance(value, bytes) else value.encode(encoding)
            block = len(memos) // 64
            memos.extend(struct.pack(">II", int(kind == "M"), len(text)) + text)
            memos.extend(bytes(-len(memos) % 64))
            return struct.pack("<I", block)
        if kind == "T":
            return struct.pack("<II", *(value or (0, 0)))
        if kind in "BI":
            return struct.pack("<d" if kind == "B" else "<i", value or 0)
        return str(value or "").encode(encoding).ljust(size)[:size]

    body = b"".join((b"*" if row.get("deleted") else b" ") + b"".join(
        stored(kind if kind in SIZES else "C", size, row.get(column)) for (column, kind), size in zip(columns, sizes)) for row in rows)
    header = struct.pack("<B3BIHH20x", 0x30, 16, 1, 1, len(rows), 32 + 32 * len(columns) + 264, 1 + sum(sizes))
    place = 1
    for (column, kind), size in zip(columns, sizes):
        header += struct.pack("<11scIBB14x", column.encode(), kind[0].encode(), place, size, 0)
        place += size
    folder.mkdir(parents=True, exist_ok=True)
    (folder / f"{name}.dbf").write_bytes(header + b"\r" + bytes(263) + body + b"\x1a")
    if any(kind in "MX" for _, kind in columns):
        struct.pack_into(">I2xH", memos, 0, len(memos) // 64, 64)
        (folder / f"{name}.fpt").write_bytes(memos)


def asset_columns(major, minor):
    if major == 0:
        return ("ASSET_ID:B FOLDER_ID:B FILE_TP_ID:B NAME:C100 DISPNAME:M CRC:I SORT_ORDER:I COL0000001:B COL0000002:T COL0000003:T "
                "COL0000004:T COL0000005:C1 COL0000006:C1 COL0000008:I COL0000009:I COL0000010:I COL0000011:I COL0000015:T COL0000016:M "
                "COL0000017:M COL0000018:M COL0000019:I COL0000047:T")
    columns = ("ASSET_ID:B FOLDER_ID:B FILE_TP_ID:B NAME:C200 CRC:I SORT_ORDER:I SIZE:B FTMODIFIED:T FTCREATED:T FTACCESSED:T ORVDATE:T "
               "EXIFDATE:T ISREADONLY:I ISHIDDEN:I WIDTH:I HEIGHT:I BPP:I NUM_PAGES:I CAPTION:M AUTHOR:M NOTES:M RATING:I")
    later = {2: "HASASAUDIO:I HASEMCPROF:I ATTRS:I IMAGE_TYPE:B", 3: "HASEXIFSCN:I LMTSCNCMPL:T TAGGED:I RAWDATE:T RPP:M RPPUSED:I ISTHMBROT:I",
             6: "ORVDBUPOFF:I HASORVDBSC:I", 7: "ORVONLINE:I IMGEDITED:I DEVELOPED:I", 9: "LABEL:M", 13: "ISORPHAN:I SNAPSHOTS:M",
             16: "ISREMOTE:I RSVDMEMO1:M", 17: "RSVDBOOL1:I LMTFACESCN:T", 18: "FACEEBDPD:I GEOLUNDONE:I MDDIRTY:B ORVDBLMT:T RECCREDATE:T"}
    return " ".join([columns, *(text for since, text in later.items() if minor >= since)])


def write_catalog(folder, version, code_page="cp1252", caption=CAPTION):
    major, minor = version
    encoding = code_page if version < (1, 6) else "utf-8"
    is_nested = major == 0

    def write(name, columns, *rows):
        write_table(folder, name, columns, rows, encoding)

    write("Config", "CONF_ID:B MAJOR_VER:I MINOR_VER:I", {"CONF_ID": 1, "MAJOR_VER": major, "MINOR_VER": minor})
    write("AssetType", "ASST_TP_ID:B NAME:C20 DESCR:C80", {"ASST_TP_ID": 1, "NAME": "Folder"}, {"ASST_TP_ID": 2, "NAME": "Image"})
    write("FileType", "FILE_TP_ID:B NAME:C40 EXT_LIST:C200", {"FILE_TP_ID": 1, "NAME": "Folder", "EXT_LIST": "/"},
          {"FILE_TP_ID": 2, "NAME": "Unknown", "EXT_LIST": "?"}, {"FILE_TP_ID": 3, "NAME": "JPEG", "EXT_LIST": ".JPG;.JPEG"})
    write("JoinAssetTypeFileType", "ID:B FILE_TP_ID:B ASST_TP_ID:B", {"ID": 1, "FILE_TP_ID": 3, "ASST_TP_ID": 2})

    # Trees: by their parents, and before that by a walk around them.
    def tree(rows, id_column, root_column):
        for place, row in enumerate(rows):
            row |= {root_column: 1, id_column: place + 1, "PRNT_ID": place, "LEFT_WALK": place + 1, "RIGHT_WALK": 2 * len(rows) - place}
        return rows
    walk = "LEFT_WALK:B RIGHT_WALK:B" if is_nested else "PRNT_ID:B"
    write("FolderRoot", "FOLD_RT_ID:B NAME:C254 DISC_ID:C40 ROOT_TYPE:C40 SYS_PATH:C254 VOL_NAME:C64 FS_TYPE:C32",
          {"FOLD_RT_ID": 1, "NAME": DISK, "DISC_ID": "0A1B2C3D", "ROOT_TYPE": "Local", "SYS_PATH": DISK, "VOL_NAME": "Old disk"})
    write("Folder", f"FOLDER_ID:B NAME:C254 FOLD_RT_ID:B {walk} FOLDR_TYPE:I IS_EXCLUDE:{'C1' if is_nested else 'I'}",
          *tree([{"NAME": name, "IS_EXCLUDE": "F" if is_nested else -1} for name in ["\\", *FOLDERS]], "FOLDER_ID", "FOLD_RT_ID"))
    root_icon, icon = ("", " ICON_ID:I") if is_nested else (" ICON_ID:I", "")
    write("CategoryRoot", f"CAT_ROOTID:B NAME:C254{root_icon}", {"CAT_ROOTID": 1, "NAME": "Places", "ICON_ID": 17216})
    write("Category", f"CAT_ID:B NAME:C254 CAT_ROOTID:B {walk} ATTRIBS:I{icon}",
          *tree([{"NAME": "Places", "ICON_ID": 17216}, {"NAME": "Österreich"}], "CAT_ID", "CAT_ROOTID"))
    write("JoinCategoryAsset", "ID:B CAT_ID:B ASSET_ID:B SORT_ORDER:I", {"ID": 1, "CAT_ID": 2, "ASSET_ID": 1})

    # Keywords: once the items of a list, among them a second one of the same words.
    has_words = version >= (1, 10)
    items = [] if has_words else [{"LLITEM_ID": 30 + i, "LUL_ID": 3, "VALUE": "|".join(KEYWORD)} for i in (1, 2)]
    write("LookupList", "LUL_ID:B NAME:C254", {"LUL_ID": 1, "NAME": "ImageType"}, {"LUL_ID": 2, "NAME": "Rating"}, {"LUL_ID": 3, "NAME": "Keyword"})
    write("LookupListItem", "LLITEM_ID:B LUL_ID:B KEY:C254 VALUE:C254", *items)
    write("LookupValueItem", "LV_ITEM_ID:B FLD_SET_ID:B ASSET_ID:B LLITEM_ID:B",
          *({"LV_ITEM_ID": i, "FLD_SET_ID": 20, "ASSET_ID": i, "LLITEM_ID": item["LLITEM_ID"]} for i, item in enumerate(items, 1)))
    if has_words:
        write("Keyword", "KW_ID:B NAME:C254 PRNT_ID:B ATTRIBS:I", *({"KW_ID": i + 1, "NAME": name, "PRNT_ID": i} for i, name in enumerate(KEYWORD)))
        write("JoinKeywordAsset", "ID:B KW_ID:B ASSET_ID:B SORT_ORDER:I", *({"ID": i, "KW_ID": 3, "ASSET_ID": i} for i in (1, 2)))
    if version >= (1, 13):
        write("CollectionRoot", "CLR_ROOTID:B NAME:C254", {"CLR_ROOTID": 1, "NAME": "Mine"})
        write("Collection", "COL_ID:B NAME:C254 CLR_ROOTID:B PRNT_ID:B ATTRIBS:I ICON_ID:I", {"COL_ID": 1, "NAME": "Best", "CLR_ROOTID": 1})
        write("CollectionQuery", "ID:B COL_ID:B CQY_OP:I")
        write("CollectionAsset", "ID:B COL_ID:B ASSET_ID:B SORT_ORDER:I", {"ID": 1, "COL_ID": 1, "ASSET_ID": 1})

    write("DateInfo", "DATEINFOID:B DATEINFDTE:C8 DESC:C254",
          *({"DATEINFOID": i, "DATEINFDTE": DAY, "DESC": text} for i, text in enumerate(("New Year", "Snow at last"), 1)))

    # The pictures
    old_names = {"NAME": "DISPNAME", "FTMODIFIED": "COL0000002", "CAPTION": "COL0000016", "RATING": "COL0000019"} if is_nested else {}
    pictures = [{"NAME": "Été.jpg", "RATING": 4, "CAPTION": caption, "RPP": "<parameters>\n</parameters>"}, {"NAME": "Winter.jpg"}, {"NAME": "Deleted.jpg", "deleted": True},
                {"NAME": "Lost.jpg", "FOLDER_ID": 99}]
    write("Asset", asset_columns(major, minor), *(
        {old_names.get(column, column): value for column, value in ({"ASSET_ID": i, "FOLDER_ID": 4, "FILE_TP_ID": 3, "FTMODIFIED": NOON} | picture).items()}
        for i, picture in enumerate(pictures, 1)))


def image_items(*entries):  # (name, caption, keywords); the last comes first in the order that a person chose
    def text(value):
        return struct.pack("<I", len(value.encode("cp1252"))) + value.encode("cp1252")

    stored = []
    for number, (name, caption, keywords) in enumerate(entries):
        texts = b"".join(map(text, (name, caption, "", "", keywords))) + struct.pack("<H", len(entries) - number)
        stored.append(struct.pack("<iiqqiHHBBHiiQ8x", 60 + len(texts), 4, 125_911_584_000_000_000, 1234, 1, 400, 300, 24, 0, 1, -1, 0, 0) + texts)
    return struct.pack("<ii", 1, len(stored)) + b"".join(stored)


def image_folder(name, item_record, child, parent, kind=0, path=b"", label=b"", serial=0):
    return struct.pack("<iiiii40s32s20siI", 1, item_record, child, -1, parent, name.encode("cp1252"), path, label, kind, serial)


def write_image_records(folder, nodes, *items):
    """A record file: its header, one for the caller, an index of 200 records, and these."""
    records = [struct.pack("<iii", len(nodes), len(nodes), 0) + b"".join(nodes), *items]
    start = 260 + 4 + 16 + 200 * 20
    index, body = b"", b""
    for record in records:
        index += struct.pack("<iiiii", start + len(body), len(record) + 32, len(record), -1, -1)
        body += bytes(32) + record
    header = struct.pack("<Qiiiiiii224x", 0x1122334455667788, len(records), 264, -1, -1, start + len(body), 4, 260)
    folder.mkdir(parents=True, exist_ok=True)
    (folder / "ImageDB.ddf").write_bytes(header + struct.pack("<i", 0) + struct.pack("<iiii", 200, 0, len(records) - 1, 0) + index.ljust(4000, b"\0") + body)


def write_disc_database(folder, label, *pictures):
    nodes = [image_folder("Root", -1, 1, -1, 1), image_folder("Removable", -1, 2, 0, 12),
             image_folder(label, 1, -1, 1, 22, label=f"{label[:7]} 0000-0000".encode())]
    write_image_records(folder, nodes, image_items(*((name, caption, "") for name, caption in pictures)))


def write_image_database(folder):
    # The tree: its top, the list of local disks, the disk, and the folders in each other.
    names = ["Root", "Local", "Old disk", *FOLDERS]
    kinds = [1, 10, 20, 0, 0, 0]
    nodes = [image_folder(name, {5: 1, 4: 2}.get(i, -1), i + 1 if i < 5 else -1, i - 1, kinds[i],
                          *((b"C:\\", b"", 0x0A1B2C3D) if kinds[i] == 20 else ())) for i, name in enumerate(names)]
    write_image_records(folder, nodes, image_items(("Été.jpg", CAPTION, "Hütte Schnee;"), ("Winter.jpg", "", "Hütte")),
                        image_items(("Pictures", "Mine", "")))

    extension = folder / "ExtendedDB"
    for name, columns, rows in [
            ("PATHID.DBP", "PPATHID:C9 PPATHNAME:C200", [{"PPATHID": "7", "PPATHNAME": "C:\\" + "\\".join(FOLDERS) + "\\"}]),
            ("FILEID.DBD", "FFILEID:C9 FPATHID:C9 FFILENAME:C100", [{"FFILEID": "000000003", "FPATHID": "000000007", "FFILENAME": "Été.jpg"}]),
            ("CATID.DB1", "CCATID:C9 CCATNAME:C100", [{"CCATID": "12", "CCATNAME": "Places"}, {"CCATID": "34", "CCATNAME": "Österreich"}]),
            ("CATPATH.DB2", "CCATPID:C9 CCATCOMP:C216", [{"CCATPID": "2", "CCATCOMP": "000000012000000034000000000"}, {"CCATPID": "1", "CCATCOMP": "000000012000000000"}]),
            ("CATFILE.DB3", "C1T:C9 C2T:C9", [{"C1T": "2", "C2T": "000000003"}]),
            ("TIMELINE.DBT", "DFILEID:C9 DSFLD:C1 DDATE:C16", [{"DFILEID": "000000003", "DSFLD": "1", "DDATE": "2001052314:05:30"}])]:
        write_table(extension, name, columns, rows, "cp1252")
        (extension / f"{name}.dbf").rename(extension / name)
