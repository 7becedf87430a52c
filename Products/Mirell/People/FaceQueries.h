// What the lists of a People window show, as the catalog has it. Called on workers.
#pragma once

#include "Products/Mirell/People/FaceListItem.h"
#include "Products/Mirell/Trees/PictureFolders.h"

#include <functional>
#include <stop_token>

class CCatalogPeople;
class CDatabaseAccess;

struct FaceQuery {
    CCatalogPeople& people;
    CDatabaseAccess& database;
    const std::vector<int64_t>& folderIDs; // empty: everywhere
    const std::stop_token& stop;
    const std::function<void(FaceListItems)>& deliver; // what is known so far; the last one counts
    bool isFirst = true;                               // nothing is shown yet
};

// All answer false when the catalog couldn't be read; then what was shown stays.
bool ListNamedPeople(const FaceQuery& query);
enum class PersonFaces { Named, Suggested };
bool ListPersonFaces(const FaceQuery& query, PersonID personID, PersonFaces which);
bool ListUnnamedFaces(const FaceQuery& query);
bool ListUnnamedGroups(const FaceQuery& query); // nothing comes while they are being made

// The folders that have faces.
bool ReadPeopleFolders(CDatabaseAccess& database, const std::function<bool()>& cancelled, PictureFolders& folders);
