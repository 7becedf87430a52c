#include "tray/MobileSync/Protocol/JsonMembers.h"

#include <cmath>
#include <limits>

std::optional<QString> ReadJsonString(const QJsonObject& json, const QString& name)
{
    const QJsonValue value = json.value(name);
    return value.isString() ? std::optional(value.toString()) : std::nullopt;
}

std::optional<uint32_t> ToUInt32(const QJsonValue& value)
{
    const double number = value.toDouble(-1);
    if (number < 0 || number > std::numeric_limits<uint32_t>::max() || number != std::floor(number))
        return {};
    return static_cast<uint32_t>(number);
}

uint32_t ReadJsonUInt32(const QJsonObject& json, const QString& name)
{
    return ToUInt32(json.value(name)).value_or(0);
}

std::optional<uint64_t> ReadJsonUInt64String(const QJsonObject& json, const QString& name)
{
    const std::optional<QString> text = ReadJsonString(json, name);
    const uint64_t number = text ? ReadDecimal(text->toUtf8()) : 0;
    if (!text || number == std::numeric_limits<uint64_t>::max() || (number == 0 && *text != u'0'))
        return {};
    return number;
}

uint64_t ReadDecimal(QByteArrayView text)
{
    constexpr uint64_t most = std::numeric_limits<uint64_t>::max();
    uint64_t number = 0;
    qsizetype at = 0;
    while (at < text.size() && (text[at] == ' ' || text[at] == '\t'))
        ++at;
    for (; at < text.size() && text[at] >= '0' && text[at] <= '9'; ++at) {
        const auto digit = static_cast<uint64_t>(text[at] - '0');
        if (number > (most - digit) / 10)
            return most;
        number = number * 10 + digit;
    }
    return number;
}
