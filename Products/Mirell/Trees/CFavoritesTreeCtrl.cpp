#include "Products/Mirell/Trees/CFavoritesTreeCtrl.h"

#include "Common/Platform/Files.h"
#include "Common/ThemeLib/MirellMessageBox.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/Manage/IBrowser.h"
#include "Products/Mirell/Trees/CFavoritesTree.h"

CFavoritesTreeCtrl::CFavoritesTreeCtrl(IBrowser& browser, QWidget* parent)
    : CFolderTreeCtrl(browser, new CFavoritesTree(*browser.GetDataManager(), *browser.GetOptions(), nullptr), parent)
{
}

CFavoritesTreeCtrl::~CFavoritesTreeCtrl()
{
    m_port.Close();
}

// "Delete" on a favourite takes it from the list; below it, the commands mean folders as everywhere.
bool CFavoritesTreeCtrl::OnCmdMsg(int id, CmdUI* ui)
{
    const QString link = GetTree().GetLink(GetTargetIndex());
    if (id != 2031 || link.isEmpty())
        return CFolderTreeCtrl::OnCmdMsg(id, ui);
    if (ui)
        ui->text = orv::Str(124019);
    else
        Remove(link);
    return true;
}

void CFavoritesTreeCtrl::Remove(const QString& link)
{
    m_threads.Start(QStringLiteral("Remove favourite"), [this, port = m_port, link](auto&) {
        if (!orv::DeleteFile(link))
            port.Post([this] { MirellMessageBox(this, orv::Str(124020)); });
    });
}
