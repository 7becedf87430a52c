#include "Products/Mirell/Online/Frame/OnlineAddress.h"

#include "Common/ThemeLib/MirellMessageBox.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/OnlineClient/OnlineService.h"
#include "Products/Mirell/Shell/OptionsChange.h"

using orv::Str;

QString FindAddressProblem(const QString& typed)
{
    return ParseOnlineHost(typed)
        ? QString()
        : Str(295111,
            "“%1” isn't the address of an online storage. Enter it like “storage.example” or “storage.example:8443”.")
              .arg(typed.trimmed());
}

bool MayUseAddress(QWidget* owner, const QString& typed)
{
    const auto address = ParseOnlineHost(typed);
    return !address || !address->isPlain
        || MirellMessageBox(owner,
               Str(295112,
                   "This address begins with “http://”. Your pictures would travel without the protection of a secure "
                   "connection."),
               MessageButtons::OkCancel, MessageIcon::Warning,
               {.action = Str(295113, "Use it all the same"), .defaultAnswer = MessageAnswer::Cancel})
        == MessageAnswer::Ok;
}

void StoreOnlineAddress(const QString& typed)
{
    SetOnlineAddress(typed);
    BroadcastOptionsChange({.mask = OptionsChanged::Online, .isAnything = true});
}
