// The conditions of a search as filters of the table engine.
//
// A phrase says "field, operator, value"; what an operator means depends on the kind of the field.
#pragma once

#include "Common/Catalog/Records/CDBQueryPhraseRec.h"
#include "Common/Catalog/Records/CDBSearchCriteria.h"
#include "Common/Catalog/Records/FieldRecords.h"

#include <string>

// The column of a field that phrases may name instead of giving its id: "NAME", "FolderID" ... Null: no such name.
const CDBFieldSetFieldRec* FindNamedField(const std::string& name);

// `column` may have a table's name and an arrow before it. BadPhrase when the kind has no such operator, or the value
// doesn't suit it.
CatalogResult MakePhraseFilter(
    const CDBQueryPhraseRec& phrase, FieldKind kind, int32_t size, const std::string& column, std::string& filter);

// The items of a phrase on a field with several values: any of them, or all.
struct CItemPhrase {
    CDBIDVector itemIDs;
    bool every = false;
};
CatalogResult ReadItemPhrase(const CDBQueryPhraseRec& phrase, CItemPhrase& items);

void AppendCondition(std::string& filter, const std::string& condition, const char* connective = " .AND. ");
