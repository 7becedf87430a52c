#include "Common/ZozuDez/Layers/Rows/CLayerThumbnails.h"

#include "Common/LayerEngine/CEMMultiLayerManager.h"
#include "Common/PImage/Colour/CColorTransform.h"
#include "Common/PImage/Scaling.h"
#include "Common/PImage/ToQImage.h"
#include "Common/ZozuDez/Session/IHostAppCB.h"

namespace orv {

namespace {

constexpr int RestMs = 150;
constexpr int LongerSide = 96; // enough for a row at twice the usual scale

QImage MakeThumbnail(const CDIBPtr& pixels, const QByteArray& profile, const std::stop_token& stop)
{
    if (!pixels)
        return {};
    const QSize size = pixels->GetSize().scaled(LongerSide, LongerSide, Qt::KeepAspectRatio).expandedTo({1, 1});
    const CDIBPtr small = IP_Resize(pixels, size.boundedTo(pixels->GetSize()), ResizeKind::Average,
        [&](int, int) { return !stop.stop_requested(); });
    return ToQImage(ConvertToUsualColours(small, profile));
}

} // namespace

CLayerThumbnails::CLayerThumbnails(const CEMMultiLayerManager& document, const IEditFiles& files)
    : m_document(document)
    , m_files(files)
{
    m_rest.setSingleShot(true);
    m_rest.setInterval(RestMs);
    connect(&m_rest, &QTimer::timeout, this, &CLayerThumbnails::MakeMissing);
}

void CLayerThumbnails::Follow(const StackFacts& stack)
{
    std::map<Key, uint64_t> wanted;
    for (const LayerFacts& layer : stack.layers) {
        if (layer.HasPicture())
            wanted[{layer.id, EditTarget::Image}] = layer.stamps[size_t(EditTarget::Image)];
        if (layer.HasMask())
            wanted[{layer.id, EditTarget::Mask}] = layer.stamps[size_t(EditTarget::Mask)];
    }
    if (wanted == m_wanted)
        return;
    m_wanted = std::move(wanted);
    std::erase_if(m_made, [this](const auto& made) { return !m_wanted.contains(made.first); });
    m_runner.Cancel();
    m_rest.start();
}

QImage CLayerThumbnails::Get(uint64_t layer, EditTarget target) const
{
    const auto made = m_made.find({layer, target});
    return made == m_made.end() ? QImage() : made->second.picture;
}

void CLayerThumbnails::MakeMissing()
{
    std::vector<Key> missing;
    for (const auto& [key, stamp] : m_wanted)
        if (m_made[key].stamp != stamp)
            missing.push_back(key);
    m_runner.Run([this, missing, profile = m_files.GetColorProfile()](const std::stop_token& stop) {
        for (const Key& key : missing) {
            const CDIBAndCachedVersions pixels
                = m_document.GetLayerPixels(m_document.IndexOfLayer(key.first), key.second);
            const Made made{pixels.GetStamp(), MakeThumbnail(pixels.GetVersion(), profile, stop)};
            if (stop.stop_requested())
                return;
            QMetaObject::invokeMethod(this, [this, key, made] {
                if (const auto wanted = m_wanted.find(key); wanted != m_wanted.end() && wanted->second == made.stamp) {
                    m_made[key] = made;
                    Q_EMIT Arrived();
                }
            });
        }
    });
}

} // namespace orv
