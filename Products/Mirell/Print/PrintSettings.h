// The settings of prints, as the store keeps them. Lengths are inches; those of sheets that become files are pixels.
#pragma once

#include "Common/Base/Values.h"

#include <QByteArray>
#include <QString>

#include <map>

enum class PrintFormat { FullPage = 1, PrintContactSheet = 2, OutputContactSheet = 3, Layout = 4 };

struct PrintFont {
    QString family; // one that isn't there is replaced by a similar one
    int points = 12, weight = 400;
    bool isItalic = false, isUnderlined = false, isStruckOut = false;

    PrintFont();
    // A record of 92 bytes.
    [[nodiscard]] QByteArray ToBytes() const;
    [[nodiscard]] static PrintFont FromBytes(const QByteArray& bytes);
    bool operator==(const PrintFont&) const = default;
};

// A header, a footer, or what stands with each picture.
struct PrintText {
    bool isUsed = false;
    QString text;
    int align = 1; // 0 left, 1 centre, 2 right; a caption on sheets: 0 to 2 above the picture, 6 to 8 below it
    bool hasFixedLines = false;
    int lines = 1; // when fixed
    PrintFont font;
    orv::ColorRef colour{};

    bool operator==(const PrintText&) const = default;
};

struct PageSettings {
    double left = 1, top = 1, right = 1, bottom = 1;
    int netDpi = 0;  // pixels per inch that pictures get; 0: as many as they have and the paper shows
    int filter = -1; // that brings them there; -1: the usual one
    bool hasGamma = false;
    double gamma = 1.2;
    PrintText header, footer, caption;

    bool operator==(const PageSettings&) const = default;
};

// Changes that only the print gets.
struct PrintAdjustments {
    int exposure = 0, contrast = 0; // -100 to 100
    int sharpness = 0;              // 0 to 100

    [[nodiscard]] double GetStops() const { return exposure * 3.0 / 100; }
    [[nodiscard]] int GetSharpenAmount() const { return sharpness * 3; }
    [[nodiscard]] bool IsActive() const { return exposure || contrast || sharpness; }
    bool operator==(const PrintAdjustments&) const = default;
};

// What a page with one picture is like, and layouts.
struct FullPageSettings : PageSettings {
    enum Size { ActualSize = 1, Small = 2, Postcard = 3, Medium = 4, Large = 5, FitPage = 6, OwnSize = 7 };
    int position = 1; // column + 3 * row: left, centre, right; top, middle, bottom
    int size = FitPage;
    double ownWidth = 0, ownHeight = 0; // the chosen own size
    bool keepsAspect = true, turnsToFit = false, cropsToFit = false;
    QString ownFormats; // "height width|height width"
    int lastFormat = -1, lastLayout = -1;
    QString printer;
    std::map<QString, QString> options; // that were chosen for this printer, by their names

    bool operator==(const FullPageSettings&) const = default;
};

struct ContactSheetSettings : PageSettings {
    int columns = 5, rows = 5;
    double xSpacing = 0.5, ySpacing = 0.5;

    bool hasFrame = false, isFramePlain = true; // else of a picture
    double xFrame = 0.25, yFrame = 0.25;
    bool hasBevel = false, fadesEdges = false, hasMatte = false, hasShadow = false;
    bool isGroundPlain = true;
    orv::ColorRef frameColour{0xFFD7D7}, shadowColour{0xBBBBBB}, matteColour{0xFFAEAE}, edgeColour{0xCACAFF},
        groundColour{0xFFFFFF};
    QString framePicture, groundPicture;

    // Sheets that become files.
    int outputWidth = 1000, outputHeight = 1000;
    uint32_t outputFormat = 0; // 0: JPEG
    bool hasImageMap = false;
    QString outputFile, imageMapFile;

    QString preset; // in use; empty: none

    [[nodiscard]] static ContactSheetSettings ForFiles();
    bool operator==(const ContactSheetSettings&) const = default;
};

// Below the user's settings of the program.
class CPrintStore {
public:
    // `forFiles`: of sheets that become files, which have presets of their own.
    explicit CPrintStore(bool forFiles, const QString& keyPath = {});

    [[nodiscard]] FullPageSettings LoadFullPage() const;
    void Save(const FullPageSettings& settings) const;
    [[nodiscard]] PrintAdjustments LoadAdjustments() const;
    void Save(const PrintAdjustments& adjustments) const;

    // The settings of last time are the preset "Default", which isn't listed.
    [[nodiscard]] ContactSheetSettings LoadSheet(const QString& preset = {}) const;
    void SaveSheet(const ContactSheetSettings& settings, const QString& preset = {}) const;
    [[nodiscard]] static bool IsReserved(const QString& preset);
    [[nodiscard]] QStringList GetPresets() const;
    void DeletePreset(const QString& name) const;

    [[nodiscard]] PrintFormat LoadFormat() const; // that was chosen last
    void SaveFormat(PrintFormat format) const;

    [[nodiscard]] std::vector<int> LoadResolutions() const; // the person's own
    void SaveResolutions(const std::vector<int>& resolutions) const;

    [[nodiscard]] const QString& GetKeyPath() const { return m_keyPath; }

private:
    [[nodiscard]] QString GetSheetKey(const QString& preset) const;

    const bool m_isForFiles;
    const QString m_keyPath;
};
