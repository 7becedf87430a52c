#include "Products/Mirell/Trees/CCollectionTreeBar.h"

#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/Chrome/CModeFrameWnd.h"
#include "Products/Mirell/Manage/IBrowser.h"
#include "Products/Mirell/Trees/CCollectionTreeCtrl.h"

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

} // namespace

CCollectionTreeBar::CCollectionTreeBar(IBrowser& browser)
    : CCatalogTreeBar(browser, 23401, Id, u"Collections"_s)
{
    Read();
}

void CCollectionTreeBar::OnFirstShow()
{
    m_tree = new CCollectionTreeCtrl(m_browser, this);
    if (!SetContent({m_tree, orv::Str(25264), orv::Str(23403), {23406, 23407, 23405}}))
        m_tree->WhenRead([this] { m_tree->expandRecursively(m_tree->model()->index(0, 0)); });
}

void CCollectionTreeBar::Read()
{
    CModeFrameWnd& frame = *m_browser.GetFrameWnd();
    frame.Workers().Start(u"Read collections"_s,
        [bar = QPointer(this), port = frame.Port(), data = m_browser.GetDataManager(), reading = ++m_readings](auto&) {
            port.Post([=, collections = ReadBranches(*data, CatalogKind::Collection)] {
                if (!bar || reading != bar->m_readings)
                    return;
                bar->m_collections = collections;
                bar->m_browser.GetFrameWnd()->Actions().ScheduleUpdate();
            });
        });
}

const CatalogTreeItem* CCollectionTreeBar::FindCollection(int64_t id) const
{
    const CatalogBranch* branch = FindBranch(m_collections, id);
    return branch ? &branch->item : nullptr;
}

const CatalogTreeItem* CCollectionTreeBar::GetTargetCollection() const
{
    return FindTarget(m_collections);
}

void CCollectionTreeBar::Update(orv::Observable* /*subject*/, const orv::UpdateType* notification)
{
    if (!notification || notification->code != orv::Notification::CollectionsRefresh)
        return;
    Read();
    if (m_tree)
        m_tree->Refresh();
}
