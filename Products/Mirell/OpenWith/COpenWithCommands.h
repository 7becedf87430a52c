// COpenWithCommands: hands files to other programs: by menu, by one key, and to the file manager. For every window that
// has files to offer; it includes them.
#pragma once

#include "Common/Catalog/Folders/CDirRefTable.h"
#include "Products/Mirell/Chrome/CommandTarget.h"

class CModeFrameWnd;
class QMenu;

class COpenWithCommands : public CommandTarget {
public:
    using GetFiles = std::function<CDirRefTable()>;

    COpenWithCommands(CModeFrameWnd& frame, GetFiles getFiles);

private:
    void FillMenu(QMenu& menu) const;
    void OpenInPreferred() const;

    CModeFrameWnd& m_frame;
    const GetFiles m_getFiles;
};
