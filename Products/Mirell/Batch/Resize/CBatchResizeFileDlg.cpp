#include "Products/Mirell/Batch/Resize/CBatchResizeFileDlg.h"

#include "Common/PlugIns/PlugInManager.h"
#include "Common/RImage/ISaveDialogs.h"
#include "Common/ThemeLib/Controls/CMirellNumericEdit.h"
#include "Common/ThemeLib/Look.h"
#include "Common/ThemeLib/Widgets.h"
#include "Common/UIControls/Presets/ToolPresets.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/Batch/Commands.h"
#include "Products/Mirell/Batch/Dialogs/CBatchFolderForm.h"
#include "Products/Mirell/Chrome/Help.h"

#include <QCheckBox>
#include <QComboBox>
#include <QPushButton>
#include <QSignalBlocker>
#include <QStackedWidget>
#include <QToolButton>
#include <QVBoxLayout>

using orv::Str;
using Params = CBatchResizeParams;

namespace {

constexpr int s_numberWidth = 120, s_listWidth = 260, s_longestSide = 20'000;

QComboBox* Choice(const QStringList& texts)
{
    auto* combo = new QComboBox;
    combo->addItems(texts);
    return combo;
}
QComboBox* DirectionChoice()
{
    return Choice(
        {Str(133045, "Only smaller pictures"), Str(133046, "Only larger pictures"), Str(133047, "All pictures")});
}
QComboBox* UnitChoice()
{
    return Choice(
        {Str(133048, "Inches"), Str(133049, "Centimetres"), Str(133050, "Millimetres"), Str(133051, "Pixels")});
}

CMirellNumericEdit* ResolutionEdit()
{
    return new CMirellNumericEdit({.least = 1, .greatest = 999, .value = 72, .unit = QStringLiteral(" ppi")});
}

// A length in pixels, seen in a unit.
void ShowLength(CMirellNumericEdit& edit, double pixels, Params::Units units, int resolution)
{
    const bool isPixels = units == Params::Units::Pixels;
    edit.SetRules({.least = isPixels ? 1 : 0.01,
        .greatest = PixelsToUnits(units, resolution, s_longestSide),
        .decimals = isPixels ? 0 : 2,
        .step = isPixels ? 1 : 0.01});
    edit.SetValue(PixelsToUnits(units, resolution, pixels));
}

class CBoxPage final : public CBatchResizePage {
public:
    CBoxPage(Params::Box& box, Params::ResizeType type)
        : m_box(box)
        , m_isPercentage(type == Params::ResizeType::Percentage)
        , m_width(new CMirellNumericEdit({.least = 1, .greatest = 5000, .unit = QStringLiteral("%")}))
        , m_height(new CMirellNumericEdit({.least = 1, .greatest = 5000, .unit = QStringLiteral("%")}))
    {
        AddRow(Str(129053, "Width"), m_width, s_numberWidth);
        AddRow(Str(129054, "Height"), m_height, s_numberWidth);
        if (type == Params::ResizeType::PrintSize) {
            m_units = UnitChoice();
            m_resolution = ResolutionEdit();
            AddRow(Str(129071, "Unit"), m_units, s_listWidth);
            AddRow(Str(129073, "Resolution"), m_resolution, s_numberWidth);
            connect(m_units, &QComboBox::activated, this, [this](int chosen) { // the pixels stay
                m_box.units = Params::Units(chosen);
                Show();
            });
            connect(m_resolution, &CMirellNumericEdit::ValueChanged, this, [this] { // what is seen stays
                m_box.resolution = m_resolution->GetInt();
                TakeSize();
            });
        }
        m_keepsAspect = AddCheck(Str(133052, "Keep the proportions"));
        connect(m_keepsAspect, &QCheckBox::clicked, this, [this](bool keeps) {
            m_box.keepsAspect = keeps;
            if (m_isPercentage && keeps)
                m_box.height = m_box.width;
            Show();
        });
        if (!m_isPercentage) {
            m_fit = Choice({Str(133053, "As wide as this"), Str(133054, "As high as this"),
                Str(133055, "Fit inside this size"), Str(133056, "Fill this size")});
            m_direction = DirectionChoice();
            AddRow(Str(133057, "Fit"), m_fit, s_listWidth);
            AddRow(Str(133058, "Change"), m_direction, s_listWidth);
            connect(m_fit, &QComboBox::activated, this, [this](int chosen) {
                m_box.fit = Params::FitWithin(chosen);
                Show();
            });
            connect(m_direction, &QComboBox::activated, this, [this](int chosen) {
                m_box.direction = Params::ResizeDirection(chosen);
                Q_EMIT Changed();
            });
        }
        for (CMirellNumericEdit* side : {m_width, m_height})
            connect(side, &CMirellNumericEdit::ValueChanged, this, [this, side](double value) {
                if (m_isPercentage && m_box.keepsAspect)
                    (side == m_width ? m_height : m_width)->SetValue(value);
                TakeSize();
            });
    }

    void ShowValues() override
    {
        if (m_isPercentage) {
            m_width->SetValue(m_box.width);
            m_height->SetValue(m_box.height);
        } else {
            ShowLength(*m_width, m_box.width, m_box.units, m_box.resolution);
            ShowLength(*m_height, m_box.height, m_box.units, m_box.resolution);
            m_fit->setCurrentIndex(int(m_box.fit));
            m_fit->setEnabled(m_box.keepsAspect);
            m_direction->setCurrentIndex(int(m_box.direction));
            m_width->setEnabled(!m_box.keepsAspect || m_box.fit != Params::FitWithin::HeightOnly);
            m_height->setEnabled(!m_box.keepsAspect || m_box.fit != Params::FitWithin::WidthOnly);
        }
        if (m_units) {
            m_units->setCurrentIndex(int(m_box.units));
            m_resolution->SetValue(m_box.resolution);
        }
        m_keepsAspect->setChecked(m_box.keepsAspect);
    }

private:
    void Show()
    {
        ShowValues();
        Q_EMIT Changed();
    }
    void TakeSize()
    {
        const Params::Units units = m_isPercentage ? Params::Units::Pixels : m_box.units;
        m_box.width = UnitsToPixels(units, m_box.resolution, m_width->GetValue());
        m_box.height = UnitsToPixels(units, m_box.resolution, m_height->GetValue());
        Q_EMIT Changed();
    }

    Params::Box& m_box;
    const bool m_isPercentage;
    CMirellNumericEdit *m_width, *m_height, *m_resolution = nullptr;
    QComboBox *m_units = nullptr, *m_fit = nullptr, *m_direction = nullptr;
    QCheckBox* m_keepsAspect;
};

class CEdgePage final : public CBatchResizePage {
public:
    explicit CEdgePage(Params::Edge& edge)
        : m_edge(edge)
        , m_size(new CMirellNumericEdit({}))
        , m_resolution(ResolutionEdit())
        , m_units(UnitChoice())
        , m_direction(DirectionChoice())
    {
        AddRow(Str(133059, "Length"), m_size, s_numberWidth);
        AddRow(Str(129071, "Unit"), m_units, s_listWidth);
        AddRow(Str(129073, "Resolution"), m_resolution, s_numberWidth);
        AddRow(Str(133058, "Change"), m_direction, s_listWidth);
        const auto take = [this] {
            m_edge.resolution = m_resolution->GetInt();
            m_edge.size = UnitsToPixels(m_edge.units, m_edge.resolution, m_size->GetValue());
            Q_EMIT Changed();
        };
        connect(m_size, &CMirellNumericEdit::ValueChanged, this, take);
        connect(m_resolution, &CMirellNumericEdit::ValueChanged, this, take);
        connect(m_units, &QComboBox::activated, this, [this](int chosen) {
            m_edge.units = Params::Units(chosen);
            ShowValues();
            Q_EMIT Changed();
        });
        connect(m_direction, &QComboBox::activated, this, [this](int chosen) {
            m_edge.direction = Params::ResizeDirection(chosen);
            Q_EMIT Changed();
        });
    }

    void ShowValues() override
    {
        ShowLength(*m_size, m_edge.size, m_edge.units, m_edge.resolution);
        m_units->setCurrentIndex(int(m_edge.units));
        m_resolution->SetValue(m_edge.resolution);
        m_direction->setCurrentIndex(int(m_edge.direction));
    }

private:
    Params::Edge& m_edge;
    CMirellNumericEdit *m_size, *m_resolution;
    QComboBox *m_units, *m_direction;
};

} // namespace

CBatchResizeFileDlg::CBatchResizeFileDlg(QWidget* owner, int count, Params& params)
    : CMirellDialog(owner,
        count == 1 ? Str(133060, "Resize 1 picture") : Str(133061, "Resize %1 pictures").arg(QLocale().toString(count)),
        520)
    , m_params(params)
    , m_presets(MakePresetControl<Params>(orv::CORVPreset::PRESET_BATCH_RESIZE, params, [this] { ShowValues(); }))
    , m_types(Choice({Str(41258, "Pixels"), Str(41251, "Percentage"), Str(41259, "Print size"), Str(41264, "Long edge"),
          Str(41265, "Short edge")}))
    , m_stack(new QStackedWidget)
    , m_pages{new CBoxPage(params.pixels, Params::ResizeType::Pixels),
          new CBoxPage(params.percentage, Params::ResizeType::Percentage),
          new CBoxPage(params.print, Params::ResizeType::PrintSize), new CEdgePage(params.longEdge),
          new CEdgePage(params.shortEdge)}
{
    auto* type = new CFormPage;
    type->AddRow(Str(133062, "Resize to"), m_types, s_listWidth);
    for (CBatchResizePage* page : m_pages) {
        auto* top = new QWidget; // rows keep their distance when another page is higher
        auto* column = new QVBoxLayout(top);
        column->setContentsMargins(0, 0, 0, 0);
        column->addWidget(page);
        column->addStretch();
        m_stack->addWidget(top);
        connect(page, &CBatchResizePage::Changed, m_presets, &CPresetControl::RefreshModifiedMark);
    }
    Body()->addWidget(m_presets);
    Body()->addSpacing(Look::GroupGap - Look::RowGap);
    Body()->addWidget(type);
    Body()->addWidget(m_stack);

    QToolButton* help = IconButton(QStringLiteral("question-circle"), Str(41202, "Help"));
    QPushButton* options = PushButton(Str(133029, "Options…"));
    QPushButton* cancel = PushButton(Str(17421, "Cancel"));
    QPushButton* resize = PushButton(Str(10629, "Resize"), ButtonKind::Default);
    SetButtons({help, options, nullptr, cancel, resize});
    connect(help, &QToolButton::clicked, this, [] { ShowHelp(Topic::BatchResize); });
    connect(options, &QPushButton::clicked, this, &CBatchResizeFileDlg::ShowOptions);
    connect(cancel, &QPushButton::clicked, this, &QDialog::reject);
    connect(resize, &QPushButton::clicked, this, &QDialog::accept);
    connect(m_types, &QComboBox::activated, this, [this](int chosen) {
        m_params.type = Params::ResizeType(chosen);
        ShowValues();
        m_presets->RefreshModifiedMark();
    });
    m_presets->SelectLastUsed();
}

void CBatchResizeFileDlg::ShowValues()
{
    m_types->setCurrentIndex(int(m_params.type));
    m_stack->setCurrentIndex(int(m_params.type));
    for (CBatchResizePage* page : m_pages)
        page->ShowValues();
}

void CBatchResizeFileDlg::ShowOptions()
{
    if (EditResizeOptions(this, m_params))
        m_presets->RefreshModifiedMark();
}

void CBatchResizeFileDlg::accept()
{
    if (!CheckBatchTarget(this, m_params.target))
        return;
    m_presets->StoreLastUsed();
    CMirellDialog::accept();
}

bool EditResizeOptions(QWidget* owner, Params& params)
{
    CMirellDialog dialog(owner, Str(133063, "Resize options"), 600);
    auto* page = new CFormPage;
    CBatchFolderForm folder(*page, CBatchFolderForm::WithOriginals | CBatchFolderForm::WithExisting);
    folder.Set(params.target);
    QCheckBox* const metadata
        = page->AddCheck(Str(133033, "Keep metadata: date taken, camera, copyright"), params.keepsMetadata);
    QCheckBox* const catalogData
        = page->AddCheck(Str(133034, "Keep rating, label, keywords and categories"), params.keepsCatalogData);
    QCheckBox* const time = page->AddCheck(Str(133035, "Keep the date of the last change"), params.keepsTime);

    const std::pair<int, int> methods[]
        = {{orv::IPR_BELL, orv::TextId(133064, "Bell")}, {orv::IPR_BICUBIC, orv::TextId(133065, "Bicubic")},
            {orv::IPR_BOX, orv::TextId(133066, "Box")}, {orv::IPR_BSPLINE, orv::TextId(133067, "B-spline")},
            {orv::IPR_SORVANE, orv::TextId(133068, "Crisp edges")}, {orv::IPR_LANCZOS, orv::TextId(133069, "Lanczos")},
            {orv::IPR_MITCHELL, orv::TextId(133070, "Mitchell")}, {orv::IPR_TRIANGLE, orv::TextId(133071, "Triangle")}};
    auto* method = new QComboBox;
    for (const auto& [number, text] : methods)
        method->addItem(Str(text), number);
    const int known = method->findData(params.method);
    method->setCurrentIndex(known >= 0 ? known : method->findData(orv::IPR_LANCZOS)); // which stands in for the others
    page->AddRow(Str(133072, "Method"), method, s_listWidth);
    QByteArray jpegOptions = params.jpegOptions;
    QPushButton* const jpeg = PushButton(Str(133073, "JPEG options…"));
    page->AddRow({}, jpeg, 160);
    QObject::connect(jpeg, &QPushButton::clicked, &dialog, [&] {
        if (orv::ISaveDialogs* dialogs = orv::GetSaveDialogs())
            (void)dialogs->ShowEncodeParamsDialog(&dialog, orv::FormatId("JPG"), jpegOptions);
    });
    dialog.Body()->addWidget(page);
    dialog.SetAction(Str(123420, "Apply"));
    if (dialog.exec() != QDialog::Accepted)
        return false;
    params.target = folder.Get();
    params.keepsMetadata = metadata->isChecked();
    params.keepsCatalogData = catalogData->isChecked();
    params.keepsTime = time->isChecked();
    params.method = method->currentData().toInt();
    params.jpegOptions = jpegOptions;
    return true;
}
