#include "Products/Mirell/Dashboard/Pages/CStatisticsSummaryDlg.h"

#include "Common/ThemeLib/Controls/CMirellLabel.h"
#include "Common/ThemeLib/Look.h"
#include "Common/ThemeLib/Widgets.h"

#include <QGridLayout>
#include <QLabel>

namespace {

constexpr int Widest = 460; // names and figures stay in one glance

} // namespace

CStatisticsSummaryDlg::CStatisticsSummaryDlg(const QStringList& names)
{
    auto* const rows = new QGridLayout(this);
    rows->setContentsMargins({});
    rows->setVerticalSpacing(Look::RowGap);
    rows->setHorizontalSpacing(Look::GroupGap);
    rows->setColumnStretch(1, 1);
    for (const QString& name : names) {
        const int row = static_cast<int>(m_values.size());
        m_values.push_back(new CMirellLabel({}, Qt::ElideRight));
        m_values.back()->setAlignment(Qt::AlignRight);
        m_values.back()->setAccessibleName(name);
        QLabel* const label = Note(name);
        label->setWordWrap(false);
        rows->addWidget(label, row, 0);
        rows->addWidget(m_values.back(), row, 1);
    }
    rows->setRowStretch(static_cast<int>(names.size()), 1);
    setMaximumWidth(Widest);
}

void CStatisticsSummaryDlg::SetValues(const QStringList& values)
{
    for (size_t row = 0; row < m_values.size(); ++row)
        m_values[row]->setText(values.value(static_cast<qsizetype>(row)));
}
