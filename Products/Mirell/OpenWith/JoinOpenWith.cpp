// Manage and View hand pictures to other programs.
#include "Common/Platform/ContainedFiles.h"
#include "Products/Mirell/Chrome/CModeFrameWnd.h"
#include "Products/Mirell/OpenWith/COpenWithCommands.h"
#include "Products/Mirell/OpenWith/COtherPrograms.h"
#include "Products/Mirell/Shell/IManageFeature.h"
#include "Products/Mirell/Shell/Services.h"
#include "Products/Mirell/SubModes/CViewerFeature.h"

namespace {

class COpenWithInManage final : public IManageFeature {
public:
    explicit COpenWithInManage(IManageHost& host)
        : m_commands(*host.GetFrameWnd(), [&host] {
            const CDirRefTable files = host.GetEntries(EntrySource::ItemSelection);
            return !files.IsEmpty() && orv::IsFarFile(files[0]->GetPath()) ? CDirRefTable() : files;
        })
    {
        Include(m_commands);
    }

    void OfferKeys(CORVKeyboardCustomize& page) override { m_commands.OfferKeys(page); }

private:
    COpenWithCommands m_commands;
};

class COpenWithInView final : public CViewerFeature {
public:
    static constexpr AppMode SubModes[] = {AppMode::View};

    explicit COpenWithInView(IViewerHost& host)
        : CViewerFeature(host)
        , m_commands(Frame(), [this] {
            const DirEntryRefCountPtr file = Listing().GetCurrentFile();
            return file ? CDirRefTable({file}) : CDirRefTable();
        })
    {
        Include(m_commands);
    }

    void OfferKeys(CORVKeyboardCustomize& page) override { m_commands.OfferKeys(page); }

private:
    COpenWithCommands m_commands;
};

} // namespace

void JoinOpenWith()
{
    AddService<COtherPrograms>();
    AddManageFeature<COpenWithInManage>();
    AddViewerFeature<COpenWithInView>();
}
