// Keeps the file types of a catalog in step with the formats that the program reads.
#pragma once

#include <QString>

class CDatabaseAccess;
class CMetadataHandler;
struct CDBQueryPhraseRec;

// Every format gets a file type and an item in the list of image types. Files of a type that was made before their
// format was known, or that stood for several formats, get that of their own.
void UpdateFileTypes(CDatabaseAccess& database, CMetadataHandler& fields);

// The list of image types also has one item for all camera files and one for all films: their keys. A rule with one of
// them asks for all formats that it stands for, once it is expanded.
inline constexpr QLatin1StringView AllCameraFormats("RAW"), AllFilmFormats("Film");
void ExpandImageTypes(CDBQueryPhraseRec& rule, const CMetadataHandler& fields);
