#include "Products/Mirell/Actions/Panel/ActionLabel.h"

#include "Common/ThemeLib/Look.h"
#include "Common/Utils/RegKey.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/Actions/ActionOptions.h"
#include "Products/Mirell/Actions/CActionScriptManager.h"

#include <QPainter>

using namespace Qt::StringLiterals;

QString GetShownName(QString actionName)
{
    if (actionName.startsWith(u"HDR_") && actionName.size() > 4)
        actionName.remove(0, 4);
    return actionName;
}

QString GetActionLabel(const Action& action)
{
    // For whoever works on the program: the kinds of ScriptAnalysis, as letters.
    static const bool s_showsKind
        = orv::RegKey(orv::RegRoot::User, GetActionsKeyPath()).GetDWORD(u"ActionsDebug"_s, 0) == 1;
    QString label = GetShownName(action.GetName());
    if (action.script->GetAnalysis().hasLayerBoundStep)
        label += u' ' + orv::Str(25812, "(needs the layers of its recording)");
    return s_showsKind ? QChar(u'A' + int(action.script->GetAnalysis().GetKind())) + u"_"_s + label : label;
}

void DrawCheckers(QPainter& painter, const QRect& place)
{
    constexpr int Side = 8;
    painter.fillRect(place, Qt::white);
    for (int y = 0; y < place.height(); y += Side)
        for (int x = y / Side % 2 * Side; x < place.width(); x += 2 * Side)
            painter.fillRect(QRect(place.x() + x, place.y() + y, Side, Side) & place, QColor(0xCCCCCC));
}
