#include "Common/LayerEngine/File/LayerDescriptions.h"

#include "Common/LayerEngine/CEMMultiLayerManager.h"
#include "Common/LayerEngine/Private/StoredValues.h"
#include "Common/LayerEngine/Text/CTextLayerSettings.h"
#include "Common/PImage/Adjustments/CAdjustmentLayerFactory.h"
#include "Common/Utils/CEITCCXMLParser.h"

namespace orv {

namespace {

enum ImageType { LayerImage = 1, LayerMask = 2 };

struct OlderPage {
    int position = 0, imageType = LayerImage, blendMode = 0;
    LayerProperties layer;
    QTransform transform;
    bool keepsItsSize = false;
};

bool ReadElements(const CXMLNode& element, OlderPage& page)
{
    LayerProperties& layer = page.layer;
    page.keepsItsSize = true;
    element.GetChildInt(u"Position", page.position);
    element.GetChildInt(u"ImageType", page.imageType);
    element.GetChildInt(u"Opacity", layer.opacity);
    element.GetChildInt(u"BlendMode", page.blendMode);
    element.GetChildInt(u"MaskFeathering", layer.maskFeathering);
    element.GetChildBase64(u"Name", layer.name);
    ReadSwitch(element, u"Visibility", layer.visible);
    ReadSwitch(element, u"Clipped", layer.clipped);
    std::array<double, 6> matrix{1, 0, 0, 1, 0, 0};
    for (size_t i = 0; i < matrix.size(); ++i)
        ReadNumber(element, MatrixKeys[i], matrix[i]);
    page.transform = std::make_from_tuple<QTransform>(matrix);

    if (const CXMLNode* holder = element.FindChild(u"AdjustmentLayerSetting"); holder && !holder->GetChildren().empty())
        if (layer.adjustment = CAdjustmentLayerFactory::CreateFromXML(*holder->GetChildren().front());
            !layer.adjustment)
            return false;
    const CXMLNode* stored = element.FindChild(u"TextLayerSetting");
    if (!stored || stored->GetChildren().empty())
        return true;
    const auto text = std::make_shared<CTextLayerSettings>(CStringWithFormating());
    layer.text = text;
    return text->Load(stored);
}

bool ReadParameters(const CEITCCXMLParser& command, OlderPage& page)
{
    LayerProperties& layer = page.layer;
    command.GetIntParameter(u"LayerPosition", page.position);
    command.GetIntParameter(u"LayerImageType", page.imageType);
    command.GetIntParameter(u"LayerOpacity", layer.opacity);
    command.GetBoolParameter(u"LayerVisibility", layer.visible);
    command.GetBoolParameter(u"LayerClipped", layer.clipped);
    command.GetIntParameter(u"LayerBlendMode", page.blendMode);
    command.GetIntParameter(u"MaskFeathering", layer.maskFeathering);
    command.GetStringParameter(u"LayerName", layer.name);
    layer.name.truncate(260);

    QString nested;
    if (!command.GetStringParameter(u"AdjustmentLayerSettings", nested))
        return true;
    CEITCCXMLParser settings;
    int32_t type = 0;
    if (!settings.Parse(nested))
        return false;
    settings.GetIntParameter(u"AdjustmentLayerType", type);
    const auto adjustment = CAdjustmentLayerFactory::CreateByType(AdjustmentType(type));
    if (adjustment)
        adjustment->ReadParameters(settings);
    layer.adjustment = adjustment;
    return adjustment || type == 0;
}

std::optional<OlderPage> ReadOlderPage(const QString& description)
{
    OlderPage page;
    CEITCCXMLParser xml;
    if (description.isEmpty())
        return page;
    if (!xml.Parse(description))
        return {};
    const CXMLNode* element = xml.GetRoot()->FindChild(u"ORVLayerProperties");
    if (!(element ? ReadElements(*element, page) : ReadParameters(xml, page)))
        return {};
    page.layer.opacity = std::clamp(page.layer.opacity, 0, 100);
    page.layer.maskFeathering = std::clamp(page.layer.maskFeathering, 0, 100'000);
    page.layer.blendMode = BlendModeFromName(BlendModeToName(BlendMode(page.blendMode)));
    return page;
}

} // namespace

bool ApplyLayerDescription(CEMMultiLayerManager& document, const QString& description, const CDIBPtr& image)
{
    std::optional<OlderPage> page = ReadOlderPage(description);
    if (!page || page->position < 0)
        return false;
    if (page->imageType == LayerImage
        && document.InsertLayer(image, page->position, {.keepAsIs = page->keepsItsSize}) < 0)
        return false;
    if (page->imageType == LayerMask)
        document.SetLayerMask(page->position, image, false);

    document.ChangeLayer(page->position, [&](CEMLayer& layer) {
        if (page->imageType == LayerImage) {
            page->layer.name = page->layer.name.isEmpty() ? layer.GetName() : page->layer.name;
            layer.Properties() = page->layer;
            layer.SetTransform(page->transform);
        } else if (page->imageType == LayerMask && page->keepsItsSize) // the other form has it with the image
            layer.Properties().maskFeathering = page->layer.maskFeathering;
        if (page->layer.adjustment)
            layer.SetAdjustmentLayerSettings(page->layer.adjustment);
        else if (page->layer.text)
            layer.SetTextLayerSettings(page->layer.text);
    });
    return true;
}

std::optional<int> ReadLayerDescriptionKind(const QString& description)
{
    const std::optional<OlderPage> page = ReadOlderPage(description);
    if (!page || page->imageType != LayerImage)
        return {};
    CEMLayer layer;
    layer.Properties() = page->layer;
    return layer.GetKind();
}

} // namespace orv
