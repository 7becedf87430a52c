// DevelopFields: moves values between the develop settings and their text, in either direction, so that the text's
// layout is written down once. What is read is limited to the range that its line gives.
#pragma once

#include "Common/PImage/Develop/Settings/CDevelopParams.h"
#include "Common/Utils/CEITCCXMLParser.h"

namespace orv {

class DevelopFields {
public:
    enum class Direction { Write, Read };

    DevelopFields(CEITCCXMLParser& document, Direction direction, QString prefix = {})
        : m_document(document)
        , m_direction(direction)
        , m_prefix(std::move(prefix))
    {
    }

    [[nodiscard]] DevelopFields Below(const QString& prefix) const
    {
        return {m_document, m_direction, m_prefix + prefix};
    }
    [[nodiscard]] bool IsReading() const { return m_direction == Direction::Read; }
    [[nodiscard]] bool Found() const { return m_found; } // any key so far

    // All answer whether the text has the key.
    bool Flag(QAnyStringView key, bool& value);
    bool Int(QAnyStringView key, int& value, int lowest = -100, int highest = 100);
    bool Color(QAnyStringView key, ColorRef& value);
    bool Number(QAnyStringView key, double& value, double lowest = 0, double highest = 1);
    bool Number(QAnyStringView key, float& value, double lowest = 0, double highest = 1);
    bool Text(QAnyStringView key, QString& value);
    bool Ints(QAnyStringView key, std::span<int> values, int lowest, int highest);
    bool Numbers(QAnyStringView key, std::vector<double>& values, double lowest, double highest);
    bool Floats(QAnyStringView key, std::vector<float>& values, float lowest, float highest);
    bool Exactly(QAnyStringView key, std::span<double> values, double lowest, double highest); // so many, or none

    template<typename Enum>
    bool Choice(QAnyStringView key, Enum& value, Enum first, Enum last)
    {
        int number = int(value);
        const bool found = Int(key, number, int(first), int(last));
        value = Enum(number);
        return found;
    }

    // Two arrays, the key with "X" and with "Y". Their count is written for others; here their own length counts.
    enum class Precision { Double, Float };
    bool Nodes(const QString& key, CurveNodes& nodes, Precision precision = Precision::Double);

    // Neither counts as found. Reading answers the stored number, or -1 and 0.
    int Version(const CDevelopParamBase& group, QAnyStringView key = "Version");
    int Count(QAnyStringView key, size_t count, int highest);

private:
    [[nodiscard]] QString Key(QAnyStringView key) const { return m_prefix + key.toString(); }
    bool Note(bool found)
    {
        m_found |= found;
        return found;
    }

    CEITCCXMLParser& m_document;
    Direction m_direction;
    QString m_prefix;
    bool m_found = false;
};

// Texts of the old form, with flat keys.
void ReadLegacyDevelopParams(const CEITCCXMLParser& document, CDevelopParams& params);

} // namespace orv
