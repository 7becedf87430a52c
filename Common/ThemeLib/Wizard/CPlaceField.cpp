#include "Common/ThemeLib/Wizard/CPlaceField.h"

#include "Common/Platform/FileName.h"
#include "Common/Platform/Files.h"
#include "Common/Platform/SilentDisks.h"
#include "Common/ThemeLib/FileDialogs.h"
#include "Common/ThemeLib/MirellMessageBox.h"
#include "Common/ThemeLib/Widgets.h"
#include "Common/ThemeLib/Wizard/CPathAnalyzer.h"
#include "Common/Utils/PathUtils.h"
#include "Common/Utils/ResourceLibrary.h"

#include <QHBoxLayout>
#include <QLineEdit>
#include <QPushButton>

#include <thread>

using namespace orv;

namespace {

QString FromTyped(const QString& text)
{
    return SetTrailingSlash(FromTypedPath(ExpandHome(text.trimmed())), Slash::Remove);
}

// The window can't wait for longer; a busy machine may need some of it.
bool DoesNotAnswer(const QString& path)
{
    if (!IsSilent(path))
        return false;
    std::this_thread::sleep_for(std::chrono::milliseconds(500));
    return IsSilent(path);
}

} // namespace

CPlaceField::CPlaceField(Kind kind, const QString& extension, const QString& filter)
    : m_kind(kind)
    , m_extension(extension)
    , m_filter(filter)
    , m_edit(new QLineEdit)
{
    auto* const browse = PushButton(Str(280029, "Browse…"));
    auto* const row = new QHBoxLayout(this);
    row->setContentsMargins({});
    row->addWidget(m_edit, 1);
    row->addWidget(browse);
    setFocusProxy(m_edit);
    connect(m_edit, &QLineEdit::textEdited, this, [this](const QString& text) {
        m_path = FromTyped(text);
        Q_EMIT Changed();
    });
    connect(browse, &QPushButton::clicked, this, &CPlaceField::Browse);
}

CPlaceField::~CPlaceField()
{
    m_port.Close();
    for (auto folder = m_made.crbegin(); folder != m_made.crend(); ++folder)
        (void)DeleteEmptyFolder(*folder);
}

void CPlaceField::SetPath(const QString& path)
{
    m_path = path;
    m_edit->setText(ToDisplayName(path));
    Q_EMIT Changed();
}

void CPlaceField::Suggest(const QString& path)
{
    SetPath(path);
    m_runner.Run([this, port = m_port, path](const std::stop_token& stop) {
        if (!WaitForDisk(path, stop))
            return;
        port.Post([this, path, stop, free = MakeUniqueFileName(path)] {
            if (stop.stop_requested() || m_path != path || free == path)
                return;
            const bool isSelected = m_edit->hasSelectedText(); // typing replaces it
            SetPath(free);
            if (isSelected)
                m_edit->selectAll();
        });
    });
}

QString CPlaceField::GetPath() const
{
    return m_path.isEmpty() || m_extension.isEmpty() || PathHasExtension(m_path, m_extension)
        ? m_path
        : AppendExtension(m_path, m_extension);
}

void CPlaceField::Browse()
{
    const FileChoice file{
        .title = window()->windowTitle(), .kinds = m_filter, .path = m_path, .isReplacedLater = true}; // Check asks
    const QString path = m_kind == Kind::Folder ? BrowseForFolderDialog(window(), m_path, Str(909, "Choose a folder"))
        : m_kind == Kind::OldFile               ? BrowseForFile(window(), file)
                                                : BrowseForNewFile(window(), file);
    if (!path.isEmpty())
        SetPath(path);
}

bool CPlaceField::Refuse(const QString& problem)
{
    MirellMessageBox(window(), problem);
    m_edit->setFocus();
    return false;
}

bool CPlaceField::Check()
{
    if (DoesNotAnswer(m_path))
        return Refuse(Str(111001, "The folder “%1” can't be read. You may not be allowed to open it, or its drive")
                          .arg(ToDisplayName(m_kind == Kind::Folder ? m_path : GetParentPath(m_path))));
    m_runner.Cancel();
    if (m_kind == Kind::OldFile)
        return (m_path.startsWith(u'/') && FileExists(m_path) && !IsFolder(m_path))
            || Refuse(Str(266056, "This file can't be found. Choose another one."));

    const auto agrees = [this](const QString& question, const QString& action, MessageAnswer usual) {
        return MirellMessageBox(window(), question, MessageButtons::OkCancel, MessageIcon::Question,
                   {.action = action, .defaultAnswer = usual})
            == MessageAnswer::Ok;
    };
    SetPath(GetPath());
    const bool isFile = m_kind == Kind::NewFile;
    const QString folder = isFile ? GetParentPath(m_path) : m_path;
    if (!folder.startsWith(u'/') || (isFile && IsFolder(m_path)))
        return Refuse(Str(850, "This location can't be used. Choose another folder."));
    if (!FileExists(folder)) {
        if (!agrees(Str(10339, "The folder “%1” doesn't exist. Create it?").arg(ToDisplayName(folder)),
                Str(133017, "Create"), MessageAnswer::Ok))
            return false;
        if (!CreateFolders(folder, &m_made))
            return Refuse(Str(850, "This location can't be used. Choose another folder."));
    }
    if (const QString problem = CPathAnalyzer(PathCombine(folder, QStringLiteral("-"))).FindProblem();
        !problem.isEmpty())
        return Refuse(problem);
    return !isFile || !FileExists(m_path)
        || agrees(Str(45436, "“%1” already exists. Replace it?").arg(ToDisplayName(GetFileNamePart(m_path))),
            Str(281017, "Replace"), MessageAnswer::Cancel);
}
