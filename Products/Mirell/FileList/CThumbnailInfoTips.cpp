#include "Products/Mirell/FileList/CThumbnailInfoTips.h"

#include "Common/Catalog/Browse/ThumbnailMaker.h"
#include "Common/ThemeLib/Look.h"

#include <QApplication>
#include <QMouseEvent>
#include <QPainter>
#include <QScreen>

namespace {

constexpr int s_margin = 8;
constexpr int s_lineHeight = 18;
constexpr int s_widestText = 320;
constexpr int s_belowPointer = 16;
constexpr int s_hidingMs = 6000;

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
    if (tip.entry && tip.entry == m_tip.entry)
        return; // the pointer only moved a little
    Dismiss();
    if (!tip.entry || (tip.lines.isEmpty() && tip.pictureBox.isEmpty()))
        return;
    m_tip = tip;
    m_pointer = pointer;
    m_item = item;
    qApp->installEventFilter(this);
    if (tip.hidesItself)
        m_hiding.start(s_hidingMs, this);
    Place();
    if (!tip.pictureBox.isEmpty())
        LoadPicture();
}

void CThumbnailInfoTips::Dismiss()
{
    if (!m_tip.entry)
        return;
    qApp->removeEventFilter(this);
    m_threads.QuitThread(m_loader, false);
    m_hiding.stop();
    m_tip = {};
    hide();
}

void CThumbnailInfoTips::LoadPicture()
{
    const double ratio = devicePixelRatioF();
    const QSize box = (QSizeF(m_tip.pictureBox) * ratio).toSize();
    m_loader = m_threads.Start(QStringLiteral("Info tip"),
        [this, port = m_port, entry = m_tip.entry, box, ratio](orv::CThreadStore::CQuitThread& quit) {
            const QImage picture = MakeThumbnail(*entry, box, quit.GetStopToken());
            if (picture.isNull() || quit.IsQuitRequested())
                return;
            port.Post([this, entry, picture, ratio] {
                if (m_tip.entry != entry)
                    return;
                m_tip.picture = picture;
                m_tip.pictureBox = (QSizeF(picture.size()) / ratio).toSize(); // a small one isn't enlarged
                Place();
            });
        });
}

QSize CThumbnailInfoTips::GetPictureSize() const
{
    return m_tip.picture.isNull() ? QSize(0, 0) : m_tip.picture.size().scaled(m_tip.pictureBox, Qt::KeepAspectRatio);
}

void CThumbnailInfoTips::Place()
{
    const QSize picture = GetPictureSize();
    if (picture.isEmpty() && m_tip.lines.isEmpty())
        return; // until there is something to show
    int textWidth = 0;
    for (const QString& line : m_tip.lines)
        textWidth = std::max(textWidth, QFontMetrics(Look::Small()).horizontalAdvance(line) + 1);
    const int textHeight = static_cast<int>(m_tip.lines.size()) * s_lineHeight;
    const int gap = picture.isEmpty() || textHeight == 0 ? 0 : s_margin / 2;
    const QSize size(std::max(picture.width(), std::min(textWidth, s_widestText)) + 2 * s_margin,
        picture.height() + gap + textHeight + 2 * s_margin);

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
    painter.fillRect(rect(), Look::Line());
    painter.fillRect(rect().adjusted(1, 1, -1, -1), ThemeColor("FileListController/ThumbnailInfo/BackgroundTop"));

    const QRect inside = rect().adjusted(s_margin, s_margin, -s_margin, -s_margin);
    QRect picture(inside.topLeft(), GetPictureSize());
    picture.moveLeft(inside.left() + (inside.width() - picture.width()) / 2);
    painter.setRenderHint(QPainter::SmoothPixmapTransform);
    painter.drawImage(picture, m_tip.picture);

    painter.setFont(Look::Small());
    painter.setPen(ThemeColor("FileListController/ThumbnailInfo/Text"));
    const QFontMetrics metrics(painter.font());
    const int textHeight = static_cast<int>(m_tip.lines.size()) * s_lineHeight;
    QRect line(inside.left(), inside.bottom() + 1 - textHeight, inside.width(), s_lineHeight);
    for (const QString& text : m_tip.lines) {
        painter.drawText(line, Qt::AlignVCenter, metrics.elidedText(text, Qt::ElideRight, line.width()));
        painter.setPen(Look::Dim());
        line.translate(0, s_lineHeight);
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
