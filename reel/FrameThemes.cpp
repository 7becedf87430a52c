#include "reel/FrameThemes.h"

#include "Common/Platform/Files.h"
#include "Common/Utils/PathUtils.h"

#include <QHash>
#include <QLoggingCategory>

#include <algorithm>

using namespace orv;
using namespace Qt::StringLiterals;

namespace {

Q_LOGGING_CATEGORY(logThemes, "orv.frames")

constexpr qint64 s_longestDescription = 1 << 20;

// "section/key", without letter case.
class CDescription {
public:
    explicit CDescription(const QByteArray& text)
    {
        QString section;
        for (const QString& raw : QString::fromUtf8(text).remove(QChar(0xFEFF)).split(u'\n')) {
            const QString line = raw.trimmed();
            if (line.startsWith(u'[') && line.endsWith(u']'))
                section = line.mid(1, line.size() - 2).toLower() + u'/';
            else if (const qsizetype equals = line.indexOf(u'='); equals > 0 && !line.startsWith(u';'))
                m_values.insert(section + line.first(equals).trimmed().toLower(), line.mid(equals + 1).trimmed());
        }
    }
    [[nodiscard]] QString Get(const QString& key) const { return m_values.value(key); }
    [[nodiscard]] int GetNumber(const QString& key) const { return Get(key).toInt(); }

private:
    QHash<QString, QString> m_values;
};

// A theme in the making.
class CThemeReader {
public:
    CThemeReader(QString folder, const QByteArray& description)
        : m_folder(std::move(folder))
        , m_description(description)
    {
    }

    [[nodiscard]] FrameTheme Read()
    {
        STYLERES theme;
        theme.name = m_description.Get(u"info/stylename"_s);
        if (theme.name.isEmpty())
            theme.name = u"0"_s;
        theme.shadowShift = {m_description.GetNumber(u"framecorner/shadowshiftx"_s),
            m_description.GetNumber(u"framecorner/shadowshifty"_s)};
        QPoint unused;
        theme.topLeft = ReadCorner(u"topleft"_s, theme.topLeftInset);
        theme.topRight = ReadCorner(u"topright"_s, unused);
        theme.bottomLeft = ReadCorner(u"bottomleft"_s, unused);
        theme.bottomRight = ReadCorner(u"bottomright"_s, theme.bottomRightInset);
        theme.left = ReadImage(m_description.Get(u"frameborder/left"_s));
        theme.top = ReadImage(m_description.Get(u"frameborder/top"_s));
        theme.right = ReadImage(m_description.Get(u"frameborder/right"_s));
        theme.bottom = ReadImage(m_description.Get(u"frameborder/bottom"_s));
        theme.hasButtons = m_description.GetNumber(u"info/buttonsinclude"_s) == 1;
        if (theme.hasButtons)
            for (size_t i = 0; i < FrameButtonCount; ++i) {
                static const std::array s_sections{u"previous/"_s, u"pause/"_s, u"play/"_s, u"next/"_s, u"close/"_s};
                const auto read
                    = [&](const QString& state) { return ReadImage(m_description.Get(s_sections[i] + state)); };
                theme.buttons[i] = {read(u"normal"_s), read(u"down"_s), read(u"hover"_s)};
            }
        if (!m_isWhole)
            return nullptr;
        if (const QString texture = m_description.Get(u"info/bktexture"_s); !texture.isEmpty())
            theme.texture = ReadImage(texture);
        return std::make_shared<const STYLERES>(std::move(theme));
    }

private:
    // "x, y, file", or the file alone.
    QImage ReadCorner(const QString& key, QPoint& inset)
    {
        const QString value = m_description.Get(u"framecorner/"_s + key);
        const qsizetype comma = value.lastIndexOf(u',');
        if (comma >= 0)
            inset
                = {value.section(u',', 0, 0).trimmed().toInt(), value.first(comma).section(u',', 1).trimmed().toInt()};
        return ReadImage(value.mid(comma + 1).trimmed());
    }
    QImage ReadImage(const QString& name)
    {
        const QString path = PathCombine(m_folder, QString(name).replace(u'\\', u'/'));
        const auto bytes = ReadWholeFile(path);
        QImage image = bytes ? QImage::fromData(*bytes) : QImage();
        if (image.isNull()) {
            qCWarning(logThemes) << "can't load" << path;
            m_isWhole = false;
        }
        return std::move(image).convertToFormat(QImage::Format_ARGB32_Premultiplied);
    }

    const QString m_folder;
    const CDescription m_description;
    bool m_isWhole = true;
};

} // namespace

bool CFrameThemes::LoadThemes(const QString& folder)
{
    QStringList names;
    CFolderReader reader(folder);
    while (reader.Next())
        if (reader.Kind() == FileKind::Folder)
            names << reader.Name();
    names.sort();

    m_themes.clear();
    m_default = nullptr;
    for (const QString& name : names) {
        const QString own = PathCombine(folder, name);
        const auto description = ReadWholeFile(PathCombine(own, name + u".ini"_s), s_longestDescription);
        const FrameTheme theme = description ? CThemeReader(own, *description).Read() : nullptr;
        if (!theme)
            continue;
        m_themes.push_back(theme);
        if (!m_default && theme->hasButtons)
            m_default = theme;
    }
    if (!m_default)
        return false;
    for (FrameTheme& theme : m_themes)
        if (!theme->hasButtons) {
            STYLERES whole = *theme;
            whole.buttons = m_default->buttons;
            theme = std::make_shared<const STYLERES>(std::move(whole));
        }
    return true;
}

FrameTheme CFrameThemes::Find(const QString& name) const
{
    const auto found = std::ranges::find(m_themes, name, [](const FrameTheme& theme) { return theme->name; });
    return found != m_themes.end() ? *found : m_default;
}
