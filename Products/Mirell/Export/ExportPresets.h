// The presets of exports: by name in the program's settings, with those that were ticked for the last one.
#pragma once

#include "Products/Mirell/Export/CExportSettings.h"

#include <optional>
#include <vector>

class ExportPresets {
public:
    struct Listed {
        QString name;
        bool isTicked = false;
    };
    [[nodiscard]] static std::vector<Listed> List(); // never empty: the first time it makes one
    static void RememberTicked(const std::vector<Listed>& list);

    [[nodiscard]] static std::optional<CExportSettings> Load(const QString& name);
    static bool Save(const QString& name, const CExportSettings& settings);
    static bool Delete(const QString& name);

    struct Named {
        QString name;
        CExportSettings settings;
    };
    [[nodiscard]] static std::vector<Named> LoadTicked(); // for an export without its window; never empty
};
