#include "Products/Mirell/BatchTools/Exposure/CFilterDialog.h"

#include "Common/PImage/CDIB.h"
#include "Common/PImage/CDIBFactory.h"
#include "Common/PImage/Convert.h"
#include "Common/PImage/Scaling.h"
#include "Common/RImage/View/ImageView.h"
#include "Common/ThemeLib/Look.h"
#include "Common/ThemeLib/TextSize.h"
#include "Common/ThemeLib/Widgets.h"
#include "Common/UIControls/Presets/CPresetControl.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Common/ZozuDez/Filters/CFilterPresets.h"
#include "Common/ZozuDez/Filters/CSliderTabFilterPage.h"
#include "Common/ZozuDez/Filters/CTabFilterSheet.h"
#include "Common/ZozuDez/View/CEditDIBView.h"
#include "Common/ZozuDez/View/Pickers/CColorSelectTool.h"
#include "Common/ZozuDez/View/Pickers/CDragTool.h"
#include "Products/Mirell/BatchTools/Tools.h"

#include <QCheckBox>
#include <QEvent>
#include <QHBoxLayout>
#include <QPushButton>
#include <QScreen>
#include <QScrollArea>

using orv::Str;

namespace {

constexpr int PreviewSize = 420, PageWidth = 400;
constexpr int RoomForTheRest = 270; // of a screen's height, when that is small
constexpr int PreviewDelayMs = 10;  // a burst of changes is one

} // namespace

CFilterDialog::CFilterDialog(
    QWidget* owner, const QString& title, std::string_view sheet, BatchSaving& saving, const CDirRefTable& pictures)
    : CMirellDialog(owner, title, 1240)
    , m_pictures(pictures)
    , m_choices(size_t(pictures.GetCount()))
    , m_presetPlace(new QVBoxLayout)
    , m_stepper(new CPictureStepper(pictures, PreviewSize))
    , m_before(new orv::CEditDIBView)
    , m_after(new orv::CEditDIBView)
    , m_forAll(new QCheckBox(Str(260083, "The same for all pictures")))
    , m_skips(new QCheckBox(Str(260112, "Leave this picture out")))
    , m_picture(orv::CDIBFactory::GetInstance()->GetDIB(8, 8, 24)) // until the first one is there
{
    m_soon.setSingleShot(true);
    m_soon.setInterval(PreviewDelayMs);
    connect(&m_soon, &QTimer::timeout, this, &CFilterDialog::RenderPreview);
    m_forAll->setVisible(pictures.GetCount() > 1);
    m_forAll->setChecked(pictures.GetCount() > 1);
    m_skips->setVisible(pictures.GetCount() > 1);
    m_skips->setEnabled(!m_forAll->isChecked());

    auto* views = new QHBoxLayout;
    for (const auto& [view, name] :
        {std::pair(m_before, Str(260110, "Before")), std::pair(m_after, Str(260111, "After"))}) {
        view->setAccessibleName(name);
        view->setMinimumSize(200, std::min(PreviewSize, screen()->availableSize().height() - RoomForTheRest));
        view->SetZoomMode(orv::ZoomMode::FitWindow);
        view->installEventFilter(this);
        auto* column = new QVBoxLayout;
        column->addWidget(Note(name));
        column->addWidget(view, 1);
        views->addLayout(column, 1);
    }
    auto* checks = new QHBoxLayout; // below the stepper: beside it they would be wider than a screen at 200 %
    checks->addWidget(m_skips);
    checks->addSpacing(Look::GroupGap);
    checks->addWidget(m_forAll);
    checks->addStretch();
    auto* shown = new QVBoxLayout;
    shown->addLayout(views, 1);
    shown->addWidget(m_stepper);
    shown->addLayout(checks);
    auto* values = new QVBoxLayout;
    values->addLayout(m_presetPlace);
    values->addWidget(MakePages(sheet), 1);
    auto* columns = new QHBoxLayout;
    columns->setSpacing(Look::DialogMargin);
    columns->addLayout(values);
    columns->addLayout(shown, 1);
    Body()->addLayout(columns, 1);

    QPushButton* options = PushButton(Str(25831, "Options…"));
    QPushButton* cancel = PushButton(Str(17421, "Cancel"));
    QPushButton* apply = PushButton(Str(4083, "Apply"), ButtonKind::Default);
    SetButtons({MakeHelpButton(Topic::BatchExposure), options, nullptr, cancel, apply});
    connect(options, &QPushButton::clicked, this, [this, &saving] { ShowSavingOptions(this, saving); });
    connect(cancel, &QPushButton::clicked, this, &QDialog::reject);
    connect(apply, &QPushButton::clicked, this, &QDialog::accept);

    connect(m_forAll, &QCheckBox::toggled, this, [this](bool isOn) { m_skips->setEnabled(!isOn); });
    connect(m_stepper, &CPictureStepper::Leaving, this, &CFilterDialog::KeepChoice);
    connect(m_stepper, &CPictureStepper::Arrived, this, &CFilterDialog::ShowChoice);
    connect(m_stepper, &CPictureStepper::Loaded, this, &CFilterDialog::ShowPicture);
    m_stepper->GoTo(0);
}

CFilterDialog::~CFilterDialog()
{
    m_port.Close();
    m_threads.QuitAll(true);
    m_sheet->Close(); // its pages ask the host until they are gone
    delete m_sheet;
}

QWidget* CFilterDialog::MakePages(std::string_view sheet)
{
    m_sheet = new orv::CTabFilterSheet(*this);
    for (const orv::FilterDescription& page : orv::GetFilterDescriptions())
        if (page.sheet == sheet && page.info.isOffered && !page.info.traits.paintsInView)
            m_sheet->AddPage(new orv::CSliderTabFilterPage(*m_sheet, page));
    connect(m_sheet, &orv::CTabFilterSheet::PageShown, this, &CFilterDialog::OnPageShown);
    connect(m_sheet, &orv::CTabFilterSheet::ValuesChanged, this, [this] {
        if (m_presets)
            m_presets->RefreshModifiedMark();
    });
    m_sheet->ShowPage(0);

    auto* top = new QWidget;
    auto* column = new QVBoxLayout(top);
    column->setContentsMargins({});
    column->addWidget(m_sheet);
    column->addStretch(1);
    auto* scroll = new QScrollArea;
    scroll->setWidget(top);
    scroll->setWidgetResizable(true);
    scroll->setFrameShape(QFrame::NoFrame);
    scroll->setFocusPolicy(Qt::NoFocus);
    scroll->setHorizontalScrollBarPolicy(Qt::ScrollBarAlwaysOff);
    FixTextWidth(scroll, PageWidth);
    return scroll;
}

orv::CSliderTabFilterPage& CFilterDialog::Page() const
{
    return static_cast<orv::CSliderTabFilterPage&>(m_sheet->GetCurrentPage());
}

void CFilterDialog::OnPageShown()
{
    delete m_presets;
    m_presets = new CPresetControl(std::make_unique<orv::CFilterPresets>(Page()),
        {[this] { return m_sheet->GetSettingsText(); },
            [this](const QString& text) { return m_sheet->LoadSettings(text); }});
    m_presetPlace->addWidget(m_presets);
}

orv::CDIBPtr CFilterDialog::GetSourceThumbnail(int longerSide) const
{
    const QSize size = m_picture->GetSize();
    return std::max(size.width(), size.height()) <= longerSide
        ? m_picture
        : orv::IP_Resample(m_picture, size.scaled(longerSide, longerSide, Qt::KeepAspectRatio).expandedTo({1, 1}));
}

void CFilterDialog::KeepChoice()
{
    m_choices[size_t(m_stepper->GetIndex())] = {&Page().Description(), Page().Values(), m_skips->isChecked()};
}

// A picture that wasn't looked at yet gets what is set: that of the one before it.
void CFilterDialog::ShowChoice()
{
    const FilterChoice& choice = m_choices[size_t(m_stepper->GetIndex())];
    m_skips->setChecked(choice.isSkipped);
    if (!choice.page || m_forAll->isChecked())
        return;
    for (int page = 0; page < m_sheet->GetPageCount() && &Page().Description() != choice.page; ++page)
        m_sheet->ShowPage(page);
    Page().Change(choice.values);
}

void CFilterDialog::ShowPicture(const orv::CDIBPtr& picture)
{
    m_before->SetImage(picture);
    if (picture.IsEmpty()) {
        m_after->SetImage(picture);
        return;
    }
    m_picture = picture;
    m_histogram = orv::ImageHistogram(picture);
    m_sheet->OnPictureChanged();
    RenderPreview();
}

orv::IEditTool* CFilterDialog::CreateTool(orv::ToolFamily /*family*/, int kind)
{
    for (orv::CEditDIBView* view : {m_before, m_after})
        view->SetTool(nullptr);
    m_pTool.reset();
    if (kind == orv::ColorSelectTool)
        m_pTool = std::make_unique<orv::CColorSelectTool>();
    else if (kind == orv::DragTool)
        m_pTool = std::make_unique<orv::CDragTool>();
    (m_before->underMouse() ? m_before : m_after)->SetTool(m_pTool.get());
    return m_pTool.get();
}

orv::IEditTool* CFilterDialog::GetTool(orv::ToolFamily family) const
{
    return family == orv::ToolFamily::View ? m_pTool.get() : nullptr;
}

bool CFilterDialog::eventFilter(QObject* watched, QEvent* event)
{
    if (event->type() == QEvent::Enter && m_pTool) {
        (watched == m_before ? m_after : m_before)->SetTool(nullptr);
        (watched == m_before ? m_before : m_after)->SetTool(m_pTool.get());
    }
    // The two always show the whole picture.
    return event->type() == QEvent::Wheel || CMirellDialog::eventFilter(watched, event);
}

void CFilterDialog::UpdatePreview()
{
    m_soon.start();
}

void CFilterDialog::RenderPreview()
{
    m_threads.QuitAll(false);
    m_threads.Start(
        QStringLiteral("CFilterDialog Render Preview"),
        [this, port = m_port, picture = m_picture, page = &Page().Description(), values = Page().Values(),
            round = ++m_round](auto& quit) {
            const orv::CDIBPtr changed
                = page->Apply(values, picture, [&](int, int) { return !quit.IsQuitRequested(); });
            port.Post([this, changed, round] {
                if (round == m_round && !changed.IsEmpty())
                    m_after->SetImage(changed);
            });
        },
        orv::ThreadPriority::BelowNormal);
}

void CFilterDialog::accept()
{
    KeepChoice();
    m_presets->StoreLastUsed();
    CMirellDialog::accept();
}

std::vector<FilterChoice> CFilterDialog::GetChoices() const
{
    const FilterChoice& last = m_choices[size_t(m_stepper->GetIndex())];
    if (m_forAll->isChecked())
        return std::vector(m_choices.size(), FilterChoice{last.page, last.values});
    std::vector<FilterChoice> choices = m_choices;
    const FilterChoice* before = &*std::ranges::find_if(choices, [](const FilterChoice& each) { return each.page; });
    for (FilterChoice& choice : choices) {
        if (!choice.page)
            choice = {before->page, before->values};
        before = &choice;
    }
    return choices;
}
