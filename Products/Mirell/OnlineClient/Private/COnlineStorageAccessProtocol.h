// COnlineStorageAccessProtocol: the documents that the program and the online storage exchange.
//
// Answers come from a stranger. One that isn't whole, answers something else, or has names, sizes or numbers that can't
// be is no answer, and leaves nothing behind.
#pragma once

#include "Products/Mirell/OnlineClient/COnlineLoginManager.h"
#include "Products/Mirell/OnlineClient/COnlineStorageManager.h"
#include "Products/Mirell/OnlineClient/TransferJobs.h"

#include <optional>

enum class OsapOperation : int {
    None = 200,
    SignIn = 201,
    SignOut = 202,
    GetProfile = 203,
    // 204 to 221: COSAItem::Operation
    CreateUpload = 222,
    UploadBlock = 223,
    CreateDownload = 224,
    DownloadBlock = 225,
    RemoveDownload = 226,
};

namespace COnlineStorageAccessProtocol {

[[nodiscard]] QString GetOperationName(int operation);
[[nodiscard]] int GetOperationId(QStringView name); // letter case doesn't count; 200 for any other name

[[nodiscard]] QString BuildSignIn(const QString& clientVersion, const QString& user, const QString& password);
[[nodiscard]] QString BuildLoginRequest(OsapOperation operation, uint32_t sessionId); // signing out, profile
// None when one of the paths belongs to no item of this account.
[[nodiscard]] std::optional<QString> BuildStorageRequest(const COSAItem& item, const COLMSession& session);

struct BlockPlan { // of the file that travels
    uint64_t fileSize = 0;
    size_t count = 0;
};
[[nodiscard]] std::optional<QString> BuildCreateUpload(
    const CUploadJob& job, const BlockPlan& plan, const COLMSession& session);
[[nodiscard]] std::optional<QString> BuildUploadBlock(
    const CUploadJob& job, const BlockPlan& plan, const COLMSession& session, size_t block, bool isLast);
// Creating, a block, removing; the last two name the package.
[[nodiscard]] std::optional<QString> BuildDownloadRequest(OsapOperation operation, const CDownloadJob& job,
    const BlockPlan& plan, const COLMSession& session, size_t block = 0);

struct LoginAnswer {
    bool isDone = false;
    COLMResult::Error error = COLMResult::Error::None;
    COLMSession session; // of a sign-in; otherwise only its profile
    QString description;
};
[[nodiscard]] std::optional<LoginAnswer> ParseLoginResult(OsapOperation operation, const QString& document);

// Fills what the operation has. False: no answer to this request.
[[nodiscard]] bool ParseStorageResult(const COSAItem& item, const QString& document, COSAccessResults& results);

struct CreateUploadAnswer {
    uint32_t uploadId = 0;
    bool startsAgain = false; // the service has nothing of an earlier attempt
};
[[nodiscard]] std::optional<CreateUploadAnswer> ParseCreateUpload(const QString& document);

struct UploadBlockAnswer {
    int result = 0; // 1 accepted, 2 that was the last one, -1 and -2 refused
    QString profile;
    int parentFolderId = -1;
};
[[nodiscard]] std::optional<UploadBlockAnswer> ParseUploadBlock(const QString& document);

struct CreateDownloadAnswer {
    QString packagePath;
    uint64_t size = 0;
};
[[nodiscard]] std::optional<CreateDownloadAnswer> ParseCreateDownload(const QString& document);

struct DownloadBlockAnswer {
    int result = 0;
    QByteArray bytes; // where the answer has no binary part
};
[[nodiscard]] std::optional<DownloadBlockAnswer> ParseDownloadBlock(const QString& document);

} // namespace COnlineStorageAccessProtocol
