// For those who test recognition: notes in the catalog who is on some pictures, and later holds what the program finds
// by itself against that.
//
// The notes are lists like "Anna c: 1 x: 0.1 y: 0.2 w: 0.1 h: 0.1, …" and stand in two text fields of each picture,
// whose own texts are lost.
#pragma once

#include "Common/Catalog/Folders/CDirRefTable.h"

class CFaceDataManager;
class CPersonDataManager;

bool WriteFaceNameSummaries(const CDirRefTable& entries, CPersonDataManager& people); // false: not all were stored
// Whether each face has the name that was noted. `apply` first names one face of each person, and recognition the rest;
// then only the names count that people had confirmed.
bool VerifyFaceNames(const CDirRefTable& entries, CFaceDataManager& faces, CPersonDataManager& people, bool apply);
