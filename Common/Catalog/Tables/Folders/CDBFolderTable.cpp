#include "Common/Catalog/Tables/Folders/CDBFolderTable.h"

#include "Common/Catalog/Tables/Assets/CDBAssetTable.h"
#include "Common/Catalog/Tables/CDBConnectionCore.h"
#include "Common/Catalog/Tables/CDBTableManager.h"
#include "Common/Catalog/Tables/Folders/CDBFolderRootTable.h"

#include <QRegularExpression>

#include <algorithm>
#include <ranges>

using enum CatalogResult;
using Rec = CDBFolderRec;

namespace {

constexpr const char* s_topFolder = "\\";

} // namespace

CDBFolderTable::CDBFolderTable(CDBConnectionCore& core)
    : CDBRecordTable(core,
        {.name = "Folder",
            .idField = "FOLDER_ID",
            .fields = {{"NAME", 'C', 780}, {"FOLD_RT_ID", 'B'}, {"PRNT_ID", 'B'}, {"FOLDR_TYPE", 'I'},
                {"IS_EXCLUDE", 'I'}, {"LASTSCANDT", '7'}, {"LAST_PLUS", '7'}, {"ATTRS", 'I'}, {"SORT", 'I'},
                {"ISSORTREV", 'I'}, {"GROUPSET", 'I'}, {"ISGROUPREV", 'I'}, {"GROUPRES", 'I'}},
            .tags = {{"NAME_TAG", "LEFT(UPPER(NAME), 240)", NotDeleted}, {"FR_IT_TAG", "FOLD_RT_ID"},
                {"PRID_TAG", "PRNT_ID", NotDeleted}, {"FR_PR_TAG", TwoIDs("FOLD_RT_ID", "PRNT_ID"), NotDeleted}}},
        {Column<Rec, &Rec::NAME>("NAME"), Column<Rec, &Rec::FOLD_RT_ID>("FOLD_RT_ID", ColumnUse::OnlyAdded),
            Column<Rec, &Rec::PRNT_ID>("PRNT_ID", ColumnUse::OnlyAdded), Column<Rec, &Rec::FOLDR_TYPE>("FOLDR_TYPE"),
            Column<Rec, &Rec::IS_EXCLUDE>("IS_EXCLUDE"), Column<Rec, &Rec::LASTSCANDT>("LASTSCANDT"),
            Column<Rec, &Rec::LAST_PLUS>("LAST_PLUS"), Column<Rec, &Rec::ATTRS>("ATTRS"),
            Column<Rec, &Rec::SORT>("SORT"), Column<Rec, &Rec::ISSORTREV>("ISSORTREV"),
            Column<Rec, &Rec::GROUPSET>("GROUPSET"), Column<Rec, &Rec::ISGROUPREV>("ISGROUPREV"),
            Column<Rec, &Rec::GROUPRES>("GROUPRES")})
{
}

// --- Finding and adding

CatalogResult CDBFolderTable::GetRootFolderID(int64_t rootID, int64_t& folderID)
{
    folderID = 0;
    const std::string key = PairKey(rootID, 0);
    CatalogResult found = SeekIn("FR_PR_TAG", key);
    if (found == NotFound && m_core.Access() != CatalogAccess::ReadOnly) {
        // A program that was ended between the two leaves a root without its top folder.
        CATALOG_TRY(Tables().Get<CDBFolderRootTable>().CheckIDExists(rootID) == NoSuchRecord ? NotFound : Success);
        const Unlocker unlocker(*this);
        CATALOG_TRY(LockAppend());
        found = SeekIn("FR_PR_TAG", key);
        if (found == NotFound) {
            CDBFolderRec top{.FOLD_RT_ID = rootID, .NAME = s_topFolder, .IS_EXCLUDE = TriState::No};
            CATALOG_TRY(AppendRecord(top));
            folderID = top.FOLDER_ID;
            return Success;
        }
    }
    CATALOG_TRY(found);
    folderID = CurrentID();
    return Success;
}

CatalogResult CDBFolderTable::FindChildFolder(int64_t parentID, const QString& name, int64_t& folderID)
{
    folderID = 0;
    int64_t otherCase = 0;
    int64_t rootID = 0;
    CATALOG_TRY(VisitNamed(NameKey(name), "PRID_TAG", parentID, [&] {
        if (Get<int64_t>("PRNT_ID") != parentID)
            return;
        const QString present = Get<QString>("NAME");
        if (present == name) {
            folderID = CurrentID();
        } else if (otherCase == 0 && UpperUtf8(present) == UpperUtf8(name)) {
            otherCase = CurrentID();
            rootID = Get<int64_t>("FOLD_RT_ID");
        }
    }));
    if (folderID == 0 && otherCase != 0 && Tables().Get<CDBFolderRootTable>().IgnoresCase(rootID))
        folderID = otherCase;
    return folderID ? Success : NotFound;
}

CatalogResult CDBFolderTable::AddFolder(int64_t parentID, CDBFolderRec& folder)
{
    if (parentID < 1 || folder.FOLD_RT_ID < 1 || folder.NAME.isEmpty())
        return BadArgument;
    const Unlocker unlocker(*this);
    CATALOG_TRY(LockAppend());
    int64_t present = 0;
    if (const CatalogResult found = FindChildFolder(parentID, folder.NAME, present); found != NotFound)
        return Succeeded(found) ? AlreadyExists : found;
    folder.PRNT_ID = parentID;
    CATALOG_TRY(AppendRecord(folder));
    // Whoever deletes a folder looks for others in it once more afterwards. What comes still later is found here.
    if (CheckIDExists(parentID) != NoSuchRecord)
        return Success;
    if (SeekID(folder.FOLDER_ID) == Success && Get<int64_t>("PRNT_ID") == parentID)
        CATALOG_TRY(IgnoreNotFound(DeleteRecordByID(folder.FOLDER_ID)));
    return NoSuchRecord;
}

CatalogResult CDBFolderTable::GetChildFolderID(
    int64_t rootID, int64_t parentID, const QString& name, MissingFolders missing, bool& added, int64_t& folderID)
{
    added = false;
    const CatalogResult found = FindChildFolder(parentID, name, folderID);
    if (found != NotFound || missing == MissingFolders::StayAway)
        return found;

    // The item comes first: one without its folder is taken over here the next time, a folder without its item would
    // stay invisible.
    CDBAssetRec item;
    item.FOLDER_ID = parentID;
    item.FILE_TP_ID = FolderItemType;
    item.NAME = name;
    if (const CatalogResult itemAdded = Tables().Get<CDBAssetTable>().AddRecord(item); itemAdded != AlreadyExists)
        CATALOG_TRY(itemAdded);

    CDBFolderRec folder{
        .FOLD_RT_ID = rootID, .NAME = name, .IS_EXCLUDE = ToTriState(missing == MissingFolders::AreAddedExcluded)};
    const CatalogResult folderAdded = AddFolder(parentID, folder);
    if (folderAdded == AlreadyExists) // by somebody else, just now
        return FindChildFolder(parentID, name, folderID);
    CATALOG_TRY(folderAdded);
    folderID = folder.FOLDER_ID;
    added = true;
    return Success;
}

CatalogResult CDBFolderTable::GetFolderIDForPath(
    int64_t rootID, const QString& path, MissingFolders missing, bool& added, int64_t& folderID)
{
    added = false;
    int64_t current = 0;
    folderID = 0;
    CATALOG_TRY(GetRootFolderID(rootID, current));
    for (const QString& name : path.split(u'\\', Qt::SkipEmptyParts)) {
        int64_t child = 0;
        CATALOG_TRY(GetChildFolderID(rootID, current, name, missing, added, child));
        if (missing == MissingFolders::AreAdded) { // what lies below an excluded folder is excluded, too
            CATALOG_TRY(SeekID(child));
            if (Get<TriState>("IS_EXCLUDE") == TriState::Yes)
                missing = MissingFolders::AreAddedExcluded;
        }
        current = child;
    }
    folderID = current;
    return Success;
}

CatalogResult CDBFolderTable::GetFolderIDFromPath(
    const QString& path, MissingFolders missing, bool& added, int64_t& folderID)
{
    static const QRegularExpression s_root(R"(^(?:<([^>]+)>:?|([A-Za-z]:))(?:\\|$))");
    const QRegularExpressionMatch start = s_root.match(path);
    if (!start.hasMatch())
        return BadArgument;
    const bool isDrive = start.hasCaptured(2);
    const auto isNamed = [&](const CDBFolderRootRec& root) {
        return start.captured(isDrive ? 2 : 1).compare(isDrive ? root.NAME : root.GetDBRootPath(), Qt::CaseInsensitive)
            == 0;
    };
    CDBFolderRootRec root;
    CATALOG_TRY(Tables().Get<CDBFolderRootTable>().FindRoot(isNamed, root));
    return GetFolderIDForPath(root.FOLD_RT_ID, path.mid(start.capturedEnd()), missing, added, folderID);
}

// --- Trees and lists

template<class Visit>
CatalogResult CDBFolderTable::WalkTree(int64_t folderID, Visit&& visit)
{
    CDBIDSet seen; // a damaged catalog may hold a circle
    std::vector<int64_t> waiting{folderID};
    while (!waiting.empty()) {
        const int64_t id = waiting.back();
        waiting.pop_back();
        if (!seen.insert(id).second)
            continue;
        const CatalogResult found = SeekID(id);
        if (found == NotFound && id != folderID)
            continue; // deleted by somebody else meanwhile
        CATALOG_TRY(found);
        if (!visit())
            continue;
        const size_t first = waiting.size();
        CATALOG_TRY(VisitRows("PRID_TAG", id, [&] { waiting.push_back(CurrentID()); }));
        std::reverse(waiting.begin() + static_cast<ptrdiff_t>(first), waiting.end());
    }
    return Success;
}

CatalogResult CDBFolderTable::GetChildList(int64_t parentID, Records& children)
{
    return VisitRows("PRID_TAG", parentID, [&] { AddCurrentTo(children); });
}

CatalogResult CDBFolderTable::GetFolderTree(int64_t folderID, Records& tree)
{
    return WalkTree(folderID, [&] {
        AddCurrentTo(tree);
        return true;
    });
}

CatalogResult CDBFolderTable::GetSubtreeFolderIDs(int64_t folderID, CDBIDVector& ids)
{
    return WalkTree(folderID, [&] {
        ids.Add(CurrentID());
        return true;
    });
}

CatalogResult CDBFolderTable::GetExclusionPaths(int64_t folderID, QStringList& paths)
{
    CDBIDVector excluded;
    CATALOG_TRY(WalkTree(folderID, [&] {
        if (Get<TriState>("IS_EXCLUDE") != TriState::Yes)
            return true;
        excluded.Add(CurrentID());
        return false;
    }));
    for (const int64_t id : excluded) {
        QString path;
        CATALOG_TRY(GetFolderPath(id, path));
        paths.append(path);
    }
    return Success;
}

CatalogResult CDBFolderTable::GetParentsFolderIDslist(int64_t folderID, std::vector<CDBFolderRec>& parents)
{
    CATALOG_TRY(SeekID(folderID));
    CDBIDSet seen{folderID};
    for (auto parentID = Get<int64_t>("PRNT_ID"); parentID != 0 && seen.insert(parentID).second;) {
        CDBFolderRec parent;
        if (!Succeeded(GetRecord(parentID, parent)))
            break;
        parentID = parent.PRNT_ID;
        parents.push_back(std::move(parent));
    }
    return Success;
}

CatalogResult CDBFolderTable::GetFolderPath(int64_t folderID, QString& path)
{
    path.clear();
    QString names;
    CDBIDSet seen;
    for (int64_t id = folderID; id != 0 && seen.insert(id).second;) {
        CATALOG_TRY(SeekID(id));
        id = Get<int64_t>("PRNT_ID");
        if (id != 0 || Get<QString>("NAME") != s_topFolder)
            names.prepend(Get<QString>("NAME") + u'\\');
    }
    path = names;
    return Success;
}

CatalogResult CDBFolderTable::FindFoldersByName(const QString& beginning, CDBIDVector& ids)
{
    return VisitRows("NAME_TAG", UpperUtf8(beginning), [&] { ids.Add(CurrentID()); });
}

CatalogResult CDBFolderTable::GetFolderIDsOnRootType(const QString& rootType, CDBIDSet& ids)
{
    CDBIDSet rootIDs;
    CATALOG_TRY(Tables().Get<CDBFolderRootTable>().GetRootIDsOfType(rootType, rootIDs));
    for (const int64_t rootID : rootIDs)
        CATALOG_TRY(VisitRows("FR_IT_TAG", rootID, [&] { ids.insert(CurrentID()); }));
    return Success;
}

bool CDBFolderTable::IgnoresCase(int64_t folderID)
{
    return Succeeded(SeekID(folderID)) && Tables().Get<CDBFolderRootTable>().IgnoresCase(Get<int64_t>("FOLD_RT_ID"));
}

// --- Moving and deleting

CatalogResult CDBFolderTable::MoveFolderTree(int64_t folderID, int64_t newRootID, int64_t newParentID)
{
    CDBIDVector ids;
    CATALOG_TRY(GetSubtreeFolderIDs(folderID, ids));
    if (ids.Contains(newParentID))
        return BadArgument; // a folder can't lie below itself
    CATALOG_TRY(SeekID(folderID));
    const bool otherRoot = Get<int64_t>("FOLD_RT_ID") != newRootID;
    const Unlocker unlocker(*this);
    CATALOG_TRY(LockAppend()); // who is adding the same name is done, and is found afterwards
    for (const int64_t id : ids) {
        CATALOG_TRY(SeekID(id));
        CATALOG_TRY(LockRow());
        Set("FOLD_RT_ID", newRootID);
        if (id == folderID)
            Set("PRNT_ID", newParentID);
        CATALOG_TRY(WriteRow());
        if (!otherRoot)
            break;
    }
    return Success;
}

CatalogResult CDBFolderTable::DeleteFolder(int64_t folderID, bool withChildren)
{
    CDBIDVector ids;
    CATALOG_TRY(GetSubtreeFolderIDs(folderID, ids));
    if (ids.GetCount() > 1 && !withChildren)
        return InUse;
    for (const int64_t id : std::views::reverse(ids.Ids())) // whoever is stopped in between leaves a whole tree
        CATALOG_TRY(DeleteRecordByID(id));
    return Success;
}
