#include "Common/ZozuDez/Tools/View/OwnCropRatios.h"

#include "Common/Platform/RegistryStore.h"
#include "Common/ThemeLib/CMirellDialog.h"
#include "Common/ThemeLib/Controls/CMirellNumericEdit.h"
#include "Common/ThemeLib/MirellMessageBox.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Common/ZozuDez/View/EditSettingsKey.h"

#include <QHBoxLayout>
#include <QLabel>
#include <QLocale>
#include <QVBoxLayout>

#include <cmath>

using namespace Qt::StringLiterals;

namespace orv {

namespace {

constexpr int Hundredths = 100; // 2.35 : 1 is kept as 235 : 100

// A key for each: "7 x 3".
RegKey ListKey()
{
    return EditSettingsKey(uR"(Crop\Crop Ratios)"_s);
}

} // namespace

QString NameCropRatio(QSize sides, QChar between)
{
    const double unit = std::min(sides.width(), sides.height()) == Hundredths ? Hundredths : 1;
    QLocale locale;
    locale.setNumberOptions(QLocale::OmitGroupSeparator);
    const auto name = [&](int side) { return locale.toString(side / unit, 'g', 6); };
    return u"%1 %2 %3"_s.arg(name(sides.width()), between, name(sides.height()));
}

std::vector<QSize> GetOwnCropRatios()
{
    std::vector<QSize> ratios;
    const RegKey list = ListKey();
    for (const QString& name : list.EnumSubKeys()) {
        RegKey key;
        key.OpenSubKey(list, name);
        const auto [less, more] = std::minmax({key.GetDWORD(u"Width"_s, 0), key.GetDWORD(u"Height"_s, 0)});
        if (less > 0 && more <= MostCropRatio)
            ratios.emplace_back(int(more), int(less));
    }
    return ratios;
}

std::optional<QSize> AskForCropRatio(QWidget* owner)
{
    CMirellDialog dialog(owner, Str(301080, "Own ratio"), 320);
    auto* row = new QHBoxLayout;
    CMirellNumericEdit* sides[2];
    for (auto& side : sides) {
        side = new CMirellNumericEdit({.least = 1,
            .greatest = MostCropRatio,
            .value = 1,
            .decimals = 2,
            .wholeDigits = 5,
            .explainsRange = true});
        side->setAccessibleName(&side == sides ? Str(150143, "Width") : Str(150144, "Height"));
        row->addWidget(side, 1);
        if (&side == sides)
            row->addWidget(new QLabel(u":"_s));
    }
    dialog.Body()->addLayout(row);
    dialog.SetAction(Str(301081, "Use it"));
    sides[0]->selectAll();
    if (dialog.exec() != QDialog::Accepted)
        return {};
    const auto [least, most] = std::minmax({sides[0]->GetValue(), sides[1]->GetValue()});
    int times = least == std::floor(least) && most == std::floor(most) ? 1 : Hundredths;
    while (most * times > MostCropRatio)
        times /= 10;
    const int less = qRound(least * times), more = qRound(most * times);
    const CRegistryTransaction together;
    RegKey key;
    key.OpenSubKey(ListKey(), u"%1 x %2"_s.arg(more).arg(less));
    std::ignore = key.SetDWORD(u"Width"_s, uint32_t(more));
    std::ignore = key.SetDWORD(u"Height"_s, uint32_t(less));
    return QSize(more, less);
}

void AskToForgetCropRatios(QWidget* owner)
{
    const RegKey list = ListKey();
    const QStringList names = list.EnumSubKeys();
    QStringList titles;
    for (const QSize sides : GetOwnCropRatios())
        titles << NameCropRatio(sides);
    if (MirellMessageBox(owner, Str(26600, "Delete “%1”?").arg(titles.join(u", "_s)), MessageButtons::OkCancel,
            MessageIcon::Question, {.action = Str(150026, "Delete"), .defaultAnswer = MessageAnswer::Cancel})
        == MessageAnswer::Ok)
        for (const QString& name : names)
            list.DeleteSubKey(name);
}

} // namespace orv
