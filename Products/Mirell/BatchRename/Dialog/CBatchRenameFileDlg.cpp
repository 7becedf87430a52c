#include "Products/Mirell/BatchRename/Dialog/CBatchRenameFileDlg.h"

#include "Common/Settings/COptions.h"
#include "Common/ThemeLib/Look.h"
#include "Common/ThemeLib/TabOrder.h"
#include "Common/ThemeLib/TextSize.h"
#include "Common/ThemeLib/Widgets.h"
#include "Common/UIControls/Presets/ToolPresets.h"
#include "Common/Utils/Format.h"
#include "Common/Utils/RegKey.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/BatchRename/Commands.h"
#include "Products/Mirell/BatchRename/Dialog/CRenamePreview.h"
#include "Products/Mirell/BatchRename/Dialog/RulePages.h"
#include "Products/Mirell/Chrome/Help.h"

#include <QComboBox>
#include <QHeaderView>
#include <QListWidget>
#include <QMenu>
#include <QPushButton>
#include <QScrollArea>
#include <QSignalBlocker>
#include <QToolButton>
#include <QTreeView>
#include <QVBoxLayout>

using namespace Qt::StringLiterals;
using orv::Str;

namespace {

constexpr int PlaceRole = Qt::UserRole; // of the rule, before it was dragged
const QString s_geometryValue = u"BatchRenameModalDlg"_s;

orv::RegKey SettingsKey()
{
    return {orv::RegRoot::User, QString::fromUtf16(orv::ApplicationKeyPath)};
}

// What happens to names that are taken, and to extensions.
bool EditConflicts(QWidget* owner, CBatchFileRenameParams& params)
{
    CMirellDialog dialog(owner, Str(264060, "If a name is taken"), 520);
    auto* form = new CFormPage(220);
    const auto add = [&](const QString& label, CBatchFileRenameParams::ResolveType value) {
        auto* choice = new QComboBox;
        choice->addItems({Str(41207, "Ask"), Str(41208, "Skip the file"), Str(41209, "Do it without asking")});
        choice->setCurrentIndex(int(value));
        form->AddRow(label, choice);
        return choice;
    };
    const QComboBox* taken = add(Str(264061, "Add a number to a taken name"), params.resolveNamingConflicts);
    const QComboBox* extension = add(Str(264062, "Change the extension of a file"), params.warnExtensionChanges);
    dialog.Body()->addWidget(form);
    dialog.SetAction(Str(264063, "Apply"));
    if (dialog.exec() != QDialog::Accepted)
        return false;
    params.resolveNamingConflicts = CBatchFileRenameParams::ResolveType(taken->currentIndex());
    params.warnExtensionChanges = CBatchFileRenameParams::ResolveType(extension->currentIndex());
    return true;
}

} // namespace

CBatchRenameFileDlg::CBatchRenameFileDlg(
    QWidget* owner, std::shared_ptr<const CBatchFileRenameController> files, CBatchFileRenameParams& params)
    : CMirellDialog(owner,
        files->GetCount() == 1 ? Str(264064, "Rename 1 file")
                               : Str(264065, "Rename %1 files").arg(orv::FormatNumberForLocale(files->GetCount())),
        900)
    , m_params(params)
    , m_preview(new CRenamePreview(files, this))
    , m_rules(new QListWidget)
    , m_page(new QScrollArea)
    , m_add(IconButton(u"plus-lg"_s, Str(41169, "Add a rule")))
    , m_remove(IconButton(u"dash-lg"_s, Str(41170, "Remove the selected rule")))
    , m_up(IconButton(u"arrow-up"_s, Str(41171, "Move the rule up")))
    , m_down(IconButton(u"arrow-down"_s, Str(41172, "Move the rule down")))
{
    m_presets = MakePresetControl<CBatchFileRenameParams>(
        orv::CORVPreset::PRESET_BATCH_RENAME, m_params, [this] { FillRules(0); }, params);
    m_presets->setMaximumWidth(Look::ForText(420));
    m_page->setWidgetResizable(true);
    m_page->setFocusPolicy(Qt::NoFocus);
    m_page->setFrameShape(QFrame::NoFrame);
    m_page->setMinimumHeight(250);

    auto* names = new QTreeView;
    names->setAccessibleName(Str(264066, "New names"));
    names->setModel(m_preview);
    names->setRootIsDecorated(false);
    names->setUniformRowHeights(true);
    names->setSelectionMode(QAbstractItemView::NoSelection);
    names->header()->setSectionResizeMode(QHeaderView::Stretch);
    names->setMinimumHeight(200);

    auto* top = new QHBoxLayout;
    top->setSpacing(28);
    top->addLayout(MakeRuleList());
    top->addWidget(m_page, 1);
    Body()->setSpacing(Look::GroupGap);
    Body()->addWidget(m_presets);
    Body()->addLayout(top);
    Body()->addWidget(names, 1);

    QToolButton* help = IconButton(u"question-circle"_s, Str(41202, "Help"));
    QPushButton* conflicts = PushButton(Str(264067, "If a name is taken…"));
    QPushButton* cancel = PushButton(Str(17421, "Cancel"));
    QPushButton* rename = PushButton(Str(41318, "Rename"), ButtonKind::Default);
    SetButtons({help, conflicts, nullptr, cancel, rename});
    connect(help, &QToolButton::clicked, this, [] { ShowHelp(Topic::BatchRename); });
    connect(conflicts, &QPushButton::clicked, this, [this] {
        if (EditConflicts(this, m_params))
            OnChanged();
    });
    connect(cancel, &QPushButton::clicked, this, &QDialog::reject);
    connect(rename, &QPushButton::clicked, this, &QDialog::accept);

    m_presets->SelectDefault();
    RestoreDialogPlace(*this, SettingsKey(), s_geometryValue);
    m_page->widget()->setFocus(); // the template, ready to be typed over
}

QLayout* CBatchRenameFileDlg::MakeRuleList()
{
    m_rules->setAccessibleName(Str(264068, "Rules"));
    FixTextWidth(m_rules, 280);
    m_rules->setDragDropMode(QAbstractItemView::InternalMove);
    connect(m_rules, &QListWidget::currentRowChanged, this, &CBatchRenameFileDlg::ShowRule);
    connect(m_rules, &QListWidget::itemChanged, this, [this](const QListWidgetItem* item) {
        m_params.rules[size_t(m_rules->row(item))].isEnabled = item->checkState() == Qt::Checked;
        OnChanged();
    });
    connect(
        m_rules->model(), &QAbstractItemModel::rowsMoved, this, &CBatchRenameFileDlg::TakeOrder, Qt::QueuedConnection);
    connect(m_add, &QToolButton::clicked, this, &CBatchRenameFileDlg::AddRule);
    connect(m_remove, &QToolButton::clicked, this, &CBatchRenameFileDlg::RemoveRule);
    connect(m_up, &QToolButton::clicked, this, [this] { MoveRule(-1); });
    connect(m_down, &QToolButton::clicked, this, [this] { MoveRule(1); });

    auto* buttons = new QHBoxLayout;
    buttons->addWidget(m_add);
    buttons->addWidget(m_remove);
    buttons->addStretch();
    buttons->addWidget(m_up);
    buttons->addWidget(m_down);
    auto* column = new QVBoxLayout;
    column->setSpacing(Look::RowGap);
    column->addWidget(Heading(Str(264068, "Rules")));
    column->addWidget(m_rules, 1);
    column->addLayout(buttons);
    return column;
}

void CBatchRenameFileDlg::FillRules(int current)
{
    {
        const QSignalBlocker quiet(m_rules);
        m_rules->clear();
        for (size_t i = 0; i < m_params.rules.size(); ++i) {
            auto* item = new QListWidgetItem(GetRuleName(m_params.rules[i].settings.index()), m_rules);
            item->setData(PlaceRole, int(i));
            item->setCheckState(m_params.rules[i].isEnabled ? Qt::Checked : Qt::Unchecked);
            // Nothing is dropped onto a rule, and the first stays where it is.
            item->setFlags(Qt::ItemIsEnabled | Qt::ItemIsSelectable | Qt::ItemIsUserCheckable
                | (i > 0 ? Qt::ItemIsDragEnabled : Qt::NoItemFlags));
        }
        m_rules->setCurrentRow(current);
    }
    ShowRule(current);
    OnChanged();
}

void CBatchRenameFileDlg::ShowRule(int row)
{
    if (row < 0)
        return;
    m_page->setWidget(MakeRulePage(m_params.rules[size_t(row)], [this] { OnRuleChanged(); }));
    // Tab goes from the rules through the page to the names, though the page was made last.
    PutNextInTabOrder(m_down, *m_page->widget());
    m_add->setEnabled(m_params.rules.size() < CBatchFileRenameParams::MostRules);
    m_remove->setEnabled(row > 0);
    m_up->setEnabled(row > 1);
    m_down->setEnabled(row > 0 && row + 1 < m_rules->count());
}

void CBatchRenameFileDlg::OnRuleChanged()
{
    const QSignalBlocker quiet(m_rules);
    if (QListWidgetItem* const item = m_rules->currentItem())
        item->setCheckState(Qt::Checked);
    OnChanged();
}

void CBatchRenameFileDlg::OnChanged()
{
    if (m_presets) // else it is just being made
        m_presets->RefreshModifiedMark();
    m_preview->SetParams(m_params);
}

void CBatchRenameFileDlg::AddRule()
{
    const std::array<CBatchFileRenameParams::Settings, 5> kinds{CBatchFileRenameParams::CaseChangeRule(),
        CBatchFileRenameParams::RemoveRule(), CBatchFileRenameParams::SearchReplaceRule(),
        CBatchFileRenameParams::AddRule(), CBatchFileRenameParams::StripSpacesRule()};
    QMenu menu(this);
    for (const auto& kind : kinds)
        menu.addAction(GetRuleName(kind.index()), this, [this, kind] {
            const int row = m_rules->currentRow() + 1;
            m_params.rules.insert(m_params.rules.begin() + row, {kind});
            FillRules(row);
        });
    menu.exec(m_add->mapToGlobal(QPoint(0, m_add->height())));
}

void CBatchRenameFileDlg::RemoveRule()
{
    const int row = m_rules->currentRow();
    m_params.rules.erase(m_params.rules.begin() + row);
    FillRules(row - 1);
}

void CBatchRenameFileDlg::MoveRule(int by)
{
    const int row = m_rules->currentRow();
    std::swap(m_params.rules[size_t(row)], m_params.rules[size_t(row + by)]);
    FillRules(row + by);
}

void CBatchRenameFileDlg::TakeOrder()
{
    std::vector<int> order;
    for (int row = 0; row < m_rules->count(); ++row)
        order.push_back(m_rules->item(row)->data(PlaceRole).toInt());
    std::ranges::stable_partition(order, [](int place) { return place == 0; });
    std::vector<CBatchFileRenameParams::RenameRule> rules;
    for (const int place : order)
        rules.push_back(m_params.rules[size_t(place)]);
    const int chosen = m_rules->currentItem() ? m_rules->currentItem()->data(PlaceRole).toInt() : 0;
    m_params.rules = std::move(rules);
    FillRules(int(std::ranges::find(order, chosen) - order.begin()));
}

void CBatchRenameFileDlg::done(int result)
{
    if (result == Accepted) {
        m_presets->StoreLastUsed();
        RememberTemplate(m_params.GetTemplate().pattern);
    }
    StoreDialogPlace(*this, SettingsKey(), s_geometryValue);
    CMirellDialog::done(result);
}
