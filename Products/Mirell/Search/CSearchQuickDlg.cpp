#include "Products/Mirell/Search/CSearchQuickDlg.h"

#include "Common/Settings/COptions.h"
#include "Common/ThemeLib/Look.h"
#include "Common/Utils/RegKey.h"
#include "Common/Utils/ResourceLibrary.h"

#include <QCheckBox>
#include <QComboBox>
#include <QKeyEvent>
#include <QLabel>
#include <QLineEdit>
#include <QMenu>
#include <QPushButton>
#include <QRadioButton>
#include <QVBoxLayout>

using orv::Str;

namespace {

constexpr int s_mostRemembered = 100;
constexpr char s_wordsHistory[] = "HistSearchQuickText", s_maskHistory[] = "HistSearchFileName";

constexpr std::pair<int, uint32_t> s_fields[] = {
    {1213, SearchText::EveryWord},
    {1214, SearchText::WholeWords},
    {0, 0},
    {1215, SearchText::Captions},
    {1217, SearchText::Keywords},
    {1216, SearchText::Notes},
    {1218, SearchText::Categories},
    {1379, SearchText::FolderNames},
    {1210, SearchText::Labels},
    {1209, SearchText::People},
};

orv::RegKey HistoryKey()
{
    return {orv::RegRoot::User, QString::fromUtf16(orv::ApplicationKeyPath)};
}

void Remember(QComboBox& combo, const char* history)
{
    const QString text = combo.currentText().trimmed();
    if (text.isEmpty())
        return;
    combo.removeItem(combo.findText(text, Qt::MatchFixedString));
    combo.insertItem(0, text);
    combo.setCurrentIndex(0);
    QStringList texts;
    for (int i = 0; i < std::min(combo.count(), s_mostRemembered); ++i)
        texts.append(combo.itemText(i));
    static_cast<void>(HistoryKey().SetMultiString(QLatin1String(history), texts));
}

// The menu stays open while people tick several things.
class TickMenu : public QMenu {
protected:
    using QMenu::QMenu;
    void mouseReleaseEvent(QMouseEvent* event) override
    {
        QAction* action = activeAction();
        if (action && action->isCheckable())
            action->trigger();
        else
            QMenu::mouseReleaseEvent(event);
    }
};

} // namespace

CSearchQuickDlg::CSearchQuickDlg(QWidget* parent)
    : QWidget(parent)
    , m_fields(new TickMenu(this))
    , m_picturesOnly(new QCheckBox(Str(1212)))
    , m_everywhere(new QRadioButton(Str(123020)))
    , m_limited(new QRadioButton(Str(123021)))
{
    auto* all = new QVBoxLayout(this);
    all->setContentsMargins(0, 0, 0, 0);
    all->setSpacing(6);
    m_words = AddCombo(123022, s_wordsHistory);
    auto* where = new QPushButton(Str(123023));
    where->setMenu(m_fields);
    all->addWidget(where, 0, Qt::AlignLeft);
    for (const auto& [text, bit] : s_fields) {
        if (bit == 0) {
            m_fields->addSeparator();
            continue;
        }
        QAction* action = m_fields->addAction(Str(text));
        action->setCheckable(true);
        action->setData(bit);
        connect(action, &QAction::triggered, this, &CSearchQuickDlg::Changed);
    }
    m_fileMask = AddCombo(123024, s_maskHistory);
    m_fileMask->lineEdit()->setPlaceholderText(QStringLiteral("*.jpg; IMG_*"));
    for (QAbstractButton* button : std::initializer_list<QAbstractButton*>{m_picturesOnly, m_everywhere, m_limited}) {
        all->addWidget(button);
        connect(button, &QAbstractButton::toggled, this, &CSearchQuickDlg::Changed);
    }
    setFocusProxy(m_words);
}

QComboBox* CSearchQuickDlg::AddCombo(int text, const char* history)
{
    auto* label = new QLabel(Str(text));
    auto* combo = new QComboBox;
    combo->setEditable(true);
    combo->setInsertPolicy(QComboBox::NoInsert);
    combo->setSizeAdjustPolicy(QComboBox::AdjustToMinimumContentsLengthWithIcon);
    combo->setAccessibleName(Str(text));
    QStringList texts;
    static_cast<void>(HistoryKey().GetMultiString(QLatin1String(history), texts));
    combo->addItems(texts);
    combo->setCurrentIndex(-1);
    label->setBuddy(combo);
    layout()->addWidget(label);
    layout()->addWidget(combo);
    connect(combo, &QComboBox::editTextChanged, this, &CSearchQuickDlg::Changed);
    connect(combo->lineEdit(), &QLineEdit::returnPressed, this, &CSearchQuickDlg::SearchWanted);
    return combo;
}

void CSearchQuickDlg::WriteTo(SavedSearch& search) const
{
    search.words = m_words->currentText().split(u' ', Qt::SkipEmptyParts);
    search.fileMask = m_fileMask->currentText().trimmed();
    search.isLimited = m_limited->isChecked();
    search.textOptions = m_picturesOnly->isChecked() ? SearchText::PicturesOnly : 0U;
    for (const QAction* action : m_fields->actions())
        if (action->isChecked())
            search.textOptions |= action->data().toUInt();
}

void CSearchQuickDlg::ReadFrom(const SavedSearch& search)
{
    m_words->setEditText(search.words.join(u' '));
    m_fileMask->setEditText(search.fileMask);
    (search.isLimited ? m_limited : m_everywhere)->setChecked(true);
    m_picturesOnly->setChecked(search.textOptions & SearchText::PicturesOnly);
    for (QAction* action : m_fields->actions())
        action->setChecked(search.textOptions & action->data().toUInt());
}

void CSearchQuickDlg::RememberTexts()
{
    const QSignalBlocker quiet(this);
    Remember(*m_words, s_wordsHistory);
    Remember(*m_fileMask, s_maskHistory);
}
