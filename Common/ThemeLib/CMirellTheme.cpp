#include "Common/ThemeLib/CMirellTheme.h"

#include <json/json.h>

#include <string_view>

namespace {

struct DefaultColor {
    const char* path;     // of the element: "Button/Push"
    const char* key;      // null: the element only, without a colour of its own
    uint32_t light, dark; // 0xRRGGBB
};

constexpr DefaultColor s_defaults[] = {
#define D(path, key, light, dark) {path, key, light, dark},
#define E(path) {path, nullptr, 0, 0},
#include "Common/ThemeLib/ThemeDefaults.inc"
#undef D
#undef E
};

// One pane's settings stand in the document under a shorter name than the one that windows ask for.
std::string DocumentName(std::string_view path, std::string_view key)
{
    return path == "Pane/DevelopPresets" ? "DevelopPreset" : std::string(key);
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
    for (const DefaultColor& row : s_defaults) {
        if (path != row.path) {
            path = row.path;
            element = nullptr;
            for (size_t start = 0; start <= path.size();) {
                const size_t end = std::min(path.find('/', start), path.size());
                const auto key = path.substr(start, end - start);
                auto& parent = element ? *element : m_roots;
                element = parent.AddChild(std::string(key), DocumentName(path.substr(0, end), key));
                start = end + 1;
            }
        }
        if (row.key) {
            const uint32_t rgb = IsDark() ? row.dark : row.light;
            element->SetColor(row.key,
                orv::MakeColorRef(static_cast<int>(rgb >> 16), static_cast<int>(rgb >> 8), static_cast<int>(rgb)));
        }
    }
}

std::shared_ptr<Theme::Renderable> CMirellTheme::GetElement(const std::string& key) const
{
    return m_roots.GetChild(key);
}

void CMirellTheme::ForEachElement(
    const std::function<void(const std::string&, const std::shared_ptr<Theme::Renderable>&)>& visit) const
{
    m_roots.ForEachChild(visit);
}

void CMirellTheme::Load(const Json::Value& colors)
{
    m_roots.ForEachChild([&](const std::string&, const auto& root) { root->Load(colors); });
}

void CMirellTheme::Save(Json::Value& colors) const
{
    m_roots.ForEachChild([&](const std::string&, const auto& root) { root->Save(colors); });
}
