#include "Products/Mirell/Edit/CUndoHistoryControlBar.h"

#include "Common/LayerEngine/CEMMultiLayerManager.h"
#include "Common/ThemeLib/Look.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Common/ZozuDez/Session/CEditHistory.h"
#include "Common/ZozuDez/Session/CEditMgr.h"
#include "Products/Mirell/Chrome/CModeFrameWnd.h"
#include "Products/Mirell/Edit/Commands.h"
#include "Products/Mirell/SubModes/CViewerLayouts.h"

#include <QAction>
#include <QHeaderView>
#include <QToolButton>
#include <QTreeWidget>
#include <QVBoxLayout>

using namespace orv;
using namespace Qt::StringLiterals;

namespace {

constexpr QSize ThumbnailSize{54, 36};
constexpr auto s_showThumbnails = "ShowThumbnails"_L1;

} // namespace

CUndoHistoryControlBar::CUndoHistoryControlBar(CEditMgr& session, CModeFrameWnd& frame)
    : CMirellDockingControlBar(Cmd::HistoryPane, &frame)
    , m_session(session)
    , m_frame(frame)
    , m_showsThumbnails(GetLayoutKey(ViewerLayout::Edit).GetDWORD(s_showThumbnails, 0))
{
    connect(&session.History(), &CEditHistory::Changed, this, &CUndoHistoryControlBar::NoteSteps);
}

void CUndoHistoryControlBar::OnFirstShow()
{
    auto* content = new QWidget(this);
    auto* column = new QVBoxLayout(content);
    column->setContentsMargins(0, 0, 0, 4);
    column->setSpacing(4);
    m_list = new QTreeWidget(content);
    m_list->setAccessibleName(windowTitle());
    m_list->setFrameShape(QFrame::NoFrame);
    m_list->setRootIsDecorated(false);
    m_list->setHeaderHidden(true);
    m_list->setColumnCount(2);
    m_list->header()->setStretchLastSection(false);
    m_list->header()->setSectionResizeMode(0, QHeaderView::Stretch);
    m_list->header()->resizeSection(1, 44);
    connect(m_list, &QTreeWidget::activated, this, [this](const QModelIndex& chosen) {
        m_session.History().GoToHistoryState(int(m_steps.size()) - chosen.row());
        ShowSteps();
    });
    m_list->setIconSize(ThumbnailSize);
    m_list->setContextMenuPolicy(Qt::ActionsContextMenu);
    QAction* thumbnails = m_list->addAction(Str(129079, "Show &thumbnails"));
    thumbnails->setCheckable(true);
    thumbnails->setChecked(m_showsThumbnails);
    connect(thumbnails, &QAction::toggled, this, [this](bool show) {
        GetLayoutKey(ViewerLayout::Edit).SetDWORD(s_showThumbnails, m_showsThumbnails = show);
        ShowSteps();
    });
    column->addWidget(m_list, 1);

    auto* buttons = new QHBoxLayout;
    buttons->setContentsMargins(Look::PaneMargin / 2, 0, Look::PaneMargin / 2, 0);
    for (const int command : {Cmd::UndoStep, Cmd::RedoStep, Cmd::RevertAll}) {
        auto* button = new QToolButton(content);
        button->setDefaultAction(m_frame.Actions().Get(command));
        button->setAutoRaise(true);
        button->setFocusPolicy(Qt::TabFocus);
        if (command == Cmd::RevertAll)
            buttons->addStretch();
        buttons->addWidget(button);
    }
    column->addLayout(buttons);
    content->setMinimumHeight(220);
    setWidget(content);
    ShowSteps();
}

// A new step is always the last one that is done.
void CUndoHistoryControlBar::NoteSteps()
{
    const CUndoRedoManager& history = m_session.History().GetMainHistory();
    const CEMMultiLayerManager& document = *m_session.Document();
    const QStringList before = std::exchange(m_layers, {});
    for (int index = 0; index < document.GetLayerCount(); ++index)
        m_layers << document.GetLayerDisplayName(index);
    m_steps.resize(size_t(history.GetCount()));
    if (const int last = history.GetUndoCount() - 1; last >= 0 && m_steps[last].stateId != history.GetStateId()) {
        const IUndoRedoOperation& step = history.GetOperation(last);
        const QString name = QString(step.GetName()).replace(u"&&"_s, u"&"_s);
        const QString layer = (before.size() > m_layers.size() ? before : m_layers).value(step.GetLayerIndex());
        m_steps[last] = {history.GetStateId(), layer.isEmpty() ? name : u"%1 [%2]"_s.arg(name, layer)};
    }
    ShowSteps();
}

void CUndoHistoryControlBar::SetThumbnail(const QImage& picture)
{
    if (picture.isNull() || m_session.History().GetGroupDepth() > 0)
        return;
    const size_t done = size_t(m_session.History().GetMainHistory().GetUndoCount());
    (done == 0 || done > m_steps.size() ? m_firstThumbnail : m_steps[done - 1].thumbnail) = QPixmap::fromImage(
        picture.scaled(ThumbnailSize * devicePixelRatioF(), Qt::KeepAspectRatio, Qt::SmoothTransformation));
    if (m_showsThumbnails)
        ShowSteps();
}

void CUndoHistoryControlBar::ShowSteps()
{
    if (!m_list)
        return;
    const int count = int(m_steps.size()), done = m_session.History().GetMainHistory().GetUndoCount();
    while (m_list->topLevelItemCount() > count + 1)
        delete m_list->topLevelItem(0);
    while (m_list->topLevelItemCount() < count + 1)
        m_list->insertTopLevelItem(0, new QTreeWidgetItem);
    for (int position = 0; position <= count; ++position) {
        QTreeWidgetItem& item = *m_list->topLevelItem(count - position);
        QFont font = m_list->font();
        font.setItalic(position > done);
        font.setWeight(position == done ? QFont::DemiBold : QFont::Normal);
        item.setFont(0, font);
        item.setText(0, position > 0 ? m_steps[position - 1].text : Str(29485, "Opened"));
        const QIcon& thumbnail = position > 0 ? m_steps[position - 1].thumbnail : m_firstThumbnail;
        item.setIcon(0, m_showsThumbnails ? thumbnail : QIcon());
        item.setText(1, QString::number(position + 1));
        item.setTextAlignment(1, Qt::AlignRight | Qt::AlignVCenter);
    }
    m_list->setCurrentItem(m_list->topLevelItem(count - done));
}
