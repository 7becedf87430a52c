// The new name of one file, as the rules make it. Whether it is free and allowed is another question.
#pragma once

#include "Products/Mirell/BatchRename/Names/CBatchFileRenameParams.h"

struct FileToName {
    QString name;
    const IDirEntry* entry = nullptr; // for placeholders; may read the file
    int number = 0;                   // of its pair: 0, 1, 2, …
    int detectedStart = 0;            // what AutoDetect counts from
    bool isFolder = false;            // without an extension, whatever dots it has: "2024.05 Rome"
};

[[nodiscard]] QString ApplyRules(
    const CBatchFileRenameParams& params, const FileToName& file, const PlaceholderStyle& style = {});

// From "IMG_0042.jpg": "IMG_####" and 42. Without digits: "Holiday###" and 0.
struct DetectedTemplate {
    QString pattern;
    int start = 0;
};
[[nodiscard]] DetectedTemplate DetectTemplate(const QString& name, bool isFolder);
