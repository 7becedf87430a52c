// A question in the middle of work on many files: what to do with this one, and with all that follow.
#pragma once

#include "Common/Catalog/Model/CFileOpRequest.h"

class QWidget;

struct FileQuestion {
    struct Choice {
        int text;
        FileOpAnswer answer;
    };
    QString text;
    std::vector<Choice> choices; // the first one is the usual one; cancelling is always possible
    bool mayRepeat = false;
};

struct FileDecision {
    FileOpAnswer answer = FileOpAnswer::Cancel;
    bool forAll = false;
};
[[nodiscard]] FileDecision AskFileQuestion(QWidget* owner, const FileQuestion& question);
