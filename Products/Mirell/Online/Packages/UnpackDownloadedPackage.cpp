#include "Common/Archives/CZipReader.h"
#include "Common/Catalog/Browse/CDataManager.h"
#include "Common/Catalog/Model/CImageProxyUtil.h"
#include "Common/Catalog/Model/COriginalsController.h"
#include "Common/Catalog/Model/RecordMoves.h"
#include "Common/Catalog/Model/TrashNotes.h"
#include "Common/Metadata/RelatedPaths.h"
#include "Common/Platform/CTemporaryFolder.h"
#include "Common/Platform/FileName.h"
#include "Common/Utils/PathUtils.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/Online/Packages/COnlineUploadPackager.h"
#include "Products/Mirell/Online/Packages/CPackageManifest.h"
#include "Products/Mirell/OnlineClient/OnlineText.h"

#include <QXmlStreamReader>

using namespace Qt::StringLiterals;
using orv::Failure;
using orv::Result;

namespace {

constexpr uint64_t s_mostText = 16 << 20; // of a manifest, or of what the catalog knew
constexpr int s_mostMembers = 64;

// Into a folder of its own; empty: the package has none of that name.
Result<QString> Extract(
    const orv::CZipReader& zip, const CPackageManifest& manifest, const QString& name, const QString& folder)
{
    const orv::CZipReader::Member* const member = manifest.members.contains(name) ? zip.Find(name) : nullptr;
    if (!member || member->isLink)
        return QString();
    const QString path = orv::PathCombine(folder, name);
    if (const Result<> extracted = zip.Extract(*member, path); !extracted)
        return tl::unexpected(extracted.error());
    return path;
}

Result<> Place(const QString& from, const QString& to)
{
    if (const Result<> made = orv::CreateFolders(orv::GetParentPath(to)); !made)
        return made;
    return orv::CopyFile(
        from, to, orv::IfThere::Replace, {}, [&to] { return orv::FileExists(to) ? orv::MoveToTrash(to) : Result<>(); });
}

// What the catalog knows is about the picture that was replaced: a newer version of it keeps that, another one doesn't.
bool IsSetApart(const DirEntryRefCountPtr& picture)
{
    return picture->Exists(true)
        && (picture->GetAssetID(LoadMode::Catalog) == 0 || SetApartBeforeScan(CDirRefTable({picture})));
}

} // namespace

std::optional<CPackageManifest> ReadPackageManifest(const QByteArray& document)
{
    QXmlStreamReader reader(document);
    if (!reader.readNextStartElement() || (reader.name() != u"download-manifest" && reader.name() != u"upload-manifest")
        || reader.attributes().value(u"version"_s) != u"1.0")
        return {};
    CPackageManifest manifest;
    while (reader.readNextStartElement()) {
        if (reader.name() == u"original-filename") {
            manifest.originalFileName = UnescapeOnlineText(reader.readElementText());
        } else if (reader.name() == u"client-last-modified-time") {
            manifest.modified = ParseOnlineTimeToFileTime(reader.readElementText());
        } else if (reader.name() == u"optional" || reader.name() == u"filelist") {
            while (reader.readNextStartElement()) {
                const QString name = reader.name().toString(), text = reader.readElementText();
                manifest.isDeveloped |= name == u"developed" && text == u"1";
                manifest.isEdited |= name == u"edited" && text == u"1";
                if (name == u"file")
                    manifest.members << text;
            }
        } else {
            reader.skipCurrentElement();
        }
    }
    return reader.hasError() || manifest.originalFileName.isEmpty() || manifest.members.isEmpty()
        ? std::nullopt
        : std::optional(manifest);
}

Result<DirEntryRefCountPtr> COnlineUploadPackager::UnpackDownloadedPackage(
    const QString& package, const QString& target, CDataManager& dataManager) const
{
    const auto refuse = [&target](const QString& why, int code) {
        return Failure(why.arg(orv::ToDisplayName(orv::GetFileNamePart(target))).toStdString(), code);
    };
    const auto isDamaged
        = [&] { return refuse(orv::Str(295403, "“%1” came damaged from the online storage."), EBADMSG); };
    const auto cantWrite = [&](const orv::Error& error) {
        return error.code == EFBIG || error.code == EBADMSG
            ? isDamaged()
            : refuse(orv::Str(295404, "“%1” can't be written: the disk is full, or the folder write-protected."),
                error.code);
    };
    orv::CZipReader zip;
    if (!zip.Open(package, s_mostMembers))
        return isDamaged();
    const auto readText = [&zip](const QString& name) {
        const orv::CZipReader::Member* const member = zip.Find(name);
        return member ? zip.Read(*member, s_mostText).value_or(QByteArray()) : QByteArray();
    };
    const auto manifest = ReadPackageManifest(readText(u"manifest.xml"_s));
    if (!manifest)
        return isDamaged();

    const orv::CTemporaryFolder work(orv::GetParentPath(package));
    if (work.GetPath().isEmpty())
        return cantWrite({{}, work.GetError()});
    QString files[3];
    for (int i = 0; const QString& name : {u"orig.bin"_s, u"prox.bin"_s, u"side.xmp"_s}) {
        const Result<QString> file = Extract(zip, *manifest, name, work.GetPath());
        if (!file)
            return cantWrite(file.error());
        files[i++] = *file;
    }
    const auto& [original, shown, sidecar] = files;
    if (original.isEmpty())
        return isDamaged();
    if (!FindSidecarsTakenOverBy(target).isEmpty())
        return refuse(
            orv::Str(295406, "“%1” would take over the settings of another picture here. Give that one another name."),
            EEXIST);

    // What lies there takes its original and sidecar along, so the new ones come behind the picture. Its record stays
    // for a newer version of it; what people have said is also noted for the one in the trash.
    const DirEntryRefCountPtr entry = dataManager.GetEntryForPath(target);
    std::optional<TrashNotes> notes;
    const auto putAside = [&]() -> Result<> {
        if (!orv::FileExists(target))
            return {};
        entry->Exists(true);
        Result<> done = notes.emplace(entry).Keep();
        if (done)
            done = TrashPicture(target);
        if (!done && orv::FileExists(target))
            notes->Forget();
        return done;
    };
    if (const Result<> made = orv::CreateFolders(orv::GetParentPath(target)); !made)
        return cantWrite(made.error());
    if (const Result<> placed
        = orv::CopyFile(shown.isEmpty() ? original : shown, target, orv::IfThere::Replace, {}, putAside);
        !placed)
        return cantWrite(placed.error());
    const auto giveTime = [&manifest](const QString& path) {
        if (manifest->modified != orv::FileTime::None)
            static_cast<void>(orv::SetModifiedTime(path, manifest->modified));
    };
    giveTime(target);
    const int64_t recordBefore = entry->GetAssetID(LoadMode::Catalog);
    const bool isSetApart = IsSetApart(entry);
    if (notes && entry->GetAssetID(LoadMode::Catalog) != recordBefore)
        notes->Forget(); // the record itself waits for that one
    const bool keepsOriginal = (manifest->isDeveloped || manifest->isEdited) && entry->CanSave() && !entry->IsRaw();
    const QString keptOriginal = COriginalsController::GetOriginalPath(target);
    if (keepsOriginal) {
        if (const Result<> kept = Place(original, keptOriginal); !kept)
            return cantWrite(kept.error());
        static_cast<void>(orv::SetReadOnly(keptOriginal, true));
    }
    if (!sidecar.isEmpty()) {
        const QString place = keepsOriginal ? keptOriginal + u".xmp"_s
            : entry->IsRaw()                ? orv::ReplaceFileExtension(target, u"xmp"_s)
                                            : target + u".xmp"_s;
        if (const Result<> placed = Place(sidecar, place); !placed)
            return cantWrite(placed.error());
        giveTime(place); // else it would seem to be changed here
    }
    if (keepsOriginal && manifest->isEdited)
        entry->SetImageEdited(true);
    else if (keepsOriginal && shown.isEmpty()) // it only came with its settings
        if (const Result<> developed = CImageProxyUtil::CreateProxy(entry); !developed)
            return tl::unexpected(developed.error());
    if (!keepsOriginal && entry->IsImageEdited(LoadMode::Catalog)) // as the version before was
        entry->SetImageEdited(false);
    if (const QByteArray known = readText(u"meta.xml"_s); // whoever browses without a catalog does without that
        dataManager.GetDatabase() && !known.isEmpty()
        && !(isSetApart && m_metadata.Apply(QString::fromUtf8(known.left(known.indexOf('\0'))), entry)))
        return refuse(orv::Str(295405, "“%1” is here, but its rating and keywords couldn't be read."), EIO);
    return entry;
}
