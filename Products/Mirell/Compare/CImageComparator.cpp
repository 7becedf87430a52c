#include "Products/Mirell/Compare/CImageComparator.h"

#include "Common/DesktopParts/KeysAhead.h"
#include "Common/Settings/CCompareOptions.h"
#include "Common/Settings/COptions.h"
#include "Common/ThemeLib/Look.h"
#include "Common/ThemeLib/Widgets.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/Chrome/CMirellMenuCaptionBar.h"
#include "Products/Mirell/Chrome/CMirellModeToolBar.h"
#include "Products/Mirell/Chrome/CMirellStatusBar.h"
#include "Products/Mirell/Chrome/CMirellToolBar.h"
#include "Products/Mirell/Chrome/ModePlacement.h"
#include "Products/Mirell/Compare/CAddFileView.h"
#include "Products/Mirell/Compare/CCImageView.h"
#include "Products/Mirell/Compare/CImageBar.h"
#include "Products/Mirell/Compare/Commands.h"
#include "Products/Mirell/Compare/CPropertiesPanel.h"
#include "Products/Mirell/FileList/CAdvancedFileListCtrl.h"
#include "Products/Mirell/Shell/CAssociatedModes.h"
#include "Products/Mirell/Shell/Commands.h"

#include <QCloseEvent>
#include <QLabel>
#include <QPushButton>
#include <QScreen>

using namespace Qt::StringLiterals;
using orv::CCompareOptions;
using orv::Str;

namespace {

constexpr int MenuNumber = 409;
constexpr auto s_layout = "Layout"_L1;
constexpr QSize s_usualSize(1100, 720);

class CThumbnailPane : public CMirellDockingControlBar {
public:
    CThumbnailPane(CAddFileView& strip, QWidget* frame)
        : CMirellDockingControlBar(Cmd::ComparedPicturesPane, frame)
    {
        setWidget(strip.Create(this));
    }

private:
    void OnFirstShow() override { }
};

} // namespace

void CImageComparator::Open(IBrowser& opener, const CDirRefTable& items)
{
    auto* const window = new CImageComparator(opener, items);
    window->m_openerFocus = opener.GetFrameWnd()->focusWidget();
    const auto group = opener.GetFrameWnd()->GetGroup();
    group->Add(window);
    // A window saves its settings last of all, into options that the group owns.
    connect(window, &QObject::destroyed, [group] {});
    window->Activate();
    window->RestorePlacement();
    window->show();
    window->activateWindow();
    orv::LeadKeysTo(*window);
    HideFrame(*opener.GetFrameWnd());
    opener.Notify(orv::Notification::BeforeModeHandOver);
}

CImageComparator::CImageComparator(IBrowser& opener, const CDirRefTable& items)
    : CModeFrameWnd(nullptr, opener.GetOptions()) // the group doesn't end with it, so nobody has to be asked
    , m_opener(opener)
    , m_openerGroup(opener.GetFrameWnd()->GetGroup())
    , m_opened(items)
    , m_watch(*opener.GetDataManager(), [this, port = Port()](const FolderChanges& changes) {
        port.Post([this, changes] { OnFolderChanged(changes); });
    })
{
    for (size_t place = 0; place < m_fields.size(); ++place)
        m_fields[place]
            = CompareFieldSet::Load(*opener.GetOptions()->Get<CCompareOptions>().Lock(), CompareFieldSet::Place(place));
    TakeWindowCommands();
    TakeViewCommands();
    TakeItemCommands();
}

CImageComparator::~CImageComparator()
{
    if (!IsActivated())
        return;
    m_textThreads.QuitAll(true);
    GetSectionKey().SetBinary(s_layout, SaveLayout());
    delete takeCentralWidget(); // it asks the strip for thumbnails
    for (CMirellDockingControlBar* pane : Panes())
        delete pane;
}

orv::RegKey CImageComparator::GetSectionKey() const
{
    return {orv::RegRoot::User, QString::fromUtf16(orv::ApplicationKeyPath) + u"\\Comparator"_s};
}

IFileList* CImageComparator::GetFileListController()
{
    return m_strip.get();
}

// ---- What it is made of

void CImageComparator::CreateFrame()
{
    GetModeToolBar()->hide(); // one goes back first
    m_strip = std::make_unique<CAddFileView>(*this);
    m_images = new CImageBar(
        Actions(), *GetOptions(), [this](const auto& item) { return m_strip->FindThumbnail(item); }, this);
    setCentralWidget(m_images);
    CreatePanes();
    CreateBars();
    Actions().FillMenuBar(GetMenuCaptionBar()->Menu(), MenuNumber);
    Actions().Get(Cmd::DeletePicture)->setAutoRepeat(false); // a held key would delete the next ones, too
    Actions().LoadShortcuts(MenuNumber);
    if (const auto layout = GetSectionKey().QueryValue(s_layout))
        LoadLayout(*layout);
    Pane(Cmd::ComparedPicturesPane)->show();

    connect(m_strip.get(), &CAddFileView::ItemsChanged, this, &CImageComparator::OnItemsChanged);
    connect(m_strip.get(), &CAddFileView::KeptChanged, this, &CImageComparator::UpdateTitle);
    connect(m_strip.get(), &IFileList::SelectionChanged, &Actions(), &CommandActions::ScheduleUpdate);
    connect(m_strip.get(), &CAddFileView::RemovalWanted, this, [this] { RemoveFromComparison(GetTargets()); });
    connect(m_strip.get(), &CAddFileView::MenuRequested, this, [this](QPoint at) { ShowMenu("Compare.Strip", at); });
    connect(m_strip.get(), &CAddFileView::ShowWanted, Actions().Get(Cmd::ShowInPane), &QAction::trigger);
    connect(m_images, &CImageBar::MenuRequested, this, [this](QPoint at) { ShowMenu("Compare.Picture", at); });
    connect(m_images, &CImageBar::ItemsShown, this, &CImageComparator::ShowTexts);
    connect(m_images, &CImageBar::StateChanged, this, &CImageComparator::UpdateTitle);
    connect(m_images, &CImageBar::ActivePaneChanged, this, [this] {
        m_strip->Select(m_images->GetActiveItem());
        UpdateTitle();
    });
    m_strip->SetItems(m_opened);
    SetPaneCount(m_opened.GetCount());
}

void CImageComparator::CreatePanes()
{
    auto* const thumbnails = new CThumbnailPane(*m_strip, this);
    thumbnails->setFeatures(QDockWidget::DockWidgetMovable | QDockWidget::DockWidgetFloatable);
    AddPane(thumbnails, Qt::BottomDockWidgetArea);
    m_panel = new CPropertiesPanel(m_images->Pane(0).View(), *GetOptions(), this);
    AddPane(m_panel, PanePlace{.side = Qt::RightDockWidgetArea, .state = PanePlace::Closed});
    resizeDocks({thumbnails}, {170}, Qt::Vertical);
    resizeDocks({m_panel}, {320}, Qt::Horizontal);
    connect(m_panel, &CPropertiesPanel::Shown, this, [this] {
        ShowTexts();
        m_images->Pane(0).CountTonesFor(true);
    });
    connect(&m_images->Pane(0), &CComparatorViewWnd::TonesCounted, m_panel, &CPropertiesPanel::ShowTones);
}

void CImageComparator::CreateBars()
{
    AddToolBar(orv::TextId(1484, "Compare pictures"),
        {Cmd::SavePictureAs, Cmd::DeletePicture, 0, Cmd::OnePicture, Cmd::TwoPictures, Cmd::ThreePictures,
            Cmd::FourPictures, 0, Cmd::PreviousPicture, Cmd::NextPicture, 0, Cmd::ZoomOut, Cmd::ZoomIn, Cmd::ActualSize,
            Cmd::FitWindow, Cmd::LockZoom, Cmd::LockPosition, 0, Cmd::ExposureWarning, Cmd::PaneHistograms,
            Cmd::PaneTexts, Cmd::OnePicturePane})
        ->setMovable(false);

    auto* const bar = new QToolBar(Str(268251, "What to keep"), this);
    bar->setObjectName(u"KeepBar"_s);
    bar->setMovable(false);
    const auto add = [&](const QString& text, int command, ButtonKind kind = ButtonKind::Normal) {
        QPushButton* const button = PushButton(text, kind);
        button->setToolTip(CommandHint(command));
        connect(button, &QPushButton::clicked, Actions().Get(command), &QAction::trigger);
        bar->addWidget(button);
        bar->addWidget(Gap(8));
    };
    bar->addWidget(Gap(Look::PaneMargin));
    add(Str(23015, "Select all"), Cmd::KeepAllPictures);
    add(Str(23017, "Clear all"), Cmd::KeepNoPicture);
    m_keptCount = Note({});
    bar->addWidget(m_keptCount);
    auto* const room = new QWidget;
    room->setSizePolicy(QSizePolicy::Expanding, QSizePolicy::Preferred);
    bar->addWidget(room);
    add(Str(23020, "Close"), Cmd::LeaveComparison);
    add(Str(23022, "Keep selected"), Cmd::AcceptComparison, ButtonKind::Default);
    addToolBar(Qt::BottomToolBarArea, bar);
}

// ---- Its place on the screen

void CImageComparator::RestorePlacement()
{
    const auto options = GetOptions()->Get<CCompareOptions>().Lock();
    const QRect place(QPoint(options->windowLeft, options->windowTop),
        QSize(options->windowRight - options->windowLeft, options->windowBottom - options->windowTop));
    if (!place.isEmpty() && screen()->virtualGeometry().contains(place)) {
        setGeometry(place);
    } else {
        QRect middle({}, s_usualSize);
        middle.moveCenter(m_opener.GetFrameWnd()->screen()->availableGeometry().center());
        setGeometry(middle);
        options->compareMaximized = true;
    }
    if (options->compareMaximized)
        setWindowState(Qt::WindowMaximized);
}

void CImageComparator::KeepPlacement()
{
    const auto options = GetOptions()->Get<CCompareOptions>().Lock();
    const QRect place = normalGeometry().isValid() ? normalGeometry() : geometry();
    options->compareMaximized = isMaximized();
    options->windowLeft = place.left();
    options->windowTop = place.top();
    options->windowRight = place.left() + place.width();
    options->windowBottom = place.top() + place.height();
    for (size_t set = 0; set < m_fields.size(); ++set)
        m_fields[set].Save(*options, CompareFieldSet::Place(set));
    options->Save();
}

void CImageComparator::closeEvent(QCloseEvent* event)
{
    event->accept();
    const auto group = m_openerGroup.lock();
    if (!group || !group->Contains(this))
        return;
    KeepPlacement();
    CModeFrameWnd* const opener = m_opener.GetFrameWnd();
    opener->show();
    opener->activateWindow();
    if (m_openerFocus)
        m_openerFocus->setFocus();
    orv::LeadKeysTo(*opener);
    hide();
    group->Remove(this);
    m_opener.Notify(orv::Notification::AfterModeHandOver);
    deleteLater();
}

void CImageComparator::changeEvent(QEvent* event)
{
    CModeFrameWnd::changeEvent(event);
    if (event->type() == QEvent::PaletteChange && m_images) {
        m_images->ApplyOptions();
        ShowTexts();
    }
}

void CImageComparator::UpdateTitle()
{
    const DirEntryRefCountPtr item = m_images->GetActiveItem();
    QString title = Str(1484, "Compare pictures");
    const QString zoom = u"%1%"_s.arg(QLocale().toString(m_images->ActiveView().GetZoom() * 100, 'f', 1));
    if (item)
        title += u" - %1 (%2)"_s.arg(item->GetDisplayName() + (item->IsImageEdited() ? u"*"_s : QString()), zoom);
    setWindowTitle(title);

    const CDirRefTable items = m_strip->GetItems();
    const auto kept
        = std::count_if(items.begin(), items.end(), [this](const auto& each) { return m_strip->IsKept(each); });
    m_keptCount->setText(Str(268252, "%1 of %2 kept").arg(kept).arg(items.GetCount()));
    StatusBar()->SetFacts(item ? QStringList{item->GetDisplayName(), zoom} : QStringList());
    Actions().ScheduleUpdate();
}
