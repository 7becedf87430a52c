#include "Common/UIControls/Wallpaper/SetDesktopWallpaper.h"

#include "Common/Platform/CFileReplacement.h"
#include "Common/Platform/FileName.h"
#include "Common/Platform/KnownFolders.h"
#include "Common/Platform/Wallpaper.h"
#include "Common/PlugIns/PlugIn.h"
#include "Common/Settings/COptions.h"
#include "Common/ThemeLib/Controls/CMirellMarqueeProgressDialog.h"
#include "Common/ThemeLib/MirellMessageBox.h"
#include "Common/Utils/PathUtils.h"
#include "Common/Utils/RegKey.h"
#include "Common/Utils/ResourceLibrary.h"

#include <QBuffer>
#include <QDateTime>
#include <QGuiApplication>
#include <QScreen>

#include <cerrno>

using namespace orv;
using namespace Qt::StringLiterals;

namespace {

constexpr auto Previous = "PrevWallpaper"_L1;   // what the desktop said before we changed it
constexpr auto Own = "OwnWallpaper"_L1;         // and afterwards
constexpr auto Folder = "/Mirell/Wallpaper"_L1; // in ours for data

RegKey Settings()
{
    return {RegRoot::User, QString::fromUtf16(ApplicationKeyPath)};
}

QSize GetScreenPixels()
{
    const QScreen* const screen = QGuiApplication::primaryScreen();
    return (QSizeF(screen->size()) * screen->devicePixelRatio()).toSize();
}

// Under a new name each time: some desktops look only at that.
Result<QString> Save(const QImage& picture)
{
    const QString folder = LocalDataPath(u"Orv Systems"_s) + Folder;
    if (const auto made = CreateFolders(folder); !made)
        return tl::unexpected(made.error());
    QByteArray bytes;
    QBuffer buffer(&bytes);
    if (!buffer.open(QIODevice::WriteOnly) || !picture.save(&buffer, "PNG"))
        return Failure("no memory", ENOMEM);
    const QString path
        = folder + u'/' + Str(3700, "MirellDesk wallpaper %1.png").arg(QDateTime::currentMSecsSinceEpoch());
    if (const auto written = ReplaceFile(path, bytes); !written)
        return tl::unexpected(written.error());
    return path;
}

void DeleteOthers(const QString& path)
{
    const QString folder = GetParentPath(path), name = GetFileNamePart(path);
    CFolderReader files(folder);
    QStringList old;
    while (files.Next())
        if (files.Name() != name)
            old << files.Name();
    for (const QString& each : old)
        static_cast<void>(DeleteFile(folder + u'/' + each));
}

QString Describe(const Error& error)
{
    return error.code == ENOTSUP
        ? Str(229000, "This desktop doesn't let programs change its wallpaper. Choose it in the desktop's settings.")
        : Str(229001, "The desktop didn't take the wallpaper.");
}

bool Tell(QWidget* owner, const QString& failure)
{
    if (!failure.isEmpty())
        MirellMessageBox(
            owner, failure, MessageButtons::Ok, MessageIcon::Warning, {.title = Str(3701, "Desktop wallpaper")});
    return failure.isEmpty();
}

// Answers what went wrong; empty when nothing did, or when the person cancelled.
QString Set(const WallpaperOrder& order, QSize screen, MP_Callbacks& window)
{
    const auto goesOn = [&window] { return !window.IsCancelled(); };
    const auto picture = MakeWallpaperPicture(order, screen, [&](int done, int total) {
        window.SetPos(done, total);
        return goesOn();
    });
    if (!goesOn())
        return {};
    if (!picture)
        return Str(229002, "“%1” can't be read: %2")
            .arg(ToDisplayName(GetFileNamePart(order.path)), QString::fromStdString(picture.error().message));
    window.SetText(Str(3704, "Saving the wallpaper…"));
    const auto path = Save(*picture);
    if (!path)
        return Str(3706, "The wallpaper couldn't be saved. Check that");

    window.SetText(Str(3705, "Setting the wallpaper…"));
    const RegKey settings = Settings();
    const QString before = ReadWallpaper();
    const auto done = SetWallpaper(*path, goesOn);
    if (!done) {
        // It may have taken some of its settings, and would go on showing a file that goes.
        if (done.error().code == EIO && !before.isEmpty())
            static_cast<void>(RestoreWallpaper(before));
        static_cast<void>(DeleteFile(*path));
        return done.error().code == ECANCELED ? QString() : Describe(done.error());
    }
    // One of ours stays ours when people let the desktop show it in another way. Its file goes now.
    if (!before.isEmpty() && before != settings.GetString(Own, {}) && !before.contains(Folder))
        settings.SetString(Previous, before);
    settings.SetString(Own, ReadWallpaper());
    DeleteOthers(*path);
    return {};
}

} // namespace

bool SetDesktopWallpaper(QWidget* owner, const WallpaperOrder& order)
{
    QString failure;
    const auto outcome = CMirellMarqueeProgressDialog::Run(owner,
        {.title = Str(3701, "Desktop wallpaper"),
            .text = Str(3702, "Opening “%1”…").arg(ToDisplayName(GetFileNamePart(order.path))),
            .work = [&, screen = GetScreenPixels()](MP_Callbacks& window) {
                failure = Set(order, screen, window);
                return true;
            }});
    return Tell(owner, failure) && outcome == ORV_ProgressMarqueeResult::Succeeded;
}

bool RestoreDesktopWallpaper(QWidget* owner)
{
    QString failure;
    const auto outcome = CMirellMarqueeProgressDialog::Run(owner,
        {.title = Str(3701, "Desktop wallpaper"),
            .text = Str(3705, "Setting the wallpaper…"),
            .work =
                [&](MP_Callbacks&) {
                    const QString saved = Settings().GetString(Previous, {});
                    if (saved.isEmpty())
                        failure = Str(229003, "There is no earlier wallpaper to bring back.");
                    else if (const auto done = RestoreWallpaper(saved); !done)
                        failure = Describe(done.error());
                    return true;
                },
            .canCancel = false});
    return Tell(owner, failure) && outcome == ORV_ProgressMarqueeResult::Succeeded;
}
