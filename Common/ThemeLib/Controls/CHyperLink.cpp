#include "Common/ThemeLib/Controls/CHyperLink.h"

#include "Common/Platform/FileName.h"
#include "Common/Platform/Files.h"
#include "Common/Platform/Programs.h"
#include "Common/ThemeLib/MirellMessageBox.h"
#include "Common/Utils/ResourceLibrary.h"

#include <QApplication>
#include <QPointer>

using orv::Str;

static QString DescribeFailure(const QString& pathOrUrl)
{
    if (pathOrUrl.startsWith(u'/') && !orv::FileExists(pathOrUrl))
        return Str(122135, "“%1” isn't there. If it lies on another disk,").arg(orv::ToDisplayName(pathOrUrl));
    if (pathOrUrl.startsWith(u"http") || pathOrUrl.endsWith(u".html"))
        return Str(21077, "The page can't be opened. Check that a web browser");
    return Str(122132, "“%1” can't be opened.").arg(orv::ToDisplayName(pathOrUrl));
}

void OpenOrTell(QWidget* owner, const QString& pathOrUrl)
{
    orv::OpenWithUserProgram(pathOrUrl, [owner = QPointer(owner), pathOrUrl] {
        const bool isShown = owner && owner->isVisible();
        MirellMessageBox(isShown ? owner.data() : QApplication::activeWindow(), DescribeFailure(pathOrUrl));
    });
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
