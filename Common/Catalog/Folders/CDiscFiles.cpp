#include "Common/Catalog/Folders/CDiscFiles.h"

#include "Common/Catalog/Model/CDatabaseAccess.h"
#include "Common/Platform/FileName.h"
#include "Common/Utils/PathUtils.h"
#include "Common/Utils/ResourceLibrary.h"

#include <cerrno>

using namespace Qt::StringLiterals;

CDiscFiles& CDiscFiles::Get()
{
    static auto* const files = new CDiscFiles; // others may ask until the very end
    return *files;
}

void CDiscFiles::Start()
{
    AddContainedFiles(Get());
}

void CDiscFiles::SetIdMode(IdMode mode)
{
    {
        const std::lock_guard lock(m_lock);
        if (std::exchange(m_idMode, mode) == mode || m_discs.empty())
            return;
    }
    LookAtDrives();
}

QString CDiscFiles::GetLabel(const orv::Volume& volume)
{
    const bool isNamedByDesktop = volume.mountPoint.startsWith(u"/media/"_s)
        || volume.mountPoint.startsWith(u"/run/media/"_s) || volume.mountPoint.startsWith(u"/mnt/"_s);
    return volume.label.isEmpty() && isNamedByDesktop ? orv::GetFileNamePart(volume.mountPoint) : volume.label;
}

bool CDiscFiles::IsSameDisc(const orv::Volume& volume, const CDBFolderRootRec& disc, IdMode mode)
{
    const bool sameLabel = !disc.VOL_NAME.isEmpty() && GetLabel(volume) == disc.VOL_NAME;
    const bool sameNumber = !disc.DISC_ID.isEmpty() && volume.discId == disc.DISC_ID;
    return mode == IdMode::Label ? sameLabel : mode == IdMode::Both ? sameLabel && sameNumber : sameNumber;
}

void CDiscFiles::Update(const CDatabaseAccess& database)
{
    CDBFolderRootList roots;
    if (database.Insist(CDatabaseRequestManager::GetFolderRootList, roots) != CatalogResult::Done)
        return;
    std::map<QString, Disc> discs;
    for (const CDBFolderRootRec& root : roots)
        if (root.ROOT_TYPE == PhotoDiscRootType)
            discs[root.NAME.toLower()] = {root};
    {
        const std::lock_guard lock(m_lock);
        m_discs.swap(discs);
        if (m_discs.empty())
            return;
    }
    // Below a file the system answers ENOTDIR, and then we are asked.
    if (const QString& place = orv::GetDiscsFolder(); !orv::FileExists(place))
        if (const auto made = orv::OpenFile(place, QIODevice::WriteOnly); !made)
            qWarning("photo discs have no place: %s", made.error().message.c_str());
    LookAtDrives();
}

void CDiscFiles::LookAtDrives()
{
    const std::vector<orv::Volume> volumes = getVolumes();
    const std::lock_guard lock(m_lock);
    for (auto& [name, disc] : m_discs) {
        const auto volume = std::ranges::find_if(
            volumes, [&](const orv::Volume& each) { return IsSameDisc(each, disc.root, m_idMode); });
        disc.mountPoint = volume == volumes.end() ? QString() : volume->mountPoint;
    }
}

std::optional<CDBFolderRootRec> CDiscFiles::Find(const QString& name) const
{
    const std::lock_guard lock(m_lock);
    const auto disc = m_discs.find(name.toLower());
    return disc == m_discs.end() ? std::nullopt : std::optional(disc->second.root);
}

std::optional<CDBFolderRootRec> CDiscFiles::Find(const orv::Volume& volume) const
{
    const std::lock_guard lock(m_lock);
    for (const auto& [name, disc] : m_discs)
        if (IsSameDisc(volume, disc.root, m_idMode))
            return disc.root;
    return {};
}

QString CDiscFiles::GetPath(const QString& discName)
{
    return orv::PathCombine(orv::GetDiscsFolder(), discName);
}

QString CDiscFiles::GetDiscName(const QString& path)
{
    return Get().Has(path) ? path.mid(orv::GetDiscsFolder().size() + 1).section(u'/', 0, 0) : QString();
}

QString CDiscFiles::FindOnDisk(const QString& path) const
{
    const QString name = GetDiscName(path);
    if (name.isEmpty() || path.contains(u"/../"_s)) // a catalog that lay on a disc may say anything
        return {};
    const std::lock_guard lock(m_lock);
    const auto disc = m_discs.find(name.toLower());
    return disc == m_discs.end() || disc->second.mountPoint.isEmpty()
        ? QString()
        : disc->second.mountPoint + path.mid(orv::GetDiscsFolder().size() + 1 + name.size());
}

// ---- their files

bool CDiscFiles::Has(const QString& path)
{
    return path.size() > orv::GetDiscsFolder().size() + 1 && orv::IsBelowFolder(path, orv::GetDiscsFolder());
}

// People read the failure, and shall know what to do. The code 0 says that it is a sentence.
orv::Result<QString> CDiscFiles::Demand(const QString& path) const
{
    if (const QString onDisk = FindOnDisk(path); !onDisk.isEmpty())
        return onDisk;
    return orv::Failure(orv::Str(227700, "It lies on “%1”. Put that into a drive and try again.")
                            .arg(orv::ToDisplayName(GetDiscName(path)))
                            .toStdString(),
        0);
}

orv::Result<orv::FileInfo> CDiscFiles::GetInfo(const QString& path)
{
    const auto onDisk = Demand(path);
    auto info = onDisk ? orv::GetFileInfo(*onDisk) : tl::unexpected(onDisk.error());
    if (info) {
        info->isReadOnly = true;
        info->isMountPoint = false;
    }
    return info;
}

orv::Result<std::vector<orv::IContainedFiles::Child>> CDiscFiles::List(const QString& path)
{
    const auto onDisk = Demand(path);
    if (!onDisk)
        return tl::unexpected(onDisk.error());
    std::vector<Child> children;
    orv::CFolderReader folder(*onDisk);
    while (folder.Next())
        if (auto info = folder.Info()) {
            info->isReadOnly = true;
            children.push_back({folder.Name(), *info});
        }
    if (!folder.Outcome())
        return tl::unexpected(folder.Outcome().error());
    return children;
}

orv::Result<std::unique_ptr<QFile>> CDiscFiles::Open(const QString& path)
{
    const auto onDisk = Demand(path);
    return onDisk ? orv::OpenFile(*onDisk) : tl::unexpected(onDisk.error());
}
