#include "Common/ZozuDez/Filters/CEffectsBrowserDlg.h"

#include "Common/PImage/CDIBPtr.h"
#include "Common/PImage/Convert.h"
#include "Common/PImage/ToQImage.h"
#include "Common/ThemeLib/Controls/CPropsGroup.h"
#include "Common/ThemeLib/Look.h"
#include "Common/ThemeLib/Widgets.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Common/ZozuDez/Filters/FilterDescription.h"
#include "Common/ZozuDez/Filters/FilterValues.h"
#include "Common/ZozuDez/Filters/IDialogFilterCB.h"
#include "Common/ZozuDez/Session/CEditMgr.h"
#include "Common/ZozuDez/Session/Filtering/CFilterSession.h"
#include "Common/ZozuDez/View/CEditDIBView.h"
#include "Common/ZozuDez/View/CEditViewTool.h"

#include <QFrame>
#include <QIcon>
#include <QImage>
#include <QListView>
#include <QListWidgetItem>
#include <QPixmap>
#include <QStringLiteral>
#include <QStyledItemDelegate>
#include <QToolButton>
#include <QVBoxLayout>

namespace orv {

namespace {

constexpr int ThumbnailSide = 150;
constexpr std::pair<std::string_view, int> Groups[]{{"ARTISTIC", TextId(143109, "Artistic")},
    {"EFFECTS_COLOR", TextId(26136, "Colour")}, {"DISTORT", TextId(143110, "Distort")},
    {"EDGES", TextId(143069, "Edges")}, {"LIGHT", TextId(26677, "Light")}, {"NATURE", TextId(143111, "Nature")},
    {"PAINTING", TextId(26265, "Painting")}, {"RETRO", TextId(143112, "Retro")},
    {"USER_DEFINED", TextId(26914, "Custom")}};

QIcon AsIcon(const QPixmap& picture)
{
    QIcon icon(picture);
    icon.addPixmap(picture, QIcon::Selected); // untinted
    return icon;
}

// Keeps the first row as far from the edge as the first column.
class CThumbnailPainter : public QStyledItemDelegate {
public:
    using QStyledItemDelegate::QStyledItemDelegate;

    void paint(QPainter* painter, const QStyleOptionViewItem& option, const QModelIndex& index) const override
    {
        QStyleOptionViewItem lower = option;
        lower.rect.setTop(option.rect.top() + 7);
        QStyledItemDelegate::paint(painter, lower, index);
    }
};

} // namespace

std::vector<const FilterDescription*> CEffectsBrowserDlg::GetEffects()
{
    std::vector<const FilterDescription*> effects;
    for (const FilterDescription& page : GetFilterDescriptions())
        if (page.info.isOffered
            && std::ranges::any_of(Groups, [&](const auto& group) { return group.first == page.sheet; }))
            effects.push_back(&page);
    std::ranges::sort(effects,
        [](const auto* one, const auto* other) { return one->info.title.localeAwareCompare(other->info.title) < 0; });
    return effects;
}

CEffectsBrowserDlg::CEffectsBrowserDlg(IDialogFilterCB& host)
    : CTabFilterPage(host,
        {.number = 39,
            .name = "Effects",
            .title = Str(26624, "Special effects"),
            .traits = {.previewsItself = true, .opensOtherFilters = true},
            .usesPresets = false})
    , m_effects(GetEffects())
{
    auto* column = new QVBoxLayout(this);
    column->setContentsMargins({});
    column->setSpacing(0);
    for (const auto& [sheet, title] : Groups) {
        auto* group = new CPropsGroup(Str(title), CPropsGroup::Style::Panel);
        group->RememberOpen(QStringLiteral("EffectsBrowser"));
        column->addWidget(group);
        for (int index = 0; const FilterDescription* effect : m_effects) {
            if (effect->sheet == sheet) {
                QToolButton* button = TextButton({}, effect->info.title);
                button->setToolButtonStyle(Qt::ToolButtonTextOnly);
                button->setProperty("effect", index);
                button->installEventFilter(this);
                connect(button, &QToolButton::clicked, this, [this, effect] { Open(*effect); });
                group->Body()->addWidget(button);
            }
            ++index;
        }
    }
}

CEffectsBrowserDlg::~CEffectsBrowserDlg()
{
    delete m_pThumbnails;
}

void CEffectsBrowserDlg::Open(const FilterDescription& effect)
{
    if (auto* session = dynamic_cast<CEditMgr*>(&Host().GetFilterHost()))
        session->Filters().BeginFilter(QString::fromLatin1(effect.sheet), effect.info.number);
}

void CEffectsBrowserDlg::OnPageShown()
{
    const auto* tool = dynamic_cast<CEditViewTool*>(Host().SelectTool(DragTool));
    CEditDIBView* view = tool ? tool->GetView() : nullptr;
    const CDIBPtr picture
        = view ? Pictures().GetSourceThumbnail(qRound(ThumbnailSide * view->devicePixelRatioF())) : CDIBPtr();
    if (!picture)
        return;
    QPixmap empty(picture->GetSize());
    empty.fill(Look::Raised());
    const QSize size = picture->GetSize().scaled(ThumbnailSide, ThumbnailSide, Qt::KeepAspectRatio);

    m_pThumbnails = new QListWidget(view);
    m_pThumbnails->setAccessibleName(GetPageInfo().title);
    m_pThumbnails->setViewMode(QListView::IconMode);
    m_pThumbnails->setMovement(QListView::Static);
    m_pThumbnails->setResizeMode(QListView::Adjust);
    m_pThumbnails->setFrameShape(QFrame::NoFrame);
    m_pThumbnails->setItemDelegate(new CThumbnailPainter(m_pThumbnails));
    m_pThumbnails->setIconSize(size);
    int width = size.width(); // of the widest title, if that needs more
    for (const FilterDescription* effect : m_effects)
        width = std::max(width, m_pThumbnails->fontMetrics().horizontalAdvance(effect->info.title) + 8);
    m_pThumbnails->setGridSize({width + 14, size.height() + 34});
    m_pThumbnails->setTextElideMode(Qt::ElideNone);
    m_pThumbnails->setCursor(Qt::PointingHandCursor);
    m_pThumbnails->setAttribute(Qt::WA_NoMousePropagation);
    for (const FilterDescription* effect : m_effects)
        (new QListWidgetItem(AsIcon(empty), effect->info.title, m_pThumbnails))
            ->setSizeHint(m_pThumbnails->gridSize() - QSize(4, 4));
    for (const auto signal : {&QListWidget::clicked, &QListWidget::activated})
        connect(m_pThumbnails, signal, this, [this](const QModelIndex& item) {
            if (m_pThumbnails->isVisible()) // a click may bring both
                Open(*m_effects.at(size_t(item.row())));
        });
    view->installEventFilter(this);
    m_pThumbnails->setGeometry(view->rect());
    m_pThumbnails->show();
    MakeThumbnails(picture);
}

void CEffectsBrowserDlg::MakeThumbnails(const CDIBPtr& picture)
{
    m_painter = std::jthread([this, picture](const std::stop_token& stop) {
        const CDIBPtr source = IP_ConvertPixelFormat(picture, FormatBGR24);
        for (size_t index = 0; source && index < m_effects.size() && !stop.stop_requested(); ++index) {
            const FilterDescription& effect = *m_effects[index];
            const FilterValues& values
                = effect.HasEffect(effect.defaults) ? effect.defaults : effect.presets.at(0).values;
            // As of a small picture: at the real one's scale, what is measured in pixels wouldn't be seen.
            const FilterRenderInfo info{.fullSize = source->GetSize() * 4,
                .renderSize = source->GetSize(),
                .region = source->GetRect(),
                .progress = [&](int, int) { return !stop.stop_requested(); }};
            const QImage image = ToQImage(effect.MakeRun(effect.Tame(values)).render(source, info));
            QMetaObject::invokeMethod(
                this,
                [this, index, image] {
                    if (m_pThumbnails && !image.isNull())
                        m_pThumbnails->item(int(index))->setIcon(AsIcon(QPixmap::fromImage(image)));
                },
                Qt::QueuedConnection);
        }
    });
}

void CEffectsBrowserDlg::OnPageHidden()
{
    m_painter.request_stop();
    if (m_pThumbnails)
        m_pThumbnails->hide();
}

bool CEffectsBrowserDlg::eventFilter(QObject* watched, QEvent* event)
{
    if (m_pThumbnails && event->type() == QEvent::Resize && watched == m_pThumbnails->parent())
        m_pThumbnails->setGeometry(m_pThumbnails->parentWidget()->rect());
    else if (m_pThumbnails && (event->type() == QEvent::Enter || event->type() == QEvent::FocusIn)
        && watched->property("effect").isValid())
        m_pThumbnails->setCurrentRow(watched->property("effect").toInt());
    return false;
}

} // namespace orv
