#include "Common/Platform/KnownFolders.h"

#include "Common/Platform/FileName.h"
#include "Common/Platform/Files.h"

#include <QStandardPaths>

#include <sys/stat.h>
#include <unistd.h>

#include <climits>

using namespace Qt::StringLiterals;

namespace orv {

namespace {

QString HomeFolder()
{
    const char* home = getenv("HOME");
    return home && *home == '/' ? FromFileBytes(home) : u"/tmp"_s;
}

QString XdgFolder(const char* variable, const QString& belowHome)
{
    const char* folder = getenv(variable);
    return folder && *folder == '/' ? FromFileBytes(folder) : HomeFolder() + u'/' + belowHome;
}

QString UserFolder(QStandardPaths::StandardLocation location)
{
    return FromFileBytes(QFile::encodeName(QStandardPaths::writableLocation(location)).toStdString());
}

QString Find(KnownFolder folder)
{
    switch (folder) {
    case KnownFolder::Home:
        return HomeFolder();
    case KnownFolder::LocalData:
        return XdgFolder("XDG_DATA_HOME", u".local/share"_s);
    case KnownFolder::Settings:
        return XdgFolder("XDG_CONFIG_HOME", u".config"_s) + u"/Orv Systems"_s;
    case KnownFolder::State:
        return XdgFolder("XDG_STATE_HOME", u".local/state"_s) + u"/Orv Systems"_s;
    case KnownFolder::Cache:
        return XdgFolder("XDG_CACHE_HOME", u".cache"_s) + u"/Orv Systems"_s;
    case KnownFolder::Temporary:
        return Find(KnownFolder::Cache) + u"/Temporary"_s; // not /tmp, which all users and homes share
    case KnownFolder::Desktop:
        return UserFolder(QStandardPaths::DesktopLocation);
    case KnownFolder::Documents:
        return UserFolder(QStandardPaths::DocumentsLocation);
    case KnownFolder::Pictures:
        return UserFolder(QStandardPaths::PicturesLocation);
    case KnownFolder::Videos:
        return UserFolder(QStandardPaths::MoviesLocation);
    case KnownFolder::Music:
        return UserFolder(QStandardPaths::MusicLocation);
    case KnownFolder::Downloads:
        return UserFolder(QStandardPaths::DownloadLocation);
    case KnownFolder::DesktopSettings:
        return XdgFolder("XDG_CONFIG_HOME", u".config"_s);
    }
    return {};
}

} // namespace

QString GetKnownFolder(KnownFolder folder)
{
    const QString path = Find(folder);
    if (folder <= KnownFolder::Temporary) {
        QStringList created;
        [[maybe_unused]] const Result<> made = CreateFolders(path, &created); // whoever writes there learns why not
        if (!created.isEmpty() && folder != KnownFolder::LocalData)
            chmod(ToFileBytes(path).c_str(), 0700); // settings hold names of folders, and passwords of accounts
    }
    return path;
}

QString LocalDataPath(const QString& below)
{
    return Find(KnownFolder::LocalData) + u'/' + below;
}

QString GetExecutablePath()
{
    static const QString path = [] {
        char bytes[PATH_MAX];
        const ssize_t length = readlink("/proc/self/exe", bytes, sizeof bytes);
        return FromFileBytes({bytes, static_cast<size_t>(std::max<ssize_t>(length, 0))});
    }();
    return path;
}

QString GetProgramFolder()
{
    const QString path = GetExecutablePath();
    return path.left(path.lastIndexOf(u'/'));
}

} // namespace orv
