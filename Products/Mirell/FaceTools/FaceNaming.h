// The faces of one page as the catalog has them, and what people say of each. All of it waits for the catalog: workers
// only.
#pragma once

#include "Common/Faces/CCatalogPeople.h"

struct StoredFace {
    CDBFaceRec record;
    PersonID personID{}; // also the one whom somebody has denied; 0: nobody yet
    FaceAssignment state = FaceAssignment::NotAutomatic;
    QString name; // that it has, or that is suggested
};

// Nothing when the catalog can't be read.
[[nodiscard]] std::optional<std::vector<StoredFace>> ReadFaces(
    const DirEntryRefCountPtr& entry, int page, CPersonDataManager& persons);

// An empty name takes the person away. A suggested name confirms the suggestion, and a name that only differs in its
// letter case is the person's from then on. Faces that look alike get the name, too. False: the catalog refused.
bool NameFace(CCatalogPeople& people, const DirEntryRefCountPtr& entry, const StoredFace& face, const QString& name);
bool AnswerSuggestion(CCatalogPeople& people, const StoredFace& face, bool isRight);
