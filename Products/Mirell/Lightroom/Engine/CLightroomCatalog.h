// CLightroomCatalog: what a Lightroom catalog (.lrcat) knows, as far as the import needs it.
//
// A copy of the file is read: opening the original would change it when Lightroom left unfinished work beside it.
#pragma once

#include "Common/Base/Result.h"

#include <QString>

#include <map>
#include <stop_token>
#include <vector>

struct LightroomRoot {
    QString name;
    QString absolutePath, relativePath; // the latter from the catalog's folder; may be empty
};

struct LightroomFolder {
    int64_t root = 0;
    QString path; // below the root, ends in a slash; empty: the root itself
};

struct LightroomFile {
    int64_t folder = 0;
    QString name;
    int rating = 0;
    QString label{};
    bool isRated = false; // by a picture, not by a virtual copy of it
};

// A collection or a keyword.
struct LightroomGroup {
    int64_t parent = 0; // 0: at the top
    QString name;
    std::vector<int64_t> files{};
    bool isSet = false; // holds collections
};
using LightroomGroups = std::map<int64_t, LightroomGroup>;

class CLightroomCatalog {
public:
    [[nodiscard]] static orv::Result<CLightroomCatalog> Read(const QString& path, const std::stop_token& stop);

    std::map<int64_t, LightroomRoot> roots;
    std::map<int64_t, LightroomFolder> folders;
    std::map<int64_t, LightroomFile> files;
    LightroomGroups collections; // without those that follow from rules, and Lightroom's own
    LightroomGroups keywords;    // without the one that has no name and holds all others
};

// The groups from the top down: each comes after its parent. One whose parent is missing or below itself is at the top.
[[nodiscard]] std::vector<int64_t> SortFromTheTop(LightroomGroups& groups);
