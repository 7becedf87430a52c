#include "Products/Mirell/MetadataPresets/CMetadataPresetsMainDlg.h"

#include "Common/Platform/CFileReplacement.h"
#include "Common/Platform/FileName.h"
#include "Common/Settings/CGlobalOptions.h"
#include "Common/ThemeLib/FileDialogs.h"
#include "Common/ThemeLib/MirellMessageBox.h"
#include "Common/ThemeLib/Widgets.h"
#include "Common/UIControls/Presets/CPresetControl.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/MetadataPresets/CMetadataPresetForm.h"

#include <QHBoxLayout>
#include <QMenu>
#include <QToolButton>

using namespace Qt::StringLiterals;
using orv::Str;

namespace {

constexpr qint64 LargestDocument = 1 << 20;

class CPresetStore final : public IPresetStore {
public:
    [[nodiscard]] QStringList GetNames() const override { return CMetadataPresets::GetNames(); }
    [[nodiscard]] QString Load(const QString& name) const override
    {
        return name.isEmpty() ? QString() : QString::fromUtf8(CMetadataPresets::Load(name).ToDocument());
    }
    bool Save(const QString& name, const QString& values) override
    {
        const auto preset = CMetadataPreset::FromDocument(values.toUtf8());
        return preset && CMetadataPresets::Save(name, *preset);
    }
    bool Remove(const QString& name) override { return CMetadataPresets::Remove(name); }
    [[nodiscard]] bool IsReserved(const QString& name) const override
    {
        return name.compare(Str(22211, "No preset"), Qt::CaseInsensitive) == 0;
    }
};

// The folder that is proposed, made if need be.
QString PresetsFolder()
{
    const QString folder = orv::CGlobalOptions::GetMetadataPresetsFolder();
    (void)orv::CreateFolders(folder);
    return folder;
}

} // namespace

CMetadataPresetsMainDlg::CMetadataPresetsMainDlg(QWidget* owner, const CDataManager& dataManager, const QString& action)
    : CMirellDialog(owner, Str(260133, "Metadata presets"), 620)
    , m_form(new CMetadataPresetForm(dataManager, m_preset))
{
    QToolButton* more = IconButton(u"three-dots"_s, Str(22299, "More commands"));
    auto* line = new QHBoxLayout;
    Body()->addLayout(line);
    m_presets = new CPresetControl(std::make_unique<CPresetStore>(),
        {[this] { return QString::fromUtf8(m_preset.ToDocument()); },
            [this](const QString& text) {
                const auto read
                    = text.isEmpty() ? std::optional(CMetadataPreset()) : CMetadataPreset::FromDocument(text.toUtf8());
                m_preset = read.value_or(CMetadataPreset());
                m_form->ShowPreset();
                return read.has_value();
            },
            [this] { return SettleChanges(); }});
    line->addWidget(m_presets, 1);
    line->addWidget(more);
    Body()->addWidget(m_form, 1); // after them, also for Tab
    connect(more, &QToolButton::clicked, this, [this, more] { ShowMenu(more); });
    SetAction(action.isEmpty() ? Str(260134, "Choose") : action);
    connect(m_form, &CMetadataPresetForm::Changed, m_presets, &CPresetControl::RefreshModifiedMark);
    m_presets->SelectPreset(CMetadataPresets::GetDefault());
}

void CMetadataPresetsMainDlg::ShowMenu(QWidget* button)
{
    QMenu menu;
    QMenu* usual = menu.addMenu(Str(260136, "Begin with"));
    const QString chosen = CMetadataPresets::GetDefault();
    const auto add = [&](const QString& text, const QString& name, bool isChosen) {
        QAction* action = usual->addAction(
            QString(text).replace(u'&', u"&&"_s), this, [name] { CMetadataPresets::SetDefault(name); });
        action->setCheckable(true);
        action->setChecked(isChosen);
    };
    add(Str(22211, "No preset"), {}, !CMetadataPresets::Exists(chosen));
    for (const QString& name : CMetadataPresets::GetNames())
        add(name, name, name.compare(chosen, Qt::CaseInsensitive) == 0);
    menu.addAction(Str(260137, "Import…"), this, &CMetadataPresetsMainDlg::Import);
    menu.addAction(Str(260138, "Export…"), this, &CMetadataPresetsMainDlg::Export);
    menu.exec(button->mapToGlobal(QPoint(0, button->height())));
}

bool CMetadataPresetsMainDlg::MayLoseChanges()
{
    return !m_presets->IsModified()
        || MirellMessageBox(this, Str(22805, "The changes to the preset aren't saved yet."), MessageButtons::OkCancel,
               MessageIcon::Warning, {.action = Str(260139, "Continue"), .defaultAnswer = MessageAnswer::Cancel})
        == MessageAnswer::Ok;
}

void CMetadataPresetsMainDlg::Import()
{
    const QString path = orv::BrowseForFile(this,
        {.title = Str(260132, "Import preset"), .kinds = Str(260130, "XML files (*.xml)"), .folder = PresetsFolder()});
    if (path.isEmpty() || !MayLoseChanges())
        return;
    const auto document = orv::ReadWholeFile(path, LargestDocument);
    const auto read = document ? CMetadataPreset::FromDocument(*document, m_preset) : std::nullopt;
    if (!read) {
        MirellMessageBox(this, Str(22804, "The preset can't be imported from “%1”.").arg(orv::ToDisplayName(path)));
        return;
    }
    m_preset = *read;
    m_form->ShowPreset();
    m_presets->RefreshModifiedMark();
}

void CMetadataPresetsMainDlg::Export()
{
    const QString path = orv::BrowseForNewFile(this,
        {.title = Str(260131, "Export preset"),
            .kinds = Str(260130, "XML files (*.xml)"),
            .folder = PresetsFolder(),
            .extension = u"xml"_s});
    if (!path.isEmpty() && !orv::ReplaceFile(path, m_preset.ToDocument()))
        MirellMessageBox(this, Str(22803, "The preset can't be exported to “%1”.").arg(orv::ToDisplayName(path)));
}

QString CMetadataPresetsMainDlg::GetChosenPresetName() const
{
    return m_presets->GetPresetName();
}

bool CMetadataPresetsMainDlg::SettleChanges()
{
    if (!m_presets->IsModified())
        return true;
    const QString name = m_presets->GetPresetName();
    const MessageAnswer answer
        = MirellMessageBox(this, Str(260140, "Save the changes to the preset?"), MessageButtons::YesNoCancel,
            MessageIcon::Question, {.action = Str(260031, "Save"), .refusal = Str(260141, "Don't save")});
    if (answer != MessageAnswer::Yes)
        return answer == MessageAnswer::No;
    return name.isEmpty() ? m_presets->Save() : m_presets->Store(name);
}

void CMetadataPresetsMainDlg::accept()
{
    if (SettleChanges())
        CMirellDialog::accept();
}
