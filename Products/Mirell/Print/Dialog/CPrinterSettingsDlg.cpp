#include "Products/Mirell/Print/Dialog/CPrinterSettingsDlg.h"

#include "Common/ThemeLib/Controls/CHyperLink.h"
#include "Common/ThemeLib/Controls/CPropsGroup.h"
#include "Common/ThemeLib/MirellMessageBox.h"
#include "Common/ThemeLib/Widgets.h"
#include "Common/Threads/ReleaseLater.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/Print/Printer/PaperNames.h"
#include "Products/Mirell/Print/Printer/PrinterOptions.h"
#include "Products/Mirell/Print/Printer/PrintService.h"

#include <QCheckBox>
#include <QComboBox>
#include <QLabel>
#include <QPageSize>
#include <QProcess>
#include <QPushButton>
#include <QRadioButton>
#include <QSignalBlocker>
#include <QVBoxLayout>

using namespace orv;
using namespace Qt::StringLiterals;

namespace {

constexpr double s_unitsInInch = 2540; // hundredths of a millimetre
constexpr int s_standardPaper = -1;

// Among the chosen options, beside those of the printer.
const QString s_paperKey = u"paper"_s, s_lengthsKey = u"paper-lengths"_s, s_sidewaysKey = u"sideways"_s;

PrintPaper GetCountryPaper(bool isMetric)
{
    return isMetric ? PrintPaper{{}, "A4", 21000, 29700, 400, 400, 400, 400}
                    : PrintPaper{{}, "Letter", 21590, 27940, 400, 400, 400, 400};
}

void OpenPrinterSettings(QWidget* owner)
{
    const std::pair<QString, QStringList> programs[]
        = {{u"system-config-printer"_s, {}}, {u"gnome-control-center"_s, {u"printers"_s}},
            {u"kcmshell6"_s, {u"kcm_printer_manager"_s}}, {u"kcmshell5"_s, {u"kcm_printer_manager"_s}}};
    for (const auto& [program, arguments] : programs)
        if (QProcess::startDetached(program, arguments))
            return;
    OpenOrTell(owner, u"http://localhost:631/admin"_s);
}

QComboBox* NewList()
{
    auto* list = new QComboBox;
    list->setSizeAdjustPolicy(QComboBox::AdjustToMinimumContentsLengthWithIcon);
    return list;
}

} // namespace

CPrinterSettingsDlg::CPrinterSettingsDlg(CPrintSession& session)
    : CPrintForm(session)
    , m_printers(NewList())
    , m_papers(NewList())
    , m_directions(NewList())
    , m_resolutions(NewList())
    , m_missing(new QWidget)
    , m_whyMissing(Note({}))
    , m_problem(Note({}))
    , m_optionsGroup(new CPropsGroup(Str(167084, "The printer's own settings"), CPropsGroup::Style::Panel))
{
    AddRow(Str(13300, "Printer"), m_printers);
    AddWide(m_problem);
    m_problem->hide();
    auto* help = new QVBoxLayout(m_missing);
    help->setContentsMargins({});
    QPushButton* open = PushButton(Str(167085, "Printer settings"));
    help->addWidget(m_whyMissing);
    help->addWidget(open, 0, Qt::AlignLeft);
    AddWide(m_missing);
    m_missing->hide();
    connect(open, &QPushButton::clicked, this, [this] { OpenPrinterSettings(this); });

    AddPaper();
    AddQuality();
    m_optionsGroup->hide();

    connect(m_printers, &QComboBox::activated, this, &CPrinterSettingsDlg::ChoosePrinter);
    m_lookAgain.setInterval(3000);
    m_lookAgain.setSingleShot(true);
    connect(&m_lookAgain, &QTimer::timeout, this, &CPrinterSettingsDlg::LookAgain);
    LookAgain();
}

CPrinterSettingsDlg::~CPrinterSettingsDlg()
{
    m_port.Close();
    m_runner->Cancel();
    orv::ReleaseLater(std::move(m_runner)); // a silent print service holds its tasks for seconds
}

void CPrinterSettingsDlg::AddPaper()
{
    AddRow(Str(167087, "Paper"), m_papers);
    m_directions->addItems({Str(167088, "Upright"), Str(167089, "Sideways")});
    AddRow(Str(167090, "Direction"), m_directions);
    m_directions->setCurrentIndex(Chosen().contains(s_sidewaysKey));

    // The paper of last time is there before the printer has answered.
    m_paper = GetCountryPaper(m_session.isMetric);
    const QStringList lengths = Chosen()[s_lengthsKey].split(u' ');
    if (lengths.size() == 6 && lengths[0].toInt() > 0 && lengths[1].toInt() > 0)
        m_paper = {Chosen()[s_paperKey].toStdString(), {}, lengths[0].toInt(), lengths[1].toInt(), lengths[2].toInt(),
            lengths[3].toInt(), lengths[4].toInt(), lengths[5].toInt()};
    m_facts.papers = {m_paper};
    m_papers->addItem(DescribePaper(m_paper, m_session.isMetric));
    m_papers->setEnabled(false); // until the printer has told what it takes
    ChoosePaper();
    const auto choose = [this] {
        ChoosePaper();
        m_session.Touch();
    };
    connect(m_papers, &QComboBox::activated, this, choose);
    connect(m_directions, &QComboBox::activated, this, choose);
}

void CPrinterSettingsDlg::ChoosePaper()
{
    m_paper = m_facts.papers[size_t(std::max(m_papers->currentIndex(), 0))];
    const bool isSideways = m_directions->currentIndex() == 1;
    PrintSetup& setup = m_session.setup;
    setup.paper = QSizeF(m_paper.width, m_paper.height) / s_unitsInInch;
    const double beside = std::max(m_paper.left, m_paper.right) / s_unitsInInch,
                 above = std::max(m_paper.top, m_paper.bottom) / s_unitsInInch;
    setup.unreachable = {beside, above, beside, above};
    if (isSideways) {
        setup.paper.transpose();
        setup.unreachable = {above, beside, above, beside};
        Chosen()[s_sidewaysKey] = u"1"_s;
    } else {
        Chosen().erase(s_sidewaysKey);
    }
    Chosen()[s_paperKey] = QString::fromStdString(m_paper.name);
    QStringList lengths;
    for (const int length : {m_paper.width, m_paper.height, m_paper.left, m_paper.top, m_paper.right, m_paper.bottom})
        lengths.append(QString::number(length));
    Chosen()[s_lengthsKey] = lengths.join(u' ');
}

void CPrinterSettingsDlg::AddQuality()
{
    AddRow(Str(129073, "Resolution"), m_resolutions);
    ListResolutions();
    connect(m_resolutions, &QComboBox::activated, this, [this] {
        if (m_resolutions->currentData().toInt() < 0)
            AskForResolutions();
        else
            m_session.setup.Common().netDpi = m_resolutions->currentData().toInt();
        m_session.Touch();
    });
    Follow([this] {
        const int found = m_resolutions->findData(m_session.setup.Common().netDpi);
        if (found < 0) // one of the person's own that was removed
            m_session.setup.Common().netDpi = 0;
        m_resolutions->setCurrentIndex(std::max(found, 0));
    });
    m_copies = new CMirellNumericEdit({.least = 1, .greatest = 999, .value = 1});
    AddRow(Str(167086, "Copies"), m_copies);
    AddRange();

    m_filters = AddList(Str(167091, "Resizing"),
        {{-1, Str(13383, "Automatic")}, {0, Str(13384, "Box")}, {1, Str(13385, "Triangle")}, {2, Str(13386, "Bicubic")},
            {3, Str(13387, "Bell")}, {4, Str(13388, "B-spline")}, {5, Str(13389, "Lanczos")},
            {6, Str(13390, "Mitchell")}},
        [](PrintSetup& s) -> int& { return s.Common().filter; });
    EnableWhen({m_filters}, [](const PrintSetup& s) { return s.Common().netDpi != 0; });

    AddSwitch(Str(167092, "Correct the brightness"), [](PrintSetup& s) -> bool& { return s.Common().hasGamma; });
    auto* gamma = new CMirellNumericEdit({.least = 0.1, .greatest = 3, .value = 1.2, .decimals = 2, .step = 0.1});
    AddRow(Str(167093, "Gamma"), gamma);
    Follow([this, gamma] {
        if (std::abs(gamma->GetValue() - m_session.setup.Common().gamma) > 0.001)
            gamma->SetValue(m_session.setup.Common().gamma);
    });
    connect(gamma, &CMirellNumericEdit::ValueChanged, this, [this](double value) {
        m_session.setup.Common().gamma = value;
        m_session.Touch();
    });
    EnableWhen({gamma}, [](const PrintSetup& s) { return s.Common().hasGamma; });
}

void CPrinterSettingsDlg::ListResolutions()
{
    const QSignalBlocker quiet(m_resolutions);
    m_resolutions->clear();
    m_resolutions->addItem(Str(13377, "Resolution of the printer"), 0);
    for (const auto& [dots, text] : {std::pair(75, Str(13378, "75 ppi")), std::pair(150, Str(13379, "150 ppi")),
             std::pair(200, Str(13380, "200 ppi")), std::pair(300, Str(13381, "300 ppi")),
             std::pair(600, Str(13382, "600 ppi"))})
        m_resolutions->addItem(text, dots);
    for (const int dots : m_session.store.LoadResolutions())
        m_resolutions->addItem(Str(167094, "%1 ppi, your own").arg(dots), dots);
    m_resolutions->addItem(Str(167095, "Resolutions of your own…"), -1);
}

void CPrinterSettingsDlg::AskForResolutions()
{
    CMirellDialog dialog(window(), Str(167096, "Resolutions of your own"), 340);
    auto* form = new CFormPage(110);
    std::vector<CMirellNumericEdit*> edits;
    const std::vector<int> known = m_session.store.LoadResolutions();
    for (size_t i = 0; i < 3; ++i) {
        edits.push_back(new CMirellNumericEdit({.greatest = 600, .unit = u" ppi"_s}));
        edits.back()->SetValue(i < known.size() ? known[i] : 0);
        form->AddRow(Str(129073, "Resolution"), edits.back());
    }
    dialog.Body()->addWidget(form);
    dialog.SetAction(Str(21013, "Save"));
    if (dialog.exec() != QDialog::Accepted)
        return;
    constexpr int Least = 20;
    std::vector<int> resolutions;
    for (const CMirellNumericEdit* edit : edits)
        if (edit->GetInt() > Least)
            resolutions.push_back(edit->GetInt());
    m_session.store.SaveResolutions(resolutions);
    ListResolutions();
}

void CPrinterSettingsDlg::AddRange()
{
    m_allPages = new QRadioButton(Str(167097, "All pages"));
    m_somePages = new QRadioButton(Str(167098, "Only these:"));
    m_allPages->setChecked(true);
    AddWide(m_allPages);
    AddWide(m_somePages);
    m_from = new CMirellNumericEdit({.least = 1, .greatest = 99'999, .value = 1});
    m_to = new CMirellNumericEdit({.least = 1, .greatest = 99'999, .value = 1});
    AddRow(Str(167099, "From page"), m_from);
    AddRow(Str(167100, "To page"), m_to);
    const auto enable = [this] {
        m_from->setEnabled(m_somePages->isChecked());
        m_to->setEnabled(m_somePages->isChecked());
    };
    enable();
    connect(m_somePages, &QRadioButton::toggled, this, enable);
    connect(&m_session, &CPrintSession::LaidOut, this, [this] {
        if (m_allPages->isChecked()) {
            m_from->SetValue(1);
            m_to->SetValue(std::max(m_session.pageCount, 1));
        }
    });
}

std::optional<PageRange> CPrinterSettingsDlg::GetRange()
{
    if (m_allPages->isChecked())
        return PageRange{}; // the last change may not be laid out yet
    const PageRange range{m_from->GetInt(), m_to->GetInt()};
    if (range.first <= range.last && range.last <= m_session.pageCount)
        return range;
    MirellMessageBox(window(), Str(13353, "Enter page numbers from 1 to %1.").arg(m_session.pageCount),
        MessageButtons::Ok, MessageIcon::Warning, {.title = Str(13354, "Print")});
    (range.last < range.first ? m_from : m_to)->setFocus();
    return {};
}

const PrintQueue* CPrinterSettingsDlg::GetQueue() const
{
    const int index = m_printers->currentIndex();
    return index >= 0 && index < int(m_queues.size()) ? &m_queues[size_t(index)] : nullptr;
}

void CPrinterSettingsDlg::LookAgain()
{
    m_lookAgain.stop();
    const PrintQueue* const chosen = GetQueue();
    const std::string wanted = chosen ? chosen->name : m_session.setup.page.printer.toStdString();
    m_runner->Run([this, port = m_port, wanted](const std::stop_token& stop) {
        const Result<const IPrintService*> service = GetPrintService();
        const auto goesOn = [&stop] { return !stop.stop_requested(); };
        const Result<std::vector<PrintQueue>> queues = service
            ? (*service)->GetQueues(goesOn)
            : Result<std::vector<PrintQueue>>(Failure(service.error().message));
        const std::vector<PrintQueue> found = queues.value_or(std::vector<PrintQueue>());
        const QString problem = queues ? QString() : QString::fromStdString(queues.error().message);
        const auto chosenQueue = [&] {
            const auto same = std::ranges::find(found, wanted, &PrintQueue::name);
            return same != found.end() ? same : std::ranges::find(found, true, &PrintQueue::isDefault);
        }();
        const std::string name = chosenQueue != found.end() ? chosenQueue->name : found.empty() ? "" : found[0].name;
        const Result<PrinterFacts> facts
            = name.empty() ? Result<PrinterFacts>(Failure("")) : (*service)->GetFacts(name, goesOn);
        port.Post([this, stop, found, problem, facts, name] {
            if (stop.stop_requested())
                return;
            ShowQueues(found, problem);
            m_printers->setCurrentIndex(m_printers->findData(QString::fromStdString(name)));
            if (facts)
                ShowFacts(*facts);
            m_isReady = true;
            Q_EMIT PrinterChanged();
        });
    });
}

void CPrinterSettingsDlg::ShowQueues(const std::vector<PrintQueue>& queues, const QString& problem)
{
    m_queues = queues;
    m_printers->clear();
    for (const PrintQueue& queue : queues)
        m_printers->addItem(QString::fromStdString(queue.title), QString::fromStdString(queue.name));
    m_printers->setEnabled(!queues.empty());
    m_missing->setVisible(queues.empty());
    const QString help = Str(13357,
        "No printer is available. Add a printer in the system settings or check that it is connected, then try "
        "again.");
    m_whyMissing->setText(problem.isEmpty() ? help : help + u' ' + problem.at(0).toUpper() + problem.mid(1) + u'.');
    if (queues.empty())
        m_lookAgain.start();
}

void CPrinterSettingsDlg::ChoosePrinter()
{
    m_isReady = false;
    Q_EMIT PrinterChanged();
    LookAgain();
}

void CPrinterSettingsDlg::ShowFacts(const PrinterFacts& facts)
{
    const std::string wanted = m_paper.name.empty() ? facts.standardPaper : m_paper.name;
    const bool isBorderless = m_paper.IsBorderless();
    m_facts = facts;
    if (m_facts.papers.empty())
        m_facts.papers = {GetCountryPaper(m_session.isMetric)};
    m_papers->clear();
    int chosen = s_standardPaper, standard = 0;
    for (int i = 0; i < int(m_facts.papers.size()); ++i) {
        const PrintPaper& paper = m_facts.papers[size_t(i)];
        m_papers->addItem(DescribePaper(paper, m_session.isMetric));
        if (paper.name == wanted && (chosen == s_standardPaper || paper.IsBorderless() == isBorderless))
            chosen = i;
        if (paper.name == facts.standardPaper && !paper.IsBorderless())
            standard = i;
    }
    m_papers->setCurrentIndex(chosen == s_standardPaper ? standard : chosen);
    m_papers->setEnabled(true);
    const QSizeF before = m_session.setup.paper;
    const QMarginsF edges = m_session.setup.unreachable;
    ChoosePaper();
    ShowOptions();
    const QString problem = GetProblem();
    m_problem->setText(Str(167101, "This printer is paused or takes no jobs: %1").arg(problem));
    m_problem->setVisible(!problem.isEmpty());
    if (before != m_session.setup.paper || edges != m_session.setup.unreachable)
        m_session.Touch();
}

void CPrinterSettingsDlg::ShowOptions()
{
    delete m_options;
    m_options = MakePrinterOptions(m_facts.options, Chosen());
    m_optionsGroup->Body()->addWidget(m_options);
    m_optionsGroup->setVisible(!m_facts.options.empty());
}

QString CPrinterSettingsDlg::GetProblem() const
{
    const PrintQueue* queue = GetQueue();
    return queue ? QString::fromStdString(queue->problem) : QString();
}

PrintTicket CPrinterSettingsDlg::GetTicket() const
{
    PrintTicket ticket;
    if (const PrintQueue* queue = GetQueue())
        ticket.queue = queue->name;
    ticket.title = Str(13332, "Pictures").toStdString();
    ticket.paper = m_paper;
    ticket.copies = m_copies->GetInt();
    ticket.options = TakePrinterOptions(m_facts.options, Chosen());
    ticket.options["print-scaling"] = "none";
    if (m_session.setup.colours.mode == PrintColorMode::ByProgram)
        ticket.options["cm-calibration"] = "true"; // no second conversion on the way
    return ticket;
}
