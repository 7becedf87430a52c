// Theme::Renderable: one element of a theme, with its colours and its child elements by key.
//
// A colour is found by walking from one of the theme's roots down to its element:
// "EditPanel" → "Group" → "BackgroundInactive". The theme document holds the same path.
// Lookups never fail: what isn't there answers a stand-in.
#pragma once

#include "Common/Base/Values.h"

#include <QColor>

#include <functional>
#include <memory>
#include <string>
#include <unordered_map>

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

    void SetColor(const std::string& key, orv::ColorRef color) { m_colors[key] = color; }
    [[nodiscard]] orv::ColorRef GetColorRef(const std::string& key) const;
    [[nodiscard]] QColor GetColor(const std::string& key, int alpha = 255) const; // opaque black when there is none

    [[nodiscard]] std::shared_ptr<Renderable> GetChild(const std::string& key) const;
    std::shared_ptr<Renderable> AddChild(const std::string& key, const std::string& name);

    void ForEachColor(const std::function<void(const std::string&, orv::ColorRef&)>& visit);
    void ForEachChild(const std::function<void(const std::string&, const std::shared_ptr<Renderable>&)>& visit) const;

    // Takes the colours that the document gives for this element and its children, and leaves the others.
    // Keys that the element doesn't have are ignored.
    void Load(const Json::Value& parent);
    void Save(Json::Value& parent) const;

private:
    std::string m_name; // the element's key in the theme document
    std::unordered_map<std::string, orv::ColorRef> m_colors;
    std::unordered_map<std::string, std::shared_ptr<Renderable>> m_children;
};

} // namespace Theme
