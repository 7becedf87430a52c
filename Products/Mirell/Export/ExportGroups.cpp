#include "Products/Mirell/Export/ExportGroups.h"

#include "Common/Catalog/Folders/IDirEntry.h"
#include "Common/Catalog/Folders/NameTemplate.h"
#include "Common/PImage/Colour/ProfileFiles.h"
#include "Common/PImage/Filters/Geometry/CResample.h"
#include "Common/PlugIns/PlugInManager.h"
#include "Common/Presets/CDevelopPreset.h"
#include "Common/Presets/CORVPresetManager.h"
#include "Common/ThemeLib/Controls/CMirellNumericEdit.h"
#include "Common/ThemeLib/Widgets.h"
#include "Common/Utils/PathUtils.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/Batch/Dialogs/CBatchFolderForm.h"
#include "Products/Mirell/Batch/Dialogs/CFormatChoice.h"
#include "Products/Mirell/Batch/Dialogs/CNameTemplateField.h"
#include "Products/Mirell/Export/ExportActions.h"

#include <QCheckBox>
#include <QComboBox>
#include <QLabel>
#include <QSignalBlocker>

using namespace Qt::StringLiterals;
using namespace orv;

namespace {

constexpr int s_numberWidth = 120, s_listWidth = 260;

class CFolderGroup final : public CExportBaseGroup {
public:
    explicit CFolderGroup(CExportSettings& settings)
        : CExportBaseGroup(settings)
        , m_form(*this, CBatchFolderForm::SubfoldersOnlyBeside)
    {
        connect(&m_form, &CBatchFolderForm::Changed, this, [this] {
            const BatchTarget target = m_form.Get();
            m_settings.isBesidePicture = target.place != BatchTarget::Folder;
            m_settings.folder = target.folder;
            m_settings.hasSubfolder = target.hasSubfolder;
            m_settings.subfolder = target.subfolder;
            Q_EMIT Changed();
        });
    }
    void ShowSettings() override
    {
        BatchTarget target;
        target.place = m_settings.isBesidePicture ? BatchTarget::BesidePictures : BatchTarget::Folder;
        if (!m_settings.folder.isEmpty())
            target.folder = m_settings.folder;
        target.hasSubfolder = m_settings.hasSubfolder;
        target.subfolder = m_settings.subfolder;
        m_form.Set(target);
    }

private:
    CBatchFolderForm m_form;
};

class CNameGroup final : public CExportBaseGroup {
public:
    CNameGroup(CExportSettings& settings, const CExportDlg::Context& context)
        : CExportBaseGroup(settings)
        , m_context(context)
        , m_renames(AddCheck(Str(133088, "Give the copies new names")))
        , m_template(new CNameTemplateField(u"ExportHistTemplates"_s, [this] { return Digits(); }))
        , m_start(new CMirellNumericEdit({}))
        , m_numbering(new QComboBox)
        , m_example(new QLabel)
    {
        m_numbering->addItems({Str(264016, "Numbers: 1, 2, 3"), Str(264017, "Letters: A, B, C")});
        AddRow(Str(133091, "Template"), m_template);
        AddNote(Str(133092, "* is the old name, ### a number, <IPTC:Caption> what the picture says."));
        AddRow(Str(264015, "Numbering"), m_numbering, s_listWidth);
        AddRow(Str(264021, "First number"), m_start, s_numberWidth);
        m_example->setWordWrap(true);
        m_example->setSizePolicy(QSizePolicy::Ignored, QSizePolicy::Preferred); // a long name doesn't widen the page
        AddRow(Str(133095, "Example"), m_example);
        connect(m_renames, &QCheckBox::clicked, this, [this](bool renames) {
            m_settings.renames = renames;
            if (renames && m_settings.nameTemplate.isEmpty())
                m_template->Set(m_settings.nameTemplate = u"*_"_s + QString(Digits(), u'#'));
            Show();
        });
        connect(m_template, &CNameTemplateField::Edited, this, [this](const QString& text) {
            m_settings.nameTemplate = text;
            Show();
        });
        connect(m_start, &CMirellNumericEdit::ValueChanged, this, [this] {
            m_settings.startNumber = m_start->GetInt();
            Show();
        });
        connect(m_numbering, &QComboBox::activated, this, [this](int chosen) {
            m_settings.hasNumbers = chosen == 0;
            Show();
        });
    }
    void ShowSettings() override
    {
        m_renames->setChecked(m_settings.renames);
        m_template->Set(m_settings.nameTemplate);
        m_start->SetValue(m_settings.startNumber);
        m_numbering->setCurrentIndex(m_settings.hasNumbers ? 0 : 1);
        for (QWidget* field : std::initializer_list<QWidget*>{m_template, m_start, m_numbering})
            field->setEnabled(m_settings.renames);
        const QString old = m_context.example ? m_context.example->GetName() : u"IMG_1234.jpg"_s;
        const NameTemplate name{.pattern = m_settings.nameTemplate,
            .numbering = m_settings.hasNumbers ? Numbering::Numbers : Numbering::Letters};
        // Without the picture's own values: reading its file would hold the window.
        const QString extension = GetBatchExtension(old, m_settings.format);
        m_example->setText(m_settings.renames
                ? ExpandNameTemplate(name, old, extension, m_settings.startNumber, nullptr)
                : AppendExtension(GetBatchBaseName(old), extension));
    }

private:
    [[nodiscard]] int Digits() const
    {
        return int(QString::number(m_context.pictureCount + m_settings.startNumber).size());
    }
    void Show()
    {
        ShowSettings();
        Q_EMIT Changed();
    }

    const CExportDlg::Context m_context;
    QCheckBox* m_renames;
    CNameTemplateField* m_template;
    CMirellNumericEdit* m_start;
    QComboBox* m_numbering;
    QLabel* m_example;
};

class CFormatGroup final : public CExportBaseGroup {
public:
    explicit CFormatGroup(CExportSettings& settings)
        : CExportBaseGroup(settings)
        // The quality of a copy for the web must not become that of "Save".
        , m_format(new CFormatChoice(u"SaveOptions"_s, CFormatChoice::Edited::BelongToWindow))
        , m_pixels(new QComboBox)
        , m_profiles(new QComboBox)
    {
        AddRow(Str(133030, "Format"), m_format);
        AddRow(Str(133096, "Colours"), m_pixels, s_listWidth);
        m_converts = AddCheck(Str(133097, "Convert to the colour space"));
        AddRow({}, m_profiles, s_listWidth);
        m_profiles->setAccessibleName(m_converts->text());
        for (const ColorProfileFile& profile : GetStandardColorProfiles())
            m_profiles->addItem(profile.description, GetFileNamePart(profile.path));
        connect(m_format, &CFormatChoice::Changed, this, [this] {
            m_settings.format = m_format->GetFormat();
            m_settings.options = m_format->GetOptions();
            FillPixelFormatCombo(*m_pixels, m_settings.format, m_settings.options, m_settings.pixelFormat);
            m_settings.pixelFormat = m_pixels->currentData().toInt();
            Q_EMIT Changed();
        });
        connect(m_pixels, &QComboBox::activated, this, [this] {
            m_settings.pixelFormat = m_pixels->currentData().toInt();
            Q_EMIT Changed();
        });
        connect(m_converts, &QCheckBox::clicked, this, [this](bool converts) {
            m_settings.convertsColours = converts;
            m_profiles->setEnabled(converts);
            Q_EMIT Changed();
        });
        connect(m_profiles, &QComboBox::activated, this, [this] {
            m_settings.profile = m_profiles->currentData().toString();
            Q_EMIT Changed();
        });
    }
    void ShowSettings() override
    {
        m_format->Set(m_settings.format, m_settings.options);
        FillPixelFormatCombo(*m_pixels, m_settings.format, m_format->GetOptions(), m_settings.pixelFormat);
        m_converts->setChecked(m_settings.convertsColours);
        m_profiles->setEnabled(m_settings.convertsColours);
        if (m_profiles->findData(m_settings.profile) < 0 && !m_settings.profile.isEmpty()) // one of the person's own
            m_profiles->addItem(GetFileNamePart(m_settings.profile), m_settings.profile);
        m_profiles->setCurrentIndex(std::max(m_profiles->findData(m_settings.profile), 0));
    }

private:
    CFormatChoice* m_format;
    QComboBox *m_pixels, *m_profiles;
    QCheckBox* m_converts;
};

class CSizeGroup final : public CExportBaseGroup {
public:
    explicit CSizeGroup(CExportSettings& settings)
        : CExportBaseGroup(settings)
        , m_resizes(AddCheck(Str(133098, "Resize the copies")))
    {
        m_mode = Choose(Str(133062, "Resize to"), &CExportSettings::mode,
            {{1, Str(133099, "Size, turned like the picture")}, {0, Str(133100, "Width and height")},
                {2, Str(41264, "Long edge")}, {3, Str(41265, "Short edge")}, {4, Str(41251, "Percentage")}});
        m_width = new CMirellNumericEdit({});
        m_height = new CMirellNumericEdit({});
        AddRow(Str(129053, "Width"), m_width, s_numberWidth);
        AddRow(Str(133101, "Height or edge"), m_height, s_numberWidth);
        m_units = Choose(Str(129071, "Unit"), nullptr,
            {{0, Str(133051, "Pixels")}, {1, Str(133048, "Inches")}, {2, Str(133049, "Centimetres")}});
        m_keeps = AddCheck(Str(133052, "Keep the proportions"));
        m_change = Choose(Str(133058, "Change"), &CExportSettings::enlargeReduce,
            {{1, Str(133046, "Only larger pictures")}, {0, Str(133045, "Only smaller pictures")},
                {2, Str(133047, "All pictures")}});
        m_method = Choose(Str(133072, "Method"), &CExportSettings::method,
            {{IPR_BOX, Str(133066, "Box")}, {IPR_TRIANGLE, Str(133071, "Triangle")},
                {IPR_BICUBIC, Str(133065, "Bicubic")}, {IPR_BELL, Str(133064, "Bell")},
                {IPR_BSPLINE, Str(133067, "B-spline")}, {IPR_LANCZOS, Str(133069, "Lanczos")},
                {IPR_MITCHELL, Str(133070, "Mitchell")}, {IPR_SORVANE, Str(133068, "Crisp edges")}});
        m_sharpness = new CMirellNumericEdit({.greatest = 1.5, .decimals = 1, .step = 0.5});
        AddRow(Str(133102, "Sharpness"), m_sharpness, s_numberWidth);
        m_resolution = new CMirellNumericEdit({.least = 1, .greatest = 999, .value = 1});
        AddRow(Str(129073, "Resolution"), m_resolution, s_numberWidth);
        m_resolutionUnit = Choose({}, &CExportSettings::resolutionUnit,
            {{2, Str(133103, "Pixels per inch")}, {3, Str(133104, "Pixels per centimetre")}});
        m_resolutionUnit->setAccessibleName(Str(129073, "Resolution"));

        connect(m_resizes, &QCheckBox::clicked, this, [this](bool resizes) {
            m_settings.resizes = resizes;
            Show();
        });
        connect(m_keeps, &QCheckBox::clicked, this, [this](bool keeps) {
            m_settings.keepsProportions = keeps;
            if (keeps)
                m_settings.heightPercent = m_settings.widthPercent;
            Show();
        });
        connect(m_units, &QComboBox::activated, this, [this] { OnUnitChosen(m_units->currentData().toInt()); });
        connect(m_width, &CMirellNumericEdit::ValueChanged, this, [this] { TakeSize(m_width); });
        connect(m_height, &CMirellNumericEdit::ValueChanged, this, [this] { TakeSize(m_height); });
        connect(m_resolution, &CMirellNumericEdit::ValueChanged, this, [this] {
            m_settings.resolution = m_resolution->GetInt();
            Q_EMIT Changed();
        });
        connect(m_sharpness, &CMirellNumericEdit::ValueChanged, this, [this](double value) {
            m_settings.sharpness = value;
            Q_EMIT Changed();
        });
    }

    void ShowSettings() override
    {
        const bool isPercent = m_settings.mode == CExportSettings::Percent;
        const bool isEdge
            = m_settings.mode == CExportSettings::LongSide || m_settings.mode == CExportSettings::ShortSide;
        const bool resizes = m_settings.resizes;
        m_resizes->setChecked(resizes);
        const auto choose
            = [](QComboBox* combo, int value) { combo->setCurrentIndex(std::max(combo->findData(value), 0)); };
        choose(m_mode, m_settings.mode);
        choose(m_units, m_settings.units);
        choose(m_change, m_settings.enlargeReduce);
        choose(m_method, m_settings.method);
        choose(m_resolutionUnit, m_settings.resolutionUnit);
        m_keeps->setChecked(m_settings.keepsProportions);
        m_resolution->SetValue(m_settings.resolution);
        m_sharpness->SetValue(m_settings.sharpness);

        const CMirellNumericEdit::Rules rules = Rules(isPercent);
        m_width->SetRules(rules);
        m_height->SetRules(rules);
        m_width->SetValue(isPercent ? m_settings.widthPercent : m_settings.width);
        m_height->SetValue(isPercent ? m_settings.heightPercent : m_settings.height);

        for (QWidget* field : std::initializer_list<QWidget*>{m_mode, m_height, m_method})
            field->setEnabled(resizes);
        m_width->setEnabled(resizes && !isEdge);
        m_keeps->setEnabled(resizes && !isEdge);
        m_units->setEnabled(resizes && !isPercent);
        m_change->setEnabled(resizes);
        m_sharpness->setEnabled(resizes && m_settings.method == IPR_SORVANE);
    }

private:
    QComboBox* Choose(
        const QString& label, int CExportSettings::*value, const std::vector<std::pair<int, QString>>& lines)
    {
        auto* combo = new QComboBox;
        for (const auto& [number, text] : lines)
            combo->addItem(text, number);
        AddRow(label, combo, s_listWidth);
        if (value)
            connect(combo, &QComboBox::activated, this, [this, combo, value] {
                m_settings.*value = combo->currentData().toInt();
                Show();
            });
        return combo;
    }
    [[nodiscard]] CMirellNumericEdit::Rules Rules(bool isPercent) const
    {
        constexpr double MostPixels = 15'000, MostPercent = 400;
        if (isPercent)
            return {.least = 1, .greatest = MostPercent, .unit = u"%"_s};
        const double most = InUnits(MostPixels, m_settings.units);
        const bool isPixels = m_settings.units == 0;
        return {
            .least = isPixels ? 1 : 0.01, .greatest = most, .decimals = isPixels ? 0 : 2, .step = isPixels ? 1 : 0.01};
    }
    [[nodiscard]] PrintResolution Resolution() const
    {
        return {m_settings.resolution, PrintResolution::Unit(m_settings.resolutionUnit)};
    }
    [[nodiscard]] double InUnits(double pixels, int units) const
    {
        return ConvertSizeUnits({pixels, pixels}, LengthUnit::Pixels, Resolution(), LengthUnit(units), Resolution())
            .width();
    }
    void OnUnitChosen(int units)
    {
        const QSizeF size = ConvertSizeUnits({m_settings.width, m_settings.height}, LengthUnit(m_settings.units),
            Resolution(), LengthUnit(units), Resolution());
        m_settings.units = units;
        m_settings.width = size.width();
        m_settings.height = size.height();
        Show();
    }
    void TakeSize(const CMirellNumericEdit* edited)
    {
        if (m_settings.mode == CExportSettings::Percent) {
            (edited == m_width ? m_settings.widthPercent : m_settings.heightPercent) = edited->GetInt();
            if (m_settings.keepsProportions) {
                m_settings.widthPercent = m_settings.heightPercent = edited->GetInt();
                (edited == m_width ? m_height : m_width)->SetValue(edited->GetInt());
            }
        } else {
            (edited == m_width ? m_settings.width : m_settings.height) = edited->GetValue();
        }
        Q_EMIT Changed();
    }
    void Show()
    {
        ShowSettings();
        Q_EMIT Changed();
    }

    QCheckBox *m_resizes, *m_keeps;
    QComboBox *m_mode, *m_units, *m_change, *m_method, *m_resolutionUnit;
    CMirellNumericEdit *m_width, *m_height, *m_resolution, *m_sharpness;
};

class CMetadataGroup final : public CExportBaseGroup {
public:
    explicit CMetadataGroup(CExportSettings& settings)
        : CExportBaseGroup(settings)
        , m_boxes{
              {AddCheck(Str(133033, "Keep metadata: date taken, camera, copyright")), &CExportSettings::keepsMetadata},
              {AddCheck(Str(133034, "Keep rating, label, keywords and categories")),
                  &CExportSettings::keepsCatalogData},
              {AddCheck(Str(133035, "Keep the date of the last change")), &CExportSettings::keepsTime}}
    {
        for (const auto& [box, value] : m_boxes)
            connect(box, &QCheckBox::clicked, this, [this, value = value](bool isOn) {
                m_settings.*value = isOn;
                Q_EMIT Changed();
            });
    }
    void ShowSettings() override
    {
        for (const auto& [box, value] : m_boxes)
            box->setChecked(m_settings.*value);
    }

private:
    std::vector<std::pair<QCheckBox*, bool CExportSettings::*>> m_boxes;
};

class CExportActionsGroup final : public CExportBaseGroup {
public:
    CExportActionsGroup(CExportSettings& settings, bool offersDeveloping)
        : CExportBaseGroup(settings)
    {
        if (GetExportActions()) {
            m_actions = new QComboBox;
            m_actions->addItem(Str(21455, "None"));
            QStringList names = GetExportActions()->GetNames();
            names.sort(Qt::CaseInsensitive);
            m_actions->addItems(names);
            AddRow(Str(133105, "Play the action"), m_actions, s_listWidth);
            connect(m_actions, &QComboBox::activated, this, [this](int chosen) {
                m_settings.hasAction = chosen > 0;
                if (chosen > 0)
                    m_settings.action = m_actions->itemText(chosen);
                Q_EMIT Changed();
            });
        }
        if (offersDeveloping) {
            m_presets = new QComboBox;
            m_presets->addItem(Str(21455, "None"));
            for (const PresetPtr& preset : CORVPresetManager::Instance().GetPresets(CORVPreset::PRESET_DEVELOP_GLOBAL))
                m_presets->addItem(
                    preset->GetName(), std::static_pointer_cast<CDevelopPreset>(preset)->GetSettingsText());
            AddRow(Str(133106, "Develop with"), m_presets, s_listWidth);
            connect(m_presets, &QComboBox::activated, this, [this](int chosen) {
                m_settings.isDeveloped = chosen > 0;
                m_settings.developPreset = chosen > 0 ? m_presets->itemText(chosen) : QString();
                m_settings.developText = m_presets->itemData(chosen).toString();
                Q_EMIT Changed();
            });
        }
    }
    void ShowSettings() override
    {
        if (m_actions) {
            if (m_settings.hasAction && m_actions->findText(m_settings.action) < 0) // it is gone: the log will say so
                m_actions->addItem(m_settings.action);
            m_actions->setCurrentIndex(m_settings.hasAction ? m_actions->findText(m_settings.action) : 0);
        }
        if (!m_presets) // pixels of a window aren't developed again, but the preset keeps what it says of files
            return;
        if (m_settings.isDeveloped
            && m_presets->findText(m_settings.developPreset) < 0) // gone, but what it said is kept
            m_presets->addItem(m_settings.developPreset, m_settings.developText);
        m_presets->setCurrentIndex(m_settings.isDeveloped ? m_presets->findText(m_settings.developPreset) : 0);
        if (m_settings.isDeveloped)
            m_settings.developText = m_presets->currentData().toString();
    }

private:
    QComboBox *m_actions = nullptr, *m_presets = nullptr;
};

} // namespace

CExportBaseGroup* MakeFolderGroup(CExportSettings& settings)
{
    return new CFolderGroup(settings);
}
CExportBaseGroup* MakeNameGroup(CExportSettings& settings, const CExportDlg::Context& context)
{
    return new CNameGroup(settings, context);
}
CExportBaseGroup* MakeFormatGroup(CExportSettings& settings)
{
    return new CFormatGroup(settings);
}
CExportBaseGroup* MakeSizeGroup(CExportSettings& settings)
{
    return new CSizeGroup(settings);
}
CExportBaseGroup* MakeMetadataGroup(CExportSettings& settings)
{
    return new CMetadataGroup(settings);
}
CExportBaseGroup* MakeActionsGroup(CExportSettings& settings, const CExportDlg::Context& context)
{
    const bool hasChoice = GetExportActions() || context.offersDeveloping;
    return hasChoice ? new CExportActionsGroup(settings, context.offersDeveloping) : nullptr;
}
