#include "Products/Mirell/FileList/CThumbSizeCtrl.h"

#include "Common/ThemeLib/Widgets.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/FileList/CFileListControllerBase.h"

#include <QHBoxLayout>
#include <QSlider>
#include <QToolButton>
#include <QToolTip>

CThumbSizeCtrl::CThumbSizeCtrl(CFileListControllerBase& list, QWidget* parent)
    : QWidget(parent)
    , m_list(list)
    , m_slider(new QSlider(Qt::Horizontal, this))
{
    setObjectName(QStringLiteral("ThumbSizeCtrl"));
    m_slider->setAccessibleName(orv::Str(122002, "Size of the thumbnails"));
    m_slider->setFixedWidth(130);
    m_slider->setPageStep(20);
    m_slider->setFocusPolicy(Qt::TabFocus); // a click leaves the keyboard to the list

    QToolButton* smaller = IconButton(QStringLiteral("dash"), orv::Str(122003, "Smaller thumbnails"), 20, 12);
    QToolButton* larger = IconButton(QStringLiteral("plus"), orv::Str(122004, "Larger thumbnails"), 20, 12);
    smaller->setAutoRepeat(true);
    larger->setAutoRepeat(true);
    setSizePolicy(QSizePolicy::Fixed, QSizePolicy::Fixed);
    auto* row = new QHBoxLayout(this);
    row->setContentsMargins(0, 0, 0, 0);
    row->setSpacing(2);
    row->addWidget(smaller);
    row->addWidget(m_slider);
    row->addWidget(larger);

    connect(smaller, &QToolButton::clicked, this, [this] { m_slider->setValue(m_slider->value() - 20); });
    connect(larger, &QToolButton::clicked, this, [this] { m_slider->setValue(m_slider->value() + 20); });
    connect(m_slider, &QSlider::valueChanged, this, [this](int width) { m_list.SetThumbnailWidth(width); });
    connect(
        m_slider, &QSlider::sliderMoved, this,
        [this] { // after the value has followed
            QToolTip::showText(
                m_slider->mapToGlobal(QPoint(m_slider->width() / 4, -48)), m_slider->toolTip(), m_slider);
        },
        Qt::QueuedConnection);
    connect(&list, &CFileListControllerBase::ViewChanged, this, &CThumbSizeCtrl::UpdateFromList);
    UpdateFromList();
}

void CThumbSizeCtrl::UpdateFromList()
{
    const QSize size = m_list.GetThumbnailSize();
    const QSignalBlocker quiet(m_slider);
    m_slider->setRange(CFileListControllerBase::SmallestThumbnail, m_list.GetLargestThumbnail());
    m_slider->setValue(m_list.GetThumbnailWidth());
    m_slider->setToolTip(QStringLiteral("%1 × %2").arg(size.width()).arg(size.height()));
    for (QWidget* part : findChildren<QWidget*>())
        part->setVisible(m_list.HasThumbnails()); // the status bar keeps their place
}
