#include "Common/Faces/PersonMerge.h"

#include "Common/PImage/CDIB.h"

#include <algorithm>

PersonMergeResult MergePeople(CPersonDataManager& people, const PersonMerge& merge, const Cancelled& cancelled)
{
    PersonMergeResult result;
    if (merge.persons.size() < 2)
        return result;
    result.target = people.FindOrAddPerson(merge.name, &result.isNew, merge.source);
    if (result.target.value == 0)
        return result;
    const orv::CDIBPtr picture
        = result.isNew ? people.GetPersonThumbnail(merge.persons.front().PERSON_ID) : orv::CDIBPtr();

    std::vector<CDBPersonRec> others = merge.persons;
    std::erase_if(others, [&](const CDBPersonRec& person) { return person.PERSON_ID == result.target; });
    result.isComplete = true;
    for (size_t i = 0; i < others.size(); ++i) {
        if (IsCancelled(cancelled)) {
            result.isComplete = false;
            break;
        }
        if (merge.progress)
            merge.progress(static_cast<int>(i) + 1, static_cast<int>(others.size()));
        const PersonID person = others[i].PERSON_ID;
        if (!people.MergePersons(person, result.target, merge.source) || !people.DeletePerson(person, merge.source))
            result.isComplete = false;
        else if (merge.removed)
            merge.removed(others[i]);
    }
    if (!picture.IsEmpty() && !people.PersonThumbnailExists(result.target))
        people.SetPersonThumbnail(result.target, picture, merge.source);
    return result;
}
