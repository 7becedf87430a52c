#include "Products/Mirell/View/CPageView.h"

#include "Common/PImage/ToQImage.h"
#include "Common/Settings/COptions.h"
#include "Common/Settings/CThumbnailOptions.h"
#include "Common/ThemeLib/Look.h"
#include "Common/ThemeLib/Widgets.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/Chrome/CMirellTabHeaderLayout.h"

#include <QComboBox>
#include <QLineEdit>
#include <QListWidget>
#include <QPainter>
#include <QSignalBlocker>
#include <QToolButton>
#include <QVBoxLayout>

using namespace orv;

namespace {

constexpr QSize s_air(0, 12); // above and below
constexpr QSize s_aroundIcon(20, 28);

// All of one size, so that the names stand in line.
QIcon MakeIcon(const QImage& picture, QSize thumbnail, qreal ratio)
{
    const QSize icon = thumbnail + s_air;
    QPixmap whole(icon * ratio);
    whole.setDevicePixelRatio(ratio);
    whole.fill(Qt::transparent);
    if (!picture.isNull()) {
        QRect place(QPoint(), picture.size().scaled(thumbnail, Qt::KeepAspectRatio));
        place.moveCenter(QRect(QPoint(), icon).center());
        QPainter painter(&whole);
        painter.setRenderHint(QPainter::SmoothPixmapTransform);
        painter.drawImage(place, picture);
    }
    QIcon made(whole);
    made.addPixmap(whole, QIcon::Selected); // in its own colours
    return made;
}

} // namespace

CPageView::CPageView(QWidget* frame, COptions& options)
    : CMirellDockingControlBar(603, Id, frame)
    , m_options(options)
    , m_loader(m_port, [this](const ViewPage& page) { OnLoaded(page); })
{
    // Not closeEvent: a floating pane is also closed with the program.
    connect(static_cast<CMirellTabHeaderLayout*>(titleBarWidget()), &CMirellTabHeaderLayout::CloseClicked, this,
        &CPageView::Closed);
}

CPageView::~CPageView()
{
    m_port.Close();
}

void CPageView::OnFirstShow()
{
    m_pageBox = new QComboBox;
    m_pageBox->setEditable(true);
    m_pageBox->setInsertPolicy(QComboBox::NoInsert);
    m_pageBox->setCompleter(nullptr);
    m_pageBox->setAccessibleName(Str(122806, "Page number"));
    connect(m_pageBox, &QComboBox::textActivated, this, &CPageView::TakeTyped);
    connect(m_pageBox->lineEdit(), &QLineEdit::returnPressed, this, [this] { TakeTyped(m_pageBox->currentText()); });

    m_list = new QListWidget;
    m_list->setViewMode(QListView::IconMode);
    m_list->setMovement(QListView::Static);
    m_list->setResizeMode(QListView::Adjust);
    m_list->setUniformItemSizes(true);
    m_list->setTextElideMode(Qt::ElideNone);
    m_list->setVerticalScrollMode(QAbstractItemView::ScrollPerPixel);
    m_list->setFrameShape(QFrame::NoFrame);
    m_list->setFocusPolicy(Qt::TabFocus); // after a click the keys still belong to the picture
    connect(m_list, &QListWidget::currentRowChanged, this, &CPageView::PageChosen);
    m_previous = IconButton(QStringLiteral("chevron-left"), Str(229340, "Previous page"));
    m_next = IconButton(QStringLiteral("chevron-right"), Str(229341, "Next page"));
    for (const auto& [button, step] : {std::pair(m_previous, -1), std::pair(m_next, 1)}) {
        button->setFocusPolicy(Qt::TabFocus);
        connect(button, &QToolButton::clicked, this,
            [this, step = step] { m_list->setCurrentRow(m_list->currentRow() + step); });
    }

    auto* content = new QWidget(this);
    auto* column = new QVBoxLayout(content);
    column->setContentsMargins(0, 8, 0, 0);
    auto* row = new QHBoxLayout;
    row->setContentsMargins(Look::PaneMargin, 0, Look::PaneMargin, 0);
    row->setSpacing(0);
    row->addWidget(m_previous);
    row->addWidget(m_pageBox, 1);
    row->addWidget(m_next);
    column->addLayout(row);
    column->addWidget(m_list);
    setWidget(content);
}

void CPageView::TakeThumbnailSize()
{
    m_thumbnail = m_options.Get<CThumbnailOptions>()->GetThumbCellSize();
    const QSize icon = m_thumbnail + s_air;
    m_list->setIconSize(icon);
    m_list->setGridSize(icon + s_aroundIcon);
    m_list->setMinimumWidth(m_list->gridSize().width() + 14);
}

void CPageView::TakeTyped(const QString& text)
{
    bool isNumber = false;
    const int number = text.toInt(&isNumber);
    if (isNumber && m_list->count() > 0)
        m_list->setCurrentRow(std::clamp(number, 1, m_list->count()) - 1);
    m_pageBox->setCurrentIndex(m_list->currentRow()); // also in the place of what was no page
    Q_EMIT NumberTyped();
}

void CPageView::UpdateButtons()
{
    m_previous->setEnabled(m_list->currentRow() > 0);
    m_next->setEnabled(m_list->currentRow() + 1 < m_list->count());
}

void CPageView::FocusList()
{
    EnsureContent();
    m_list->setFocus();
}

void CPageView::ShowPages(const QString& path, int count, int current)
{
    EnsureContent();
    const QSignalBlocker blocker(m_list);
    if (path != m_path || count != m_list->count()) {
        Clear();
        m_path = path;
        m_image = OpenImageShared(path);
        TakeThumbnailSize();
        const QIcon empty = MakeIcon({}, m_thumbnail, devicePixelRatioF());
        for (int page = 0; page < count; ++page) {
            auto* item = new QListWidgetItem(empty, Str(621, "Page %1").arg(page + 1), m_list);
            item->setSizeHint(m_list->gridSize());
            m_pageBox->addItem(QString::number(page + 1));
        }
        LoadPage(0);
    }
    m_list->setCurrentRow(current);
    if (!m_pageBox->hasFocus())
        m_pageBox->setCurrentIndex(current);
    UpdateButtons();
}

void CPageView::Clear()
{
    m_loader.Stop();
    m_image.reset();
    m_path.clear();
    if (m_list) {
        const QSignalBlocker blocker(m_list);
        m_list->clear();
        m_pageBox->clear();
    }
}

void CPageView::LoadPage(int page)
{
    PageOrder order;
    order.image = m_image;
    order.page = page;
    order.box = m_thumbnail * devicePixelRatioF();
    order.animate = false;
    m_loader.Load(std::move(order));
}

void CPageView::OnLoaded(const ViewPage& page)
{
    QListWidgetItem* item = m_list->item(page.page);
    if (!page.isComplete || !item)
        return;
    if (page.HasPixels())
        item->setIcon(MakeIcon(ToQImage(page.dib), m_thumbnail, devicePixelRatioF()));
    if (const QString name = m_image->GetPageLabel(page.page); !name.isEmpty()) { // the loader rests just now
        item->setText(m_list->fontMetrics().elidedText(name, Qt::ElideMiddle, m_thumbnail.width()));
        item->setToolTip(name);
    }
    if (page.page + 1 < m_list->count())
        LoadPage(page.page + 1);
    else
        m_image.reset();
}
