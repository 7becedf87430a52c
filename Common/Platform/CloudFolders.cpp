#include "Common/Platform/CloudFolders.h"

#include "Common/Platform/FileName.h"
#include "Common/Platform/Files.h"
#include "Common/Platform/KnownFolders.h"

#include <QJsonDocument>
#include <QJsonObject>
#include <QRegularExpression>

#include <algorithm>

using namespace Qt::StringLiterals;

namespace orv {

namespace {

constexpr qint64 LargestSettings = 1 << 20;

QString AtHome(const QString& path)
{
    return GetKnownFolder(KnownFolder::Home) + path;
}

void Add(std::vector<CloudFolder>& folders, const QString& name, const QString& path)
{
    if (path.startsWith(u'/') && IsFolder(path)
        && std::ranges::find(folders, path, &CloudFolder::path) == folders.end())
        folders.push_back({name, path});
}

void AddDropbox(std::vector<CloudFolder>& folders)
{
    const auto settings = ReadWholeFile(AtHome(u"/.dropbox/info.json"_s), LargestSettings);
    const QJsonObject accounts = QJsonDocument::fromJson(settings.value_or(QByteArray())).object();
    for (const auto& [account, name] : {std::pair(u"personal"_s, u"Dropbox"_s), {u"business"_s, u"Dropbox Business"_s}})
        Add(folders, name, FromFileBytes(accounts[account][u"path"].toString().toUtf8().toStdString()));
}

// Each account has a settings folder of its own, whose name begins alike.
void AddOneDrive(std::vector<CloudFolder>& folders)
{
    static const QRegularExpression s_folder(
        uR"x(^\s*sync_dir\s*=\s*"([^"]+)")x"_s, QRegularExpression::MultilineOption);
    const QString all = GetKnownFolder(KnownFolder::DesktopSettings);
    for (CFolderReader reader(all); reader.Next();) {
        if (!reader.Name().startsWith(u"onedrive"_s) || reader.Kind() != FileKind::Folder)
            continue;
        const auto settings = ReadWholeFile(all + u'/' + reader.Name() + u"/config"_s, LargestSettings);
        const auto found = s_folder.match(QString::fromUtf8(settings.value_or(QByteArray())));
        QString path = found.hasMatch() ? found.captured(1) : u"~/OneDrive"_s;
        if (path.startsWith(u"~/"_s))
            path = AtHome(path.mid(1));
        Add(folders, u"OneDrive"_s, FromFileBytes(path.toUtf8().toStdString()));
    }
}

} // namespace

std::vector<CloudFolder> FindCloudFolders()
{
    std::vector<CloudFolder> folders;
    AddDropbox(folders);
    AddOneDrive(folders);
    return folders;
}

} // namespace orv
