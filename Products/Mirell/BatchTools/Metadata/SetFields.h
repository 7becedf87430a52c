// The fields that many files can be given at once, in the order in which they are written.
#pragma once

#include "Common/Metadata/Fields.h"

#include <QString>

struct SetField {
    enum class Kind {
        Text,
        Number,
        List, // of words, parted by commas
        Categories,
        Choice, // one of the field's values
        Date
    };
    enum class Page { Catalog, Exif, IptcContent, IptcKeywords, IptcCredit, IptcOther };

    const char* name; // under which settings and templates keep it
    METADATA_TAG tag;
    Kind kind;
    Page page;
    int maxLength = 0; // characters that the field takes; 0: any number

    [[nodiscard]] QString GetDisplayName() const;               // "IPTC : Headline"
    [[nodiscard]] bool TakesFrom(const FieldInfo& other) const; // whether it can have that field's value
};

[[nodiscard]] std::span<const SetField> GetSetFields();
