#include "Products/Mirell/Trees/CBaseCategoryTree.h"

#include "Common/Catalog/Browse/CBrowseParam.h"
#include "Common/ThemeLib/Look.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/Controls/CBaseTreeCtrl.h"
#include "Products/Mirell/Controls/CColorLabelMapper.h"
#include "Products/Mirell/Trees/CategoryIcons.h"

using namespace Qt::StringLiterals;
using orv::Str;

namespace {

QString IconOfSpecial(int64_t bit)
{
    switch (bit) {
    case SpecialUncategorized:
        return u"folder-x"_s;
    case SpecialNoKeywords:
        return u"tags"_s;
    case SpecialTagged:
        return u"bookmark-check"_s;
    case SpecialEmbedPending:
        return u"arrow-repeat"_s;
    case SpecialVideos:
        return u"film"_s;
    case SpecialUnnamedFaces:
        return u"person-dash"_s;
    case SpecialAutomaticFaces:
        return u"person-gear"_s;
    case SpecialSuggestedFaces:
        return u"person-exclamation"_s;
    default:
        return u"images"_s;
    }
}

} // namespace

QIcon CBaseCategoryTree::IconOf(const CatalogTreeItem& item)
{
    const auto plain = [](const QString& name) { return ThemeIcon(name, CheckedIcon::Plain); };
    switch (item.kind) {
    case CatalogKind::Category:
        return plain(QString::fromLatin1(FindCategoryIcon(item.iconId).icon));
    case CatalogKind::Keyword:
        return plain(u"tag"_s);
    case CatalogKind::Rating:
        return item.id == 0 ? plain(u"star"_s) : TintedIcon(u"star-fill"_s, Look::Star());
    case CatalogKind::Label:
        return item.id == 0 ? plain(u"circle"_s)
                            : TintedIcon(u"circle-fill"_s, CColorLabelMapper::GetLabelColor(item.name));
    case CatalogKind::Special:
        return plain(IconOfSpecial(item.id));
    case CatalogKind::Collection:
        return plain(item.IsSmart() ? u"lightning-charge"_s : item.IsSet() ? u"box"_s : u"collection"_s);
    case CatalogKind::SavedSearch:
        return plain(u"search"_s);
    case CatalogKind::Person:
        return plain(u"person"_s);
    case CatalogKind::Field:
        return plain(u"camera"_s);
    case CatalogKind::Heading:
    case CatalogKind::Property:
        break;
    }
    return {};
}

QString CBaseCategoryTree::TipOf(const CatalogTreeItem& item)
{
    if (item.kind != CatalogKind::Collection)
        return {};
    const int kind = item.IsSet() ? orv::TextId(23467, "Collection set")
        : item.IsSmart()          ? orv::TextId(23469, "Smart collection")
        : item.IsTarget()         ? orv::TextId(126008, "Target collection")
                                  : orv::TextId(23468, "Collection");
    return u"%1: “%2”"_s.arg(Str(kind), item.name);
}

void CBaseCategoryTree::Show(const CatalogBranches& branches, bool isWhole)
{
    Take(Top(), branches, isWhole);
}

void CBaseCategoryTree::Take(Node& node, const CatalogBranches& branches, bool isWhole)
{
    const bool mayBeMissing = !isWhole && (!node.parent || node.item.IsHeading()); // all of a kind are read together
    if ((branches.empty() && (node.children.empty() || mayBeMissing))
        || node.item.kind == CatalogKind::Field) // read when it opens
        return;
    std::vector<CatalogTreeItem> items;
    for (const CatalogBranch& branch : branches)
        items.push_back(branch.item);
    SetChildren(node, items);
    for (size_t i = 0; i < branches.size(); ++i)
        Take(*node.children[i], branches[i].below, isWhole);
}

CatalogBranches CBaseCategoryTree::GetBranches(CatalogKind kind) const
{
    const std::function<void(const Node&, CatalogBranches&)> collect = [&](const Node& node, CatalogBranches& into) {
        for (const auto& child : node.children)
            if (child->item.kind == kind)
                collect(*child, into.emplace_back(CatalogBranch{child->item}).below);
            else if (child->item.IsHeading())
                collect(*child, into);
    };
    CatalogBranches branches;
    collect(Top(), branches);
    return branches;
}

int64_t CBaseCategoryTree::GetParentId(const QModelIndex& index) const
{
    const CatalogTreeItem& parent = GetItem(index.parent());
    return parent.IsOwn() ? parent.id : 0;
}

QString CBaseCategoryTree::KeyOf(const CatalogTreeItem& item)
{
    return u"%1:%2"_s.arg(static_cast<int>(item.kind)).arg(item.id);
}

QModelIndex CBaseCategoryTree::FindItem(const CatalogTreeItem& item) const
{
    const std::function<const Node*(const Node&)> find = [&](const Node& node) -> const Node* {
        for (const auto& child : node.children) {
            if (child->item.IsSame(item))
                return child.get();
            if (const Node* found = find(*child))
                return found;
        }
        return nullptr;
    };
    const Node* node = find(Top());
    return node ? IndexOf(*node) : QModelIndex();
}

QVariant CBaseCategoryTree::data(const QModelIndex& index, int role) const
{
    const CatalogTreeItem& item = GetItem(index);
    switch (role) {
    case Qt::DisplayRole:
    case Qt::EditRole:
        return item.name;
    case Qt::DecorationRole:
        return m_showsIcons && item.kind != CatalogKind::Heading ? IconOf(item) : QVariant();
    case Qt::ToolTipRole:
        return TipOf(item);
    case Qt::FontRole:
        return item.kind == CatalogKind::Heading ? Look::Strong() : QVariant();
    case TreeKeyRole:
        return KeyOf(item);
    default:
        return {};
    }
}

bool CBaseCategoryTree::setData(const QModelIndex& index, const QVariant& value, int role)
{
    const QString name = value.toString().trimmed();
    if (role == Qt::EditRole && !name.isEmpty() && name != GetItem(index).name)
        Q_EMIT RenameWanted(GetItem(index), name);
    return false; // the new name comes from the catalog
}

Qt::ItemFlags CBaseCategoryTree::flags(const QModelIndex& index) const
{
    if (!index.isValid())
        return Qt::ItemIsDropEnabled;
    const CatalogTreeItem& item = GetItem(index);
    Qt::ItemFlags flags = Qt::ItemIsEnabled | Qt::ItemIsDropEnabled;
    if (!item.IsHeading())
        flags |= Qt::ItemIsSelectable;
    if (item.HasOwnName())
        flags |= Qt::ItemIsEditable;
    if (item.CanBeDragged())
        flags |= Qt::ItemIsDragEnabled;
    return flags;
}
