#include "Products/Mirell/SlideShow/StoredSlideShow.h"

#include "Common/Settings/CDisplayOptions.h"
#include "Common/Settings/COptions.h"
#include "Common/Utils/QtValues.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/SlideShow/CSlideShowOptions.h"

#include <mutex>
#include <set>

using namespace orv;

SlideText SlideTextOptions::Load() const
{
    SlideText shown;
    shown.isOn = use;
    shown.text = text;
    shown.align = SlideTextAlign(std::clamp<int>(align, 0, 2));
    if (!font->isEmpty())
        shown.font.fromString(font);
    shown.colour = ToQColor(fontColor);
    shown.hasBox = useBG;
    shown.boxColour = ToQColor(bgColor);
    return shown;
}

void SlideTextOptions::Store(const SlideText& shown)
{
    use = shown.isOn;
    text = shown.text;
    align = int(shown.align);
    font = shown.font.toString();
    fontColor = ToColorRef(shown.colour);
    useBG = shown.hasBox;
    bgColor = ToColorRef(shown.boxColour);
}

namespace {

double LoadGamma(COptions& options)
{
    const auto display = options.Get<CDisplayOptions>().Lock();
    return display->useGamma && display->gammaVal > 0 ? display->gammaVal.Get() : 1.0;
}

void Load(const CSlideShowOptions* stored, SlideShowSettings& settings)
{
    for (size_t style = 1; style < std::size(SlideStyleTexts); ++style)
        if (stored->theme == Str(SlideStyleTexts[style]))
            settings.look.style = SlideStyle(style);
    for (size_t look = 1; look < std::size(SlideColourTexts); ++look)
        if (stored->effect == Str(SlideColourTexts[look]))
            settings.look.colours = SlideColours(look);
    for (const auto& [text, transition] : SlideTransitionNames)
        if (stored->transCount != 0 && stored->transitions->contains(Str(text)))
            settings.transitions.push_back(transition);
    settings.look.background = ToQColor(stored->bgColor);
    settings.look.enlargesPictures = stored->stretchImages;
    settings.look.enlargesFilms = stored->stretchVideo;
    settings.look.header = stored->header.Load();
    settings.look.footer = stored->footer.Load();
    settings.autoHide = stored->autoHide;
    settings.repeat = stored->repeat;
    settings.order = SlideOrder(std::clamp<int>(stored->direction, 0, 2));
    settings.displayMs = std::clamp<int>(stored->delay, 1, SlideShowSettings::MostSeconds) * 1000;
    settings.musicFolder = stored->musicFolder;
    settings.playsItemSounds = stored->playExif;
}

void Save(const SlideShowSettings& settings, CSlideShowOptions* stored)
{
    QStringList transitions;
    for (const auto& [text, transition] : SlideTransitionNames)
        if (std::ranges::count(settings.transitions, transition))
            transitions.append(Str(text));
    stored->transitions = transitions;
    stored->transCount = int(transitions.size());
    stored->theme = Str(
        settings.look.style == SlideStyle::Single ? TextId(32049, "None") : SlideStyleTexts[int(settings.look.style)]);
    stored->effect = Str(SlideColourTexts[int(settings.look.colours)]);
    stored->bgColor = ToColorRef(settings.look.background);
    stored->stretchImages = settings.look.enlargesPictures;
    stored->stretchVideo = settings.look.enlargesFilms;
    stored->header.Store(settings.look.header);
    stored->footer.Store(settings.look.footer);
    stored->autoHide = settings.autoHide;
    stored->repeat = settings.repeat;
    stored->direction = int(settings.order);
    stored->delay = settings.displayMs / 1000;
    stored->musicFolder = settings.musicFolder;
    stored->playExif = settings.playsItemSounds;
    stored->Save();
}

} // namespace

// An option keeps the address of its name.
const char* CSlideShowOptions::Name(const char* name) const
{
    static std::mutex s_lock; // guards the names
    static std::set<std::string> s_names;
    const std::lock_guard guard(s_lock);
    return s_names.insert(std::string(m_prefix) + name).first->c_str();
}

SlideShowSettings LoadSlideShowSettings(COptions& options, SlideShowUse use)
{
    SlideShowSettings settings;
    settings.look.gamma = LoadGamma(options);
    if (use == SlideShowUse::ScreenSaver)
        Load(&*options.Get<CTorvelOptions>().Lock(), settings);
    else
        Load(&*options.Get<CSlideShowOptions>().Lock(), settings);
    return settings;
}

void SaveSlideShowSettings(COptions& options, const SlideShowSettings& settings, SlideShowUse use)
{
    if (use == SlideShowUse::ScreenSaver)
        Save(settings, &*options.Get<CTorvelOptions>().Lock());
    else
        Save(settings, &*options.Get<CSlideShowOptions>().Lock());
}
