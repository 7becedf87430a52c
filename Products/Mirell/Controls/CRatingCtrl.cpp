#include "Products/Mirell/Controls/CRatingCtrl.h"

#include "Common/ThemeLib/Look.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/Controls/CColorLabelMapper.h"

#include <QKeyEvent>
#include <QPainter>

#include <algorithm>

using namespace Qt::StringLiterals;

namespace {

constexpr int StarCount = 5, StarStep = 20, StarSize = 14;
constexpr int FirstLabel = 118, LabelStep = 18; // of the middles

int StarAt(QPointF point)
{
    return point.x() < StarCount * StarStep ? static_cast<int>(point.x()) / StarStep + 1 : 0;
}

int LabelAt(QPointF point)
{
    const int label = (static_cast<int>(point.x()) - FirstLabel + LabelStep / 2) / LabelStep + 1;
    return point.x() >= FirstLabel - LabelStep / 2.0 && label <= CColorLabelMapper::Count ? label : 0;
}

} // namespace

CRatingCtrl::CRatingCtrl(QWidget* parent)
    : CThemedControl(parent)
{
    setFocusPolicy(Qt::TabFocus);
    setMouseTracking(true);
    setSizePolicy(QSizePolicy::Fixed, QSizePolicy::Fixed);
    setAccessibleName(orv::Str(18078, "Rating"));
}

QString CRatingCtrl::GetValueText() const
{
    const auto said
        = [](int number) { return number == Mixed ? orv::Str(115084, "mixed") : QLocale().toString(number); };
    return orv::Str(115083, "Stars: %1, colour label: %2").arg(said(m_rating), said(m_label));
}

QSize CRatingCtrl::sizeHint() const
{
    return {FirstLabel + (CColorLabelMapper::Count - 1) * LabelStep + 10, Look::RowHeight};
}

void CRatingCtrl::SetRating(int rating)
{
    m_rating = rating;
    ShowNewValue();
}

void CRatingCtrl::SetLabel(int label)
{
    m_label = label;
    ShowNewValue();
}

void CRatingCtrl::PaintControl(QPainter& painter)
{
    painter.setRenderHint(QPainter::Antialiasing);
    painter.setOpacity(isEnabled() ? 1 : .4);
    const int middle = height() / 2;
    const int lit = m_hoveredStar ? m_hoveredStar : m_rating;
    for (int i = 0; i < StarCount; ++i) {
        const bool isLit = i < lit;
        TintedIcon(isLit ? u"star-fill"_s : u"star"_s, isLit ? Look::Star() : Look::Track())
            .paint(&painter, QRect(i * StarStep, middle - StarSize / 2, StarSize, StarSize));
    }
    for (int i = 0; i < CColorLabelMapper::Count; ++i) {
        const QPointF center(FirstLabel + i * LabelStep, middle);
        painter.setPen(Qt::NoPen);
        painter.setBrush(CColorLabelMapper::GetLabelColor(CColorLabelMapper::GetLabelName(i + 1)));
        painter.drawEllipse(center, 5, 5);
        if (i + 1 == m_label) {
            painter.setPen(QPen(Look::Text(), 1.5));
            painter.setBrush(Qt::NoBrush);
            painter.drawEllipse(center, 7.5, 7.5);
        }
    }
}

void CRatingCtrl::Rate(int rating)
{
    SetRating(rating);
    Q_EMIT RatingChanged(rating);
}

void CRatingCtrl::Label(int label)
{
    SetLabel(label);
    Q_EMIT LabelChanged(label);
}

void CRatingCtrl::mousePressEvent(QMouseEvent* event)
{
    if (event->button() != Qt::LeftButton)
        return;
    if (const int star = StarAt(event->position()))
        Rate(star == m_rating ? 0 : star);
    else if (const int label = LabelAt(event->position()))
        Label(label == m_label ? 0 : label);
}

void CRatingCtrl::mouseMoveEvent(QMouseEvent* event)
{
    if (std::exchange(m_hoveredStar, isEnabled() ? StarAt(event->position()) : 0) != m_hoveredStar)
        update();
    setToolTip(CColorLabelMapper::GetLabelName(LabelAt(event->position())));
}

void CRatingCtrl::leaveEvent(QEvent* event)
{
    m_hoveredStar = 0;
    CThemedControl::leaveEvent(event);
}

void CRatingCtrl::keyPressEvent(QKeyEvent* event)
{
    const int key = event->key();
    if (key >= Qt::Key_0 && key <= Qt::Key_5)
        Rate(key - Qt::Key_0);
    else if (key == Qt::Key_Left || key == Qt::Key_Right)
        Rate(std::clamp(m_rating + (key == Qt::Key_Right ? 1 : -1), 0, StarCount));
    else if (key == Qt::Key_Up || key == Qt::Key_Down)
        Label(std::clamp(m_label + (key == Qt::Key_Down ? 1 : -1), 0, CColorLabelMapper::Count));
    else
        CThemedControl::keyPressEvent(event);
}
