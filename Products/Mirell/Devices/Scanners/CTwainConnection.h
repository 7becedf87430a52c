// CTwainConnection: the scanner that a person has chosen: its options, and the pages that it reads.
//
// Everything waits for the scanner: on workers, one at a time.
#pragma once

#include "Common/PImage/CDIBPtr.h"
#include "Products/Mirell/Devices/CDeviceProcess.h"

#include <QStringList>

#include <atomic>
#include <memory>
#include <optional>
#include <vector>

struct ScannerSource {
    std::string device; // as its driver calls it
    QString name;       // for people
};

// What a scanner can be told, as its driver describes it.
struct ScannerSetting : orv::ScannerOption {
    std::string key; // "resolution"; the same with all drivers for what all have
    QString title, description;
    QString text;                // the value of a text
    QStringList texts;           // to choose from
    std::vector<double> numbers; // the same

    [[nodiscard]] bool IsUsable() const { return isActive && isSettable; }
};
using ScannerSettings = std::vector<ScannerSetting>;
[[nodiscard]] const ScannerSetting* FindSetting(const ScannerSettings& settings, std::string_view key); // usable ones

class CTwainConnection {
public:
    [[nodiscard]] static orv::Result<std::vector<ScannerSource>> EnumerateSources();

    explicit CTwainConnection(ScannerSource source);

    [[nodiscard]] const ScannerSource& GetSource() const { return m_source; }
    // Before the first question: a driver that hangs is given up soon after the person has.
    void StopWith(std::shared_ptr<const std::atomic<bool>> isStopped) { m_isStopped = std::move(isStopped); }
    [[nodiscard]] orv::Result<ScannerSettings> GetSettings();
    // Answers whether others have changed with it.
    orv::Result<bool> SetNumber(const ScannerSetting& setting, double value);
    orv::Result<bool> SetText(const ScannerSetting& setting, const QString& value);

    struct Page {
        orv::CDIBPtr pixels; // with its resolution
        bool mayHaveMore = false;
    };
    using Progress = CDeviceProcess::Progress;
    orv::Result<Page> TransferImage(const Progress& progress = {});
    void EndTransfer(); // no more pages

private:
    orv::Result<orv::CPacket> Ask(
        const orv::CPacket& question, std::span<const int> files = {}, const Progress& progress = {});

    const ScannerSource m_source;
    std::shared_ptr<const std::atomic<bool>> m_isStopped;
    CDeviceProcess m_process;
};

// From rows as ScannedPage describes them. Empty without the memory.
[[nodiscard]] orv::CDIBPtr MakeScannedDIB(const orv::ScannedPage& page, const uint8_t* rows);
