#include "Products/Mirell/PhonePairing/CPairingPanel.h"

#include "Common/ThemeLib/CMirellVisualStyle.h"
#include "Common/ThemeLib/Look.h"
#include "Common/ThemeLib/Widgets.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/PhonePairing/QrCode.h"

#include <QFormLayout>
#include <QLabel>
#include <QPainter>

#include <algorithm>

using orv::Str;

// Black on white in both themes, and each module of whole pixels: else cameras can't read it.
class CPairingPanel::CodeView : public QWidget {
public:
    CodeView()
    {
        setFixedSize(264, 264);
        setAccessibleName(Str(291010, "QR code"));
    }

    void Show(const QByteArray& link)
    {
        if (link == m_link)
            return;
        m_link = link;
        m_code = link.isEmpty() ? QImage() : MakeQrCode(link);
        update();
    }

protected:
    void paintEvent(QPaintEvent*) override
    {
        QPainter painter(this);
        if (m_code.isNull()) {
            Look::Box(painter, QRectF(rect()).adjusted(.5, .5, -.5, -.5), Look::Bar(), Look::Line());
            painter.setPen(Look::Dim());
            painter.drawText(rect().adjusted(20, 20, -20, -20), Qt::AlignCenter | Qt::TextWordWrap,
                Str(291011, "The code appears here as soon as you receive."));
            return;
        }
        painter.fillRect(rect(), Qt::white);
        constexpr int margin = 4; // modules, as the norm asks for
        const double scale = devicePixelRatioF();
        const int side = static_cast<int>(width() * scale);
        const int module = std::max(side / (m_code.width() + 2 * margin), 1);
        const int begin = (side - module * m_code.width()) / 2;
        painter.scale(1 / scale, 1 / scale);
        painter.drawImage(QRect(begin, begin, module * m_code.width(), module * m_code.width()), m_code);
    }

private:
    QByteArray m_link;
    QImage m_code;
};

CPairingPanel::CPairingPanel()
    : m_code(new CodeView)
    , m_host(new QLabel)
    , m_address(new QLabel)
    , m_port(new QLabel)
    , m_note(Note({}))
{
    auto* const facts = new QFormLayout;
    facts->setHorizontalSpacing(Look::PaneMargin);
    facts->setVerticalSpacing(Look::Step);
    for (const auto& [text, value] : {std::pair{Str(291012, "Host name"), m_host}, {Str(291013, "Address"), m_address},
             {Str(291014, "Port"), m_port}}) {
        value->setTextFormat(Qt::PlainText);
        value->setTextInteractionFlags(Qt::TextSelectableByMouse | Qt::TextSelectableByKeyboard);
        value->setAccessibleName(text);
        auto* const label = new QLabel(text);
        label->setProperty(StyleMark::Quiet, true);
        facts->addRow(label, value);
    }
    m_note->setWordWrap(true);
    m_note->setTextFormat(Qt::PlainText);

    auto* const side = new QVBoxLayout;
    side->setSpacing(Look::GroupGap);
    side->addWidget(Heading(Str(291015, "Network")));
    side->addLayout(facts);
    side->addWidget(m_note);
    side->addStretch();
    auto* const all = new QHBoxLayout(this);
    all->setContentsMargins(0, 0, 0, 0);
    all->setSpacing(Look::DialogMargin);
    all->addWidget(m_code, 0, Qt::AlignTop);
    all->addLayout(side, 1);

    Follow();
    m_monitor.Start(orv::ReceiverKey(), [this, port = m_uiPort] { port.Post([this] { Follow(); }); });
}

CPairingPanel::~CPairingPanel()
{
    m_uiPort.Close();
    m_monitor.Stop();
}

void CPairingPanel::Follow()
{
    const orv::MobileSyncServerInfo info = orv::ReadMobileSyncServerInfo();
    m_code->Show(orv::BuildMobileSyncLink(info));
    const auto orDash = [&](const QString& text) { return info.IsAvailable() ? text : QStringLiteral("–"); };
    m_host->setText(orDash(info.hostName));
    m_address->setText(orDash(info.address));
    m_port->setText(orDash(QString::number(info.port)));

    QStringList notes;
    if (!info.problem.isEmpty())
        notes << info.problem;
    if (info.IsAvailable() && !info.isAnnounced)
        notes << Str(291016, "Phones can't find this computer by themselves");
    notes << Str(291017, "Transfers aren't encrypted. Receive only in");
    m_note->setText(notes.join(QStringLiteral("\n\n")));
    Q_EMIT Changed();
}
