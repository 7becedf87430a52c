// The keywords of a catalog as a text that people can edit: one in a line, and what belongs to it below, one tab
// further in.
//
// Both ask the catalog: call them from a worker.
#pragma once

#include "Common/Base/Result.h"

#include <QByteArray>
#include <QString>

#include <functional>
#include <vector>

class CDataManager;

struct KeywordLine {
    int depth = 0; // tabs before it; only "more than the line above" counts
    QString name;

    bool operator==(const KeywordLine&) const = default;
};

// UTF-8, UTF-16 with its mark, or what older editors wrote. Characters that no keyword can have become "_".
[[nodiscard]] std::vector<KeywordLine> ParseKeywordList(const QByteArray& file);

[[nodiscard]] orv::Result<QByteArray> ExportKeywordList(CDataManager& dataManager);
// Those that are there stay as they are. Answers how many were added.
orv::Result<int> ImportKeywordList(
    CDataManager& dataManager, const std::vector<KeywordLine>& lines, const std::function<bool(int done)>& goOn);
