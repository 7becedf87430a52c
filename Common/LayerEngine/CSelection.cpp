#include "Common/LayerEngine/CSelection.h"

#include "Common/LayerEngine/BlankPixels.h"
#include "Common/PImage/Blend/BlendImage.h"
#include "Common/PImage/CDIBFactory.h"
#include "Common/PImage/Convert.h"
#include "Common/PImage/Fill.h"
#include "Common/PImage/Filters/Selection/CMagicWandSelector.h"
#include "Common/PImage/Masks.h"
#include "Common/PImage/Measure.h"

#include <QPainterPath>

namespace orv {

CSelection::CSelection(QSize size)
    : m_mask(MakeClearPixels(size, FormatGray8))
{
}

CSelection::CSelection(const CDIBPtr& mask)
{
    if (mask)
        m_mask = mask->GetPixelFormat() == FormatGray8 ? CDIBFactory::GetInstance()->Clone(mask)
                                                       : IP_ConvertPixelFormat(mask, FormatGray8);
    Update();
}

CSelection::CSelection(const CSelection& other)
    : m_mask(other.IsEmpty() && !other.m_isPainting ? MakeClearPixels(other.GetSize(), FormatGray8) : other.CopyMask())
    , m_bounds(m_mask ? other.m_bounds : QRect())
    , m_isPainting(other.m_isPainting)
{
}

CDIBPtr CSelection::CopyMask() const
{
    return CDIBFactory::GetInstance()->Clone(m_mask);
}

void CSelection::Update()
{
    m_bounds = IP_GetContentBounds(m_mask);
}

bool CSelection::IsSelected(QPoint point) const
{
    return m_mask && m_mask->GetRect().contains(point)
        && m_mask->GetScanLine(m_mask->GetHeight() - 1 - point.y())[point.x()];
}

void CSelection::BeginEdit(SelectionMode mode)
{
    m_lassoMode = IsEmpty() ? SelectionMode::New : mode;
    m_points.clear();
}

template<typename Draw>
void CSelection::Paint(SelectionMode mode, const Draw& draw)
{
    if (!m_mask)
        return;
    const bool isNew = mode == SelectionMode::New || IsEmpty();
    if (isNew)
        IP_Fill(m_mask, {});
    QImage image(m_mask->GetBits(), m_mask->GetWidth(), m_mask->GetHeight(), qsizetype(m_mask->GetStride()),
        QImage::Format_Grayscale8);
    QPainter painter(&image);
    painter.setTransform({1, 0, 0, -1, 0, double(image.height())});
    painter.setPen(Qt::NoPen);
    painter.setBrush(isNew || mode == SelectionMode::Add ? Qt::white : Qt::black);
    draw(painter);
    painter.end();
    Update();
}

void CSelection::ApplyPolygon()
{
    Paint(m_lassoMode, [this](QPainter& painter) {
        if (m_points.size() < 2)
            return;
        // Through the middles of the pixels; those on the line belong to it.
        painter.setPen(QPen(painter.brush(), 1, Qt::SolidLine, Qt::SquareCap, Qt::BevelJoin));
        QPainterPath path;
        path.addPolygon(QPolygonF(m_points).translated(0.5, 0.5));
        path.closeSubpath();
        painter.fillPath(path, painter.brush());
        painter.fillPath(QPainterPathStroker(painter.pen()).createStroke(path), painter.brush());
    });
}

void CSelection::ApplyShape(const QRect& box, SelectionMode mode, SelectionShape shape)
{
    Paint(mode, [&](QPainter& painter) {
        const QRectF area = QRectF(box).normalized();
        if (shape == SelectionShape::Ellipse)
            painter.drawEllipse(area);
        else
            painter.drawRect(area);
    });
}

bool CSelection::MagicWand(const CDIBPtr& image, CMagicWandSelectorParams wand, SelectionMode mode)
{
    if (!image || !image->GetRect().contains(wand.m_seedX, wand.m_seedY))
        return false;
    const CDIBPtr colours = image->GetBitCount() == 24 ? image : IP_ConvertPixelFormat(image, FormatBGRA32);
    wand.m_seedColor = image->GetPixelBGRA(wand.m_seedX, wand.m_seedY);
    return Combine(CMagicWandSelector().Apply(colours, wand), mode);
}

bool CSelection::Combine(const CDIBPtr& mask, SelectionMode mode)
{
    if (!m_mask || !mask || !m_mask->IsSameSize(mask) || mask->GetPixelFormat() != FormatGray8)
        return false;
    bool isDone = false;
    if (mode == SelectionMode::New || IsEmpty())
        isDone = IP_CopyPixels(mask, m_mask);
    else {
        const CDIBPtr paint
            = GetBlankPixels(GetSize(), FormatGray8, mode == SelectionMode::Add ? Blank::White : Blank::Clear);
        isDone = BlendImageOnto(m_mask, {}, paint, mask, {});
    }
    Update();
    return isDone;
}

void CSelection::SelectAll()
{
    if (IP_Fill(m_mask, {255, 255, 255}))
        m_bounds = m_mask->GetRect();
}

void CSelection::Invert()
{
    IP_InvertGray(m_mask);
    Update();
}

void CSelection::Clear()
{
    IP_Fill(m_mask, {});
    m_bounds = {};
    m_points.clear();
}

void CSelection::Offset(QPoint distance)
{
    if (const CDIBPtr moved = CopyPart(m_mask, {-distance, GetSize()}))
        m_mask = moved;
    Update();
}

} // namespace orv
