// DrawingInstruction: one drawn element (a stroke, a gradient, a shape) that can be kept as a line of text and drawn
// again. Places and sizes are parts of the picture, so it fits the picture at any size.
#pragma once

#include "Common/Base/Values.h"

#include <QPointF>
#include <QSize>
#include <QString>

#include <memory>
#include <vector>

namespace orv {

class DrawingInstruction {
public:
    static constexpr int s_lastBlendMode = 24;

    virtual ~DrawingInstruction() = default;

    [[nodiscard]] virtual QString GetText() const { return {}; }
    virtual bool SetText(QStringView /*text*/) { return false; } // meant for a new object
    [[nodiscard]] virtual QString GetName() const;               // of the kind, as stored texts call it
    [[nodiscard]] virtual QString GetDisplayName() const { return GetName(); }
    [[nodiscard]] virtual std::shared_ptr<DrawingInstruction> Clone() const;

    int BlendMode = 0;
};

// Reads the numbers of such a text, which commas part. What is missing or no finite number is 0.
class InstructionReader {
public:
    explicit InstructionReader(QStringView text);

    [[nodiscard]] bool AtEnd() const { return m_next >= m_tokens.size(); }
    [[nodiscard]] bool RanOut() const { return m_ranOut; } // more was asked for than there is

    int Int();
    int IntOr(int missing) { return AtEnd() ? missing : Int(); }
    double Number();
    QPointF Point();
    bool Points(std::vector<QPointF>& points); // a count, then so many; false when the text can't hold them

private:
    QList<QStringView> m_tokens;
    qsizetype m_next = 0;
    bool m_ranOut = false;
};

class CAirbrushInstructions : public DrawingInstruction {
public:
    static constexpr int s_plainMode = 4; // paints wherever the brush is, whatever the picture shows

    [[nodiscard]] QString GetText() const override;
    bool SetText(QStringView text) override;
    [[nodiscard]] QString GetName() const override;
    [[nodiscard]] QString GetDisplayName() const override;
    [[nodiscard]] std::shared_ptr<DrawingInstruction> Clone() const override;

    // In pixels of a picture of this size.
    [[nodiscard]] int GetDiameter(QSize picture) const;
    [[nodiscard]] int GetFeatherWidth(QSize picture) const;

    std::vector<QPointF> Points;
    float Size = 1;    // the diameter, as a part of width + height
    float Feather = 0; // as a part of the diameter
    ColorRef Colour{};
    int Level = 0;
    int ToolNumber = 18;
    int TypeParam1 = 3, TypeParam2 = 0;
    int AuxValue = 0; // not in the text
    int Opacity = 100;
    int Mode = s_plainMode;
    int Rate = 30;
    bool Invert = false; // no stroke: the mask is inverted here
};

// A stroke that clones or heals. Its pixels come from SourcePoint - AnchorPoint away.
class CRepairToolInstructions : public CAirbrushInstructions {
public:
    CRepairToolInstructions();

    [[nodiscard]] QString GetText() const override;
    bool SetText(QStringView text) override;
    [[nodiscard]] QString GetName() const override;
    [[nodiscard]] QString GetDisplayName() const override;
    [[nodiscard]] std::shared_ptr<DrawingInstruction> Clone() const override;

    QPointF SourcePoint;
    QPointF AnchorPoint; // where painting began
};

} // namespace orv
