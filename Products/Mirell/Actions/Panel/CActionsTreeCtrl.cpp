#include "Products/Mirell/Actions/Panel/CActionsTreeCtrl.h"

#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/Actions/CActionCategoryManager.h"
#include "Products/Mirell/Actions/Panel/ActionLabel.h"

struct CActionsTreeCtrl::Node final : ICheckboxTreeNode {
    Node(QString ownLabel, QString ownGuid)
        : label(std::move(ownLabel))
        , guid(std::move(ownGuid))
    {
    }
    QString GetNodeName() const override { return label; }
    bool GetCheck() const override { return isChecked; }
    void SetCheck(bool check) override { isChecked = check; }

    QString label, guid; // without a GUID it is a category
    bool isChecked = false;
};

CActionsTreeCtrl::CActionsTreeCtrl(const CActionScriptManager& actions, Show show, QWidget* parent)
    : CMirellCheckboxTreeCtrl(orv::Str(32568, "Actions"), parent)
{
    const Node* const all = Add(nullptr, orv::Str(2037, "Select all"));
    for (const QString& category : actions.Categories().GetCategoryNames()) {
        Actions own = actions.Categories().GetActionsOf(category);
        if (show == Show::OwnActions)
            std::erase_if(own, [](const ActionPtr& action) { return action->origin != ActionOrigin::User; });
        if (own.empty())
            continue;
        const Node* const parentNode = Add(all, category);
        for (const ActionPtr& action : own)
            Add(parentNode, GetActionLabel(*action), action->GetGuid());
    }
    ItemOf(all)->setExpanded(true);
}

CActionsTreeCtrl::Node* CActionsTreeCtrl::Add(const Node* parent, const QString& label, const QString& guid)
{
    Node* const node = m_nodes.emplace_back(std::make_unique<Node>(label, guid)).get();
    AddNode(parent, node);
    return node;
}

QStringList CActionsTreeCtrl::GetCheckedActions() const
{
    QStringList guids;
    for (const auto& node : m_nodes)
        if (node->isChecked && !node->guid.isEmpty())
            guids << node->guid;
    return guids;
}

void CActionsTreeCtrl::CheckAction(const QString& guid)
{
    for (const auto& node : m_nodes)
        if (!guid.isEmpty() && node->guid == guid) {
            SetCheck(node.get(), true);
            scrollToItem(ItemOf(node.get())); // opens its category
            setCurrentItem(ItemOf(node.get()));
        }
}
