#include "Products/Mirell/CreationWizards/Presentation/CSlidePreview.h"

#include "Common/Catalog/Folders/FieldPlaceholders.h"
#include "Common/PImage/ToQImage.h"
#include "Common/RImage/OutputPage.h"
#include "Common/ThemeLib/Look.h"
#include "Common/Utils/ResourceLibrary.h"

#include <QPainter>

#include <map>
#include <mutex>

using namespace orv;

namespace {

constexpr QSize s_slide(720, 540); // points
constexpr QSize s_shown(340, 255);

} // namespace

class CSlidePreview::Painter {
public:
    QImage Paint(const CPowerPoint& presentation, double scale, const std::stop_token& stop)
    {
        QImage slide((QSizeF(s_shown) * scale).toSize(), QImage::Format_RGB32);
        slide.fill(Qt::white);
        slide.setDevicePixelRatio(scale);
        QPainter painter(&slide);
        painter.setRenderHints(QPainter::SmoothPixmapTransform | QPainter::Antialiasing);
        painter.scale(double(s_shown.width()) / s_slide.width(), double(s_shown.height()) / s_slide.height());
        const SlidePlaces places = presentation.GetPlaces(s_slide);
        const CDirRefTable& pictures = presentation.pictures;
        if (const SlideText title = presentation.GetTitle(); title.isOn && !pictures.IsEmpty())
            DrawText(painter, places.title, title, *pictures[0]);
        for (int i = 0; i < std::min(int(places.cells.size()), pictures.GetCount()) && !stop.stop_requested(); ++i) {
            const SlidePlaces::Cell& cell = places.cells[size_t(i)];
            const QImage picture = Read(*pictures[i], stop);
            if (picture.isNull())
                continue;
            painter.drawImage(FitPicture(picture.size(), cell.picture), picture);
            if (presentation.caption.isOn)
                DrawText(painter, cell.caption, presentation.caption, *pictures[i]);
        }
        return slide;
    }

private:
    QImage Read(const IDirEntry& entry, const std::stop_token& stop)
    {
        const std::lock_guard lock(m_lock);
        QImage& picture = m_pictures[entry.GetPath()];
        if (const std::shared_ptr<Image> image = picture.isNull() ? entry.GetImage() : nullptr)
            picture = ToQImage(MakeOutputPage(
                *image, {.box = s_shown * 2, .progress = [&stop](int, int) {
                             return !stop.stop_requested();
                         }}).value_or(CDIBPtr()));
        return picture;
    }

    static void DrawText(QPainter& painter, const QRectF& place, const SlideText& style, const IDirEntry& entry)
    {
        constexpr std::array aligns{Qt::AlignLeft, Qt::AlignHCenter, Qt::AlignRight};
        if (style.hasBox)
            painter.fillRect(place, style.boxColour);
        QFont font = style.font;
        font.setPixelSize(std::max(qRound(style.font.pointSizeF()), 1)); // a pixel is a point here
        painter.setFont(font);
        painter.setPen(style.colour);
        painter.drawText(place, int(aligns[size_t(style.align)]) | Qt::AlignTop | Qt::TextWordWrap | Qt::TextDontClip,
            ExpandFieldPlaceholders(style.text, entry));
    }

    std::mutex m_lock; // guards the pictures
    std::map<QString, QImage> m_pictures;
};

CSlidePreview::CSlidePreview()
    : m_painter(std::make_shared<Painter>())
{
    setFixedSize(s_shown);
    setAccessibleName(Str(266033, "Preview"));
}

CSlidePreview::~CSlidePreview()
{
    m_port.Close();
}

void CSlidePreview::Show(const CPowerPoint& presentation)
{
    m_runner.Run([this, port = m_port, painter = m_painter, presentation, scale = devicePixelRatioF()](
                     const std::stop_token& stop) {
        const QImage slide = painter->Paint(presentation, scale, stop);
        port.Post([this, slide, stop] {
            if (stop.stop_requested())
                return;
            m_slide = slide;
            update();
        });
    });
}

void CSlidePreview::paintEvent(QPaintEvent* /*event*/)
{
    QPainter painter(this);
    painter.fillRect(rect(), Look::Canvas());
    painter.drawImage(0, 0, m_slide);
    Look::Box(painter, rect(), {}, Look::Line(), 0);
}
