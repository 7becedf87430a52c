#include "Products/Mirell/Print/Printer/PaperNames.h"

#include "Common/Utils/ResourceLibrary.h"

#include <QLocale>

using namespace Qt::StringLiterals;
using orv::Str;

QString DescribePaper(const PrintPaper& paper, bool isMetric)
{
    constexpr double UnitsInInch = 2540; // hundredths of a millimetre
    const QString keyword = QString::fromStdString(paper.name), kind = keyword.section(u'_', 0, 0);
    QString name = kind == u"custom"_s ? QString() : keyword.section(u'_', 1, 1);
    name.replace(u'-', u' ');
    if (!name.isEmpty())
        name[0] = name[0].toUpper();
    const QLocale locale;
    const QString size = isMetric
        ? Str(167002, "%1 × %2 mm").arg(qRound(paper.width / 100.0)).arg(qRound(paper.height / 100.0))
        : Str(167003, "%1 × %2 in")
              .arg(locale.toString(paper.width / UnitsInInch, 'g', 3),
                  locale.toString(paper.height / UnitsInInch, 'g', 3));
    const QString all = name.isEmpty() ? size : name + u", "_s + size;
    return paper.IsBorderless() ? Str(167075, "%1, borderless").arg(all) : all;
}
