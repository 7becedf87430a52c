// FrameThemes: how frames look. Each theme is a folder of pictures and a file that says what they are for.
//
//     MirellReeler Themes/Mat/Mat.ini        [Info]         styleName = Mat, ButtonsInclude = 1, BkTexture = ground.png
//                                            [FrameCorner]  Topleft = 10, 10, corner.png …  ShadowshiftX = 0
//                                            [FrameBorder]  left = edge.png …
//                                            [Previous]     Normal, Hover, Down …
//
// The first two numbers of Topleft and Bottomright tell how far the picture reaches into these corners.
#pragma once

#include <QImage>
#include <QPoint>
#include <QString>

#include <array>
#include <memory>
#include <vector>

enum class FrameButton { Previous, Pause, Play, Next, Close };
constexpr size_t FrameButtonCount = 5;

struct ButtonImages {
    QImage normal, down, hover;
};

struct STYLERES {
    QString name;
    bool hasButtons = false; // of its own; else it has those of the default theme
    std::array<ButtonImages, FrameButtonCount> buttons;
    QImage topLeft, topRight, bottomRight, bottomLeft;
    QPoint topLeftInset, bottomRightInset;
    QPoint shadowShift;              // of the picture
    QImage left, top, right, bottom; // repeated along the edges
    QImage texture;                  // behind the picture; null: white

    [[nodiscard]] const ButtonImages& Of(FrameButton button) const { return buttons[static_cast<size_t>(button)]; }
};
using FrameTheme = std::shared_ptr<const STYLERES>;

class CFrameThemes {
public:
    // Of this folder, by their folders' names. One with a part that can't be read is left out. False when none has
    // buttons: frames can't be without.
    bool LoadThemes(const QString& folder);

    [[nodiscard]] const std::vector<FrameTheme>& GetAll() const { return m_themes; }
    [[nodiscard]] FrameTheme Find(const QString& name) const; // else the default theme

private:
    std::vector<FrameTheme> m_themes;
    FrameTheme m_default;
};
