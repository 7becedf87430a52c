#include "Products/Mirell/FileList/CThumbnailInfoTips.h"

#include "Common/Catalog/Browse/ThumbnailMaker.h"
#include "Common/ThemeLib/Look.h"

#include <QApplication>
#include <QMouseEvent>
#include <QPainter>
#include <QScreen>

namespace {

constexpr int s_margin = 8;
constexpr int s_widestText = 560;
constexpr int s_belowPointer = 16;
constexpr int s_hidingMs = 6000;

int LineHeight()
{
    return Look::ForText(18);
}

} // namespace

CThumbnailInfoTips::CThumbnailInfoTips(QWidget* list)
    : QWidget(list, Qt::ToolTip | Qt::WindowTransparentForInput)
{
    setAttribute(Qt::WA_ShowWithoutActivating);
    setAttribute(Qt::WA_OpaquePaintEvent);
}

CThumbnailInfoTips::~CThumbnailInfoTips()
{
    m_port.Close();
}

void CThumbnailInfoTips::ShowTip(const InfoTip& tip, QPoint pointer, const QRect& item)
{
    if (!m_tip.pictures.empty() && item == m_item)
        return; // the pointer only moved a little
    Dismiss();
    if (tip.pictures.empty() || (tip.lines.isEmpty() && tip.pictureBox.isEmpty()))
        return;
    m_tip = tip;
    m_pointer = pointer;
    m_item = item;
    qApp->installEventFilter(this);
    if (tip.hidesItself)
        m_hiding.start(s_hidingMs, this);
    Place();
    if (!tip.pictureBox.isEmpty())
        LoadPictures();
}

void CThumbnailInfoTips::Dismiss()
{
    if (m_tip.pictures.empty())
        return;
    qApp->removeEventFilter(this);
    m_threads.QuitThread(m_loader, false);
    m_hiding.stop();
    m_tip = {};
    hide();
}

void CThumbnailInfoTips::LoadPictures()
{
    const double ratio = devicePixelRatioF();
    const QSize box = (QSizeF(m_tip.pictureBox) * ratio).toSize();
    m_loader = m_threads.Start(QStringLiteral("Info tip"),
        [this, port = m_port, pictures = m_tip.pictures, box, ratio](orv::CThreadStore::CQuitThread& quit) {
            for (size_t i = 0; i < pictures.size() && !quit.IsQuitRequested(); ++i) {
                const QImage image = MakeThumbnail(*pictures[i].entry, box, quit.GetStopToken());
                port.Post([this, i, image, ratio, stop = quit.GetStopToken(), entry = pictures[i].entry] {
                    if (image.isNull() || stop.stop_requested() || i >= m_tip.pictures.size()
                        || m_tip.pictures[i].entry != entry)
                        return;
                    m_tip.pictures[i].image = image;
                    if (m_tip.title.isEmpty())
                        m_tip.pictureBox = (QSizeF(image.size()) / ratio).toSize(); // a small one isn't enlarged
                    Place();
                });
            }
        });
}

QSize CThumbnailInfoTips::GetPictureSize() const
{
    const QImage& image = m_tip.pictures.front().image;
    return image.isNull() ? QSize(0, 0) : image.size().scaled(m_tip.pictureBox, Qt::KeepAspectRatio);
}

QSize CThumbnailInfoTips::GetInsideSize() const
{
    if (!m_tip.title.isEmpty()) {
        const int places = std::max(2, static_cast<int>(m_tip.pictures.size()));
        return {places * (m_tip.pictureBox.width() + s_margin) - s_margin,
            m_tip.pictureBox.height() + 2 * LineHeight() + s_margin};
    }
    const QSize picture = GetPictureSize();
    int textWidth = 0;
    for (const QString& line : m_tip.lines)
        textWidth = std::max(textWidth, QFontMetrics(Look::Small()).horizontalAdvance(line) + 1);
    const int textHeight = static_cast<int>(m_tip.lines.size()) * LineHeight();
    const int gap = picture.isEmpty() || textHeight == 0 ? 0 : s_margin / 2;
    return {std::max(picture.width(), std::min(textWidth, s_widestText)), picture.height() + gap + textHeight};
}

void CThumbnailInfoTips::Place()
{
    const QSize inside = GetInsideSize();
    if (inside.isEmpty())
        return; // until there is something to show
    const QSize size = inside + QSize(2 * s_margin, 2 * s_margin);
    const QScreen* screen = QGuiApplication::screenAt(m_pointer);
    setGeometry(ChoosePlace(size, m_pointer, (screen ? screen : this->screen())->availableGeometry()));
    show();
    update();
}

QRect CThumbnailInfoTips::ChoosePlace(QSize size, QPoint pointer, const QRect& screen)
{
    QRect place(pointer + QPoint(0, s_belowPointer), size);
    if (place.bottom() > screen.bottom())
        place.moveBottom(pointer.y() - size.height() >= screen.top() ? pointer.y() - 1 : screen.bottom());
    place.moveLeft(std::max(screen.left(), std::min(place.left(), screen.right() + 1 - size.width())));
    place.moveTop(std::max(screen.top(), place.top()));
    return place;
}

void CThumbnailInfoTips::paintEvent(QPaintEvent* /*event*/)
{
    QPainter painter(this);
    painter.fillRect(rect(), Look::Track());
    painter.fillRect(rect().adjusted(1, 1, -1, -1), ThemeColor("FileListController/ThumbnailInfo/BackgroundTop"));

    if (m_tip.pictures.empty())
        return;
    const QRect inside = rect().adjusted(s_margin, s_margin, -s_margin, -s_margin);
    painter.setRenderHint(QPainter::SmoothPixmapTransform);
    painter.setPen(ThemeColor("FileListController/ThumbnailInfo/Text"));
    if (m_tip.title.isEmpty())
        DrawEntry(painter, inside);
    else
        DrawEntries(painter, inside);
}

void CThumbnailInfoTips::DrawEntries(QPainter& painter, const QRect& inside) const
{
    const QFontMetrics small(Look::Small());
    const QRect head(inside.left(), inside.top(), inside.width(), LineHeight());
    painter.setFont(Look::Strong());
    painter.drawText(head, Qt::AlignVCenter,
        painter.fontMetrics().elidedText(m_tip.title, m_tip.title.contains(u'/') ? Qt::ElideMiddle : Qt::ElideRight,
            head.width() - small.horizontalAdvance(m_tip.count) - s_margin));
    painter.setFont(Look::Small());
    painter.setPen(Look::Dim());
    painter.drawText(head, Qt::AlignVCenter | Qt::AlignRight, m_tip.count);

    QRect box({inside.left(), head.bottom() + 1 + s_margin / 2}, m_tip.pictureBox);
    for (const auto& [entry, image] : m_tip.pictures) {
        QRect place({}, image.isNull() ? QSize(32, 32) : image.size().scaled(box.size(), Qt::KeepAspectRatio));
        place.moveCenter(box.center());
        if (image.isNull())
            TintedIcon(entry->GetIconName(), Look::Track()).paint(&painter, place);
        else
            painter.drawImage(place, image);
        painter.drawText(QRect(box.left(), inside.bottom() + 1 - LineHeight(), box.width(), LineHeight()),
            Qt::AlignCenter, small.elidedText(entry->GetDisplayName(), Qt::ElideMiddle, box.width()));
        box.translate(box.width() + s_margin, 0);
    }
}

void CThumbnailInfoTips::DrawEntry(QPainter& painter, const QRect& inside) const
{
    QRect picture(inside.topLeft(), GetPictureSize());
    picture.moveLeft(inside.left() + (inside.width() - picture.width()) / 2);
    painter.drawImage(picture, m_tip.pictures.front().image);

    painter.setFont(Look::Small());
    const QFontMetrics metrics(painter.font());
    const int textHeight = static_cast<int>(m_tip.lines.size()) * LineHeight();
    QRect line(inside.left(), inside.bottom() + 1 - textHeight, inside.width(), LineHeight());
    for (const QString& text : m_tip.lines) {
        painter.drawText(line, Qt::AlignVCenter, metrics.elidedText(text, Qt::ElideRight, line.width()));
        painter.setPen(Look::Dim());
        line.translate(0, LineHeight());
    }
}

void CThumbnailInfoTips::timerEvent(QTimerEvent* /*event*/)
{
    // The entry stays known: the tip comes back for another item, not for a tremble of the hand.
    m_hiding.stop();
    m_threads.QuitThread(m_loader, false);
    hide();
}

bool CThumbnailInfoTips::eventFilter(QObject* /*object*/, QEvent* event)
{
    switch (event->type()) {
    case QEvent::MouseMove:
        if (!m_item.contains(static_cast<QMouseEvent*>(event)->globalPosition().toPoint()))
            Dismiss();
        break;
    case QEvent::Leave:
    case QEvent::KeyPress:
    case QEvent::KeyRelease: // Shift, where tips need it
    case QEvent::MouseButtonPress:
    case QEvent::Wheel:
    case QEvent::WindowDeactivate:
        Dismiss();
        break;
    default:
        break;
    }
    return false;
}
