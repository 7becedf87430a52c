#include "Products/Mirell/Devices/Scanners/CTwainConnection.h"

#include "Common/ArchiveFiles/CArchiveFile.h"
#include "Common/PImage/CDIBFactory.h"

#include <algorithm>
#include <cerrno>
#include <cmath>
#include <cstring>

using namespace orv;
using namespace std::chrono_literals;

namespace {

constexpr auto WarmingUp = 120s; // a lamp, or a scanner that was asleep
constexpr uint64_t UsualPage = 64 << 20;

CPacket MakeGreeting(const ScannerSource& source)
{
    return std::move(CPacket().Put(DeviceCall::OpenScanner).PutText(source.device));
}

QString NextText(CPacket& packet)
{
    return QString::fromStdString(packet.GetText());
}

} // namespace

const ScannerSetting* FindSetting(const ScannerSettings& settings, std::string_view key)
{
    const auto found = std::ranges::find_if(
        settings, [&](const ScannerSetting& setting) { return setting.key == key && setting.IsUsable(); });
    return found == settings.end() ? nullptr : &*found;
}

Result<std::vector<ScannerSource>> CTwainConnection::EnumerateSources()
{
    CDeviceProcess driver;
    driver.SetPatience(60s); // some look through the network
    auto answer = driver.Ask(CPacket().Put(DeviceCall::FindScanners));
    if (!answer)
        return tl::unexpected(answer.error());
    std::vector<ScannerSource> sources;
    for (auto count = answer->Get<uint32_t>(); count > 0 && !answer->IsBroken(); --count) {
        ScannerSource source{.device = answer->GetText()};
        const QString maker = NextText(*answer), model = NextText(*answer), kind = NextText(*answer);
        source.name = model.startsWith(maker) ? model : maker + u' ' + model;
        sources.push_back(std::move(source));
    }
    std::vector<ScannerSource> named = sources;
    for (ScannerSource& source : named) // two of one model
        if (std::ranges::count(sources, source.name, &ScannerSource::name) > 1)
            source.name += QStringLiteral(" (%1)").arg(QString::fromStdString(source.device));
    std::ranges::sort(named, {}, &ScannerSource::name);
    return named;
}

CTwainConnection::CTwainConnection(ScannerSource source)
    : m_source(std::move(source))
    , m_process(MakeGreeting(m_source))
{
    m_process.SetPatience(WarmingUp);
}

Result<CPacket> CTwainConnection::Ask(const CPacket& question, std::span<const int> files, const Progress& progress)
{
    return m_process.Ask(question, files, [&](uint64_t done, uint64_t total) {
        return (!progress || progress(done, total)) && !(m_isStopped && *m_isStopped);
    });
}

// ---- options

Result<ScannerSettings> CTwainConnection::GetSettings()
{
    auto answer = Ask(CPacket().Put(DeviceCall::GetOptions));
    if (!answer)
        return tl::unexpected(answer.error());
    ScannerSettings settings;
    for (auto count = answer->Get<uint32_t>(); count > 0 && !answer->IsBroken(); --count) {
        ScannerSetting setting;
        static_cast<ScannerOption&>(setting) = answer->Get<ScannerOption>();
        setting.key = answer->GetText();
        setting.title = NextText(*answer);
        setting.description = NextText(*answer);
        setting.text = NextText(*answer);
        for (auto choices = answer->Get<uint32_t>(); choices > 0 && !answer->IsBroken(); --choices)
            if (setting.kind == ScannerValueKind::Text)
                setting.texts << NextText(*answer);
            else
                setting.numbers.push_back(answer->Get<double>());
        settings.push_back(std::move(setting));
    }
    return settings;
}

Result<bool> CTwainConnection::SetNumber(const ScannerSetting& setting, double value)
{
    auto answer = Ask(CPacket().Put(DeviceCall::SetOption).Put(setting.index).Put(setting.kind).Put(value));
    return answer ? Result<bool>(answer->Get<uint32_t>() != 0) : tl::unexpected(answer.error());
}

Result<bool> CTwainConnection::SetText(const ScannerSetting& setting, const QString& value)
{
    auto answer
        = Ask(CPacket().Put(DeviceCall::SetOption).Put(setting.index).Put(setting.kind).PutText(value.toStdString()));
    return answer ? Result<bool>(answer->Get<uint32_t>() != 0) : tl::unexpected(answer.error());
}

// ---- pages

CDIBPtr MakeScannedDIB(const ScannedPage& page, const uint8_t* rows)
{
    constexpr ColorQuad blackIsSet[] = {{255, 255, 255}, {0, 0, 0}};
    const int width = int(page.width), height = int(page.height);
    const bool isDeep = page.bits == 16;
    CDIBFactory& factory = *CDIBFactory::GetInstance();
    const CDIBPtr pixels = page.bits == 1 ? factory.GetDIB(width, height, 1, 2, blackIsSet, nullptr, true)
        : page.channels == 3              ? factory.GetDIB(width, height, isDeep ? 64 : 24)
                                          : factory.GetDIB(width, height, isDeep ? 16 : 8, 0, nullptr, nullptr, true);
    if (!pixels)
        return {};
    for (int y = 0; y < height; ++y) {
        const uint8_t* const from = rows + size_t(y) * page.bytesPerRow;
        uint8_t* const to = pixels->GetScanLine(height - 1 - y);
        if (page.channels == 1) {
            std::memcpy(to, from, (size_t(width) * page.bits + 7) / 8);
        } else if (isDeep) {
            for (int x = 0; x < width; ++x) {
                std::memcpy(to + size_t(x) * 8, from + size_t(x) * 6, 6);
                std::memset(to + size_t(x) * 8 + 6, 0xff, 2);
            }
        } else {
            for (int x = 0; x < width; ++x)
                for (int colour = 0; colour < 3; ++colour)
                    to[x * 3 + 2 - colour] = from[x * 3 + colour];
        }
    }
    constexpr double InchesInMetre = 1 / 0.0254;
    const int resolution = int(std::lround(page.resolution * InchesInMetre));
    pixels->SetResolution(resolution, resolution);
    return pixels;
}

Result<CTwainConnection::Page> CTwainConnection::TransferImage(const Progress& progress)
{
    auto file = MakeNamelessFile(UsualPage, false);
    if (!file)
        return tl::unexpected(file.error());
    const int target = (*file)->handle();
    auto answer = Ask(CPacket().Put(DeviceCall::Scan), {&target, 1}, progress);
    if (!answer)
        return tl::unexpected(answer.error());
    const auto page = answer->Get<ScannedPage>();
    const bool isPossible = page.width > 0 && page.height > 0 && page.width < 1 << 20 && page.height < 1 << 20
        && (page.channels == 1 || page.channels == 3) && (page.bits == 1 || page.bits == 8 || page.bits == 16)
        && uint64_t(page.bytesPerRow) * 8 >= uint64_t(page.width) * page.channels * page.bits
        && uint64_t((*file)->size()) >= uint64_t(page.bytesPerRow) * page.height;
    if (!isPossible)
        return Failure("the scanner sent no picture", EIO);
    const uchar* const rows = (*file)->map(0, qint64(page.bytesPerRow) * page.height);
    if (!rows)
        return Failure("no memory for the page", ENOMEM);
    CDIBPtr pixels = MakeScannedDIB(page, rows);
    if (!pixels)
        return Failure("no memory for the page", ENOMEM);
    return Page{std::move(pixels), page.mayHaveMore != 0};
}

void CTwainConnection::EndTransfer()
{
    static_cast<void>(Ask(CPacket().Put(DeviceCall::EndScan)));
}
