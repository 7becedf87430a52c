#include "Common/Catalog/Model/CFreeNames.h"

#include "Common/Metadata/Sidecar.h"
#include "Common/Utils/PathUtils.h"
#include "Common/Utils/ResourceLibrary.h"

using namespace Qt::StringLiterals;

namespace {

QString StemOf(const QString& path)
{
    return orv::ReplaceFileExtension(path, {});
}

QString ExtensionOf(const QString& path)
{
    return path.mid(StemOf(path).size());
}

} // namespace

CFreeNames::CFreeNames(IsThere isThere)
    : m_isThere(std::move(isThere))
{
}

void CFreeNames::AddFiles(const CDirRefTable& entries)
{
    for (const DirEntryRefCountPtr& entry : entries)
        if (const QString path = entry->GetPath(); !entry->IsFolder())
            m_extensions.insert(StemOf(path), ExtensionOf(path));
}

bool CFreeNames::HasFile(const QString& path) const
{
    return m_extensions.contains(StemOf(path), ExtensionOf(path));
}

QString CFreeNames::Make(
    const IDirEntry& entry, const QString& folder, const QString& name, Kind kind, QChar separator, const Suits& suits)
{
    const QString stem = entry.IsFolder() ? name : StemOf(name), extension = name.mid(stem.size());
    const QString key = StemOf(entry.GetPath());
    const QStringList extensions = entry.IsFolder() ? QStringList{{}} : m_extensions.values(key) << extension;
    const auto isTaken = [&](const QString& candidate) {
        if (suits && !suits(orv::PathCombine(folder, candidate + extension)))
            return true;
        return std::ranges::any_of(extensions, [&](const QString& each) {
            const QString path = orv::PathCombine(folder, candidate + each);
            return m_isThere(path) || (!entry.IsFolder() && m_isThere(SidecarPathFor(path)));
        });
    };
    QString free = kind == Kind::Copy ? stem + orv::Str(18097, "- copy") : stem;
    if (!separator.isNull()) // the dot keeps those of the stem from counting as an extension
        free = orv::MakeUniqueName(stem + u'.', separator, [&](const QString& each) {
            return !isTaken(each.chopped(1));
        }).chopped(1);
    for (int n = 2; isTaken(free); ++n)
        free = (kind == Kind::Copy ? orv::Str(18098, "%1 - copy (%2)") : u"%1 (%2)"_s).arg(stem, QString::number(n));
    if (!entry.IsFolder())
        m_given[key] = free;
    return free + extension;
}

QString CFreeNames::FindOfPartner(const IDirEntry& entry) const
{
    const QString path = entry.GetPath(), given = entry.IsFolder() ? QString() : m_given.value(StemOf(path));
    return given.isEmpty() ? given : given + ExtensionOf(path);
}

bool CFreeNames::IsTaken(const IDirEntry& entry, const QString& path) const
{
    return m_isThere(path) || (entry.IsRaw() && m_isThere(SidecarPathFor(path)));
}
