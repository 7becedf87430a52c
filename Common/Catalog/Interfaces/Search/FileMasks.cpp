#include "Common/Catalog/Interfaces/Search/FileMasks.h"

std::vector<QString> SplitFileMasks(const QString& masks)
{
    const auto isSeparator = [](QChar c) { return c == u' ' || c == u';'; };
    std::vector<QString> patterns;
    for (qsizetype start = 0; start < masks.size();) {
        const qsizetype closing = masks[start] == u'"' ? masks.indexOf(u'"', start + 1) : -1;
        if (isSeparator(masks[start]) || (masks[start] == u'"' && closing <= start + 1)) {
            ++start; // also a quote that is never closed
            continue;
        }
        const bool quoted = closing > 0;
        qsizetype end = quoted ? closing : start;
        while (!quoted && end < masks.size() && !isSeparator(masks[end]))
            ++end;
        const qsizetype first = start + quoted;
        const QString mask = masks.mid(first, end - first).toLower();
        patterns.push_back(mask.contains(u'*') ? mask : u'*' + mask + u'*');
        // Some systems write letters and their accents apart.
        const QString typed = patterns.back();
        for (const auto form : {QString::NormalizationForm_C, QString::NormalizationForm_D})
            if (const QString other = typed.normalized(form); other != typed)
                patterns.push_back(other);
        start = end + 1;
    }
    return patterns;
}

QString GetFixedPiece(const QString& pattern)
{
    // Small letters don't tell which capital they were: ß may be ẞ, and i with a dot of its own İ.
    static constexpr QStringView s_wildcards = u"*?[]\\ß";
    if (pattern.contains(u"i\u0307") || pattern.contains(u'[')
        || pattern.contains(u'\\')) // what stands in brackets is no piece of the name
        return {};
    QString longest, piece;
    for (const QChar c : pattern + u'*') {
        if (!s_wildcards.contains(c)) {
            piece += c;
            continue;
        }
        if (piece.size() > longest.size())
            longest = piece;
        piece.clear();
    }
    return longest;
}
