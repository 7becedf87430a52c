#include "Products/Mirell/DevelopFiles/SettingsFiles.h"

#include "Common/Catalog/Model/CImageProxyUtil.h"
#include "Common/Metadata/RelatedPaths.h"
#include "Common/PImage/Develop/Settings/DevelopText.h"
#include "Common/Platform/CFileReplacement.h"
#include "Common/Platform/Files.h"
#include "Common/ThemeLib/MirellMessageBox.h"
#include "Common/Utils/PathUtils.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/Background/CBackgroundEngine.h"
#include "Products/Mirell/Batch/BatchLauncher.h"
#include "Products/Mirell/Batch/Dialogs/RunBatchWithProgress.h"
#include "Products/Mirell/Batch/Pipeline/BatchJob.h"
#include "Products/Mirell/Chrome/CModeFrameWnd.h"
#include "Products/Mirell/DevelopFiles/GiveSettings.h"
#include "Products/Mirell/Shell/IBrowser.h"

#include <cerrno>

using namespace orv;
using namespace Qt::StringLiterals;

namespace {

QString GetSettingsPath(const DirEntryRefCountPtr& picture)
{
    return picture->GetPath() + u".rpp"_s;
}

auto Tell(const QString& sentence, const DirEntryRefCountPtr& picture, int code = EIO)
{
    return Failure(sentence.arg(picture->GetDisplayName()).toStdString(), code);
}

Result<> Read(const DirEntryRefCountPtr& picture, const Progress& progress)
{
    const QString path = GetSettingsPath(picture);
    if (!FileExists(path))
        return Tell(Str(11079, "%1: there is no settings file"), picture, ENOENT);
    const auto bytes = ReadWholeFile(path);
    const QString text = QString::fromUtf8(bytes.value_or(QByteArray())).trimmed();
    if (text.isEmpty())
        return Tell(Str(11078, "%1: the settings file is empty"), picture, EINVAL);
    if (CDevelopParams params; !DeserializeDevelopParams(text, params))
        return Tell(Str(301050, "%1: the settings file can't be read"), picture, EINVAL);
    auto stored = CImageProxyUtil::Store(picture,
        {.settings = text,
            .snapshots = GetUnmarkedSnapshots(*picture),
            .variant = Development::Variant::Later,
            .isAnnounced = picture->CanSave()},
        progress);
    if (auto* const engine = CBackgroundEngine::Instance(); engine && stored)
        engine->AddRIPGenerationTask(picture);
    return stored;
}

Result<> Write(const DirEntryRefCountPtr& picture)
{
    const QString text = CImageProxyUtil::GetSettings(*picture);
    if (text.isEmpty())
        return Tell(Str(11068, "%1: no develop settings"), picture, BatchSkips);
    const QString path = GetSettingsPath(picture);
    if (ReadWholeFile(path).value_or(QByteArray()) == text.toUtf8())
        return {};
    CFileReplacement file(path);
    if (FileExists(path)) // it may hold what another computer has sent
        file.BeforeRename([&path] { return KeepInTrash(path); });
    auto written = file.Open();
    if (written)
        written = file.Write(text.toUtf8());
    if (written)
        written = file.Commit();
    return written ? Result<>() : Tell(Str(11069, "%1: the settings file couldn't be written"), picture);
}

// Every picture has its line, and the last one counts them.
void Report(const BatchCall& call, BatchReport report, const QString& title, const QString& done, const QString& total)
{
    for (const DirEntryRefCountPtr& picture : report.changes.changed)
        report.log.push_back({BatchLogLine::Result::Done, picture->GetPath(), title,
            done.arg(picture->GetDisplayName(), GetFileNamePart(GetSettingsPath(picture)))});
    const int count = report.changes.changed.GetCount();
    if (!report.log.empty())
        report.log.push_back({BatchLogLine::Result::Notice, {}, title, total.arg(count).arg(call.pictures.GetCount())});
    ShowBatchLog(call.browser.GetFrameWnd(), report, title);
}

} // namespace

void ReadSettingsFiles(const BatchCall& call)
{
    const QString title = Str(11074, "Import develop settings");
    const CDirRefTable cameraFiles = call.pictures.Filter([](const IDirEntry& picture) { return !picture.CanSave(); });
    if (cameraFiles.IsEmpty())
        return void(MirellMessageBox(call.browser.GetFrameWnd(),
            Str(301051,
                "Only camera files take their settings from files. Copy and paste settings to give them to other "
                "pictures."),
            MessageButtons::Ok, MessageIcon::Information, {.title = title}));
    const BatchReport report = ChangeSettings(call.browser.GetFrameWnd(), {title, cameraFiles, Read});
    call.changes = report.changes;
    Report(call, report, title, Str(11076, "%1: imported from %2"), Str(11075, "Imported: %1 of %2"));
}

void WriteSettingsFiles(const BatchCall& call)
{
    const QString title = Str(11073, "Export develop settings");
    const BatchReport report = ChangeSettings(
        call.browser.GetFrameWnd(), {title, call.pictures, [](const auto& picture, auto&) { return Write(picture); }});
    Report(call, report, title, Str(11071, "%1: exported to %2"), Str(11072, "Exported: %1 of %2"));
}
