// How an action saves the pictures that it has changed, as a form.
#include "Common/PImage/Colour/ProfileFiles.h"
#include "Common/PImage/PixelFormat.h"
#include "Common/Platform/FileName.h"
#include "Common/Platform/KnownFolders.h"
#include "Common/PlugIns/PlugInManager.h"
#include "Common/RImage/EncoderOptions.h"
#include "Common/RImage/ISaveDialogs.h"
#include "Common/ThemeLib/CMirellDialog.h"
#include "Common/ThemeLib/FileDialogs.h"
#include "Common/ThemeLib/Widgets.h"
#include "Common/Utils/PathUtils.h"
#include "Common/Utils/RegKey.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/Actions/ActionOptions.h"
#include "Products/Mirell/Actions/Panel/ActionDialogs.h"
#include "Products/Mirell/Actions/Panel/ActionLabel.h"

#include <QButtonGroup>
#include <QCheckBox>
#include <QComboBox>
#include <QPushButton>
#include <QRadioButton>
#include <QToolButton>
#include <QVBoxLayout>

using namespace orv;
using namespace Qt::StringLiterals;

namespace {

constexpr int s_mostFolders = 5;
const QString s_recentFolders = u"RecentDirectories"_s;

constexpr std::pair<int, int> s_depths[] = {{FormatGray1, TextId(10980, "Black and white (1 bit)")},
    {FormatPalette4, TextId(10983, "16 colours (4 bits)")}, {FormatGray8, TextId(10984, "Greyscale (8 bits)")},
    {FormatPalette8, TextId(10985, "256 colours (8 bits)")}, {FormatGray16, TextId(10990, "Greyscale (16 bits)")},
    {FormatBGR24, TextId(10987, "RGB colour (24 bits)")}, {FormatRGBA64, TextId(10989, "RGB colour (48 bits)")}};

class CMirellActionsOptionsDlg final : public CMirellDialog {
public:
    CMirellActionsOptionsDlg(QWidget* owner, const QString& actionName)
        : CMirellDialog(owner, Str(25794, "Options of “%1”").arg(GetShownName(actionName)), 560)
        , m_options(ActionOptions::Load(actionName))
        , m_recent(RegRoot::User, GetActionsKeyPath() + uR"(\<Actions>)"_s)
    {
        auto* form = new CFormPage(130);
        form->AddRow(Str(155025, "Save"), MakePlaces());
        m_ifThere = new QComboBox;
        m_ifThere->addItems({Str(25787, "Ask"), Str(25788, "Skip the file"), Str(25789, "Replace the file"),
            Str(25790, "Save under a new name")}); // in the order of ActionOptions::IfThere
        m_ifThere->setCurrentIndex(int(m_options.ifThere));
        form->AddRow(Str(155026, "If a name is taken"), m_ifThere, 240);
        AddFormat(*form);

        m_converts = form->AddCheck(Str(155027, "Convert the colours to this profile:"), m_options.convertsColours);
        m_profile = new QComboBox;
        for (const ColorProfileFile& profile : GetStandardColorProfiles())
            m_profile->addItem(profile.description, GetFileNamePart(profile.path));
        m_profile->setCurrentIndex(std::max(m_profile->findData(m_options.profile), 0));
        m_profile->setEnabled(m_options.convertsColours);
        connect(m_converts, &QCheckBox::toggled, m_profile, &QWidget::setEnabled);
        form->AddRow(Str(155003, "Colour profile"), m_profile, 240);

        m_date = form->AddCheck(Str(133035, "Keep the date of the last change"), m_options.keepsDate);
        m_metadata
            = form->AddCheck(Str(133033, "Keep metadata: date taken, camera, copyright"), m_options.keepsMetadata);
        m_catalogData
            = form->AddCheck(Str(133034, "Keep rating, label, keywords and categories"), m_options.keepsCatalogData);
        Body()->addWidget(form);
        SetAction(Str(123036, "Save"));
        EnableFields();
    }

    [[nodiscard]] ActionOptions Get()
    {
        m_options.output = ActionOptions::Output(m_places->checkedId());
        m_options.ifThere = ActionOptions::IfThere(m_ifThere->currentIndex());
        if (m_options.output == ActionOptions::Output::Folder)
            m_options.folder = m_folder->currentData().toString();
        m_options.format = Format();
        m_options.pixelFormat = m_depth->currentData().toInt();
        m_options.convertsColours = m_converts->isChecked();
        if (m_profile->count() > 0)
            m_options.profile = m_profile->currentData().toString();
        m_options.keepsDate = m_date->isChecked();
        m_options.keepsMetadata = m_metadata->isChecked();
        m_options.keepsCatalogData = m_catalogData->isChecked();
        QStringList folders{m_folder->currentData().toString()};
        for (int i = 0; i < m_folder->count(); ++i)
            folders << m_folder->itemData(i).toString();
        folders.removeDuplicates();
        folders.removeAll(QString());
        m_recent.SetMultiString(s_recentFolders, folders.first(std::min<qsizetype>(folders.size(), s_mostFolders)));
        return m_options;
    }

private:
    QWidget* MakePlaces()
    {
        auto* places = new QWidget;
        auto* column = new QVBoxLayout(places);
        column->setContentsMargins({});
        m_places = new QButtonGroup(this);
        for (const auto& [place, text] :
            {std::pair{ActionOptions::Output::OverSource, Str(155031, "Over the picture; its original is kept")},
                {ActionOptions::Output::BesideSource, Str(155032, "As a new file beside the picture")},
                {ActionOptions::Output::Folder, Str(155033, "In this folder:")}}) {
            auto* button = new QRadioButton(text);
            button->setChecked(place == m_options.output);
            m_places->addButton(button, int(place));
            column->addWidget(button);
        }
        connect(m_places, &QButtonGroup::idToggled, this, [this] { EnableFields(); });
        m_folder = new QComboBox;
        m_folder->setAccessibleName(Str(980, "Folder"));
        QStringList recent;
        (void)m_recent.GetMultiString(s_recentFolders, recent);
        if (recent.isEmpty())
            recent << GetKnownFolder(KnownFolder::Pictures);
        if (!m_options.folder.isEmpty() && !recent.contains(m_options.folder))
            recent.prepend(m_options.folder);
        for (const QString& folder : recent)
            m_folder->addItem(ToDisplayName(folder), folder);
        if (!m_options.folder.isEmpty())
            m_folder->setCurrentIndex(m_folder->findData(m_options.folder));
        m_browse = IconButton(u"folder"_s, Str(25793, "Choose the folder for the pictures"));
        connect(m_browse, &QToolButton::clicked, this, [this] {
            const QString chosen = BrowseForFolderDialog(
                this, m_folder->currentData().toString(), Str(25793, "Choose the folder for the pictures"));
            if (chosen.isEmpty())
                return;
            m_folder->insertItem(0, ToDisplayName(chosen), chosen);
            m_folder->setCurrentIndex(0);
        });
        auto* line = new QHBoxLayout;
        line->addWidget(m_folder, 1);
        line->addWidget(m_browse);
        column->addLayout(line);
        return places;
    }

    void AddFormat(CFormPage& form)
    {
        m_format = new QComboBox;
        for (const PlugInFormat& format : CollectEncoderFormats(true))
            m_format->addItem(u"%1 - %2"_s.arg(format.extensions.value(0).toUpper(), format.name), format.code);
        m_format->setCurrentIndex(m_format->findData(m_options.format));
        m_formatOptions = new QPushButton(Str(25785, "Format options…"));
        m_formatOptions->setAutoDefault(false);
        connect(m_formatOptions, &QPushButton::clicked, this, [this] {
            if (ISaveDialogs* dialogs = GetSaveDialogs())
                if (dialogs->ShowEncodeParamsDialog(this, Format(), m_options.encoderOptions))
                    FillDepths();
        });
        auto* line = new QWidget;
        auto* row = new QHBoxLayout(line);
        row->setContentsMargins({});
        row->addWidget(m_format, 1);
        row->addWidget(m_formatOptions);
        form.AddRow(Str(155034, "Format"), line);
        m_depth = new QComboBox;
        form.AddRow(Str(155035, "Colour depth"), m_depth, 240);
        connect(m_format, &QComboBox::currentIndexChanged, this, [this] {
            m_options.encoderOptions = LoadEncoderOptions({}, {}, Format());
            FillDepths();
            EnableFields();
        });
        if (m_options.encoderOptions.isEmpty())
            m_options.encoderOptions = LoadEncoderOptions({}, {}, m_options.format);
        FillDepths();
    }

    [[nodiscard]] uint32_t Format() const { return m_format->currentData().toUInt(); }

    // The chosen one stays where the format has it.
    void FillDepths()
    {
        const int chosen = m_depth->count() ? m_depth->currentData().toInt() : m_options.pixelFormat;
        m_depth->clear();
        m_depth->addItem(Str(10991, "As in the picture"), ActionOptions::AsInPicture);
        const IE_PlugIn* const encoder = PlugInManager::GetInstance().FindEncoder(Format());
        if (!encoder || Format() == FormatId("ORVC"))
            return;
        const std::vector<int> valid = encoder->GetValidPixelFormats(Format(), m_options.encoderOptions);
        for (const auto& [format, text] : s_depths)
            if (std::ranges::count(valid, format))
                m_depth->addItem(Str(text), format);
        m_depth->setCurrentIndex(std::max(m_depth->findData(chosen), 0));
    }

    void EnableFields()
    {
        const bool isFolder = m_places->checkedId() == int(ActionOptions::Output::Folder);
        m_folder->setEnabled(isFolder);
        m_browse->setEnabled(isFolder);
        const PlugInFormat* const format = m_format ? PlugInManager::GetInstance().FindSaveFormat(Format()) : nullptr;
        if (m_formatOptions)
            m_formatOptions->setEnabled(format && format->flags & ORV_F_HAS_OPTIONS);
    }

    ActionOptions m_options;
    const RegKey m_recent;
    QButtonGroup* m_places = nullptr;
    QComboBox *m_folder = nullptr, *m_ifThere = nullptr, *m_format = nullptr, *m_depth = nullptr, *m_profile = nullptr;
    QToolButton* m_browse = nullptr;
    QPushButton* m_formatOptions = nullptr;
    QCheckBox *m_converts = nullptr, *m_date = nullptr, *m_metadata = nullptr, *m_catalogData = nullptr;
};

} // namespace

void EditActionOptions(QWidget* owner, const QString& actionName)
{
    CMirellActionsOptionsDlg dialog(owner, actionName);
    if (dialog.exec() == QDialog::Accepted)
        dialog.Get().Save(actionName);
}
