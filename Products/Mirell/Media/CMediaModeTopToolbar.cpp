#include "Products/Mirell/Media/CMediaModeTopToolbar.h"

#include "Common/Metadata/CMetadataFieldDefn.h"
#include "Common/Settings/COptions.h"
#include "Common/Settings/ModeOptions.h"
#include "Common/ThemeLib/Controls/CChip.h"
#include "Common/ThemeLib/Controls/CChoiceButton.h"
#include "Common/ThemeLib/Look.h"
#include "Common/ThemeLib/Widgets.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/Chrome/CModeFrameWnd.h"
#include "Products/Mirell/Controls/CRatingCtrl.h"
#include "Products/Mirell/FileList/Groupings.h"
#include "Products/Mirell/Media/Commands.h"

#include <QLabel>
#include <QMenu>
#include <QToolButton>

using namespace Qt::StringLiterals;
using orv::CMediaModeOptions;
using orv::Str;
using RatingFilter = CMediaModeOptions::RatingFilter;

namespace {

constexpr int s_widestFolder = 220;

QString DescribeGrouping(int field, int level)
{
    if (field == MDSF_EXIF_DATETIMEORIGINAL)
        return level == static_cast<int>(DateGrouping::Year) ? Str(170006, "Year taken")
            : level == static_cast<int>(DateGrouping::Month) ? Str(170005, "Month taken")
                                                             : Str(170004, "Day taken");
    const auto* const grouping = std::ranges::find(Groupings, field, &Grouping::field);
    return CommandName(grouping == std::end(Groupings) ? Cmd::NoGroups : grouping->command);
}

QString DescribeOrder(int field)
{
    const CommandInfo* const command = FindCommand(Cmd::FirstSort + field);
    return command ? CommandName(command->id) : CMetadataFieldDefn::GetBuiltIn(field).GetDisplayName();
}

} // namespace

CMediaModeTopToolbar::CMediaModeTopToolbar(CModeFrameWnd& frame)
    : QToolBar(Str(170010, "Media bar"), &frame)
    , m_frame(frame)
    , m_options(*frame.GetOptions())
    , m_tagged(TextButton(u"tag"_s, CommandName(Cmd::GroupByTag)))
    , m_comparison(new QComboBox)
    , m_rating(new CRatingCtrl)
{
    setObjectName(u"MediaBar"_s);
    setMovable(false);
    addAction(frame.Actions().Get(Cmd::MediaFoldersPane));
    addWidget(Gap(Look::Step * 2));

    m_tagged->setObjectName(u"TaggedFilter"_s);
    m_tagged->setCheckable(true);
    m_tagged->setToolTip(Str(170011, "Show only tagged pictures"));
    addWidget(m_tagged);
    connect(m_tagged, &QToolButton::clicked, this, [this](bool on) {
        m_options.Get<CMediaModeOptions>()->taggedFilter = on;
        Q_EMIT FilterChanged();
    });

    addWidget(Gap(Look::Step * 2));
    m_comparison->setObjectName(u"RatingComparison"_s);
    m_comparison->setAccessibleName(Str(170012, "How ratings are compared"));
    for (const int command : {Cmd::RatedAtLeast, Cmd::RatedAtMost, Cmd::RatedExactly})
        m_comparison->addItem(CommandName(command));
    addWidget(m_comparison);
    connect(m_comparison, &QComboBox::activated, this,
        [this](int index) { m_frame.OnCmdMsg(Cmd::RatedAtLeast + index, nullptr); });
    addWidget(Gap(Look::Step));
    m_rating->setObjectName(u"RatingFilter"_s);
    m_rating->setAccessibleName(Str(170013, "Show only pictures with this rating and label"));
    addWidget(m_rating);
    connect(m_rating, &CRatingCtrl::RatingChanged, this, [this](int rating) {
        m_options.Get<CMediaModeOptions>()->ratingFilterValue = rating;
        Q_EMIT FilterChanged();
    });
    connect(m_rating, &CRatingCtrl::LabelChanged, this, [this](int label) {
        m_options.Get<CMediaModeOptions>()->labelFilterValue = label;
        Q_EMIT FilterChanged();
    });

    auto* const room = new QWidget;
    room->setSizePolicy(QSizePolicy::Expanding, QSizePolicy::Preferred);
    m_folderPlace = addWidget(room);
    m_groups = AddChoice(Str(170003, "Group by"), u"MediaGroups"_s, u"GroupBy"_s);
    m_order = AddChoice(Str(18390, "Sort by"), u"MediaOrder"_s, u"Media.SortBy"_s);
    addWidget(Gap(Look::Step * 2));
    addAction(frame.Actions().Get(Cmd::TimelinePane));
    Follow();
}

CChoiceButton* CMediaModeTopToolbar::AddChoice(const QString& label, const QString& name, const QString& menu)
{
    auto* const choice = new CChoiceButton([this, name, menu] {
        const auto* const button = findChild<QWidget*>(name);
        QMenu* const choices = m_frame.Actions().MakeMenu(menu, &m_frame);
        choices->setAttribute(Qt::WA_DeleteOnClose);
        choices->popup(button->mapToGlobal(QPoint(0, button->height())));
    });
    choice->setObjectName(name);
    choice->setAccessibleName(label);
    choice->setMinimumWidth(140);
    auto* const text = new QLabel(label);
    text->setContentsMargins(Look::PaneMargin, 0, Look::Step * 2, 0);
    addWidget(text);
    addWidget(choice);
    return choice;
}

void CMediaModeTopToolbar::Follow()
{
    const auto options = m_options.Get<CMediaModeOptions>().Lock();
    m_tagged->setChecked(options->taggedFilter);
    m_comparison->setCurrentIndex(static_cast<int>(options->ratingFilter));
    m_rating->SetRating(options->ratingFilterValue);
    m_rating->SetLabel(options->labelFilterValue);
    m_groups->SetSummary(DescribeGrouping(options->groupingFieldTag, options->groupByID));
    m_order->SetSummary(DescribeOrder(options->sortFieldTag));
}

void CMediaModeTopToolbar::SetFolder(const QString& name)
{
    if (m_folder) {
        m_folder->hide();
        std::exchange(m_folder, nullptr)->deleteLater(); // its click may have led here
    }
    if (name.isEmpty())
        return;
    m_folder = new CChip(fontMetrics().elidedText(name, Qt::ElideMiddle, s_widestFolder), this);
    m_folder->setObjectName(u"MediaFolder"_s);
    m_folder->setToolTip(Str(41495, "Show all folders"));
    insertWidget(m_folderPlace, m_folder);
    connect(m_folder, &CChip::clicked, this, &CMediaModeTopToolbar::AllFoldersWanted);
}
