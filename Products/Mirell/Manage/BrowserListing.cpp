// The commands of the Manage window that change what its list shows, and in which order.
#include "Common/Catalog/Browse/CDataManager.h"
#include "Common/Metadata/CMetadataFieldDefn.h"
#include "Common/Platform/KnownFolders.h"
#include "Common/Settings/CBrowserOptions.h"
#include "Common/Settings/CFileListOptions.h"
#include "Common/Settings/COptions.h"
#include "Common/ThemeLib/Controls/CMirellGenericProgress.h"
#include "Common/ThemeLib/MirellMessageBox.h"
#include "Common/Utils/FileFormats.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/Controls/CSinglePropertyPickerDialog.h"
#include "Products/Mirell/FileList/CFileListController.h"
#include "Products/Mirell/FileList/CFiltersDlg.h"
#include "Products/Mirell/FileList/Commands.h"
#include "Products/Mirell/FileList/FileListHeader.h"
#include "Products/Mirell/FileOperations/CFileOperation.h"
#include "Products/Mirell/Manage/CBrowser.h"
#include "Products/Mirell/Manage/Commands.h"
#include "Products/Mirell/Shell/BringsFiles.h"
#include "Products/Mirell/Shell/Commands.h"
#include "Products/Mirell/ViewFilter/CViewFilter.h"

#include <QApplication>
#include <QLineEdit>
#include <QMenu>

namespace {

QString NameOfField(int field)
{
    return CMetadataFieldDefn::GetBuiltIn(field).GetDisplayName().replace(u'&', QLatin1String("&&"));
}

} // namespace

void CBrowser::TakeListingCommands()
{
    On(Cmd::KindsOfFiles, [this] {
        if (CFiltersDlg(this, GetOptions()->Get<orv::CFileListOptions>()).exec() == QDialog::Accepted) {
            m_fileList->OnFilterChosen();
            Refresh();
        }
    });
    On(
        Cmd::UpFromList, [this] { m_filter->GoUp(); },
        [this](
            CmdUI& ui) { ui.enabled = GetActivePane() == FocusPaneId::FileList && m_filter && m_filter->CanGoUp(); });
    On(Cmd::GoToPictures, [this] { BrowsePicturesLibrary(); });

    const auto options = [this] { return GetOptions()->Get<orv::CFileListOptions>(); };
    On(
        Cmd::LookForNewFiles, [this] { Refresh(); },
        [this](CmdUI& ui) { ui.enabled = m_filter && !GetBrowsedFolders().IsEmpty(); });
    On(
        Cmd::ReadAgain, [this] { ScanEntries(GetEntries(EntrySource::Selection, Which::Selected)); },
        [this](CmdUI& ui) {
            const CSelectionProperties selection = GetSelectionProperties();
            ui.enabled = (selection.hasFiles || selection.hasFolders) && !selection.hasExcluded;
        });
    On(
        Cmd::WatchFolder,
        [this, options] {
            const bool watches = !options()->autoRefresh;
            options()->autoRefresh = watches;
            if (watches)
                Refresh();
        },
        [options](CmdUI& ui) {
            ui.checkable = true;
            ui.checked = options()->autoRefresh;
        });
    TakeSortCommands();
}

// A camera on a cable puts each new picture in front of the person, unless they work with others: the next key would
// rate or delete the wrong one. While a folder is read, nobody knows which files are new.
void CBrowser::OnFilesAppeared(const CDirRefTable& entries)
{
    constexpr int PauseMs = 5000;
    const bool isInUse = (m_sinceInput.isValid() && m_sinceInput.elapsed() < PauseMs)
        || m_fileList->GetSelection().GetCount() > 1 || QApplication::activeModalWidget()
        || QApplication::activePopupWidget() || qobject_cast<QLineEdit*>(QApplication::focusWidget())
        || GetActivePane() == FocusPaneId::Properties;
    const bool areOurs = findChild<CFileOperation*>(QString(), Qt::FindDirectChildrenOnly) // selected at its end
        || CMirellGenericProgress::IsAnyWaiting()
        || std::ranges::any_of(
            QApplication::topLevelWidgets(), [](const QWidget* each) { return each->objectName() == BringsFiles; });
    if (isInUse || areOurs || m_filter->IsBrowsing() || !GetOptions()->Get<orv::CFileListOptions>()->autoSelectNewFiles)
        return;
    CDirRefTable files;
    for (const DirEntryRefCountPtr& entry : entries)
        if (entry->IsFile() && !entry->IsXmpFile() && !entry->IsHidden()
            && GetFormatFlags(entry->GetName()) != 0) // other programs write "a.jpg_tmp" and take it away again
            files.Add(entry);
    files.RemoveEntries(m_fileList->GetEntries());
    if (files.IsEmpty())
        return;
    m_fileList->SelectWhenListed(files);
    m_selectsNewFiles = true;
}

// Sorting

void CBrowser::TakeSortCommands()
{
    const auto userField = [this] { return GetOptions()->Get<orv::CFileListOptions>()->userSortFieldTag; };
    On(
        Cmd::ForgetOwnOrder, [this] { m_filter->ResetCustomOrder(); },
        [this](CmdUI& ui) { ui.enabled = m_filter && m_filter->HasStoredOrder(); });
    On(Cmd::SortByOtherProperty, [this] { PickSortField(); });
    On(
        Cmd::SortByChosenProperty,
        [this, userField] { m_filter->SortBy(*userField(), m_filter->GetSort().descending); },
        [this, userField](CmdUI& ui) {
            const std::optional<int> field = userField();
            ui.isShown = ui.checkable = ui.enabled = field && m_filter;
            if (!ui.isShown)
                return;
            ui.text = NameOfField(*field);
            ui.checked = !m_filter->HasCustomOrder() && m_filter->GetSort().field == *field;
        });
    Actions().Provide(QStringLiteral("Columns"), [this](QMenu& menu) { FillColumnMenu(menu); });
}

// Beside the usual fields, the list sorts by each of its columns.
void CBrowser::FillColumnMenu(QMenu& menu)
{
    qDeleteAll(menu.findChildren<QAction*>(QStringLiteral("Column"), Qt::FindDirectChildrenOnly));
    for (const FileListColumn& column : m_fileList->GetColumns()) {
        const int command = Cmd::FirstSort + column.field;
        if (std::ranges::any_of(menu.actions(), [&](const QAction* action) { return action->data() == command; }))
            continue;
        auto* action = new QAction(NameOfField(column.field), &menu);
        action->setObjectName(QStringLiteral("Column"));
        action->setCheckable(true);
        action->setChecked(!m_filter->HasCustomOrder() && m_filter->GetSort().field == column.field);
        connect(action, &QAction::triggered, this, [this, command] { OnCmdMsg(command, nullptr); });
        menu.insertAction(Actions().Get(Cmd::SortByChosenProperty), action);
    }
}

void CBrowser::PickSortField()
{
    CSinglePropertyPickerDialog picker(this, orv::Str(18390, "Sort by"), orv::Str(121104, "Sort"));
    if (picker.exec() != QDialog::Accepted)
        return;
    const int field = picker.GetField();
    if (std::ranges::count(m_fileList->GetColumns(), field, &FileListColumn::field) > 0) {
        MirellMessageBox(this, orv::Str(1052, "The list already has a column for this property."));
        return;
    }
    GetOptions()->Get<orv::CFileListOptions>()->userSortFieldTag = field;
    m_filter->SortBy(field, m_filter->GetSort().descending);
}

QString CBrowser::GetDefaultFolder()
{
    const QString chosen = GetOptions()->Get<orv::CBrowserOptions>()->defaultFolder->Path();
    return chosen.isEmpty() ? orv::GetKnownFolder(orv::KnownFolder::Pictures) : chosen;
}

void CBrowser::BrowsePicturesLibrary()
{
    OnFoldersSelected(CDirRefTable({GetDataManager()->GetEntryForPath(GetDefaultFolder())}), false);
}
