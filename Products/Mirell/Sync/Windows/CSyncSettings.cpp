#include "Products/Mirell/Sync/Windows/CSyncSettings.h"

#include "Common/ThemeLib/Wizard/CPlaceField.h"
#include "Common/ThemeLib/Wizard/WizardRows.h"
#include "Common/Utils/PathUtils.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/Sync/Windows/DoWaiting.h"

#include <QButtonGroup>
#include <QCheckBox>
#include <QRadioButton>

using namespace Qt::StringLiterals;
using orv::Str;
using orv::TextId;

namespace {

constexpr int LabelWidth = 110;

} // namespace

CSyncSettings::CSyncSettings(const SyncJobSettings& settings)
    : CFormPage(LabelWidth)
    , m_source(new CPlaceField(CPlaceField::Kind::Folder))
    , m_destination(new CPlaceField(CPlaceField::Kind::Folder))
    , m_log(new CPlaceField(CPlaceField::Kind::NewFile, u"log"_s, Str(271100, "Log files (*.log)")))
{
    AddRow(Str(271101, "Source"), m_source);
    AddRow(Str(271102, "Destination"), m_destination);
    AddNote(Str(271103,
        "New pictures and folders are copied. Nothing is ever deleted at the destination, and what is "
        "replaced there goes to the trash."));

    AddHeading(Str(271104, "When a copy differs"));
    m_replacesOlder = AddCheck(Str(271105, "Replace it without asking if it is older"), settings.replacesOlder);
    auto* const group = new QButtonGroup(this);
    for (const int text : {TextId(271106, "Ask (leave it when nobody is there)"), TextId(271107, "Leave it"),
             TextId(271108, "Replace it")}) {
        auto* const choice = new QRadioButton(Str(text));
        group->addButton(choice);
        AddRow(m_conflicts.empty() ? Str(271109, "Otherwise") : QString(), AtLeft(choice));
        m_conflicts.push_back(choice);
    }

    AddHeading(Str(271110, "While it runs"));
    m_stopsOnErrors = AddCheck(Str(271111, "Stop at the first file that can't be copied"), settings.stopsOnErrors);
    m_tellsResult = AddCheck(Str(271112, "Tell me when all went well, too"), settings.tellsResult);
    m_writesLog = AddCheck(Str(271113, "Write down what was done"), settings.writesLog);
    AddRow(Str(271114, "Log"), m_log);

    m_source->SetPath(settings.source);
    m_destination->SetPath(settings.destination);
    m_log->SetPath(settings.logFile.isEmpty() ? orv::PathCombine(GetSyncFolder(), u"sync.log"_s) : settings.logFile);
    m_log->setEnabled(settings.writesLog);
    m_conflicts[size_t(settings.conflict)]->setChecked(true);
    connect(m_writesLog, &QCheckBox::toggled, m_log, &QWidget::setEnabled);
    for (CPlaceField* const field : {m_source, m_destination})
        connect(field, &CPlaceField::Changed, this, &CSyncSettings::Changed);
}

SyncJobSettings CSyncSettings::Get() const
{
    const auto chosen = std::ranges::find(m_conflicts, true, &QRadioButton::isChecked);
    return {.conflict = SyncConflict(chosen - m_conflicts.begin()),
        .source = m_source->GetPath(),
        .destination = m_destination->GetPath(),
        .logFile = m_writesLog->isChecked() ? m_log->GetPath() : QString(),
        .stopsOnErrors = m_stopsOnErrors->isChecked(),
        .replacesOlder = m_replacesOlder->isChecked(),
        .writesLog = m_writesLog->isChecked(),
        .tellsResult = m_tellsResult->isChecked()};
}

bool CSyncSettings::IsComplete() const
{
    return !m_source->GetPath().isEmpty() && !m_destination->GetPath().isEmpty();
}

bool CSyncSettings::Check()
{
    return DoWaiting(window(), [settings = Get()] { return SyncChange{settings.FindFault()}; });
}
