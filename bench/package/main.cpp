// bench-package PICTURE: packs a picture for the online storage, with its five small ones, beside five runs of
// vipsthumbnail for their sizes. Best of five.
#include "bench/PictureBench.h"
#include "Common/Catalog/Browse/CDataManager.h"
#include "Common/Platform/FileName.h"
#include "Common/PlugIns/PlugInManager.h"
#include "Products/Mirell/Online/Packages/COnlineUploadPackager.h"

#include <QFileInfo>
#include <QGuiApplication>
#include <QProcess>
#include <QTemporaryDir>

#include <fmt/format.h>
#include <sys/resource.h>

using namespace Qt::StringLiterals;

int main(int argc, char** argv)
{
    const QGuiApplication application(argc, argv);
    const QString picture = QFileInfo(QGuiApplication::arguments().value(1)).absoluteFilePath();
    const QTemporaryDir folder;
    CDataManager data(DataManagerInit{folder.filePath(u"catalog"_s)});
    if (!data.ConnectCatalog())
        return fmt::print("No catalog\n"), 1;
    const DirEntryRefCountPtr entry = data.GetEntryForPath(picture);
    const COnlineUploadPackager packager(COnlineMetadataXml::Ratings::FiveIsBest);

    double ours = 1e9, peer = 1e9;
    for (int run = 0; run < 5; ++run) {
        ours = std::min(ours, orv::Milliseconds([&] {
            if (const auto package = packager.BuildPackage(entry, UploadType::Original, folder.path()); !package)
                fmt::print("{}\n", package.error().message), std::exit(1);
        }));
        peer = std::min(peer, orv::Milliseconds([&] {
            for (const QString& size : {u"3840x2160"_s, u"1920x1080"_s, u"240x240"_s, u"150x112"_s, u"75x75"_s})
                QProcess::execute(
                    u"vipsthumbnail"_s, {picture, u"-s"_s, size, u"-o"_s, folder.filePath(size + u".jpg"_s)});
        }));
    }
    rusage own{};
    getrusage(RUSAGE_SELF, &own);
    fmt::print("package {:.0f} ms, five thumbnails {:.0f} ms, ratio {:.2f}; {} MB\n", ours, peer, ours / peer,
        own.ru_maxrss / 1024);
    return 0;
}
