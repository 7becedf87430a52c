#include "Products/Mirell/BatchProcess/Run/ProcessJob.h"

#include "Common/Catalog/Folders/IDirEntry.h"
#include "Common/Catalog/Folders/NameTemplate.h"
#include "Common/PImage/Scaling.h"
#include "Common/Platform/FileName.h"
#include "Common/Platform/Files.h"
#include "Common/PlugIns/PlugInManager.h"
#include "Common/RImage/FitSize.h"
#include "Common/RImage/Image.h"
#include "Common/Utils/PathUtils.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/Batch/Pipeline/BatchSteps.h"
#include "Products/Mirell/BatchProcess/Operations/Geometry.h"
#include "Products/Mirell/BatchProcess/Operations/Overlays.h"
#include "Products/Mirell/BatchProcess/Profile/OutputSettings.h"

using namespace orv;
using namespace Qt::StringLiterals;

namespace {

constexpr int ShownSide = 960; // enough for the page at 200 %
constexpr auto ShownEvery = std::chrono::milliseconds(400);

// Lets one picture through now and then.
class CShownPictures {
public:
    explicit CShownPictures(ShowProcessed show)
        : m_show(std::move(show))
    {
    }

    [[nodiscard]] CDIBPtr TakeBefore(const CDIBPtr& picture)
    {
        const auto now = std::chrono::steady_clock::now().time_since_epoch().count();
        auto last = m_last.load();
        const bool isDue = now - last > std::chrono::steady_clock::duration(ShownEvery).count();
        if (!m_show || !isDue || !m_last.compare_exchange_strong(last, now))
            return {};
        const CDIBPtr before = Small(picture);
        if (last == 0) // the first one needn't wait for its result
            m_show(before, {});
        return before;
    }
    void ShowAfter(const CDIBPtr& before, const CDIBPtr& picture)
    {
        if (before)
            m_show(before, Small(picture));
    }

private:
    static CDIBPtr Small(const CDIBPtr& picture)
    {
        return IP_Resize(
            picture, FitSize(ShownSide, ShownSide, picture->GetWidth(), picture->GetHeight()), ResizeKind::Average);
    }

    const ShowProcessed m_show;
    std::atomic<std::chrono::steady_clock::rep> m_last = 0;
};

BatchStep MakeStep(BatchOperationId id, const FilterValues& values)
{
    return {GetBatchOperation(id).GetName(), [id, values](BatchPicture& picture, const Progress& progress) -> Result<> {
                const BatchOperation& operation = GetBatchOperation(id);
                const CDIBPtr before = picture.pixels;
                const BatchOperationCall call{values, before, picture.fullSize, progress};
                picture.pixels = operation.Run(call);
                if (!picture.pixels)
                    return Failure(operation.failure.toStdString());
                const QSize size = before->GetSize(), now = picture.pixels->GetSize();
                if (operation.move)
                    MoveMarks(picture, size,
                        QTransform::fromTranslate(-size.width() / 2., -size.height() / 2.) * operation.move(call, now)
                            * QTransform::fromTranslate(now.width() / 2., now.height() / 2.));
                picture.fullSize = now;
                return {};
            }};
}

std::vector<BatchStep> MakeSteps(const CBatchProfile& profile, const std::shared_ptr<CShownPictures>& shown)
{
    std::vector<BatchStep> steps;
    for (const BatchOperationId id : profile.GetActive())
        steps.push_back(MakeStep(id, profile[id].values));
    if (steps.empty())
        return steps;
    const auto before = std::make_shared<CDIBPtr>();
    steps.front().run = [run = steps.front().run, before, shown](BatchPicture& picture, const Progress& progress) {
        *before = shown->TakeBefore(picture.pixels);
        return run(picture, progress);
    };
    steps.back().run = [run = steps.back().run, before, shown](BatchPicture& picture, const Progress& progress) {
        const Result<> done = run(picture, progress);
        if (done)
            shown->ShowAfter(std::exchange(*before, {}), picture.pixels);
        return done;
    };
    return steps;
}

// The new file gets a copy beside it, unless it has taken the note over.
Result<> CopySpokenNote(const DirEntryRefCountPtr& picture, const DirEntryRefCountPtr& written)
{
    const QString target = ReplaceFileExtension(written->GetPath(), u"wav"_s);
    if (picture == written || !picture->HasAudio(LoadMode::CatalogOrFile) || target == picture->FindAudioNote()
        || Image(written->GetPath()).HasAudio())
        return {};
    if (FileExists(target))
        return Failure(Str(162163, "The picture is saved, but its spoken note isn't: “%1” exists already.")
                           .arg(ToDisplayName(GetFileNamePart(target)))
                           .toStdString());
    return picture->CopyAudioNote(target)
        ? Result<>()
        : Failure(Str(162164, "The picture is saved, but its spoken note couldn't be copied.").toStdString());
}

// When the chain begins with another size, a picture that becomes smaller needn't be decoded whole.
std::function<QSize(QSize)> FindFirstSize(const CBatchProfile& profile)
{
    const std::vector<BatchOperationId> active = profile.GetActive();
    if (active.empty() || active.front() != BatchOperationId::Resize)
        return {};
    return [values = profile[BatchOperationId::Resize].values](QSize full) {
        const auto target = GetBatchResizeTarget(values, full);
        return target ? target->picture : full;
    };
}

} // namespace

BatchTarget GetBatchTarget(const FilterValues& output)
{
    BatchTarget target;
    if (BatchDestination(output.Int(OutputKey::Destination)) == BatchDestination::ChosenFolder)
        target.place = BatchTarget::Folder;
    if (const QString folder = output.Text(OutputKey::Folder); !folder.isEmpty())
        target.folder = folder;
    target.hasSubfolder = output[OutputKey::HasSubfolder] != 0;
    target.subfolder = output.Text(OutputKey::Subfolder);
    target.existing = OverWriteMode(output.Int(OutputKey::Existing) - int(BatchExisting::Ask)); // in one order
    return target;
}

uint32_t GetProcessedFormat(const FilterValues& output)
{
    const PlugInManager& plugIns = PlugInManager::GetInstance();
    const QString name = output.Text(OutputKey::Format).section(u' ', 0, 0); // "TIFF", or "tif - Tagged Image File"
    const QByteArray code = name.toLatin1().leftJustified(4, '\0', true);
    for (const uint32_t format :
        {uint32_t(ORV_CODE(code[0], code[1], code[2], code[3])), plugIns.GetFormatIdForExtension(name.toLower())})
        if (plugIns.FindSaveFormat(format))
            return format;
    return 0;
}

QString GetProcessedName(const FilterValues& output, const QString& path, int index, const IDirEntry* entry)
{
    const uint32_t format = GetProcessedFormat(output);
    const QString extension = GetBatchExtension(path, format);
    if (BatchNaming(output.Int(OutputKey::Naming)) == BatchNaming::KeepNames)
        return AppendExtension(GetBatchBaseName(path), extension);
    const NameTemplate name{.pattern = output.Text(OutputKey::Template),
        .numbering = output[OutputKey::NumbersAreDigits] != 0 ? Numbering::Numbers : Numbering::Letters};
    return ExpandNameTemplate(
        name, GetFileNamePart(path), extension, output.Int(OutputKey::FirstNumber) + index, entry);
}

Result<BatchJob> MakeProcessJob(const CBatchProfile& profile, const CDirRefTable& pictures, ShowProcessed show)
{
    const uint32_t format = GetProcessedFormat(profile.output);
    if (format == 0)
        return Failure(Str(162107, "The files can't be saved in the chosen format. Choose another one.").toStdString());
    const CBatchProfile::Step& watermark = profile[BatchOperationId::Watermark];
    if (const QString path = watermark.values.Text(WatermarkPathKey); watermark.isActive && !LoadWatermark(path))
        return Failure(Str(143119, "“%1” is gone or can't be read. Choose another picture.")
                           .arg(GetFileNamePart(path))
                           .toStdString());

    const BatchTarget target = GetBatchTarget(profile.output);
    BatchJob job{.pictures = pictures, .existing = target.existing};
    job.plan = [profile, format, target, shown = std::make_shared<CShownPictures>(std::move(show))](
                   const BatchSource& source) -> Result<std::vector<BatchOutput>> {
        const FilterValues& values = profile.output;
        const Result<QString> folder = target.For(source.path, source.firstPath);
        if (!folder)
            return tl::unexpected(folder.error());
        BatchOutput output{
            .path = PathCombine(*folder, GetProcessedName(values, source.path, source.index, source.entry.Get())),
            .format = format,
            .options = QByteArray::fromHex(values.Text(OutputKey::FormatOptions).toLatin1()),
            .steps = MakeSteps(FilledInFor(profile, *source.entry), shown),
            .firstResizesTo = FindFirstSize(profile),
            .pixelFormat = values.Int(OutputKey::Depth),
            .keepsMetadata = (values.Int(OutputKey::Metadata) & MetadataFlag) != 0,
            .asksAboutSound = false,
            .keepsTime = values[OutputKey::KeepsDate] != 0,
            .keepsCatalogData = values[OutputKey::KeepsCatalogData] != 0};
        if (const CBatchProfile::Step& resize = profile[BatchOperationId::Resize]; resize.isActive)
            output.resolution = GetPrintResolution(resize.values);
        if (values.Int(OutputKey::Metadata) & SoundFlags)
            output.afterwards = [picture = source.entry](
                                    const DirEntryRefCountPtr& written) { return CopySpokenNote(picture, written); };
        return std::vector{std::move(output)};
    };
    return job;
}
