#include "tools/control-gallery/Scenes.h"

const QMap<QString, SceneMaker>& AllScenes()
{
    static const QMap<QString, SceneMaker> s_scenes{
        {QStringLiteral("controls"), MakeControlsScene},
    };
    return s_scenes;
}
