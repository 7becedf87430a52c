#include "Products/Mirell/Batch/Dialogs/CBatchFolderForm.h"

#include "Common/Platform/FileName.h"
#include "Common/Platform/Files.h"
#include "Common/Presets/CORVPreset.h"
#include "Common/Settings/COptions.h"
#include "Common/ThemeLib/CMirellDialog.h"
#include "Common/ThemeLib/CMirellEdit.h"
#include "Common/ThemeLib/Controls/AwaitDisk.h"
#include "Common/ThemeLib/Controls/LetType.h"
#include "Common/ThemeLib/FileDialogs.h"
#include "Common/ThemeLib/MirellMessageBox.h"
#include "Common/ThemeLib/Widgets.h"
#include "Common/Utils/ComboHistory.h"
#include "Common/Utils/PathUtils.h"
#include "Common/Utils/ResourceLibrary.h"

#include <QButtonGroup>
#include <QCheckBox>
#include <QComboBox>
#include <QHBoxLayout>
#include <QLineEdit>
#include <QRadioButton>
#include <QSignalBlocker>
#include <QToolButton>

using namespace orv;

namespace {

constexpr int s_longestName = 255;
const QString s_historyName = QStringLiteral("BatchRotateHistDstFolders"); // of all tools
const QString s_subfolderHistory = QStringLiteral("BatchHistSubfolders");

QString GetHistoryKey()
{
    return QString::fromUtf16(ApplicationKeyPath);
}

QWidget* InOneLine(std::initializer_list<QWidget*> parts)
{
    auto* line = new QWidget;
    auto* row = new QHBoxLayout(line);
    row->setContentsMargins(0, 0, 0, 0);
    row->setSpacing(8);
    for (QWidget* part : parts)
        row->addWidget(part, qobject_cast<QLineEdit*>(part) || qobject_cast<QComboBox*>(part) ? 1 : 0);
    if (parts.size() == 1)
        row->addStretch();
    return line;
}

} // namespace

CBatchFolderForm::CBatchFolderForm(CFormPage& page, unsigned rows)
    : QObject(&page)
    , m_rows(rows)
    , m_beside(new QRadioButton(Str(133010, "In the folder of each picture")))
    , m_inFolder(new QRadioButton(Str(133011, "In this folder:")))
    , m_folder(new QComboBox)
    , m_browse(IconButton(QStringLiteral("folder"), Str(1015, "Choose a folder")))
    , m_subfolder(new QCheckBox(Str(133012, "In a subfolder:")))
    , m_subfolderName(new QComboBox)
{
    if (rows & WithOriginals)
        m_originals = new QRadioButton(Str(133013, "Change the files themselves"));
    m_folder->setAccessibleName(Str(1015, "Choose a folder"));
    m_folder->setSizeAdjustPolicy(QComboBox::AdjustToMinimumContentsLengthWithIcon); // paths may be long
    FillComboFromRegistryList(*m_folder, GetHistoryKey(), s_historyName);
    LetType(*m_subfolderName);
    m_subfolderName->setValidator(new CTextRules(
        {.maxChars = s_longestName, .refused = CORVPreset::s_refusedCharacters.toString()}, m_subfolderName));
    m_subfolderName->setSizeAdjustPolicy(QComboBox::AdjustToMinimumContentsLengthWithIcon);
    m_subfolderName->setAccessibleName(m_subfolder->text());
    FillComboFromRegistryList(*m_subfolderName, GetHistoryKey(), s_subfolderHistory);
    QString label = Str(133014, "Save"); // beside the first line
    for (QRadioButton* place : {m_originals, m_beside})
        if (place)
            page.AddRow(std::exchange(label, {}), InOneLine({place}));
    const int beforeFields = std::max(m_inFolder->sizeHint().width(), m_subfolder->sizeHint().width());
    m_inFolder->setMinimumWidth(beforeFields);
    m_subfolder->setMinimumWidth(beforeFields);
    page.AddRow({}, InOneLine({m_inFolder, m_folder, m_browse}));
    page.AddRow({}, InOneLine({m_subfolder, m_subfolderName}));
    if (rows & WithExisting) {
        m_existing = new QComboBox;
        m_existing->addItems({Str(25787, "Ask"), Str(25788, "Skip the file"), Str(25789, "Replace the file"),
            Str(25790, "Save under a new name")}); // in the order of OverWriteMode
        page.AddRow(Str(133015, "If a name is taken"), m_existing, 220);
        connect(m_existing, &QComboBox::currentIndexChanged, this, &CBatchFolderForm::Changed);
    }

    auto* choice = new QButtonGroup(this); // they don't all have the same parent
    for (QRadioButton* place : {m_originals, m_beside, m_inFolder})
        if (place) {
            choice->addButton(place);
            connect(place, &QRadioButton::toggled, this, [this](bool isOn) {
                EnableFields();
                if (isOn)
                    Q_EMIT Changed();
            });
        }
    connect(m_subfolder, &QCheckBox::toggled, this, [this] {
        EnableFields();
        Q_EMIT Changed();
    });
    connect(m_subfolderName, &QComboBox::editTextChanged, this, &CBatchFolderForm::Changed);
    connect(m_subfolderName->lineEdit(), &QLineEdit::editingFinished, this, [this] {
        const QSignalBlocker quiet(this); // the text stays
        SaveComboHistoryToRegistry(
            *m_subfolderName, m_subfolderName->currentText().trimmed(), GetHistoryKey(), s_subfolderHistory);
    });
    connect(m_folder, &QComboBox::activated, this, &CBatchFolderForm::Changed);
    connect(m_browse, &QToolButton::clicked, this, [this] {
        const QString start = m_folder->currentData().toString();
        if (const QString chosen = BrowseForFolderDialog(m_folder->window(), start, Str(1015, "Choose a folder"));
            !chosen.isEmpty()) {
            SaveComboHistoryToRegistry(*m_folder, chosen, GetHistoryKey(), s_historyName);
            Q_EMIT Changed();
        }
    });
    Set({});
}

void CBatchFolderForm::Set(const Values& values)
{
    const QSignalBlocker quiet(this);
    QRadioButton* const places[] = {m_originals ? m_originals : m_beside, m_beside, m_inFolder};
    places[values.place]->setChecked(true);
    if (m_folder->findData(values.folder) < 0 && !values.folder.isEmpty())
        m_folder->insertItem(0, ToDisplayName(values.folder), values.folder);
    m_folder->setCurrentIndex(m_folder->findData(values.folder));
    m_subfolder->setChecked(values.hasSubfolder);
    m_subfolderName->setEditText(values.subfolder);
    if (m_existing)
        m_existing->setCurrentIndex(values.existing);
    EnableFields();
}

CBatchFolderForm::Values CBatchFolderForm::Get() const
{
    Values values;
    values.folder = m_folder->currentData().toString();
    values.hasSubfolder = m_subfolder->isChecked();
    values.subfolder = m_subfolderName->currentText().trimmed();
    values.place = m_originals && m_originals->isChecked() ? Values::Originals
        : m_inFolder->isChecked()                          ? Values::Folder
                                                           : Values::BesidePictures;
    if (m_existing)
        values.existing = OverWriteMode(m_existing->currentIndex());
    return values;
}

void CBatchFolderForm::EnableFields()
{
    const bool changesFiles = m_originals && m_originals->isChecked();
    m_folder->setEnabled(m_inFolder->isChecked());
    m_browse->setEnabled(m_inFolder->isChecked());
    m_subfolder->setEnabled(!changesFiles && !((m_rows & SubfoldersOnlyBeside) && m_inFolder->isChecked()));
    m_subfolderName->setEnabled(m_subfolder->isEnabled() && m_subfolder->isChecked());
    if (m_existing)
        m_existing->setEnabled(!changesFiles);
}

bool CheckBatchTarget(QWidget* owner, const BatchTarget& target)
{
    const auto refuse = [&](const QString& text) {
        MirellMessageBox(owner, text);
        return false;
    };
    if (target.LacksSubfolder())
        return refuse(Str(133016, "Enter a name for the subfolder."));
    if (target.place != BatchTarget::Folder)
        return true;
    if (target.folder.isEmpty())
        return refuse(Str(4062, "Choose a folder for the new files."));
    if (!AwaitTarget(owner, owner->window()->windowTitle(), target.folder))
        return false;
    if (!FileExists(target.folder)) {
        if (MirellMessageBox(owner,
                Str(4105, "The folder “%1” doesn't exist. Create it?").arg(ToDisplayName(target.folder)),
                MessageButtons::OkCancel, MessageIcon::Question, {.action = Str(133017, "Create")})
            != MessageAnswer::Ok)
            return false;
        if (!CreateFolders(target.folder))
            return refuse(Str(4075, "Files can't be saved in this folder. Choose another folder."));
    }
    return IsFolderWritable(target.folder)
        || refuse(Str(4075, "Files can't be saved in this folder. Choose another folder."));
}
