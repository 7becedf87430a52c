#include "Common/Catalog/Folders/NameTemplate.h"

QString NumberToLetters(int64_t number, int width)
{
    QString letters;
    for (; number > 0; number /= 26)
        letters.prepend(QChar(char16_t(u'A' + number % 26)));
    return letters.rightJustified(std::max(width, 1), u'A');
}

int64_t LettersToNumber(QStringView letters)
{
    int64_t number = 0;
    for (const QChar letter : letters)
        number = number * 26 + (letter.unicode() - u'A');
    return number;
}

NameParts::NameParts(const QString& name)
{
    const qsizetype dot = name.lastIndexOf(u'.');
    base = name.left(dot);
    hasExtension = dot >= 0;
    if (hasExtension)
        extension = name.sliced(dot + 1);
}

QString ReplaceBadNameCharacters(QString text)
{
    for (QChar& c : text) // all that some disk or system refuses: photos travel
        if (c < u' ' || QStringView(uR"(\/:*?"<>|)").contains(c))
            c = u'-';
    return text;
}

// "<007>" is written without its brackets, which few disks take.
static QStringView ReadNumber(QStringView pattern)
{
    const qsizetype end = pattern[0] == u'<' ? pattern.indexOf(u'>') : -1;
    const QStringView number = pattern.sliced(1).left(std::max<qsizetype>(end - 1, 0));
    return std::ranges::all_of(number, [](QChar c) { return c >= u'0' && c <= u'9'; }) ? number : QStringView();
}

QString ExpandNamePattern(QStringView pattern, const QString& oldBase, int number, Numbering numbering,
    const IDirEntry* entry, const PlaceholderStyle& style)
{
    QString name;
    bool lacksValue = false;
    while (!pattern.isEmpty()) {
        qsizetype taken = 1;
        if (pattern[0] == u'#') {
            while (taken < pattern.size() && pattern[taken] == u'#')
                ++taken;
            name += numbering == Numbering::Letters ? NumberToLetters(number, int(taken))
                                                    : QString::asprintf("%0*d", int(taken), number);
        } else if (pattern[0] == u'*') {
            name += oldBase;
        } else if (pattern[0] == u'\\') {
            name += pattern.sliced(1).left(1);
            taken = std::min<qsizetype>(2, pattern.size());
        } else if (const auto placeholder = entry ? ReadFieldPlaceholder(pattern) : std::nullopt) {
            const QString value = GetPlaceholderValue(placeholder->field, *entry, style);
            lacksValue |= value.isEmpty();
            name += ReplaceBadNameCharacters(value);
            taken = placeholder->length;
        } else if (const QStringView digits = ReadNumber(pattern); !digits.isEmpty()) {
            name += digits;
            taken = digits.size() + 2;
        } else {
            name += pattern[0];
        }
        pattern = pattern.sliced(taken);
    }
    return lacksValue ? name.trimmed() : name; // "<date> ##" of an undated picture is "01", not " 01"
}

QString ExpandIntoName(const QString& text, const IDirEntry* entry, const PlaceholderStyle& style)
{
    QString name;
    for (QStringView rest = text; !rest.isEmpty();) {
        const auto placeholder = entry ? ReadFieldPlaceholder(rest) : std::nullopt;
        name += placeholder ? ReplaceBadNameCharacters(GetPlaceholderValue(placeholder->field, *entry, style))
                            : QString(rest[0]);
        rest = rest.sliced(placeholder ? placeholder->length : 1);
    }
    return name;
}

QString ExpandNameTemplate(const NameTemplate& name, const QString& source, const QString& extension, int number,
    const IDirEntry* entry, const PlaceholderStyle& style)
{
    using Case = NameTemplate::LetterCase;
    NameParts made{QString()};
    made.extension = extension;
    made.hasExtension = !extension.isEmpty();
    made.base = ExpandNamePattern(name.pattern, NameParts(source).base, number, name.numbering, entry, style);
    if (!name.find.isEmpty())
        made.base.replace(name.find, name.replacement, name.matchCase ? Qt::CaseSensitive : Qt::CaseInsensitive);
    made.base = made.base.replace(u'/', u'-').trimmed();
    if (!extension.isEmpty() && made.base.endsWith(u'.' + extension, Qt::CaseInsensitive))
        made.base.chop(extension.size() + 1);
    if (made.base.isEmpty() || made.base == u"." || made.base == u"..") // such as a caption that there isn't
        made.base = NameParts(source).base;

    const Case letters = name.letterCase;
    if (letters == Case::LowerName || letters == Case::Lower)
        made.base = made.base.toLower();
    if (letters == Case::UpperName || letters == Case::Upper)
        made.base = made.base.toUpper();
    if (letters == Case::LowerExtension || letters == Case::Lower)
        made.extension = made.extension.toLower();
    if (letters == Case::UpperExtension || letters == Case::Upper)
        made.extension = made.extension.toUpper();
    return made.Join();
}
