#include "Common/ZozuDez/View/Private/COptionsRow.h"

#include "Common/ThemeLib/Widgets.h"
#include "Common/Utils/ResourceLibrary.h"

#include <QApplication>
#include <QKeyEvent>
#include <QToolButton>

using namespace Qt::StringLiterals;

namespace orv {

namespace {

constexpr int ArrowSize = 20;

} // namespace

COptionsRow::COptionsRow(QWidget* picture)
    : m_pWindow(new QWidget(this))
    , m_pBack(IconButton(u"chevron-left"_s, Str(142049, "Earlier options"), ArrowSize, 12))
    , m_pOn(IconButton(u"chevron-right"_s, Str(142050, "More options"), ArrowSize, 12))
    , m_pPicture(picture)
{
    setSizePolicy(QSizePolicy::Expanding, QSizePolicy::Fixed);
    m_pWindow->installEventFilter(this);
    for (QToolButton* arrow : {m_pBack, m_pOn}) {
        arrow->setParent(this);
        connect(arrow, &QToolButton::clicked, this, [this, arrow] {
            m_scroll += (arrow == m_pOn ? 1 : -1) * m_pWindow->width() * 2 / 3;
            Arrange();
        });
    }
    connect(qApp, &QApplication::focusChanged, this, [this](QWidget*, QWidget* focused) {
        if (!m_pOptions || !m_pOptions->isAncestorOf(focused))
            return;
        const int left = focused->mapTo(m_pOptions, QPoint()).x();
        m_scroll = std::min(std::max(m_scroll, left + focused->width() - m_pWindow->width()), left);
        Arrange();
    });
}

void COptionsRow::SetOptions(QWidget* options)
{
    delete m_pOptions.data();
    m_pOptions = options;
    m_scroll = 0;
    if (options) {
        options->setParent(m_pWindow);
        options->show();
    }
    Arrange();
}

void COptionsRow::keyPressEvent(QKeyEvent* event)
{
    if (m_pPicture && (event->key() == Qt::Key_Return || event->key() == Qt::Key_Enter))
        m_pPicture->setFocus();
    else
        QWidget::keyPressEvent(event);
}

bool COptionsRow::eventFilter(QObject* /*watched*/, QEvent* event)
{
    if (event->type() == QEvent::LayoutRequest) // the options have another size
        Arrange();
    return false;
}

void COptionsRow::Arrange()
{
    const int needed = m_pOptions ? m_pOptions->minimumSizeHint().width() : 0;
    const bool scrolls = needed > width();
    const int room = width() - (scrolls ? 2 * ArrowSize : 0), hidden = std::max(needed - room, 0);
    m_scroll = std::clamp(m_scroll, 0, hidden);
    m_pWindow->setGeometry(0, 0, room, height());
    if (m_pOptions)
        m_pOptions->setGeometry(-m_scroll, 0, room + hidden, height());
    m_pBack->move(room, (height() - ArrowSize) / 2);
    m_pOn->move(m_pBack->pos() + QPoint(ArrowSize, 0));
    m_pBack->setVisible(scrolls);
    m_pOn->setVisible(scrolls);
    m_pBack->setEnabled(m_scroll > 0);
    m_pOn->setEnabled(m_scroll < hidden);
}

} // namespace orv
