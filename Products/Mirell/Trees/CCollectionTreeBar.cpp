#include "Products/Mirell/Trees/CCollectionTreeBar.h"

#include "Common/Catalog/Browse/CDataManager.h"
#include "Common/Catalog/Model/CCollectionHelper.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/Chrome/CModeFrameWnd.h"
#include "Products/Mirell/Shell/IBrowser.h"
#include "Products/Mirell/Trees/CCollectionTreeCtrl.h"
#include "Products/Mirell/Trees/Commands.h"
#include "Products/Mirell/ViewFilter/CViewFilter.h"

#include <QPointer>

using namespace Qt::StringLiterals;

namespace {

const CatalogTreeItem* FindTarget(const CatalogBranches& collections)
{
    for (const CatalogBranch& branch : collections)
        if (const CatalogTreeItem* target = branch.item.IsTarget() ? &branch.item : FindTarget(branch.below))
            return target;
    return nullptr;
}

// For comparing only. The answer is that of all these together.
QString DescribeContents(CDataManager& data, const CatalogBranches& collections, std::map<int64_t, QString>& contents)
{
    QString all;
    for (const auto& [item, below] : collections) {
        QString content = DescribeContents(data, below, contents);
        if (item.IsSmart())
            for (const CDBQueryPhraseRec& rule :
                data.GetCollectionHelper()->GetQueryRules(item.id).value_or(std::vector<CDBQueryPhraseRec>()))
                content += u"%1 %2 %3 %4 %5\n"_s.arg(rule.FieldName.c_str())
                               .arg(rule.Operator)
                               .arg(static_cast<qint64>(rule.FirstDate))
                               .arg(static_cast<qint64>(rule.SecondDate))
                               .arg(rule.ValueText);
        contents[item.id] = content;
        all += u"%1(%2)"_s.arg(item.id).arg(content);
    }
    return all;
}

} // namespace

CCollectionTreeBar::CCollectionTreeBar(IBrowser& browser)
    : CCatalogTreeBar(browser, Cmd::CollectionsPane, u"Collections"_s)
{
    Read();
}

void CCollectionTreeBar::OnFirstShow()
{
    m_tree = new CCollectionTreeCtrl(m_browser, this);
    if (!SetContent({m_tree, orv::Str(25264, "Find a collection"), orv::Str(23403, "New collection"),
            {Cmd::NewCollection, Cmd::NewSmartCollection, Cmd::NewCollectionSet}}))
        m_tree->WhenRead([this] { m_tree->expandRecursively(m_tree->model()->index(0, 0)); });
}

void CCollectionTreeBar::Read()
{
    CModeFrameWnd& frame = *m_browser.GetFrameWnd();
    frame.Workers().Start(u"Read collections"_s,
        [bar = QPointer(this), port = frame.Port(), data = m_browser.GetDataManager(), reading = ++m_readings](auto&) {
            Collections now{ReadBranches(*data, CatalogKind::Collection)};
            DescribeContents(*data, now.branches, now.contents);
            port.Post([=] {
                if (bar && reading == bar->m_readings)
                    bar->Take(now);
            });
        });
}

// What is shown may have other rules or members now, also by another window.
void CCollectionTreeBar::Take(const Collections& now)
{
    const Collections before = std::exchange(m_collections, now);
    const auto hasChanged = [&](const CatalogItem& shown) {
        return before.contents.contains(shown.id) && now.contents.contains(shown.id)
            && before.contents.at(shown.id) != now.contents.at(shown.id);
    };
    if (CViewFilter* filter = m_browser.GetViewFilter();
        std::ranges::any_of(filter->GetState().collections, hasChanged))
        filter->FilterAgain();
    m_browser.GetFrameWnd()->Actions().ScheduleUpdate();
}

const CatalogTreeItem* CCollectionTreeBar::FindCollection(int64_t id) const
{
    const CatalogBranch* branch = FindBranch(m_collections.branches, id);
    return branch ? &branch->item : nullptr;
}

const CatalogTreeItem* CCollectionTreeBar::GetTargetCollection() const
{
    return FindTarget(m_collections.branches);
}

void CCollectionTreeBar::Update(orv::Observable* /*subject*/, const orv::UpdateType* notification)
{
    if (!notification || notification->code != orv::Notification::CollectionsRefresh)
        return;
    Read();
    if (m_tree)
        m_tree->Refresh();
}
