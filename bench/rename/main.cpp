// bench-rename PICTURE [COUNT]: renames copies of a JPEG file by the date taken, beside exiftool. The picture must have
// such a date; each copy gets another one.
#include "bench/BatchBench.h"
#include "Common/Catalog/Browse/CDataManager.h"
#include "Common/Metadata/Fields.h"
#include "Products/Mirell/BatchRename/CBatchFileRenameController.h"

#include <QDir>
#include <QElapsedTimer>
#include <QGuiApplication>
#include <QProcess>
#include <QRegularExpression>
#include <QTemporaryDir>

#include <fmt/format.h>

using namespace Qt::StringLiterals;

namespace {

bool MakeCopies(const QString& picture, const QString& folder, int count)
{
    QFile source(picture);
    if (!source.open(QIODevice::ReadOnly))
        return false;
    const QByteArray bytes = source.readAll();
    static const QRegularExpression s_date(u"\\d{4}:\\d\\d:\\d\\d \\d\\d:\\d\\d:\\d\\d"_s);
    const QString date = s_date.match(QString::fromLatin1(bytes)).captured();
    for (int i = 0; i < count; ++i) {
        const QString other
            = QDateTime(QDate(2024, 1, 1), QTime(8, 0)).addSecs(i * 61).toString(u"yyyy:MM:dd HH:mm:ss"_s);
        QFile copy(u"%1/IMG_%2.jpg"_s.arg(folder).arg(i, 5, 10, QChar(u'0')));
        if (date.isEmpty() || !copy.open(QIODevice::WriteOnly)
            || copy.write(QByteArray(bytes).replace(date.toLatin1(), other.toLatin1())) != bytes.size())
            return false;
    }
    return true;
}

double Measure(const std::function<void()>& work)
{
    QElapsedTimer time;
    time.start();
    work();
    return double(time.nsecsElapsed()) / 1e9;
}

} // namespace

int main(int argc, char** argv)
{
    qputenv("QT_QPA_PLATFORM", "offscreen");
    const QGuiApplication application(argc, argv);
    const QStringList arguments = application.arguments();
    const int count = arguments.value(2, u"2000"_s).toInt();
    const QTemporaryDir ours, theirs, home;
    if (!MakeCopies(arguments.value(1), ours.path(), count) || !MakeCopies(arguments.value(1), theirs.path(), count)) {
        fmt::print("bench-rename PICTURE [COUNT]: a JPEG file with the date when it was taken\n");
        return 1;
    }
    CDataManager data({home.path() + u"/catalog"_s});
    data.ConnectCatalog();
    CDirRefTable pictures;
    for (const QString& name : QDir(ours.path()).entryList(QDir::Files))
        pictures.Add(data.GetEntryForPath(ours.filePath(name)));
    for (const DirEntryRefCountPtr& picture :
        pictures) { // rated, and known to the catalog as after a look at the folder
        picture->GetExifDate(LoadMode::FileAndStore);
        picture->SetRating(3);
    }

    PlaceholderStyle style;
    style.dates = {u"yyyy-MM-dd"_s, u"HH-mm-ss"_s};
    CBatchFileRenameParams params;
    params.GetTemplate().pattern = GetFieldPlaceholder(MDSF_EXIF_DATETIMEORIGINAL);
    Silent host;
    size_t done = 0;
    const double own = Measure([&] {
        done = size_t(
            CBatchFileRenameController(pictures, style).Run(data, params, host).Count(BatchLogLine::Result::Done));
    });
    const double peer = Measure([&] {
        QProcess::execute(u"exiftool"_s,
            {u"-q"_s, u"-d"_s, u"%Y-%m-%d %H-%M-%S%%-c.%%e"_s, u"-FileName<DateTimeOriginal"_s, theirs.path()});
    });
    fmt::print("{} of {} renamed with their records in {:.2f} s   exiftool {:.2f} s   {:.2f} x\n", done, count, own,
        peer, own / peer);
    return done == size_t(count) ? 0 : 1;
}
