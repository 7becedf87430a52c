#include "Products/Mirell/Compare/CAddFileView.h"

#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/FileList/CAdvancedFileListCtrl.h"

#include <QMimeData>
#include <QShortcut>

using enum OverlayKind;

CAddFileView::CAddFileView(IBrowser& browser)
    : CFileListController(browser)
{
}

QWidget* CAddFileView::Create(QWidget* parent)
{
    CAdvancedFileListCtrl* const list = CreateListCtrl(parent);
    list->setAccessibleName(orv::Str(818, "Compared pictures"));
    list->installEventFilter(this);
    auto* const space = new QShortcut(Qt::Key_Space, list, nullptr, nullptr, Qt::WidgetShortcut);
    connect(space, &QShortcut::activated, this, &CAddFileView::RemovalWanted);
    list->ApplyViewMode();
    return list;
}

// A low strip has one row that goes on to the right.
bool CAddFileView::eventFilter(QObject* object, QEvent* event)
{
    if (event->type() == QEvent::Resize) {
        const bool hasOneRow = GetListCtrl()->height() < GetListCtrl()->Layout().cell.height() * 3 / 2;
        if (std::exchange(m_hasOneRow, hasOneRow) != hasOneRow)
            QMetaObject::invokeMethod(
                this, [this] { GetListCtrl()->ApplyViewMode(); }, Qt::QueuedConnection);
    }
    return CFileListController::eventFilter(object, event);
}

// ---- What it shows

void CAddFileView::Show(const CDirRefTable& items)
{
    auto groups = std::make_shared<CGroupTable>();
    if (!items.IsEmpty())
        groups->AddEntries(items);
    SetListing(std::move(groups), Keep::Selection);
    Q_EMIT ItemsChanged();
}

void CAddFileView::SetItems(const CDirRefTable& items)
{
    for (const DirEntryRefCountPtr& item : items)
        if (item->IsTagged())
            m_kept.insert(item);
    Show(items);
}

void CAddFileView::AddItems(const CDirRefTable& items)
{
    CDirRefTable all = GetItems();
    const CDirRefTable added = all.MergeNew(items);
    for (const DirEntryRefCountPtr& item : added)
        if (item->IsTagged())
            m_kept.insert(item);
    if (!added.IsEmpty())
        Show(all);
}

void CAddFileView::RemoveItems(const CDirRefTable& items)
{
    CDirRefTable left = GetItems();
    const int before = left.GetCount();
    left.RemoveEntries(items);
    for (const DirEntryRefCountPtr& item : items)
        m_kept.erase(item);
    if (left.GetCount() < before)
        Show(left);
}

void CAddFileView::Select(const DirEntryRefCountPtr& item)
{
    if (const int row = FindRow(item); row < 0)
        GetListCtrl()->DeselectAll();
    else if (GetListCtrl()->GetSelectedRows() != std::vector{row})
        GetListCtrl()->SelectOnly(row);
}

ThumbnailFacts CAddFileView::GetThumbnailFacts(ListLayout::Position item) const
{
    ThumbnailFacts facts = CFileListController::GetThumbnailFacts(item);
    const DirEntryRefCountPtr entry = GetEntry(item);
    facts.marks = IsKept(entry) ? ThumbnailMarks{Tagged} : ThumbnailMarks{};
    facts.hints = {Tagged};
    facts.lines.clear();
    if (const auto texts = m_texts.find(entry); texts != m_texts.end())
        for (const QString& line : texts->second)
            facts.lines.push_back({line});
    return facts;
}

ThumbnailLook CAddFileView::GetThumbnailLook() const
{
    ThumbnailLook look = CFileListController::GetThumbnailLook();
    look.showsHints = true; // an empty box is there to be ticked
    look.showsRatings = true;
    look.highlighted = {Tagged};
    return look;
}

void CAddFileView::SetTexts(Texts texts, bool withNames)
{
    m_texts = std::move(texts);
    int lines = 0;
    for (const auto& [item, each] : m_texts)
        lines = std::max(lines, int(each.size()));
    const bool isHigher = std::exchange(m_lineCount, lines) != lines;
    if (std::exchange(m_showsNames, withNames) != withNames || isHigher)
        GetListCtrl()->ApplyViewMode();
    GetListCtrl()->viewport()->update();
}

// ---- Ticks

void CAddFileView::SetKept(const CDirRefTable& items, bool kept)
{
    for (const DirEntryRefCountPtr& item : items)
        if (kept)
            m_kept.insert(item);
        else
            m_kept.erase(item);
    GetListCtrl()->viewport()->update();
    Q_EMIT KeptChanged();
}

bool CAddFileView::OnOverlayClick(int row, OverlayKind kind, int star, QPoint globalPosition)
{
    const DirEntryRefCountPtr item = GetEntry(row);
    if (kind != Tagged || !item)
        return CFileListController::OnOverlayClick(row, kind, star, globalPosition);
    SetKept(CDirRefTable({item}), !IsKept(item));
    return true;
}

void CAddFileView::ActivateSelection()
{
    Q_EMIT ShowWanted();
}

// ---- Their order

void CAddFileView::MoveSelectionTo(int row)
{
    const CDirRefTable moved = GetSelection();
    CDirRefTable items = GetItems();
    int place = row;
    for (int index = 0; index < row; ++index)
        place -= moved.Find(items.GetAt(index)) >= 0;
    items.RemoveEntries(moved);
    for (const DirEntryRefCountPtr& item : moved)
        items.InsertAt(place++, item);
    Show(items);
}

void CAddFileView::BeginDrag()
{
    if (!GetSelection().IsEmpty())
        DragSelection(MakeFileMimeData(GetSelection()), Qt::CopyAction | Qt::MoveAction, Qt::CopyAction);
}
