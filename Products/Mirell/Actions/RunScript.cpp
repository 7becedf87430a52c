#include "Products/Mirell/Actions/RunScript.h"

#include "Common/Catalog/Browse/CDataManager.h"
#include "Common/Catalog/Folders/FieldPlaceholders.h"
#include "Common/Catalog/Folders/IDirEntry.h"
#include "Common/Catalog/Model/CCatalogAnswers.h"
#include "Common/Catalog/Model/CEditedMarks.h"
#include "Common/Catalog/Model/COriginalsController.h"
#include "Common/LayerEngine/CEMLayerRenderer.h"
#include "Common/LayerEngine/CEMMultiLayerManager.h"
#include "Common/PImage/Adjustments/CAdjustmentLayerSettings.h"
#include "Common/PImage/Colour/ProfileFiles.h"
#include "Common/PImage/Convert.h"
#include "Common/PImage/Filters/CFilterParams.h"
#include "Common/PImage/Measure.h"
#include "Common/RImage/Image.h"
#include "Common/RImage/LayeredFile.h"
#include "Common/RImage/OutputPage.h"
#include "Common/RImage/SaveImageAs.h"
#include "Common/Utils/FindSpelling.h"
#include "Common/Utils/PathUtils.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/Batch/Pipeline/BatchSteps.h"
#include "Products/Mirell/Edit/EditSource.h"

using namespace orv;
using namespace Qt::StringLiterals;

namespace {

const uint32_t s_layered = FormatId("ORVC");

Result<> Sentence(const QString& text)
{
    return Failure(text.toStdString());
}

ScriptRun MakeRun(const CActionScript& script, const DirEntryRefCountPtr& entry, const Progress& progress)
{
    ScriptRun run = ScriptRun::For(script, false);
    run.progress = progress;
    run.formatMetadata = [entry](const QString& text) { return ExpandFieldPlaceholders(text, *entry); };
    return run;
}

Result<> Play(const CActionScript& script, EditState& state, const ScriptRun& run)
{
    const CCatalogAnswers answers;
    const RunResult result = RunOnDocument(script, state, run);
    switch (result.outcome) {
    case RunResult::Done: // texts may lack what the catalog says of the picture
        return answers.AreComplete() ? Result<>() : Sentence(Str(169100, "The catalog can't be read at the moment."));
    case RunResult::Stopped:
        return Failure(Str(25797, "The action was cancelled.").toStdString(), PlugInCancelled);
    case RunResult::Failed:
        break;
    }
    return Sentence(Str(25746, "The action didn't finish.") + u' ' + result.reason);
}

QSize ResolutionOf(const CDIB& pixels)
{
    return {pixels.GetHeader().xPelsPerMeter, pixels.GetHeader().yPelsPerMeter};
}

// A picture that was resized for paper has another resolution, which the camera's metadata would deny.
void TellResolution(QSize perMetreBefore, QSize perMetre, ExifMetadata& exif)
{
    if (perMetre != perMetreBefore && !perMetre.isEmpty())
        SetResolution(exif, perMetre * 0.0254);
}

BatchStep MakeColourStep(const ActionOptions& options)
{
    constexpr int Relative = 1; // intent
    return {Str(155003, "Colour profile"),
        [name = options.profile, convert = MakeProfileStep(options.profile, Relative)](
            BatchPicture& picture, const Progress& progress) {
            return GetColorProfilePath(name).isEmpty()
                ? Sentence(Str(155004, "The colour profile “%1” is missing.").arg(name))
                : convert.run(picture, progress);
        }};
}

// The codes of failures tell the batch when it has to end. `exif`: what a new file says instead. `moved`: where the
// picture's points are then.
Result<DocumentState> PlayOnFile(const CActionScript& script, const DirEntryRefCountPtr& entry,
    const Progress& progress, ExifMetadata& exif, QTransform& moved)
{
    auto loaded = LoadDocument(*entry, 0, {}, progress);
    if (!loaded)
        return Failure(DescribeLoadFailure(entry->GetDisplayName(), loaded.error()).toStdString(), loaded.error().code);
    EditState state{.document = std::move(loaded->document)};
    const QSize resolution = GetPixelsPerMetre(state.document);
    if (const Result<> played = Play(script, state, MakeRun(script, entry, progress)); !played)
        return tl::unexpected(played.error());
    TellResolution(resolution, GetPixelsPerMetre(state.document), exif);
    moved = state.geometry;
    return std::move(state.document);
}

// For formats without layers. The steps after it see a picture like any other.
BatchStep MakeLayersStep(const ActionScriptPtr& script)
{
    return {script->GetName(), [script](BatchPicture& picture, const Progress& progress) -> Result<> {
                const QSize before = picture.pixels->GetSize();
                picture.pixels = {}; // as the file shows it flattened: the layers need the room
                QTransform moved;
                const Result<DocumentState> played = PlayOnFile(*script, picture.entry, progress, picture.exif, moved);
                if (!played)
                    return tl::unexpected(played.error());
                picture.pixels = FlattenDocument(*played, {}, progress);
                if (played->pixelFormat == FormatGray8 || played->pixelFormat == FormatGray16)
                    picture.pixels = IP_GreyUnlessTinted(picture.pixels);
                MoveMarks(picture, before, moved);
                return {};
            }};
}

// Layers stay layers, which no step of a batch can do.
Result<> SaveLayered(CDataManager& dataManager, const ActionScriptPtr& script, const DirEntryRefCountPtr& entry,
    const ActionOptions& options, uint32_t format, const BatchFileWork& work)
{
    SaveAsParams params;
    Result<DocumentState> played
        = PlayOnFile(*script, entry, work.progress, params.exifOverrides, params.moved.emplace());
    if (!played)
        return tl::unexpected(played.error());
    params.mode = SaveAsMode::Silent;
    params.optionsKey.clear(); // it chooses nothing for the next "Save as"
    params.sourcePath = work.source;
    params.document = std::make_shared<const DocumentState>(std::move(*played));
    params.targetPath = work.target;
    params.targetFormat = format;
    params.options = options.encoderOptions;
    params.keepMetadata = options.keepsMetadata;
    params.keepCatalogData = options.keepsCatalogData || work.source == work.target;
    params.originals = work.originals ? work.originals : &dataManager.GetOriginalsController();
    params.keepOriginal = work.originals != nullptr;
    params.progress = [&](int done, int total) { return !work.progress || work.progress(done, total); };
    if (work.existing == ImageSaver::Existing::Change) // others may have saved it since it was read
        params.aroundWriting = [&](const std::function<int()>& write) {
            const Result<> isUnchanged = work.beforeReplacing();
            return isUnchanged ? write() : ToPlugInError(isUnchanged.error());
        };
    const CEditedMarks marks(entry);
    std::function<void()> moveFaces;
    if (work.existing == ImageSaver::Existing::Change)
        params.onMoved = [&](QSize before, QSize now, const QTransform& points) {
            moveFaces = [=, &marks] { marks.Move(before, now, points); };
        };
    if (!SaveImageAs(params))
        return Failure(Str(TextOfPlugInError(params.error)).toStdString(), params.error);
    if (moveFaces)
        moveFaces();
    return {};
}

// Where the result of one picture goes.
class CTargetNames {
public:
    explicit CTargetNames(const ActionOptions& options)
        : m_options(options)
    {
    }

    [[nodiscard]] BatchOutput For(const BatchSource& source)
    {
        const IDirEntry& entry = *source.entry;
        BatchOutput output{.format = m_options.format, .options = m_options.encoderOptions};
        const bool isWritable = (entry.CanSave() || source.GetFormat() == s_layered) && !entry.IsReadOnly();
        if (m_options.output == ActionOptions::Output::OverSource && isWritable) {
            output.path = source.path;
            output.changesPicture = true;
            if (output.format = source.GetFormat(); output.format != m_options.format)
                output.options.clear();
            return output;
        }
        const QString folder
            = m_options.output == ActionOptions::Output::Folder ? m_options.folder : GetParentPath(source.path);
        const QString base = PathCombine(folder, GetBatchBaseName(GetFileNamePart(source.path)));
        const QString extension = PlugInManager::GetInstance().GetExtensionForFormat(output.format);
        const bool isNumbered = m_options.output == ActionOptions::Output::BesideSource && isWritable;
        output.path = AppendExtension(isNumbered ? base + u"_0"_s : base, extension);
        if (m_options.ifThere == ActionOptions::IfThere::Rename)
            for (int number = 0; m_given.contains(output.path) || FileExists(FindSpelling(output.path)); ++number)
                output.path = AppendExtension(base + u"_%1"_s.arg(number), extension);
        m_given.insert(output.path);
        return output;
    }

private:
    const ActionOptions m_options;
    QSet<QString> m_given;
};

} // namespace

QStringList DescribeObstacles(const CActionScript& script, const std::vector<int>& layerKinds)
{
    const auto nameOf = [](int kind) { return GetAdjustmentLayerDisplayName(AdjustmentType(kind)); };
    QStringList sentences;
    for (const ScriptObstacle& obstacle : script.FindObstacles(layerKinds)) {
        const int number = obstacle.layer + 1;
        if (obstacle.kind == ScriptObstacle::TooFewLayers) {
            sentences << (obstacle.actual == 1
                    ? Str(25749, "This action needs %1 layers, but the picture has only one.").arg(obstacle.required)
                    : Str(25748, "This action needs %1 layers, but the picture has %2.")
                          .arg(obstacle.required)
                          .arg(obstacle.actual));
            continue;
        }
        if (obstacle.required == ImageLayerKind) {
            sentences << Str(25798, "Layer %1 must be a picture layer.").arg(number);
            continue;
        }
        const QString needed = obstacle.required == TextLayerKind
            ? Str(41083, "Layer %1 must be a text layer.").arg(number)
            : Str(25799, "Layer %2 must be an adjustment layer of the kind “%1”.")
                  .arg(nameOf(obstacle.required))
                  .arg(number);
        const QString found = obstacle.actual == ImageLayerKind ? Str(25800, "The layer is a picture layer.")
            : obstacle.actual == TextLayerKind
            ? Str(41084, "The layer is a text layer.")
            : Str(25801, "The layer is an adjustment layer of the kind “%1”.").arg(nameOf(obstacle.actual));
        sentences << needed + u' ' + found;
    }
    return sentences;
}

Result<CDIBPtr> PlayOnPixels(const CActionScript& script, CDIBPtr pixels, const ScriptRun& run,
    const std::optional<CameraSettings>& camera, QTransform* moved)
{
    EditState state;
    { // nobody else holds on to the pixels while the steps replace them
        CEMMultiLayerManager document;
        // A grey document would keep sepia out. What has no tint in the end becomes grey again.
        document.SetPixelFormat(!pixels->IsGrayscale() ? pixels->GetPixelFormat()
                : pixels->Is16BitPerChannel()          ? FormatRGBA64
                                                       : FormatBGR24);
        document.SetCameraSettings(camera);
        if (!pixels->HasAlpha())
            pixels = IP_ConvertPixelFormat(
                pixels, pixels->Is16BitPerChannel() ? FormatRGBA64 : FormatBGRA32, PartOf(run.progress, 0, 0));
        if (document.InsertLayer(std::exchange(pixels, {}), -1, {}) != 0)
            return Failure(Str(TextOfPlugInError(PlugInNoMemory)).toStdString());
        state.document = document.GetState();
    }
    if (const Result<> played = Play(script, state, run); !played)
        return tl::unexpected(played.error());
    if (moved)
        *moved = state.geometry;
    return FlattenDocument(state.document, {}, run.progress);
}

BatchStep MakeActionStep(const ActionScriptPtr& script)
{
    return {script->GetName(), [script](BatchPicture& picture, const Progress& progress) -> Result<> {
                const bool wasGrey = picture.pixels->IsGrayscale();
                const QSize resolution = ResolutionOf(*picture.pixels), before = picture.pixels->GetSize();
                QTransform moved;
                const Result<CDIBPtr> played = PlayOnPixels(*script, std::exchange(picture.pixels, {}),
                    MakeRun(*script, picture.entry, progress),
                    picture.metadata ? GetShootingInfo(picture.metadata->GetExif()) : std::nullopt, &moved);
                if (!played)
                    return tl::unexpected(played.error());
                if (*played)
                    TellResolution(resolution, ResolutionOf(**played), picture.exif);
                picture.pixels = wasGrey ? IP_GreyUnlessTinted(*played) : *played;
                MoveMarks(picture, before, moved);
                if (wasGrey && picture.pixels && !picture.pixels->IsGrayscale())
                    picture.profile.clear(); // it describes greys
                return {};
            }};
}

BatchJob MakeActionJob(CDataManager& dataManager, const ActionScriptPtr& script, const CDirRefTable& pictures,
    const ActionOptions& options)
{
    BatchJob job{.pictures = pictures,
        .existing = OverWriteMode(options.ifThere),
        .asksAboutLosses = false,
        .mostMemory = uint64_t(1) << 30}; // more pictures at a time wouldn't be faster: each step works on all cores
    job.plan = [=, &dataManager, names = std::make_shared<CTargetNames>(options)](
                   const BatchSource& source) -> Result<std::vector<BatchOutput>> {
        const auto refuse = [](const QString& why) { return Failure(why.toStdString()); };
        if (script->GetAnalysis().isSelectionOnly)
            return refuse(Str(25747, "This action only makes selections. Run it in Edit mode."));
        const bool isLayered = source.GetFormat() == s_layered;
        const Result<std::vector<int>> layers = isLayered ? GetLayerKindsOfFile(source.path) : std::vector<int>{0};
        if (!layers)
            return refuse(layers.error().code == PlugInUnsupported
                    ? Str(27, "A newer version of the program saved this file.")
                    : Str(TextOfPlugInError(layers.error().code)));
        if (script->GetAnalysis().GetKind() == ScriptAnalysis::Kind::Layers)
            if (const QStringList obstacles = DescribeObstacles(*script, *layers); !obstacles.isEmpty())
                return refuse(obstacles.join(u"  "_s));

        BatchOutput output = names->For(source);
        output.keepsMetadata = options.keepsMetadata;
        output.keepsTime = options.keepsDate;
        output.keepsCatalogData = options.keepsCatalogData;
        if (output.format == s_layered) {
            output.write = [=, &dataManager, entry = source.entry, format = output.format](const BatchFileWork& work) {
                return SaveLayered(dataManager, script, entry, options, format, work);
            };
        } else {
            output.pixelFormat = options.pixelFormat;
            output.steps.push_back(isLayered ? MakeLayersStep(script) : MakeActionStep(script));
            output.copiesInSteps = 2; // what a step makes, and what it needs meanwhile
            if (isLayered) {
                output.pages = {0}; // the others are layers
                output.copiesInSteps += int(layers->size());
            }
            if (options.convertsColours)
                output.steps.push_back(MakeColourStep(options));
        }
        return std::vector{std::move(output)};
    };
    return job;
}

BatchReport RunScript(CDataManager& dataManager, const ActionScriptPtr& script, const CDirRefTable& pictures,
    const ActionOptions& options, IBatchHost& host)
{
    return RunBatch(dataManager, MakeActionJob(dataManager, script, pictures, options), host);
}
