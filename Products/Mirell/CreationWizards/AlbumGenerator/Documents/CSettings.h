// CSettings: what a person chose for an album. A value; saved under a name of theirs, or as those used last.
#pragma once

#include "Products/Mirell/CreationWizards/AlbumGenerator/Documents/CStyle.h"

#include <QByteArray>

namespace album {

struct CHeaderFooterInfo {
    bool includeText = false, includeAuthor = false, includeEmail = false, includeDate = false;
    QString text, author, email;
    orv::FileTime date{}; // a local one; only its day counts

    void UpdateIncluded(); // what is empty isn't shown
};

// What stands above or below every page.
struct CHeaderFooterSettings {
    bool useImage = false, useInfo = false;
    QString imagePath;
    CHeaderFooterInfo info;
};

class CSettings {
public:
    void SetDefaults(const QString& outputFolder, const QString& logoPath, const CStyle& style);

    // Failures are sentences for people. What can't be read leaves the settings as they were; a file is replaced whole
    // or not at all.
    orv::Result<> Load(const QString& path);
    [[nodiscard]] orv::Result<> Save(const QString& path) const;

    QString name; // of its file
    int version = 1;
    QString titleBarText;
    bool includeHeader = true, includeFooter = false;
    CHeaderFooterSettings header, footer;
    QString outputFolder;
    int rows = 0, columns = 0;
    uint32_t thumbnailFormatId = 0;
    QByteArray thumbnailEncodeParams; // a block of the encoder; empty: its defaults
    int thumbnailWidth = 0, thumbnailHeight = 0;
    bool squareThumbnails = true;
    std::vector<int> thumbnailTags; // metadata fields
    bool convertToJpeg = true, reduce = true, includeFullSizeImages = true;
    int imageWidth = 0, imageHeight = 0;
    QByteArray imageEncodeParams;
    std::vector<int> imageTags;
    int slideshowDelay = -1; // seconds; -1: the style has no slide show
    std::vector<CColorSetting> colors;
    std::vector<CFontSetting> fonts;

private:
    [[nodiscard]] orv::Result<> Read(const orv::CXMLNode& document);
};

// Those that a new encoder's options don't fit give way to its defaults.
[[nodiscard]] QByteArray FitEncodeParams(uint32_t format, const QByteArray& params);

} // namespace album
