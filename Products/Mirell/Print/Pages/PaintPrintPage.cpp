#include "Products/Mirell/Print/Pages/PaintPrintPage.h"

#include "Common/PImage/CDIBFactory.h"
#include "Common/PImage/Fill.h"
#include "Common/PImage/Filters/Detail/CUnsharpMask.h"
#include "Common/PImage/Filters/Tone/Levels.h"
#include "Common/PImage/Geometry.h"
#include "Common/PImage/ToQImage.h"
#include "Common/RImage/Image.h"
#include "Common/Utils/QtValues.h"
#include "Products/Mirell/Print/Pages/Decorations.h"
#include "Products/Mirell/Print/Pages/PrintTexts.h"

#include <QPainter>

using namespace orv;

namespace {

constexpr int s_screenDpi = 96;

QImage LoadGround(const QString& path)
{
    constexpr int MostPixels = 1600;
    if (path.isEmpty())
        return {};
    Image image(path);
    return ToQImage(MakeOutputPage(image, {.box = {MostPixels, MostPixels}}).value_or(CDIBPtr()));
}

class CPagePainter {
public:
    CPagePainter(QPainter& painter, const CPrintPages& pages, const PrintPage& page, const PrintGrounds& grounds,
        const PrintPictureSource& picture, PrintMarks marks)
        : m_painter(painter)
        , m_pages(pages)
        , m_setup(pages.Setup())
        , m_page(page)
        , m_grounds(grounds)
        , m_picture(picture)
        , m_hasMarks(marks == PrintMarks::Preview)
    {
    }

    void Paint()
    {
        m_painter.setRenderHints(QPainter::SmoothPixmapTransform | QPainter::Antialiasing);
        if (m_setup.format == PrintFormat::Layout)
            PaintLayout();
        else if (m_setup.IsSheet())
            PaintSheet();
        else
            PaintFullPage();
    }

private:
    [[nodiscard]] double Dpi() const { return m_setup.GetDotsPerInch(); }

    void PaintHeaderAndFooter()
    {
        const auto paint = [&](const PrintText& text, const QRect& place) {
            if (text.isUsed && !text.text.isEmpty())
                DrawPrintText(
                    m_painter, {text, Dpi()}, ExpandPageTokens(text.text, m_page.number, m_pages.GetCount()), place);
        };
        paint(m_setup.Common().header, m_pages.GetHeader());
        paint(m_setup.Common().footer, m_pages.GetFooter());
    }

    // False: it isn't there yet, or never.
    bool PaintPicture(const PrintItem& item)
    {
        const QImage picture = m_picture(item);
        if (!picture.isNull())
            m_painter.drawImage(QRectF(item.picture), picture);
        return !picture.isNull();
    }

    // Until the picture comes, and for good when it can't be read.
    void PaintPlaceholder(const PrintItem& item)
    {
        PrintText name;
        name.font.family = QStringLiteral("Sans Serif");
        name.font.points = 8;
        m_painter.fillRect(item.picture, QColor(224, 224, 224));
        DrawPrintText(m_painter, {name, Dpi(), PrintWrap::Anywhere}, m_pages.Images()[size_t(item.image)]->GetName(),
            item.picture.adjusted(0, item.picture.height() / 3, 0, 0));
    }

    void PaintFullPage()
    {
        PaintHeaderAndFooter();
        for (const PrintItem& item : m_page.items) {
            const QRect& margins = m_pages.GetMargins();
            if (m_hasMarks && !margins.contains(item.picture))
                m_painter.fillRect(item.picture, QColor(255, 0, 0)); // what the margins cut off stays so
            m_painter.save();
            m_painter.setClipRect(margins);
            if (!PaintPicture(item) && m_hasMarks)
                PaintPlaceholder(item);
            m_painter.restore();
            if (!item.caption.isEmpty())
                DrawPrintText(m_painter, {m_setup.page.caption, Dpi()}, item.caption, item.captionPlace);
        }
        PaintMargins();
    }

    void PaintMargins()
    {
        if (!m_hasMarks)
            return;
        QPen pen(QColor(127, 127, 127), 1, Qt::DotLine);
        pen.setCosmetic(true);
        m_painter.setPen(pen);
        m_painter.setBrush(Qt::NoBrush);
        m_painter.drawRect(m_pages.GetMargins());
    }

    void PaintLayout()
    {
        PrintText names; // those of an index print
        names.font.family = QStringLiteral("Sans Serif");
        names.font.points = 8;
        for (const PrintItem& item : m_page.items) {
            if (!PaintPicture(item) && m_hasMarks)
                PaintPlaceholder(item);
            if (!item.caption.isEmpty())
                DrawPrintText(m_painter, {names, Dpi(), PrintWrap::Anywhere}, item.caption, item.captionPlace);
        }
    }

    void FillWithTiles(const QRect& place, const QImage& tile)
    {
        const double scale = Dpi() / s_screenDpi;
        const QSize size(std::max(qRound(tile.width() * scale), 1), std::max(qRound(tile.height() * scale), 1));
        m_painter.save();
        m_painter.setClipRect(place, Qt::IntersectClip);
        for (int y = place.top(); y <= place.bottom(); y += size.height())
            for (int x = place.left(); x <= place.right(); x += size.width())
                m_painter.drawImage(QRectF(x, y, size.width(), size.height()), tile);
        m_painter.restore();
    }

    void PaintFrame(const PrintItem& item)
    {
        const ContactSheetSettings& sheet = m_setup.sheet;
        const bool isPlain = sheet.isFramePlain || m_grounds.frame.isNull();
        if (!isPlain) {
            FillWithTiles(item.cell, m_grounds.frame);
        } else {
            const QColor colour = ToQColor(sheet.frameColour);
            m_painter.fillRect(item.cell, colour);
            if (sheet.xFrame > 0 && sheet.yFrame > 0)
                DrawRaisedEdge(m_painter, item.cell, colour, Dpi() / s_screenDpi);
        }
    }

    void PaintSheet()
    {
        const ContactSheetSettings& sheet = m_setup.sheet;
        const QRect paper({}, m_setup.GetPaper());
        if (!sheet.isGroundPlain && !m_grounds.ground.isNull())
            FillWithTiles(paper, m_grounds.ground);
        else if (const QColor colour = ToQColor(sheet.groundColour); colour != Qt::white)
            m_painter.fillRect(paper, colour); // white is the paper's own
        PaintHeaderAndFooter();
        for (const PrintItem& item : m_page.items) {
            if (sheet.hasFrame)
                PaintFrame(item);
            if (sheet.hasMatte)
                m_painter.fillRect(item.box, ToQColor(sheet.matteColour));
            if (sheet.hasFrame && (sheet.isFramePlain || sheet.hasMatte) && !sheet.hasShadow && sheet.xFrame > 0
                && sheet.yFrame > 0) {
                m_painter.setPen(QPen(Qt::black, Dpi() / s_screenDpi));
                m_painter.setBrush(Qt::NoBrush);
                m_painter.drawRect(item.box);
            }
            if (sheet.hasShadow)
                DrawDropShadow(m_painter, item.picture, ToQColor(sheet.shadowColour));
            PaintSheetPicture(item);
            if (!item.caption.isEmpty())
                DrawPrintText(m_painter, {sheet.caption, Dpi()}, item.caption, item.captionPlace);
        }
        PaintMargins();
    }

    void PaintSheetPicture(const PrintItem& item)
    {
        QImage picture = m_picture(item);
        if (picture.isNull()) {
            if (m_hasMarks)
                PaintPlaceholder(item);
            return;
        }
        const double pixelsPerUnit = double(picture.width()) / item.picture.width();
        const int side = std::min(item.picture.width(), item.picture.height());
        if (m_setup.sheet.hasBevel)
            BevelEdges(picture, std::max(side * 0.02, 2.0) * pixelsPerUnit);
        if (m_setup.sheet.fadesEdges)
            FadeEdges(picture, std::max(side * 0.08, 2.0) * pixelsPerUnit, ToQColor(m_setup.sheet.edgeColour));
        m_painter.drawImage(QRectF(item.picture), picture);
    }

    QPainter& m_painter;
    const CPrintPages& m_pages;
    const PrintSetup& m_setup;
    const PrintPage& m_page;
    const PrintGrounds& m_grounds;
    const PrintPictureSource& m_picture;
    const bool m_hasMarks;
};

} // namespace

PrintGrounds LoadPrintGrounds(const ContactSheetSettings& sheet)
{
    return {sheet.hasFrame && !sheet.isFramePlain ? LoadGround(sheet.framePicture) : QImage(),
        sheet.isGroundPlain ? QImage() : LoadGround(sheet.groundPicture)};
}

void PaintPrintPage(QPainter& painter, const CPrintPages& pages, const PrintPage& page, const PrintGrounds& grounds,
    const PrintPictureSource& picture, PrintMarks marks)
{
    CPagePainter(painter, pages, page, grounds, picture, marks).Paint();
}

QSize GetBoxForItem(QSize fullSize, const PrintItem& item, double pixelsPerUnit)
{
    const QSize turned = item.isTurned ? fullSize.transposed() : fullSize;
    const double x = item.picture.width() * pixelsPerUnit / (1 - 2 * item.cropX) / std::max(turned.width(), 1),
                 y = item.picture.height() * pixelsPerUnit / (1 - 2 * item.cropY) / std::max(turned.height(), 1);
    const double scale = std::max(x, y);
    return {
        std::max(int(std::ceil(fullSize.width() * scale)), 1), std::max(int(std::ceil(fullSize.height() * scale)), 1)};
}

CDIBPtr CutForItem(const CDIBPtr& pixels, const PrintItem& item)
{
    if (!pixels)
        return {};
    QRectF part = pixels->GetRect();
    // The crop is that of the turned picture.
    const double cropX = item.isTurned ? item.cropY : item.cropX, cropY = item.isTurned ? item.cropX : item.cropY;
    part.adjust(part.width() * cropX, part.height() * cropY, -part.width() * cropX, -part.height() * cropY);
    const QRect whole = part.toRect() & pixels->GetRect();
    CDIBPtr result = pixels;
    if (whole.isEmpty())
        return {};
    if (whole != pixels->GetRect()) {
        result = CDIBFactory::GetInstance()->GetSimilarDIB(*pixels, whole.width(), whole.height());
        if (!result || !IP_CopyRect(pixels, whole, result, {}))
            return {};
    }
    return item.isTurned ? IP_Rotate90(result, 90) : result;
}

CDIBPtr Adjust(const CDIBPtr& pixels, const PrintChanges& changes, double pixelsPerInch)
{
    const PrintAdjustments& adjustments = changes.adjustments;
    constexpr double RadiusInches = 0.01; // as large as a fine detail on paper
    CDIBPtr result = pixels;
    if (adjustments.exposure || adjustments.contrast || changes.gamma != 1)
        if (const CDIBPtr changed = IP_ApplyLevels(result,
                {.m_contrast = adjustments.contrast, .m_exposure = adjustments.GetStops(), .m_gamma = changes.gamma}))
            result = changed;
    if (adjustments.sharpness) {
        CUnsharpMaskParams params;
        params.m_amount = adjustments.GetSharpenAmount();
        params.m_radius = float(std::max(pixelsPerInch * RadiusInches, 0.3));
        if (const CDIBPtr sharpened = CUnsharpMask().Apply(result, params))
            result = sharpened;
    }
    return result;
}
