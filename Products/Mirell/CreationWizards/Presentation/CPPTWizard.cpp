#include "Products/Mirell/CreationWizards/Presentation/CPPTWizard.h"

#include "Common/Platform/FileName.h"
#include "Common/Platform/Files.h"
#include "Common/Platform/KnownFolders.h"
#include "Common/Platform/Programs.h"
#include "Common/ThemeLib/Controls/CMirellNumericEdit.h"
#include "Common/ThemeLib/Look.h"
#include "Common/ThemeLib/MirellMessageBox.h"
#include "Common/ThemeLib/Widgets.h"
#include "Common/ThemeLib/Wizard/CPlaceField.h"
#include "Common/Utils/PathUtils.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/CreationWizards/Presentation/CSlidePreview.h"
#include "Products/Mirell/SlideShow/SlideShowPages.h"

#include <QCheckBox>
#include <QComboBox>
#include <QTabWidget>

using namespace orv;
using namespace Qt::StringLiterals;

namespace {

constexpr int HelpTopic = 16000, LabelWidth = 150, ChoiceWidth = 240;
constexpr int TextLabelWidth = 120; // that of CSlideShowTextPage

SlideText MakeStyle(const QString& text, int points, SlideTextAlign align)
{
    QFont font(u"Arial"_s);
    font.setPointSize(points);
    return {.isOn = true,
        .text = text,
        .align = align,
        .font = font,
        .colour = Qt::black,
        .hasBox = false,
        .boxColour = Qt::white};
}

} // namespace

CPPTWizard::CPPTWizard(IBrowser& browser)
    : CCreationWizard(browser, Str(266034, "Create a presentation"), HelpTopic)
    , m_pictures(AddPicturesPage())
{
    constexpr int titleSize = 28, captionSize = 14, notesSize = 12;
    m_presentation.title = MakeStyle(Str(21410, "<File:Name>"), titleSize, SlideTextAlign::Centre);
    m_presentation.caption = MakeStyle(Str(21409, "<Catalog:Caption>"), captionSize, SlideTextAlign::Centre);
    m_presentation.notes = MakeStyle(Str(21408, "<Catalog:Notes>"), notesSize, SlideTextAlign::Left);
    AddSlidesPage();
    AddTextsPage();
    AddBuildStep(Str(266035, "Presentation"),
        {Str(266009, "Preparing the pictures"), Str(266036, "Writing the presentation")},
        [this](CWorkPage::Host& host) { return Build(host); });
}

void CPPTWizard::AddSlidesPage()
{
    enum Base { Plain, Template, Existing };
    auto* const form = new CFormPage(LabelWidth);
    auto* const kind = new QComboBox;
    kind->addItems({Str(266037, "A new presentation"), Str(266038, "A new one from a template"),
        Str(266039, "Add to a copy of one that I have")});
    const QString filter = Str(266040, "Presentations (*.pptx *.potx *.ppsx *.ppt *.pot *.odp *.otp)");
    auto* const base = new CPlaceField(CPlaceField::Kind::OldFile, {}, filter);
    auto* const place = new QComboBox;
    place->addItems({Str(450, "At the beginning"), Str(451, "At the end")});
    auto* const count = new QComboBox;
    for (const SlideLayout& layout : SlideLayouts)
        count->addItem(QLocale().toString(layout.GetCount()));
    auto* const seconds = new CMirellIntegerEdit(0, 99, m_presentation.slideSeconds, u' ' + Str(1003, "s"));
    form->AddRow(Str(266041, "Make"), kind, ChoiceWidth);
    form->AddRow(Str(266042, "From the file"), base);
    form->AddRow(Str(266043, "New slides stand"), place, ChoiceWidth);
    form->AddRow(Str(266044, "Pictures on a slide"), count, ChoiceWidth / 2);
    form->AddRow(Str(266023, "Show each for"), seconds, ChoiceWidth / 2);
    QCheckBox* const links = form->AddCheck(Str(266045, "Link to the pictures instead of storing them"));
    const auto enable = [=] {
        base->setEnabled(kind->currentIndex() != Plain);
        place->setEnabled(kind->currentIndex() == Existing);
    };
    connect(kind, &QComboBox::currentIndexChanged, form, enable);
    enable();

    auto* const page = AddPage(new CAskingPage(Str(266046, "Slides"), {.onNext = [=, this] {
        const bool hasBase = kind->currentIndex() != Plain;
        if (hasBase && !base->Check())
            return false;
        m_presentation.base = hasBase ? base->GetPath() : QString();
        m_presentation.comesLast = kind->currentIndex() == Existing && place->currentIndex() == 1;
        m_presentation.layout = SlideLayouts[count->currentIndex()];
        m_presentation.slideSeconds = seconds->value();
        m_presentation.linksToFiles = links->isChecked();
        m_presentation.pictures = m_pictures->GetEntries();
        ShowTexts();
        return true;
    }}));
    page->Body()->addWidget(form);
    page->Body()->addStretch();
}

void CPPTWizard::AddTextsPage()
{
    auto* const page = AddPage(new CAskingPage(Str(266047, "Texts"), {.onNext = [this] {
        if (!m_output->Check())
            return false;
        if (m_output->GetPath() == m_presentation.base) {
            MirellMessageBox(this, Str(266048, "The presentation that is read stays as it is. Choose another name."));
            return false;
        }
        TakeTexts();
        m_presentation.output = m_output->GetPath();
        return true;
    }}));
    page->SetAction(Str(266018, "Create"));
    m_title = new CSlideShowTextPage(Str(266049, "Title"), m_presentation.title);
    m_caption = new CSlideShowTextPage(Str(1545, "Caption"), m_presentation.caption);
    m_notes = new CSlideShowTextPage(Str(266050, "Notes"), m_presentation.notes);
    m_tabs = new QTabWidget;
    for (const auto& [text, name] : {std::pair(m_title, Str(266049, "Title")),
             std::pair(m_caption, Str(1545, "Caption")), std::pair(m_notes, Str(266050, "Notes"))}) {
        text->layout()->setContentsMargins(0, Look::RowGap, 0, 0);
        static_cast<QVBoxLayout*>(text->layout())->addStretch();
        m_tabs->addTab(text, name);
        connect(text, &CSlideShowTextPage::Changed, this, [this] {
            TakeTexts();
            m_preview->Show(m_presentation);
        });
    }
    m_preview = new CSlidePreview;
    auto* const row = new QHBoxLayout;
    row->setSpacing(Look::DialogMargin);
    row->addWidget(m_tabs, 1);
    row->addWidget(m_preview, 0, Qt::AlignTop);
    page->Body()->addLayout(row);
    page->Body()->addSpacing(Look::GroupGap);
    auto* const form = new CFormPage(TextLabelWidth);
    m_output = new CPlaceField(CPlaceField::Kind::NewFile, u"pptx"_s, Str(266051, "Presentations (*.pptx)"));
    m_output->Suggest(PathCombine(GetKnownFolder(KnownFolder::Documents), Str(10548, "Pictures") + u".pptx"_s));
    form->AddRow(Str(266057, "Save as"), m_output);
    page->Body()->addWidget(form);
    page->Body()->addStretch();
}

void CPPTWizard::ShowTexts()
{
    for (const QWidget* const text : {m_title, m_notes})
        m_tabs->setTabVisible(m_tabs->indexOf(text), m_presentation.layout.GetCount() == 1);
    m_preview->Show(m_presentation);
}

void CPPTWizard::TakeTexts()
{
    m_presentation.title = m_title->GetText();
    m_presentation.caption = m_caption->GetText();
    m_presentation.notes = m_notes->GetText();
}

CResultPage::Result CPPTWizard::Build(CWorkPage::Host& host) const
{
    const Result<QStringList> built
        = m_presentation.Build([&host](int step, double part) { return host.OnProgress(step, part); });
    if (!built)
        return {.heading = Str(266052, "No presentation was created"),
            .details = {built.error().code == ECANCELED ? Str(266028, "You cancelled it.")
                                                        : QString::fromStdString(built.error().message)}};
    (void)OpenWithUserProgram(m_presentation.output); // without one the link says so
    CResultPage::Result result{.heading = Str(266053, "The presentation has been created."), .files = *built};
    if (!built->isEmpty())
        result.details = {Str(266054, "These pictures can't be read and were left out:")};
    result.links = {{Str(266055, "Open the presentation"), m_presentation.output},
        {Str(162142, "Open the folder"), GetParentPath(m_presentation.output)}};
    return result;
}
