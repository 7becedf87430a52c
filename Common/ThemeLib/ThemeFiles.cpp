#include "Common/ThemeLib/ThemeFiles.h"

#include "Common/Platform/Files.h"
#include "Common/ThemeLib/CMirellThemeManager.h"

#include <QDir>
#include <QFile>
#include <QStandardPaths>

using namespace Qt::StringLiterals;

namespace {

DamagedThemeFile s_damaged;
bool s_isSavedDamaged = false;

QString SavedFile()
{
    return GetThemesFolder() + u"/Saved.json"_s;
}

bool Load(const QString& path, CMirellTheme::GivenBy giver)
{
    if (!QFile::exists(path))
        return true;
    const auto loaded = CMirellThemeManager::Get().LoadFromFile(path, giver);
    if (!loaded)
        s_damaged = {path, QString::fromStdString(loaded.error().message)};
    return bool(loaded);
}

} // namespace

QString GetThemesFolder() // of the suite, whichever program asks
{
    return QStandardPaths::writableLocation(QStandardPaths::GenericConfigLocation) + u"/MirellDesk/Themes"_s;
}

void LoadThemeFiles()
{
    Load(GetThemesFolder() + u"/Themes.json"_s, CMirellTheme::GivenBy::Document);
    s_isSavedDamaged = !Load(SavedFile(), CMirellTheme::GivenBy::Person);
}

orv::Result<> SaveThemes()
{
    if (!QDir().mkpath(GetThemesFolder()))
        return orv::Failure("the folder can't be made");
    if (s_isSavedDamaged) // somebody may still mend it
        if (const auto moved = orv::MoveToTrash(SavedFile()); !moved)
            return moved;
    s_isSavedDamaged = false;
    return CMirellThemeManager::Get().SaveToFile(SavedFile());
}

DamagedThemeFile TakeDamagedThemeFile()
{
    return std::exchange(s_damaged, {});
}
