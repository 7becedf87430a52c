#include "Products/Mirell/View/CViewSnapshots.h"

#include "Common/PImage/ToQImage.h"
#include "Common/RImage/Image.h"
#include "Common/ThemeLib/Look.h"
#include "Common/ThemeLib/ScreenMessage.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/Chrome/CModeFrameWnd.h"
#include "Products/Mirell/PictureView/CImageViewWnd.h"
#include "Products/Mirell/View/Commands.h"
#include "Products/Mirell/View/CViewMode.h"

#include <QListWidget>

using namespace orv;
using namespace Qt::StringLiterals;

namespace {

constexpr int Side = 160, SettingsRole = Qt::UserRole;

// Snapshots are states of the untouched picture.
std::shared_ptr<Image> OpenUndeveloped(const IDirEntry& entry, const QString& settings)
{
    std::shared_ptr<Image> image = entry.CanSave() ? entry.GetOriginalImage() : nullptr;
    if (!image)
        image = OpenImageShared(entry.GetPath());
    image->SetDevelopSettings(settings);
    return image;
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
    m_threads.Start(
        u"Snapshots"_s, [this, port = m_port, entry = Listing().GetCurrentFile()](CThreadStore::CQuitThread& quit) {
            const std::stop_token stop = quit.GetStopToken();
            const QStringList snapshots = entry->GetSnapshots(LoadMode::File);
            port.Post([=, this] {
                if (!stop.stop_requested() && !snapshots.isEmpty())
                    List(entry, snapshots);
            });
            for (int i = 0; i < snapshots.size() && !stop.stop_requested(); ++i) {
                const auto image = OpenUndeveloped(*entry, snapshots[i].sliced(snapshots[i].indexOf(u'<')));
                if (image->Decode({.width = Side, .height = Side}))
                    port.Post([=, this, picture = ToQImage(image->GetDisplayDIB())] {
                        if (!stop.stop_requested() && m_popup && i < m_popup->count())
                            m_popup->item(i)->setIcon(QPixmap::fromImage(picture));
                    });
            }
        });
}

void CViewSnapshots::List(const DirEntryRefCountPtr& entry, const QStringList& snapshots)
{
    m_popup = new QListWidget(&m_view);
    m_popup->setWindowFlag(Qt::Popup);
    m_popup->setAttribute(Qt::WA_DeleteOnClose);
    m_popup->setAccessibleName(Str(150203, "Snapshots"));
    m_popup->setViewMode(QListView::IconMode);
    m_popup->setMovement(QListView::Static);
    m_popup->setIconSize({Side, Side});
    m_popup->setGridSize({Side + 4 * Look::Step, Side + 8 * Look::Step});
    QPixmap empty(Side, Side);
    empty.fill(Look::Bar());
    for (const QString& snapshot : snapshots) {
        const qsizetype end = std::max<qsizetype>(snapshot.indexOf(u'<'), 0);
        auto* item = new QListWidgetItem(empty, snapshot.first(end).remove(u'>'), m_popup);
        item->setData(SettingsRole, snapshot.sliced(end));
        if (snapshot.startsWith(u'>'))
            m_popup->setCurrentItem(item);
    }
    for (const auto signal : {&QListWidget::itemClicked, &QListWidget::itemActivated})
        connect(m_popup, signal, this, [this, entry](const QListWidgetItem* item) {
            Show(entry, item->text(), item->data(SettingsRole).toString());
            Close();
        });

    const int perRow = std::clamp(m_view.width() / m_popup->gridSize().width(), 1, int(snapshots.size()));
    const int rows = std::min((int(snapshots.size()) + perRow - 1) / perRow, 3);
    m_popup->resize(
        perRow * m_popup->gridSize().width() + 6 * Look::Step, rows * m_popup->gridSize().height() + 2 * Look::Step);
    m_popup->move(m_view.mapToGlobal(QPoint((m_view.width() - m_popup->width()) / 2, Look::PaneMargin)));
    m_popup->show();
    m_popup->setFocus();
}

void CViewSnapshots::Show(const DirEntryRefCountPtr& entry, const QString& name, const QString& settings)
{
    if (entry != Listing().GetCurrentFile())
        return;
    m_view.SetImage(OpenUndeveloped(*entry, settings));
    ShowScreenMessage(&m_view, name);
}
