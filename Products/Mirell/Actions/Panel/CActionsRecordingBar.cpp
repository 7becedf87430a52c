#include "Products/Mirell/Actions/Panel/CActionsRecordingBar.h"

#include "Common/ThemeLib/Look.h"
#include "Common/ThemeLib/Widgets.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Common/ZozuDez/Actions/CActionRecorder.h"
#include "Products/Mirell/Actions/Commands.h"
#include "Products/Mirell/Chrome/CModeFrameWnd.h"

#include <QListWidget>
#include <QPushButton>
#include <QVBoxLayout>

using namespace orv;

CActionsRecordingBar::CActionsRecordingBar(CActionRecorder& recorder, CModeFrameWnd& frame)
    : CMirellDockingControlBar(Cmd::RecordingPane, &frame)
    , m_recorder(recorder)
{
    connect(&recorder, &CActionRecorder::StepsChanged, this, &CActionsRecordingBar::ShowSteps);
}

void CActionsRecordingBar::DropContent()
{
    delete Content();
    m_steps = nullptr;
}

void CActionsRecordingBar::OnFirstShow()
{
    auto* const content = new QWidget(this);
    auto* const column = new QVBoxLayout(content);
    column->setContentsMargins(0, 0, 0, Look::Step);
    m_steps = new QListWidget;
    m_steps->setObjectName(QStringLiteral("RecordedSteps"));
    m_steps->setAccessibleName(windowTitle());
    m_steps->setFrameShape(QFrame::NoFrame);
    m_steps->setSelectionMode(QAbstractItemView::NoSelection);
    column->addWidget(m_steps, 1);
    auto* const buttons = new QHBoxLayout;
    buttons->setContentsMargins(Look::PaneMargin, 0, Look::PaneMargin, Look::Step);
    m_stop = PushButton(Str(155040, "Stop and save…"));
    m_stop->setObjectName(QStringLiteral("StopRecording"));
    connect(m_stop, &QPushButton::clicked, this, &CActionsRecordingBar::StopClicked);
    buttons->addStretch();
    buttons->addWidget(m_stop);
    column->addLayout(buttons);
    content->setMinimumHeight(160);
    setWidget(content);
    ShowSteps();
}

void CActionsRecordingBar::ShowSteps()
{
    if (!m_steps)
        return;
    m_stop->setEnabled(m_recorder.IsRecording());
    m_steps->clear();
    for (const ActionStepPtr& step : m_recorder.GetSteps())
        m_steps->addItem(step->GetName());
    m_steps->scrollToBottom();
}
