// Manage and View make a picture the wallpaper of the desktop. All else is SetDesktopWallpaper's.
#include "Common/Settings/CGenericOptions.h"
#include "Common/Settings/COptions.h"
#include "Common/UIControls/Wallpaper/SetDesktopWallpaper.h"
#include "Products/Mirell/Chrome/CModeFrameWnd.h"
#include "Products/Mirell/PictureView/ShownWallpaper.h"
#include "Products/Mirell/Shell/IManageFeature.h"
#include "Products/Mirell/SubModes/CViewerFeature.h"
#include "Products/Mirell/Wallpaper/Commands.h"

namespace {

class CWallpaperCommands final : public CommandTarget {
public:
    using Order = std::function<WallpaperOrder(WallpaperStyle)>;

    CWallpaperCommands(IBrowser& browser, std::function<bool()> isPossible, Order order)
        : m_browser(browser)
        , m_order(std::move(order))
    {
        const auto set = [this, isPossible](int id, std::function<WallpaperStyle()> style) {
            On(
                id, [this, style] { SetDesktopWallpaper(m_browser.GetFrameWnd(), m_order(style())); },
                [isPossible](CmdUI& ui) { ui.enabled = isPossible(); });
        };
        set(Cmd::SetWallpaper, [this] {
            return m_browser.GetOptions()->Get<orv::CGenericOptions>()->stretchWallpaper ? WallpaperStyle::Fitted
                                                                                         : WallpaperStyle::Centred;
        });
        set(Cmd::StretchWallpaper, [] { return WallpaperStyle::Stretched; });
        set(Cmd::TileWallpaper, [] { return WallpaperStyle::Tiled; });
        On(Cmd::RestoreWallpaper, [this] { RestoreDesktopWallpaper(m_browser.GetFrameWnd()); });
    }

private:
    IBrowser& m_browser;
    const Order m_order;
};

class CWallpaperInManage final : public IManageFeature {
public:
    explicit CWallpaperInManage(IManageHost& host)
        : m_commands(
            host,
            [&host] {
                const CSelectionProperties chosen = host.GetSelectionProperties();
                return chosen.count == 1 && chosen.hasPictures && chosen.allExist;
            },
            [&host](WallpaperStyle style) {
                return WallpaperOrder{.path = host.GetEntries(EntrySource::Selection)[0]->GetPath(), .style = style};
            })
    {
        Include(m_commands);
    }

private:
    CWallpaperCommands m_commands;
};

class CWallpaperInView final : public CViewerFeature {
public:
    static constexpr AppMode SubModes[] = {AppMode::View};

    explicit CWallpaperInView(IViewerHost& host)
        : CViewerFeature(host)
        , m_commands(
              host,
              [this] {
                  const DirEntryRefCountPtr file = Listing().GetCurrentFile();
                  return file && file->IsImage() && IsStillPicture(*file);
              },
              [this](WallpaperStyle style) {
                  const QString path = Listing().GetCurrentFile()->GetPath();
                  const auto* const view = dynamic_cast<const CImageViewWnd*>(m_host.SubMode().Canvas());
                  return view ? MakeShownWallpaper(*view, path, style) : WallpaperOrder{.path = path, .style = style};
              })
    {
        Include(m_commands);
    }

private:
    CWallpaperCommands m_commands;
};

} // namespace

void JoinWallpaper()
{
    AddManageFeature<CWallpaperInManage>();
    AddViewerFeature<CWallpaperInView>();
}
