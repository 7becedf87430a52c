#include "Common/ThemeLib/Wizard/CPlaceField.h"

#include "Common/Platform/FileName.h"
#include "Common/Platform/Files.h"
#include "Common/ThemeLib/FileDialogs.h"
#include "Common/ThemeLib/MirellMessageBox.h"
#include "Common/ThemeLib/Widgets.h"
#include "Common/ThemeLib/Wizard/CPathAnalyzer.h"
#include "Common/Utils/PathUtils.h"
#include "Common/Utils/ResourceLibrary.h"

#include <QHBoxLayout>
#include <QLineEdit>
#include <QPushButton>

using namespace orv;

namespace {

QString FromTyped(const QString& text)
{
    return SetTrailingSlash(FromTypedPath(ExpandHome(text.trimmed())), Slash::Remove);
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
    for (auto folder = m_made.crbegin(); folder != m_made.crend(); ++folder)
        (void)DeleteEmptyFolder(*folder);
}

void CPlaceField::SetPath(const QString& path)
{
    m_path = path;
    m_edit->setText(ToDisplayName(path));
    Q_EMIT Changed();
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
