// Finds keywords, categories and collections by the names that files carry, and adds those that are missing.
#pragma once

#include <QString>

#include <cstdint>

class CDataManager;

// 0 when the catalog refused. Letter case doesn't count. Paths are those of IMetadataNames: "top:sub".
int64_t ObtainKeyword(CDataManager& dataManager, const QString& name);
int64_t ObtainTypedKeyword(CDataManager& dataManager, const QString& text); // "Dogs", or "Dogs<Animals"
int64_t ObtainCategory(CDataManager& dataManager, const QString& path);
int64_t ObtainCollection(CDataManager& dataManager, const QString& path);
