#include "Common/ThemeLib/Renderable.h"

#include "Common/Utils/QtValues.h"

#include <fmt/format.h>
#include <json/json.h>

#include <cstdio>

namespace Theme {

namespace {

// "#RRGGBB", as in "#6495B4"; anything else is black.
orv::ColorRef ParseColor(const std::string& text)
{
    unsigned rgb = 0;
    if (std::sscanf(text.c_str(), "#%6X", &rgb) != 1)
        return orv::MakeColorRef(0, 0, 0);
    return orv::MakeColorRef(static_cast<int>(rgb >> 16), static_cast<int>(rgb >> 8), static_cast<int>(rgb));
}

std::string FormatColor(orv::ColorRef color)
{
    const auto bits = static_cast<uint32_t>(color);
    return fmt::format("#{:02X}{:02X}{:02X}", bits & 255, bits >> 8 & 255, bits >> 16 & 255);
}

} // namespace

Renderable::Renderable(std::string name)
    : m_name(std::move(name))
{
}

orv::ColorRef Renderable::GetColorRef(const std::string& key) const
{
    const auto found = m_colors.find(key);
    return found == m_colors.end() ? InvalidColor : found->second;
}

QColor Renderable::GetColor(const std::string& key, int alpha) const
{
    const auto found = m_colors.find(key);
    if (found == m_colors.end())
        return Qt::black;
    QColor color = orv::ToQColor(found->second);
    color.setAlpha(alpha & 255);
    return color;
}

std::shared_ptr<Renderable> Renderable::GetChild(const std::string& key) const
{
    const auto found = m_children.find(key);
    return found == m_children.end() ? std::make_shared<Renderable>("Dummy") : found->second;
}

std::shared_ptr<Renderable> Renderable::AddChild(const std::string& key, const std::string& name)
{
    auto& child = m_children[key];
    if (!child)
        child = std::make_shared<Renderable>(name);
    return child;
}

void Renderable::ForEachColor(const std::function<void(const std::string&, orv::ColorRef&)>& visit)
{
    for (auto& [key, color] : m_colors)
        visit(key, color);
}

void Renderable::ForEachChild(
    const std::function<void(const std::string&, const std::shared_ptr<Renderable>&)>& visit) const
{
    for (const auto& [key, child] : m_children)
        visit(key, child);
}

void Renderable::Load(const Json::Value& parent)
{
    if (!parent.isObject() || !parent[m_name].isObject())
        return;

    const Json::Value& own = parent[m_name];
    for (auto& [key, color] : m_colors)
        if (const Json::Value& text = own[key]; text.isString())
            color = ParseColor(text.asString());
    for (const auto& [key, child] : m_children)
        child->Load(own);
}

void Renderable::Save(Json::Value& parent) const
{
    Json::Value own(Json::objectValue);
    for (const auto& [key, color] : m_colors)
        own[key] = FormatColor(color);
    for (const auto& [key, child] : m_children)
        child->Save(own);
    parent[m_name] = std::move(own);
}

} // namespace Theme
