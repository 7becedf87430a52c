#include "Products/Mirell/PhotoDiscs/CPhotoDiscDlg.h"

#include "Common/Catalog/Folders/CDiscFiles.h"
#include "Common/Platform/FileName.h"
#include "Common/ThemeLib/MirellMessageBox.h"
#include "Common/ThemeLib/Widgets.h"
#include "Common/Utils/PathUtils.h"
#include "Common/Utils/ResourceLibrary.h"

#include <QCheckBox>
#include <QComboBox>
#include <QLabel>
#include <QLineEdit>
#include <QPushButton>
#include <QSignalBlocker>
#include <QVBoxLayout>

using namespace Qt::StringLiterals;
using orv::Str;

namespace {

QString TitleOf(CPhotoDiscDlg::Purpose purpose)
{
    using enum CPhotoDiscDlg::Purpose;
    return purpose == Add   ? Str(227710, "Add a photo disc")
        : purpose == Update ? Str(227711, "Update a photo disc")
                            : Str(227712, "Take over a disc's catalog");
}

} // namespace

CPhotoDiscDlg::CPhotoDiscDlg(QWidget* owner, Purpose purpose, const QString& name, const QString& path)
    : CMirellDialog(owner, TitleOf(purpose), 520)
    , m_purpose(purpose)
    , m_name(name)
    , m_path(path)
    , m_list(new QComboBox)
    , m_nameField(new QLineEdit(orv::ToDisplayName(name)))
    , m_note(Note({}))
{
    auto* const form = new CFormPage(80);
    form->AddRow(Str(227713, "Disc"), m_list);
    form->AddRow(Str(227714, "Name"), m_nameField);
    m_takesCatalog
        = form->AddCheck(Str(227715, "Take over ratings, keywords and thumbnails from the disc's own"), true);
    m_nameField->setMaxLength(100);
    m_nameField->setEnabled(purpose != Purpose::Update);
    m_note->setWordWrap(true);
    m_note->setTextFormat(Qt::PlainText);
    m_note->setMinimumHeight(m_note->fontMetrics().lineSpacing() * 2);
    Body()->addWidget(form);
    Body()->addWidget(m_note);
    m_action = SetAction(purpose == Purpose::Add ? Str(227716, "Add")
            : purpose == Purpose::Update         ? Str(227717, "Update")
                                                 : Str(227718, "Take over"));
    connect(m_list, &QComboBox::currentIndexChanged, this, &CPhotoDiscDlg::ShowDisc);
    connect(m_list, &QComboBox::activated, this, [this] { m_isMeant = true; });
    connect(m_nameField, &QLineEdit::textChanged, this,
        [this](const QString& text) { m_action->setEnabled(!m_discs.empty() && !text.trimmed().isEmpty()); });
    Show({});
    m_list->setFocus(); // else it would be on Cancel, and Enter comes quickly
    m_note->setText(Str(227719, "Looking for discs…"));
    Look();
    m_watch.Start([this, port = m_port](auto&&, auto&&) { port.Post([this] { Look(); }); });
}

CPhotoDiscDlg::~CPhotoDiscDlg()
{
    m_port.Close();
    m_watch.Stop();
}

void CPhotoDiscDlg::Look()
{
    m_threads.Start(u"Look for discs"_s,
        [this, port = m_port](auto&) { port.Post([this, discs = FindDiscsInDrives()] { Show(discs); }); });
}

void CPhotoDiscDlg::Show(const std::vector<FoundDisc>& discs)
{
    QString chosen = m_discs.empty() ? QString() : GetChoice().disc.volume.mountPoint;
    const auto before = std::exchange(m_discs, discs);
    if (m_purpose == Purpose::TakeOver)
        std::erase_if(m_discs, [](const FoundDisc& disc) { return disc.catalogs.isEmpty(); });
    if (!before.empty()
        && std::ranges::none_of(m_discs, [&](const FoundDisc& disc) { return disc.volume.mountPoint == chosen; })) {
        m_isMeant = false; // it was taken out, and its name goes with it
        m_nameField->setModified(false);
    }
    // Who puts a disc in now means that one, not the drive that is always there.
    const QString typed = m_nameField->isModified() ? m_nameField->text() : QString();
    const auto isNew = [&](const FoundDisc& disc) {
        return std::ranges::none_of(
            before, [&](const FoundDisc& other) { return other.volume.mountPoint == disc.volume.mountPoint; });
    };
    if (!before.empty() && !m_isMeant && typed.isEmpty())
        if (const auto disc = std::ranges::find_if(m_discs, isNew); disc != m_discs.end())
            chosen = disc->volume.mountPoint;
    {
        const QSignalBlocker quiet(m_list);
        m_list->clear();
        int row = -1;
        for (const FoundDisc& disc : m_discs) {
            const QString place = orv::ToDisplayName(disc.volume.mountPoint);
            const bool isProposed = chosen.isEmpty()
                ? (!m_path.isEmpty() && orv::IsBelowFolder(m_path, disc.volume.mountPoint))
                    || (!m_name.isEmpty() && disc.knownAs == m_name)
                : disc.volume.mountPoint == chosen;
            if (isProposed) {
                row = m_list->count();
                m_isMeant |= chosen.isEmpty();
            }
            m_list->addItem(disc.label.isEmpty() ? place : u"%1  (%2)"_s.arg(orv::ToDisplayName(disc.label), place));
        }
        m_list->setCurrentIndex(std::max(row, m_discs.empty() ? -1 : 0));
    }
    ShowDisc();
    const bool isSame = before.empty() || (!m_discs.empty() && GetChoice().disc.volume.mountPoint == chosen);
    if (!typed.isEmpty() && isSame && m_nameField->isEnabled()) {
        m_nameField->setText(typed);
        m_nameField->setModified(true);
    }
}

void CPhotoDiscDlg::ShowDisc()
{
    if (m_discs.empty()) {
        m_note->setText(m_purpose == Purpose::TakeOver
                ? Str(227720, "No disc with a catalog of its own is in a drive. Put it in.")
                : Str(227721, "No disc is in a drive. Put it in."));
        m_takesCatalog->hide();
        m_action->setEnabled(false);
        return;
    }
    const FoundDisc disc = GetChoice().disc;
    m_takesCatalog->setVisible(m_purpose == Purpose::Add && !disc.catalogs.isEmpty());
    if (m_purpose != Purpose::Update)
        m_nameField->setText(orv::ToDisplayName(disc.knownAs.isEmpty() ? MakeDiscName(disc.label) : disc.knownAs));
    m_nameField->setEnabled(m_purpose != Purpose::Update && disc.knownAs.isEmpty());
    m_action->setEnabled(!m_nameField->text().trimmed().isEmpty());
    const bool isOther = m_purpose == Purpose::Update && disc.knownAs != m_name;
    m_note->setText(isOther
            ? Str(227722, "The catalog knows this disc under another number or not at all. Choose it only if it is")
                  .arg(orv::ToDisplayName(m_name))
            : m_purpose == Purpose::Add && !disc.knownAs.isEmpty()
            ? Str(227723, "The catalog has this disc already. It is read again.")
            : QString());
}

CPhotoDiscDlg::Choice CPhotoDiscDlg::GetChoice() const
{
    const FoundDisc& disc = m_discs[static_cast<size_t>(std::max(m_list->currentIndex(), 0))];
    const QString typed = m_nameField->text().simplified();
    const QString name = m_purpose == Purpose::Update ? m_name : disc.knownAs.isEmpty() ? typed : disc.knownAs;
    return {disc, name,
        m_purpose == Purpose::TakeOver
            || (m_purpose == Purpose::Add && m_takesCatalog->isChecked() && !disc.catalogs.isEmpty())};
}

void CPhotoDiscDlg::accept()
{
    const Choice choice = GetChoice();
    if (choice.disc.knownAs.isEmpty() && m_purpose != Purpose::Update) {
        if (choice.name.contains(u'/') || choice.name.startsWith(u'.')) {
            MirellMessageBox(this, Str(227724, "The name of a disc can't begin with a point or contain “/”."));
            return m_nameField->setFocus();
        }
        if (CDiscFiles::Get().Find(choice.name)) {
            MirellMessageBox(this, Str(227725, "Another disc is called “%1”. Choose another name.").arg(choice.name));
            return m_nameField->setFocus();
        }
    }
    CMirellDialog::accept();
}
