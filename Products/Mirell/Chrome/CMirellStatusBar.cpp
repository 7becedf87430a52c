#include "Products/Mirell/Chrome/CMirellStatusBar.h"

#include "Common/ThemeLib/CMirellVisualStyle.h"
#include "Common/ThemeLib/Controls/CMirellLabel.h"
#include "Common/ThemeLib/Look.h"
#include "Common/ThemeLib/Widgets.h"

#include <QHBoxLayout>
#include <QLabel>

namespace {

constexpr int ShortestFact = 60;

// As many as there is room for; the last of them may be shortened.
void FitFacts(const QHBoxLayout& row)
{
    int room = row.parentWidget()->width() - row.contentsMargins().left();
    for (int i = 0; i < row.count() - 1; ++i) { // the last is the stretch
        QWidget* const fact = row.itemAt(i)->widget();
        const int whole = fact->sizeHint().width();
        if (const auto* const label = qobject_cast<CMirellLabel*>(fact)) {
            fact->setVisible(!label->text().isEmpty() && room >= std::min(whole, ShortestFact));
            fact->setMaximumWidth(std::clamp(room, 1, std::max(1, whole)));
        }
        if (!fact->isHidden())
            room -= whole;
    }
}

class FactsPlace final : public QWidget {
protected:
    void resizeEvent(QResizeEvent* /*event*/) override { FitFacts(*static_cast<QHBoxLayout*>(layout())); }
};

} // namespace

CMirellStatusBar::CMirellStatusBar(QWidget* parent)
    : QStatusBar(parent)
{
    setSizeGripEnabled(false);
    auto* facts = new FactsPlace;                                       // hidden as one while there is a notice
    facts->setMinimumWidth(1);                                          // a long name doesn't make the window wider
    facts->setSizePolicy(QSizePolicy::Ignored, QSizePolicy::Preferred); // nor does it shorten what stands beside it
    m_factsRow = new QHBoxLayout(facts);
    m_factsRow->setContentsMargins(4, 0, 0, 0);
    m_factsRow->setSpacing(0);
    m_factsRow->addStretch();
    addWidget(facts, 1);
}

void CMirellStatusBar::SetFacts(const QStringList& facts)
{
    while (m_facts.size() < static_cast<size_t>(facts.size())) {
        auto* label = new CMirellLabel({}, Qt::ElideRight);
        label->setContentsMargins(0, 0, 14, 0);
        label->setProperty(StyleMark::Quiet, !m_facts.empty());
        m_factsRow->insertWidget(m_factsRow->count() - 1, label);
        m_facts.push_back(label);
    }
    for (size_t i = 0; i < m_facts.size(); ++i)
        m_facts[i]->setText(facts.value(static_cast<qsizetype>(i)));
    FitFacts(*m_factsRow);
}

void CMirellStatusBar::SetItemIcon(const QString& name)
{
    if (m_icon && m_icon->objectName() == name)
        return;
    delete std::exchange(m_icon, nullptr);
    if (name.isEmpty() || m_facts.empty())
        return;
    m_icon = new QWidget;
    m_icon->setObjectName(name);
    auto* room = new QHBoxLayout(m_icon);
    room->setContentsMargins(0, 0, Look::Step, 0);
    room->addWidget(IconPicture(name, 12));
    m_factsRow->insertWidget(1, m_icon);
    FitFacts(*m_factsRow);
}

void CMirellStatusBar::ShowNotice(const QString& sentence)
{
    m_isUnseen = !isVisible();
    showMessage(sentence, 15'000);
}

// One that has been seen isn't told anew: "“A” is saved." would stand below every picture that is opened next.
void CMirellStatusBar::showEvent(QShowEvent* event)
{
    QStatusBar::showEvent(event);
    const QString notice = currentMessage();
    if (!std::exchange(m_isUnseen, false) || notice.isEmpty())
        return;
    clearMessage(); // the facts haven't made room for it yet
    ShowNotice(notice);
}

void CMirellStatusBar::AddControl(QWidget* control)
{
    addPermanentWidget(control);
    addPermanentWidget(Gap(6));
}

void CMirellStatusBar::paintEvent(QPaintEvent* event)
{
    QPainter painter(this);
    painter.fillRect(event->rect(), ThemeColor("StatusBar/Background"));
    if (currentMessage().isEmpty())
        return;
    int end = width(); // what stands at the right stays there; the facts are hidden
    for (const QWidget* control : findChildren<QWidget*>(Qt::FindDirectChildrenOnly))
        if (control->isVisible())
            end = std::min(end, control->x());
    const QRect place(10, 0, end - 20, height());
    painter.setPen(ThemeColor("StatusBar/Text"));
    painter.drawText(place, Qt::AlignVCenter | Qt::AlignLeft,
        painter.fontMetrics().elidedText(currentMessage(), Qt::ElideRight, place.width()));
}
