#include "Common/ZozuDez/Layers/Effects/CLayerEffectsDlg.h"

#include "Common/LayerEngine/CEMMultiLayerManager.h"
#include "Common/ThemeLib/CMirellVisualStyle.h"
#include "Common/ThemeLib/Look.h"
#include "Common/ThemeLib/TextSize.h"
#include "Common/ThemeLib/Widgets.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Common/ZozuDez/Layers/Effects/EffectPages.h"
#include "Common/ZozuDez/Layers/LiveControls.h"
#include "Common/ZozuDez/Session/CEditMgr.h"
#include "Common/ZozuDez/Session/Commands/CEditClipboard.h"
#include "Common/ZozuDez/Session/Commands/CEditLayers.h"
#include "Common/ZozuDez/Session/Filtering/CFilterSession.h"

#include <QHBoxLayout>
#include <QListWidget>
#include <QPushButton>
#include <QStackedWidget>
#include <QToolButton>

using namespace Qt::StringLiterals;

namespace orv {

CLayerEffectsDlg::CLayerEffectsDlg(QWidget* owner, CEditMgr& session, const std::function<void()>& showHelp)
    : CMirellDialog(owner, Str(26376, "Layer effects"), 580)
    , m_session(session)
    , m_list(new QListWidget)
    , m_stack(new QStackedWidget)
    , m_reset(PushButton(Str(27035, "Reset")))
    , m_copy(PushButton(Str(146002, "Copy")))
    , m_paste(PushButton(Str(146003, "Paste")))
{
    m_list->setAccessibleName(Str(146004, "Effects"));
    m_list->setProperty(StyleMark::Framed, true);
    FixTextWidth(m_list, 160);
    for (int type = 0; type < LayerEffectCount; ++type) {
        m_pages.push_back(MakeEffectPage(session, LayerEffectType(type)));
        m_stack->addWidget(m_pages.back());
        (new QListWidgetItem(m_pages.back()->accessibleName(), m_list))->setCheckState(Qt::Unchecked);
    }
    m_stack->addWidget(EmptyState(u"stars"_s, Str(146005, "This layer can't have effects"),
        Str(146006, "Select one picture or text layer above the bottom one.")));
    m_list->setCurrentRow(0);
    auto* columns = new QHBoxLayout;
    columns->setSpacing(Look::DialogMargin);
    Body()->addLayout(columns);
    columns->addWidget(m_list);
    columns->addWidget(m_stack, 1);

    QToolButton* help = IconButton(u"question-circle"_s, Str(26715, "Help"));
    QPushButton* close = PushButton(Str(29538, "Close"), ButtonKind::Default);
    m_copy->setToolTip(Str(26382, "Copy the effects of this layer"));
    m_paste->setToolTip(Str(26383, "Paste the copied effects onto this layer"));
    SetButtons({help, m_reset, m_copy, m_paste, nullptr, close});

    const auto selected = [this] { return m_session.Document()->GetSelectedLayerIndex(); };
    connect(help, &QToolButton::clicked, this, showHelp);
    connect(close, &QPushButton::clicked, this, &QDialog::accept);
    connect(m_reset, &QPushButton::clicked, this, [=, this] { m_session.Layers().ClearLayerEffects(selected()); });
    connect(m_paste, &QPushButton::clicked, this, [this] { m_session.Clipboard().PasteLayerEffects(); });
    connect(m_copy, &QPushButton::clicked, this, [this] {
        m_session.Clipboard().CopyLayerEffects();
        UpdateControlStates();
    });
    connect(m_list, &QListWidget::currentRowChanged, this, &CLayerEffectsDlg::UpdateControlStates);
    connect(m_list, &QListWidget::itemChanged, this, [=, this](QListWidgetItem* item) {
        const auto type = LayerEffectType(m_list->row(item));
        const bool isOn = item->checkState() == Qt::Checked;
        if (!m_isUpdating && m_session.Document()->GetLayerEffects(selected()).IsActive(type) != isOn) {
            m_session.Layers().SetLayerEffectActive(selected(), type, isOn);
            m_list->setCurrentItem(item);
            m_refresh.start();
        }
    });

    m_refresh.setSingleShot(true);
    connect(&m_refresh, &QTimer::timeout, this, &CLayerEffectsDlg::UpdateControlStates);
    connect(session.Document().get(), &CEMMultiLayerManager::Changed, &m_refresh, qOverload<>(&QTimer::start));
    connect(&session.Filters(), &CFilterSession::FilterOpened, &m_refresh, qOverload<>(&QTimer::start));
    connect(&session.Filters(), &CFilterSession::FilterClosed, &m_refresh, qOverload<>(&QTimer::start));
    UpdateControlStates();
    PlaceBesidePicture(*this);
}

void CLayerEffectsDlg::UpdateControlStates()
{
    const CEMMultiLayerManager& document = *m_session.Document();
    const int index = document.GetSelectedLayerIndex();
    const bool canHave = index > 0 && !document.IsAdjustmentLayerAt(index) && document.GetSelectedLayerCount() == 1;
    const bool mayChange = canHave && !m_session.Filters().IsOpen();
    const CLayerEffectStack effects = canHave ? document.GetLayerEffects(index) : CLayerEffectStack();
    m_isUpdating = true;
    for (int type = 0; type < LayerEffectCount; ++type) {
        m_list->item(type)->setCheckState(effects.IsActive(LayerEffectType(type)) ? Qt::Checked : Qt::Unchecked);
        m_pages[size_t(type)]->UpdateControls(effects);
    }
    m_isUpdating = false;
    m_stack->setCurrentIndex(canHave ? m_list->currentRow() : LayerEffectCount);
    m_stack->setEnabled(mayChange || !canHave);
    m_list->setEnabled(mayChange);
    m_reset->setEnabled(mayChange && effects.HasActiveEffect());
    m_copy->setEnabled(effects.HasActiveEffect());
    m_paste->setEnabled(mayChange && m_session.Clipboard().HasLayerEffects());
}

} // namespace orv
