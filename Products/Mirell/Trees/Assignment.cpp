#include "Products/Mirell/Trees/Assignment.h"

#include "Common/Catalog/Browse/CDataManager.h"
#include "Common/Catalog/Model/CCategoryHelper.h"
#include "Common/Catalog/Model/CCollectionHelper.h"
#include "Common/Platform/FileName.h"
#include "Common/Settings/CCategoryTreeOptions.h"
#include "Common/Settings/COptions.h"
#include "Common/ThemeLib/Controls/CMirellMarqueeProgressDialog.h"
#include "Common/ThemeLib/MirellMessageBox.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/Chrome/CModeFrameWnd.h"
#include "Products/Mirell/Shell/IApplication.h"
#include "Products/Mirell/Shell/IBrowser.h"
#include "Products/Mirell/Shell/TellRefusal.h"
#include "Products/Mirell/Trees/CCategoriesAddFolderDlg.h"
#include "Products/Mirell/ViewFilter/CViewFilter.h"

using orv::Str;
using orv::TextId;

namespace {

struct Texts {
    int title, giving, taking, question;
};

Texts TextsOf(CatalogKind kind)
{
    switch (kind) {
    case CatalogKind::Category:
        return {TextId(1498, "Categories"), TextId(1499, "Assigning categories…"),
            TextId(124045, "Changing the files…"), TextId(1302, "Remove this category from the selected files?")};
    case CatalogKind::Keyword:
        return {TextId(1513, "Keywords"), TextId(1506, "Assigning keywords…"), TextId(124045, "Changing the files…"),
            TextId(1305, "Remove this keyword from the selected files?")};
    case CatalogKind::Collection:
        return {TextId(23431, "Collections"), TextId(124046, "Adding files to the collection…"),
            TextId(23433, "Removing files from the collection…"),
            TextId(23436, "Remove the selected files from the collection?")};
    default:
        return {2, TextId(124045, "Changing the files…"), TextId(124045, "Changing the files…"), 0};
    }
}

// Nothing: cancelled.
std::optional<FolderChoice> AskAboutFolders(QWidget* owner, const AssignmentJob& job)
{
    if (job.takes || !job.HasFolders())
        return FolderChoice::Skip;
    switch (job.item.kind) {
    case CatalogKind::Category: {
        CCategoriesAddFolderDlg dialog(owner, job.item.name);
        return dialog.exec() == QDialog::Accepted ? std::optional(dialog.GetChoice()) : std::nullopt;
    }
    case CatalogKind::Keyword:
    case CatalogKind::Rating:
    case CatalogKind::Label: {
        const int question = job.item.kind == CatalogKind::Keyword ? 43
            : job.item.kind == CatalogKind::Rating                 ? TextId(1068, "The selection contains folders.")
                                                                   : TextId(22355, "The selection contains folders.");
        const MessageAnswer answer = MirellMessageBox(owner, Str(question), MessageButtons::YesNoCancel,
            MessageIcon::Question, {.defaultAnswer = MessageAnswer::No});
        if (answer == MessageAnswer::Cancel)
            return {};
        return answer == MessageAnswer::Yes ? FolderChoice::Files : FolderChoice::Skip;
    }
    case CatalogKind::Collection:
        return job.item.IsSet() ? FolderChoice::Item : FolderChoice::Files;
    default:
        return FolderChoice::Skip;
    }
}

// What was taken out leaves the list, and what came from elsewhere appears.
bool MustListAgain(const CViewFilter& filter, const AssignmentJob& job, const CDirRefTable& entries)
{
    const CatalogKind kind = job.item.kind;
    if (!filter.GetState().Counts(
            kind == CatalogKind::Collection ? ViewFilterMode::Collections : ViewFilterMode::Catalog))
        return false;
    if (job.takes)
        return true;
    if (kind == CatalogKind::Rating || kind == CatalogKind::Label)
        return false; // given picture by picture: long lists aren't made anew for each of them
    CDirRefTable missing = entries;
    missing.RemoveEntries(filter.GetGroupTable()->GetUniqueEntries());
    return !missing.IsEmpty();
}

void TellWindows(IBrowser& browser, const AssignmentJob& job, const CDirRefTable& entries)
{
    const bool isCollection = job.item.kind == CatalogKind::Collection;
    if (job.folders != FolderChoice::Skip && job.folders != FolderChoice::Files)
        isCollection ? browser.NotifyCollectionsRefresh() : browser.NotifyCategoriesRefresh();
    browser.OnDirEntriesChanged(entries);
    browser.Notify(isCollection ? orv::Notification::CollectionsAssigned : orv::Notification::CategoriesAssigned);

    const auto listAgain = [&](IBrowser& each) {
        if (CViewFilter* const filter = each.GetViewFilter(); filter && MustListAgain(*filter, job, entries))
            filter->FilterAgain();
    };
    listAgain(browser);
    if (Application())
        Application()->GetModeRegistry().ForEachBrowser([&](IBrowser& each) {
            if (&each != &browser)
                listAgain(each);
        });
}

bool Assign(IBrowser& browser, const CatalogTreeItem& item, const CDirRefTable& entries, Assignment what)
{
    QWidget* const owner = browser.GetFrameWnd();
    CDataManager& data = *browser.GetDataManager();
    const Texts texts = TextsOf(item.kind);
    AssignmentJob job{.item = item, .entries = entries, .takes = what == Assignment::Take};
    const auto run = [&](std::function<bool(MP_Callbacks&)> work) {
        return CMirellMarqueeProgressDialog::Run(owner,
            {.title = Str(texts.title),
                .text = Str(job.takes ? texts.taking : texts.giving),
                .work = std::move(work),
                .letsType = true});
    };

    CDirRefTable excluded;
    const auto looked = run([&](MP_Callbacks&) {
        excluded = job.ResolveEntries();
        job.takes |= what == Assignment::Toggle && !job.HasFolders() && HasCatalogItem(data, item, job.entries);
        return true;
    });
    if (looked != ORV_ProgressMarqueeResult::Succeeded)
        return false;
    if (job.entries.IsEmpty()) {
        MirellMessageBox(owner, Str(124047, "These files are kept out of the catalog"), MessageButtons::Ok,
            MessageIcon::Information);
        return false;
    }
    const std::optional<FolderChoice> folders = AskAboutFolders(owner, job);
    if (!folders || (job.takes && !ConfirmRemoval(browser, item.kind)))
        return false;
    job.folders = *folders;
    if (job.takes)
        excluded = {};
    else if (job.HasFolders() && job.folders == FolderChoice::Skip) // nobody wants to hear of those then
        excluded.RemoveIf([](const auto& entry) { return entry->IsFolder(); });

    CRefusals refusals;
    QStringList unread;
    job.cantRead = [&](const QString& folder) { unread << orv::ToDisplayName(folder); };
    const auto result = run([&](MP_Callbacks& dialog) {
        job.progress = [&](int done, int total) {
            dialog.SetPos(done, total);
            return !dialog.IsCancelled();
        };
        for (const auto& entry : excluded)
            refusals.Add(*entry);
        return job.Run(data);
    });
    TellWindows(browser, job, entries);
    if (result == ORV_ProgressMarqueeResult::Failed)
        MirellMessageBox(owner, Str(124005, "The catalog didn't take the change."));
    else if (!unread.isEmpty())
        MirellMessageBox(owner,
            Str(124063, "These folders can't be read, so pictures in them stay as they are:\n%1")
                .arg(unread.first(std::min<qsizetype>(unread.size(), 5)).join(u'\n')
                    + (unread.size() > 5 ? QStringLiteral("\n…") : QString())));
    if (!refusals.IsEmpty() && result == ORV_ProgressMarqueeResult::Succeeded)
        MirellMessageBox(owner, refusals.GetText());
    return result == ORV_ProgressMarqueeResult::Succeeded;
}

} // namespace

bool ConfirmRemoval(IBrowser& browser, CatalogKind kind)
{
    const int question = TextsOf(kind).question;
    const auto options = browser.GetOptions()->Get<orv::CCategoryTreeOptions>();
    if (question == 0 || !options->categoryConfirmFileRemoval)
        return true;
    MessageAnswer remembered = MessageAnswer::None;
    const MessageAnswer answer
        = MirellMessageBox(browser.GetFrameWnd(), Str(question), MessageButtons::OkCancel, MessageIcon::Question,
            {.action = Str(123027, "Remove"),
                .checkText = Str(853, "Don't ask again"),
                .remembered = &remembered,
                .checkDisablesCancel = true});
    if (remembered != MessageAnswer::None)
        options->categoryConfirmFileRemoval = false;
    return answer == MessageAnswer::Ok;
}

void ChangeAssignment(IBrowser& browser, const CatalogTreeItem& item, const CDirRefTable& entries, Assignment what,
    std::function<void()> whenDone)
{
    if (!entries.IsEmpty() && item.Takes(entries))
        browser.GetFrameWnd()->Port().Post([=, &browser] {
            if (Assign(browser, item, entries, what) && whenDone)
                whenDone();
        });
}

void ShowWhereListed(const CDirRefTable& entries)
{
    if (!Application())
        return;
    const auto show = [entries](IBrowser& browser) {
        CViewFilter* const filter = browser.GetViewFilter();
        const auto lists = [&](CatalogKind kind) { return MustListAgain(*filter, {.item = {.kind = kind}}, entries); };
        if (filter && (lists(CatalogKind::Keyword) || lists(CatalogKind::Collection)))
            filter->FilterAgain();
    };
    Application()->Port().Post([show] { Application()->GetModeRegistry().ForEachBrowser(show); });
}

void GiveToFiles(IBrowser& browser, const CatalogTreeItem& item, const QStringList& paths)
{
    CModeFrameWnd& frame = *browser.GetFrameWnd();
    frame.Workers().Start(
        QStringLiteral("Dropped files"), [=, &browser, port = frame.Port(), data = browser.GetDataManager()](auto&) {
            CDirRefTable entries;
            for (const QString& path : paths)
                entries.Add(data->GetEntryForPath(path));
            port.Post([=, &browser] { ChangeAssignment(browser, item, entries, Assignment::Give); });
        });
}

void RemoveAllAssignments(IBrowser& browser, CatalogKind kind, CDirRefTable entries)
{
    CModeFrameWnd& frame = *browser.GetFrameWnd();
    const bool isCollection = kind == CatalogKind::Collection;
    if (MirellMessageBox(&frame,
            Str(isCollection ? TextId(126012, "Remove the selected files from all collections?")
                             : TextId(121109, "Remove all categories from the selected files?")),
            MessageButtons::OkCancel, MessageIcon::Question,
            {.action = Str(121110, "Remove"), .defaultAnswer = MessageAnswer::Cancel})
        != MessageAnswer::Ok)
        return;
    frame.Workers().Start(QStringLiteral("Remove assignments"),
        [=, &browser, port = frame.Port(), &data = *browser.GetDataManager()](auto&) {
            AssignmentJob job{.item = {kind}, .entries = entries, .takes = true};
            job.ResolveEntries();
            const CDirRefTable files = job.entries.Filter(&IDirEntry::IsFile);
            const bool done = data.GetDatabase()
                && (isCollection ? data.GetCollectionHelper()->UncollectEntries(files)
                                 : data.GetCategoryHelper()->UncategorizeEntries(files));
            port.Post([=, &browser] {
                TellWindows(browser, job, entries);
                if (!done)
                    MirellMessageBox(browser.GetFrameWnd(), Str(124005, "The catalog didn't take the change."));
            });
        });
}
