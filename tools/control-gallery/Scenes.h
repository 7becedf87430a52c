// The windows that the gallery shows: every control in every state, and whole frames with sample content.
#pragma once

#include <QMap>
#include <QString>

#include <functional>

class QWidget;

using SceneMaker = std::function<QWidget*()>;
[[nodiscard]] const QMap<QString, SceneMaker>& AllScenes();
[[nodiscard]] bool CheckScenes(); // prints what people without a mouse or without sight would miss
int TimeScenes();

QWidget* MakeAdjustScene();
QWidget* MakeChartScene();
QWidget* MakeColorScene();
QWidget* MakeControlsScene();
QWidget* MakeFrameScene();
QWidget* MakeListScene();
QWidget* MakeMessageScene();
QWidget* MakeProgressScene();
QWidget* MakeScreenMessageScene();
QWidget* MakeWheelScene();
QWidget* MakeWizardScene();
