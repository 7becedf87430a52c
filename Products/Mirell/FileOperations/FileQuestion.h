// A question in the middle of work on many files: what to do with this one, and with all that follow.
#pragma once

#include "Common/Catalog/Model/CFileOpRequest.h"

#include <QImage>

#include <stop_token>

class QWidget;

struct FileQuestion {
    struct Choice {
        int text;
        FileOpAnswer answer;
    };
    struct File {
        QString heading;
        QImage picture; // null: the icon
        QString icon;
        QStringList facts;
    };
    QString text;                // the first line is the heading
    std::vector<Choice> choices; // the first one is the usual one; cancelling is always possible
    std::vector<File> files;     // side by side, to choose between
    bool mayRepeat = false;
    bool saysThereIsNoTrash = false; // for what would be replaced
};

// Reads the file: on the worker.
[[nodiscard]] FileQuestion MakeFileQuestion(
    const FileOpContext& context, FileOpKind kind, bool showsPictures, const std::stop_token& quit);

struct FileDecision {
    FileOpAnswer answer = FileOpAnswer::Cancel;
    bool forAll = false;
};
[[nodiscard]] FileDecision AskFileQuestion(QWidget* owner, const FileQuestion& question);
