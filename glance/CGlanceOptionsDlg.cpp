#include "glance/CGlanceOptionsDlg.h"

#include "Common/Settings/CViewerOptions.h"
#include "Common/ThemeLib/Controls/CMirellColorButton.h"
#include "Common/ThemeLib/Controls/CMirellNumericEdit.h"
#include "Common/Utils/QtValues.h"
#include "Common/Utils/ResourceLibrary.h"

#include <QCheckBox>
#include <QComboBox>
#include <QVBoxLayout>

using namespace orv;

CGlanceOptionsDlg::CGlanceOptionsDlg(QWidget* owner, GlancerSettings& settings)
    : CMirellDialog(owner, Str(172, "Options"), 460)
    , m_settings(settings)
{
    auto* const page = new CFormPage;
    Body()->addWidget(page);

    page->AddHeading(Str(173, "Pictures"));
    auto* const zoom = new QComboBox;
    zoom->addItems({Str(174, "Fits the window"), Str(175, "Has its actual size")});
    zoom->setCurrentIndex(settings.OpensFitted() ? 0 : 1);
    page->AddRow(Str(176, "A new picture"), zoom);
    m_stores.emplace_back([this, zoom] {
        m_settings.autoFitWindow = zoom->currentIndex() == 0;
        m_settings.actualSize = zoom->currentIndex() != 0;
    });

    auto* const ground = new QComboBox;
    ground->addItems({Str(177, "The theme's colour"), Str(178, "My own colour")});
    ground->setCurrentIndex(settings.useThemeBackground ? 0 : 1);
    page->AddRow(Str(179, "Background"), ground);
    auto* const colour = new CMirellColorButton(Str(178, "My own colour"), ToQColor(settings.background));
    page->AddRow({}, colour, colour->sizeHint().width());
    connect(colour, &CMirellColorButton::ColorChanged, ground, [ground] { ground->setCurrentIndex(1); });
    m_stores.emplace_back([this, ground, colour] {
        m_settings.useThemeBackground = ground->currentIndex() == 0;
        m_settings.background = ToColorRef(colour->GetColor());
    });

    QCheckBox* const usesGamma = AddCheck(*page, Str(180, "Correct the gamma of the screen"), settings.gammaEnable);
    auto* const gamma = new CMirellNumericEdit(
        {.least = 0.1, .greatest = 3, .value = settings.gammaFactor, .decimals = 2, .step = 0.1});
    gamma->setEnabled(usesGamma->isChecked());
    connect(usesGamma, &QCheckBox::toggled, gamma, &QWidget::setEnabled);
    page->AddRow(Str(181, "Gamma"), gamma, 90);
    m_stores.emplace_back([this, gamma] { m_settings.gammaFactor = gamma->value(); });
    AddCheck(*page, Str(182, "Play animations"), settings.disableAnimation, true);

    page->AddHeading(Str(183, "Window"));
    QCheckBox* const isFull = AddCheck(*page, Str(184, "Fill the whole screen"), settings.fullScreen);
    AddCheck(*page, Str(185, "Hide the resting pointer there"), settings.hideCursorInFullScreen);
    for (QCheckBox* const bar : {AddCheck(*page, Str(186, "Show the toolbar"), settings.showToolbar),
             AddCheck(*page, Str(187, "Show the status bar"), settings.showStatus)}) {
        bar->setDisabled(isFull->isChecked());
        connect(isFull, &QCheckBox::toggled, bar, &QWidget::setDisabled);
    }
    AddCheck(*page, Str(188, "Stay in front of other windows"), settings.alwaysOnTop);

    page->AddHeading(Str(189, "File manager"));
    auto* const isUsed
        = page->AddCheck(Str(190, "Open pictures in this viewer, not in MirellDesk"), GlancerSettings::IsWanted());
    m_stores.emplace_back([isUsed] {
        COptions options;
        const auto viewer = options.Get<CViewerOptions>();
        viewer->useGlancer = isUsed->isChecked();
        viewer->Save();
    });
    SetAction(Str(157, "Save"));
}

QCheckBox* CGlanceOptionsDlg::AddCheck(CFormPage& page, const QString& text, Option<bool>& setting, bool isInverted)
{
    QCheckBox* const box = page.AddCheck(text, setting != isInverted);
    m_stores.emplace_back([box, &setting, isInverted] { setting = box->isChecked() != isInverted; });
    return box;
}

void CGlanceOptionsDlg::accept()
{
    for (const auto& store : m_stores)
        store();
    m_settings.Save();
    CMirellDialog::accept();
}
