#include "Products/Mirell/Trees/CCategoryTree.h"

#include "Common/Catalog/Browse/CBrowseParam.h"
#include "Common/Catalog/Browse/CDataManager.h"
#include "Common/Catalog/Model/CDatabaseAccess.h"
#include "Common/Catalog/Model/CMetadataHandler.h"
#include "Common/Metadata/MetadataValue.h"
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

constexpr METADATA_TAG s_propertyFields[]
    = {MDSF_EXIF_MODEL, MDSF_EXIF_LENSMODEL, MDSF_EXIF_ISOSPEEDRATINGS, MDSF_EXIF_FNUMBER, MDSF_EXIF_EXPOSURETIME,
        MDSF_EXIF_FOCALLENGTH, MDSF_DB_AUTHOR, MDSF_IPTC_PRIMARYLOCATIONNAME, MDSF_IPTC_PROVICESTATE, MDSF_IPTC_CITY};

CatalogTreeItem PropertyItem(const CatalogProperty& property)
{
    return {.kind = CatalogKind::Property,
        .id = static_cast<int64_t>(qHashMulti(0, property.field, property.value)),
        .name = property.name,
        .attributes = property.field,
        .value = property.value};
}

std::vector<CatalogTreeItem> ReadValues(CDataManager& data, int field)
{
    QStringList values;
    if (CDatabaseAccess* const database = data.GetDatabase())
        static_cast<void>(database->Ask(CDatabaseRequestManager::GetAutoCategoryItems,
            data.GetMetadataHandler()->GetCatalogFieldID(field), values));
    std::vector<CatalogTreeItem> items;
    for (const QString& value : values) {
        MetadataValue shown;
        QString name;
        if (!shown.SetFromText(&data.GetFieldDefinition(field), value) || !shown.FormatForDisplay(name))
            name = value;
        items.push_back(PropertyItem({field, value, name.simplified()}));
    }
    return items;
}

CatalogBranches ReadPeople(CDataManager& dataManager)
{
    std::vector<CDBPersonRec> persons;
    if (CDatabaseAccess* const database = dataManager.GetDatabase())
        static_cast<void>(database->Insist(CDatabaseRequestManager::GetPersonList, persons));
    std::ranges::sort(
        persons, [](const auto& one, const auto& other) { return one.NAME.localeAwareCompare(other.NAME) < 0; });
    CatalogBranches people;
    for (const CDBPersonRec& person : persons)
        people.push_back({{CatalogKind::Person, person.PERSON_ID.value, person.NAME}});
    return people;
}

} // namespace

CCategoryTree::CCategoryTree(CDataManager& data, QObject* parent)
    : CBaseCategoryTree(parent)
    , m_data(data)
{
}

CCategoryTree::~CCategoryTree()
{
    m_port.Close();
}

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

    CatalogBranch properties{Heading(Properties)};
    for (const METADATA_TAG field : s_propertyFields)
        properties.below.push_back(
            {{CatalogKind::Field, field, CMetadataFieldDefn::GetBuiltIn(field).GetDisplayName()}});

    CatalogBranch specials{Heading(Specials)};
    for (const auto& special : s_special)
        specials.below.push_back({{CatalogKind::Special, special.bit, Str(special.text)}});

    return {{Heading(Categories), ReadBranches(dataManager, CatalogKind::Category)},
        {Heading(Keywords), ReadBranches(dataManager, CatalogKind::Keyword)},
        {Heading(People), ReadPeople(dataManager)}, ratings, labels, properties, searches, specials};
}

// Properties

bool CCategoryTree::hasChildren(const QModelIndex& parent) const
{
    return canFetchMore(parent) || CBaseCategoryTree::hasChildren(parent);
}

bool CCategoryTree::canFetchMore(const QModelIndex& parent) const
{
    const CatalogTreeItem& item = GetItem(parent);
    return parent.isValid() && item.kind == CatalogKind::Field && !m_readFields.contains(static_cast<int>(item.id));
}

void CCategoryTree::fetchMore(const QModelIndex& parent)
{
    if (canFetchMore(parent))
        ReadProperties(static_cast<int>(GetItem(parent).id));
}

void CCategoryTree::ReadProperties(int field)
{
    m_readFields.insert(field);
    m_threads.Start(QStringLiteral("Read properties"), [this, port = m_port, field](auto&) {
        port.Post([this, field, items = ReadValues(m_data, field)] {
            if (const QModelIndex row = FindItem({CatalogKind::Field, field}); row.isValid())
                SetChildren(NodeOf(row), items);
            Q_EMIT PropertiesRead();
        });
    });
}

void CCategoryTree::ReadAgainWhenOpened(const QModelIndex& field)
{
    if (GetItem(field).kind == CatalogKind::Field)
        m_readFields.erase(static_cast<int>(GetItem(field).id));
}

void CCategoryTree::ReadPropertiesOf(const CatalogSelection& selection)
{
    for (const CatalogProperty& property : selection.properties)
        if (!m_readFields.contains(property.field) && FindItem({CatalogKind::Field, property.field}).isValid())
            ReadProperties(property.field);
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
        case CatalogKind::Property:
            selection.properties.push_back({item.attributes, item.value, item.name});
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
    for (const CatalogProperty& property : selection.properties)
        add(CatalogKind::Property, PropertyItem(property).id);
    for (const auto& special : s_special)
        if (selection.special & special.bit)
            add(CatalogKind::Special, special.bit);
    return rows;
}
