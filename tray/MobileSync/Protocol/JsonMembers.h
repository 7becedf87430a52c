// Reads the members of a phone's JSON as the protocol has them: counts are numbers, sizes are numbers in a text.
#pragma once

#include <QJsonObject>

#include <optional>

// Nothing when the member is missing or no text.
[[nodiscard]] std::optional<QString> ReadJsonString(const QJsonObject& json, const QString& name);
[[nodiscard]] std::optional<uint32_t> ToUInt32(const QJsonValue& value);             // whole and not negative
[[nodiscard]] uint32_t ReadJsonUInt32(const QJsonObject& json, const QString& name); // 0: missing, or no such number
[[nodiscard]] std::optional<uint64_t> ReadJsonUInt64String(const QJsonObject& json, const QString& name);

// Reads what stands at the beginning of the text, after blanks: 0 without a digit, the largest number when it is
// larger.
[[nodiscard]] uint64_t ReadDecimal(QByteArrayView text);
