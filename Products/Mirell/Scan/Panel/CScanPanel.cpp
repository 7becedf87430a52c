#include "Products/Mirell/Scan/Panel/CScanPanel.h"

#include "Common/PImage/ToQImage.h"
#include "Common/Settings/COptions.h"
#include "Common/ThemeLib/CMirellDialog.h"
#include "Common/ThemeLib/Controls/CMirellNumericEdit.h"
#include "Common/ThemeLib/Look.h"
#include "Common/ThemeLib/MirellMessageBox.h"
#include "Common/ThemeLib/TabOrder.h"
#include "Common/ThemeLib/TextSize.h"
#include "Common/ThemeLib/Widgets.h"
#include "Common/Threads/CThreadStore.h"
#include "Common/Utils/RegKey.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/Scan/Panel/CScanArea.h"

#include <QCheckBox>
#include <QComboBox>
#include <QHBoxLayout>
#include <QLabel>
#include <QLineEdit>
#include <QProgressBar>
#include <QPushButton>
#include <QScrollArea>
#include <QSignalBlocker>

#include <cerrno>

using namespace Qt::StringLiterals;
using orv::ScannerValueKind;
using orv::Str;

namespace {

// What everybody looks for, in this order. The others are behind a button.
const std::initializer_list<std::string_view> UsualSettings{"source", "mode", "depth", "resolution"};
const std::initializer_list<std::string_view> AreaSettings{"tl-x", "tl-y", "br-x", "br-y"};
constexpr int LabelWidth = 110, OptionsWidth = 350;
constexpr double PreviewResolution = 75, UsualResolution = 300;

bool IsAmong(std::initializer_list<std::string_view> keys, std::string_view key)
{
    return std::ranges::find(keys, key) != keys.end();
}

bool IsFeeder(const ScannerSettings& settings)
{
    const ScannerSetting* const source = FindSetting(settings, "source");
    return source
        && (source->text.contains(u"feeder"_s, Qt::CaseInsensitive)
            || source->text.contains(u"adf"_s, Qt::CaseInsensitive)
            || source->text.contains(u"duplex"_s, Qt::CaseInsensitive));
}

double Nearest(const ScannerSetting& setting, double value)
{
    if (!setting.numbers.empty())
        return *std::ranges::min_element(setting.numbers, {}, [=](double one) { return std::abs(one - value); });
    return setting.hasRange ? std::clamp(value, setting.minimum, setting.maximum) : value;
}

std::vector<double> GetResolutions(const ScannerSetting& setting)
{
    if (!setting.numbers.empty())
        return setting.numbers;
    std::vector<double> values;
    for (const double value : {75, 100, 150, 200, 300, 400, 600, 1200, 2400, 4800, 9600})
        if (value >= setting.minimum && value <= setting.maximum)
            values.push_back(value);
    if (std::ranges::find(values, setting.value) == values.end())
        values.push_back(setting.value);
    std::ranges::sort(values);
    return values;
}

orv::RegKey OpenKey()
{
    return {orv::RegRoot::User, QString::fromUtf16(orv::ApplicationKeyPath)};
}

constexpr char16_t RememberedKey[] = u"ScannerSettings"; // the device in the first line, then key=value

// As they were the last time; a new scanner begins with what most people want.
void ApplyRemembered(CTwainConnection& scanner)
{
    const QStringList lines
        = OpenKey().GetString(QString::fromUtf16(RememberedKey)).value_or(QString()).split(u'\n', Qt::SkipEmptyParts);
    QStringList wanted{u"mode=Color"_s, u"resolution="_s + QString::number(UsualResolution)};
    if (!lines.isEmpty() && lines.front() == QString::fromStdString(scanner.GetSource().device))
        wanted = lines.mid(1);
    for (const QString& line : wanted) {
        const auto settings = scanner.GetSettings(); // one may bring or take others
        const ScannerSetting* const setting
            = settings ? FindSetting(*settings, line.section(u'=', 0, 0).toStdString()) : nullptr;
        const QString value = line.section(u'=', 1);
        if (!setting)
            continue;
        if (setting->kind != ScannerValueKind::Text)
            static_cast<void>(scanner.SetNumber(*setting, Nearest(*setting, value.toDouble())));
        else if (setting->texts.isEmpty() || setting->texts.contains(value))
            static_cast<void>(scanner.SetText(*setting, value));
    }
}

} // namespace

CScanPanel::CScanPanel(std::shared_ptr<CTwainConnection> scanner)
    : m_scanner(std::move(scanner))
    , m_area(new CScanArea)
    , m_state(new QLabel)
    , m_progress(new QProgressBar)
    , m_preview(PushButton(Str(265104, "Preview")))
    , m_scan(PushButton(Str(265117, "Scan")))
    , m_stop(PushButton(Str(263100, "Stop")))
{
    auto* const all = new QHBoxLayout(this);
    all->setContentsMargins({});
    all->setSpacing(20);
    all->addWidget(m_area, 1);
    auto* const side = new QVBoxLayout;
    all->addLayout(side);
    auto* const scroll = new QScrollArea;
    scroll->setFrameShape(QFrame::NoFrame);
    scroll->setFocusPolicy(Qt::NoFocus);
    scroll->setWidgetResizable(true);
    scroll->setHorizontalScrollBarPolicy(Qt::ScrollBarAlwaysOff);
    FixTextWidth(scroll, OptionsWidth);
    auto* const content = new QWidget;
    m_options = new QVBoxLayout(content);
    m_options->setContentsMargins(0, 0, 12, 0);
    m_options->addStretch();
    scroll->setWidget(content);
    side->addWidget(scroll, 1);
    m_state->setWordWrap(true);
    m_state->setTextFormat(Qt::PlainText);
    m_progress->setTextVisible(false);
    side->addWidget(m_state);
    side->addWidget(m_progress);
    auto* const buttons = new QHBoxLayout;
    buttons->addStretch();
    for (QPushButton* const button : {m_stop, m_preview, m_scan})
        buttons->addWidget(button);
    side->addLayout(buttons);
    m_stop->hide();
    m_progress->hide();
    m_preview->setEnabled(false);
    m_scan->setEnabled(false);
    connect(m_scan, &QPushButton::clicked, this, &CScanPanel::ScanWanted);
    connect(m_preview, &QPushButton::clicked, this, &CScanPanel::Preview);
    connect(m_stop, &QPushButton::clicked, this, &CScanPanel::Stop);

    m_scanner->StopWith(m_isStopped);
    ShowWork(Str(265105, "Opening “%1”…").arg(m_scanner->GetSource().name));
    LoadAgain();
}

CScanPanel::~CScanPanel()
{
    m_port.Close();
    *m_isStopped = true;
}

// ---- one task after the other

void CScanPanel::Do(Task onWorker)
{
    m_tasks.push_back(std::move(onWorker));
    if (!m_isWorking)
        DoNext();
}

void CScanPanel::DoNext()
{
    m_isWorking = !m_tasks.empty();
    if (!m_isWorking)
        return;
    Task task = std::move(m_tasks.front());
    m_tasks.pop_front();
    // Nobody waits for a driver when the window goes: a task holds what it uses.
    static auto* const s_threads = new orv::CThreadStore;
    s_threads->Start(u"Scanner"_s, [this, port = m_port, task = std::move(task)](auto&) {
        task();
        port.Post([this] { DoNext(); });
    });
}

// ---- what it can be told

void CScanPanel::LoadAgain()
{
    Do([scanner = m_scanner] { ApplyRemembered(*scanner); });
    LoadSettings();
}

void CScanPanel::LoadSettings()
{
    Do([this, port = m_port, scanner = m_scanner] {
        auto settings = std::make_shared<orv::Result<ScannerSettings>>(scanner->GetSettings());
        port.Post([this, settings] { TakeSettings(*settings); });
    });
}

void CScanPanel::TakeSettings(const orv::Result<ScannerSettings>& settings)
{
    const bool isFirst = !m_isReady;
    m_isReady = bool(settings);
    if (isFirst || !settings) // else it may tell why the last scan failed
        ShowWork(settings ? QString() : ExplainDeviceError(settings.error(), m_scanner->GetSource().name));
    if (settings) {
        m_settings = *settings;
        ShowSettings();
        if (const auto* right = FindSetting(m_settings, "br-x"), *bottom = FindSetting(m_settings, "br-y");
            isFirst && right && bottom && right->hasRange && bottom->hasRange)
            m_area->SetGlass({right->maximum - right->minimum, bottom->maximum - bottom->minimum});
    }
    m_preview->setEnabled(m_isReady && !IsFeeder(m_settings)); // which would take a sheet for it
    Q_EMIT StateChanged();
}

void CScanPanel::ShowSettings()
{
    const QWidget* const focus = focusWidget();
    const QString focused = focus ? focus->objectName() : QString();
    delete m_form;
    auto* const form = new CFormPage(LabelWidth);
    m_form = form;
    const std::pair<std::string_view, QString> usual[] = {{"source", Str(265106, "From")},
        {"mode", Str(265107, "Colours")}, {"depth", Str(265108, "Depth")}, {"resolution", Str(265109, "Resolution")}};
    for (const auto& [key, title] : usual)
        if (const ScannerSetting* const setting = FindSetting(m_settings, key))
            AddRow(*form, *setting, title);
    auto* const more = form->AddCheck(Str(265110, "All options of this scanner"), m_showsMore);
    more->setObjectName(u"more"_s);
    connect(more, &QCheckBox::toggled, this, [this](bool isOn) {
        m_showsMore = isOn;
        m_port.Post([this] { ShowSettings(); });
    });
    const ScannerSetting* group = nullptr;
    for (const ScannerSetting& setting : m_settings) {
        if (!m_showsMore)
            break;
        if (setting.kind == ScannerValueKind::Group)
            group = &setting;
        if (setting.kind == ScannerValueKind::Group || !setting.IsUsable() || setting.count > 1
            || IsAmong(UsualSettings, setting.key) || IsAmong(AreaSettings, setting.key) || setting.key == "preview")
            continue;
        if (group)
            form->AddHeading(std::exchange(group, nullptr)->title);
        AddRow(*form, setting, setting.title);
    }
    m_options->insertWidget(0, form);
    PutNextInTabOrder(m_area, *form); // before the buttons, though it is made last
    if (QWidget* const again = focused.isEmpty() ? nullptr : form->findChild<QWidget*>(focused))
        again->setFocus();
}

void CScanPanel::AddRow(CFormPage& form, const ScannerSetting& setting, const QString& title)
{
    QWidget* field = nullptr;
    if (setting.kind == ScannerValueKind::Switch) {
        auto* const check = form.AddCheck(title, setting.value != 0);
        connect(check, &QCheckBox::toggled, this, [this, setting](bool isOn) { Set(setting, isOn ? 1 : 0); });
        field = check;
    } else {
        field = MakeField(setting);
        field->setAccessibleName(title);
        const bool isLong = fontMetrics().horizontalAdvance(title) > Look::ForText(LabelWidth) - 8;
        if (isLong && setting.kind != ScannerValueKind::Button)
            form.AddNote(title);
        form.AddRow(isLong || setting.kind == ScannerValueKind::Button ? QString() : title, field);
    }
    field->setObjectName(QString::fromStdString(setting.key));
    field->setToolTip(setting.description);
}

QWidget* CScanPanel::MakeField(const ScannerSetting& setting)
{
    const QString unit = setting.unit == 4 ? Str(265111, "dpi")
        : setting.unit == 3                ? Str(265112, "mm")
        : setting.unit == 5                ? u"%"_s
                                           : QString();
    const auto withUnit = [&](double value) {
        return unit.isEmpty() ? QLocale().toString(value) : QLocale().toString(value) + u' ' + unit;
    };
    if (setting.kind == ScannerValueKind::Button) {
        auto* const button = PushButton(setting.title);
        connect(button, &QPushButton::clicked, this, [this, setting] { Set(setting, 0); });
        return button;
    }
    const bool isResolution = setting.key == "resolution";
    if (!setting.texts.isEmpty() || !setting.numbers.empty() || isResolution) {
        auto* const list = new QComboBox;
        list->setSizeAdjustPolicy(QComboBox::AdjustToMinimumContentsLengthWithIcon); // drivers have long words
        for (const QString& text : setting.texts)
            list->addItem(text, text);
        if (setting.texts.isEmpty())
            for (const double value : isResolution ? GetResolutions(setting) : setting.numbers)
                list->addItem(setting.key == "depth" ? Str(265113, "%1 bits").arg(value) : withUnit(value), value);
        list->setCurrentIndex(
            list->findData(setting.texts.isEmpty() ? QVariant(setting.value) : QVariant(setting.text)));
        connect(list, &QComboBox::activated, this, [this, setting, list] { Set(setting, list->currentData()); });
        return list;
    }
    if (setting.kind == ScannerValueKind::Text) {
        auto* const text = new QLineEdit(setting.text);
        connect(text, &QLineEdit::editingFinished, this, [this, setting, text] {
            if (text->text() != setting.text)
                Set(setting, text->text());
        });
        return text;
    }
    auto* const number = new CMirellNumericEdit({
        .least = setting.hasRange ? setting.minimum : -2147483647.0,
        .greatest = setting.hasRange ? setting.maximum : 2147483647.0,
        .value = setting.value,
        .decimals = setting.kind == ScannerValueKind::Fraction ? 2 : 0,
        .unit = unit.isEmpty() ? QString() : u' ' + unit,
        .step = setting.step > 0 ? setting.step : 1,
        .wholeDigits = 10,
    });
    number->setKeyboardTracking(false);
    connect(number, &CMirellNumericEdit::ValueChanged, this, [this, setting](double value) { Set(setting, value); });
    return number;
}

void CScanPanel::Set(const ScannerSetting& setting, const QVariant& value)
{
    for (ScannerSetting& known : m_settings)
        if (known.index == setting.index) {
            known.value = value.toDouble();
            known.text = value.toString();
        }
    Do([this, port = m_port, scanner = m_scanner, setting, value] {
        const auto set = setting.kind == ScannerValueKind::Text ? scanner->SetText(setting, value.toString())
                                                                : scanner->SetNumber(setting, value.toDouble());
        if (!set || *set)
            port.Post([this] { LoadSettings(); }); // others have changed with it, or it has refused
    });
    m_preview->setEnabled(m_isReady && !IsFeeder(m_settings));
}

void CScanPanel::Remember() const
{
    QStringList lines{QString::fromStdString(m_scanner->GetSource().device)};
    for (const ScannerSetting& setting : m_settings)
        if (setting.IsUsable() && setting.count == 1 && setting.kind < ScannerValueKind::Button
            && !IsAmong(AreaSettings, setting.key))
            lines << QString::fromStdString(setting.key) + u'='
                    + (setting.kind == ScannerValueKind::Text ? setting.text : QString::number(setting.value, 'g', 12));
    OpenKey().SetString(QString::fromUtf16(RememberedKey), lines.join(u'\n'));
}

// ---- pages

void CScanPanel::ShowWork(const QString& text)
{
    m_state->setText(text);
    m_state->setVisible(!text.isEmpty());
    m_progress->setVisible(m_isScanning);
    m_stop->setVisible(m_isScanning);
    m_preview->setVisible(!m_isScanning);
    m_scan->setVisible(!m_isScanning);
    m_scan->setEnabled(m_isReady);
    m_options->parentWidget()->setEnabled(!m_isScanning);
    m_area->setEnabled(!m_isScanning);
}

void CScanPanel::ShowProgress(uint64_t done, uint64_t total)
{
    constexpr int Whole = 1000; // 0 of 0: nobody knows
    m_progress->setRange(0, total > 0 ? Whole : 0);
    m_progress->setValue(total > 0 ? int(double(std::min(done, total)) / double(total) * Whole) : 0);
}

std::vector<std::pair<ScannerSetting, double>> CScanPanel::GetAreaSettings(const QRectF& area) const
{
    const std::pair<std::string_view, double> places[]
        = {{"tl-x", area.left()}, {"tl-y", area.top()}, {"br-x", area.right()}, {"br-y", area.bottom()}};
    std::vector<std::pair<ScannerSetting, double>> settings;
    for (const auto& [key, part] : places)
        if (const ScannerSetting* const setting = FindSetting(m_settings, key); setting && setting->hasRange)
            settings.emplace_back(*setting, setting->minimum + part * (setting->maximum - setting->minimum));
    return settings;
}

void CScanPanel::Preview()
{
    if (!IsReady())
        return;
    std::vector<std::pair<ScannerSetting, double>> quick = GetAreaSettings({0, 0, 1, 1});
    for (const auto& [key, value] :
        {std::pair(std::string_view("resolution"), PreviewResolution), {"depth", 8}, {"preview", 1}})
        if (const ScannerSetting* const setting = FindSetting(m_settings, key))
            quick.emplace_back(*setting, Nearest(*setting, value));
    m_isScanning = true;
    *m_isStopped = false;
    ShowProgress(0, 0);
    ShowWork(Str(265114, "Looking at the glass…"));
    Q_EMIT StateChanged();
    Do([this, port = m_port, scanner = m_scanner, quick] {
        for (const auto& [setting, value] : quick)
            static_cast<void>(scanner->SetNumber(setting, value));
        const auto page = scanner->TransferImage([=, this](uint64_t done, uint64_t total) {
            port.Post([=, this] { ShowProgress(done, total); });
            return true;
        });
        scanner->EndTransfer();
        for (const auto& [setting, value] : quick)
            static_cast<void>(scanner->SetNumber(setting, setting.value));
        const QImage picture = page ? orv::ToQImage(page->pixels) : QImage();
        const auto error = page ? std::nullopt : std::optional(page.error());
        port.Post([this, picture, error] {
            m_isScanning = false;
            if (!picture.isNull())
                m_area->SetPicture(picture);
            if (error && error->code == orv::DeviceDriverFailed)
                LoadAgain();
            ShowWork(error && error->code != ECANCELED ? ExplainDeviceError(*error, m_scanner->GetSource().name)
                                                       : QString());
            Q_EMIT StateChanged();
        });
    });
}

void CScanPanel::Scan(TakePage take, Ended ended)
{
    if (!IsReady())
        return;
    Remember();
    m_isScanning = true;
    *m_isStopped = false;
    ShowProgress(0, 0);
    ShowWork(Str(265115, "Scanning…"));
    Q_EMIT StateChanged();
    Do([=, this, port = m_port, scanner = m_scanner, isStopped = m_isStopped,
           area = GetAreaSettings(m_area->GetArea())] {
        std::optional<orv::Error> error; // a driver that was started anew has forgotten all that it was told
        for (const auto& [setting, value] : area)
            if (const auto set = error ? true : scanner->SetNumber(setting, value); !set && set.error().code != EINVAL)
                error = set.error();
        for (int pages = 1; !error; ++pages) {
            const auto page = scanner->TransferImage([=, this](uint64_t done, uint64_t total) {
                port.Post([=, this] { ShowProgress(done, total); });
                return true;
            });
            if (!page && page.error().code == orv::ScannerIsEmpty && pages > 1)
                break; // the feeder has given all it had
            const auto taken = page ? take(page->pixels) : orv::Result<>(tl::unexpected(page.error()));
            if (!taken)
                error = taken.error();
            else if (!page->mayHaveMore || *isStopped)
                break;
            port.Post([=, this] { ShowWork(Str(265116, "Scanning page %1…").arg(pages + 1)); });
        }
        scanner->EndTransfer();
        port.Post([=, this] {
            m_isScanning = false;
            ShowWork({});
            if (error && error->code == orv::DeviceDriverFailed)
                LoadAgain();
            Q_EMIT StateChanged();
            ended(error);
        });
    });
}

void CScanPanel::Stop()
{
    *m_isStopped = true;
    m_state->setText(Str(283, "Stopping…"));
}
