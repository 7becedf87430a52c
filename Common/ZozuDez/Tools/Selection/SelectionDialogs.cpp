#include "Common/ZozuDez/Tools/Selection/SelectionDialogs.h"

#include "Common/PImage/Convert.h"
#include "Common/ThemeLib/CMirellVisualStyle.h"
#include "Common/ThemeLib/Controls/CMirellColorButton.h"
#include "Common/ThemeLib/Controls/CMirellSpinControlAndSlider.h"
#include "Common/ThemeLib/Widgets.h"
#include "Common/Utils/ResourceLibrary.h"

#include <QButtonGroup>
#include <QComboBox>
#include <QLabel>
#include <QListWidget>
#include <QRadioButton>
#include <QVBoxLayout>

namespace orv {

namespace {

QListWidget* AddNameList(CMirellDialog& dialog, const QStringList& names)
{
    auto* list = new QListWidget;
    list->setAccessibleName(Str(26428, "Saved selections"));
    list->setProperty(StyleMark::Framed, true);
    list->addItems(names);
    list->setCurrentRow(0);
    dialog.Body()->addWidget(list, 1);
    dialog.Body()->addWidget(Note(names.isEmpty() ? Str(142078, "No selection is saved for pictures of this size.")
                                                  : Str(142079, "These are saved for pictures of this size.")));
    return list;
}

QButtonGroup* AddChoices(CFormPage& form, const QString& label, const QStringList& choices, int chosen)
{
    auto* group = new QButtonGroup(&form);
    for (int i = 0; i < choices.size(); ++i) {
        auto* button = new QRadioButton(choices[i]);
        button->setChecked(i == chosen);
        group->addButton(button, i);
        form.AddRow(i == 0 ? label : QString(), button);
        button->setAccessibleName(choices[i]);
    }
    return group;
}

} // namespace

CLoadSelectionDlg::CLoadSelectionDlg(QWidget* owner, const QStringList& names)
    : CMirellDialog(owner, Str(26426, "Load selection"), 380)
    , m_pList(AddNameList(*this, names))
{
    SetAction(Str(142080, "Load"))->setEnabled(!names.isEmpty());
    connect(m_pList, &QListWidget::doubleClicked, this, &QDialog::accept);
}

QString CLoadSelectionDlg::GetName() const
{
    return m_pList->currentItem() ? m_pList->currentItem()->text() : QString();
}

CManageSelectionsDlg::CManageSelectionsDlg(QWidget* owner, const QStringList& names)
    : CMirellDialog(owner, Str(26428, "Saved selections"), 380)
{
    QListWidget* list = AddNameList(*this, names);
    QPushButton* remove = PushButton(Str(142081, "Delete"));
    remove->setEnabled(!names.isEmpty());
    Body()->addWidget(remove, 0, Qt::AlignLeft);
    QPushButton* action = SetAction(Str(142082, "Save"));
    action->setEnabled(false);
    connect(remove, &QPushButton::clicked, this, [=, this] {
        if (const std::unique_ptr<QListWidgetItem> item{list->takeItem(list->currentRow())})
            m_removed << item->text();
        action->setEnabled(!m_removed.isEmpty());
        remove->setEnabled(list->count() > 0);
    });
}

CDIBPtr MakeChannelMask(const CDIBPtr& image, ChannelMode channel, const Progress& progress)
{
    CChannelMapParams params;
    params.m_channel = channel;
    params.m_progress = progress;
    const CDIBPtr map = CChannelMap().Apply(image, params);
    return map ? IP_ConvertPixelFormat(map, map->Is16BitPerChannel() ? FormatGray16 : FormatGray8) : map;
}

CChannelSelectionDlg::CChannelSelectionDlg(QWidget* owner, const CDIBPtr& preview)
    : CMirellDialog(owner, Str(142083, "Select by channel"), 460)
    , m_pChannel(new QComboBox)
{
    using enum ChannelMode;
    const std::pair<ChannelMode, QString> channels[] = {{Red, Str(142084, "Red")}, {Green, Str(142085, "Green")},
        {Blue, Str(142086, "Blue")}, {Hue, Str(142087, "Hue")}, {Saturation, Str(142088, "Saturation")},
        {Lightness, Str(142089, "Lightness")}, {Cyan, Str(142090, "Cyan")}, {Magenta, Str(142091, "Magenta")},
        {Yellow, Str(142092, "Yellow")}, {Black, Str(142093, "Black")}, {LabLightness, Str(142094, "Lab: lightness")},
        {LabA, Str(142095, "Lab: green to red")}, {LabB, Str(142096, "Lab: blue to yellow")},
        {Edges, Str(142097, "Edges")}};
    for (const auto& [channel, name] : channels)
        m_pChannel->addItem(name, int(channel));

    auto* view = new CLayerView;
    view->setFixedHeight(280);
    view->SetFitMargin(0);
    const auto show = [=, this] { view->SetImage(MakeChannelMask(preview, GetChannel())); };
    connect(m_pChannel, &QComboBox::currentIndexChanged, this, show);
    show();

    auto* form = new CFormPage(100);
    form->AddRow(Str(142098, "Channel"), m_pChannel);
    m_pTarget = AddChoices(*form, Str(142099, "Make it"),
        {Str(142100, "The selection"), Str(142101, "The layer's mask"), Str(142102, "An entry in the basket")}, 0);
    Body()->addWidget(view);
    Body()->addWidget(Note(Str(142103, "The brighter, the more it is selected.")));
    Body()->addWidget(form);
    SetAction(Str(142104, "Select"));
}

ChannelMode CChannelSelectionDlg::GetChannel() const
{
    return ChannelMode(m_pChannel->currentData().toInt());
}

CChannelSelectionDlg::Target CChannelSelectionDlg::GetTarget() const
{
    return Target(m_pTarget->checkedId());
}

CSelectionPopupDlg::CSelectionPopupDlg(QWidget* owner, CEditDIBView& view, MaskOverlayKind kind)
    : CMirellDialog(owner,
        kind == MaskOverlayKind::Selection ? Str(142105, "How the selection is shown")
                                           : Str(142106, "How masks are shown"),
        380)
{
    const MaskOverlayStyle before = view.GetOverlayStyle(kind);
    const bool isSelection = kind == MaskOverlayKind::Selection;
    auto* form = new CFormPage(100);
    QButtonGroup* mode = AddChoices(*form, Str(142107, "Show"),
        {Str(142108, "An outline"),
            isSelection ? Str(142109, "Colour on what is selected") : Str(142110, "Colour on what is seen"),
            isSelection ? Str(142111, "Colour on all else") : Str(142112, "Colour on what is hidden")},
        int(before.mode));
    auto* colour = new CMirellColorButton(Str(26136, "Colour"), QColor::fromRgb(before.colour.rgb()));
    auto* opacity
        = new CMirellSpinControlAndSlider(Str(142113, "Opacity"), {.standard = 75, .unit = QStringLiteral("%")});
    opacity->SetCaptionWidth(0);
    opacity->SetValue(qRound(before.colour.alphaF() * 100));
    form->AddRow(Str(26136, "Colour"), colour, 80);
    form->AddRow(Str(142113, "Opacity"), opacity);
    Body()->addWidget(form);
    SetAction(Str(142114, "Keep"));

    const auto show = [=, &view] {
        MaskOverlayStyle style{OverlayMode(mode->checkedId()), colour->GetColor()};
        style.colour.setAlphaF(float(opacity->GetValue() / 100));
        view.SetOverlayStyle(kind, style);
        colour->setEnabled(style.mode != OverlayMode::Outline);
        opacity->setEnabled(style.mode != OverlayMode::Outline);
    };
    connect(mode, &QButtonGroup::idToggled, &view, [show](int, bool isChosen) { isChosen ? show() : void(); });
    connect(colour, &CMirellColorButton::ColorChanged, &view, show);
    connect(opacity, &CMirellSpinControlAndSlider::ValueChanging, &view, show);
    connect(opacity, &CMirellSpinControlAndSlider::ValueChanged, &view, show);
    connect(this, &QDialog::rejected, &view, [=, &view] { view.SetOverlayStyle(kind, before); });
    show();
}

} // namespace orv
