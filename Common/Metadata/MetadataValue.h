// MetadataValue: one typed value of one metadata field, with its text for people.
//
// A setter answers false when the field is of another kind; the value is then unset. A getter answers false, and
// writes nothing, when the value is unset or of another kind.
#pragma once

#include "Common/Metadata/CMetadataFieldDefn.h"

#include <QByteArray>
#include <QStringList>

#include <variant>

class CDataManager;

// That an asset has a keyword, category or collection; the status tells whether all of several assets have it.
struct KeywordAssignment {
    int64_t id = 0;
    int64_t status = 0;

    bool operator==(const KeywordAssignment&) const = default;
};

// Turns the ids of the keyword, category and collection fields into names. The catalog sets it at start.
class IMetadataNames {
public:
    virtual ~IMetadataNames() = default;
    virtual QString KeywordName(CDataManager* dataManager, int64_t id) = 0;
    virtual QString KeywordPath(CDataManager* dataManager, int64_t id)
    {
        return KeywordName(dataManager, id);
    }                                                                        // "Animals|Cats"
    virtual QString CategoryPath(CDataManager* dataManager, int64_t id) = 0; // "top:sub", see JoinPath
    virtual QString CollectionPath(CDataManager* dataManager, int64_t id) = 0;

    static void Set(IMetadataNames* names);

    // Names joined by ":"; a backslash stands before a backslash, colon or comma of a name.
    static QString JoinPath(const QStringList& names);
    static QStringList SplitPath(QStringView path);
    static QStringList SplitPaths(QStringView paths); // "top:sub,top2"
};

class MetadataValue {
public:
    using Items = std::vector<CDBLookupListItemRec>;
    using Assignments = std::vector<KeywordAssignment>;

    MetadataValue() = default;
    // Any setter's argument: MetadataValue(definition, 5), MetadataValue(definition, u"Lake"_s)
    MetadataValue(const CMetadataFieldDefn* definition, int value) { SetInteger(definition, value); }
    MetadataValue(const CMetadataFieldDefn* definition, double value) { SetReal(definition, value); }
    MetadataValue(const CMetadataFieldDefn* definition, const QString& text) { SetString(definition, text); }
    MetadataValue(const CMetadataFieldDefn* definition, orv::FileTime time) { SetFileTime(definition, time); }
    MetadataValue(const CMetadataFieldDefn* definition, Rational value) { SetRational(definition, value); }
    MetadataValue(const CMetadataFieldDefn* definition, const QByteArray& bytes) { SetBinary(definition, bytes); }
    MetadataValue(const CMetadataFieldDefn* definition, const Items& items) { SetList(definition, items); }

    void Assign(const MetadataValue& other) { *this = other; }
    [[nodiscard]] bool Equals(const MetadataValue& other) const; // same field and same data

    [[nodiscard]] METADATA_TAG GetTag() const { return m_tag; } // -1: no field
    [[nodiscard]] FieldKind GetType() const { return m_kind; }
    [[nodiscard]] bool IsSet() const { return m_isSet; }

    bool SetInteger(const CMetadataFieldDefn* definition, int value); // numbers and flags
    bool SetReal(const CMetadataFieldDefn* definition, double value);
    bool SetString(const CMetadataFieldDefn* definition, const QString& text);
    bool SetFileTime(const CMetadataFieldDefn* definition, orv::FileTime time);
    bool SetRational(const CMetadataFieldDefn* definition, Rational value);
    bool SetBinary(const CMetadataFieldDefn* definition, const QByteArray& bytes);
    bool SetLookupItem(const CMetadataFieldDefn* definition, int64_t id); // 0: no item
    bool SetLookupValue(const CMetadataFieldDefn* definition, const QString& value);
    bool SetList(const CMetadataFieldDefn* definition, const Items& items); // also texts without ids
    bool SetStrings(const CMetadataFieldDefn* definition, const QStringList& texts);
    // Keywords, categories and collections.
    bool SetKeywordList(const CMetadataFieldDefn* definition, Assignments assignments, CDataManager* dataManager);
    // Reads the text by the field's kind: numbers, "5/2", "2024-01-31T13:05:09", the key of a list item.
    bool SetFromText(const CMetadataFieldDefn* definition, const QString& text);
    void SetEmpty(const CMetadataFieldDefn* definition); // set, and without data: clears the field when stored

    bool GetInteger(int& value) const;
    bool GetDouble(double& value) const; // also of integers and rationals
    bool GetFileTime(orv::FileTime& time) const;
    bool GetRational(Rational& value) const;
    bool GetText(QString& text) const; // of text fields; of lists the texts joined by ", "
    bool GetBinary(QByteArray& bytes) const;
    bool GetList(Items& items) const;               // empties the list when there is none
    bool GetStrings(QStringList& texts) const;      // a list's texts, a text alone, or the names of assigned items
    bool GetKeywordPaths(QStringList& paths) const; // with their parents, as files keep them
    bool GetKeywordRecords(const Assignments*& assignments) const; // valid as long as this value
    [[nodiscard]] CDataManager* GetDataManager() const;

    // False when there is nothing to show.
    bool FormatForDisplay(QString& text) const;

private:
    struct Assigned {
        Assignments list;
        CDataManager* dataManager = nullptr;
    };
    using Data
        = std::variant<std::monostate, int, double, QString, orv::FileTime, Rational, QByteArray, Items, Assigned>;

    bool Set(const CMetadataFieldDefn* definition, bool fits, Data data);
    [[nodiscard]] QStringList AssignedNames(const Assigned& assigned) const;

    METADATA_TAG m_tag = -1;
    FieldKind m_kind = FieldKind::Integer;
    bool m_isSet = false;
    Data m_data;
};

// The display rules of single kinds, for texts that are made without a value.
[[nodiscard]] QString FormatRational(METADATA_TAG tag, Rational value);
[[nodiscard]] QString FormatInteger(METADATA_TAG tag, int value);

// "2024:01:31 13:05:09" and ISO 8601 with any number of its parts; the time zone is left out, as cameras leave it.
[[nodiscard]] orv::FileTime ParseMetadataDate(QStringView text);
[[nodiscard]] QString FormatIsoDate(orv::FileTime time); // "2024-01-31T13:05:09.000", empty for none
