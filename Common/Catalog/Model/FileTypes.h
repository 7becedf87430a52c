// Keeps the file types of a catalog in step with the formats that the program reads.
#pragma once

class CDatabaseAccess;
class CMetadataHandler;

// Every format gets a file type and an item in the list of image types. Types that were made for an extension before
// its format was known become part of it.
void UpdateFileTypes(CDatabaseAccess& database, CMetadataHandler& fields);
