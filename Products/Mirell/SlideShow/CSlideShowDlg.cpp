#include "Products/Mirell/SlideShow/CSlideShowDlg.h"

#include "Common/Settings/COptions.h"
#include "Common/ThemeLib/Look.h"
#include "Common/ThemeLib/Widgets.h"
#include "Common/Utils/BrowseForFolder.h"
#include "Common/Utils/QtValues.h"
#include "Products/Mirell/SlideShow/CSlideTextField.h"

#include <QCheckBox>
#include <QColorDialog>
#include <QComboBox>
#include <QLabel>
#include <QLineEdit>
#include <QListWidget>
#include <QPainter>
#include <QPushButton>
#include <QSpinBox>
#include <QToolButton>
#include <QVBoxLayout>

using namespace orv;

namespace {

constexpr int s_styleTexts[] = {122729, 21537, 21538, 21545, 21539};
constexpr int PreviewMs = 2000;

struct ChoiceText {
    int name, description;
};
constexpr ChoiceText s_choiceTexts[] = {{1439, 1451}, {1440, 1452}, {1443, 1455}, {1441, 1453}, {1442, 1454},
    {1444, 1456}, {1445, 1457}, {1446, 1458}, {1459, 1458}};

std::vector<int> ChoicesFor(SlideSelectionKind kind)
{
    switch (kind) {
    case SlideSelectionKind::Files:
        return {0, 1, 2};
    case SlideSelectionKind::Folders:
        return {0, 1, 3, 4};
    case SlideSelectionKind::FilesAndFolders:
        return {0, 1, 2, 5, 6, 3, 4};
    default:
        return {0, 1};
    }
}

// Each kind of selection has its own pair.
struct ChoiceOptions {
    Option<int> CSlideShowOptions::*choice;
    Option<bool> CSlideShowOptions::*isSettled;
};
constexpr ChoiceOptions s_choiceOptions[] = {
    {&CSlideShowOptions::noSel, &CSlideShowOptions::noSelDontAsk},
    {&CSlideShowOptions::media, &CSlideShowOptions::mediaDontAsk},
    {&CSlideShowOptions::folder, &CSlideShowOptions::folderDontAsk},
    {&CSlideShowOptions::mediaFolder, &CSlideShowOptions::mediaFolderDontAsk},
};

constexpr Qt::AlignmentFlag s_alignments[] = {Qt::AlignLeft, Qt::AlignHCenter, Qt::AlignRight};

SlideText LoadText(const CSlideShowOptions::Text& stored)
{
    SlideText text;
    text.text = stored.text;
    text.align = s_alignments[std::clamp<int>(stored.align, 0, 2)];
    if (!stored.font->isEmpty())
        text.font.fromString(stored.font);
    text.colour = ToQColor(stored.fontColor);
    text.hasBox = stored.useBG;
    text.boxColour = ToQColor(stored.bgColor);
    return text;
}

void SaveText(const SlideText& text, CSlideShowOptions::Text& stored)
{
    stored.text = text.text;
    stored.align = int(std::ranges::find(s_alignments, text.align) - s_alignments);
    stored.font = text.font.toString();
    stored.fontColor = ToColorRef(text.colour);
    stored.useBG = text.hasBox;
    stored.bgColor = ToColorRef(text.boxColour);
}

} // namespace

SlideShowSettings LoadSlideShowSettings(COptions& options)
{
    const auto stored = options.Get<CSlideShowOptions>().Lock();
    SlideShowSettings settings;
    for (size_t style = 1; style < std::size(s_styleTexts); ++style)
        if (stored->theme == Str(s_styleTexts[style]))
            settings.look.style = SlideStyle(style);
    for (const auto& [text, transition] : SlideTransitionNames)
        if (stored->transitions->contains(Str(text)))
            settings.transitions.push_back(transition);
    settings.look.background = ToQColor(stored->bgColor);
    settings.look.enlarges = stored->stretchImages;
    settings.look.header = LoadText(stored->header);
    settings.look.footer = LoadText(stored->footer);
    settings.autoHide = stored->autoHide;
    settings.repeat = stored->repeat;
    settings.order = SlideOrder(std::clamp<int>(stored->direction, 0, 2));
    settings.musicFolder = stored->musicFolder;
    settings.displayMs = std::clamp<int>(stored->delay, 1, 30) * 1000;
    return settings;
}

SlideChoice SlideChoiceOf(COptions& options, SlideSelectionKind kind)
{
    if (kind == SlideSelectionKind::ListingOnly)
        return {0, true};
    const auto stored = options.Get<CSlideShowOptions>().Lock();
    const auto& [choice, isSettled] = s_choiceOptions[size_t(kind)];
    return {(*stored).*choice, (*stored).*isSettled};
}

CSlideShowDlg::CSlideShowDlg(QWidget* owner, COptions& options, const SlideSelection& selection)
    : CMirellDialog(owner, Str(39), 720)
    , m_options(options)
    , m_selection(selection)
    , m_kind(Classify(selection))
{
    const SlideShowSettings settings = LoadSlideShowSettings(options);
    m_background = settings.look.background;

    auto* page = new CFormPage(130);
    if (m_kind != SlideSelectionKind::ListingOnly)
        AddChoices(*page);
    m_delay = new QSpinBox;
    m_delay->setRange(1, 30);
    m_delay->setValue(settings.displayMs / 1000);
    page->AddRow(Str(32048), m_delay, 80);
    m_style = new QComboBox;
    for (const int text : s_styleTexts)
        m_style->addItem(Str(text));
    m_style->setCurrentIndex(int(settings.look.style));
    page->AddRow(Str(122717), m_style);
    m_order = new QComboBox;
    m_order->addItems({Str(122719), Str(122720), Str(122721)});
    m_order->setCurrentIndex(int(settings.order));
    page->AddRow(Str(122718), m_order);
    m_colour = new QPushButton;
    m_colour->setAutoDefault(false);
    page->AddRow(Str(122722), m_colour, 80);
    m_header = new CSlideTextField(Str(10607), settings.look.header);
    m_footer = new CSlideTextField(Str(10608), settings.look.footer);
    page->AddRow(Str(10607), m_header);
    page->AddRow(Str(10608), m_footer);
    page->AddRow(Str(21621), MakeMusic());
    m_enlarges = page->AddCheck(Str(122723), settings.look.enlarges);
    m_repeat = page->AddCheck(Str(122724), settings.repeat);
    m_autoHide = page->AddCheck(Str(122725), settings.autoHide);

    m_preview = new CD3DSlideShow(settings, this);
    m_preview->setFixedSize(304, 171);
    auto* right = new QVBoxLayout;
    right->setSpacing(Look::RowGap);
    right->addWidget(m_preview);
    right->addWidget(MakeTransitions(), 1);

    auto* columns = new QHBoxLayout;
    columns->setSpacing(2 * Look::GroupGap);
    auto* left = new QVBoxLayout;
    left->addWidget(page);
    left->addStretch();
    columns->addLayout(left, 1);
    columns->addLayout(right);
    Body()->addLayout(columns);
    SetAction(Str(122727));

    connect(m_colour, &QPushButton::clicked, this, &CSlideShowDlg::ChooseColour);
    connect(m_style, &QComboBox::currentIndexChanged, this, &CSlideShowDlg::ShowPreview);
    connect(m_header, &CSlideTextField::Changed, this, &CSlideShowDlg::ShowPreview);
    connect(m_footer, &CSlideTextField::Changed, this, &CSlideShowDlg::ShowPreview);
    connect(m_enlarges, &QCheckBox::toggled, this, &CSlideShowDlg::ShowPreview);
    connect(m_transitions, &QListWidget::itemChanged, this, &CSlideShowDlg::ShowPreview);
    ShowPreview();

    // The first of the files themselves.
    CD3DSlideShow::Items items = CollectSlides(2, selection);
    if (items.size() < 2)
        items = CollectSlides(0, selection);
    items.resize(std::min<size_t>(items.size(), 6));
    if (items.size() > 1)
        m_preview->Start(items);
}

void CSlideShowDlg::AddChoices(CFormPage& page)
{
    const SlideChoice stored = SlideChoiceOf(m_options, m_kind);
    m_choice = new QComboBox;
    for (const int choice : ChoicesFor(m_kind)) {
        m_choice->addItem(Str(s_choiceTexts[choice].name), choice);
        m_choice->setItemData(m_choice->count() - 1, Str(s_choiceTexts[choice].description), Qt::ToolTipRole);
    }
    m_choice->setCurrentIndex(std::max(m_choice->findData(stored.choice), 0));
    page.AddRow(Str(122715), m_choice);
    m_isSettled = page.AddCheck(Str(122716), stored.isSettled);
}

QWidget* CSlideShowDlg::MakeTransitions()
{
    auto* group = new QWidget;
    auto* column = new QVBoxLayout(group);
    column->setContentsMargins(0, 0, 0, 0);
    auto* line = new QHBoxLayout;
    line->addWidget(Heading(Str(122726)), 1);
    auto* all = TextButton(QStringLiteral("check-all"), Str(122728));
    auto* none = TextButton(QStringLiteral("x"), Str(1542));
    connect(all, &QToolButton::clicked, this, [this] { CheckAll(Qt::Checked); });
    connect(none, &QToolButton::clicked, this, [this] { CheckAll(Qt::Unchecked); });
    line->addWidget(all);
    line->addWidget(none);
    column->addLayout(line);

    m_transitions = new QListWidget;
    m_transitions->setAccessibleName(Str(122726));
    m_transitions->setMinimumHeight(190);
    const QStringList chosen = m_options.Get<CSlideShowOptions>()->transitions;
    for (const auto& [text, transition] : SlideTransitionNames) {
        auto* item = new QListWidgetItem(Str(text), m_transitions);
        item->setData(Qt::UserRole, int(transition));
        item->setCheckState(chosen.contains(item->text()) ? Qt::Checked : Qt::Unchecked);
    }
    column->addWidget(m_transitions, 1);
    return group;
}

QWidget* CSlideShowDlg::MakeMusic()
{
    auto* field = new QWidget;
    auto* line = new QHBoxLayout(field);
    line->setContentsMargins(0, 0, 0, 0);
    m_music = new QLineEdit(m_options.Get<CSlideShowOptions>()->musicFolder);
    m_music->setClearButtonEnabled(true);
    m_music->setAccessibleName(Str(21621));
    field->setFocusProxy(m_music);
    auto* choose = IconButton(QStringLiteral("folder2-open"), Str(21621));
    connect(choose, &QToolButton::clicked, this, [this] {
        if (const QString folder = BrowseForFolderDialog(this, m_music->text(), Str(21621)); !folder.isEmpty())
            m_music->setText(folder);
    });
    line->addWidget(m_music, 1);
    line->addWidget(choose);
    return field;
}

void CSlideShowDlg::CheckAll(Qt::CheckState state)
{
    const QSignalBlocker once(m_transitions);
    for (int row = 0; row < m_transitions->count(); ++row)
        m_transitions->item(row)->setCheckState(state);
    ShowPreview();
    m_transitions->viewport()->update();
}

void CSlideShowDlg::ChooseColour()
{
    const QColor chosen = QColorDialog::getColor(m_background, this, Str(122722), QColorDialog::DontUseNativeDialog);
    if (!chosen.isValid())
        return;
    m_background = chosen;
    ShowPreview();
}

SlideShowSettings CSlideShowDlg::GetSettings() const
{
    SlideShowSettings settings;
    settings.look.style = SlideStyle(m_style->currentIndex());
    for (int row = 0; row < m_transitions->count(); ++row)
        if (const QListWidgetItem* item = m_transitions->item(row); item->checkState() == Qt::Checked)
            settings.transitions.push_back(SlideTransition(item->data(Qt::UserRole).toInt()));
    settings.look.background = m_background;
    settings.look.enlarges = m_enlarges->isChecked();
    settings.look.header = m_header->GetText();
    settings.look.footer = m_footer->GetText();
    return settings;
}

void CSlideShowDlg::ShowPreview()
{
    QPixmap swatch(48, 14);
    swatch.fill(m_background);
    m_colour->setIcon(swatch);
    m_colour->setIconSize(swatch.size());
    SlideShowSettings settings = GetSettings();
    settings.displayMs = PreviewMs;
    m_preview->Change(settings);
}

void CSlideShowDlg::accept()
{
    {
        const auto stored = m_options.Get<CSlideShowOptions>().Lock();
        QStringList transitions;
        for (int row = 0; row < m_transitions->count(); ++row)
            if (m_transitions->item(row)->checkState() == Qt::Checked)
                transitions.append(m_transitions->item(row)->text());
        stored->transitions = transitions;
        stored->theme = m_style->currentIndex() ? m_style->currentText() : QString();
        stored->bgColor = ToColorRef(m_background);
        SaveText(m_header->GetText(), stored->header);
        SaveText(m_footer->GetText(), stored->footer);
        stored->musicFolder = m_music->text();
        stored->delay = m_delay->value();
        stored->direction = m_order->currentIndex();
        stored->stretchImages = m_enlarges->isChecked();
        stored->repeat = m_repeat->isChecked();
        stored->autoHide = m_autoHide->isChecked();
        if (m_choice) {
            const auto& [choice, isSettled] = s_choiceOptions[size_t(m_kind)];
            (*stored).*choice = m_choice->currentData().toInt();
            (*stored).*isSettled = m_isSettled->isChecked();
        }
    }
    CMirellDialog::accept();
}
