// Texts with placeholders of metadata fields, such as "<Image:Caption>": their names as people read them.
#pragma once

#include "Common/Metadata/Fields.h"

#include <QString>
#include <QStringList>

#include <optional>
#include <vector>

class IDirEntry;
class QDateTime;
namespace orv {
class CBrowserOptions;
}

[[nodiscard]] QString GetFieldPlaceholder(METADATA_TAG field);
[[nodiscard]] QString GetFieldPlaceholders(const std::vector<METADATA_TAG>& fields); // one behind the other

struct WrittenDateFormat {
    QString date, time; // "yyyy/MM/dd", "HH:mm:ss"; either may be empty
};
[[nodiscard]] QString WriteDate(const QDateTime& date, const WrittenDateFormat& format);

// How values are written. Dates have the person's format for written texts, if there is one; the rest is as people see
// it everywhere else.
struct PlaceholderStyle {
    PlaceholderStyle();
    explicit PlaceholderStyle(const orv::CBrowserOptions& options); // of one window

    std::optional<WrittenDateFormat> dates;

    // With what stands above them: "Cats, Animals"; "Lake<Europe". Else the name alone.
    bool keywordPaths = false, categoryPaths = false, collectionPaths = false;

    std::optional<uint32_t> counter; // "<007>" becomes the number that is 7 more, in three digits; none: it stays

    bool hasFieldNames = false; // "Caption:Lake"
    QString separator;          // behind every piece of the text and every value
};

// With the values of the entry; what names no field stays as it is written. May read the file.
[[nodiscard]] QString ExpandFieldPlaceholders(
    const QString& text, const IDirEntry& entry, const PlaceholderStyle& style = {});

// Every "*" becomes the value of the field, "\*" a star; then the placeholders of the text, not those of the value.
[[nodiscard]] QString ExpandFieldValue(
    const QString& text, METADATA_TAG field, const IDirEntry& entry, const PlaceholderStyle& style = {});

// Takes the placeholders of known fields out of the text.
[[nodiscard]] QStringList TakeFieldPlaceholders(QString& text, const QString& separator = {});

// For those who walk through a text themselves: the placeholder that begins here. Empty when there is none.
struct FieldPlaceholder {
    METADATA_TAG field = -1;
    qsizetype length = 0;
};
[[nodiscard]] std::optional<FieldPlaceholder> ReadFieldPlaceholder(QStringView text);
[[nodiscard]] QString GetPlaceholderValue(
    METADATA_TAG field, const IDirEntry& entry, const PlaceholderStyle& style = {}); // empty when it has none
