#include "tools/control-gallery/Scenes.h"

const QMap<QString, SceneMaker>& AllScenes()
{
    static const QMap<QString, SceneMaker> s_scenes{
        {QStringLiteral("adjust"), MakeAdjustScene},
        {QStringLiteral("charts"), MakeChartScene},
        {QStringLiteral("color"), MakeColorScene},
        {QStringLiteral("controls"), MakeControlsScene},
        {QStringLiteral("frame"), MakeFrameScene},
        {QStringLiteral("list"), MakeListScene},
        {QStringLiteral("message"), MakeMessageScene},
        {QStringLiteral("progress"), MakeProgressScene},
        {QStringLiteral("screen-message"), MakeScreenMessageScene},
        {QStringLiteral("wheels"), MakeWheelScene},
        {QStringLiteral("wizard"), MakeWizardScene},
    };
    return s_scenes;
}
