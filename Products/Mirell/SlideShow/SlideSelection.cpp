#include "Products/Mirell/SlideShow/SlideSelection.h"

#include "Common/Platform/SilentDisks.h"
#include "Common/Platform/Volumes.h"
#include "Common/Settings/COptions.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Common/Utils/SpecialFolders.h"
#include "Products/Mirell/SlideShow/CSlideShowOptions.h"
#include "Products/Mirell/SlideShow/FileSlides.h"

using namespace orv;
using namespace Qt::StringLiterals;

namespace {

constexpr qsizetype MostNamed = 5;

struct ChoiceRule {
    CDirRefTable SlideSelection::*from;
    bool entersFolders = false, withSubfolders = false, skipsFiles = false;
};
constexpr ChoiceRule s_rules[] = {
    {&SlideSelection::listing},
    {&SlideSelection::listing, true, true},
    {&SlideSelection::chosen},
    {&SlideSelection::chosen, true, false, true},
    {&SlideSelection::chosen, true, true, true},
    {&SlideSelection::chosen, true},
    {&SlideSelection::chosen, true, true},
    {&SlideSelection::listing},
    {&SlideSelection::basket},
};

// By SlideSelectionKind.
struct ChoiceOptions {
    Option<int> CSlideShowOptions::*choice;
    Option<bool> CSlideShowOptions::*isSettled;
};
constexpr ChoiceOptions s_choiceOptions[] = {
    {&CSlideShowOptions::noSel, &CSlideShowOptions::noSelDontAsk},
    {&CSlideShowOptions::media, &CSlideShowOptions::mediaDontAsk},
    {&CSlideShowOptions::folder, &CSlideShowOptions::folderDontAsk},
    {&CSlideShowOptions::mediaFolder, &CSlideShowOptions::mediaFolderDontAsk},
};

bool CanShow(const IDirEntry& entry)
{
    return entry.IsImage() || (entry.IsMedia() && IsSlideShowMediaFile(entry.GetName()));
}

void AddSlide(const DirEntryRefCountPtr& entry, CDirRefTable& slides)
{
    if (CanShow(*entry))
        slides.Add(entry);
}

// Its own files, then folder after folder. What people don't see in the list, guests don't see either.
void AddFolder(const DirEntryRefCountPtr& folder, bool withSubfolders, CDirRefTable& slides, QStringList& unread,
    const std::stop_token& quit)
{
    if (IsSpecialFolderName(folder->GetName()) || quit.stop_requested())
        return;
    CDirRefTable content;
    if (StaysSilent(folder->GetPath(), quit)
        || !folder->EnumerateChildren(content, [&](const CDirRefTable&) { return !quit.stop_requested(); })
        || (content.IsEmpty() && IsDiskAway(folder->GetPath())))
        unread << folder->GetDisplayPath();
    content.SortEntries({}, quit);
    for (const DirEntryRefCountPtr& entry : content)
        if (!entry->IsFolder() && !entry->IsHidden())
            AddSlide(entry, slides);
    for (const DirEntryRefCountPtr& entry : content)
        if (withSubfolders && entry->IsFolder() && !entry->IsHidden() && !entry->IsLink()) // links may lead in circles
            AddFolder(entry, true, slides, unread, quit);
}

} // namespace

SlideSelectionKind SlideCounts::GetKind() const
{
    if (folders)
        return slides ? SlideSelectionKind::FilesAndFolders : SlideSelectionKind::Folders;
    return slides > 1 ? SlideSelectionKind::Files : SlideSelectionKind::Nothing;
}

SlideCounts CountChosen(const SlideSelection& selection)
{
    SlideCounts counts;
    for (const DirEntryRefCountPtr& entry : selection.chosen)
        if (entry->IsFolder())
            counts.folders += !IsSpecialFolderName(entry->GetName());
        else if (CanShow(*entry))
            counts.slides
                += entry->IsImage() && !entry->IsAnimatedFormat() ? std::max(entry->GetPageCount().value_or(1), 1) : 1;
    return counts;
}

std::vector<int> GetSlideChoices(const SlideSelection& selection)
{
    std::vector<int> choices{0, 1};
    const auto add = [&](std::initializer_list<int> more) { choices.insert(choices.end(), more); };
    switch (CountChosen(selection).GetKind()) {
    case SlideSelectionKind::Files:
        add({2});
        break;
    case SlideSelectionKind::Folders:
        add({3, 4});
        break;
    case SlideSelectionKind::FilesAndFolders:
        add({2, 5, 6, 3, 4});
        break;
    default:
        break;
    }
    if (selection.basket.GetCount() > 1)
        add({8});
    return choices;
}

SlideChoice LoadSlideChoice(COptions& options, SlideSelectionKind kind)
{
    const auto stored = options.Get<CSlideShowOptions>().Lock();
    const auto& [choice, isSettled] = s_choiceOptions[size_t(kind)];
    return {(*stored).*choice, (*stored).*isSettled};
}

void SetSlideChoice(COptions& options, SlideSelectionKind kind, SlideChoice made)
{
    const auto stored = options.Get<CSlideShowOptions>().Lock();
    const auto& [choice, isSettled] = s_choiceOptions[size_t(kind)];
    (*stored).*choice = made.choice;
    (*stored).*isSettled = made.isSettled;
}

SlideEntries CollectSlideEntries(int choice, const SlideSelection& selection, const std::stop_token& quit)
{
    const ChoiceRule rule = s_rules[size_t(choice) < std::size(s_rules) ? choice : 2];
    CDirRefTable slides;
    QStringList unread;
    for (const DirEntryRefCountPtr& entry : selection.*rule.from)
        if (entry->IsFolder()) {
            if (rule.entersFolders)
                AddFolder(entry, rule.withSubfolders, slides, unread, quit);
        } else if (!rule.skipsFiles)
            AddSlide(entry, slides);
    if (unread.isEmpty())
        return {slides};
    if (unread.size() > MostNamed)
        unread = unread.first(MostNamed) << u"…"_s;
    return {slides, Str(266587, "These folders can't be read, so their pictures are missing").arg(unread.join(u'\n'))};
}

CD3DSlideShow::Collected CollectSlides(int choice, const SlideSelection& selection, const std::stop_token& quit)
{
    const SlideEntries found = CollectSlideEntries(choice, selection, quit);
    CD3DSlideShow::Collected slides{.missing = found.missing};
    for (const DirEntryRefCountPtr& entry : found.files)
        slides.items.push_back(MakeFileSlide(entry->GetPath(), entry));
    return slides;
}
