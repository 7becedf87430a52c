#include "Products/Mirell/Import/Dialog/CImportFilter.h"

#include "Common/ThemeLib/Look.h"
#include "Common/Utils/Format.h"
#include "Common/Utils/PathUtils.h"
#include "Common/Utils/QtValues.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/Import/Dialog/CImportChoice.h"

#include <QHeaderView>
#include <QMenu>
#include <QSignalBlocker>
#include <QTabBar>
#include <QTreeWidget>
#include <QVBoxLayout>
#include <QWidgetAction>

#include <algorithm>
#include <map>

using namespace Qt::StringLiterals;
using orv::Str;

namespace {

enum Mode { ByDate, ByType };
constexpr QSize PanelSize(250, 320);

} // namespace

CImportFilter::CImportFilter(CImportChoice& choice, std::optional<WrittenDateFormat> dates)
    : QPushButton(Str(263022, "All dates and types"))
    , m_choice(choice)
    , m_dates(std::move(dates))
    , m_mode(new QTabBar)
    , m_list(new QTreeWidget)
{
    setAutoDefault(false);
    auto* panel = new QWidget;
    panel->setFixedSize(PanelSize);
    auto* column = new QVBoxLayout(panel);
    column->setContentsMargins(8, 4, 8, 4);
    column->addWidget(m_mode);
    column->addWidget(m_list);
    auto* menu = new QMenu(this);
    auto* content = new QWidgetAction(menu);
    content->setDefaultWidget(panel);
    menu->addAction(content);
    setMenu(menu);
    m_mode->addTab(Str(225, "By date"));
    m_mode->addTab(Str(226, "By file type"));
    m_mode->setAccessibleName(text());
    m_list->setAccessibleName(text());
    m_list->setHeaderHidden(true);
    m_list->setColumnCount(2);
    m_list->header()->setStretchLastSection(false);
    m_list->header()->setSectionResizeMode(0, QHeaderView::Stretch);
    m_list->header()->setSectionResizeMode(1, QHeaderView::ResizeToContents);
    m_list->setUniformRowHeights(true);

    connect(menu, &QMenu::aboutToShow, this, [this] {
        Fill();
        m_list->setFocus();
    });
    connect(m_mode, &QTabBar::currentChanged, this, &CImportFilter::Fill);
    connect(&choice, &CImportChoice::Changed, this, &CImportFilter::ShowChecks);
    connect(m_list, &QTreeWidget::itemChanged, this, [this](QTreeWidgetItem* row) {
        const bool isChosen = row->checkState(0) != Qt::Unchecked;
        if (!row->parent())
            m_choice.Choose(isChosen ? CImportChoice::Which::All : CImportChoice::Which::None);
        else
            m_choice.Choose(m_groups[size_t(row->parent()->indexOfChild(row))], isChosen);
    });
}

void CImportFilter::Fill()
{
    std::map<QString, std::vector<int>> groups; // dates by their ISO form, types by their extension
    for (int i = 0; i < m_choice.GetCount(); ++i) {
        const ImportItem& item = m_choice.GetItems()[size_t(i)];
        groups[m_mode->currentIndex() == ByDate ? orv::ToQDateTime(item.modified).date().toString(Qt::ISODate)
                                                : u'.' + orv::GetExtension(item.path).toUpper()]
            .push_back(i);
    }
    const QSignalBlocker quiet(m_list);
    m_list->clear();
    m_groups.clear();
    const auto addRow = [&](const QString& text, int count, QTreeWidgetItem* parent) {
        auto* row = new QTreeWidgetItem({text, QLocale().toString(count)});
        row->setTextAlignment(1, Qt::AlignRight | Qt::AlignVCenter);
        row->setForeground(1, Look::Dim());
        parent ? parent->addChild(row) : m_list->addTopLevelItem(row);
        return row;
    };
    const bool byDate = m_mode->currentIndex() == ByDate;
    QTreeWidgetItem* const all
        = addRow(byDate ? Str(21432, "All dates") : Str(21627, "All file types"), m_choice.GetCount(), nullptr);
    const auto add = [&](const QString& key, std::vector<int>& items) {
        const QDateTime day = QDate::fromString(key, Qt::ISODate).startOfDay();
        addRow(!byDate    ? key
                : m_dates ? WriteDate(day, {.date = m_dates->date})
                          : orv::FormatDateTime(day, orv::DateTimePart::Date),
            int(items.size()), all);
        m_groups.push_back(std::move(items));
    };
    if (byDate) // the newest first
        for (auto group = groups.rbegin(); group != groups.rend(); ++group)
            add(group->first, group->second);
    else
        for (auto& [key, items] : groups)
            add(key, items);
    all->setExpanded(true);
    m_list->setCurrentItem(all);
    ShowChecks();
}

void CImportFilter::ShowChecks()
{
    const QSignalBlocker quiet(m_list);
    const auto show = [](QTreeWidgetItem* row, int chosen, int count) {
        row->setCheckState(0, chosen == 0 ? Qt::Unchecked : chosen == count ? Qt::Checked : Qt::PartiallyChecked);
    };
    QTreeWidgetItem* const all = m_list->topLevelItem(0);
    if (!all)
        return;
    show(all, m_choice.GetChosenCount(), m_choice.GetCount());
    for (size_t i = 0; i < m_groups.size(); ++i)
        show(all->child(int(i)),
            int(std::ranges::count_if(m_groups[i], [this](int item) { return m_choice.IsChosen(item); })),
            int(m_groups[i].size()));
    m_list->viewport()->update();
}
