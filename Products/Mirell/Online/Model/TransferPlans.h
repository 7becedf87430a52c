// What becomes of the files and folders that people choose to upload or download: one plan for each file.
//
// On a worker: folders are read here, or listed at the service.
#pragma once

#include "Common/Catalog/Folders/CDirRefTable.h"
#include "Common/Platform/Files.h"
#include "Products/Mirell/Online/Model/IOnlineStorage.h"

#include <QHash>
#include <QStringList>

#include <functional>

struct UploadPlan {
    struct File {
        QString localPath;
        QString name; // below the folder that it goes to: "Trip/a.jpg"
        UploadType type;
        int64_t size = 0;
        orv::FileTime modified{};
        bool isRenamed = false; // another one has the same name online: letter case doesn't count there
        QString replaces = {};  // this version of what is there online
    };
    std::vector<File> files;
    QStringList emptyFolders; // chosen ones, by the same kind of names
    QStringList unread;       // folders: nobody knows what is in them
    QStringList refused;      // chosen files, and any films, that the service doesn't take
    QStringList refusedFilms; // the paths of those among them
    QStringList badNames;     // of any files and folders: the service can't keep them
};

struct UploadRules {
    UploadType type;
    bool takesAllFiles = false;
    int largestVideoMegabytes = 0; // -1: any
};

struct DownloadPlan {
    struct File {
        QString onlinePath; // of the entry
        QString localPath;
        int64_t size = 0;
        orv::FileTime modified{};
        std::optional<orv::FileInfo> there = {}; // a file that has the name already
    };
    std::vector<File> files;
    uint64_t drive = 0; // of the local folder
    QString problem;    // for people: why it can't be done
};

// Which online file will lie there, by the local path in lower case: not every disk tells more apart.
using DownloadPlaces = QHash<QString, QString>;

using GoesOn = std::function<bool()>;

// As a file is called online, where long names lose their end.
[[nodiscard]] QString ShortenOnlineName(const QString& name);
// Quick: names decide.
[[nodiscard]] bool IsUploadable(const IDirEntry& file, const UploadRules& rules);
[[nodiscard]] UploadPlan PlanUploads(const CDirRefTable& entries, const UploadRules& rules, const GoesOn& goesOn);
// `coming`: those that are on their way already.
[[nodiscard]] DownloadPlan PlanDownloads(
    const QStringList& onlinePaths, const QString& localFolder, DownloadPlaces coming, const GoesOn& goesOn);
