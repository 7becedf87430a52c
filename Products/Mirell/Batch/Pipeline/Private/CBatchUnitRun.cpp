#include "Products/Mirell/Batch/Pipeline/Private/CBatchUnitRun.h"

#include "Common/Catalog/Browse/CDataManager.h"
#include "Common/Catalog/Model/CEditedMarks.h"
#include "Common/Catalog/Model/CMetadataUtility.h"
#include "Common/Catalog/Model/COriginalsController.h"
#include "Common/Catalog/Model/CPendingWrites.h"
#include "Common/Catalog/Model/CPictureTurn.h"
#include "Common/Catalog/Model/EntryAssets.h"
#include "Common/Metadata/Fields.h"
#include "Common/Metadata/MetadataValue.h"
#include "Common/MetadataBlocks/ExifTags.h"
#include "Common/PImage/CDIB.h"
#include "Common/PImage/CDIBFactory.h"
#include "Common/PImage/Colour/CColorTransform.h"
#include "Common/PImage/Convert.h"
#include "Common/Platform/FileName.h"
#include "Common/RImage/Image.h"
#include "Common/RImage/OutputPage.h"
#include "Common/Utils/PathUtils.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/Batch/Private/EncoderBlocks.h"

#include <cerrno>
#include <chrono>
#include <thread>

using namespace orv;
using LogResult = BatchLogLine::Result;
using Place = PlannedFile::Place;

namespace {

uint64_t EstimateBytes(Image& image, QSize size, int copies)
{
    const int bytesPerPixel = image.IsRAW() ? 24 : image.IsHighBitDepth() ? 8 : 4;
    return uint64_t(std::max(size.width(), 1)) * uint64_t(std::max(size.height(), 1)) * uint64_t(bytesPerPixel)
        * uint64_t(copies);
}

// PlugInCantWrite: a disk that refuses bytes and no longer says why. It may have been full until the unfinished file of
// another thread went.
bool EndsTheRun(int error, const QString& path)
{
    return error == PlugInDiskFull || error == PlugInDiskReadOnly || error == PlugInNoFolder
        || (error == PlugInCantWrite && !IsReadOnly(path));
}

CDIBPtr WithResolution(CDIBPtr pixels, int pixelsPerInch)
{
    if (CDIBFactory::IsShared(pixels))
        pixels = CDIBFactory::GetInstance()->Clone(pixels);
    const int perMetre = qRound(pixelsPerInch / 0.0254);
    if (pixels)
        pixels->SetResolution(perMetre, perMetre);
    return pixels;
}

bool IsForGreys(int pixelFormat)
{
    return pixelFormat == FormatGray1 || pixelFormat == FormatGray4 || pixelFormat == FormatGray8
        || pixelFormat == FormatGray16;
}

// Of cameras that tell it only in their own notes.
QString LensFromCatalog(const IDirEntry& entry)
{
    MetadataValue value;
    QString lens;
    return entry.GetMetadata(MDSF_EXIF_LENSMODEL, value, LoadMode::Catalog) && value.GetText(lens) ? lens : QString();
}

// Since the plan was made, it may have got another name or place, or be just getting it.
QString FindPath(const DirEntryRefCountPtr& picture)
{
    if (const QString path = picture->GetPath(); FileExists(path))
        return path;
    const CPictureTurn turn(picture);
    return picture->GetPath();
}

// The decoder's smaller sizes are a little unsharp: there has to be something left to reduce.
constexpr double s_decodedPerTarget = 1.4;

} // namespace

CBatchUnitRun::CBatchUnitRun(BatchUnit unit, BatchRunState& run)
    : m_unit(std::move(unit))
    , m_run(run)
    , m_pictures(m_unit.sources.size())
    , m_files(m_unit.files.size())
{
}

CBatchUnitRun::Outcome CBatchUnitRun::Run()
{
    for (int i = 0; i < int(m_unit.sources.size()); ++i) {
        const DirEntryRefCountPtr& entry = m_unit.sources[size_t(i)].entry;
        while (entry && CPendingWrites::Get().Has(entry) && !MustStop()) // what was typed comes along
            std::this_thread::sleep_for(std::chrono::milliseconds(20));
        if (MustStop())
            LogStop(i);
        else
            RunInTurn(i);
    }
    LogRest();
    if (m_run.job.removesSources)
        RemoveSources();
    return std::move(m_outcome);
}

// Who is just turning or renaming a picture that is changed itself comes first. Others wait.
void CBatchUnitRun::RunInTurn(int source)
{
    const auto isChanged = [=](const PlannedFile& file) {
        return file.place == Place::ChangesPicture && file.parts.front().source == source;
    };
    const auto changed = std::ranges::find_if(m_unit.files, isChanged);
    BatchSource& picture = m_unit.sources[size_t(source)];
    if (changed == m_unit.files.end()) {
        picture.path = FindPath(picture.entry);
        return RunSource(source);
    }
    const CPictureTurn turn(picture.entry);
    const QString planned = std::exchange(picture.path, picture.entry->GetPath());
    if (changed->path == planned)
        changed->path = picture.path;
    RunSource(source);
}

void CBatchUnitRun::RunSource(int source)
{
    FollowOthers(CDirRefTable({m_unit.sources[size_t(source)].entry})); // what was said stays with it, and comes along
    const QString& path = m_unit.sources[size_t(source)].path;
    if (const auto info = GetFileInfo(path))
        m_pictures[size_t(source)].info = *info;

    bool needsPixels = false;
    for (size_t i = 0; i < m_files.size(); ++i)
        for (const Part& part : m_unit.files[i].parts)
            if (part.source == source && part.output.write)
                RunOwnWork(i, part);
            else if (part.source == source)
                needsPixels = true;

    if (needsPixels) {
        Image image(path);
        if (image.CanOpen() || m_run.job.pixels) // what is on the screen outlives its file
            RunPages(source, image);
        else
            FailSource(source, image.GetLastError());
    }
    for (size_t i = 0; i < m_files.size(); ++i)
        if (m_unit.files[i].parts.back().source == source)
            Finish(i);
}

struct CBatchUnitRun::Wish {
    size_t file;
    const Part* part;
    std::vector<int> pages;
};

void CBatchUnitRun::RunPages(int source, Image& image)
{
    if (image.HasInfoFlag2()) // some decoders only know the next page
        (void)image.ReadAllPageInfo();
    const int pageCount = std::max(image.GetPageCount(), 1);
    m_pictures[size_t(source)].pageCount = pageCount;
    m_pictures[size_t(source)].format = image.GetFormatID();

    // Those that take the same pixels share one decode.
    using DevelopSettings = std::optional<QString>;
    std::map<std::pair<DevelopSettings, int>, std::vector<Wish>> groups;
    for (size_t i = 0; i < m_files.size(); ++i)
        for (const Part& part : m_unit.files[i].parts) {
            if (part.source != source || part.output.write)
                continue;
            std::vector<int> pages = PagesOf(part);
            if (m_unit.files[i].place == Place::ChangesPicture && int(pages.size()) < pageCount)
                Fail(i, part, Str(133021, "The file isn't changed, because its other pages would be lost."));
            else
                groups[{image.IsRAW() ? part.output.developSettings : std::nullopt, part.output.area}].push_back(
                    {i, &part, std::move(pages)});
        }

    for (const auto& [pixels, wishes] : groups) {
        const auto& [developSettings, area] = pixels;
        std::shared_ptr<Image> developed;
        if (developSettings) {
            developed = image.OpenAgain();
            developed->SetDevelopSettings(*developSettings);
        }
        for (int page = 0; page < pageCount; ++page) {
            std::vector<const Wish*> wanting;
            for (const Wish& wish : wishes)
                if (std::ranges::find(wish.pages, page) != wish.pages.end() && !HasFailed(wish.file, *wish.part))
                    wanting.push_back(&wish);
            if (!wanting.empty())
                RunPage(source, developed ? *developed : image, page, area, wanting);
        }
    }
}

void CBatchUnitRun::RunPage(int source, Image& image, int page, int area, const std::vector<const Wish*>& wanting)
{
    const bool canOpen = image.SetCurrentPage(page) == PlugInOk;
    const QSize full(image.GetNativeWidth(), image.GetNativeHeight());
    DecodeParams params;
    params.keepAlpha = params.deepOutput = true;
    params.targetArea = area;
    params.progress = [this](int, int) { return !MustStop(); };
    double scale = 0;
    int copies = 1;
    QSize largest = full; // a picture that is enlarged needs room for what it becomes
    for (const Wish* wish : wanting) {
        if (!wish->part->output.steps.empty())
            copies = std::max(copies, 1 + wish->part->output.copiesInSteps);
        const auto& resizesTo = wish->part->output.firstResizesTo;
        const QSize target = resizesTo && !full.isEmpty() ? resizesTo(full) : full;
        largest = largest.expandedTo(target);
        scale = std::max({scale, double(target.width()) / std::max(full.width(), 1),
            double(target.height()) / std::max(full.height(), 1)});
    }
    QSize size = full;
    if (scale *= s_decodedPerTarget; scale < 1) {
        size = QSize(int(std::ceil(full.width() * scale)), int(std::ceil(full.height() * scale)));
        params.width = size.width();
        params.height = size.height();
        params.keepDecoderSize = true;
    }

    const CMemoryGate::CPlace place(m_run.memory, EstimateBytes(image, scale < 1 ? size : largest, copies));
    if (!m_run.job.pixels && !(canOpen && image.Decode(params))) {
        for (const Wish* wish : wanting)
            FailWith(wish->file, *wish->part, image.GetLastError());
        return;
    }
    if (const QString notice = image.GetNotice(); !notice.isEmpty()) {
        if (std::exchange(m_pictures[size_t(source)].isWhole, false))
            Log(source, LogResult::Notice, notice);
    }
    for (const Wish* wish : wanting) {
        PageToSave pixels = PageToSave::Of(image);
        if (wish == wanting.back())
            image.ClearPage(); // the steps need the room
        WritePart(wish->file, *wish->part, image, std::move(pixels), page, full);
    }
}

uint32_t CBatchUnitRun::FormatOf(const Part& part) const
{
    return part.output.format ? part.output.format : m_pictures[size_t(part.source)].format;
}

// Not those that the person leaves out.
bool CBatchUnitRun::LosesPages(const Part& part) const
{
    const Picture& picture = m_pictures[size_t(part.source)];
    const bool hasLayers = picture.format == FormatId("ORVC"); // its pages are one picture
    return !part.output.leavesPagesOut && !part.output.write && !hasLayers && !m_run.job.pixels
        && std::ssize(picture.savedPages) < picture.pageCount;
}

std::vector<int> CBatchUnitRun::PagesOf(const Part& part) const
{
    const int pageCount = m_pictures[size_t(part.source)].pageCount;
    std::vector<int> pages = part.output.pages;
    if (pages.empty()) {
        const PlugInFormat* format = PlugInManager::GetInstance().FindSaveFormat(FormatOf(part));
        const bool holdsAll = format && format->flags & ORV_F_MULTIPAGE && !(format->flags & ORV_F_LAYERS);
        pages.resize(holdsAll ? size_t(pageCount) : 1);
        std::iota(pages.begin(), pages.end(), 0);
    }
    std::erase_if(pages, [&](int page) { return page < 0 || page >= pageCount; });
    if (pages.empty() && m_run.job.pixels) // the file has gone, or its later pages
        pages = {0};
    return pages;
}

void CBatchUnitRun::WritePart(size_t file, const Part& part, Image& image, PageToSave ready, int page, QSize fullSize)
{
    const BatchSource& source = m_unit.sources[size_t(part.source)];
    const bool hasGone = m_run.job.metadata && !image.CanOpen();
    if (m_run.job.pixels) {
        ready.pixels = m_run.job.pixels;
        ready.orientation = 1;
        fullSize = ready.pixels->GetSize();
        if (hasGone)
            ready.metadata = m_run.job.metadata;
        if (m_run.job.moveMarks && ready.metadata)
            ready.metadata = m_run.job.moveMarks(ready.metadata);
    }
    const QByteArray profile = m_run.job.pixels ? m_run.job.profile : image.GetColorProfile();
    BatchPicture picture{.pixels = std::move(ready.pixels),
        .fullSize = fullSize,
        .profile = profile,
        .metadata = ready.metadata,
        .entry = source.entry,
        .page = page,
        .isRaw = image.IsRAW()};
    const QSize before = picture.pixels->GetSize();

    for (const BatchStep& step : part.output.steps) {
        const Progress progress = [&](int done, int total) {
            m_run.host.OnStep(source.path, step.name, double(done) / std::max(total, 1));
            return !MustStop();
        };
        if (!progress(0, 1))
            return FailWith(file, part, PlugInCancelled);
        const Result<> changed = step.run(picture, progress);
        if (MustStop())
            return FailWith(file, part, PlugInCancelled);
        if (!changed && changed.error().code == BatchSkips)
            return Skip(file, part, QString::fromStdString(changed.error().message), step.name);
        if (!changed || !picture.pixels)
            return Fail(file, part,
                changed ? Str(133022, "This step failed. There may be too little memory.")
                        : QString::fromStdString(changed.error().message),
                step.name);
    }
    if (const int wanted = part.output.pixelFormat; wanted > 0 && wanted != picture.pixels->GetPixelFormat()) {
        if (IsForGreys(wanted) && !picture.pixels->IsGrayscale()) { // greys can't keep a profile of colours
            picture.pixels = ConvertToUsualColours(picture.pixels, picture.profile);
            picture.profile.clear();
        }
        picture.pixels = IP_ConvertOverWhite(picture.pixels, PixelFormat(wanted));
        if (!picture.pixels)
            return FailWith(file, part, PlugInNoMemory);
    }
    if (const int error = Write(file, part, picture, ready, hasGone || picture.profile != profile)) {
        FailWith(file, part, error);
        m_files[file].hasFailed = true; // also for the others that it is made of
        return;
    }
    m_pictures[size_t(part.source)].savedPages.insert(page);
    if (File& written = m_files[file]; page == 0) {
        const QSize now = picture.pixels->GetSize();
        written.sizeBefore = before;
        written.size = now;
        written.moved = QTransform::fromScale(1.0 / before.width(), 1.0 / before.height()) * picture.moved
            * QTransform::fromScale(now.width(), now.height());
    }
}

// The page's metadata and colours as the new file says them.
int CBatchUnitRun::Write(size_t file, const Part& part, BatchPicture& picture, PageToSave& page, bool hasOtherColours)
{
    const BatchOutput& output = part.output;
    const PlugInFormat* format = PlugInManager::GetInstance().FindSaveFormat(FormatOf(part));
    if (!format)
        return PlugInNoFormat;
    if (!m_files[file].saver)
        if (const int error = Open(file))
            return error;

    auto list = std::make_shared<CMetadataList>();
    ExifMetadata exif = picture.exif;
    if (output.keepsMetadata && picture.metadata)
        list->Add(*picture.metadata);
    if (!output.keepsCatalogData && m_unit.files[file].place != Place::ChangesPicture)
        if (auto others = RemoveMetadataKinds(*list, RemoveOwn)) // the catalog would take it from the new file
            list = std::move(others);
    list->RemoveKind(MetadataKind::ColorProfile);
    const bool hadExif = list->HasKind(MetadataKind::Exif);
    if (hadExif && !list->GetExif().FindItem(ExifTag::LensModel))
        if (const QString lens = LensFromCatalog(*picture.entry); !lens.isEmpty())
            exif.Add(ExifMetadataItem::Text(ExifTag::LensModel, lens));
    if (!picture.profile.isEmpty() && output.embedsProfile && format->blobs & 1U << ORV_BLOB_ICC) {
        list->Add(std::make_shared<CMetadataItem>(MetadataKind::ColorProfile, picture.profile));
        if ((hasOtherColours || picture.isRaw) && hadExif) // the camera may have said others
            SetColourSpace(exif, !CColorTransform::Make({.from = picture.profile}));
    } else if (!picture.profile.isEmpty() || hasOtherColours || picture.isRaw) {
        picture.pixels = ConvertToUsualColours(picture.pixels, picture.profile);
        if (hadExif)
            SetColourSpace(exif, true);
    }
    if (output.resolution > 0) {
        picture.pixels = WithResolution(std::move(picture.pixels), output.resolution);
        if (output.keepsMetadata)
            SetResolution(exif, {output.resolution, output.resolution});
    }
    if (!picture.pixels)
        return PlugInNoMemory;
    const auto changed = exif.IsEmpty() ? nullptr : BuildMetadataList(list.get(), {.exif = &exif});
    page.metadata = changed ? changed : list;
    page.pixels = picture.pixels;
    page.orientation = exif.GetInteger(ExifTag::Orientation, page.orientation);

    File& written = m_files[file];
    if (const int error = written.saver->WritePage(page))
        return error;
    ++written.pages;
    written.modified = std::max(written.modified, m_pictures[size_t(part.source)].info.modified);
    return PlugInOk;
}

int CBatchUnitRun::Open(size_t file)
{
    const PlannedFile& planned = m_unit.files[file];
    const BatchOutput& output = planned.parts.front().output;
    File& written = m_files[file];
    if (const int error = MakeFolder(planned.path))
        return error;
    if (planned.place != Place::New && IsReadOnly(planned.path)) // the person has agreed
        written.wasReadOnly = SetReadOnly(planned.path, false).has_value();

    written.saver = std::make_unique<ImageSaver>();
    if (IsEncoderBlock(FormatOf(planned.parts.front()), output.options))
        written.saver->SetOptions(output.options);
    written.saver->SetExisting(ExistingFor(planned.place));
    written.saver->SetOriginalsController(OriginalsFor(planned));
    written.saver->BeforeReplacing([this, file] { return BeforeReplacing(file); });
    written.saver->SetProgress([this](int, int) { return !MustStop(); });
    return written.saver->Open(FormatOf(planned.parts.front()), planned.path);
}

ImageSaver::Existing CBatchUnitRun::ExistingFor(Place place)
{
    return place == Place::New     ? ImageSaver::Existing::Fail
        : place == Place::Replaces ? ImageSaver::Existing::Replace
                                   : ImageSaver::Existing::Change;
}

IOriginalsController* CBatchUnitRun::OriginalsFor(const PlannedFile& file)
{
    const BatchOutput& output = file.parts.front().output;
    if (file.place != Place::ChangesPicture || !output.keepsOriginal)
        return nullptr;
    return output.canBeTakenBack ? static_cast<IOriginalsController*>(&m_run.originals) : &m_run.versions;
}

int CBatchUnitRun::MakeFolder(const QString& path)
{
    if (m_run.drives.HasLost(GetParentPath(path)))
        return PlugInNoFolder;
    QStringList created;
    const Result<> made = CreateFolders(GetParentPath(path), &created);
    for (const QString& folder : created)
        m_outcome.changes.added.Add(m_run.dataManager.GetEntryForPath(folder));
    if (made)
        return PlugInOk;
    const int error = ToPlugInError(made.error());
    return error == PlugInNoFolder ? int(PlugInNotAllowed) : error; // a file has the folder's name
}

Result<> CBatchUnitRun::BeforeReplacing(size_t file)
{
    const PlannedFile& planned = m_unit.files[file];
    if (m_run.drives.HasLost(GetParentPath(planned.path)))
        return Failure("the drive has gone", ENOENT);
    if (planned.place == Place::Replaces && FileExists(planned.path))
        return m_run.originals.PutAside(planned.path);
    if (planned.place != Place::ChangesPicture)
        return {};
    const int source = planned.parts.front().source;
    return IsUnchanged(source) ? Result<>() : Failure("the picture has changed meanwhile", ESTALE);
}

QString CBatchUnitRun::FindLostFolder(size_t file, int source) const
{
    for (const QString& path : {m_unit.sources[size_t(source)].path, m_unit.files[file].path})
        if (const QString folder = GetParentPath(path); m_run.drives.HasLost(folder))
            return folder;
    return {};
}

bool CBatchUnitRun::IsUnchanged(int source) const
{
    const FileInfo& before = m_pictures[size_t(source)].info;
    const auto now = GetFileInfo(m_unit.sources[size_t(source)].path);
    return now && now->IsSameFile(before) && now->size == before.size && now->modified == before.modified;
}

void CBatchUnitRun::RunOwnWork(size_t file, const Part& part)
{
    const PlannedFile& planned = m_unit.files[file];
    File& written = m_files[file];
    if (const int error = MakeFolder(planned.path))
        return FailWith(file, part, error);
    if (planned.place != Place::New && IsReadOnly(planned.path))
        written.wasReadOnly = SetReadOnly(planned.path, false).has_value();
    const QString& source = m_unit.sources[size_t(part.source)].path;
    const Result<> done = part.output.write({.source = source,
        .target = planned.path,
        .existing = ExistingFor(planned.place),
        .beforeReplacing = [this, file] { return BeforeReplacing(file); },
        .originals = OriginalsFor(planned),
        .progress =
            [&](int ready, int total) {
                m_run.host.OnStep(source, {}, double(ready) / std::max(total, 1));
                return !MustStop();
            }});
    if (!done && done.error().code == BatchSkips)
        return Skip(file, part, QString::fromStdString(done.error().message));
    if (!done
        && (done.error().code == PlugInCancelled || EndsTheRun(done.error().code, planned.path)
            || !FindLostFolder(file, part.source).isEmpty()))
        return FailWith(file, part, done.error().code);
    if (!done)
        return Fail(file, part, QString::fromStdString(done.error().message));
    written.pages = 1;
    written.isOwnWork = true;
    m_pictures[size_t(part.source)].savedPages.insert(0);
}

void CBatchUnitRun::Finish(size_t file)
{
    const PlannedFile& planned = m_unit.files[file];
    const Part& first = planned.parts.front();
    File& written = m_files[file];
    int error = PlugInOk;
    std::optional<const CEditedMarks> marks;
    if (written.pages > 0 && !written.hasFailed && !written.isOwnWork) {
        if (planned.place == Place::ChangesPicture)
            marks.emplace(m_unit.sources[size_t(first.source)].entry);
        if (planned.place == Place::ChangesPicture && !m_pictures[size_t(first.source)].isWhole) {
            written.saver.reset();
            Fail(file, first, Str(133023, "The file isn't changed, because a part of the picture is missing."));
        } else {
            if (first.output.keepsTime)
                written.saver->SetModifiedTime(written.modified);
            error = MustStop() ? int(PlugInCancelled) : written.saver->Close();
        }
    }
    written.saver.reset();
    if (error) {
        FailWith(file, first, error);
        written.hasFailed = true;
    }
    const bool isDone = written.pages > 0 && !written.hasFailed;
    if (const FileTime modified = m_pictures[size_t(first.source)].info.modified;
        isDone && written.isOwnWork && first.output.keepsTime && modified != FileTime::None)
        (void)SetModifiedTime(planned.path, modified);
    if (written.wasReadOnly && (!isDone || planned.place == Place::ChangesPicture))
        (void)SetReadOnly(planned.path, true);
    if (isDone && marks)
        marks->Move(written.sizeBefore, written.size, written.moved);
    if (isDone)
        Arrive(file);
}

// The file is safe: the catalog and the windows hear of it.
void CBatchUnitRun::Arrive(size_t file)
{
    const PlannedFile& planned = m_unit.files[file];
    const Part& first = planned.parts.front();
    const BatchSource& source = m_unit.sources[size_t(first.source)];
    m_files[file].isSafe = true;
    if (first.output.keepsReadOnly && planned.place != Place::ChangesPicture && IsReadOnly(source.path))
        (void)SetReadOnly(planned.path, true);

    const DirEntryRefCountPtr entry = m_run.dataManager.GetEntryForPath(planned.path);
    entry->Exists(true);
    entry->ClearScanTime();
    for (const Part& part : planned.parts)
        if (HasFailed(file, part))
            continue;
        else if (LosesPages(part))
            Log(part.source, LogResult::Notice, Str(133116, "Only the first page was saved."), {}, planned.path);
        else
            Log(part.source, LogResult::Done, Str(32950, "Saved"), {}, planned.path);
    if (planned.place != Place::ChangesPicture && entry != source.entry && first.output.keepsCatalogData
        && CMetadataUtility::TakesCatalogMetadata(source.entry) && CMetadataUtility::TakesCatalogMetadata(entry)
        && !CMetadataUtility::CopyCatalogMetadata(source.entry, entry)) {
        Log(first.source, LogResult::Notice,
            Str(133024, "The file is saved, but the catalog didn't take its rating and keywords."), {}, planned.path);
        m_files[file].isSafe = false;
    }
    (planned.place == Place::New ? m_outcome.changes.added : m_outcome.changes.changed).Add(entry);
    m_outcome.written.append(planned.path);
    if (first.output.afterwards)
        if (const Result<> went = first.output.afterwards(entry); !went)
            Log(first.source, LogResult::Failed, QString::fromStdString(went.error().message), {}, planned.path);
}

void CBatchUnitRun::RemoveSources()
{
    for (int i = 0; i < int(m_unit.sources.size()); ++i) {
        const BatchSource& source = m_unit.sources[size_t(i)];
        const Picture& picture = m_pictures[size_t(i)];
        bool isSafe = picture.isWhole && int(picture.savedPages.size()) >= picture.pageCount && IsUnchanged(i);
        bool isKept = false;
        for (size_t file = 0; file < m_files.size(); ++file)
            for (const Part& part : m_unit.files[file].parts)
                if (part.source == i) {
                    isSafe &= m_files[file].isSafe && !HasFailed(file, part)
                        && !m_run.drives.HasLost(GetParentPath(m_unit.files[file].path));
                    isKept |= m_unit.files[file].place == Place::ChangesPicture;
                }
        if (isKept)
            continue;
        if (source.stays) {
            Log(i, LogResult::Notice, Str(32960, "Converted, but the read-only original was kept"));
            continue;
        }
        if (!isSafe) {
            if (!picture.savedPages.empty())
                Log(i, LogResult::Notice, Str(133025, "The original stays, because not all of it was saved."));
        } else if (const Result<> gone = m_run.originals.PutAside(source.path); !gone) {
            Log(i, LogResult::Notice,
                Str(133026, "The original stays: %1").arg(Str(TextOfPlugInError(ToPlugInError(gone.error())))));
        } else {
            source.entry->Exists(true);
            m_outcome.changes.deleted.Add(source.entry);
        }
    }
}

// ---- What goes wrong

void CBatchUnitRun::Log(
    int source, LogResult result, const QString& message, const QString& step, const QString& output)
{
    const BatchSource& picture = m_unit.sources[size_t(source)];
    m_outcome.log.push_back({picture.index,
        {.result = result, .source = picture.path, .step = step, .message = message, .output = output}});
}

void CBatchUnitRun::LogStop(int source)
{
    Log(source, LogResult::Skipped,
        m_run.host.IsCancelled() ? Str(41315, "Cancelled") : Str(133027, "The run ended before this file."));
}

// Of a common file that was never finished, also the pictures whose own pages were good.
void CBatchUnitRun::LogRest()
{
    std::set<int> told;
    for (const IndexedLine& line : m_outcome.log)
        told.insert(line.picture);
    for (int i = 0; i < int(m_unit.sources.size()); ++i)
        if (told.contains(m_unit.sources[size_t(i)].index))
            continue;
        else if (m_run.host.IsCancelled())
            LogStop(i);
        else
            Log(i, LogResult::Failed, Str(133121, "It isn't saved, because its file couldn't be finished."));
}

bool CBatchUnitRun::HasFailed(size_t file, const Part& part) const
{
    return m_files[file].hasFailed || m_failedParts.contains(&part);
}

// Of a file that several pictures share, only this one's pages are missing.
void CBatchUnitRun::GiveUp(size_t file, const Part& part)
{
    m_pictures[size_t(part.source)].isWhole = false;
    m_failedParts.insert(&part);
    if (m_unit.files[file].parts.size() == 1) {
        m_files[file].hasFailed = true;
        m_files[file].saver.reset();
    }
}

void CBatchUnitRun::Fail(size_t file, const Part& part, const QString& message, const QString& step)
{
    if (!HasFailed(file, part))
        Log(part.source, LogResult::Failed, message, step);
    GiveUp(file, part);
}

void CBatchUnitRun::Skip(size_t file, const Part& part, const QString& message, const QString& step)
{
    if (!HasFailed(file, part))
        Log(part.source, LogResult::Skipped, message, step);
    GiveUp(file, part);
}

void CBatchUnitRun::EndRun(const QString& reason)
{
    if (!m_run.hasToEnd.exchange(true))
        m_outcome.stoppedBy = reason;
}

void CBatchUnitRun::FailWith(size_t file, const Part& part, int error)
{
    if (error == PlugInCancelled) {
        if (!HasFailed(file, part))
            LogStop(part.source);
        return GiveUp(file, part);
    }
    const QString& path = m_unit.files[file].path;
    if (const QString lost = FindLostFolder(file, part.source); !lost.isEmpty()) {
        EndRun(Str(133118, "The run has ended, because the drive").arg(ToDisplayName(lost)));
        return Fail(file, part, Str(133119, "Its drive isn't there any more."));
    }
    if (EndsTheRun(error, path))
        EndRun(Str(133120, "The run has ended, because “%1” couldn't be")
                   .arg(ToDisplayName(GetFileNamePart(path)), Str(TextOfPlugInError(error))));
    Fail(file, part, Str(TextOfPlugInError(error)));
}

void CBatchUnitRun::FailSource(int source, int error)
{
    for (size_t i = 0; i < m_files.size(); ++i)
        for (const Part& part : m_unit.files[i].parts)
            if (part.source == source && !part.output.write)
                FailWith(i, part, error);
}
