// bench-metadata FOLDER [COUNT]: reads and changes the metadata of JPEG files, beside exiv2 and exiftool.
//
// The files are copied first, each until there are COUNT (1,000). One thread, one process for all files; the best of
// three runs each.
#include "Common/Metadata/CFieldChanges.h"
#include "Common/Metadata/FieldValues.h"
#include "Common/Metadata/FileMetadata.h"
#include "Common/PlugIns/MakerNoteModule.h"
#include "Common/Utils/ResourceLibrary.h"

#include <QCoreApplication>
#include <QDir>
#include <QElapsedTimer>
#include <QProcess>
#include <QTemporaryDir>

#include <fmt/format.h>

#include <functional>

using namespace Qt::StringLiterals;

namespace {

double Measure(const std::function<void()>& work)
{
    double best = 1e9;
    for (int run = 0; run < 3; ++run) {
        QElapsedTimer time;
        time.start();
        work();
        best = std::min(best, static_cast<double>(time.nsecsElapsed()) / 1e6);
    }
    return best;
}

double MeasureProgram(const QString& program, const QStringList& arguments)
{
    return Measure([&] {
        QProcess process;
        process.setStandardOutputFile(QProcess::nullDevice());
        process.setStandardErrorFile(QProcess::nullDevice());
        process.start(program, arguments);
        process.waitForFinished(-1);
    });
}

void Print(const char* what, double ours, const char* peer, double theirs, double goal)
{
    fmt::print("{:34} {:8.1f} ms   {:16} {:9.1f} ms   {:6.2f} times faster (goal {})\n", what, ours, peer, theirs,
        theirs / ours, goal);
}

QStringList CopyFiles(const QDir& from, const QDir& to, int count)
{
    const QStringList names = from.entryList({u"*.jpg"_s, u"*.JPG"_s, u"*.jpeg"_s}, QDir::Files);
    QStringList files;
    for (int i = 0; i < count && !names.isEmpty(); ++i) {
        files += to.filePath(u"%1.jpg"_s.arg(i, 6, 10, QChar(u'0')));
        QFile::copy(from.filePath(names[i % names.size()]), files.last());
        QFile::setPermissions(files.last(), QFile::ReadOwner | QFile::WriteOwner);
    }
    return files;
}

void ReadAll(const QStringList& files)
{
    for (const QString& file : files)
        if (const auto list = ReadFileMetadata(file))
            (void)ReadFieldValues((*list)->Split(), **list);
}

void WriteAll(const QStringList& files, const QString& text)
{
    CFieldChanges changes;
    changes.Add(MetadataValue(&CMetadataFieldDefn::GetBuiltIn(MDSF_EXIF_IMAGEDESCRIPTION), text));
    for (const QString& file : files)
        (void)WriteFieldChanges(file, changes);
}

} // namespace

int main(int argc, char** argv)
{
    const QCoreApplication application(argc, argv);
    orv::ResourceLibrary::Load();
    const QTemporaryDir folder(argc > 3 ? QString::fromLocal8Bit(argv[3]) : QString());
    const QStringList files = CopyFiles(
        QDir(argc > 1 ? QString::fromLocal8Bit(argv[1]) : u"."_s), folder.path(), argc > 2 ? std::atoi(argv[2]) : 1000);
    if (files.isEmpty()) {
        fmt::print(stderr, "bench-metadata FOLDER [COUNT]\n");
        return 2;
    }

    const double exiv2 = MeasureProgram(u"exiv2"_s, QStringList{u"-q"_s, u"-pa"_s} + files);
    const double exiftool = MeasureProgram(u"exiftool"_s, QStringList{u"-fast2"_s} + files);
    Print("summary of a list", Measure([&] {
        for (const QString& file : files)
            (void)ReadPictureSummary(file);
    }),
        "exiv2 -q -pa", exiv2, 10);
    Print("all fields, no maker note", Measure([&] { ReadAll(files); }), "exiv2 -q -pa", exiv2, 10);
    orv::UseMakerNoteModule();
    const double withNotes = Measure([&] { ReadAll(files); });
    Print("all fields with maker note", withNotes, "exiv2 -q -pa", exiv2, 2);
    Print("", withNotes, "exiftool -fast2", exiftool, 15);

    const double written = Measure([&files, round = 0]() mutable { WriteAll(files, QString::number(++round)); });
    Print("one tag changed", written, "exiv2 -M",
        MeasureProgram(u"exiv2"_s, QStringList{u"-Mset Exif.Image.ImageDescription text"_s} + files), 1);
    return 0;
}
