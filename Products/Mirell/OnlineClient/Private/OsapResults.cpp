#include "Common/RImage/Image.h"
#include "Products/Mirell/OnlineClient/OnlineText.h"
#include "Products/Mirell/OnlineClient/Private/COnlineStorageAccessProtocol.h"
#include "Products/Mirell/OnlineClient/Private/COsapDocument.h"
#include "Products/Mirell/OnlineClient/Private/CSocketConnection.h"

#include <QSet>

using namespace Qt::StringLiterals;

namespace COnlineStorageAccessProtocol {

namespace {

using Operation = COSAItem::Operation;

constexpr int s_previewSize = 1024;

template<typename T>
bool Fits(int64_t value)
{
    return std::in_range<T>(value);
}

// The path of an item that a listing names. Empty when the name leads anywhere else, or was there before.
QString TakePath(const QString& folder, const OsapElement& name, QSet<QString>& known)
{
    const QString text = UnescapeOnlineText(name.text);
    if (!IsOnlineName(text) || known.contains(text))
        return {};
    known.insert(text);
    return folder + (folder.endsWith(u'/') ? u""_s : u"/"_s) + text;
}

bool ReadFolders(const OsapElement* list, const QString& parent, std::vector<COnlineFolderRec>& folders)
{
    if (!list)
        return false;
    QSet<QString> known;
    for (const OsapElement& element : list->children) {
        if (element.name != u"folder")
            continue;
        COsapCursor cursor(element);
        const int64_t id = cursor.Get(u"folder-id").ToNumber();
        const OsapElement* const name = cursor.Find(u"name");
        if (!name || name->text.isEmpty())
            continue; // nobody could open it
        COnlineFolderRec folder{.path = TakePath(parent, *name, known), .folderId = static_cast<int32_t>(id)};
        folder.created = cursor.Get(u"time-creation").text;
        folder.modified = cursor.Get(u"time-modified").text;
        folder.access = cursor.Get(u"folder-access").ToNumber() == 1;
        if (folder.path.isEmpty() || !Fits<int32_t>(id))
            return false;
        folders.push_back(std::move(folder));
    }
    return true;
}

bool ReadAssets(const OsapElement* list, const QString& parent, std::vector<COnlineAssetRec>& assets)
{
    if (!list)
        return false;
    QSet<QString> known;
    for (const OsapElement& element : list->children) {
        if (element.name != u"asset")
            continue;
        COsapCursor cursor(element);
        const OsapElement* const name = cursor.Find(u"name");
        if (!name || name->text.isEmpty())
            continue;
        COnlineAssetRec asset{.path = TakePath(parent, *name, known)};
        const int64_t size = cursor.Get(u"filesize-bytes").ToNumber();
        asset.created = cursor.Get(u"time-creation").text;
        asset.modified = cursor.Get(u"time-modified").text;
        const int64_t width = cursor.Get(u"width").ToNumber(), height = cursor.Get(u"height").ToNumber();
        asset.isDeveloped = cursor.Get(u"developed").ToNumber() > 0;
        asset.isEdited = cursor.Get(u"edited").ToNumber() > 0;
        if (asset.path.isEmpty() || size < 0 || width < 0 || height < 0 || !Fits<int32_t>(width)
            || !Fits<int32_t>(height))
            return false;
        asset.size = static_cast<uint64_t>(size);
        asset.width = static_cast<int32_t>(width);
        asset.height = static_cast<int32_t>(height);
        assets.push_back(std::move(asset));
    }
    return true;
}

// Null when it is no picture.
std::shared_ptr<orv::Image> ReadPicture(const OsapElement& element, int mostPixels, orv::DecodeMode mode)
{
    const QByteArray bytes = element.ToBytes();
    if (bytes.isEmpty())
        return nullptr;
    auto image = std::make_shared<orv::Image>(std::make_shared<orv::MemoryImageSource>(u"preview"_s, bytes));
    orv::DecodeParams params;
    params.width = params.height = mostPixels;
    params.mode = mode;
    return image->DecodeInSteps(params) ? image : nullptr;
}

bool ReadMiniOriginals(const OsapElement* list, const COSAItem& item, COSAccessResults& results)
{
    if (!list)
        return false;
    for (const OsapElement& asset : list->children) {
        if (asset.name == u"asset")
            results.miniOriginals.push_back(COsapCursor(asset).Get(u"asset-mini-original").ToBytes());
    }
    // They are told apart by their order only.
    return results.miniOriginals.size() == static_cast<size_t>(item.paths.size());
}

bool ReadItemResults(const OsapElement* list, QStringView name, const COSAItem& item, COSAccessResults& results)
{
    if (!list)
        return false;
    for (const OsapElement& element : list->children) {
        if (element.name == name)
            results.isItemDone.push_back(COsapCursor(element).Get(u"action-result").ToNumber() == 1);
    }
    return results.isItemDone.size() == static_cast<size_t>(item.paths.size());
}

bool ReadSingleResult(const OsapElement* element, COSAccessResults& results)
{
    if (!element)
        return false;
    COsapCursor cursor(*element);
    results.actionResult = static_cast<uint32_t>(cursor.Get(u"action-result").ToNumber());
    results.folderId = static_cast<int32_t>(cursor.Get(u"folder-id").ToNumber());
    results.isItemDone = {results.actionResult == 1};
    return true;
}

std::optional<OsapElement> Read(OsapOperation operation, const QString& document)
{
    return ReadOsapResults(document, static_cast<int>(operation));
}

} // namespace

std::optional<LoginAnswer> ParseLoginResult(OsapOperation operation, const QString& document)
{
    const std::optional<OsapElement> results = Read(operation, document);
    if (!results)
        return {};
    COsapCursor cursor(*results);
    const OsapElement* const action = cursor.Find(u"action-result");
    if (!action)
        return {};
    LoginAnswer answer{.isDone = action->ToNumber() == 1};
    if (operation == OsapOperation::SignIn && !answer.isDone) {
        const OsapElement* const code = cursor.Find(u"error-code");
        if (!code)
            return {};
        constexpr int64_t wrongPassword = 201, refusedWithReason = 202;
        const int64_t number = code->ToNumber();
        answer.error = number == wrongPassword ? COLMResult::Error::WrongPassword
            : number == refusedWithReason      ? COLMResult::Error::RefusedWithReason
                                               : COLMResult::Error::Refused;
        if (number == refusedWithReason)
            answer.description = UnescapeOnlineText(cursor.Get(u"error-description").text);
        return answer;
    }
    if (operation == OsapOperation::SignIn) {
        answer.session.userId = cursor.Get(u"uid").text;
        const int64_t id = cursor.Get(u"session-id").ToNumber();
        answer.session.secret = cursor.Get(u"session-secret").text.toUtf8();
        if (!IsOnlineName(answer.session.userId) || id <= 0 || !Fits<uint32_t>(id)
            || !CSocketHttpEndpoint::IsKey(answer.session.secret))
            return {};
        answer.session.sessionId = static_cast<uint32_t>(id);
    }
    if (operation != OsapOperation::SignOut && answer.isDone) {
        const OsapElement* const profile = cursor.Find(u"profile");
        if (!profile)
            return {};
        answer.session.profile = profile->ToDecodedText();
    }
    return answer;
}

bool ParseStorageResult(const COSAItem& item, const QString& document, COSAccessResults& results)
{
    const std::optional<OsapElement> read = ReadOsapResults(document, static_cast<int>(item.operation));
    if (!read)
        return false;
    COsapCursor cursor(*read);
    const QString folder = item.paths.value(0);
    switch (item.operation) {
    case Operation::GetAssetsAndSubFolders: {
        const OsapElement* const folders = cursor.Find(u"folder-list");
        return ReadFolders(folders, folder, results.folders)
            && ReadAssets(cursor.Find(u"asset-list"), folder, results.assets);
    }
    case Operation::GetAssetsOnly:
        return ReadAssets(cursor.Find(u"asset-list"), folder, results.assets);
    case Operation::GetSubFoldersOnly:
        return ReadFolders(cursor.Find(u"folder-list"), folder, results.folders);
    case Operation::GetMultiAssetsMiniOriginals:
        return ReadMiniOriginals(cursor.Find(u"asset-list"), item, results);
    case Operation::GetAssetLargePreview: {
        const OsapElement* const asset = cursor.Find(u"asset");
        if (!asset)
            return false;
        COsapCursor inner(*asset);
        results.preview = ReadPicture(inner.Get(u"asset-large-preview"), s_previewSize, orv::DecodeMode::Display);
        results.metadata = inner.Get(u"metadata-xml").ToDecodedText();
        return true;
    }
    case Operation::CopyMultiOnlineAssets:
    case Operation::MoveMultiOnlineAssets:
    case Operation::DeleteMultiOnlineAssets:
        return ReadItemResults(cursor.Find(u"asset-list"), u"asset", item, results);
    case Operation::MoveMultiOnlineFolders:
    case Operation::DeleteMultiOnlineFolders:
        return ReadItemResults(cursor.Find(u"folder-list"), u"folder", item, results);
    case Operation::RenameOnlineAsset:
        return ReadSingleResult(cursor.Find(u"asset"), results);
    case Operation::CopyOnlineFolder:
    case Operation::MoveOnlineFolder:
    case Operation::DeleteOnlineFolder:
    case Operation::RenameOnlineFolder:
    case Operation::CreateOnlineFolder:
    case Operation::SetFolderPublic:
        return ReadSingleResult(cursor.Find(u"folder"), results);
    case Operation::Ping:
        results.actionResult = static_cast<uint32_t>(cursor.Get(u"action-result").ToNumber());
        return true;
    }
    return false;
}

std::optional<CreateUploadAnswer> ParseCreateUpload(const QString& document)
{
    const std::optional<OsapElement> results = Read(OsapOperation::CreateUpload, document);
    if (!results)
        return {};
    COsapCursor cursor(*results);
    const int64_t id = cursor.Get(u"clientupload-id").ToNumber();
    if (id <= 0 || !Fits<uint32_t>(id))
        return {};
    return CreateUploadAnswer{static_cast<uint32_t>(id), cursor.Get(u"clientuploadrestart").ToNumber() != 0};
}

std::optional<UploadBlockAnswer> ParseUploadBlock(const QString& document)
{
    const std::optional<OsapElement> results = Read(OsapOperation::UploadBlock, document);
    if (!results)
        return {};
    COsapCursor cursor(*results);
    const OsapElement* const result = cursor.Find(u"blockresult");
    if (!result)
        return {};
    UploadBlockAnswer answer{.result = static_cast<int>(result->ToNumber())};
    if (answer.result == 2) {
        const OsapElement* const profile = cursor.Find(u"profile");
        const OsapElement* const parent = cursor.Find(u"parentfolder-id");
        if (!profile || !parent)
            return {};
        answer.profile = profile->ToDecodedText();
        answer.parentFolderId = static_cast<int>(parent->ToNumber());
    }
    return answer;
}

std::optional<CreateDownloadAnswer> ParseCreateDownload(const QString& document)
{
    const std::optional<OsapElement> results = Read(OsapOperation::CreateDownload, document);
    if (!results)
        return {};
    COsapCursor cursor(*results);
    const QString path = cursor.Get(u"temp-download-package-apath").text;
    const int64_t size = cursor.Get(u"temp-download-package-filesize").ToNumber();
    if (path.isEmpty() || path.contains(u'<') || path.contains(u'&') || size <= 0) // it goes back as it came
        return {};
    return CreateDownloadAnswer{path, static_cast<uint64_t>(size)};
}

std::optional<DownloadBlockAnswer> ParseDownloadBlock(const QString& document)
{
    const std::optional<OsapElement> results = Read(OsapOperation::DownloadBlock, document);
    if (!results)
        return {};
    COsapCursor cursor(*results);
    const OsapElement* const result = cursor.Find(u"blockresult");
    if (!result)
        return {};
    return DownloadBlockAnswer{static_cast<int>(result->ToNumber()), cursor.Get(u"blockpayload").ToBytes()};
}

} // namespace COnlineStorageAccessProtocol
