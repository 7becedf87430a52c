// CListSelectionCommands: the commands that select in a list of files: all, none, what is rated or tagged.
#pragma once

#include "Products/Mirell/Chrome/CommandTarget.h"

class CFileListControllerBase;

class CListSelectionCommands : public CommandTarget {
public:
    explicit CListSelectionCommands(CFileListControllerBase& list);
};
