#include "Products/Mirell/CreationWizards/ScreenSaver/CTorvelDlg.h"

#include "Common/Catalog/Browse/CDataManager.h"
#include "Common/Catalog/Folders/CPrivateFolderRoot.h"
#include "Common/Catalog/Folders/FieldPlaceholders.h"
#include "Common/Catalog/Model/CCatalogAnswers.h"
#include "Common/Platform/DesktopSavers.h"
#include "Common/Platform/Files.h"
#include "Common/Platform/KnownFolders.h"
#include "Common/Platform/Programs.h"
#include "Common/Platform/SilentDisks.h"
#include "Common/Platform/Volumes.h"
#include "Common/Settings/COptions.h"
#include "Common/ThemeLib/MirellMessageBox.h"
#include "Common/ThemeLib/Widgets.h"
#include "Common/Utils/PathUtils.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/Chrome/CModeFrameWnd.h"
#include "Products/Mirell/Chrome/Help.h"
#include "Products/Mirell/CreationWizards/Frame/CTorvelFileList.h"
#include "Products/Mirell/Shell/IBrowser.h"
#include "Products/Mirell/SlideShow/CSlideShowDlg.h"
#include "Products/Mirell/SlideShow/CSlideShowOptions.h"
#include "Products/Mirell/SlideShow/SaverPictures.h"

using namespace orv;
using namespace Qt::StringLiterals;

namespace {

constexpr int HelpTopic = 7000, LeastPictures = 2;
const QString s_program = u"Mirell.scr"_s;

QString GetSaverPath()
{
    return PathCombine(GetProgramFolder(), s_program);
}

} // namespace

CTorvelDlg::CTorvelDlg(IBrowser& browser)
    : CMirellDialog(browser.GetFrameWnd(), Str(266510, "Screen saver"), 860)
    , m_browser(browser)
    , m_pictures(new CTorvelFileList(browser))
    , m_isCurrent(new QCheckBox(Str(266511, "Use them as the screen saver of the desktop")))
    , m_done(PushButton(Str(122758, "Save"), ButtonKind::Default))
{
    m_pictures->setMinimumHeight(420);
    Body()->addWidget(m_pictures, 1);
    m_isCurrent->setChecked(browser.GetOptions()->Get<CTorvelOptions>()->isCurrentSaver);
    Body()->addWidget(m_isCurrent, 0, Qt::AlignLeft);
    if (!TakesSavers()) {
        m_isCurrent->setEnabled(false);
        Body()->addWidget(Note(Str(266512, "Here the desktop's own settings decide.")));
    }

    QToolButton* const help = IconButton(u"question-circle"_s, Str(162158, "Help"));
    QPushButton* const settings = PushButton(Str(266513, "Settings…"));
    QPushButton* const start = PushButton(Str(266514, "Show it now"));
    QPushButton* const cancel = PushButton(Str(17421, "Cancel"));
    SetButtons({help, settings, start, nullptr, cancel, m_done});
    connect(help, &QToolButton::clicked, this, [] { ShowHelp(HelpTopic); });
    connect(settings, &QPushButton::clicked, this, &CTorvelDlg::ChangeSettings);
    connect(start, &QPushButton::clicked, this, [this] { Save(Then::Show); });
    connect(cancel, &QPushButton::clicked, this, &QDialog::reject);
    connect(m_done, &QPushButton::clicked, this, &CTorvelDlg::accept);
    AddEarlierOnes();
}

CTorvelDlg::~CTorvelDlg()
{
    m_port.Close();
}

void CTorvelDlg::AddEarlierOnes()
{
    m_runner.Run([this, port = m_port, data = m_browser.GetDataManager()](const std::stop_token& stop) {
        CDirRefTable earlier;
        std::vector<SaverPicture> away, silent;
        const auto stored = ReadSaverPictures();
        if (!stored) {
            port.Post([this] {
                MirellMessageBox(this, Str(266519, "The screen saver's list of pictures can't be read"));
                reject();
            });
            return;
        }
        for (const SaverPicture& picture : *stored) {
            if (stop.stop_requested())
                return;
            if (IsSilent(GetParentPath(picture.path))) {
                silent.push_back(picture);
                continue;
            }
            const bool isThere = FileExists(picture.path);
            if (!isThere && FileExists(GetParentPath(picture.path)) && !IsDiskAway(picture.path))
                continue; // it was deleted
            earlier.Add(data->GetEntryForPath(picture.path));
            if (!isThere)
                away.push_back(picture);
        }
        port.Post([this, earlier, away, silent] {
            m_away = away;
            m_silent = silent;
            m_pictures->Add(earlier);
            m_hasAll = true;
            m_done->setEnabled(true);
            if (m_wish)
                Save(*m_wish);
        });
    });
}

// "Save" may still wait for the earlier pictures: it takes these settings, and doesn't close what is below them.
void CTorvelDlg::ChangeSettings()
{
    const std::optional<Then> wish = std::exchange(m_wish, std::nullopt);
    CSlideShowDlg(this, *m_browser.GetOptions(), {.chosen = m_pictures->GetEntries()}, SlideShowUse::ScreenSaver)
        .exec();
    if (wish && isVisible())
        Save(*wish);
}

void CTorvelDlg::accept()
{
    Save(Then::Close);
}

void CTorvelDlg::Save(Then then)
{
    if (!m_hasAll) { // else those of last time would be lost
        m_wish = then;
        return m_done->setEnabled(false);
    }
    const CDirRefTable pictures = m_pictures->GetEntries();
    if (pictures.GetCount() < LeastPictures) {
        MirellMessageBox(this, Str(1477, "Add at least two pictures."));
        return;
    }
    if (!pictures.Filter(&CPrivateFolderRoot::IsPrivate).IsEmpty()) { // its list can be read without the password
        MirellMessageBox(this, Str(266518, "The screen saver can't show pictures of the private folder."));
        return;
    }
    const SlideShowSettings settings = LoadSlideShowSettings(*m_browser.GetOptions(), SlideShowUse::ScreenSaver);
    const bool isCurrent = m_isCurrent->isChecked();
    m_browser.GetOptions()->Get<CTorvelOptions>()->isCurrentSaver = isCurrent;
    m_browser.GetOptions()->Get<CTorvelOptions>()->Save();
    setEnabled(false); // texts over the pictures may want the files
    m_runner.Run([this, port = m_port, pictures, settings, isCurrent, then](const std::stop_token& stop) {
        std::vector<SaverPicture> saved = m_silent;
        const CCatalogAnswers answers;
        for (const DirEntryRefCountPtr& entry : pictures) {
            if (stop.stop_requested())
                return;
            if (!answers.AreComplete())
                break;
            if (const auto known = std::ranges::find(m_away, entry->GetPath(), &SaverPicture::path);
                known != m_away.end())
                saved.push_back(*known);
            else
                saved.push_back({.path = entry->GetPath(),
                    .header = ExpandFieldPlaceholders(settings.look.header.GetShownText(), *entry),
                    .footer = ExpandFieldPlaceholders(settings.look.footer.GetShownText(), *entry)});
        }
        QString problem;
        if (!answers.AreComplete()) // the texts would lack what it says of the pictures
            problem = Str(169100, "The catalog can't be read at the moment.");
        else if (!WriteSaverPictures(saved))
            problem = Str(266516, "The pictures of the screen saver couldn't be saved");
        else if (TakesSavers()
            && !(isCurrent ? AddDesktopSaver({u"MirellDesk"_s, GetSaverPath()}, SaverUse::Current)
                           : StopUsingSaver(GetSaverPath())))
            problem = Str(266517, "The settings of the desktop's screen saver couldn't be");
        port.Post([this, problem, then] { Finish(problem, then); });
    });
}

void CTorvelDlg::Finish(const QString& problem, Then then)
{
    setEnabled(true);
    if (!problem.isEmpty())
        MirellMessageBox(this, problem);
    else if (then == Then::Close)
        CMirellDialog::accept();
    else if (!StartProgram(s_program, {u"-s"_s}))
        MirellMessageBox(this, Str(266515, "The screen saver can't be started"));
}
