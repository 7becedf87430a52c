#include "Products/Mirell/Print/Documents/CDocumentPrintDlg.h"

#include "Common/ThemeLib/Controls/CMirellNumericEdit.h"
#include "Common/ThemeLib/Widgets.h"
#include "Common/Threads/ReleaseLater.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/Print/Printer/PaperNames.h"
#include "Products/Mirell/Print/Printer/PrinterOptions.h"
#include "Products/Mirell/Print/Printer/PrintService.h"

#include <QComboBox>
#include <QLineEdit>
#include <QPushButton>
#include <QRadioButton>
#include <QRegularExpressionValidator>
#include <QVBoxLayout>

using namespace Qt::StringLiterals;
using orv::Str;

namespace {

QComboBox* NewList(std::initializer_list<std::pair<QString, QString>> choices = {})
{
    auto* list = new QComboBox;
    list->setSizeAdjustPolicy(QComboBox::AdjustToMinimumContentsLengthWithIcon);
    for (const auto& [text, value] : choices)
        list->addItem(text, value);
    return list;
}

} // namespace

CDocumentPrintDlg::CDocumentPrintDlg(QWidget* owner, DocumentKind kind, const CDirRefTable& documents)
    : CMirellDialog(owner,
        documents.GetCount() == 1 ? Str(13530, "Print %1").arg(documents[0]->GetDisplayName())
                                  : Str(167112, "Print %1 documents").arg(documents.GetCount()),
        440)
    , m_kind(kind)
    , m_printers(NewList())
    , m_properties(PushButton(Str(167125, "More settings…")))
    , m_sides(NewList({{Str(13506, "One side"), u"one-sided"_s},
          {Str(13507, "Both sides, flip on long edge"), u"two-sided-long-edge"_s},
          {Str(13508, "Both sides, flip on short edge"), u"two-sided-short-edge"_s}}))
    , m_collates(NewList({{Str(13509, "Collated"), u"true"_s}, {Str(13510, "Not collated"), u"false"_s}}))
    , m_directions(NewList({{Str(167088, "Upright"), u"3"_s}, {Str(167089, "Sideways"), u"4"_s}}))
    , m_papers(NewList())
    , m_perSheet(NewList({{Str(13513, "1 page per sheet"), u"1"_s}}))
    , m_copies(new CMirellNumericEdit({.least = 1, .greatest = 999, .value = 1}))
    , m_all(new QRadioButton(Str(167097, "All pages")))
    , m_some(new QRadioButton(Str(167098, "Only these:")))
    , m_pages(new QLineEdit)
{
    for (const int count : {2, 4, 6, 8, 16})
        m_perSheet->addItem(Str(13514, "%1 pages per sheet").arg(count), QString::number(count));
    auto* form = new CFormPage(110);
    form->AddRow(Str(13300, "Printer"), m_printers);
    form->AddRow({}, m_properties, m_properties->sizeHint().width());
    m_properties->setEnabled(false);
    connect(m_properties, &QPushButton::clicked, this, &CDocumentPrintDlg::AskForOptions);
    form->AddRow(Str(167086, "Copies"), m_copies, 120);
    auto* pages = new QWidget;
    auto* rows = new QVBoxLayout(pages);
    rows->setContentsMargins({});
    rows->addWidget(m_all);
    rows->addWidget(m_some);
    rows->addWidget(m_pages);
    m_all->setChecked(true);
    m_pages->setPlaceholderText(u"1-3, 7"_s);
    m_pages->setValidator(new QRegularExpressionValidator(QRegularExpression(u"[0-9, -]*"_s), m_pages));
    m_pages->setEnabled(false);
    m_some->setEnabled(documents.GetCount() == 1);
    connect(m_some, &QRadioButton::toggled, m_pages, &QWidget::setEnabled);
    form->AddRow(Str(167113, "Pages"), pages);
    form->AddRow(Str(167079, "Sides"), m_sides);
    form->AddRow(Str(167114, "Order"), m_collates);
    if (kind != DocumentKind::Slides) {
        form->AddRow(Str(167090, "Direction"), m_directions);
        form->AddRow(Str(167087, "Paper"), m_papers);
    }
    if (kind == DocumentKind::Text || kind == DocumentKind::Pdf)
        form->AddRow(Str(167115, "On each sheet"), m_perSheet);
    Body()->addWidget(form);
    m_action = SetAction(Str(167108, "Print"));
    m_action->setEnabled(false);
    connect(m_printers, &QComboBox::activated, this, [this] { LookForPrinters(m_printers->currentData().toString()); });
    LookForPrinters({});
}

CDocumentPrintDlg::~CDocumentPrintDlg()
{
    m_port.Close();
    m_runner->Cancel();
    orv::ReleaseLater(std::move(m_runner)); // a silent print service holds its tasks for seconds
}

void CDocumentPrintDlg::LookForPrinters(const QString& wanted)
{
    m_action->setEnabled(false);
    m_runner->Run([this, port = m_port, wanted](const std::stop_token& stop) {
        const orv::Result<const IPrintService*> service = GetPrintService();
        if (!service)
            return void(port.Post([this] { Show({}, {}, {}); }));
        const auto goesOn = [&stop] { return !stop.stop_requested(); };
        const std::vector<PrintQueue> queues = (*service)->GetQueues(goesOn).value_or(std::vector<PrintQueue>());
        std::string chosen = wanted.toStdString();
        for (const PrintQueue& queue : queues)
            if (chosen.empty() || (wanted.isEmpty() && queue.isDefault))
                chosen = queue.name;
        const PrinterFacts facts
            = chosen.empty() ? PrinterFacts() : (*service)->GetFacts(chosen, goesOn).value_or(PrinterFacts());
        port.Post([=, this] {
            if (!stop.stop_requested())
                Show(queues, QString::fromStdString(chosen), facts);
        });
    });
}

void CDocumentPrintDlg::Show(const std::vector<PrintQueue>& queues, const QString& chosen, const PrinterFacts& facts)
{
    m_printers->clear();
    for (const PrintQueue& queue : queues)
        m_printers->addItem(QString::fromStdString(queue.title), QString::fromStdString(queue.name));
    m_printers->setPlaceholderText(Str(167016, "None"));
    m_printers->setCurrentIndex(m_printers->findData(chosen));
    m_papers->clear();
    m_paperSizes = facts.papers;
    const bool isMetric = QLocale().measurementSystem() != QLocale::ImperialUSSystem;
    for (const PrintPaper& paper : facts.papers) {
        m_papers->addItem(DescribePaper(paper, isMetric));
        if (paper.name == facts.standardPaper && !paper.IsBorderless())
            m_papers->setCurrentIndex(m_papers->count() - 1);
    }
    // The form has a list of its own for these.
    m_options = facts.options;
    std::erase_if(m_options, [](const PrinterOption& option) { return option.name == "sides"; });
    m_properties->setEnabled(!m_options.empty());
    m_action->setEnabled(!queues.empty());
}

void CDocumentPrintDlg::AskForOptions()
{
    CMirellDialog dialog(this, Str(167084, "The printer's own settings"), 400);
    ChosenPrinterOptions chosen = m_chosen;
    dialog.Body()->addWidget(MakePrinterOptions(m_options, chosen));
    dialog.SetAction(Str(167126, "Use"));
    if (dialog.exec() == QDialog::Accepted)
        m_chosen = chosen;
}

PrintTicket CDocumentPrintDlg::GetTicket() const
{
    PrintTicket ticket{m_printers->currentData().toString().toStdString(), {}};
    ticket.copies = m_copies->GetInt();
    ticket.options = TakePrinterOptions(m_options, m_chosen);
    const auto set = [&](const char* name, const QString& value) { ticket.options[name] = value.toStdString(); };
    set("sides", m_sides->currentData().toString());
    set("multiple-document-handling",
        m_collates->currentIndex() == 0 ? u"separate-documents-collated-copies"_s
                                        : u"separate-documents-uncollated-copies"_s);
    if (m_kind != DocumentKind::Slides) {
        if (const int paper = m_papers->currentIndex(); paper >= 0)
            ticket.paper = m_paperSizes[size_t(paper)];
        if (m_directions->currentIndex() == 1)
            set("orientation-requested", m_directions->currentData().toString());
    }
    set("print-scaling", u"auto-fit"_s);
    if (m_perSheet->currentIndex() > 0)
        set("number-up", m_perSheet->currentData().toString());
    if (QString pages = m_pages->text(); m_some->isChecked() && !pages.trimmed().isEmpty())
        set("page-ranges", pages.remove(u' '));
    return ticket;
}
