#include "Products/Mirell/Scan/Wizard/CTwainFileList.h"

QStringList CTwainFileList::GetPaths() const
{
    QStringList paths;
    for (const DirEntryRefCountPtr& entry : GetEntries())
        paths << entry->GetPath();
    return paths;
}

void CTwainFileList::MoveSelectionBy(int places)
{
    const std::vector<int> rows = FindRows(GetSelection());
    if (!rows.empty()) // rows are counted before the move
        MoveSelectionTo(places < 0 ? std::max(rows.front() - 1, 0) : std::min(rows.back() + 2, GetItemCount()));
}
