#include "Common/PImage/Develop/Private/DevelopFields.h"

namespace orv {

namespace {

template<typename Values, typename T>
void Limit(Values& values, T lowest, T highest)
{
    for (T& value : values)
        value = std::clamp(value, lowest, highest);
}

} // namespace

bool DevelopFields::Int(QAnyStringView key, int& value, int lowest, int highest)
{
    if (!IsReading())
        m_document.SetIntParameter(Key(key), value);
    else if (m_document.GetIntParameter(Key(key), value))
        value = std::clamp(value, lowest, highest);
    else
        return false;
    return Note(true);
}

bool DevelopFields::Flag(QAnyStringView key, bool& value)
{
    int number = value;
    const bool found = Int(key, number);
    value = number != 0;
    return found;
}

bool DevelopFields::Color(QAnyStringView key, ColorRef& value)
{
    return Choice(key, value, ColorRef(0), ColorRef(0xFFFFFF));
}

bool DevelopFields::Number(QAnyStringView key, double& value, double lowest, double highest)
{
    if (!IsReading())
        m_document.SetFloatParameter(Key(key), value);
    else if (m_document.GetFloatParameter(Key(key), value))
        value = std::clamp(value, lowest, highest);
    else
        return false;
    return Note(true);
}

bool DevelopFields::Number(QAnyStringView key, float& value, double lowest, double highest)
{
    double number = value;
    const bool found = Number(key, number, lowest, highest);
    value = float(number);
    return found;
}

bool DevelopFields::Text(QAnyStringView key, QString& value)
{
    if (!IsReading())
        m_document.SetStringParameter(Key(key), value);
    return Note(!IsReading() || m_document.GetStringParameter(Key(key), value));
}

bool DevelopFields::Ints(QAnyStringView key, std::span<int> values, int lowest, int highest)
{
    if (!IsReading())
        m_document.SetIntArrayParameter(Key(key), values);
    else if (m_document.GetIntArrayParameter(Key(key), values))
        Limit(values, lowest, highest);
    else
        return false;
    return Note(true);
}

bool DevelopFields::Numbers(QAnyStringView key, std::vector<double>& values, double lowest, double highest)
{
    if (!IsReading())
        m_document.SetFloatArrayParameter(Key(key), values);
    else if (m_document.GetFloatArrayParameter(Key(key), values))
        Limit(values, lowest, highest);
    else
        return false;
    return Note(true);
}

bool DevelopFields::Floats(QAnyStringView key, std::vector<float>& values, float lowest, float highest)
{
    if (!IsReading())
        m_document.SetFloatingPointArrayParameter(Key(key), values);
    else if (m_document.GetFloatingPointArrayParameter(Key(key), values))
        Limit(values, lowest, highest);
    else
        return false;
    return Note(true);
}

bool DevelopFields::Exactly(QAnyStringView key, std::span<double> values, double lowest, double highest)
{
    std::vector all(values.begin(), values.end());
    if (!Below({}).Numbers(key, all, lowest, highest) || all.size() != values.size())
        return false;
    std::ranges::copy(all, values.begin());
    return Note(true);
}

bool DevelopFields::Nodes(const QString& key, CurveNodes& nodes, Precision precision)
{
    const auto through = [&]<typename T>(bool (DevelopFields::*list)(QAnyStringView, std::vector<T>&, T, T)) {
        std::vector<T> x, y;
        for (const QPointF node : nodes) {
            x.push_back(T(node.x()));
            y.push_back(T(node.y()));
        }
        if (!(this->*list)(key + u'X', x, 0, 1) || !(this->*list)(key + u'Y', y, 0, 1) || x.size() != y.size()
            || x.size() > 256)
            return false;
        nodes.clear();
        for (size_t i = 0; i < x.size(); ++i)
            nodes.emplace_back(x[i], y[i]);
        return true;
    };
    return precision == Precision::Double ? through(&DevelopFields::Numbers) : through(&DevelopFields::Floats);
}

int DevelopFields::Version(const CDevelopParamBase& group, QAnyStringView key)
{
    int version = IsReading() ? -1 : group.Version;
    Below({}).Int(key, version);
    return version;
}

int DevelopFields::Count(QAnyStringView key, size_t count, int highest)
{
    int number = IsReading() ? 0 : int(count);
    Below({}).Int(key, number, 0, highest);
    return number;
}

} // namespace orv
