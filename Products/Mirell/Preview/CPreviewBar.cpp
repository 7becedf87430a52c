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

#include <QAction>
#include <QVBoxLayout>

using orv::CBrowserOptions;

namespace {

constexpr int s_histogramPart = 4; // of the options' set of bits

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
    m_preview = new CPreviewCtrl(m_browser, content);
    m_preview->setMinimumSize(110, 110);
    m_histogram = new HistogramDisplay(content);
    m_histogram->setFixedHeight(80);

    auto* column = new QVBoxLayout(content);
    column->setContentsMargins({});
    column->setSpacing(0);
    column->addWidget(m_preview, 1);
    auto* below = new QHBoxLayout;
    below->setContentsMargins(Look::PaneMargin, 0, Look::PaneMargin, Look::PaneMargin);
    below->addWidget(m_histogram);
    column->addLayout(below);

    const auto options = m_browser.GetOptions()->Get<CBrowserOptions>();
    auto* toggle = new QAction(orv::Str(1000), m_preview);
    toggle->setCheckable(true);
    toggle->setChecked(options->previewShowInfoImage & s_histogramPart);
    m_preview->addAction(toggle); // it stands in the preview's menu
    connect(toggle, &QAction::toggled, this, [this, options](bool on) {
        const int parts = options->previewShowInfoImage;
        options->previewShowInfoImage = on ? parts | s_histogramPart : parts & ~s_histogramPart;
        ShowHistogram();
    });
    connect(m_preview, &CPreviewCtrl::ImageChanged, this, &CPreviewBar::ShowHistogram);
    setWidget(content);
    ShowHistogram();
}

void CPreviewBar::ShowHistogram()
{
    const auto options = m_browser.GetOptions()->Get<CBrowserOptions>();
    m_histogram->setVisible(options->previewShowInfoImage & s_histogramPart);
    m_threads.QuitAll(false);
    if (m_histogram->isHidden())
        return;
    m_histogram->SetChannels(
        options->previewHistRed, options->previewHistGreen, options->previewHistBlue, options->previewHistGrey);
    m_threads.Start(QStringLiteral("Histogram"),
        [this, port = m_port, picture = m_preview->GetPage().dib](orv::CThreadStore::CQuitThread& quit) {
            const orv::ImageHistogram histogram(picture);
            if (!quit.IsQuitRequested())
                port.Post([this, histogram] { m_histogram->SetHistogram(histogram); });
        });
}
