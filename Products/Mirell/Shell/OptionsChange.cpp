#include "Products/Mirell/Shell/OptionsChange.h"

#include "Products/Mirell/Shell/IApplication.h"
#include "Products/Mirell/Shell/IBrowser.h"

namespace {

OptionsChange s_current;

std::vector<std::function<void(const OptionsChange&)>>& Listeners()
{
    static std::vector<std::function<void(const OptionsChange&)>> listeners;
    return listeners;
}

} // namespace

const OptionsChange& LastOptionsChange()
{
    return s_current;
}

void OnOptionsSaved(std::function<void(const OptionsChange&)> listener)
{
    Listeners().push_back(std::move(listener));
}

void BroadcastOptionsChange(const OptionsChange& change)
{
    s_current = change;
    for (const auto& listener : Listeners())
        listener(change);
    if (IApplication* application = Application())
        application->GetModeRegistry().ForEachBrowser([&](IBrowser& frame) {
            frame.OnOptionsUpdated(change.mask, (change.mask & OptionsChanged::NeedScan) != 0);
        });
    s_current = {};
}
