#include "Products/Mirell/Lightroom/Engine/CLightroomCatalog.h"

#include "Common/Platform/CTemporaryFolder.h"
#include "Common/Platform/FileName.h"
#include "Common/Platform/Files.h"
#include "Common/Utils/PathUtils.h"

#include <sqlite3.h>

#include <cerrno>
#include <cmath>
#include <functional>
#include <memory>
#include <set>

using namespace orv;
using namespace Qt::StringLiterals;

namespace {

class CRow {
public:
    explicit CRow(sqlite3_stmt* statement)
        : m_statement(statement)
    {
    }
    [[nodiscard]] int64_t Number(int column) const { return sqlite3_column_int64(m_statement, column); } // NULL: 0
    [[nodiscard]] double Real(int column) const { return sqlite3_column_double(m_statement, column); }
    [[nodiscard]] QString Text(int column) const
    {
        const auto* const text = static_cast<const QChar*>(sqlite3_column_text16(m_statement, column));
        return QString(text, sqlite3_column_bytes16(m_statement, column) / 2);
    }

private:
    sqlite3_stmt* m_statement;
};

class CDatabaseFile {
public:
    CDatabaseFile(const QString& path, const std::stop_token& stop)
        : m_stop(stop)
    {
        sqlite3* database = nullptr;
        m_isOpen = sqlite3_open_v2(ToFileBytes(path).c_str(), &database, SQLITE_OPEN_READWRITE, nullptr) == SQLITE_OK;
        m_database.reset(database);
        if (!m_isOpen)
            return;
        // Others made the file: what it defines must not do more than be read.
        sqlite3_db_config(database, SQLITE_DBCONFIG_DEFENSIVE, 1, nullptr);
        sqlite3_db_config(database, SQLITE_DBCONFIG_TRUSTED_SCHEMA, 0, nullptr);
        sqlite3_db_config(database, SQLITE_DBCONFIG_ENABLE_VIEW, 0, nullptr);
        sqlite3_db_config(database, SQLITE_DBCONFIG_ENABLE_TRIGGER, 0, nullptr);
        constexpr int steps = 10'000;
        sqlite3_progress_handler(
            database, steps, [](void* self) { return int(static_cast<CDatabaseFile*>(self)->m_stop.stop_requested()); },
            this);
    }

    Result<> ForEach(const char* query, const std::function<void(const CRow&)>& take)
    {
        if (!m_isOpen)
            return Failure("it can't be opened", EIO);
        sqlite3_stmt* prepared = nullptr;
        int result = sqlite3_prepare_v2(m_database.get(), query, -1, &prepared, nullptr);
        const std::unique_ptr<sqlite3_stmt, int (*)(sqlite3_stmt*)> statement(prepared, sqlite3_finalize);
        while (result == SQLITE_OK && (result = sqlite3_step(prepared)) == SQLITE_ROW) {
            take(CRow(prepared));
            result = SQLITE_OK;
        }
        if (m_stop.stop_requested())
            return Failure("cancelled", ECANCELED);
        return result == SQLITE_DONE ? Result<>() : Failure(sqlite3_errmsg(m_database.get()), EINVAL);
    }

private:
    const std::stop_token m_stop;
    bool m_isOpen = false;
    std::unique_ptr<sqlite3, int (*)(sqlite3*)> m_database{nullptr, sqlite3_close_v2};
};

// With the work that Lightroom has written beside it.
Result<> CopyCatalog(const QString& path, const QString& copy, const std::stop_token& stop)
{
    for (const QString& suffix : {u""_s, u"-wal"_s, u"-journal"_s})
        if (suffix.isEmpty() || FileExists(path + suffix))
            if (auto copied = CopyFile(
                    path + suffix, copy + suffix, IfThere::Fail, [&](uint64_t) { return !stop.stop_requested(); });
                !copied)
                return copied;
    return {};
}

bool IsKind(const QString& creation, const char16_t* kind)
{
    return creation.compare(QString::fromUtf16(kind), Qt::CaseInsensitive) == 0;
}

} // namespace

Result<CLightroomCatalog> CLightroomCatalog::Read(const QString& path, const std::stop_token& stop)
{
    const CTemporaryFolder folder;
    if (folder.GetPath().isEmpty()) // else the copy would lie wherever the program was started
        return Failure(std::strerror(folder.GetError()), ENOSPC);
    const QString copy = PathCombine(folder.GetPath(), u"catalog"_s);
    if (auto copied = CopyCatalog(path, copy, stop); !copied)
        return tl::unexpected(copied.error());

    CLightroomCatalog catalog;
    CDatabaseFile file(copy, stop);
    std::map<int64_t, int64_t> images; // virtual copies, too, and the file of each
    const auto addMembers = [&](LightroomGroups& groups) {
        return [&](const CRow& row) {
            const auto group = groups.find(row.Number(0));
            const auto image = images.find(row.Number(1));
            if (group != groups.end() && image != images.end())
                group->second.files.push_back(image->second);
        };
    };
    const std::pair<const char*, std::function<void(const CRow&)>> questions[] = {
        {"select id_local,name,absolutePath,relativePathFromCatalog from AgLibraryRootFolder",
            [&](const CRow& row) {
                catalog.roots[row.Number(0)] = {row.Text(1), row.Text(2), row.Text(3)};
            }},
        {"select id_local,rootFolder,pathFromRoot from AgLibraryFolder",
            [&](const CRow& row) {
                catalog.folders[row.Number(0)] = {row.Number(1), row.Text(2)};
            }},
        // The original name is the one before the file was renamed.
        {"select id_local,folder,baseName,extension from AgLibraryFile",
            [&](const CRow& row) {
                catalog.files[row.Number(0)]
                    = {.folder = row.Number(1), .name = AppendExtension(row.Text(2), row.Text(3))};
            }},
        {"select id_local,rootFile,rating,colorLabels,masterImage from Adobe_images",
            [&](const CRow& row) {
                images[row.Number(0)] = row.Number(1);
                const auto found = catalog.files.find(row.Number(1));
                const bool isVirtualCopy = row.Number(4) != 0;
                if (found == catalog.files.end() || (isVirtualCopy && found->second.isRated))
                    return;
                found->second.rating = static_cast<int>(std::ceil(std::clamp(row.Real(2), 0., 5.)));
                found->second.label = row.Text(3);
                found->second.isRated = !isVirtualCopy;
            }},
        {"select id_local,parent,creationId,name,systemOnly from AgLibraryCollection",
            [&](const CRow& row) {
                const QString kind = row.Text(2);
                if (row.Real(4) != 1 && !IsKind(kind, u"com.adobe.ag.library.smart_collection"))
                    catalog.collections[row.Number(0)] = {.parent = row.Number(1),
                        .name = row.Text(3),
                        .isSet = IsKind(kind, u"com.adobe.ag.library.group")};
            }},
        {"select collection,image from AgLibraryCollectionImage", addMembers(catalog.collections)},
        {"select id_local,parent,name from AgLibraryKeyword",
            [&](const CRow& row) {
                if (const QString name = row.Text(2); row.Number(1) != 0 || !name.isEmpty())
                    catalog.keywords[row.Number(0)] = {.parent = row.Number(1), .name = name};
            }},
        {"select tag,image from AgLibraryKeywordImage", addMembers(catalog.keywords)},
    };
    for (const auto& [query, take] : questions)
        if (auto read = file.ForEach(query, take); !read)
            return tl::unexpected(read.error());
    return catalog;
}

std::vector<int64_t> SortFromTheTop(LightroomGroups& groups)
{
    std::vector<int64_t> sorted;
    std::set<int64_t> placed;
    for (const auto& each : groups) {
        std::vector<int64_t> way; // up to one that has its place, or to the top
        std::set<int64_t> passed;
        for (int64_t id = each.first; id != 0 && !placed.contains(id);) {
            way.push_back(id);
            passed.insert(id);
            int64_t& parent = groups.at(id).parent;
            if (!groups.contains(parent) || passed.contains(parent))
                parent = 0;
            id = parent;
        }
        placed.insert(way.begin(), way.end());
        sorted.insert(sorted.end(), way.rbegin(), way.rend());
    }
    return sorted;
}
