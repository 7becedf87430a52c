// Brings what a Lightroom catalog knows into ours.
#pragma once

#include "Products/Mirell/Backup/Engine/OldDisks.h"

#include <QStringList>

class CDataManager;

struct LightroomChoice {
    QString path; // of the .lrcat
    bool ratings = true, labels = true, collections = true, keywords = true;
};

struct LightroomReport {
    bool isDone = false, wasCancelled = false;
    QString failure{};
    int found = 0, missing = 0;   // files
    int leftOut = 0;              // of those that were found: their folders are kept out of our catalog
    QStringList missingFolders{}; // that hold none of their files here
};

enum class LightroomStep { Reading, Adding, Importing };
struct LightroomHost {
    std::function<bool(LightroomStep step, double part)> progress; // false: the person has cancelled
    AskForDisks askForFolders;                                     // where the folders of another machine are now
};

// What was brought in before a cancel stays.
[[nodiscard]] LightroomReport RunLightroomImport(
    CDataManager& data, const LightroomChoice& choice, const LightroomHost& host);
