#include "Common/ThemeLib/Controls/CHyperLink.h"

#include "Common/Platform/FileName.h"
#include "Common/Platform/Files.h"
#include "Common/Platform/Programs.h"
#include "Common/ThemeLib/MirellMessageBox.h"
#include "Common/Utils/ResourceLibrary.h"

using orv::Str;

void OpenOrTell(QWidget* owner, const QString& pathOrUrl)
{
    if (orv::OpenWithUserProgram(pathOrUrl))
        return;
    const QString message = pathOrUrl.startsWith(u'/') && !orv::FileExists(pathOrUrl)
        ? Str(122135, "“%1” isn't there. If it lies on another disk,")
        : Str(122132, "“%1” can't be opened. No program is set up for");
    MirellMessageBox(owner, message.arg(orv::ToDisplayName(pathOrUrl)));
}

CHyperLink::CHyperLink(const QString& text, const QString& address)
    : QLabel(QStringLiteral("<a href=\"#\">%1</a>").arg(text.toHtmlEscaped()))
{
    setTextFormat(Qt::RichText);
    setTextInteractionFlags(Qt::LinksAccessibleByMouse | Qt::LinksAccessibleByKeyboard);
    setFocusPolicy(Qt::TabFocus);
    setAccessibleName(text);
    SetAddress(address);
    connect(this, &QLabel::linkActivated, this, [this] { OpenOrTell(this, m_address); });
}

void CHyperLink::SetAddress(const QString& pathOrUrl)
{
    m_address = pathOrUrl;
    setToolTip(orv::ToDisplayName(pathOrUrl));
}
