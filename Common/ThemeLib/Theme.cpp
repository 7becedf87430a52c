#include "Common/ThemeLib/Theme.h"

#include "Common/ThemeLib/CMirellThemeManager.h"
#include "Common/ThemeLib/CMirellVisualStyle.h"
#include "Common/ThemeLib/QtTexts.h"
#include "Common/ThemeLib/TextSize.h"
#include "Common/ThemeLib/ThemeFiles.h"
#include "Common/Utils/ResourceLibrary.h"

#include <QLoggingCategory>
#include <QPainter>
#include <QWidget>

#include <mutex>

namespace {

Q_LOGGING_CATEGORY(log, "orv.theme")

QColor FindColor(const char* path)
{
    const std::string_view whole(path);
    const size_t slash = whole.rfind('/');
    const auto element = GetCurrentTheme()->GetElement(std::string(whole.substr(0, slash)));
    const std::string key(whole.substr(slash + 1));
    if (element->GetColorRef(key) == Theme::InvalidColor)
        qCWarning(log, "no colour %s", path);
    return element->GetColor(key);
}

// It brings its own ground, for task bars and title bars of any colour.
QIcon MakeProgramIcon()
{
    QIcon icon;
    for (const int size : {16, 32, 64, 128}) {
        QPixmap picture(size, size);
        picture.fill(Qt::transparent);
        QPainter painter(&picture);
        painter.setRenderHint(QPainter::Antialiasing);
        painter.setPen(Qt::NoPen);
        painter.setBrush(QColor(0x2F74AD));
        painter.drawRoundedRect(picture.rect(), size / 5.0, size / 5.0);
        const int margin = size / 7;
        TintedIcon(QStringLiteral("camera2"), Qt::white)
            .paint(&painter, picture.rect().adjusted(margin, margin, -margin, -margin));
        painter.end();
        icon.addPixmap(picture);
    }
    return icon;
}

void SetTextSize(int pixels)
{
    const int before = QApplication::font().pixelSize();
    QFont font(QStringLiteral("Inter"));
    font.setPixelSize(pixels);
    font.setHintingPreference(QFont::PreferNoHinting);
    QApplication::setFont(font);
    if (before > 0 && before != pixels)
        FollowTextSize(before, pixels);
}

// Qt paints these texts and grounds by itself. A palette for a class costs time, so it gets one only where the theme
// has another colour for it than for everything.
void GiveOwnColours(const QPalette& common)
{
    using Role = QPalette::ColorRole;
    static constexpr struct {
        const char* className;
        QPalette::ColorGroup group;
        Role role;
        const char* color;
    } s_own[] = {{"QMainWindow", QPalette::All, Role::Window, "ControlBar/Background"}, // seen behind the panes
        {"QDialog", QPalette::All, Role::Window, "Dialog/Background"},
        {"QGroupBox", QPalette::Active, Role::WindowText, "Dialog/Group/Text"},
        {"QTreeView", QPalette::Active, Role::Text, "TreeView/Text"},
        {"QLineEdit", QPalette::Active, Role::Text, "Edit/Text"},
        {"QLineEdit", QPalette::Disabled, Role::Text, "Edit/TextDisabled"}};
    for (const auto& own : s_own) {
        const auto group = own.group == QPalette::All ? QPalette::Active : own.group;
        if (ThemeColor(own.color) == common.color(group, own.role))
            continue;
        QPalette palette = QApplication::palette(own.className);
        palette.setColor(own.group, own.role, ThemeColor(own.color));
        if (own.group == QPalette::Active)
            palette.setColor(QPalette::Inactive, own.role, ThemeColor(own.color));
        QApplication::setPalette(palette, own.className);
    }
}

} // namespace

std::shared_ptr<CMirellTheme> GetCurrentTheme()
{
    return CMirellThemeManager::Get().GetCurrentTheme();
}

QColor ThemeColor(const char* path)
{
    static QHash<const char*, QColor> s_colors;
    static int s_generation = -1;

    const int generation = CMirellThemeManager::Get().GetGeneration();
    if (s_generation != generation) {
        s_colors.clear();
        s_generation = generation;
    }
    auto found = s_colors.constFind(path);
    if (found == s_colors.constEnd())
        found = s_colors.insert(path, FindColor(path));
    return *found;
}

void StartTheme(const QString& name)
{
    static_cast<void>(orv::ResourceLibrary::LanguageId()); // registers the packed file in which the icons lie

    QApplication::setStyle(new CMirellVisualStyle);
    SetTextSize(GetTextSize());
    QApplication::setWindowIcon(MakeProgramIcon());

    static std::once_flag s_once; // a question before the first window starts it, too
    std::call_once(s_once, [] {
        UseOwnTextsForQt();
        WhenTextSizeChanges(SetTextSize);
        LoadThemeFiles();
    });
    auto& manager = CMirellThemeManager::Get();
    if (!manager.SetCurrentTheme(name.toStdString()))
        manager.SetCurrentTheme("Dark");
    ApplyThemeChangeToAllWindows();
}

void ApplyThemeChangeToAllWindows()
{
    const QPalette palette = CMirellVisualStyle::MakePalette();
    QApplication::setPalette(palette); // sends PaletteChange to every widget
    GiveOwnColours(palette);
    for (QWidget* widget : QApplication::allWidgets())
        widget->update();
}
