#include "Products/Mirell/FileList/CFilterCaptionBar.h"

#include "Common/ThemeLib/Controls/CChip.h"
#include "Common/ThemeLib/Look.h"
#include "Common/ThemeLib/Widgets.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/Shell/IBrowser.h"
#include "Products/Mirell/ViewFilter/CViewFilter.h"

#include <QHBoxLayout>
#include <QLabel>
#include <QPainter>

CFilterCaptionBar::CFilterCaptionBar(IBrowser& browser, QWidget* parent)
    : QWidget(parent)
    , m_browser(browser)
    , m_chips(new CChipList)
{
    setObjectName(QStringLiteral("FilterCaptionBar"));
    QLabel* label = Note(orv::Str(123005, "Showing"));
    label->setWordWrap(false);
    label->setFixedHeight(Look::RowHeight);
    QToolButton* all = TextButton(QStringLiteral("x-lg"), orv::Str(122070, "Show all"));
    all->setIconSize({12, 12});
    all->setFixedHeight(Look::RowHeight);
    auto* row = new QHBoxLayout(this);
    row->setContentsMargins(16, 8, 8, 8);
    row->setSpacing(8);
    row->addWidget(label, 0, Qt::AlignTop);
    row->addWidget(m_chips, 1);
    row->addWidget(all, 0, Qt::AlignTop);
    connect(all, &QToolButton::clicked, this, &CFilterCaptionBar::ShowAll);
    connect(m_chips, &CChipList::RemoveClicked, this, &CFilterCaptionBar::Remove);
    hide();

    // A window makes its list before its filter.
    QMetaObject::invokeMethod(
        this,
        [this] {
            if (const CViewFilter* filter = m_browser.GetViewFilter())
                connect(filter, &CViewFilter::StateChanged, this, &CFilterCaptionBar::ShowChips);
            ShowChips();
        },
        Qt::QueuedConnection);
}

void CFilterCaptionBar::SetText(const QString& text)
{
    if (std::exchange(m_text, text) != text)
        ShowChips();
}

void CFilterCaptionBar::ShowChips()
{
    const CViewFilter* filter = m_browser.GetViewFilter();
    m_parts = filter ? SplitFilter(filter->GetState(), *m_browser.GetOptions()) : std::vector<FilterPart>();
    std::erase_if(m_parts, [](const FilterPart& part) { return !part.counts; });
    std::vector<CChipList::Item> chips;
    for (const FilterPart& part : m_parts)
        chips.push_back({part.text});
    if (!m_text.isEmpty())
        chips.push_back({m_text});
    m_chips->SetItems(chips);
    setVisible(!chips.empty());
}

void CFilterCaptionBar::Remove(int index)
{
    if (static_cast<size_t>(index) == m_parts.size())
        Q_EMIT CloseClicked();
    else if (m_parts.size() == 1 && !m_browser.GetViewFilter()->GetState().IsCombined())
        m_browser.GetViewFilter()->ShowLastFolders();
    else
        m_browser.GetViewFilter()->InvokeHistory(m_parts[static_cast<size_t>(index)].without);
}

void CFilterCaptionBar::ShowAll()
{
    if (!m_text.isEmpty())
        Q_EMIT CloseClicked();
    if (!m_parts.empty())
        m_browser.GetViewFilter()->ShowLastFolders();
}

void CFilterCaptionBar::paintEvent(QPaintEvent* event)
{
    QPainter(this).fillRect(event->rect(), Look::Pane());
}
