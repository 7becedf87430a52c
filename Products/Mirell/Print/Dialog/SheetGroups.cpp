// What contact sheets are like, and the presets that remember it.
#include "Common/Catalog/Folders/FieldPlaceholders.h"
#include "Common/Metadata/Fields.h"
#include "Common/Platform/FileName.h"
#include "Common/Platform/KnownFolders.h"
#include "Common/RImage/Image.h"
#include "Common/ThemeLib/Controls/CMirellColorButton.h"
#include "Common/ThemeLib/FileDialogs.h"
#include "Common/ThemeLib/MirellMessageBox.h"
#include "Common/ThemeLib/Widgets.h"
#include "Common/Utils/PathUtils.h"
#include "Common/Utils/RegKey.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/Print/Dialog/CPrintForm.h"
#include "Products/Mirell/Print/Dialog/PrintGroups.h"

#include <QCheckBox>
#include <QComboBox>
#include <QPushButton>
#include <QSignalBlocker>
#include <QToolButton>
#include <QVBoxLayout>

using namespace orv;
using namespace Qt::StringLiterals;

namespace {

CPropsGroup* MakeGroup(CPrintSession& session, const QString& title, QWidget* content, bool isOpen = true)
{
    auto* group = new CPropsGroup(title, CPropsGroup::Style::Panel);
    group->Body()->addWidget(content);
    group->SetOpen(isOpen);
    ShowGroupWhen(session, group, [](const PrintSetup& s) { return s.IsSheet(); });
    return group;
}

// A plain colour, or a picture that is repeated.
void AddGround(CPrintForm& form, CPrintSession& session, const CPrintForm::Value<bool>& isPlain,
    const CPrintForm::Value<ColorRef>& colour, const CPrintForm::Value<QString>& picture,
    const CPrintForm::Condition& isOffered)
{
    QWidget* const plain = form.AddColour(Str(167014, "Colour"), colour);
    auto* choose = PushButton({});
    form.AddRow(Str(167015, "Picture"), choose);
    form.Follow([&session, choose, isPlain, picture] {
        const QString& path = picture(session.setup);
        choose->setText(
            isPlain(session.setup) || path.isEmpty() ? Str(167016, "None") : ToDisplayName(GetFileNamePart(path)));
    });
    form.EnableWhen({plain},
        [isPlain, isOffered](const PrintSetup& s) { return isOffered(s) && isPlain(const_cast<PrintSetup&>(s)); });
    form.EnableWhen({choose}, isOffered);
    // Without a picture it is the colour again.
    QObject::connect(choose, &QPushButton::clicked, choose, [&session, choose, isPlain, picture] {
        const QString chosen = BrowseForFile(choose->window(),
            {.title = Str(13363, "Choose a picture"),
                .path = picture(session.setup),
                .folder = GetKnownFolder(KnownFolder::Pictures)});
        QString& path = picture(session.setup);
        if (!chosen.isEmpty())
            path = chosen;
        const bool canBeUsed = !chosen.isEmpty() && Image(path).CanOpen();
        isPlain(session.setup) = !canBeUsed;
        if (!chosen.isEmpty() && !canBeUsed)
            MirellMessageBox(choose->window(),
                Str(13397, "This picture can't be used. A solid colour is used instead."), MessageButtons::Ok,
                MessageIcon::Warning, {.title = Str(13354, "Print")});
        session.Touch();
    });
}

class CPresetRow final : public QWidget {
public:
    explicit CPresetRow(CPrintSession& session)
        : m_session(session)
        , m_list(new QComboBox)
        , m_delete(IconButton(u"trash3"_s, Str(13230, "Delete preset")))
    {
        auto* row = new QHBoxLayout(this);
        row->setContentsMargins({});
        row->setSpacing(4);
        m_list->setSizeAdjustPolicy(QComboBox::AdjustToMinimumContentsLengthWithIcon);
        m_list->setAccessibleName(Str(167017, "Presets"));
        m_list->setPlaceholderText(Str(167016, "None"));
        QToolButton* save = IconButton(u"save"_s, Str(13226, "Save preset"));
        row->addWidget(m_list, 1);
        row->addWidget(save);
        row->addWidget(m_delete);
        List();
        connect(m_list, &QComboBox::activated, this, [this] {
            const QString name = m_list->currentText();
            m_session.setup.sheet = m_chosen = m_session.store.LoadSheet(name);
            m_session.setup.sheet.preset = m_chosen.preset = name;
            m_session.Touch();
        });
        connect(&session, &CPrintSession::Changed, this, [this] { // a name is shown only while nothing else was changed
            ContactSheetSettings now = m_session.setup.sheet;
            now.preset = m_chosen.preset;
            if (m_list->currentIndex() >= 0 && !(now == m_chosen)) {
                m_list->setCurrentIndex(-1);
                m_session.setup.sheet.preset.clear();
            }
            m_delete->setEnabled(m_list->currentIndex() >= 0);
        });
        connect(save, &QToolButton::clicked, this, [this] { Save(); });
        connect(m_delete, &QToolButton::clicked, this, [this] { Delete(); });
    }

private:
    void List()
    {
        m_list->clear();
        m_list->addItems(m_session.store.GetPresets());
        m_list->setCurrentIndex(-1);
        m_list->setEnabled(m_list->count() > 0);
        m_delete->setEnabled(false);
    }
    void Save()
    {
        const auto name = AskForName(window(),
            {.title = Str(13226, "Save preset"),
                .label = Str(129026, "Name"),
                .action = Str(21013, "Save"),
                .refused = u"\\"_s});
        if (!name)
            return;
        if (CPrintStore::IsReserved(*name))
            return void(MirellMessageBox(window(),
                Str(167127, "This name stands for the settings of last time. Choose another one."), MessageButtons::Ok,
                MessageIcon::Information, {.title = Str(13226, "Save preset")}));
        if (m_list->findText(*name, Qt::MatchFixedString) >= 0
            && MirellMessageBox(window(), Str(13227, "There is already a preset with this name. Replace it?"),
                   MessageButtons::OkCancel, MessageIcon::Question,
                   {.action = Str(26605, "Replace preset"),
                       .title = Str(13228, "Save preset"),
                       .defaultAnswer = MessageAnswer::Cancel})
                != MessageAnswer::Ok)
            return;
        m_session.setup.sheet.preset = *name;
        m_chosen = m_session.setup.sheet;
        CRegistryTransaction together;
        m_session.store.SaveSheet(m_chosen, *name);
        if (together.Commit() != RegResult::Done)
            MirellMessageBox(window(), Str(220078, "“%1” couldn't be saved. Check that your home").arg(*name));
        List();
        m_list->setCurrentIndex(m_list->findText(*name, Qt::MatchFixedString));
        m_delete->setEnabled(m_list->currentIndex() >= 0);
    }
    void Delete()
    {
        const QString name = m_list->currentText();
        if (MirellMessageBox(window(), Str(13229, "Delete the preset “%1”?").arg(name), MessageButtons::OkCancel,
                MessageIcon::Question,
                {.action = Str(122044, "Delete"),
                    .title = Str(13230, "Delete preset"),
                    .defaultAnswer = MessageAnswer::Cancel})
            != MessageAnswer::Ok)
            return;
        m_session.store.DeletePreset(name);
        List();
    }

    CPrintSession& m_session;
    QComboBox* m_list;
    QToolButton* m_delete;
    ContactSheetSettings m_chosen; // as the preset has it
};

// The quickest way to captions.
void AddFileNames(CPrintForm& form, CPrintSession& session)
{
    auto* names = new QCheckBox(Str(167018, "File names"));
    form.AddWide(names);
    const QString placeholder = GetFieldPlaceholder(MDSF_FILE_NAME);
    form.Follow([&session, names, placeholder] {
        const PrintText& caption = session.setup.sheet.caption;
        names->setChecked(caption.isUsed && caption.text == placeholder);
    });
    QObject::connect(names, &QCheckBox::clicked, names, [&session, placeholder](bool isOn) {
        PrintText& caption = session.setup.sheet.caption;
        caption.isUsed = isOn;
        if (isOn) {
            caption.text = placeholder;
            caption.align = 7; // below, in the middle
            if (caption.font == PrintFont())
                caption.font.points = 8; // the usual size is that of a page of its own
        }
        session.Touch();
    });
}

} // namespace

std::vector<CPropsGroup*> MakeSheetGroups(CPrintSession& session)
{
    auto* grid = new CPrintForm(session);
    auto* columns = grid->AddNumber(Str(167019, "Columns"), {.least = 1, .greatest = 1000, .value = 1},
        [](PrintSetup& s) -> int& { return s.sheet.columns; });
    auto* rows = grid->AddNumber(Str(167020, "Rows"), {.least = 1, .greatest = 1000, .value = 1},
        [](PrintSetup& s) -> int& { return s.sheet.rows; });
    QObject::connect(&session, &CPrintSession::LaidOut, grid, [&session, columns, rows] {
        columns->SetLimits(1, std::max(session.mostColumns, 1));
        rows->SetLimits(1, std::max(session.mostRows, 1));
        columns->SetValue(session.setup.sheet.columns); // a preset may have more than there was room for before
        rows->SetValue(session.setup.sheet.rows);
    });
    AddFileNames(*grid, session);
    grid->AddLength(Str(167021, "Space beside"), [](PrintSetup& s) -> double& { return s.sheet.xSpacing; });
    grid->AddLength(Str(167022, "Space below"), [](PrintSetup& s) -> double& { return s.sheet.ySpacing; });

    auto* presets = new CPresetRow(session);

    auto* frame = new CPrintForm(session);
    const auto hasFrame = [](const PrintSetup& s) { return s.sheet.hasFrame; };
    frame->AddSwitch(Str(167023, "Frame each picture"), [](PrintSetup& s) -> bool& { return s.sheet.hasFrame; });
    auto* sides
        = frame->AddLength(Str(167024, "Left and right"), [](PrintSetup& s) -> double& { return s.sheet.xFrame; });
    auto* ends
        = frame->AddLength(Str(167025, "Top and bottom"), [](PrintSetup& s) -> double& { return s.sheet.yFrame; });
    frame->EnableWhen({sides, ends}, hasFrame);
    AddGround(
        *frame, session, [](PrintSetup& s) -> bool& { return s.sheet.isFramePlain; },
        [](PrintSetup& s) -> ColorRef& { return s.sheet.frameColour; },
        [](PrintSetup& s) -> QString& { return s.sheet.framePicture; }, hasFrame);

    auto* effects = new CPrintForm(session);
    const auto addEffect = [&](const QString& text, bool ContactSheetSettings::*use, const QString& colourName,
                               ColorRef ContactSheetSettings::*colour) {
        effects->AddSwitch(text, [use](PrintSetup& s) -> bool& { return s.sheet.*use; });
        if (colour)
            effects->EnableWhen(
                {effects->AddColour(colourName, [colour](PrintSetup& s) -> ColorRef& { return s.sheet.*colour; })},
                [use](const PrintSetup& s) { return s.sheet.*use; });
    };
    addEffect(Str(167026, "Raised edges"), &ContactSheetSettings::hasBevel, {}, nullptr);
    addEffect(Str(167027, "Shadow"), &ContactSheetSettings::hasShadow, Str(167028, "Shadow colour"),
        &ContactSheetSettings::shadowColour);
    addEffect(Str(167029, "Fading edges"), &ContactSheetSettings::fadesEdges, Str(167030, "Edge colour"),
        &ContactSheetSettings::edgeColour);
    addEffect(Str(167031, "Matte behind the picture"), &ContactSheetSettings::hasMatte, Str(167032, "Matte colour"),
        &ContactSheetSettings::matteColour);

    auto* ground = new CPrintForm(session);
    AddGround(
        *ground, session, [](PrintSetup& s) -> bool& { return s.sheet.isGroundPlain; },
        [](PrintSetup& s) -> ColorRef& { return s.sheet.groundColour; },
        [](PrintSetup& s) -> QString& { return s.sheet.groundPicture; }, [](const PrintSetup&) { return true; });

    return {MakeGroup(session, Str(167011, "Contact sheet"), grid), MakeGroup(session, Str(167017, "Presets"), presets),
        MakeGroup(session, Str(167033, "Frame"), frame, session.setup.sheet.hasFrame),
        MakeGroup(session, Str(167034, "Effects"), effects, false),
        MakeGroup(session, Str(167035, "Background"), ground, false)};
}
