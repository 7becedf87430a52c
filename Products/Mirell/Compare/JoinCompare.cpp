// Comparing joins Manage, with the selected pictures, and View, with the current one and those behind it.
#include "Common/ThemeLib/MirellMessageBox.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/Chrome/CModeFrameWnd.h"
#include "Products/Mirell/Compare/CImageBar.h"
#include "Products/Mirell/Compare/CImageComparator.h"
#include "Products/Mirell/Compare/Commands.h"
#include "Products/Mirell/Shell/IManageFeature.h"
#include "Products/Mirell/SubModes/CViewerFeature.h"

using orv::Str;

namespace {

class CCompareInManage final : public IManageFeature {
public:
    explicit CCompareInManage(IManageHost& host)
    {
        On(
            Cmd::ComparePictures,
            [&host] {
                const CDirRefTable pictures = host.GetEntries(EntrySource::ItemSelection).Filter([](const auto& entry) {
                    return IsStillPicture(entry) && !entry.IsOrphan();
                });
                if (pictures.GetCount() > 1)
                    CImageComparator::Open(host, pictures);
                else
                    MirellMessageBox(host.GetFrameWnd(), Str(268259, "Select two pictures or more to compare them."),
                        MessageButtons::Ok, MessageIcon::Information);
            },
            [&host](CmdUI& ui) { // what is no picture is left out
                const CSelectionProperties facts = host.GetSelectionProperties(EntrySource::ItemSelection);
                ui.enabled = facts.count > 1 && facts.hasPictures;
            });
    }
};

class CCompareInView final : public CViewerFeature {
public:
    static constexpr AppMode SubModes[] = {AppMode::View};

    explicit CCompareInView(IViewerHost& host)
        : CViewerFeature(host)
    {
        On(
            Cmd::ComparePictures, [this] { CImageComparator::Open(m_host, GetPictures()); },
            [this](CmdUI& ui) { ui.enabled = GetPictures().GetCount() > 1; });
    }

private:
    // As many as are seen at once; near the end of the listing those before it.
    [[nodiscard]] CDirRefTable GetPictures() const
    {
        const CDirRefTable& all = Listing().GetEntries();
        CDirRefTable pictures;
        const auto add = [&](int index) {
            if (pictures.GetCount() < CImageBar::MostPanes && IsStillPicture(*all[index]))
                pictures.Add(all[index]);
        };
        const int current = Listing().GetCurrentIndex();
        if (current < 0 || !IsStillPicture(*all[current]))
            return {};
        for (int index = current; index < all.GetCount() && pictures.GetCount() < CImageBar::MostPanes; ++index)
            add(index);
        for (int index = current - 1; index >= 0 && pictures.GetCount() < CImageBar::MostPanes; --index)
            add(index);
        return pictures;
    }
};

} // namespace

void JoinCompare()
{
    AddManageFeature<CCompareInManage>();
    AddViewerFeature<CCompareInView>();
}
