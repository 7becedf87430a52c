#include "Products/Mirell/Trees/CCheckBoxFolderTreeCtrl.h"

#include "Common/Utils/PathUtils.h"

// ---- the ticks

bool CTickedFolderTree::IsTicked(QString path) const
{
    for (; !path.isEmpty(); path = orv::GetParentPath(path))
        if (const auto own = m_ticks.find(path); own != m_ticks.end())
            return own->second;
    return false;
}

bool CTickedFolderTree::HasGaps(const QString& path) const
{
    return std::ranges::any_of(m_ticks,
        [&](const auto& tick) { return !tick.second && tick.first != path && orv::IsBelowFolder(tick.first, path); });
}

std::vector<CTickedFolderTree::Ticked> CTickedFolderTree::GetTicked() const
{
    std::vector<Ticked> found;
    for (int row = 0; row < rowCount(); ++row)
        Visit(index(row, 0), found);
    return found;
}

// Where something was taken out, its neighbours are in the tree, too.
void CTickedFolderTree::Visit(const QModelIndex& index, std::vector<Ticked>& found) const
{
    const QString path = GetEntry(index)->GetPath();
    const bool isKnown = std::ranges::any_of(found, [&](const Ticked& known) { // some stand in the tree twice
        return known.folder == path || (known.withSubfolders && orv::IsBelowFolder(path, known.folder));
    });
    if (isKnown)
        return;
    if (const bool isWhole = !HasGaps(path); IsTicked(path)) {
        found.push_back({path, isWhole});
        if (isWhole)
            return;
    }
    for (int row = 0; row < rowCount(index); ++row)
        Visit(this->index(row, 0, index), found);
}

// ---- the model

QVariant CTickedFolderTree::data(const QModelIndex& index, int role) const
{
    if (role != Qt::CheckStateRole)
        return CFolderTree::data(index, role);
    if (!(flags(index) & Qt::ItemIsUserCheckable))
        return {};
    const QString path = GetEntry(index)->GetPath();
    return !IsTicked(path) ? Qt::Unchecked : HasGaps(path) ? Qt::PartiallyChecked : Qt::Checked;
}

bool CTickedFolderTree::setData(const QModelIndex& index, const QVariant& value, int role)
{
    if (role != Qt::CheckStateRole)
        return false;
    const QString path = GetEntry(index)->GetPath();
    std::erase_if(m_ticks, [&](const auto& tick) { return orv::IsBelowFolder(tick.first, path); });
    if (const bool isTicked = value.toInt() != Qt::Unchecked; isTicked != IsTicked(path))
        m_ticks[path] = isTicked;
    Q_EMIT TicksChanged();
    return true;
}

Qt::ItemFlags CTickedFolderTree::flags(const QModelIndex& index) const
{
    if (!index.isValid())
        return Qt::NoItemFlags;
    const DirEntryRefCountPtr folder = GetEntry(index);
    const bool isOnDisk = !folder->IsArchive() && folder->GetFolderKind() != FolderKind::DeviceStorage;
    return Qt::ItemIsEnabled | Qt::ItemIsSelectable | (isOnDisk ? Qt::ItemIsUserCheckable : Qt::NoItemFlags);
}

// ---- the control

CCheckBoxFolderTreeCtrl::CCheckBoxFolderTreeCtrl(CTickedFolderTree* tree, const QString& name, QWidget* parent)
    : CBaseTreeCtrl(parent)
{
    tree->setParent(this);
    setModel(tree);
    MakeChooser(name);
    connect(tree, &CTickedFolderTree::TicksChanged, viewport(), qOverload<>(&QWidget::update));
}

void CCheckBoxFolderTreeCtrl::Reveal(const DirEntryRefCountPtr& folder)
{
    static_cast<CFolderTree*>(model())->NavigateTo(folder, [this](const QModelIndex& index) {
        setCurrentIndex(index);
        scrollTo(index, PositionAtTop);
    });
}
