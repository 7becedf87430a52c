#include "Products/Mirell/Online/Frame/OnlineOptionsPage.h"

#include "Common/Platform/FileName.h"
#include "Common/Settings/COnlineOptions.h"
#include "Common/ThemeLib/Controls/CMirellMarqueeProgressDialog.h"
#include "Common/ThemeLib/FileDialogs.h"
#include "Common/ThemeLib/MirellMessageBox.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/Online/Frame/OnlineAddress.h"
#include "Products/Mirell/Online/Model/COnlineFile.h"
#include "Products/Mirell/OnlineClient/OnlineService.h"
#include "Products/Mirell/OptionsDialog/COptionsDlgTemplate.h"
#include "Products/Mirell/OptionsDialog/OptionsPages.h"

using namespace Qt::StringLiterals;
using orv::COnlineOptions;
using orv::Str;

namespace {

using Page = COptionsDlgTemplate;

// What was paused, and the pairs of folders, belong to the person and not to the folder.
void TakeListsAlong(QWidget* owner, const QString& from, const QString& to)
{
    if (from == to)
        return;
    bool isDone = false;
    CMirellMarqueeProgressDialog::Run(owner,
        {.title = Str(240, "Online storage"),
            .text = Str(295171, "Moving the lists of transfers and synchronised folders…"),
            .work =
                [&](MP_Callbacks&) {
                    isDone = bool(MoveOnlineFiles(from, to));
                    return true;
                },
            .canCancel = false});
    if (isDone)
        return;
    orv::COptions changes;
    changes.Get<COnlineOptions>().Lock()->tempFolder = from;
    changes.HandChangesToAll();
    MirellMessageBox(owner,
        Str(295172, "The work folder stays as it was, because nothing can be written into “%1”.")
            .arg(orv::ToDisplayName(to)),
        MessageButtons::Ok, MessageIcon::Warning, {.title = Str(240, "Online storage")});
}

void FillOnline(Page& page)
{
    page.AddHeading(Str(295150, "Service"));
    const auto address = page.Bind(Page::Storage<QString>{[](orv::COptions&) { return GetOnlineAddress(); },
        [](orv::COptions&, const QString& typed) { SetOnlineAddress(typed); }, {}});
    page.Require(page.AddText(Str(295101, "Address"), address),
        [=] { return address.get().trimmed().isEmpty() ? QString() : FindAddressProblem(address.get()); });
    page.AddLiveNote([=] {
        const auto host = ParseOnlineHost(address.get());
        return address.get().trimmed().isEmpty() ? Str(295151, "Without an address, nothing leaves this computer.")
            : host && host->isPlain ? Str(295112, "This address begins with “http://”. Your pictures would travel")
                                    : Str(295152, "Another address signs you out.");
    });
    const auto certificate = page.Bind(Page::Storage<QString>{[](orv::COptions&) {
                                                                  const auto service = OnlineService::Load();
                                                                  return service ? service->certificateFile : QString();
                                                              },
        [](orv::COptions&, const QString& path) { SetOnlineCertificateFile(path); }, {}});
    page.AddChooser(Str(295156, "Trusted certificate"), certificate, [&page, certificate] {
        return orv::BrowseForFile(page.window(),
            {.title = Str(295157, "Choose the certificate of your own service"),
                .kinds = Str(295158, "Certificates") + u" (*.pem *.crt *.cer)"_s,
                .path = certificate.get()});
    });
    page.EnabledIf(page.AddButton(Str(295169, "Trust only those of the system"), [=] { certificate.set({}); }),
        [=] { return !certificate.get().isEmpty(); });

    page.AddHeading(Str(295140, "Transfers"));
    page.AddCheck(Str(295159, "Pause them when the program ends, without asking"),
        page.Bind(&COnlineOptions::pauseTransfersOnShutdown));
    page.AddCheck(Str(295160, "Resume them at the next sign-in, without asking"),
        page.Bind(&COnlineOptions::resumeTransfersOnStartup));
    page.AddNumber(Str(295161, "Uploads at once"), page.Bind(&COnlineOptions::uploadsAtOnce), 1, 10);
    page.AddNumber(Str(295162, "Downloads at once"), page.Bind(&COnlineOptions::downloadsAtOnce), 1, 10);
    const auto folder = page.Bind(&COnlineOptions::tempFolder);
    page.AddFolder(Str(295163, "Work folder"),
        {[=, &page] {
             return folder.get().isEmpty() ? page.Options().Get<COnlineOptions>()->GetTempFolder() : folder.get();
         },
            folder.set},
        Str(295164, "Choose the folder for files that are on their way"));
    page.AfterSaving([&page, before = page.Options().Get<COnlineOptions>()->GetTempFolder()](OptionsChange&) {
        TakeListsAlong(page.window(), before, page.Options().Get<COnlineOptions>()->GetTempFolder());
    });

    page.AddHeading(Str(295165, "Ratings"));
    page.AddRadios(Str(295166, "The best rating"), page.Bind(&COnlineOptions::ratingConversion),
        {{Str(295167, "is 1 in the online storage"), 0}, {Str(295168, "is 5 in the online storage"), 1}});
}

} // namespace

void JoinOnlineOptions()
{
    AddOptionsPage(OptionsPage::Online, FillOnline);
}
