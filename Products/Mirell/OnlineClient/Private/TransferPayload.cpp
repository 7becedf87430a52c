#include "Products/Mirell/OnlineClient/Private/TransferPayload.h"

QByteArray TransferPayload::Serialize() const
{
    const QByteArray document = text.toUtf8();
    QByteArray payload;
    payload.reserve(document.size() + bytes.size() + 64);
    if (!bytes.isEmpty())
        payload += "doff=" + QByteArray::number(document.size()) + "&dl=" + QByteArray::number(bytes.size());
    return payload + "\r\n" + document + bytes;
}

std::optional<TransferPayload> TransferPayload::Parse(const QByteArray& payload)
{
    const qsizetype end = payload.indexOf('\n');
    if (end < 0)
        return {};
    qsizetype documentSize = 0, bytesSize = 0;
    for (const QByteArray& part : payload.first(end).trimmed().split('&')) {
        const qsizetype equals = part.indexOf('=');
        const QByteArray key = part.first(std::max<qsizetype>(equals, 0)).toLower();
        if (key == "doff")
            documentSize = part.sliced(equals + 1).toLongLong();
        else if (key == "dl")
            bytesSize = part.sliced(equals + 1).toLongLong();
    }
    const qsizetype rest = payload.size() - end - 1; // with up to seven zeros of the cipher
    if (documentSize <= 0 || bytesSize < 0 || documentSize > rest || bytesSize > rest - documentSize)
        return {};
    return TransferPayload{
        QString::fromUtf8(payload.sliced(end + 1, documentSize)), payload.sliced(end + 1 + documentSize, bytesSize)};
}
