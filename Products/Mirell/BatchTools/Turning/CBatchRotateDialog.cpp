#include "Products/Mirell/BatchTools/Turning/CBatchRotateDialog.h"

#include "Common/ThemeLib/Controls/CMirellMarqueeProgressDialog.h"
#include "Common/ThemeLib/Look.h"
#include "Common/ThemeLib/Theme.h"
#include "Common/ThemeLib/Widgets.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/Batch/BatchLauncher.h"
#include "Products/Mirell/BatchTools/Tools.h"
#include "Products/Mirell/BatchTools/Turning/CTurnRun.h"
#include "Products/Mirell/Chrome/CModeFrameWnd.h"
#include "Products/Mirell/FileOperations/Unfinished/CUnfinishedWork.h"
#include "Products/Mirell/Shell/IBrowser.h"
#include "Products/Mirell/Shell/Services.h"

#include <QButtonGroup>
#include <QCheckBox>
#include <QHBoxLayout>
#include <QPushButton>
#include <QRadioButton>
#include <QSignalBlocker>

using orv::Str;
using orv::TextId;

namespace {

constexpr int PreviewSize = 480;

} // namespace

CBatchRotateDialog::CBatchRotateDialog(QWidget* owner, CBatchRotate& turning, const CDirRefTable& pictures)
    : CMirellDialog(owner, Str(4181, "Rotate and flip"), 880)
    , m_turning(turning)
    , m_ownOfFirst(turning.files.front())
    , m_stepper(new CPictureStepper(pictures, PreviewSize))
    , m_preview(new CPicturePreview(Str(260082, "Preview")))
    , m_operations(new QButtonGroup(this))
    , m_forAll(new QCheckBox(Str(260083, "The same for all pictures")))
    , m_allPages(new QCheckBox(Str(260084, "All pages of the file")))
{
    auto* shown = new QVBoxLayout;
    shown->addWidget(m_preview, 1);
    shown->addWidget(m_stepper);
    m_preview->setMinimumSize(PreviewSize, PreviewSize * 3 / 4);
    auto* columns = new QHBoxLayout;
    columns->setSpacing(Look::DialogMargin);
    columns->addLayout(MakeChoices());
    columns->addLayout(shown, 1);
    Body()->addLayout(columns, 1);

    QPushButton* options = PushButton(Str(25831, "Options…"));
    QPushButton* cancel = PushButton(Str(17421, "Cancel"));
    m_start = PushButton(Str(4200, "Apply"), ButtonKind::Default);
    SetButtons({MakeHelpButton(Topic::BatchTurning), options, nullptr, cancel, m_start});
    connect(options, &QPushButton::clicked, this, &CBatchRotateDialog::ShowOptions);
    connect(cancel, &QPushButton::clicked, this, &QDialog::reject);
    connect(m_start, &QPushButton::clicked, this, &QDialog::accept);

    connect(m_stepper, &CPictureStepper::Arrived, this, &CBatchRotateDialog::ShowChoice);
    connect(m_stepper, &CPictureStepper::Loaded, this, [this](const orv::CDIBPtr& picture, int pageCount) {
        m_picture = picture;
        m_allPages->setEnabled(pageCount > 1 || m_turning.appliesToAll);
        ShowPreview();
    });
    m_stepper->GoTo(0);
}

QLayout* CBatchRotateDialog::MakeChoices()
{
    constexpr struct {
        CBatchRotate::Operation operation;
        const char* icon;
        int text;
    } choices[] = {{CBatchRotate::Left, "arrow-counterclockwise", TextId(260085, "Turn left")},
        {CBatchRotate::Right, "arrow-clockwise", TextId(260086, "Turn right")},
        {CBatchRotate::Around, "arrow-repeat", TextId(260087, "Upside down")},
        {CBatchRotate::Upright, "camera", TextId(260088, "Upright, as the camera was held")},
        {CBatchRotate::Mirror, "symmetry-vertical", TextId(260089, "Mirror left to right")},
        {CBatchRotate::Flip, "symmetry-horizontal", TextId(260090, "Flip top to bottom")},
        {CBatchRotate::MirroredRight, "symmetry-diagonal-down", TextId(260091, "Turn right, then mirror")},
        {CBatchRotate::MirroredLeft, "symmetry-diagonal-up", TextId(260092, "Turn left, then mirror")},
        {CBatchRotate::Nothing, "dash", TextId(260093, "Leave it as it is")}};
    auto* column = new QVBoxLayout;
    column->setSpacing(Look::RowGap);
    for (const auto& [operation, icon, text] : choices) {
        auto* button = new QRadioButton(Str(text));
        button->setIcon(ThemeIcon(QLatin1StringView(icon)));
        m_operations->addButton(button, operation);
        column->addWidget(button);
    }
    column->addSpacing(Look::GroupGap);
    column->addWidget(m_allPages);
    column->addWidget(m_forAll);
    column->addStretch();
    m_forAll->setVisible(m_turning.files.size() > 1);
    m_forAll->setChecked(m_turning.appliesToAll);

    connect(m_operations, &QButtonGroup::idClicked, this, [this](int operation) {
        Choice().operation = CBatchRotate::Operation(operation);
        ShowPreview();
    });
    connect(m_allPages, &QCheckBox::toggled, this, [this](bool isOn) { Choice().allPages = isOn; });
    connect(m_forAll, &QCheckBox::toggled, this, [this](bool isOn) {
        const CBatchRotate::RotateFile shown = Choice();
        std::swap(m_turning.files.front(), m_ownOfFirst); // its place holds what is for all
        m_turning.appliesToAll = isOn;
        Choice() = shown;
        ShowChoice();
        ShowPreview();
    });
    return column;
}

CBatchRotate::RotateFile& CBatchRotateDialog::Choice()
{
    return m_turning.files[m_turning.appliesToAll ? 0 : size_t(m_stepper->GetIndex())];
}

void CBatchRotateDialog::ShowChoice()
{
    const QSignalBlocker quiet(m_allPages);
    m_operations->button(Choice().operation)->setChecked(true);
    m_allPages->setChecked(Choice().allPages);
}

void CBatchRotateDialog::ShowPreview()
{
    m_preview->SetPicture(
        m_picture.IsEmpty() ? m_picture : orv::TurnDIB(m_picture, CBatchRotate::ToTurning(Choice().operation)));
    m_start->setEnabled(m_turning.ChangesAnything());
}

void CBatchRotateDialog::ShowOptions()
{
    bool isLossless = m_turning.isLossless, usesLast = m_turning.usesLastOperation;
    const auto addMore = [&](CFormPage& form) {
        const auto add = [&](const QString& text, bool& value) {
            connect(form.AddCheck(text, value), &QCheckBox::toggled, this, [&value](bool isOn) { value = isOn; });
        };
        add(Str(260094, "Never encode JPEG files again"), isLossless);
        add(Str(260095, "Begin with what was chosen last"), usesLast);
    };
    if (ShowSavingOptions(this, m_turning.saving, addMore)) {
        m_turning.isLossless = isLossless;
        m_turning.usesLastOperation = usesLast;
    }
}

namespace {

class CUnfinishedTurning final : public CUnfinishedWork {
public:
    explicit CUnfinishedTurning(IApplication& application)
        : CUnfinishedWork(application, Resume)
    {
    }

private:
    static std::optional<Outcome> Resume(CDataManager& dataManager, const orv::CThreadStore::CQuitThread& quit)
    {
        const auto resumed = CTurnRun(dataManager).Resume([&] { return quit.IsQuitRequested(); });
        if (!resumed)
            return {};
        return Outcome{resumed->leftOut.isEmpty()
                ? Str(260073, "“Rotate and flip” was interrupted. It is finished now.")
                : Str(260074, "“Rotate and flip” was interrupted. It is over, but"),
            resumed->leftOut, resumed->pictures};
    }
};

} // namespace

void JoinUnfinishedTurning()
{
    AddService<CUnfinishedTurning>(ServiceStart::BeforeWindows);
}

void TurnPictures(const BatchCall& call)
{
    if (CMirellMarqueeProgressDialog::Run(call.browser.GetFrameWnd(),
            {.title = Str(4181, "Rotate and flip"),
                .text = Str(260075, "“Rotate and flip” was interrupted. The other pictures are turned first."),
                .work =
                    [](MP_Callbacks& progress) {
                        return CTurnRun::WaitForOthers([&] { return progress.IsCancelled(); });
                    }})
        != ORV_ProgressMarqueeResult::Succeeded)
        return;
    CBatchRotate turning(GetBatchToolsKey(), call.pictures.GetCount());
    if (CBatchRotateDialog(call.browser.GetFrameWnd(), turning, call.pictures).exec() != QDialog::Accepted)
        return;
    turning.SaveSettings();
    RunPictureBatch(call, Str(4198, "Rotating and flipping"), turning.saving, turning.MakeJob(call.pictures),
        [&](CDataManager& data, const BatchJob& job, IBatchHost& host) {
            return CTurnRun(data).Run(turning, job, host);
        });
}
