// What is told about compared pictures, and where they differ.
//
// Each field keeps its place also when a picture has no value for it, so that like is compared with like.
#pragma once

#include "Common/Catalog/Folders/FieldPlaceholders.h"
#include "Common/Catalog/Folders/IDirEntry.h"
#include "Products/Mirell/Compare/CompareFieldSet.h"

struct ComparedText {
    QString name, value; // the name as people read it
    bool isMetadata = false;
};
using ComparedTexts = std::vector<ComparedText>;

// On a worker: it may read the file.
[[nodiscard]] ComparedTexts DescribeCompared(
    const IDirEntry& picture, const CompareFieldSet& fields, const PlaceholderStyle& style);

// Which texts of the first one differ from the same field of any other.
[[nodiscard]] std::vector<bool> FindDifferences(const ComparedTexts& texts, const std::vector<ComparedTexts>& others);
