#include "Common/Catalog/Folders/FieldPlaceholders.h"
#include "Common/PlugIns/PlugInSettings.h"
#include "Common/Settings/CBrowserOptions.h"
#include "Common/Settings/CDisplayOptions.h"
#include "Common/Settings/CFileListOptions.h"
#include "Common/Settings/CFileOperationOptions.h"
#include "Common/Settings/CGenericOptions.h"
#include "Common/Settings/CScannerOptions.h"
#include "Common/Settings/CViewerOptions.h"
#include "Common/Settings/ModeOptions.h"
#include "Common/ThemeLib/Controls/LetType.h"
#include "Common/Utils/Format.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/Chrome/CMirellModeToolBar.h"
#include "Products/Mirell/Chrome/CModeFrameWnd.h"
#include "Products/Mirell/Chrome/CommandActions.h"
#include "Products/Mirell/Options/DefaultViewer.h"
#include "Products/Mirell/Options/Pages.h"
#include "Products/Mirell/Shell/IBrowser.h"

#include <QRegularExpressionValidator>

using namespace orv;
using namespace Qt::StringLiterals;

namespace {

using Page = COptionsDlgTemplate;

// Offers the usual formats; `letters` are those that mean something in one.
QWidget* AddFormat(Page& page, const QString& label, const PageValue<QString>& format, const QStringList& usual,
    const QString& letters)
{
    constexpr int width = 260;
    auto* list = new QComboBox;
    LetType(*list); // "hh" isn't "HH"
    list->addItems(usual);
    list->setValidator(
        new QRegularExpressionValidator(QRegularExpression(uR"(([%1]|[^\p{L}\p{N}]){0,32})"_s.arg(letters)), list));
    QObject::connect(
        list, &QComboBox::editTextChanged, &page, [&page, format](const QString& text) { page.Change(format, text); });
    page.Show([=] {
        if (list->currentText() != format.get())
            list->setEditText(format.get());
    });
    page.AddRow(label, list, width);
    return list;
}

void AddDates(Page& page)
{
    const auto isOwn = page.Bind(&CBrowserOptions::outputCustomFormatSelected);
    const auto date = page.BindMember(&CBrowserOptions::outputCustomDateFormat, u"yyyy/MM/dd"_s);
    const auto time = page.BindMember(&CBrowserOptions::outputCustomTimeFormat, u"HH:mm:ss"_s);
    const QStringList dates
        = u"yyyy/MM/dd|M/d/yyyy|MM/dd/yyyy|d-MMM-yyyy|MMMM d, yyyy|yy/MM/dd|MM/dd/yy|d/M/yyyy|d/M/yy|"
          "dd/MM/yyyy|dd/MM/yy|MMMM d, yy|yyyy/MM|M/yyyy|M/yy|MM/yyyy|MMM-yyyy|MMM-yy|MMMM-yyyy|MMMM-yy|"
          "MMMM yyyy|M/d|M/d/yy|MM/yy|yy/MM|d-MMM|d-MMM-yy|"_s.split(u'|');
    QStringList times = u"HH:mm:ss|h:mm:ss tt|HH:mm|h:mm tt|mm:ss"_s.split(u'|');
    times.removeIf([](const QString& format) { return format.contains(u't') && QLocale().amText().isEmpty(); });

    page.AddHeading(Str(222064, "Dates and times"));
    page.AddRadios(Str(222065, "In captions and names"), AsNumber(isOwn),
        Page::Numbered({Str(222066, "As the system writes them"), Str(222067, "My own format")}));
    page.EnabledBy(AddFormat(page, Str(222068, "Date"), date, dates, u"yMdg"_s), isOwn);
    page.EnabledBy(AddFormat(page, Str(222069, "Time"), time, times, u"hHmst"_s), isOwn);
    page.AddLiveNote([=, now = QDateTime::currentDateTime()] {
        return u"%1: %2"_s.arg(
            Str(862, "Example"), isOwn.get() ? WriteDate(now, {date.get(), time.get()}) : FormatDateTime(now));
    });
    page.AddChoice(Str(222070, "In the status bar"), page.Bind(&CBrowserOptions::statusbarDateType),
        Page::Numbered({Str(222071, "Date modified"), Str(222072, "Date created"), Str(222073, "Date last opened"),
            Str(222074, "Date in the catalog"), Str(222075, "Date taken")}));
}

void FillGeneral(Page& page)
{
    const Page::Storage<bool> upright{[](COptions&) { return PlugInSettings::Load().turnsUpright; },
        [](COptions&, bool on) {
            PlugInSettings settings = PlugInSettings::Load();
            settings.turnsUpright = on;
            settings.Save();
        },
        true, OptionsChanged::ExifRotate};

    const Page::Storage<bool> companionIcon{// in the store alone: the companion changes it, too
        [](COptions& from) { return from.Get<CCrawlerOptions>()->LoadTrayIconSetting(); },
        [](COptions& to, bool on) {
            RegKey(RegRoot::User, to.GetKeyPath()).SetDWORD(CCrawlerOptions::TrayIconSetting, on);
        },
        true, OptionsChanged::Companions};

    page.AddHeading(Str(222076, "Display"));
    const auto useGamma = page.Bind(&CDisplayOptions::useGamma);
    page.AddCheck(Str(222077, "Correct the gamma of the screen"), useGamma);
    page.EnabledBy(page.AddNumber(Str(222078, "Gamma"), page.Bind(&CDisplayOptions::gammaVal), 0.1, 3, 2), useGamma);
    page.AddCheck(Str(222079, "Play animations"), page.Bind(&CDisplayOptions::useImageAnimation));
    page.AddCheck(Str(222080, "Show pictures upright, as the camera was held"), page.Bind(upright));
    page.AddCheck(Str(229004, "Enlarge or reduce wallpapers to fit"), page.Bind(&CGenericOptions::stretchWallpaper));
    page.AddCheck(Str(297013, "Show the icon beside the clock for Mobile Sync and indexing"), page.Bind(companionIcon));
    AddDates(page);
    page.AddHeading(Str(222082, "RAW files"));
    page.AddRadios(Str(222083, "Show first"),
        AsNumber(page.Bind(&CDisplayOptions::useRAWEmbeddedPreview, OptionsChanged::RawPreview)),
        {{Str(222084, "The preview inside the file (fast)"), 1}, {Str(222085, "The developed picture (exact)"), 0}});
}

void FillDither(Page& page)
{
    page.AddLiveNote(
        [] { return Str(222325, "This screen shows few colours. A fine pattern hides the steps between them."); });
    page.AddCheck(Str(222088, "In View"), page.Bind(&CDisplayOptions::dither16));
    page.AddCheck(Str(222326, "In the preview"), page.Bind(&CDisplayOptions::dither16Preview));
    page.AddCheck(Str(222327, "In thumbnails"), page.Bind(&CDisplayOptions::dither16Thumbnails));
}

void FillAutoAdvance(Page& page)
{
    page.AddHeading(Str(222086, "Go on to the next picture"));
    page.AddCheck(Str(222087, "In Manage"), page.Bind(&CAutoAdvanceOptions::enabledManage));
    page.AddCheck(Str(222088, "In View"), page.Bind(&CAutoAdvanceOptions::enabledView));
    page.AddHeading(Str(222089, "After giving it"));
    page.AddCheck(Str(222090, "A tag"), page.Bind(&CAutoAdvanceOptions::tagEnabled));
    page.AddCheck(Str(222091, "A colour label"), page.Bind(&CAutoAdvanceOptions::labelEnabled));
    page.AddCheck(Str(222092, "A rating"), page.Bind(&CAutoAdvanceOptions::ratingEnabled));
    page.AddCheck(Str(222093, "A category"), page.Bind(&CAutoAdvanceOptions::categoryEnabled));
    page.AddCheck(Str(222094, "A keyword"), page.Bind(&CAutoAdvanceOptions::keywordEnabled));
}

void AddSeparator(Page& page)
{
    const auto character = page.Bind(&CFileOperationOptions::renameSeparator);
    const PageValue<QString> text{[=] { return character.get() ? QString(QChar(character.get())) : QString(); },
        [=](const QString& typed) { character.set(typed.isEmpty() ? u'\0' : typed[0].unicode()); }};
    // No file name can have these two; the others only trouble people and other systems.
    page.Require(page.AddText(Str(222095, "Separator in new names"), text, 1), [=, stored = character.get()] {
        return character.get() != stored && (character.get() == u'\0' || character.get() == u'/')
            ? Str(1025, "This character can't be used as a separator.")
            : QString();
    });
    page.AddLiveNote([=] {
        const QChar typed(character.get());
        return typed.isNull() || typed.isLetterOrNumber() || QStringView(uR"(\/:*?"<>|)").contains(typed)
            ? Str(1025, "This character can't be used as a separator.")
            : QString();
    });
}

void FillFileManagement(Page& page)
{
    page.AddHeading(Str(222096, "Deleting"));
    page.AddCheck(Str(222097, "Ask before deleting files"), page.Bind(&CFileOperationOptions::confirmDelete));
    page.AddCheck(
        Str(222098, "Ask before deleting folders"), page.Bind(&CFileOperationOptions::confirmDirectoryDelete));
    page.AddCheck(Str(222099, "Put what is deleted into the trash"), page.Bind(&CFileOperationOptions::useRecycleBin));
    page.AddHeading(Str(222100, "Copying and moving"));
    page.AddChoice(Str(222101, "If a name is taken"), page.Bind(&CMoveCopyOptions::moveCopyCollideAction),
        Page::Numbered({Str(120122, "Ask"), Str(122052, "Replace"), Str(122053, "Skip"), Str(122051, "Keep both")}));
    page.AddCheck(Str(222102, "Copies get the ratings, keywords and other catalog data"),
        page.Bind(&CFileOperationOptions::copyPreserveDBInfo));
    page.AddHeading(Str(222103, "Editing"));
    page.AddCheck(
        Str(222104, "Keep the original of an edited picture"), page.Bind(&CFileOperationOptions::saveOriginals));
    page.AddHeading(Str(222105, "Renaming"));
    page.AddCheck(
        Str(222106, "A click on a selected name begins renaming"), page.Bind(&CFileListOptions::clickToRename));
    AddSeparator(page);
}

// How each mode is reached from the others.
void FillModes(Page& page)
{
    if (!page.Browser())
        return;
    CommandActions& actions = page.Browser()->GetFrameWnd()->Actions();
    for (const AppMode mode : GetModes()) {
        const QAction* action = actions.Get(ModeCommand(mode));
        if (!action->isVisible())
            continue; // the program doesn't have it
        QStringList looks{Str(222240, "Icon and name"), Str(222241, "Name"), Str(222242, "Icon")};
        if (mode != AppMode::Manage) // the way back stays
            looks << Str(222243, "Hidden");
        page.AddChoice(CommandName(ModeCommand(mode)),
            page.Bind(Page::Storage<int>{[mode](COptions&) { return int(GetModeButtonLook(mode)); },
                [mode](COptions&, int look) { SetModeButtonLook(mode, ModeButtonLook(look)); },
                int(GetUsualModeButtonLook(mode))}),
            Page::Numbered(looks));
    }
}

void FillDefaultViewer(Page& page)
{
    page.AddLiveNote([] {
        return IsDefaultViewer() ? Str(222244, "Pictures that you open in the file manager open with MirellDesk.")
                                 : Str(222245, "Pictures that you open in the file manager open with another program.");
    });
    page.EnabledIf(
        page.AddButton(Str(222246, "Open pictures with MirellDesk"), [&page] { BecomeDefaultViewer(page.window()); }),
        [] { return !IsDefaultViewer(); });
    page.AddButton(Str(288035, "Choose the file types…"), [&page] { AskForFileTypes(page.window()); });
    page.AddCheck(
        Str(222182, "Open them in the small viewer, which starts faster"), page.Bind(&CViewerOptions::useGlancer));
    page.AddCheck(Str(222247, "Tell me at the start when another program opens them"),
        page.Bind(&CDefaultPhotoViewerOptions::alwaysCheckDefaultPhotoViewerAtStartup));
}

void FillMediaFiles(Page& page)
{
    page.AddCheck(Str(222107, "Open videos and sounds in the desktop's own"),
        page.Bind(&CMediaOptions::openMediaWithDefaultPlayer));
}

} // namespace

void AddGeneralPages()
{
    AddOptionsPage(OptionsPage::General, FillGeneral);
    AddOptionsPage(OptionsPage::Dither, FillDither, [] { return qGuiApp->primaryScreen()->depth() == 16; });
    AddOptionsPage(OptionsPage::AutoAdvance, FillAutoAdvance);
    AddOptionsPage(OptionsPage::Modes, FillModes);
    AddOptionsPage(OptionsPage::DefaultViewer, FillDefaultViewer);
    AddOptionsPage(OptionsPage::FileManagement, FillFileManagement);
    AddOptionsPage(OptionsPage::MediaFiles, FillMediaFiles);
}
