#include "Products/Mirell/Maintenance/Catalogs/SwitchCatalog.h"

#include "Common/Catalog/Browse/CatalogDescriptor.h"
#include "Common/Catalog/Browse/CDataManager.h"
#include "Common/Platform/FileName.h"
#include "Common/Platform/Files.h"
#include "Common/Settings/CBrowserOptions.h"
#include "Common/Settings/CGlobalOptions.h"
#include "Common/ThemeLib/Controls/AwaitDisk.h"
#include "Common/ThemeLib/FileDialogs.h"
#include "Common/ThemeLib/MirellMessageBox.h"
#include "Common/Utils/PathUtils.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/Chrome/CModeFrameWnd.h"
#include "Products/Mirell/Maintenance/Catalogs/CNewDatabaseDlg.h"
#include "Products/Mirell/Shell/IApplication.h"
#include "Products/Mirell/Shell/IManageHost.h"

#include <QMenu>

using namespace orv;
using namespace Qt::StringLiterals;

namespace {

constexpr qsizetype MostRecent = 10;

QString GetOpenDescriptor(IManageHost& host)
{
    return GetDescriptorPath(host.GetDataManager()->GetCatalogPath());
}

QString DescribeRefusal(DescriptorState state)
{
    switch (state) {
    case DescriptorState::OtherProgram:
        return Str(22797, "The catalog “%1” belongs to another program and");
    case DescriptorState::Older:
    case DescriptorState::Newer:
        return Str(22796, "The catalog “%1” was made by another version of");
    default:
        return Str(22795, "The catalog “%1” can't be opened. It may be damaged,");
    }
}

// The folder that the descriptor speaks of.
QString FolderOf(const QString& descriptor)
{
    return descriptor.left(descriptor.lastIndexOf(u'.'));
}

// With no other window of the program open.
void SwitchTo(const QString& descriptor, IManageHost& host)
{
    auto* const application = Application();
    if (!application || !AwaitDisk(host.GetFrameWnd(), Str(22772, "Open catalog"), descriptor)
        || IsSameFile(descriptor, GetOpenDescriptor(host)))
        return;
    // The next start would make an empty one in its place, and all ratings would seem gone.
    if (!IsFolder(FolderOf(descriptor))) {
        MirellMessageBox(host.GetFrameWnd(),
            Str(281073, "The folder of the catalog “%1” isn't there.").arg(ToDisplayName(FolderOf(descriptor))));
        return;
    }
    const DescriptorState state = CheckCatalogDescriptor(FolderOf(descriptor), MissingDescriptor::IsReported);
    if (state != DescriptorState::Ours) {
        MirellMessageBox(host.GetFrameWnd(), DescribeRefusal(state).arg(ToDisplayName(descriptor)));
        return;
    }
    bool isAlone = false;
    host.RunExclusive([&] { isAlone = true; });
    if (!isAlone)
        return;
    application->GetGlobalOptions()->SetDBFile(descriptor, CGlobalOptions::Store::Now);
    application->Restart();
}

} // namespace

void MakeCatalog(IManageHost& host)
{
    QWidget* const frame = host.GetFrameWnd();
    const auto options = host.GetOptions()->Get<CBrowserOptions>();
    CNewDatabaseDlg dialog(frame, GetParentPath(host.GetDataManager()->GetCatalogPath()), options->showDBFileInTitle);
    if (dialog.exec() != QDialog::Accepted)
        return;
    options->showDBFileInTitle = dialog.ShowsNameInTitle();
    options->Save();
    const QString descriptor = dialog.GetDescriptor();
    if (CheckCatalogDescriptor(FolderOf(descriptor)) != DescriptorState::Ours || !CreateFolders(FolderOf(descriptor))) {
        MirellMessageBox(frame, Str(22783, "The catalog can't be created in “%1”.").arg(ToDisplayName(descriptor)));
        return;
    }
    if (MirellMessageBox(frame, Str(22806, "The catalog was created. Switch to it now?"), MessageButtons::OkCancel,
            MessageIcon::Question, {.action = Str(281071, "Switch"), .cancel = Str(281072, "Later")})
        == MessageAnswer::Ok)
        SwitchTo(descriptor, host);
}

void ChooseCatalog(IManageHost& host)
{
    const QString chosen = BrowseForFile(host.GetFrameWnd(),
        {.title = Str(22772, "Open catalog"),
            .kinds = Str(22780, "Catalogs") + u" (*.dbin)"_s,
            .path = GetParentPath(host.GetDataManager()->GetCatalogPath())});
    if (!chosen.isEmpty())
        SwitchTo(chosen, host);
}

void FillRecentCatalogs(QMenu& menu, IManageHost& host)
{
    const auto* const application = Application();
    QStringList recent = application ? application->GetGlobalOptions()->dbFileHistory.Get() : QStringList();
    const QString open = GetOpenDescriptor(host);
    if (!recent.contains(open))
        recent << open;
    menu.clear();
    int number = 0;
    for (auto path = recent.crbegin(); path != recent.crend() && number < MostRecent; ++path) {
        const QString shown = menu.fontMetrics().elidedText(ToDisplayName(*path), Qt::ElideMiddle, 420);
        QAction* const action = menu.addAction(u"%1 %2"_s.arg(++number).arg(QString(shown).replace(u'&', u"&&"_s)));
        action->setCheckable(true);
        action->setChecked(*path == open);
        QObject::connect(action, &QAction::triggered, &menu, [&host, path = *path] { SwitchTo(path, host); });
    }
}
