#include "Common/UIControls/Presets/LUTFileDialogs.h"

#include "Common/Platform/FileName.h"
#include "Common/Platform/Files.h"
#include "Common/ThemeLib/Controls/CMirellMarqueeProgressDialog.h"
#include "Common/ThemeLib/FileDialogs.h"
#include "Common/ThemeLib/MirellMessageBox.h"
#include "Common/Utils/PathUtils.h"
#include "Common/Utils/ResourceLibrary.h"

using namespace orv;
using namespace Qt::StringLiterals;

namespace {

void RunWithProgress(
    QWidget* owner, const QString& title, const QString& path, const std::function<void(const Progress&)>& work)
{
    CMirellMarqueeProgressDialog::Run(
        owner, {.title = title, .text = ToDisplayName(path), .work = [&](MP_Callbacks& dialog) {
                    work([&](int done, int total) {
                        dialog.SetPos(done, total);
                        return !dialog.IsCancelled();
                    });
                    return true;
                }});
}

// "Film 1.2" has no extension yet.
QString WithExtension(const QString& path, const QString& extension)
{
    return PathHasExtension(path, u"cube"_s) || PathHasExtension(path, u"3dl"_s) ? ReplaceFileExtension(path, extension)
                                                                                 : AppendExtension(path, extension);
}

// Empty when the person gives up.
QString AskForFreePath(QWidget* owner, QString path, const QString& extension, const QString& kind)
{
    while (FileExists(path)
        && MirellMessageBox(owner,
               Str(45436, "“%1” already exists. Replace it?").arg(ToDisplayName(GetFileNamePart(path))),
               MessageButtons::OkCancel, MessageIcon::Question,
               {.action = Str(123414, "Replace"), .defaultAnswer = MessageAnswer::Cancel})
            != MessageAnswer::Ok) {
        const QString chosen = BrowseForNewFile(owner,
            {.title = kind, .kinds = u"%1 (*.%2)"_s.arg(kind, extension), .path = path, .isReplacedLater = true});
        if (chosen.isEmpty())
            return {};
        path = WithExtension(chosen, extension);
    }
    return path;
}

} // namespace

std::shared_ptr<const ColorLUT> LoadLUTFile(QWidget* owner, const QString& path, bool* removeFromList)
{
    Result<ColorLUT> table = Failure("not begun", LUTFileFailed);
    RunWithProgress(owner, Str(45149, "Loading the LUT…"), path,
        [&](const Progress& progress) { table = ReadLUTFile(path, progress); });
    if (table)
        return std::make_shared<ColorLUT>(std::move(*table));
    if (table.error().code == LUTCancelled)
        return nullptr;
    const QString text = table.error().code == LUTFileFailed ? Str(8892, "The LUT file “%1” can't be read.")
                                                             : Str(127016, "“%1” isn't a LUT that can be used.");
    MessageAnswer ticked = removeFromList && *removeFromList ? MessageAnswer::Ok : MessageAnswer::None;
    MirellMessageBox(owner, text.arg(ToDisplayName(path)), MessageButtons::Ok, MessageIcon::Warning,
        {.checkText = Str(8893, "Remove this file from the list"), .remembered = removeFromList ? &ticked : nullptr});
    if (removeFromList)
        *removeFromList = ticked != MessageAnswer::None;
    return nullptr;
}

QStringList ExportLUTFiles(
    QWidget* owner, const QString& path, LUTFormats formats, const ColorLUT& table, const QString& note)
{
    QStringList written;
    for (const bool cube : {false, true}) {
        if (!(cube ? formats.asCube : formats.as3dl))
            continue;
        const QString extension = cube ? u"cube"_s : u"3dl"_s;
        const QString target = AskForFreePath(owner, WithExtension(path, extension), extension,
            cube ? Str(45153, "Cube LUT files") : Str(45154, "3DL LUT files"));
        if (target.isEmpty())
            break;
        Result<> done = Failure("not begun", LUTFileFailed);
        RunWithProgress(owner, Str(127017, "Saving the LUT…"), target, [&](const Progress& progress) {
            done = (cube ? WriteCubeLUT : Write3dlLUT)(target, table, note, progress);
        });
        if (done)
            written << target;
        else if (done.error().code == LUTCancelled)
            break;
        else
            MirellMessageBox(owner, Str(8897, "The LUT file couldn't be saved."));
    }
    return written;
}
