#include "Products/Mirell/Online/Share/SendToSharingProgram.h"

#include "Common/Platform/DesktopPrograms.h"
#include "Common/Platform/FileName.h"
#include "Common/Platform/KnownFolders.h"
#include "Common/RImage/Image.h"
#include "Common/RImage/ImageSaver.h"
#include "Common/RImage/OutputPage.h"
#include "Common/ThemeLib/Controls/CMirellMarqueeProgressDialog.h"
#include "Common/ThemeLib/MirellMessageBox.h"
#include "Common/Utils/PathUtils.h"
#include "Common/Utils/RegKey.h"
#include "Common/Utils/ResourceLibrary.h"

#include <QDateTime>
#include <QDir>
#include <QTemporaryDir>

using namespace Qt::StringLiterals;
using orv::Str;

namespace {

const QString s_folderName = u"share-"_s;

const QString& GetProgram()
{
    static const QString program
        = orv::RegKey(orv::RegRoot::Machine, u"SOFTWARE\\Orv Systems"_s).GetString(u"SP"_s, {});
    return program;
}

bool CanSend(const DirEntryRefCountPtr& entry)
{
    return entry && !entry->IsFolder()
        && (entry->IsVideo() ? orv::GetExtension(entry->GetName()).toLower() == u"mp4"
                             : entry->IsImage() && !entry->IsAudio());
}

QString GetTemporaryFolder()
{
    return orv::GetKnownFolder(orv::KnownFolder::Temporary);
}

// The other program reads them for as long as it likes, but not for days.
void DeleteOldCopies()
{
    const QDateTime yesterday = QDateTime::currentDateTimeUtc().addDays(-1);
    for (const QFileInfo& folder : QDir(GetTemporaryFolder()).entryInfoList({s_folderName + u'*'}, QDir::Dirs))
        if (folder.lastModified() < yesterday)
            static_cast<void>(orv::DeleteFolderTree(folder.filePath()));
}

// False: it can't be read, or there is no room. What it has begun goes with the folder.
bool CopyInto(const QString& folder, const IDirEntry& entry, const orv::Progress& progress)
{
    const QString name = entry.GetName(), extension = orv::GetExtension(name).toLower();
    if (extension == u"jpg" || extension == u"jpeg" || extension == u"mp4")
        return bool(orv::CopyFile(entry.GetPath(), orv::MakeUniqueFileName(orv::PathCombine(folder, name))));
    const std::shared_ptr<orv::Image> image = entry.GetImage();
    const auto pixels = image ? MakeOutputPage(*image, {.progress = progress}) : orv::Failure("no picture", 0);
    const QString target = orv::MakeUniqueFileName(
        orv::PathCombine(folder, (extension.isEmpty() ? name : name.chopped(extension.size() + 1)) + u".jpg"_s));
    return pixels && SaveDIB(*pixels, orv::FormatId("JPG"), target, {}, orv::GetOutputMetadata(*image)) == 0;
}

} // namespace

bool HasSharingProgram()
{
    return !GetProgram().isEmpty();
}

bool CanSendToSharingProgram(const CDirRefTable& entries)
{
    return std::ranges::any_of(entries, &CanSend);
}

void SendToSharingProgram(QWidget* owner, const CDirRefTable& entries)
{
    const QString title = Str(47665, "Share");
    const auto tell = [&](const QString& text) {
        MirellMessageBox(owner, text, MessageButtons::Ok, MessageIcon::Warning, {.title = title});
    };
    QStringList failed;
    int sent = 0;
    orv::Result<> started;
    const auto result = CMirellMarqueeProgressDialog::Run(owner,
        {.title = title, .text = Str(47664, "Preparing the files for sharing…"), .work = [&](MP_Callbacks& progress) {
             const CDirRefTable files = entries.Filter([](const IDirEntry& entry) { return !entry.IsFolder(); });
             DeleteOldCopies();
             QTemporaryDir folder(GetTemporaryFolder() + u'/' + s_folderName + u"XXXXXX"_s);
             for (int i = 0; i < files.GetCount() && !progress.IsCancelled(); ++i) {
                 progress.SetPos(i, files.GetCount());
                 const auto goesOn = [&progress](int, int) { return !progress.IsCancelled(); };
                 if (CanSend(files[i]) && folder.isValid() && CopyInto(folder.path(), *files[i], goesOn))
                     ++sent;
                 else
                     failed << files[i]->GetDisplayName();
             }
             if (progress.IsCancelled() || sent == 0)
                 return true;
             started = orv::StartProgramWithFiles(
                 {title, {GetProgram(), u"/i"_s, u"/d"_s, u"/c"_s, u"/app"_s, QString(), u"/path"_s, u"%f"_s}},
                 {folder.path()});
             folder.setAutoRemove(!started); // the other program reads it
             return true;
         }});
    if (result != ORV_ProgressMarqueeResult::Succeeded)
        return;
    if (!started)
        return tell(Str(295206, "The sharing program “%1” can't be started.").arg(GetProgram()));
    constexpr qsizetype Most = 9;
    if (!failed.isEmpty())
        tell(Str(295207, "These files couldn't be shared:") + u"\n\n"_s
            + failed.first(std::min(Most, failed.size())).join(u'\n') + (failed.size() > Most ? u"\n…"_s : QString()));
}
