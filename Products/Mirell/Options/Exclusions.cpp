#include "Products/Mirell/Options/Exclusions.h"

#include "Common/Catalog/Browse/CDataManager.h"
#include "Common/Catalog/Browse/HostCallbacks.h"
#include "Common/Catalog/Model/CCatalogAnswers.h"
#include "Common/Catalog/Model/CDatabaseAccess.h"
#include "Common/Platform/FileName.h"
#include "Common/Platform/KnownFolders.h"
#include "Common/Settings/CBrowserOptions.h"
#include "Common/Settings/CFileListOptions.h"
#include "Common/Settings/COptions.h"
#include "Common/ThemeLib/CMirellDialog.h"
#include "Common/ThemeLib/CMirellVisualStyle.h"
#include "Common/ThemeLib/Controls/CMirellMarqueeProgressDialog.h"
#include "Common/ThemeLib/FileDialogs.h"
#include "Common/ThemeLib/MirellMessageBox.h"
#include "Common/ThemeLib/Widgets.h"
#include "Common/Utils/Format.h"
#include "Common/Utils/PathUtils.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/Chrome/CModeFrameWnd.h"
#include "Products/Mirell/FileList/CExcludedDriveWarning.h"
#include "Products/Mirell/Shell/IBrowser.h"
#include "Products/Mirell/Shell/OptionsChange.h"

#include <QCheckBox>
#include <QListWidget>
#include <QPushButton>

using namespace orv;
using namespace Qt::StringLiterals;

namespace {

// Of several that lie in each other the topmost, without the program's own.
CDirRefTable FindExcludedFolders(CDataManager& data)
{
    CDirRefTable folders;
    const CDatabaseAccess* const catalog = data.GetDatabase();
    CDBFolderRootList roots;
    if (!catalog || catalog->Insist(CDatabaseRequestManager::GetFolderRootList, roots) != CatalogResult::Done)
        return folders;
    for (const CDBFolderRootRec& root : roots) {
        QStringList paths;
        if (catalog->Insist(CDatabaseRequestManager::GetExclusionPaths, root.FOLD_RT_ID, paths) != CatalogResult::Done)
            continue;
        const qsizetype mountPoint = SetTrailingSlash(root.SYS_PATH, Slash::Add).size(); // with which they begin
        for (const QString& path : paths) {
            const DirEntryRefCountPtr folder = data.GetEntryForPlace(root.FOLD_RT_ID, path.mid(mountPoint));
            const DirEntryRefCountPtr parent = folder ? folder->GetParent() : folder;
            if (folder && !(parent && parent->IsExcluded())
                && !IsBelowFolder(folder->GetPath(), LocalDataPath(u"Orv Systems"_s)))
                folders.Add(folder);
        }
    }
    folders.SortByPath();
    return folders;
}

QString AskWhetherToExclude(const QString& folder)
{
    return Str(222258,
        "Leave “%1” out of the catalog? Ratings, categories and keywords that only the "
        "catalog has for its pictures are lost. The files stay as they are.")
        .arg(folder);
}

class CExclusionsDlg : public CMirellDialog {
public:
    CExclusionsDlg(QWidget* owner, IBrowser& browser)
        : CMirellDialog(owner, Str(1065, "Excluded folders"), 560)
        , m_browser(browser)
        , m_data(*browser.GetDataManager())
        , m_note(Note({}))
        , m_list(new QListWidget)
        , m_include(PushButton(Str(222250, "Include again")))
    {
        constexpr int listHeight = 220;
        m_list->setAccessibleName(Str(1065, "Excluded folders"));
        m_list->setProperty(StyleMark::Framed, true);
        m_list->setMinimumHeight(listHeight);
        QPushButton *const add = PushButton(Str(222252, "Exclude a folder…")),
                           *const defaults = PushButton(Str(222253, "Restore defaults…"));
        auto* const buttons = new QHBoxLayout;
        for (QPushButton* button : {add, m_include, defaults})
            buttons->addWidget(button);
        buttons->addStretch();
        m_note->setWordWrap(true);
        Body()->addWidget(m_note);
        Body()->addWidget(m_list, 1);
        Body()->addLayout(buttons);
        AddDrives(Str(222254, "Leave out cards and removable drives"), Str(21058, "Exclude all removable drives"),
            VolumeType::Removable, &CFileListOptions::alwaysExcludeRemovableDrives);
        AddDrives(Str(222255, "Leave out CDs and DVDs"), Str(21059, "Exclude all CDs and DVDs"), VolumeType::Optical,
            &CFileListOptions::alwaysExcludeCDDrives);

        QPushButton* const close = PushButton(Str(222002, "Close"), ButtonKind::Default);
        SetButtons({nullptr, close});
        connect(close, &QPushButton::clicked, this, &QDialog::accept);
        connect(add, &QPushButton::clicked, this, &CExclusionsDlg::Exclude);
        connect(m_include, &QPushButton::clicked, this, [this] { Include({PathOf(m_list->currentItem())}); });
        connect(defaults, &QPushButton::clicked, this, &CExclusionsDlg::RestoreDefaults);
        connect(m_list, &QListWidget::currentRowChanged, this, [this](int row) { m_include->setEnabled(row >= 0); });
        Fill();
    }

    [[nodiscard]] bool IsChanged() const { return m_isChanged; }

private:
    // The catalog may have much to do; the window waits for it.
    bool Run(std::function<bool()> work)
    {
        m_isChanged = true;
        const auto result = CMirellMarqueeProgressDialog::Run(this,
            {.title = windowTitle(),
                .text = Str(222256, "Changing the catalog…"),
                .work = [work = std::move(work)](MP_Callbacks&) { return work(); },
                .canCancel = false});
        Fill();
        return result == ORV_ProgressMarqueeResult::Succeeded;
    }

    void Fill()
    {
        CDirRefTable folders;
        bool isRead = false;
        CMirellMarqueeProgressDialog::Run(
            this, {.title = windowTitle(), .text = Str(222257, "Reading the catalog…"), .work = [&](MP_Callbacks&) {
                       const CCatalogAnswers answers;
                       folders = FindExcludedFolders(m_data);
                       isRead = answers.AreComplete();
                       return true;
                   }});
        m_note->setText(isRead ? Str(222251, "The catalog leaves these folders out, with all that lies in them.")
                               : Str(222269, "The excluded folders can't be read. Another program may be using"));
        m_list->clear();
        for (const DirEntryRefCountPtr& folder : folders) {
            auto* const item = new QListWidgetItem(folder->GetDisplayPath(), m_list);
            item->setData(Qt::UserRole, folder->GetPath()); // of a drive that is away it says nothing to people
        }
        m_list->setCurrentRow(folders.IsEmpty() ? -1 : 0);
        m_include->setEnabled(!folders.IsEmpty());
    }

    [[nodiscard]] static QString PathOf(const QListWidgetItem* item) { return item->data(Qt::UserRole).toString(); }

    bool Confirm(const QString& question, const QString& action)
    {
        return MirellMessageBox(this, question, MessageButtons::OkCancel, MessageIcon::Warning,
                   {.action = action, .defaultAnswer = MessageAnswer::Cancel})
            == MessageAnswer::Ok;
    }

    void Exclude()
    {
        const DirEntryRefCountPtr shown = m_browser.GetSingleFolder();
        const QString path = BrowseForFolderDialog(this,
            shown ? shown->GetPath() : GetKnownFolder(KnownFolder::Pictures), Str(911, "Choose the folder to exclude"));
        if (path.isEmpty() || !Confirm(AskWhetherToExclude(ToDisplayName(path)), Str(222259, "Leave out")))
            return;
        if (!Run([this, path] {
                const DirEntryRefCountPtr folder = m_data.GetEntryForPath(path);
                return folder && folder->SetExclusionState(true);
            }))
            MirellMessageBox(this, Str(222260, "The catalog can't leave out “%1”.").arg(ToDisplayName(path)));
    }

    // As many as possible; `also` is done in any case.
    void Include(const QStringList& paths, const std::function<void()>& also = {})
    {
        const bool done = Run([this, paths, also] {
            bool areAllIn = true;
            for (const QString& path : paths) {
                const DirEntryRefCountPtr folder = m_data.GetEntryForPath(path);
                areAllIn &= folder && folder->SetExclusionState(false);
            }
            if (also)
                also();
            return areAllIn;
        });
        if (!done)
            MirellMessageBox(this, Str(222261, "The catalog still leaves some folders out."));
    }

    void RestoreDefaults()
    {
        QStringList paths;
        for (int row = 0; row < m_list->count(); ++row)
            paths << PathOf(m_list->item(row));
        if (Confirm(Str(10368, "Restore the default list of excluded folders?"), Str(222262, "Restore")))
            Include(paths, [this] {
                if (const auto& exclude = BrowseHost().SetDefaultExcludedFolders)
                    exclude(m_data);
            });
    }

    void AddDrives(
        const QString& text, const QString& question, VolumeType type, Option<bool> CFileListOptions::*setting)
    {
        auto* const box = new QCheckBox(text);
        box->setChecked((*m_browser.GetOptions()->Get<CFileListOptions>().Lock()).*setting);
        Body()->addWidget(box);
        connect(box, &QCheckBox::clicked, this, [=, this](bool on) {
            if (on && !Confirm(question, Str(222259, "Leave out")))
                return box->setChecked(false);
            COptions changes(m_browser.GetOptions()->GetKeyPath());
            (*changes.Get<CFileListOptions>().Lock()).*setting = on;
            changes.HandChangesToAll();
            if (!Run([this, type, on] {
                    const CDatabaseAccess* const catalog = m_data.GetDatabase();
                    return !catalog || ExcludeKnownDrives(*catalog, type, on);
                }))
                MirellMessageBox(this, Str(222263, "The catalog didn't take the change for all drives."));
        });
    }

    IBrowser& m_browser;
    CDataManager& m_data;
    QLabel* m_note;
    QListWidget* m_list;
    QPushButton* m_include;
    bool m_isChanged = false;
};

} // namespace

void AskForExclusions(QWidget* owner, IBrowser& browser)
{
    CExclusionsDlg dialog(owner, browser);
    dialog.exec();
    if (dialog.IsChanged())
        BroadcastOptionsChange({.mask = OptionsChanged::Exclusions, .isAnything = true});
}

void ExcludeFolders(IBrowser& browser, const CDirRefTable& folders)
{
    CModeFrameWnd* const owner = browser.GetFrameWnd();
    const auto options = browser.GetOptions()->Get<CBrowserOptions>();
    if (folders.IsEmpty())
        return;
    if (options->informAboutFolderExclusion) {
        const QString question = folders.GetCount() == 1
            ? AskWhetherToExclude(folders[0]->GetDisplayName())
            : Str(222268, "Leave %1 folders out of the catalog?").arg(FormatNumberForLocale(folders.GetCount()));
        MessageAnswer remembered = MessageAnswer::None;
        const MessageAnswer answer = MirellMessageBox(owner, question, MessageButtons::OkCancel, MessageIcon::Warning,
            {.action = Str(222259, "Leave out"),
                .checkText = Str(853, "Don't ask again"),
                .remembered = &remembered,
                .checkDisablesCancel = true,
                .defaultAnswer = MessageAnswer::Cancel});
        if (answer != MessageAnswer::Ok)
            return;
        options->informAboutFolderExclusion = remembered == MessageAnswer::None;
    }
    QStringList refused;
    CMirellMarqueeProgressDialog::Run(owner,
        {.title = Str(1065, "Excluded folders"),
            .text = Str(222256, "Changing the catalog…"),
            .work = [&](MP_Callbacks& progress) {
                for (const DirEntryRefCountPtr& folder : folders)
                    if (!progress.IsCancelled() && !folder->SetExclusionState(true))
                        refused << folder->GetDisplayName();
                return true;
            }});
    BroadcastOptionsChange({.mask = OptionsChanged::Exclusions, .isAnything = true});
    if (!refused.isEmpty())
        MirellMessageBox(owner, Str(222260, "The catalog can't leave out “%1”.").arg(refused.join(u", ")));
}
