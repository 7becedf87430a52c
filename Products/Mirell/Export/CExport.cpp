#include "Products/Mirell/Export/CExport.h"

#include "Common/Catalog/Folders/NameTemplate.h"
#include "Common/PImage/Develop/DevelopProcessing.h"
#include "Common/PImage/Develop/Geometry/CDevelopMove.h"
#include "Common/PImage/Develop/Settings/DevelopText.h"
#include "Common/RImage/DevelopSource.h"
#include "Common/RImage/EncoderOptions.h"
#include "Common/RImage/Image.h"
#include "Common/Settings/COptions.h"
#include "Common/Utils/PathUtils.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/Batch/Dialogs/RunBatchWithProgress.h"
#include "Products/Mirell/Batch/Pipeline/BatchSteps.h"
#include "Products/Mirell/DevelopMode/MergeSettings.h"
#include "Products/Mirell/Export/ExportActions.h"

using namespace orv;

namespace {

IExportActions* s_actions = nullptr;

QString MakeName(const CExportSettings& settings, const BatchSource& source)
{
    const QString extension = GetBatchExtension(source.path, settings.format);
    if (!settings.renames)
        return AppendExtension(GetBatchBaseName(source.path), extension);
    const NameTemplate name{
        .pattern = settings.nameTemplate, .numbering = settings.hasNumbers ? Numbering::Numbers : Numbering::Letters};
    return ExpandNameTemplate(
        name, GetFileNamePart(source.path), extension, source.index + settings.startNumber, &*source.entry);
}

// Camera files are developed into the wanted colours at once: others would lose what these can't hold.
QString WithProfile(const QString& developText, const QString& profile)
{
    return IsKnownColorProfileName(profile) ? SetColorProfileInSettings(developText, profile) : developText;
}

BatchStep MakeDevelopStep(const QString& text)
{
    return {Str(133075, "Develop"), [text](BatchPicture& picture, const Progress& progress) -> Result<> {
                if (picture.isRaw) // the decoder has done it with the sensor's values
                    return {};
                const QSize before = picture.pixels->GetSize();
                picture.pixels = ApplyDevelopProcessing(picture.pixels, text, {}, 1, progress);
                if (picture.metadata) {
                    const auto moved = std::make_shared<CMetadataList>(*picture.metadata);
                    MoveRegions(*moved, {ReadDevelopGeometry({}), ReadDevelopGeometry(text), before});
                    picture.metadata = moved;
                }
                if (picture.pixels)
                    picture.fullSize = picture.pixels->GetSize(); // it may be turned or cropped
                return {};
            }};
}

} // namespace

void SetExportActions(IExportActions* actions)
{
    s_actions = actions;
}

IExportActions* GetExportActions()
{
    return s_actions;
}

BatchJob CExport::MakeJob() const
{
    BatchJob job{.pictures = m_pictures,
        .existing = OWM_RENAME,
        .numbersFromOne = true,
        .asksAboutLosses = false,
        .pixels = m_pixels,
        .profile = m_profile,
        .metadata = m_metadata,
        .moveMarks = m_moveMarks};
    const auto playing = std::make_shared<std::mutex>(); // actions are played one at a time
    job.plan = [settings = m_settings, hasPixels = !m_pixels.IsEmpty(), page = m_page, inputProfile = m_inputProfile,
                   playing](const BatchSource& source) -> Result<std::vector<BatchOutput>> {
        std::vector<BatchOutput> outputs;
        for (const CExportSettings& wanted : settings) {
            const BatchFolder target{wanted.isBesidePicture ? QString() : wanted.folder,
                wanted.isBesidePicture && wanted.hasSubfolder ? wanted.subfolder : QString()};
            const Result<QString> folder = target.For(source.path, source.firstPath);
            if (!folder)
                return Failure(folder.error().message);
            BatchOutput output{.path = PathCombine(*folder, MakeName(wanted, source)),
                .format = wanted.format,
                .options = wanted.options.isEmpty() ? LoadEncoderOptions(
                               QString::fromUtf16(ApplicationKeyPath), QStringLiteral("SaveOptions"), wanted.format)
                                                    : wanted.options,
                .pages = {page},
                .leavesPagesOut = page > 0, // it was looked at
                .pixelFormat = wanted.pixelFormat,
                .keepsMetadata = wanted.keepsMetadata,
                .keepsTime = wanted.keepsTime,
                .keepsCatalogData = wanted.keepsCatalogData,
                .resolution = wanted.GetPixelsPerInch()};

            const bool isRaw = source.entry->IsRaw() && !hasPixels;
            if (wanted.isDeveloped && !wanted.developText.isEmpty() && !hasPixels) {
                const Result<MergedSettings> merged
                    = MergeSettings(source.entry, {.text = wanted.developText, .areOnTop = !isRaw});
                if (!merged)
                    return tl::unexpected(merged.error());
                output.steps.push_back(MakeDevelopStep(merged->text));
                if (isRaw)
                    output.developSettings = merged->text.isEmpty() ? QStringLiteral("") : merged->text; // never null
            }
            if (isRaw && wanted.convertsColours) {
                if (!output.developSettings && source.GetImage().CanOpen()) // which reads the stored ones
                    output.developSettings = source.GetImage().GetDevelopSettings();
                output.developSettings = WithProfile(output.developSettings.value_or(QString()), wanted.profile);
            }
            if (wanted.resizes)
                AddResizeStep(output, [wanted](QSize size) -> Result<QSize> { return wanted.ComputeSize(size); },
                    {.method = wanted.method, .sharpness = float(wanted.sharpness)});
            if (wanted.convertsColours || source.entry->IsRaw())
                output.steps.push_back(MakeProfileStep(
                    wanted.convertsColours ? wanted.profile : QString(), wanted.renderingIntent, inputProfile));
            if (wanted.hasAction)
                output.afterwards = [action = wanted.action, playing](const DirEntryRefCountPtr& file) -> Result<> {
                    const std::lock_guard lock(*playing);
                    if (!s_actions || !s_actions->GetNames().contains(action))
                        return Failure(Str(25663, "The action doesn't exist any more").toStdString());
                    return s_actions->Play(action, file);
                };
            outputs.push_back(std::move(output));
        }
        return outputs;
    };
    return job;
}

FileChanges CExport::PerformExport(QWidget* owner, CDataManager& dataManager) const
{
    const QString title = Str(22502, "Export pictures");
    const BatchReport report = RunBatchWithProgress(owner, title, dataManager, MakeJob());
    ShowBatchLog(owner, report, title, {.isHidden = true});
    return report.changes;
}
