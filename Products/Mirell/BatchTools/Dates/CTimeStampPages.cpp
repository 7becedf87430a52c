#include "Products/Mirell/BatchTools/Dates/CTimeStampPages.h"

#include "Common/ThemeLib/Controls/CMirellMarqueeProgressDialog.h"
#include "Common/ThemeLib/Controls/CMirellNumericEdit.h"
#include "Common/ThemeLib/Look.h"
#include "Common/ThemeLib/Widgets.h"
#include "Common/Utils/QtValues.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/BatchTools/Files/ChangeFiles.h"
#include "Products/Mirell/Controls/CDBDateTimeCtrl.h"

#include <QButtonGroup>
#include <QCheckBox>
#include <QComboBox>
#include <QHBoxLayout>
#include <QLabel>
#include <QPushButton>
#include <QRadioButton>
#include <QStackedWidget>

using orv::Str;
using orv::TextId;

CTimeStampSourceDialog::CTimeStampSourceDialog(CBatchTimeStamp& dates, const CDirRefTable& files)
    : CMirellPropertyPage(Str(4261, "Date to change"))
    , m_dates(dates)
    , m_files(files)
    , m_sources(new QButtonGroup(this))
{
    Body()->addWidget(Note(Str(4262, "Choose which date of the pictures to change.")));
    AddSource(CBatchTimeStamp::ExifDates, Str(260040, "Dates in the EXIF data"));
    m_exifDates = {AddCheck(Str(4250, "Date taken"), dates.writesTaken, Look::DialogMargin),
        AddCheck(Str(260041, "Date digitised"), dates.writesDigitized, Look::DialogMargin),
        AddCheck(Str(260042, "Date of the last change"), dates.writesDateTime, Look::DialogMargin)};
    AddSource(CBatchTimeStamp::FileModified, Str(260043, "Date on which the file was modified"));
    AddSource(CBatchTimeStamp::CatalogDate, Str(4239, "Catalog date"));
    Body()->addSpacing(Look::GroupGap);
    Body()->addWidget(Heading(Str(4135, "Options")));
    AddCheck(Str(260044, "Start at once, with the new date as it was chosen last time"), dates.skipsOptions);
    AddCheck(Str(260045, "Remember these settings"), dates.isRemembered);
    Body()->addStretch();
    OnChanged();
}

void CTimeStampSourceDialog::AddSource(CBatchTimeStamp::Source source, const QString& text)
{
    auto* button = new QRadioButton(text);
    button->setChecked(m_dates.source == source);
    m_sources->addButton(button, source);
    Body()->addWidget(button, 0, Qt::AlignLeft);
    connect(button, &QRadioButton::toggled, this, [this, source](bool isOn) {
        if (isOn) {
            m_dates.source = source;
            OnChanged();
        }
    });
}

QCheckBox* CTimeStampSourceDialog::AddCheck(const QString& text, bool& value, int indent)
{
    auto* check = new QCheckBox(text);
    check->setChecked(value);
    auto* row = new QHBoxLayout;
    row->addSpacing(indent);
    row->addWidget(check);
    row->addStretch();
    Body()->addLayout(row);
    connect(check, &QCheckBox::toggled, this, [this, &value](bool isOn) {
        value = isOn;
        OnChanged();
    });
    return check;
}

void CTimeStampSourceDialog::OnChanged()
{
    for (QCheckBox* check : m_exifDates)
        check->setEnabled(m_dates.source == CBatchTimeStamp::ExifDates);
    SetAction(m_dates.StartsAtOnce() ? Str(4253, "Adjust dates") : QString());
}

bool CTimeStampSourceDialog::IsComplete() const
{
    return m_dates.source != CBatchTimeStamp::ExifDates || m_dates.writesTaken || m_dates.writesDigitized
        || m_dates.writesDateTime;
}

bool CTimeStampSourceDialog::OnWizardNext()
{
    return !m_dates.StartsAtOnce() || MayChangeReadOnlyFiles(this, m_files);
}

CTimeStampDestinationDialog::CTimeStampDestinationDialog(CBatchTimeStamp& dates, const CDirRefTable& files)
    : CMirellPropertyPage(Str(4243, "New date"))
    , m_dates(dates)
    , m_files(files)
    , m_mode(new QComboBox)
    , m_note(Note({}))
    , m_details(new QStackedWidget)
    , m_syncSource(new QComboBox)
{
    m_mode->addItems({Str(260050, "Another date of the picture"), Str(260051, "One date for all"),
        Str(260052, "A new start"), Str(260053, "Earlier or later")}); // in the order of Mode
    m_mode->setCurrentIndex(dates.mode);
    m_syncSource->setAccessibleName(Str(4243, "New date"));
    QLabel* ask = Note(Str(4244, "Choose how the new date is found."));
    ask->setBuddy(m_mode);
    m_mode->setAccessibleName(ask->text());
    Body()->addWidget(ask);
    Body()->addWidget(m_mode);
    Body()->addWidget(m_note);
    Body()->addWidget(m_details);
    Body()->addStretch();

    auto* another = new QWidget;
    auto* column = new QVBoxLayout(another);
    column->setContentsMargins({});
    column->addWidget(m_syncSource);
    column->addStretch();
    m_details->addWidget(another);
    m_details->addWidget(MakeFixed());
    m_details->addWidget(MakeOffset());
    connect(m_mode, &QComboBox::currentIndexChanged, this, &CTimeStampDestinationDialog::ShowMode);
    connect(m_syncSource, &QComboBox::currentIndexChanged, this, [this](int index) {
        if (index >= 0)
            m_dates.syncSource = CBatchTimeStamp::SyncSource(m_syncSource->currentData().toInt());
    });
    SetAction(Str(4253, "Adjust dates"));
}

QWidget* CTimeStampDestinationDialog::MakeFixed()
{
    auto* part = new QWidget;
    auto* column = new QVBoxLayout(part);
    column->setContentsMargins({});
    m_fixed = new CDBDateTimeCtrl;
    m_fixed->ShowAsField();
    m_fixed->ShowSeconds();
    m_fixed->setAccessibleName(Str(4243, "New date"));
    m_fixed->SetTime(ToWallClock(orv::ToFileTime(QDateTime::currentDateTimeUtc())));
    QPushButton* earliest = PushButton(Str(260054, "Earliest date of the pictures"));
    m_earliest = earliest;
    column->addWidget(m_fixed);
    column->addWidget(earliest, 0, Qt::AlignLeft);
    column->addStretch();
    connect(m_fixed, &CDBDateTimeCtrl::TimeChanged, this, &CMirellPropertyPage::Changed);
    connect(earliest, &QPushButton::clicked, this, &CTimeStampDestinationDialog::TakeEarliestDate);
    return part;
}

QWidget* CTimeStampDestinationDialog::MakeOffset()
{
    auto* part = new QWidget;
    auto* column = new QVBoxLayout(part);
    column->setContentsMargins({});
    auto* later = new QRadioButton(Str(260055, "Later"));
    auto* earlier = new QRadioButton(Str(260056, "Earlier"));
    (m_dates.goesBack ? earlier : later)->setChecked(true);
    auto* directions = new QHBoxLayout;
    directions->addWidget(later);
    directions->addWidget(earlier);
    directions->addStretch();
    column->addLayout(directions);
    connect(earlier, &QRadioButton::toggled, this, [this](bool isOn) { m_dates.goesBack = isOn; });

    auto* times = new QHBoxLayout;
    for (const auto& [value, most, name] : {std::tuple(&m_dates.hours, 32767, TextId(260057, "hours")),
             std::tuple(&m_dates.minutes, 59, TextId(260058, "minutes")),
             std::tuple(&m_dates.seconds, 59, TextId(260059, "seconds"))}) {
        auto* number = new CMirellIntegerEdit(0, most, *value);
        number->setAccessibleName(Str(name));
        times->addWidget(number);
        times->addWidget(new QLabel(Str(name)));
        times->addSpacing(Look::RowGap);
        connect(number, &CMirellIntegerEdit::valueChanged, this, [value = value, number] { *value = number->value(); });
    }
    times->addStretch();
    column->addLayout(times);
    column->addStretch();
    return part;
}

void CTimeStampDestinationDialog::OnSetActive()
{
    constexpr std::array names{TextId(4250, "Date taken"), TextId(4241, "Date created"), TextId(4256, "Date modified"),
        TextId(4239, "Catalog date"), TextId(4242, "Current date and time")}; // by SyncSource
    const int wanted = m_dates.syncSource;
    m_syncSource->clear();
    for (const auto source : CBatchTimeStamp::GetSyncSources(m_dates.source))
        m_syncSource->addItem(Str(names[size_t(source)]), source);
    m_syncSource->setCurrentIndex(std::max(m_syncSource->findData(wanted), 0));
    m_dates.syncSource = CBatchTimeStamp::SyncSource(m_syncSource->currentData().toInt());
    ShowMode();
}

void CTimeStampDestinationDialog::ShowMode()
{
    constexpr std::array notes{TextId(4022, "The new date is taken from another date of the"),
        TextId(4023, "All pictures get this date and time."),
        TextId(4024, "The first picture gets this date and time."),
        TextId(4025, "The dates of all pictures are moved by this time")};
    constexpr std::array pages{0, 1, 1, 2};
    m_dates.mode = CBatchTimeStamp::Mode(m_mode->currentIndex());
    m_note->setText(Str(notes[size_t(m_dates.mode)]));
    m_details->setCurrentIndex(pages[size_t(m_dates.mode)]);
    m_earliest->setVisible(m_dates.mode == CBatchTimeStamp::NewStart);
    Q_EMIT Changed();
}

void CTimeStampDestinationDialog::TakeEarliestDate()
{
    orv::FileTime earliest{};
    const auto look = [&](MP_Callbacks& progress) {
        for (int i = 0; i < m_files.GetCount() && !progress.IsCancelled(); ++i) {
            progress.SetPos(i, m_files.GetCount());
            orv::FileTime date = m_files[i]->GetExifDate(LoadMode::CatalogOrFile);
            if (date == orv::FileTime::None)
                date = ToWallClock(m_files[i]->GetModifiedTime(LoadMode::CatalogOrFile));
            if (date != orv::FileTime::None && (earliest == orv::FileTime::None || date < earliest))
                earliest = date;
        }
        return true;
    };
    if (CMirellMarqueeProgressDialog::Run(this, {.title = Str(260054, "Earliest date of the pictures"), .work = look})
            == ORV_ProgressMarqueeResult::Succeeded
        && earliest != orv::FileTime::None)
        m_fixed->SetTime(earliest);
    Q_EMIT Changed();
}

bool CTimeStampDestinationDialog::IsComplete() const
{
    const bool needsDate = m_dates.mode == CBatchTimeStamp::FixedDate || m_dates.mode == CBatchTimeStamp::NewStart;
    return !needsDate || m_fixed->GetTime() != orv::FileTime::None;
}

bool CTimeStampDestinationDialog::OnWizardNext()
{
    if (m_dates.mode == CBatchTimeStamp::FixedDate || m_dates.mode == CBatchTimeStamp::NewStart)
        m_dates.fixed = m_fixed->GetTime();
    return MayChangeReadOnlyFiles(this, m_files);
}
