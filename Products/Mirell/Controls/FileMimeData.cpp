#include "Products/Mirell/Controls/FileMimeData.h"

#include "Common/Platform/FileName.h"

#include <QMimeData>

namespace {

// The marks that file managers read to tell cut files from copied ones.
constexpr char s_kdeCut[] = "application/x-kde-cutselection";
constexpr char s_gnomeCopied[] = "x-special/gnome-copied-files";

} // namespace

QUrl ToUrl(const QString& path)
{
    const std::string bytes = orv::ToFileBytes(path);
    const QByteArray encoded = QByteArray::fromStdString(bytes).toPercentEncoding("/");
    return QUrl::fromEncoded("file://" + encoded, QUrl::StrictMode);
}

QString FromUrl(const QUrl& url)
{
    if (!url.isLocalFile() || !url.host().isEmpty())
        return {};
    const QByteArray encoded = url.toEncoded(QUrl::FullyEncoded | QUrl::RemoveScheme | QUrl::RemoveAuthority);
    return orv::FromFileBytes(QByteArray::fromPercentEncoding(encoded).toStdString());
}

std::unique_ptr<QMimeData> MakeFileMimeData(const CDirRefTable& entries, FileTransfer transfer)
{
    QList<QUrl> urls;
    QByteArray gnome = transfer == FileTransfer::Move ? "cut" : "copy";
    for (const auto& entry : entries) {
        urls.append(ToUrl(entry->GetPath()));
        gnome += '\n' + urls.last().toEncoded();
    }
    auto data = std::make_unique<QMimeData>();
    data->setUrls(urls);
    data->setData(QLatin1String(s_kdeCut), transfer == FileTransfer::Move ? "1" : "0");
    data->setData(QLatin1String(s_gnomeCopied), gnome);
    return data;
}

QStringList GetFilePaths(const QMimeData& data)
{
    QStringList paths;
    for (const QUrl& url : data.urls())
        if (const QString path = FromUrl(url); !path.isEmpty())
            paths.append(path);
    return paths;
}

FileTransfer GetFileTransfer(const QMimeData& data)
{
    const bool cut
        = data.data(QLatin1String(s_kdeCut)) == "1" || data.data(QLatin1String(s_gnomeCopied)).startsWith("cut");
    return cut ? FileTransfer::Move : FileTransfer::Copy;
}
