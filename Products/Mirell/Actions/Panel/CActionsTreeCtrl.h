// CActionsTreeCtrl: a tree with the actions by category, in which people tick some.
#pragma once

#include "Common/ThemeLib/Controls/CMirellCheckboxTreeCtrl.h"
#include "Products/Mirell/Actions/CActionScriptManager.h"

class CActionsTreeCtrl final : public CMirellCheckboxTreeCtrl {
public:
    enum class Show { OwnActions, All }; // those that come with the program needn't be handed on
    CActionsTreeCtrl(const CActionScriptManager& actions, Show show, QWidget* parent = nullptr);

    [[nodiscard]] QStringList GetCheckedActions() const; // GUIDs
    void CheckAction(const QString& guid);               // and shows it

private:
    struct Node;
    Node* Add(const Node* parent, const QString& label, const QString& guid = {});

    std::vector<std::unique_ptr<Node>> m_nodes;
};
