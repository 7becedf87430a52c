// The payload of a transfer's request or answer: a document, and the bytes of a block where it has some.
#pragma once

#include <QByteArray>
#include <QString>

#include <optional>

struct TransferPayload {
    QString text;
    QByteArray bytes;

    // With a first line that says how long both are; it is empty when there are no bytes.
    [[nodiscard]] QByteArray Serialize() const;
    // Of an answer: the line has to be there. None when less came than it says.
    [[nodiscard]] static std::optional<TransferPayload> Parse(const QByteArray& payload);
};
