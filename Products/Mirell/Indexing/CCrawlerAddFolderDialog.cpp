#include "Products/Mirell/Indexing/CCrawlerAddFolderDialog.h"

#include "Common/Catalog/Browse/CDataManager.h"
#include "Common/Platform/KnownFolders.h"
#include "Common/ThemeLib/Widgets.h"
#include "Common/Utils/PathUtils.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/Trees/CCheckBoxFolderTreeCtrl.h"

#include <QLabel>
#include <QPushButton>

using orv::Str;

CCrawlerAddFolderDialog::CCrawlerAddFolderDialog(QWidget* owner, CDataManager& data, orv::COptions& options)
    : CMirellDialog(owner, Str(297001, "Add folders"), 440)
    , m_tree(new CTickedFolderTree(data, options, this))
{
    auto* const view = new CCheckBoxFolderTreeCtrl(m_tree, Str(297001, "Add folders"));
    Body()->addWidget(Note(Str(297002, "A ticked folder takes along all that lies below it.")));
    Body()->addWidget(view, 1);
    QPushButton* const add = SetAction(Str(297003, "Add"));
    add->setEnabled(false);
    connect(
        m_tree, &CTickedFolderTree::TicksChanged, add, [this, add] { add->setEnabled(!m_tree->GetTicked().empty()); });
    view->Reveal(data.GetEntryForPath(GetKnownFolder(orv::KnownFolder::Pictures)));
    view->setFocus();
}

std::vector<orv::ScannerFolder> CCrawlerAddFolderDialog::GetFolders() const
{
    std::vector<orv::ScannerFolder> folders;
    for (const CTickedFolderTree::Ticked& ticked : m_tree->GetTicked())
        folders.push_back({.folder = orv::ItemId::FromPath(ticked.folder), .subFolders = ticked.withSubfolders});
    return folders;
}

std::vector<orv::ScannerFolder> AskForFolders(QWidget* owner, CDataManager& data, orv::COptions& options)
{
    CCrawlerAddFolderDialog dialog(owner, data, options);
    return dialog.exec() == QDialog::Accepted ? dialog.GetFolders() : std::vector<orv::ScannerFolder>();
}

std::vector<orv::ScannerFolder> AddFolders(
    std::vector<orv::ScannerFolder> folders, const std::vector<orv::ScannerFolder>& added)
{
    const auto covers = [](const orv::ScannerFolder& one, const orv::ScannerFolder& other) {
        return one.folder == other.folder
            ? one.subFolders || !other.subFolders
            : one.subFolders && orv::IsBelowFolder(other.folder.Path(), one.folder.Path());
    };
    for (const orv::ScannerFolder& folder : added) {
        if (std::ranges::any_of(folders, [&](const auto& known) { return covers(known, folder); }))
            continue;
        std::erase_if(folders, [&](const auto& known) { return covers(folder, known); });
        folders.push_back(folder);
    }
    return folders;
}
