#include "Products/Mirell/Scan/Run/CScanStore.h"

#include "Common/Catalog/Browse/CDataManager.h"
#include "Common/Catalog/Folders/NameTemplate.h"
#include "Common/Catalog/Model/COriginalsController.h"
#include "Common/Platform/FileName.h"
#include "Common/Platform/Files.h"
#include "Common/Platform/Volumes.h"
#include "Common/RImage/Image.h"
#include "Common/RImage/ImageSaver.h"
#include "Common/Utils/FindSpelling.h"
#include "Common/Utils/PathUtils.h"
#include "Common/Utils/ResourceLibrary.h"

#include <QDateTime>

#include <cerrno>

using namespace Qt::StringLiterals;

namespace {

// For people; the code 0 says so.
orv::Result<> Explain(const orv::ImageSaver& saver)
{
    return orv::Failure(saver.GetErrorText().toStdString(), 0);
}

} // namespace

orv::Result<QString> CScanStore::Store(const std::function<orv::Result<>(const QString& path)>& write)
{
    if (orv::IsDiskAway(m_target.folder)) // since the last page
        return orv::Failure(orv::Str(111003, "“%1” lies on a drive that isn't connected.")
                                .arg(orv::ToDisplayName(m_target.folder))
                                .toStdString(),
            0);
    if (auto made = orv::CreateFolders(m_target.folder); !made)
        return tl::unexpected(made.error());
    // Under a name by itself first: what follows asks the file, and perhaps a person.
    const QString extension = orv::PlugInManager::GetInstance().GetExtensionForFormat(m_target.format);
    const QString first
        = orv::MakeUniqueName(orv::PathCombine(m_target.folder,
                                  QDateTime::currentDateTime().toString(u"yyyy-MM-dd HH-mm-ss"_s) + u'.' + extension),
            u'_', [](const QString& path) { return !orv::FileExists(path); });
    if (auto written = write(first); !written)
        return tl::unexpected(written.error());
    return GiveName(first);
}

orv::Result<QString> CScanStore::GiveName(const QString& path)
{
    const int number = m_number++;
    QString pattern = m_target.nameTemplate;
    pattern.replace(u'*', u'-'); // there is no old name
    const DirEntryRefCountPtr entry = m_dataManager.GetEntryForPath(path);
    entry->Exists(true);
    const QString name = pattern.trimmed().isEmpty()
        ? orv::GetFileNamePart(path)
        : ExpandNameTemplate({.pattern = pattern}, path, orv::GetExtension(path), number, entry.Get(), m_target.style);
    QString target = orv::PathCombine(m_target.folder, name);
    if (target == path)
        return path;
    while (true) {
        const auto renamed = orv::RenameFile(path, target);
        if (renamed)
            break;
        if (renamed.error().code != EEXIST)
            return tl::unexpected(renamed.error());
        const auto decision = m_decide(target);
        if (!decision)
            return path;
        if (*decision == IfTaken::Skip) {
            static_cast<void>(orv::DeleteFile(path)); // the person has just said so
            return QString();
        }
        if (*decision == IfTaken::Replace) {
            target = orv::GetSpelledPath(target); // the catalog knows it by that
            if (auto trashed = m_dataManager.GetOriginalsController().PutAside(target); !trashed)
                return tl::unexpected(trashed.error());
        } else {
            target = orv::MakeUniqueName(target, u'_', [](const QString& one) { return !orv::FileExists(one); });
        }
    }
    m_dataManager.EntryRenamed(entry, target);
    return target;
}

orv::Result<QString> CScanStore::StorePage(const orv::CDIBPtr& page)
{
    return Store([&](const QString& path) -> orv::Result<> {
        orv::ImageSaver saver;
        saver.SetExisting(orv::ImageSaver::Existing::Fail);
        saver.SetOptions(m_target.options);
        const bool isWritten = saver.Open(m_target.format, path) == orv::PlugInOk
            && saver.WritePage({.pixels = page}) == orv::PlugInOk && saver.Close() == orv::PlugInOk;
        return isWritten ? orv::Result<>() : Explain(saver);
    });
}

orv::Result<QString> CScanStore::StoreTogether(const QStringList& pages, const orv::PlugInProgress& progress)
{
    return Store([&](const QString& path) -> orv::Result<> {
        orv::ImageSaver saver;
        saver.SetExisting(orv::ImageSaver::Existing::Fail);
        saver.SetOptions(m_target.options);
        if (saver.Open(m_target.format, path) != orv::PlugInOk)
            return Explain(saver);
        for (qsizetype i = 0; i < pages.size(); ++i) {
            if (progress && !progress(int(i), int(pages.size())))
                return orv::Failure("cancelled", ECANCELED);
            const auto image = orv::OpenImageShared(pages[i]);
            if (saver.WriteImagePage(*image) != orv::PlugInOk)
                return Explain(saver);
        }
        return saver.Close() == orv::PlugInOk ? orv::Result<>() : Explain(saver);
    });
}
