// What differs between buttons for keywords and buttons for categories.
#pragma once

#include "Products/Mirell/AssignmentSets/AssignmentSet.h"
#include "Products/Mirell/CatalogItems/CatalogTreeItem.h"

struct SetKind {
    CatalogKind kind;
    orv::CORVPreset::PresetTypes presets;
    const char* setting;                         // where the chosen set's name is stored
    std::unique_ptr<AssignmentSet> (*makeSet)(); // the one that new ones begin with
    int title, emptyText;                        // texts
    int given;                                   // the command that says that one was given
};
