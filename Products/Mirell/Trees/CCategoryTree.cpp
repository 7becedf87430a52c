#include "Products/Mirell/Trees/CCategoryTree.h"

#include "Common/Catalog/Browse/CBrowseParam.h"
#include "Common/Catalog/Browse/CDataManager.h"
#include "Common/Catalog/Model/CCategoryHelper.h"
#include "Common/Catalog/Model/CKeywordHelper.h"
#include "Common/ThemeLib/Look.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/Chrome/CommandActions.h"
#include "Products/Mirell/Controls/CColorLabelMapper.h"
#include "Products/Mirell/Search/SavedSearch.h"

using namespace Qt::StringLiterals;
using orv::Str;

namespace {

constexpr int MostStars = 5;

CatalogTreeItem Heading(int text)
{
    return {CatalogKind::Heading, text, Str(text)};
}

QString NameOfRating(int stars)
{
    return stars == 0 ? Str(1397) : CommandName(2114 + stars);
}

QString NameOfLabel(int number)
{
    return number == 0 ? Str(22352) : CColorLabelMapper::GetLabelName(number);
}

constexpr struct {
    CatalogSpecial bit;
    int text;
    const char16_t* icon;
} s_special[] = {
    {SpecialImageWell, 1398, u"images"},
    {SpecialUncategorized, 1399, u"folder-x"},
    {SpecialNoKeywords, 22809, u"tags"},
    {SpecialTagged, 155, u"bookmark-check"},
    {SpecialVideos, 41029, u"film"},
};

// The icons of the trees that a new catalog has.
QString IconOfCategory(int iconId)
{
    switch (iconId) {
    case 18213:
        return u"journal-album"_s;
    case 18214:
        return u"people"_s;
    case 18215:
        return u"geo-alt"_s;
    default:
        return u"folder"_s;
    }
}

} // namespace

std::vector<CCategoryTree::Branch> CCategoryTree::ReadCatalog(CDataManager& dataManager)
{
    Branch categories{Heading(Categories)}, keywords{Heading(Keywords)}, ratings{Heading(124002)},
        labels{Heading(124003)};
    if (CCategoryHelper* helper = dataManager.GetCategoryHelper())
        for (const CategoryTree& tree : helper->GetCategoryTrees())
            std::ranges::move(
                ToBranches(tree.categories,
                    [&](const CDBCategoryRec& category) {
                        const int iconId = category.PRNT_ID == 0 ? tree.root.ICON_ID : 0;
                        return CatalogTreeItem{CatalogKind::Category, category.CAT_ID, category.NAME, iconId};
                    }),
                std::back_inserter(categories.below));
    if (CKeywordHelper* helper = dataManager.GetKeywordHelper())
        for (const CDBKeywordTree& tree : helper->GetKeywordTrees())
            std::ranges::move(ToBranches(tree,
                                  [](const CDBKeywordRec& keyword) {
                                      return CatalogTreeItem{CatalogKind::Keyword, keyword.KW_ID, keyword.NAME};
                                  }),
                std::back_inserter(keywords.below));
    SortByName(keywords.below); // each top one is a tree of its own

    for (int stars = MostStars; stars >= 0; --stars)
        ratings.below.push_back({{CatalogKind::Rating, stars, NameOfRating(stars)}});
    for (int number = 1; number <= CColorLabelMapper::Count; ++number)
        labels.below.push_back({{CatalogKind::Label, number, NameOfLabel(number)}});
    labels.below.push_back({{CatalogKind::Label, 0, NameOfLabel(0)}});

    std::vector<Branch> branches{categories, keywords, ratings, labels};
    Branch searches{Heading(SavedSearches)};
    for (const QString& name : EnumSavedSearches())
        searches.below.push_back({{CatalogKind::SavedSearch, static_cast<int64_t>(qHash(name)), name}});
    if (!searches.below.empty())
        branches.push_back(searches);
    for (const auto& special : s_special)
        branches.push_back({{CatalogKind::Special, special.bit, Str(special.text)}});
    return branches;
}

// Selections

CatalogSelection CCategoryTree::ToSelection(const QModelIndexList& rows) const
{
    CatalogSelection selection;
    for (const QModelIndex& row : rows) {
        const CatalogTreeItem& item = GetItem(row);
        switch (item.kind) {
        case CatalogKind::Category:
            selection.categories.push_back({item.id, item.name});
            break;
        case CatalogKind::Keyword:
            selection.keywords.push_back({item.id, item.name});
            break;
        case CatalogKind::Rating:
            selection.ratings.push_back(static_cast<int>(item.id));
            break;
        case CatalogKind::Label:
            selection.labels.append(item.id == 0 ? QString() : item.name);
            break;
        case CatalogKind::Special:
            selection.special |= static_cast<uint32_t>(item.id);
            break;
        default:
            break;
        }
    }
    return selection;
}

QModelIndexList CCategoryTree::ToRows(const CatalogSelection& selection) const
{
    QModelIndexList rows;
    const auto add = [&](CatalogKind kind, int64_t id) {
        if (const QModelIndex row = FindItem({kind, id}); row.isValid())
            rows.append(row);
    };
    for (const CatalogItem& category : selection.categories)
        add(CatalogKind::Category, category.id);
    for (const CatalogItem& keyword : selection.keywords)
        add(CatalogKind::Keyword, keyword.id);
    for (const int stars : selection.ratings)
        add(CatalogKind::Rating, stars);
    for (const QString& label : selection.labels)
        add(CatalogKind::Label, CColorLabelMapper::GetLabelNumber(label));
    for (const auto& special : s_special)
        if (selection.special & special.bit)
            add(CatalogKind::Special, special.bit);
    return rows;
}

QIcon CCategoryTree::GetIcon(const CatalogTreeItem& item) const
{
    switch (item.kind) {
    case CatalogKind::Category:
        return ThemeIcon(IconOfCategory(item.iconId), CheckedIcon::Plain);
    case CatalogKind::Keyword:
        return ThemeIcon(u"tag"_s, CheckedIcon::Plain);
    case CatalogKind::Rating:
        return item.id == 0 ? ThemeIcon(u"star"_s, CheckedIcon::Plain) : TintedIcon(u"star-fill"_s, Look::Star());
    case CatalogKind::Label:
        return item.id == 0 ? ThemeIcon(u"circle"_s, CheckedIcon::Plain)
                            : TintedIcon(u"circle-fill"_s, CColorLabelMapper::GetLabelColor(item.name));
    case CatalogKind::Special:
        for (const auto& special : s_special)
            if (special.bit == item.id)
                return ThemeIcon(QString::fromUtf16(special.icon), CheckedIcon::Plain);
        return {};
    case CatalogKind::SavedSearch:
        return ThemeIcon(u"search"_s, CheckedIcon::Plain);
    default:
        return {};
    }
}
