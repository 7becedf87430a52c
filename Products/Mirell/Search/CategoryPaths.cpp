#include "Products/Mirell/Search/CategoryPaths.h"

#include <QStringList>

#include <algorithm>

CategoryPaths::CategoryPaths(const std::vector<CategoryTree>& trees)
{
    for (const CategoryTree& tree : trees)
        for (const CDBCategoryRec& category : tree.categories) { // parents come first
            const QString parent = FindPath(category.PRNT_ID);
            m_paths.emplace_back(category.CAT_ID,
                parent.isEmpty() ? category.NAME : QStringLiteral("%1\\%2").arg(parent, category.NAME));
        }
}

int64_t CategoryPaths::FindId(const QString& path) const
{
    const auto found
        = std::find_if(m_paths.begin(), m_paths.end(), [&](const auto& pair) { return pair.second == path; });
    return found == m_paths.end() ? 0 : found->first;
}

QString CategoryPaths::FindPath(int64_t id) const
{
    const auto found = std::find_if(m_paths.begin(), m_paths.end(), [&](const auto& pair) { return pair.first == id; });
    return found == m_paths.end() ? QString() : found->second;
}

QStringList CategoryPaths::GetPaths() const
{
    QStringList paths;
    for (const auto& [id, path] : m_paths)
        paths.append(path);
    paths.sort(Qt::CaseInsensitive);
    return paths;
}
