// The numbers by which pictures stand in an order that a person made.
//
// They leave room: a picture that moves gets a new one, and its neighbours keep theirs. Who is killed in between leaves
// each picture at its old or its new place.
#pragma once

#include <vector>

struct PlaceChange {
    int index, place;
};
// `places`: those that the pictures have now, in the wanted order; 0 and less: none, which stand at the end by name.
// The answer is to be written in its own order.
[[nodiscard]] std::vector<PlaceChange> FindPlaceChanges(const std::vector<int>& places);
