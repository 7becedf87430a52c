#include "Common/LayerEngine/File/CORVCFileFactory.h"

#include "Common/LayerEngine/BlankPixels.h"
#include "Common/LayerEngine/CEMLayerRenderer.h"
#include "Common/LayerEngine/CEMMultiLayerManager.h"
#include "Common/LayerEngine/File/LayerDescriptions.h"
#include "Common/PImage/Adjustments/AdjustmentKinds.h"
#include "Common/PImage/CDIBFactory.h"
#include "Common/PImage/Convert.h"
#include "Common/PImage/Measure.h"
#include "Common/Utils/CXMLParser.h"

using namespace Qt::StringLiterals;

namespace orv {

namespace {

using Type = CORVCFilePage::Type;

template<typename T>
using Read = tl::expected<T, ORVCResult>;

QString Describe(std::span<const CORVCFilePage> pages)
{
    CXMLParser xml;
    xml.CreateDocument();
    CXMLNode* first = pages.front().Save(*xml.GetRoot());
    for (CORVCFilePage copy : pages.subspan(1)) {
        // Colour tables have megabytes: together they would be more than a description may have.
        if (dynamic_cast<const CAdjustmentLayerColorLUTSettings*>(copy.layer.adjustment.get()))
            copy.layer.adjustment = std::make_shared<CAdjustmentLayerColorLUTSettings>();
        copy.Save(*first);
    }
    return xml.ToString();
}

// The page itself, then those of which it has a copy.
Read<std::vector<CORVCFilePage>> ReadDescription(const QString& description)
{
    CXMLParser xml;
    if (!xml.Parse(description))
        return tl::unexpected(ORVCResult::Damaged);
    CXMLNode* own = xml.GetRoot()->FindChild(CORVCFilePage::ElementName);
    if (!own)
        return tl::unexpected(ORVCResult::OlderForm);
    std::vector<CXMLNode*> elements = own->GetChildrenNamed(CORVCFilePage::ElementName);
    elements.insert(elements.begin(), own);
    std::vector<CORVCFilePage> pages;
    for (const CXMLNode* element : elements)
        if (const ORVCResult result = pages.emplace_back().Load(*element); result != ORVCResult::Ok)
            return tl::unexpected(result);
    return pages;
}

CDIBPtr AsStored(const CDIBPtr& pixels, bool keepsDepth)
{
    if (!pixels)
        return {};
    const bool isGrey = pixels->GetPixelFormat() == FormatGray8 || pixels->GetPixelFormat() == FormatGray16;
    const bool isDeep = keepsDepth && pixels->Is16BitPerChannel();
    const PixelFormat format = isGrey ? (isDeep ? FormatGray16 : FormatGray8)
        : isDeep                      ? FormatRGBA64
        : pixels->HasAlpha()          ? FormatBGRA32
                                      : FormatBGR24;
    const std::optional<Blank> blank = WhichBlank(pixels);
    return blank ? GetBlankPixels(pixels->GetSize(), format, *blank) : IP_ConvertPixelFormat(pixels, format);
}

// A grey picture of which something was erased, and nothing was tinted.
bool IsGreyWithClearParts(const DocumentState& document, const CDIBPtr& flattened)
{
    if ((document.pixelFormat != FormatGray8 && document.pixelFormat != FormatGray16) || !flattened
        || !flattened->HasAlpha())
        return false;
    const CDIBPtr grey = CDIBFactory::GetInstance()->Clone(flattened);
    return IP_ConvertToGrayInPlace(grey) && IP_PixelsEqual(grey, flattened);
}

// Floating pixels have no place in a file: they are set down.
std::optional<CEMLayer> WithoutFloating(const DocumentState& document, int index)
{
    CEMLayer layer = *document.Find(index);
    if (!layer.HasAttachedLayer())
        return layer;
    const auto scratch = std::make_shared<CEMMultiLayerManager>();
    scratch->SetState(document);
    const CDIBPtr merged = CEMLayerRenderer(scratch).MergeSubLayer(index, true, false);
    if (!merged)
        return {};
    if (layer.IsAdjustmentLayer())
        layer.SetMask(merged);
    else {
        layer.Properties().text.reset();
        layer.SetImage(merged);
        layer.SetMask({});
    }
    layer.SetTransform({});
    return layer;
}

bool AddPage(CEMMultiLayerManager& document, const CORVCFilePage& page, const CDIBPtr& image)
{
    if (page.position < 0 || !image)
        return false;
    if (page.type != Type::Mask) {
        CEMLayer layer(
            page.type == Type::RGBImage ? image : GetBlankPixels(image->GetSize(), FormatGray1, Blank::Clear));
        layer.Properties() = page.layer;
        layer.SetTransform(page.transform);
        if (document.InsertLayer(layer, page.position) < 0)
            return false;
    }
    if (page.type != Type::Mask && page.type != Type::AdjustmentLayer)
        return true;
    const bool isGrey = image->GetPixelFormat() == FormatGray8 || image->GetPixelFormat() == FormatGray16;
    return isGrey && document.ChangeLayer(page.position, [&](CEMLayer& layer) {
        layer.SetMask(image);
        layer.Properties().maskEnabled = page.layer.maskEnabled;
        layer.Properties().maskFeathering = page.layer.maskFeathering;
    });
}

ORVCResult BuildFromPages(CEMMultiLayerManager& document, std::span<const PageAndImage> pages)
{
    if (pages.front().description.isEmpty())
        return pages.size() > 1                             ? ORVCResult::Damaged
            : document.InsertLayer(pages.front().image) < 0 ? ORVCResult::CantBuild
                                                            : ORVCResult::Ok;
    const auto listed = ReadDescription(pages.front().description);
    if (!listed && listed.error() == ORVCResult::OlderForm) {
        for (const auto& [image, description] : pages.subspan(pages.size() > 1 ? 1 : 0))
            if (!ApplyLayerDescription(document, description, image))
                return ORVCResult::Damaged;
        return ORVCResult::Ok;
    }
    if (!listed)
        return listed.error();
    if (listed->front().type != Type::Root || listed->size() != pages.size()) // pages are lost
        return ORVCResult::Damaged;

    document.SetGuidelines(listed->front().guidelines);
    if (listed->front().isGrey)
        document.SetPixelFormat(pages.front().image->Is16BitPerChannel() ? FormatGray16 : FormatGray8);
    for (const auto& [image, description] : pages.subspan(1)) {
        const auto own = ReadDescription(description);
        if (!own)
            return own.error() == ORVCResult::OlderForm ? ORVCResult::Damaged : own.error();
        if (own->front().type == Type::Root || !AddPage(document, own->front(), image))
            return ORVCResult::CantBuild;
    }
    return ORVCResult::Ok;
}

} // namespace

std::vector<PageToWrite> CORVCFileFactory::CreatePages(
    const DocumentState& document, const CDIBPtr& flattened, bool keepsDepth)
{
    std::vector<CORVCFilePage> described{{.type = Type::Root,
        .applicationName = u"Mirell Hemlar"_s,
        .applicationVersion = u"25.0"_s,
        .guidelines = document.guidelines,
        .isGrey = IsGreyWithClearParts(document, flattened)}};
    std::vector<PageToWrite> pages{{[=] { return AsStored(flattened, keepsDepth); }, {}}};

    for (int index = 0; index < document.GetLayerCount(); ++index) {
        std::optional<CEMLayer> layer = WithoutFloating(document, index);
        if (!layer)
            return {};
        // What it was before it was moved is saved, with the move. If that can't be read any more, what is seen.
        CEMLayer restored = *layer;
        const bool usesArchive = layer->GetTransform().isIdentity() && restored.RestoreFromArchive();
        const auto add = [&](Type type, EditTarget target) {
            described.push_back({.type = type,
                .position = index,
                .layer = layer->GetProperties(),
                .transform = usesArchive ? restored.GetTransform() : layer->GetTransform()});
            const auto image = [type, target, keepsDepth, usesArchive, source = *layer] {
                CEMLayer stored = source;
                if (usesArchive && !stored.RestoreFromArchive())
                    return CDIBPtr();
                if (type == Type::Text || stored.GetPixels(target).IsEmpty())
                    return GetBlankPixels(
                        stored.GetSize(), FormatGray8, type == Type::Text ? Blank::Clear : Blank::White);
                return AsStored(stored.GetPixels(target).GetVersion(), keepsDepth);
            };
            pages.push_back({image, Describe({&described.back(), 1})});
        };
        if (layer->IsAdjustmentLayer()) {
            add(Type::AdjustmentLayer, EditTarget::Mask);
            continue;
        }
        add(layer->IsTextLayer() ? Type::Text : Type::RGBImage, EditTarget::Image);
        if (layer->HasMask())
            add(Type::Mask, EditTarget::Mask);
    }
    pages.front().description = Describe(described);
    return pages;
}

tl::expected<DocumentState, ORVCResult> CORVCFileFactory::LoadDocument(
    std::span<const PageAndImage> pages, const QString& archiveFolder)
{
    if (pages.empty() || !pages.front().image)
        return tl::unexpected(ORVCResult::Damaged);
    const QSize canvas = pages.front().image->GetSize();
    CEMMultiLayerManager building;
    building.SetCanvasSize(canvas);
    building.SetPixelFormat(pages.front().image->GetPixelFormat());
    if (const ORVCResult result = BuildFromPages(building, pages); result != ORVCResult::Ok)
        return tl::unexpected(result);
    building.SelectTopLayer();

    DocumentState document = building.GetState();
    for (CEMLayer& layer : document.layers) {
        if (layer.IsImageLayer() && !layer.GetImage()->HasAlpha()) { // of older files, and of other programs'
            const CDIBPtr image = IP_ConvertToAlphaFormat(layer.GetImage());
            if (!image)
                return tl::unexpected(ORVCResult::CantBuild);
            layer.SetImage(image);
        }
        layer.SetOversized(layer.GetSize() != canvas);
        if (layer.GetTransform().isInvertible() && !layer.BakeTransform(canvas, archiveFolder))
            return tl::unexpected(ORVCResult::CantBuild);
    }
    if (document.layers.empty())
        return tl::unexpected(ORVCResult::Damaged);
    document.cameraSettings = document.layers.front().GetProperties().cameraSettings;
    if (document.layers.back().IsAdjustmentLayer())
        document.editTarget = EditTarget::Mask;
    return document;
}

QString CORVCFileFactory::FindDamagedLayer(std::span<const PageAndImage> pages)
{
    for (const PageAndImage& each : pages) {
        CXMLParser xml;
        const CXMLNode* own
            = xml.Parse(each.description) ? xml.GetRoot()->FindChild(CORVCFilePage::ElementName) : nullptr;
        if (CORVCFilePage page; own && page.Load(*own) != ORVCResult::Ok && !page.layer.name.isEmpty())
            return page.layer.name;
    }
    return {};
}

ORVCResult CORVCFileFactory::QuickVersionCheck(const QString& description)
{
    const auto kinds = GetPageLayerTypes(description);
    return kinds || kinds.error() == ORVCResult::OlderForm ? ORVCResult::Ok : kinds.error();
}

tl::expected<std::vector<int>, ORVCResult> CORVCFileFactory::GetPageLayerTypes(const QString& description)
{
    if (description.isEmpty())
        return std::vector{ImageLayerKind};
    return ReadDescription(description).map([](const std::vector<CORVCFilePage>& pages) {
        std::vector<int> kinds;
        for (const CORVCFilePage& page : pages) {
            if (page.type == Type::AdjustmentLayer)
                kinds.push_back(int(page.layer.adjustment->GetAdjustmentLayerType()));
            else if (page.type == Type::Text || page.type == Type::RGBImage)
                kinds.push_back(page.type == Type::Text ? TextLayerKind : ImageLayerKind);
        }
        return kinds;
    });
}

} // namespace orv
