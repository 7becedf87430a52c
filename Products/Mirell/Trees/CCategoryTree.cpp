#include "Products/Mirell/Trees/CCategoryTree.h"

#include "Common/Catalog/Browse/CBrowseParam.h"
#include "Common/Catalog/Browse/CDataManager.h"
#include "Common/Catalog/Model/CDatabaseAccess.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/Chrome/CommandActions.h"
#include "Products/Mirell/Controls/CColorLabelMapper.h"
#include "Products/Mirell/SearchRules/SavedSearch.h"
#include "Products/Mirell/Shell/Commands.h"

using orv::Str;
using orv::TextId;

namespace {

constexpr int MostStars = 5;

CatalogTreeItem Heading(int text)
{
    return {CatalogKind::Heading, text, Str(text)};
}

QString NameOfRating(int stars)
{
    return stars == 0 ? Str(1397, "Not rated") : CommandName(Cmd::RateNone + stars);
}

QString NameOfLabel(int number)
{
    return number == 0 ? Str(22352, "No label") : CColorLabelMapper::GetLabelName(number);
}

constexpr struct {
    CatalogSpecial bit;
    int text;
} s_special[] = {
    {SpecialImageWell, TextId(1398, "All pictures")},
    {SpecialUncategorized, TextId(1399, "No category")},
    {SpecialNoKeywords, TextId(22809, "No keywords")},
    {SpecialTagged, 155},
    {SpecialEmbedPending, TextId(21702, "Data to embed")},
    {SpecialVideos, TextId(41029, "Videos")},
    {SpecialUnnamedFaces, TextId(32248, "Unnamed faces")},
    {SpecialAutomaticFaces, TextId(32262, "Automatically named faces")},
    {SpecialSuggestedFaces, TextId(32660, "Suggested names")},
};

CatalogBranches ReadPeople(CDataManager& dataManager)
{
    std::vector<CDBPersonRec> persons;
    if (CDatabaseAccess* const database = dataManager.GetDatabase())
        static_cast<void>(database->Ask(CDatabaseRequestManager::GetPersonList, persons));
    std::ranges::sort(
        persons, [](const auto& one, const auto& other) { return one.NAME.localeAwareCompare(other.NAME) < 0; });
    CatalogBranches people;
    for (const CDBPersonRec& person : persons)
        people.push_back({{CatalogKind::Person, person.PERSON_ID.value, person.NAME}});
    return people;
}

} // namespace

CatalogTreeItem CCategoryTree::SavedSearchItem(const QString& name)
{
    return {CatalogKind::SavedSearch, static_cast<int64_t>(qHash(name, 0)), name};
}

CatalogBranches CCategoryTree::ReadCatalog(CDataManager& dataManager)
{
    CatalogBranch ratings{Heading(Ratings)}, labels{Heading(Labels)}, searches{Heading(SavedSearches)};
    for (int stars = MostStars; stars >= 0; --stars)
        ratings.below.push_back({{CatalogKind::Rating, stars, NameOfRating(stars)}});
    for (int number = 1; number <= CColorLabelMapper::Count; ++number)
        labels.below.push_back({{CatalogKind::Label, number, NameOfLabel(number)}});
    labels.below.push_back({{CatalogKind::Label, 0, NameOfLabel(0)}});

    for (const QString& name : EnumSavedSearches())
        searches.below.push_back({SavedSearchItem(name)});

    CatalogBranch specials{Heading(Specials)};
    for (const auto& special : s_special)
        specials.below.push_back({{CatalogKind::Special, special.bit, Str(special.text)}});

    return {{Heading(Categories), ReadBranches(dataManager, CatalogKind::Category)},
        {Heading(Keywords), ReadBranches(dataManager, CatalogKind::Keyword)},
        {Heading(People), ReadPeople(dataManager)}, ratings, labels, searches, specials};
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
        case CatalogKind::Person:
            selection.people.push_back({item.id, item.name});
            break;
        case CatalogKind::Rating:
            selection.ratings.push_back(static_cast<int>(item.id));
            break;
        case CatalogKind::Label:
            selection.labels.append(item.id == 0 ? QString() : item.name);
            break;
        case CatalogKind::SavedSearch:
            selection.savedSearches.append(item.name);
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
    for (const CatalogItem& person : selection.people)
        add(CatalogKind::Person, person.id);
    for (const int stars : selection.ratings)
        add(CatalogKind::Rating, stars);
    for (const QString& label : selection.labels)
        add(CatalogKind::Label, CColorLabelMapper::GetLabelNumber(label));
    for (const QString& name : selection.savedSearches)
        add(CatalogKind::SavedSearch, SavedSearchItem(name).id);
    for (const auto& special : s_special)
        if (selection.special & special.bit)
            add(CatalogKind::Special, special.bit);
    return rows;
}
