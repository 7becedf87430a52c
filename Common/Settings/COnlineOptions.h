// The online storage: who was signed in last, and how transfers behave. Where it is, OnlineClient/OnlineService.h
// knows; the password is in the desktop's keyring.
#pragma once

#include "Common/Settings/COptions.h"

namespace orv {

class COnlineOptions : public COptionsTemplate {
public:
    explicit COnlineOptions(COptions& options)
        : COptionsTemplate(options.GetKeyPath() + QStringLiteral("\\OrvOnline"))
    {
    }

    Option<QString> tempFolder{this, "OnlineTempFolder"}; // GetTempFolder knows the usual one
    Option<bool> pauseTransfersOnShutdown{this, "OnlinePauseTransfersOnShutdown"};
    Option<bool> resumeTransfersOnStartup{this, "OnlineResumeTransfersOnStartup"};
    Option<int> ratingConversion{this, "OnlineRatingConversion", 1};
    Option<int> uploadsAtOnce{this, "OnlineUploadsCnt", 3};
    Option<int> downloadsAtOnce{this, "OnlineDownloadsCnt", 3};
    Option<int> networkTimeoutSeconds{this, "OnlineNetworkTimeout", 90};

    Option<bool> allowUploadOfAllFileTypes{this, "OnlineAllowUploadOfAllFileTypes", false, OnReset::Keep};
    Option<int> uploadType{this, "OnlineUploadType2", 3, OnReset::Keep};

    Option<QString> lastUserName{this, "OnlineLastLoggedInUserName", {}, OnReset::Keep};
    Option<bool> staysSignedIn{this, "OnlineLoggedInStateAtLaunch", false, OnReset::Keep};
    Option<bool> showsFolders{this, "OnlineLoggedInMode", false, OnReset::Keep}; // else the service's pages
    Option<uint32_t> flags{this, "OnlineFlags", 0xFFFFFFFF, OnReset::Keep};

    [[nodiscard]] QString GetTempFolder() const;
};

} // namespace orv
