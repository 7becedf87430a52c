#include "Common/UIControls/Presets/CManageLUTsDlg.h"

#include "Common/PImage/Colour/RecentLUTs.h"
#include "Common/ThemeLib/Controls/CMirellCheckboxTreeCtrl.h"
#include "Common/ThemeLib/Widgets.h"
#include "Common/Utils/ResourceLibrary.h"

#include <QPushButton>
#include <QVBoxLayout>

using namespace orv;

struct CManageLUTsDlg::CListNode final : ICheckboxTreeNode {
    CListNode(const RecentLUTInfo& entry, bool isTicked)
        : label(entry.label)
        , path(entry.filename)
        , isChecked(isTicked)
    {
    }
    [[nodiscard]] QString GetNodeName() const override { return label; }
    [[nodiscard]] bool GetCheck() const override { return isChecked; }
    void SetCheck(bool isTicked) override { isChecked = isTicked; }

    QString label, path;
    bool isChecked;
};

CManageLUTsDlg::CManageLUTsDlg(QWidget* owner, const QString& used)
    : CMirellDialog(owner, Str(143021, "Remove from the list"), 420)
{
    auto* tree = new CMirellCheckboxTreeCtrl(Str(143018, "Colour tables"));
    tree->setMinimumHeight(260);
    for (const RecentLUTInfo& entry : ReadRecentLUTs().entries) {
        m_nodes.push_back(std::make_unique<CListNode>(entry, entry.filename == used));
        tree->AddNode(nullptr, m_nodes.back().get(), CMirellCheckboxTreeCtrl::Order::ByName)
            ->setToolTip(0, entry.filename);
    }
    Body()->addWidget(Note(Str(143256, "Tick what you no longer need here. The files stay where they are.")));
    Body()->addWidget(tree, 1);
    QPushButton* remove = SetAction(Str(143257, "Remove"));
    const auto update = [remove, tree] { remove->setEnabled(tree->HasCheckedItem()); };
    connect(tree, &CMirellCheckboxTreeCtrl::ChecksChanged, this, update);
    update();
}

CManageLUTsDlg::~CManageLUTsDlg() = default;

QStringList CManageLUTsDlg::Run(QWidget* owner, const QString& used)
{
    CManageLUTsDlg dialog(owner, used);
    QStringList removed;
    if (dialog.exec() != Accepted)
        return removed;
    for (const auto& node : dialog.m_nodes)
        if (node->isChecked)
            removed << node->path;
    RecentLUTList list = ReadRecentLUTs();
    std::erase_if(list.entries, [&](const RecentLUTInfo& entry) { return removed.contains(entry.filename); });
    list.selected = -1;
    WriteRecentLUTs(list);
    return removed;
}
