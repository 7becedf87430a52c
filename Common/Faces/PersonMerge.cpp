#include "Common/Faces/PersonMerge.h"

#include "Common/PImage/CDIB.h"

#include <algorithm>

PersonMergeResult MergePeople(CPersonDataManager& people, const PersonMerge& merge, const Cancelled& cancelled)
{
    PersonMergeResult result;
    if (merge.persons.size() < 2)
        return result;
    result.target = people.FindOrAddPerson(merge.name, &result.isNew);
    if (result.target.value == 0)
        return result;
    // Names are found in any letter case: what was typed now counts.
    const bool isSpelt = result.isNew || people.GetPersonName(result.target) == merge.name.trimmed()
        || people.RenamePerson(result.target, merge.name);
    const orv::CDIBPtr picture = result.isNew ? people.GetPersonThumbnail(merge.persons.front()) : orv::CDIBPtr();

    std::vector<PersonID> others = merge.persons;
    std::erase(others, result.target);
    result.isComplete = isSpelt;
    for (size_t i = 0; i < others.size(); ++i) {
        if (IsCancelled(cancelled)) {
            result.isComplete = false;
            break;
        }
        if (merge.progress)
            merge.progress(static_cast<int>(i) + 1, static_cast<int>(others.size()));
        if (!people.MergePersons(others[i], result.target) || !people.DeletePerson(others[i]))
            result.isComplete = false; // whose faces couldn't all be moved stays
    }
    if (!picture.IsEmpty() && !people.PersonThumbnailExists(result.target))
        people.SetPersonThumbnail(result.target, picture);
    return result;
}
