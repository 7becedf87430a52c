#include "Common/RImage/ImageSaver.h"

#include "Common/Metadata/RelatedPaths.h"
#include "Common/PImage/CDIB.h"
#include "Common/PlugIns/CPageCopier.h"
#include "Common/RImage/DevelopSource.h"
#include "Common/RImage/Image.h"
#include "Common/RImage/Private/CScratchFile.h"
#include "Common/RImage/Private/PageForEncoder.h"
#include "Common/Utils/ResourceLibrary.h"

namespace orv {

namespace {

constexpr int UsualDelayMs = 100; // of frames that name none

// Copies an encoder's file and puts the blocks in on the way.
int CopyWithBlocks(int from, int to, const std::vector<MetaBlock>& blocks)
{
    const ByteSource source = SourceOfFile(from);
    const ByteSink sink = SinkOfFile(to);
    unsigned kinds = 0;
    for (const MetaBlock& block : blocks)
        kinds |= 1U << block.kind;
    const MetaResult result = kinds ? WriteMetaBlocks(source, sink, blocks, kinds) : CopyBytes(source, sink);
    return result == MetaResult::Ok ? PlugInOk : result == MetaResult::Io ? PlugInCantWrite : PlugInUnsupported;
}

int EncodePixels(CEncoderHandle& handle, const IE_PlugIn& encoder, uint32_t format, const PageToSave& page,
    const QByteArray& options, const PlugInProgress& progress, std::span<const MetaBlock> blocks = {})
{
    PageForEncoder ready(page, encoder.GetValidPixelFormats(format, options));
    const QByteArray description = page.description.toUtf8();
    std::vector<orv_blob> blobs;
    for (const MetaBlock& block : blocks)
        blobs.push_back({block.kind, 0, block.bytes.data(), block.bytes.size()});
    if (!description.isEmpty())
        blobs.push_back({ORV_BLOB_LAYER_TEXT, 0, description.constData(), uint64_t(description.size())});
    ready.record.blobs = blobs.data();
    ready.record.blob_count = uint32_t(blobs.size());
    return ready.pixels.IsEmpty() ? int(PlugInNoMemory) : handle.WritePage(ready.record, options, progress);
}

// A whole file of one page, without metadata.
int EncodeAlone(int file, uint32_t outputFlags, const IE_PlugIn& encoder, uint32_t format, const PageToSave& page,
    const QByteArray& options, const PlugInProgress& progress)
{
    const auto handle = encoder.MakeHandle(file, outputFlags);
    int result = handle ? handle->Start(format, 1) : int(PlugInEncoderCrashed);
    if (result == PlugInOk)
        result = EncodePixels(*handle, encoder, format, page, options, progress);
    return result == PlugInOk ? handle->Finish() : result;
}

} // namespace

Result<> IOriginalsController::PutAside(const QString& path)
{
    return TrashPicture(path);
}

PageToSave PageToSave::Of(Image& image)
{
    return {image.GetDisplayDIB(), GetMetadataOfPixels(image), image.GetRemainingOrientation(),
        image.IsAnimated() && !image.GetPageDelay() ? UsualDelayMs : image.GetPageDelay(), image.GetLoopCount(),
        image.GetBitsPerPixel()};
}

// A file is written in one of two ways. Where the format can copy pages, each new one becomes a file of its own and is
// copied like the kept ones. Else the encoder gets all pages, and the metadata is put in at the end; a
// layered file gets it with its first page.
struct ImageSaver::Job {
    Job(const QString& path, const IE_PlugIn& encoder, const PlugInFormat& format, Existing existing)
        : path(path)
        , encoder(encoder)
        , format(format)
        , file(path, existing == Existing::Change ? CFileReplacement::Links::Follow : CFileReplacement::Links::Replace)
    {
    }

    [[nodiscard]] std::vector<MetaBlock> BlocksFor(const PageToSave& page, const QByteArray& options) const
    {
        return BlocksForEncoder(page, format, encoder.GetValidPixelFormats(format.code, options));
    }

    QString path;
    const IE_PlugIn& encoder;
    const PlugInFormat& format;
    CFileReplacement file;
    int pages = 0;

    std::unique_ptr<Image> old; // whose pages are kept
    std::unique_ptr<QFile> oldFile;

    std::optional<CPageCopier> copier;
    std::optional<bool> isBigEndian; // all pages have one byte order

    std::optional<CScratchFile> scratch;
    std::unique_ptr<CEncoderHandle> handle;
    std::vector<MetaBlock> blocks;
};

ImageSaver::ImageSaver() = default;
ImageSaver::~ImageSaver() = default;

int ImageSaver::Open(uint32_t format, const QString& path, OtherPages others)
{
    if (m_job)
        return Fail(PlugInWrongState);
    int index = 0;
    const IE_PlugIn* encoder = PlugInManager::GetInstance().FindEncoder(format, &index);
    if (!encoder)
        return Fail(PlugInNoFormat);
    Job& job = *(m_job = std::make_unique<Job>(path, *encoder, encoder->GetFormats()[size_t(index)], m_existing));

    int result = PlugInOk;
    if (m_existing == Existing::Fail && FileExists(path))
        result = PlugInNameTaken;
    else if (IsReadOnly(path))
        result = PlugInCantWrite;
    else if (const Result<> opened = job.file.Open(); !opened)
        result = ToPlugInError(opened.error());
    if (result == PlugInOk && others == OtherPages::Keep && FileExists(path) && job.format.flags & ORV_F_MULTIPAGE)
        result = OpenOldFile();
    if (result == PlugInOk && job.format.flags & ORV_F_COPIES_PAGES) {
        result = job.copier.emplace().Start(*encoder, format, job.file.Descriptor());
    } else if (result == PlugInOk) {
        job.handle = encoder->MakeHandle(
            job.format.flags & ORV_F_LAYERS ? job.file.Descriptor() : job.scratch.emplace(path).Descriptor());
        result = job.handle ? job.handle->Start(format, 0) : int(PlugInEncoderCrashed);
    }
    if (result != PlugInOk)
        m_job.reset();
    return Fail(result);
}

// An encoder only knows that its bytes were refused; the disk tells why when it is offered more.
int ImageSaver::Fail(int error)
{
    if (error == PlugInCantWrite && m_job && m_job->file.Descriptor() >= 0) {
        const uint64_t end = SourceOfFile(m_job->file.Descriptor()).total;
        if (const Result<> tried = m_job->file.WriteAt(end, QByteArray(1 << 20, 0)); !tried)
            error = ToPlugInError(tried.error());
        m_job.reset(); // the file is spoilt either way
    }
    return m_error = error;
}

int ImageSaver::OpenOldFile()
{
    auto old = std::make_unique<Image>(m_job->path);
    auto file = OpenFile(m_job->path);
    if (!file || !old->CanOpen()) // its pages would be lost
        return file ? old->GetLastError() : int(PlugInSourceFailed);
    if (old->GetFormatID() == m_job->format.code) {
        m_job->isBigEndian = (*file)->peek(1) == "M";
        m_job->oldFile = std::move(*file);
    }
    m_job->old = std::move(old);
    return PlugInOk;
}

int ImageSaver::KeepPagesUpTo(int end)
{
    Job& job = *m_job;
    for (; job.old && job.pages < std::min(end, job.old->GetPageCount()); ++job.pages) {
        int result = job.copier && job.oldFile ? job.copier->CopyPage(job.oldFile->handle(), job.pages, m_progress)
                                               : int(PlugInUnsupported);
        if (result == PlugInUnsupported) {
            const bool decoded = job.old->SetCurrentPage(job.pages) == PlugInOk && job.old->DecodeForSaving(m_progress);
            result = decoded ? Encode(PageToSave::Of(*job.old)) : job.old->GetLastError();
            job.old->ClearPage();
        }
        if (result != PlugInOk)
            return result;
    }
    return PlugInOk;
}

int ImageSaver::WritePage(const PageToSave& page, int index)
{
    if (!m_job || page.pixels.IsEmpty())
        return Fail(m_job ? PlugInWrongArgument : PlugInWrongState);
    if (const int result = KeepPagesUpTo(index))
        return Fail(result);
    if ((index >= 0 && index != m_job->pages) || (m_job->pages > 0 && !(m_job->format.flags & ORV_F_MULTIPAGE)))
        return Fail(PlugInWrongState);
    const int result = Encode(page);
    m_job->pages += result == PlugInOk;
    return Fail(result);
}

int ImageSaver::WriteImagePage(Image& image, int index)
{
    if (!image.IsPageLoaded() && !image.DecodeForSaving(m_progress))
        return Fail(image.GetLastError());
    return WritePage(PageToSave::Of(image), index);
}

int ImageSaver::Encode(const PageToSave& page)
{
    Job& job = *m_job;
    if (job.copier)
        return EncodeAndCopy(page);
    if (job.format.flags & ORV_F_LAYERS) {
        // Who changes the picture of a layered file as if it were a plain one would throw its layers away.
        if (page.description.isEmpty() && (job.pages > 0 || (m_existing == Existing::Change && FileExists(job.path))))
            return PlugInUnsupported;
        return EncodePixels(*job.handle, job.encoder, job.format.code, page, m_options, m_progress,
            job.pages == 0 ? job.BlocksFor(page, m_options) : std::vector<MetaBlock>());
    }
    if (job.pages == 0)
        job.blocks = job.BlocksFor(page, m_options);
    return EncodePixels(*job.handle, job.encoder, job.format.code, page, m_options, m_progress);
}

int ImageSaver::EncodeAndCopy(const PageToSave& page)
{
    Job& job = *m_job;
    const std::vector<MetaBlock> blocks = job.BlocksFor(page, m_options);
    if (!job.isBigEndian) // a maker note can't be brought into the other order
        job.isBigEndian = !blocks.empty() && blocks[0].kind == kExif && blocks[0].bytes[0] == 'M';

    const CScratchFile bare(job.path), described(job.path);
    int result = EncodeAlone(bare.Descriptor(), *job.isBigEndian ? ORV_OUT_BIG_ENDIAN : 0, job.encoder, job.format.code,
        page, m_options, m_progress);
    if (result == PlugInOk && !blocks.empty())
        result = CopyWithBlocks(bare.Descriptor(), described.Descriptor(), blocks);
    const PlugInProgress atEnd = [this](int, int) { return !m_progress || m_progress(1, 1); };
    return result == PlugInOk ? job.copier->CopyPage((blocks.empty() ? bare : described).Descriptor(), 0, atEnd)
                              : result;
}

int ImageSaver::Close()
{
    if (!m_job)
        return Fail(PlugInWrongState);
    const QString path = m_job->path;
    const int result = Fail(m_job->pages == 0 ? int(PlugInWrongState) : FinishFile());
    m_job.reset();
    if (result == PlugInOk && m_originals)
        m_originals->OnReplaced(path);
    return result;
}

int ImageSaver::FinishFile()
{
    Job& job = *m_job;
    int result = KeepPagesUpTo(std::numeric_limits<int>::max());
    if (result == PlugInOk)
        result = job.copier ? job.copier->Finish() : job.handle->Finish();
    if (result == PlugInOk && job.scratch)
        result = CopyWithBlocks(job.scratch->Descriptor(), job.file.Descriptor(), job.blocks);
    if (result != PlugInOk)
        return result;
    if (m_keepsTimes)
        job.file.KeepTimes();
    if (m_modified != FileTime::None)
        job.file.SetModifiedTime(m_modified);
    job.file.BeforeRename([&] {
        const Result<> kept = m_originals ? m_originals->KeepOriginal(job.path) : Result<>();
        return kept && m_beforeReplacing ? m_beforeReplacing() : kept;
    });
    const Result<> done = job.file.Commit(m_existing == Existing::Fail ? IfThere::Fail : IfThere::Replace);
    return done ? PlugInOk : ToPlugInError(done.error());
}

int ToPlugInError(const Error& error)
{
    switch (error.code) {
    case ENOSPC:
    case EDQUOT:
        return PlugInDiskFull;
    case EACCES:
    case EPERM:
        return PlugInNotAllowed;
    case EROFS:
        return PlugInDiskReadOnly;
    case EEXIST:
    case EISDIR:
        return PlugInNameTaken;
    case ESTALE:
        return PlugInChangedMeanwhile;
    case ENOENT:
    case ENOTDIR:
        return PlugInNoFolder;
    case ENOTSUP:
        return PlugInNoTrash;
    case EINVAL: // such as a colon, on the disks that cameras use
    case EILSEQ:
    case ENAMETOOLONG:
        return PlugInBadName;
    default:
        return PlugInCantWrite;
    }
}

QString ImageSaver::GetErrorText() const
{
    return Str(TextOfPlugInError(m_error));
}

int SaveDIB(const CDIBPtr& dib, uint32_t format, const QString& path, const QByteArray& options,
    std::shared_ptr<const CMetadataList> metadata)
{
    ImageSaver saver;
    saver.SetOptions(options);
    saver.SetExisting(ImageSaver::Existing::Replace);
    if (const int result = saver.Open(format, path))
        return result;
    if (const int result = saver.WritePage({.pixels = dib, .metadata = std::move(metadata)}))
        return result;
    return saver.Close();
}

int EncodeDIBToBuffer(
    const CDIBPtr& dib, uint32_t format, QByteArray& bytes, const QByteArray& options, const PlugInProgress& progress)
{
    const IE_PlugIn* encoder = PlugInManager::GetInstance().FindEncoder(format);
    if (!encoder || dib.IsEmpty())
        return dib.IsEmpty() ? PlugInWrongArgument : PlugInNoFormat;
    const CScratchFile memory({});
    if (const int result = EncodeAlone(memory.Descriptor(), 0, *encoder, format, {.pixels = dib}, options, progress))
        return result;
    const ByteSource source = SourceOfFile(memory.Descriptor());
    bytes.resize(qsizetype(source.total));
    return source.readAt(0, bytes.data(), source.total) == int64_t(source.total) ? PlugInOk : PlugInNoMemory;
}

} // namespace orv
