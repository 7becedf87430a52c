#include "Common/ZozuDez/Tools/Colours/CDrawingColours.h"

#include "Common/ThemeLib/Color/CAdvancedColorPickerDialog.h"
#include "Common/Utils/QtValues.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Common/ZozuDez/View/EditSettingsKey.h"

using namespace Qt::StringLiterals;

namespace orv {

namespace {

using enum DrawingColour;

QString NameOf(DrawingColour which)
{
    return which == Foreground ? u"EMDrawingForegroundColor"_s : u"EMDrawingBackgroundColor"_s;
}

} // namespace

CDrawingColours& CDrawingColours::Instance()
{
    static CDrawingColours s_colours;
    return s_colours;
}

CDrawingColours::CDrawingColours()
{
    for (const DrawingColour which : {Foreground, Background})
        m_colours[size_t(which)]
            = ToQColor(ColorRef(EditSettingsKey(u"Edit"_s).GetDWORD(NameOf(which), uint32_t(ToColorRef(Get(which))))));
}

void CDrawingColours::Set(DrawingColour which, const QColor& colour)
{
    const ColorRef value = ToColorRef(colour);
    if (!colour.isValid() || value == ToColorRef(Get(which)))
        return;
    m_colours[size_t(which)] = ToQColor(value);
    std::ignore = EditSettingsKey(u"Edit"_s).SetDWORD(NameOf(which), uint32_t(value));
    Q_EMIT Changed();
}

void CDrawingColours::Swap()
{
    const auto [foreground, background] = m_colours;
    Set(Foreground, background);
    Set(Background, foreground);
}

void CDrawingColours::Reset()
{
    Set(Foreground, Qt::black);
    Set(Background, Qt::white);
}

void CDrawingColours::Ask(QWidget* owner, DrawingColour which)
{
    const QString title = which == Foreground ? Str(27981, "Foreground colour") : Str(27982, "Background colour");
    if (const std::optional<QColor> colour = CAdvancedColorPickerDialog::Pick(owner, Get(which), title))
        Set(which, *colour);
}

} // namespace orv
