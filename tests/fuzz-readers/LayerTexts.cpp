// Reads the description of a layer, draws the document and describes it again.
#include "Common/LayerEngine/File/CORVCFileFactory.h"
#include "Common/LayerEngine/Tests/TestLayers.h"
#include "Common/PImage/Adjustments/CAdjustmentLayerFactory.h"
#include "tests/fuzz-readers/Reader.h"

using namespace orv;
using namespace Qt::StringLiterals;

namespace {

constexpr QSize Size(48, 32);
const QString s_older
    = uR"(<?xml version="1.0" encoding="utf-8"?><ORVLayerProperties><Position>0</Position></ORVLayerProperties>)"_s;

std::vector<PageAndImage> PagesWith(const CEMLayer& top)
{
    const auto document = DocumentOf({Photo(Size)});
    document->InsertLayer(top);
    std::vector<PageAndImage> pages;
    for (const PageToWrite& page : CORVCFileFactory::CreatePages(document->GetState(), Photo(Size), true))
        pages.push_back({page.image(), page.description});
    return pages;
}

} // namespace

Samples MakeLayerTexts()
{
    std::vector<CEMLayer> layers{CEMLayer(Photo(Size))};
    for (int type = 0; type < LayerEffectCount; ++type)
        layers.front().Properties().effects.SetActive(LayerEffectType(type), true);
    for (const AdjustmentKindInfo& kind : CAdjustmentLayerFactory::Kinds())
        layers.push_back(CEMLayer::MakeAdjustmentLayer(Size, kind.create()));
    for (TextRenderType type : {TextRenderType::Scaling, TextRenderType::Box, TextRenderType::Path}) {
        const auto text = TextOf(u"Ab c\nשל\t🌄"_s, 12, {20, 20});
        text->InsertField(1, {u"Tag"_s, u"Value"_s});
        text->SetFakeBold(true, {0, 3});
        text->SetRenderType(type);
        text->SetPathPoints({{{0, 0}, {10, 5}, {20, -5}, {30, 0}}});
        layers.push_back(CEMLayer::MakeTextLayer(Size, text));
    }
    Samples samples{s_older.toUtf8()};
    for (const CEMLayer& layer : layers)
        samples.push_back(PagesWith(layer).back().description.toUtf8());
    return samples;
}

void ReadLayerText(const QByteArray& input)
{
    static const std::vector<PageAndImage> sound = PagesWith(CEMLayer(Photo(Size)));
    std::vector<PageAndImage> pages = sound;
    pages.back() = {MaskOf(Size, {4, 4, 30, 20}), QString::fromUtf8(input)};
    (void)CORVCFileFactory::QuickVersionCheck(pages.back().description);
    if (!pages.back().description.contains(CORVCFilePage::ElementName))
        pages[0].description = pages[1].description = s_older;
    if (const auto document = CORVCFileFactory::LoadDocument(pages))
        (void)CORVCFileFactory::CreatePages(*document, FlattenDocument(*document), true);
}
