// A short message over a picture that fades by itself: "100 %", "Last picture". It takes neither clicks nor focus.
//
// The program shows one at a time; the next takes its place. With an id, a caller hides or asks for only its own.
#pragma once

#include <QString>

#include <chrono>

class QImage;
class QWidget;

enum class Fading { Yes, No };
constexpr int AnyScreenMessage = -1;

struct ScreenMessageOptions {
    int id = 0;
    std::chrono::milliseconds time = std::chrono::seconds(2); // none: until it is hidden
    Fading fading = Fading::Yes;
};

void ShowScreenMessage(QWidget* over, const QString& text, const ScreenMessageOptions& options = {});
void ShowScreenMessage(QWidget* over, const QString& text, std::chrono::milliseconds time);

// A picture in the middle. The second changes only the message of exactly this id; a time begins anew.
void ShowScreenMessageBitmap(QWidget* over, const QImage& picture, const ScreenMessageOptions& options = {});
void UpdateScreenMessageBitmap(int id, const QImage& picture, std::chrono::milliseconds time = {});

void HideScreenMessage(int id, Fading fading = Fading::Yes);
void HideScreenMessage(const QWidget* over); // at once
[[nodiscard]] bool IsScreenMessageShown(int id = AnyScreenMessage);
