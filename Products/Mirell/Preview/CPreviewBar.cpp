#include "Products/Mirell/Preview/CPreviewBar.h"

#include "Common/RImage/View/ImageView.h"
#include "Common/Settings/CBrowserOptions.h"
#include "Common/Settings/COptions.h"
#include "Common/ThemeLib/Look.h"
#include "Common/UIControls/HistogramDisplay.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/Chrome/CModeFrameWnd.h"
#include "Products/Mirell/Manage/IBrowser.h"
#include "Products/Mirell/Preview/CPreviewCtrl.h"

#include <QBoxLayout>
#include <QMenu>

using orv::CBrowserOptions;

namespace {

constexpr int s_picturePart = 1, s_histogramPart = 4; // of "PreviewShowInfoImage"
constexpr int s_beside = 0, s_below = 1;              // "PreviewInfoPosition"

struct Channels {
    int command;
    bool colours, brightness;
};
constexpr Channels s_channels[] = {{21293, false, true}, {21294, true, false}, {21295, true, true}};

// At least one is shown.
int GetShownParts(const CBrowserOptions& options)
{
    const int parts = options.previewShowInfoImage & (s_picturePart | s_histogramPart);
    return parts != 0 ? parts : s_picturePart;
}

} // namespace

CPreviewBar::CPreviewBar(IBrowser& browser)
    : CMirellDockingControlBar(987, Id, browser.GetFrameWnd())
    , m_browser(browser)
{
}

CPreviewBar::~CPreviewBar()
{
    m_port.Close();
}

void CPreviewBar::OnFirstShow()
{
    auto* content = new QWidget(this);
    m_preview = new CPreviewCtrl(m_browser, CPreviewCtrl::Ground::Pane, content);
    m_histogram = new HistogramDisplay(content);
    m_histogram->setAccessibleName(orv::Str(1000));
    m_histogram->setContextMenuPolicy(Qt::CustomContextMenu);
    m_parts = new QBoxLayout(QBoxLayout::TopToBottom, content);
    m_parts->setContentsMargins(Look::PaneMargin, Look::Step, Look::PaneMargin, Look::Step);
    m_parts->setSpacing(Look::RowGap);
    m_parts->addWidget(m_preview, 3);
    m_parts->addWidget(m_histogram, 2);

    AddPartsMenu();
    connect(m_preview, &CPreviewCtrl::ImageChanged, this, &CPreviewBar::ShowHistogram);
    connect(m_histogram, &QWidget::customContextMenuRequested, this,
        [this](QPoint at) { ShowChannelMenu(m_histogram->mapToGlobal(at)); });
    setWidget(content);
    Arrange();
}

void CPreviewBar::AddPartsMenu()
{
    const auto options = m_browser.GetOptions()->Get<CBrowserOptions>();
    const auto add = [this](int command, auto change) {
        auto* action = new QAction(CommandName(command, NameStyle::Mnemonic), this);
        action->setObjectName(QString::number(command));
        action->setCheckable(true);
        connect(action, &QAction::triggered, this, [this, change] {
            change();
            Arrange();
        });
        m_partActions.append(action);
    };
    for (const int part : {s_picturePart, s_histogramPart})
        add(part == s_picturePart ? 21994 : 21996, [options, part] {
            if (const int parts = GetShownParts(*options.Lock()) ^ part; parts != 0)
                options->previewShowInfoImage = parts;
        });
    add(10731, [options] { options->previewInfoPosition = s_beside; });
    add(10732, [options] { options->previewInfoPosition = s_below; });
    m_preview->addActions(m_partActions); // they stand in its menu
}

void CPreviewBar::Arrange()
{
    const auto options = m_browser.GetOptions()->Get<CBrowserOptions>();
    const int parts = GetShownParts(*options.Lock());
    const bool isBelow = options->previewInfoPosition == s_below, hasBoth = parts == (s_picturePart | s_histogramPart);
    const bool checked[] = {(parts & s_picturePart) != 0, (parts & s_histogramPart) != 0, !isBelow, isBelow};
    for (int i = 0; i < m_partActions.size(); ++i) {
        m_partActions[i]->setChecked(checked[i]);
        m_partActions[i]->setEnabled(i < 2 || hasBoth);
    }
    m_parts->setDirection(isBelow ? QBoxLayout::TopToBottom : QBoxLayout::LeftToRight);
    // Without a size the picture is still read, for its tones.
    m_preview->setMinimumSize(parts & s_picturePart ? QSize(90, 90) : QSize(0, 0));
    m_preview->setMaximumSize(parts & s_picturePart ? QSize(QWIDGETSIZE_MAX, QWIDGETSIZE_MAX) : QSize(0, 0));
    m_histogram->setMinimumSize(90, 40);
    m_histogram->setMaximumHeight(!hasBoth ? QWIDGETSIZE_MAX : isBelow ? 90 : 150);
    m_histogram->setSizePolicy(QSizePolicy::Ignored, QSizePolicy::Ignored);
    m_histogram->setVisible(parts & s_histogramPart);
    ShowHistogram();
}

void CPreviewBar::ShowChannelMenu(QPoint globalPosition)
{
    const auto options = m_browser.GetOptions()->Get<CBrowserOptions>();
    QMenu menu(this);
    for (const Channels& channels : s_channels) {
        QAction* action
            = menu.addAction(CommandName(channels.command, NameStyle::Mnemonic), this, [this, options, channels] {
                  for (const auto colour : {&CBrowserOptions::previewHistRed, &CBrowserOptions::previewHistGreen,
                           &CBrowserOptions::previewHistBlue})
                      (*options.Lock()).*colour = channels.colours;
                  options->previewHistGrey = channels.brightness;
                  ShowHistogram();
              });
        action->setCheckable(true);
        action->setChecked(options->previewHistRed == channels.colours && options->previewHistGreen == channels.colours
            && options->previewHistBlue == channels.colours && options->previewHistGrey == channels.brightness);
    }
    menu.addSeparator();
    menu.addActions(m_partActions);
    menu.exec(globalPosition);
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
