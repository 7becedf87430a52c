// How a condition compares a field with its values (CDBQueryPhraseRec). Catalogs and saved searches store the numbers.
#pragma once

enum class typQueryPhraseOper : int {
    Equal = 1,
    NotEqual = 2,
    Less = 3,
    AtMost = 4,
    Greater = 5,
    AtLeast = 6,
    Between = 7, // both ends belong to it
    AnyOf = 8,   // of a list, or of the words of a text
    AllOf = 9,
    Contains = 10,
    BeginsWith = 11, // like all comparisons of texts, in any letter case
    InLast = 13,     // as long as from the first date to the second, ending now
};
