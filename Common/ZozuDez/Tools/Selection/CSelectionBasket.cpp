#include "Common/ZozuDez/Tools/Selection/CSelectionBasket.h"

#include "Common/LayerEngine/CEMMultiLayerManager.h"
#include "Common/LayerEngine/CSelection.h"
#include "Common/PImage/ToQImage.h"
#include "Common/ThemeLib/Look.h"
#include "Common/ThemeLib/Widgets.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Common/ZozuDez/Session/CEditHistory.h"
#include "Common/ZozuDez/Session/CEditMgr.h"
#include "Common/ZozuDez/Session/Commands/CEditMasks.h"
#include "Common/ZozuDez/Session/Commands/LayerCommandRules.h"
#include "Common/ZozuDez/Session/CPreviewWorker.h"
#include "Common/ZozuDez/Session/CToolHost.h"

#include <QKeyEvent>
#include <QListWidget>
#include <QMenu>
#include <QRegularExpression>
#include <QStackedLayout>
#include <QToolButton>

using namespace Qt::StringLiterals;

namespace orv {

namespace {

constexpr int ThumbnailSide = 45, RowHeight = 55;

} // namespace

CSelectionBasket::CSelectionBasket(CEditMgr& session, QWidget* parent)
    : QWidget(parent)
    , m_session(session)
    , m_pList(new QListWidget)
    , m_pStack(new QStackedLayout)
{
    m_pList->setAccessibleName(Str(142052, "Selection basket"));
    m_pList->setFrameShape(QFrame::NoFrame);
    m_pList->setIconSize({ThumbnailSide, ThumbnailSide});
    m_pList->setEditTriggers(QAbstractItemView::EditKeyPressed);
    m_pList->setContextMenuPolicy(Qt::CustomContextMenu);
    m_pList->installEventFilter(this);
    connect(m_pList, &QListWidget::activated, this, [this] { ApplyToSelection(); });
    connect(m_pList, &QWidget::customContextMenuRequested, this, &CSelectionBasket::ShowMenu);
    connect(m_pList, &QListWidget::itemChanged, this, [](QListWidgetItem* item) { // an empty name is none
        if (item->text().trimmed().isEmpty())
            item->setText(item->toolTip());
        else
            item->setToolTip(item->text());
    });
    m_pStack->addWidget(EmptyState(u"basket"_s, Str(142053, "Nothing in the basket"),
        Str(142054, "Keep selections and masks here, to use them again while this window is open.")));
    m_pStack->addWidget(m_pList);

    auto* row = new QHBoxLayout;
    row->setContentsMargins(Look::PaneMargin / 2, Look::Step, Look::PaneMargin / 2, Look::Step);
    const auto add = [&](const QString& icon, const QString& tip, auto run, std::function<bool()> isEnabled) {
        QToolButton* button = IconButton(icon, tip);
        connect(button, &QToolButton::clicked, this, run);
        row->addWidget(button);
        m_buttons.emplace_back(button, std::move(isEnabled));
    };
    const auto hasEntry = [this] { return bool(GetSelectedMask()); };
    const auto mayApply = [this] { return MayApply(); };
    add(
        u"files"_s, Str(26424, "Duplicate selection"), [this] { DuplicateSelected(); }, hasEntry);
    add(
        u"mask"_s, Str(26425, "Use selection as mask of the layer"), [this] { ApplyToLayerMask(); }, mayApply);
    add(
        u"select-rectangle"_s, Str(26426, "Load selection"), [this] { ApplyToSelection(); }, mayApply);
    add(
        u"trash3"_s, Str(26427, "Delete selection"), [this] { RemoveSelected(); }, hasEntry);
    row->addStretch();
    add(
        u"circle-half"_s, Str(26429, "Save mask of the layer"), [this] { StoreLayerMask(); },
        [this] { return !GetLayerMask().IsEmpty(); });
    add(
        u"plus-square-dotted"_s, Str(26430, "Save current selection"), [this] { StoreSelection(); },
        [this] { return m_session.Selection().HasSelection(); });

    auto* column = new QVBoxLayout(this);
    column->setContentsMargins(0, 0, 0, 0);
    column->setSpacing(0);
    column->addLayout(m_pStack, 1);
    column->addWidget(Divider());
    column->addLayout(row);

    connect(m_pList, &QListWidget::currentRowChanged, this, &CSelectionBasket::UpdateButtons);
    connect(session.Document().get(), &CEMMultiLayerManager::Changed, this, &CSelectionBasket::UpdateButtons);
    connect(&session.Selection(), &CEditSelection::LimitsChanged, this, &CSelectionBasket::UpdateButtons);
    connect(&session.Tools(), &CToolHost::ToolChanged, this, &CSelectionBasket::UpdateButtons);
    connect(&session.Worker(), &CPreviewWorker::BusyChanged, this, &CSelectionBasket::UpdateButtons);
    connect(&session.History(), &CEditHistory::Changed, this, &CSelectionBasket::UpdateButtons);
    UpdateButtons();
}

void CSelectionBasket::UpdateButtons()
{
    m_pStack->setCurrentIndex(m_masks.empty() ? 0 : 1);
    for (const auto& [button, isEnabled] : m_buttons)
        button->setEnabled(isEnabled());
}

// ---- The entries

QString CSelectionBasket::MakeUniqueName(QString name) const
{
    static const QRegularExpression s_numbered(uR"(^(.+) (\d{1,9})$)"_s);
    while (!m_pList->findItems(name, Qt::MatchExactly).isEmpty()) {
        const QRegularExpressionMatch match = s_numbered.match(name);
        name = u"%1 %2"_s.arg(
            match.hasMatch() ? match.captured(1) : name, QString::number(match.captured(2).toInt() + 1));
    }
    return name;
}

void CSelectionBasket::AddEntry(const CDIBAndCachedVersions& mask, const QString& name)
{
    if (mask.IsEmpty())
        return;
    const QPixmap thumbnail = QPixmap::fromImage(ToQImage(mask.GetThumbnail(2 * ThumbnailSide)));
    QIcon icon(thumbnail);
    icon.addPixmap(thumbnail, QIcon::Selected); // not tinted
    auto* item = new QListWidgetItem(icon, MakeUniqueName(name.isEmpty() ? Str(26148, "Selection") + u" 1"_s : name));
    item->setToolTip(item->text());
    item->setSizeHint({0, RowHeight});
    item->setFlags(item->flags() | Qt::ItemIsEditable);
    m_masks.insert(m_masks.begin(), mask);
    m_pList->insertItem(0, item);
    m_pList->setCurrentItem(item);
    UpdateButtons();
}

CDIBAndCachedVersions CSelectionBasket::GetLayerMask() const
{
    return m_session.Document()->GetLayerPixels(m_session.Document()->GetSelectedLayerIndex(), EditTarget::Mask);
}

void CSelectionBasket::StoreSelection()
{
    if (const SelectionPtr& selection = m_session.Selection().GetSelection())
        AddEntry(CDIBAndCachedVersions(selection->GetMask()));
}

void CSelectionBasket::StoreLayerMask()
{
    AddEntry(GetLayerMask());
}

CDIBPtr CSelectionBasket::GetSelectedMask() const
{
    const auto row = size_t(m_pList->currentRow());
    return row < m_masks.size() ? m_masks[row].GetVersion() : CDIBPtr();
}

QString CSelectionBasket::GetSelectedName() const
{
    return m_pList->currentItem() ? m_pList->currentItem()->text() : QString();
}

void CSelectionBasket::DuplicateSelected()
{
    if (GetSelectedMask())
        AddEntry(CDIBAndCachedVersions(m_masks[size_t(m_pList->currentRow())]), GetSelectedName());
}

void CSelectionBasket::RemoveSelected()
{
    if (!GetSelectedMask())
        return;
    const int row = m_pList->currentRow();
    delete m_pList->takeItem(row);
    m_masks.erase(m_masks.begin() + row);
    UpdateButtons();
}

// ---- Putting them back

bool CSelectionBasket::MayApply() const
{
    if (!GetSelectedMask())
        return false;
    const LayerCommandFacts facts = m_session.GetCommandFacts();
    return facts.document.GetLayerCount() > 0 && facts.isIdle && !facts.isPlacing;
}

void CSelectionBasket::ApplyToSelection(std::optional<MaskCombine> how)
{
    if (!MayApply() || !m_session.History().PrepareStep())
        return;
    if (!how)
        m_session.Selection().SetSelectionMask(GetSelectedMask());
    else if (m_session.Selection().HasSelection())
        m_session.Selection().CombineMaskWithSelection(GetSelectedMask(), *how);
}

void CSelectionBasket::ApplyToLayerMask(std::optional<MaskCombine> how)
{
    if (!MayApply() || !m_session.History().PrepareStep())
        return;
    m_session.Masks().MaskFromImage(m_session.Document()->GetSelectedLayerIndex(),
        how ? CombineMasks(GetLayerMask().GetVersion(), GetSelectedMask(), *how) : GetSelectedMask());
}

void CSelectionBasket::ShowMenu(QPoint position)
{
    if (!GetSelectedMask())
        return;
    using How = std::optional<MaskCombine>;
    const std::tuple<How, QString, QString> ways[] = {
        {{}, Str(142055, "Use as the &selection"), Str(142056, "Use as the &mask")},
        {MaskCombine::Add, Str(142057, "&Add to the selection"), Str(142058, "Add &to the mask")},
        {MaskCombine::Subtract, Str(142059, "S&ubtract from the selection"), Str(142060, "Su&btract from the mask")},
        {MaskCombine::Intersect, Str(142061, "&Intersect with the selection"),
            Str(142062, "I&ntersect with the mask")}};
    auto* menu = new QMenu(this);
    menu->setAttribute(Qt::WA_DeleteOnClose);
    for (const auto& [how, forSelection, forMask] : ways)
        menu->addAction(forSelection, this, [this, how] { ApplyToSelection(how); })
            ->setEnabled(MayApply() && (!how || m_session.Selection().HasSelection()));
    menu->addSeparator();
    for (const auto& [how, forSelection, forMask] : ways)
        menu->addAction(forMask, this, [this, how] { ApplyToLayerMask(how); })
            ->setEnabled(MayApply() && (!how || !GetLayerMask().IsEmpty()));
    menu->addSeparator();
    menu->addAction(Str(142063, "&Rename"), this, [this] { m_pList->editItem(m_pList->currentItem()); });
    menu->addAction(Str(142064, "Du&plicate"), this, &CSelectionBasket::DuplicateSelected);
    menu->addAction(Str(142065, "&Delete"), this, &CSelectionBasket::RemoveSelected);
    menu->popup(m_pList->viewport()->mapToGlobal(position));
}

// Here Delete and F2 mean the entry, not the picture's pixels or its layer.
bool CSelectionBasket::eventFilter(QObject* /*watched*/, QEvent* event)
{
    if (event->type() != QEvent::ShortcutOverride && event->type() != QEvent::KeyPress)
        return false;
    const auto& key = static_cast<const QKeyEvent&>(*event);
    if (event->type() == QEvent::ShortcutOverride && (key.key() == Qt::Key_Delete || key.key() == Qt::Key_F2))
        event->accept();
    else if (key.key() != Qt::Key_Delete)
        return false;
    else if (!key.isAutoRepeat())
        RemoveSelected();
    return true;
}

} // namespace orv
