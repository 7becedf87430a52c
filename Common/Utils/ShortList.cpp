#include "Common/Utils/ShortList.h"

#include "Common/Utils/Format.h"
#include "Common/Utils/ResourceLibrary.h"

#include <algorithm>

QString orv::ShortList(const QStringList& lines, qsizetype most)
{
    QStringList shown = lines.first(std::min(most, lines.size()));
    if (lines.size() > most)
        shown << Str(59113, "and %1 more").arg(FormatNumberForLocale(lines.size() - most));
    return shown.join(u'\n');
}
