// bench-properties FOLDER [COUNT]: the properties pane with many pictures, in a catalog that knows them.
//
// The JPEG files of the folder are copied until there are COUNT (1,000). Goals: one picture's values within 50 ms, the
// merged values of 1,000 within 300 ms, a description written into all of them no slower than exiv2.
#include "Common/Catalog/Browse/CBrowseAndScanManager.h"
#include "Common/Catalog/Browse/CDataManager.h"
#include "Common/ThemeLib/Theme.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/Properties/CMetadataWriter.h"
#include "Products/Mirell/Properties/CPropsMainDlg.h"
#include "Products/Mirell/Properties/CPropsMetadataView.h"
#include "Products/Mirell/Properties/MergedValues.h"

#include <QApplication>
#include <QDir>
#include <QElapsedTimer>
#include <QProcess>
#include <QTemporaryDir>

#include <fmt/format.h>

using namespace Qt::StringLiterals;

namespace {

QStringList CopyFiles(const QDir& from, const QDir& to, int count)
{
    const QStringList names = from.entryList({u"*.jpg"_s, u"*.JPG"_s}, QDir::Files);
    QStringList files;
    for (int i = 0; i < count && !names.isEmpty(); ++i) {
        files += to.filePath(u"%1.jpg"_s.arg(i, 6, 10, QChar(u'0')));
        QFile::copy(from.filePath(names[i % names.size()]), files.last());
        QFile::setPermissions(files.last(), QFile::ReadOwner | QFile::WriteOwner);
    }
    return files;
}

double Measure(const std::function<void()>& work)
{
    QElapsedTimer time;
    time.start();
    work();
    return static_cast<double>(time.nsecsElapsed()) / 1e6;
}

void Scan(const QString& catalog, const QString& folder)
{
    CDataManager data({catalog});
    data.ConnectCatalog();
    CBrowseAndScanManager manager(data);
    CBrowseParam param;
    param.entries.Add(data.GetEntryForPath(folder));
    const auto job = manager.BrowseAndScan({param}, {}, {});
    while (job->GetState() < CFolderEnumJob::State::Finished)
        QThread::msleep(5);
}

CDirRefTable GetEntries(CDataManager& data, const QStringList& files)
{
    CDirRefTable entries;
    for (const QString& file : files)
        entries.Add(data.GetEntryForPath(file));
    return entries;
}

double WriteDescription(CDataManager& data, const CDirRefTable& entries)
{
    CMetadataWriter writer(data);
    bool finished = false;
    QObject::connect(&writer, &CMetadataWriter::Progress, [&finished](int, int total) { finished = total == 0; });
    return Measure([&] {
        writer.Write({entries, {FieldEdit{MDSF_IPTC_CAPTIONABSTRACT, u"A day at the lake"_s}}});
        while (!finished)
            QApplication::processEvents(QEventLoop::WaitForMoreEvents);
    });
}

} // namespace

int main(int argc, char** argv)
{
    if (!qEnvironmentVariableIsSet("QT_QPA_PLATFORM"))
        qputenv("QT_QPA_PLATFORM", "offscreen");
    const QApplication application(argc, argv);
    orv::ResourceLibrary::Load();
    StartTheme(u"Dark"_s);
    const QTemporaryDir folder;
    QDir(folder.path()).mkdir(u"pictures"_s);
    const QString pictures = folder.filePath(u"pictures"_s), catalog = folder.filePath(u"catalog"_s);
    const QStringList files = CopyFiles(
        QDir(argc > 1 ? QString::fromLocal8Bit(argv[1]) : u"."_s), pictures, argc > 2 ? std::atoi(argv[2]) : 1000);
    if (files.isEmpty()) {
        fmt::print(stderr, "bench-properties FOLDER [COUNT]\n");
        return 2;
    }
    Scan(catalog, pictures);

    const std::vector<METADATA_TAG> tags = CPropsMetadataView::Load({}).fields;
    CDataManager data({catalog}); // knows nothing yet, as after the start of the program
    data.ConnectCatalog();
    const CDirRefTable entries = GetEntries(data, files);
    const auto print = [](const char* what, double ms, const std::string& goal) {
        fmt::print("{:38} {:8.1f} ms   (goal {})\n", what, ms, goal);
    };
    (void)MergeValues(CDirRefTable({entries[0]}), tags, data); // wakes the catalog
    print(
        "values of one picture", Measure([&] { (void)MergeValues(CDirRefTable({entries[1]}), tags, data); }), "50 ms");
    print("merged values of all", Measure([&] { (void)MergeValues(entries, tags, data); }), "300 ms for 1,000");
    print("the same again", Measure([&] { (void)MergeValues(entries, tags, data); }), "300 ms for 1,000");

    QWidget window;
    window.resize(290, 800);
    CPropsMainDlg* page = nullptr;
    print("the page is built", Measure([&] {
        page = new CPropsMainDlg(data, &window);
        page->SetView({});
        page->Prepare();
    }),
        "50 ms");
    window.show();
    const CDirRefTable one({entries[1]});
    const MergedValueMap values = MergeValues(one, tags, data);
    print("and shows a picture's values", Measure([&] {
        page->UpdateProperties(one, values, CPropertyDialog::Typed::Forgotten);
        page->resize(window.size());
        (void)window.grab();
    }),
        "50 ms");

    const double written = WriteDescription(data, entries);
    const double peer = Measure(
        [&files] { QProcess::execute(u"exiv2"_s, QStringList{u"-Mset Iptc.Application2.Caption A day"_s} + files); });
    print("a description into all", written, fmt::format("exiv2 -M: {:.1f} ms", peer));
    return 0;
}
