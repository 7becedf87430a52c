#include "Products/Mirell/BatchProcess/Wizard/PreviewTools.h"

#include "Common/PImage/ToQImage.h"
#include "Common/ThemeLib/Look.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Common/ZozuDez/Filters/CSliderTabFilterPage.h"
#include "Common/ZozuDez/Tools/View/CPointSelectTool.h"
#include "Common/ZozuDez/Tools/View/CRotateAngleTool.h"
#include "Common/ZozuDez/Tools/View/CWatermarkTool.h"
#include "Common/ZozuDez/View/CEditDIBView.h"
#include "Common/ZozuDez/View/Pickers/CColorSelectTool.h"
#include "Common/ZozuDez/View/Pickers/CDragTool.h"
#include "Products/Mirell/BatchProcess/Operations/Geometry.h"

#include <QPainter>

using namespace orv;

namespace {

constexpr auto CropFrameTool = ViewToolKind(16), SizesTool = ViewToolKind(17);

// The crop follows from the settings: its frame is only seen.
class CBatchCropTool : public CFrameTool {
public:
    void Draw(QPainter& painter) override
    {
        DrawShade(painter, ToView().mapRect(QRectF(GetImageRect())), QColor(0, 0, 0, 150));
        painter.setPen(Qt::white);
        painter.drawRect(GetViewRect());
    }

protected:
    [[nodiscard]] Hit HitTest(const ToolMouse& /*mouse*/) const override { return {}; }
};

// In the place of the picture: it and its result side by side, in the same scale.
class CBatchResizeTool : public CEditViewTool {
public:
    void Set(const CDIBPtr& picture, QSize before, const BatchResizeTarget& after, const QColor& bars)
    {
        m_picture = ToQImage(picture);
        m_before = before;
        m_after = after;
        m_bars = bars;
        Redraw();
    }

    void Draw(QPainter& painter) override
    {
        const QRect view = GetView()->rect();
        painter.fillRect(view, Look::Canvas());
        if (m_picture.isNull())
            return;
        constexpr int gap = 24, line = 20;
        const QSize canvas = m_after.canvas;
        const double scale = std::min({double(view.width() - 3 * gap) / (m_before.width() + canvas.width()),
            double(view.height() - 2 * gap - 2 * line) / std::max(m_before.height(), canvas.height())});
        const auto scaled = [&](QSize size) { return (QSizeF(size) * scale).toSize().expandedTo({1, 1}); };
        const int free = view.width() - scaled(m_before).width() - scaled(canvas).width();
        const auto place = [&](int left, QSize size) {
            return QRect(QPoint(left, (view.height() - scaled(size).height()) / 2), scaled(size));
        };
        const QRect before = place(free / 3, m_before),
                    after = place(view.width() - free / 3 - scaled(canvas).width(), canvas);
        QRect inside({}, scaled(m_after.picture));
        inside.moveCenter(after.center());
        painter.setRenderHint(QPainter::SmoothPixmapTransform);
        painter.fillRect(after, m_bars);
        painter.drawImage(before, m_picture);
        painter.drawImage(inside, m_picture);
        DrawCaption(painter, before, Str(26814, "Original"), m_before);
        DrawCaption(painter, after, Str(26713, "Result"), canvas);
    }

private:
    static void DrawCaption(QPainter& painter, const QRect& picture, const QString& name, QSize size)
    {
        const int width = std::max(picture.width(), 120), left = picture.center().x() - width / 2;
        painter.setPen(Look::Text());
        painter.drawText(QRect(left, picture.top() - 24, width, 20), Qt::AlignCenter, name);
        painter.setPen(Look::Dim());
        painter.drawText(QRect(left, picture.bottom() + 5, width, 20), Qt::AlignCenter,
            QStringLiteral("%1 × %2").arg(size.width()).arg(size.height()));
    }

    QImage m_picture;
    QSize m_before;
    BatchResizeTarget m_after;
    QColor m_bars;
};

} // namespace

std::unique_ptr<CEditViewTool> MakePreviewTool(ViewToolKind kind)
{
    switch (int(kind)) {
    case ColorSelectTool:
        return std::make_unique<CColorSelectTool>();
    case PointSelectTool:
        return std::make_unique<CPointSelectTool>();
    case WatermarkTool:
        return std::make_unique<CWatermarkTool>();
    case RotateAngleTool:
        return std::make_unique<CRotateAngleTool>();
    case DragTool:
        return std::make_unique<CDragTool>();
    case CropFrameTool:
        return std::make_unique<CBatchCropTool>();
    case SizesTool:
        return std::make_unique<CBatchResizeTool>();
    default:
        return nullptr;
    }
}

void ShowCropFrame(CSliderTabFilterPage& page)
{
    if (auto* tool = page.UseTool<CBatchCropTool>(CropFrameTool))
        page.Follow(tool, [&page, tool] { tool->SetRect(GetBatchCropRect(page.Values(), page.PictureSize())); });
}

void ShowSizes(CSliderTabFilterPage& page)
{
    if (auto* tool = page.UseTool<CBatchResizeTool>(SizesTool))
        page.Follow(tool, [&page, tool] {
            const QSize size = page.PictureSize();
            tool->Set(page.Pictures().GetSourceThumbnail(800), size,
                GetBatchResizeTarget(page.Values(), size).value_or(BatchResizeTarget{size, size}),
                page.Values().Colour(".BarColor"));
        });
}
