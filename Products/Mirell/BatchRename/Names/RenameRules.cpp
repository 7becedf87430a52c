#include "Products/Mirell/BatchRename/Names/RenameRules.h"

using Params = CBatchFileRenameParams;

namespace {

constexpr char16_t IdeographicSpace = u'\u3000';

bool IsSpace(QChar c)
{
    return c == u' ' || c == IdeographicSpace;
}

Qt::CaseSensitivity CaseOf(bool caseSensitive)
{
    return caseSensitive ? Qt::CaseSensitive : Qt::CaseInsensitive;
}

// Positions count characters: one of two units is one.
qsizetype SkipCharacters(const QString& text, qsizetype from, int count)
{
    for (; count > 0 && from < text.size(); --count)
        from += text[from].isHighSurrogate() && from + 1 < text.size() ? 2 : 1;
    return from;
}

QString Reversed(const QString& text)
{
    QString reversed;
    for (qsizetype i = 0; i < text.size();) {
        const qsizetype next = SkipCharacters(text, i, 1);
        reversed.prepend(text.sliced(i, next - i));
        i = next;
    }
    return reversed;
}

QString ChangeCase(const QString& text, Params::CaseChangeType type)
{
    switch (type) {
    case Params::CaseChangeType::NoChange:
        return text;
    case Params::CaseChangeType::AllLower:
        return text.toLower();
    case Params::CaseChangeType::AllUpper:
        return text.toUpper();
    case Params::CaseChangeType::TitleCase:
        break;
    }
    QString title = text.toLower();
    for (qsizetype i = 0; i < title.size(); ++i)
        if (i == 0 || (i > 1 && title[i - 1] == u' '))
            title[i] = title[i].toUpper();
    return title;
}

// A rule works on `text`: the name without its extension, unless it wants all of it.
struct Rules {
    const FileToName& file;
    const PlaceholderStyle& style;
    NameParts& name;
    QString text;

    void operator()(const Params::TemplateRule& rule)
    {
        const int64_t start
            = rule.numberingStartAt == Params::NumberingStart::AutoDetect ? file.detectedStart : rule.fixedValue;
        const int number = int(std::min<int64_t>(start + file.number, std::numeric_limits<int>::max()));
        text = ExpandNamePattern(rule.pattern, text, number, rule.numberingStyle, file.entry, style);
    }
    void operator()(const Params::CaseChangeRule& rule)
    {
        text = ChangeCase(text, rule.name);
        if (rule.extension != Params::CaseChangeType::TitleCase)
            name.extension = ChangeCase(name.extension, rule.extension);
        name.hasExtension = !name.extension.isEmpty(); // "photo." loses its dot
    }
    void operator()(const Params::RemoveRule& rule)
    {
        const auto turn = [&](const QString& each) { return rule.reverse ? Reversed(each) : each; };
        QString own = turn(text);
        const QString startMark = turn(rule.startDelimiter), endMark = turn(rule.endDelimiter);

        qsizetype start = SkipCharacters(own, 0, rule.removeFromPosition - 1);
        if (rule.start == Params::RemoveStart::StartDelimiter) {
            start = startMark.isEmpty() ? -1 : own.indexOf(startMark, 0, CaseOf(rule.caseSensitive));
            if (start >= 0 && !rule.removeDelimiters)
                start += startMark.size();
        } else if (rule.removeFromPosition < 1) {
            start = -1;
        }
        if (start < 0 || start >= own.size())
            return;

        qsizetype end = own.size();
        if (rule.end == Params::RemoveEnd::Count) {
            end = SkipCharacters(own, start, rule.numberToRemove);
        } else if (rule.end == Params::RemoveEnd::EndDelimiter) {
            end = endMark.isEmpty() ? -1
                                    : own.indexOf(endMark, start + rule.removeDelimiters, CaseOf(rule.caseSensitive));
            if (end < 0)
                return;
            if (rule.removeDelimiters)
                end += endMark.size();
        }
        text = turn(own.remove(start, std::max<qsizetype>(end - start, 0)));
    }
    void operator()(const Params::SearchReplaceRule& rule)
    {
        if (!rule.searchFor.isEmpty())
            text.replace(
                rule.searchFor, ExpandIntoName(rule.replaceWith, file.entry, style), CaseOf(rule.caseSensitive));
    }
    void operator()(const Params::AddRule& rule)
    {
        using Location = Params::AddLocation;
        const bool turned = rule.reverse && rule.location != Location::Prefix && rule.location != Location::Suffix;
        const auto turn = [&](const QString& each) { return turned ? Reversed(each) : each; };
        QString own = turn(text);
        const QString added = turn(ExpandIntoName(rule.stringToAdd, file.entry, style));

        qsizetype place = 0;
        if (rule.location == Location::Suffix) {
            place = own.size();
        } else if (rule.location == Location::Index) {
            if (rule.addIndex < 1)
                return;
            place = SkipCharacters(own, 0, rule.addIndex - 1);
        } else if (rule.location != Location::Prefix) {
            const bool isAfter = rule.location == Location::AfterText;
            const QString anchor = turn(isAfter ? rule.addAfterText : rule.addBeforeText);
            place = anchor.isEmpty() ? -1 : own.indexOf(anchor, 0, CaseOf(rule.caseSensitive));
            if (place < 0)
                return;
            if (isAfter)
                place += anchor.size();
        }
        if (rule.overwriteExistingName)
            own.remove(place, added.size());
        text = turn(own.insert(place, added));
    }
    void operator()(const Params::StripSpacesRule& rule)
    {
        using Type = Params::StripSpacesType;
        if (rule.type == Type::TrimTrailing) {
            text = text.trimmed();
            return;
        }
        const QString replacement = ReplaceBadNameCharacters(rule.replaceWith);
        QString kept;
        for (qsizetype i = 0; i < text.size(); ++i)
            if (!IsSpace(text[i]) || (rule.type == Type::RemoveConsecutive && (i == 0 || !IsSpace(text[i - 1]))))
                kept += text[i];
            else if (rule.type == Type::ReplaceWith)
                kept += replacement;
        text = kept;
    }
};

bool WantsExtension(const Params::Settings& settings)
{
    return std::visit(
        [](const auto& rule) {
            if constexpr (requires { rule.includeExtension; })
                return rule.includeExtension;
            else
                return false;
        },
        settings);
}

} // namespace

QString ApplyRules(const Params& params, const FileToName& file, const PlaceholderStyle& style)
{
    QString name = file.name;
    for (const Params::RenameRule& rule : params.rules) {
        const auto* const pattern = std::get_if<Params::TemplateRule>(&rule.settings);
        if (!rule.isEnabled || (pattern && pattern->pattern.isEmpty()))
            continue;
        NameParts parts(file.isFolder ? QString() : name);
        const bool isWhole = file.isFolder || WantsExtension(rule.settings);
        Rules rules{file, style, parts, isWhole ? name : parts.base};
        std::visit(rules, rule.settings);
        parts.base = rules.text;
        name = isWhole ? rules.text : parts.Join();
    }
    return name;
}

DetectedTemplate DetectTemplate(const QString& name, bool isFolder)
{
    QString base = isFolder ? name : NameParts(name).base;
    if (base.isEmpty()) // ".jpg"
        base = name;
    const auto isDigit = [](QChar c) { return c >= u'0' && c <= u'9'; };
    qsizetype end = base.size();
    while (end > 0 && !isDigit(base[end - 1]))
        --end;
    constexpr qsizetype MostDigits = 9; // that can be counted; those before them stay, as in "20271231123456"
    qsizetype start = end;
    while (start > 0 && end - start < MostDigits && isDigit(base[start - 1]))
        --start;

    // What a template would read as something else stands for itself.
    const auto literal = [](QString text) {
        for (const QChar special : QStringView(uR"(\#*)"))
            text.replace(special, u'\\' + QString(special));
        return text;
    };
    if (start == end)
        return {literal(base) + QStringLiteral("###")};
    return {literal(base.left(start)) + QString(end - start, u'#') + literal(base.sliced(end)),
        base.sliced(start, end - start).toInt()};
}
