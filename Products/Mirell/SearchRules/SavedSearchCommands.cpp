#include "Products/Mirell/SearchRules/SavedSearchCommands.h"

#include "Common/Platform/Files.h"
#include "Common/Settings/CGlobalOptions.h"
#include "Common/ThemeLib/MirellMessageBox.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/Chrome/CModeFrameWnd.h"
#include "Products/Mirell/SearchRules/SavedSearch.h"
#include "Products/Mirell/SearchRules/SavedSearchUT.h"
#include "Products/Mirell/Shell/IApplication.h"
#include "Products/Mirell/Shell/IBrowser.h"

#include <QFileSystemWatcher>

using namespace Qt::StringLiterals;
using orv::Str;
using orv::TextId;

namespace {

constexpr auto s_refused = "<>:\"/\\|"_L1;
constexpr int LongestName = 128;

bool MayUse(QWidget* owner, const QString& name)
{
    const bool isTooLong = name.size() > LongestName;
    if (isTooLong || std::ranges::any_of(name, [](QChar letter) { return s_refused.contains(letter); })) {
        MirellMessageBox(owner,
            Str(isTooLong ? TextId(123038, "A name can have at most 128 characters.")
                          : TextId(21423, "A name can't contain any of these")),
            MessageButtons::Ok, MessageIcon::Information);
        return false;
    }
    return !SavedSearchExists(name)
        || MirellMessageBox(owner, Str(21420, "There is already a saved search with this name."),
               MessageButtons::OkCancel, MessageIcon::Question,
               {.action = Str(123414, "Replace"), .defaultAnswer = MessageAnswer::Cancel})
        == MessageAnswer::Ok;
}

} // namespace

void TellAllWindows(const SavedSearchUT& news)
{
    if (Application())
        Application()->GetModeRegistry().ForEachBrowser([&](IBrowser& each) { each.Notify(&news); });
}

void WatchSavedSearches(QObject& owner, const std::function<void()>& onChange)
{
    const QString folder = orv::CGlobalOptions::GetSavedSearchesFolder();
    static_cast<void>(orv::CreateFolders(folder));
    QObject::connect(new QFileSystemWatcher({folder}, &owner), &QFileSystemWatcher::directoryChanged, &owner, onChange);
}

std::optional<QString> AskForSearchName(IBrowser& browser)
{
    NameQuestion question{.title = Str(123032, "Save this search"),
        .label = Str(123035, "Name"),
        .action = Str(123036, "Save"),
        .refused = s_refused};
    while (const auto name = AskForName(browser.GetFrameWnd(), question)) {
        if (MayUse(browser.GetFrameWnd(), *name))
            return name;
        question.name = *name;
    }
    return {};
}

void ConfirmRenameSavedSearch(IBrowser& browser, const QString& name, const QString& newName)
{
    if (!MayUse(browser.GetFrameWnd(), newName))
        return;
    if (!RenameSavedSearch(name, newName)) {
        MirellMessageBox(browser.GetFrameWnd(), Str(123039, "The search “%1” can't be renamed.").arg(name));
        return;
    }
    TellAllWindows(SavedSearchUT(SavedSearchUT::Action::Renamed, name, newName));
}

void ConfirmDeleteSavedSearch(IBrowser& browser, const QString& name)
{
    if (MirellMessageBox(browser.GetFrameWnd(), Str(21419, "Delete this saved search?"), MessageButtons::OkCancel,
            MessageIcon::Question,
            {.action = Str(124013, "Delete"),
                .title = name,
                .picture = u"trash3"_s,
                .defaultAnswer = MessageAnswer::Cancel})
        != MessageAnswer::Ok)
        return;
    if (!DeleteSavedSearch(name)) {
        MirellMessageBox(browser.GetFrameWnd(), Str(123037, "The search “%1” can't be deleted.").arg(name));
        return;
    }
    TellAllWindows(SavedSearchUT(SavedSearchUT::Action::Deleted, name));
}
