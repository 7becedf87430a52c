// orv-splash NAME GROUND TEXT: shows the program's name while that starts. It is a program of its own, so it paints
// while the other one is busy. It goes when its input ends, which happens even when the other one crashes.
#include <QGuiApplication>
#include <QMouseEvent>
#include <QPainter>
#include <QPainterPath>
#include <QRasterWindow>
#include <QScreen>
#include <QSocketNotifier>

#include <unistd.h>

namespace {

class CSplashWnd : public QRasterWindow {
public:
    CSplashWnd(QString name, const QColor& ground, const QColor& text)
        : m_name(std::move(name))
        , m_ground(ground)
        , m_text(text)
    {
        setFlags(Qt::SplashScreen | Qt::FramelessWindowHint | Qt::WindowStaysOnTopHint | Qt::WindowDoesNotAcceptFocus);
        setTitle(m_name);
        resize(440, 250);
        setPosition(screen()->availableGeometry().center() - QPoint(width(), height()) / 2);
    }

protected:
    void paintEvent(QPaintEvent* /*event*/) override
    {
        QPainter painter(this);
        painter.setRenderHint(QPainter::Antialiasing);
        painter.fillRect(QRect({}, size()), m_ground);
        PaintCamera(painter, {width() / 2., height() / 2. - 20});
        QFont font(QStringLiteral("Inter"));
        font.setPixelSize(21);
        font.setWeight(QFont::DemiBold);
        painter.setFont(font);
        painter.setPen(m_text);
        painter.drawText(QRect(20, 0, width() - 40, height() - 13), Qt::AlignLeft | Qt::AlignBottom, m_name);
    }

    void mousePressEvent(QMouseEvent* /*event*/) override { startSystemMove(); }
    void closeEvent(QCloseEvent* event) override { event->ignore(); }

private:
    static void PaintCamera(QPainter& painter, QPointF center) // as the program's icon
    {
        painter.setPen(Qt::NoPen);
        painter.setBrush(QColor(0x2F74AD));
        painter.drawRoundedRect(QRectF(center - QPointF(48, 48), QSizeF(96, 96)), 19, 19);
        painter.setPen(QPen(Qt::white, 5, Qt::SolidLine, Qt::RoundCap, Qt::RoundJoin));
        painter.setBrush(Qt::NoBrush);
        QPainterPath body;
        body.addRoundedRect(QRectF(center - QPointF(31, 19), QSizeF(62, 44)), 6, 6);
        QPainterPath finder;
        finder.addRoundedRect(QRectF(center - QPointF(13, 27), QSizeF(26, 14)), 4, 4);
        painter.drawPath(body.united(finder));
        painter.drawEllipse(center + QPointF(0, 3), 12, 12);
    }

    QString m_name;
    QColor m_ground, m_text;
};

} // namespace

int main(int argc, char** argv)
{
    const QGuiApplication app(argc, argv);
    const QStringList arguments = QGuiApplication::arguments();
    if (arguments.size() != 4)
        return 2;
    CSplashWnd window(arguments[1], QColor(arguments[2]), QColor(arguments[3]));
    const QSocketNotifier end(STDIN_FILENO, QSocketNotifier::Read);
    QObject::connect(
        &end, &QSocketNotifier::activated, &app, [] { QGuiApplication::exit(); }); // quit() would ask the window
    window.show();
    return QGuiApplication::exec();
}
