#include "Products/Mirell/Print/Printer/PrinterOptions.h"

#include "Common/ThemeLib/CMirellDialog.h"
#include "Common/Utils/ResourceLibrary.h"

#include <QComboBox>

#include <algorithm>

using orv::Str;

namespace {

QString DescribeOption(const PrinterOption& option)
{
    const std::map<std::string, QString> names{{"media-type", Str(167076, "Paper type")},
        {"print-quality", Str(167077, "Quality")}, {"media-source", Str(167078, "Tray")},
        {"print-color-mode", Str(167014, "Colour")}, {"sides", Str(167079, "Sides")},
        {"output-bin", Str(167080, "Output tray")}};
    const auto found = names.find(option.name);
    return found == names.end() ? QString::fromStdString(option.title) : found->second;
}

// What the service has no words for is a keyword: "two-sided-long-edge".
QString DescribeChoice(const PrinterOption& option, const PrinterOption::Choice& choice)
{
    const std::map<std::string, QString> names{{"one-sided", Str(13506, "One side")},
        {"two-sided-long-edge", Str(13507, "Both sides, flip on long edge")},
        {"two-sided-short-edge", Str(13508, "Both sides, flip on short edge")}};
    const std::map<std::string, QString> qualities{
        {"3", Str(167081, "Draft")}, {"4", Str(167082, "Normal")}, {"5", Str(167083, "High")}};
    if (const auto found = names.find(choice.value); found != names.end())
        return found->second;
    if (const auto found = qualities.find(choice.value); option.name == "print-quality" && found != qualities.end())
        return found->second;
    QString text = QString::fromStdString(choice.title);
    if (choice.title == choice.value && !text.isEmpty()) {
        text.replace(u'-', u' ');
        text[0] = text[0].toUpper();
    }
    return text;
}

} // namespace

QWidget* MakePrinterOptions(const std::vector<PrinterOption>& options, ChosenPrinterOptions& chosen)
{
    auto* form = new CFormPage(98);
    for (const PrinterOption& option : options) {
        const QString name = QString::fromStdString(option.name);
        auto* list = new QComboBox;
        list->setSizeAdjustPolicy(QComboBox::AdjustToMinimumContentsLengthWithIcon);
        for (const PrinterOption::Choice& choice : option.choices)
            list->addItem(DescribeChoice(option, choice), QString::fromStdString(choice.value));
        const auto last = chosen.find(name);
        const int found = list->findData(last == chosen.end() ? QString() : last->second);
        list->setCurrentIndex(found >= 0 ? found : list->findData(QString::fromStdString(option.standard)));
        form->AddRow(DescribeOption(option), list);
        QObject::connect(list, &QComboBox::activated, list,
            [&chosen, name, list] { chosen[name] = list->currentData().toString(); });
    }
    return form;
}

std::map<std::string, std::string> TakePrinterOptions(
    const std::vector<PrinterOption>& options, const ChosenPrinterOptions& chosen)
{
    std::map<std::string, std::string> taken;
    for (const PrinterOption& option : options) {
        const auto found = chosen.find(QString::fromStdString(option.name));
        if (found != chosen.end()
            && std::ranges::find(option.choices, found->second.toStdString(), &PrinterOption::Choice::value)
                != option.choices.end())
            taken[option.name] = found->second.toStdString();
    }
    return taken;
}
