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
#include <QPainter>
#include <QVBoxLayout>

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

// They stand behind the name. What another program has written may be without one.
QString SettingsOf(const QString& snapshot)
{
    return snapshot.sliced(std::max<qsizetype>(snapshot.indexOf(u'<'), 0));
}

// All are alike in size, so that nothing moves when they come.
QImage InSquare(const QImage& picture)
{
    const QImage fitted = picture.scaled(Side, Side, Qt::KeepAspectRatio, Qt::SmoothTransformation);
    QImage square(Side, Side, QImage::Format_ARGB32_Premultiplied);
    square.fill(0);
    QPainter(&square).drawImage((Side - fitted.width()) / 2, (Side - fitted.height()) / 2, fitted);
    return square;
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
    delete m_popup; // and its list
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
                const auto image = OpenUndeveloped(*entry, SettingsOf(snapshots[i]));
                if (image->Decode({.width = Side, .height = Side}))
                    port.Post([=, this, picture = InSquare(ToQImage(image->GetDisplayDIB()))] {
                        if (!stop.stop_requested() && m_list && i < m_list->count())
                            m_list->item(i)->setIcon(QPixmap::fromImage(picture));
                    });
            }
        });
}

void CViewSnapshots::List(const DirEntryRefCountPtr& entry, const QStringList& snapshots)
{
    m_popup = new QFrame(&m_view, Qt::Popup);
    m_popup->setAttribute(Qt::WA_DeleteOnClose);
    m_popup->setFrameStyle(QFrame::Box | QFrame::Plain);
    m_popup->setForegroundRole(QPalette::Mid); // one line around it
    m_list = new QListWidget;
    m_list->setAccessibleName(Str(150203, "Snapshots"));
    m_list->setViewMode(QListView::IconMode);
    m_list->setMovement(QListView::Static);
    m_list->setUniformItemSizes(true);
    m_list->setIconSize({Side, Side});
    m_list->setGridSize({Side + 4 * Look::Step, Side + 8 * Look::Step});
    auto* box = new QVBoxLayout(m_popup);
    box->setContentsMargins(1, 1, 1, 1);
    box->addWidget(m_list);
    QPixmap empty(Side, Side);
    empty.fill(Qt::transparent);
    for (const QString& snapshot : snapshots) {
        const QString settings = SettingsOf(snapshot);
        auto* item = new QListWidgetItem(empty, snapshot.chopped(settings.size()).remove(u'>'), m_list);
        item->setData(SettingsRole, settings);
        item->setSizeHint(m_list->gridSize());
        if (snapshot.startsWith(u'>'))
            m_list->setCurrentItem(item);
    }
    for (const auto signal : {&QListWidget::itemClicked, &QListWidget::itemActivated})
        connect(m_list, signal, this, [this, entry](const QListWidgetItem* item) {
            Show(entry, item->text(), item->data(SettingsRole).toString());
            Close();
        });

    const int perRow = std::clamp(m_view.width() / m_list->gridSize().width(), 1, int(snapshots.size()));
    const int rows = std::min((int(snapshots.size()) + perRow - 1) / perRow, 3);
    m_popup->resize(
        perRow * m_list->gridSize().width() + 6 * Look::Step, rows * m_list->gridSize().height() + 2 * Look::Step);
    m_popup->move(m_view.mapToGlobal(QPoint((m_view.width() - m_popup->width()) / 2, Look::PaneMargin)));
    m_popup->show();
    m_list->setFocus();
}

void CViewSnapshots::Show(const DirEntryRefCountPtr& entry, const QString& name, const QString& settings)
{
    if (entry != Listing().GetCurrentFile())
        return;
    m_view.SetImage(OpenUndeveloped(*entry, settings));
    ShowScreenMessage(&m_view, name);
}
