#include "Products/Mirell/CreationWizards/Pdf/PDFWizard.h"

#include "Common/Platform/KnownFolders.h"
#include "Common/Settings/COptions.h"
#include "Common/ThemeLib/Controls/CMirellColorButton.h"
#include "Common/ThemeLib/Controls/CMirellNumericEdit.h"
#include "Common/ThemeLib/Look.h"
#include "Common/ThemeLib/MirellMessageBox.h"
#include "Common/ThemeLib/Widgets.h"
#include "Common/ThemeLib/Wizard/CPlaceField.h"
#include "Common/Utils/PathUtils.h"
#include "Common/Utils/QtValues.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/CreationWizards/Pdf/CPdfTransitions.h"
#include "Products/Mirell/CreationWizards/Pdf/PDFOptions.h"
#include "Products/Mirell/Shell/IBrowser.h"

#include <QButtonGroup>
#include <QCheckBox>
#include <QComboBox>
#include <QRadioButton>

using namespace orv;
using namespace Qt::StringLiterals;

namespace {

constexpr int HelpTopic = 15000, LabelWidth = 150, NumberWidth = 100;

CPlaceField* PdfFile(const QString& lastFolder)
{
    auto* const field = new CPlaceField(CPlaceField::Kind::NewFile, u"pdf"_s, Str(266007, "PDF files (*.pdf)"));
    field->Suggest(PathCombine(lastFolder.isEmpty() ? GetKnownFolder(KnownFolder::Desktop) : lastFolder,
        Str(10548, "Pictures") + u".pdf"_s));
    return field;
}

} // namespace

PDFWizard::PDFWizard(IBrowser& browser)
    : CCreationWizard(browser, Str(10358, "Create a PDF"), HelpTopic)
{
    AddKindPage();
    m_pictures = AddPicturesPage(CTorvelFileList::Folders::LeftOut,
        [this](const CTorvelFileList& pictures) { return m_transitions = new CPdfTransitions(pictures); });
    AddShowPage();
    AddDocumentPage(PDFKind::Single);
    AddDocumentPage(PDFKind::Separate);
    AddBuildStep(Str(266008, "PDF"), {Str(266009, "Preparing the pictures"), Str(266010, "Writing the PDF")},
        [this](CWorkPage::Host& host) { return Build(host); });
}

PDFKind PDFWizard::GetKind() const
{
    return PDFKind(m_kind->checkedId());
}

void PDFWizard::AddKindPage()
{
    auto* const page = AddPage(new CAskingPage(Str(266011, "Kind"), {.onNext = [this] {
        m_browser.GetOptions()->Get<PDFOptions>()->kind = int(GetKind());
        m_transitions->setVisible(GetKind() == PDFKind::Show);
        return true;
    }}));
    m_kind = new QButtonGroup(page);
    const auto add = [&](PDFKind kind, const QString& name, const QString& what) {
        auto* const choice = new QRadioButton(name);
        m_kind->addButton(choice, int(kind));
        page->Body()->addWidget(choice, 0, Qt::AlignLeft);
        auto* const note = Note(what);
        note->setContentsMargins(21, 0, 0, Look::RowGap); // in line with the name above
        page->Body()->addWidget(note);
    };
    add(PDFKind::Show, Str(266012, "A slide show"),
        Str(266013, "Opens on the whole screen and moves on by itself, in PDF viewers that can do so."));
    add(PDFKind::Single, Str(266014, "One document"), Str(266015, "Each picture has a page of its own."));
    add(PDFKind::Separate, Str(266016, "A document for each picture"),
        Str(266017, "They get the names of the pictures."));
    page->Body()->addStretch();
    QAbstractButton* const last = m_kind->button(m_browser.GetOptions()->Get<PDFOptions>()->kind);
    (last ? last : m_kind->button(0))->setChecked(true);
    connect(m_kind, &QButtonGroup::idToggled, page, &CMirellPropertyPage::Changed);
}

// `onNext` puts what the page says into the order. False: it stays.
void PDFWizard::AddOutputPage(PDFKind kind, CFormPage* form, std::function<bool()> onNext)
{
    auto* const page = AddPage(new CAskingPage(Str(10348, "Output"),
        {.isWanted = [this, kind] { return GetKind() == kind; },
            .onNext =
                [this, kind, onNext = std::move(onNext)] {
                    m_order = {.kind = kind, .pictures = m_pictures->GetEntries()};
                    return onNext();
                }}));
    page->SetAction(Str(266018, "Create"));
    page->Body()->addWidget(form);
    page->Body()->addStretch();
}

void PDFWizard::AddShowPage()
{
    const auto options = m_browser.GetOptions()->Get<PDFOptions>().Lock();
    auto* const form = new CFormPage(LabelWidth);
    auto* const advance = new QComboBox;
    advance->addItems({Str(266019, "By itself"), Str(266020, "By hand")});
    advance->setCurrentIndex(options->manual);
    auto* const display = new CMirellIntegerEdit(1, 60, options->displaySeconds, u' ' + Str(1003, "s"));
    auto* const order = new QComboBox;
    order->addItems({Str(10374, "Forward"), Str(10370, "Backward"), Str(10371, "Random")});
    order->setCurrentIndex(std::clamp(options->direction.Get(), 0, 2));
    auto* const background = new CMirellColorButton(Str(266021, "Background"), ToQColor(options->background));
    background->UseRecentColors();
    auto* const file = PdfFile(options->showFolder);
    form->AddRow(Str(266022, "Next picture"), advance, NumberWidth * 2);
    form->AddRow(Str(266023, "Show each for"), display, NumberWidth);
    QCheckBox* const repeat = form->AddCheck(Str(266024, "Begin again at the end"), options->repeat);
    form->AddRow(Str(266025, "Order"), order, NumberWidth * 2);
    form->AddRow(Str(266021, "Background"), background, NumberWidth);
    form->AddRow(Str(266057, "Save as"), file);
    const auto enable = [=] {
        display->setEnabled(advance->currentIndex() == 0);
        repeat->setEnabled(advance->currentIndex() == 0);
    };
    connect(advance, &QComboBox::currentIndexChanged, form, enable);
    enable();

    AddOutputPage(PDFKind::Show, form, [=, this] {
        if (!file->Check())
            return false;
        const auto options = m_browser.GetOptions()->Get<PDFOptions>().Lock();
        options->manual = m_order.manual = advance->currentIndex() == 1;
        options->displaySeconds = m_order.displaySeconds = display->value();
        options->repeat = m_order.repeat = repeat->isChecked();
        options->direction = m_order.order = order->currentIndex();
        options->background = m_order.background = ToColorRef(background->GetColor());
        m_order.transitionSeconds = options->transitionSeconds;
        m_order.transitions = m_transitions->GetTransitions();
        m_order.output = file->GetPath();
        options->showFolder = GetParentPath(m_order.output);
        return true;
    });
}

void PDFWizard::AddDocumentPage(PDFKind kind)
{
    const auto options = m_browser.GetOptions()->Get<PDFOptions>().Lock();
    auto* const form = new CFormPage(LabelWidth);
    CPlaceField* place = nullptr;
    if (kind == PDFKind::Single) {
        place = PdfFile(options->singleFolder);
        form->AddRow(Str(266057, "Save as"), place);
    } else {
        place = new CPlaceField(CPlaceField::Kind::Folder);
        place->SetPath(
            options->separateFolder->isEmpty() ? GetKnownFolder(KnownFolder::Desktop) : options->separateFolder.Get());
        form->AddRow(Str(266058, "Save in"), place);
    }
    QCheckBox* const fullScreen = form->AddCheck(Str(266026, "Opens on the whole screen"), options->fullScreen);

    AddOutputPage(kind, form, [=, this] {
        if (!place->Check())
            return false;
        m_order.output = place->GetPath();
        m_order.fullScreen = fullScreen->isChecked();
        if (kind == PDFKind::Separate && AnyOutputExists(m_order.pictures, m_order.output)) {
            m_order.mayReplace = true;
            if (MirellMessageBox(this, Str(10391, "Some PDF files already exist in this folder. Replace them?"),
                    MessageButtons::OkCancel, MessageIcon::Question,
                    {.action = Str(281017, "Replace"), .defaultAnswer = MessageAnswer::Cancel})
                != MessageAnswer::Ok)
                return false;
        }
        const auto options = m_browser.GetOptions()->Get<PDFOptions>().Lock();
        options->fullScreen = m_order.fullScreen;
        if (kind == PDFKind::Single)
            options->singleFolder = GetParentPath(m_order.output);
        else
            options->separateFolder = m_order.output;
        return true;
    });
}

CResultPage::Result PDFWizard::Build(CWorkPage::Host& host) const
{
    const Result<QStringList> built
        = BuildPdf(m_order, [&host](int step, double part) { return host.OnProgress(step, part); });
    if (!built)
        return {.heading = Str(266027, "No PDF was created"),
            .details = {built.error().code == ECANCELED ? Str(266028, "You cancelled it.")
                                                        : QString::fromStdString(built.error().message)}};
    const QString& first = built->first();
    CResultPage::Result result{.heading = built->size() == 1
            ? Str(10356, "The PDF has been created.")
            : Str(266029, "%1 PDF files have been created.").arg(QLocale().toString(built->size()))};
    if (built->size() == 1)
        result.links.emplace_back(Str(266030, "Open the PDF"), first);
    result.links.emplace_back(Str(162142, "Open the folder"), GetParentPath(first));
    return result;
}
