// CMirellTheme: one named set of colours for the whole interface, light or dark.
//
// About 25 tokens in the element "Look" make a theme. Every other colour is derived from one of them, or is given.
#pragma once

#include "Common/ThemeLib/Renderable.h"

class CMirellTheme {
public:
    enum class Template { Light, Dark, Medium }; // where its built-in colours come from

    // The string number is that of the name which the user reads; 0: its own name.
    CMirellTheme(std::string name, Template base, int stringId = 0);

    [[nodiscard]] const std::string& GetName() const { return m_name; }
    [[nodiscard]] Template GetTemplate() const { return m_template; }
    [[nodiscard]] int GetStringId() const { return m_stringId; }
    [[nodiscard]] bool IsDark() const { return m_template != Template::Light; }

    // An element of ThemeDefaults.inc, such as "Look" or "Button/Push"; the stand-in "Dummy" for another path.
    [[nodiscard]] std::shared_ptr<Theme::Renderable> GetElement(const std::string& path) const;
    void ForEachElement(
        const std::function<void(const std::string&, const std::shared_ptr<Theme::Renderable>&)>& visit) const;

    // The colour follows a token.
    [[nodiscard]] bool IsDerived(const Theme::Renderable& element, const std::string& key) const;
    // Derives colours anew, after one was changed in its element.
    void Refresh();

    using GivenBy = Theme::Renderable::GivenBy;
    void Load(const Json::Value& colors, GivenBy giver);
    void Save(Json::Value& colors) const; // what the person chose

private:
    std::string m_name;
    Template m_template;
    int m_stringId;
    Theme::Renderable m_roots;
    struct Derived {
        std::shared_ptr<Theme::Renderable> element;
        const char *key, *token;
    };
    std::vector<Derived> m_derived;
};
