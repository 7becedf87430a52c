#include "Common/ZozuDez/Actions/CEditAction.h"

#include "Common/PImage/Blend/BlendMode.h"
#include "Common/Utils/CXMLParser.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Common/ZozuDez/Actions/ActionKinds.h"

namespace orv {

using namespace Qt::StringLiterals;

std::pair<QString, CActionFileResources::File> CActionFileResources::Find(const QString& start) const
{
    const auto found = std::ranges::find_if(
        m_files, [&](const auto& file) { return file.first.startsWith(start, Qt::CaseInsensitive); });
    if (found == m_files.end())
        return {};
    return *found;
}

QString CEditAction::GetName() const
{
    return Str(m_kind.name);
}

bool CEditAction::IsLayerIndependent() const
{
    const ActionLayers layers = GetLayers();
    return m_kind.family == ActionFamily::Layer || m_kind.Has(ActionKind::AnyLayer) || layers.takesAll
        || (!layers.AreSeveral() && layers.GetFirst() <= 0);
}

bool CEditAction::Save(CXMLNode& parent, int index, CActionFileResources& files) const
{
    auto element = std::make_unique<CXMLNode>(QString::fromLatin1(m_kind.element));
    const Version version = GetVersionToSave();
    element->SetVersionAttribute(version.major, version.minor);
    element->AddAttributeInt(u"idx"_s, index);
    return SaveValues({*element, index, files}) && parent.AddChildNode(std::move(element));
}

bool CEditAction::Load(const CXMLNode& element, int& index, const CActionFileResources& files)
{
    Version version;
    return element.Name() == QLatin1StringView(m_kind.element)
        && element.CheckVersion(m_kind.highestMajor, version.major, version.minor)
        && element.GetAttributeInt(u"idx", index) && LoadValues({element, version, index, files});
}

CEditAction::Version CEditAction::GetVersionToSave() const
{
    return {};
}

bool HasKnownBlendMode(const CXMLNode& element)
{
    int mode = -1;
    return element.GetChildInt(u"BlendMode", mode) && mode >= 0 && mode < LayerBlendModeCount;
}

} // namespace orv
