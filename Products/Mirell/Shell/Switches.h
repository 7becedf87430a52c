// Switches of the command line that features bring along.
//
//     AddSwitch("edit", [](auto& files, auto&) { return Application()->ShowFiles(files, AppMode::Edit); });
//
// "--name" or "--name=value"; the files and folders of the line come with it. It runs in the copy that runs, also when
// a later start was given it, in place of the window that the line would open otherwise.
#pragma once

#include "Common/Catalog/Folders/CDirRefTable.h"

#include <functional>
#include <map>

class CModeFrameWnd;

// Answers the window that shall come to the front, or null.
using SwitchHandler = std::function<CModeFrameWnd*(const CDirRefTable& entries, const QString& value)>;

inline std::map<QByteArray, SwitchHandler>& Switches()
{
    static std::map<QByteArray, SwitchHandler> switches;
    return switches;
}

inline bool IsSwitch(const QByteArray& name)
{
    return Switches().contains(name);
}

inline void AddSwitch(const QByteArray& name, SwitchHandler handler)
{
    Switches()[name] = std::move(handler);
}
