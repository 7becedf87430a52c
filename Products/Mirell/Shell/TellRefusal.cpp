#include "Products/Mirell/Shell/TellRefusal.h"

#include "Common/Catalog/Browse/CDataManager.h"
#include "Common/Catalog/Model/CFolderRoots.h"
#include "Common/ThemeLib/LongWork.h"
#include "Common/ThemeLib/MirellMessageBox.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/Shell/IApplication.h"
#include "Products/Mirell/Start/EndSignals.h"

#include <QPointer>
#include <QWidget>

using orv::Str;

constexpr int s_mostNames = 5; // that a message tells

QString ExplainRefusal(const IDirEntry& file)
{
    CFolderRoots* const roots = file.GetDataManager()->GetFolderRoots();
    if (roots && roots->HasLostDriveOf(file.GetPath()))
        return Str(122024, "The drive isn't connected any more.");
    return file.IsExcluded() ? Str(122025, "The folder is kept out of the catalog.")
                             : Str(122023, "The catalog may be busy or closed, or the disk full.");
}

void CRefusals::Add(const IDirEntry& entry)
{
    if (++m_count > s_mostNames)
        return;
    m_names << entry.GetDisplayName();
    if (const QString reason = ExplainRefusal(entry); !m_reasons.contains(reason))
        m_reasons << reason;
}

QString CRefusals::GetText() const
{
    QString text = m_count == 1 ? Str(122020, "“%1” couldn't be changed.").arg(m_names[0])
                                : Str(122021, "%1 items couldn't be changed.").arg(m_count);
    text += u' ' + m_reasons.join(u' ');
    if (m_count > 1)
        text += u'\n' + m_names.join(u'\n');
    if (m_count > m_names.size())
        text += u'\n' + Str(59113, "and %1 more").arg(m_count - m_names.size());
    return text;
}

void TellRefusal(QWidget& owner, const QString& message, const QString& work)
{
    const QPointer window(&owner);
    MirellMessageBox(&owner, message);
    // The end may have come before the message or with it.
    if (!window || AreDialogsDismissed() || (Application() && Application()->GetModeRegistry().GetGroups().empty()))
        NoteCutOffWork({work});
}
