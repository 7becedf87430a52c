#include "Products/Mirell/Preview/CPreviewBar.h"

#include "Common/RImage/View/ImageView.h"
#include "Common/Settings/CBrowserOptions.h"
#include "Common/Settings/COptions.h"
#include "Common/ThemeLib/Look.h"
#include "Common/UIControls/HistogramDisplay.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/Chrome/CModeFrameWnd.h"
#include "Products/Mirell/PictureView/CInfoPalette.h"
#include "Products/Mirell/PictureView/CPreviewCtrl.h"
#include "Products/Mirell/Preview/Commands.h"
#include "Products/Mirell/Shell/IBrowser.h"
#include "Products/Mirell/Shell/IFileList.h"

#include <QBoxLayout>
#include <QTimer>

#include <bit>

using orv::CBrowserOptions;

namespace {

constexpr int s_picturePart = 1, s_palettePart = 2, s_histogramPart = 4; // of "PreviewShowInfoImage"
constexpr int s_beside = 0, s_below = 1;                                 // "PreviewInfoPosition"
constexpr int s_histogramHeight = 80;
constexpr int s_belowWidth = 250, s_besideWidth = 600, s_pictureHeight = 220;

struct Channels {
    int command;
    bool colours, brightness;
};
constexpr Channels s_channels[] = {{Cmd::PreviewBrightness, false, true}, {Cmd::PreviewColours, true, false},
    {Cmd::PreviewColoursAndBrightness, true, true}};

constexpr std::array s_colours{
    &CBrowserOptions::previewHistRed, &CBrowserOptions::previewHistGreen, &CBrowserOptions::previewHistBlue};

// At least one is shown.
int GetShownParts(const CBrowserOptions& options)
{
    const int parts = options.previewShowInfoImage & (s_picturePart | s_palettePart | s_histogramPart);
    return parts != 0 ? parts : s_picturePart;
}

} // namespace

CPreviewBar::CPreviewBar(IBrowser& browser)
    : CMirellDockingControlBar(Cmd::PreviewPane, browser.GetFrameWnd())
    , m_browser(browser)
{
    TakeCommands();
    browser.Attach(this);
}

CPreviewBar::~CPreviewBar()
{
    m_browser.Detach(this);
    m_port.Close();
}

void CPreviewBar::OnFirstShow()
{
    auto* content = new QWidget(this);
    m_palette = new CInfoPalette(m_browser, content);
    m_preview = new CPreviewCtrl(m_browser, CPreviewCtrl::Ground::Pane, content);
    m_histogram = new HistogramDisplay(content);
    m_histogram->setAccessibleName(orv::Str(1000, "Histogram"));
    m_histogram->setSizePolicy(QSizePolicy::Ignored, QSizePolicy::Ignored);
    m_parts = new QBoxLayout(QBoxLayout::TopToBottom, content);
    m_parts->setContentsMargins(Look::PaneMargin, Look::Step, Look::PaneMargin, Look::Step);
    m_parts->setSpacing(2 * Look::Step);
    m_parts->addWidget(m_palette);
    m_parts->addWidget(m_preview, 3);
    m_parts->addWidget(m_histogram, 2);

    connect(m_preview, &CPreviewCtrl::EntryChanged, m_palette, &CInfoPalette::SetEntry);
    connect(m_preview, &CPreviewCtrl::ImageChanged, this, &CPreviewBar::ShowHistogram);
    for (const auto& [part, menu] : std::initializer_list<std::pair<QWidget*, const char*>>{{content, "OnPreview"},
             {titleBarWidget(), "OnPreview"}, {m_palette, "OnPreviewCamera"}, {m_histogram, "OnPreviewHistogram"}}) {
        part->setContextMenuPolicy(Qt::CustomContextMenu);
        connect(part, &QWidget::customContextMenuRequested, this, [this, part = part, menu = menu](QPoint at) {
            CPreviewCtrl::ShowMenu(m_browser, menu, part->mapToGlobal(at));
        });
    }
    setWidget(content);
    Arrange();
}

void CPreviewBar::Update(orv::Observable* /*subject*/, const orv::UpdateType* notification)
{
    if (!notification || !HasContent())
        return;
    if (notification->code == orv::Notification::OptionsUpdated)
        Arrange();
    else if (notification->code == orv::Notification::DirEntriesChanged)
        m_palette->Refresh();
}

// Commands

void CPreviewBar::TakeCommands()
{
    const auto options = m_browser.GetOptions()->Get<CBrowserOptions>();
    const auto check = [](CmdUI& ui, bool checked) {
        ui.checkable = true;
        ui.checked = checked;
    };
    const auto modeOf
        = [](int id) { return id == Cmd::PreviewFit ? CPreviewCtrl::FitMode : id - Cmd::PreviewFullSize; };
    On(
        Cmd::PreviewFit, Cmd::PreviewEighthSize,
        [=, this](int id) {
            options->previewMode = modeOf(id);
            OnOptionsChanged();
        },
        [=](CmdUI& ui) { check(ui, options->previewMode == modeOf(ui.id)); });
    On(
        Cmd::PreviewPicture, Cmd::PreviewHistogram, [this](int id) { TogglePart(1 << (id - Cmd::PreviewPicture)); },
        [=](CmdUI& ui) { check(ui, GetShownParts(*options.Lock()) & 1 << (ui.id - Cmd::PreviewPicture)); });
    for (const int position : {s_beside, s_below})
        On(
            position == s_beside ? Cmd::PreviewSideBySide : Cmd::PreviewStacked,
            [=, this] {
                if (options->previewInfoPosition == position)
                    return;
                EnsureContent();
                options->previewInfoPosition = position;
                OnOptionsChanged();
                AskForRoom(Qt::Horizontal, position == s_beside ? s_besideWidth : s_belowWidth);
                const int parts = GetShownParts(*options.Lock());
                AskForRoom(Qt::Vertical, s_pictureHeight + (position == s_below ? GetRoomOf(parts) : 0));
            },
            [=](CmdUI& ui) {
                check(ui, options->previewInfoPosition == position);
                ui.enabled = !std::has_single_bit(static_cast<unsigned>(GetShownParts(*options.Lock())));
            });
    for (const Channels& channels : s_channels)
        On(
            channels.command,
            [=, this] {
                for (const auto colour : s_colours)
                    (*options.Lock()).*colour = channels.colours;
                options->previewHistGrey = channels.brightness;
                ShowHistogram();
            },
            [=, this](CmdUI& ui) {
                const auto now = options.Lock();
                check(
                    ui, now->previewHistGrey == channels.brightness && std::ranges::all_of(s_colours, [&](auto colour) {
                        return (*now).*colour == channels.colours;
                    }));
                ui.enabled = HasContent() && !m_histogram->isHidden();
            });
    On(
        Cmd::PreviewLastLine, [this] { m_palette->ChooseFooter(); },
        [this](CmdUI& ui) { ui.enabled = HasContent() && !m_palette->isHidden(); });
}

// The pane grows and shrinks with its parts, so that the picture keeps its size.
void CPreviewBar::TogglePart(int part)
{
    const auto options = m_browser.GetOptions()->Get<CBrowserOptions>();
    const int parts = GetShownParts(*options.Lock()) ^ part;
    if (parts == 0)
        return;
    ShowAndActivate();
    const int before = height();
    options->previewShowInfoImage = parts;
    OnOptionsChanged();
    m_browser.GetFileListController()->FocusList();
    if (part == s_picturePart || options->previewInfoPosition != s_below)
        return;
    const int room = GetRoomOf(part);
    AskForRoom(Qt::Vertical, before + (parts & part ? room : -room));
}

// The height that these take above and below the picture.
int CPreviewBar::GetRoomOf(int parts) const
{
    return (parts & s_palettePart ? m_palette->sizeHint().height() + m_parts->spacing() : 0)
        + (parts & s_histogramPart ? s_histogramHeight + m_parts->spacing() : 0);
}

// When the window has learnt the least size of the new parts.
void CPreviewBar::AskForRoom(Qt::Orientation orientation, int length)
{
    if (isFloating() || IsAutoHide())
        return;
    QTimer::singleShot(0, this, [=, this] { m_browser.GetFrameWnd()->resizeDocks({this}, {length}, orientation); });
}

void CPreviewBar::OnOptionsChanged()
{
    m_browser.Notify(orv::Notification::OptionsUpdated);
}

// Parts

void CPreviewBar::Arrange()
{
    const auto options = m_browser.GetOptions()->Get<CBrowserOptions>();
    const int parts = GetShownParts(*options.Lock());
    const bool isBelow = options->previewInfoPosition == s_below, hasPicture = parts & s_picturePart;
    m_parts->setDirection(isBelow ? QBoxLayout::TopToBottom : QBoxLayout::LeftToRight);
    // Without a size the picture is still read, for its tones.
    m_preview->setMinimumSize(hasPicture ? QSize(90, 90) : QSize(0, 0));
    m_preview->setMaximumSize(hasPicture ? QSize(QWIDGETSIZE_MAX, QWIDGETSIZE_MAX) : QSize(0, 0));
    m_histogram->setMinimumSize(120, 40);
    m_histogram->setMaximumSize(isBelow ? QWIDGETSIZE_MAX : 400,
        !isBelow         ? 150
            : hasPicture ? s_histogramHeight
                         : QWIDGETSIZE_MAX);
    m_histogram->setVisible(parts & s_histogramPart);
    m_palette->setVisible(parts & s_palettePart);
    m_palette->Refresh();
    ShowHistogram();
}

void CPreviewBar::ShowHistogram()
{
    const auto options = m_browser.GetOptions()->Get<CBrowserOptions>();
    m_threads.QuitAll(false);
    if (m_histogram->isHidden())
        return;
    m_histogram->SetChannels(
        options->previewHistRed, options->previewHistGreen, options->previewHistBlue, options->previewHistGrey);
    m_threads.Start(QStringLiteral("Histogram"),
        [this, port = m_port, picture = m_preview->GetPage().dib](orv::CThreadStore::CQuitThread& quit) {
            const orv::ImageHistogram histogram(picture);
            port.Post([this, histogram, stop = quit.GetStopToken()] {
                if (!stop.stop_requested())
                    m_histogram->SetHistogram(histogram);
            });
        });
}
