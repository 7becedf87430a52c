#include "Common/ThemeLib/Theme.h"

#include "Common/ThemeLib/CMirellThemeManager.h"
#include "Common/ThemeLib/CMirellVisualStyle.h"
#include "Common/Utils/ResourceLibrary.h"

#include <QFontDatabase>
#include <QLoggingCategory>
#include <QStandardPaths>
#include <QWidget>

namespace {

Q_LOGGING_CATEGORY(log, "orv.theme")

QColor FindColor(const char* path)
{
    const QList<QByteArray> keys = QByteArray(path).split('/');
    auto element = GetCurrentTheme()->GetElement(keys.first().toStdString());
    for (const QByteArray& key : keys.mid(1, keys.size() - 2))
        element = element->GetChild(key.toStdString());

    const std::string key = keys.last().toStdString();
    if (element->GetColorRef(key) == Theme::InvalidColor)
        qCWarning(log, "no colour %s", path);
    return element->GetColor(key);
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
    static_cast<void>(orv::ResourceLibrary::LanguageId()); // registers the packed file in which the themes lie

    QApplication::setStyle(new CMirellVisualStyle);

    QFont font(QStringLiteral("Inter"));
    font.setPixelSize(13);
    font.setHintingPreference(QFont::PreferNoHinting);
    QApplication::setFont(font);
    QApplication::setWindowIcon(TintedIcon(QStringLiteral("camera2"), QColor(0x5E9CCF))); // on light and dark task bars

    auto& manager = CMirellThemeManager::Get();
    if (const auto shipped = manager.LoadFromFile(QStringLiteral(":/theme/theme.json")); !shipped)
        qCWarning(log, "%s", shipped.error().message.c_str());
    const QString own = QStandardPaths::locate(QStandardPaths::AppConfigLocation, QStringLiteral("Themes/Themes.json"));
    if (!own.isEmpty())
        if (const auto loaded = manager.LoadFromFile(own); !loaded)
            qCWarning(log, "%s", loaded.error().message.c_str());

    if (!manager.SetCurrentTheme(name.toStdString()))
        manager.SetCurrentTheme("Dark");
    ApplyThemeChangeToAllWindows();
}

void ApplyThemeChangeToAllWindows()
{
    QApplication::setPalette(CMirellVisualStyle::MakePalette()); // sends PaletteChange to every widget
    for (QWidget* widget : QApplication::allWidgets())
        widget->update();
}
