#include "Products/Mirell/CreationWizards/Pdf/BuildPdf.h"

#include "Common/Platform/CTemporaryFolder.h"
#include "Common/Platform/Files.h"
#include "Common/PlugIns/PlugInManager.h"
#include "Common/RImage/EncoderOptions.h"
#include "Common/ThemeLib/Wizard/CPathAnalyzer.h"
#include "Common/Utils/PathUtils.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/CreationWizards/Frame/CUnfinishedFiles.h"
#include "Products/Mirell/CreationWizards/Frame/PageFiles.h"

#include <set>

using namespace orv;
using namespace Qt::StringLiterals;

namespace {

// "trip.tif" becomes "trip.pdf", its second page "trip_2.pdf".
QString GetPdfName(const QString& picture, int page, int pageCount)
{
    const QString name = ReplaceFileExtension(GetFileNamePart(picture), {});
    return AppendExtension(pageCount > 1 ? name + u'_' + QString::number(page + 1) : name, u"pdf"_s);
}

// Each picture has its own, also "a.jpg" beside "a.png".
class CPdfNames {
public:
    CPdfNames(QString folder, bool mayReplace)
        : m_folder(std::move(folder))
        , m_mayReplace(mayReplace)
    {
    }
    QString Take(const QString& picture, const PageFile& page)
    {
        const QString path = MakeUniqueName(
            PathCombine(m_folder, GetPdfName(picture, page.page, page.pageCount)), u'_', [this](const QString& path) {
                return !m_taken.contains(path.toLower()) && (m_mayReplace || !FileExists(path));
            });
        m_taken.insert(path.toLower());
        return path;
    }

private:
    const QString m_folder;
    const bool m_mayReplace;
    std::set<QString> m_taken;
};

Result<> WriteDocument(
    const PDFOrder& order, const std::vector<PageFile>& pages, const QString& path, const Progress& progress)
{
    if (order.kind != PDFKind::Show) {
        PDFImageExport document;
        document.fullScreen = order.fullScreen;
        for (const PageFile& page : pages)
            document.AddImage({.width = page.size.width(), .height = page.size.height(), .path = page.path});
        return document.Export(path, progress);
    }
    PDFSlideExport show;
    show.manual = order.manual;
    show.loop = order.repeat;
    show.background = order.background;
    show.SetOrder(order.order);
    for (const PageFile& page : pages) {
        const int before = (page.picture ? page.picture : order.pictures.GetCount()) - 1;
        show.AddSlide({.width = page.size.width(),
            .height = page.size.height(),
            .path = page.path,
            .transition = order.transitions[size_t(before)],
            .transitionSeconds = order.transitionSeconds,
            .displaySeconds = order.displaySeconds});
    }
    return show.Export(path, progress);
}

} // namespace

Result<QStringList> BuildPdf(const PDFOrder& order, const PDFProgress& progress)
{
    const bool isSeparate = order.kind == PDFKind::Separate;
    const CPathAnalyzer place(isSeparate ? PathCombine(order.output, u"-"_s) : order.output);
    const auto fail = [&place](const Error& error) { return Failure(place.Explain(error).toStdString(), error.code); };
    const CTemporaryFolder folder;
    const Result<std::vector<PageFile>> pages
        = MakePageFiles({.folder = folder,
                            .pictures = order.pictures,
                            .jpegOptions = LoadEncoderOptions({}, u"ExportEncodeSettings"_s, FormatId("JPG"))},
            [&progress](int done, int total) { return progress(Pictures, double(done) / total); });
    if (!pages)
        return tl::unexpected(pages.error());
    uint64_t bytes = 0;
    for (const PageFile& page : *pages)
        bytes += GetFileInfo(page.path).value_or(FileInfo()).size;
    if (const QString problem = place.FindProblem(bytes); !problem.isEmpty())
        return Failure(problem.toStdString());

    CUnfinishedFiles files;
    QStringList written;
    CPdfNames names(order.output, order.mayReplace);
    const int documents = isSeparate ? int(pages->size()) : 1;
    for (int i = 0; i < documents; ++i) {
        const std::vector<PageFile> own = isSeparate ? std::vector{(*pages)[size_t(i)]} : *pages;
        const QString target
            = isSeparate ? names.Take(order.pictures[own.front().picture]->GetPath(), own.front()) : order.output;
        const Result<QString> path = files.Begin(target);
        if (!path)
            return fail(path.error());
        const auto tell
            = [&](int done, int total) { return progress(Document, (i + double(done) / total) / documents); };
        if (const Result<> exported = WriteDocument(order, own, *path, tell); !exported)
            return fail(exported.error());
        written.append(target);
    }
    if (const Result<> finished = files.Finish(); !finished)
        return fail(finished.error());
    return written;
}

bool AnyOutputExists(const CDirRefTable& pictures, const QString& folder)
{
    for (const DirEntryRefCountPtr& picture : pictures)
        for (int page = 0, count = picture->GetPageCount().value_or(1); page < count; ++page)
            if (FileExists(PathCombine(folder, GetPdfName(picture->GetPath(), page, count))))
                return true;
    return false;
}
