// The pages of the Options dialog that belong to no feature of their own.
#pragma once

#include "Products/Mirell/OptionsDialog/COptionsDlgTemplate.h"
#include "Products/Mirell/OptionsDialog/OptionsPages.h"

void AddGeneralPages();
void AddManagePages();
void AddFileListPages();
void AddViewPages();
void AddColourPage();

// Rows that the first start shows, too.
void AddStartFolder(COptionsDlgTemplate& page);
void AddTheme(COptionsDlgTemplate& page);
void AddBackupReminder(COptionsDlgTemplate& page);

// A value that the application keeps for all windows.
template<typename Group, typename T>
[[nodiscard]] COptionsDlgTemplate::Storage<T> InGroup(
    const orv::LockedRefPtr<Group>& group, orv::Option<T> Group::*setting)
{
    return {[=](orv::COptions&) { return ((*group.Lock()).*setting).Get(); },
        [=](orv::COptions&, const T& value) {
            (*group.Lock()).*setting = value;
            group->Save();
        },
        ((*group.Lock()).*setting).Default()};
}
