#include "Products/Mirell/CreationWizards/AlbumGenerator/Generator/CAlbumGenerator.h"

#include "Common/Catalog/Folders/IDirEntry.h"
#include "Common/Platform/CFileReplacement.h"
#include "Common/Platform/FileName.h"
#include "Common/Platform/Machine.h"
#include "Common/Threads/OnSeveralThreads.h"
#include "Common/Utils/PathUtils.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/CreationWizards/AlbumGenerator/Generator/AlbumImages.h"
#include "Products/Mirell/CreationWizards/AlbumGenerator/Generator/IStyleSheets.h"

#include <QLoggingCategory>

#include <atomic>
#include <map>
#include <mutex>

using namespace orv;
using namespace Qt::StringLiterals;

namespace album {

namespace {

Q_LOGGING_CATEGORY(lcAlbums, "orv.albums")

const QString s_startPage = u"index.html"_s;
constexpr std::array s_folders{
    u"images/thumbnail", u"images/image", u"images/fullsize", u"images/logo", u"pages/thumbnail", u"pages/image"};

// Only what an album makes: many people keep their own pictures in a folder "images".
QStringList GetParts(const CStyle& style)
{
    QStringList parts{s_startPage};
    for (const char16_t* const folder : s_folders)
        parts << QString::fromUtf16(folder);
    parts << style.outputDirectories;
    for (const CStyle::COutputFile& file : style.outputFiles)
        if (CStyle::OutputType(file.type) == CStyle::OutputType::SingleFile)
            parts << file.outputPath;
    return parts;
}

Result<> WriteFile(const QString& path, QByteArrayView bytes)
{
    CFileReplacement file(path);
    file.SyncLater(); // the album isn't in its place yet
    Result<> written = file.Open();
    if (written)
        written = file.Write(bytes);
    return written ? file.Commit() : written;
}

// A file that a style makes.
struct Output {
    const CStyle::COutputFile* file;
    QString path;                    // in the album
    const char* parameter = nullptr; // of the style sheet; it gets the page's number
    int number = 0;
    const IStyleSheet* sheet = nullptr; // null: the file is copied
};

std::vector<Output> CollectOutputs(const CStyle& style, const AlbumPages& pages)
{
    std::vector<Output> outputs;
    for (const CStyle::COutputFile& file : style.outputFiles)
        switch (CStyle::OutputType(file.type)) {
        case CStyle::OutputType::SingleFile:
            if (file.method == int(CStyle::OutputMethod::Copy) || file.method == int(CStyle::OutputMethod::Transform))
                outputs.push_back({&file, file.outputPath});
            break;
        case CStyle::OutputType::ThumbnailPages:
            for (const CThumbnailPage& page : pages.thumbnailPages)
                outputs.push_back({&file, page.path, "ThumbnailPageStartItem", page.number});
            break;
        case CStyle::OutputType::ImagePages:
            for (const CImagePage& page : pages.imagePages)
                outputs.push_back({&file, page.path, "ImagePageStartItem", page.number});
            break;
        }
    return outputs;
}

} // namespace

CAlbumGenerator::CAlbumGenerator(AlbumOrder order)
    : m_order(std::move(order))
    , m_folder(m_order.settings.outputFolder, GetParts(m_order.style))
{
}

Result<> CAlbumGenerator::CheckTarget() const
{
    QStringList pictures;
    for (const DirEntryRefCountPtr& picture : m_order.pictures)
        pictures << picture->GetPath();
    if (m_folder.WouldReplace(pictures))
        return Failure(Str(266221, "Some of the pictures lie in a folder that the album would replace.").toStdString());
    return {};
}

AlbumResult CAlbumGenerator::Generate(const AlbumProgress& progress)
{
    AlbumResult result;
    if (const Result<> made = Make(progress, result); !made) {
        result.startPage.clear();
        if (made.error().code != ECANCELED && result.failure.isEmpty()) {
            qCWarning(lcAlbums) << "no album:" << made.error().message.c_str();
            result.failure = Str(10726, "The album couldn't be written. Check that there is enough free space");
        }
    }
    return result;
}

Result<> CAlbumGenerator::Make(const AlbumProgress& progress, AlbumResult& result)
{
    if (const Result<> begun = m_folder.Begin(); !begun)
        return begun;
    if (const Result<> made = CreateOutputTree(); !made)
        return made;
    const Result<QString> headerLogo = CopyLogo(m_order.settings.header, u"headerlogo"_s),
                          footerLogo = CopyLogo(m_order.settings.footer, u"footerlogo"_s);
    if (!headerLogo || !footerLogo) {
        const CHeaderFooterSettings& settings = headerLogo ? m_order.settings.footer : m_order.settings.header;
        if (!OpenFile(settings.imagePath)) // else the album's disk is full or gone
            result.failure = Str(11002, "The logo couldn't be copied to the album.");
        return Failure("no logo");
    }

    Result<AlbumImages> images = MakeAlbumImages(
        {m_order.settings, m_order.pictures, m_order.names, m_folder.GetBuildPath()},
        [&progress](int done, int total) { return progress(AlbumStep::Pictures, double(done) / std::max(total, 1)); });
    if (!images)
        return tl::unexpected(images.error());
    if (!images->unreadable.isEmpty()) {
        result.failure = Str(266222, "Some pictures can't be read.");
        result.pictures = images->unreadable;
        return Failure("unreadable pictures");
    }

    const auto goesOn = [&progress] { return progress(AlbumStep::Pages, 0); };
    const AlbumPages pages
        = BuildPages(m_order.style, m_order.settings, m_order.pictures, std::move(images->images), goesOn);
    if (!goesOn())
        return Failure("cancelled", ECANCELED);
    if (pages.lacksAnswers) {
        result.failure = Str(169100, "The catalog can't be read at the moment.");
        return Failure("the catalog doesn't answer");
    }
    const QByteArray document
        = WriteGeneratorDocument(m_order.style, m_order.settings, pages, {*headerLogo, *footerLogo});
    if (const Result<> applied = ApplyStyle(document, pages, progress); !applied) {
        if (applied.error().code == EINVAL)
            result.failure = Str(266223, "The pages can't be made: the style “%1” is damaged.").arg(m_order.style.name);
        return applied;
    }

    const Result<QString> former
        = m_folder.Finish([&progress](double part) { return progress(AlbumStep::Disk, part); });
    if (!former)
        return tl::unexpected(former.error());
    result.formerAlbum = *former;
    result.startPage = PathCombine(m_order.settings.outputFolder, s_startPage);
    return {};
}

Result<> CAlbumGenerator::CreateOutputTree() const
{
    QStringList folders = m_order.style.outputDirectories;
    for (const char16_t* const folder : s_folders)
        folders << QString::fromUtf16(folder);
    for (const QString& folder : folders)
        if (const Result<> made = CreateFolders(PathCombine(m_folder.GetBuildPath(), folder)); !made)
            return made;
    return {};
}

Result<QString> CAlbumGenerator::CopyLogo(const CHeaderFooterSettings& settings, const QString& name) const
{
    const bool isIncluded
        = &settings == &m_order.settings.header ? m_order.settings.includeHeader : m_order.settings.includeFooter;
    if (!isIncluded || !settings.useImage)
        return QString();
    const QString extension = GetExtension(settings.imagePath),
                  path = u"images/logo/"_s + name + (extension.isEmpty() ? QString() : u'.' + extension);
    if (const Result<> copied = CopyForEverybody(settings.imagePath, PathCombine(m_folder.GetBuildPath(), path));
        !copied)
        return tl::unexpected(copied.error());
    return u"images/logo/"_s + ToLink(GetFileNamePart(path));
}

Result<> CAlbumGenerator::ApplyStyle(
    const QByteArray& document, const AlbumPages& pages, const AlbumProgress& progress) const
{
    const Result<const IStyleSheets*> sheets = GetStyleSheets();
    if (!sheets)
        return tl::unexpected(sheets.error());
    std::vector<Output> outputs = CollectOutputs(m_order.style, pages);
    std::map<QString, std::unique_ptr<IStyleSheet>> compiled;
    for (Output& output : outputs) {
        if (!output.parameter && output.file->method == int(CStyle::OutputMethod::Copy))
            continue;
        std::unique_ptr<IStyleSheet>& sheet = compiled[output.file->path];
        if (!sheet) {
            auto made = (*sheets)->Compile(
                ToFileBytes(PathCombine(m_order.style.path, output.file->path)), ToFileBytes(m_order.style.path));
            if (!made)
                return Failure(made.error().message, EINVAL);
            sheet = std::move(*made);
        }
        output.sheet = sheet.get();
    }

    // Each thread reads the data for itself: what works on them makes notes in them.
    constexpr int64_t MostBytes = 600'000'000, BytesInMemory = 12; // for each of the text
    const int64_t copies = MostBytes / (BytesInMemory * std::max<int64_t>(document.size(), 1));
    const int threads
        = int(std::clamp<int64_t>(std::min<int64_t>(copies, int64_t(outputs.size()) / 8), 1, GetProcessorCount()));
    std::atomic<size_t> next = 0;
    std::mutex lock; // guards the result
    Result<> result;
    std::atomic<bool> hasFailed = false;
    const auto fail = [&](const Error& error) {
        const std::lock_guard guard(lock);
        if (!hasFailed.exchange(true))
            result = tl::unexpected(error);
    };
    OnSeveralThreads(threads, [&] {
        const Result<std::unique_ptr<IAlbumData>> data
            = (*sheets)->Read({document.constData(), size_t(document.size())});
        if (!data)
            return fail(data.error());
        for (size_t i = next++; i < outputs.size() && !hasFailed; i = next++) {
            const Output& output = outputs[i];
            const QString target = PathCombine(m_folder.GetBuildPath(), output.path);
            if (!progress(AlbumStep::Pages, double(i) / double(outputs.size())))
                return fail({.message = "cancelled", .code = ECANCELED});
            Result<> written;
            if (output.sheet) {
                const Result<std::string> page = output.sheet->Apply(**data, output.parameter, output.number);
                if (!page)
                    return fail({.message = page.error().message, .code = EINVAL});
                written = WriteFile(target, *page);
            } else {
                written = CopyForEverybody(PathCombine(m_order.style.path, output.file->path), target);
            }
            if (!written)
                return fail(written.error());
        }
    });
    return result;
}

} // namespace album
