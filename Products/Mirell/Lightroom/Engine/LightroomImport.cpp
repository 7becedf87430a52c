#include "Products/Mirell/Lightroom/Engine/LightroomImport.h"

#include "Common/Catalog/Browse/CBrowseAndScanManager.h"
#include "Common/Catalog/Browse/CDataManager.h"
#include "Common/Catalog/Model/CatalogPaths.h"
#include "Common/Catalog/Model/CCollectionHelper.h"
#include "Common/Catalog/Model/CDatabaseAccess.h"
#include "Common/Catalog/Model/CKeywordHelper.h"
#include "Common/Platform/FileName.h"
#include "Common/Platform/Files.h"
#include "Common/Platform/KnownFolders.h"
#include "Common/Utils/PathUtils.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/Lightroom/Engine/CLightroomCatalog.h"

#include <QHash>
#include <QRegularExpression>

#include <cerrno>

using namespace orv;
using namespace Qt::StringLiterals;

namespace {

constexpr int FilesAtOnce = 500;

// As two systems may write one name: letter case and accents apart.
QString Fold(const QString& name)
{
    return name.normalized(QString::NormalizationForm_C).toCaseFolded();
}

// Paths in the catalog are those of a stranger: they lead down, never up.
bool LeadsDown(const QString& path)
{
    return !path.split(u'/').contains(u".."_s) && !path.contains(QChar());
}

class CImportFromLightroom {
public:
    CImportFromLightroom(CDataManager& data, const LightroomChoice& choice, const LightroomHost& host)
        : m_data(data)
        , m_choice(choice)
        , m_host(host)
    {
    }

    LightroomReport Run()
    {
        m_report.isDone = ReadCatalog() && FindFolders() && FindFiles() && AddToCatalog() && ImportMarks()
            && ImportCollections() && ImportKeywords();
        m_report.wasCancelled = m_stop.stop_requested() && !m_report.isDone;
        if (m_report.wasCancelled)
            m_report.failure.clear(); // it is no fault of anybody
        return std::move(m_report);
    }

private:
    bool Tell(LightroomStep step, double part)
    {
        if (!m_host.progress(step, part))
            m_stop.request_stop();
        return !m_stop.stop_requested();
    }
    bool Fail(const QString& why)
    {
        m_report.failure = why;
        return false;
    }

    bool ReadCatalog()
    {
        if (!Tell(LightroomStep::Reading, 0))
            return false;
        auto read = CLightroomCatalog::Read(m_choice.path, m_stop.get_token());
        if (!read && (read.error().code == ENOSPC || read.error().code == EDQUOT))
            return Fail(Str(284005, "There is no room for a copy of “%1”")
                            .arg(ToDisplayName(GetFileNamePart(m_choice.path)),
                                ToDisplayName(GetKnownFolder(KnownFolder::Temporary))));
        if (!read)
            return Fail(
                Str(284000, "“%1” can't be read. Close Lightroom if it is")
                    .arg(ToDisplayName(GetFileNamePart(m_choice.path)), QString::fromStdString(read.error().message)));
        m_catalog = std::move(*read);
        return true;
    }

    // As the catalog says, else as it lies beside the catalog, else where the person says.
    bool FindFolders()
    {
        std::vector<OldDisk> unknown;
        const QString home = GetParentPath(m_choice.path);
        for (const auto& [id, root] : m_catalog.roots) {
            const QString relative = root.relativePath.isEmpty() ? QString() : PathCombine(home, root.relativePath);
            if (root.absolutePath.startsWith(u'/') && IsFolder(root.absolutePath))
                m_roots[id] = root.absolutePath;
            else if (const auto real = relative.isEmpty() ? Failure("") : GetRealPath(relative);
                     real && IsFolder(*real))
                m_roots[id] = *real;
            else
                unknown.push_back({.rootID = id,
                    .identity = root.absolutePath,
                    .label = root.name,
                    .lastPlace = root.absolutePath,
                    .newPlace = {}});
        }
        if (unknown.empty())
            return true;
        if (!m_host.askForFolders(unknown)) {
            m_stop.request_stop();
            return false;
        }
        for (const OldDisk& disk : unknown)
            m_roots[disk.rootID] = disk.newPlace;
        return true;
    }

    [[nodiscard]] QString GetFolderPath(const LightroomFolder& folder) const
    {
        const auto root = m_roots.find(folder.root);
        return root == m_roots.end() || root->second.isEmpty() || !LeadsDown(folder.path)
            ? QString()
            : SetTrailingSlash(PathCombine(root->second, folder.path), Slash::Remove);
    }

    bool FindFiles()
    {
        std::map<int64_t, std::vector<int64_t>> byFolder;
        for (const auto& [id, file] : m_catalog.files)
            byFolder[file.folder].push_back(id);
        double done = 0;
        for (const auto& [folderID, files] : byFolder) {
            const auto folder = m_catalog.folders.find(folderID);
            const QString path = folder == m_catalog.folders.end() ? QString() : GetFolderPath(folder->second);
            QHash<QString, QString> names;
            if (!path.isEmpty())
                for (CFolderReader reader(path); reader.Next();)
                    if (reader.Kind() == FileKind::File)
                        names.insert(Fold(reader.Name()), reader.Name());
            int found = 0;
            for (const int64_t id : files) {
                const QString& wanted = m_catalog.files.at(id).name;
                const QString name = !path.isEmpty() && !wanted.contains(u'/') && FileExists(PathCombine(path, wanted))
                    ? wanted
                    : names.value(Fold(wanted));
                if (name.isEmpty() || wanted.isEmpty())
                    continue;
                m_entries[id] = m_data.GetEntryForPath(PathCombine(path, name));
                ++found;
            }
            m_report.found += found;
            m_report.missing += static_cast<int>(files.size()) - found;
            if (found == 0)
                m_report.missingFolders << DescribeFolder(folderID);
            if (!Tell(LightroomStep::Reading, ++done / static_cast<double>(byFolder.size())))
                return false;
        }
        return m_report.found > 0
            || Fail(Str(284001, "None of the %1 pictures in the Lightroom catalog").arg(m_report.missing));
    }

    [[nodiscard]] QString DescribeFolder(int64_t id) const
    {
        const auto folder = m_catalog.folders.find(id);
        if (folder == m_catalog.folders.end())
            return u"?"_s;
        const auto root = m_catalog.roots.find(folder->second.root);
        return (root == m_catalog.roots.end() ? QString() : root->second.absolutePath) + folder->second.path;
    }

    // First: a file that is new to the catalog brings values of its own, which must not come later.
    bool AddToCatalog()
    {
        m_report.leftOut
            = static_cast<int>(std::erase_if(m_entries, [](const auto& file) { return file.second->IsExcluded(); }));
        int done = 0;
        CDirRefTable part;
        for (const auto& [id, entry] : m_entries) {
            part.Add(entry);
            ++done;
            if (part.GetCount() < FilesAtOnce && done < static_cast<int>(m_entries.size()))
                continue;
            if (!Tell(LightroomStep::Adding, static_cast<double>(done) / static_cast<double>(m_entries.size())))
                return false;
            CBrowseAndScanManager::ScanEntries(m_data, part, {}, m_stop.get_token()); // damaged ones get a record below
            part.RemoveAll();
        }
        return Tell(LightroomStep::Importing, 0);
    }

    bool ImportMarks()
    {
        double done = 0;
        bool areTaken = true;
        for (const auto& [id, entry] : m_entries) {
            const LightroomFile& file = m_catalog.files.at(id);
            if (m_choice.ratings && entry->GetRating(LoadMode::Catalog) != file.rating)
                areTaken = entry->SetRating(file.rating) && areTaken;
            if (m_choice.labels && entry->GetLabel(LoadMode::Catalog) != file.label)
                areTaken = entry->SetLabel(file.label) && areTaken;
            if (!Tell(LightroomStep::Importing, ++done / static_cast<double>(m_entries.size()) / 3))
                return false;
        }
        return areTaken || Fail(Str(284002, "The catalog didn't take all ratings and labels."));
    }

    [[nodiscard]] CDirRefTable EntriesOf(const LightroomGroup& group) const
    {
        CDirRefTable entries;
        for (const int64_t file : group.files)
            if (const auto found = m_entries.find(file); found != m_entries.end())
                entries.Add(found->second);
        return entries;
    }

    // From the top down; `obtain` finds or makes the group below that one of ours, `assign` gives it to its pictures.
    bool Merge(LightroomGroups& groups, int64_t top, double start,
        const std::function<int64_t(int64_t parent, const LightroomGroup&)>& obtain,
        const std::function<bool(int64_t id, const CDirRefTable&)>& assign)
    {
        std::map<int64_t, int64_t> ours;
        const std::vector<int64_t> sorted = SortFromTheTop(groups);
        double done = 0;
        for (const int64_t id : sorted) {
            const LightroomGroup& group = groups.at(id);
            const int64_t parent = group.parent == 0 ? top : ours[group.parent];
            const int64_t own = ours[id] = obtain(parent, group);
            const CDirRefTable entries = EntriesOf(group);
            if (own == 0 || (!entries.IsEmpty() && !assign(own, entries)))
                return Fail(Str(284003, "The catalog didn't take “%1”.").arg(group.name));
            if (!Tell(LightroomStep::Importing, (start + ++done / static_cast<double>(sorted.size())) / 3))
                return false;
        }
        return true;
    }

    bool ImportCollections()
    {
        if (!m_choice.collections)
            return true;
        CCollectionHelper& helper = *m_data.GetCollectionHelper();
        const std::vector<CDBCollectionTree> trees = helper.GetCollectionTrees();
        if (trees.empty() || trees[0].IsEmpty())
            return Fail(Str(284004, "The collections of the catalog can't be read."));
        std::map<std::pair<int64_t, QString>, CDBCollectionRec> known;
        for (const CDBCollectionTree& tree : trees)
            for (const CDBCollectionRec& collection : tree)
                known.try_emplace({collection.PRNT_ID, collection.NAME.toCaseFolded()}, collection);

        const auto obtain = [&](int64_t parent, const LightroomGroup& group) {
            constexpr int plainIcon = 18334, setIcon = 18336;
            const auto isSame = [&](const CDBCollectionRec& collection) {
                return !(collection.ATTRIBS & CollectionAttribute::Smart)
                    && bool(collection.ATTRIBS & CollectionAttribute::Set) == group.isSet;
            };
            const QString wanted = FitCatalogName(group.name.trimmed());
            QString name = wanted;
            auto there = known.find({parent, name.toCaseFolded()});
            for (int number = 1; there != known.end() && !isSame(there->second); ++number) {
                const QString mark = u" (%1)"_s.arg(number);
                name = FitCatalogName(wanted, mark.size()) + mark;
                there = known.find({parent, name.toCaseFolded()});
            }
            if (there != known.end())
                return there->second.COL_ID;
            CDBCollectionRec collection{.NAME = name,
                .ATTRIBS = group.isSet ? CollectionAttribute::Set : 0,
                .ICON_ID = group.isSet ? setIcon : plainIcon};
            if (!helper.CreateCollection(parent, collection))
                return int64_t{0};
            known[{parent, name.toCaseFolded()}] = collection;
            return collection.COL_ID;
        };
        return Merge(
            m_catalog.collections, trees[0].GetAt(0).COL_ID, 1, obtain, [&](int64_t id, const CDirRefTable& entries) {
                return helper.AssignEntries(id, entries, m_stop.get_token());
            });
    }

    bool ImportKeywords()
    {
        if (!m_choice.keywords)
            return true;
        CKeywordHelper& helper = *m_data.GetKeywordHelper();
        CDBKeywordTree all;
        if (!helper.GetKeywordTree(0, all))
            return Fail(Str(284006, "The keywords of the catalog can't be read."));
        CKeywordTree known;
        for (const CDBKeywordRec& keyword : all)
            known.Insert(keyword);
        const auto obtain = [&](int64_t parent, const LightroomGroup& group) {
            static const QRegularExpression s_refused(uR"([\\/:*?"<>|])"_s);
            constexpr qsizetype longest = 125;
            const QString name
                = FitCatalogName(QString(group.name).replace(s_refused, u"_"_s).trimmed().left(longest).trimmed());
            if (const int64_t there = known.FindChild(parent, name))
                return there;
            CDBKeywordRec keyword;
            if (!helper.AddKeyword(parent, name, keyword))
                return int64_t{0};
            known.Insert(keyword);
            return keyword.KW_ID;
        };
        return Merge(m_catalog.keywords, 0, 2, obtain, [&](int64_t id, const CDirRefTable& entries) {
            return helper.AssignKeywords({id}, entries, m_stop.get_token());
        });
    }

    CDataManager& m_data;
    const LightroomChoice& m_choice;
    const LightroomHost& m_host;
    std::stop_source m_stop;
    CLightroomCatalog m_catalog;
    std::map<int64_t, QString> m_roots;               // their folders here; empty: nowhere
    std::map<int64_t, DirEntryRefCountPtr> m_entries; // by file
    LightroomReport m_report;
};

} // namespace

LightroomReport RunLightroomImport(CDataManager& data, const LightroomChoice& choice, const LightroomHost& host)
{
    return CImportFromLightroom(data, choice, host).Run();
}
