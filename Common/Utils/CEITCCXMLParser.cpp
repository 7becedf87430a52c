#include "Common/Utils/CEITCCXMLParser.h"

#include <algorithm>
#include <charconv>
#include <cmath>
#include <limits>

using namespace Qt::StringLiterals;
using orv::CXMLNode;

namespace {

template<typename T>
T ReadNumber(std::string_view text)
{
    while (!text.empty() && (text.front() == ' ' || text.front() == '+'))
        text.remove_prefix(1);
    std::conditional_t<std::is_integral_v<T>, int64_t, double> value = 0;
    std::from_chars(text.data(), text.data() + text.size(), value);
    if constexpr (std::is_unsigned_v<T>)
        return static_cast<T>(value);
    else if (!std::isfinite(static_cast<double>(value)))
        return 0;
    else
        return static_cast<T>(
            std::clamp<decltype(value)>(value, std::numeric_limits<T>::lowest(), std::numeric_limits<T>::max()));
}

template<typename T>
bool ReadValue(const QString* text, T& value)
{
    if (text)
        value = ReadNumber<T>(text->toStdString());
    return text != nullptr;
}

template<typename T>
bool ReadArray(const QString* text, std::vector<T>& values)
{
    if (!text)
        return false;
    const QByteArray bytes = text->toLatin1();
    std::string_view rest(bytes.data(), bytes.size());
    const int32_t count = ReadNumber<int32_t>(rest);
    if (count < 0 || count > bytes.size() / 2) // each takes a blank and a digit at least
        return false;
    std::vector<T> read(count);
    for (T& value : read) {
        const size_t next = rest.find_first_not_of(' ', rest.find(' '));
        if (next == std::string_view::npos)
            return false;
        rest.remove_prefix(next);
        value = ReadNumber<T>(rest);
    }
    values = std::move(read);
    return true;
}

template<typename T>
bool ReadArray(const QString* text, std::span<T> values)
{
    std::vector<T> read;
    if (!ReadArray(text, read) || read.size() > values.size())
        return false;
    std::ranges::copy(read, values.begin());
    return true;
}

template<typename T>
QString ArrayText(std::span<const T> values)
{
    std::string text = std::to_string(values.size()) + ' ';
    for (const T value : values) {
        char digits[32];
        if constexpr (std::is_integral_v<T>)
            text.append(digits, std::to_chars(digits, std::end(digits), value).ptr);
        else
            text.append(digits, std::to_chars(digits, std::end(digits), value, std::chars_format::general, 6).ptr);
        text += ' ';
    }
    return QString::fromLatin1(text);
}

} // namespace

void CEITCCXMLParser::NewCommand(const QString& name)
{
    Parse(u"<?xml version=\"1.0\"?><command><name /><parameters /></command>");
    GetCommand()->FindChild(u"name")->SetText(name);
}

CXMLNode* CEITCCXMLParser::GetCommand() const
{
    CXMLNode* top = GetRoot();
    return !top || top->Name() == u"command" ? top : top->FindChild(u"command");
}

QString CEITCCXMLParser::GetCommandName() const
{
    QString name;
    if (const CXMLNode* command = GetCommand())
        command->GetChildText(u"name", name);
    return name;
}

CXMLNode* CEITCCXMLParser::GetParameters() const
{
    const CXMLNode* command = GetCommand();
    return command ? command->FindChild(u"parameters") : nullptr;
}

CXMLNode* CEITCCXMLParser::FindParameter(QStringView key, QStringView type, bool create)
{
    CXMLNode* parameters = GetParameters();
    if (!parameters)
        return nullptr;
    CXMLNode* parameter = parameters->FindChildByAttribute(type, u"id", key);
    if (!parameter && create) {
        parameter = parameters->AddChild(type.toString());
        parameter->AddAttribute(u"id"_s, key.toString());
    }
    return parameter;
}

const QString* CEITCCXMLParser::Find(QStringView key, QStringView type) const
{
    const CXMLNode* parameters = GetParameters();
    const CXMLNode* parameter = parameters ? parameters->FindChildByAttribute(type, u"id", key) : nullptr;
    return parameter ? &parameter->Text() : nullptr;
}

void CEITCCXMLParser::Set(QStringView key, QStringView type, const QString& text)
{
    if (CXMLNode* parameter = FindParameter(key, type, true))
        parameter->SetText(text);
}

void CEITCCXMLParser::SetIntParameter(QStringView key, int32_t value)
{
    Set(key, u"int", QString::number(value));
}

void CEITCCXMLParser::SetDWORDParameter(QStringView key, uint32_t value)
{
    Set(key, u"dword", QString::number(value));
}

void CEITCCXMLParser::SetFloatParameter(QStringView key, double value)
{
    Set(key, u"float", QString::number(value, 'f', 6));
}

void CEITCCXMLParser::SetStringParameter(QStringView key, const QString& text)
{
    Set(key, u"string", text);
}

bool CEITCCXMLParser::GetIntParameter(QStringView key, int32_t& value) const
{
    return ReadValue(Find(key, u"int"), value);
}

bool CEITCCXMLParser::GetBoolParameter(QStringView key, bool& value) const
{
    int32_t number = value;
    const bool found = GetIntParameter(key, number);
    value = number != 0;
    return found;
}

bool CEITCCXMLParser::GetDWORDParameter(QStringView key, uint32_t& value) const
{
    return ReadValue(Find(key, u"dword"), value);
}

bool CEITCCXMLParser::GetFloatParameter(QStringView key, float& value) const
{
    return ReadValue(Find(key, u"float"), value);
}

bool CEITCCXMLParser::GetFloatParameter(QStringView key, double& value) const
{
    return ReadValue(Find(key, u"float"), value);
}

bool CEITCCXMLParser::GetStringParameter(QStringView key, QString& text) const
{
    const QString* found = Find(key, u"string");
    if (found)
        text = *found;
    return found != nullptr;
}

void CEITCCXMLParser::SetIntArrayParameter(QStringView key, std::span<const int32_t> values)
{
    Set(key, u"int-array", ArrayText(values));
}

bool CEITCCXMLParser::GetIntArrayParameter(QStringView key, std::vector<int32_t>& values) const
{
    return ReadArray(Find(key, u"int-array"), values);
}

bool CEITCCXMLParser::GetIntArrayParameter(QStringView key, std::span<int32_t> values) const
{
    return ReadArray(Find(key, u"int-array"), values);
}

void CEITCCXMLParser::SetFloatArrayParameter(QStringView key, std::span<const double> values)
{
    Set(key, u"float-array", ArrayText(values));
}

bool CEITCCXMLParser::GetFloatArrayParameter(QStringView key, std::vector<double>& values) const
{
    return ReadArray(Find(key, u"float-array"), values);
}

bool CEITCCXMLParser::GetFloatArrayParameter(QStringView key, std::span<double> values) const
{
    return ReadArray(Find(key, u"float-array"), values);
}

void CEITCCXMLParser::SetFloatingPointArrayParameter(QStringView key, std::span<const float> values)
{
    Set(key, u"floatingPoint-array", ArrayText(values));
}

bool CEITCCXMLParser::GetFloatingPointArrayParameter(QStringView key, std::vector<float>& values) const
{
    return ReadArray(Find(key, u"floatingPoint-array"), values);
}

bool CEITCCXMLParser::GetFloatingPointArrayParameter(QStringView key, std::span<float> values) const
{
    return ReadArray(Find(key, u"floatingPoint-array"), values);
}

void CEITCCXMLParser::SetByteArrayParameter(QStringView key, std::span<const uint8_t> values)
{
    Set(key, u"byte-array", ArrayText(values));
}

bool CEITCCXMLParser::GetByteArrayParameter(QStringView key, std::vector<uint8_t>& values) const
{
    return ReadArray(Find(key, u"byte-array"), values);
}

bool CEITCCXMLParser::GetByteArrayParameter(QStringView key, std::span<uint8_t> values) const
{
    return ReadArray(Find(key, u"byte-array"), values);
}
