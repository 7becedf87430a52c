#include "Common/ThemeLib/Icons/DrawIcon.h"
#include "Common/ThemeLib/Theme.h"

#include <QIconEngine>
#include <QPainter>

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
        const QString& name = mode == QIcon::Selected ? m_shapes.selected
            : state == QIcon::On                      ? m_shapes.on
                                                      : m_shapes.normal;
        return DrawIcon(name, size, Color(mode, state));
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
            return ThemeColor("Look/SelectText");
        if (state == QIcon::On && m_checked == CheckedIcon::Accent)
            return ThemeColor("Look/Link");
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
