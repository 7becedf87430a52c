#include "Products/Mirell/PrivateFolder/CPrivateFolderTreeBar.h"

#include "Common/Catalog/Browse/CDataManager.h"
#include "Common/Catalog/Folders/CPrivateFolderRoot.h"
#include "Common/ThemeLib/Widgets.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/Chrome/CModeFrameWnd.h"
#include "Products/Mirell/PrivateFolder/Commands.h"
#include "Products/Mirell/Shell/IBrowser.h"
#include "Products/Mirell/Trees/CFolderTreeCtrl.h"

#include <QHBoxLayout>
#include <QPushButton>
#include <QStackedWidget>
#include <QVBoxLayout>

using orv::Str;

namespace {

class CPrivateFolderTree : public CFolderTree {
public:
    using CFolderTree::CFolderTree;

private:
    std::vector<FolderItem> ListRoots() const override
    {
        return {{GetDataManager().GetSpecialEntry(EntryKind::PrivateFolderRoot)}};
    }
};

} // namespace

CPrivateFolderTreeBar::CPrivateFolderTreeBar(IBrowser& browser)
    : CFolderTreeBar(browser, Cmd::PrivateFolderPane, {}) // what is open in it, nobody finds in the settings
{
}

CFolderTreeCtrl* CPrivateFolderTreeBar::MakeTree()
{
    return new CFolderTreeCtrl(GetBrowser(),
        new CPrivateFolderTree(*GetBrowser().GetDataManager(), *GetBrowser().GetOptions(), nullptr), this);
}

void CPrivateFolderTreeBar::OnFirstShow()
{
    CFolderTreeBar::OnFirstShow();
    const auto button = [this](const QString& text, int command) {
        QPushButton* const made = PushButton(text);
        connect(made, &QPushButton::clicked, this,
            [this, command] { GetBrowser().GetFrameWnd()->Actions().Get(command)->trigger(); });
        return made;
    };
    auto* const ways = new QWidget;
    auto* const row = new QHBoxLayout(ways);
    row->setContentsMargins(0, 0, 0, 0);
    row->addWidget(button(Str(227203, "Open…"), Cmd::OpenPrivateFolder));
    row->addWidget(button(Str(227204, "New…"), Cmd::NewPrivateFolder));

    auto* const open = new QWidget;
    auto* const column = new QVBoxLayout(open);
    column->setContentsMargins(0, 0, 0, 8);
    column->addWidget(GetTreeCtrl(), 1);
    column->addWidget(button(Str(227205, "Close"), Cmd::ClosePrivateFolder), 0, Qt::AlignHCenter);

    m_pages = new QStackedWidget;
    m_pages->addWidget(EmptyState(QStringLiteral("lock"), Str(227201, "Private folder"),
        Str(227202, "What you keep here can be seen with its"), ways));
    m_pages->addWidget(open);
    setWidget(m_pages);
    ShowWhatIsOpen();
}

void CPrivateFolderTreeBar::ShowWhatIsOpen()
{
    if (!m_pages)
        return;
    CDataManager& data = *GetBrowser().GetDataManager();
    const bool isOpen = CPrivateFolderRoot::Get(data)->IsUnlocked();
    m_pages->setCurrentIndex(isOpen);
    auto* const tree = static_cast<CFolderTree*>(GetTreeCtrl()->model());
    const DirEntryRefCountPtr root = data.GetSpecialEntry(EntryKind::PrivateFolderRoot);
    tree->Refresh(root);
    if (isOpen)
        tree->NavigateTo(root, [this](const QModelIndex& index) { GetTreeCtrl()->expand(index); });
}
