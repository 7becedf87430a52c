#include "Common/Platform/KnownFolders.h"
#include "Common/PlugIns/PlugInManager.h"
#include "Common/Settings/CDisplayOptions.h"
#include "Common/Settings/CMsShellOptions.h"
#include "Common/Settings/CViewerOptions.h"
#include "Common/ThemeLib/FileDialogs.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/Options/Pages.h"

using namespace orv;
using namespace Qt::StringLiterals;

namespace {

using Page = COptionsDlgTemplate;

void FillViewMode(Page& page)
{
    page.AddHeading(Str(222175, "Opening"));
    page.AddRadios(Str(222176, "A file from outside"), page.Bind(&CViewerOptions::startupMode),
        {{Str(222177, "Uses the window that is open"), 1}, {Str(222174, "Is added to those in the window"), 2},
            {Str(222178, "Gets a new window"), 0}});
    page.AddRadios(Str(222179, "Dropped files"), page.Bind(&CViewerOptions::dropTargetMode),
        {{Str(222180, "Are added to those in the window"), 2}, {Str(222181, "Replace them"), 1}});
    page.AddCheck(Str(222183, "Go through all pictures of the folder"), page.Bind(&CViewerOptions::viewAll));
    page.AddCheck(Str(222184, "Read the next picture ahead"), page.Bind(&CViewerOptions::ssReadAhead));
    page.AddCheck(Str(222185, "Keep the previous picture ready"), page.Bind(&CViewerOptions::ssCacheBehind));

    page.AddHeading(Str(222114, "Window"));
    page.AddCheck(Str(222186, "Stay in front of other windows"), page.Bind(&CViewerOptions::alwaysOnTop));
    page.AddCheck(Str(222187, "Fill the whole screen"), page.Bind(&CViewerOptions::fullScreenMode));
    page.AddCheck(Str(222188, "Stay in front on the whole screen"), page.Bind(&CViewerOptions::alwaysOnTopFullscreen));
    page.AddCheck(Str(222189, "Hide the resting pointer on the whole screen"), page.Bind(&CViewerOptions::blankCursor));
    page.AddCheck(Str(222117, "Show the whole path in the title"), page.Bind(&CViewerOptions::showFullPath));
    page.AddCheck(
        Str(222190, "Close after the picture is deleted or moved"), page.Bind(&CViewerOptions::exitAfterDelete));
}

void FillViewWindow(Page& page)
{
    enum Background { OfTheme, Colour, Picture };
    page.AddHeading(Str(222191, "Background"));
    const auto style = page.Bind(&CViewerOptions::backgroundStyle);
    page.AddChoice(Str(222192, "Behind the picture"), style,
        {{Str(222193, "The theme's colour"), OfTheme}, {Str(222194, "My own colour"), Colour},
            {Str(222195, "A picture"), Picture}});
    page.AddColour(
        Str(222196, "Colour"), Then(page.Bind(&CViewerOptions::backgroundColour), [=] { style.set(Colour); }));
    const auto picture = Then(page.Bind(&CViewerOptions::backgroundImage), [=] { style.set(Picture); });
    page.AddChooser(Str(222197, "Picture"), picture, [=, &page] {
        return orv::BrowseForFile(page.window(),
            {.title = Str(1024, "Choose a background picture"),
                .path = picture.get(),
                .folder = orv::GetKnownFolder(orv::KnownFolder::Pictures)});
    });

    page.AddHeading(Str(222198, "Zooming"));
    const auto zoom = page.Bind(&CViewerOptions::zoomMode);
    page.AddChoice(Str(222199, "A new picture"), zoom,
        Page::Numbered({Str(222200, "Has its actual size"), Str(222201, "Fits the width"),
            Str(222202, "Fits the height"), Str(222203, "Fits the window")}));
    enum Fitting { Reduces = 1, Enlarges = 2 };
    const auto reduces = page.Bind(&CViewerOptions::autoShrink), enlarges = page.Bind(&CViewerOptions::autoZoom);
    const PageValue<int> fitting{[=] { return (reduces.get() ? Reduces : 0) | (enlarges.get() ? Enlarges : 0); },
        [=](int bits) {
            reduces.set((bits & Reduces) != 0);
            enlarges.set((bits & Enlarges) != 0);
        }};
    page.EnabledIf(page.AddChoice(Str(222204, "To fit, it is"), fitting,
                       {{Str(222205, "Only reduced"), Reduces}, {Str(222206, "Only enlarged"), Enlarges},
                           {Str(222207, "Reduced or enlarged"), Reduces | Enlarges}}),
        [=] { return zoom.get() > 0; });
    page.AddCheck(Str(222208, "Begin each picture this way again"), page.Bind(&CViewerOptions::stickyZoom));
    page.AddCheck(Str(222209, "A click zooms to the actual size"), page.Bind(&CViewerOptions::enableClickZoom));
    page.AddSlider(Str(222210, "Speed of panning"), page.Bind(&CViewerOptions::panSpeed), 1, 5);
    page.AddCheck(Str(222214, "Begin with the quick effect that was used last"), page.Bind(&CViewerOptions::lensSel));

    page.AddHeading(Str(222211, "Drawing"));
    page.AddCheck(Str(222131, "Show the thumbnail until the picture is there"),
        page.Bind(&CViewerOptions::showPlaceHolder, OptionsChanged::Viewer));
    page.AddCheck(Str(222212, "Sharpen reduced pictures"), page.Bind(&CViewerOptions::sharpen, OptionsChanged::Viewer));
    page.AddCheck(Str(222213, "Show enlarged pixels as squares"),
        Is(page.Bind(&CDisplayOptions::viewingResampleLevel, OptionsChanged::Viewer), 1, 0));
}

// What the modules can show of a kind: "docx, doc"
QString GetShownExtensions(const MsShellFileType& type)
{
    QStringList extensions = type.extensions.toString().split(u'.', Qt::SkipEmptyParts);
    const QSet<QString>& known = PlugInManager::GetInstance().GetDecoderExtensions();
    extensions.removeIf([&](const QString& extension) { return !known.contains(extension); });
    return extensions.join(u", "_s);
}

void FillDocuments(Page& page)
{
    page.AddHeading(Str(222300, "Documents that are shown here"));
    const auto flags = page.Bind(&CMsShellOptions::fileTypeFlags);
    for (const MsShellFileType& type : CMsShellOptions::FileTypes)
        if (const QString extensions = GetShownExtensions(type); !extensions.isEmpty())
            page.AddCheck(u"%1 (%2)"_s.arg(Str(type.name), extensions),
                {[=] { return (flags.get() & type.bit) != 0; },
                    [=](bool on) { flags.set(on ? flags.get() | type.bit : flags.get() & ~type.bit); }});
    page.AddLiveNote([] {
        return Str(222301,
            "All others open in their own programs. LibreOffice has to be installed for what isn't a PDF document.");
    });
}

} // namespace

void AddViewPages()
{
    AddOptionsPage(OptionsPage::Documents, FillDocuments, [] {
        return std::ranges::any_of(
            CMsShellOptions::FileTypes, [](const auto& type) { return !GetShownExtensions(type).isEmpty(); });
    });
    AddOptionsPage(OptionsPage::ViewMode, FillViewMode);
    AddOptionsPage(OptionsPage::ViewWindow, FillViewWindow);
}
