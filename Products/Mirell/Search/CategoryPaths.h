// CategoryPaths: between the ids of categories and the paths by which searches name them: "Places\Lakes".
#pragma once

#include "Common/Catalog/Model/CCategoryHelper.h"

#include <QString>

class CategoryPaths {
public:
    explicit CategoryPaths(const std::vector<CategoryTree>& trees);

    [[nodiscard]] int64_t FindId(const QString& path) const; // 0: there is none
    [[nodiscard]] QString FindPath(int64_t id) const;        // empty: there is none
    [[nodiscard]] QStringList GetPaths() const;              // as the trees show them

private:
    std::vector<std::pair<int64_t, QString>> m_paths;
};
