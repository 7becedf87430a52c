#include "Common/ThemeLib/TextSize.h"

#include "Common/Platform/CDesktopSetting.h"
#include "Common/Settings/COptions.h"
#include "Common/ThemeLib/CMirellDialog.h"
#include "Common/ThemeLib/Look.h"
#include "Common/Utils/RegKey.h"

#include <QApplication>
#include <QEvent>
#include <QFontDatabase>
#include <QLabel>
#include <QLayout>
#include <QScreen>
#include <QTextBoundaryFinder>
#include <QWidget>
#include <QWindow>

using namespace Qt::StringLiterals;

namespace {

constexpr int s_design = 13, s_least = 11, s_most = 20;
constexpr QLatin1StringView s_value{"TextSize"};
constexpr char s_width[] = "TextWidth";    // a property of widgets: in pixels of the design
constexpr char s_dialog[] = "DialogWidth"; // one of dialogs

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

// Larger texts make a dialog wider, and it gives that back. For smaller ones it keeps the width that it was given.
struct DialogWidth {
    int given = 0, text = 0; // for texts of that size
    int now = 0;             // what was made of it
};

DialogWidth GetWidth(const QWidget& dialog, int text)
{
    const auto known = dialog.property(s_dialog).value<DialogWidth>();
    const int width = dialog.normalGeometry().width();
    return known.now == width ? known : DialogWidth{width, text, width}; // else somebody has changed it since
}

void Resize(QWidget& dialog, const QSize& size)
{
    const QWindow* const window = dialog.windowHandle();
    const QRect room
        = dialog.screen()->availableGeometry().marginsRemoved(window ? window->frameMargins() : QMargins());
    QRect place(dialog.geometry().topLeft(), size.boundedTo(room.size()));
    place.moveRight(std::min(place.right(), room.right()));
    place.moveBottom(std::min(place.bottom(), room.bottom()));
    dialog.setGeometry(place);
}

void SetWidth(QWidget& dialog, DialogWidth width, int text)
{
    Resize(dialog, {width.given * std::max(text, width.text) / width.text, dialog.height()});
    width.now = dialog.width();
    dialog.setProperty(s_dialog, QVariant::fromValue(width));
}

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

void SetDialogWidth(QWidget& dialog, int pixels)
{
    dialog.resize(Look::ForText(pixels), dialog.height());
    dialog.setProperty(s_dialog, QVariant::fromValue(DialogWidth{pixels, s_design, dialog.width()}));
}

void BreakLongWords(QLabel& label)
{
    constexpr qsizetype LongWord = 40;
    constexpr QChar Break(0x200B);
    const QString text = label.text();
    QTextBoundaryFinder letters(QTextBoundaryFinder::Grapheme, text), words(QTextBoundaryFinder::Line, text);
    QString broken;
    for (qsizetype word = 0, last = 0, end = 0; (end = letters.toNextBoundary()) > 0; last = end) {
        broken += QStringView(text).sliced(last, end - last);
        words.setPosition(end);
        if (words.isAtBoundary())
            word = end;
        else if (end - word >= LongWord)
            broken += Break;
    }
    if (broken == text)
        return;
    label.setAccessibleName(text); // read aloud without the breaks
    label.setText(broken);
}

void StoreDialogPlace(const QWidget& dialog, const orv::RegKey& key, const QString& value)
{
    const DialogWidth width = GetWidth(dialog, QApplication::font().pixelSize());
    key.SetBinary(value, dialog.saveGeometry());
    key.SetDWORD(value + QLatin1StringView(s_width), uint32_t(width.given));
    key.SetDWORD(value + s_value, uint32_t(width.text));
}

void RestoreDialogPlace(QWidget& dialog, const orv::RegKey& key, const QString& value)
{
    const auto place = key.QueryValue(value);
    if (!place || !dialog.restoreGeometry(*place) || dialog.isMaximized())
        return;
    const int given = int(key.GetDWORD(value + QLatin1StringView(s_width), 0)),
              text = int(key.GetDWORD(value + s_value, 0));
    if (given > 0 && text == InRange(text))
        SetWidth(dialog, {given, text}, QApplication::font().pixelSize());
}

void FitDialogHeight(QWidget& dialog)
{
    QCoreApplication::sendPostedEvents(nullptr, QEvent::LayoutRequest); // else the layouts answer what was
    const int height = dialog.layout()->totalHeightForWidth(dialog.width());
    if (height > dialog.height() && !dialog.isMaximized())
        Resize(dialog, {dialog.width(), height});
}

// One that fills the screen has all the room there is.
static void FitDialogs(int text)
{
    QCoreApplication::sendPostedEvents(nullptr, QEvent::LayoutRequest); // for their least widths
    for (QWidget* const window : QApplication::topLevelWidgets())
        if (qobject_cast<CMirellDialog*>(window) && window->isVisible() && !window->isMaximized()) {
            SetWidth(*window, window->property(s_dialog).value<DialogWidth>(), text);
            FitDialogHeight(*window);
        }
}

void FollowTextSize(int before, int now)
{
    for (QWidget* const widget : QApplication::allWidgets()) {
        if (qobject_cast<CMirellDialog*>(widget)) // before its layout makes it wider
            widget->setProperty(s_dialog, QVariant::fromValue(GetWidth(*widget, before)));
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
        qApp, [=] { FitDialogs(now); }, Qt::QueuedConnection);
}
