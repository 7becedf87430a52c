// Settings as a JSON object, as presets keep them. Each field is named once, for writing and for reading:
//
//     template<class Self, class Visitor>
//     static void VisitFields(Self& self, Visitor& visit)
//     {
//         visit("FixedValue", self.fixedValue);
//         visit("NumberingStyle", self.numbering, s_numberingNames);          // an enum: in the order of its values
//     }
#pragma once

#include <QJsonObject>
#include <QString>

#include <array>
#include <concepts>

namespace orv {

class JsonFieldWriter {
public:
    template<class Value>
    void operator()(const char* key, const Value& value)
    {
        object[QLatin1StringView(key)] = value;
    }
    template<class Enum, size_t Count>
    void operator()(const char* key, const Enum& value, const std::array<const char*, Count>& names)
    {
        object[QLatin1StringView(key)] = QLatin1StringView(names.at(size_t(value)));
    }

    QJsonObject object;
};

// Reads no further than to the first value that is missing or of another sort.
class JsonFieldReader {
public:
    explicit JsonFieldReader(const QJsonObject& object)
        : m_object(object)
    {
    }
    void operator()(const char* key, QString& text) { Read(key, &QJsonValue::isString, text, &ToString); }
    void operator()(const char* key, bool& flag) { Read(key, &QJsonValue::isBool, flag, &ToBool); }
    void operator()(const char* key, double& number) { Read(key, &QJsonValue::isDouble, number, &ToDouble); }
    void operator()(const char* key, int& number)
    {
        double read = 0;
        (*this)(key, read);
        if (isGood && (isGood = read >= INT32_MIN && read <= INT32_MAX && read == int(read)))
            number = int(read);
    }
    template<class Enum, size_t Count>
    void operator()(const char* key, Enum& value, const std::array<const char*, Count>& names)
    {
        QString name;
        (*this)(key, name);
        const auto found
            = std::ranges::find_if(names, [&](const char* each) { return name == QLatin1StringView(each); });
        if (isGood && (isGood = found != names.end()))
            value = Enum(found - names.begin());
    }

    bool isGood = true;

private:
    static QString ToString(const QJsonValue& value) { return value.toString(); }
    static bool ToBool(const QJsonValue& value) { return value.toBool(); }
    static double ToDouble(const QJsonValue& value) { return value.toDouble(); }

    template<class Value>
    void Read(const char* key, bool (QJsonValue::*fits)() const, Value& value, Value (*convert)(const QJsonValue&))
    {
        const QJsonValue stored = m_object.value(QLatin1StringView(key));
        if (isGood && (isGood = (stored.*fits)()))
            value = convert(stored);
    }

    const QJsonObject& m_object;
};

template<class Settings>
[[nodiscard]] QJsonObject WriteJsonFields(const Settings& settings)
{
    JsonFieldWriter writer;
    Settings::VisitFields(settings, writer);
    return writer.object;
}

// A failure changes nothing.
template<class Settings>
[[nodiscard]] bool ReadJsonFields(const QJsonObject& object, Settings& settings)
{
    JsonFieldReader reader(object);
    Settings read = settings;
    Settings::VisitFields(read, reader);
    if (reader.isGood)
        settings = std::move(read);
    return reader.isGood;
}

} // namespace orv
