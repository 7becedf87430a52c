#include "Common/PImage/Filters/Overlays/TextRenderer.h"

#include "Common/PImage/Convert.h"
#include "Common/PImage/Pixels/RowFormats.h"
#include "Common/PImage/Private/FilterTools.h"

#include <QFont>
#include <QGuiApplication>
#include <QPainter>
#include <QPainterPath>
#include <QTextLayout>

namespace orv {

namespace {

constexpr int DesignSize = 200; // letters are laid out so high and then scaled: lines break alike at every size

QSizeF ScaleFor(const CTextParams& wanted, QSize size)
{
    const QSize original = wanted.m_originalRect.isEmpty() ? size : wanted.m_originalRect.size();
    return {double(size.width()) / original.width(), double(size.height()) / original.height()};
}

double LengthScaleFor(const CTextParams& wanted, QSize size)
{
    return std::min(ScaleFor(wanted, size).width(), ScaleFor(wanted, size).height());
}

// Lines break at `width`, and are set within it or, without one, within the longest.
QPainterPath SetText(QString text, const CTextParams& wanted, std::optional<double> width)
{
    QFont font = wanted.m_fontName.isEmpty() ? QFont() : QFont(wanted.m_fontName);
    font.setPixelSize(DesignSize);
    font.setBold(wanted.m_bold);
    font.setItalic(wanted.m_italics);
    font.setUnderline(wanted.m_underline);
    font.setHintingPreference(QFont::PreferNoHinting);
    text.remove(u'\r').replace(u'\n', QChar::LineSeparator);
    QTextLayout layout(text, font);
    QTextOption option;
    option.setWrapMode(QTextOption::WrapAtWordBoundaryOrAnywhere);
    layout.setTextOption(option);
    layout.beginLayout();
    double longest = 0;
    for (QTextLine line; (line = layout.createLine()).isValid(); longest = std::max(longest, line.naturalTextWidth()))
        line.setLineWidth(std::min(width.value_or(1e6), 1e6));
    layout.endLayout();

    QPainterPath letters;
    letters.setFillRule(Qt::WindingFill);
    double top = 0;
    for (int i = 0; i < layout.lineCount(); ++i) {
        const QTextLine line = layout.lineAt(i);
        QString words = text.mid(line.textStart(), line.textLength());
        while (!words.isEmpty() && words.back().isSpace())
            words.chop(1);
        letters.addText((width.value_or(longest) - line.naturalTextWidth()) * wanted.m_justification / 2,
            top + line.ascent(), font, words);
        top += line.height();
    }
    return letters;
}

QPainterPath Letters(const CTextParams& wanted, const QRectF& area, double height)
{
    const QString text = (wanted.m_auxText.isNull() ? wanted.m_text : wanted.m_auxText).left(20000);
    const double scale = height / DesignSize;
    if (wanted.m_fitToRect) {
        const QPainterPath letters = SetText(text, wanted, std::nullopt);
        const QRectF box = letters.boundingRect();
        return box.isEmpty() ? letters
                             : QTransform::fromTranslate(area.x(), area.y())
                                   .scale(area.width() / box.width(), area.height() / box.height())
                                   .map(letters.translated(-box.topLeft()));
    }
    const QPainterPath letters = QTransform::fromScale(scale, scale).map(SetText(text, wanted, area.width() / scale));
    return letters.translated(
        area.left(), wanted.m_applyBubbleText ? area.center().y() - letters.boundingRect().center().y() : area.top());
}

struct Bubble {
    QPainterPath outline;
    QRectF inside; // for the text
};

QPainterPath Ellipse(QPointF centre, QSizeF radii)
{
    QPainterPath path;
    path.addEllipse(centre, radii.width(), radii.height());
    return path;
}

// The stem ends at the frame, and the body keeps away from that side.
Bubble MakeBubble(const QRectF& frame, const CTextParams& wanted)
{
    const auto within = [](const QRectF& box, double part) {
        return QRectF(box.center() - QPointF(box.width(), box.height()) * part / 2, box.size() * part);
    };
    const double shorter = std::min(frame.width(), frame.height());
    QPainterPath outline;
    if (wanted.m_textStyle != 0 && wanted.m_textStyle != 2) {
        outline.addRoundedRect(frame, shorter / 6, shorter / 6);
        return {outline, frame.adjusted(shorter / 10, shorter / 10, -shorter / 10, -shorter / 10)};
    }
    QPointF way(std::cos(wanted.m_angle * Degree), -std::sin(wanted.m_angle * Degree));
    way /= std::max(std::abs(way.x()), std::abs(way.y()));
    const QPointF tip = frame.center() + QPointF(way.x() * frame.width(), way.y() * frame.height()) / 2,
                  room = way * shorter * wanted.m_stemLength * 0.07;
    const QRectF body = frame.adjusted(
        std::max(-room.x(), 0.0), std::max(-room.y(), 0.0), -std::max(room.x(), 0.0), -std::max(room.y(), 0.0));
    const QPointF stem = tip - body.center();
    const double thickness = std::min(body.width(), body.height());
    if (wanted.m_textStyle == 0) {
        const QPointF aside = QPointF(-stem.y(), stem.x()) * (thickness / 4 / std::max(LengthOf(stem), 1.0));
        if (wanted.m_stemLength > 0)
            outline.addPolygon({{body.center() + aside, tip, body.center() - aside, body.center() + aside}});
        return {outline | Ellipse(body.center(), body.size() / 2), within(body, 0.72)};
    }
    const QSizeF puff = body.size() / 7, ring = body.size() / 2 - puff;
    outline = Ellipse(body.center(), ring);
    for (int angle = 0; angle < 360; angle += 30)
        outline |= Ellipse(
            body.center() + QPointF(std::cos(angle * Degree) * ring.width(), std::sin(angle * Degree) * ring.height()),
            puff);
    const double reach = 1 / std::max(std::hypot(2 * stem.x() / body.width(), 2 * stem.y() / body.height()), 1.0),
                 gap = LengthOf(stem) * (1 - reach);
    for (const auto& [along, part] : {std::pair(0.28, 0.2), {0.66, 0.13}, {0.9, 0.07}})
        if (const double radius = std::min(gap, thickness / 2) * part; wanted.m_stemLength > 0)
            outline |= Ellipse(body.center() + stem * (reach + (1 - reach) * along), {radius, radius});
    return {outline, within(body, 0.66)};
}

QColor ToQColor(ColorQuad colour)
{
    return {colour.red, colour.green, colour.blue};
}

// In bands, on all cores: Qt is slow with large outlines.
CDIBPtr Paint(QSize size, ColorQuad ground, const std::vector<std::pair<QPainterPath, ColorQuad>>& shapes,
    const Progress& progress)
{
    constexpr int bandHeight = 32;
    const CDIBPtr picture = CDIBFactory::GetInstance()->GetDIB(size.width(), size.height(), 24);
    const auto paintBand = [&](int index) {
        const int top = index * bandHeight;
        QImage band(size.width(), std::min(bandHeight, size.height() - top), QImage::Format_RGB32);
        band.fill(ToQColor(ground));
        QPainter painter(&band);
        painter.setRenderHint(QPainter::Antialiasing);
        painter.translate(0, -top);
        for (const auto& [shape, colour] : shapes) {
            QPainterPath own; // painting writes into a path, and a plain copy would share it
            own.setFillRule(shape.fillRule());
            own.addPath(shape);
            painter.fillPath(own, ToQColor(colour));
        }
        for (int y = 0; y < band.height(); ++y)
            BgraToBgr(band.constScanLine(y), picture->GetScanLine(size.height() - 1 - top - y), size.width());
    };
    return picture && EachRow((size.height() - 1) / bandHeight + 1, progress, paintBand, 1) ? picture : CDIBPtr();
}

} // namespace

QRect TextRenderer::Place(const CTextParams& params, QSize pictureSize)
{
    const QSizeF scale = ScaleFor(params, pictureSize);
    const QRectF place = QTransform::fromScale(scale.width(), scale.height()).mapRect(QRectF(params.m_imageRect));
    return (place & QRectF(-1e5, -1e5, 2e5, 2e5)).toRect();
}

OverlayPicture TextRenderer::Render(const CTextParams& params, QSize pictureSize)
{
    const auto wanted = Clamped<CTextParams>(params);
    const QRect place = Place(wanted, pictureSize);
    const bool isHuge
        = double(place.width()) * place.height() > 16.0 * pictureSize.width() * pictureSize.height() + 1e6;
    if (place.isEmpty() || isHuge || !qobject_cast<QGuiApplication*>(QCoreApplication::instance()))
        return {};
    const double scale = LengthScaleFor(wanted, pictureSize), border = wanted.m_borderWidth * scale;
    const double height
        = std::max(wanted.m_fontSize > 0 ? wanted.m_fontSize : std::abs(wanted.m_fontHeight), 1) * scale;
    const QRectF all({}, place.size());
    const Bubble bubble = wanted.m_applyBubbleText
        ? MakeBubble(all.adjusted(border / 2 + 1, border / 2 + 1, -border / 2 - 1, -border / 2 - 1), wanted)
        : Bubble{{}, all};
    const QPainterPath letters = bubble.inside.isValid() ? Letters(wanted, bubble.inside, height) : QPainterPath();

    const QPainterPath rim = border > 0
        ? QPainterPathStroker(QPen(Qt::black, border, Qt::SolidLine, Qt::RoundCap, Qt::RoundJoin))
              .createStroke(bubble.outline)
        : QPainterPath();
    // Outside the mask the outermost colour goes on, for soft edges and for what an effect moves there.
    const ColorQuad outermost = !wanted.m_applyBubbleText ? wanted.m_textColor
        : border > 0                                      ? wanted.m_borderColor
                                                          : wanted.m_bubbleColor;
    constexpr ColorQuad white{255, 255, 255};
    OverlayPicture overlay{
        Paint(place.size(), outermost,
            {{bubble.outline, wanted.m_bubbleColor}, {rim, wanted.m_borderColor}, {letters, wanted.m_textColor}},
            PartOf(params, 0, 0.2)),
        Gray8Of(Paint(
            place.size(), {}, {{bubble.outline, white}, {rim, white}, {letters, white}}, PartOf(params, 0.2, 0.4))),
        place.topLeft()};
    const double bevelSize = wanted.m_thinAmount > 0 ? wanted.m_thinAmount * scale
                                                     : (wanted.m_fitToRect ? bubble.inside.height() : height) / 20;
    if (wanted.m_applyBevel
        && !ApplyOverlayBevel(overlay,
            {true, wanted.m_bevelAngle, wanted.m_bevelElevation,
                qRound(float(wanted.m_bevelWeight) * wanted.m_pixelScale), std::max(int(bevelSize + 0.5), 1), true}))
        return {};
    OverlayEffect effect{OverlayEffectKind(wanted.m_effect), wanted.m_effectSetting1, wanted.m_effectSetting2,
        wanted.m_effectAngle, wanted.m_effectCheckbox1};
    if (overlay && wanted.m_applyEffect && effect.kind != OverlayEffectKind::None) {
        effect.first = effect.kind == OverlayEffectKind::Blur ? int(effect.first * scale + 0.5) : effect.first;
        overlay.mask = ApplyOverlayEffect(overlay.mask, effect, {255, 255, 255});
        // Fur and stripes are all in the mask.
        if ((wanted.m_applyBubbleText || wanted.m_applyBevel) && effect.kind != OverlayEffectKind::FurryEdges
            && effect.kind != OverlayEffectKind::Stripes)
            overlay.picture = ApplyOverlayEffect(overlay.picture, effect, outermost);
    }
    return overlay;
}

OverlayPicture TextRenderer::RenderShadow(const OverlayPicture& text, const CTextParams& params, QSize pictureSize)
{
    const auto wanted = Clamped<CTextParams>(params);
    const QSizeF scale = ScaleFor(wanted, pictureSize);
    return MakeOverlayShadow(text,
        {true, QPointF(wanted.m_shadowXOffset * scale.width(), -wanted.m_shadowYOffset * scale.height()).toPoint(),
            wanted.m_shadowOpacity, int(wanted.m_shadowBlur * LengthScaleFor(wanted, pictureSize) + 0.5)});
}

TextRenderer::TextRenderer()
    : CImageFilter({FormatBGR24, FormatBGRA32, FormatRGBA64})
{
}

CDIBPtr TextRenderer::Run(const CDIBPtr& source, const CFilterParams& params)
{
    const auto wanted = Clamped<CTextParams>(params);
    const auto goesOn = [progress = params.ProgressFunction()](int step) { return !progress || progress(step, 5); };
    const CDIBPtr result = source->GetBitCount() >= 24 ? CDIBFactory::GetInstance()->Clone(source) : CDIBPtr();
    if (Place(wanted, source->GetSize()).isEmpty())
        return result;
    const OverlayPicture text = Render(wanted, source->GetSize());
    if (wanted.m_applyDropShadow) {
        const OverlayPicture shadow = goesOn(2) ? RenderShadow(text, wanted, source->GetSize()) : OverlayPicture();
        if (!goesOn(3) || !shadow.BlendOnto(result, 0, wanted.m_shadowOpacity))
            return {};
    }
    return goesOn(4) && text.BlendOnto(result, wanted.m_blendMode, wanted.m_opacity) ? result : CDIBPtr();
}

} // namespace orv
