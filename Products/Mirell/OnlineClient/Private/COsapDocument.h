// COsapDocument: an answer of the online storage, read strictly: a document that isn't whole is none.
#pragma once

#include <QString>

#include <optional>
#include <vector>

struct OsapElement {
    QString name, text;
    std::vector<OsapElement> children;

    // For numbers; what is none reads as 0.
    [[nodiscard]] int64_t ToNumber() const;
    // Base64 of UTF-8, with the five references; empty when it is none.
    [[nodiscard]] QString ToDecodedText() const;
    [[nodiscard]] QByteArray ToBytes() const;
};

// Finds children by name, each behind the last one that was found: the service keeps an order.
class COsapCursor {
public:
    explicit COsapCursor(const OsapElement& parent)
        : m_parent(parent)
    {
    }
    const OsapElement* Find(QStringView name);
    const OsapElement& Get(QStringView name); // an empty one when there is none

private:
    const OsapElement& m_parent;
    size_t m_next = 0;
};

// The results of an answer to this operation.
[[nodiscard]] std::optional<OsapElement> ReadOsapResults(const QString& document, int operation);
