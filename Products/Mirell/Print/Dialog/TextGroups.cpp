// Header, footer and captions: their words, their place and their font.
#include "Common/Catalog/Folders/FieldPlaceholders.h"
#include "Common/ThemeLib/Controls/CChoiceButton.h"
#include "Common/ThemeLib/Controls/CMirellColorButton.h"
#include "Common/ThemeLib/Widgets.h"
#include "Common/Utils/QtValues.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/Controls/CMultiplePropertyPickerDialog.h"
#include "Products/Mirell/Controls/CPropsTextEdit.h"
#include "Products/Mirell/Print/Dialog/CPrintForm.h"
#include "Products/Mirell/Print/Dialog/PrintGroups.h"

#include <QCheckBox>
#include <QComboBox>
#include <QFontDialog>
#include <QHBoxLayout>
#include <QMenu>
#include <QShortcut>
#include <QTimer>
#include <QToolButton>

using namespace orv;
using namespace Qt::StringLiterals;

namespace {

enum class TextKind { Header, Footer, Caption };

class CHeaderFooterDlg final : public CPrintForm {
public:
    CHeaderFooterDlg(CPrintSession& session, TextKind kind)
        : CPrintForm(session, 72)
        , m_kind(kind)
        , m_words(new CPropsTextEdit)
    {
        const auto text = [kind](PrintSetup& s) -> PrintText& { return Get(s, kind); };
        const QString title = kind == TextKind::Header ? Str(13344, "Print &header")
            : kind == TextKind::Footer                 ? Str(13343, "Print &footer")
                                                       : Str(13352, "Print c&aptions");
        QCheckBox* use = AddSwitch(title, [text](PrintSetup& s) -> bool& { return text(s).isUsed; });
        connect(use, &QCheckBox::clicked, this, [this](bool isOn) {
            if (isOn)
                m_words->setFocus();
        });

        // The rest is seen once it is wanted.
        m_details = new CPrintForm(session, 72);
        AddWide(m_details);
        Follow([this, text] { m_details->setVisible(text(m_session.setup).isUsed); });

        auto* line = new QWidget;
        auto* row = new QHBoxLayout(line);
        row->setContentsMargins({});
        row->setSpacing(4);
        QToolButton* insert = IconButton(
            u"plus-lg"_s, kind == TextKind::Caption ? Str(13351, "Insert metadata") : Str(13350, "Insert page number"));
        m_words->ShowField();
        m_words->SetMultiLine(true);
        m_words->SetMaxLength(2047);
        m_words->setToolTip(Str(167123, "Shift+Enter begins a new line"));
        m_words->setAccessibleName(QString(title).remove(u'&'));
        row->addWidget(m_words, 1);
        row->addWidget(insert, 0, Qt::AlignTop);
        m_details->AddWide(line);
        connect(insert, &QToolButton::clicked, this, [this, insert] { Insert(*insert); });
        for (const auto& [keys, words] :
            {std::pair(u"Ctrl+Shift+P"_s, Str(13348, "<Page>")), std::pair(u"Ctrl+Shift+N"_s, Str(13349, "<Pages>"))})
            connect(new QShortcut(QKeySequence(keys), m_words, nullptr, nullptr, Qt::WidgetShortcut),
                &QShortcut::activated, m_words, [this, words = words] { m_words->insertPlainText(words); });

        // The pages wait until the person pauses.
        m_pause.setSingleShot(true);
        m_pause.setInterval(500);
        connect(&m_pause, &QTimer::timeout, &session, &CPrintSession::Touch);
        connect(m_words, &QPlainTextEdit::textChanged, this, [this, text] {
            const QString words = m_words->toPlainText();
            if (std::exchange(text(m_session.setup).text, words) != words)
                m_pause.start();
        });
        Follow([this, text] {
            if (const QString& words = text(m_session.setup).text; words != m_words->toPlainText())
                m_words->SetTextQuietly(words);
        });

        kind == TextKind::Caption ? AddCaptionPlace() : AddAlignment(text);
        auto* font = new CChoiceButton([this] { ChooseFont(); });
        m_details->AddRow(Str(167036, "Font"), font);
        Follow([this, font, text] {
            const PrintFont& chosen = text(m_session.setup).font;
            font->SetSummary(Str(167037, "%1, %2 pt").arg(chosen.family).arg(chosen.points));
        });
        m_details->AddColour(Str(167014, "Colour"), [text](PrintSetup& s) -> ColorRef& { return text(s).colour; });
        m_details->AddSwitch(
            Str(167038, "Always keep room for"), [text](PrintSetup& s) -> bool& { return text(s).hasFixedLines; });
        auto* lines = m_details->AddNumber(Str(167039, "Lines"), {.least = 1, .greatest = 99, .value = 1},
            [text](PrintSetup& s) -> int& { return text(s).lines; });
        EnableWhen({lines}, [kind](const PrintSetup& s) { return Get(s, kind).hasFixedLines; });
    }

private:
    static PrintText& Get(PrintSetup& setup, TextKind kind)
    {
        PageSettings& page = setup.Common();
        return kind == TextKind::Header ? page.header : kind == TextKind::Footer ? page.footer : page.caption;
    }
    static const PrintText& Get(const PrintSetup& setup, TextKind kind)
    {
        return Get(const_cast<PrintSetup&>(setup), kind);
    }

    void AddAlignment(const std::function<PrintText&(PrintSetup&)>& text)
    {
        m_details->AddList(Str(167040, "Position"),
            {{0, Str(13345, "Left")}, {1, Str(13347, "Centre")}, {2, Str(13346, "Right")}},
            [text](PrintSetup& s) -> int& { return text(s).align; });
    }

    // Beside its picture on a sheet; under it on a page of its own.
    void AddCaptionPlace()
    {
        auto* list = new QComboBox;
        list->setSizeAdjustPolicy(QComboBox::AdjustToMinimumContentsLengthWithIcon);
        m_details->AddRow(Str(167040, "Position"), list);
        Follow([this, list] {
            const bool isSheet = m_session.setup.IsSheet();
            if (list->count() != (isSheet ? 6 : 3)) {
                list->clear();
                if (isSheet)
                    for (const auto& [align, name] :
                        {std::pair(0, Str(13320, "Top left")), std::pair(1, Str(13321, "Top centre")),
                            std::pair(2, Str(13322, "Top right")), std::pair(6, Str(13326, "Bottom left")),
                            std::pair(7, Str(13327, "Bottom centre")), std::pair(8, Str(13328, "Bottom right"))})
                        list->addItem(name, align);
                else
                    for (const auto& [align, name] : {std::pair(0, Str(13345, "Left")),
                             std::pair(1, Str(13347, "Centre")), std::pair(2, Str(13346, "Right"))})
                        list->addItem(name, align);
            }
            list->setCurrentIndex(std::max(list->findData(m_session.setup.Common().caption.align), 0));
        });
        connect(list, &QComboBox::activated, this, [this, list] {
            m_session.setup.Common().caption.align = list->currentData().toInt();
            m_session.Touch();
        });
    }

    void Insert(const QToolButton& button)
    {
        if (m_kind == TextKind::Caption) {
            CMultiplePropertyPickerDialog picker(
                window(), Str(122731, "Insert properties"), [](const FieldInfo& field) { return field.text != 0; });
            if (picker.exec() == QDialog::Accepted)
                m_words->insertPlainText(GetFieldPlaceholders(picker.GetFields()));
        } else {
            QMenu menu;
            menu.addAction(
                Str(167041, "Page number"), this, [this] { m_words->insertPlainText(Str(13348, "<Page>")); });
            menu.addAction(
                Str(167042, "Number of pages"), this, [this] { m_words->insertPlainText(Str(13349, "<Pages>")); });
            menu.exec(button.mapToGlobal(QPoint(0, button.height())));
        }
        m_words->setFocus();
    }

    void ChooseFont()
    {
        PrintFont& font = Get(m_session.setup, m_kind).font;
        QFont shown(font.family, font.points, font.weight, font.isItalic);
        shown.setUnderline(font.isUnderlined);
        shown.setStrikeOut(font.isStruckOut);
        bool isChosen = false;
        const QFont chosen = QFontDialog::getFont(&isChosen, shown, window(), Str(167036, "Font"));
        if (!isChosen)
            return;
        font.family = chosen.family();
        font.points = std::max(chosen.pointSize(), 1);
        font.weight = chosen.weight();
        font.isItalic = chosen.italic();
        font.isUnderlined = chosen.underline();
        font.isStruckOut = chosen.strikeOut();
        m_session.Touch();
    }

    const TextKind m_kind;
    CPropsTextEdit* m_words;
    CPrintForm* m_details;
    QTimer m_pause;
};

} // namespace

std::vector<CPropsGroup*> MakeTextGroups(CPrintSession& session)
{
    auto* both = new CPropsGroup(Str(167043, "Header and footer"), CPropsGroup::Style::Panel);
    both->Body()->setSpacing(16);
    both->Body()->addWidget(new CHeaderFooterDlg(session, TextKind::Header));
    both->Body()->addWidget(new CHeaderFooterDlg(session, TextKind::Footer));
    auto* caption = new CPropsGroup(Str(167044, "Captions"), CPropsGroup::Style::Panel);
    caption->Body()->addWidget(new CHeaderFooterDlg(session, TextKind::Caption));
    for (CPropsGroup* group : {both, caption})
        ShowGroupWhen(session, group, [](const PrintSetup& s) { return s.format != PrintFormat::Layout; });
    return {both, caption};
}
