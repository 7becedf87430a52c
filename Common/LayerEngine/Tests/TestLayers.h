// Small pictures and documents for the tests of layers.
#pragma once

#include "Common/LayerEngine/BlankPixels.h"
#include "Common/LayerEngine/CEMLayerRenderer.h"
#include "Common/LayerEngine/CEMMultiLayerManager.h"
#include "Common/LayerEngine/Text/CTextLayerSettings.h"
#include "Common/PImage/Adjustments/AdjustmentKinds.h"
#include "Common/PImage/Convert.h"
#include "Common/PImage/Measure.h"
#include "Common/PImage/Tests/TestPicture.h"
#include "Common/PImage/ToQImage.h"

namespace orv {

// See-through but for the area.
inline CDIBPtr Patch(QSize size, const QColor& colour, const QRect& area = {}, PixelFormat format = FormatBGRA32)
{
    QImage image(size, QImage::Format_ARGB32);
    image.fill(0);
    for (int y = 0; y < size.height(); ++y)
        for (int x = 0; x < size.width(); ++x)
            if (area.isNull() || area.contains(x, y))
                image.setPixelColor(x, y, colour);
    return IP_ConvertPixelFormat(FromQImage(image), format);
}

inline CDIBPtr Photo(QSize size, PixelFormat format = FormatBGRA32)
{
    return IP_ConvertPixelFormat(FromQImage(MakeTestPicture(size.width(), size.height())), format);
}

inline CDIBPtr MaskOf(QSize size, const QRect& white)
{
    QImage image(size, QImage::Format_Grayscale8);
    image.fill(0);
    QPainter(&image).fillRect(white, Qt::white);
    return FromQImage(image);
}

inline QColor ColourAt(const CDIBPtr& picture, int x, int y)
{
    const ColorQuad pixel = picture->GetPixelBGRA(x, y);
    return {pixel.red, pixel.green, pixel.blue, pixel.reserved};
}

inline std::shared_ptr<CEMMultiLayerManager> DocumentOf(const std::vector<CDIBPtr>& images, const QString& folder = {})
{
    auto document = std::make_shared<CEMMultiLayerManager>(folder);
    for (const CDIBPtr& image : images)
        document->SelectLayerByIndex(document->InsertLayer(image));
    return document;
}

inline std::shared_ptr<CTextLayerSettings> TextOf(const QString& words, float size, QPointF middle)
{
    auto text = std::make_shared<CTextLayerSettings>(words, size);
    text->SetFont(QStringLiteral("Liberation Sans"), {0, int(words.size())});
    text->FitBoxToText();
    text->SetTransform(QTransform::fromTranslate(middle.x(), middle.y()));
    return text;
}

// One layer of every sort, 600 x 400.
inline std::shared_ptr<CEMMultiLayerManager> RichDocument(PixelFormat format = FormatBGRA32)
{
    const QSize size(600, 400);
    auto document = DocumentOf({Photo(size, format), Patch(size, QColor(20, 200, 90, 180), {50, 40, 400, 300}),
        Patch(size, QColor(250, 120, 0), {300, 150, 200, 120})});
    document->SetLayerBlendMode(1, BlendMode::Overlay);
    document->SetLayerMask(1, MaskOf(size, {0, 0, 300, 400}), false);
    document->SetLayerMaskFeathering(1, 9);
    document->SetLayerOpacity(2, 80);
    document->SetLayerEffect(2, CLayerEffectDropShadow{.active = true, .radius = 8, .distance = 12});
    document->SetLayerEffect(2, CLayerEffectInnerGlow{.active = true, .blur = 3, .thickness = 8});
    document->SetLayerClipped(
        document->InsertAdjustmentLayer(std::make_shared<CAdjustmentLayerInvertSettings>(), 3), true);
    document->InsertAdjustmentLayer(std::make_shared<CAdjustmentLayerSharpenSettings>(), 4);
    const auto text = TextOf(QStringLiteral("Zoë <3"), 70, {200, 80});
    text->SetColor(QColor(200, 10, 90), {1, 2});
    document->SetLayerEffect(
        document->InsertTextLayer(text, 5), CLayerEffectOutline{.active = true, .thickness = 6, .blur = 1});
    return document;
}

} // namespace orv
