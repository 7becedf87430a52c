#include "Common/RImage/LayeredFile.h"

#include "Common/LayerEngine/BlankPixels.h"
#include "Common/LayerEngine/CEMLayerRenderer.h"
#include "Common/LayerEngine/File/CORVCFileFactory.h"
#include "Common/LayerEngine/File/LayerDescriptions.h"
#include "Common/PImage/Measure.h"
#include "Common/PlugIns/PlugInManager.h"
#include "Common/RImage/DecoderSession.h"
#include "Common/RImage/ImageSaver.h"
#include "Common/RImage/ImageSource.h"
#include "Common/RImage/Private/WriteSavedPages.h"

#include <QScopeGuard>

#include <cstring>

namespace orv {

namespace {

constexpr size_t PagesAtOnce = 3; // each has a helper, and one thread here that takes its rows

tl::unexpected<Error> FailureOf(ORVCResult result)
{
    const bool isNewer = result == ORVCResult::TooNew || result == ORVCResult::UnknownPage;
    return Failure("layers can't be read: " + std::to_string(int(result)), isNewer ? PlugInUnsupported : PlugInDamaged);
}

// The source is open.
int OpenHandle(ImageSource& source, std::unique_ptr<CDecoderHandle>& handle)
{
    ID_PlugIn* decoder = nullptr;
    const int result = PlugInManager::GetInstance().OpenDecoder(
        {source.GetName(), source.Descriptor(), source.Data()}, decoder, handle);
    return result == PlugInOk && handle->GetImageInfo().code != FormatId("ORVC") ? int(PlugInNoFormat) : result;
}

Result<std::vector<PageAndImage>> ReadDescriptions(ImageSource& source)
{
    std::unique_ptr<CDecoderHandle> handle;
    if (const int result = OpenHandle(source, handle))
        return Failure("not a layered file", result);
    std::vector<PageAndImage> pages;
    for (uint32_t page = 0; page < handle->GetImageInfo().pages; ++page) {
        std::vector<PlugInBlob> blobs;
        if (const int result = handle->GetBlobs(page, 1U << ORV_BLOB_LAYER_TEXT, blobs))
            return Failure("the description of page " + std::to_string(page) + " can't be read", result);
        pages.push_back({{}, blobs.empty() ? QString() : QString::fromUtf8(blobs.front().bytes)});
    }
    if (pages.empty())
        return FailureOf(ORVCResult::Damaged);
    return pages;
}

// What nobody has painted on is shared again.
CDIBPtr BlankOr(const CDIBPtr& pixels)
{
    const uint8_t first = pixels->GetBits()[0];
    const size_t rowBytes = size_t(pixels->GetWidth()) * size_t(pixels->GetBytesPerPixel());
    bool isBlank
        = (first == 0 || first == 0xFF) && std::memcmp(pixels->GetBits(), pixels->GetBits() + 1, rowBytes - 1) == 0;
    for (int y = 1; isBlank && y < pixels->GetHeight(); ++y)
        isBlank = std::memcmp(pixels->GetBits(), pixels->GetScanLine(y), rowBytes) == 0;
    return isBlank ? GetBlankPixels(pixels->GetSize(), pixels->GetPixelFormat(), first ? Blank::White : Blank::Clear)
                   : pixels;
}

int ReadPixels(ImageSource& source, std::vector<PageAndImage>& pages, const PlugInProgress& progress)
{
    std::atomic<size_t> next = 0, done = 0;
    std::atomic<int> failure = PlugInOk;
    const auto fail = [&](int error) {
        int none = PlugInOk;
        failure.compare_exchange_strong(none, error);
    };
    const auto work = [&] {
        std::unique_ptr<CDecoderHandle> handle;
        fail(OpenHandle(source, handle));
        for (size_t page = 0; failure == PlugInOk && (page = next++) < pages.size(); ++done) {
            PageDecodeRequest request{.page = uint32_t(page), .turnUpright = false};
            request.params.keepAlpha = request.params.deepOutput = true;
            request.params.progress = [&](int, int) { return failure == PlugInOk; };
            DecoderSession session(*handle);
            int result = session.Begin(request);
            if (result == PlugInOk)
                result = session.DecodeAll();
            if (result == PlugInOk && !(pages[page].image = page == 0 ? session.GetDIB() : BlankOr(session.GetDIB())))
                result = PlugInNoMemory;
            fail(result);
        }
    };
    std::vector<std::future<void>> workers;
    while (workers.size() < std::min(PagesAtOnce, pages.size()))
        workers.push_back(std::async(std::launch::async, work));
    for (std::future<void>& worker : workers)
        do {
            if (progress && !progress(int(done), int(pages.size())))
                fail(PlugInCancelled);
        } while (worker.wait_for(std::chrono::milliseconds(30)) != std::future_status::ready);
    try {
        for (std::future<void>& worker : workers)
            worker.get();
    } catch (const std::bad_alloc&) {
        return PlugInNoMemory;
    }
    return failure;
}

} // namespace

Result<LayeredFile> LoadLayeredFile(ImageSource& source, const QString& archiveFolder, const PlugInProgress& progress)
{
    if (!source.Open())
        return Failure("the file can't be opened", PlugInSourceFailed);
    const auto closing = qScopeGuard([&] { source.Close(); });
    Result<std::vector<PageAndImage>> pages = ReadDescriptions(source);
    if (!pages)
        return tl::unexpected(pages.error());
    if (const ORVCResult result = CORVCFileFactory::QuickVersionCheck(pages->front().description);
        result != ORVCResult::Ok)
        return FailureOf(result);
    if (const int result = ReadPixels(source, *pages, progress))
        return Failure("the pixels of a layer can't be read", result);
    auto document = CORVCFileFactory::LoadDocument(*pages, archiveFolder);
    if (!document)
        return FailureOf(document.error());
    return LayeredFile{std::move(*document), pages->front().image};
}

Result<LayeredFile> LoadLayeredFile(const QString& path, const QString& archiveFolder, const PlugInProgress& progress)
{
    FileImageSource source(path);
    return LoadLayeredFile(source, archiveFolder, progress);
}

Result<std::vector<int>> GetLayerKindsOfFile(const QString& path)
{
    FileImageSource source(path);
    if (!source.Open())
        return Failure("the file can't be opened", PlugInSourceFailed);
    const Result<std::vector<PageAndImage>> pages = ReadDescriptions(source);
    if (!pages)
        return tl::unexpected(pages.error());
    const auto listed = CORVCFileFactory::GetPageLayerTypes(pages->front().description);
    if (listed)
        return *listed;
    if (listed.error() != ORVCResult::OlderForm)
        return FailureOf(listed.error());
    std::vector<int> kinds;
    for (const PageAndImage& page : std::span(*pages).subspan(pages->size() > 1 ? 1 : 0))
        if (const std::optional<int> kind = ReadLayerDescriptionKind(page.description))
            kinds.push_back(*kind);
    return kinds;
}

QString FindDamagedLayerOfFile(const QString& path)
{
    FileImageSource source(path);
    if (!source.Open())
        return {};
    const Result<std::vector<PageAndImage>> pages = ReadDescriptions(source);
    return pages ? CORVCFileFactory::FindDamagedLayer(*pages) : QString();
}

int WriteLayeredPages(
    ImageSaver& saver, const DocumentState& document, PageToSave first, bool keepsDepth, const PlugInProgress& progress)
{
    // By its first page the file is known as a grey one.
    if (document.pixelFormat == FormatGray8 || document.pixelFormat == FormatGray16)
        first.pixels = IP_GreyUnlessTinted(first.pixels);
    const std::vector<PageToWrite> pages
        = CORVCFileFactory::CreatePages(document, std::exchange(first.pixels, {}), keepsDepth);
    if (pages.empty())
        return PlugInNoMemory;
    for (size_t number = 0; number < pages.size(); ++number) {
        saver.SetProgress([progress, number, count = pages.size()](int done, int total) {
            return !progress || progress(int(number) * 100 + done * 100 / std::max(total, 1), int(count) * 100);
        });
        PageToSave page = number == 0 ? first : PageToSave();
        page.pixels = pages[number].image();
        page.description = pages[number].description;
        if (const int result = page.pixels ? saver.WritePage(page) : int(PlugInNoMemory))
            return result;
    }
    return PlugInOk;
}

int SaveLayeredFile(const DocumentState& document, const QString& path, std::shared_ptr<const CMetadataList> metadata,
    const PlugInProgress& progress)
{
    ImageSaver saver;
    saver.SetExisting(ImageSaver::Existing::Fail);
    if (const int result = saver.Open(FormatId("ORVC"), path))
        return result;
    const int result
        = WriteLayeredPages(saver, document, {FlattenDocument(document), std::move(metadata)}, true, progress);
    return result == PlugInOk ? saver.Close() : result;
}

} // namespace orv
