#include "Products/Mirell/People/FaceQueries.h"

#include "Common/Catalog/Model/CDatabaseAccess.h"
#include "Common/Catalog/Records/CDBSearchCriteria.h"
#include "Common/Faces/CCatalogPeople.h"
#include "Common/Faces/CFaceCatalog.h"

#include <QCollator>

#include <algorithm>

using Request = CDatabaseRequestManager;

namespace {

Cancelled AskStop(const std::stop_token& stop)
{
    return [stop] { return stop.stop_requested(); };
}

bool IsShown(const FaceQuery& query, int64_t folderID)
{
    return query.folderIDs.empty() || std::ranges::binary_search(query.folderIDs, folderID);
}

FaceListItems MakePersonItems(const std::vector<CDBPersonRec>& persons)
{
    FaceListItems items;
    for (const CDBPersonRec& person : persons)
        items.push_back({.id = person.PERSON_ID.value, .personID = person.PERSON_ID, .name = person.NAME});
    QCollator order;
    order.setCaseSensitivity(Qt::CaseInsensitive);
    order.setNumericMode(true);
    std::ranges::sort(items, [&](const auto& one, const auto& other) {
        const int difference = order.compare(one.name, other.name);
        return difference != 0 ? difference < 0 : one.id < other.id;
    });
    return items;
}

// Those of one descriptor or group that lie in the shown folders
void AddShownFaces(const FaceQuery& query, int64_t descriptorID, const std::vector<CDBFaceRelatedInfo>& faces,
    std::vector<ListedFace>& shown)
{
    for (const CDBFaceRelatedInfo& face : faces)
        if (IsShown(query, face.folderID))
            shown.push_back({face.faceID, face.assetID, descriptorID});
}

void SortLargestFirst(FaceListItems& items)
{
    std::ranges::sort(items, [](const FaceListItem& one, const FaceListItem& other) {
        return one.faces.size() != other.faces.size() ? one.faces.size() > other.faces.size() : one.id < other.id;
    });
}

} // namespace

bool ListNamedPeople(const FaceQuery& query)
{
    if (!query.people.Persons().WaitUntilLoaded(query.stop))
        return false;
    FaceListItems items = MakePersonItems(query.people.Persons().GetAllPersons());
    if (query.isFirst && query.folderIDs.empty())
        query.deliver(items); // the names at once, the numbers later

    CDBFolderPersonFaces folders;
    if (!CFaceCatalog(query.database)
             .Do(Request::GetAllFolderPersonFaceAssetList,
                 static_cast<uint32_t>(SearchFlag::ConfirmedLinks | SearchFlag::SuggestedLinks), folders,
                 AskStop(query.stop)))
        return false;
    struct Counts {
        int64_t faces = 0, suggestions = 0;
    };
    std::unordered_map<PersonID, Counts> counts;
    for (const auto& [folderID, persons] : folders)
        if (IsShown(query, folderID))
            for (const auto& [personID, faces] : persons) {
                const auto named = std::ranges::count_if(
                    faces, [](const CDBFaceAssetRec& face) { return NamesFace(face.assignment); });
                counts[personID].faces += named;
                counts[personID].suggestions += static_cast<int64_t>(faces.size()) - named;
            }
    for (FaceListItem& item : items) {
        const Counts& of = counts[item.personID];
        item.count = of.faces;
        item.hasSuggestions = of.suggestions > 0;
    }
    if (!query.folderIDs.empty())
        std::erase_if(items, [](const FaceListItem& item) { return item.count == 0; });
    query.deliver(std::move(items));
    return true;
}

bool ListPersonFaces(const FaceQuery& query, PersonID personID, PersonFaces which)
{
    const CFaceCatalog catalog(query.database);
    const uint32_t links = which == PersonFaces::Named ? SearchFlag::ConfirmedLinks : SearchFlag::SuggestedLinks;
    const QString name = query.people.Persons().GetPersonName(personID).value_or(QString());
    FaceListItems items;
    for (const int64_t folderID : query.folderIDs.empty() ? std::vector<int64_t>{0} : query.folderIDs) {
        std::vector<CDBFaceAssetRec> faces;
        if (query.stop.stop_requested()
            || !catalog.Read(Request::GetPersonFaceAssetList, faces, Request::WhichFaces{personID, folderID, links}))
            return false;
        for (const CDBFaceAssetRec& face : faces)
            items.push_back({.id = face.faceID.value,
                .personID = personID,
                .faces = {{face.faceID, face.assetID, face.descriptorID}},
                .name = name,
                .isSuggested = which == PersonFaces::Suggested});
    }
    std::ranges::sort(items, {}, &FaceListItem::id);
    query.deliver(std::move(items));
    return true;
}

bool ListUnnamedFaces(const FaceQuery& query)
{
    const CFaceCatalog catalog(query.database);
    CDBFacesByDescriptor descriptors;
    std::vector<CDBFaceRelatedInfo> manual;
    if (!catalog.Do(Request::GetUnnamedFaceDescriptors, descriptors, AskStop(query.stop))
        || !catalog.Do(Request::GetUnnamedManualFaces, manual, AskStop(query.stop)))
        return false;
    FaceListItems items;
    items.reserve(descriptors.size() + manual.size());
    for (const auto& [descriptorID, faces] : descriptors) {
        FaceListItem item{.id = descriptorID};
        AddShownFaces(query, descriptorID, faces, item.faces);
        if (!item.faces.empty())
            items.push_back(std::move(item));
    }
    for (const CDBFaceRelatedInfo& face : manual)
        if (IsShown(query, face.folderID))
            items.push_back({.id = -face.faceID.value, .faces = {{face.faceID, face.assetID}}});
    SortLargestFirst(items);
    query.deliver(std::move(items));
    return true;
}

bool ListUnnamedGroups(const FaceQuery& query)
{
    const auto clusters = query.people.Groups().GetClusters();
    if (!clusters)
        return true;
    FaceListItems items;
    for (size_t group = 1; group < clusters->size(); ++group) { // the first has those that look like nobody else
        FaceListItem item;
        for (const CClusterItem& descriptor : (*clusters)[group]) {
            item.id = item.id == 0 ? descriptor.descriptorID : std::min(item.id, descriptor.descriptorID);
            AddShownFaces(query, descriptor.descriptorID, descriptor.faces, item.faces);
        }
        item.count = static_cast<int64_t>(item.faces.size());
        if (!item.faces.empty())
            items.push_back(std::move(item));
    }
    SortLargestFirst(items);
    query.deliver(std::move(items));
    return true;
}

bool ReadPeopleFolders(CDatabaseAccess& database, const std::function<bool()>& cancelled, PictureFolders& folders)
{
    CollectionClass<CDBFolderRec> found;
    return InsistUntil(cancelled, database, Request::GetFolderListContainingFaces, found, cancelled)
        && MakeFolderTree(database, found, cancelled, folders);
}
