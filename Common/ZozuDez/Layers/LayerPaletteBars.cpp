#include "Common/ZozuDez/Layers/LayerPaletteBars.h"

#include "Common/LayerEngine/CEMMultiLayerManager.h"
#include "Common/PImage/Adjustments/CAdjustmentLayerFactory.h"
#include "Common/ThemeLib/Look.h"
#include "Common/ThemeLib/TextSize.h"
#include "Common/ThemeLib/Widgets.h"
#include "Common/UIControls/BlendModeChoice.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Common/ZozuDez/Layers/AdjustmentIcons.h"
#include "Common/ZozuDez/Layers/LiveControls.h"
#include "Common/ZozuDez/Session/CEditMgr.h"
#include "Common/ZozuDez/Session/Commands/CEditLayers.h"
#include "Common/ZozuDez/Session/Commands/CEditMasks.h"

#include <QComboBox>
#include <QGridLayout>
#include <QKeyEvent>
#include <QMenu>
#include <QToolButton>

using namespace Qt::StringLiterals;

namespace orv {

namespace {

constexpr int ButtonsInRow = 12;

void AddAdjustmentLayer(CEditMgr& session, AdjustmentType type)
{
    session.Layers().AddAdjustmentLayer(CAdjustmentLayerFactory::CreateByType(type));
}

void ShowAdjustmentMenu(CEditMgr& session, QWidget* button)
{
    auto* menu = new QMenu(button);
    menu->setAttribute(Qt::WA_DeleteOnClose);
    for (const AdjustmentIcon& kind : GetOfferedAdjustments())
        menu->addAction(ThemeIcon(GetAdjustmentIcon(kind.type)), GetAdjustmentLayerDisplayName(kind.type),
            [&session, kind] { AddAdjustmentLayer(session, kind.type); });
    menu->popup(button->mapToGlobal(QPoint(0, -menu->sizeHint().height())));
}

} // namespace

CLayerPaletteBlendingControls::CLayerPaletteBlendingControls(CEditMgr& session)
    : m_mode(MakeBlendModeChoice())
    , m_opacity(
          MakeLiveSlider(session, Str(23353, "Opacity"), {.standard = 100, .unit = u"%"_s}, [&session](double percent) {
              session.Layers().SetLayerOpacity(session.Document()->GetSelectedLayerIndex(), qRound(percent));
          }))
{
    setFixedHeight(40);
    FixTextWidth(m_mode, 120);
    m_opacity->SetCaptionWidth(0);
    m_opacity->Slider()->setToolTip(Str(23353, "Opacity"));
    auto* line = new QHBoxLayout(this);
    line->setContentsMargins(10, 0, Look::Step, 0);
    line->setSpacing(8);
    line->addWidget(m_mode);
    line->addWidget(m_opacity, 1);
    connect(m_mode, &QComboBox::activated, this, [&session](int mode) {
        const int index = session.Document()->GetSelectedLayerIndex();
        if (session.Document()->GetLayerBlendMode(index) != BlendMode(mode))
            session.Layers().SetLayerBlendMode(index, BlendMode(mode));
    });
}

void CLayerPaletteBlendingControls::Follow(const StackFacts& stack)
{
    setEnabled(stack.selected.size() == 1);
    if (const LayerFacts* layer = stack.GetCurrent()) {
        m_mode->setCurrentIndex(int(layer->properties.blendMode));
        ShowValue(*m_opacity, layer->properties.opacity);
    }
}

CAdjustmentLayerButtons::CAdjustmentLayerButtons(CEditMgr& session)
{
    setAccessibleName(Str(404, "Add an adjustment layer"));
    auto* grid = new QGridLayout(this);
    grid->setContentsMargins(8, Look::Step, 8, Look::Step);
    grid->setSpacing(0);
    for (const AdjustmentIcon& kind : GetOfferedAdjustments()) {
        const QString name = GetAdjustmentLayerDisplayName(kind.type);
        QToolButton* button = IconButton(
            GetAdjustmentIcon(kind.type), Str(411, "Add %1 (%2)").arg(Str(412, "adjustment layer"), name), 25, 15);
        button->setToolTip(name);
        button->setMinimumWidth(20);
        button->setFocusPolicy(m_buttons.isEmpty() ? Qt::TabFocus : Qt::NoFocus);
        button->installEventFilter(this);
        connect(button, &QToolButton::clicked, this, [&session, kind] { AddAdjustmentLayer(session, kind.type); });
        grid->addWidget(button, int(m_buttons.size()) / ButtonsInRow, int(m_buttons.size()) % ButtonsInRow);
        m_buttons << button;
    }
}

bool CAdjustmentLayerButtons::eventFilter(QObject* object, QEvent* event)
{
    if (event->type() != QEvent::KeyPress && event->type() != QEvent::ShortcutOverride)
        return false;
    const int key = static_cast<QKeyEvent*>(event)->key();
    const int step = key == Qt::Key_Right ? 1
        : key == Qt::Key_Left             ? -1
        : key == Qt::Key_Down             ? ButtonsInRow
        : key == Qt::Key_Up               ? -ButtonsInRow
                                          : 0;
    if (step == 0)
        return false;
    event->accept();
    if (QToolButton* next = m_buttons.value(m_buttons.indexOf(object) + step);
        next && event->type() == QEvent::KeyPress) {
        next->setFocusPolicy(Qt::TabFocus);
        next->setFocus(Qt::TabFocusReason);
        static_cast<QWidget*>(object)->setFocusPolicy(Qt::NoFocus);
    }
    return true;
}

CLayerPaletteButtons::CLayerPaletteButtons(CEditMgr& session)
{
    setFixedHeight(36);
    auto* line = new QHBoxLayout(this);
    line->setContentsMargins(Look::Step, 0, Look::Step, 0);
    line->setSpacing(1);

    using enum LayerCommand;
    CEditLayers* layers = &session.Layers();
    CEditMasks* masks = &session.Masks();
    const auto selected = [&session] { return session.Document()->GetSelectedLayerIndex(); };
    AddButton(
        "file-earmark-image", Str(29541, "Add pictures as layers"), AddLayer, [this] { Q_EMIT FilesRequested(); });
    AddButton("plus-square", Str(146008, "Add an empty layer"), AddLayer, [=] { layers->AddEmptyLayer(); });
    AddButton("files", Str(126, "Duplicate the layer"), Duplicate, [=] { layers->DuplicateLayer(selected()); });
    AddButton("mask", Str(136, "Add a mask to the layer"), AddMask, [=] { masks->AddMask(selected()); });
    AddButton("x-square", Str(22848, "Delete the mask"), DeleteMask, [=] { masks->DeleteMask(selected()); });
    AddButton("layer-backward", Str(135, "Merge the layer with the layer below"), MergeDown,
        [=] { layers->MergeDown(selected()); });
    AddButton("sliders", Str(40, "Add an adjustment layer"), AddLayer,
        [this, &session, own = m_buttons.size()] { ShowAdjustmentMenu(session, m_buttons[own].first); });
    AddButton("stars", Str(26376, "Layer effects"), Effects, [this] { Q_EMIT EffectsRequested(); });
    line->addStretch();
    AddButton("trash3", Str(128, "Delete the selected layers"), Delete, [=] { layers->DeleteSelectedLayers(); });
}

void CLayerPaletteButtons::AddButton(
    const char* icon, const QString& tip, LayerCommand rule, const std::function<void()>& run)
{
    QToolButton* button = IconButton(QString::fromLatin1(icon), tip);
    layout()->addWidget(button);
    connect(button, &QToolButton::clicked, this, run);
    m_buttons.emplace_back(button, rule);
}

void CLayerPaletteButtons::UpdateButtons(const LayerCommandFacts& facts)
{
    for (const auto& [button, rule] : m_buttons)
        button->setEnabled(IsLayerCommandEnabled(rule, facts));
}

} // namespace orv
