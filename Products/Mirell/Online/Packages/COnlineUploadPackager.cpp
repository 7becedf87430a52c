#include "Products/Mirell/Online/Packages/COnlineUploadPackager.h"

#include "Common/Archives/CZipWriter.h"
#include "Common/Catalog/Folders/CPrivateFolderRoot.h"
#include "Common/Catalog/Model/CCatalogAnswers.h"
#include "Common/Catalog/Model/COriginalsController.h"
#include "Common/Metadata/RelatedPaths.h"
#include "Common/Metadata/Sidecar.h"
#include "Common/PImage/CDIB.h"
#include "Common/PImage/Colour/ProfileFiles.h"
#include "Common/PImage/Filters/Geometry/CCrop.h"
#include "Common/PImage/Scaling.h"
#include "Common/Platform/CFileToTempFileManager.h"
#include "Common/Platform/ContainedFiles.h"
#include "Common/Platform/FileName.h"
#include "Common/Platform/Volumes.h"
#include "Common/RImage/Image.h"
#include "Common/RImage/ImageSaver.h"
#include "Common/RImage/OutputPage.h"
#include "Common/Utils/PathUtils.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/OnlineClient/OnlineText.h"

#include <QUuid>

using namespace Qt::StringLiterals;
using orv::CDIBPtr;
using orv::Failure;
using orv::Result;

namespace {

constexpr QSize s_decoded(4000, 4000);                      // at most: enough for the largest of them
constexpr QSize s_largest(3840, 2160), s_large(1920, 1080); // the picture itself may stand in for these
constexpr QSize s_thumbnail(150, 112), s_square(75, 75);
constexpr struct {
    const char* name;
    QSize box;
} s_smallPictures[] = {{"4kxla.jpg", s_largest}, {"2kxla.jpg", s_large}, {"mini.jpg", {240, 240}},
    {"thum.jpg", s_thumbnail}, {"squa.jpg", s_square}};

bool FitsInto(QSize size, QSize box)
{
    return size.width() <= box.width() && size.height() <= box.height();
}

QSize GetLimit(UploadType type, QSize size)
{
    const QSize box = type == UploadType::Medium ? QSize(1920, 1440)
        : type == UploadType::Small              ? QSize(1024, 768)
                                                 : size;
    return type != UploadType::Large && size.width() < size.height() ? box.transposed() : box;
}

// The middle of it, as large as the square.
CDIBPtr CutSquare(const CDIBPtr& pixels)
{
    const QSize size = pixels->GetSize().scaled(s_square, Qt::KeepAspectRatioByExpanding);
    const CDIBPtr scaled
        = FitsInto(size, pixels->GetSize()) ? IP_Resize(pixels, size, orv::ResizeKind::Average) : pixels;
    if (!scaled)
        return {};
    QRect part(QPoint(), s_square.boundedTo(scaled->GetSize()));
    part.moveCenter(QRect(QPoint(), scaled->GetSize()).center());
    orv::CCropParams params;
    params.m_cropRect = part;
    return orv::CCrop().Apply(scaled, params);
}

struct Sources {
    QString picture, shown, sidecar; // the second: what was made of the first
    bool isDeveloped = false, isEdited = false;
};

// A picture that was worked on goes up with its original, so that it can be taken back on another computer.
Sources FindSources(const IDirEntry& item)
{
    const QString path = item.GetPath();
    const auto findSidecar = [](const QString& picture) {
        for (const RelatedPath& related : FindRelatedPaths(picture))
            if (related.relation == Relation::Beside && orv::GetExtension(related.path).toLower() == u"xmp")
                return related.path;
        return QString();
    };
    if (!item.CanSave())
        return {
            .picture = path, .sidecar = findSidecar(path), .isDeveloped = item.IsDeveloped(LoadMode::CatalogOrFile)};
    const bool isEdited = item.IsImageEdited(LoadMode::CatalogOrFile);
    if (!(isEdited || item.IsDeveloped(LoadMode::CatalogOrFile)) || !COriginalsController::HasOriginal(path))
        return {.picture = path};
    const QString original = COriginalsController::GetOriginalPath(path), sidecar = original + u".xmp"_s;
    const bool hasSettings = orv::FileExists(sidecar);
    return {original, path, hasSettings ? sidecar : QString(), hasSettings, isEdited};
}

bool HasOtherColours(orv::Image& image)
{
    const QByteArray profile = image.GetEmbeddedColorProfile();
    return !profile.isEmpty() && !orv::DescribeColorProfile(profile).contains(u"sRGB");
}

constexpr int Unreadable = EBADMSG;

// For the person. Who has cancelled it needs no reason.
tl::unexpected<orv::Error> Explain(const IDirEntry& item, int code, bool isSecret)
{
    const bool isLocked = isSecret && !CPrivateFolderRoot::Get(*item.GetDataManager())->IsUnlocked();
    const QString why = code == ECANCELED ? u"%1"_s
        : code == EBUSY                   ? orv::Str(295407, "“%1” waits until the catalog can be read.")
        : code == Unreadable && isLocked  ? orv::Str(295409, "“%1” waits until the private folder is open.")
        : code == Unreadable              ? orv::Str(295401, "“%1” can't be read, so it wasn't uploaded.")
        : isSecret
        ? orv::Str(295408, "“%1” wasn't uploaded: private files are only unpacked in memory, and there is no room.")
        : orv::Str(295402, "“%1” wasn't uploaded: there is no room for its package in the online work folder.");
    return Failure(why.arg(item.GetDisplayName()).toStdString(), code);
}

int64_t GetSize(const QString& path)
{
    return int64_t(orv::GetFileInfo(path).value_or(orv::FileInfo()).size);
}

Result<> SaveJpeg(const CDIBPtr& pixels, const QString& path, const std::shared_ptr<const CMetadataList>& metadata = {})
{
    if (const int saved = SaveDIB(pixels, orv::FormatId("JPG"), path, {}, metadata))
        return Failure({}, saved == orv::PlugInDiskFull ? ENOSPC : EIO);
    return {};
}

// Copies what lies in an archive or in a camera: a package is made of files.
Result<> TakeOutOfContainers(Sources& sources, const QString& folder)
{
    for (QString* const file : {&sources.picture, &sources.shown, &sources.sidecar}) {
        if (file->isEmpty() || !orv::FindContainer(*file))
            continue;
        // It is there twice until the package is whole, and other programs need some of the memory or disk, too.
        if (const auto space = orv::GetDiskSpace(folder); space && space->free / 3 < uint64_t(GetSize(*file)))
            return Failure({}, ENOSPC);
        const QString copy = orv::PathCombine(folder, QUuid::createUuid().toString(QUuid::WithoutBraces));
        if (const auto copied = orv::CopyFile(*file, copy); !copied)
            return Failure({}, copied.error().code == ENOSPC ? ENOSPC : Unreadable);
        *file = copy;
    }
    return {};
}

// For the service's pages; answers their names. `picture` is the size of the one that goes up with them, when that may
// stand in for the large ones.
Result<QStringList> MakeSmallPictures(
    const CDIBPtr& pixels, QSize picture, const QString& folder, const orv::Progress& progress)
{
    QStringList names;
    CDIBPtr source = pixels; // each is made of the one before
    for (const auto& small : s_smallPictures) {
        if (progress && !progress(0, 0))
            return Failure({}, ECANCELED);
        const bool isLarge = small.box == s_largest || small.box == s_large;
        if (isLarge && !picture.isEmpty() && FitsInto(picture, small.box))
            continue;
        CDIBPtr made = source;
        if (small.box == s_square)
            made = CutSquare(source);
        else if (!FitsInto(source->GetSize(), small.box))
            made = IP_Resize(source, source->GetSize().scaled(small.box, Qt::KeepAspectRatio).expandedTo({1, 1}),
                orv::ResizeKind::Average);
        if (!made)
            return Failure({}, Unreadable);
        names << QString::fromLatin1(small.name);
        if (const Result<> saved = SaveJpeg(made, orv::PathCombine(folder, names.last())); !saved)
            return tl::unexpected(saved.error());
        if (small.box != s_thumbnail) // the square, too, is made of "mini.jpg"
            source = made;
    }
    return names;
}

QByteArray MakeManifest(
    const OnlinePackage& package, const IDirEntry& item, const Sources& sources, const QStringList& members)
{
    const auto element
        = [](const char* name, const QString& text) { return u"<%1>%2</%1>"_s.arg(QLatin1String(name), text); };
    const auto standsIn
        = [&members](const char* name) { return QString::number(int(!members.contains(QLatin1String(name)))); };
    QStringList lines{u"<?xml version='1.0'?>"_s, u"<upload-manifest version='1.0'>"_s,
        element("original-filename", EscapeOnlineText(package.name)),
        element("client-last-modified-time", FormatFileTimeAsOnlineTime(GetLastChange(item.GetPath()))),
        u"<optional>"_s, u'\t' + element("metadata", u"1"_s),
        u'\t' + element("developed", QString::number(int(sources.isDeveloped))),
        u'\t' + element("edited", QString::number(int(sources.isEdited))),
        u'\t' + element("use-orig-for-2kxla", standsIn("2kxla.jpg")),
        u'\t' + element("use-orig-for-4kxla", standsIn("4kxla.jpg")),
        u'\t' + element("imagewidth", QString::number(package.size.width())),
        u'\t' + element("imageheight", QString::number(package.size.height())), u"</optional>"_s, u"<filelist>"_s,
        u'\t' + element("file", u"manifest.xml"_s)};
    for (const QString& member : members)
        lines << u'\t' + element("file", member);
    lines << u"</filelist>"_s << u"</upload-manifest>"_s << QString();
    return lines.join(u"\n\r"_s).toUtf8(); // the service wants them in this order
}

} // namespace

orv::FileTime GetLastChange(const QString& picture)
{
    const auto getTime = [](const QString& path) { return orv::GetFileInfo(path).value_or(orv::FileInfo()).modified; };
    return std::max(getTime(picture), getTime(SidecarPathFor(picture)));
}

Result<OnlinePackage> COnlineUploadPackager::BuildPackage(
    const DirEntryRefCountPtr& item, UploadType type, const QString& workFolder, const orv::Progress& progress) const
{
    const QString path = item->GetPath();
    const bool isSecret = orv::CFileToTempFileManager::Get().IsSecret(path);
    const auto fail = [&](int code) { return Explain(*item, code, isSecret); };
    const CCatalogAnswers answers;
    static_cast<void>(item->GetRating(LoadMode::CatalogAgain));
    if (!answers.AreComplete()) // now: each further question would take some seconds
        return fail(EBUSY);
    const QString folder
        = isSecret ? orv::CFileToTempFileManager::Get().GetSecretFolder().value_or(QString()) : workFolder;
    if (const auto made = orv::CreateFolders(folder); !made)
        return fail(made.error().code);
    const orv::CTemporaryFolder work(folder);
    if (work.GetPath().isEmpty())
        return fail(work.GetError());

    const bool isJpeg = orv::GetExtension(path).toLower() == u"jpg";
    const std::shared_ptr<orv::Image> image = item->GetImage();
    const QSize size = item->GetImageDimensions();
    if (!image || size.isEmpty())
        return fail(Unreadable);
    const bool converts = type != UploadType::Original && !(type == UploadType::Large && isJpeg);
    const QSize limit = GetLimit(type, size);
    const auto pixels
        = MakeOutputPage(*image, {.box = converts ? limit : s_decoded.boundedTo(size), .progress = progress});
    if (!pixels)
        return fail(pixels.error().code == orv::PlugInCancelled ? ECANCELED : Unreadable);
    const bool hasOtherColours = HasOtherColours(*image);

    OnlinePackage package{.name = item->GetName(), .size = size};
    Sources sources{.picture = path};
    if (!converts) {
        sources = FindSources(*item);
    } else if (!isJpeg || hasOtherColours || !FitsInto(size, limit)) {
        sources.picture = orv::PathCombine(work.GetPath(), u"orig.bin"_s);
        if (const Result<> saved = SaveJpeg(*pixels, sources.picture, orv::GetOutputMetadata(*image)); !saved)
            return fail(saved.error().code);
        package.size = (*pixels)->GetSize();
        if (!isJpeg)
            package.name += u".jpg"_s;
    }
    if (const Result<> taken = TakeOutOfContainers(sources, work.GetPath()); !taken)
        return fail(taken.error().code);

    orv::CZipWriter zip;
    QStringList members{u"orig.bin"_s};
    zip.AddFile(members[0], sources.picture);
    const bool standsIn = orv::GetExtension(package.name).toLower() == u"jpg" && (converts || !hasOtherColours)
        && !sources.isDeveloped && !sources.isEdited;
    const auto small = MakeSmallPictures(*pixels, standsIn ? package.size : QSize(), work.GetPath(), progress);
    if (!small)
        return fail(small.error().code);
    for (const QString& name : *small)
        zip.AddFile(name, orv::PathCombine(work.GetPath(), name));
    members << *small;
    if (members.value(2) == u"2kxla.jpg")
        members.swapItemsAt(1, 2); // the service wants it named first
    members << u"meta.xml"_s;
    const std::optional<QString> metadata = m_metadata.Write(*item);
    if (!metadata || !answers.AreComplete())
        return fail(EBUSY);
    zip.Add(members.last(), metadata->toUtf8() + '\0');
    for (const auto& [name, file] : {std::pair(u"side.xmp"_s, sources.sidecar), {u"prox.bin"_s, sources.shown}})
        if (!file.isEmpty()) {
            zip.AddFile(name, file);
            members << name;
        }
    zip.Add(u"manifest.xml"_s, MakeManifest(package, *item, sources, members));

    // Of another name than the work folder, whose remains are tidied up: an upload may wait for the next start.
    package.path = orv::PathCombine(folder, QUuid::createUuid().toString(QUuid::WithoutBraces) + u".zip"_s);
    const auto goesOn = [&progress](double part) { return !progress || progress(int(part * 100), 100); };
    if (const auto written = zip.WriteLarge(package.path, goesOn); !written) {
        static_cast<void>(orv::DeleteFile(package.path));
        return fail(written.error().code);
    }
    package.pictureBytes = GetSize(sources.picture);
    package.bytes = GetSize(package.path);
    return package;
}
