#include "Products/Mirell/Import/Source/CFolderImportController.h"

#include "Common/Catalog/Browse/CDataManager.h"
#include "Common/Platform/Files.h"
#include "Common/Utils/FileFormats.h"
#include "Common/Utils/PathUtils.h"
#include "Common/Utils/SpecialFolders.h"
#include "Products/Mirell/Import/Source/CImportFormatCodes.h"

#include <QSet>

#include <algorithm>
#include <cerrno>

using namespace Qt::StringLiterals;

namespace {

// Links aren't followed, and hidden folders are the system's: its trash, its thumbnails.
template<class Visit>
orv::Result<> VisitFolders(const QString& top, const Visit& visit)
{
    orv::Result<> outcome;
    QStringList folders{top};
    while (!folders.isEmpty()) {
        const QString folder = folders.takeLast();
        QStringList below;
        orv::CFolderReader reader(folder);
        if (!visit(folder, reader, below))
            return orv::Failure("cancelled", ECANCELED);
        if (!reader.Outcome() && folder == top)
            outcome = reader.Outcome();
        below.sort();
        std::ranges::reverse(below);
        folders += below;
    }
    return outcome;
}

template<class Use>
void ReadFolder(const QString& folder, orv::CFolderReader& reader, QStringList& below, const Use& use)
{
    while (reader.Next()) {
        const QString name = reader.Name();
        if (reader.IsLink() || orv::IsHiddenName(name))
            continue;
        if (reader.Kind() == orv::FileKind::Folder) {
            if (!IsUsuallyHidden(name)) // what is in our own folders comes along with its pictures
                below << orv::PathCombine(folder, name);
        } else if (reader.Kind() == orv::FileKind::File && !use(name)) {
            return;
        }
    }
}

// What may go with a picture, found without asking the disk for each of its possible names.
class Attendants {
public:
    void Add(const QString& name) { m_names.insert(Key(name)); }
    [[nodiscard]] bool MayHave(const QString& picture) const
    {
        return m_names.contains(Key(picture)) || m_names.contains(picture.toLower());
    }

private:
    static QString Key(const QString& name) { return orv::ReplaceFileExtension(name, {}).toLower(); }
    QSet<QString> m_names;
};

ImportFile ToImportFile(const QString& path, const orv::FileInfo& info)
{
    return {path, info.size, info.modified, info.isReadOnly};
}

} // namespace

CFolderImportController::CFolderImportController(CDataManager& dataManager, const QString& folder)
    : m_dataManager(dataManager)
    , m_root(orv::GetRealPath(folder).value_or(folder))
{
}

orv::Result<ImportListing> CFolderImportController::CollectItems(const std::function<bool(int)>& goOn)
{
    ImportListing listing;
    std::vector<ImportItem>& items = listing.items;
    QSet<QString> companions; // they don't stand for themselves
    const auto visited
        = VisitFolders(m_root, [&](const QString& folder, orv::CFolderReader& reader, QStringList& below) {
              const size_t first = items.size();
              Attendants attendants;
              ReadFolder(folder, reader, below, [&](const QString& name) {
                  const auto kind = CImportFormatCodes::GetKind(name);
                  if (!kind || name.endsWith(u".thm"_s, Qt::CaseInsensitive)
                      || name.endsWith(u".wav"_s, Qt::CaseInsensitive))
                      attendants.Add(name);
                  const auto info = kind ? reader.Info() : orv::Result<orv::FileInfo>(orv::Failure("no picture"));
                  if (kind && !info)
                      listing.unreadable << orv::PathCombine(folder, name);
                  if (info) {
                      ImportItem item;
                      static_cast<ImportFile&>(item) = ToImportFile(orv::PathCombine(folder, name), *info);
                      item.kind = *kind;
                      item.isRaw = IsRawFileName(name);
                      items.push_back(std::move(item));
                  }
                  return goOn(int(items.size()));
              });
              if (!reader.Outcome())
                  listing.unreadable << folder;
              const bool hasOriginals = orv::IsFolder(orv::PathCombine(folder, GetOriginalsFolderName()))
                  || orv::IsFolder(orv::PathCombine(folder, GetDevelopedFolderName()));
              for (size_t i = first; i < items.size(); ++i) {
                  ImportItem& item = items[i];
                  if (!hasOriginals && !attendants.MayHave(orv::GetFileNamePart(item.path)))
                      continue;
                  for (const RelatedPath& related : FindRelatedPaths(item.path))
                      if (const auto info = orv::GetFileInfo(related.path)) {
                          item.companions.push_back({ToImportFile(related.path, *info), related});
                          companions.insert(related.path);
                      }
              }
              return goOn(int(items.size()));
          });
    if (!visited)
        return tl::unexpected(visited.error());

    std::erase_if(items, [&](const ImportItem& item) { return companions.contains(item.path); });
    std::ranges::stable_sort(
        items, [](const ImportItem& a, const ImportItem& b) { return orv::CompareNamesLogically(a.path, b.path) < 0; });
    for (ImportItem& item : items)
        item.entry = m_dataManager.GetEntryForPath(item.path);
    return listing;
}

orv::Result<> CFolderImportController::ReadFile(const ImportFile& file, const Take& take)
{
    auto opened = orv::OpenFile(file.path, QIODevice::ReadOnly | QIODevice::Unbuffered);
    if (!opened && opened.error().code == ENOENT && !orv::IsFolder(orv::GetParentPath(file.path)))
        return orv::Failure("the card was pulled out", ENODEV); // nobody has deleted its pictures
    if (!opened)
        return tl::unexpected(opened.error());
    constexpr qint64 FirstBlock = 64 << 10, BlockSize = 4 << 20; // for some, the beginning is all they want
    QByteArray block(std::min<qint64>(BlockSize, qint64(file.size) + 1), Qt::Uninitialized);
    uint64_t done = 0;
    while (true) {
        const qint64 count
            = (*opened)->read(block.data(), done == 0 ? std::min(FirstBlock, block.size()) : block.size());
        if (count < 0)
            return orv::Failure((*opened)->errorString().toStdString(), EIO);
        if (count == 0)
            break;
        done += uint64_t(count);
        if (auto taken = take(QByteArrayView(block.constData(), count)); !taken)
            return taken;
    }
    return done == file.size ? orv::Result<>() : orv::Failure("its size has changed", ESTALE);
}

orv::Result<> CFolderImportController::DeleteFile(const ImportFile& file)
{
    const auto info = orv::GetFileInfo(file.path);
    if (!info)
        return tl::unexpected(info.error());
    if (info->isLink || info->size != file.size || info->modified != file.modified)
        return orv::Failure("it was changed meanwhile", ESTALE);
    if (info->isReadOnly)
        return orv::Failure("it is protected", EPERM);
    return orv::DeleteFile(file.path);
}

bool CFolderImportController::IsThere(const ImportFile& file) const
{
    return orv::FileExists(file.path);
}

QString CFolderImportController::GetFolderOf(const ImportFile& file) const
{
    const QString folder = orv::GetParentPath(file.path);
    return folder.size() > m_root.size() ? folder.mid(m_root == u"/" ? 1 : m_root.size() + 1) : QString();
}

bool HoldsPictures(const QString& folder)
{
    bool found = false;
    static_cast<void>(VisitFolders(folder, [&](const QString& each, orv::CFolderReader& reader, QStringList& below) {
        ReadFolder(each, reader, below, [&](const QString& name) {
            found = CImportFormatCodes::GetKind(name).has_value();
            return !found;
        });
        return !found;
    }));
    return found;
}
