#include "Common/Utils/CXMLParser.h"
#include "Common/Utils/QtValues.h"

#include <algorithm>
#include <charconv>
#include <cmath>
#include <cstdlib>

using namespace Qt::StringLiterals;

namespace orv {

namespace {

// The number formats of the documents. Reading takes the leading number and ignores what follows, as C does.
QString FromDouble(double value)
{
    return QString::number(value, 'f', 12);
}

int32_t ToInt(const QString& text)
{
    return static_cast<int32_t>(
        std::clamp<long long>(std::strtoll(text.toUtf8().constData(), nullptr, 10), INT32_MIN, INT32_MAX));
}

uint32_t ToUInt(const QString& text)
{
    return static_cast<uint32_t>(std::strtoul(text.toUtf8().constData(), nullptr, 0));
}

double ToDouble(const QString& text)
{
    // Not strtod(): the user's decimal separator must not count.
    const QByteArray bytes = text.trimmed().toLatin1();
    const char* begin = bytes.begin() + (bytes.startsWith('+') ? 1 : 0);
    double value = 0;
    std::from_chars(begin, bytes.end(), value);
    return std::isfinite(value) ? value : 0;
}

} // namespace

std::unique_ptr<CXMLNode> CXMLNode::Clone() const
{
    auto copy = std::make_unique<CXMLNode>(m_name);
    copy->m_text = m_text.isEmpty() ? QString() : m_text;
    copy->m_attributes = m_attributes;
    copy->m_isDeclaration = m_isDeclaration;
    for (const auto& child : m_children)
        copy->m_children.push_back(child->Clone());
    return copy;
}

CXMLNode* CXMLNode::AddChild(const QString& name)
{
    return AddChildNode(std::make_unique<CXMLNode>(name));
}

CXMLNode* CXMLNode::AddChildNode(std::unique_ptr<CXMLNode> child)
{
    m_children.push_back(std::move(child));
    return m_children.back().get();
}

CXMLNode* CXMLNode::FindChild(QStringView name) const
{
    const auto child
        = std::find_if(m_children.begin(), m_children.end(), [&](const auto& one) { return one->m_name == name; });
    return child == m_children.end() ? nullptr : child->get();
}

CXMLNode* CXMLNode::FindChildByAttribute(QStringView name, QStringView attribute, QStringView value) const
{
    for (const auto& child : m_children)
        if (child->m_name == name)
            if (const CXMLAttribute* found = child->FindAttribute(attribute); found && found->value == value)
                return child.get();
    return nullptr;
}

std::vector<CXMLNode*> CXMLNode::GetChildrenNamed(QStringView name) const
{
    std::vector<CXMLNode*> children;
    for (const auto& child : m_children)
        if (child->m_name == name)
            children.push_back(child.get());
    return children;
}

void CXMLNode::RemoveChild(QStringView name)
{
    RemoveChild(FindChild(name));
}

void CXMLNode::RemoveChild(const CXMLNode* child)
{
    std::erase_if(m_children, [&](const auto& one) { return one.get() == child; });
}

void CXMLNode::AddAttribute(const QString& name, const QString& value)
{
    m_attributes.push_back({name, value});
}

CXMLAttribute* CXMLNode::FindAttribute(QStringView name)
{
    const auto attribute
        = std::find_if(m_attributes.begin(), m_attributes.end(), [&](const auto& one) { return one.name == name; });
    return attribute == m_attributes.end() ? nullptr : &*attribute;
}

const CXMLAttribute* CXMLNode::FindAttribute(QStringView name) const
{
    return const_cast<CXMLNode*>(this)->FindAttribute(name);
}

// Writers

CXMLNode* CXMLNode::AddChildText(const QString& name, const QString& text)
{
    CXMLNode* child = AddChild(name);
    child->m_text = text;
    return child;
}

CXMLNode* CXMLNode::AddChildInt(const QString& name, int32_t value)
{
    return AddChildText(name, QString::number(value));
}

CXMLNode* CXMLNode::AddChildUInt(const QString& name, uint32_t value)
{
    return AddChildText(name, QString::number(value));
}

CXMLNode* CXMLNode::AddChildByte(const QString& name, uint8_t value)
{
    return AddChildText(name, QString::number(value));
}

CXMLNode* CXMLNode::AddChildDouble(const QString& name, double value)
{
    return AddChildText(name, FromDouble(value));
}

CXMLNode* CXMLNode::AddChildGuid(const QString& name, const Guid& value)
{
    return AddChildText(name, ToQUuid(value).toString(QUuid::WithBraces).toUpper());
}

CXMLNode* CXMLNode::AddChildBase64(const QString& name, const QString& text)
{
    CXMLNode* child = AddChild(name);
    child->SetBase64Text({reinterpret_cast<const char*>(text.constData()), text.size() * 2});
    return child;
}

CXMLNode* CXMLNode::AddChildPoint(const QString& name, QPoint value)
{
    CXMLNode* child = AddChild(name);
    child->AddChildInt(u"X"_s, value.x());
    child->AddChildInt(u"Y"_s, value.y());
    return child;
}

CXMLNode* CXMLNode::AddChildPointD(const QString& name, QPointF value)
{
    CXMLNode* child = AddChild(name);
    child->AddChildDouble(u"X"_s, value.x());
    child->AddChildDouble(u"Y"_s, value.y());
    return child;
}

CXMLNode* CXMLNode::AddChildRect(const QString& name, const Rect& value)
{
    CXMLNode* child = AddChild(name);
    child->AddChildInt(u"Left"_s, value.left);
    child->AddChildInt(u"Top"_s, value.top);
    child->AddChildInt(u"Right"_s, value.right);
    child->AddChildInt(u"Bottom"_s, value.bottom);
    return child;
}

void CXMLNode::AddAttributeInt(const QString& name, int32_t value)
{
    AddAttribute(name, QString::number(value));
}

void CXMLNode::AddAttributeUInt(const QString& name, uint32_t value)
{
    AddAttribute(name, QString::number(value));
}

void CXMLNode::AddAttributeDouble(const QString& name, double value)
{
    AddAttribute(name, FromDouble(value));
}

void CXMLNode::SetVersionAttribute(uint32_t major, uint32_t minor)
{
    AddAttribute(u"version"_s, major < 2 ? u"1"_s : QString::number(major) + u'.' + QString::number(minor));
}

void CXMLNode::SetBase64Text(QByteArrayView bytes)
{
    m_text = QString::fromLatin1(bytes.toByteArray().toBase64());
}

// Readers

const QString* CXMLNode::ChildText(QStringView name) const
{
    const CXMLNode* child = FindChild(name);
    return child && !child->m_text.isNull() ? &child->m_text : nullptr;
}

bool CXMLNode::GetChildText(QStringView name, QString& text) const
{
    const CXMLNode* child = FindChild(name);
    if (child)
        text = child->m_text;
    return child != nullptr;
}

bool CXMLNode::GetChildInt(QStringView name, int32_t& value) const
{
    const QString* text = ChildText(name);
    if (text)
        value = ToInt(*text);
    return text != nullptr;
}

bool CXMLNode::GetChildUInt(QStringView name, uint32_t& value) const
{
    const QString* text = ChildText(name);
    if (text)
        value = ToUInt(*text);
    return text != nullptr;
}

bool CXMLNode::GetChildByte(QStringView name, uint8_t& value) const
{
    const QString* text = ChildText(name);
    if (text)
        value = static_cast<uint8_t>(ToInt(*text));
    return text != nullptr;
}

bool CXMLNode::GetChildBool(QStringView name, bool& value) const
{
    const QString* text = ChildText(name);
    if (text)
        value = ToInt(*text) != 0;
    return text != nullptr;
}

bool CXMLNode::GetChildFloat(QStringView name, float& value) const
{
    const QString* text = ChildText(name);
    if (text)
        value = static_cast<float>(ToDouble(*text));
    return text != nullptr;
}

bool CXMLNode::GetChildDouble(QStringView name, double& value) const
{
    const QString* text = ChildText(name);
    if (text)
        value = ToDouble(*text);
    return text != nullptr;
}

bool CXMLNode::GetChildGuid(QStringView name, Guid& value) const
{
    const QString* text = ChildText(name);
    const QUuid uuid = text && text->size() == 38 ? QUuid::fromString(*text) : QUuid();
    value = ToGuid(uuid);
    return !uuid.isNull() || (text && *text == u"{00000000-0000-0000-0000-000000000000}");
}

bool CXMLNode::GetChildBase64(QStringView name, QString& text) const
{
    const CXMLNode* child = FindChild(name);
    if (!child)
        return false;
    const QByteArray bytes = child->GetBinary();
    text = QString(reinterpret_cast<const QChar*>(bytes.constData()), bytes.size() / 2);
    return true;
}

bool CXMLNode::GetChildPoint(QStringView name, QPoint& value) const
{
    value = {};
    const CXMLNode* child = FindChild(name);
    int32_t x = 0, y = 0;
    const bool found = child && child->GetChildInt(u"X", x) && child->GetChildInt(u"Y", y);
    value = {x, y};
    return found;
}

bool CXMLNode::GetChildPointD(QStringView name, QPointF& value) const
{
    value = {};
    const CXMLNode* child = FindChild(name);
    double x = 0, y = 0;
    const bool found = child && child->GetChildDouble(u"X", x) && child->GetChildDouble(u"Y", y);
    value = {x, y};
    return found;
}

bool CXMLNode::GetChildRect(QStringView name, Rect& value) const
{
    value = {};
    const CXMLNode* child = FindChild(name);
    return child && child->GetChildInt(u"Left", value.left) && child->GetChildInt(u"Top", value.top)
        && child->GetChildInt(u"Right", value.right) && child->GetChildInt(u"Bottom", value.bottom);
}

bool CXMLNode::GetAttributeText(QStringView name, QString& text) const
{
    const CXMLAttribute* attribute = FindAttribute(name);
    if (attribute)
        text = attribute->value;
    return attribute != nullptr;
}

bool CXMLNode::GetAttributeInt(QStringView name, int32_t& value) const
{
    const CXMLAttribute* attribute = FindAttribute(name);
    if (attribute)
        value = ToInt(attribute->value);
    return attribute != nullptr;
}

bool CXMLNode::GetAttributeUInt(QStringView name, uint32_t& value) const
{
    const CXMLAttribute* attribute = FindAttribute(name);
    if (attribute)
        value = ToUInt(attribute->value);
    return attribute != nullptr;
}

bool CXMLNode::GetAttributeFloat(QStringView name, float& value) const
{
    const CXMLAttribute* attribute = FindAttribute(name);
    if (attribute)
        value = static_cast<float>(ToDouble(attribute->value));
    return attribute != nullptr;
}

QByteArray CXMLNode::GetBinary() const
{
    const auto decoded = QByteArray::fromBase64Encoding(m_text.toLatin1(), QByteArray::AbortOnBase64DecodingErrors);
    return decoded ? *decoded : QByteArray();
}

bool CXMLNode::GetVersion(uint32_t& major, uint32_t& minor) const
{
    major = minor = 0;
    QString version;
    if (!GetAttributeText(u"version", version))
        return false;
    const QByteArray text = version.toLatin1();
    char* end = nullptr;
    major = static_cast<uint32_t>(std::strtoul(text.constData(), &end, 10));
    if (*end == '\0')
        return true;
    if (*end != '.') {
        major = 0;
        return false;
    }
    minor = static_cast<uint32_t>(std::strtoul(end + 1, &end, 10));
    return *end == '\0' || *end == '.';
}

bool CXMLNode::CheckVersion(uint32_t highestMajor, uint32_t& major, uint32_t& minor) const
{
    if (GetVersion(major, minor) && major <= highestMajor)
        return true;
    major = minor = 0;
    return false;
}

// Tables

constexpr size_t MostWithoutZeros = 1 << 16; // entries: a made-up size must not take the memory

template<typename T, typename Write>
void CXMLNode::AddTable(const QString& name, std::span<const T> values, bool withZeros, Write write)
{
    CXMLNode* table = AddChild(name);
    table->AddAttributeInt(u"Size"_s, static_cast<int32_t>(values.size()));
    withZeros |= values.size() > MostWithoutZeros;
    for (size_t i = 0; i < values.size(); ++i)
        if (withZeros || values[i] != T())
            table->AddChildText(u"Value"_s, write(values[i]))->AddAttributeInt(u"Index"_s, static_cast<int32_t>(i));
}

void CXMLNode::AddIntTable(const QString& name, std::span<const int32_t> values)
{
    AddTable(name, values, false, [](int32_t value) { return QString::number(value); });
}

void CXMLNode::AddFloatTable(const QString& name, std::span<const float> values)
{
    AddTable(name, values, false, FromDouble);
}

void CXMLNode::AddDoubleTable(const QString& name, std::span<const double> values)
{
    AddTable(name, values, false, FromDouble);
}

void CXMLNode::AddFloatTableDense(const QString& name, std::span<const float> values)
{
    AddTable(name, values, true, FromDouble);
}

void CXMLNode::AddByteTable(const QString& name, std::span<const uint8_t> values)
{
    AddTable(name, values, true, [](uint8_t value) { return QString::number(value); });
}

template<typename T, typename Read>
bool CXMLNode::GetTable(QStringView name, std::vector<T>& values, Read read) const
{
    const CXMLNode* table = FindChild(name);
    int32_t size = 0;
    if (!table || !table->GetAttributeInt(u"Size", size))
        return false;
    constexpr size_t most = 1 << 24, mostForEach = 64;
    if (size < 0 || size_t(size) > std::min(most, MostWithoutZeros + mostForEach * table->m_children.size())) {
        values.clear();
        return false;
    }
    values.assign(size_t(size), T{});
    for (const CXMLNode* value : table->GetChildrenNamed(u"Value")) {
        int32_t index = -1;
        if (!value->GetAttributeInt(u"Index", index) || index < 0 || index >= size) {
            values.clear();
            return false;
        }
        values[static_cast<size_t>(index)] = read(value->m_text);
    }
    return true;
}

bool CXMLNode::GetIntTable(QStringView name, std::vector<int32_t>& values) const
{
    return GetTable(name, values, ToInt);
}

bool CXMLNode::GetFloatTable(QStringView name, std::vector<float>& values) const
{
    return GetTable(name, values, [](const QString& text) { return static_cast<float>(ToDouble(text)); });
}

bool CXMLNode::GetDoubleTable(QStringView name, std::vector<double>& values) const
{
    // Single precision, as the documents' users have always got them.
    return GetTable(
        name, values, [](const QString& text) { return static_cast<double>(static_cast<float>(ToDouble(text))); });
}

bool CXMLNode::GetByteTable(QStringView name, std::span<uint8_t> values) const
{
    const CXMLNode* table = FindChild(name);
    int32_t size = 0;
    if (!table || !table->GetAttributeInt(u"Size", size) || size < 0 || static_cast<size_t>(size) != values.size())
        return false;
    for (const CXMLNode* value : table->GetChildrenNamed(u"Value")) {
        int32_t index = -1;
        const int32_t number = ToInt(value->m_text);
        if (!value->GetAttributeInt(u"Index", index) || index < 0 || index >= size || number < 0 || number > 255)
            return false;
        values[static_cast<size_t>(index)] = static_cast<uint8_t>(number);
    }
    return true;
}

void CXMLNode::AddIndexedPoints(const QString& name, std::span<const QPoint> points)
{
    for (size_t i = 0; i < points.size(); ++i)
        AddChildPoint(name, points[i])->AddAttributeInt(u"Index"_s, static_cast<int32_t>(i));
}

void CXMLNode::AddIndexedPointsD(const QString& name, std::span<const QPointF> points)
{
    for (size_t i = 0; i < points.size(); ++i)
        AddChildPointD(name, points[i])->AddAttributeInt(u"Index"_s, static_cast<int32_t>(i));
}

namespace {

template<typename Point, typename Number>
bool ReadIndexedPoints(const std::vector<CXMLNode*>& elements, bool (CXMLNode::*read)(QStringView, Number&) const,
    std::vector<Point>& points)
{
    points.clear();
    std::vector<std::pair<int32_t, Point>> found;
    for (const CXMLNode* element : elements) {
        int32_t index = 0;
        Number x = 0, y = 0;
        if (!element->GetAttributeInt(u"Index", index) || !(element->*read)(u"X", x) || !(element->*read)(u"Y", y))
            return false;
        found.emplace_back(index, Point(x, y));
    }
    std::stable_sort(found.begin(), found.end(), [](const auto& a, const auto& b) { return a.first < b.first; });
    for (const auto& [index, point] : found)
        points.push_back(point);
    return true;
}

} // namespace

bool CXMLNode::GetIndexedPoints(QStringView name, std::vector<QPoint>& points) const
{
    return ReadIndexedPoints(GetChildrenNamed(name), &CXMLNode::GetChildInt, points);
}

bool CXMLNode::GetIndexedPointsD(QStringView name, std::vector<QPointF>& points) const
{
    return ReadIndexedPoints(GetChildrenNamed(name), &CXMLNode::GetChildFloat, points);
}

} // namespace orv
