// A short message over a picture that fades by itself: "100 %", "Last picture". It takes neither clicks nor focus.
//
// The program shows one at a time; the next takes its place.
#pragma once

#include <QString>

#include <chrono>

class QWidget;

void ShowScreenMessage(QWidget* over, const QString& text, std::chrono::milliseconds time = std::chrono::seconds(2));
void HideScreenMessage(const QWidget* over); // at once
