#include "Products/Mirell/FileOperations/ShellOpenFile.h"

#include "Common/Platform/CFileToTempFileManager.h"
#include "Common/Platform/Files.h"
#include "Common/Platform/Programs.h"
#include "Common/Utils/ItemId.h"
#include "Common/Utils/PathUtils.h"
#include "Common/Utils/ResourceLibrary.h"

#include <QDBusConnection>
#include <QDBusMessage>
#include <QDBusUnixFileDescriptor>
#include <QMimeDatabase>
#include <QProcess>

using namespace Qt::StringLiterals;

namespace {

// The opener ends without a word when there is none.
bool HasProgram(const QMimeType& type)
{
    for (const QString& name : QStringList{type.name()} + type.allAncestors()) {
        QProcess query;
        query.start(u"xdg-mime"_s, {u"query"_s, u"default"_s, name});
        if (!query.waitForFinished(5000) || !query.readAllStandardOutput().trimmed().isEmpty())
            return true; // or nobody knows: it is worth a try
    }
    return false;
}

bool AskDesktopForProgram(const QFile& file)
{
    QDBusMessage call = QDBusMessage::createMethodCall(u"org.freedesktop.portal.Desktop"_s,
        u"/org/freedesktop/portal/desktop"_s, u"org.freedesktop.portal.OpenURI"_s, u"OpenFile"_s);
    call << QString() << QVariant::fromValue(QDBusUnixFileDescriptor(file.handle())) << QVariantMap{{u"ask"_s, true}};
    constexpr int patienceMs = 3000;
    return QDBusConnection::sessionBus().call(call, QDBus::Block, patienceMs).type() == QDBusMessage::ReplyMessage;
}

} // namespace

bool ShellOpenFileWith(const QString& path)
{
    const auto info = orv::GetFileInfo(path);
    if (!info || info->kind != orv::FileKind::File)
        return false;
    const auto file = orv::OpenFile(path);
    return file && AskDesktopForProgram(**file);
}

bool ShowInFileManager(const QStringList& paths)
{
    QStringList addresses;
    for (const QString& path : paths)
        addresses << QString::fromLatin1(orv::ItemId::FromPath(path).Url());
    QDBusMessage call = QDBusMessage::createMethodCall(u"org.freedesktop.FileManager1"_s,
        u"/org/freedesktop/FileManager1"_s, u"org.freedesktop.FileManager1"_s, u"ShowItems"_s);
    call << addresses << QString();
    return QDBusConnection::sessionBus().call(call).type() == QDBusMessage::ReplyMessage
        || (HasProgram(QMimeDatabase().mimeTypeForName(u"inode/directory"_s))
            && orv::OpenWithUserProgram(orv::GetParentPath(paths.front())));
}

bool ShellOpenFile(const QString& wanted)
{
    const auto info = orv::GetFileInfo(wanted);
    if (!info || info->kind != orv::FileKind::File) // reading a pipe would never end
        return false;
    const auto path = orv::CFileToTempFileManager::Get().GetFile(wanted);
    if (!path)
        return false;
    const auto file = orv::OpenFile(*path);
    if (!file)
        return false;
    return HasProgram(QMimeDatabase().mimeTypeForFileNameAndData(*path, file->get()))
        ? orv::OpenWithUserProgram(*path).has_value()
        : AskDesktopForProgram(**file);
}
