#include "Products/Mirell/Controls/FileMimeData.h"

#include "Common/PImage/CPictureMimeData.h"
#include "Common/Platform/CFileToTempFileManager.h"
#include "Common/Platform/ContainedFiles.h"
#include "Common/Platform/FileName.h"
#include "Common/Utils/PathUtils.h"

#include <QClipboard>
#include <QElapsedTimer>
#include <QGuiApplication>
#include <QMimeData>
#include <QPointer>
#include <QSysInfo>

#include <future>
#include <stop_token>

using namespace Qt::StringLiterals;

namespace {

// The marks that file managers read to tell cut files from copied ones.
constexpr char s_kdeCut[] = "application/x-kde-cutselection";
constexpr char s_gnomeCopied[] = "x-special/gnome-copied-files";

constexpr QLatin1StringView s_utf8("text/plain;charset=utf-8");

// Lets go of the entries: the clipboard outlives the catalog.
QStringList ListPaths(CDirRefTable entries)
{
    QStringList paths;
    for (const auto& entry : entries)
        paths.append(entry->GetPath());
    return paths;
}

// Whoever asks for them waits: a few pictures, and no film.
bool WouldTakeLong(const QStringList& paths)
{
    constexpr uint64_t mostThroughCable = 64 << 20;
    uint64_t bytes = 0;
    for (const QString& path : paths)
        if (orv::IsBelowFolder(path, orv::GetCamerasFolder()))
            if (const auto info = orv::GetFileInfo(path))
                bytes += info->size;
    return bytes > mostThroughCable;
}

// Other programs can't look into archives and cameras: they get copies of what lies in one. More than people drag out
// by hand would fill the disk for a copy that may be meant for us.
QStringList GiveOthersFiles(const std::shared_future<QStringList>& all, const std::stop_token& quit)
{
    constexpr qsizetype most = 200;
    QStringList paths = all.get();
    if (paths.size() <= most && !WouldTakeLong(paths))
        for (QString& path : paths)
            if (!quit.stop_requested())
                path = orv::CFileToTempFileManager::Get().GetFile(path).value_or(path);
    return paths;
}

// Each form is made when somebody asks for it: a hundred thousand files are copied without a pause.
class FileMimeData : public orv::CPictureMimeData {
public:
    FileMimeData(const CDirRefTable& entries, FileTransfer transfer)
        : m_paths(std::async(std::launch::async, ListPaths, entries))
        , m_pathsForOthers(std::async(std::launch::async, GiveOthersFiles, m_paths, m_quit.get_token()))
        , m_transfer(transfer)
    {
        m_age.start();
    }
    ~FileMimeData() override { m_quit.request_stop(); } // else the last future would wait for all copies

    [[nodiscard]] const QStringList& Paths() const { return m_paths.get(); }
    [[nodiscard]] FileTransfer Transfer() const { return m_transfer; }

    [[nodiscard]] QStringList formats() const override
    {
        // Without the third, Qt's plug-in for Wayland would ask for the text at once, and keep it.
        return QStringList{u"text/uri-list"_s, u"text/plain"_s, s_utf8, u"text/html"_s, QLatin1String(s_kdeCut),
                   QLatin1String(s_gnomeCopied)}
        + QMimeData::formats();
    }

protected:
    [[nodiscard]] QVariant retrieveData(const QString& format, QMetaType type) const override
    {
        if (format == u"text/uri-list")
            return Join("", "\r\n");
        if (format == u"text/plain" || format == s_utf8) {
            QStringList lines;
            for (const QString& path : PathsForOthers())
                lines.append(orv::ToDisplayName(path));
            return lines.join(u'\n');
        }
        if (format == u"text/html")
            return QString::fromLatin1(Join("<IMG src=\"", "\">"));
        if (format == QLatin1String(s_kdeCut))
            return QByteArray(m_transfer == FileTransfer::Move ? "1" : "0");
        if (format == QLatin1String(s_gnomeCopied))
            return QByteArray(m_transfer == FileTransfer::Move ? "cut" : "copy").append(Join("\n", ""));
        return CPictureMimeData::retrieveData(format, type);
    }

private:
    // Whoever asks for copies holds the window until they are made. Desktops ask at once, to remember what was copied:
    // nobody can paste it elsewhere that soon, so the names have to do.
    [[nodiscard]] const QStringList& PathsForOthers() const
    {
        const bool isToRemember = !m_age.hasExpired(500) && QGuiApplication::clipboard()->mimeData() == this;
        const bool hasCopies = m_pathsForOthers.wait_for(std::chrono::seconds(0)) == std::future_status::ready;
        return (isToRemember && !hasCopies ? m_paths : m_pathsForOthers).get();
    }
    [[nodiscard]] QByteArray Join(const char* before, const char* after) const
    {
        QByteArray all;
        for (const QString& path : PathsForOthers())
            all.append(before).append(ToUrl(path).toEncoded()).append(after);
        return all;
    }

    QElapsedTimer m_age;
    std::stop_source m_quit;
    const std::shared_future<QStringList> m_paths, m_pathsForOthers;
    const FileTransfer m_transfer;
};

} // namespace

QUrl ToUrl(const QString& path)
{
    const std::string bytes = orv::ToFileBytes(path);
    const QByteArray encoded = QByteArray::fromStdString(bytes).toPercentEncoding("/");
    return QUrl::fromEncoded("file://" + encoded, QUrl::StrictMode);
}

QString FromUrl(const QUrl& url)
{
    const QString host = url.host();
    const bool isHere = host.isEmpty() || host == u"localhost" || host == QSysInfo::machineHostName().toLower();
    if (!url.isLocalFile() || !isHere)
        return {};
    const QByteArray encoded = url.path(QUrl::FullyEncoded).toLatin1();
    return orv::FromFileBytes(QByteArray::fromPercentEncoding(encoded).toStdString());
}

std::unique_ptr<QMimeData> MakeFileMimeData(const CDirRefTable& entries, FileTransfer transfer)
{
    return std::make_unique<FileMimeData>(entries, transfer);
}

QStringList GetFilePaths(const QMimeData& data)
{
    if (const auto* own = dynamic_cast<const FileMimeData*>(&data))
        return own->Paths();
    QStringList paths;
    for (const QUrl& url : data.urls())
        if (const QString path = FromUrl(url); !path.isEmpty())
            paths.append(path);
    return paths;
}

FileTransfer GetFileTransfer(const QMimeData& data)
{
    if (const auto* own = dynamic_cast<const FileMimeData*>(&data)) // its texts may wait for copies
        return own->Transfer();
    const bool cut
        = data.data(QLatin1String(s_kdeCut)) == "1" || data.data(QLatin1String(s_gnomeCopied)).startsWith("cut");
    return cut ? FileTransfer::Move : FileTransfer::Copy;
}

// Empty: nobody has looked since the clipboard changed.
static std::optional<bool>& KnownOfClipboard()
{
    static std::optional<bool> s_isPasteable;
    static QPointer<QClipboard> s_watched;
    if (!s_watched) {
        s_watched = QGuiApplication::clipboard();
        QObject::connect(s_watched, &QClipboard::dataChanged, [] { s_isPasteable.reset(); });
    }
    return s_isPasteable;
}

void LookAtClipboard()
{
    if (std::optional<bool>& known = KnownOfClipboard(); !known) {
        const QMimeData* data = QGuiApplication::clipboard()->mimeData();
        known = data && (data->hasUrls() || orv::HasPicture(*data));
    }
}

bool ClipboardHasPasteableData()
{
    return KnownOfClipboard().value_or(true);
}
