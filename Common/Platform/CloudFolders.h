// Where the programs of cloud storages keep their files on this computer.
#pragma once

#include <QString>

#include <vector>

namespace orv {

struct CloudFolder {
    QString name, path;
};

// Reads their settings: on a worker. Only those that are there.
[[nodiscard]] std::vector<CloudFolder> FindCloudFolders();

} // namespace orv
