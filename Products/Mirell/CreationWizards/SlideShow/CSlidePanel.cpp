#include "Products/Mirell/CreationWizards/SlideShow/CSlidePanel.h"

#include "Common/ThemeLib/CMirellDialog.h"
#include "Common/ThemeLib/Controls/CMirellNumericEdit.h"
#include "Common/ThemeLib/Look.h"
#include "Common/ThemeLib/Widgets.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/CreationWizards/SlideShow/CSoundChoice.h"
#include "Products/Mirell/SlideShow/FileSlides.h"
#include "Products/Mirell/SlideShow/SlideShowPages.h"

#include <QComboBox>
#include <QLineEdit>

using namespace orv;

namespace {

constexpr QSize PreviewSize(256, 160);
constexpr int PreviewMs = 2000, MsPerSecond = 1000;
constexpr int MostTransitionSeconds = 99, MostSlideSeconds = 30;

// Movies know them by their names. Those that the player has too keep its numbers.
constexpr SlideTransitionName FlashTransitions[] = {{TextId(21689, "Doors"), SlideTransition::Doors},
    {TextId(21618, "Fade"), SlideTransition::Fade}, {TextId(21691, "Iris"), SlideTransition::Iris},
    {TextId(21620, "Slide"), SlideTransition::Slide}, {TextId(21690, "Stretch"), SlideTransition::Squeeze}};

int FindNumber(const QString& name)
{
    for (int number = 0; const auto& [text, transition] : SlideTransitionNames) {
        if (Str(text) == name)
            return number;
        ++number;
    }
    return SlideRecord::NoTransition;
}

std::vector<SlideTransition> GetFlashTransitions(const QString& name, bool isAny)
{
    std::vector<SlideTransition> transitions;
    for (const auto& [text, transition] : FlashTransitions)
        if (isAny || Str(text) == name)
            transitions.push_back(transition);
    return transitions;
}

CMirellIntegerEdit* Seconds(int most, const QString& name)
{
    auto* const box = new CMirellIntegerEdit(1, most, 1, Str(122714, "%1 s").arg(QString()));
    box->setAccessibleName(name);
    return box;
}

// What fits into a column beside the list.
void AddField(QVBoxLayout& column, const QString& label, QWidget* field)
{
    auto* const name = new QLabel(label);
    name->setBuddy(field);
    column.addWidget(name);
    column.addWidget(field);
}

} // namespace

CSlidePanel::CSlidePanel(const CTorvelFileList& pictures)
    : m_pictures(pictures)
    , m_preview(new CD3DSlideShow({.transitions = {}, .displayMs = PreviewMs}))
    , m_transition(new QComboBox)
    , m_transitionSeconds(Seconds(MostTransitionSeconds, Str(149, "Transition duration")))
    , m_slideSeconds(Seconds(MostSlideSeconds, Str(148, "Slide duration")))
    , m_words(new QWidget)
    , m_caption(new QLineEdit)
    , m_sound(new CSoundChoice)
{
    setFixedWidth(PreviewSize.width());
    m_preview->setFixedSize(PreviewSize);
    auto* const column = new QVBoxLayout(this);
    column->setContentsMargins({});
    column->setSpacing(Look::Step + 2);
    column->addWidget(m_preview);
    column->addWidget(Note(Str(266006, "For the selected pictures; for all when none is selected.")));
    AddField(*column, Str(266530, "Transition to the next picture"), m_transition);
    auto* const times = new QHBoxLayout;
    times->setSpacing(Look::RowGap);
    for (const auto& [name, box] :
        {std::pair(Str(266531, "It takes"), m_transitionSeconds), {Str(266532, "Picture stays"), m_slideSeconds}}) {
        auto* const half = new QVBoxLayout;
        half->setSpacing(Look::Step);
        AddField(*half, name, box);
        times->addLayout(half);
    }
    column->addLayout(times);

    auto* const words = new QVBoxLayout(m_words);
    words->setContentsMargins({});
    words->setSpacing(Look::Step + 2);
    QToolButton* const fields = IconButton(QStringLiteral("tags"), Str(122732, "Insert properties…"));
    auto* const line = new QHBoxLayout;
    line->addWidget(m_caption, 1);
    line->addWidget(fields);
    m_caption->setAccessibleName(Str(1545, "Caption"));
    auto* const name = new QLabel(Str(1545, "Caption"));
    name->setBuddy(m_caption);
    words->addWidget(name);
    words->addLayout(line);
    AddField(*words, Str(1546, "Audio"), m_sound);
    column->addWidget(m_words);
    column->addStretch();

    connect(m_transition, &QComboBox::activated, this, [this] {
        const QString name = m_transition->currentIndex() ? m_transition->currentText() : QString();
        const int number = m_transition->currentData().toInt();
        Change([&](CGaldenoFile& slide) {
            slide.transition = number;
            slide.transitionName = name;
        });
        ShowPreview();
    });
    connect(m_transitionSeconds, &CMirellIntegerEdit::valueChanged, this, [this] {
        Change([this](CGaldenoFile& slide) { slide.transitionMs = m_transitionSeconds->value() * MsPerSecond; });
    });
    connect(m_slideSeconds, &CMirellIntegerEdit::valueChanged, this,
        [this] { Change([this](CGaldenoFile& slide) { slide.slideMs = m_slideSeconds->value() * MsPerSecond; }); });
    connect(m_caption, &QLineEdit::textChanged, this,
        [this](const QString& text) { Change([&text](CGaldenoFile& slide) { slide.caption = text; }); });
    connect(fields, &QToolButton::clicked, this, [this] { InsertFieldPlaceholders(*m_caption); });
    connect(m_sound, &CSoundChoice::Changed, this, [this] {
        Change([this](CGaldenoFile& slide) {
            slide.audio = m_sound->GetAudio();
            slide.audioFile = m_sound->GetFile();
        });
    });
    connect(&pictures, &CChosenItems::Changed, this, &CSlidePanel::ShowSelection);
    SetKind(ShowKind::Program);
}

CSlidePanel::~CSlidePanel() = default;

void CSlidePanel::SetKind(ShowKind kind)
{
    const bool isFlash = kind == ShowKind::Flash;
    m_kind = kind;
    m_transition->clear();
    m_transition->addItem(Str(1542, "None"), SlideRecord::NoTransition);
    if (isFlash)
        for (const auto& [text, transition] : FlashTransitions)
            m_transition->addItem(Str(text), FindNumber(Str(text)));
    else
        for (int number = 0; const auto& [text, transition] : SlideTransitionNames)
            m_transition->addItem(Str(text), number++);
    m_transition->addItem(Str(1543, "Random"), SlideRecord::AnyTransition);
    if (isFlash) // what movies don't have
        for (auto& [path, slide] : m_chosen)
            if (m_transition->findText(slide.transitionName) < 0) {
                slide.transition = SlideRecord::NoTransition;
                slide.transitionName.clear();
            }
    m_words->setVisible(!isFlash);
    ShowSelection();
}

CDirRefTable CSlidePanel::GetMeant() const
{
    const CDirRefTable selected = m_pictures.List().GetSelection();
    return selected.IsEmpty() ? m_pictures.GetEntries() : selected;
}

CGaldenoFile CSlidePanel::GetSlide(const DirEntryRefCountPtr& entry) const
{
    const auto found = m_chosen.find(entry->GetPath());
    CGaldenoFile slide = found == m_chosen.end() ? CGaldenoFile() : found->second;
    slide.entry = entry;
    return slide;
}

void CSlidePanel::Change(const std::function<void(CGaldenoFile&)>& change)
{
    for (const DirEntryRefCountPtr& picture : GetMeant()) {
        CGaldenoFile slide = GetSlide(picture);
        change(slide);
        m_chosen[picture->GetPath()] = slide;
    }
}

void CSlidePanel::SetSlides(const std::vector<CGaldenoFile>& slides)
{
    m_chosen.clear();
    for (const CGaldenoFile& slide : slides)
        m_chosen[slide.entry->GetPath()] = slide;
    ShowSelection();
}

std::vector<CGaldenoFile> CSlidePanel::GetSlides() const
{
    std::vector<CGaldenoFile> slides;
    for (const DirEntryRefCountPtr& picture : m_pictures.GetEntries())
        slides.push_back(GetSlide(picture));
    return slides;
}

// When they differ, what the first one has.
void CSlidePanel::ShowSelection()
{
    const CDirRefTable meant = GetMeant();
    setEnabled(!meant.IsEmpty());
    const CGaldenoFile slide = meant.IsEmpty() ? CGaldenoFile() : GetSlide(meant[0]);
    const QSignalBlocker onlyShown[]
        = {QSignalBlocker(m_transitionSeconds), QSignalBlocker(m_slideSeconds), QSignalBlocker(m_caption)};
    m_transition->setCurrentIndex(
        std::max(slide.transitionName.isEmpty() ? m_transition->findData(slide.transition)
                                                : m_transition->findText(slide.transitionName),
            0));
    m_transitionSeconds->setValue(slide.transitionMs / MsPerSecond);
    m_slideSeconds->setValue(slide.slideMs / MsPerSecond);
    if (m_caption->text() != slide.caption)
        m_caption->setText(slide.caption);
    m_sound->Show(slide.audio, slide.audioFile);
    ShowPreview();
}

// The picture and the one behind it, in turns.
void CSlidePanel::ShowPreview()
{
    const CDirRefTable meant = GetMeant(), all = m_pictures.GetEntries();
    if (!isVisible() || all.GetCount() < 2)
        return;
    SlideShowSettings settings = m_preview->GetSettings();
    const int number = m_transition->currentData().toInt();
    settings.transitions = m_kind == ShowKind::Flash
        ? GetFlashTransitions(m_transition->currentText(), number == SlideRecord::AnyTransition)
        : GetTransitionsOf(number);
    const DirEntryRefCountPtr first = meant[0], next = all[(all.Find(first) + 1) % all.GetCount()];
    if (m_previewed.IsEmpty() || m_previewed[0] != first || m_previewed[1] != next) {
        m_previewed = CDirRefTable({first, next});
        m_preview->Restart({MakeFileSlide(first->GetPath(), first), MakeFileSlide(next->GetPath(), next)});
    }
    if (settings != m_preview->GetSettings())
        m_preview->Change(settings);
}

void CSlidePanel::showEvent(QShowEvent* /*event*/)
{
    m_preview->Play();
    ShowPreview();
}

void CSlidePanel::hideEvent(QHideEvent* /*event*/)
{
    m_preview->Pause();
    m_sound->Show(m_sound->GetAudio(), m_sound->GetFile()); // quiet
}
