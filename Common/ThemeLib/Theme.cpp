#include "Common/ThemeLib/Theme.h"

#include "Common/ThemeLib/CMirellThemeManager.h"
#include "Common/ThemeLib/CMirellVisualStyle.h"
#include "Common/Utils/ResourceLibrary.h"

#include <QFontDatabase>
#include <QLoggingCategory>
#include <QPainter>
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
    QApplication::setWindowIcon(MakeProgramIcon());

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
