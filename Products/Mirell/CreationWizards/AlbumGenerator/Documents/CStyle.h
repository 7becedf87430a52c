// CStyle: how the pages of an album look: a folder with the description "Style.xml", style sheets and a picture of it.
//
// docs/album-styles.md tells how to make one.
#pragma once

#include "Products/Mirell/CreationWizards/AlbumGenerator/Documents/AlbumValues.h"

namespace album {

class CStyle {
public:
    enum class OutputType { ThumbnailPages = 0, SingleFile = 1, ImagePages = 2 };
    enum class OutputMethod { Copy = 0, Transform = 1 };
    struct COutputFile {
        QString path;           // of the style sheet or file, in the style's folder
        QString outputPath;     // of a single file, in the album
        int type = 0;           // an OutputType; others make nothing
        int method = 0;         // an OutputMethod, for single files
        bool isDefault = false; // its first page is where the album begins
    };

    // The failure is a sentence for people.
    [[nodiscard]] static orv::Result<CStyle> Load(const QString& folder);

    [[nodiscard]] const COutputFile* FindOutput(OutputType type) const; // the first one; null: it has no such pages

    QString path; // its folder
    int version = 0;
    QString name;
    int nameId = -1;
    QString previewPath;
    bool slideshowAvailable = false;
    std::vector<CColorSetting> colors;
    std::vector<CFontSetting> fonts;
    bool thumbnailPageAvailable = false, imagePageAvailable = false;
    bool variableRows = false, variableColumns = false; // the person chooses how many a page has
    int defaultRowCount = 0, defaultColumnCount = 0;
    int defaultThumbnailWidth = 0, defaultThumbnailHeight = 0, defaultImageWidth = 0, defaultImageHeight = 0;
    bool defaultSquareThumbnails = true;
    std::vector<int> defaultThumbnailTags, defaultImageTags; // metadata fields; empty: the usual ones
    std::vector<COutputFile> outputFiles;
    QStringList outputDirectories; // in the album

    QStringList settingsNames; // of the settings that were saved for it

private:
    [[nodiscard]] bool Read(const orv::CXMLNode& document);
};

// With the names of its settings, which lie in a folder below the root.
[[nodiscard]] orv::Result<CStyle> CreateStyle(const QString& settingsRoot, const QString& styleFolder);

// All styles in the folder, by their folders' names. The first one that can't be read ends it.
orv::Result<> FindStyles(const QString& stylesRoot, const QString& settingsRoot, std::vector<CStyle>& styles);

} // namespace album
