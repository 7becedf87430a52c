#include "Products/Mirell/Actions/CActionScriptManager.h"

#include "Common/Catalog/Browse/CDataManager.h"
#include "Common/Catalog/Records/CatalogTime.h"
#include "Common/Platform/CFileReplacement.h"
#include "Common/Platform/FileName.h"
#include "Common/Platform/KnownFolders.h"
#include "Common/Settings/CGlobalOptions.h"
#include "Common/Utils/PathUtils.h"
#include "Products/Mirell/Actions/ActionOptions.h"
#include "Products/Mirell/Actions/CActionCategoryManager.h"
#include "Products/Mirell/Shell/IApplication.h"

#include <QDir>
#include <QLoggingCategory>
#include <QUuid>

using namespace orv;
using namespace Qt::StringLiterals;

namespace {

Q_LOGGING_CATEGORY(logActions, "orv.actions")

const QString s_shippedFolder = u":/actions"_s; // of the resources: a folder for each category
const QString s_shippedBefore = u"ShippedActions"_s;

QString FileNameOf(const QString& name)
{
    return AppendExtension(name, ActionFileExtension.toString());
}

// "Vignette(2)", the way names that are taken get their number.
QString StripNumber(const QString& name)
{
    static const QRegularExpression s_number(uR"(\(\d+\))"_s);
    return QString(name).remove(s_number).trimmed();
}

Result<> ToTrash(const QString& path)
{
    const Result<> moved = MoveToTrash(path);
    return !moved && moved.error().code == ENOTSUP ? DeleteFile(path) : moved;
}

} // namespace

struct CActionScriptManager::File {
    QString path;
    ActionOrigin origin;
    FileInfo info;
    ActionPtr action = {}; // null also for a file that can't be read
    bool wasRead = false;

    [[nodiscard]] bool IsSame(const File& other) const
    {
        return path == other.path && info.size == other.info.size && info.modified == other.info.modified
            && info.IsSameFile(other.info);
    }
    void Read();
};

// One without an identity gets one, so that its category and settings stay with it.
void CActionScriptManager::File::Read()
{
    wasRead = true;
    Result<ActionScriptPtr> script = ReadActionFile(path);
    if (!script) {
        qCWarning(logActions).noquote() << path << "is no action:" << script.error().message.c_str();
        return;
    }
    if ((*script)->GetGUID().isEmpty()) {
        const QString guid = NewActionGuid();
        const Result<QByteArray> file = ReadWholeFile(path);
        const Result<QByteArray> changed = file ? ChangeActionGuid(*file, guid) : file;
        const bool isKept = changed && ReplaceFile(path, *changed);
        if (const auto now = GetFileInfo(path); isKept && now)
            info = *now;
        script = std::make_shared<const CActionScript>((*script)->GetName(),
            isKept ? guid : QUuid::createUuidV5(QUuid(), path).toString(QUuid::WithoutBraces), (*script)->GetSteps());
    }
    action = std::make_shared<const Action>(*script, origin, path);
}

CActionScriptManager::CActionScriptManager(IApplication& application)
    : CActionScriptManager(
        application.GetGlobalOptions()->actions.GetActionsPath(), LocalDataPath(u"Orv Systems/Actions/250Hemlar/V10"_s))
{
    application.GetGlobalOptions()->actions.OnChangedElsewhere(
        [this, port = m_port](const QString& folder) { port.Post([this, folder] { SetActionsFolderSoon(folder); }); });
    m_pData = &application.GetDataManager();
    m_watch.emplace(*m_pData, [this, port = m_port](const FolderChanges&) { port.Post([this] { m_rescan.start(); }); });
    StartLoading();
}

CActionScriptManager::CActionScriptManager(QString userFolder, QString programFolder)
    : m_pCategories(std::make_unique<CActionCategoryManager>(*this))
    , m_userFolder(std::move(userFolder))
    , m_programFolder(std::move(programFolder))
{
    m_rescan.setSingleShot(true);
    m_rescan.setInterval(300); // files that are copied come one after another
    connect(&m_rescan, &QTimer::timeout, this, [this] {
        m_threads.Start(u"Look for actions"_s, [this](auto&) {
            Rescan();
            m_pCategories->Reload();
        });
    });
}

CActionScriptManager::~CActionScriptManager()
{
    m_port.Close();
    m_threads.QuitAll(true);
}

void CActionScriptManager::StartLoading()
{
    m_threads.Start(u"Load actions"_s, [this](auto& quit) {
        const QHash<QString, QString> shipped = InstallShippedActions(quit.GetStopToken());
        Rescan();
        m_pCategories->Load();
        if (!shipped.isEmpty())
            (void)m_pCategories->MoveActions(shipped);
        PruneOptions();
        m_isLoaded = true;
        Q_EMIT Loaded();
        WatchFolders();
    });
}

// Also one that isn't there: its drive may come back.
void CActionScriptManager::WatchFolders()
{
    if (!m_watch)
        return;
    CDirRefTable folders;
    for (const ActionOrigin origin : {ActionOrigin::User, ActionOrigin::Program})
        folders.Add(m_pData->GetEntryForPath(GetFolder(origin)));
    m_watch->WatchSoon(std::move(folders));
}

// ---- Questions

Actions CActionScriptManager::GetActions() const
{
    const std::shared_lock guard(m_lock);
    return m_actions;
}

ActionPtr CActionScriptManager::Find(const QString& guid) const
{
    const std::shared_lock guard(m_lock);
    const auto found = std::ranges::find_if(m_actions, [&](const auto& action) { return action->GetGuid() == guid; });
    return found == m_actions.end() ? nullptr : *found;
}

ActionPtr CActionScriptManager::FindByName(const QString& name) const
{
    const std::shared_lock guard(m_lock);
    const auto found = std::ranges::find_if(
        m_actions, [&](const auto& action) { return action->GetName().compare(name, Qt::CaseInsensitive) == 0; });
    return found == m_actions.end() ? nullptr : *found;
}

QString CActionScriptManager::GetFolder(ActionOrigin origin) const
{
    const std::shared_lock guard(m_lock);
    return origin == ActionOrigin::User ? m_userFolder : m_programFolder;
}

// ---- What lies in the folders

void CActionScriptManager::Rescan()
{
    bool isChanged = false;
    {
        const std::lock_guard reading(m_fileLock);
        Files files;
        ScanFolder(ActionOrigin::User, files);
        ScanFolder(ActionOrigin::Program, files);
        (void)ParallelRows(int(files.size()), 1, [&](int first, int end) {
            for (File& file : std::span(files).subspan(size_t(first), size_t(end - first)))
                if (!file.wasRead)
                    file.Read();
        });

        Actions actions;
        QSet<QString> guids; // a copy of an action is the same action: the first one counts
        for (const File& file : files)
            if (file.action && !guids.contains(file.action->GetGuid())) {
                guids.insert(file.action->GetGuid());
                actions.push_back(file.action);
            }
        std::ranges::stable_sort(actions,
            [](const auto& a, const auto& b) { return CompareNamesLogically(a->GetName(), b->GetName()) < 0; });

        // The network doesn't tell when somebody has finished copying a file.
        constexpr int64_t minute = 60 * 10'000'000ll;
        if (std::ranges::any_of(files, [now = int64_t(GetCurrentFileTime())](const File& file) {
                return !file.action && now - int64_t(file.info.modified) < minute;
            }))
            m_port.Post([this] { QTimer::singleShot(3000, &m_rescan, qOverload<>(&QTimer::start)); });

        const std::lock_guard guard(m_lock);
        isChanged = actions != m_actions;
        m_actions = std::move(actions);
        m_files = std::move(files);
    }
    if (isChanged)
        Q_EMIT ActionsChanged();
}

// A folder that can't be read now, such as one on a drive that is asleep, keeps what it had.
void CActionScriptManager::ScanFolder(ActionOrigin origin, Files& files) const
{
    const QString path = GetFolder(origin);
    const auto isOfFolder = [&](const File& file) { return GetParentPath(file.path) == path; };
    Files found;
    CFolderReader folder(path);
    while (folder.Next())
        if (folder.Kind() == FileKind::File && PathHasExtension(folder.Name(), ActionFileExtension.toString()))
            if (const auto info = folder.Info()) {
                File file{PathCombine(path, folder.Name()), origin, *info};
                const auto known = std::ranges::find_if(m_files, [&](const File& old) { return old.IsSame(file); });
                found.push_back(known == m_files.end() ? file : *known);
            }
    if (!folder.Outcome() && folder.Outcome().error().code != ENOENT) {
        found.clear();
        std::ranges::copy_if(m_files, std::back_inserter(found), isOfFolder);
    }
    std::ranges::sort(found, {}, &File::path);
    std::ranges::move(found, std::back_inserter(files));
}

// Each comes once: one that the person has deleted stays deleted. On a busy disk they take long; those that the end of
// the program leaves out come with its next start.
QHash<QString, QString> CActionScriptManager::InstallShippedActions(const std::stop_token& quit)
{
    const RegKey key(RegRoot::User, GetActionsKeyPath() + uR"(\<Actions>)"_s);
    QStringList before;
    (void)key.GetMultiString(s_shippedBefore, before);
    QHash<QString, QString> categories;
    const qsizetype count = before.size();
    for (const QString& category : QDir(s_shippedFolder).entryList(QDir::Dirs | QDir::NoDotAndDotDot))
        for (const QFileInfo& shipped : QDir(s_shippedFolder + u'/' + category).entryInfoList(QDir::Files)) {
            QFile file(shipped.filePath());
            if (quit.stop_requested() || before.contains(shipped.fileName()) || !file.open(QIODevice::ReadOnly))
                continue;
            const QByteArray bytes = file.readAll();
            const Result<ActionScriptPtr> script = ReadAction(bytes, shipped.completeBaseName());
            const QString path = PathCombine(m_programFolder, shipped.fileName());
            if (!script || !CreateFolders(m_programFolder) || (!FileExists(path) && !ReplaceFile(path, bytes)))
                continue;
            before << shipped.fileName();
            categories[(*script)->GetGUID()] = category;
        }
    if (before.size() != count)
        (void)key.SetMultiString(s_shippedBefore, before);
    return categories;
}

// Settings of actions whose files are gone. Nothing is known of a folder that can't be read.
void CActionScriptManager::PruneOptions() const
{
    QStringList names;
    for (const ActionOrigin origin : {ActionOrigin::User, ActionOrigin::Program}) {
        const qsizetype before = names.size();
        CFolderReader folder(GetFolder(origin));
        while (folder.Next())
            names << ReplaceFileExtension(folder.Name(), {});
        if (!folder.Outcome() || names.size() == before) // an empty one may wait for its drive
            return;
    }
    ActionOptions::RemoveAllBut(names);
}

// ---- Changes

Result<ActionPtr> CActionScriptManager::Add(const QString& name, const ActionSteps& steps)
{
    if (FindByName(name))
        return Failure("the name is taken", EEXIST);
    const CActionScript script(name, NewActionGuid(), steps);
    const Result<QByteArray> bytes = PackAction(script);
    if (!bytes)
        return tl::unexpected(bytes.error());
    const QString folder = GetFolder(ActionOrigin::User);
    if (const Result<> made = CreateFolders(folder); !made)
        return tl::unexpected(made.error());
    CFileReplacement file(PathCombine(folder, FileNameOf(name)));
    Result<> written = file.Open();
    if (written)
        written = file.Write(*bytes);
    if (written)
        written = file.Commit(IfThere::Fail);
    if (!written)
        return tl::unexpected(written.error());
    Rescan();
    const ActionPtr action = Find(script.GetGUID());
    return action ? Result<ActionPtr>(action) : Failure("the new file can't be read", EIO);
}

Result<> CActionScriptManager::Rename(const QString& guid, const QString& name)
{
    const ActionPtr action = Find(guid);
    if (!action)
        return Failure("the action is gone", ENOENT);
    if (name == action->GetName())
        return {};
    if (const ActionPtr other = FindByName(name); other && other != action)
        return Failure("the name is taken", EEXIST);
    const QString path = PathCombine(GetParentPath(action->path), FileNameOf(name));
    // Where letter case doesn't count, the new name leads to the file itself.
    const IfThere ifThere = IsSameFile(path, action->path) ? IfThere::Replace : IfThere::Fail;
    if (const Result<> renamed = RenameFile(action->path, path, ifThere); !renamed)
        return renamed;
    ActionOptions::Rename(action->GetName(), name);
    Rescan();
    return m_pCategories->Save();
}

Result<> CActionScriptManager::Remove(const QString& guid)
{
    const ActionPtr action = Find(guid);
    if (!action)
        return {};
    if (const Result<> removed = ToTrash(action->path); !removed && removed.error().code != ENOENT)
        return removed;
    if (!FindByName(action->GetName()) || FindByName(action->GetName()) == action)
        ActionOptions::Remove(action->GetName());
    Rescan();
    return m_pCategories->Save();
}

Result<CActionScriptManager::Imported> CActionScriptManager::ImportActionFile(
    const QByteArray& file, const QString& fileName)
{
    const QString name = MakeValidActionName(ReplaceFileExtension(fileName, {}));
    const Result<ActionScriptPtr> script = ReadAction(file, name);
    if (!script)
        return tl::unexpected(script.error());
    Imported result{.sourceGuid = (*script)->GetGUID(), .guid = (*script)->GetGUID()};
    Result<QByteArray> bytes = file;
    if (const ActionPtr known = Find(result.guid); known || result.guid.isEmpty()) {
        if (known && StripNumber(known->GetName()) == StripNumber(name))
            return Imported{Import::IsThere, result.sourceGuid, known->GetGuid()};
        result.guid = NewActionGuid();
        bytes = ChangeActionGuid(file, result.guid);
        if (!bytes)
            return tl::unexpected(bytes.error());
    }

    const QString folder = GetFolder(ActionOrigin::User);
    if (const Result<> made = CreateFolders(folder); !made)
        return tl::unexpected(made.error());
    QString free = name;
    for (int number = 1;; ++number) {
        const QString path = PathCombine(folder, FileNameOf(free));
        if (!FindByName(free) && !FileExists(path)) {
            if (const Result<> written = ReplaceFile(path, *bytes); !written)
                return tl::unexpected(written.error());
            break;
        }
        free = u"%1(%2)"_s.arg(StripNumber(name), QString::number(number));
        result.outcome = Import::Renamed;
    }
    Rescan();
    return result;
}

void CActionScriptManager::SwitchFolder(const QString& folder)
{
    {
        const std::lock_guard guard(m_lock);
        m_userFolder = folder;
    }
    Rescan();
    WatchFolders();
}

void CActionScriptManager::SetActionsFolder(const QString& folder)
{
    if (GetFolder(ActionOrigin::User) == folder)
        return;
    SwitchFolder(folder);
    m_pCategories->Load();
}

void CActionScriptManager::SetActionsFolderSoon(const QString& folder)
{
    m_threads.Start(u"Actions folder"_s, [this, folder](auto&) { SetActionsFolder(folder); });
}

// Copies first, and deletes the old files when all are there.
Result<> CActionScriptManager::MoveActionsFolder(const QString& folder, const Progress& progress)
{
    const QString from = GetFolder(ActionOrigin::User);
    if (IsSameFile(from, folder))
        return {};
    if (const Result<> made = CreateFolders(folder); !made)
        return made;
    QStringList sources = ListFolderFiles(from, u'.' + ActionFileExtension.toString()), copies;
    const auto takeBack = [&] {
        for (const QString& copy : copies)
            (void)DeleteFile(copy);
    };
    for (const QString& source : sources) {
        const QString target = MakeUniqueName(
            PathCombine(folder, GetFileNamePart(source)), u'_', [](const QString& path) { return !FileExists(path); });
        const bool goesOn = !progress || progress(int(copies.size()), int(sources.size()));
        const Result<> copied = goesOn ? CopyFile(source, target) : Result<>(Failure("cancelled", ECANCELED));
        if (!copied) {
            takeBack();
            return copied;
        }
        copies << target;
    }
    SwitchFolder(folder);
    if (const Result<> filed = m_pCategories->LoadAndTakeAlong(); !filed) {
        SetActionsFolder(from);
        takeBack();
        return filed;
    }
    const auto nameOf = [](const QString& path) { return ReplaceFileExtension(GetFileNamePart(path), {}); };
    for (qsizetype i = sources.size(); i-- > 0;) { // from the last: "Pale_2" has left its name when "Pale" gets it
        (void)DeleteFile(sources[i]);
        if (nameOf(sources[i]) != nameOf(copies[i])) // the name was taken there
            ActionOptions::Rename(nameOf(sources[i]), nameOf(copies[i]));
    }
    return {};
}
