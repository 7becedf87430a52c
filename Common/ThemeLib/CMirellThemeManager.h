// CMirellThemeManager: all themes by name, and the current one. User-interface thread only.
#pragma once

#include "Common/Base/Result.h"
#include "Common/ThemeLib/CMirellTheme.h"

#include <QString>

#include <map>

class CMirellThemeManager {
public:
    static CMirellThemeManager& Get();

    // False when no theme has this name; then the current one stays. Windows are repainted by
    // ApplyThemeChangeToAllWindows.
    bool SetCurrentTheme(const std::string& name);
    [[nodiscard]] std::shared_ptr<CMirellTheme> GetCurrentTheme() const { return m_current; }
    [[nodiscard]] std::shared_ptr<CMirellTheme> GetTheme(const std::string& name) const;
    void ForEachTheme(const std::function<void(const std::string&, const std::shared_ptr<CMirellTheme>&)>& visit) const;

    // A theme document changes the colours that it names, and adds the themes that aren't known yet.
    // What it can't use is left out, so a damaged document leaves all themes as they were.
    orv::Result<> LoadFromFile(const QString& path, CMirellTheme::GivenBy giver = CMirellTheme::GivenBy::Document);
    // What the person chose in the theme editor.
    [[nodiscard]] orv::Result<> SaveToFile(const QString& path) const;

    // Grows with every change of the current colours; whoever keeps colours compares it.
    [[nodiscard]] int GetGeneration() const { return m_generation; }
    void OnColorsChanged() { ++m_generation; } // after an element was changed in place

private:
    CMirellThemeManager();
    void ReadDocument(const Json::Value& document, CMirellTheme::GivenBy giver);

    std::map<std::string, std::shared_ptr<CMirellTheme>> m_themes;
    std::shared_ptr<CMirellTheme> m_current; // always one
    int m_generation = 0;
};
