// Looks up what places are called, and writes it into pictures.
//
// The built-in data answers. When people have set the address of a service, all of it is asked in one request:
//     {"id":1,"method":"LookupGeoLocations","params":[token,[{"assetID":7,"lat":48.86,"long":2.29}]]}
#pragma once

#include "Common/Catalog/Folders/CDirRefTable.h"
#include "Common/GeoMap/PlaceNames.h"

class IBrowser;

struct PlaceQuestion {
    int64_t id;
    GeoPosition position;
};

// One answer for each; nothing where no place is found. On a worker. Error::message is for people.
[[nodiscard]] orv::Result<std::vector<std::optional<PlaceNames>>> LookUpPlaces(
    const std::vector<PlaceQuestion>& questions, const std::function<bool()>& isCancelled);

// Shows the names, and writes them into all these files when the person wants that.
void ShowPlaceNames(IBrowser& browser, const CDirRefTable& files, const GeoPosition& position);
// Each of these gets the names of its own place.
void FillInPlaceNames(IBrowser& browser, const CDirRefTable& files);
