#include "Common/RImage/Private/WriteSavedPages.h"

#include "Common/LayerEngine/CEMLayerRenderer.h"
#include "Common/Metadata/CRegions.h"
#include "Common/Metadata/RelatedPaths.h"
#include "Common/MetadataBlocks/ExifTags.h"
#include "Common/PImage/CDIB.h"
#include "Common/PImage/Colour/CColorTransform.h"
#include "Common/PImage/Convert.h"
#include "Common/PImage/Filters/Geometry/CCrop.h"
#include "Common/PImage/Geometry.h"
#include "Common/PImage/Measure.h"
#include "Common/Platform/FileName.h"
#include "Common/RImage/DevelopSource.h"
#include "Common/RImage/Image.h"
#include "Common/RImage/ImageSaver.h"
#include "Common/RImage/OutputPage.h"
#include "Common/RImage/Private/WriteDng.h"
#include "Common/Utils/PathUtils.h"
#include "Common/Utils/ResourceLibrary.h"

#include <QImage>

namespace orv {

namespace {

Result<> PutOtherPictureAside(const SaveAsParams& params)
{
    if (IsSameFile(params.sourcePath, params.targetPath) || !FileExists(params.targetPath))
        return {};
    return params.originals ? params.originals->PutAside(params.targetPath) : TrashPicture(params.targetPath);
}

class CPagesWriter {
public:
    CPagesWriter(
        const SaveAsParams& params, const PlugInFormat& format, Image* source, const ISaveDialogs::Report& report)
        : m_params(params)
        , m_format(format)
        , m_source(source)
        , m_report(report)
        , m_isAnimation(source && source->GetPageCount() > 1 && source->IsAnimated())
        , m_isOverSource(IsSameFile(params.sourcePath, params.targetPath))
    {
        if (m_params.document && m_source && m_source->IsLayeredDocument()) // its layers are edited undeveloped
            m_source->SetDevelopSettings(QStringLiteral(""));
    }

    int Run()
    {
        // A page that is changed in its own file leaves the others as they are.
        const bool hasPages = m_source && m_format.flags & ORV_F_MULTIPAGE && !(m_format.flags & ORV_F_LAYERS)
            && m_source->GetPageCount() > 1 && !(m_isAnimation && m_params.pixels);
        const bool isChanged = m_params.pixels || m_params.turnDegrees % 360 != 0 || !m_params.crop.isEmpty();
        const bool keepsOthers = hasPages && isChanged && m_isOverSource && !m_isAnimation && m_params.keepMetadata
            && m_params.embedProfile && m_source->GetFormatID() == m_format.code;
        const bool writesAll = hasPages && !keepsOthers;
        m_steps = 2 * (writesAll ? m_source->GetPageCount() : 1);

        ImageSaver saver;
        saver.SetOptions(m_params.options);
        saver.SetExisting(m_isOverSource ? ImageSaver::Existing::Change : ImageSaver::Existing::Replace);
        saver.BeforeReplacing([this] { return PutOtherPictureAside(m_params); });
        saver.SetOriginalsController(m_isOverSource && m_params.keepOriginal ? m_params.originals : nullptr);
        saver.SetProgress(Progress(Str(3416, "Saving %1…").arg(NameOf(m_params.targetPath))));
        if (const int result = saver.Open(m_format.code, m_params.targetPath,
                keepsOthers ? ImageSaver::OtherPages::Keep : ImageSaver::OtherPages::Drop))
            return result;
        for (int i = 0; i < m_steps / 2; ++i) {
            const int number = writesAll ? i : m_params.page;
            PageToSave page;
            m_step = 2 * i;
            int result = Prepare(number, page);
            ++m_step;
            if (result == PlugInOk && m_params.document && m_format.flags & ORV_F_LAYERS)
                result = WriteLayeredPages(saver, *m_params.document, page, m_params.keepDeepLayers,
                    Progress(Str(3416, "Saving %1…").arg(NameOf(m_params.targetPath))));
            else if (result == PlugInOk)
                result = saver.WritePage(page, keepsOthers ? number : -1);
            if (result != PlugInOk)
                return result;
        }
        return m_report({}, 1, 1) ? saver.Close() : int(PlugInCancelled);
    }

private:
    static QString NameOf(const QString& path) { return ToDisplayName(GetFileNamePart(path)); }

    // Each page has two steps: decoding and encoding.
    PlugInProgress Progress(const QString& text) const
    {
        return [this, text](int done, int total) {
            constexpr int Fine = 1000;
            const int part = total > 0 ? int(int64_t(std::min(done, total)) * Fine / total) : 0;
            return m_report(text, m_step * Fine + part, m_steps * Fine);
        };
    }

    int Decode(int number, bool withPixels, PageToSave& page) const
    {
        DecodeParams decode;
        decode.keepAlpha = true;
        decode.deepOutput = m_params.keepHighBitDepth;
        // Not from the developed variant, which is a JPEG file.
        decode.mode = m_source->GetDevelopSettings().isEmpty() ? m_params.decodeMode : DecodeMode::Normal;
        decode.progress = Progress(Str(3413, "Opening") + u' ' + NameOf(m_source->GetSourceName()));
        if (m_source->SetCurrentPage(number) != PlugInOk || (withPixels && !m_source->Decode(decode)))
            return m_source->GetLastError();
        page = PageToSave::Of(*m_source);
        m_source->ClearPage();
        return PlugInOk;
    }

    int Prepare(int number, PageToSave& page) const
    {
        const bool isMeant = number == m_params.page;
        if (m_source)
            if (const int result = Decode(number, !isMeant || !m_params.pixels, page))
                return result;
        if (isMeant && m_params.pixels)
            page.pixels = m_params.pixels;
        if (isMeant || m_isAnimation) { // frames have one size
            const bool isElsewhere = m_source && isMeant && m_params.moved;
            QTransform points = isElsewhere ? *m_params.moved : QTransform();
            QSize before = page.pixels ? page.pixels->GetSize() : QSize(); // only made smaller: all is in its place
            if (isElsewhere)
                before = {m_source->GetNativeWidth(), m_source->GetNativeHeight()};
            page.pixels = TurnAndCrop(page.pixels, points);
            if (m_source && page.pixels)
                page.metadata = MoveRegions(page.metadata, before, page.pixels->GetSize(), points, {},
                    m_isAnimation || number > 0 ? std::nullopt : std::optional(0)); // later pages only tell their own
            if (m_source && page.pixels && m_params.onMoved
                && (m_source->GetPageCount() == 1 || m_source->IsLayeredDocument()))
                m_params.onMoved(before, page.pixels->GetSize(), points);
            if (isMeant && m_params.regained && page.metadata && page.pixels) {
                const auto all = std::make_shared<CMetadataList>(*page.metadata);
                AddRegions(*all, *m_params.regained, page.pixels->GetSize());
                page.metadata = all;
            }
        }
        if (page.pixels)
            Describe(isMeant, page);
        return page.pixels ? PlugInOk : PlugInNoMemory;
    }

    // `points` goes on telling where they are.
    CDIBPtr TurnAndCrop(CDIBPtr pixels, QTransform& points) const
    {
        if (pixels && m_params.turnDegrees % 360 != 0) {
            points *= QImage::trueMatrix(
                QTransform().rotate(m_params.turnDegrees), pixels->GetWidth(), pixels->GetHeight());
            pixels = IP_Rotate90(pixels, m_params.turnDegrees);
        }
        CCropParams crop;
        crop.m_cropRect = pixels ? m_params.crop & pixels->GetRect() : QRect();
        if (crop.m_cropRect.isEmpty())
            return pixels;
        points *= QTransform::fromTranslate(-crop.m_cropRect.x(), -crop.m_cropRect.y());
        return CCrop().Apply(pixels, crop);
    }

    void Describe(bool isMeant, PageToSave& page) const
    {
        auto list = std::make_shared<CMetadataList>();
        ExifMetadata exif;
        if (m_params.keepMetadata && page.metadata)
            list->Add(*page.metadata);
        if (m_params.keepMetadata && isMeant) {
            if (m_params.metadata)
                list->Add(*m_params.metadata);
            exif = m_params.exifOverrides;
            page.orientation = exif.GetInteger(ExifTag::Orientation, page.orientation);
        }

        if (!m_params.keepCatalogData) // the catalog would take it from the new file
            if (auto others = RemoveMetadataKinds(*list, RemoveOwn))
                list = std::move(others);
        list->RemoveKind(MetadataKind::ColorProfile);
        const QByteArray profile = isMeant ? ProfileOfSavedPage(m_params, m_source) : m_source->GetColorProfile();
        const bool mayDiffer = !m_source || m_source->IsRAW(); // from what the camera has said
        const bool hasExif = list->HasKind(MetadataKind::Exif);
        if (!profile.isEmpty() && m_params.embedProfile && m_format.blobs & 1U << ORV_BLOB_ICC) {
            list->Add(std::make_shared<CMetadataItem>(MetadataKind::ColorProfile, profile));
            if (mayDiffer && hasExif)
                SetColourSpace(exif, !CColorTransform::Make({.from = profile}));
        } else if (!profile.isEmpty() || mayDiffer) { // without a profile these are the usual colours
            page.pixels = ConvertToUsualColours(page.pixels, profile);
            if (hasExif)
                SetColourSpace(exif, true);
        }
        const auto changed = exif.IsEmpty() ? nullptr : BuildMetadataList(list.get(), {.exif = &exif});
        page.metadata = changed ? changed : list;
    }

    const SaveAsParams& m_params;
    const PlugInFormat& m_format;
    Image* m_source;
    const ISaveDialogs::Report& m_report;
    bool m_isAnimation, m_isOverSource;
    int m_step = 0, m_steps = 1;
};

} // namespace

QByteArray ProfileOfSavedPage(const SaveAsParams& params, Image* source)
{
    if (const auto given = params.metadata ? params.metadata->FindItem(MetadataKind::ColorProfile) : nullptr)
        return given->Bytes();
    return source && source->SetCurrentPage(params.page) == PlugInOk ? source->GetColorProfile() : QByteArray();
}

int WriteSavedPages(const SaveAsParams& params, Image* source, const ISaveDialogs::Report& report)
{
    if (params.targetFormat == FormatId("DNG") && params.offersDng
        && !IsSameFile(source->GetSourceName(), params.targetPath))
        return WriteDng(*source, {params.targetPath, params.keepMetadata, [&] { return PutOtherPictureAside(params); }},
            [&](int done, int total) { return report({}, done, total); });

    const PlugInFormat* format = PlugInManager::GetInstance().FindSaveFormat(params.targetFormat);
    if (!format || !params.document)
        return format ? CPagesWriter(params, *format, source, report).Run() : int(PlugInNoFormat);

    const bool keepsLayers = format->flags & ORV_F_LAYERS;
    if (keepsLayers && (params.turnDegrees % 360 != 0 || !params.crop.isEmpty()))
        return PlugInWrongArgument;
    SaveAsParams flat = params;
    flat.embedProfile |= keepsLayers; // else page 0 would get other colours than the layers
    const bool isDeep = keepsLayers ? params.keepDeepLayers : params.keepHighBitDepth;
    bool goesOn = true;
    flat.pixels = FlattenDocument(*params.document, {.depth = isDeep ? PixelDepth::Full : PixelDepth::Low},
        [&](int, int) { return goesOn = report({}, 0, 1); });
    const PixelFormat own = params.document->pixelFormat;
    if (!keepsLayers && (own == FormatGray8 || own == FormatGray16))
        flat.pixels = IP_GreyUnlessTinted(flat.pixels);
    return flat.pixels ? CPagesWriter(flat, *format, source, report).Run()
                       : int(goesOn ? PlugInNoMemory : PlugInCancelled);
}

} // namespace orv
