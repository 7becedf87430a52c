// Where pictures lie on the paper, how they are changed for the print alone, and what becomes of their colours.
#include "Common/PImage/Colour/ProfileFiles.h"
#include "Common/Platform/Files.h"
#include "Common/ThemeLib/Controls/CMirellSpinControlAndSlider.h"
#include "Common/ThemeLib/Widgets.h"
#include "Common/Threads/CancellableTaskRunner.h"
#include "Common/Threads/UiPort.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/Print/Dialog/CPrintForm.h"
#include "Products/Mirell/Print/Dialog/PrintGroups.h"

#include <QCheckBox>
#include <QComboBox>
#include <QLabel>
#include <QRadioButton>
#include <QVBoxLayout>

using namespace orv;

namespace {

CPropsGroup* MakeGroup(const QString& title, QWidget* content)
{
    auto* group = new CPropsGroup(title, CPropsGroup::Style::Panel);
    group->Body()->addWidget(content);
    return group;
}

bool IsFullPage(const PrintSetup& setup)
{
    return setup.format == PrintFormat::FullPage;
}

void AddFitOrCrop(CPrintForm& form, CPrintSession& session)
{
    const auto canChoose = [](const PrintSetup& s) {
        return IsFullPage(s) && s.page.keepsAspect && s.page.size != FullPageSettings::ActualSize;
    };
    for (const auto& [crops, text] : {std::pair(false, Str(167045, "Show the whole picture")),
             std::pair(true, Str(167046, "Fill the size and crop"))}) {
        auto* button = new QRadioButton(text);
        form.AddWide(button);
        form.Follow([&session, button, crops = crops] { button->setChecked(session.setup.page.cropsToFit == crops); });
        form.EnableWhen({button}, canChoose);
        QObject::connect(button, &QRadioButton::clicked, button, [&session, crops = crops] {
            session.setup.page.cropsToFit = crops;
            session.Touch();
        });
    }
}

// Profiles into which pictures of red, green and blue can be brought.
std::vector<ColorProfileFile> ListPrinterProfiles()
{
    std::vector<ColorProfileFile> profiles = EnumerateColorProfiles(true);
    std::erase_if(profiles, [](const ColorProfileFile& profile) {
        const Result<QByteArray> content = ReadWholeFile(profile.path);
        return !content || content->mid(16, 4) != "RGB ";
    });
    return profiles;
}

// Filled by a worker: each profile is a file.
class CProfileList final : public QComboBox {
public:
    explicit CProfileList(CPrintSession& session)
        : m_session(session)
    {
        setSizeAdjustPolicy(AdjustToMinimumContentsLengthWithIcon);
        m_runner.Run([this, port = m_port](const std::stop_token&) {
            const std::vector<ColorProfileFile> profiles = ListPrinterProfiles();
            port.Post([this, profiles] { Fill(profiles); });
        });
        connect(this, &QComboBox::activated, this, [this] {
            m_session.setup.colours.profile = currentData().toString();
            m_session.Touch();
        });
    }
    ~CProfileList() override { m_port.Close(); }

private:
    // The same profile may lie in another folder than last time. Without it the usual colours are the safe choice.
    void Fill(const std::vector<ColorProfileFile>& profiles)
    {
        QString& chosen = m_session.setup.colours.profile;
        for (const ColorProfileFile& profile : profiles)
            addItem(profile.description, profile.path);
        int found = findData(chosen);
        if (found < 0)
            found = findText(GetColorProfileDescription(chosen));
        if (found < 0)
            found = std::max(findText(QStringLiteral("sRGB"), Qt::MatchStartsWith), 0);
        setCurrentIndex(found);
        if (found < count() && std::exchange(chosen, itemData(found).toString()) != itemData(found).toString())
            m_session.Touch();
    }

    CPrintSession& m_session;
    UiPort m_port{this};
    CancellableTaskRunner m_runner; // last: its task ends first
};

} // namespace

std::vector<CPropsGroup*> MakePageGroups(CPrintSession& session)
{
    auto* margins = new CPrintForm(session);
    const auto addMargin = [&](const QString& label, double PageSettings::*side, double (QSizeF::*paper)() const) {
        auto* edit = margins->AddLength(label, [side](PrintSetup& s) -> double& { return s.Common().*side; });
        margins->Follow([&session, edit, side, paper, factor = margins->GetUnitFactor()] {
            const double most = (session.setup.paper.*paper)();
            double& margin = session.setup.Common().*side;
            margin = std::min(margin, most);
            edit->SetLimits(0, most * factor);
        });
    };
    addMargin(Str(167047, "Left"), &PageSettings::left, &QSizeF::width);
    addMargin(Str(167048, "Right"), &PageSettings::right, &QSizeF::width);
    addMargin(Str(167049, "Top"), &PageSettings::top, &QSizeF::height);
    addMargin(Str(167050, "Bottom"), &PageSettings::bottom, &QSizeF::height);

    auto* picture = new CPrintForm(session);
    QComboBox* position = picture->AddList(Str(167040, "Position"),
        {{0, Str(13320, "Top left")}, {1, Str(13321, "Top centre")}, {2, Str(13322, "Top right")},
            {3, Str(13323, "Middle left")}, {4, Str(13324, "Centre")}, {5, Str(13325, "Middle right")},
            {6, Str(13326, "Bottom left")}, {7, Str(13327, "Bottom centre")}, {8, Str(13328, "Bottom right")}},
        [](PrintSetup& s) -> int& { return s.page.position; });
    picture->AddNumber(Str(167051, "Copies of each"), {.least = 1, .greatest = 9999, .value = 1},
        [](PrintSetup& s) -> int& { return s.copies; });
    QCheckBox* turns = picture->AddSwitch(
        Str(167052, "Turn pictures to suit the paper"), [](PrintSetup& s) -> bool& { return s.page.turnsToFit; });
    QCheckBox* keeps = picture->AddSwitch(
        Str(167053, "Keep the proportions"), [](PrintSetup& s) -> bool& { return s.page.keepsAspect; });
    AddFitOrCrop(*picture, session);
    picture->EnableWhen({position, turns}, IsFullPage);
    picture->EnableWhen(
        {keeps}, [](const PrintSetup& s) { return IsFullPage(s) && s.page.size != FullPageSettings::ActualSize; });

    const std::vector groups{MakeGroup(Str(167015, "Picture"), picture), MakeGroup(Str(167054, "Margins"), margins)};
    for (CPropsGroup* group : groups)
        ShowGroupWhen(session, group, [](const PrintSetup& s) { return s.format != PrintFormat::Layout; });
    return groups;
}

CPropsGroup* MakeAdjustGroup(CPrintSession& session)
{
    auto* form = new CPrintForm(session);
    auto* exposure = form->AddSlider(
        Str(13490, "Exposure"), -100, 100, [](PrintSetup& s) -> int& { return s.adjustments.exposure; });
    const double stops = PrintAdjustments{.exposure = 100}.GetStops();
    exposure->SetRange({.least = -stops, .greatest = stops, .decimals = 2});
    exposure->SetReportedRange(-100, 100);
    form->AddSlider(Str(167055, "Contrast"), -100, 100, [](PrintSetup& s) -> int& { return s.adjustments.contrast; });
    form->AddSlider(Str(167056, "Sharpness"), 0, 100, [](PrintSetup& s) -> int& { return s.adjustments.sharpness; });
    form->AddNote(Str(167057, "These change the print alone. The pictures stay as they are."));
    return MakeGroup(Str(13493, "Adjustments"), form);
}

CPropsGroup* MakeColourGroup(CPrintSession& session)
{
    auto* form = new CPrintForm(session);
    auto* mode = new QComboBox;
    mode->addItem(Str(167058, "The printer"), int(PrintColorMode::ByPrinter));
    mode->addItem(Str(167059, "MirellDesk"), int(PrintColorMode::ByProgram));
    form->AddRow(Str(167060, "Managed by"), mode);
    form->Follow([&session, mode] { mode->setCurrentIndex(mode->findData(int(session.setup.colours.mode))); });
    QObject::connect(mode, &QComboBox::activated, mode, [&session, mode] {
        session.setup.colours.mode = PrintColorMode(mode->currentData().toInt());
        session.Touch();
    });

    QComboBox* profiles = new CProfileList(session);
    form->AddRow(Str(167061, "Profile"), profiles);
    QComboBox* intent = form->AddList(Str(167062, "Intent"),
        {{0, Str(13231, "Perceptual")}, {1, Str(13232, "Relative colorimetric")}, {2, Str(13233, "Saturation")},
            {3, Str(13234, "Absolute colorimetric")}},
        [](PrintSetup& s) -> int& { return s.colours.intent; });
    QCheckBox* proof = form->AddSwitch(
        Str(167063, "Show the colours of the print"), [](PrintSetup& s) -> bool& { return s.colours.softProof; });
    proof->setShortcut(QKeySequence(Qt::Key_BracketLeft));
    QCheckBox* gamut = form->AddSwitch(
        Str(167064, "Mark colours that get lost"), [](PrintSetup& s) -> bool& { return s.colours.gamutWarning; });
    QCheckBox* files = form->AddSwitch(
        Str(167065, "Send JPEG files as they are"), [](PrintSetup& s) -> bool& { return s.colours.usesExif22; });
    const auto byProgram = [](const PrintSetup& s) { return s.colours.mode == PrintColorMode::ByProgram; };
    form->EnableWhen({profiles, intent, proof}, byProgram);
    form->EnableWhen({gamut}, [byProgram](const PrintSetup& s) { return byProgram(s) && s.colours.softProof; });
    form->EnableWhen({files}, [byProgram](const PrintSetup& s) { return !byProgram(s); });
    QLabel* note = Note({});
    form->AddWide(note);
    form->Follow([&session, note, byProgram] {
        note->setText(byProgram(session.setup)
                ? Str(13239, "Switch off colour management in the printer settings.")
                : Str(13238, "The pictures are sent as sRGB. Switch on colour management in the printer settings."));
    });
    return MakeGroup(Str(167014, "Colour"), form);
}
