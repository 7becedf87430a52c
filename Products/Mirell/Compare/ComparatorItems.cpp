// Which pictures the comparison has, what is told about them, and what happens when others change them.
#include "Common/Settings/CBrowserOptions.h"
#include "Common/Settings/CCompareOptions.h"
#include "Common/Settings/COptions.h"
#include "Products/Mirell/Compare/CAddFileView.h"
#include "Products/Mirell/Compare/CCompareMenu.h"
#include "Products/Mirell/Compare/CImageBar.h"
#include "Products/Mirell/Compare/CImageComparator.h"
#include "Products/Mirell/Compare/CPropertiesPanel.h"
#include "Products/Mirell/Shell/OptionsChange.h"

#include <QElapsedTimer>

using namespace Qt::StringLiterals;
using TextPlace = CompareFieldSet::Place;

namespace {
constexpr int s_reportMs = 200;
}

// ---- For its commands and panes

CDirRefTable CImageComparator::GetTargets() const
{
    if (!m_images) // the window is being built
        return {};
    const CDirRefTable selected = m_strip->GetSelection();
    return selected.IsEmpty() ? CDirRefTable({m_images->GetActiveItem()}) : selected;
}

CDirRefTable CImageComparator::GetEntries(EntrySource source, Which which) const
{
    if (!m_images)
        return {};
    if (source == EntrySource::CompareItem)
        return CDirRefTable({m_images->GetActiveItem()});
    return source == EntrySource::Listing || which == Which::All ? m_strip->GetItems() : GetTargets();
}

int CImageComparator::GetSelectedCount(EntrySource source) const
{
    return GetEntries(source, Which::Selected).GetCount();
}

DirEntryRefCountPtr CImageComparator::GetFocusedEntry(EntrySource source) const
{
    return GetEntries(source, Which::Selected).GetAt(0);
}

// ---- Pictures come and go

void CImageComparator::OnItemsChanged()
{
    const CDirRefTable items = m_strip->GetItems();
    m_images->SetItems(items);
    CDirRefTable unknown;
    for (const DirEntryRefCountPtr& item : items)
        if (!m_texts.contains(item))
            unknown.Add(item);
    if (!unknown.IsEmpty())
        ReadTexts(unknown);
    CDirRefTable folders;
    for (const DirEntryRefCountPtr& item : items)
        if (const DirEntryRefCountPtr folder = item->GetParent(); folder && folders.Find(folder) < 0)
            folders.Add(folder);
    m_watch.WatchSoon(folders);
    UpdateTitle();
}

void CImageComparator::OnFolderChanged(const FolderChanges& changes)
{
    OnDirEntriesDeleted(changes.removed);
    CDirRefTable written = changes.changed;
    written.AppendTable(changes.added); // also a file that was put in another one's place
    OnDirEntriesReplaced(written);
    for (const DirEntryRefCountPtr& item : changes.renamed)
        m_images->Forget(item); // the rest of its pixels is read under its new name
    OnDirEntriesChanged(changes.renamed);
}

// Its pane takes the next picture that isn't seen yet, if there is one.
void CImageComparator::RemoveFromComparison(const CDirRefTable& items)
{
    std::array<DirEntryRefCountPtr, CImageBar::MostPanes> next;
    CDirRefTable taken;
    for (int pane = 0; pane < m_images->GetPaneCount(); ++pane)
        if (items.Find(m_images->GetItem(pane)) >= 0)
            for (const int direction : {1, -1}) {
                const CDirRefTable all = m_strip->GetItems();
                for (int index = all.Find(m_images->GetItem(pane)) + direction;
                     !next[size_t(pane)] && index >= 0 && index < all.GetCount(); index += direction) {
                    bool isSeen = items.Find(all[index]) >= 0 || taken.Find(all[index]) >= 0;
                    for (int other = 0; other < m_images->GetPaneCount(); ++other)
                        isSeen |= m_images->GetItem(other) == all[index];
                    if (!isSeen) {
                        next[size_t(pane)] = all[index];
                        taken.Add(all[index]);
                    }
                }
            }
    m_strip->RemoveItems(items);
    for (int pane = 0; pane < m_images->GetPaneCount(); ++pane)
        if (next[size_t(pane)])
            m_images->ShowItem(pane, next[size_t(pane)]);
    if (m_strip->GetItemCount() == 0) {
        Port().Post([this] { close(); });
        return;
    }
    if (const int filled = m_images->MoveUp(); filled < m_images->GetPaneCount())
        SetPaneCount(filled);
    m_strip->Select(m_images->GetActiveItem());
}

void CImageComparator::OnDirEntriesDeleted(const CDirRefTable& entries)
{
    CDirRefTable gone = m_strip ? m_strip->GetItems() : CDirRefTable();
    gone.IntersectWith(entries);
    if (!gone.IsEmpty())
        RemoveFromComparison(gone);
}

void CImageComparator::OnDirEntriesChanged(const CDirRefTable& entries)
{
    CDirRefTable changed = m_strip ? m_strip->GetItems() : CDirRefTable();
    changed.IntersectWith(entries);
    if (changed.IsEmpty())
        return;
    m_strip->RedrawEntries(changed);
    ReadTexts(changed);
}

void CImageComparator::OnDirEntriesReplaced(const CDirRefTable& entries)
{
    CDirRefTable changed = m_strip ? m_strip->GetItems() : CDirRefTable();
    changed.IntersectWith(entries);
    for (const DirEntryRefCountPtr& item : changed)
        m_images->Forget(item);
    if (changed.IsEmpty())
        return;
    m_strip->RedrawEntries(changed, IFileList::Picture::Changed);
    ReadTexts(changed);
}

void CImageComparator::OnDirEntryRenamed(const DirEntryRefCountPtr& entry)
{
    if (m_images)
        m_images->Forget(entry);
    OnDirEntriesChanged(CDirRefTable({entry}));
}

void CImageComparator::OnOptionsUpdated(uint64_t changes, bool /*rescan*/)
{
    if (!m_images)
        return;
    m_images->ApplyOptions();
    if (changes & OptionsChanged::Display)
        ReadTexts(m_strip->GetItems()); // dates may be written in another way
    Notify(orv::Notification::OptionsUpdated);
}

// ---- What is told about them

// Those that are seen first. The others follow a few at a time. What a former round hasn't told yet is read again, as
// it may be old.
void CImageComparator::ReadTexts(const CDirRefTable& items)
{
    m_untold.MergeNew(items);
    m_textThreads.QuitAll(false);
    CDirRefTable wanted;
    for (int pane = 0; pane < m_images->GetPaneCount(); ++pane)
        if (m_untold.Find(m_images->GetItem(pane)) >= 0)
            wanted.Add(m_images->GetItem(pane));
    wanted.MergeNew(m_untold);
    m_textThreads.Start(u"Texts of compared pictures"_s,
        [this, port = Port(), round = ++m_textRound, wanted, fields = m_fields,
            style = PlaceholderStyle(*GetOptions()->Get<orv::CBrowserOptions>().Lock())](
            orv::CThreadStore::CQuitThread& quit) {
            std::vector<std::pair<DirEntryRefCountPtr, ItemTexts>> read;
            const auto tell = [&] {
                port.Post([this, round, read = std::exchange(read, {})]() mutable {
                    if (round != m_textRound)
                        return;
                    CDirRefTable told;
                    for (auto& [item, texts] : read) {
                        told.Add(item);
                        m_texts[item] = std::move(texts);
                    }
                    m_untold.RemoveEntries(told);
                    ShowTexts();
                });
            };
            QElapsedTimer sinceTold;
            sinceTold.start();
            for (const DirEntryRefCountPtr& item : wanted) {
                if (quit.IsQuitRequested())
                    return;
                const auto describe
                    = [&](TextPlace place) { return DescribeCompared(*item, fields[size_t(place)], style); };
                read.emplace_back(item,
                    ItemTexts{
                        describe(TextPlace::Caption), describe(TextPlace::Thumbnail), describe(TextPlace::Report)});
                if (sinceTold.elapsed() > s_reportMs) {
                    tell();
                    sinceTold.restart();
                }
            }
            tell();
        });
}

void CImageComparator::ShowTexts()
{
    const auto textsOf = [this](int pane) {
        const auto found = m_texts.find(m_images->GetItem(pane));
        return found == m_texts.end() ? ItemTexts() : found->second;
    };
    std::vector<ComparedTexts> captions;
    for (int pane = 0; pane < m_images->GetPaneCount(); ++pane)
        if (m_images->GetItem(pane))
            captions.push_back(textsOf(pane).caption);
    for (int pane = 0; pane < m_images->GetPaneCount(); ++pane) {
        const ComparedTexts texts = textsOf(pane).caption;
        m_images->Pane(pane).Texts().SetTexts(
            texts, FindDifferences(texts, captions), m_fields[size_t(TextPlace::Caption)].showFieldNames);
    }
    m_images->FitTexts();
    if (m_images->GetPaneCount() == 1)
        m_panel->ShowTexts(textsOf(0).report);

    const CompareFieldSet& fields = m_fields[size_t(TextPlace::Thumbnail)];
    CAddFileView::Texts lines;
    for (const auto& [item, texts] : m_texts) {
        QStringList& own = lines[item];
        QStringList metadata;
        for (size_t i = fields.showFileName ? 1 : 0; i < texts.thumbnail.size(); ++i) { // the name has its own place
            const ComparedText& text = texts.thumbnail[i];
            if (!text.isMetadata)
                own << text.value;
            else if (!text.value.isEmpty())
                metadata << (fields.showFieldNames ? text.name + u": "_s + text.value : text.value);
        }
        if (!metadata.isEmpty())
            own << metadata.join(u"  "_s);
    }
    m_strip->SetTexts(std::move(lines), fields.showFileName);
}
