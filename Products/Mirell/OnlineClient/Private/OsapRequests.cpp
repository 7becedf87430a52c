#include "Products/Mirell/OnlineClient/OnlineText.h"
#include "Products/Mirell/OnlineClient/Private/COnlineStorageAccessProtocol.h"

#include <QtEndian>

using namespace Qt::StringLiterals;

namespace COnlineStorageAccessProtocol {

namespace {

using Operation = COSAItem::Operation;

constexpr int s_firstOperation = 201, s_noOperation = 200;
constexpr QStringView s_names[] = {u"SignIn", u"SignOut", u"GetProfile", u"GetAssetsAndSubFolders", u"GetAssetsOnly",
    u"GetSubFoldersOnly", u"GetMultiAssetsMiniOriginals", u"GetAssetLargePreview", u"CopyMultiOnlineAssets",
    u"MoveMultiOnlineAssets", u"DeleteMultiOnlineAssets", u"RenameOnlineAsset", u"CopyOnlineFolder",
    u"MoveOnlineFolder", u"DeleteOnlineFolder", u"RenameOnlineFolder", u"CreateOnlineFolder", u"SetFolderPublic",
    u"Ping", u"MoveMultiOnlineFolders", u"DeleteMultiOnlineFolders", u"CreateUpload", u"UploadBlock", u"CreateDownload",
    u"DownloadBlock", u"RemoveDownload"};

// One parameter on each line, in the order in which the service reads them.
class CParameters {
public:
    CParameters() = default;
    explicit CParameters(const COLMSession& session)
        : m_user(session.userId)
    {
        Add(u"session-id"_s, session.sessionId);
    }

    void Add(const QString& name, const QString& value)
    {
        m_text += u'<' + name + u'>' + value + u"</"_s + name + u">\r\n"_s;
    }
    void Add(const QString& name, uint64_t value) { Add(name, QString::number(value)); }
    void AddPath(const QString& name, const QString& path, bool isFolder)
    {
        const std::optional<QString> inner = ToProtocolPath(path, m_user, isFolder);
        m_isValid = m_isValid && inner;
        Add(name, EscapeOnlineText(inner.value_or(QString())));
    }

    [[nodiscard]] std::optional<QString> Finish(int operation) const
    {
        if (!m_isValid)
            return {};
        return u"<?xml version='1.0'?>\r\n<osap version='1.1'>\r\n<protocol-id>"_s + GetOperationName(operation)
            + u"</protocol-id>\r\n<protocol-params>\r\n"_s + m_text + u"</protocol-params>\r\n</osap>\r\n"_s;
    }

private:
    QString m_text, m_user;
    bool m_isValid = true;
};

bool AreFolders(Operation operation)
{
    switch (operation) {
    case Operation::GetMultiAssetsMiniOriginals:
    case Operation::GetAssetLargePreview:
    case Operation::CopyMultiOnlineAssets:
    case Operation::MoveMultiOnlineAssets:
    case Operation::DeleteMultiOnlineAssets:
    case Operation::RenameOnlineAsset:
        return false;
    default:
        return true;
    }
}

QString ToMetadataText(const QString& document)
{
    QByteArray bytes(document.size() * 2, Qt::Uninitialized);
    qToLittleEndian<char16_t>(document.utf16(), document.size(), bytes.data());
    return QString::fromLatin1(bytes.toBase64());
}

} // namespace

QString GetOperationName(int operation)
{
    const int index = operation - s_firstOperation;
    return index >= 0 && index < static_cast<int>(std::size(s_names)) ? s_names[index].toString() : QString();
}

int GetOperationId(QStringView name)
{
    const auto found = std::ranges::find_if(
        s_names, [&](QStringView known) { return known.compare(name, Qt::CaseInsensitive) == 0; });
    return found == std::end(s_names) ? s_noOperation : static_cast<int>(found - s_names) + s_firstOperation;
}

QString BuildSignIn(const QString& clientVersion, const QString& user, const QString& password)
{
    CParameters parameters;
    parameters.Add(u"online-client-version"_s, clientVersion);
    parameters.Add(u"username"_s, EscapeOnlineText(user));
    parameters.Add(u"password"_s, EscapeOnlineText(password));
    return *parameters.Finish(static_cast<int>(OsapOperation::SignIn));
}

QString BuildLoginRequest(OsapOperation operation, uint32_t sessionId)
{
    return *CParameters({.sessionId = sessionId}).Finish(static_cast<int>(operation));
}

std::optional<QString> BuildStorageRequest(const COSAItem& item, const COLMSession& session)
{
    const Operation operation = item.operation;
    const bool isFolder = AreFolders(operation);
    CParameters parameters(session);
    const auto addOverwrite = [&] { parameters.Add(u"overwrite"_s, item.overwrite); };
    switch (operation) {
    case Operation::Ping:
        break;
    case Operation::RenameOnlineAsset:
    case Operation::RenameOnlineFolder:
        parameters.AddPath(isFolder ? u"src-folderpath"_s : u"src-assetpath"_s, item.paths.value(0), isFolder);
        parameters.AddPath(isFolder ? u"target-folderpath"_s : u"target-assetpath"_s, item.target, isFolder);
        break;
    case Operation::CopyOnlineFolder:
    case Operation::MoveOnlineFolder:
        parameters.AddPath(u"src-folderpath"_s, item.paths.value(0), true);
        parameters.AddPath(u"dest-folderpath"_s, item.target, true);
        if (operation == Operation::MoveOnlineFolder)
            parameters.Add(u"folder-newname"_s, EscapeOnlineText(item.newNames.value(0)));
        addOverwrite();
        break;
    case Operation::MoveMultiOnlineFolders:
        if (item.newNames.size() != item.paths.size())
            return {};
        for (qsizetype i = 0; i < item.paths.size(); ++i) {
            parameters.AddPath(u"src-folderpath"_s, item.paths[i], true);
            parameters.Add(u"folder-newname"_s, EscapeOnlineText(item.newNames[i]));
        }
        parameters.AddPath(u"dest-folderpath"_s, item.target, true);
        addOverwrite();
        break;
    default:
        for (const QString& path : item.paths)
            parameters.AddPath(isFolder ? u"folderpath"_s : u"assetpath"_s, path, isFolder);
        if (operation == Operation::CopyMultiOnlineAssets || operation == Operation::MoveMultiOnlineAssets) {
            parameters.AddPath(u"folderpath"_s, item.target, true);
            addOverwrite();
        } else if (operation == Operation::SetFolderPublic) {
            parameters.Add(u"folder-access-flag"_s, item.isPublic);
        }
    }
    return parameters.Finish(static_cast<int>(operation));
}

std::optional<QString> BuildCreateUpload(const CUploadJob& job, const BlockPlan& plan, const COLMSession& session)
{
    CParameters parameters(session);
    parameters.AddPath(u"assetpath"_s, job.onlinePath, false);
    parameters.Add(u"completedblocks"_s, job.blocks.CountDone());
    parameters.Add(u"totalblocks"_s, plan.count);
    parameters.Add(u"assetsize"_s, plan.fileSize);
    parameters.Add(u"blocksize"_s, BlockStateArray::BlockSize);
    parameters.Add(u"metadata-xml"_s, ToMetadataText(job.metadata));
    parameters.Add(u"time-modified"_s, job.modified);
    return parameters.Finish(static_cast<int>(OsapOperation::CreateUpload));
}

std::optional<QString> BuildUploadBlock(
    const CUploadJob& job, const BlockPlan& plan, const COLMSession& session, size_t block, bool isLast)
{
    CParameters parameters(session);
    parameters.Add(u"multithumbs-package"_s, 1);
    parameters.AddPath(u"assetpath"_s, job.onlinePath, false);
    parameters.Add(u"blockindex"_s, block);
    parameters.Add(u"totalblocks"_s, plan.count);
    parameters.Add(u"assetsize"_s, plan.fileSize);
    parameters.Add(u"blocksize"_s, BlockStateArray::BlockSize);
    parameters.Add(u"lastblock"_s, isLast);
    return parameters.Finish(static_cast<int>(OsapOperation::UploadBlock));
}

std::optional<QString> BuildDownloadRequest(
    OsapOperation operation, const CDownloadJob& job, const BlockPlan& plan, const COLMSession& session, size_t block)
{
    CParameters parameters(session);
    parameters.AddPath(u"assetpath"_s, job.onlinePath, false);
    if (operation != OsapOperation::CreateDownload)
        parameters.Add(u"temp-download-package-apath"_s, job.packagePath); // as the service wrote it
    if (operation == OsapOperation::DownloadBlock) {
        parameters.Add(u"blockindex"_s, block);
        parameters.Add(u"totalblocks"_s, plan.count);
        parameters.Add(u"blocksize"_s, BlockStateArray::BlockSize);
    }
    return parameters.Finish(static_cast<int>(operation));
}

} // namespace COnlineStorageAccessProtocol
