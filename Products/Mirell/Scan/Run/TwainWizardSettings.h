// TwainWizardSettings: how a person scanned last.
#pragma once

#include "Common/PlugIns/PlugInManager.h"

#include <QStringList>

struct TwainWizardSettings {
    bool multiScan = false;
    bool multiPage = false;                                                               // all of them become one file
    uint32_t outputFormatS = orv::FormatId("JPG"), outputFormatM = orv::FormatId("TIFF"); // of single pages, of many
    int sequence = 1;                                                                     // the next number
    QString filename;                                                                     // its template
    QString pagesFolder; // of one document, until it is whole: the catalog leaves it out
    QStringList leftOut; // such folders of before, whose drives weren't there since

    [[nodiscard]] bool IsOneFile() const { return multiScan && multiPage; }
    [[nodiscard]] uint32_t GetFormat() const { return IsOneFile() ? outputFormatM : outputFormatS; }

    static TwainWizardSettings Load();
    void Save() const;
    [[nodiscard]] static QString GetDefaultFilename(); // the date, and a number

    bool operator==(const TwainWizardSettings&) const = default;
};
