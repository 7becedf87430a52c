// Names of files that are made from a template, such as "Lake ### <Image:Caption>".
//
// A run of # becomes the number, with at least as many digits; * the old name without its extension; \ takes the next
// character as it is. Placeholders become what the file's metadata says, with a "-" for what a name can't hold.
#pragma once

#include "Common/Catalog/Folders/FieldPlaceholders.h"

enum class Numbering { Numbers, Letters };

// A is 0, B 1, BA 26; with more letters than it needs, A's stand before it.
[[nodiscard]] QString NumberToLetters(int64_t number, int width = 1);
[[nodiscard]] int64_t LettersToNumber(QStringView letters);

// The parts of "Day 1.5.jpg" are "Day 1.5" and "jpg". A name without a dot has no extension.
struct NameParts {
    explicit NameParts(const QString& name);
    [[nodiscard]] QString Join() const { return hasExtension ? base + u'.' + extension : base; }

    QString base, extension;
    bool hasExtension; // "photo." has an empty one
};

// For values that come into a name.
[[nodiscard]] QString ReplaceBadNameCharacters(QString text);

// What stands before the extension. Without an entry, placeholders stay as they are written.
[[nodiscard]] QString ExpandNamePattern(QStringView pattern, const QString& oldBase, int number, Numbering numbering,
    const IDirEntry* entry, const PlaceholderStyle& style = {});
[[nodiscard]] QString ExpandIntoName(const QString& text, const IDirEntry* entry, const PlaceholderStyle& style = {});

struct NameTemplate {
    enum class LetterCase { Unchanged, LowerName, LowerExtension, Lower, UpperName, UpperExtension, Upper };

    QString pattern = QStringLiteral("*");
    Numbering numbering = Numbering::Numbers;
    LetterCase letterCase = LetterCase::Unchanged;
    QString find = {}, replacement = {}; // in the name without its extension
    bool matchCase = false;
};

// The name of a new file that is made from `source`. It always has the extension; one that the pattern itself ends with
// isn't added a second time. Never empty, and never one that leads to another folder.
[[nodiscard]] QString ExpandNameTemplate(const NameTemplate& name, const QString& source, const QString& extension,
    int number, const IDirEntry* entry, const PlaceholderStyle& style = {});
