// Finds keywords, categories and collections by the names that files carry, and adds those that are missing.
#pragma once

#include <QStringList>

#include <cstdint>
#include <map>

class CDataManager;

// As much of a name as the catalog keeps: 255 bytes of UTF-8, without those for what is added to it. What is longer
// would never be found again.
[[nodiscard]] QString FitCatalogName(const QString& name, qsizetype reservedBytes = 0);

// 0 when the catalog refused. Letter case doesn't count. Paths are those of IMetadataNames: "top:sub".
// A keyword is a name, wherever it stands, or a path from the top: "Places|Europe|Paris".
int64_t ObtainKeyword(CDataManager& dataManager, const QString& name);
std::map<QString, int64_t> ObtainKeywords(CDataManager& dataManager, const QStringList& names); // with one look
int64_t ObtainTypedKeyword(CDataManager& dataManager, const QString& text); // "Dogs", or "Dogs<Animals"
int64_t ObtainCategory(CDataManager& dataManager, const QString& path);
int64_t ObtainCollection(CDataManager& dataManager, const QString& path);

// The names that a keyword of a file has in the catalog, from the top. What they can't hold becomes "_".
[[nodiscard]] QStringList SplitKeywordPath(QString path);
