// COpenWithCommands: hands files to other programs: by menu, by one key, and to the file manager. For every window that
// has files to offer; it includes them.
#pragma once

#include "Common/Catalog/Folders/CDirRefTable.h"
#include "Products/Mirell/Chrome/CNamedKeys.h"
#include "Products/Mirell/Chrome/CommandTarget.h"

class CModeFrameWnd;
class QMenu;

class COpenWithCommands : public CommandTarget {
public:
    using GetFiles = std::function<CDirRefTable()>;

    COpenWithCommands(CModeFrameWnd& frame, GetFiles getFiles);
    void OfferKeys(CORVKeyboardCustomize& page) { m_keys.OfferIn(page); } // of each program

private:
    class CProgramKeys final : public CNamedKeys {
    public:
        CProgramKeys(CModeFrameWnd& frame, COpenWithCommands& commands);

    private:
        [[nodiscard]] QStringList GetNames() const override;
        [[nodiscard]] Keys Load() const override;
        bool Save(const QString& name, const QKeySequence& keys) override;
        void Run(const QString& name) override;

        COpenWithCommands& m_commands;
    };
    void FillMenu(QMenu& menu) const;
    void OpenInPreferred() const;

    CModeFrameWnd& m_frame;
    const GetFiles m_getFiles;
    CProgramKeys m_keys{m_frame, *this};
};
