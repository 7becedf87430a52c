// CAdvancedColorPickerCtrl: a smooth field of colours with a marker. A bar changes one of hue, saturation and
// brightness; the plane that goes with it changes the two others.
//
// On the plane, Ctrl keeps the pointer from moving the marker sideways, and Shift from moving it up and down.
#pragma once

#include "Common/ThemeLib/CThemedControl.h"

// Hue, saturation and brightness, each 0 to 1. Unlike a QColor, it remembers its hue while it is grey or black.
struct Hsv {
    enum Channel { Hue, Saturation, Value };
    std::array<double, 3> parts{};

    [[nodiscard]] QColor ToColor() const;
    [[nodiscard]] Hsv With(const QColor& color) const; // that colour, with what it leaves open from this one
    bool operator==(const Hsv&) const = default;
};

class CAdvancedColorPickerCtrl : public CThemedControl {
    Q_OBJECT

public:
    enum class Shape { Bar, Plane, Strip }; // a strip is a bar that lies
    explicit CAdvancedColorPickerCtrl(Shape shape, QWidget* parent = nullptr);

    void SetChannel(Hsv::Channel channel); // that of the bar
    void SetHsv(const Hsv& hsv);           // without news
    [[nodiscard]] const Hsv& GetHsv() const { return m_hsv; }

    [[nodiscard]] QString GetValueText() const override;
    QSize sizeHint() const override;

Q_SIGNALS:
    void Picked(const Hsv& hsv);
    void DoubleClicked();

protected:
    void PaintControl(QPainter& painter) override;
    void mousePressEvent(QMouseEvent* event) override;
    void mouseMoveEvent(QMouseEvent* event) override;
    void mouseDoubleClickEvent(QMouseEvent* event) override;
    void keyPressEvent(QKeyEvent* event) override;

private:
    [[nodiscard]] std::optional<Hsv::Channel> Across() const;
    [[nodiscard]] std::optional<Hsv::Channel> Upwards() const;
    [[nodiscard]] QRectF Area() const;
    [[nodiscard]] Hsv Moved(Hsv hsv, std::optional<double> across, std::optional<double> upwards) const;
    void Pick(const Hsv& hsv);

    Shape m_shape;
    Hsv::Channel m_channel = Hsv::Hue;
    Hsv m_hsv;
};
