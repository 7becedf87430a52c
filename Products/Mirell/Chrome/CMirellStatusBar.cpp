#include "Products/Mirell/Chrome/CMirellStatusBar.h"

#include "Common/ThemeLib/CMirellVisualStyle.h"
#include "Common/ThemeLib/Look.h"
#include "Common/ThemeLib/Widgets.h"
#include "Common/Utils/ResourceLibrary.h"

#include <QLabel>
#include <QProgressBar>
#include <QTimerEvent>
#include <QToolButton>

using namespace Qt::StringLiterals;

CMirellStatusBar::CMirellStatusBar(QWidget* parent)
    : QStatusBar(parent)
    , m_progressArea(new QWidget(this))
    , m_progressText(new QLabel)
    , m_progress(new QProgressBar)
{
    setSizeGripEnabled(false);
    auto* facts = new QWidget; // hidden as one while there is a notice
    facts->setMinimumWidth(1); // a long name doesn't make the window wider
    m_factsRow = new QHBoxLayout(facts);
    m_factsRow->setContentsMargins(4, 0, 0, 0);
    m_factsRow->setSpacing(0);
    addWidget(facts);

    m_progress->setTextVisible(false);
    m_progress->setFixedSize(120, 12);
    m_progressText->setProperty(StyleMark::Quiet, true);
    QToolButton* cancel = IconButton(u"x"_s, orv::Str(17421), 20, 12);
    connect(cancel, &QToolButton::clicked, this, &CMirellStatusBar::CancelClicked);
    auto* row = new QHBoxLayout(m_progressArea);
    row->setContentsMargins(0, 0, 12, 0);
    row->setSpacing(8);
    row->addWidget(m_progressText);
    row->addWidget(m_progress);
    row->addWidget(cancel);
    addPermanentWidget(m_progressArea);
    m_progressArea->hide();
}

void CMirellStatusBar::SetFacts(const QStringList& facts)
{
    while (m_facts.size() < static_cast<size_t>(facts.size())) {
        auto* label = new QLabel;
        label->setContentsMargins(0, 0, 14, 0);
        label->setProperty(StyleMark::Quiet, !m_facts.empty());
        m_factsRow->addWidget(label);
        m_facts.push_back(label);
    }
    for (size_t i = 0; i < m_facts.size(); ++i) {
        m_facts[i]->setText(facts.value(static_cast<qsizetype>(i)));
        m_facts[i]->setVisible(!m_facts[i]->text().isEmpty());
    }
}

void CMirellStatusBar::ShowNotice(const QString& sentence)
{
    showMessage(sentence, 15'000);
}

void CMirellStatusBar::AddControl(QWidget* control)
{
    addPermanentWidget(control);
    addPermanentWidget(Gap(6));
}

void CMirellStatusBar::SetProgress(const QString& what, int done, int total)
{
    m_what = what;
    m_done = done;
    m_total = total;
    if (m_progressArea->isVisible())
        UpdateProgress();
    else if (!m_appear.isActive())
        m_appear.start(500, this);
}

void CMirellStatusBar::EndProgress()
{
    m_appear.stop();
    m_progressArea->hide();
}

void CMirellStatusBar::timerEvent(QTimerEvent* event)
{
    if (event->timerId() != m_appear.timerId())
        return QStatusBar::timerEvent(event);
    m_appear.stop();
    UpdateProgress();
    m_progressArea->show();
}

void CMirellStatusBar::UpdateProgress()
{
    m_progressText->setText(m_what);
    m_progress->setRange(0, m_total);
    m_progress->setValue(m_done);
    m_progress->setAccessibleName(m_what);
}

void CMirellStatusBar::paintEvent(QPaintEvent* event)
{
    QPainter painter(this);
    painter.fillRect(event->rect(), Look::Frame());
    if (currentMessage().isEmpty())
        return;
    int end = width(); // what stands at the right stays there; the facts are hidden
    for (const QWidget* control : findChildren<QWidget*>(Qt::FindDirectChildrenOnly))
        if (control->isVisible())
            end = std::min(end, control->x());
    const QRect place(10, 0, end - 20, height());
    painter.setPen(Look::Text());
    painter.drawText(place, Qt::AlignVCenter | Qt::AlignLeft,
        painter.fontMetrics().elidedText(currentMessage(), Qt::ElideRight, place.width()));
}
