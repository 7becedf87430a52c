// PictureList: the pictures of a folder, in the order of their names. A hundred thousand need some megabytes.
#pragma once

#include "reel/FrameSettings.h"

#include <functional>
#include <stop_token>
#include <string>
#include <vector>

class PictureList {
public:
    PictureList() = default;
    PictureList(const QString& folder, const QStringList& paths); // all of them below the folder

    [[nodiscard]] int Count() const { return static_cast<int>(m_ends.size()); }
    [[nodiscard]] QString At(int index) const;              // empty when there is none
    [[nodiscard]] int FindPlace(const QString& path) const; // of the first that doesn't come before it

private:
    std::string m_folder, m_names; // names without the folder, in the bytes of the disk
    std::vector<size_t> m_ends;
};

struct ScanResult {
    PictureList pictures;
    bool isFolderThere = false;
};

// Whether frames show it: a picture, as its name tells. Films, sounds and thumbnails that cameras keep are none.
[[nodiscard]] bool IsFramePicture(const QString& path);

// On a worker. What is found at once is told meanwhile when the rest takes longer.
[[nodiscard]] ScanResult ScanFolder(const FrameFolder& folder, const std::stop_token& stop,
    const std::function<void(const PictureList& some)>& tellFirst = {});
