// Who gets a link to shared pictures.
#pragma once

#include <QString>

#include <vector>

struct Recipient {
    QString name; // or the address, when there is none
    QString address;

    bool operator==(const Recipient&) const = default;
};

[[nodiscard]] bool IsValidEmailAddress(const QString& address);

// What people type or paste: "ann@a.example; Ben Smith <ben@b.example>, …". A text without an address stays one.
[[nodiscard]] std::vector<Recipient> ReadRecipients(const QString& text);
