#include "Products/Mirell/Devices/Cameras/CWPDDevice.h"

#include "Common/ArchiveFiles/CArchiveFile.h"
#include "Common/Platform/FileName.h"
#include "Common/Utils/FileFormats.h"
#include "Common/Utils/PathUtils.h"
#include "Common/Utils/QtValues.h"

#include <QProcess>

#include <fcntl.h>

#include <algorithm>
#include <cerrno>

using namespace orv;
using namespace Qt::StringLiterals;
using namespace std::chrono_literals;
using Clock = std::chrono::steady_clock;

namespace {

constexpr uint64_t PartSize = 4 << 20;
constexpr uint64_t HeadSize = 256 << 10; // cameras put their small picture there
constexpr qint64 MostRecentBytes = 256 << 20;
constexpr uint64_t LargestFilmToLookAt = 64 << 20, LargestToLookAt = 1 << 30;

// A name from outside leads nowhere: what it shouldn't hold becomes "_".
QString ToSafeName(const std::string& deviceName)
{
    QString name = FromFileBytes(deviceName);
    for (QChar& letter : name)
        if (letter == u'/' || letter == u'\\' || letter < u' ' || letter == QChar(0x7f))
            letter = u'_';
    return name.isEmpty() || name == u"." || name == u".." ? u"_"_s + name.replace(u'.', u'_') : name;
}

std::string Combine(const std::string& folder, const std::string& name)
{
    return folder == "/" ? folder + name : folder + '/' + name;
}

// Desktops open a camera as soon as it is plugged in, and then nobody else can. They let go of it unless they use it.
bool AskDesktopToLetGo(const CWPDDevice::Identity& identity)
{
    const QString host = u'[' + QString::fromStdString(identity.port) + u']';
    for (const QString& place : {u"gphoto2://"_s + host, u"mtp://"_s + host, u"gphoto2://"_s + identity.id,
             u"mtp://"_s + identity.id}) { // as they call it now, and did before
        QProcess gio;
        gio.start(u"gio"_s, {u"mount"_s, u"-u"_s, place + u'/'});
        if (gio.waitForFinished(5000) && gio.exitStatus() == QProcess::NormalExit && gio.exitCode() == 0)
            return true;
    }
    return false;
}

CPacket MakeGreeting(const CWPDDevice::Identity& identity)
{
    return std::move(
        CPacket().Put(DeviceCall::OpenCamera).PutText(identity.model).PutText(identity.port).PutText(identity.module));
}

} // namespace

CWPDDevice::CWPDDevice(Identity identity)
    : m_identity(std::move(identity))
    , m_process(MakeGreeting(m_identity))
{
}

Result<CPacket> CWPDDevice::Ask(const CPacket& question, std::span<const int> files)
{
    auto answer = m_process.Ask(question, files);
    if (!answer && answer.error().code == DeviceIsTaken && AskDesktopToLetGo(m_identity))
        answer = m_process.Ask(question, files);
    return answer;
}

// ---- folders

Result<std::string> CWPDDevice::FindFolder(const QString& folder)
{
    if (folder.isEmpty())
        return std::string("/");
    {
        const std::lock_guard lock(m_lock);
        if (const auto known = m_folders.find(folder); known != m_folders.end())
            return known->second.devicePath;
    }
    const auto place = FindPlace(folder);
    if (!place)
        return tl::unexpected(place.error());
    if (place->item.info.kind != FileKind::Folder)
        return Failure("a file isn't a folder", ENOTDIR);
    return Combine(place->folder, place->name);
}

Result<std::shared_ptr<const CWPDDevice::Children>> CWPDDevice::EnumerateChildren(
    const QString& folder, Listing listing)
{
    constexpr auto StaysNew = 3s; // several threads look at once
    bool wasListed = false;       // the driver has it in its memory then
    {
        const std::lock_guard lock(m_lock);
        const auto known = m_folders.find(folder);
        if (known != m_folders.end()
            && (listing == Listing::MayBeKnown || Clock::now() - known->second.listed < StaysNew))
            return known->second.children;
        wasListed = known != m_folders.end();
    }
    const auto devicePath = FindFolder(folder);
    if (!devicePath)
        return tl::unexpected(devicePath.error());
    auto answer = Ask(CPacket().Put(DeviceCall::ListFolder).PutText(*devicePath).Put(uint32_t(wasListed)));
    if (!answer)
        return tl::unexpected(answer.error());

    const auto children = std::make_shared<Children>();
    for (auto count = answer->Get<uint32_t>(); count > 0 && !answer->IsBroken(); --count) {
        const auto found = answer->Get<DeviceItem>();
        Item item{.deviceName = answer->GetText(), .isProtected = found.isProtected != 0};
        const std::string label = answer->GetText(); // of a memory
        item.name = ToSafeName(label.empty() ? item.deviceName : label);
        while (children->byName.contains(item.name)) // two that differ only in what no disk takes
            item.name = u'_' + item.name;
        const QString path = PathCombine(folder, item.name);
        item.info.kind = found.isFolder ? FileKind::Folder : FileKind::File;
        item.info.isReadOnly = true; // no editor can write into it
        item.info.size = found.size;
        if (found.modified > 0)
            item.info.modified = ToFileTime(timespec{found.modified, 0});
        item.info.inode = qHash(path);
        // Each folder counts as a disk of its own: nobody then looks into it before a person opens it.
        item.info.device = ~uint64_t(qHash(found.isFolder ? m_identity.id + path : m_identity.id + folder));
        children->byName[item.name] = children->items.size();
        children->items.push_back(std::move(item));
    }
    if (folder.isEmpty() && children->items.empty() && m_identity.port.starts_with("usb"))
        return Failure("a phone without storage", DeviceIsLocked);

    const std::lock_guard lock(m_lock);
    m_folders[folder] = {*devicePath, children, Clock::now()};
    return children;
}

Result<CWPDDevice::Place> CWPDDevice::FindPlace(const QString& path)
{
    const QString folder = GetParentPath(path), name = GetFileNamePart(path);
    const auto children = EnumerateChildren(folder);
    if (!children)
        return tl::unexpected(children.error());
    const auto found = (*children)->byName.constFind(name);
    if (found == (*children)->byName.constEnd())
        return Failure("the device has no such file", ENOENT);
    const Item& item = (*children)->items[*found];
    const auto devicePath = FindFolder(folder);
    if (!devicePath)
        return tl::unexpected(devicePath.error());
    return Place{*devicePath, item.deviceName, item};
}

Result<CWPDDevice::Item> CWPDDevice::GetObject(const QString& path)
{
    const auto place = FindPlace(path);
    return place ? Result<Item>(place->item) : tl::unexpected(place.error());
}

void CWPDDevice::ForgetListings()
{
    const std::lock_guard lock(m_lock);
    for (auto& [path, folder] : m_folders)
        folder.listed = {};
}

// ---- files

Result<> CWPDDevice::ReadWholeResource(const QString& path, const Take& take)
{
    const auto place = FindPlace(path);
    if (!place)
        return tl::unexpected(place.error());
    const uint64_t size = place->item.info.size;
    const auto give = [&](QFile& file) -> Result<> {
        for (QByteArray block = file.read(qint64(PartSize)); !block.isEmpty(); block = file.read(qint64(PartSize)))
            if (auto taken = take(block); !taken)
                return taken;
        return file.error() == QFile::NoError ? Result<>() : Failure(file.errorString().toStdString(), EIO);
    };
    if (const OpenedFile recent = FindRecent(path, place->item))
        return give(*recent);
    const auto giveWhole = [&]() -> Result<> {
        const auto file = Fetch(*place, DeviceFileKind::Whole);
        if (!file)
            return tl::unexpected(file.error());
        const auto came = uint64_t((*file)->size());
        const bool isCut = came == LargestToldSize || (IsSizeKnown(size) && came < size);
        return isCut ? Failure("it is shorter than the device said", ESTALE) : give(**file);
    };
    if (!IsSizeKnown(size)) // only the file itself says whether it is empty
        return giveWhole();
    for (uint64_t done = 0; done < size;) {
        auto part = Ask(CPacket()
                            .Put(DeviceCall::ReadPart)
                            .PutText(place->folder)
                            .PutText(place->name)
                            .Put(done)
                            .Put(std::min(PartSize, size - done)));
        if (!part && part.error().code == ENOTSUP && done == 0) // an older camera gives whole files only
            return giveWhole();
        if (!part)
            return tl::unexpected(part.error());
        const auto bytes = part->GetBytes();
        if (bytes.empty())
            return Failure("it is shorter than the device said", ESTALE);
        done += bytes.size();
        if (auto taken = take(QByteArrayView(bytes.data(), qsizetype(bytes.size()))); !taken)
            return taken;
    }
    return {};
}

Result<CWPDDevice::OpenedFile> CWPDDevice::Fetch(const Place& place, DeviceFileKind kind)
{
    const uint64_t size = place.item.info.size ? place.item.info.size : LargestToLookAt; // it may not be known
    auto file = MakeNamelessFile(kind == DeviceFileKind::Whole ? size : 0, false);
    if (!file)
        return file;
    const int target = (*file)->handle();
    const auto read
        = Ask(CPacket().Put(DeviceCall::ReadFile).PutText(place.folder).PutText(place.name).Put(kind), {&target, 1});
    if (!read)
        return tl::unexpected(read.error());
    (*file)->seek(0);
    return file;
}

Result<CWPDDevice::OpenedFile> CWPDDevice::OpenResource(const QString& path)
{
    const auto place = FindPlace(path);
    if (!place)
        return tl::unexpected(place.error());
    if (OpenedFile recent = FindRecent(path, place->item))
        return recent;
    if (place->item.info.kind == FileKind::Folder)
        return Failure("a folder isn't a file", EISDIR);
    // Selecting a film would read all of it, and the cable be busy for minutes. Copies and imports don't come here.
    const bool isFilm = GetFormatFlags(path) & FormatVideo;
    if (place->item.info.size > (isFilm ? LargestFilmToLookAt : LargestToLookAt)
        || (isFilm && !IsSizeKnown(place->item.info.size)))
        return Failure("too large to be looked at through a cable", DeviceFileIsLarge);
    auto file = MakeNamelessFile(place->item.info.size, false);
    if (!file)
        return file;
    const auto read = ReadWholeResource(path, [&](QByteArrayView block) -> Result<> {
        return (*file)->write(block.data(), block.size()) == block.size() ? Result<>()
                                                                          : Failure("no room to read it", ENOSPC);
    });
    if (!read)
        return tl::unexpected(read.error());
    (*file)->flush();
    (*file)->seek(0);
    KeepRecent(path, place->item, **file);
    return file;
}

Result<CWPDDevice::OpenedFile> CWPDDevice::OpenPreview(const QString& path)
{
    const auto place = FindPlace(path);
    if (!place)
        return tl::unexpected(place.error());
    const QString name = place->item.name.toLower();
    if ((name.endsWith(u".jpg"_s) || name.endsWith(u".jpeg"_s)) && place->item.info.size > 2 * HeadSize) {
        // Its beginning also tells how the camera was held, which the device's own small pictures don't.
        auto head = Ask(CPacket()
                            .Put(DeviceCall::ReadPart)
                            .PutText(place->folder)
                            .PutText(place->name)
                            .Put(uint64_t())
                            .Put(HeadSize));
        auto file = head ? MakeNamelessFile(HeadSize, false) : Result<OpenedFile>(tl::unexpected(head.error()));
        if (file) {
            const auto bytes = head->GetBytes();
            (*file)->write(reinterpret_cast<const char*>(bytes.data()), qint64(bytes.size()));
            (*file)->seek(0);
        }
        if (file || head.error().code != ENOTSUP)
            return file;
    }
    return Fetch(*place, DeviceFileKind::Thumbnail);
}

// One that others read from its beginning, too.
CWPDDevice::OpenedFile CWPDDevice::FindRecent(const QString& path, const Item& item)
{
    const std::lock_guard lock(m_lock);
    const auto known = std::ranges::find_if(m_recent, [&](const Recent& recent) {
        return recent.path == path && recent.modified == item.info.modified
            && uint64_t(recent.file->size()) == item.info.size;
    });
    if (known == m_recent.end())
        return {};
    m_recent.splice(m_recent.begin(), m_recent, known);
    auto file = OpenFile(u"/proc/self/fd/%1"_s.arg(m_recent.front().file->handle()));
    return file ? std::move(*file) : nullptr;
}

void CWPDDevice::KeepRecent(const QString& path, const Item& item, const QFile& file)
{
    if (file.size() > MostRecentBytes / 4)
        return;
    auto kept = OpenFile(u"/proc/self/fd/%1"_s.arg(file.handle()));
    if (!kept)
        return;
    const std::lock_guard lock(m_lock);
    m_recent.push_front({path, item.info.modified, std::move(*kept)});
    qint64 bytes = 0;
    for (auto recent = m_recent.begin(); recent != m_recent.end();) {
        bytes += recent->file->size();
        recent = bytes > MostRecentBytes ? m_recent.erase(recent) : std::next(recent);
    }
}

// ---- deleting

void CWPDDevice::Forget(const QString& path)
{
    const std::lock_guard lock(m_lock);
    std::erase_if(m_recent, [&](const Recent& recent) { return IsBelowFolder(recent.path, path); });
    std::erase_if(m_folders, [&](const auto& folder) { return IsBelowFolder(folder.first, path); });
    if (const auto above = m_folders.find(GetParentPath(path)); above != m_folders.end()) {
        const auto left = std::make_shared<Children>(*above->second.children);
        left->byName.remove(GetFileNamePart(path)); // its place stays, so that the others keep theirs
        above->second.children = left;
    }
}

Result<> CWPDDevice::DeleteObject(const QString& path)
{
    const auto place = FindPlace(path);
    if (!place)
        return tl::unexpected(place.error());
    if (place->item.isProtected)
        return Failure("it is protected", EPERM);
    const bool isFolder = place->item.info.kind == FileKind::Folder;
    if (isFolder) {
        const auto children = EnumerateChildren(path, Listing::IsNew);
        if (!children)
            return tl::unexpected(children.error());
        for (const Item& child : (*children)->items)
            if (auto deleted = DeleteObject(PathCombine(path, child.name)); !deleted && deleted.error().code != ENOENT)
                return deleted;
    }
    const auto deleted = Ask(CPacket()
                                 .Put(isFolder ? DeviceCall::DeleteFolder : DeviceCall::DeleteFile)
                                 .PutText(place->folder)
                                 .PutText(place->name));
    if (!deleted && deleted.error().code != ENOENT)
        return tl::unexpected(deleted.error());
    Forget(path);
    return {};
}
