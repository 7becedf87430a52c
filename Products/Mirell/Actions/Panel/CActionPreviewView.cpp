#include "Products/Mirell/Actions/Panel/CActionPreviewView.h"

#include "Common/ThemeLib/Look.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/Actions/Panel/ActionLabel.h"

#include <QPainter>

CActionPreviewView::CActionPreviewView(QWidget* parent)
    : CThemedControl(parent)
{
    setObjectName(QStringLiteral("ActionPreview"));
    setAccessibleName(orv::Str(28036, "Preview"));
    setSizePolicy(QSizePolicy::Ignored, QSizePolicy::Ignored);
}

void CActionPreviewView::SetPicture(const QImage& picture)
{
    m_picture = picture;
    update();
}

void CActionPreviewView::PaintControl(QPainter& painter)
{
    painter.fillRect(rect(), Look::Canvas());
    if (m_picture.isNull())
        return;
    const QSize size = m_picture.size().scaled(this->size(), Qt::KeepAspectRatio);
    const QRect place(QPoint((width() - size.width()) / 2, (height() - size.height()) / 2), size);
    if (m_picture.hasAlphaChannel())
        DrawCheckers(painter, place);
    painter.setRenderHint(QPainter::SmoothPixmapTransform);
    painter.drawImage(place, m_picture);
}

void CActionPreviewView::resizeEvent(QResizeEvent* event)
{
    CThemedControl::resizeEvent(event);
    Q_EMIT Resized();
}
