#include "Products/Mirell/Trees/PictureFolders.h"

#include "Common/Platform/Volumes.h"
#include "Common/Utils/ResourceLibrary.h"

#include <algorithm>
#include <map>
#include <unordered_map>

using namespace Qt::StringLiterals;
using orv::Str;
using Request = CDatabaseRequestManager;

namespace {

struct RootKind {
    const char* type;
    int name;
    const char* icon;
};
constexpr RootKind Kinds[] = {{"Local", orv::TextId(47609, "This computer"), "pc-display"},
    {"Remote", orv::TextId(47610, "Network"), "hdd-network"},
    {"Removable", orv::TextId(47611, "Removable drives"), "usb-drive"},
    {"PhotoDisc", orv::TextId(47612, "Photo discs"), "disc"}, {"CD/DVD", orv::TextId(47613, "CDs and DVDs"), "disc"}};

QString GetRootName(const CDBFolderRootRec& root, const std::vector<orv::Volume>& volumes)
{
    if (root.ROOT_TYPE == u"CD/DVD"_s && !root.VOL_NAME.isEmpty())
        return root.VOL_NAME;
    if (root.ROOT_TYPE == u"Removable"_s && !root.VOL_NAME.isEmpty())
        return u"%1 (%2)"_s.arg(root.VOL_NAME, root.NAME);
    if (root.ROOT_TYPE == u"Local"_s
        && std::ranges::none_of(volumes, [&](const orv::Volume& volume) { return volume.discId == root.DISC_ID; }))
        return Str(224030, "%1 (not connected)").arg(root.NAME);
    return root.NAME;
}

class CFolderTreeMaker {
public:
    CFolderTreeMaker(const CDatabaseAccess& database, const std::function<bool()>& cancelled, PictureFolders& folders)
        : m_database(database)
        , m_cancelled(cancelled)
        , m_folders(folders)
    {
    }

    [[nodiscard]] bool Knows(int64_t folderID) const { return m_places.contains(folderID); }

    // The parents may be left out when the nearest of them is known.
    int Add(const CDBFolderRec& folder, const std::vector<CDBFolderRec>& parents)
    {
        const auto known = m_places.find(folder.PRNT_ID);
        int parent = known == m_places.end() ? -1 : known->second;
        for (auto above = parents.rbegin(); above != parents.rend(); ++above)
            if (parent = Place(*above, parent); parent < 0)
                return -1;
        return Place(folder, parent);
    }

private:
    int Place(const CDBFolderRec& folder, int parent)
    {
        if (const auto known = m_places.find(folder.FOLDER_ID); known != m_places.end())
            return known->second;
        PictureFolder added{.id = folder.FOLDER_ID, .parent = parent, .name = folder.NAME, .icon = u"folder"_s};
        if (folder.PRNT_ID == 0 && !NameRoot(folder.FOLD_RT_ID, added))
            return -1;
        m_folders.push_back(added);
        return m_places[folder.FOLDER_ID] = static_cast<int>(m_folders.size()) - 1;
    }

    bool NameRoot(int64_t rootID, PictureFolder& folder)
    {
        CDBFolderRootRec root;
        root.FOLD_RT_ID = rootID;
        if (!InsistUntil(m_cancelled, m_database, Request::GetFolderRootRec, root))
            return false;
        const auto kind = std::ranges::find_if(
            Kinds, [&](const RootKind& each) { return root.ROOT_TYPE == QLatin1StringView(each.type); });
        if (kind == std::end(Kinds))
            return false;
        const auto [group, isNew] = m_groups.try_emplace(kind->name, static_cast<int>(m_folders.size()));
        if (isNew)
            m_folders.push_back({.name = Str(kind->name), .icon = QString::fromLatin1(kind->icon)});
        folder.parent = group->second;
        folder.name = GetRootName(root, m_volumes);
        folder.icon = u"hdd"_s;
        return true;
    }

    const CDatabaseAccess& m_database;
    const std::function<bool()>& m_cancelled;
    PictureFolders& m_folders;
    const std::vector<orv::Volume> m_volumes = orv::GetVolumes();
    std::unordered_map<int64_t, int> m_places; // by folder
    std::map<int, int> m_groups;               // by the text of the kind
};

} // namespace

namespace {

// Of the folders that lead to a single other one, only the last is worth a row.
void LeaveOutLongWays(PictureFolders& folders)
{
    std::vector<int> below(folders.size());
    for (const PictureFolder& folder : folders)
        if (folder.parent >= 0)
            ++below[static_cast<size_t>(folder.parent)];
    std::vector<int> places; // new ones; of what is left out, its parent's
    PictureFolders kept;
    for (size_t i = 0; i < folders.size(); ++i) {
        PictureFolder folder = folders[i];
        folder.parent = folder.parent < 0 ? -1 : places[static_cast<size_t>(folder.parent)];
        const bool onlyLeads = folder.id != 0 && !folder.isListed && below[i] == 1;
        places.push_back(onlyLeads ? folder.parent : static_cast<int>(kept.size()));
        if (!onlyLeads)
            kept.push_back(std::move(folder));
    }
    folders = std::move(kept);
}

} // namespace

bool MakeFolderTree(CDatabaseAccess& database, const CollectionClass<CDBFolderRec>& listed,
    const std::function<bool()>& cancelled, PictureFolders& folders)
{
    const CCatalogAnswers answers;
    const auto isOver = [&] { return cancelled() || !answers.AreComplete(); };
    CFolderTreeMaker tree(database, cancelled, folders);
    for (const CDBFolderRec& folder : listed) {
        if (isOver())
            return false;
        std::vector<CDBFolderRec> parents;
        if (folder.PRNT_ID != 0 && !tree.Knows(folder.PRNT_ID)
            && !InsistUntil(cancelled, database, Request::GetParentsFolderIDslist, folder.FOLDER_ID, parents))
            continue;
        if (const int place = tree.Add(folder, parents); place >= 0)
            folders[static_cast<size_t>(place)].isListed = true;
    }
    LeaveOutLongWays(folders);
    return !isOver();
}
