#include "Common/ZozuDez/Filters/Host/CPSPluginLoader.h"

#include "Common/Platform/FileName.h"
#include "Common/Settings/CEditModeOptions.h"
#include "Common/Settings/COptions.h"
#include "Common/Utils/PathUtils.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Common/ZozuDez/Filters/Host/CFilterHelper.h"
#include "Common/ZozuDez/Filters/Host/CPSFilterTask.h"
#include "Common/ZozuDez/Filters/Host/FilterJob.h"

#include <QFileInfo>

using namespace Qt::StringLiterals;

namespace orv {

namespace {

constexpr int FirstNumber = 25281;
constexpr std::string_view NamePrefix = "frei0r.";
constexpr qsizetype MostText = 64 << 20;
constexpr double Hundred = 100; // what a slider shows for 1

QStringList GetFolders()
{
    return COptions().Get<CEditModeOptions>()->pluginFolders;
}

// What the helper says of a value.
struct HostValue {
    std::string key;
    FilterValueKind kind;
    QList<double> standard;
};

std::string Across(const std::string& key)
{
    return key + "Across";
}

std::string Up(const std::string& key)
{
    return key + "Up";
}

double Shown(double number)
{
    return std::round(std::clamp(number, 0.0, 1.0) * Hundred * 10) / 10;
}

// What nobody has changed is exactly the filter's own value, which may lie between two steps or beyond the range.
double Chosen(const FilterValues& values, const std::string& key, double standard)
{
    return values[key] == Shown(standard) ? standard : values[key] / Hundred;
}

void AddRows(std::vector<FilterRow>& rows, const HostValue& value, const QString& label)
{
    const auto percent = [](std::string key, const QString& text, double standard) {
        return Rows::Slider(std::move(key), text, 0, Hundred).Decimals(1).Default(Shown(standard));
    };
    switch (value.kind) {
    case FilterValueKind::Switch:
        rows.push_back(Rows::Switch(value.key.c_str(), label).Default(value.standard[0] > 0.5 ? 1 : 0));
        break;
    case FilterValueKind::Number:
        rows.push_back(percent(value.key, label, value.standard[0]));
        break;
    case FilterValueKind::Colour: {
        FilterRow row = Rows::Colour(value.key.c_str(), label);
        const auto part = [&](int i) { return float(std::clamp(value.standard[i], 0.0, 1.0)); };
        row.standard = *FilterValues().SetColour("", QColor::fromRgbF(part(0), part(1), part(2))).Find("");
        rows.push_back(row);
        break;
    }
    case FilterValueKind::Place:
        rows.push_back(percent(Across(value.key), Str(143240, "%1, across").arg(label), value.standard[0]));
        rows.push_back(percent(Up(value.key), Str(143241, "%1, down").arg(label), value.standard[1]));
        break;
    case FilterValueKind::Text:
        break; // keeps what the filter has
    }
}

std::vector<double> ToNumbers(const std::vector<HostValue>& values, const FilterValues& chosen)
{
    std::vector<double> numbers;
    for (const HostValue& value : values)
        if (value.kind == FilterValueKind::Switch) {
            numbers.push_back(chosen[value.key]);
        } else if (value.kind == FilterValueKind::Number) {
            numbers.push_back(Chosen(chosen, value.key, value.standard[0]));
        } else if (value.kind == FilterValueKind::Colour) {
            const QColor colour = chosen.Colour(value.key);
            numbers.insert(numbers.end(), {colour.redF(), colour.greenF(), colour.blueF()});
        } else if (value.kind == FilterValueKind::Place) {
            numbers.insert(numbers.end(),
                {Chosen(chosen, Across(value.key), value.standard[0]),
                    Chosen(chosen, Up(value.key), value.standard[1])});
        }
    return numbers;
}

// Settings texts and recorded actions have it: only letters and digits, and each once.
std::string MakeKey(const QByteArray& name, size_t index)
{
    std::string key = "V" + std::to_string(index) + "_";
    std::ranges::copy_if(name, std::back_inserter(key), [](char letter) {
        return (letter >= 'a' && letter <= 'z') || (letter >= 'A' && letter <= 'Z') || (letter >= '0' && letter <= '9');
    });
    return key;
}

} // namespace

CPSPluginLoader& CPSPluginLoader::GetInstance()
{
    static CPSPluginLoader s_loader;
    return s_loader;
}

// The first of these lines is about the filter, the others are about its values.
const CPSPluginLoader::Entry* CPSPluginLoader::Take(const QList<QByteArrayList>& lines)
{
    const QByteArrayList& about = lines[0];
    const QString path = FromFileBytes(about.value(1).toStdString());
    const std::string name = std::string(NamePrefix) + QFileInfo(path).completeBaseName().toStdString();
    const std::lock_guard guard(m_lock);
    const int number = FirstNumber + int(m_known.size());
    Entry& entry = m_known.emplace_back(name, GetFileNamePart(GetParentPath(path)).toStdString(),
        FilterDescription(Sheet, number, "", QString::fromUtf8(about.value(2))));
    FilterDescription& page = entry.page;
    page.command = entry.name.c_str();
    page.info.name = entry.name.c_str();
    if (const QString what = QString::fromUtf8(about.value(3)); !what.isEmpty())
        page.rows.push_back(Rows::Hint(what));
    std::vector<HostValue> values;
    for (const QByteArrayList& line : lines.mid(1)) {
        HostValue value{MakeKey(line.value(1), values.size()), FilterValueKind(line.value(3).toInt()), {}};
        for (const QByteArray& number : line.mid(4))
            value.standard << number.toDouble();
        if (value.kind > FilterValueKind::Text || size_t(value.standard.size()) != CountNumbers(value.kind)) {
            m_known.pop_back();
            return nullptr;
        }
        AddRows(page.rows, value, QString::fromUtf8(line.value(1)));
        values.push_back(std::move(value));
    }
    page.render = [path, values](const FilterCall& call) {
        return CPSFilterTask(path, ToNumbers(values, call.values)).Run(call.source, call.info.progress);
    };
    page.Complete();
    return &entry;
}

std::optional<std::vector<const CPSPluginLoader::Entry*>> CPSPluginLoader::ScanFolder(
    const QString& folder, const Progress& progress)
{
    const std::optional<QByteArray> said = CFilterHelper("--scan=" + ToFileBytes(folder)).Read(MostText, progress);
    if (!said)
        return {};
    std::vector<const Entry*> found;
    QList<QByteArrayList> lines;
    const auto takeLines = [&] {
        if (const Entry* entry = lines.isEmpty() ? nullptr : Take(lines))
            found.push_back(entry);
        lines.clear();
    };
    for (const QByteArray& line : said->split('\n')) {
        if (line.startsWith("filter\t"))
            takeLines();
        if (!line.isEmpty())
            lines << line.split('\t');
    }
    takeLines();
    return found;
}

void CPSPluginLoader::ScanPlugIns(const Progress& progress)
{
    const std::lock_guard scanning(m_scanning);
    if (IsScanned())
        return;
    const QStringList folders = GetFolders();
    std::vector<const Entry*> found;
    for (const QString& folder : folders) {
        const auto inFolder = ScanFolder(folder, progress);
        if (!inFolder)
            return;
        found.insert(found.end(), inFolder->begin(), inFolder->end());
    }
    const std::lock_guard guard(m_lock);
    m_offered = std::move(found);
    m_folders = folders;
}

bool CPSPluginLoader::IsScanned() const
{
    const QStringList folders = GetFolders();
    const std::lock_guard guard(m_lock);
    return m_folders == folders;
}

CPSPluginLoader::Menu CPSPluginLoader::BuildFilterMenu() const
{
    const std::lock_guard guard(m_lock);
    Menu menu;
    for (const Entry* entry : m_offered)
        menu[QString::fromStdString(entry->category)].emplace(entry->page.info.title, &entry->page);
    return menu;
}

const FilterDescription* CPSPluginLoader::Find(int number) const
{
    const std::lock_guard guard(m_lock);
    const int index = number - FirstNumber;
    return index >= 0 && index < int(m_known.size()) ? &m_known[size_t(index)].page : nullptr;
}

const FilterDescription* CPSPluginLoader::Find(std::string_view name)
{
    if (!name.starts_with(NamePrefix))
        return nullptr;
    ScanPlugIns();
    const std::lock_guard guard(m_lock);
    const auto found
        = std::ranges::find(m_offered, name, [](const Entry* entry) { return std::string_view(entry->name); });
    return found == m_offered.end() ? nullptr : &(*found)->page;
}

} // namespace orv
