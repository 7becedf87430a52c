#include "Products/Mirell/BatchTools/Files/CPictureStepper.h"

#include "Common/PImage/ToQImage.h"
#include "Common/Platform/FileName.h"
#include "Common/RImage/Image.h"
#include "Common/ThemeLib/Look.h"
#include "Common/ThemeLib/Widgets.h"
#include "Common/Utils/Format.h"
#include "Common/Utils/ResourceLibrary.h"

#include <QHBoxLayout>
#include <QLabel>
#include <QPainter>
#include <QToolButton>

using orv::Str;

CPictureStepper::CPictureStepper(CDirRefTable pictures, int previewSize)
    : m_pictures(std::move(pictures))
    , m_previewSize(previewSize)
    , m_back(IconButton(QStringLiteral("chevron-left"), Str(260080, "Previous picture")))
    , m_next(IconButton(QStringLiteral("chevron-right"), Str(260081, "Next picture")))
    , m_name(new QLabel)
{
    auto* row = new QHBoxLayout(this);
    row->setContentsMargins({});
    row->addWidget(m_back);
    row->addWidget(m_next);
    row->addWidget(m_name, 1);
    m_back->setVisible(m_pictures.GetCount() > 1);
    m_next->setVisible(m_pictures.GetCount() > 1);
    connect(m_back, &QToolButton::clicked, this, [this] { GoTo(m_index - 1); });
    connect(m_next, &QToolButton::clicked, this, [this] { GoTo(m_index + 1); });
}

CPictureStepper::~CPictureStepper()
{
    m_port.Close();
    m_threads.QuitAll(true);
}

void CPictureStepper::GoTo(int index)
{
    if (index < 0 || index >= m_pictures.GetCount())
        return;
    if (index != m_index)
        Q_EMIT Leaving();
    m_index = index;
    m_back->setEnabled(index > 0);
    m_next->setEnabled(index + 1 < m_pictures.GetCount());
    const QString name = orv::ToDisplayName(m_pictures[index]->GetName());
    const QString place
        = Str(4098, "File %1 of %2")
              .arg(orv::FormatNumberForLocale(index + 1), orv::FormatNumberForLocale(m_pictures.GetCount()));
    m_name->setText(m_pictures.GetCount() == 1 ? name : QStringLiteral("%1  ·  %2").arg(name, place));
    Q_EMIT Arrived();

    m_threads.QuitAll(false);
    m_threads.Start(QStringLiteral("Preview of a batch"),
        [this, port = m_port, entry = m_pictures[index], index, size = qRound(m_previewSize * devicePixelRatioF())](
            auto& quit) {
            orv::CDIBPtr picture;
            int pageCount = 1;
            if (const std::shared_ptr<orv::Image> image = entry->GetImage()) {
                orv::DecodeParams params;
                params.width = params.height = size;
                params.progress = [&](int, int) { return !quit.IsQuitRequested(); };
                if (image->Decode(params))
                    picture = image->GetDisplayDIB();
                pageCount = image->GetPageCount();
            }
            if (!quit.IsQuitRequested())
                port.Post([this, index, picture, pageCount] {
                    if (index == m_index)
                        Q_EMIT Loaded(picture, pageCount);
                });
        });
}

CPicturePreview::CPicturePreview(const QString& name)
{
    setAccessibleName(name);
    setMinimumSize(200, 200);
}

void CPicturePreview::SetPicture(const orv::CDIBPtr& picture)
{
    m_picture = orv::ToQImage(picture);
    update();
}

void CPicturePreview::paintEvent(QPaintEvent* /*event*/)
{
    QPainter painter(this);
    painter.fillRect(rect(), Look::Canvas());
    if (m_picture.isNull())
        return;
    painter.setRenderHint(QPainter::SmoothPixmapTransform);
    const QSize room = size() - QSize(2 * Look::PaneMargin, 2 * Look::PaneMargin);
    const QSize whole = m_picture.size() / devicePixelRatioF();
    QRect place(QPoint(), whole.scaled(room.boundedTo(whole), Qt::KeepAspectRatio));
    place.moveCenter(rect().center());
    painter.drawImage(place, m_picture);
}
