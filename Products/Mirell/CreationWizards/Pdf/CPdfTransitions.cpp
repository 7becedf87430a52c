#include "Products/Mirell/CreationWizards/Pdf/CPdfTransitions.h"

#include "Common/PImage/ToQImage.h"
#include "Common/RImage/OutputPage.h"
#include "Common/ThemeLib/Look.h"
#include "Common/ThemeLib/Widgets.h"
#include "Common/Utils/ResourceLibrary.h"

#include <QComboBox>
#include <QPainter>
#include <QRandomGenerator>
#include <QVariantAnimation>
#include <QVBoxLayout>

#include <cmath>

using namespace orv;

namespace {

constexpr int s_random = -1;
constexpr struct {
    int text, transition;
} s_choices[] = {
    {TextId(1542, "None"), int(PDFTransition::Replace)},
    {TextId(21689, "Doors"), int(PDFTransition::Split)},
    {TextId(21692, "Blinds"), int(PDFTransition::Blinds)},
    {TextId(1544, "Box"), int(PDFTransition::Box)},
    {TextId(21620, "Slide"), int(PDFTransition::Wipe)},
    {TextId(21695, "Pixelate"), int(PDFTransition::Dissolve)},
    {TextId(1543, "Random"), s_random},
};

PDFTransition Resolve(int row)
{
    const int transition = s_choices[row].transition;
    return PDFTransition(
        transition == s_random ? s_choices[QRandomGenerator::global()->bounded(1, 6)].transition : transition);
}

// What is seen of the new picture, as PDF viewers do it.
QRegion GetRevealed(PDFTransition transition, const QRect& area, double progress)
{
    const int width = area.width(), height = area.height();
    switch (transition) {
    case PDFTransition::Split: {
        const int half = int(height * progress / 2);
        return QRegion(0, 0, width, half) + QRegion(0, height - half, width, half);
    }
    case PDFTransition::Blinds: {
        constexpr int count = 8;
        QRegion region;
        for (int i = 0; i < count; ++i)
            region += QRect(0, height * i / count, width, int(std::ceil(height * progress / count)));
        return region;
    }
    case PDFTransition::Box: {
        const int x = int(width * progress / 2), y = int(height * progress / 2);
        return QRegion(area) - area.adjusted(x, y, -x, -y);
    }
    case PDFTransition::Wipe:
        return QRect(0, 0, int(width * progress), height);
    case PDFTransition::Dissolve: {
        constexpr int size = 8;
        QRandomGenerator order(1);
        QRegion region;
        for (int y = 0; y < height; y += size)
            for (int x = 0; x < width; x += size)
                if (order.generateDouble() < progress)
                    region += QRect(x, y, size, size);
        return region;
    }
    default:
        return progress > 0 ? area : QRegion();
    }
}

} // namespace

// Shows the picture and the next one in turns.
class CPdfTransitions::Preview : public QWidget {
public:
    Preview()
    {
        setFixedSize(240, 160);
        m_play.setStartValue(0.0);
        m_play.setEndValue(1.0);
        m_play.setDuration(s_showMs + s_changeMs);
        m_play.setLoopCount(-1);
        connect(&m_play, &QVariantAnimation::valueChanged, this, qOverload<>(&QWidget::update));
        connect(&m_play, &QVariantAnimation::currentLoopChanged, this, [this] { std::swap(m_from, m_to); });
    }
    ~Preview() override { m_port.Close(); }

    void Show(const DirEntryRefCountPtr& from, const DirEntryRefCountPtr& to)
    {
        if (m_shown == std::pair(from, to))
            return;
        m_shown = {from, to};
        m_runner.Run([this, port = m_port, from, to, size = size() * devicePixelRatio()](const std::stop_token& stop) {
            const auto read = [&](const DirEntryRefCountPtr& entry) {
                const std::shared_ptr<Image> image = entry ? entry->GetImage() : nullptr;
                return image ? ToQImage(MakeOutputPage(
                           *image, {.box = size, .progress = [&stop](int, int) { return !stop.stop_requested(); }})
                                            .value_or(CDIBPtr()))
                             : QImage();
            };
            port.Post([this, first = read(from), second = read(to), stop] {
                if (stop.stop_requested())
                    return;
                m_from = first;
                m_to = second;
                update();
            });
        });
    }
    void Play(PDFTransition transition)
    {
        m_transition = transition;
        m_play.stop();
        if (isVisible())
            m_play.start();
    }

protected:
    void paintEvent(QPaintEvent* /*event*/) override
    {
        QPainter painter(this);
        if (m_from.isNull())
            return painter.fillRect(rect(), Look::Bar());
        const auto draw = [&](const QImage& picture) {
            painter.fillRect(rect(), Qt::black);
            const QSize size = picture.size().scaled(this->size(), Qt::KeepAspectRatio);
            painter.drawImage(
                QRect(QPoint((width() - size.width()) / 2, (height() - size.height()) / 2), size), picture);
        };
        painter.setRenderHint(QPainter::SmoothPixmapTransform);
        draw(m_from);
        const double time = m_play.currentValue().toDouble() * (s_showMs + s_changeMs) - s_showMs;
        painter.setClipRegion(GetRevealed(m_transition, rect(), std::max(time, 0.0) / s_changeMs));
        if (time > 0)
            draw(m_to);
    }
    void showEvent(QShowEvent* /*event*/) override { m_play.start(); }
    void hideEvent(QHideEvent* /*event*/) override { m_play.stop(); }

private:
    static constexpr int s_showMs = 2000, s_changeMs = 750;

    PDFTransition m_transition = PDFTransition::Replace;
    QVariantAnimation m_play;
    QImage m_from, m_to;
    std::pair<DirEntryRefCountPtr, DirEntryRefCountPtr> m_shown;
    UiPort m_port{this};
    CancellableTaskRunner m_runner; // last: it ends first
};

CPdfTransitions::CPdfTransitions(const CTorvelFileList& pictures)
    : m_pictures(pictures)
    , m_choice(new QComboBox)
    , m_preview(new Preview)
{
    for (const auto& choice : s_choices)
        m_choice->addItem(Str(choice.text));
    m_choice->setAccessibleName(Str(1547, "Transition"));
    auto* const column = new QVBoxLayout(this);
    column->setContentsMargins({});
    column->setSpacing(Look::RowGap);
    column->addWidget(Heading(Str(266005, "Transition to the next picture")));
    column->addWidget(m_preview);
    column->addWidget(m_choice);
    column->addWidget(Note(Str(266006, "For the selected pictures; for all when none is selected.")));
    column->addStretch();
    setFixedWidth(m_preview->width());
    connect(m_choice, &QComboBox::activated, this, &CPdfTransitions::Choose);
    connect(&pictures, &CChosenItems::Changed, this, &CPdfTransitions::ShowSelection);
    ShowSelection();
}

CPdfTransitions::~CPdfTransitions() = default;

CDirRefTable CPdfTransitions::GetMeant() const
{
    const CDirRefTable selected = m_pictures.List().GetSelection();
    return selected.IsEmpty() ? m_pictures.GetEntries() : selected;
}

// Without a row when the selected pictures differ.
void CPdfTransitions::ShowSelection()
{
    const CDirRefTable meant = GetMeant(), all = m_pictures.GetEntries();
    std::optional<int> row;
    for (const DirEntryRefCountPtr& picture : meant) {
        const auto found = m_chosen.find(picture->GetPath());
        const int own = found == m_chosen.end() ? 0 : found->second;
        row = row.value_or(own) == own ? own : -1;
        if (row == -1)
            break;
    }
    setEnabled(!meant.IsEmpty());
    m_choice->setCurrentIndex(row.value_or(0));
    if (meant.IsEmpty())
        return;
    const int first = all.Find(meant[0]);
    m_preview->Show(meant[0], all[(first + 1) % all.GetCount()]);
    m_preview->Play(Resolve(std::max(row.value_or(0), 0)));
}

void CPdfTransitions::Choose()
{
    for (const DirEntryRefCountPtr& picture : GetMeant())
        m_chosen[picture->GetPath()] = m_choice->currentIndex();
    m_preview->Play(Resolve(m_choice->currentIndex()));
}

std::vector<PDFTransition> CPdfTransitions::GetTransitions() const
{
    std::vector<PDFTransition> transitions;
    for (const DirEntryRefCountPtr& picture : m_pictures.GetEntries()) {
        const auto found = m_chosen.find(picture->GetPath());
        transitions.push_back(Resolve(found == m_chosen.end() ? 0 : found->second));
    }
    return transitions;
}
