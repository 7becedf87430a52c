#include "Common/ThemeLib/CMirellTheme.h"

#include <json/json.h>

#include <algorithm>
#include <string_view>
#include <utility>

namespace {

struct ThemeColorRow {
    const char *path, *key;       // "Button/Push", "Border"
    const char* token;            // null: it has colours of its own
    uint32_t light, medium, dark; // 0xRRGGBB
};

constexpr ThemeColorRow s_rows[] = {
#define V(path, key, light, medium, dark) {path, key, nullptr, light, medium, dark},
#define D(path, key, token) {path, key, token, 0, 0, 0},
#include "Common/ThemeLib/ThemeDefaults.inc"
#undef V
#undef D
};

// Documents from before there were tokens named these, and meant every surface or text of that kind.
constexpr struct {
    const char *token, *element, *key;
} s_oldNames[] = {{"Frame", "Frame/Caption", "Background"}, {"Canvas", "Modes/View", "Background"},
    {"Pane", "ControlBar", "Background"}, {"Bar", "ToolBar", "Background"}, {"Raised", "Button/Push", "Background"},
    {"Hover", "ToolBar/Button", "Highlight0"}, {"Pressed", "ToolBar/Button", "Pressed0"},
    {"Checked", "ToolBar/Button", "Checked0"}, {"Field", "Edit", "Background"}, {"Line", "ToolBar", "Separator"},
    {"Gap", "ControlBar", "Separator"}, {"Track", "ScrollBar/Thumb", "Normal"}, {"Text", "Globals", "WindowText"},
    {"Dim", "FileListController", "LabelText"}, {"Off", "Globals", "GrayedText"}, {"Faint", "Globals", "Prompt"},
    {"Accent", "Frame", "Accent"}, {"Link", "Frame", "AccentText"}, {"Select", "Globals", "Hilite"},
    {"SelectText", "Globals", "TextHilite"}};

// Calls for each key of "Button/Push".
template<typename F>
void ForEachKey(std::string_view path, F&& visit)
{
    for (size_t start = 0; start <= path.size();) {
        const size_t end = std::min(path.find('/', start), path.size());
        visit(std::string(path.substr(start, end - start)));
        start = end + 1;
    }
}

Json::Value TokensOfOldDocument(const Json::Value& colors)
{
    Json::Value result;
    for (const auto& old : s_oldNames) {
        const Json::Value* value = &colors;
        ForEachKey(old.element, [&](const std::string& key) {
            if (value->isObject())
                value = &std::as_const(*value)[key];
        });
        if (value->isObject() && (*value)[old.key].isString())
            result["Look"][old.token] = (*value)[old.key];
    }
    return result;
}

} // namespace

CMirellTheme::CMirellTheme(std::string name, Template base, int stringId)
    : m_name(std::move(name))
    , m_template(base)
    , m_stringId(stringId)
    , m_roots("Colors")
{
    // The rows of an element follow each other, so its place is looked up once.
    std::string_view path;
    std::shared_ptr<Theme::Renderable> element;
    for (const ThemeColorRow& row : s_rows) {
        if (path != row.path) {
            path = row.path;
            element = nullptr;
            ForEachKey(path, [&](const std::string& key) { element = (element ? *element : m_roots).AddChild(key); });
        }
        if (row.token)
            m_derived.push_back({element, row.key, row.token});
        const uint32_t rgb = base == Template::Light ? row.light : base == Template::Dark ? row.dark : row.medium;
        element->SetThemeColor(
            row.key, orv::MakeColorRef(static_cast<int>(rgb >> 16), static_cast<int>(rgb >> 8), static_cast<int>(rgb)));
    }
    Refresh();
}

std::shared_ptr<Theme::Renderable> CMirellTheme::GetElement(const std::string& path) const
{
    std::shared_ptr<Theme::Renderable> element;
    ForEachKey(path, [&](const std::string& key) { element = (element ? *element : m_roots).GetChild(key); });
    return element;
}

void CMirellTheme::ForEachElement(
    const std::function<void(const std::string&, const std::shared_ptr<Theme::Renderable>&)>& visit) const
{
    m_roots.ForEachChild(visit);
}

void CMirellTheme::Refresh()
{
    const auto tokens = GetElement("Look");
    const bool isAccentLight = tokens->GetColor("Accent").lightnessF() > .5; // what stands on it must be readable
    tokens->SetThemeColor("OnAccent", isAccentLight ? orv::MakeColorRef(16, 16, 16) : orv::MakeColorRef(255, 255, 255));

    for (const Derived& derived : m_derived)
        derived.element->SetThemeColor(derived.key, tokens->GetColorRef(derived.token));
}

bool CMirellTheme::IsDerived(const Theme::Renderable& element, const std::string& key) const
{
    return std::ranges::any_of(m_derived, [&](const Derived& derived) {
        return derived.element.get() == &element && derived.key == key
            && element.GetColorRef(key) == GetElement("Look")->GetColorRef(derived.token);
    });
}

void CMirellTheme::Load(const Json::Value& colors, GivenBy giver)
{
    m_roots.ForEachChild([&](const std::string&, const auto& root) { root->Load(colors, giver); });
    if (!colors.isMember("Look"))
        GetElement("Look")->Load(TokensOfOldDocument(colors), giver);
    Refresh();
}

void CMirellTheme::Save(Json::Value& colors) const
{
    m_roots.ForEachChild([&](const std::string&, const auto& root) { root->Save(colors); });
    if (!colors.empty() && !colors.isMember("Look"))
        colors["Look"] = Json::Value(Json::objectValue); // the sign of a document that knows tokens
}
