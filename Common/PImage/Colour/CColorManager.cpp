#include "Common/PImage/Colour/CColorManager.h"

#include "Common/PImage/Colour/ScreenProfile.h"
#include "Common/Platform/Files.h"

#include <QScreen>
#include <QWidget>

namespace orv {

namespace {

constexpr size_t MostKept = 8;

QByteArray ReadProfile(const QString& path)
{
    return path.isEmpty() ? QByteArray() : ReadWholeFile(path).value_or(QByteArray());
}

} // namespace

CColorManager::CColorManager(LockedRefPtr<CColorMgtOptions> options, QString screenName)
    : m_options(std::move(options))
    , m_screenName(std::move(screenName))
{
}

bool CColorManager::IsEnabled() const
{
    return m_options && m_options->IsEnabled();
}

bool CPreviewColorManager::IsEnabled() const
{
    return m_options && m_options->IsPreviewColorManaged();
}

std::optional<CColorManager::Proof> CColorManager::GetProof() const
{
    const auto options = m_options.Lock();
    if (!options->IsProofEnabled())
        return {};
    return Proof{options->GetProofProfile(), options->GetProofIntent()};
}

CPrintColorManager::CPrintColorManager(
    LockedRefPtr<CColorMgtOptions> options, QString screenName, const IPrintColorManagementOptions& print)
    : CColorManager(std::move(options), std::move(screenName))
    , m_print(print)
{
}

std::optional<CColorManager::Proof> CPrintColorManager::GetProof() const
{
    // What the printer makes of the colours by itself can't be foreseen.
    if (!m_print.GetSoftProof() || m_print.GetUseExif22() || m_print.GetMode() == PrintColorMode::ByPrinter)
        return {};
    return Proof{m_print.GetProfile(), m_print.GetIntent(), m_print.GetGamutWarning()};
}

std::shared_ptr<const CColorTransform> CColorManager::GetTransform(const QByteArray& pictureProfile)
{
    return FindTransform(pictureProfile, FormatBGRA32);
}

std::shared_ptr<const CColorTransform> CColorManager::FindTransform(
    const QByteArray& pictureProfile, PixelFormat format)
{
    if (!IsEnabled())
        return {};
    std::call_once(m_hasProfile, [&] { m_deviceProfile = GetDeviceColorProfile(m_screenName); });
    ColourRoute route{pictureProfile, m_deviceProfile};
    if (route.from.isEmpty())
        route.from = ReadProfile(m_options->GetInputProfile());
    if (const std::optional<Proof> proof = GetProof()) {
        route.proof = ReadProfile(proof->profilePath);
        route.intent = route.proof.isEmpty() ? route.intent : proof->intent;
        route.marksLostColours = proof->marksLostColours;
    }

    const std::lock_guard guard(m_lock);
    for (const Kept& kept : m_kept)
        if (kept.route == route && kept.format == format)
            return kept.transform;
    if (m_kept.size() == MostKept)
        m_kept.erase(m_kept.begin());
    m_kept.push_back({route, format, CColorTransform::Make(route, format)});
    return m_kept.back().transform;
}

CDIBPtr CColorManager::TransformDIB(const CDIBPtr& source, const QByteArray& pictureProfile)
{
    if (source.IsEmpty() || source->IsGrayscale())
        return source;
    const auto transform = FindTransform(pictureProfile, source->GetPixelFormat());
    const CDIBPtr result = transform ? transform->Convert(source) : source;
    return result ? result : source;
}

CMultiMonitorColorManager::CMultiMonitorColorManager(LockedRefPtr<CColorMgtOptions> options, Kind kind)
    : m_options(std::move(options))
    , m_kind(kind)
{
}

CMultiMonitorColorManager::CMultiMonitorColorManager(
    LockedRefPtr<CColorMgtOptions> options, const IPrintColorManagementOptions& print)
    : m_options(std::move(options))
    , m_pPrint(&print)
{
}

std::shared_ptr<CColorManager> CMultiMonitorColorManager::GetForWindow(const QWidget& window)
{
    const QString screen = window.screen()->name();
    std::shared_ptr<CColorManager>& manager = m_managers[screen];
    if (!manager && m_pPrint)
        manager = std::make_shared<CPrintColorManager>(m_options, screen, *m_pPrint);
    else if (!manager)
        manager = m_kind == Kind::Preview ? std::make_shared<CPreviewColorManager>(m_options, screen)
                                          : std::make_shared<CColorManager>(m_options, screen);
    return manager;
}

} // namespace orv
