// PrintSetup: all that decides what the pages look like. A value: workers get copies.
//
// Pages are laid out in whole units. On paper these are 600ths of an inch, whatever the printer; in a sheet that
// becomes a file they are its pixels. Everything is drawn by units, so that the preview is the paper made smaller.
#pragma once

#include "Common/PImage/Colour/CColorManager.h"
#include "Products/Mirell/Print/PrintSettings.h"

#include <QMargins>
#include <QRect>

// What becomes of the colours: IPrintColorManagementOptions as a value.
struct CPrintColorManagementOptions final : orv::IPrintColorManagementOptions {
    QString profile;
    int intent = 1;
    orv::PrintColorMode mode = orv::PrintColorMode::ByPrinter;
    bool usesExif22 = false, softProof = false, gamutWarning = false;

    QString GetProfile() const override { return profile; }
    int GetIntent() const override { return intent; }
    orv::PrintColorMode GetMode() const override { return mode; }
    // Says nothing while the program converts, and mustn't keep it from proving the colours.
    bool GetUseExif22() const override { return usesExif22 && mode == orv::PrintColorMode::ByPrinter; }
    bool GetSoftProof() const override { return softProof; }
    bool GetGamutWarning() const override { return gamutWarning; }

    bool operator==(const CPrintColorManagementOptions& other) const
    {
        return profile == other.profile && intent == other.intent && mode == other.mode
            && usesExif22 == other.usesExif22 && softProof == other.softProof && gamutWarning == other.gamutWarning;
    }
};

// What becomes of the pixels of each picture.
struct PrintChanges {
    PrintAdjustments adjustments;
    double gamma = 1;

    [[nodiscard]] bool IsActive() const { return adjustments.IsActive() || gamma != 1; }
    bool operator==(const PrintChanges&) const = default;
};

struct PrintSetup {
    static constexpr int UnitsPerInch = 600;

    PrintFormat format = PrintFormat::FullPage;
    FullPageSettings page;
    ContactSheetSettings sheet;
    PrintAdjustments adjustments;
    CPrintColorManagementOptions colours;
    int layout = 0;                   // that is used: page.lastLayout, unless the paper is too small for it
    int copies = 1, layoutCopies = 1; // of each picture
    QSizeF paper{8.27, 11.69};        // inches
    QMarginsF unreachable;            // where the printer can't print

    [[nodiscard]] bool IsSheet() const
    {
        return format == PrintFormat::PrintContactSheet || format == PrintFormat::OutputContactSheet;
    }
    [[nodiscard]] bool IsForFiles() const { return format == PrintFormat::OutputContactSheet; }
    [[nodiscard]] const PageSettings& Common() const
    {
        return IsSheet() ? static_cast<const PageSettings&>(sheet) : page;
    }
    [[nodiscard]] PageSettings& Common() { return const_cast<PageSettings&>(std::as_const(*this).Common()); }

    [[nodiscard]] int ToUnits(double length) const { return IsForFiles() ? int(length) : int(length * UnitsPerInch); }
    [[nodiscard]] QSize GetPaper() const // in units
    {
        return IsForFiles() ? QSize(sheet.outputWidth, sheet.outputHeight)
                            : QSize(qRound(paper.width() * UnitsPerInch), qRound(paper.height() * UnitsPerInch));
    }
    [[nodiscard]] PrintChanges GetChanges() const { return {adjustments, Common().hasGamma ? Common().gamma : 1}; }
    // For what has a size in inches or points.
    [[nodiscard]] double GetDotsPerInch() const { return IsForFiles() ? 96 : UnitsPerInch; }

    bool operator==(const PrintSetup&) const = default;
};
