#include "Products/Mirell/CreationWizards/SlideShow/CSoundChoice.h"

#include "Common/Platform/FileName.h"
#include "Common/Platform/Files.h"
#include "Common/Platform/KnownFolders.h"
#include "Common/Settings/COptions.h"
#include "Common/ThemeLib/CMirellVisualStyle.h"
#include "Common/ThemeLib/Controls/AwaitDisk.h"
#include "Common/ThemeLib/FileDialogs.h"
#include "Common/ThemeLib/Look.h"
#include "Common/ThemeLib/Theme.h"
#include "Common/ThemeLib/Widgets.h"
#include "Common/Utils/PathUtils.h"
#include "Common/Utils/RegKey.h"
#include "Common/Utils/ResourceLibrary.h"

#include <QComboBox>
#include <QHBoxLayout>
#include <QListWidget>
#include <QPushButton>
#include <QToolButton>

using namespace orv;
using namespace Qt::StringLiterals;

namespace {

enum Choice { Recorded, Silent, OwnFile, OtherFile };
constexpr int PathRole = Qt::UserRole;

} // namespace

// ---- Trying it out

CListenButton::CListenButton(std::function<QString()> getFile)
    : m_button(IconButton(u"play-fill"_s, Str(266520, "Listen")))
{
    auto* const row = new QHBoxLayout(this);
    row->setContentsMargins({});
    row->addWidget(m_button);
    connect(m_button, &QToolButton::clicked, this, [this, getFile = std::move(getFile)] {
        const QString file = m_isPlaying ? QString() : getFile();
        Stop();
        if (file.isEmpty())
            return;
        m_isPlaying = true;
        m_button->setIcon(ThemeIcon(u"stop-fill"_s));
        m_sound.StartClip(CSlideSound::Clip::Sound, std::make_shared<const QString>(file));
    });
    connect(&m_sound, &CSlideSound::ClipEnded, this, &CListenButton::Stop);
}

void CListenButton::Stop()
{
    m_isPlaying = false;
    m_sound.EndClip();
    m_button->setIcon(ThemeIcon(u"play-fill"_s));
}

QStringList ChooseSounds(QWidget* owner)
{
    const RegKey key(RegRoot::User, QString::fromUtf16(ApplicationKeyPath));
    const QString stored = u"GaldenoRecentAudioFolder"_s;
    const QString title = Str(266521, "Choose sounds");
    QString folder = key.GetString(stored, {});
    if (folder.isEmpty() || !AwaitDisk(owner, title, folder) || !FileExists(folder))
        folder = GetKnownFolder(KnownFolder::Music);
    QStringList files = BrowseForFiles(owner,
        {.title = title,
            .kinds = Str(77, "Audio files") + u" (*.wav *.wma *.mp3 *.ogg *.oga *.opus *.flac *.m4a *.aac)"_s,
            .path = folder});
    if (!files.isEmpty())
        key.SetString(stored, GetParentPath(files.front()));
    return files;
}

// ---- Of a slide

CSoundChoice::CSoundChoice()
    : m_choice(new QComboBox)
    , m_listen(new CListenButton([this] { return m_choice->currentIndex() == OwnFile ? m_file : QString(); }))
{
    m_choice->addItems(
        {Str(266522, "Spoken note of the picture"), Str(266523, "None"), {}, Str(266524, "Choose a file…")});
    m_choice->setAccessibleName(Str(1546, "Audio"));
    m_choice->setSizeAdjustPolicy(QComboBox::AdjustToMinimumContentsLengthWithIcon);
    auto* const row = new QHBoxLayout(this);
    row->setContentsMargins({});
    row->addWidget(m_choice, 1);
    row->addWidget(m_listen);
    connect(m_choice, &QComboBox::activated, this, &CSoundChoice::OnChosen);
    ShowFile();
}

void CSoundChoice::Show(SlideAudio audio, const QString& file)
{
    m_file = audio == SlideAudio::File ? file : QString();
    m_audio = audio == SlideAudio::File && m_file.isEmpty() ? SlideAudio::None : audio;
    ShowFile();
    m_choice->setCurrentIndex(m_audio == SlideAudio::OfPicture ? Recorded : m_file.isEmpty() ? Silent : OwnFile);
    m_listen->Stop();
    m_listen->setEnabled(!m_file.isEmpty());
}

void CSoundChoice::OnChosen()
{
    const int choice = m_choice->currentIndex();
    const QStringList files = choice == OtherFile ? ChooseSounds(window()) : QStringList(m_file);
    if (files.isEmpty()) // cancelled
        return Show(m_audio, m_file);
    Show(choice == Recorded    ? SlideAudio::OfPicture
            : choice == Silent ? SlideAudio::None
                               : SlideAudio::File,
        files.front());
    Q_EMIT Changed();
}

// Its row is there only while there is one.
void CSoundChoice::ShowFile()
{
    m_choice->setItemText(OwnFile, ToDisplayName(GetFileNamePart(m_file)));
    if (auto* const list = qobject_cast<QListView*>(m_choice->view()))
        list->setRowHidden(OwnFile, m_file.isEmpty());
}

// ---- Of a show

CMusicList::CMusicList()
    : m_list(new QListWidget)
{
    m_list->setAccessibleName(Str(122753, "Music"));
    m_list->setProperty(StyleMark::Framed, true);
    m_list->setMinimumHeight(3 * Look::RowHeight);
    m_list->setDragDropMode(QAbstractItemView::InternalMove);
    QPushButton* const add = PushButton(Str(162100, "Add…"));
    QPushButton* const remove = PushButton(Str(268008, "Remove"));
    auto* const listen = new CListenButton(
        [this] { return m_list->currentItem() ? m_list->currentItem()->data(PathRole).toString() : QString(); });
    auto* const buttons = new QHBoxLayout;
    buttons->setSpacing(8);
    for (QWidget* const button : std::initializer_list<QWidget*>{add, remove, listen})
        buttons->addWidget(button);
    buttons->addStretch();
    auto* const column = new QVBoxLayout(this);
    column->setContentsMargins({});
    column->setSpacing(Look::RowGap);
    column->addWidget(m_list, 1);
    column->addLayout(buttons);

    const auto enable = [this, remove, listen] {
        remove->setEnabled(m_list->currentItem() != nullptr);
        listen->setEnabled(m_list->currentItem() != nullptr);
    };
    connect(m_list, &QListWidget::currentItemChanged, this, enable);
    connect(add, &QPushButton::clicked, this, [this] { SetFiles(GetFiles() + ChooseSounds(window())); });
    connect(remove, &QPushButton::clicked, this, [this, listen] {
        listen->Stop();
        delete m_list->currentItem();
    });
    enable();
}

void CMusicList::SetFiles(const QStringList& files)
{
    m_list->clear();
    for (const QString& file : files) {
        auto* const item = new QListWidgetItem(ToDisplayName(GetFileNamePart(file)), m_list);
        item->setToolTip(ToDisplayName(file));
        item->setData(PathRole, file);
    }
}

QStringList CMusicList::GetFiles() const
{
    QStringList files;
    for (int row = 0; row < m_list->count(); ++row)
        files.append(m_list->item(row)->data(PathRole).toString());
    return files;
}
