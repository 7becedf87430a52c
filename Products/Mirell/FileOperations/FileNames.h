// Names of files and folders: which ones people may give, and new folders.
#pragma once

#include "Common/Catalog/Folders/DirEntryRefCountPtr.h"
#include "Common/Threads/CThreadStore.h"
#include "Common/Threads/UiPort.h"

class QWidget;

// Pictures travel to cards and shares, which refuse more characters than this system does. What the old name had
// already may stay. With an owner, the person is told what is wrong.
[[nodiscard]] bool ValidateFileName(QWidget* owner, const QString& name, const QString& oldName = {});

// False: the person would rather keep the extension. Without one in the old name, nobody is asked.
[[nodiscard]] bool ConfirmNewExtension(QWidget* owner, const QString& name, const QString& oldName);

// With the first free name, on one of the owner's workers. The person is told when it can't be made.
void MakeNewFolder(QWidget* owner, orv::CThreadStore& threads, const orv::UiPort& port,
    const DirEntryRefCountPtr& parent, std::function<void(const DirEntryRefCountPtr&)> then);
