// CAlbumGenerator: makes a web album of pictures: small and large copies, and the pages of a style.
//
//     CAlbumGenerator generator({.style = style, .settings = settings, .pictures = entries, .names = names});
//     if (const Result<> possible = generator.CheckTarget(); !possible) …          then ask about GetReplaced()
//     const AlbumResult result = generator.Generate(progress);
//
// The former album stays whole until the new one is; see CAlbumFolder. All of it waits for disks: never on the window's
// thread.
#pragma once

#include "Products/Mirell/CreationWizards/AlbumGenerator/Generator/AlbumPages.h"
#include "Products/Mirell/CreationWizards/AlbumGenerator/Generator/CAlbumFolder.h"

namespace album {

struct AlbumOrder {
    CStyle style;
    CSettings settings;
    CDirRefTable pictures;
    QStringList names = {}; // of the new files, without extension; one for each picture, all different
};

struct AlbumResult {
    QString startPage = {};    // its whole path; empty: there is no album
    QString failure = {};      // a sentence for people; empty when the person stopped it
    QStringList pictures = {}; // those that can't be read
    QString formerAlbum = {};  // the folder that holds it, where there is no trash
};

enum class AlbumStep { Pictures, Pages, Disk };
using AlbumProgress = std::function<bool(AlbumStep step, double part)>; // any thread; false stops it

class CAlbumGenerator {
public:
    explicit CAlbumGenerator(AlbumOrder order);

    [[nodiscard]] orv::Result<> CheckTarget() const; // a folder that holds one of the pictures is never replaced
    [[nodiscard]] QStringList GetReplaced() const { return m_folder.GetReplaced(); }
    [[nodiscard]] AlbumResult Generate(const AlbumProgress& progress);

private:
    [[nodiscard]] orv::Result<> Make(const AlbumProgress& progress, AlbumResult& result);
    [[nodiscard]] orv::Result<> CreateOutputTree() const;
    [[nodiscard]] orv::Result<QString> CopyLogo(const CHeaderFooterSettings& settings, const QString& name) const;
    [[nodiscard]] orv::Result<> ApplyStyle(
        const QByteArray& document, const AlbumPages& pages, const AlbumProgress& progress) const;

    const AlbumOrder m_order;
    CAlbumFolder m_folder;
};

} // namespace album
