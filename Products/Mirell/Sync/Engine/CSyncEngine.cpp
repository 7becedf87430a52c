#include "Products/Mirell/Sync/Engine/CSyncEngine.h"

#include "Common/Platform/CVerifiedCopy.h"
#include "Common/Platform/FileCopies.h"
#include "Common/Platform/FileName.h"
#include "Common/Platform/Volumes.h"
#include "Common/Threads/OnSeveralThreads.h"
#include "Common/Utils/PathUtils.h"
#include "Common/Utils/ResourceLibrary.h"

#include <atomic>
#include <cerrno>

using namespace Qt::StringLiterals;
using orv::Str;
using orv::TextId;

namespace {

constexpr int CopyingThreads = 4; // disks like to have several things to do
constexpr std::chrono::minutes Abandoned(10);

// Cards and sticks know the time to two seconds.
bool HaveSameTime(const orv::FileInfo& one, const orv::FileInfo& other)
{
    constexpr int64_t twoSeconds = 20'000'000;
    return std::abs(int64_t(one.modified) - int64_t(other.modified)) <= twoSeconds;
}

// Belongs to a disk, not to the pictures on it.
bool IsOfDisk(const QString& name)
{
    static const QRegularExpression names(
        u"^(\\.Trash(-\\d+)?|lost\\+found|System Volume Information|\\$RECYCLE\\.BIN)$"_s,
        QRegularExpression::CaseInsensitiveOption);
    return names.match(name).hasMatch();
}

QString Explain(const orv::Error& error)
{
    switch (error.code) {
    case ENOSPC:
    case EDQUOT:
        return Str(271020, "The destination's disk is full.");
    case EACCES:
    case EPERM:
    case EROFS:
        return Str(271021, "You aren't allowed to read or write it.");
    case ENOTSUP:
        return Str(271022, "What is there can't go to the trash, because its disk has none. It stays as it is.");
    case EBADMSG:
        return Str(271023, "The disk gave back other bytes than were written. It may be failing.");
    case ESTALE:
        return Str(271024, "It was changed while it was copied. The next run brings it over.");
    case EINVAL:
    case ENAMETOOLONG:
        return Str(271025, "The destination's disk can't have a file of this name.");
    case EFBIG:
        return Str(271026, "It is too large for the destination's disk.");
    default:
        return Str(271027, "It can't be read or written: %1.").arg(QString::fromStdString(error.message));
    }
}

// All that follow would fail, too.
bool EndsRun(const orv::Error& error)
{
    return error.code == ENOSPC || error.code == EDQUOT || error.code == EROFS || error.code == ENODEV;
}

} // namespace

CSyncEngine::CSyncEngine(const SyncJobSettings& settings, Host host)
    : m_settings(settings)
    , m_host(std::move(host))
{
}

QString CSyncEngine::Source(const QString& path) const
{
    return path.isEmpty() ? m_settings.source : orv::PathCombine(m_settings.source, path);
}

QString CSyncEngine::Target(const QString& path) const
{
    return path.isEmpty() ? m_settings.destination : orv::PathCombine(m_settings.destination, path);
}

bool CSyncEngine::MayGoOn()
{
    const std::lock_guard lock(m_lock);
    if (!m_report.wasStopped && !m_host.goOn())
        m_report.wasStopped = true;
    return !m_report.wasStopped;
}

void CSyncEngine::Stop()
{
    const std::lock_guard lock(m_lock);
    m_report.wasStopped = true;
}

// A drive that was pulled leaves an empty folder on the computer's own disk.
bool CSyncEngine::CheckDestination()
{
    if (const auto now = orv::GetFileInfo(m_settings.destination); now && now->IsSameFile(m_root))
        return true;
    {
        const std::lock_guard lock(m_lock);
        if (std::exchange(m_report.wasStopped, true))
            return false;
    }
    Fail({}, Str(271015, "The destination's disk has gone."));
    return false;
}

SyncReport CSyncEngine::Run()
{
    m_report.failure = Begin();
    if (!m_report.failure.isEmpty())
        return m_report;
    Compare({});
    BringAll(m_items);
    AskForRest();
    for (const auto& [made, from] : m_madeFolders | std::views::reverse)
        orv::CFolderProperties(from).GiveDateTo(made);
    return m_report;
}

// Empty, or why nothing can be done.
QString CSyncEngine::Begin()
{
    if (QString fault = m_settings.FindFault(); !fault.isEmpty())
        return fault;
    orv::CFolderReader source(m_settings.source);
    if (!source.Next())
        return (source.Outcome() ? Str(271013, "The folder “%1” is empty. Is its disk connected?")
                                 : Str(271014, "The folder “%1” can't be read."))
            .arg(orv::ToDisplayName(m_settings.source));
    const QString destination = orv::ToDisplayName(m_settings.destination);
    if (GetVolumeSignature(m_settings.destination) != m_settings.destinationVolume)
        return Str(271010,
            "Another disk is where “%1” was. Connect the right one. If you have changed it yourself, "
            "open the synchronisation's settings and confirm them.")
            .arg(destination);
    if (auto made = orv::CreateFolders(m_settings.destination); !made)
        return Str(271011, "The folder “%1” can't be made. %2").arg(destination, Explain(made.error()));
    const auto root = orv::GetFileInfo(m_settings.destination);
    if (!root || !orv::IsFolderWritable(m_settings.destination))
        return Str(271012, "Nothing can be written into “%1”.").arg(destination);
    m_root = *root;
    const auto volume = orv::FindVolume(m_settings.destination);
    m_ignoresCase = volume && volume->IgnoresCase();
    return {};
}

// ---- What is to be done

void CSyncEngine::Compare(const QString& folder)
{
    std::vector<std::pair<QString, bool>> below; // sorted, so that a run does the same as the one before
    orv::CFolderReader reader(Source(folder));
    while (reader.Next())
        if (!IsOfDisk(reader.Name()))
            below.emplace_back(reader.Name(), reader.IsLink());
    if (!reader.Outcome())
        Fail(folder, Explain(reader.Outcome().error()));
    std::ranges::sort(below);
    orv::RemoveUnfinishedFiles(Target(folder), Abandoned); // a killed run leaves some

    QSet<QString> names;
    for (const auto& [name, isLink] : below) {
        if (!MayGoOn())
            return;
        const QString path = folder.isEmpty() ? name : orv::PathCombine(folder, name);
        const bool isTaken = m_ignoresCase && names.contains(name.toLower());
        names.insert(name.toLower());
        if (isTaken) {
            Fail(path, Str(271028, "The destination's disk takes its name for that of another file here."));
            continue;
        }
        const auto info = orv::GetFileInfo(Source(path));
        if (isLink)
            BringLink(path);
        else if (!info)
            Fail(path, Explain(info.error()));
        else if (info->kind == orv::FileKind::File)
            CompareFile(path, *info);
        else if (info->kind == orv::FileKind::Folder) {
            const QString target = Target(path);
            if (!orv::FileExists(target)) {
                if (!CheckDestination())
                    return;
                if (auto made = orv::CreateFolders(target); !made) {
                    Fail(path, Explain(made.error()));
                    continue;
                }
                orv::CFolderProperties(Source(path)).GiveRightsTo(target);
                m_madeFolders.emplace_back(target, Source(path));
            } else if (!orv::IsFolder(target)) {
                Fail(path, Str(271029, "A file is in its place at the destination."));
                continue;
            }
            Compare(path);
        }
    }
}

void CSyncEngine::CompareFile(const QString& path, const orv::FileInfo& info)
{
    const auto there = orv::GetFileInfo(Target(path));
    if (there
        && (there->IsSameFile(info)
            || (there->kind == orv::FileKind::File && there->size == info.size && HaveSameTime(*there, info)))) {
        ++m_report.unchanged;
        return;
    }
    m_items.push_back({path, info});
    m_total += info.size;
}

// It stays a link: what it leads to may be anywhere, also above.
void CSyncEngine::BringLink(const QString& path)
{
    const auto here = orv::ReadLinkText(Source(path)), there = orv::ReadLinkText(Target(path));
    if (here && there && *here == *there)
        ++m_report.unchanged;
    else if (!CheckDestination())
        return;
    else if (auto copied = orv::CopyLink(Source(path), Target(path)); copied)
        ++m_report.copied;
    else
        Fail(path,
            copied.error().code == EEXIST
                ? Str(271030, "It is a link, and something else has its name at the destination.")
                : Str(271031, "It is a link, which the destination's disk can't have."));
}

// ---- Doing it

void CSyncEngine::BringAll(const std::vector<Item>& items)
{
    std::atomic<size_t> next = 0;
    const auto work = [&] {
        for (size_t i = next++; i < items.size(); i = next++)
            if (MayGoOn())
                Bring(items[i]);
            else
                Miss();
    };
    orv::OnSeveralThreads(int(std::min<size_t>(CopyingThreads, items.size())), work);
}

void CSyncEngine::Bring(const Item& item)
{
    if (!CheckDestination())
        return;
    const QString source = Source(item.path), target = Target(item.path);
    const auto there = orv::GetFileInfo(target);
    if (there && there->kind == orv::FileKind::Folder)
        return Fail(item.path, Str(271032, "A folder is in its place at the destination."));
    if (orv::FileExists(target) && !item.replaces) {
        if (there && there->size == item.info.size && orv::HaveSameContents(source, target)) {
            static_cast<void>(orv::SetModifiedTime(target, item.info.modified)); // so that the next run needn't read it
            const std::lock_guard lock(m_lock);
            ++m_report.unchanged;
            m_done += item.info.size;
            return;
        }
        return Decide(item, there.value_or(orv::FileInfo()));
    }
    const auto copied = Copy(item);
    if (copied) {
        const std::lock_guard lock(m_lock);
        ++m_report.copied;
        return m_host.onDone(Str(item.replaces ? TextId(271041, "replaced: %1") : TextId(271040, "copied: %1"))
                                 .arg(orv::ToDisplayName(target)));
    }
    if (copied.error().code == ECANCELED)
        return Miss();
    Fail(item.path, Explain(copied.error()));
    if (EndsRun(copied.error()))
        Stop();
}

void CSyncEngine::Decide(const Item& item, const orv::FileInfo& there)
{
    Item replacing = item;
    replacing.replaces = true;
    if (m_settings.conflict == SyncConflict::Replace
        || (m_settings.replacesOlder && there.modified < item.info.modified))
        return Bring(replacing);
    if (m_settings.conflict == SyncConflict::Ask && m_host.ask) {
        const std::lock_guard lock(m_lock);
        return m_toAsk.push_back(std::move(replacing)); // when all else is done
    }
    Leave(item.path);
}

void CSyncEngine::Miss()
{
    const std::lock_guard lock(m_lock);
    ++m_report.notReached;
}

void CSyncEngine::Leave(const QString& path)
{
    const std::lock_guard lock(m_lock);
    m_report.left << Target(path);
    m_host.onDone(Str(271042, "differs, and stays as it is: %1").arg(orv::ToDisplayName(Target(path))));
}

orv::Result<> CSyncEngine::Copy(const Item& item)
{
    const QString source = Source(item.path), target = Target(item.path);
    const auto file = orv::OpenFile(source);
    if (!file)
        return tl::unexpected(file.error());
    orv::CVerifiedCopy copy({target});
    copy.TakePropertiesFrom(source);
    if (item.replaces)
        copy.BeforeAppearing(
            [](const QString& old) { return orv::FileExists(old) ? orv::MoveToTrash(old) : orv::Result<>(); });
    if (auto opened = copy.Open(); !opened)
        return opened;
    constexpr qint64 block = 4 << 20;
    for (QByteArray bytes = (*file)->read(block); !bytes.isEmpty(); bytes = (*file)->read(block)) {
        if (!MayGoOn())
            return orv::Failure("stopped", ECANCELED);
        if (auto written = copy.Write(bytes); !written)
            return written;
        const std::lock_guard lock(m_lock);
        m_host.onProgress(item.path, m_done += uint64_t(bytes.size()), m_total);
    }
    if ((*file)->error() != QFileDevice::NoError)
        return orv::Failure("read " + orv::ToFileBytes(source) + ": " + (*file)->errorString().toStdString(), EIO);
    const auto now = orv::GetFileInfo(source);
    if (!now || now->size != item.info.size || now->modified != item.info.modified)
        return orv::Failure("changed meanwhile", ESTALE);
    return copy.Commit(item.info.modified, [this] { return MayGoOn(); });
}

void CSyncEngine::AskForRest()
{
    const std::vector<Item> differing = std::exchange(m_toAsk, {});
    for (size_t i = 0; i < differing.size(); ++i) {
        const QString& path = differing[i].path;
        const SyncAnswer answer
            = MayGoOn() ? m_host.ask(Source(path), Target(path), int(differing.size() - i)) : SyncAnswer::Stop;
        if (answer == SyncAnswer::Stop)
            Stop();
        if (answer == SyncAnswer::Replace)
            Bring(differing[i]);
        else
            Leave(path);
    }
}

void CSyncEngine::Fail(const QString& path, const QString& reason)
{
    const std::lock_guard lock(m_lock);
    const QString file = Source(path);
    m_report.problems.push_back({file, reason});
    m_report.wasStopped |= m_settings.stopsOnErrors;
    m_host.onDone(Str(271043, "not copied: %1 (%2)").arg(orv::ToDisplayName(file), reason));
}
