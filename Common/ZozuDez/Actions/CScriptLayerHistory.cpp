#include "Common/ZozuDez/Actions/CScriptLayerHistory.h"

#include "Common/LayerEngine/CEMLayer.h"
#include "Common/ZozuDez/Actions/CActionScript.h"

namespace orv {

namespace {

constexpr int s_mostLayers = 500; // a damaged script would take hours, and all memory

}

int CScriptLayerHistory::GetTop(size_t moment) const
{
    int top = -1;
    for (const Layer& layer : m_layers)
        top = std::max(top, layer.places[moment].index);
    return top;
}

void CScriptLayerHistory::Ensure(int index)
{
    while (GetTop(m_moments - 1) < std::min(index, s_mostLayers)) {
        Layer layer{{}, ScriptAnalysis::AnyKind};
        for (size_t moment = 0; moment < m_moments; ++moment)
            layer.places.push_back({GetTop(moment) + 1});
        m_layers.push_back(std::move(layer));
    }
}

void CScriptLayerHistory::Advance()
{
    for (Layer& layer : m_layers)
        layer.places.push_back({layer.places.back().index});
    ++m_moments;
}

template<typename Change>
void CScriptLayerHistory::ForEach(Change change)
{
    Advance();
    for (Layer& layer : m_layers)
        if (layer.places.back().index >= 0)
            change(layer, layer.places.back());
}

void CScriptLayerHistory::Insert(int index)
{
    ForEach([index](Layer&, Place& place) { place.index += place.index >= index; });
    Layer layer{std::vector<Place>(m_moments), ScriptAnalysis::AnyKind};
    layer.places.back().index = index;
    m_layers.push_back(std::move(layer));
}

void CScriptLayerHistory::Delete(int index)
{
    ForEach([index](Layer&, Place& place) {
        place.index = place.index == index ? -1 : place.index - (place.index > index);
    });
}

void CScriptLayerHistory::Move(int from, int to)
{
    ForEach([from, to](Layer&, Place& place) {
        if (place.index == from)
            place = {to, from != to};
        else if (place.index > from && place.index <= to)
            --place.index;
        else if (place.index < from && place.index >= to)
            ++place.index;
    });
}

void CScriptLayerHistory::Require(int index, int kind)
{
    ForEach([=](Layer& layer, const Place& place) { layer.kind = place.index == index ? kind : layer.kind; });
}

void CScriptLayerHistory::Use(int index, int channel)
{
    ForEach([=](Layer& layer, const Place& place) {
        if (place.index != index)
            return;
        layer.channels |= channel;
        if (channel == Image)
            layer.kind = ImageLayerKind;
    });
}

void CScriptLayerHistory::Play(const CActionScriptStep& step)
{
    if (m_layers.size() > s_mostLayers)
        return;
    const ActionLayers& layers = step.GetLayers();
    const int index = layers.takesAll || layers.AreSeveral() ? -1 : layers.GetFirst();
    if (layers.takesAll)
        Ensure(0);
    else
        Ensure(std::max(layers.indices.empty() ? -1 : std::ranges::max(layers.indices), layers.destination));

    const ActionStepType type = step.GetType();
    if (layers.adds != ActionLayers::None) {
        Insert(layers.blends ? GetTop(m_moments - 1) + 1 : index + 1);
        if (type != ActionStepType::FrequencySplit)
            return;
    }
    if (type == ActionStepType::FlattenImage)
        ForEach([](Layer&, Place& place) { place.index = place.index == 0 ? 0 : -1; });
    else if (layers.removes) {
        std::vector<int> indices = layers.indices;
        std::ranges::sort(indices, std::greater());
        for (const int one : indices)
            Delete(one);
    } else if (type == ActionStepType::MoveLayer)
        Move(index, layers.destination);
    else if (type == ActionStepType::EditLayer)
        Require(index, layers.layerKind);
    else if (type == ActionStepType::RasterizeLayer) {
        Require(index, TextLayerKind);
        Delete(index);
        Insert(index);
    } else if (layers.worksOnImage)
        Use(index, Image);
    else if (layers.worksOnMask)
        Use(index, Mask);
    else
        Advance();
}

std::vector<int> CScriptLayerHistory::GetInputLayerKinds() const
{
    std::vector<int> kinds(m_layers.empty() ? 0 : size_t(GetTop(0) + 1), ScriptAnalysis::AnyKind);
    for (const Layer& layer : m_layers)
        if (const int index = layer.places.front().index; index >= 0)
            kinds[size_t(index)] = layer.kind;
    return kinds;
}

bool CScriptLayerHistory::IsSingleLayer() const
{
    return std::ranges::all_of(m_layers, [&](const Layer& layer) {
        return &layer == m_layers.data()
            ? std::ranges::all_of(layer.places, [](Place place) { return place.index == 0; })
            : layer.places.front().index < 0;
    });
}

QString CScriptLayerHistory::ToString() const
{
    QString text = QStringLiteral("kind, channels, [index or -1, M when it moved] after each step");
    for (const Layer& layer : m_layers) {
        text += QStringLiteral("\n%1, %2").arg(layer.kind, 2).arg(QChar(u"_IMB"[layer.channels]));
        for (const Place place : layer.places)
            text += QStringLiteral(" [%1%2]").arg(place.index, 2).arg(place.isMoved ? u'M' : u' ');
    }
    return text;
}

} // namespace orv
