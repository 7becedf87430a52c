#include "Products/Mirell/Trees/CCollectionSmartDlg.h"

#include "Common/Catalog/Browse/CDataManager.h"
#include "Common/Catalog/Records/TreeRecords.h"
#include "Common/ThemeLib/Look.h"
#include "Common/ThemeLib/Widgets.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/SearchRules/CSearchAdvancedDlg.h"

#include <QLabel>
#include <QScrollArea>
#include <QVBoxLayout>

using orv::Str;

namespace {

constexpr int DialogWidth = 680, RulesHeight = 260;
constexpr int LongestValue = 255; // bytes: the catalog's column

bool IsTooLong(const CDBQueryPhraseRec& rule)
{
    return rule.ValueText.toUtf8().size() > LongestValue;
}

} // namespace

CCollectionQueryListView::CCollectionQueryListView(
    CDataManager& dataManager, const std::vector<CDBQueryPhraseRec>& rules, QWidget* parent)
    : QWidget(parent)
    , m_dataManager(dataManager)
    , m_rules(new CSearchAdvancedDlg(dataManager, RuleLayout::OneLine, nullptr))
{
    std::vector<CSearchProperty> shown;
    for (const CDBQueryPhraseRec& phrase : rules)
        if (const auto rule = CSearchProperty::FromPhrase(phrase, *dataManager.GetMetadataHandler()))
            shown.push_back(*rule);
        else
            m_unknown.push_back(phrase);
    connect(m_rules, &CSearchAdvancedDlg::Changed, this, &CCollectionQueryListView::Changed);

    auto* scroll = new QScrollArea;
    scroll->setWidget(m_rules);
    scroll->setWidgetResizable(true);
    scroll->setFrameShape(QFrame::NoFrame);
    scroll->setFocusPolicy(Qt::NoFocus);
    scroll->setMinimumHeight(RulesHeight);
    auto* column = new QVBoxLayout(this);
    column->setContentsMargins(0, Look::GroupGap - Look::RowGap, 0, 0);
    column->setSpacing(Look::RowGap);
    column->addWidget(Heading(Str(126001, "Pictures that meet all of these rules")));
    column->addWidget(scroll, 1);
    if (!m_unknown.empty())
        column->addWidget(Note(Str(126002, "This collection has further rules that can't")));
    QLabel* tooLong = Note(Str(222450, "A rule is too long to be kept. Shorten its text, or choose fewer values."));
    column->addWidget(tooLong);
    tooLong->hide();
    connect(this, &CCollectionQueryListView::Changed, tooLong,
        [this, tooLong] { tooLong->setVisible(std::ranges::any_of(GetRules(), IsTooLong)); });
    m_rules->SetRules(shown); // in their window, where they find their place in the order of Tab
}

std::vector<CDBQueryPhraseRec> CCollectionQueryListView::GetRules() const
{
    std::vector<CDBQueryPhraseRec> phrases;
    if (m_dataManager.IsConnected())
        for (const CSearchProperty& rule : m_rules->GetRules())
            if (auto phrase = rule.HasValue() ? rule.BuildPhrase(*m_dataManager.GetMetadataHandler()) : std::nullopt)
                phrases.push_back(std::move(*phrase));
    phrases.insert(phrases.end(), m_unknown.begin(), m_unknown.end());
    return phrases;
}

bool CCollectionQueryListView::IsComplete() const
{
    const std::vector<CDBQueryPhraseRec> rules = GetRules();
    return !rules.empty() && rules.size() == m_rules->GetRules().size() + m_unknown.size()
        && std::ranges::none_of(rules, IsTooLong);
}

CCollectionSmartCreateDlg::CCollectionSmartCreateDlg(
    QWidget* owner, CDataManager& data, const CatalogBranches& collections, int64_t near)
    : CCollectionCreateDlg(owner, collections, CollectionAttribute::Smart, near, DialogWidth)
    , m_rules(new CCollectionQueryListView(data, {}, this))
{
    Body()->addWidget(m_rules, 1);
    connect(m_rules, &CCollectionQueryListView::Changed, this, [this] { UpdateButtons(); });
    UpdateButtons();
}

CCollectionSmartEditDlg::CCollectionSmartEditDlg(QWidget* owner, CDataManager& data, const CatalogBranches& collections,
    const CatalogTreeItem& item, int64_t parentId, const std::vector<CDBQueryPhraseRec>& rules)
    : CItemNameDlg(
        owner, Str(23469, "Smart collection"), Str(126003, "Change"), collections, item, parentId, DialogWidth)
    , m_rules(new CCollectionQueryListView(data, rules, this))
{
    Body()->addWidget(m_rules, 1);
    connect(m_rules, &CCollectionQueryListView::Changed, this, [this] { UpdateButtons(); });
    UpdateButtons();
}
