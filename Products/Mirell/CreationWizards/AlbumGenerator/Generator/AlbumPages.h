// The pages of an album: which picture is on which of them, how they lead to each other, and the document that tells
// the style sheets all of it. docs/album-styles.md has its elements.
#pragma once

#include "Common/Catalog/Folders/CDirRefTable.h"
#include "Products/Mirell/CreationWizards/AlbumGenerator/Documents/CSettings.h"

#include <QSize>

namespace album {

// The files of a picture, relative to the album, as links have them: with forward slashes, in percent-encoded UTF-8.
struct CImageData {
    QString thumbnailPath, imagePath, fullSizeImagePath; // the last is empty when there is none
    QSize thumbnailSize, imageSize, fullSize;
};

struct CTag {
    int field = 0;
    QString name, value;
};

struct CFileData {
    CImageData image;
    QString title; // its caption, or else its name: for those who can't see the picture
    std::vector<CTag> thumbnailTags, imageTags;
};

// Paths are relative to the album; the prefix leads from the page back to it. Neighbours that are missing are empty.
struct CImagePage {
    QString path, prefix;
    int number = 0; // from 1
    CFileData file;
};

struct CThumbnailPage {
    QString path, prefix;
    int number = 0;
    int firstImage = 0, imageCount = 0; // of the image pages
};

struct AlbumPages {
    std::vector<CThumbnailPage> thumbnailPages;
    std::vector<CImagePage> imagePages; // one for each picture, in their order; none when the style has no such pages
    bool lacksAnswers = false;          // the catalog couldn't tell all that is said about the pictures
    bool areLinked = false;             // a style without thumbnail pages has no ways between the pictures either
};

// Reads what is said about the pictures; never on the window's thread. False from `progress` stops it.
[[nodiscard]] AlbumPages BuildPages(const CStyle& style, const CSettings& settings, const CDirRefTable& pictures,
    std::vector<CImageData> images, const std::function<bool()>& progress = {});

struct AlbumLogos {
    QString header, footer; // as in CImageData; empty: none
};

[[nodiscard]] QByteArray WriteGeneratorDocument(
    const CStyle& style, const CSettings& settings, const AlbumPages& pages, const AlbumLogos& logos);

// A name as a part of a link.
[[nodiscard]] QString ToLink(const QString& name);

} // namespace album
