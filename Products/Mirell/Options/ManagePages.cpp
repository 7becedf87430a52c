#include "Common/Catalog/Browse/CBrowseParam.h"
#include "Common/Platform/FileName.h"
#include "Common/Platform/KnownFolders.h"
#include "Common/Settings/CBrowserOptions.h"
#include "Common/Settings/CCategoryTreeOptions.h"
#include "Common/Settings/CDisplayOptions.h"
#include "Common/Settings/CFileListOptions.h"
#include "Common/Settings/CFileOperationOptions.h"
#include "Common/Settings/CGenericOptions.h"
#include "Common/Settings/CGlobalOptions.h"
#include "Common/Settings/CPropertiesOptions.h"
#include "Common/ThemeLib/CMirellThemeManager.h"
#include "Common/ThemeLib/Theme.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/Controls/CGenericPropertyPickerDialog.h"
#include "Products/Mirell/Options/Exclusions.h"
#include "Products/Mirell/Options/Pages.h"
#include "Products/Mirell/Shell/IApplication.h"
#include "Products/Mirell/Shell/IBrowser.h"

using namespace orv;
using namespace Qt::StringLiterals;

namespace {

using Page = COptionsDlgTemplate;

void FillManageMode(Page& page)
{
    page.AddHeading(Str(222109, "Starting"));
    AddStartFolder(page);
    page.AddCheck(
        Str(222112, "Tell me when that folder is missing"), page.Bind(&CBrowserOptions::showNoStartFolderWarning));
    page.AddFolder(Str(265150, "Folder for scans"),
        AsPath(page.Bind(&CBrowserOptions::scanningFolder), GetKnownFolder(KnownFolder::Pictures)),
        Str(265151, "Choose the folder for scanned pictures"));

    page.AddHeading(Str(222114, "Window"));
    AddTheme(page);
    page.AddChoice(Str(222115, "The folder tree shows"), page.Bind(&CBrowserOptions::folderTreeLayout),
        {{Str(22934, "All locations"), 3}, {Str(22935, "Home folder and drives"), 2}, {Str(22936, "Drives only"), 1}});
    page.AfterSaving([](OptionsChange& change) {
        change.needsRestart |= change.settings.contains(OptionsChange::KeyOf(&CBrowserOptions::folderTreeLayout));
    });
    page.AddCheck(Str(222116, "Use the desktop's icons in the folder tree"),
        page.Bind(&CBrowserOptions::showLegacyFolderTreeIcons));
    page.AddCheck(Str(222117, "Show the whole path in the title"), page.Bind(&CBrowserOptions::showFullPathInTitle));
    page.AddCheck(Str(222118, "Show the catalog's name in the title"), page.Bind(&CBrowserOptions::showDBFileInTitle));

    page.AddHeading(Str(222119, "Ending"));
    page.AddCheck(Str(222120, "Forget the visited folders when the program ends"),
        page.Bind(&CBrowserOptions::clearHistoryOnExit));
    if (!Application())
        return;
    const auto global = Application()->GetGlobalOptions();
    page.AddCheck(Str(222121, "Write a report after a crash"),
        page.Bind(InGroup(global, &CGlobalOptions::useExceptionFilter),
            OptionsChange::KeyOf(&CGlobalOptions::useExceptionFilter)));
    for (const auto setting :
        {&CGlobalOptions::runInTray, &CGlobalOptions::showTrayIcon, &CGlobalOptions::runOnStartup})
        page.Bind(InGroup(global, setting)); // only for "Reset all"
}

void FillQuickSearch(Page& page)
{
    const auto scopes = page.Bind(&CBrowserOptions::simpleSearchScopes);
    page.AddHeading(Str(222122, "Beside captions and keywords, look in"));
    page.AddCheck(Str(222123, "File names"), Bit(scopes, TextInFileNames));
    page.AddCheck(Str(222124, "Categories"), Bit(scopes, TextInCategories));
    page.AddCheck(Str(222125, "Folder names"), Bit(scopes, TextInFolderNames));
    page.AddCheck(Str(222126, "People's names"), Bit(scopes, TextInPeople));
}

void FillPreview(Page& page)
{
    page.AddChoice(Str(222127, "Size"), page.Bind(&CBrowserOptions::previewMode),
        Page::Numbered({u"100 %"_s, u"50 %"_s, u"25 %"_s, u"12.5 %"_s.replace(u'.', QLocale().decimalPoint()),
            Str(222128, "Fit the pane")}));
    page.AddNumber(
        Str(222129, "Wait before showing"), page.Bind(&CBrowserOptions::previewDelay), 0, 990, Str(222130, "ms"));
    page.AddCheck(Str(222131, "Show the thumbnail until the picture is there"),
        page.Bind(&CBrowserOptions::showPreviewPlaceHolder));

    page.AddHeading(Str(222132, "Show"));
    const auto parts = page.Bind(&CBrowserOptions::previewShowInfoImage);
    constexpr int allParts = 7;
    for (int bit = 1; const QString& text :
         {Str(222133, "The picture"), Str(222134, "The camera's settings"), Str(222135, "The histogram")}) {
        page.EnabledIf(
            page.AddCheck(text, Bit(parts, bit)), [=] { return (parts.get() & allParts) != bit; }); // one stays
        bit *= 2;
    }
    const std::vector<int> usual{MDSF_EXIF_DATETIMEORIGINAL};
    page.AddButton(Str(222136, "Choose the last line…"),
        [=, &page, fields = page.BindMember(&CBrowserOptions::previewPhotoInfo, usual)] {
            CGenericPropertyPickerDialog picker(
                page.window(), Str(121201, "Last line: the first of these that a picture has"),
                [](const FieldInfo&) { return true; }, fields.get(), usual);
            if (picker.exec() == QDialog::Accepted)
                fields.set(picker.GetOrderedFields());
        });

    page.AddHeading(Str(222137, "Videos and sounds"));
    const RegKey player(RegRoot::User, uR"(Software\Orv Systems\Mirell Hemlar 2022\PlugIns\ID_Media2)"_s);
    const auto inPreview = page.Bind(&CBrowserOptions::previewMedia);
    page.AddCheck(Str(222138, "Play them in the preview"), inPreview);
    page.AddCheck(Str(222139, "Begin playing at once"),
        page.Bind(Page::Storage<bool>{[=](COptions&) { return player.GetDWORD(u"MDEAutoPlay"_s, 1) != 0; },
            [=](COptions&, bool on) { player.SetDWORD(u"MDEAutoPlay"_s, on); }, false}));
}

template<typename Group>
void AddEasySelect(Page& page, Option<bool> Group::*boxes, Option<bool> Group::*tip)
{
    const auto isShown = page.Bind(boxes);
    page.AddCheck(Str(222140, "Show boxes for choosing several at once"), isShown);
    page.EnabledBy(page.AddCheck(Str(222141, "Explain these boxes in a tip"), page.Bind(tip)), isShown);
}

void FillFolders(Page& page)
{
    AddEasySelect(
        page, &CFolderTreeOptions::showFolderTreeEasySelect, &CFolderTreeOptions::enableFolderTreeEasySelectTooltip);
    page.AddCheck(
        Str(222142, "Ask before a dragged folder is moved"), page.Bind(&CFolderTreeOptions::folderTreeConfirmMove));
    page.AddCheck(Str(222144, "Mark folders that are excluded from the catalog"),
        page.Bind(&CFolderTreeOptions::folderTreeShowExcludedOverlay));
    page.AddCheck(Str(227040, "Show archives as folders"), page.Bind(&CBrowserOptions::showArchivesInTree));
}

void FillCategories(Page& page)
{
    page.AddHeading(Str(222145, "Ask before"));
    page.AddCheck(Str(222146, "Deleting a category that has pictures"),
        page.Bind(&CCategoryTreeOptions::categoryConfirmDelWithAssigned));
    page.AddCheck(Str(222147, "Deleting a category that has others below it"),
        page.Bind(&CCategoryTreeOptions::categoryConfirmDelWithSubDirs));
    page.AddCheck(
        Str(222148, "Taking pictures out of a category"), page.Bind(&CCategoryTreeOptions::categoryConfirmFileRemoval));
    page.AddHeading(Str(222149, "The tree"));
    AddEasySelect(page, &CCategoryTreeOptions::showCategoryTreeEasySelect,
        &CCategoryTreeOptions::enableCategoryTreeEasySelectTooltip);
    page.AddCheck(Str(222150, "Show icons"), page.Bind(&CCategoryTreeOptions::categoryShowIcons));
    page.AddCheck(Str(222151, "Show buttons that assign to the selection"),
        page.Bind(&CCategoryTreeOptions::categoryShowAssignButtons));
}

// Only "Reset all" changes it: with the next start the program is back in its own catalog.
void AddCatalogPath(Page& page)
{
    if (!Application())
        return;
    const auto file = page.Bind(InGroup(Application()->GetGlobalOptions(), &CGlobalOptions::dbFile));
    page.AddHeading(Str(222249, "File"));
    page.AddLiveNote([=] {
        return file.get().isEmpty() ? Str(222265, "MirellDesk's own, from the next start") : ToDisplayName(file.get());
    });
}

// What only the catalog knows goes into the files, sooner or later.
void AddEmbedding(Page& page)
{
    page.AddHeading(Str(222310, "Writing into the files"));
    const auto reminds = Not(page.Bind(&CBrowserOptions::dontShowEmbedORVInfo));
    page.AddCheck(Str(222311, "At the end, remind me of what only the catalog knows"), reminds);
    page.EnabledBy(page.AddChoice(Str(222312, "How often"), page.Bind(&CBrowserOptions::metadataEmbedTimeInterval),
                       Page::Numbered({Str(222313, "Each time"), Str(222314, "Once a day"), Str(222315, "Once a week"),
                           Str(222316, "Every two weeks"), Str(222317, "Once a month")})),
        reminds);
    page.AddCheck(
        Str(222318, "Count a changed tag as something to write"), page.Bind(&CFileListOptions::embedPendingForTagged));
    page.AddCheck(Str(222319, "Ask what becomes of commas in keywords"),
        Not(page.Bind(&CPropertiesOptions::iptcConflictKeywordsDontAskAgain)));
    page.AddCheck(Str(222320, "Ask what becomes of commas in further categories"),
        Not(page.Bind(&CPropertiesOptions::iptcConflictSuppCatsDontAskAgain)));
}

void FillCatalog(Page& page)
{
    AddCatalogPath(page);
    page.AddHeading(Str(222170, "Cataloguing"));
    const auto importsExif = page.Bind(&CFileListOptions::importExifMetadata);
    page.AddCheck(Str(222171, "Take the camera's data and IPTC into the catalog"), importsExif);
    page.AfterSaving([=](OptionsChange& change) {
        if (change.Has(&CFileListOptions::importExifMetadata) && importsExif.get())
            change.mask |= OptionsChanged::ExifImportSwitchedOn;
    });
    const auto dateMode = page.Bind(&CFileListOptions::dbDateMode);
    page.AddCheck(Str(222172, "Give new pictures the date of their file"),
        {[=] { return dateMode.get() > 0; },
            [=, stored = dateMode.get()](bool on) { dateMode.set(on ? std::max(stored, 1) : 0); }});
    if (IBrowser* const browser = page.Browser(); browser && browser->GetDataManager())
        page.AddButton(
            Str(222248, "Choose excluded folders…"), [browser, &page] { AskForExclusions(page.window(), *browser); });
    AddEmbedding(page);
    page.AddHeading(Str(280094, "Backups"));
    AddBackupReminder(page);
}

} // namespace

void AddStartFolder(Page& page)
{
    page.AddCheck(Str(222110, "Go on in the folder that was open last"), page.Bind(&CBrowserOptions::startInLastDir));
    page.AddFolder(Str(222111, "Start folder"),
        AsPath(page.Bind(&CBrowserOptions::defaultFolder), GetKnownFolder(KnownFolder::Pictures)),
        Str(1015, "Choose a folder"));
}

void AddTheme(Page& page)
{
    QStringList names, shown;
    CMirellThemeManager::Get().ForEachTheme([&](const std::string& name, const auto& theme) {
        names << QString::fromStdString(name);
        shown << (theme->GetStringId() ? Str(theme->GetStringId()) : names.back());
    });
    const auto theme = page.Bind(&CGenericOptions::theme);
    const auto name = [=] { return names.contains(theme.get()) ? theme.get() : u"Dark"_s; };
    page.AddChoice(Str(222108, "Theme"),
        {[=] { return int(names.indexOf(name())); }, [=](int row) { theme.set(names[row]); }}, Page::Numbered(shown));
    page.AfterSaving([=](const OptionsChange& change) {
        if (change.Has(&CGenericOptions::theme) && CMirellThemeManager::Get().SetCurrentTheme(name().toStdString()))
            ApplyThemeChangeToAllWindows();
    });
}

void AddBackupReminder(Page& page)
{
    const auto reminds = page.Bind(&CDisplayOptions::showBackupReminder);
    page.AddCheck(Str(280095, "Remind me of backups"), reminds);
    page.EnabledBy(
        page.AddChoice(Str(280096, "Every"), page.Bind(&CDisplayOptions::backupTimeInterval),
            Page::Numbered({Str(6245, "week"), Str(6247, "two weeks"), Str(6249, "month"), Str(6251, "two months"),
                Str(6252, "three months"), Str(6254, "six months"), Str(6256, "year")})),
        reminds);
}

void AddManagePages()
{
    AddOptionsPage(OptionsPage::ManageMode, FillManageMode);
    AddOptionsPage(OptionsPage::QuickSearch, FillQuickSearch);
    AddOptionsPage(OptionsPage::Preview, FillPreview);
    AddOptionsPage(OptionsPage::Folders, FillFolders);
    AddOptionsPage(OptionsPage::Categories, FillCategories);
    AddOptionsPage(OptionsPage::Catalog, FillCatalog);
}
