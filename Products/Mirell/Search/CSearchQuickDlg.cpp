#include "Products/Mirell/Search/CSearchQuickDlg.h"

#include "Common/Settings/COptions.h"
#include "Common/ThemeLib/CMirellDialog.h"
#include "Common/ThemeLib/Controls/CChoiceWindowBtn.h"
#include "Common/ThemeLib/Controls/LetType.h"
#include "Common/ThemeLib/Look.h"
#include "Common/Utils/RegKey.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/SearchRules/CSearchRuleRow.h"

#include <QCheckBox>
#include <QComboBox>
#include <QLineEdit>
#include <QVBoxLayout>

using namespace Qt::StringLiterals;
using orv::Str;
using orv::TextId;

namespace {

constexpr int s_mostRemembered = 100;
constexpr char s_wordsHistory[] = "HistSearchQuickText", s_maskHistory[] = "HistSearchFileName";

constexpr std::pair<int, uint32_t> s_matches[] = {
    {TextId(1213, "All words"), SearchText::EveryWord},
    {TextId(123017, "Any word"), 0},
    {TextId(123018, "All whole words"), SearchText::EveryWord | SearchText::WholeWords},
    {TextId(123019, "Any whole word"), SearchText::WholeWords},
};

constexpr std::pair<int, uint32_t> s_fields[] = {
    {TextId(1215, "Captions"), SearchText::Captions},
    {TextId(1217, "Keywords"), SearchText::Keywords},
    {TextId(1216, "Notes"), SearchText::Notes},
    {TextId(1218, "Categories"), SearchText::Categories},
    {TextId(1379, "Folder names"), SearchText::FolderNames},
    {TextId(1210, "Labels"), SearchText::Labels},
    {TextId(1209, "People"), SearchText::People},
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

QComboBox* MakeCombo()
{
    auto* combo = new QComboBox;
    combo->setSizeAdjustPolicy(QComboBox::AdjustToMinimumContentsLengthWithIcon);
    return combo;
}

QComboBox* MakeHistoryCombo(const char* history)
{
    QComboBox* combo = MakeCombo();
    LetType(*combo); // "sea" isn't to become the "seaside" of last week
    QStringList texts;
    static_cast<void>(HistoryKey().GetMultiString(QLatin1String(history), texts));
    combo->addItems(texts);
    combo->setCurrentIndex(-1);
    return combo;
}

} // namespace

CSearchQuickDlg::CSearchQuickDlg(QWidget* parent)
    : QWidget(parent)
    , m_words(MakeHistoryCombo(s_wordsHistory))
    , m_match(MakeCombo())
    , m_lookIn(new CChoiceWindowBtn)
    , m_fileMask(MakeHistoryCombo(s_maskHistory))
    , m_scope(MakeCombo())
{
    m_words->setAccessibleName(Str(123022, "Words"));
    m_words->lineEdit()->setPlaceholderText(Str(123022, "Words"));
    m_words->lineEdit()->addAction(ThemeIcon(u"search"_s), QLineEdit::LeadingPosition);
    m_fileMask->lineEdit()->setPlaceholderText(u"*.jpg; IMG_*"_s);
    for (const auto& [text, bits] : s_matches)
        m_match->addItem(Str(text), bits);
    for (const auto& [text, bit] : s_fields)
        m_lookIn->AddChoice(Str(text));
    m_scope->addItems({Str(123020, "The whole catalog"), Str(123021, "Chosen places")});
    connect(m_scope, &QComboBox::currentIndexChanged, this, &CSearchQuickDlg::ScopeChanged);

    auto* all = new QVBoxLayout(this);
    all->setContentsMargins(0, 0, 0, 0);
    all->setSpacing(6);
    all->addWidget(m_words);
    auto* form = new CFormPage(SearchLabelWidth);
    all->addWidget(form);
    form->layout()->setSpacing(6);
    form->AddRow(Str(123044, "Match"), m_match);
    form->AddRow(Str(123023, "Look in"), m_lookIn);
    form->AddRow(Str(123024, "File names"), m_fileMask);
    form->AddRow(Str(123045, "Search in"), m_scope);
    m_picturesOnly = form->AddCheck(Str(1212, "Pictures only"));
    setFocusProxy(m_words);
}

void CSearchQuickDlg::WriteTo(SavedSearch& search) const
{
    search.words = m_words->currentText().split(u' ', Qt::SkipEmptyParts);
    search.fileMask = m_fileMask->currentText().trimmed();
    search.isLimited = m_scope->currentIndex() == 1;
    search.textOptions
        = m_match->currentData().toUInt() | (m_picturesOnly->isChecked() ? SearchText::PicturesOnly : 0U);
    for (int i = 0; i < std::ssize(s_fields); ++i)
        search.textOptions |= m_lookIn->GetChoiceCheck(i) ? s_fields[i].second : 0;
}

void CSearchQuickDlg::ReadFrom(const SavedSearch& search)
{
    m_words->setEditText(search.words.join(u' '));
    m_fileMask->setEditText(search.fileMask);
    SetLimited(search.isLimited);
    m_match->setCurrentIndex(m_match->findData(search.textOptions & (SearchText::EveryWord | SearchText::WholeWords)));
    m_picturesOnly->setChecked(search.textOptions & SearchText::PicturesOnly);
    for (int i = 0; i < std::ssize(s_fields); ++i)
        m_lookIn->SetChoiceCheck(i, search.textOptions & s_fields[i].second);
}

void CSearchQuickDlg::SetLimited(bool isLimited)
{
    m_scope->setCurrentIndex(isLimited ? 1 : 0);
}

void CSearchQuickDlg::RememberTexts()
{
    Remember(*m_words, s_wordsHistory);
    Remember(*m_fileMask, s_maskHistory);
}
