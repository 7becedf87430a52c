#include "Common/ThemeLib/CMirellWizard.h"

#include "Common/ThemeLib/CThemedControl.h"
#include "Common/ThemeLib/Look.h"
#include "Common/ThemeLib/TextSize.h"
#include "Common/ThemeLib/Widgets.h"
#include "Common/Utils/ResourceLibrary.h"

#include <QPainter>
#include <QPushButton>
#include <QScreen>
#include <QScrollArea>
#include <QStackedWidget>

using orv::Str;

CMirellPropertyPage::CMirellPropertyPage(const QString& step)
    : m_step(step)
    , m_body(new QVBoxLayout)
{
    auto* row = new QHBoxLayout(this);
    row->setContentsMargins({});
    row->setSpacing(0);
    row->addLayout(m_body, 1);
    m_body->setContentsMargins(Look::DialogMargin, Look::DialogMargin, Look::DialogMargin, Look::DialogMargin);
    m_body->setSpacing(Look::RowGap);
    setAccessibleName(step);
}

CMirellWizard* CMirellPropertyPage::Wizard() const
{
    return qobject_cast<CMirellWizard*>(window());
}

void CMirellPropertyPage::SetWatermark(const QString& icon)
{
    auto* column = new QVBoxLayout;
    column->setContentsMargins(2 * Look::DialogMargin, Look::DialogMargin, Look::DialogMargin, 0);
    column->addWidget(IconPicture(icon, 56), 0, Qt::AlignTop);
    static_cast<QHBoxLayout*>(layout())->insertLayout(0, column);
}

void CMirellPropertyPage::SetAction(const QString& action)
{
    m_action = action;
    Q_EMIT Changed();
}

// Where the wizard stands: steps done, now and to come. Short of room, only the present one has its name.
class CMirellWizard::Steps : public CThemedControl {
public:
    Steps()
    {
        setFixedHeight(44);
        setFocusPolicy(Qt::NoFocus);
        setAccessibleName(Str(118001, "Steps"));
    }

    void Set(const QStringList& names, int now)
    {
        m_names = names;
        m_now = now;
        setVisible(names.size() > 1);
        ShowNewValue();
    }

    [[nodiscard]] QString GetValueText() const override
    {
        return Str(118002, "Step %1 of %2: %3").arg(m_now + 1).arg(m_names.size()).arg(m_names.value(m_now));
    }

protected:
    void PaintControl(QPainter& painter) override
    {
        constexpr int dotWidth = 20, lineWidth = 24, gap = 12;
        painter.fillRect(rect(), Look::Bar());
        painter.fillRect(0, height() - 1, width(), 1, Look::Line());
        const int needed = QFontMetrics(Look::Strong()).horizontalAdvance(m_names.join(QString()))
            + int(m_names.size()) * (dotWidth + 8 + lineWidth + 2 * gap);
        int x = Look::DialogMargin;
        for (int step = 0; step < m_names.size(); ++step) {
            const bool isNow = step == m_now;
            const QRect dot(x, (height() - dotWidth) / 2, dotWidth, dotWidth);
            Look::Box(painter, dot, isNow ? Look::Accent() : Look::Raised(),
                isNow || Look::IsDark() ? QColor() : Look::Line(), 10);
            painter.setFont(isNow ? Look::Strong() : font());
            painter.setPen(isNow ? Look::OnAccent() : Look::Dim());
            if (step < m_now)
                TintedIcon(QStringLiteral("check2"), Look::Dim()).paint(&painter, dot.adjusted(3, 3, -3, -3));
            else
                painter.drawText(dot, Qt::AlignCenter, QLocale().toString(step + 1));
            x += dotWidth;
            if (isNow || needed <= width()) {
                painter.setPen(isNow ? Look::Text() : Look::Dim());
                painter.drawText(QRect(x + 8, 0, width(), height()), Qt::AlignVCenter, m_names[step]);
                x += 8 + painter.fontMetrics().horizontalAdvance(m_names[step]);
            }
            if (step + 1 < m_names.size())
                painter.fillRect(x + gap, height() / 2, lineWidth, 1, Look::Track());
            x += lineWidth + 2 * gap;
        }
    }

private:
    QStringList m_names;
    int m_now = 0;
};

CMirellWizard::CMirellWizard(QWidget* owner, const QString& title, QSize size)
    : CMirellDialog(owner, title, size.width())
    , m_steps(new Steps)
    , m_pages(new QStackedWidget)
    , m_cancel(PushButton(Str(17421, "Cancel")))
    , m_back(PushButton(Str(4093, "Back")))
    , m_next(PushButton(Str(4092, "Next"), ButtonKind::Default))
{
    size.setWidth(Look::ForText(size.width()));
    resize(size.boundedTo(screen()->availableSize() - QSize(0, 40)));
    Body()->setContentsMargins({});
    Body()->setSpacing(0);
    Body()->addWidget(m_steps);
    Body()->addWidget(m_pages, 1);

    auto* side = new QWidget;
    m_side = new QHBoxLayout(side);
    m_side->setContentsMargins({});
    SetButtons({side, nullptr, m_cancel, m_back, m_next});
    connect(m_cancel, &QPushButton::clicked, this, &CMirellWizard::reject);
    connect(m_back, &QPushButton::clicked, this, &CMirellWizard::Back);
    connect(m_next, &QPushButton::clicked, this, &CMirellWizard::Next);
}

void CMirellWizard::Append(CMirellPropertyPage* page)
{
    m_pages->addWidget(page);
    connect(page, &CMirellPropertyPage::Changed, this, &CMirellWizard::UpdateButtons);
    UpdateButtons();
}

void CMirellWizard::AddSideButton(QWidget* button)
{
    if (auto* push = qobject_cast<QPushButton*>(button))
        push->setAutoDefault(true); // Enter on it must not mean Next
    m_side->addWidget(button);
}

CMirellPropertyPage* CMirellWizard::PageAt(int index) const
{
    return static_cast<CMirellPropertyPage*>(m_pages->widget(index));
}

CMirellPropertyPage* CMirellWizard::Neighbour(int direction) const
{
    int index = m_active + direction;
    while (PageAt(index) && !PageAt(index)->IsWanted())
        index += direction;
    return PageAt(index);
}

void CMirellWizard::SetActivePage(CMirellPropertyPage* page)
{
    m_active = m_pages->indexOf(page);
    m_pages->setCurrentWidget(page);
    for (QWidget* around = m_pages; around; around = around->parentWidget())
        if (auto* const area = qobject_cast<QScrollArea*>(around)) // of a small screen
            area->ensureVisible(0, 0);
    UpdateButtons();

    setFocus(); // never on Back: Enter would go back again
    page->OnSetActive();
    UpdateButtons();
    if (focusWidget() == this) { // the page has chosen none, and shows by now what it has
        QWidget* const first = FindFirstField(*page);
        (first ? first : m_next)->setFocus(Qt::TabFocusReason);
    }
    // Texts may have grown since it was seen, and its layouts hear of that only now.
    QMetaObject::invokeMethod(
        this, [this] { FitDialogHeight(*this); }, Qt::QueuedConnection);
}

void CMirellWizard::Next()
{
    CMirellPropertyPage* page = GetActivePage();
    if (!page || !page->IsComplete() || !page->OnWizardNext())
        return;
    if (CMirellPropertyPage* next = Neighbour(+1))
        SetActivePage(next);
    else
        accept();
}

void CMirellWizard::Back()
{
    if (Neighbour(-1) && GetActivePage()->CanGoBack() && GetActivePage()->OnWizardBack())
        SetActivePage(Neighbour(-1));
}

void CMirellWizard::reject()
{
    if (!GetActivePage() || GetActivePage()->OnQueryCancel())
        CMirellDialog::reject();
}

void CMirellWizard::UpdateButtons()
{
    const CMirellPropertyPage* page = GetActivePage();
    if (!page)
        return;
    m_cancel->setVisible(page->CanCancel());
    m_back->setEnabled(Neighbour(-1) && page->CanGoBack());
    m_next->setEnabled(page->IsComplete());
    m_next->setText(!page->m_action.isEmpty() ? page->m_action
            : Neighbour(+1)                   ? Str(4092, "Next")
                                              : Str(4045, "Finish"));

    QStringList steps;
    int now = 0;
    for (int index = 0; const CMirellPropertyPage* other = PageAt(index); ++index) {
        if ((other == page || other->IsWanted()) && (steps.isEmpty() || steps.last() != other->GetStep()))
            steps << other->GetStep();
        if (other == page)
            now = static_cast<int>(steps.size()) - 1;
    }
    m_steps->Set(steps, now);
}

void CMirellWizard::showEvent(QShowEvent* event)
{
    CMirellDialog::showEvent(event);
    if (m_active < 0 && Neighbour(+1))
        SetActivePage(Neighbour(+1));
}
