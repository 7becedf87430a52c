#include "Products/Mirell/Maintenance/Folders/CatalogFolders.h"

#include "Common/Catalog/Model/CDatabaseAccess.h"
#include "Common/Catalog/Model/MissingFiles.h"
#include "Common/Catalog/Tables/Folders/CDBFolderRootTable.h"
#include "Common/Utils/PathUtils.h"
#include "Common/Utils/ResourceLibrary.h"

#include <algorithm>
#include <map>
#include <ranges>
#include <set>
#include <span>

using namespace Qt::StringLiterals;
using orv::Str;
using Request = CDatabaseRequestManager;

namespace {

struct Group {
    QLatin1StringView rootType;
    int name;
    QLatin1StringView icon;
};
constexpr Group s_groups[] = {{"Local"_L1, orv::TextId(6207, "This computer"), "hdd"_L1},
    {"CD/DVD"_L1, orv::TextId(6293, "CDs and DVDs"), "disc"_L1},
    {"Remote"_L1, orv::TextId(6208, "Network"), "globe"_L1},
    {"Removable"_L1, orv::TextId(6209, "Removable drives"), "usb-drive"_L1},
    {"PhotoDisc"_L1, orv::TextId(6290, "Photo discs"), "disc"_L1}};

class CReader {
public:
    CReader(CDatabaseAccess& database, const std::stop_token& stop)
        : m_database(database)
        , m_stop(stop)
    {
    }

    std::optional<CatalogFolders> Read()
    {
        uint64_t tables = 0;
        CDBFolderRootList roots;
        if (!m_database.Do(Request::GetFolderRootList, roots)
            || !m_database.Do(Request::GetFoldersContainingThumbnails, m_withThumbnails)
            || !m_database.Do(Request::GetThumbnailCount, false, m_all.thumbnailCount)
            || !m_database.Do(Request::GetBackupSize, int32_t{BackupFlag::AllThumbnails}, tables, m_all.thumbnailBytes))
            return {};
        m_all.bytes = tables + m_all.thumbnailBytes;
        Add({},
            {.kind = CatalogFolder::Kind::Catalog, .name = Str(6205, "Catalog"), .path = {}, .icon = u"collection"_s});
        for (const Group& group : s_groups) {
            std::optional<size_t> parent;
            for (const CDBFolderRootRec& root : roots) {
                if (root.ROOT_TYPE != group.rootType)
                    continue;
                if (!parent)
                    parent = Add(0, {.kind = CatalogFolder::Kind::Group, .name = Str(group.name), .path = {}});
                if (!AddDisk(*parent, root, group))
                    return {};
            }
        }
        return std::move(m_all);
    }

private:
    size_t Add(std::optional<size_t> parent, CatalogFolder folder)
    {
        m_all.folders.push_back(std::move(folder));
        if (parent)
            m_all.folders[*parent].children.push_back(m_all.folders.size() - 1);
        return m_all.folders.size() - 1;
    }

    bool AddDisk(size_t parent, const CDBFolderRootRec& root, const Group& group)
    {
        const auto place = m_disks.find(root.GetDBRootPath());
        const bool isThere = place != m_disks.end();
        const QString path = isThere ? place->second : root.SYS_PATH;
        const bool isPhotoDisc = group.rootType == "PhotoDisc"_L1, isChecked = group.rootType == "Local"_L1;
        int64_t top = 0;
        bool added = false;
        if (!m_database.Do(
                Request::GetFolderIDForPath, root.FOLD_RT_ID, QString(), MissingFolders::StayAway, added, top))
            return true; // it was never finished
        const QString name = root.VOL_NAME.isEmpty() ? root.NAME : u"%1 (%2)"_s.arg(root.VOL_NAME, root.NAME);
        const size_t disk = Add(parent,
            {.kind = CatalogFolder::Kind::Disk,
                .name = name,
                .path = path,
                .icon = group.icon.toString(),
                .rootID = root.FOLD_RT_ID,
                .folderID = top,
                .isDiskThere = isThere,
                .isMovable = !isPhotoDisc,
                .hasThumbnails = m_withThumbnails.contains(top)});

        CDBFolderTree tree;
        if (!m_database.Do(Request::GetFolderTree, root.FOLD_RT_ID, top, tree))
            return false;
        const std::set<int64_t> leftOut = FindLeftOut(tree);
        std::map<int64_t, size_t> byID{{top, disk}};
        for (const CDBFolderRec& record : tree) {
            const auto above = byID.find(record.PRNT_ID);
            if (record.FOLDER_ID == top || above == byID.end() || leftOut.contains(record.FOLDER_ID))
                continue;
            if (m_stop.stop_requested())
                return false;
            const CatalogFolder& owner = m_all.folders[above->second];
            const QString place = orv::PathCombine(owner.path, record.NAME);
            byID[record.FOLDER_ID] = Add(above->second,
                {.name = record.NAME,
                    .path = place,
                    .icon = u"folder"_s,
                    .rootID = root.FOLD_RT_ID,
                    .folderID = record.FOLDER_ID,
                    .isDiskThere = isThere,
                    .isMissing = owner.isMissing || (isThere && isChecked && IsGone(place, path)),
                    .isUnchecked = isThere && !isChecked,
                    .isMovable = !isPhotoDisc,
                    .hasThumbnails = m_withThumbnails.contains(record.FOLDER_ID)});
        }
        for (CatalogFolder& folder : std::span(m_all.folders).subspan(parent)) // the groups keep their order
            std::ranges::sort(folder.children, [&](size_t one, size_t other) {
                return orv::CompareNamesLogically(m_all.folders[one].name, m_all.folders[other].name) < 0;
            });
        return true;
    }

    // Excluded folders, and those that the catalog only has because they lead there.
    [[nodiscard]] std::set<int64_t> FindLeftOut(const CDBFolderTree& tree) const
    {
        std::set<int64_t> leftOut, ways, needed;
        std::vector<const CDBFolderRec*> folders;
        for (const CDBFolderRec& folder : tree)
            folders.push_back(&folder);
        for (const CDBFolderRec* const folder : std::views::reverse(folders)) { // what is in them first
            const int64_t id = folder->FOLDER_ID;
            const bool isOut
                = folder->IS_EXCLUDE == TriState::Yes || (ways.contains(id) && !needed.contains(id) && !HasFiles(id));
            if (isOut)
                leftOut.insert(id);
            (isOut ? ways : needed).insert(folder->PRNT_ID);
        }
        return leftOut;
    }

    [[nodiscard]] bool HasFiles(int64_t folderID) const
    {
        CDBSearchCriteria criteria{.resultFields = AssetField::NAME};
        criteria.folderIDs.Add(folderID);
        criteria.masks = u""_s;
        criteria.flags |= SearchFlag::SkipFolders;
        bool hasFiles = false;
        const auto take = [&](const CollectionClass<CDBAssetRec>& records) {
            hasFiles |= records.begin() != records.end();
            return !hasFiles;
        };
        return !m_database.Do(Request::StreamAssetList, criteria, take) || hasFiles;
    }

    CDatabaseAccess& m_database;
    const std::stop_token& m_stop;
    const std::map<QString, QString> m_disks = FindMountedDisks();
    CDBIDSet m_withThumbnails;
    CatalogFolders m_all;
};

} // namespace

std::optional<CatalogFolders> ReadCatalogFolders(CDatabaseAccess& database, const std::stop_token& stop)
{
    return CReader(database, stop).Read();
}
