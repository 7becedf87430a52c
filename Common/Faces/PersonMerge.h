// Makes one person of several, for a window that shows how far it is and lets people cancel.
#pragma once

#include "Common/Faces/CPersonDataManager.h"

struct PersonMerge {
    std::vector<PersonID> persons; // two at least; the one that has the name may be among them
    QString name;                  // of the one that is left; a new person if nobody has it
    std::function<void(int position, int count)> progress{}; // the moved ones, from 1
};
struct PersonMergeResult {
    PersonID target{}; // 0: nothing was done
    bool isNew = false;
    bool isComplete
        = false; // else it was cancelled, or the catalog refused: the persons that are left keep their faces
};
// Waits for the catalog.
PersonMergeResult MergePeople(CPersonDataManager& people, const PersonMerge& merge, const Cancelled& cancelled = {});
