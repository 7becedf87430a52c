// The folders of the catalog that have faces, with the way to them, as a tree.
#pragma once

#include <QString>

#include <functional>
#include <vector>

class CDatabaseAccess;

struct PeopleFolder {
    int64_t id = 0;  // 0: a kind of place, or a disk whose top folder is in no list
    int parent = -1; // its place in the list, before this one; -1: at the top
    QString name = {};
    QString icon = {};
    bool holdsFaces = false; // itself; else it only leads to such a folder
};
using PeopleFolders = std::vector<PeopleFolder>;

// On a worker. False when the catalog can't be read or it was cancelled.
bool ReadPeopleFolders(CDatabaseAccess& database, const std::function<bool()>& cancelled, PeopleFolders& folders);
