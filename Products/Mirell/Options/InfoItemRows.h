// Rows about the facts that a list tells of its items. Each kind of list keeps the same settings in a group of its own.
#pragma once

#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/FileList/InfoLines.h"
#include "Products/Mirell/OptionsDialog/COptionsDlgTemplate.h"

// What is shown before anybody chose comes from `read`.
template<class Group>
using ReadInfoItems = std::function<std::vector<orv::CTilesInfo>(const Group&)>;

template<class Group>
QWidget* AddInfoItems(COptionsDlgTemplate& page, const QString& text, orv::ItemView view, ReadInfoItems<Group> read)
{
    using Items = std::vector<orv::CTilesInfo>;
    const auto items = page.Bind(
        COptionsDlgTemplate::Storage<Items>{[=](orv::COptions& from) { return read(*from.Get<Group>().Lock()); },
            [=](orv::COptions& to, const Items& chosen) { to.Get<Group>()->SetItems(view, chosen); }, std::nullopt,
            OptionsChanged::DisplayFields});
    return page.AddButton(text, [=, &page] {
        if (const auto chosen = AskForInfoItems(page.window(), view, items.get()))
            items.set(*chosen);
    });
}

template<class Group>
void AddTipSettings(COptionsDlgTemplate& page, ReadInfoItems<Group> read)
{
    using orv::Str;
    page.AddHeading(Str(222024, "Tips"));
    const auto pictures = page.Bind(&Group::showTipThumbs), texts = page.Bind(&Group::showTextInfoTips);
    const auto withContent = [=](const PageValue<bool>& tips) { // else switching them on would change nothing
        return Then(tips, [=] { texts.set(texts.get() || (tips.get() && !pictures.get())); });
    };
    page.AddCheck(
        Str(222025, "Show a tip when the pointer rests on a file"), withContent(page.Bind(&Group::showInfoTips)));
    page.AddCheck(
        Str(222026, "Show one in any case while Shift is held"), withContent(page.Bind(&Group::showPopupsWithShift)));
    page.AddCheck(Str(222027, "Hide it again after a while"), page.Bind(&Group::autoHideInfoTips));
    page.AddCheck(Str(222028, "With a larger picture"), pictures);
    page.AddCheck(Str(222029, "With the file's data"), texts);
    page.EnabledBy(
        AddInfoItems<Group>(page, Str(222235, "Choose the lines of tips…"), orv::ItemView::InfoTips, read), texts);
}
