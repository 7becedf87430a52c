// CDBQueryPhraseRec: one condition of a search, "field, operator, value".
#pragma once

#include "Common/Catalog/Records/CatalogTime.h"

#include <QString>
#include <QStringList>

#include <cstdint>
#include <vector>

struct CDBQueryPhraseRec {
    std::string FieldName{}; // a column, or the id of a metadata field in digits
    int32_t Operator = 0;
    QString ValueText{}; // several values are joined by U+0004
    FileTime FirstDate{};
    FileTime SecondDate{};

    void AddValue(const QString& value);
    [[nodiscard]] QStringList GetValues() const; // without empty ones
};

// A rule of a smart collection.
struct CDBCollectionQueryRec : CDBQueryPhraseRec {
    int64_t ID = 0;
    int64_t COL_ID = 0;
    FileTime TS{};
};

struct CDBDateRangeRec {
    FileTime from{};
    FileTime to{};
};

// Assets that an activity touched; 0 stands for any.
struct CDBActivityQueryRec {
    int32_t year = 0;
    int32_t month = 0;
    int64_t activityID = 0;
};
