#include "Products/Mirell/Properties/CPropsAudioDlg.h"

#include "Common/RImage/Image.h"
#include "Common/ThemeLib/Controls/CMirellFancySlider.h"
#include "Common/ThemeLib/Look.h"
#include "Common/ThemeLib/Widgets.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/Chrome/SmallWork.h"
#include "Products/Mirell/Player/CPlayerBar.h"
#include "Products/Mirell/SlideShow/FileSlides.h"

#include <QHBoxLayout>
#include <QLabel>
#include <QToolButton>

using namespace Qt::StringLiterals;
using orv::Str;

CPropsAudioDlg::CPropsAudioDlg(QWidget* parent)
    : CPropsGroup(Str(1299, "Audio note"), parent)
    , m_play(IconButton(u"play-fill"_s, Str(168001, "Play")))
    , m_position(new CMirellFancySlider)
    , m_time(new QLabel)
{
    m_position->SetResetOnRightClick(false);
    m_position->setAccessibleName(Str(168003, "Position"));
    auto* const row = new QHBoxLayout;
    row->setSpacing(8);
    row->addWidget(m_play);
    row->addWidget(m_position, 1);
    row->addWidget(m_time);
    Body()->addLayout(row);
    connect(m_play, &QToolButton::clicked, this, &CPropsAudioDlg::Toggle);
    for (const auto changed : {&CValueControl::ValueChanging, &CValueControl::ValueChanged})
        connect(m_position, changed, this, [this](double seconds) {
            if (m_playback)
                m_playback->Seek(seconds);
        });
    hide();
}

CPropsAudioDlg::~CPropsAudioDlg()
{
    m_port.Close();
    LeaveSmallWork(m_threads);
}

void CPropsAudioDlg::UpdateProperties(const CDirRefTable& selection)
{
    m_playback.reset();
    m_file.reset();
    ++m_run;
    if (selection.GetCount() != 1 || !selection[0]->IsImage())
        return hide();
    m_threads.Start(u"Look for a note"_s, [this, port = m_port, run = m_run, entry = selection[0]](auto&) {
        orv::Image picture(entry->GetPath());
        port.Post([this, run, file = GetAudioFile(picture, entry->GetPath())] {
            if (run != m_run)
                return;
            m_file = file;
            setVisible(file != nullptr);
            ShowState();
        });
    });
}

void CPropsAudioDlg::Toggle()
{
    if (!m_playback) {
        m_playback.reset(new CPlayback(*m_file));
        connect(m_playback.get(), &CPlayback::Opened, this, &CPropsAudioDlg::ShowState);
        connect(m_playback.get(), &CPlayback::Moved, this, &CPropsAudioDlg::ShowState);
        connect(m_playback.get(), &CPlayback::Ended, this, &CPropsAudioDlg::ShowState);
        connect(m_playback.get(), &CPlayback::Failed, this, [this] {
            m_playback.reset();
            ShowState();
            m_time->setText(Str(268340, "It can't be played."));
        });
    }
    m_playback->SetPlaying(!m_playback->IsPlaying());
}

void CPropsAudioDlg::ShowState()
{
    const bool isPlaying = m_playback && m_playback->IsPlaying();
    const double length = m_playback ? m_playback->GetLength() : 0, now = m_playback ? m_playback->GetPosition() : 0;
    m_play->setIcon(ThemeIcon(isPlaying ? u"pause-fill"_s : u"play-fill"_s));
    m_play->setToolTip(isPlaying ? Str(168002, "Pause") : Str(168001, "Play"));
    m_position->setEnabled(length > 0);
    m_position->SetLimits(0, std::max(length, .1));
    m_position->SetValue(now);
    m_time->setText(length > 0 ? u"%1 / %2"_s.arg(DescribePlayTime(now), DescribePlayTime(length)) : QString());
}

void CPropsAudioDlg::hideEvent(QHideEvent* event)
{
    CPropsGroup::hideEvent(event);
    if (m_playback)
        m_playback->SetPlaying(false);
}
