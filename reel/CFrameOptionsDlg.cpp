#include "reel/CFrameOptionsDlg.h"

#include "Common/Platform/FileName.h"
#include "Common/Platform/Programs.h"
#include "Common/ThemeLib/Controls/CMirellFancySlider.h"
#include "Common/ThemeLib/FileDialogs.h"
#include "Common/ThemeLib/Look.h"
#include "Common/ThemeLib/MirellMessageBox.h"
#include "Common/ThemeLib/TextSize.h"
#include "Common/ThemeLib/Widgets.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/Chrome/Help.h"
#include "reel/CHideWnd.h"
#include "reel/CTFrameWnd.h"
#include "reel/SlideTimes.h"

#include <QCheckBox>
#include <QComboBox>
#include <QDir>
#include <QHBoxLayout>
#include <QLabel>
#include <QLineEdit>
#include <QPushButton>
#include <QScreen>
#include <QToolButton>

using namespace orv;
using namespace Qt::StringLiterals;

namespace {

constexpr int s_helpTopic = 11980;
const QString s_program = u"MirellReel"_s;

using DescribeValue = std::function<QString(double)>;

class CDescribedSlider final : public CMirellFancySlider {
public:
    explicit CDescribedSlider(DescribeValue describe)
        : m_describe(std::move(describe))
    {
    }
    [[nodiscard]] QString GetValueText() const override { return m_describe(GetValue()); }

private:
    const DescribeValue m_describe;
};

// A slider with its value in words beside it.
CMirellFancySlider* AddSlider(
    CFormPage& page, const QString& caption, double least, double greatest, double value, const DescribeValue& describe)
{
    auto* const slider = new CDescribedSlider(describe);
    slider->SetRange(least, greatest, value);
    slider->setAccessibleName(caption);
    auto* const words = new QLabel(describe(value));
    FixTextWidth(words, 80);
    const auto tell = [words, describe](double now) { words->setText(describe(now)); };
    QObject::connect(slider, &CValueControl::ValueChanging, words, tell);
    QObject::connect(slider, &CValueControl::ValueChanged, words, tell);

    auto* const row = new QWidget;
    auto* const layout = new QHBoxLayout(row);
    layout->setContentsMargins(0, 0, 0, 0);
    layout->addWidget(slider, 1);
    layout->addWidget(words);
    row->setFocusProxy(slider);
    page.AddRow(caption, row);
    return slider;
}

QComboBox* AddChoice(CFormPage& page, const QString& caption, const QStringList& choices, int chosen)
{
    auto* const box = new QComboBox;
    box->addItems(choices);
    box->setCurrentIndex(chosen);
    page.AddRow(caption, box, 180);
    return box;
}

} // namespace

QString SlideTimes::Describe(std::chrono::seconds time)
{
    const auto seconds = time.count(), minutes = seconds / 60;
    const QString unit = seconds == 1 ? Str(110, "second")
        : seconds < 60                ? Str(111, "seconds")
        : minutes == 1                ? Str(112, "minute")
                                      : Str(113, "minutes");
    return u"%1 %2"_s.arg(seconds < 60 ? seconds : minutes).arg(unit);
}

CFrameOptionsDlg::CFrameOptionsDlg(CTFrameWnd& frame, CHideWnd& owner)
    : CMirellDialog(&frame, Str(126, "Slide-show options"), 500)
    , m_frame(frame)
    , m_owner(owner)
    , m_wasPaused(frame.IsPaused())
{
    setWindowFlag(Qt::WindowStaysOnTopHint, frame.GetAppearance().isOnTop);
    m_frame.SetPaused(true);

    auto* const page = new CFormPage;
    Body()->addWidget(page);
    AddPictures(*page);
    AddSlideShow(*page);
    AddAppearance(*page);
    for (QCheckBox* const box : {m_timingForAll, m_appearanceForAll})
        box->setEnabled(m_owner.GetFrames().size() > 1);

    QToolButton* const help = IconButton(u"question-circle"_s, Str(860205, "Help"));
    connect(help, &QToolButton::clicked, this, [] { ShowHelp(s_helpTopic); });
    QPushButton* const defaults = PushButton(Str(860206, "Use for new frames…"));
    connect(defaults, &QPushButton::clicked, this, &CFrameOptionsDlg::SaveAsDefaults);
    QPushButton *const cancel = PushButton(Str(17421, "Cancel")),
                       *const save = PushButton(Str(860207, "Save"), ButtonKind::Default);
    connect(cancel, &QPushButton::clicked, this, &QDialog::reject);
    connect(save, &QPushButton::clicked, this, &QDialog::accept);
    SetButtons({help, defaults, nullptr, cancel, save});
}

// ---- rows

QWidget* CFrameOptionsDlg::MakeFolderField()
{
    m_path = ToDisplayName(m_frame.GetFolder().path);
    m_folder = new QLineEdit(m_path);
    m_folder->setAccessibleName(Str(860208, "Folder"));
    QToolButton* const browse = IconButton(u"folder"_s, Str(860209, "Choose a folder"));
    connect(browse, &QToolButton::clicked, this, [this] {
        const QString chosen = BrowseForFolderDialog(this, GetFolder().path, Str(102, "MirellReel"));
        if (!chosen.isEmpty())
            m_folder->setText(ToDisplayName(chosen));
    });
    auto* const field = new QWidget;
    auto* const row = new QHBoxLayout(field);
    row->setContentsMargins(0, 0, 0, 0);
    row->addWidget(m_folder, 1);
    row->addWidget(browse);
    field->setFocusProxy(m_folder);
    return field;
}

void CFrameOptionsDlg::AddPictures(CFormPage& page)
{
    const FrameFolder& folder = m_frame.GetFolder();
    page.AddHeading(Str(860210, "Pictures"));
    page.AddRow(Str(860208, "Folder"), MakeFolderField());
    m_withSubfolders = page.AddCheck(Str(860211, "With its subfolders"), folder.withSubfolders);
    m_skipsHidden = page.AddCheck(Str(860212, "Leave out hidden subfolders"), folder.skipsHidden);
    connect(m_withSubfolders, &QCheckBox::toggled, m_skipsHidden, &QWidget::setEnabled);
    m_skipsHidden->setEnabled(folder.withSubfolders);
}

void CFrameOptionsDlg::AddSlideShow(CFormPage& page)
{
    const FrameTiming& timing = m_frame.GetTiming();
    page.AddHeading(Str(860213, "Slide show"));
    m_time = AddSlider(page, Str(860214, "Each picture"), SlideTimes::First, SlideTimes::Last,
        SlideTimes::FindPlace(timing.time),
        [](double place) { return SlideTimes::Describe(SlideTimes::AtPlace(static_cast<int>(place))); });
    m_order = AddChoice(
        page, Str(860215, "Order"), {Str(860216, "By name"), Str(860217, "Random")}, static_cast<int>(timing.order));
    m_transition = AddChoice(page, Str(860218, "Transition"),
        {Str(860219, "None"), Str(860220, "Slide"), Str(860221, "Fade")}, static_cast<int>(timing.transition));
    m_timingForAll = page.AddCheck(Str(860222, "The same for all frames"));
}

void CFrameOptionsDlg::AddAppearance(CFormPage& page)
{
    const FrameAppearance& appearance = m_frame.GetAppearance();
    page.AddHeading(Str(860223, "Frame"));
    m_opacity = AddSlider(page, Str(860224, "Opacity"), FrameSettings::LeastOpacity, 100, appearance.opacity,
        [](double percent) { return u"%1%"_s.arg(static_cast<int>(percent)); });
    const auto preview = [this](double percent) { m_frame.PreviewOpacity(static_cast<int>(percent)); };
    connect(m_opacity, &CValueControl::ValueChanging, this, preview);
    connect(m_opacity, &CValueControl::ValueChanged, this, preview);
    m_size = AddChoice(page, Str(860225, "Size"), {Str(860226, "Small"), Str(860227, "Medium"), Str(860228, "Large")},
        appearance.size);

    QStringList themes;
    for (const FrameTheme& theme : m_owner.GetThemes().GetAll())
        themes << theme->name;
    m_theme = AddChoice(page, Str(860229, "Theme"), themes,
        static_cast<int>(themes.indexOf(m_owner.GetThemes().Find(appearance.theme)->name)));
    m_isOnTop = page.AddCheck(Str(860230, "Stay in front of other windows"), appearance.isOnTop);
    m_appearanceForAll = page.AddCheck(Str(860222, "The same for all frames"));
    page.AddHeading(Str(860231, "Program"));
    m_startsAtLogin = page.AddCheck(Str(860232, "Start at login"), StartsAtLogin(s_program));
}

// ---- what was chosen

FrameFolder CFrameOptionsDlg::GetFolder() const
{
    // A name that can't be typed stays as it is, and so does the folder when there is none in the field.
    const QString typed = m_folder->text();
    QString path = m_frame.GetFolder().path;
    if (typed != m_path && !typed.trimmed().isEmpty())
        path = FromFileBytes(QDir::cleanPath(QDir::home().absoluteFilePath(ExpandHome(typed))).toStdString());
    return {path, m_withSubfolders->isChecked(), m_skipsHidden->isChecked()};
}

FrameTiming CFrameOptionsDlg::GetTiming() const
{
    // A time that the slider has no place for stays as it is, too.
    const auto place = static_cast<int>(m_time->GetValue());
    const std::chrono::seconds before = m_frame.GetTiming().time;
    return {place == SlideTimes::FindPlace(before) ? before : SlideTimes::AtPlace(place),
        static_cast<FrameOrder>(m_order->currentIndex()), static_cast<FrameTransition>(m_transition->currentIndex())};
}

FrameAppearance CFrameOptionsDlg::GetAppearance() const
{
    return {static_cast<int>(m_opacity->GetValue()), m_size->currentIndex(), m_theme->currentText(),
        m_isOnTop->isChecked()};
}

void CFrameOptionsDlg::SaveAsDefaults()
{
    if (MirellMessageBox(this, Str(114, "Use these settings as defaults for new frames?"), MessageButtons::YesNo,
            MessageIcon::Question, {.title = Str(102, "MirellReel")})
            == MessageAnswer::Yes
        && !m_owner.GetSettings().Store(GetFolder(), GetTiming(), GetAppearance()))
        MirellMessageBox(
            this, Str(860234, "The settings couldn't be saved. Check that there is free space on the disk."));
}

void CFrameOptionsDlg::accept()
{
    if (m_startsAtLogin->isChecked() != StartsAtLogin(s_program))
        if (const auto done = SetStartAtLogin(s_program, m_startsAtLogin->isChecked()); !done) {
            MirellMessageBox(this,
                Str(860233, "“Start at login” couldn't be changed: %1")
                    .arg(QString::fromStdString(done.error().message)));
            return;
        }
    const FrameFolder folder = GetFolder();
    const FrameTiming timing = GetTiming();
    const FrameAppearance appearance = GetAppearance();
    m_frame.PreviewOpacity({});
    m_frame.SetSourceFolder(folder);
    for (CTFrameWnd* const frame : m_owner.GetFrames()) {
        if (frame == &m_frame || m_timingForAll->isChecked())
            frame->SetTiming(timing);
        if (frame == &m_frame || m_appearanceForAll->isChecked())
            frame->SetAppearance(appearance);
    }
    CMirellDialog::accept();
}

void CFrameOptionsDlg::done(int result)
{
    m_frame.PreviewOpacity({});
    m_frame.SetPaused(m_wasPaused);
    CMirellDialog::done(result);
}

// The frame shows what is being chosen: it mustn't lie below this window.
void CFrameOptionsDlg::showEvent(QShowEvent* event)
{
    CMirellDialog::showEvent(event);
    if (event->spontaneous())
        return;
    constexpr int gap = 12, title = 40; // which the desktop adds
    const QRect room = m_frame.screen()->availableGeometry(), frame = m_frame.geometry();
    const int left = frame.left() - gap - width(), right = frame.right() + gap;
    const bool isRightBetter = right + width() <= room.right() || left < room.left();
    move(std::max(room.left(), isRightBetter ? std::min(right, room.right() - width()) : left),
        std::clamp(frame.top(), room.top(), std::max(room.top(), room.bottom() - height() - title)));
}
