#include "Products/Mirell/SlideShow/StartSlideShow.h"

#include "Common/PImage/Colour/CColorManager.h"
#include "Common/Settings/COptions.h"
#include "Common/ThemeLib/MirellMessageBox.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/Chrome/CModeFrameWnd.h"
#include "Products/Mirell/Shell/IBrowser.h"
#include "Products/Mirell/SlideShow/CSlideShowDlg.h"
#include "Products/Mirell/SlideShow/StoredSlideShow.h"

using namespace orv;
using namespace Qt::StringLiterals;

namespace {

// What was changed on the way counts for the next show too.
void KeepChanges(COptions& options, const SlideShowSettings& atStart, const SlideShowSettings& atEnd)
{
    SlideShowSettings kept = LoadSlideShowSettings(options);
    const auto keep = [&](auto member) {
        if (atEnd.*member != atStart.*member)
            kept.*member = atEnd.*member;
    };
    keep(&SlideShowSettings::displayMs);
    keep(&SlideShowSettings::order);
    keep(&SlideShowSettings::repeat);
    if (atEnd != atStart)
        SaveSlideShowSettings(options, kept);
}

} // namespace

void StartSlideShow(CModeFrameWnd& frame, const SlideSelection& selection, SlideShowStart start)
{
    COptions& options = *frame.GetOptions();
    SlideShowSettings settings = LoadSlideShowSettings(options);
    SlideChoice choice
        = selection.isListingOnly ? SlideChoice() : LoadSlideChoice(options, CountChosen(selection).GetKind());
    if (std::ranges::count(GetSlideChoices(selection), choice.choice) == 0) // the basket is empty by now
        choice.choice = 0;
    if (start == SlideShowStart::AfterSettings || !choice.isSettled) {
        CSlideShowDlg dialog(&frame, options, selection);
        if (start == SlideShowStart::AtOnce)
            dialog.BeginWithFiles();
        if (dialog.exec() != QDialog::Accepted)
            return;
        settings = dialog.GetSettings();
        choice = dialog.GetChoice();
    }

    auto* show = new CD3DSlideShow(settings, &frame);
    show->SetScreenColours([colours = std::make_shared<CMultiMonitorColorManager>(options.Get<CColorMgtOptions>())](
                               const QWidget& window) { return colours->GetForWindow(window); });
    QObject::connect(show, &CD3DSlideShow::TooFew, &frame, [show, &frame](const QString& missing) {
        const bool hasBegun = show->GetPosition() >= 0; // then there were enough, and only the reason matters
        const QString text = hasBegun
            ? missing
            : (Str(1502, "A slide show needs at least two pictures.") + u"\n\n"_s + missing).trimmed();
        QMetaObject::invokeMethod( // when the show has gone
            &frame, [&frame, text] { MirellMessageBox(&frame, text, MessageButtons::Ok, MessageIcon::Information); },
            Qt::QueuedConnection);
    });
    QObject::connect(show, &CD3DSlideShow::Ended, &frame,
        [show, &options, settings] { KeepChanges(options, settings, show->GetSettings()); });
    if (auto* browser = dynamic_cast<IBrowser*>(&frame)) { // its preview lets go meanwhile
        browser->Notify(Notification::BeforeModeHandOver);
        QObject::connect(
            show, &CD3DSlideShow::Ended, &frame, [browser] { browser->Notify(Notification::AfterModeHandOver); });
    }
    show->ShowFullScreen(frame.screen());
    show->Start(
        [choice, selection](const std::stop_token& quit) { return CollectSlides(choice.choice, selection, quit); });
}
