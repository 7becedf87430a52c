// What people do to faces and persons in a People window. Each shows its progress when it takes longer than a moment,
// can be cancelled, and says what couldn't be done; what was done until then stays.
#pragma once

#include "Products/Mirell/People/FaceListItem.h"

class CCatalogPeople;
class CDatabaseAccess;
class CPeopleModeDocument;
class QWidget;

// The name goes to faces that have none, and to those for which somebody was only suggested. Somebody of that name is
// found or added; faces that look alike are suggested for the person.
void NameFaces(QWidget* owner, CPeopleModeDocument& document, const FaceListItems& items, const QString& name);
// Faces of one person are somebody else's.
void MoveFaces(QWidget* owner, CPeopleModeDocument& document, const FaceListItems& items, const QString& name);
void UnnameFaces(QWidget* owner, CPeopleModeDocument& document, const FaceListItems& items);
void DeleteFaces(QWidget* owner, CPeopleModeDocument& document, const FaceListItems& items);

enum class SuggestionAnswer { Right, Wrong };
void AnswerSuggestions(
    QWidget* owner, CPeopleModeDocument& document, const FaceListItems& items, SuggestionAnswer answer);

// Says so when somebody else has that name.
void RenamePerson(QWidget* owner, CPeopleModeDocument& document, PersonID personID, const QString& name);
void DeletePersons(QWidget* owner, CPeopleModeDocument& document, const FaceListItems& persons);
void MergePeople(QWidget* owner, CPeopleModeDocument& document, const FaceListItems& persons); // asks for the name
void SetPersonPicture(QWidget* owner, CPeopleModeDocument& document, PersonID personID, const ListedFace& face);

// Without a window, on any thread. Those that look like a face that has got its name are suggested for the person, but
// for the ones in `except`, and those that suit another person better.
void SuggestSimilarFaces(
    CCatalogPeople& people, CDatabaseAccess& database, int64_t descriptorID, PersonID personID, const CDBIDSet& except);
