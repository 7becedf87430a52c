#include "Common/ZozuDez/Filters/CFilterDlg.h"

#include "Common/ThemeLib/Controls/CPropsGroup.h"
#include "Common/ThemeLib/Look.h"
#include "Common/ThemeLib/Widgets.h"
#include "Common/UIControls/Presets/CPresetControl.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Common/ZozuDez/Filters/CFilterLimitsPanel.h"
#include "Common/ZozuDez/Filters/CFilterPresets.h"
#include "Common/ZozuDez/Filters/CTabFilterPage.h"
#include "Common/ZozuDez/Filters/CTabFilterSheet.h"
#include "Common/ZozuDez/Filters/FilterPageInfo.h"
#include "Common/ZozuDez/Session/CEditMgr.h"
#include "Common/ZozuDez/Session/CPreviewWorker.h"
#include "Common/ZozuDez/Session/Filtering/FilterRun.h"
#include "Common/ZozuDez/Session/Filtering/IEditFilter.h"

#include <QAbstractButton>
#include <QAbstractSpinBox>
#include <QApplication>
#include <QCheckBox>
#include <QHBoxLayout>
#include <QKeyEvent>
#include <QLayout>
#include <QLineEdit>
#include <QPushButton>
#include <QToolButton>
#include <QVBoxLayout>

namespace orv {

using namespace Qt::StringLiterals;
using Then = CFilterSession::Then;

CFilterDlg::CFilterDlg(CEditMgr& session, std::unique_ptr<CTabFilterSheet> sheet)
    : m_session(session)
    , m_pSheet(sheet.release())
    , m_pPresetGroup(new CPropsGroup(Str(32822, "Preset"), CPropsGroup::Style::Panel))
    , m_pLimits(new CFilterLimitsPanel(session))
{
    auto* content = new QWidget;
    auto* groups = new QVBoxLayout(content);
    groups->setContentsMargins({});
    groups->setSpacing(0);
    groups->addWidget(m_pPresetGroup);
    groups->addWidget(m_pSheet);
    groups->addWidget(m_pLimits);
    groups->addStretch();
    auto* column = new CPropsColumn;
    column->setWidget(content);

    auto* all = new QVBoxLayout(this);
    all->setContentsMargins({});
    all->setSpacing(0);
    all->addLayout(MakeHead());
    all->addWidget(m_pSheet->GetTabs());
    all->addWidget(Divider());
    all->addWidget(column, 1);
    all->addWidget(Divider());
    all->addLayout(MakeButtons());
    m_pSheet->GetTabs()->setVisible(m_pSheet->GetPageCount() > 1);
    setFocusPolicy(Qt::ClickFocus);

    connect(m_pSheet, &CTabFilterSheet::PageShown, this, &CFilterDlg::OnPageShown);
    connect(m_pSheet, &CTabFilterSheet::ValuesChanged, this, &CFilterDlg::OnValuesChanged);
    connect(
        m_pSheet, &CTabFilterSheet::DoneRequested, this, [this] { Apply(Then::Close); }, Qt::QueuedConnection);
    connect(m_pLimits, &CFilterLimitsPanel::PaintingChanged, m_pSheet, &CTabFilterSheet::SuspendTools);
    connect(&session.Filters(), &CFilterSession::FilterClosing, m_pSheet, &CTabFilterSheet::Close);
    connect(&session.Worker(), &CPreviewWorker::BusyChanged, this, [this, column](bool isBusy) {
        if (isBusy && column->isAncestorOf(QApplication::focusWidget()))
            setFocus(); // Escape still cancels
        column->setDisabled(isBusy);
        m_pSheet->GetTabs()->setDisabled(isBusy);
    });
    OnPageShown();
}

QLayout* CFilterDlg::MakeHead()
{
    m_pTitle = Heading({});
    m_pWarning = IconButton(u"exclamation-triangle"_s, Str(26729, "Show pixels that are too dark or too bright"));
    m_pWarning->setCheckable(true);
    connect(m_pWarning, &QToolButton::toggled, m_pSheet, &CTabFilterSheet::ShowClipping);
    m_pBefore = IconButton(u"eye"_s, Str(143207, "Hold to see the picture without this filter"));
    connect(m_pBefore, &QToolButton::pressed, this, [this] { m_session.FilterPreview().ShowOriginal(true); });
    connect(m_pBefore, &QToolButton::released, this, [this] { m_session.FilterPreview().ShowOriginal(false); });
    m_pFullScreen = IconButton(u"arrows-fullscreen"_s, Str(138008, "Full-screen preview"));
    connect(m_pFullScreen, &QToolButton::clicked, this, [this] { m_session.FilterPreview().ShowFullScreenPreview(); });

    auto* head = new QHBoxLayout;
    head->setContentsMargins(Look::PaneMargin, 6, 8, 6);
    head->addStrut(Look::ControlHeight);
    head->addWidget(m_pTitle, 1);
    for (QToolButton* tool : {m_pWarning, m_pBefore, m_pFullScreen})
        head->addWidget(tool);
    return head;
}

QLayout* CFilterDlg::MakeButtons()
{
    QPushButton* cancel = PushButton(Str(28059, "Cancel"));
    m_pApply = PushButton(Str(28053, "Apply"));
    m_pApply->setToolTip(Str(143208, "Apply the filter and keep it open"));
    m_pDone = PushButton(Str(27416, "Done"), ButtonKind::Default);
    m_pDone->setToolTip(Str(143209, "Apply the filter and close it"));
    connect(cancel, &QPushButton::clicked, this, [this] { m_session.Filters().EndFilter(); });
    connect(m_pApply, &QPushButton::clicked, this, [this] { Apply(Then::KeepOpen); });
    connect(m_pDone, &QPushButton::clicked, this, [this] { Apply(Then::Close); });

    auto* row = new QHBoxLayout;
    row->setContentsMargins(Look::PaneMargin, Look::RowGap, Look::PaneMargin, Look::RowGap);
    row->setSpacing(6);
    row->addStretch();
    for (QPushButton* button : {cancel, m_pApply, m_pDone})
        row->addWidget(button);
    return row;
}

void CFilterDlg::OnPageShown()
{
    const FilterPageInfo& info = m_pSheet->GetCurrentPage().GetPageInfo();
    m_pTitle->setText(info.title);
    setAccessibleName(info.title);
    m_pWarning->setVisible(info.hasWarning);
    m_pBefore->setVisible(!info.traits.previewsItself);
    m_pFullScreen->setVisible(!info.traits.opensOtherFilters);
    m_pApply->setVisible(!info.traits.opensOtherFilters);
    m_pDone->setVisible(!info.traits.opensOtherFilters);
    m_pLimits->SetTraits(info.traits);

    delete std::exchange(m_pPresets, nullptr);
    m_pPresetGroup->setVisible(info.usesPresets);
    if (info.usesPresets) {
        m_pPresets = new CPresetControl(std::make_unique<CFilterPresets>(m_pSheet->GetCurrentPage()),
            {[this] { return m_pSheet->GetSettingsText(); },
                [this](const QString& text) { return m_pSheet->LoadSettings(text); }});
        m_pPresetGroup->Body()->addWidget(m_pPresets);
        // A tab that is shown again keeps what was set on it.
        if (m_shownPages.insert(m_pSheet->GetPageIndex()).second && !info.startsAfresh)
            m_pPresets->SelectLastUsed();
    }
    OnValuesChanged();
}

void CFilterDlg::OnValuesChanged()
{
    if (m_pPresets)
        m_pPresets->RefreshModifiedMark();
    m_pApply->setEnabled(HasChanges());
}

void CFilterDlg::Apply(Then then)
{
    if (m_session.Filters().GetFilter() != this)
        return;
    m_pWarning->setChecked(false);
    m_session.Filters().ApplyFilter(then);
}

void CFilterDlg::PrepareApply()
{
    if (isAncestorOf(QApplication::focusWidget()))
        setFocus(); // takes in a number that is being typed
    m_pSheet->PrepareApply();
}

void CFilterDlg::OnApplied(bool staysOpen)
{
    if (m_pPresets)
        m_pPresets->StoreLastUsed();
    if (!staysOpen || GetTraits().paintsInView) // a brush stays as it was set
        return;
    m_pSheet->OnPictureChanged();
    if (m_pSheet->GetCurrentPage().ForgetWork())
        return;
    if (m_pPresets)
        m_pPresets->SelectDefault();
    else
        m_pSheet->LoadSettings({});
}

bool CFilterDlg::event(QEvent* event)
{
    // These are the dialog's, whatever the window does with them.
    if (event->type() == QEvent::ShortcutOverride)
        if (const int key = static_cast<QKeyEvent*>(event)->key();
            key == Qt::Key_Escape || key == Qt::Key_Return || key == Qt::Key_Enter) {
            event->accept();
            return true;
        }
    return QWidget::event(event);
}

void CFilterDlg::keyPressEvent(QKeyEvent* event)
{
    if (event->key() == Qt::Key_Escape)
        m_session.Filters().EndFilter();
    else if (event->key() != Qt::Key_Return && event->key() != Qt::Key_Enter)
        QWidget::keyPressEvent(event);
    else if (auto* button = qobject_cast<QAbstractButton*>(QApplication::focusWidget());
             button && !qobject_cast<QCheckBox*>(button))
        button->click();
    else if (!qobject_cast<QAbstractSpinBox*>(QApplication::focusWidget())
        && !qobject_cast<QLineEdit*>(QApplication::focusWidget()))
        Apply(Then::Close); // in a field, Enter only ends the number
}

QString CFilterDlg::GetFilterName() const
{
    return m_pSheet->GetFilterName();
}

FilterTraits CFilterDlg::GetTraits() const
{
    return m_pSheet->GetTraits();
}

FilterRun CFilterDlg::GetRun() const
{
    return m_pSheet->GetRun();
}

bool CFilterDlg::HasChanges() const
{
    return m_pSheet->HasChanges();
}

std::optional<FrequencySplit> CFilterDlg::GetFrequencySplit() const
{
    return m_pSheet->GetFrequencySplit();
}

std::optional<NewLayerResult> CFilterDlg::GetNewLayer() const
{
    return m_pSheet->GetNewLayer();
}

void CFilterDlg::OnPictureChanged()
{
    m_pSheet->OnPictureChanged();
}

} // namespace orv
