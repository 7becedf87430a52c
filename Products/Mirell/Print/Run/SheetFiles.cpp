// Contact sheets as picture files, and the maps that make each picture of them a link.
#include "Common/Catalog/Browse/CDataManager.h"
#include "Common/Catalog/Model/COriginalsController.h"
#include "Common/Metadata/RelatedPaths.h"
#include "Common/PImage/ToQImage.h"
#include "Common/Platform/CFileReplacement.h"
#include "Common/Platform/FileName.h"
#include "Common/RImage/ImageSaver.h"
#include "Common/Utils/FindSpelling.h"
#include "Common/Utils/PathUtils.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/Batch/Pipeline/BatchFolder.h"
#include "Products/Mirell/Print/Run/CPagePictures.h"

#include <QDir>
#include <QPainter>

using namespace orv;
using namespace Qt::StringLiterals;

namespace {

// From a page in this folder; beside it, the name is enough.
QString ToLink(const QString& path, const QString& folder)
{
    return QString::fromLatin1(
        QByteArray::fromStdString(ToFileBytes(QDir(folder).relativeFilePath(path))).toPercentEncoding("/"));
}

Result<> WriteImageMap(const CPrintPages& pages, const PrintPage& page, const QString& map, const QString& sheet)
{
    const QString folder = GetParentPath(map);
    QByteArray text = u"<img src=\"%1\" border=\"0\" usemap=\"#MirellImageMap\">\r\n\r\n"
                      "<map name=\"MirellImageMap\">\r\n\r\n"_s.arg(ToLink(sheet, folder))
                          .toUtf8();
    for (const PrintItem& item : page.items) {
        const CPrintImage& image = *pages.Images()[size_t(item.image)];
        const QRect& place = item.picture;
        const auto number = [](int value) { return QString::number(value); };
        // In one call: "%3C" in a link isn't the place of the next value.
        text += u"<area shape=\"rect\" href=\"%1\" coords=\"%2,%3,%4,%5\">\r\n"_s
                    .arg(ToLink(image.GetEntry() ? image.GetEntry()->GetPath() : image.GetName(), folder),
                        number(place.x()), number(place.y()), number(place.x() + place.width()),
                        number(place.y() + place.height()))
                    .toUtf8();
    }
    text += "\r\n</map>";
    CFileReplacement file(map, CFileReplacement::Links::Replace);
    if (const Result<> opened = file.Open(); !opened)
        return opened;
    if (const Result<> written = file.Write(text); !written)
        return written;
    file.BeforeRename([&map] { return FileExists(map) ? PutFileAside(map) : Result<>(); });
    return file.Commit();
}

// Its stars and keywords go along: they don't describe the sheet.
Result<> PutPictureAside(const QString& path, const CPrintPages& pages)
{
    if (!FileExists(path))
        return {};
    const DirEntryRefCountPtr& first = pages.Images().front()->GetEntry();
    if (!first)
        return PutFileAside(path);
    CDataManager& dataManager = *first->GetDataManager();
    const Result<> aside = dataManager.GetOriginalsController().PutAside(path);
    if (aside || aside.error().code != ENOTSUP)
        return aside;
    const Result<QString> renamed = RenameAside(path); // there is no trash
    if (!renamed)
        return tl::unexpected(renamed.error());
    dataManager.EntryRenamed(dataManager.GetEntryForPath(path), *renamed);
    return {};
}

// May the file be written? Asked once for all, if the person says so.
class CReplaceQuestion {
public:
    CReplaceQuestion(IBatchHost& host, const CPrintPages& pages)
        : m_host(host)
        , m_isForSeveral(pages.GetCount() > 1)
    {
    }
    bool MayWrite(const QString& path)
    {
        if (!FileExists(path))
            return true;
        if (!m_forAll) {
            const BatchAnswer answer = m_host.Ask(path,
                {.text = Str(32928, "This file already exists. Replace it?"),
                    .action = Str(122052, "Replace"),
                    .isForOneOfMany = m_isForSeveral});
            if (answer == BatchAnswer::YesToAll || answer == BatchAnswer::NoToAll)
                m_forAll = answer == BatchAnswer::YesToAll;
            return answer == BatchAnswer::Yes || answer == BatchAnswer::YesToAll;
        }
        return *m_forAll;
    }

private:
    IBatchHost& m_host;
    const bool m_isForSeveral;
    std::optional<bool> m_forAll;
};

} // namespace

QString GetSheetPath(const QString& first, int page)
{
    const qsizetype name = first.lastIndexOf(u'/') + 1, dot = first.lastIndexOf(u'.');
    if (page < 2)
        return first;
    return QString(first).insert(dot > name ? dot : first.size(), QString::number(page));
}

QString GiveSheetExtension(const QString& path, const QString& extension)
{
    return AppendExtension(PathCombine(GetParentPath(path), GetBatchBaseName(path)), extension);
}

Result<QStringList> WriteSheetFiles(const CPrintPages& pages, const QByteArray& options, IBatchHost& host)
{
    const ContactSheetSettings& sheet = pages.Setup().sheet;
    const uint32_t format = sheet.outputFormat ? sheet.outputFormat : FormatId("JPG");
    const PrintGrounds grounds = LoadPrintGrounds(sheet);
    if (pages.GetCount() == 0)
        return Failure(Str(13395, "The pictures don't fit on the page.").toStdString());
    CReplaceQuestion forSheets(host, pages), forMaps(host, pages);
    QStringList written;
    CPagePictures pictures(pages, {1, pages.GetCount()}, host);
    const Result<> painted
        = pictures.ForEachPage([&](const PrintPage& page, const PrintPictureSource& picture) -> Result<> {
              // A picture that it replaces is known by its own spelling.
              const QString path = GetSpelledPath(GetSheetPath(sheet.outputFile, page.number));
              if (forSheets.MayWrite(path)) {
                  QImage image(pages.Setup().GetPaper(), QImage::Format_RGB32);
                  image.fill(Qt::white);
                  QPainter painter(&image);
                  PaintPrintPage(painter, pages, page, grounds, picture);
                  painter.end();
                  ImageSaver saver;
                  saver.SetExisting(ImageSaver::Existing::Replace);
                  saver.BeforeReplacing([&] { return PutPictureAside(path, pages); });
                  saver.SetOptions(options);
                  const CDIBPtr pixels = FromQImage(image.convertToFormat(QImage::Format_RGB888));
                  if (saver.Open(format, path) != PlugInOk || saver.WritePage({.pixels = pixels}) != PlugInOk
                      || saver.Close() != PlugInOk)
                      return Failure(saver.GetErrorText().toStdString());
                  written.append(path);
              }
              if (const QString map = GetSheetPath(sheet.imageMapFile, page.number);
                  sheet.hasImageMap && forMaps.MayWrite(map))
                  if (const Result<> saved = WriteImageMap(pages, page, map, path); !saved)
                      return Failure(Str(13369, "The file “%1” can't be created. Choose another folder or file name.")
                                         .arg(map)
                                         .toStdString());
              return {};
          });
    if (!painted)
        return Failure(painted.error().message, painted.error().code);
    return written;
}
