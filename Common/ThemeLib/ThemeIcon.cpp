#include "Common/ThemeLib/Theme.h"

#include <QFile>
#include <QIconEngine>
#include <QPixmapCache>
#include <QSvgRenderer>

namespace {

// Draws an icon in the colour that its state has in the current theme, so that icons follow a theme switch.
class CThemeIconEngine : public QIconEngine {
public:
    struct Shapes {
        QString normal;
        QString on = normal, selected = normal;
    };
    CThemeIconEngine(Shapes shapes, CheckedIcon checked, QColor fixed = {})
        : m_shapes(std::move(shapes))
        , m_checked(checked)
        , m_fixed(std::move(fixed))
    {
    }

    QIconEngine* clone() const override { return new CThemeIconEngine(*this); }
    bool isNull() override { return m_shapes.normal.isEmpty(); }

    QPixmap scaledPixmap(const QSize& size, QIcon::Mode mode, QIcon::State state, qreal /*scale*/) override
    {
        return pixmap(size, mode, state);
    }

    QPixmap pixmap(const QSize& size, QIcon::Mode mode, QIcon::State state) override
    {
        const QColor color = Color(mode, state);
        const QString& name = mode == QIcon::Selected ? m_shapes.selected
            : state == QIcon::On                      ? m_shapes.on
                                                      : m_shapes.normal;
        const QString key = QStringLiteral("%1 %2 %3x%4").arg(name, color.name()).arg(size.width()).arg(size.height());
        QPixmap pixmap;
        if (QPixmapCache::find(key, &pixmap))
            return pixmap;

        QFile file(QStringLiteral(":/icons/%1.svg").arg(name));
        if (!file.open(QIODevice::ReadOnly)) {
            qWarning("no icon %s", qPrintable(name));
            return pixmap;
        }
        pixmap = QPixmap(size);
        pixmap.fill(Qt::transparent);
        QPainter painter(&pixmap);
        QSvgRenderer renderer(file.readAll().replace("currentColor", color.name().toLatin1()));
        renderer.setAspectRatioMode(Qt::KeepAspectRatio);
        renderer.render(&painter, QRectF(QPointF(), size));
        painter.end();
        QPixmapCache::insert(key, pixmap);
        return pixmap;
    }

    void paint(QPainter* painter, const QRect& rect, QIcon::Mode mode, QIcon::State state) override
    {
        const qreal ratio = painter->device()->devicePixelRatio();
        QPixmap own = pixmap((QSizeF(rect.size()) * ratio).toSize(), mode, state);
        own.setDevicePixelRatio(ratio);
        painter->drawPixmap(rect.topLeft(), own);
    }

private:
    [[nodiscard]] QColor Color(QIcon::Mode mode, QIcon::State state) const
    {
        if (m_fixed.isValid())
            return m_fixed;
        if (mode == QIcon::Disabled)
            return ThemeColor("ToolBar/TextDisabled");
        if (mode == QIcon::Selected)
            return ThemeColor("Globals/TextHilite");
        if (state == QIcon::On && m_checked == CheckedIcon::Accent)
            return ThemeColor("Frame/AccentText");
        return ThemeColor("ToolBar/Text");
    }

    Shapes m_shapes;
    CheckedIcon m_checked;
    QColor m_fixed; // valid: this colour in every state
};

} // namespace

QIcon ThemeIcon(const QString& name, CheckedIcon checked)
{
    return QIcon(new CThemeIconEngine({name}, checked));
}

QIcon FolderIcon()
{
    using namespace Qt::StringLiterals;
    return QIcon(new CThemeIconEngine({u"folder"_s, u"folder2-open"_s, u"folder-fill"_s}, CheckedIcon::Plain));
}

QIcon TintedIcon(const QString& name, const QColor& color)
{
    return QIcon(new CThemeIconEngine({name}, CheckedIcon::Plain, color));
}
