#include "Common/ZozuDez/Tools/View/OwnCropRatios.h"

#include "Common/ThemeLib/CMirellDialog.h"
#include "Common/ThemeLib/Controls/CMirellNumericEdit.h"
#include "Common/ThemeLib/MirellMessageBox.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Common/ZozuDez/View/EditSettingsKey.h"

#include <QHBoxLayout>
#include <QLabel>
#include <QVBoxLayout>

#include <cmath>

using namespace Qt::StringLiterals;

namespace orv {

namespace {

// A key for each: "7 x 3".
RegKey ListKey()
{
    return EditSettingsKey(uR"(Crop\Crop Ratios)"_s);
}

} // namespace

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
    const bool isWhole = least == std::floor(least) && most == std::floor(most);
    const int times = isWhole || most * 100 > MostCropRatio ? 1 : 100; // 2.35 : 1 is kept as 235 : 100
    const int less = qRound(least * times), more = qRound(most * times);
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
    if (MirellMessageBox(owner, Str(26600, "Delete “%1”?").arg(names.join(u", "_s)), MessageButtons::OkCancel,
            MessageIcon::Question, {.action = Str(150026, "Delete"), .defaultAnswer = MessageAnswer::Cancel})
        == MessageAnswer::Ok)
        for (const QString& name : names)
            list.DeleteSubKey(name);
}

} // namespace orv
