// Mirell.scr: the desktop's screen saver. It shows the pictures that were chosen for it in the main program.
#include "Common/ArchiveFiles/CArchives.h"
#include "Common/PImage/Colour/CColorManager.h"
#include "Common/Platform/Usage.h"
#include "Common/Settings/COptions.h"
#include "Common/ThemeLib/Theme.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/SlideShow/Engine/ShowProgram.h"
#include "Products/Mirell/SlideShow/FileSlides.h"
#include "Products/Mirell/SlideShow/SaverPictures.h"
#include "Products/Mirell/SlideShow/StoredSlideShow.h"

using namespace orv;

namespace {

class CSaverSlide final : public ISlideSource {
public:
    explicit CSaverSlide(const SaverPicture& picture)
        : m_picture(picture)
        , m_file(MakeFileSlide(picture.path).source)
    {
    }
    [[nodiscard]] Slide Load(int page, const SlideRequest& request, const std::stop_token& quit) const override
    {
        Slide slide = m_file->Load(page, request, quit);
        slide.header = m_picture.header;
        slide.footer = m_picture.footer;
        return slide;
    }

private:
    const SaverPicture m_picture;
    const std::shared_ptr<const ISlideSource> m_file;
};

} // namespace

int main(int argc, char** argv)
{
    PrepareShowProgram(argc, argv);
    QApplication app(argc, argv);
    QApplication::setApplicationVersion(QLatin1String(ProgramVersion));
    StartTheme({});
    CArchives::Start(); // pictures may lie in them

    COptions options;
    SlideShowSettings settings = LoadSlideShowSettings(options, SlideShowUse::ScreenSaver);
    settings.endsAtInput = settings.repeat = true;
    CD3DSlideShow::Items items;
    for (const SaverPicture& picture : ReadSaverPictures().value_or(std::vector<SaverPicture>()))
        items.push_back({.path = picture.path, .source = std::make_shared<CSaverSlide>(picture)});
    if (items.empty()) { // tells why it is dark
        QImage dark(16, 16, QImage::Format_RGB32);
        dark.fill(Qt::black);
        items = {MakeSampleSlide(dark), MakeSampleSlide(dark)};
        settings.look.header = {.isOn = true, .text = Str(266502, "No pictures are chosen for the screen saver yet")};
    }
    const auto colours = std::make_shared<CMultiMonitorColorManager>(options.Get<CColorMgtOptions>());
    return RunShowProgram(
        app, settings, items, [colours](const QWidget& window) { return colours->GetForWindow(window); });
}
