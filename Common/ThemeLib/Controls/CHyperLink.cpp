#include "Common/ThemeLib/Controls/CHyperLink.h"

#include "Common/Platform/FileName.h"
#include "Common/Platform/Programs.h"
#include "Common/ThemeLib/MirellMessageBox.h"
#include "Common/Utils/ResourceLibrary.h"

using orv::Str;

CHyperLink::CHyperLink(const QString& text, const QString& address)
    : QLabel(QStringLiteral("<a href=\"#\">%1</a>").arg(text.toHtmlEscaped()))
{
    setTextFormat(Qt::RichText);
    setTextInteractionFlags(Qt::LinksAccessibleByMouse | Qt::LinksAccessibleByKeyboard);
    setFocusPolicy(Qt::TabFocus);
    setAccessibleName(text);
    SetAddress(address);
    connect(this, &QLabel::linkActivated, this, &CHyperLink::OpenAddress);
}

void CHyperLink::SetAddress(const QString& pathOrUrl)
{
    m_address = pathOrUrl;
    setToolTip(orv::ToDisplayName(pathOrUrl));
}

void CHyperLink::OpenAddress()
{
    if (!orv::OpenWithUserProgram(m_address))
        MirellMessageBox(
            this, Str(122132, "“%1” can't be opened. No program is set up for").arg(orv::ToDisplayName(m_address)));
}
