#include "Common/ThemeLib/TextSize.h"

#include "Common/Platform/CDesktopSetting.h"
#include "Common/Settings/COptions.h"
#include "Common/ThemeLib/CMirellDialog.h"
#include "Common/ThemeLib/Look.h"
#include "Common/Utils/RegKey.h"

#include <QApplication>
#include <QEvent>
#include <QFontDatabase>
#include <QLayout>
#include <QScreen>
#include <QWidget>

using namespace Qt::StringLiterals;

namespace {

constexpr int s_design = 13, s_least = 11, s_most = 20;
constexpr QLatin1StringView s_value{"TextSize"};
constexpr char s_width[] = "TextWidth"; // a property of widgets: in pixels of the design
constexpr char s_fits[] = "FitsText";   // a property of open dialogs: the largest texts that they had room for

int InRange(double pixels)
{
    return std::clamp(qRound(pixels), s_least, s_most);
}

double Pixels(double points)
{
    return points * 96 / 72; // larger screens have a scale, which comes on top
}

// On many desktops Qt doesn't know the font, and answers a stand-in of its own. Without a screen there is no desktop.
std::optional<int> FromQt()
{
    if (QGuiApplication::platformName() == "offscreen"_L1)
        return {};
    const QFont font = QFontDatabase::systemFont(QFontDatabase::GeneralFont);
    if (font.family() == "Sans Serif"_L1 && font.pointSize() == 9)
        return {};
    return InRange(font.pixelSize() > 0 ? font.pixelSize() : Pixels(font.pointSizeF()));
}

orv::RegKey Settings()
{
    return {orv::RegRoot::User, QString::fromUtf16(orv::ApplicationKeyPath)};
}

struct Desktop {
    double points = 0, scale = 1;
    void (*change)(int);

    void Tell() const
    {
        const int size = points > 0 ? InRange(Pixels(points * scale)) : s_design;
        Settings().SetDWORD(s_value, static_cast<uint32_t>(size));
        if (size != QGuiApplication::font().pixelSize()) // another program of ours may have stored it
            change(size);
    }
};

// Where Qt knows the desktop's font, it also hears of another one.
class CThemeWatch : public QObject {
public:
    explicit CThemeWatch(void (*change)(int))
        : QObject(qApp)
        , m_change(change)
    {
        qApp->installEventFilter(this);
    }

    bool eventFilter(QObject* /*object*/, QEvent* event) override
    {
        if (event->type() == QEvent::ThemeChange)
            if (const int size = GetTextSize(); size != QApplication::font().pixelSize())
                m_change(size);
        return false;
    }

private:
    void (*m_change)(int);
};

} // namespace

int GetTextSize()
{
    if (const auto size = FromQt())
        return *size;
    return InRange(Settings().GetDWORD(s_value, s_design));
}

void WhenTextSizeChanges(void (*change)(int pixels))
{
    if (FromQt()) {
        new CThemeWatch(change);
        return;
    }
    const auto desktop = std::make_shared<Desktop>();
    desktop->change = change;
    const QString group = u"org.gnome.desktop.interface"_s;
    // Under X11 the desktop's scale of texts is part of the screen's resolution, which Qt follows.
    if (QGuiApplication::platformName().startsWith("wayland"_L1))
        new orv::CDesktopSetting(qApp, group, u"text-scaling-factor"_s, [desktop](const QVariant& value) {
            desktop->scale = value.toDouble() > 0 ? value.toDouble() : 1;
            if (desktop->points > 0)
                desktop->Tell();
        });
    new orv::CDesktopSetting(qApp, group, u"font-name"_s, [desktop](const QVariant& value) { // "Cantarell 11"
        desktop->points = value.toString().section(u' ', -1).toDouble();
        desktop->Tell();
    });
}

void FixTextWidth(QWidget* widget, int pixels)
{
    widget->setProperty(s_width, pixels);
    widget->setFixedWidth(Look::ForText(pixels));
}

// Their minimum size doesn't know how many lines a text takes. One that fills the screen has all the room there is.
static void GrowDialogs(int before, int now)
{
    QCoreApplication::sendPostedEvents(nullptr, QEvent::LayoutRequest); // else the layouts answer what was
    for (QWidget* const window : QApplication::topLevelWidgets()) {
        if (!qobject_cast<CMirellDialog*>(window) || !window->isVisible())
            continue;
        const int fits = std::max(before, window->property(s_fits).toInt());
        window->setProperty(s_fits, std::max(fits, now));
        if (now < before || window->isMaximized()) // smaller texts have room where they are
            continue;
        const QRect room = window->screen()->availableGeometry();
        const int width = std::min(window->width() * std::max(fits, now) / fits, room.width());
        const int height = std::max(window->height(), window->layout()->totalHeightForWidth(width));
        QRect place(window->geometry().topLeft(), QSize(width, std::min(height, room.height())));
        place.moveRight(std::min(place.right(), room.right()));
        place.moveBottom(std::min(place.bottom(), room.bottom()));
        window->setGeometry(place);
    }
}

void FollowTextSize(int before, int now)
{
    for (QWidget* const widget : QApplication::allWidgets()) {
        if (widget->testAttribute(Qt::WA_SetFont) && widget->font().pixelSize() > 0) {
            QFont font = widget->font();
            font.setPixelSize(qRound(double(font.pixelSize()) * now / before));
            widget->setFont(font);
        }
        if (const int width = widget->property(s_width).toInt())
            widget->setFixedWidth(Look::ForText(width));
    }
    // The others' fonts change only with the next event.
    QMetaObject::invokeMethod(
        qApp, [=] { GrowDialogs(before, now); }, Qt::QueuedConnection);
}
