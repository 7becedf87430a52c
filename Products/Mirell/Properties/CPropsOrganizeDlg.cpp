#include "Products/Mirell/Properties/CPropsOrganizeDlg.h"

#include "Common/Catalog/Browse/CDataManager.h"
#include "Common/Catalog/Requests/CReadWhileWanted.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/Chrome/CommandInfo.h"
#include "Products/Mirell/Properties/AssignTreeChanges.h"
#include "Products/Mirell/Properties/CMultiValueRichEditCtrl.h"
#include "Products/Mirell/Properties/CPropsAssignTree.h"
#include "Products/Mirell/Properties/CPropsControl.h"
#include "Products/Mirell/Properties/CPropsFoldingColumn.h"

#include <QToolButton>
#include <QVBoxLayout>

#include <algorithm>

using namespace Qt::StringLiterals;

CPropsOrganizeDlg::CPropsOrganizeDlg(CDataManager& dataManager, std::vector<METADATA_TAG> tags)
    : m_dataManager(dataManager)
    , m_tags(!tags.empty() ? std::move(tags)
                           : std::vector<METADATA_TAG>{MDSF_DB_CATEGORIES, MDSF_DB_KEYWORDS, MDSF_DB_COLLECTIONS})
{
    std::vector<CPropsGroup*> groups;
    for (const METADATA_TAG tag : m_tags) {
        auto* group = new CPropsGroup(orv::Str(GetFieldInfo(tag).text));
        group->RememberOpen(u"Organize"_s);
        auto* tree = new CPropsAssignTree;
        tree->setAccessibleName(group->GetTitle());
        if (tag == MDSF_DB_KEYWORDS) {
            m_keywords = MakePropsControl(dataManager.GetFieldDefinition(tag), group);
            group->Body()->addWidget(m_keywords);
            connect(m_keywords, &CPropsControl::Modified, this, &CPropertyDialog::Modified);
        }
        group->Body()->addWidget(tree);
        connect(group->AddTool(u"plus-lg"_s, CommandName(GetNewItemCommand(GetAssignedKind(tag)))),
            &QToolButton::clicked, tree, [tree] { Q_EMIT tree->NewRequested(tree->GetCurrentID()); });
        groups.push_back(group);
        m_trees[tag] = tree;
        connect(tree, &CPropsAssignTree::Assigned, this, [this, tag = tag](int64_t id, bool assigned) {
            FieldEdit edit{tag};
            (assigned ? edit.addedIDs : edit.removedIDs).push_back(id);
            Q_EMIT Edited({std::move(edit)});
        });
    }
    auto* column = new CPropsFoldingColumn(u"Organize"_s);
    column->ShowGroups(groups);
    auto* layout = new QVBoxLayout(this);
    layout->setContentsMargins(0, 0, 0, 0);
    layout->addWidget(column);
}

CPropsOrganizeDlg::~CPropsOrganizeDlg()
{
    m_port.Close();
}

void CPropsOrganizeDlg::showEvent(QShowEvent* event)
{
    CPropertyDialog::showEvent(event);
    if (!std::exchange(m_isLoaded, true))
        ReloadTrees();
}

void CPropsOrganizeDlg::ReloadTrees()
{
    if (!m_isLoaded)
        return;
    m_threads.Start(u"Categories and keywords"_s,
        [this, port = m_port, tags = m_tags, &dataManager = m_dataManager](orv::CThreadStore::CQuitThread& quit) {
            const CReadWhileWanted reading(quit.GetStopToken());
            for (const METADATA_TAG tag : tags)
                if (!quit.IsQuitRequested())
                    port.Post([this, tag, nodes = LoadAssignableNodes(tag, dataManager)] { SetNodes(tag, nodes); });
        });
}

void CPropsOrganizeDlg::FocusKeywords()
{
    m_keywords->setFocus(Qt::ShortcutFocusReason);
}

void CPropsOrganizeDlg::SetNodes(METADATA_TAG tag, const std::vector<AssignableNode>& nodes)
{
    m_trees[tag]->SetNodes(nodes);
    if (tag != MDSF_DB_KEYWORDS)
        return;
    QStringList names;
    for (const AssignableNode& node : nodes)
        names += node.path;
    FindValuesEdit(*m_keywords)->SetKnownValues(names);
}

bool CPropsOrganizeDlg::IsApplicable(const CDirRefTable& selection) const
{
    // While the catalog is still being opened, what is typed waits for it.
    return (m_dataManager.IsConnected() || m_dataManager.GetConnectError().isEmpty())
        && std::any_of(selection.begin(), selection.end(), [](const auto& entry) { return !entry->IsFolder(); });
}

std::vector<METADATA_TAG> CPropsOrganizeDlg::GetTags()
{
    return m_tags;
}

void CPropsOrganizeDlg::UpdateProperties(const CDirRefTable& /*selection*/, const MergedValueMap& values, Typed typed)
{
    for (const auto& [tag, tree] : m_trees)
        if (const auto found = values.find(tag); found != values.end())
            tree->ShowAssigned(found->second.items);
    if (!m_keywords || (typed == Typed::Stays && m_keywords->IsModified()))
        return;
    if (const auto found = values.find(MDSF_DB_KEYWORDS); found != values.end())
        m_keywords->ShowValue(
            found->second, typed == Typed::Forgotten ? CPropsControl::Pictures::Others : CPropsControl::Pictures::Same);
    m_keywords->SetLocked(false);
}

// Ticks of the pictures before would be taken away from the new ones by a click. Without any, a click only gives.
void CPropsOrganizeDlg::ShowLoading(int pictures)
{
    for (const auto& [tag, tree] : m_trees)
        tree->ShowAssigned({});
    if (m_keywords)
        m_keywords->ShowLoading(pictures);
}

std::vector<FieldEdit> CPropsOrganizeDlg::GetEdits() const
{
    return m_keywords && m_keywords->IsModified() ? std::vector{m_keywords->GetEdit()} : std::vector<FieldEdit>();
}

void CPropsOrganizeDlg::GoOn()
{
    if (m_keywords)
        m_keywords->GoOn();
}
