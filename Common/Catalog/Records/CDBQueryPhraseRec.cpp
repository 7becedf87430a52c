#include "Common/Catalog/Records/CDBQueryPhraseRec.h"

static constexpr char16_t s_separator = u'\x04';

void CDBQueryPhraseRec::AddValue(const QString& value)
{
    if (!ValueText.isEmpty())
        ValueText += s_separator;
    ValueText += value;
}

QStringList CDBQueryPhraseRec::GetValues() const
{
    return ValueText.split(s_separator, Qt::SkipEmptyParts);
}
