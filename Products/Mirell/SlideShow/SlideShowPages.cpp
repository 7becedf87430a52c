#include "Products/Mirell/SlideShow/SlideShowPages.h"

#include "Common/Catalog/Folders/FieldPlaceholders.h"
#include "Common/ThemeLib/CMirellVisualStyle.h"
#include "Common/ThemeLib/Controls/CMirellColorButton.h"
#include "Common/ThemeLib/Controls/CMirellNumericEdit.h"
#include "Common/ThemeLib/FileDialogs.h"
#include "Common/ThemeLib/Look.h"
#include "Common/ThemeLib/Widgets.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/Controls/CMultiplePropertyPickerDialog.h"

#include <QCheckBox>
#include <QComboBox>
#include <QFontDialog>
#include <QLabel>
#include <QLineEdit>
#include <QListWidget>
#include <QToolButton>
#include <QVBoxLayout>

using namespace orv;
using namespace Qt::StringLiterals;

namespace {

constexpr int LabelWidth = 120, ChoiceWidth = 240;
constexpr int PreviewMs = 2000;
constexpr QSize PreviewSize(256, 144);

struct ChoiceText {
    int name, description;
};
constexpr ChoiceText s_choiceTexts[]
    = {{TextId(1439, "All items in the list"), TextId(1451, "Shows every file in the list.")},
        {TextId(1440, "All items in the list, with subfolders"),
            TextId(1452, "Shows every file in the list and everything")},
        {TextId(1443, "Selected files"), TextId(1455, "Shows only the files you selected.")},
        {TextId(1441, "Files in the selected folders"), TextId(1453, "Shows the files in the selected folders, but")},
        {TextId(1442, "Files in the selected folders, with subfolders"),
            TextId(1454, "Shows the files in the selected folders")},
        {TextId(1444, "Selected files and folders"), TextId(1456, "Shows the files you selected and the files")},
        {TextId(1445, "Selected files and folders, with subfolders"),
            TextId(1457, "Shows the files you selected and the files")},
        {TextId(1459, "All pictures of this window"), TextId(1458, "Shows the pictures of this window, with those in")},
        {TextId(221040, "Pictures in the basket"), TextId(221041, "Shows what is in the basket, in its order.")}};

QString Summary(const SlideCounts& counts)
{
    if (counts.folders)
        return counts.slides
            ? Str(1450, "Selected files: %1, selected folders: %2").arg(counts.slides).arg(counts.folders)
            : Str(1449, "Selected folders: %1").arg(counts.folders);
    return counts.slides ? Str(1448, "Selected files: %1").arg(counts.slides) : Str(1447, "No files are selected.");
}

QComboBox* Choice(const QStringList& texts, int current)
{
    auto* box = new QComboBox;
    box->addItems(texts);
    box->setCurrentIndex(current);
    return box;
}

// Two controls in the place of one field; the first has the room and the label's key.
QWidget* Pair(QWidget* first, QWidget* second)
{
    auto* field = new QWidget;
    auto* line = new QHBoxLayout(field);
    line->setContentsMargins(0, 0, 0, 0);
    line->addWidget(first, 1);
    line->addWidget(second);
    field->setFocusProxy(first);
    return field;
}

} // namespace

// ---- Files

CSlideShowFileSelectionPage::CSlideShowFileSelectionPage(const SlideSelection& selection, SlideChoice stored)
    : CFormPage(LabelWidth)
    , m_choice(new QComboBox)
{
    const SlideCounts counts = CountChosen(selection);
    for (const int choice : GetSlideChoices(selection))
        m_choice->addItem(Str(s_choiceTexts[choice].name), choice);
    m_choice->setCurrentIndex(std::max(m_choice->findData(stored.choice), 0));
    QLabel* description = Note({});
    const auto describe = [this, description] {
        description->setText(Str(s_choiceTexts[m_choice->currentData().toInt()].description));
    };
    connect(m_choice, &QComboBox::currentIndexChanged, this, describe);
    describe();

    AddHeading(Summary(counts));
    AddRow(Str(122715, "Show"), m_choice);
    AddRow({}, description);
    m_isSettled = AddCheck(Str(122716, "Start without this question next time"), stored.isSettled);
}

SlideChoice CSlideShowFileSelectionPage::GetChoice() const
{
    return {m_choice->currentData().toInt(), m_isSettled->isChecked()};
}

// ---- Pictures

CSlideShowBasicPage::CSlideShowBasicPage(
    const SlideShowSettings& settings, CD3DSlideShow::Items samples, SlideShowUse use)
    : m_shown{.look = settings.look, .displayMs = PreviewMs}
    , m_samples(std::move(samples))
    , m_preview(new CD3DSlideShow(m_shown))
{
    m_preview->setFixedSize(PreviewSize);
    auto* columns = new QHBoxLayout(this);
    columns->setContentsMargins(0, 0, 0, 0);
    columns->setSpacing(24);
    columns->addLayout(MakeTransitions(settings));
    auto* right = new QVBoxLayout;
    right->addWidget(MakeForm(settings, use));
    right->addStretch();
    columns->addLayout(right, 1);

    connect(m_style, &QComboBox::currentIndexChanged, this, &CSlideShowBasicPage::UpdatePreview);
    connect(m_colours, &QComboBox::currentIndexChanged, this, &CSlideShowBasicPage::UpdatePreview);
    connect(m_background, &CMirellColorButton::ColorChanged, this, &CSlideShowBasicPage::UpdatePreview);
    connect(m_enlargesPictures, &QCheckBox::toggled, this, &CSlideShowBasicPage::UpdatePreview);
    connect(m_transitions, &QListWidget::itemChanged, this, &CSlideShowBasicPage::UpdatePreview);
    UpdatePreview();
}

QLayout* CSlideShowBasicPage::MakeTransitions(const SlideShowSettings& settings)
{
    m_transitions = new QListWidget;
    m_transitions->setAccessibleName(Str(122726, "Transitions"));
    m_transitions->setProperty(StyleMark::Framed, true);
    m_transitions->setFixedWidth(PreviewSize.width());
    m_transitions->setMinimumHeight(int(std::size(SlideTransitionNames)) * Look::RowHeight + 2 * Look::Step);
    for (const auto& [text, transition] : SlideTransitionNames)
        (new QListWidgetItem(Str(text), m_transitions))
            ->setCheckState(std::ranges::count(settings.transitions, transition) ? Qt::Checked : Qt::Unchecked);
    m_all = PushButton(Str(122728, "All"));
    m_none = PushButton(Str(1542, "None"));
    connect(m_all, &QPushButton::clicked, this, [this] { CheckAll(Qt::Checked); });
    connect(m_none, &QPushButton::clicked, this, [this] { CheckAll(Qt::Unchecked); });

    auto* buttons = new QHBoxLayout;
    buttons->setSpacing(8);
    buttons->addWidget(m_all);
    buttons->addWidget(m_none);
    auto* column = new QVBoxLayout;
    column->setSpacing(Look::RowGap);
    column->addWidget(Heading(Str(122726, "Transitions")));
    column->addWidget(m_preview);
    column->addWidget(m_transitions, 1);
    column->addLayout(buttons);
    return column;
}

QWidget* CSlideShowBasicPage::MakeForm(const SlideShowSettings& settings, SlideShowUse use)
{
    auto* form = new CFormPage(LabelWidth);
    form->AddHeading(Str(122740, "Time and order"));
    m_delay = new CMirellIntegerEdit(
        1, SlideShowSettings::MostSeconds, settings.displayMs / 1000, Str(122714, "%1 s").arg(QString()));
    form->AddRow(Str(122741, "Each picture"), m_delay, 90);
    m_order = Choice({Str(122719, "Forward"), Str(122720, "Backward"), Str(122721, "Random")}, int(settings.order));
    form->AddRow(Str(122718, "Order"), m_order, ChoiceWidth);
    m_repeat = form->AddCheck(Str(122724, "Start again at the end"), settings.repeat);

    form->AddHeading(Str(122742, "Screen"));
    QStringList styles;
    for (const int text : SlideStyleTexts)
        styles.append(Str(text));
    m_style = Choice(styles, int(settings.look.style));
    form->AddRow(Str(122717, "Style"), m_style, ChoiceWidth);
    QStringList colours;
    for (const int text : SlideColourTexts)
        colours.append(Str(text));
    m_colours = Choice(colours, int(settings.look.colours));
    form->AddRow(Str(143149, "Effect"), m_colours, ChoiceWidth);
    m_background = new CMirellColorButton(Str(122722, "Background"), settings.look.background);
    form->AddRow(Str(122722, "Background"), m_background, m_background->sizeHint().width());
    m_enlargesPictures = form->AddCheck(Str(122723, "Enlarge small pictures"), settings.look.enlargesPictures);
    m_enlargesFilms = form->AddCheck(Str(122743, "Enlarge small videos"), settings.look.enlargesFilms);
    m_autoHide = form->AddCheck(Str(122725, "Hide the controls while the mouse rests"), settings.autoHide);
    if (use == SlideShowUse::ScreenSaver) { // it has no end, no films and no controls
        m_repeat->setChecked(true);
        for (QCheckBox* const box : {m_repeat, m_enlargesFilms, m_autoHide})
            box->hide();
    }
    return form;
}

void CSlideShowBasicPage::CheckAll(Qt::CheckState state)
{
    for (int row = 0; row < m_transitions->count(); ++row)
        m_transitions->item(row)->setCheckState(state);
    m_transitions->setFocus(); // the button is off now
}

void CSlideShowBasicPage::Apply(SlideShowSettings& settings) const
{
    settings.transitions.clear();
    for (int row = 0; row < m_transitions->count(); ++row)
        if (m_transitions->item(row)->checkState() == Qt::Checked)
            settings.transitions.push_back(SlideTransitionNames[row].transition);
    settings.displayMs = m_delay->value() * 1000;
    settings.order = SlideOrder(m_order->currentIndex());
    settings.repeat = m_repeat->isChecked();
    settings.look.style = SlideStyle(m_style->currentIndex());
    settings.look.colours = SlideColours(m_colours->currentIndex());
    settings.look.background = m_background->GetColor();
    settings.look.enlargesPictures = m_enlargesPictures->isChecked();
    settings.look.enlargesFilms = m_enlargesFilms->isChecked();
    settings.autoHide = m_autoHide->isChecked();
}

void CSlideShowBasicPage::SetPreviewTexts(const SlideText& header, const SlideText& footer)
{
    m_shown.look.header = header;
    m_shown.look.footer = footer;
    UpdatePreview();
}

void CSlideShowBasicPage::UpdatePreview()
{
    SlideShowSettings chosen = m_shown;
    Apply(chosen);
    m_shown.look = chosen.look;
    m_shown.transitions = chosen.transitions;
    m_all->setEnabled(int(chosen.transitions.size()) < m_transitions->count());
    m_none->setEnabled(!chosen.transitions.empty());
    if (m_shown != m_preview->GetSettings())
        m_preview->Change(m_shown);
}

void CSlideShowBasicPage::showEvent(QShowEvent* /*event*/)
{
    m_preview->Play();
    if (!m_samples.empty())
        m_preview->Start(std::exchange(m_samples, {}));
}

void CSlideShowBasicPage::hideEvent(QHideEvent* /*event*/)
{
    m_preview->Pause();
}

// ---- Texts

CSlideShowTextPage::CSlideShowTextPage(const QString& name, const SlideText& text, Parts parts)
    : m_font(text.font)
    , m_isOn(new QCheckBox(name))
    , m_hasBox(new QCheckBox(Str(122735, "Box behind the text")))
    , m_edit(new QLineEdit(text.text))
    , m_align(Choice({Str(718, "Left"), Str(720, "Centre"), Str(719, "Right")}, int(text.align)))
    , m_fontButton(PushButton({}))
    , m_colour(new CMirellColorButton(Str(122734, "Text colour"), text.colour))
    , m_boxColour(new CMirellColorButton(Str(122736, "Box colour"), text.boxColour))
{
    QPushButton* fields = PushButton(Str(122732, "Insert properties…"));
    m_edit->setAccessibleName(Str(122744, "Text"));
    m_fontButton->setAccessibleName(Str(122733, "Font"));
    auto* form = new CFormPage(LabelWidth);
    if (parts == Parts::All)
        form->AddRow(Str(122744, "Text"), Pair(m_edit, fields));
    else
        Hide({m_edit, fields});
    form->AddRow(Str(122745, "Alignment"), m_align, ChoiceWidth);
    form->AddRow(Str(122733, "Font"), Pair(m_fontButton, m_colour), ChoiceWidth);
    form->AddRow({}, Pair(m_hasBox, m_boxColour), ChoiceWidth);
    auto* column = new QVBoxLayout(this);
    column->setContentsMargins(0, 0, 0, 0);
    column->setSpacing(Look::RowGap);
    column->addWidget(parts == Parts::All ? static_cast<QWidget*>(m_isOn) : Heading(name), 0, Qt::AlignLeft);
    if (parts == Parts::LookOnly)
        Hide({m_isOn});
    column->addWidget(form);

    m_isOn->setFont(Look::Strong());
    m_isOn->setChecked(text.isOn);
    form->setEnabled(text.isOn);
    m_hasBox->setChecked(text.hasBox);
    m_boxColour->setEnabled(text.hasBox);
    ShowFont();
    connect(m_isOn, &QCheckBox::toggled, form, &QWidget::setEnabled);
    connect(m_hasBox, &QCheckBox::toggled, m_boxColour, &QWidget::setEnabled);
    connect(fields, &QPushButton::clicked, this, [this] { InsertFieldPlaceholders(*m_edit); });
    connect(m_fontButton, &QPushButton::clicked, this, &CSlideShowTextPage::ChooseFont);

    for (QCheckBox* const box : {m_isOn, m_hasBox})
        connect(box, &QCheckBox::toggled, this, &CSlideShowTextPage::Changed);
    for (CMirellColorButton* const colour : {m_colour, m_boxColour})
        connect(colour, &CMirellColorButton::ColorChanged, this, &CSlideShowTextPage::Changed);
    connect(m_edit, &QLineEdit::textChanged, this, &CSlideShowTextPage::Changed);
    connect(m_align, &QComboBox::currentIndexChanged, this, &CSlideShowTextPage::Changed);
}

SlideText CSlideShowTextPage::GetText() const
{
    return {m_isOn->isChecked(), m_edit->text(), SlideTextAlign(m_align->currentIndex()), m_font, m_colour->GetColor(),
        m_hasBox->isChecked(), m_boxColour->GetColor()};
}

void CSlideShowTextPage::Hide(std::initializer_list<QWidget*> unused)
{
    for (QWidget* const widget : unused) {
        widget->setParent(this);
        widget->hide();
    }
}

void InsertFieldPlaceholders(QLineEdit& edit)
{
    CMultiplePropertyPickerDialog picker(
        edit.window(), Str(122731, "Insert properties"), [](const FieldInfo&) { return true; });
    if (picker.exec() != QDialog::Accepted)
        return;
    QStringList placeholders;
    for (const METADATA_TAG field : picker.GetFields())
        placeholders.append(GetFieldPlaceholder(field));
    edit.insert(placeholders.join(u' '));
    edit.setFocus();
}

void CSlideShowTextPage::ChooseFont()
{
    bool isChosen = false;
    const QFont font
        = QFontDialog::getFont(&isChosen, m_font, window(), Str(122733, "Font"), QFontDialog::DontUseNativeDialog);
    if (isChosen)
        m_font = font;
    ShowFont();
    Q_EMIT Changed();
}

void CSlideShowTextPage::ShowFont()
{
    m_fontButton->setText(u"%1 %2"_s.arg(m_font.family()).arg(m_font.pointSize()));
}

// ---- Music

CSlideShowAdvancedPage::CSlideShowAdvancedPage(const SlideShowSettings& settings, SlideShowUse use)
    : CFormPage(LabelWidth)
    , m_music(new QLineEdit(settings.musicFolder))
{
    m_music->setClearButtonEnabled(true);
    m_music->setAccessibleName(Str(21621, "Music folder"));
    if (use == SlideShowUse::Show) {
        QToolButton* choose = IconButton(u"folder2-open"_s, Str(122746, "Choose the music folder"));
        connect(choose, &QToolButton::clicked, this, [this] {
            if (const QString folder = BrowseForFolderDialog(this, m_music->text(), Str(21621, "Music folder"));
                !folder.isEmpty())
                m_music->setText(folder);
        });
        AddRow(Str(21621, "Music folder"), Pair(m_music, choose));
        AddNote(Str(122747, "Its songs play one after the other"));
    } else {
        m_music->setParent(this);
        m_music->hide();
    }
    m_playsItemSounds = AddCheck(Str(122748, "Play sounds of the pictures"), settings.playsItemSounds);
    AddNote(Str(122749, "Spoken notes that the camera has put beside"));
}

void CSlideShowAdvancedPage::Apply(SlideShowSettings& settings) const
{
    settings.musicFolder = ExpandHome(m_music->text());
    settings.playsItemSounds = m_playsItemSounds->isChecked();
}
