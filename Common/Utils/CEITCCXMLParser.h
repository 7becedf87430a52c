// CEITCCXMLParser: one named command with a flat list of typed parameters, as one line of XML.
//
// Develop settings, presets and the last-used values of filters and tools are such texts.
//     writing: NewCommand, a setter for each value, ToString
//     reading: Parse, a getter for each value; one that answers false has left the caller's default alone
// Numbers never follow the user's locale. A key counts together with its type: "int" and "float" are two parameters.
#pragma once

#include "Common/Utils/CXMLParser.h"

#include <span>
#include <vector>

class CEITCCXMLParser : public orv::CXMLParser {
public:
    CEITCCXMLParser() = default;
    explicit CEITCCXMLParser(const QString& command) { NewCommand(command); }

    void NewCommand(const QString& name);         // drops the document there was
    [[nodiscard]] QString GetCommandName() const; // null when this is no command document
    [[nodiscard]] orv::CXMLNode* GetParameters() const;
    orv::CXMLNode* FindParameter(QStringView key, QStringView type, bool create);

    // A key that is set again keeps its place. Without a command document nothing is stored.
    void SetIntParameter(QStringView key, int32_t value);
    void SetDWORDParameter(QStringView key, uint32_t value);
    void SetFloatParameter(QStringView key, double value); // six decimals
    void SetStringParameter(QStringView key, const QString& text);
    void SetIntArrayParameter(QStringView key, std::span<const int32_t> values);
    void SetFloatArrayParameter(QStringView key, std::span<const double> values); // six digits each
    void SetFloatingPointArrayParameter(QStringView key, std::span<const float> values);
    void SetByteArrayParameter(QStringView key, std::span<const uint8_t> values);

    // What is no number, or no finite one, reads as 0.
    bool GetIntParameter(QStringView key, int32_t& value) const;
    bool GetBoolParameter(QStringView key, bool& value) const; // an "int" that isn't 0
    bool GetDWORDParameter(QStringView key, uint32_t& value) const;
    bool GetFloatParameter(QStringView key, float& value) const;
    bool GetFloatParameter(QStringView key, double& value) const;
    bool GetStringParameter(QStringView key, QString& text) const;

    // An array that holds fewer values than its count says is not read.
    bool GetIntArrayParameter(QStringView key, std::vector<int32_t>& values) const;
    bool GetFloatArrayParameter(QStringView key, std::vector<double>& values) const;
    bool GetFloatingPointArrayParameter(QStringView key, std::vector<float>& values) const;
    bool GetByteArrayParameter(QStringView key, std::vector<uint8_t>& values) const;

    // Into a place of fixed size: a longer array is not read, a shorter one leaves the rest alone.
    bool GetIntArrayParameter(QStringView key, std::span<int32_t> values) const;
    bool GetFloatArrayParameter(QStringView key, std::span<double> values) const;
    bool GetFloatingPointArrayParameter(QStringView key, std::span<float> values) const;
    bool GetByteArrayParameter(QStringView key, std::span<uint8_t> values) const;

private:
    [[nodiscard]] orv::CXMLNode* GetCommand() const;
    [[nodiscard]] const QString* Find(QStringView key, QStringView type) const;
    void Set(QStringView key, QStringView type, const QString& text);
};
