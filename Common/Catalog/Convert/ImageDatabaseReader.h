// CImageDatabaseReader: the folders of an image database, and the pictures in each.
#pragma once

#include "Common/Catalog/Records/CatalogTime.h"
#include "Common/Utils/CachedRecordFile.h"

#include <optional>
#include <vector>

class CImageDatabaseReader {
public:
    enum Kind { LocalDisks = 10, NetworkDisks = 11, RemovableDisks = 12 }; // children of the tree's top

    struct Folder {
        int32_t itemRecord = -1, firstChild = -1, next = -1;
        QString name, path, label; // of a disk: "C:\", "PICTURES 0A1B-2C3D"
        int32_t kind = 0;
        uint32_t serial = 0; // of a disk
    };
    struct Item { // a picture, or what was said about a folder
        int64_t size = 0;
        int32_t width = 0, height = 0, bitsPerPixel = 0, pages = 0;
        FileTime date{};
        int32_t place = -1; // among the others of its folder, when a person has chosen it
        QString name, caption, notes, author, keywords;
    };

    // False: it is damaged, or something else. It is only read.
    [[nodiscard]] bool Open(const QString& path);

    [[nodiscard]] std::vector<int> GetDisks(Kind kind) const;
    [[nodiscard]] std::vector<int> GetChildren(int folder) const;
    [[nodiscard]] const Folder& GetFolder(int folder) const { return m_folders[static_cast<size_t>(folder)]; }
    [[nodiscard]] size_t GetCount() const { return m_folders.size(); }
    [[nodiscard]] std::optional<std::vector<Item>> ReadItems(int folder); // nothing: they are damaged

private:
    [[nodiscard]] QByteArray ReadRecord(int number);

    std::unique_ptr<orv::CachedRecordFile> m_file;
    std::vector<Folder> m_folders;
    int m_top = -1;
};
