#include "Products/Mirell/GeoTag/CGeoTagCard.h"

#include "Common/ThemeLib/Look.h"
#include "Common/ThemeLib/MirellMessageBox.h"
#include "Common/ThemeLib/TextSize.h"
#include "Common/ThemeLib/Widgets.h"
#include "Common/Utils/Format.h"
#include "Common/Utils/QtValues.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/GeoTag/CGeoTagController.h"
#include "Products/Mirell/GeoTag/GpsPosition.h"

#include <QGridLayout>
#include <QKeyEvent>
#include <QLabel>
#include <QPainter>
#include <QToolButton>

using namespace Qt::StringLiterals;
using orv::Str;

namespace {

constexpr QSize s_box(132, 88);
constexpr int s_textWidth = 190;
constexpr int s_distance = 16; // from the marker

} // namespace

CGeoTagCard::CGeoTagCard(CGeoTagController& controller, QWidget* map)
    : QFrame(map)
    , m_controller(controller)
    , m_picture(new QLabel)
    , m_name(new QLabel)
    , m_facts(Note({}))
    , m_count(Note({}))
{
    setObjectName(u"MapCard"_s);
    setFocusPolicy(Qt::StrongFocus);
    m_picture->setFixedSize(s_box);
    m_picture->setAlignment(Qt::AlignCenter);
    for (QLabel* const label : {m_name, m_facts}) {
        label->setTextFormat(Qt::PlainText);
        label->setWordWrap(true);
        FixTextWidth(label, s_textWidth);
    }
    m_name->setFont(Look::Strong());
    m_count->setWordWrap(false);
    m_previous = IconButton(u"chevron-left"_s, Str(168320, "Previous picture here"), 24, 12);
    m_next = IconButton(u"chevron-right"_s, Str(168321, "Next picture here"), 24, 12);
    m_save = IconButton(u"check-lg"_s, Str(168322, "Save its new place"), 24, 14);
    m_discard = IconButton(u"arrow-90deg-left"_s, Str(168323, "Put it back to where it was"), 24, 14);
    QToolButton* const remove = IconButton(u"trash"_s, Str(168324, "Remove its place"), 24, 14);
    QToolButton* const close = IconButton(u"x-lg"_s, Str(168325, "Close"), 24, 12);

    auto* const head = new QHBoxLayout;
    head->setSpacing(2);
    for (QWidget* const widget : std::initializer_list<QWidget*>{m_previous, m_count, m_next})
        head->addWidget(widget);
    head->addStretch();
    for (QWidget* const widget : {m_save, m_discard, remove, close})
        head->addWidget(widget);
    auto* const grid = new QGridLayout(this);
    grid->setContentsMargins(10, 4, 6, 10);
    grid->setHorizontalSpacing(10);
    grid->setVerticalSpacing(4);
    grid->addLayout(head, 0, 0, 1, 2);
    grid->addWidget(m_picture, 1, 0, 2, 1);
    grid->addWidget(m_name, 1, 1, Qt::AlignTop);
    grid->addWidget(m_facts, 2, 1, Qt::AlignTop);
    grid->setRowStretch(2, 1);

    connect(m_previous, &QToolButton::clicked, this, [this] { Step(-1); });
    connect(m_next, &QToolButton::clicked, this, [this] { Step(1); });
    connect(m_save, &QToolButton::clicked, this,
        [this] { m_controller.CommitLocations(CDirRefTable({m_files[m_index]})); });
    connect(m_discard, &QToolButton::clicked, this, [this] {
        m_controller.DiscardMoves(CDirRefTable({m_files[m_index]}));
        hide();
    });
    connect(remove, &QToolButton::clicked, this, [this] {
        const CDirRefTable file({m_files[m_index]});
        if (AskToRemoveLocations(window()))
            m_controller.RemoveLocations(file);
    });
    connect(close, &QToolButton::clicked, this, &QWidget::hide);
    OnMsg<ThumbnailsReadyMsg>([this](auto&) {
        m_thumbnails.TakeReady();
        ShowThumbnail();
    });
    hide();
}

CGeoTagCard::~CGeoTagCard()
{
    m_port.Close();
}

void CGeoTagCard::Open(const CDirRefTable& files, QPoint marker)
{
    m_files = files;
    m_index = 0;
    ShowFile();
    adjustSize();
    // Beside the marker, where there is more room, and always whole.
    const QRect map = parentWidget()->rect().adjusted(4, 4, -4, -4);
    const int x = marker.x() < map.center().x() ? marker.x() + s_distance : marker.x() - s_distance - width();
    move(std::clamp(x, map.left(), std::max(map.left(), map.right() - width())),
        std::clamp(marker.y() - height() / 2, map.top(), std::max(map.top(), map.bottom() - height())));
    show();
    raise();
    setFocus(Qt::PopupFocusReason);
}

void CGeoTagCard::Step(int direction)
{
    m_index = std::clamp(m_index + direction, 0, m_files.GetCount() - 1);
    ShowFile();
}

void CGeoTagCard::ShowFile()
{
    const DirEntryRefCountPtr file = m_files.GetAt(m_index);
    const GeoEntity* const entity = file && m_controller.GetStore() ? m_controller.GetStore()->Find(file) : nullptr;
    if (!entity)
        return hide(); // it has no place any more
    const int count = m_files.GetCount();
    m_count->setText(count > 1 ? Str(168326, "%1 of %2").arg(m_index + 1).arg(count) : QString());
    m_previous->setVisible(count > 1);
    m_next->setVisible(count > 1);
    m_previous->setEnabled(m_index > 0);
    m_next->setEnabled(m_index + 1 < count);
    m_save->setVisible(entity->isMoved);
    m_discard->setVisible(entity->isMoved);

    m_name->setText(file->GetDisplayName());
    m_name->setToolTip(file->GetDisplayPath());
    QStringList sizes{file->GetImageInfoText(), file->GetFileSizeText()};
    sizes.removeAll(QString());
    QStringList facts{DescribePosition(entity->position), sizes.join(u", "_s)};
    if (const QDateTime modified = orv::ToQDateTime(file->GetModifiedTime()); modified.isValid())
        facts << orv::FormatDateTime(modified);
    facts.removeAll(QString());
    m_facts->setText(facts.join(u'\n'));
    m_thumbnails.Want(CDirRefTable({file}), s_box * devicePixelRatioF());
    ShowThumbnail();
}

void CGeoTagCard::ShowThumbnail()
{
    const DirEntryRefCountPtr file = m_files.GetAt(m_index);
    const auto thumbnail
        = file ? m_thumbnails.Lookup(file, s_box * devicePixelRatioF()) : std::optional<CImageCache::Thumbnail>();
    QPixmap picture = thumbnail ? QPixmap::fromImage(thumbnail->image) : QPixmap();
    picture.setDevicePixelRatio(devicePixelRatioF());
    m_picture->setPixmap(picture);
}

void CGeoTagCard::keyPressEvent(QKeyEvent* event)
{
    if (event->key() == Qt::Key_Escape) {
        hide();
        parentWidget()->setFocus();
    } else if (event->key() == Qt::Key_Left || event->key() == Qt::Key_Right) {
        Step(event->key() == Qt::Key_Left ? -1 : 1);
    } else if (event->key() == Qt::Key_Return || event->key() == Qt::Key_Enter) {
        m_controller.SelectEntityFiles(m_files);
    } else {
        QFrame::keyPressEvent(event);
    }
}

void CGeoTagCard::paintEvent(QPaintEvent*)
{
    QPainter painter(this);
    Look::Box(painter, QRectF(rect()).adjusted(.5, .5, -.5, -.5), Look::Pane(), Look::FieldLine(), 5);
}
