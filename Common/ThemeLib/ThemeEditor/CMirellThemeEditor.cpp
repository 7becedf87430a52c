#include "Common/ThemeLib/ThemeEditor/CMirellThemeEditor.h"

#include "Common/Base/Result.h"
#include "Common/Platform/FileName.h"
#include "Common/ThemeLib/CMirellThemeManager.h"
#include "Common/ThemeLib/CMirellVisualStyle.h"
#include "Common/ThemeLib/Controls/CMirellColorButton.h"
#include "Common/ThemeLib/Controls/CMirellNumericEdit.h"
#include "Common/ThemeLib/Look.h"
#include "Common/ThemeLib/MirellMessageBox.h"
#include "Common/ThemeLib/ThemeFiles.h"
#include "Common/ThemeLib/Widgets.h"
#include "Common/Utils/QtValues.h"
#include "Common/Utils/ResourceLibrary.h"

#include <QHeaderView>
#include <QLabel>
#include <QPushButton>
#include <QShortcut>
#include <QTreeWidget>

using namespace Qt::StringLiterals;
using orv::Str;

namespace {

bool s_isExpanded = false; // what the button did last, in this run of the program

QIcon Swatch(const QColor& color)
{
    QPixmap picture(32, 32);
    picture.fill(Qt::transparent);
    QPainter painter(&picture);
    Look::Box(painter, picture.rect().adjusted(2, 2, -2, -2), color, Look::Track(), 6);
    painter.end();
    picture.setDevicePixelRatio(2);
    return picture;
}

} // namespace

CMirellThemeEditor::CMirellThemeEditor(QWidget* owner)
    : CMirellDialog(owner, Str(288001, "Theme editor"), 640)
    , m_tree(new QTreeWidget)
{
    m_tree->setProperty(StyleMark::Framed, true);
    m_tree->setAccessibleName(windowTitle());
    m_tree->setHeaderLabels({Str(288002, "Property"), Str(288003, "Value")});
    m_tree->header()->setStretchLastSection(false);
    m_tree->header()->setSectionResizeMode(0, QHeaderView::Stretch);
    m_tree->header()->resizeSection(1, Look::ForText(120));
    m_tree->setMinimumHeight(320);
    CMirellThemeManager::Get().ForEachTheme([this](const std::string& name, const auto& theme) {
        auto* const top = new QTreeWidgetItem(m_tree, {QString::fromStdString(name)});
        new QTreeWidgetItem(top, {Str(288004, "Template"), theme->IsDark() ? Str(22129, "Dark") : Str(22127, "Light")});
        theme->ForEachElement([&](const std::string&, const auto& element) { AddElement(top, theme, element); });
    });
    for (const Row& row : m_rows)
        Show(row);
    Body()->addWidget(m_tree, 1);
    Body()->addLayout(MakeSelectedRow());
    Body()->addWidget(Divider());
    Body()->addLayout(MakeShiftRow());

    QPushButton* const reset = PushButton(Str(288005, "Reset"));
    QPushButton* const update = PushButton(Str(288006, "Update theme"));
    QPushButton* const cancel = PushButton(Str(17421, "Cancel"));
    QPushButton* const save = PushButton(Str(288007, "Save"), ButtonKind::Default);
    SetButtons({reset, nullptr, update, cancel, save});
    connect(reset, &QPushButton::clicked, this, &CMirellThemeEditor::Reset);
    connect(update, &QPushButton::clicked, this, &CMirellThemeEditor::UpdateThemes);
    connect(cancel, &QPushButton::clicked, this, &QDialog::reject);
    connect(save, &QPushButton::clicked, this, &QDialog::accept);
    connect(m_tree, &QTreeWidget::currentItemChanged, this, &CMirellThemeEditor::OnSelected);
    const auto open = [this] {
        if (Selected())
            m_color->click();
        else if (QTreeWidgetItem* const group = m_tree->currentItem())
            group->setExpanded(!group->isExpanded());
    };
    connect(m_tree, &QTreeWidget::itemDoubleClicked, this, [=, this] {
        if (Selected())
            open();
    });
    for (const int key : {Qt::Key_Return, Qt::Key_Enter}) // a tree passes them on, to the button that saves
        new QShortcut(key, m_tree, open, Qt::WidgetShortcut);
    const auto now = m_tree->findItems(QString::fromStdString(GetCurrentTheme()->GetName()), Qt::MatchExactly);
    m_tree->setCurrentItem(now.value(0));
}

void CMirellThemeEditor::AddElement(QTreeWidgetItem* parent, const std::shared_ptr<CMirellTheme>& theme,
    const std::shared_ptr<Theme::Renderable>& element)
{
    auto* const group = new QTreeWidgetItem(parent, {QString::fromStdString(element->GetName())});
    element->ForEachColor([&](const std::string& key, orv::ColorRef color) {
        auto* const item = new QTreeWidgetItem(group, {QString::fromStdString(key)});
        m_rows.push_back({theme, element, key, item, element->IsColorSet(key) ? orv::ToQColor(color) : QColor()});
    });
    element->ForEachChild([&](const std::string&, const auto& child) { AddElement(group, theme, child); });
}

QLayout* CMirellThemeEditor::MakeSelectedRow()
{
    m_color = new CMirellColorButton(Str(288008, "Colour"), {});
    m_automatic = PushButton(Str(288009, "Automatic"));
    m_automatic->setToolTip(Str(288010, "Take the theme's own colour again"));
    m_expand = PushButton({});
    auto* const row = new QHBoxLayout;
    row->setSpacing(8);
    row->addWidget(new QLabel(Str(288008, "Colour")));
    row->addWidget(m_color);
    row->addWidget(m_automatic);
    row->addStretch();
    row->addWidget(m_expand);
    connect(m_color, &CMirellColorButton::ColorChanged, this, [this](const QColor& color) {
        if (Row* const selected = Selected())
            Choose(*selected, color);
    });
    connect(m_automatic, &QPushButton::clicked, this, [this] {
        if (Row* const selected = Selected())
            Choose(*selected, {});
        OnSelected();
    });
    connect(m_expand, &QPushButton::clicked, this, &CMirellThemeEditor::ToggleAll);
    m_expand->setText(s_isExpanded ? Str(288012, "Collapse &all") : Str(288011, "Expand &all"));
    return row;
}

QLayout* CMirellThemeEditor::MakeShiftRow()
{
    m_base = new CMirellColorButton(Str(288013, "Base colour to shift with"), Look::Accent());
    m_target = new CMirellColorButton(Str(288014, "Target colour"), Look::Accent());
    QPushButton* const shift = PushButton(Str(288025, "Shift"));
    connect(shift, &QPushButton::clicked, this, &CMirellThemeEditor::ShiftSimilar);
    auto* const colors = new QHBoxLayout;
    colors->setSpacing(8);
    colors->addWidget(new QLabel(Str(288016, "From")));
    colors->addWidget(m_base);
    colors->addWidget(new QLabel(Str(288017, "to")));
    colors->addWidget(m_target);
    colors->addStretch();
    colors->addWidget(shift);

    auto* const tolerances = new QHBoxLayout;
    tolerances->setSpacing(8);
    const std::array names{Str(288018, "Hue"), Str(288019, "Saturation"), Str(288020, "Lightness")};
    tolerances->addWidget(new QLabel(Str(288021, "Similar within")));
    for (size_t part = 0; part < names.size(); ++part) {
        auto* const edit = m_tolerance[part]
            = new CMirellNumericEdit({.least = 0, .greatest = 100, .value = 20, .unit = u"%"_s});
        edit->setAccessibleName(names[part]);
        tolerances->addSpacing(part ? 8 : 0);
        tolerances->addWidget(new QLabel(names[part]));
        tolerances->addWidget(edit);
    }
    tolerances->addStretch();

    auto* const rows = new QVBoxLayout;
    rows->setSpacing(Look::RowGap);
    rows->addWidget(Heading(Str(288015, "Shift similar colours")));
    rows->addLayout(colors);
    rows->addLayout(tolerances);
    return rows;
}

void CMirellThemeEditor::Show(const Row& row)
{
    const QColor color = row.chosen.isValid() ? row.chosen : row.element->GetColor(row.key);
    row.item->setText(1, color.name().toUpper());
    row.item->setIcon(1, Swatch(color));
    QFont font = m_tree->font(); // what was chosen stands out
    font.setWeight(row.chosen.isValid() ? QFont::DemiBold : QFont::Normal);
    row.item->setFont(0, font);
    row.item->setFont(1, font);
}

CMirellThemeEditor::Row* CMirellThemeEditor::Selected()
{
    const auto found = std::ranges::find(m_rows, m_tree->currentItem(), &Row::item);
    return found == m_rows.end() ? nullptr : &*found;
}

void CMirellThemeEditor::Choose(Row& row, const QColor& color)
{
    if (row.chosen == color)
        return;
    row.chosen = color;
    m_isUpToDate = false;
    Show(row);
}

void CMirellThemeEditor::OnSelected()
{
    const Row* const row = Selected();
    m_color->setEnabled(row);
    m_automatic->setEnabled(row);
    if (!row)
        return;
    const QColor color(row->item->text(1));
    m_color->SetColor(color);
    m_base->SetColor(color);
}

void CMirellThemeEditor::ToggleAll()
{
    s_isExpanded ? m_tree->collapseAll() : m_tree->expandAll();
    s_isExpanded = !s_isExpanded;
    m_expand->setText(s_isExpanded ? Str(288012, "Collapse &all") : Str(288011, "Expand &all"));
}

void CMirellThemeEditor::Reset()
{
    for (Row& row : m_rows)
        Choose(row, row.before);
    OnSelected();
}

std::optional<QColor> CMirellThemeEditor::Shift(
    const QColor& color, const QColor& base, const QColor& target, const Tolerance& tolerance)
{
    const auto parts = [](const QColor& of) { // a grey has the hue 0
        return std::array<double, 3>{std::max(0.f, of.hslHueF()), of.hslSaturationF(), of.lightnessF()};
    };
    const auto own = parts(color), from = parts(base), to = parts(target);
    std::array<double, 3> shifted{};
    for (size_t part = 0; part < own.size(); ++part) {
        if (std::abs(from[part] - own[part]) >= tolerance[part])
            return {};
        shifted[part] = own[part] + to[part] - from[part];
    }
    return QColor::fromHslF(static_cast<float>(shifted[0] - std::floor(shifted[0])),
        static_cast<float>(std::clamp(shifted[1], 0., 1.)), static_cast<float>(std::clamp(shifted[2], 0., 1.)));
}

// Colours that follow a token go with it.
void CMirellThemeEditor::ShiftSimilar()
{
    Tolerance tolerance;
    std::ranges::transform(m_tolerance, tolerance.begin(), [](const auto* edit) { return edit->GetValue() / 100; });
    for (Row& row : m_rows)
        if (row.chosen.isValid() || !row.theme->IsDerived(*row.element, row.key))
            if (const auto color
                = Shift(QColor(row.item->text(1)), m_base->GetColor(), m_target->GetColor(), tolerance))
                Choose(row, *color);
    OnSelected();
}

void CMirellThemeEditor::UpdateThemes()
{
    for (const Row& row : m_rows)
        if (row.chosen.isValid())
            row.element->SetColor(row.key, orv::ToColorRef(row.chosen));
        else
            row.element->ResetColor(row.key);
    auto& themes = CMirellThemeManager::Get();
    themes.ForEachTheme([](const std::string&, const auto& theme) { theme->Refresh(); });
    themes.OnColorsChanged();
    ApplyThemeChangeToAllWindows();
    for (const Row& row : m_rows) // others follow a token
        Show(row);
    OnSelected();
    m_isUpToDate = true;
}

bool CMirellThemeEditor::Save()
{
    if (!m_isUpToDate)
        UpdateThemes();
    if (std::ranges::all_of(m_rows, [](const Row& row) { return row.chosen == row.before; }))
        return true;
    const auto saved = SaveThemes();
    if (!saved)
        MirellMessageBox(this,
            Str(288022, "The colours couldn't be saved in “%1”:")
                .arg(orv::ToDisplayName(GetThemesFolder()), QString::fromStdString(saved.error().message)));
    return bool(saved);
}

void CMirellThemeEditor::done(int result)
{
    if (result == Accepted && !Save())
        return;
    if (result != Accepted) {
        const bool hasNews = std::ranges::any_of(m_rows, [](const Row& row) {
            return row.element->IsColorSet(row.key) != row.before.isValid()
                || (row.before.isValid() && row.element->GetColor(row.key) != row.before);
        });
        Reset();
        if (hasNews)
            UpdateThemes();
    }
    CMirellDialog::done(result);
}
