// Theme::Renderable: one element of a theme, with its colours and its child elements by key.
//
// A colour is found by walking from one of the theme's roots down to its element:
// "ControlBar" → "Caption" → "TextActive". The theme document holds the same path.
// Lookups never fail: what isn't there answers a stand-in.
#pragma once

#include "Common/Base/Values.h"

#include <QColor>

#include <functional>
#include <memory>
#include <optional>
#include <string>
#include <vector>

namespace Json {
class Value;
}

namespace Theme {

// What GetColorRef answers for a key that the element doesn't have.
constexpr auto InvalidColor = static_cast<orv::ColorRef>(0xFFFFFFFF);

class Renderable {
public:
    explicit Renderable(std::string name);

    [[nodiscard]] const std::string& GetName() const { return m_name; }

    [[nodiscard]] orv::ColorRef GetColorRef(const std::string& key) const;
    [[nodiscard]] QColor GetColor(const std::string& key, int alpha = 255) const; // opaque black when there is none

    // What the person chose comes before what a document gives, and that before the theme's own colour.
    void SetColor(const std::string& key, orv::ColorRef color);
    void ResetColor(const std::string& key); // takes the person's choice back
    [[nodiscard]] bool IsColorSet(const std::string& key) const;
    void SetThemeColor(const std::string& key, orv::ColorRef color);

    [[nodiscard]] std::shared_ptr<Renderable> GetChild(const std::string& key) const;
    std::shared_ptr<Renderable> AddChild(const std::string& key);

    // In the order in which they were added.
    void ForEachColor(const std::function<void(const std::string&, orv::ColorRef)>& visit) const;
    void ForEachChild(const std::function<void(const std::string&, const std::shared_ptr<Renderable>&)>& visit) const;

    // Takes the colours that the document gives for this element and its children, and leaves the others.
    // Keys that the element doesn't have are ignored.
    enum class GivenBy { Document, Person };
    void Load(const Json::Value& parent, GivenBy giver);
    void Save(Json::Value& parent) const; // what the person chose

private:
    struct Color {
        std::string key;
        orv::ColorRef ofTheme;
        std::optional<orv::ColorRef> ofDocument, ofPerson;
        [[nodiscard]] orv::ColorRef Get() const { return ofPerson.value_or(ofDocument.value_or(ofTheme)); }
    };
    [[nodiscard]] const Color* Find(const std::string& key) const;
    Color& FindOrAdd(const std::string& key);

    std::string m_name; // the element's key in the theme document
    std::vector<Color> m_colors;
    std::vector<std::shared_ptr<Renderable>> m_children;
};

} // namespace Theme
