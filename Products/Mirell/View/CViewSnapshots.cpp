#include "Products/Mirell/View/CViewSnapshots.h"

#include "Common/PImage/Develop/Settings/DevelopText.h"
#include "Common/PImage/ToQImage.h"
#include "Common/RImage/Image.h"
#include "Common/ThemeLib/ScreenMessage.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/Chrome/CModeFrameWnd.h"
#include "Products/Mirell/PictureView/CImageViewWnd.h"
#include "Products/Mirell/View/Commands.h"
#include "Products/Mirell/View/CPicturePopup.h"
#include "Products/Mirell/View/CViewMode.h"

using namespace orv;
using namespace Qt::StringLiterals;
using namespace std::chrono_literals;

namespace {

// Snapshots are states of the untouched picture. None when the settings can't be read.
std::shared_ptr<Image> OpenSnapshot(const IDirEntry& entry, const QString& settings)
{
    if (CDevelopParams params; !DeserializeDevelopParams(settings, params))
        return nullptr;
    std::shared_ptr<Image> image = entry.CanSave() ? entry.GetOriginalImage() : nullptr;
    if (!image)
        image = OpenImageShared(entry.GetPath());
    image->SetDevelopSettings(settings);
    return image;
}

// They stand behind the name. What another program has written may be without one.
QString SettingsOf(const QString& snapshot)
{
    return snapshot.sliced(std::max<qsizetype>(snapshot.indexOf(u'<'), 0));
}

// "name<…", and before the one that the picture has now a ">".
QString NameOf(const QString& snapshot)
{
    return snapshot.chopped(SettingsOf(snapshot).size()).remove(u'>');
}

} // namespace

CViewSnapshots::CViewSnapshots(IViewerHost& host)
    : CViewerFeature(host)
    , m_view(host.Get<CViewMode>().View())
{
    On(
        Cmd::ViewSnapshots, [this] { Open(); },
        [this](CmdUI& ui) { ui.enabled = Listing().GetCurrentFile() && Listing().GetCurrent()->HasSnapshots(); });
    connect(&Listing(), &CViewerListing::CurrentChanged, this, &CViewSnapshots::Close);
}

CViewSnapshots::~CViewSnapshots()
{
    m_port.Close();
    delete m_popup;
}

void CViewSnapshots::Close()
{
    m_threads.QuitAll(false);
    if (m_popup)
        m_popup->close();
}

void CViewSnapshots::Open()
{
    Close();
    m_threads.Start(u"Snapshots"_s,
        [this, port = m_port, entry = Listing().GetCurrentFile(),
            side = qRound(CPicturePopup::Side * m_view.devicePixelRatioF())](CThreadStore::CQuitThread& quit) {
            const std::stop_token stop = quit.GetStopToken();
            const QStringList snapshots = entry->GetSnapshots(LoadMode::File);
            port.Post([=, this] {
                if (!stop.stop_requested() && !snapshots.isEmpty())
                    List(entry, snapshots);
            });
            for (int i = 0; i < snapshots.size() && !stop.stop_requested(); ++i) {
                const auto image = OpenSnapshot(*entry, SettingsOf(snapshots[i]));
                if (image && image->Decode({.width = side, .height = side}))
                    port.Post([=, this, picture = ToQImage(image->GetDisplayDIB())] {
                        if (!stop.stop_requested() && m_popup)
                            m_popup->SetPicture(i, picture);
                    });
            }
        });
}

void CViewSnapshots::List(const DirEntryRefCountPtr& entry, const QStringList& snapshots)
{
    m_popup = new CPicturePopup(m_view, Str(150203, "Snapshots"));
    for (int i = 0; i < snapshots.size(); ++i) {
        m_popup->Add(NameOf(snapshots[i]));
        if (snapshots[i].startsWith(u'>'))
            m_popup->SetCurrent(i);
    }
    connect(m_popup, &CPicturePopup::Chosen, this, [this, entry, snapshots](int index) {
        Show(entry, NameOf(snapshots[index]), SettingsOf(snapshots[index]));
        Close();
    });
    m_popup->Open();
}

void CViewSnapshots::Show(const DirEntryRefCountPtr& entry, const QString& name, const QString& settings)
{
    if (entry != Listing().GetCurrentFile())
        return;
    const std::shared_ptr<Image> image = OpenSnapshot(*entry, settings);
    if (!image)
        return ShowScreenMessage(&m_view, Str(150275, "The snapshot “%1” can't be read.").arg(name), 8s);
    m_host.Get<CViewMode>().ShowForNow(image);
    ShowScreenMessage(&m_view, name);
}
