#include "Products/Mirell/BatchProcess/Wizard/CBatchProcessMainPage.h"

#include "Common/Catalog/Folders/FieldPlaceholders.h"
#include "Common/Catalog/Folders/IDirEntry.h"
#include "Common/PImage/Colour/CColorManager.h"
#include "Common/PImage/Scaling.h"
#include "Common/RImage/FitSize.h"
#include "Common/RImage/View/ImageView.h"
#include "Common/Settings/COptions.h"
#include "Common/ThemeLib/Controls/CMirellLabel.h"
#include "Common/ThemeLib/Controls/CPropsGroup.h"
#include "Common/ThemeLib/Controls/CZoomSlider.h"
#include "Common/ThemeLib/Look.h"
#include "Common/ThemeLib/TabOrder.h"
#include "Common/ThemeLib/TextSize.h"
#include "Common/ThemeLib/Widgets.h"
#include "Common/UIControls/Presets/CPresetControl.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Common/ZozuDez/Filters/CSliderTabFilterPage.h"
#include "Common/ZozuDez/View/CEditDIBView.h"
#include "Common/ZozuDez/View/CEditViewTool.h"
#include "Products/Mirell/BatchProcess/Profile/BatchProfileStore.h"
#include "Products/Mirell/BatchProcess/Wizard/CBatchFileList.h"
#include "Products/Mirell/BatchProcess/Wizard/PreviewTools.h"
#include "Products/Mirell/Controls/CMultiplePropertyPickerDialog.h"
#include "Products/Mirell/Shell/IBrowser.h"

#include <QApplication>
#include <QKeyEvent>
#include <QLabel>
#include <QListWidget>
#include <QPlainTextEdit>
#include <QStackedWidget>
#include <QTabBar>
#include <QToolButton>

using namespace orv;
using namespace Qt::StringLiterals;

namespace {

constexpr int SideWidth = 232, SettingsWidth = 330;
constexpr int OriginalRow = 0, ResultRow = int(BatchOperationCount) + 1; // the operations stand between them

BatchOperationId OperationAt(int row)
{
    return GetBatchDisplayOrder()[size_t(row - 1)];
}

QString SizeText(QSize size)
{
    return u"%1 × %2"_s.arg(size.width()).arg(size.height());
}

} // namespace

CBatchProcessMainPage::CBatchProcessMainPage(BatchProcessRun& run)
    : CMirellPropertyPage(Str(162160, "Changes"))
    , m_run(run)
{
    Body()->setContentsMargins({});
    auto* row = new QHBoxLayout;
    row->setSpacing(0);
    row->addWidget(MakeSide());
    m_settings = new CPropsColumn;
    FixTextWidth(m_settings, SettingsWidth);
    row->addWidget(m_settings);
    row->addLayout(MakePreview(), 1);
    Body()->addLayout(row);

    connect(&m_preview, &CBatchPreview::Rendered, this, &CBatchProcessMainPage::TakePictures);
    connect(&m_preview, &CBatchPreview::ProgressChanged, this, [this](const QString& step) {
        if (step.isEmpty())
            ShowFacts();
        else
            m_facts->setText(Str(11067, "Step: %1").arg(step));
    });
    m_presets->SelectLastUsed();
    m_operations->setCurrentRow(ResultRow);
}

CBatchProcessMainPage::~CBatchProcessMainPage()
{
    qApp->removeEventFilter(this);
    delete std::exchange(m_page, nullptr); // its values follow tools of the view
}

QWidget* CBatchProcessMainPage::MakeSide()
{
    auto* tabs = new QTabBar;
    tabs->addTab(Str(10959, "Operations"));
    tabs->addTab(Str(10960, "Files"));
    tabs->setExpanding(true);
    tabs->setDrawBase(false);
    m_files = new CBatchFileList(m_run.files, m_run.browser);
    auto* pages = new QStackedWidget;
    pages->addWidget(MakeOperations());
    pages->addWidget(m_files);
    connect(tabs, &QTabBar::currentChanged, pages, [tabs, pages](int index) {
        const bool isByKeyboard = tabs->hasFocus();
        pages->setCurrentIndex(index);
        if (!isByKeyboard)
            pages->currentWidget()->setFocus();
    });
    connect(m_files, &CBatchFileList::FilesChanged, this, [this, tabs] {
        tabs->setTabText(1, Str(162101, "Files (%1)").arg(QLocale().toString(m_run.files.GetCount())));
        Q_EMIT Changed();
    });
    tabs->setTabText(1, Str(162101, "Files (%1)").arg(QLocale().toString(m_run.files.GetCount())));

    auto* side = new QWidget;
    FixTextWidth(side, SideWidth);
    auto* column = new QVBoxLayout(side);
    column->setContentsMargins(Look::PaneMargin, Look::Step, Look::PaneMargin, Look::PaneMargin);
    column->setSpacing(Look::RowGap);
    column->addWidget(tabs);
    column->addWidget(pages, 1);
    return side;
}

QWidget* CBatchProcessMainPage::MakeOperations()
{
    m_presets = new CPresetControl(std::make_unique<BatchProfileStore>(),
        {[this] { return m_run.profile.ToXml(); },
            [this](const QString& text) {
                if (text.isEmpty()) {
                    SetProfile({});
                    return true;
                }
                const Result<CBatchProfile> profile = CBatchProfile::FromXml(text);
                if (profile)
                    SetProfile(*profile);
                return profile.has_value();
            }});
    m_operations = new QListWidget;
    m_operations->setAccessibleName(Str(10959, "Operations"));
    m_operations->setFrameShape(QFrame::NoFrame);
    m_operations->setIconSize({18, 18});
    const auto add = [this](const QString& name, const QString& icon) {
        auto* item = new QListWidgetItem(ThemeIcon(icon), name, m_operations);
        item->setSizeHint({0, Look::RowHeight});
        return item;
    };
    add(Str(12006, "Original"), u"image"_s);
    for (const BatchOperationId id : GetBatchDisplayOrder()) {
        QListWidgetItem* item = add(GetBatchOperation(id).GetName(), QString::fromLatin1(GetBatchOperation(id).icon));
        item->setFlags(item->flags() | Qt::ItemIsUserCheckable);
        item->setCheckState(Qt::Unchecked);
    }
    add(Str(12007, "Result"), u"check2-all"_s);
    connect(m_operations, &QListWidget::currentRowChanged, this, &CBatchProcessMainPage::ShowRow);
    connect(m_operations, &QListWidget::itemChanged, this, [this](const QListWidgetItem* item) { OnChecked(*item); });

    auto* page = new QWidget;
    page->setFocusProxy(m_operations);
    auto* column = new QVBoxLayout(page);
    column->setContentsMargins({});
    column->setSpacing(Look::RowGap);
    column->addWidget(m_presets);
    column->addWidget(m_operations, 1);
    return page;
}

QLayout* CBatchProcessMainPage::MakePreview()
{
    m_view = new CEditDIBView;
    m_view->setAccessibleName(Str(162102, "Preview"));
    m_view->SetZoomMode(ZoomMode::FitWindow);
    if (COptions* options = m_run.browser.GetOptions())
        m_view->SetColorManager(std::make_shared<CMultiMonitorColorManager>(options->Get<CColorMgtOptions>()));
    m_previous = IconButton(u"chevron-left"_s, Str(27090, "Previous picture"));
    m_next = IconButton(u"chevron-right"_s, Str(27091, "Next picture"));
    m_facts = new CMirellLabel({}, Qt::ElideRight);
    m_facts->setSizePolicy(QSizePolicy::Ignored, QSizePolicy::Preferred);
    m_zoom = new CZoomSlider(nullptr, CZoomSlider::List::Hidden);
    m_zoom->SetRange(2, 1000);
    QToolButton *fit = IconButton(u"arrows-angle-contract"_s, Str(26974, "Fit the picture to the window")),
                *actualSize = IconButton(u"1-square"_s, Str(142047, "Actual size"));
    m_original = TextButton(u"circle-half"_s, Str(12006, "Original"));
    m_original->setToolTip(Str(162103, "Hold to see the picture before this change (Z)"));

    connect(m_previous, &QToolButton::clicked, m_files, [this] { m_files->Step(-1); });
    connect(m_next, &QToolButton::clicked, m_files, [this] { m_files->Step(+1); });
    connect(m_files, &CBatchFileList::CurrentChanged, this, [this] {
        m_previous->setEnabled(m_files->CanStep(-1));
        m_next->setEnabled(m_files->CanStep(+1));
        Render();
    });
    connect(m_zoom, &CZoomSlider::ZoomChanged, this, [this](double percent) { m_view->SetZoom(percent / 100); });
    connect(fit, &QToolButton::clicked, this, [this] { m_view->SetZoomMode(ZoomMode::FitWindow); });
    connect(actualSize, &QToolButton::clicked, this, [this] { m_view->SetZoom(1); });
    connect(m_original, &QToolButton::pressed, this, [this] { ShowBefore(true); });
    connect(m_original, &QToolButton::released, this, [this] { ShowBefore(false); });
    connect(m_view, &CLayerView::GeometryChanged, this, [this, last = 0.]() mutable {
        m_zoom->SetZoom(m_view->GetZoom() * 100);
        if (std::exchange(last, m_view->GetZoom()) < m_view->GetZoom()) // it may need more pixels
            Render();
    });
    qApp->installEventFilter(this);

    auto* bar = new QHBoxLayout;
    bar->setContentsMargins(Look::PaneMargin, Look::Step, Look::PaneMargin, Look::Step);
    for (QWidget* control : std::initializer_list<QWidget*>{m_previous, m_next})
        bar->addWidget(control);
    bar->addWidget(m_facts, 1);
    for (QWidget* control : std::initializer_list<QWidget*>{fit, actualSize, m_zoom, m_original})
        bar->addWidget(control);
    auto* column = new QVBoxLayout;
    column->setSpacing(0);
    column->addWidget(m_view, 1);
    column->addLayout(bar);
    return column;
}

void CBatchProcessMainPage::OnSetActive()
{
    m_operations->setFocus();
    Render();
    Q_EMIT Changed();
}

bool CBatchProcessMainPage::OnWizardNext()
{
    m_preview.Show({}); // the run gets all cores
    return true;
}

void CBatchProcessMainPage::ResetAll()
{
    m_presets->SelectDefault();
}

void CBatchProcessMainPage::RememberProfile()
{
    m_presets->StoreLastUsed();
}

void CBatchProcessMainPage::SetProfile(const CBatchProfile& profile)
{
    m_run.profile = profile;
    if (!m_operations)
        return;
    ShowChecks();
    ShowRow(m_operations->currentRow());
}

void CBatchProcessMainPage::ShowChecks()
{
    const QSignalBlocker quiet(m_operations);
    for (int row = OriginalRow + 1; row < ResultRow; ++row)
        m_operations->item(row)->setCheckState(m_run.profile[OperationAt(row)].isActive ? Qt::Checked : Qt::Unchecked);
}

void CBatchProcessMainPage::OnChecked(const QListWidgetItem& item)
{
    const int row = m_operations->row(&item);
    if (row <= OriginalRow || row >= ResultRow)
        return;
    m_run.profile[OperationAt(row)].isActive = item.checkState() == Qt::Checked;
    m_presets->RefreshModifiedMark();
    Render();
}

std::optional<BatchOperationId> CBatchProcessMainPage::GetShownOperation() const
{
    const int row = m_operations->currentRow();
    return row > OriginalRow && row < ResultRow ? std::optional(OperationAt(row)) : std::nullopt;
}

void CBatchProcessMainPage::ShowRow(int /*row*/)
{
    if (!m_settings || !m_view)
        return;
    m_view->SetTool(nullptr);
    m_pTool.reset();
    delete std::exchange(m_page, nullptr);
    if (const auto id = GetShownOperation()) {
        m_page = new CSliderTabFilterPage(*this, GetBatchOperation(*id).page);
        m_page->Change(m_run.profile[*id].values);
        auto* content = new QWidget;
        auto* column = new QVBoxLayout(content);
        column->setContentsMargins({});
        column->addWidget(m_page);
        column->addStretch();
        m_settings->setWidget(content);
        PutNextInTabOrder(m_operations, *content);
        m_page->OnPageShown();
    } else {
        QLabel* note = Note(m_operations->currentRow() == OriginalRow
                ? Str(162104, "The picture as it is. Choose an operation to set it.")
                : Str(162105, "The picture with all ticked operations. Choose one to set it."));
        note->setWordWrap(true);
        note->setAlignment(Qt::AlignTop);
        note->setMargin(Look::DialogMargin);
        m_settings->setWidget(note);
    }
    Render();
}

void CBatchProcessMainPage::Render()
{
    if (!m_view || !m_files)
        return;
    const auto id = GetShownOperation();
    const bool isFitted = m_view->GetZoomMode() != ZoomMode::Locked;
    m_preview.Show({.file = m_files->GetCurrent(),
        .profile = m_run.profile,
        .stage = id                                     ? CBatchPreview::Stage::Operation
            : m_operations->currentRow() == OriginalRow ? CBatchPreview::Stage::Original
                                                        : CBatchPreview::Stage::Result,
        .operation = id.value_or(BatchOperationId()),
        .room = m_view->size() * m_view->devicePixelRatioF(),
        .zoom = isFitted ? 0 : m_view->GetZoom()});
}

void CBatchProcessMainPage::TakePictures(const CBatchPreview::Pictures& pictures)
{
    if (!pictures.isSharp)
        m_hasNewSource |= std::exchange(m_source, pictures.before.picture) != pictures.before.picture;
    const bool hasNewText = pictures.filledText != m_pictures.filledText;
    m_pictures = pictures;
    m_view->SetColorProfile(pictures.profile);
    ShowPicture();
    ShowFacts();
    if (m_page && hasNewText)
        m_page->Change(m_page->Values()); // its frame is as large as the text needs
    if (!m_hasNewSource || m_view->IsInGesture())
        return;
    m_hasNewSource = false;
    m_histogram = {};
    if (m_page)
        m_page->OnSourceChanged();
}

bool CBatchProcessMainPage::ShowsInput() const
{
    const auto id = GetShownOperation();
    return m_showsBefore || (id && GetBatchOperation(*id).showsInput);
}

void CBatchProcessMainPage::ShowPicture()
{
    const CBatchPreview::Side& side = ShowsInput() ? m_pictures.before : m_pictures.after;
    m_view->SetImage(side.picture, side.fullSize);
}

void CBatchProcessMainPage::ShowBefore(bool show)
{
    if (std::exchange(m_showsBefore, show) == show)
        return;
    m_view->ShowOverlays(!show);
    ShowPicture();
}

void CBatchProcessMainPage::ShowFacts()
{
    const QSize before = m_pictures.before.fullSize;
    QSize after = m_pictures.after.fullSize;
    if (const auto id = GetShownOperation(); id && GetBatchOperation(*id).showsInput && m_run.profile[*id].isActive)
        after = GetBatchOperation(*id).GetOutputSize(m_run.profile[*id].values, before);
    m_facts->setText(!m_pictures.problem.isEmpty() ? m_pictures.problem
            : before.isEmpty()                     ? QString()
            : before == after                      ? SizeText(before)
                              : Str(162106, "%1 becomes %2").arg(SizeText(before), SizeText(after)));
}

void CBatchProcessMainPage::UpdatePreview()
{
    const auto id = GetShownOperation();
    if (!id || !m_page)
        return;
    m_run.profile[*id] = {true, m_page->Values()};
    ShowChecks();
    m_presets->RefreshModifiedMark();
    if (GetBatchOperation(*id).showsInput) // its tool shows the change
        ShowFacts();
    else
        Render();
}

IEditTool* CBatchProcessMainPage::SelectTool(ViewToolKind kind)
{
    m_view->SetTool(nullptr);
    m_pTool = MakePreviewTool(kind);
    m_view->SetTool(m_pTool.get());
    return m_pTool.get();
}

std::optional<QSize> CBatchProcessMainPage::GetFullSize() const
{
    return m_pictures.before.fullSize.isEmpty() ? QSize(1, 1) : m_pictures.before.fullSize;
}

CDIBPtr CBatchProcessMainPage::GetSourceThumbnail(int longerSide) const
{
    const CDIBPtr& source = m_pictures.before.picture;
    return source ? IP_Resize(
               source, FitSize(longerSide, longerSide, source->GetWidth(), source->GetHeight()), ResizeKind::Average)
                  : CDIBPtr();
}

const ImageHistogram& CBatchProcessMainPage::GetHistogram()
{
    if (!m_histogram.HasData())
        m_histogram = ImageHistogram(m_pictures.before.picture);
    return m_histogram;
}

QString CBatchProcessMainPage::PickMetadataFields()
{
    CMultiplePropertyPickerDialog picker(this, Str(122731, "Insert properties"), [](const auto&) { return true; });
    QStringList placeholders;
    if (picker.exec() == QDialog::Accepted)
        for (const METADATA_TAG field : picker.GetFields())
            placeholders << GetFieldPlaceholder(field);
    return placeholders.join(u' ');
}

// Z shows the picture before the change, as long as it is held and nobody types.
bool CBatchProcessMainPage::eventFilter(QObject* object, QEvent* event)
{
    const bool isPress = event->type() == QEvent::KeyPress;
    if ((isPress || event->type() == QEvent::KeyRelease) && isVisible() && object == QApplication::focusWidget()) {
        const auto& key = static_cast<const QKeyEvent&>(*event);
        const bool isTyping = object->inherits("QLineEdit") || object->inherits("QPlainTextEdit")
            || object->inherits("QAbstractSpinBox");
        if (key.key() == Qt::Key_Z && key.modifiers() == Qt::NoModifier && !isTyping) {
            if (!key.isAutoRepeat())
                ShowBefore(isPress);
            return true;
        }
    }
    return CMirellPropertyPage::eventFilter(object, event);
}
