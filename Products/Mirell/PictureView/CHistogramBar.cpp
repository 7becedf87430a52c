#include "Products/Mirell/PictureView/CHistogramBar.h"

#include "Common/PImage/CDIB.h"
#include "Common/Settings/COptions.h"
#include "Common/Settings/CViewerOptions.h"
#include "Common/ThemeLib/Look.h"
#include "Common/UIControls/HistogramDisplay.h"
#include "Common/Utils/ResourceLibrary.h"

#include <QCheckBox>
#include <QVBoxLayout>

using namespace orv;

CHistogramBar::CHistogramBar(COptions& options, QWidget* frame, int controlId)
    : CMirellDockingControlBar(1000, controlId, frame)
    , m_options(options)
{
}

CHistogramBar::~CHistogramBar()
{
    m_port.Close();
}

void CHistogramBar::OnFirstShow()
{
    auto* content = new QWidget(this);
    auto* column = new QVBoxLayout(content);
    column->setContentsMargins(Look::PaneMargin, 8, Look::PaneMargin, 10);
    column->setSpacing(8);
    m_display = new HistogramDisplay(content);
    column->addWidget(m_display, 1);

    auto* switches = new QHBoxLayout;
    const struct {
        int text;
        Option<bool> CViewerOptions::*option;
    } channels[]
        = {{TextId(122701, "Red"), &CViewerOptions::histRed}, {TextId(122702, "Green"), &CViewerOptions::histGreen},
            {TextId(122703, "Blue"), &CViewerOptions::histBlue}, {TextId(122704, "Grey"), &CViewerOptions::histGrey}};
    for (const auto& [text, option] : channels) {
        auto* box = new QCheckBox(Str(text));
        box->setFocusPolicy(Qt::TabFocus); // after a click the keys still belong to the picture
        box->setChecked((*m_options.Get<CViewerOptions>().Lock()).*option);
        connect(box, &QCheckBox::toggled, this, [this, option = option](bool on) {
            (*m_options.Get<CViewerOptions>().Lock()).*option = on;
            ApplyChannels();
        });
        switches->addWidget(box);
    }
    column->addLayout(switches);
    content->setMinimumHeight(170);
    content->setMaximumHeight(220); // the room belongs to the pane below
    setWidget(content);
    ApplyChannels();
}

void CHistogramBar::ApplyChannels()
{
    const auto options = m_options.Get<CViewerOptions>().Lock();
    m_display->SetChannels(options->histRed, options->histGreen, options->histBlue, options->histGrey);
}

void CHistogramBar::showEvent(QShowEvent* event)
{
    CMirellDockingControlBar::showEvent(event);
    Q_EMIT Shown();
}

void CHistogramBar::ShowPicture(const CDIBPtr& picture)
{
    if (!m_display || !IsSeen())
        return;
    m_threads.QuitAll(false);
    m_threads.Start(QStringLiteral("Histogram"), [this, port = m_port, picture](CThreadStore::CQuitThread& quit) {
        const ImageHistogram histogram(picture);
        if (!quit.IsQuitRequested())
            port.Post([this, histogram] { m_display->SetHistogram(histogram); });
    });
}
