#include "Products/Mirell/SlideShow/StartSlideShow.h"

#include "Common/Catalog/Browse/CBrowseAndScanManager.h"
#include "Common/Settings/COptions.h"
#include "Common/ThemeLib/MirellMessageBox.h"
#include "Products/Mirell/Chrome/CModeFrameWnd.h"
#include "Products/Mirell/SlideShow/CSlideShowDlg.h"

using namespace orv;

namespace {

struct ChoiceRule {
    bool takesListing, entersFolders, withSubfolders, skipsFiles;
};
constexpr ChoiceRule s_rules[] = {
    {true, false, false, false},
    {true, true, true, false},
    {false, false, false, false},
    {false, true, false, true},
    {false, true, true, true},
    {false, true, false, false},
    {false, true, true, false},
    {false, true, true, false},
    {true, true, true, false},
};

bool CanShow(const IDirEntry& entry)
{
    return entry.IsImage() || entry.IsVideo();
}

void AddPictures(const CDirRefTable& entries, CD3DSlideShow::Items& items)
{
    for (const DirEntryRefCountPtr& entry : entries)
        if (CanShow(*entry))
            items.push_back({entry->GetPath(), entry});
}

} // namespace

SlideSelectionKind Classify(const SlideSelection& selection)
{
    if (selection.isListingOnly)
        return SlideSelectionKind::ListingOnly;
    int files = 0, folders = 0;
    for (const DirEntryRefCountPtr& entry : selection.chosen)
        entry->IsFolder() ? ++folders : files += CanShow(*entry);
    if (folders)
        return files ? SlideSelectionKind::FilesAndFolders : SlideSelectionKind::Folders;
    return files > 1 ? SlideSelectionKind::Files : SlideSelectionKind::Nothing;
}

CD3DSlideShow::Items CollectSlides(int choice, const SlideSelection& selection, const std::stop_token& quit)
{
    const ChoiceRule rule = s_rules[size_t(std::clamp(choice, 0, int(std::size(s_rules)) - 1))];
    CD3DSlideShow::Items items;
    for (const DirEntryRefCountPtr& entry : rule.takesListing ? selection.listing : selection.chosen)
        if (!entry->IsFolder()) {
            if (!rule.skipsFiles)
                AddPictures(CDirRefTable({entry}), items);
        } else if (CDirRefTable content; rule.entersFolders
                   && CBrowseAndScanManager::BrowseEntry(entry, content, rule.withSubfolders, quit)) {
            content.SortEntries({}, quit);
            AddPictures(content, items);
        }
    return items;
}

void StartSlideShow(CModeFrameWnd& frame, const SlideSelection& selection, SlideShowStart start)
{
    COptions& options = *frame.GetOptions();
    const SlideSelectionKind kind = Classify(selection);
    if (start == SlideShowStart::AfterSettings || !SlideChoiceOf(options, kind).isSettled) {
        CSlideShowDlg dialog(&frame, options, selection);
        if (dialog.exec() != QDialog::Accepted)
            return;
    }
    auto* show = new CD3DSlideShow(LoadSlideShowSettings(options), &frame);
    show->SetColorManager(std::make_shared<CMultiMonitorColorManager>(options.Get<CColorMgtOptions>()));
    QObject::connect(
        show, &CD3DSlideShow::TooFew, &frame, [&frame] { MirellMessageBox(&frame, Str(1502)); }, Qt::QueuedConnection);
    // What was changed on the way counts for the next one too.
    QObject::connect(show, &CD3DSlideShow::Ended, &frame, [show, &options] {
        const auto kept = options.Get<CSlideShowOptions>().Lock();
        kept->delay = show->GetSettings().displayMs / 1000;
        kept->direction = int(show->GetSettings().order);
        kept->repeat = show->GetSettings().repeat;
    });
    show->ShowFullScreen(frame.screen());
    show->Start([choice = SlideChoiceOf(options, kind).choice, selection](
                    const std::stop_token& quit) { return CollectSlides(choice, selection, quit); });
}
