// CTwainConnection: the scanner that a person has chosen: its options, and the pages that it reads.
//
// Everything waits for the scanner: on workers, one at a time.
#pragma once

#include "Common/PImage/CDIBPtr.h"
#include "Products/Mirell/Devices/CDeviceProcess.h"

#include <QStringList>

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
    const ScannerSource m_source;
    CDeviceProcess m_process;
};

// From rows as ScannedPage describes them. Empty without the memory.
[[nodiscard]] orv::CDIBPtr MakeScannedDIB(const orv::ScannedPage& page, const uint8_t* rows);
