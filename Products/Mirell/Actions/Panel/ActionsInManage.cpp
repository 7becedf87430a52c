// Actions in the Manage window: a window with previews of the selected picture, the menu, and keys.
#include "Common/Settings/COptions.h"
#include "Common/ThemeLib/CMirellDialog.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/Actions/Commands.h"
#include "Products/Mirell/Actions/Panel/CActionKeys.h"
#include "Products/Mirell/Actions/Panel/CActionsCtrl.h"
#include "Products/Mirell/Actions/Panel/JoinParts.h"
#include "Products/Mirell/Actions/Panel/PlayAction.h"
#include "Products/Mirell/Chrome/CModeFrameWnd.h"
#include "Products/Mirell/Shell/IManageFeature.h"
#include "Products/Mirell/Shell/Services.h"

#include <QVBoxLayout>

using namespace orv;
using namespace Qt::StringLiterals;

namespace {

class CActionsInManage final : public IManageFeature {
public:
    explicit CActionsInManage(IManageHost& host)
        : m_host(host)
        , m_keys(*host.GetFrameWnd(), [this](const ActionPtr& action) {
            if (CanPlay())
                Play(action);
        })
    {
        On(Cmd::ActionsBrowser, [this] { Browse(); });
        host.GetFrameWnd()->Actions().Provide(u"Actions"_s, [this](QMenu& menu) {
            FillActionsMenu(menu, m_host.GetFrameWnd(), CanPlay(), [this](const ActionPtr& action) { Play(action); });
        });
    }

    void OfferKeys(CORVKeyboardCustomize& page) override { m_keys.OfferIn(page); }

private:
    [[nodiscard]] bool CanPlay() const
    {
        const CSelectionProperties selection = m_host.GetSelectionProperties(EntrySource::ItemSelection);
        return selection.hasPictures && selection.can.isFileSystem;
    }

    void Play(const ActionPtr& action) { PlayOnFiles(m_host, m_host.GetEntries(EntrySource::ItemSelection), action); }

    void Browse()
    {
        CActionScriptManager* const actions = Service<CActionScriptManager>();
        if (!actions)
            return;
        CMirellDialog dialog(m_host.GetFrameWnd(), Str(32568, "Actions"), 980);
        dialog.setObjectName(u"ActionsBrowser"_s);
        const CDirRefTable pictures = m_host.GetEntries(EntrySource::ItemSelection); // a copy: it may change
        const bool canPlay = CanPlay();
        ActionsHost window;
        window.findPicture = [pictures]() -> ActionsHost::Load {
            if (pictures.IsEmpty())
                return {};
            return [pictures](QSize box, const Progress& progress) -> ActionSourcePtr {
                for (const DirEntryRefCountPtr& entry : pictures)
                    if (ActionSourcePtr source = LoadActionSource(entry, box, progress); source || !progress(0, 1))
                        return source;
                return nullptr;
            };
        };
        ActionPtr chosen;
        window.play = [&](const ActionPtr& action) {
            chosen = action;
            dialog.accept();
        };
        window.canPlay = [canPlay] { return canPlay; };
        window.close = [&] { dialog.reject(); };
        window.colours = std::make_shared<CMultiMonitorColorManager>(
            m_host.GetOptions()->Get<CColorMgtOptions>(), CMultiMonitorColorManager::Kind::Preview);
        auto* const panel = new CActionsCtrl(*actions, std::move(window));
        dialog.Body()->addWidget(panel);
        dialog.SetButtons({panel->GetCommandBar()});
        dialog.resize(dialog.width(), 580);
        if (dialog.exec() == QDialog::Accepted && chosen)
            PlayOnFiles(m_host, pictures, chosen);
    }

    IManageHost& m_host;
    CActionKeys m_keys;
};

} // namespace

void JoinActionsInManage()
{
    AddManageFeature<CActionsInManage>();
}
