#include "Products/Mirell/Batch/Convert/CBatchFileConvertParams.h"

#include "Common/Presets/JsonFields.h"
#include "Common/RImage/EncoderOptions.h"
#include "Common/RImage/Image.h"
#include "Common/RImage/SaveImageAs.h"
#include "Common/Utils/PathUtils.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/Batch/Private/EncoderBlocks.h"

#include <cerrno>

using namespace Qt::StringLiterals;
using namespace orv;

namespace {

constexpr std::array s_existing{"OWM_ASK", "OWM_SKIP", "OWM_REPLACE", "OWM_RENAME"};
constexpr std::array s_folders{"FOLDER_OUTPUT_SOURCE", "FOLDER_OUTPUT_SPECIFIC"};
constexpr std::array s_sizes{"VECTOR_SOURCE", "VECTOR_SPECIFIC"};
constexpr std::array s_pages{"CONVERT_ALL", "CONVERT_FIRST_ONLY"};
constexpr std::array s_files{"OUTPUT_MERGED", "OUTPUT_SPLIT", "OUTPUT_MATCHED"};

// These presets have 0 and 1 for their switches.
template<class Visitor, class Flag>
void VisitSwitch(Visitor& visit, const char* key, Flag& flag)
{
    int number = flag;
    visit(key, number);
    if constexpr (!std::is_const_v<Flag>)
        flag = number != 0;
}

struct FileOptions {
    template<class Self, class Visitor>
    static void Visit(Self& self, Visitor& visit)
    {
        VisitSwitch(visit, "PreserveLastModified", self.keepsTime);
        VisitSwitch(visit, "RemoveOriginalFiles", self.removesOriginals);
        VisitSwitch(visit, "PreserveMetadata", self.keepsMetadata);
        VisitSwitch(visit, "PreserveDatabase", self.keepsCatalogData);
    }
};

struct AdvancedSettings {
    template<class Self, class Visitor>
    static void Visit(Self& self, Visitor& visit)
    {
        VisitSwitch(visit, "Antialiasing", self.isSmoothed);
        visit("MultiPageInput", self.pages, s_pages);
        visit("MultiPageOutput", self.files, s_files);
        int ownSize = self.hasOwnSize ? 0 : 1;
        visit("ResolutionType", ownSize, s_sizes);
        if constexpr (!std::is_const_v<Self>)
            self.hasOwnSize = ownSize == 0;
        visit("ResolutionSize", self.megapixels);
    }
};

struct OutputLocation {
    template<class Self, class Visitor>
    static void Visit(Self& self, Visitor& visit)
    {
        visit("Overwrite", self.target.existing, s_existing);
        int place = self.target.place == BatchTarget::Folder;
        visit("FolderOutput", place, s_folders);
        if constexpr (!std::is_const_v<Self>)
            self.target.place = place ? BatchTarget::Folder : BatchTarget::BesidePictures;
        visit("SpecificFolderPath", self.target.folder);
    }
};

struct SubFolder {
    template<class Self, class Visitor>
    static void Visit(Self& self, Visitor& visit)
    {
        VisitSwitch(visit, "SubFolderEnabled", self.target.hasSubfolder);
        visit("SubFolderName", self.target.subfolder);
    }
};

template<class Group>
QJsonObject Write(const CBatchFileConvertParams& params)
{
    JsonFieldWriter writer;
    Group::Visit(params, writer);
    return writer.object;
}

template<class Group>
bool Read(const QJsonValue& group, CBatchFileConvertParams& params)
{
    const QJsonObject object = group.toObject();
    JsonFieldReader reader(object);
    Group::Visit(params, reader);
    return reader.isGood;
}

// The picture that has the name goes when the new file is safe.
struct CMakeRoom final : IOriginalsController {
    explicit CMakeRoom(const BatchFileWork& work)
        : work(work)
    {
    }
    Result<> KeepOriginal(const QString& /*path*/) override { return {}; }
    void OnReplaced(const QString& /*path*/) override { }
    Result<> PutAside(const QString& /*path*/) override
    {
        return work.existing == ImageSaver::Existing::Fail ? Failure("another file was first", EEXIST)
                                                           : work.beforeReplacing();
    }
    const BatchFileWork& work;
};

// Cameras' own files can become DNG files, which hold the sensor's values.
Result<> WriteDng(const BatchFileWork& work, bool keepsMetadata)
{
    SaveAsParams params;
    params.sourcePath = work.source;
    params.targetPath = work.target;
    params.targetFormat = FormatId("DNG");
    params.keepMetadata = keepsMetadata;
    params.mode = SaveAsMode::Silent;
    params.progress = work.progress;
    CMakeRoom room(work);
    params.originals = &room;
    if (SaveImageAs(params))
        return {};
    return Failure(Str(TextOfPlugInError(params.error)).toStdString(), params.error);
}

// Most formats have one page: their files needn't be opened for that.
int CountPages(const BatchSource& source)
{
    const uint32_t format = PlugInManager::GetInstance().GetFormatIdForPath(source.path);
    if (format == FormatId("JPG") || source.entry->IsRaw())
        return 1;
    Image& image = source.GetImage();
    if (image.HasInfoFlag2())
        (void)image.ReadAllPageInfo();
    return std::max(image.GetPageCount(), 1);
}

} // namespace

CBatchFileConvertParams::CBatchFileConvertParams()
    : format(FormatId("JPG"))
{
}

QJsonObject CBatchFileConvertParams::ToJson() const
{
    QJsonObject location = Write<OutputLocation>(*this);
    location[u"SubFolder"] = Write<SubFolder>(*this);
    return {{u"Version"_s, CORVPreset::MakeVersion(1, 0)}, {u"OutputLocation"_s, location},
        {u"FileOptions"_s, Write<FileOptions>(*this)}, {u"AdvancedSettings"_s, Write<AdvancedSettings>(*this)},
        {u"FormatSettings"_s, WriteFormatSettings(format, options)}};
}

PresetResult CBatchFileConvertParams::FromJson(const QJsonObject& own)
{
    if (const PresetResult result = CORVPreset::ReadVersion(own, 1); !Succeeded(result))
        return result;
    CBatchFileConvertParams read;
    const QJsonObject location = own[u"OutputLocation"].toObject();
    if (!Read<FileOptions>(own[u"FileOptions"], read) || !Read<AdvancedSettings>(own[u"AdvancedSettings"], read)
        || !Read<OutputLocation>(location, read) || !Read<SubFolder>(location[u"SubFolder"], read)
        || read.megapixels < 0 || read.megapixels > MostMegapixels)
        return PresetResult::BadKey;
    const PresetResult result = ReadFormatSettings(own[u"FormatSettings"].toObject(), read.format, read.options);
    if (Succeeded(result))
        *this = read;
    return result;
}

bool CBatchFileConvertParams::CanHoldPages() const
{
    const PlugInFormat* described = PlugInManager::GetInstance().FindSaveFormat(format);
    return described && described->flags & ORV_F_MULTIPAGE && !(described->flags & ORV_F_LAYERS);
}

BatchJob CBatchFileConvertParams::MakeJob(const CDirRefTable& pictures) const
{
    BatchJob job{.pictures = pictures, .existing = target.existing, .removesSources = removesOriginals};
    job.plan = [params = *this](const BatchSource& source) -> Result<std::vector<BatchOutput>> {
        const Result<QString> folder = params.target.For(source.path, source.firstPath);
        if (!folder)
            return Failure(folder.error().message);
        const bool isDng = params.format == FormatId("DNG");
        if (isDng && (!source.entry->IsRaw() || source.GetFormat() == FormatId("DNG")))
            return Failure(Str(133122, "Only camera files of other kinds can be converted to DNG.").toStdString());
        const QString base = PathCombine(*folder, GetBatchBaseName(source.path));
        const QString extension = isDng ? u"dng"_s : GetBatchExtension(source.path, params.format);
        BatchOutput output{.path = AppendExtension(base, extension),
            .format = params.format,
            .options = params.options,
            .area = params.hasOwnSize ? 0 : params.megapixels * 1'000'000,
            .keepsMetadata = params.keepsMetadata,
            .keepsReadOnly = true,
            .keepsTime = params.keepsTime,
            .keepsCatalogData = params.keepsCatalogData};
        if (isDng)
            output.write = [keeps = params.keepsMetadata](const BatchFileWork& work) { return WriteDng(work, keeps); };

        const bool canHoldPages = params.CanHoldPages();
        const bool isSplit = !canHoldPages || params.files == Files::OnePerPage;
        output.leavesPagesOut = params.pages == Pages::First;
        if (output.leavesPagesOut)
            output.pages = {0};
        output.joinsLast = canHoldPages && params.files == Files::Merged;
        const int pages = isSplit && params.pages == Pages::All && !isDng ? CountPages(source) : 1;
        if (pages == 1)
            return std::vector{output};
        std::vector<BatchOutput> outputs;
        const int digits = int(QString::number(pages).size());
        for (int page = 0; page < pages; ++page) {
            output.path = AppendExtension(base + u"_p%1"_s.arg(page + 1, digits, 10, QChar(u'0')), extension);
            output.pages = {page};
            outputs.push_back(output);
        }
        return outputs;
    };
    return job;
}
