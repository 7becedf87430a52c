// CAdjustmentLayerSettings: the values of one adjustment layer, and the effect that they stand for.
//
// A kind (AdjustmentKinds.h) lists its values once, in ListFields; comparing, storing and reading all go by that list.
// Any number of threads may read one object.
#pragma once

#include "Common/PImage/Adjustments/CAdjustmentLayerEffectChain.h"

#include <QPointF>
#include <QString>

#include <memory>
#include <optional>
#include <span>
#include <variant>
#include <vector>

class CEITCCXMLParser;

namespace orv {

class CXMLNode;

// The numbers stand in layered files and recorded actions.
enum class AdjustmentType : int32_t {
    None = 0,
    Exposure = 1,
    Blur = 2,
    Saturation = 3,
    Posterize = 4,
    Curves = 5,
    Invert = 6,
    DirectionalBlur = 7,
    AddSolidColor = 8,
    BlackAndWhite = 9,
    Threshold = 10,
    HSL = 11,
    RGB = 12,
    Clarity = 13,
    Levels = 14,
    Vignette = 15,
    Sharpen = 16,
    ColorBalance = 17,
    Vibrance = 18,
    AdvancedColor = 19,
    LCE = 20,
    GradientMap = 21,
    SkinTune = 22,
    PhotoEffect = 23,
    WhiteBalance = 24,
    Dehaze = 25,
    Denoise = 26,
    LowLight = 27,
    SplitTone = 28,
    ColorLUT = 30,
};

// Empty for a number that names no kind.
[[nodiscard]] QString GetAdjustmentLayerDisplayName(AdjustmentType type);

// One value of a kind. Lists of numbers have a fixed length.
struct AdjustmentField {
    static constexpr QStringView NotInCommands = u"";

    QStringView key;
    std::variant<int32_t*, float*, std::span<int32_t>, std::span<float>, std::vector<QPointF>*> value;
    QStringView commandKey = key;
    int sinceVersion = 1; // older elements don't have it
};

class CAdjustmentLayerSettings {
public:
    virtual ~CAdjustmentLayerSettings() = default;

    [[nodiscard]] virtual AdjustmentType GetAdjustmentLayerType() const = 0;
    [[nodiscard]] QString GetDisplayName() const { return GetAdjustmentLayerDisplayName(GetAdjustmentLayerType()); }

    // Whether this kind shows the steps of a picture of reduced depth beneath it, or covers them up.
    [[nodiscard]] bool NeedsFullDepthBelow() const;
    [[nodiscard]] bool HidesDepthBelow() const;

    // Of the element that the values were read from.
    [[nodiscard]] int GetVersionMajor() const { return m_versionMajor; }
    [[nodiscard]] int GetVersionMinor() const { return m_versionMinor; }

    [[nodiscard]] virtual std::shared_ptr<CAdjustmentLayerSettings> Clone() const = 0;
    [[nodiscard]] virtual bool IsEqual(const CAdjustmentLayerSettings& other) const;

    // Single numbers by their stored key, for sliders that come from a table. Nothing, or false, for other keys.
    [[nodiscard]] std::optional<double> GetValue(QStringView key) const;
    bool SetValue(QStringView key, double value);

    // New effects at each call.
    [[nodiscard]] CAdjustmentLayerEffectChain GetAdjustmentEffect(const CAdjustmentRenderParams& params) const;

    CXMLNode* WriteXML(CXMLNode* parent) const;
    // `element` is the kind's own. After a failure the values mean nothing.
    [[nodiscard]] bool ReadXML(const CXMLNode* element);

    // What a command doesn't name stays as it is.
    virtual void ReadParameters(const CEITCCXMLParser& command);
    bool LoadFromParameterString(const QString& text);

protected:
    using Fields = std::vector<AdjustmentField>;

    explicit CAdjustmentLayerSettings(AdjustmentType type);

    [[nodiscard]] virtual Fields ListFields() = 0;
    [[nodiscard]] virtual std::shared_ptr<CPixelEffect> MakeEffect(const CAdjustmentRenderParams& params) const = 0;

    // For the kinds that store more than their fields.
    virtual void WriteValues(CXMLNode& element) const;
    [[nodiscard]] virtual bool ReadValues(const CXMLNode& element);

    // False unless the list is there and claims this length.
    [[nodiscard]] static bool HasListOf(const CXMLNode& element, QStringView key, size_t length);

private:
    [[nodiscard]] Fields FieldsToRead() const { return const_cast<CAdjustmentLayerSettings*>(this)->ListFields(); }

    int m_versionMajor, m_versionMinor = 0;
};

template<typename Kind, AdjustmentType OwnType>
class CAdjustmentKind : public CAdjustmentLayerSettings {
public:
    static constexpr AdjustmentType Type = OwnType;

    CAdjustmentKind()
        : CAdjustmentLayerSettings(Type)
    {
    }

    [[nodiscard]] AdjustmentType GetAdjustmentLayerType() const final { return Type; }
    [[nodiscard]] std::shared_ptr<CAdjustmentLayerSettings> Clone() const final
    {
        return std::make_shared<Kind>(static_cast<const Kind&>(*this));
    }
};

} // namespace orv
