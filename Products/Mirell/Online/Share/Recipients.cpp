#include "Products/Mirell/Online/Share/Recipients.h"

#include <QRegularExpression>

using namespace Qt::StringLiterals;

bool IsValidEmailAddress(const QString& address)
{
    // Atoms with single dots between them, then at least two labels, of which the last is no number.
    static const QRegularExpression s_form(
        uR"(\A[\w!#$%&'*+/=?^`{|}~-]+(?:\.[\w!#$%&'*+/=?^`{|}~-]+)*@[^\W_][\w~-]*(?:\.[\w~-]+)*\.(?:[\w~-]*[^\W\d_])\z)"_s,
        QRegularExpression::UseUnicodePropertiesOption);
    return s_form.match(address).hasMatch();
}

std::vector<Recipient> ReadRecipients(const QString& text)
{
    // A comma may stand inside a quoted name.
    static const QRegularExpression s_piece(uR"re((?:"[^"]*"|[^;,\n"])+)re"_s);
    static const QRegularExpression s_named(uR"re(\A\s*"?(.*?)"?\s*<\s*([^<>]*?)\s*>\s*\z)re"_s);
    std::vector<Recipient> recipients;
    for (auto pieces = s_piece.globalMatch(text); pieces.hasNext();) {
        const QString piece = pieces.next().captured().trimmed();
        const QRegularExpressionMatch named = s_named.match(piece);
        const QString address = named.hasMatch() ? named.captured(2) : piece;
        if (!address.isEmpty())
            recipients.push_back(
                {named.hasMatch() && !named.captured(1).isEmpty() ? named.captured(1) : address, address});
    }
    return recipients;
}
