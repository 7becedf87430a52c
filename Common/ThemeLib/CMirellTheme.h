// CMirellTheme: one named set of colours for the whole interface, light or dark.
#pragma once

#include "Common/ThemeLib/Renderable.h"

class CMirellTheme {
public:
    enum class Template { Light, Dark }; // where its built-in colours come from

    // The string number is that of the name which the user reads; 0: its own name.
    CMirellTheme(std::string name, Template base, int stringId = 0);

    [[nodiscard]] const std::string& GetName() const { return m_name; }
    [[nodiscard]] Template GetTemplate() const { return m_template; }
    [[nodiscard]] int GetStringId() const { return m_stringId; }
    [[nodiscard]] bool IsDark() const { return m_template == Template::Dark; }

    // One of the roots of ThemeDefaults.inc, such as "Globals" or "ToolBar"; the stand-in "Dummy" for another key.
    [[nodiscard]] std::shared_ptr<Theme::Renderable> GetElement(const std::string& key) const;
    void ForEachElement(
        const std::function<void(const std::string&, const std::shared_ptr<Theme::Renderable>&)>& visit) const;

    void Load(const Json::Value& colors);
    void Save(Json::Value& colors) const;

private:
    std::string m_name;
    Template m_template;
    int m_stringId;
    Theme::Renderable m_roots;
};
