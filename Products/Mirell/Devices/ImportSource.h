// ImportSource: a place that people import pictures from, and how a camera or phone becomes one.
//
// Cards, discs and folders are there already (Import/Source). A kind of device joins by one line in the Join function
// of its feature; its devices then stand beside the cards in File › Import › From a card:
//
//     AddImportDevices({.find = FindCameras, .open = OpenCamera});
//
// What OpenCamera answers is an IImportController. All the rest is the import's: names, copies that are read back, the
// history of what was imported, and what becomes of the originals.
#pragma once

#include <QString>

#include <functional>
#include <memory>
#include <vector>

class CDataManager;
class IImportController;

struct ImportSource {
    enum class Kind : int { Card = 2, Disc = 5, Device = 16, Folder = 17 };
    Kind kind = Kind::Folder;
    QString path;     // of a device: what tells it from all others, and is the same the next time
    QString name;     // for people
    QString folder{}; // of a device: where its files seem to lie while it is connected

    // Cards are wiped by their camera, and get the same names again: everything on them counts as new.
    [[nodiscard]] bool HasHistory() const { return kind == Kind::Folder || kind == Kind::Device; }
};

// Both are called on a worker and may wait for the device.
struct ImportDevices {
    std::function<std::vector<ImportSource>()> find; // those that are connected now, of the kind Device
    std::function<std::shared_ptr<IImportController>(CDataManager&, const ImportSource&)> open; // null: none of these
};

void AddImportDevices(ImportDevices devices);
[[nodiscard]] const std::vector<ImportDevices>& GetImportDevices();
