#include "Common/Utils/ItemId.h"

#include "Common/Platform/FileName.h"

using namespace Qt::StringLiterals;

namespace orv {

namespace {

QByteArray Encode(const QString& path) // the bytes on disk: what other programs expect behind file://
{
    return QByteArray::fromStdString(ToFileBytes(path)).toPercentEncoding("/!$&'()*+,;=:@");
}

// Where the part behind the scheme and the host begins.
qsizetype PathStart(const QByteArray& url)
{
    const qsizetype colon = url.indexOf(':');
    if (!url.sliced(colon + 1).startsWith("//"))
        return colon + 1;
    const qsizetype slash = url.indexOf('/', colon + 3);
    return slash < 0 ? url.size() : slash;
}

} // namespace

ItemId ItemId::FromPath(const QString& path)
{
    return path.startsWith(u'/') ? FromUrl("file://" + Encode(path)) : ItemId();
}

ItemId ItemId::FromUrl(const QByteArray& url)
{
    ItemId id;
    const qsizetype colon = url.indexOf(':');
    const auto isSchemeLetter
        = [](char c) { return std::isalnum(static_cast<unsigned char>(c)) || c == '+' || c == '-' || c == '.'; };
    if (colon <= 0 || !std::all_of(url.begin(), url.begin() + colon, isSchemeLetter) || url.contains('\0'))
        return id;
    id.m_url = url;
    while (id.m_url.endsWith('/') && id.m_url.size() > PathStart(id.m_url) + 1)
        id.m_url.chop(1);
    return id;
}

QString ItemId::Path() const
{
    return IsPath() ? FromFileBytes(QByteArray::fromPercentEncoding(m_url.sliced(PathStart(m_url))).toStdString())
                    : QString();
}

ItemId ItemId::Child(const QString& name) const
{
    return IsEmpty() ? ItemId()
                     : FromUrl(m_url + (m_url.endsWith('/') || m_url.endsWith(':') ? "" : "/") + Encode(name));
}

ItemId ItemId::Parent() const
{
    if (IsEmpty())
        return {};
    const qsizetype start = PathStart(m_url), slash = m_url.lastIndexOf('/');
    if (slash < start || m_url.size() <= start + 1) // virtual places without a slash, and roots
        return m_url.size() > start + 1 && !IsPath() ? FromUrl(m_url.first(start)) : ItemId();
    return FromUrl(m_url.first(std::max(slash, start + 1)));
}

QString ItemId::LastName() const
{
    const qsizetype start = std::max(PathStart(m_url), m_url.lastIndexOf('/') + 1);
    return IsEmpty() ? QString() : FromFileBytes(QByteArray::fromPercentEncoding(m_url.sliced(start)).toStdString());
}

} // namespace orv
