// Contact sheets that become files: how large they are, where they go, and in which format.
#include "Common/Platform/FileName.h"
#include "Common/PlugIns/PlugInManager.h"
#include "Common/RImage/EncoderOptions.h"
#include "Common/ThemeLib/Controls/LetType.h"
#include "Common/ThemeLib/FileDialogs.h"
#include "Common/ThemeLib/Widgets.h"
#include "Common/Utils/ComboHistory.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/Batch/Dialogs/CFormatChoice.h"
#include "Products/Mirell/Print/Dialog/CPrintForm.h"
#include "Products/Mirell/Print/Dialog/PrintGroups.h"
#include "Products/Mirell/Print/Run/PrintRun.h"

#include <QCheckBox>
#include <QComboBox>
#include <QLineEdit>
#include <QSignalBlocker>
#include <QToolButton>
#include <QVBoxLayout>

using namespace orv;
using namespace Qt::StringLiterals;

namespace {

// A path to type, with those of before to choose from.
class CPathField final : public QWidget {
public:
    CPathField(
        CPrintSession& session, const QString& history, const CPrintForm::Value<QString>& value, const QString& filter)
        : m_list(new QComboBox)
    {
        LetType(*m_list);
        m_list->setSizeAdjustPolicy(QComboBox::AdjustToMinimumContentsLengthWithIcon);
        const QString key = session.store.GetKeyPath() + u"\\OutputContactSheet"_s;
        FillComboFromRegistryList(*m_list, key, history);
        m_list->setEditText(ToDisplayName(value(session.setup)));
        setFocusProxy(m_list);
        QToolButton* browse = IconButton(u"folder2-open"_s, Str(167066, "Choose the file"));
        auto* row = new QHBoxLayout(this);
        row->setContentsMargins({});
        row->setSpacing(4);
        row->addWidget(m_list, 1);
        row->addWidget(browse);
        connect(m_list, &QComboBox::editTextChanged, this, [&session, value](const QString& text) {
            const QString path = FromTypedPath(text);
            if (std::exchange(value(session.setup), path) != path)
                session.Touch();
        });
        connect(&session, &CPrintSession::Changed, this, [this, &session, value] {
            const QString path = ToDisplayName(value(session.setup));
            if (path != m_list->currentText())
                m_list->setEditText(path);
        });
        connect(&session, &CPrintSession::Written, this, [this, &session, value, key, history] {
            const QString path = value(session.setup);
            SaveComboHistoryToRegistry(*m_list, path, key, history);
        });
        connect(browse, &QToolButton::clicked, this, [this, filter] {
            const QString path = BrowseForNewFile(window(),
                {.title = Str(13370, "Create a contact sheet"),
                    .kinds = filter,
                    .path = FromTypedPath(m_list->currentText()),
                    .isReplacedLater = true});
            if (!path.isEmpty())
                m_list->setEditText(ToDisplayName(path));
        });
    }
    [[nodiscard]] QComboBox& List() const { return *m_list; }

private:
    QComboBox* m_list;
};

} // namespace

std::vector<CPropsGroup*> MakeFileGroups(CPrintSession& session, QByteArray& encoderOptions)
{
    const CMirellNumericEdit::Rules side{
        .least = 1, .greatest = 3000, .value = 1, .unit = u' ' + Str(13393, "px"), .explainsRange = true};
    auto* size = new CPrintForm(session);
    size->AddNumber(Str(129053, "Width"), side, [](PrintSetup& s) -> int& { return s.sheet.outputWidth; });
    size->AddNumber(Str(26842, "Height"), side, [](PrintSetup& s) -> int& { return s.sheet.outputHeight; });
    const auto addMargins = [&](const QString& label, double PageSettings::*first, double PageSettings::*second) {
        auto* edit = size->AddLength(label, [first](PrintSetup& s) -> double& { return s.sheet.*first; });
        size->Follow([&session, first, second] { session.setup.sheet.*second = session.setup.sheet.*first; });
        size->Follow([&session, edit, first] {
            const ContactSheetSettings& sheet = session.setup.sheet;
            const int whole = first == &PageSettings::left ? sheet.outputWidth : sheet.outputHeight;
            edit->SetLimits(0, whole / 2);
        });
    };
    addMargins(Str(167067, "Margin beside"), &PageSettings::left, &PageSettings::right);
    addMargins(Str(167068, "Margin above"), &PageSettings::top, &PageSettings::bottom);

    auto* file = new CPrintForm(session, 72);
    auto* format = new CFormatChoice(u"ContactSheet-EncodeSettings"_s);
    file->AddRow(Str(167012, "Format"), format);
    if (!session.setup.sheet.outputFormat)
        session.setup.sheet.outputFormat = FormatId("JPG");
    file->Follow([&session, format, &encoderOptions] { // a preset has its own
        uint32_t& wanted = session.setup.sheet.outputFormat;
        if (wanted != format->GetFormat()) {
            format->Set(wanted, {});
            wanted = format->GetFormat();
        }
        encoderOptions = format->GetOptions();
    });
    QObject::connect(format, &CFormatChoice::Changed, format, [&session, format, &encoderOptions] {
        encoderOptions = format->GetOptions();
        ContactSheetSettings& sheet = session.setup.sheet;
        if (std::exchange(sheet.outputFormat, format->GetFormat()) != sheet.outputFormat) {
            const QString extension = PlugInManager::GetInstance().GetExtensionForFormat(sheet.outputFormat);
            sheet.outputFile = GiveSheetExtension(sheet.outputFile, extension);
        }
        session.Touch();
    });
    auto* path = new CPathField(
        session, u"ContactSheetFN"_s, [](PrintSetup& s) -> QString& { return s.sheet.outputFile; }, {});
    file->AddRow(Str(167069, "File"), path);
    QCheckBox* hasMap = file->AddSwitch(
        Str(167070, "Also write links for a web page"), [](PrintSetup& s) -> bool& { return s.sheet.hasImageMap; });
    hasMap->setToolTip(Str(167071, "An image map: each picture of the sheet leads to its file"));
    auto* map = new CPathField(
        session, u"ImageMapFN"_s, [](PrintSetup& s) -> QString& { return s.sheet.imageMapFile; },
        u"HTML (*.htm *.html)"_s);
    file->AddRow(Str(167072, "Web page"), map);
    file->EnableWhen({map}, [](const PrintSetup& s) { return s.sheet.hasImageMap; });

    const auto group = [](const QString& title, QWidget* content) {
        auto* made = new CPropsGroup(title, CPropsGroup::Style::Panel);
        made->Body()->addWidget(content);
        return made;
    };
    return {group(Str(167073, "Sheet"), size), group(Str(167074, "Save as"), file)};
}
