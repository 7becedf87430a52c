#include "Products/Mirell/View/CPicturePopup.h"

#include "Common/ThemeLib/FitPixmap.h"
#include "Common/ThemeLib/Look.h"

#include <QListWidget>
#include <QPainter>
#include <QVBoxLayout>

CPicturePopup::CPicturePopup(QWidget& view, const QString& name)
    : QFrame(&view, Qt::Popup)
    , m_view(view)
    , m_list(new QListWidget)
{
    setAttribute(Qt::WA_DeleteOnClose);
    setFrameStyle(QFrame::Box | QFrame::Plain);
    setForegroundRole(QPalette::Mid); // one line around it
    m_list->setAccessibleName(name);
    m_list->setViewMode(QListView::IconMode);
    m_list->setMovement(QListView::Static);
    m_list->setUniformItemSizes(true);
    m_list->setIconSize({Side, Side});
    m_list->setGridSize({Side + 4 * Look::Step, Side + 8 * Look::Step});
    auto* box = new QVBoxLayout(this);
    box->setContentsMargins(1, 1, 1, 1);
    box->addWidget(m_list);
    for (const auto signal : {&QListWidget::itemClicked, &QListWidget::itemActivated})
        connect(m_list, signal, this, [this](const QListWidgetItem* item) {
            if (isVisible()) // a double click says it twice
                Q_EMIT Chosen(m_list->row(item));
            close();
        });
}

void CPicturePopup::Add(const QString& text, const QImage& picture)
{
    (new QListWidgetItem(text, m_list))->setSizeHint(m_list->gridSize());
    SetPicture(m_list->count() - 1, picture);
}

// All are alike in size, so that the words stand in one line.
void CPicturePopup::SetPicture(int index, const QImage& picture)
{
    const QPixmap fitted = FitPixmap(picture, {Side, Side}, m_view);
    QPixmap square(QSize(Side, Side) * m_view.devicePixelRatioF());
    square.setDevicePixelRatio(m_view.devicePixelRatioF());
    square.fill(Qt::transparent);
    const QSizeF margins = QSizeF(Side, Side) - fitted.deviceIndependentSize();
    QPainter(&square).drawPixmap(QPointF(margins.width(), margins.height()) / 2, fitted);
    QIcon icon(square);
    icon.addPixmap(square, QIcon::Selected); // else it gets the colour of the selection
    if (QListWidgetItem* const item = m_list->item(index))
        item->setIcon(icon);
}

void CPicturePopup::SetCurrent(int index)
{
    m_list->setCurrentRow(index);
}

void CPicturePopup::Open(const QWidget* button)
{
    const int count = m_list->count(), width = m_view.width();
    const int perRow = std::clamp(width / m_list->gridSize().width(), 1, std::max(count, 1));
    const int rows = std::min((count + perRow - 1) / perRow, 3);
    resize(perRow * m_list->gridSize().width() + 6 * Look::Step, rows * m_list->gridSize().height() + 2 * Look::Step);
    QPoint place((width - this->width()) / 2, Look::PaneMargin);
    if (button && button->isVisible()) {
        const QPoint below = m_view.mapFromGlobal(button->mapToGlobal(QPoint(button->width() / 2, button->height())));
        place = {std::clamp(below.x() - this->width() / 2, 0, std::max(width - this->width(), 0)), below.y()};
    }
    move(m_view.mapToGlobal(place));
    show();
    m_list->setFocus();
}
