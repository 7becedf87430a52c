// CSearchProperty: one rule of a search: a metadata field, how it is compared, and with what.
//
// Searches, saved searches and smart collections are made of them. A value: copy it freely.
#pragma once

#include "Common/Catalog/Records/CDBQueryPhraseRec.h"
#include "Common/Catalog/Records/QueryPhraseOper.h"
#include "Common/Metadata/Fields.h"

#include <array>
#include <optional>
#include <vector>

class CMetadataHandler;

class CSearchProperty {
public:
    enum class Kind { None, Integer, Double, YesNo, Date, Text, List, Rational };
    [[nodiscard]] static Kind KindOf(METADATA_TAG field); // None: such fields aren't searched

    explicit CSearchProperty(METADATA_TAG field);

    [[nodiscard]] METADATA_TAG GetField() const { return m_field; }
    [[nodiscard]] Kind GetKind() const { return m_kind; }
    [[nodiscard]] QString GetDisplayName() const;
    [[nodiscard]] std::vector<typQueryPhraseOper> GetOperators() const;
    [[nodiscard]] QString GetOperatorText(typQueryPhraseOper oper) const;
    [[nodiscard]] QString Describe(const QString& chosenText = {}) const; // "Rating is at least 3"

    typQueryPhraseOper oper;
    // The values of the rule's kind; the second ones count with Between.
    std::array<double, 2> numbers{};
    std::array<Rational, 2> rationals{};
    std::array<orv::FileTime, 2> dates; // as the calendar and the clock show them, without a time zone
    QString text;
    std::vector<int64_t> chosen; // items of the field's list
    QStringList unknown;         // those that only other catalogs have; -1 stands for each among the chosen
    bool yes = true;

    [[nodiscard]] bool HasValue() const;
    [[nodiscard]] bool CanBeAsked() const; // also "is" and "is not" with an empty text
    [[nodiscard]] int GetDays() const;     // from the first date to the second
    void SetDays(int days);                // the last of them is today
    void Normalize();                      // the second value is never below the first

    // Nothing when the catalog doesn't have the field or a value can't be used.
    [[nodiscard]] std::optional<CDBQueryPhraseRec> BuildPhrase(const CMetadataHandler& fields) const;
    // And back. Nothing for a field or an operator that rules don't know.
    [[nodiscard]] static std::optional<CSearchProperty> FromPhrase(
        const CDBQueryPhraseRec& phrase, const CMetadataHandler& fields);

    bool operator==(const CSearchProperty& other) const;

private:
    METADATA_TAG m_field;
    Kind m_kind;
};

// "1/250", "-2/3", "2.8". Anything else has the denominator 0, and that has no text.
[[nodiscard]] Rational FractionFromText(const QString& text);
[[nodiscard]] QString FractionToText(const Rational& value);

// At blanks, commas and semicolons; what stands in double quotes stays together.
[[nodiscard]] QStringList SplitIntoWords(const QString& text);
