#include "Products/Mirell/SlideShow/CSlideShowDlg.h"

#include "Common/Settings/COptions.h"
#include "Common/ThemeLib/Controls/CHyperLink.h"
#include "Common/ThemeLib/Look.h"
#include "Common/ThemeLib/Widgets.h"
#include "Common/Utils/CHelpLauncher.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/SlideShow/FileSlides.h"

#include <QCheckBox>
#include <QPainter>
#include <QPushButton>
#include <QShortcut>
#include <QStackedWidget>
#include <QTabBar>
#include <QToolButton>
#include <QVBoxLayout>

using namespace orv;
using namespace Qt::StringLiterals;

namespace {

constexpr int HelpTopic = 6000, SaverHelpTopic = 7000;
constexpr size_t MostSamples = 6;

QImage DrawLandscape(const QColor& sky, const QColor& land)
{
    QImage picture(480, 320, QImage::Format_RGB32);
    QPainter painter(&picture);
    painter.setRenderHint(QPainter::Antialiasing);
    painter.setPen(Qt::NoPen);
    QLinearGradient air(0, 0, 0, 240);
    air.setStops({{0, sky}, {1, sky.lighter(170)}});
    painter.fillRect(picture.rect(), air);
    painter.setBrush(Qt::white);
    painter.drawEllipse(QPoint(120 + sky.hue(), 90), 28, 28);
    painter.setBrush(land);
    painter.drawEllipse(QPoint(100, 340), 300, 150);
    painter.setBrush(land.darker(140));
    painter.drawEllipse(QPoint(440, 380), 320, 160);
    return picture;
}

// The first of the pictures themselves, or two drawn ones.
CD3DSlideShow::Items GetSamples(const SlideSelection& selection)
{
    for (const CDirRefTable* entries : {&selection.chosen, &selection.listing}) {
        CD3DSlideShow::Items items;
        for (const DirEntryRefCountPtr& entry : *entries)
            if (items.size() < MostSamples && entry->IsImage())
                items.push_back(MakeFileSlide(entry->GetPath(), entry));
        if (items.size() > 1)
            return items;
    }
    return {MakeSampleSlide(DrawLandscape(QColor(0x3C78B4), QColor(0x5A8C46))),
        MakeSampleSlide(DrawLandscape(QColor(0xC86432), QColor(0x503C50)))};
}

} // namespace

CSlideShowDlg::CSlideShowDlg(QWidget* owner, COptions& options, const SlideSelection& selection, SlideShowUse use)
    : CMirellDialog(
        owner, use == SlideShowUse::Show ? Str(39, "Slide show settings") : Str(1430, "Screen saver settings"), 760)
    , m_options(options)
    , m_use(use)
    , m_kind(CountChosen(selection).GetKind())
    , m_stored(LoadSlideShowSettings(options, use))
{
    MakeTabs();
    if (!selection.isListingOnly && use == SlideShowUse::Show)
        AddPage(Str(122750, "Files"),
            {m_files = new CSlideShowFileSelectionPage(selection, LoadSlideChoice(options, m_kind))});
    AddPage(Str(122751, "Pictures"), {m_basic = new CSlideShowBasicPage(m_stored, GetSamples(selection), use)});
    AddPage(Str(122752, "Texts"),
        {m_header = new CSlideShowTextPage(Str(122754, "Text at the top"), m_stored.look.header),
            m_footer = new CSlideShowTextPage(Str(122755, "Text at the bottom"), m_stored.look.footer)});
    AddPage(use == SlideShowUse::Show ? Str(122753, "Music") : Str(1546, "Audio"),
        {m_advanced = new CSlideShowAdvancedPage(m_stored, use)});
    MakeButtons();

    connect(m_tabs, &QTabBar::currentChanged, this, [this](int index) {
        m_basic->SetPreviewTexts(m_header->GetText(), m_footer->GetText());
        m_pages->setCurrentIndex(index);
    });
    m_tabs->setCurrentIndex(m_files ? 1 : 0);
}

void CSlideShowDlg::MakeTabs()
{
    m_tabs = new QTabBar;
    m_tabs->setDrawBase(false);
    m_tabs->setExpanding(false);
    auto* strip = new QWidget;
    strip->setAutoFillBackground(true);
    strip->setBackgroundRole(QPalette::Midlight); // the colour of bars
    auto* line = new QHBoxLayout(strip);
    line->setContentsMargins(Look::PaneMargin, 0, 0, 0);
    line->addWidget(m_tabs);
    line->addStretch();
    m_pages = new QStackedWidget;
    Body()->setContentsMargins(0, 0, 0, 0);
    Body()->setSpacing(0);
    Body()->addWidget(strip);
    Body()->addWidget(m_pages, 1);
    for (const auto& [key, step] : {std::pair(QKeySequence::NextChild, 1), std::pair(QKeySequence::PreviousChild, -1)})
        new QShortcut(key, this, [this, step = step] {
            m_tabs->setCurrentIndex((m_tabs->currentIndex() + step + m_tabs->count()) % m_tabs->count());
        });
}

void CSlideShowDlg::AddPage(const QString& name, std::initializer_list<QWidget*> parts)
{
    auto* page = new QWidget;
    auto* column = new QVBoxLayout(page);
    column->setContentsMargins(Look::DialogMargin, Look::DialogMargin, Look::DialogMargin, Look::DialogMargin);
    column->setSpacing(2 * Look::GroupGap);
    for (QWidget* part : parts)
        column->addWidget(part);
    column->addStretch();
    m_pages->addWidget(page);
    m_tabs->addTab(name);
}

void CSlideShowDlg::MakeButtons()
{
    const CHelpLauncher launcher(m_options.GetKeyPath());
    QToolButton* help = IconButton(u"question-circle"_s, Str(122756, "Help"));
    const int topic = m_use == SlideShowUse::Show ? HelpTopic : SaverHelpTopic;
    connect(
        help, &QToolButton::clicked, this, [this, launcher, topic] { OpenOrTell(this, launcher.GetAddress(topic)); });
    if (m_use == SlideShowUse::ScreenSaver) {
        QPushButton* dismiss = PushButton(Str(17421, "Cancel"));
        QPushButton* keep = PushButton(Str(122758, "Save"), ButtonKind::Default);
        connect(dismiss, &QPushButton::clicked, this, &QDialog::reject);
        connect(keep, &QPushButton::clicked, this, &CSlideShowDlg::accept);
        return SetButtons({help, nullptr, dismiss, keep});
    }
    m_saves = new QCheckBox(Str(122757, "Remember these settings"));
    m_saves->setChecked(true);
    QPushButton* cancel = PushButton(Str(17421, "Cancel"));
    QPushButton* save = PushButton(Str(122758, "Save"));
    QPushButton* start = PushButton(Str(122727, "Start"), ButtonKind::Default);
    SetButtons({help, m_saves, nullptr, cancel, save, start});

    connect(m_saves, &QCheckBox::toggled, save, &QWidget::setEnabled);
    connect(cancel, &QPushButton::clicked, this, &QDialog::reject);
    connect(save, &QPushButton::clicked, this, [this] {
        Save();
        reject(); // for later: no show now
    });
    connect(start, &QPushButton::clicked, this, &CSlideShowDlg::accept);
}

void CSlideShowDlg::BeginWithFiles()
{
    m_tabs->setCurrentIndex(0);
}

SlideShowSettings CSlideShowDlg::GetSettings() const
{
    SlideShowSettings settings = m_stored;
    m_basic->Apply(settings);
    m_advanced->Apply(settings);
    settings.look.header = m_header->GetText();
    settings.look.footer = m_footer->GetText();
    return settings;
}

SlideChoice CSlideShowDlg::GetChoice() const
{
    return m_files ? m_files->GetChoice() : SlideChoice();
}

void CSlideShowDlg::Save()
{
    if (m_files)
        SetSlideChoice(m_options, m_kind, GetChoice());
    SaveSlideShowSettings(m_options, GetSettings(), m_use);
}

void CSlideShowDlg::accept()
{
    if (!m_saves || m_saves->isChecked())
        Save();
    CMirellDialog::accept();
}
