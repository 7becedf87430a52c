#include "Products/Mirell/Properties/CPropsHeader.h"

#include "Common/ThemeLib/CMirellVisualStyle.h"
#include "Common/ThemeLib/Look.h"
#include "Common/ThemeLib/MirellMessageBox.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/Controls/CColorLabelMapper.h"
#include "Products/Mirell/Controls/CRatingCtrl.h"

#include <QCheckBox>
#include <QHBoxLayout>
#include <QLabel>
#include <QVBoxLayout>

using orv::Str;
using orv::TextId;

CPropsHeader::CPropsHeader(QWidget* parent)
    : QWidget(parent)
    , m_tagged(new QCheckBox)
    , m_rating(new CRatingCtrl)
    , m_categories(new QLabel)
{
    m_tagged->setAccessibleName(Str(18212, "Tagged"));
    m_tagged->setToolTip(Str(18212, "Tagged"));
    m_categories->setProperty(StyleMark::Quiet, true);
    m_categories->setSizePolicy(QSizePolicy::Ignored, QSizePolicy::Preferred);

    auto* first = new QHBoxLayout;
    first->setSpacing(Look::RowGap);
    first->addWidget(m_tagged);
    first->addWidget(m_rating);
    first->addStretch();
    auto* all = new QVBoxLayout(this);
    all->setContentsMargins(Look::PaneMargin, 2 * Look::Step, Look::PaneMargin, 2 * Look::Step);
    all->setSpacing(Look::Step);
    all->addLayout(first);
    all->addWidget(m_categories);

    connect(m_tagged, &QCheckBox::clicked, this, [this] {
        m_tagged->setTristate(false);
        Decide(MDSF_DB_ISTAGGED, orv::TextId(12024, "Some of the selected files are tagged"),
            QString::number(m_tagged->isChecked()));
    });
    connect(m_rating, &CRatingCtrl::RatingChanged, this,
        [this](int rating) { Decide(MDSF_DB_RATING, 754, QString::number(rating)); });
    connect(m_rating, &CRatingCtrl::LabelChanged, this, [this](int label) {
        Decide(MDSF_DB_LABEL, TextId(22356, "The selected files have different labels."),
            CColorLabelMapper::GetLabelName(label));
    });
}

std::vector<METADATA_TAG> CPropsHeader::GetTags()
{
    return {MDSF_DB_RATING, MDSF_DB_LABEL, MDSF_DB_ISTAGGED, MDSF_DB_CATEGORIES};
}

void CPropsHeader::ShowValues(const MergedValueMap& values)
{
    m_values = values;
    const MergedValue& tagged = m_values[MDSF_DB_ISTAGGED];
    const MergedValue& rating = m_values[MDSF_DB_RATING];
    const MergedValue& label = m_values[MDSF_DB_LABEL];
    int isTagged = 0, stars = 0;
    QString name;
    tagged.value.GetInteger(isTagged);
    rating.value.GetInteger(stars);
    label.value.GetText(name);
    m_tagged->setTristate(tagged.differs);
    m_tagged->setCheckState(tagged.differs ? Qt::PartiallyChecked : isTagged > 0 ? Qt::Checked : Qt::Unchecked);
    m_rating->SetRating(rating.differs ? CRatingCtrl::Mixed : stars);
    m_rating->SetLabel(label.differs ? CRatingCtrl::Mixed : CColorLabelMapper::GetLabelNumber(name));
    const QString categories = m_values[MDSF_DB_CATEGORIES].GetText();
    m_categories->setText(categories);
    m_categories->setVisible(m_hasCategories && !categories.isEmpty());
}

void CPropsHeader::SetRows(bool withRating, bool withCategories)
{
    m_tagged->setVisible(withRating);
    m_rating->setVisible(withRating);
    m_hasCategories = withCategories;
    m_categories->setVisible(withCategories && !m_categories->text().isEmpty());
}

void CPropsHeader::Decide(METADATA_TAG tag, int question, const QString& value)
{
    if (m_values[tag].differs
        && MirellMessageBox(window(), Str(question), MessageButtons::YesNo, MessageIcon::Question,
               {.defaultAnswer = MessageAnswer::No})
            != MessageAnswer::Yes) {
        ShowValues(MergedValueMap(m_values));
        return;
    }
    Q_EMIT Edited({{tag, value}});
}
