#include "Common/ZozuDez/Develop/CDevelopGroup.h"

#include "Common/ThemeLib/Controls/CMirellSpinControlAndSlider.h"
#include "Common/ThemeLib/Look.h"
#include "Common/ThemeLib/TextSize.h"
#include "Common/ThemeLib/Widgets.h"
#include "Common/ZozuDez/Develop/DevelopScope.h"
#include "Common/ZozuDez/View/Pickers/CDragTool.h"

#include <QAbstractSpinBox>
#include <QCheckBox>
#include <QComboBox>
#include <QHBoxLayout>
#include <QKeyEvent>
#include <QLabel>
#include <QLineEdit>
#include <QListView>
#include <QPushButton>
#include <QToolButton>

using namespace Qt::StringLiterals;

namespace orv {

CDevelopGroup::CDevelopGroup(const DevelopGroupInfo& info, CDevelopPreview& preview)
    : CPropsGroup(Str(info.title), Style::Panel)
    , m_info(info)
    , m_preview(preview)
    , m_pPart(Body())
{
    setSizePolicy(QSizePolicy::Preferred, QSizePolicy::Fixed); // the column scrolls; curves and wheels keep their size
    if (info.state) {
        const DevelopScope scope{GetTitle(), info.presets, info.groups, info.hasRawDefault};
        m_pReset = AddTool(u"arrow-return-left"_s, Str(27983, "Reset %1").arg(GetTitle()));
        connect(m_pReset, &QToolButton::clicked, this, [this, scope] { ResetScope(Session(), scope); });
        QToolButton* more = AddTool(u"three-dots"_s, Str(150154, "More for %1").arg(GetTitle()));
        connect(more, &QToolButton::clicked, this, [this, scope, more] { ShowScopeMenu(m_preview, scope, more); });
        m_pSwitch = AddSwitch(Str(150155, "Use %1").arg(GetTitle()));
        connect(m_pSwitch, &QToolButton::clicked, this, [this](bool isOn) {
            CDevelopParams params = Params();
            m_info.state(params).Active = isOn;
            if (auto& camera = params.BrightnessContrastCurves; // the same group's other curves, if there are any
                m_info.groups.Has(DevelopGroup::BrightnessContrastCurves))
                camera.Active = isOn && !camera.Curves.front().Nodes.empty();
            Session().Preview(std::move(params));
            Commit(isOn ? Str(26406, "Switch on") : Str(26407, "Switch off"));
        });
    }
    RememberOpen(u"Develop"_s, info.startsOpen);
    connect(&Session(), &CDevelopSession::Opened, this, [this] { m_isFetched = false; });
    connect(this, &CPropsGroup::OpenChanged, this, &CDevelopGroup::OnChanged);
    connect(&Session(), &CDevelopSession::Changed, this, &CDevelopGroup::OnChanged);
    connect(&Session(), &CDevelopSession::Settled, this, &CDevelopGroup::ShowState);
    OnChanged();
    ShowState();
}

void CDevelopGroup::Unfold(bool open)
{
    if (open == IsOpen())
        return;
    SetOpen(open);
    Q_EMIT OpenChanged(open);
}

void CDevelopGroup::Switch()
{
    if (m_pSwitch)
        m_pSwitch->click();
}

void CDevelopGroup::Fetch(bool isWanted)
{
    SetOpen(m_isFetched = isWanted);
    OnChanged();
    if (isWanted && m_pFirstTool && !m_pFirstTool->isChecked())
        m_pFirstTool->click();
}

void CDevelopGroup::OnChanged()
{
    const bool isListed = m_isFetched || !m_info.isListed || m_info.isListed(Session());
    if (parentWidget() || !isListed)
        setVisible(isListed);
    if (isListed && IsOpen()) {
        if (!std::exchange(m_isFilled, true))
            m_info.fill(*this);
        Refresh();
    } else if (isAncestorOf(m_preview.GetToolButton())) {
        m_preview.EndTool();
    }
}

void CDevelopGroup::Refresh()
{
    for (const auto& show : m_shows)
        show(Params());
}

// One that nobody has touched looks ready.
void CDevelopGroup::ShowState()
{
    if (!m_info.state)
        return;
    const auto [isOn, startsOn, isChanged] = GetGroupState(m_info, Session());
    SetChanged(isChanged);
    m_pReset->setEnabled(isChanged);
    m_pSwitch->setEnabled(isChanged || startsOn);
    m_pSwitch->setChecked(isOn || !isChanged);
}

// ---- Changes

void CDevelopGroup::Change(const Edit& edit)
{
    CDevelopParams params = Params();
    if (m_info.state)
        m_info.state(params).Active = true;
    edit(params);
    Session().Preview(std::move(params));
}

void CDevelopGroup::Commit(const QString& what, CDevelopSession::Merge merge)
{
    Session().Commit(what.isEmpty() ? GetTitle() : GetTitle() + u" — "_s + what, merge);
}

void CDevelopGroup::Change(const Edit& edit, const QString& what)
{
    Change(edit);
    Commit(what);
}

// ---- Building

void CDevelopGroup::Show(std::function<void(const CDevelopParams&)> show)
{
    m_shows.push_back(std::move(show));
}

void CDevelopGroup::ShowIf(QWidget* widget, DevelopCondition condition)
{
    Show([=, this](const CDevelopParams& params) {
        const bool isShown = condition(params);
        widget->setVisible(isShown);
        if (!isShown && widget->isAncestorOf(m_preview.GetToolButton()))
            m_preview.EndTool();
    });
}

void CDevelopGroup::EnableIf(QWidget* widget, DevelopCondition condition)
{
    Show([=](const CDevelopParams& params) { widget->setEnabled(condition(params)); });
}

void CDevelopGroup::BeginPart(DevelopCondition condition)
{
    m_pPart = Body();
    if (!condition)
        return;
    auto* part = new QWidget;
    Add(part);
    ShowIf(part, std::move(condition));
    m_pPart = new QVBoxLayout(part);
    m_pPart->setContentsMargins(0, 0, 0, 0);
    m_pPart->setSpacing(0);
}

void CDevelopGroup::Add(QWidget* widget)
{
    for (QWidget* child : widget->findChildren<QWidget*>()) // curves and wheels need all their keys
        if (qobject_cast<CValueControl*>(child) || qobject_cast<QLineEdit*>(child)
            || qobject_cast<QAbstractSpinBox*>(child) || qobject_cast<QComboBox*>(child))
            child->installEventFilter(this);
    m_pPart->addWidget(widget);
}

QWidget* CDevelopGroup::AddRow(const QString& caption, std::initializer_list<QWidget*> widgets)
{
    auto* row = new QWidget;
    auto* line = new QHBoxLayout(row);
    line->setContentsMargins(0, Look::Step, 0, Look::Step);
    line->setSpacing(Look::Step);
    if (!caption.isEmpty()) {
        auto* label = new QLabel(caption);
        FixTextWidth(label, CMirellSpinControlAndSlider::CaptionWidth);
        line->addWidget(label);
    }
    const bool hasGap = std::ranges::count(widgets, nullptr) > 0;
    const auto isLikeFirst
        = [first = *widgets.begin()](const QWidget* widget) { return widget->metaObject() == first->metaObject(); };
    for (QWidget* widget : widgets)
        widget ? line->addWidget(widget, !hasGap && isLikeFirst(widget)) : line->addStretch(1);
    Add(row);
    return row;
}

CMirellSpinControlAndSlider* CDevelopGroup::MakeSlider(const DevelopSlider& slider, bool isUpright)
{
    using Row = CMirellSpinControlAndSlider;
    auto* row
        = new Row(slider.caption, {.least = slider.least, .greatest = slider.greatest, .decimals = slider.decimals},
            isUpright ? Row::Style::Upright : Row::Style::Row);
    row->Slider()->SetTrackGradient(slider.track);
    const auto change = [this, set = slider.number.set](
                            double value) { Change([&](CDevelopParams& params) { set(params, value); }); };
    connect(row, &Row::ValueChanging, this, change);
    connect(row, &Row::ValueChanged, this,
        [=, this, name = slider.stepName.isEmpty() ? slider.caption : slider.stepName](double value) {
            change(value);
            Commit(name, CDevelopSession::Merge::WithSameName);
        });
    if (slider.withAlt != DevelopRenderSettings::DetailView::Picture)
        connect(row->Slider(), &CValueControl::AltChanged, this, [this, view = slider.withAlt](bool isDown) {
            m_preview.Show(&CDevelopPreview::Viewing::detail, isDown ? view : DevelopRenderSettings::DetailView());
        });
    Show([this, row, get = slider.number.get](const CDevelopParams& params) {
        // What is being dragged or typed is left alone.
        const double half = row->Slider()->Step() / 2, standard = get(Session().GetDefaults());
        if (std::abs(standard - row->Slider()->Standard()) >= half)
            row->Slider()->SetStandard(standard);
        if (Session().IsSettled() || std::abs(get(params) - row->GetValue()) >= half)
            row->SetValue(get(params));
    });
    if (slider.isEnabled)
        EnableIf(row, slider.isEnabled);
    return row;
}

// Page Up and Page Down go to other pictures, also from what was used last.
bool CDevelopGroup::eventFilter(QObject* watched, QEvent* event)
{
    if (event->type() != QEvent::KeyPress || !event->spontaneous())
        return false;
    const int key = static_cast<QKeyEvent*>(event)->key();
    if (key == Qt::Key_Escape && qobject_cast<QAbstractSpinBox*>(watched))
        if (auto* const typed = watched->findChild<QLineEdit*>(); typed && typed->isModified()) {
            typed->setModified(false); // takes a size back that would count when the keyboard leaves
            Refresh();
        }
    const bool isPage = key == Qt::Key_PageUp || key == Qt::Key_PageDown;
    if (isPage)
        event->ignore(); // so that it goes on to the window
    return isPage;
}

CMirellSpinControlAndSlider* CDevelopGroup::AddSlider(const DevelopSlider& slider)
{
    CMirellSpinControlAndSlider* row = MakeSlider(slider);
    Add(row);
    return row;
}

void CDevelopGroup::AddSliders(std::initializer_list<DevelopSlider> sliders)
{
    for (const DevelopSlider& slider : sliders)
        AddSlider(slider);
}

QComboBox* CDevelopGroup::Bind(QComboBox* choice, const QString& name, const DevelopNumber& index)
{
    choice->setAccessibleName(name);
    connect(choice, &QComboBox::activated, this,
        [=, this](int chosen) { Change([&](CDevelopParams& params) { index.set(params, chosen); }, name); });
    Show([=](const CDevelopParams& params) { choice->setCurrentIndex(int(index.get(params))); });
    return choice;
}

QWidget* CDevelopGroup::MakeCheck(const QString& text, const DevelopNumber& flag)
{
    auto* check = new QCheckBox(text);
    connect(check, &QCheckBox::clicked, this,
        [=, this](bool isOn) { Change([&](CDevelopParams& params) { flag.set(params, isOn); }, text); });
    Show([=](const CDevelopParams& params) { check->setChecked(flag.get(params) != 0); });
    return check;
}

QWidget* CDevelopGroup::MakeButton(const QString& text, std::function<void()> clicked)
{
    QPushButton* button = PushButton(text);
    connect(button, &QPushButton::clicked, this, std::move(clicked));
    return button;
}

QToolButton* CDevelopGroup::MakeToolButton(const QString& icon, const QString& tip, ToolMaker make, const QString& text)
{
    QToolButton* button = text.isEmpty() ? IconButton(icon, tip) : TextButton(icon, text);
    button->setToolTip(tip);
    button->setCheckable(true);
    if (!m_pFirstTool)
        connect(m_pFirstTool = button, &QToolButton::toggled, this, &CDevelopGroup::ToolToggled);
    connect(button, &QToolButton::clicked, this, [=, this](bool isDown) {
        m_preview.EndTool();
        if (!isDown)
            return;
        m_preview.StartTool(make(), button);
        Refresh();
    });
    return button;
}

QToolButton* CDevelopGroup::MakeDragButton(const QString& tip, std::function<void(const DragToolEvent&)> heard)
{
    const auto leave = [heard] { heard({.currentRelative = {-1, -1}}); };
    QToolButton* button = MakeToolButton(u"bullseye"_s, tip, [=, this] {
        auto tool = std::make_unique<CDragTool>();
        connect(tool.get(), &CDragTool::Reported, this, heard);
        connect(tool.get(), &CDragTool::PointerLeft, this, leave);
        return tool;
    });
    connect(button, &QToolButton::toggled, this, leave); // else what it pointed at would stay marked
    return button;
}

QComboBox* MakeChoice(const QStringList& items)
{
    auto* choice = new QComboBox;
    choice->addItems(items);
    choice->setMaxVisibleItems(30); // nobody looks for more below the last one
    choice->setSizeAdjustPolicy(QComboBox::AdjustToMinimumContentsLengthWithIcon); // long names don't widen the pane
    return choice;
}

void OfferItem(QComboBox& choice, int index, bool isOffered)
{
    constexpr int FlagsRole = Qt::UserRole - 1;
    static_cast<QListView*>(choice.view())->setRowHidden(index, !isOffered);
    choice.setItemData(index, isOffered ? QVariant() : 0, FlagsRole);
}

} // namespace orv
